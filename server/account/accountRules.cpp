// What a lord may set about himself, and what he has to say.
#include "Ext/Utf8Utils.h"
#include "engine/base/convert.h"
#include "links.h"
#include "notices.h"
#include "records/account/countries.h"
#include "records/core/staff.h"
#include "records/core/textLimits.h"
#include "secrets.h"
#include "server/lord/profiles.h"
#include "server/marches/march.h"
#include "server/stock.h"
#include "server/store.h"
#include "server/wire.h"

namespace server {

void addMailAccountRules(Rules& rules);
void addPhotoRules(Rules& rules);

// --- notices: ten kinds, all on at first

constexpr int noticeKinds[] = {1, 2, 3, 5, 6, 7, 8, 9, 11, 12};

static void fillNotices(Player& player, double, Dictionary& init) {
    Array* list = Array::create();
    for (int kind : noticeKinds) {
        const Dictionary* own = player.section("_notices").getDictionary(std::to_string(kind));
        list->addObject(wireOf({{"type", kind}, {"status", own ? own->getInt("status") : 1}, {"audio", own ? own->getInt("audio") : 1}}));
    }
    init.setObject(list, "pushSetting");
}

static Dictionary* setNotice(Call& call) {
    const int kind = call.params.getInt("type"), status = call.params.getInt("status"), sound = call.params.getInt("audio");
    if (!std::ranges::count(noticeKinds, kind) || status < 0 || status > 1 || sound < 0 || sound > 1) return refusal(kOddRequest);
    call.player.section("_notices").setObject(wireOf({{"status", status}, {"audio", sound}}), std::to_string(kind));
    return Dictionary::create();
}

// --- the flag

static Dictionary* setFlag(Call& call) {
    const std::string country = call.params.getString("flag"),
                      codes = kCountryCodes + std::string(",") + configRecord("countryId")->getString("name");
    if (country.empty() || !std::ranges::count(splitText(codes, ","), std::string_view(country))) return refusal("flag_unknown");
    Dictionary& user = call.player.section("user");
    if (user.getString("countryflag") == country) return Dictionary::create();
    user.set("countryflag", country);
    tellCityMarks(call.player);
    return Dictionary::create();
}

// --- the name that the platform knows, for who hasn't chosen one

static Dictionary* takePlatformName(Call& call) {
    const std::string name = call.params.getString("nickName");
    if (call.player.name() != "Commander" + call.player.uid) return refusal("name_chosen");
    if (const char* why = whyNotName(name, call.player)) return refusal(why);
    giveName(call.player, name);
    return wireOf("newName", name);
}

// --- suggestions, and questions to testers

struct Suggestion {
    Id uid;
    std::string text;
    double time = 0;
    void fields(auto& field) {
        field("uid", uid);
        field("text", text);
        field("time", time);
    }
};
constexpr Kind<Suggestion> kWishes{"suggestion"};
constexpr Kind<double> kFeedbackEnd{"feedbackEnd"};
constexpr const char* testQuestions[] = {
    "feedback_question1", "feedback_question2", "feedback_question3", "feedback_question4", "feedback_question5"};

static std::string shortened(const std::string& text, int letters) { return Utf8Utils::utf8sub(text.c_str(), 0, letters); }

static Dictionary* keepWish(Call& call) {
    const std::string text = shortened(call.params.getString("contents"), textLimits::kSuggestion);
    if (trimmed(text).empty()) return refusal("105206");
    edit(kWishes, newId(kWishes)) = {call.player.uid, text, call.now};
    return Dictionary::create();
}

static Dictionary* askTester(Call& call) {
    const double* end = read(kFeedbackEnd, "now");
    if (!end || *end < call.now) return refusal("feedback_over");
    Dictionary& answers = call.player.section("_feedback");
    Array* questions = Array::create();
    for (size_t i = 0; i < std::size(testQuestions); ++i)
        questions->addObject(
            wireOf({{"index", int(i) + 1}, {"content", testQuestions[i]}, {"suggestion", answers.getString(std::to_string(i + 1))}}));
    return wireOf({{"version", "1"},
                   {"name", answers.getString("name")},
                   {"serverId", std::to_string(call.player.kingdom())},
                   {"endTime", *end * 1000},
                   {"suggestion", questions}});
}

static Dictionary* keepAnswer(Call& call) {
    const double* end = read(kFeedbackEnd, "now");
    const int index = call.params.getInt("index");
    if (!end || *end < call.now) return refusal("feedback_over");
    if (index < 1 || index > int(std::size(testQuestions))) return refusal(kOddRequest);
    setAll(call.player.section("_feedback"), "name", shortened(call.params.getString("name"), 20));
    call.player.section("_feedback").set(std::to_string(index), shortened(call.params.getString("suggestion"), 500));
    return Dictionary::create();
}

static const char* openFeedback(Order& order) {
    if (order.number(0) < 1) return "for how many hours?";
    edit(kFeedbackEnd, "now") = std::floor(order.now) + order.number(0) * 3600;
    return nullptr;
}

static const char* listWishes(Order& order) {
    for (const Id& id : idsOf(kWishes)) {
        const Suggestion& wish = *read(kWishes, id);
        order.answer += fmt::format("{}{}: {}", order.answer.empty() ? "" : "\n", wish.uid, wish.text);
    }
    for (const auto& [key, answer] : order.player.section("_feedback"))
        order.answer += fmt::format(
            "{}answer {}: {}", order.answer.empty() ? "" : "\n", key.view(), order.player.section("_feedback").getString(key.view()));
    return order.answer.empty() ? "nobody had anything to say" : nullptr;
}

// --- game masters. The way into another kingdom is open to them; whose game they play there is asked at the login.

static Dictionary* changeAsMaster(Call& call) {
    return call.player.gmFlag() == staff::kGameMaster ? Dictionary::create() : refusal(kOddRequest);
}

void addAccountRules(Rules& rules) {
    static constexpr HandlerRow handlers[] = {
        {"gm.ch.sv", changeAsMaster},
        {"parse.push.set", setNotice},
        {"set.countryflag", setFlag},
        {"suggestion.get", askTester},
        {"suggestion.make", keepWish},
        {"suggestion.save", keepAnswer},
        {"user.modify.nickName.google", takePlatformName},
    };
    static constexpr WordRow words[] = {
        {"feedback", "HOURS: testers are asked five questions", openFeedback},
        {"suggestions", ": what players suggest, and the lord's answers to testers' questions", listWishes},
    };
    rules.add(handlers);
    rules.add(words);
    rules.add(InitRow{fillNotices});
    addSecretRules(rules);
    addLinkRules(rules);
    addMailAccountRules(rules);
    addPhotoRules(rules);
    addNoticeRules(rules);
}

}  // namespace server

// Better translations that players propose, on a page of their own; and the assistant of the support, which this server hasn't got.
#include "Ext/Utf8Utils.h"
#include "Ext/serviceSettings.h"
#include "channels.h"
#include "engine/base/convert.h"
#include "records/core/textLimits.h"
#include "server/mail/translation.h"
#include "server/net/pages.h"
#include "server/store.h"
#include "server/wire.h"
#include <ranges>

namespace server {

struct BetterTranslation {
    std::string from, to, text, translation;
    int votes = 1;
    void fields(auto& field) {
        field("from", from);
        field("to", to);
        field("text", text);
        field("translation", translation);
        field("votes", votes);
    }
};
constexpr Kind<BetterTranslation> kSuggestions{"chat.suggestion"};

static std::vector<Id> suggestionsByAge() {
    std::vector<Id> ids = idsOf(kSuggestions);
    std::ranges::sort(ids, {}, [](const Id& id) { return toInt(id); });
    return ids;
}

// Equal ones are votes for the first.
static Dictionary* keepSuggestion(Call& call) {
    constexpr size_t kMostKept = 100;
    const auto shortened = [&](const char* key) {
        return Utf8Utils::utf8sub(call.params.getString(key).c_str(), 0, textLimits::kChatLine);
    };
    const BetterTranslation wish{call.params.getString("originalLang").substr(0, 10),
                                 call.params.getString("userLang").substr(0, 10),
                                 shortened("msg"),
                                 shortened("translationMsg")};
    std::vector<Id> ids = suggestionsByAge();
    const auto known = std::ranges::find_if(ids, [&](const Id& id) {
        const BetterTranslation& each = *read(kSuggestions, id);
        return each.text == wish.text && each.translation == wish.translation && each.to == wish.to;
    });
    if (known != ids.end()) ++edit(kSuggestions, *known).votes;
    else if (!wish.translation.empty()) edit(kSuggestions, ids.emplace_back(newId(kSuggestions))) = wish;
    for (const Id& id : keepLast(kMostKept, ids)) erase(kSuggestions, id);
    return wireOf("url", service::page("translationHost", "webPort", "/translations", {}));
}

static Dictionary* translateLine(Call& call) {
    const std::string text = call.params.getString("msg").substr(0, 2000);
    if (text.empty()) return refusal(kOddRequest);
    return wireOf({{"translateMsg", translated(text, call.params.getString("lang"))}, {"originalLang", languageOf(text)}});
}

static std::optional<std::string> showSuggestions(const PageQuery&) {
    constexpr size_t kMostShown = 20;
    const std::vector<Id> ids = suggestionsByAge();
    std::string list;
    for (const Id& id : ids | std::views::reverse | std::views::take(kMostShown)) {
        const BetterTranslation& each = *read(kSuggestions, id);
        list += fmt::format("<li>{} ({}): {} ({} votes)\n",
                            escapedForPage(each.text),
                            escapedForPage(each.to),
                            escapedForPage(each.translation),
                            each.votes);
    }
    return pageOf("Better translations", "<ul>\n" + list + "</ul>");
}

static Dictionary* refuseAssistant(Call&) { return refusal("115359"); }

constexpr HandlerRow suggestionHandlers[] = {
    {"alice.message", refuseAssistant},
    {"alice.message.complete", refuseAssistant},
    {"alice.message.restore.context", refuseAssistant},
    {"chat.translate.improve", keepSuggestion},
    {"translate", translateLine},
};

void addSuggestionRules(Rules& rules) {
    rules.add(suggestionHandlers);
    addPage({"/translations", showSuggestions});
}

}  // namespace server

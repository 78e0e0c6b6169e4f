// Moderators: players who answer others in their language, and are paid for it. Their chiefs appoint them.
#include "moderation.h"
#include "records/core/staff.h"
#include "server/alliance/alliance.h"
#include "server/lord/commander.h"
#include "server/rewards.h"
#include "server/stock.h"
#include "server/wire.h"

namespace server {

constexpr int kModeratorPay = 200, kPayInterval = 86400, kModeratorPlaces = 10;
constexpr const char *kNoModeratorThere = "mod_none", *kNoRightOfModerator = "2210009", *kNoSuchPlayer = "2210004",
                     *kNotYet = "mod_pay_later", *kPlacesAreFull = "mod_full", *kIsOneAlready = "mod_already";

bool isModerator(const Player& lord) { return staff::isModerator(lord.gmFlag()); }

std::string chatLanguageOf(const Player& lord) {
    const std::string country = lord.section("user").getString("countryflag");
    return lord.state->getString("_chatLanguage", country == "CN" ? "zh-Hans" : country == "TW" ? "zh-Hant" : "en");
}

static std::vector<const Player*> moderatorsOf(int kingdom) {
    std::vector<const Player*> lords = lookAtAll(kingdom);
    std::erase_if(lords, [](const Player* lord) { return !isModerator(*lord); });
    return lords;
}

static Dictionary* listLanguages(Call& call) {
    std::set<std::string> languages;
    for (const Player* moderator : moderatorsOf(call.player.kingdom()))
        if (moderator->uid != call.player.uid) languages.insert(chatLanguageOf(*moderator));
    Array* list = Array::create();
    for (const std::string& language : languages) list->addObject(wireOf("lang", language));
    return wireOf("langlist", list);
}

static Dictionary* chooseModerator(Call& call) {
    const std::string language = call.params.getString("lang");
    std::vector<const Player*> able = moderatorsOf(call.player.kingdom());
    std::erase_if(able, [&](const Player* each) { return each->uid == call.player.uid || chatLanguageOf(*each) != language; });
    if (able.empty()) return refusal(kNoModeratorThere);
    const Player& chosen = *able[size_t(call.now) % able.size()];  // they take turns
    return wireOf({{"uid", chosen.uid}, {"name", chosen.name()}, {"lang", language}});
}

// --- pay

static Dictionary* tellPay(Call& call) {
    if (!isModerator(call.player)) return refusal(kNoRightOfModerator);
    return wireOf({{"lastModGoldGetTime", inMilliseconds(call.player.state->getDouble("_modPaid"))},
                   {"modGoldGetTimeInterval", kPayInterval * 1000.},
                   {"modGoldAmount", kModeratorPay}});
}

static Dictionary* takePay(Call& call) {
    if (!isModerator(call.player)) return refusal(kNoRightOfModerator);
    if (call.now < call.player.state->getDouble("_modPaid") + kPayInterval) return refusal(kNotYet);
    call.player.state->set("_modPaid", std::floor(call.now));
    give(call.player, {{Reward::kGold, 0, kModeratorPay}});
    return wireOf("gold", goldOf(call.player));
}

// --- appointing

static Dictionary* describeProfile(const Player& lord) {
    const Dictionary& user = lord.section("user");
    const Alliance* alliance = allianceOf(lord);
    return merged(levelOf(lord),
                  wireOf({{"uid", lord.uid},
                          {"name", lord.name()},
                          {"serverId", lord.kingdom()},
                          {"pic", user.getString("pic")},
                          {"picVer", user.getInt("picVer")},
                          {"gmFlag", user.getInt("gmFlag")},
                          {"allianceId", alliance ? alliance->uid : ""},
                          {"abbr", alliance ? alliance->tag : ""}}));
}

static bool mayAppoint(Player& lord) { return lord.gmFlag() == staff::kChiefModerator; }

static Dictionary* findProfile(Call& call) {
    if (!mayAppoint(call.player)) return refusal(kNoRightOfModerator);
    const Player* lord = lookAt(uidOfName(call.params.getString("name")));
    return lord && lord->kingdom() == call.params.getInt("serverId") ? describeProfile(*lord) : refusal(kNoSuchPlayer);
}

static Dictionary* listModerators(Call& call) {
    if (!mayAppoint(call.player)) return refusal(kNoRightOfModerator);
    Array* list = Array::create();
    for (const Player* moderator : moderatorsOf(std::max(1, call.params.getInt("serverId")))) list->addObject(describeProfile(*moderator));
    return wireOf("result", list);
}

static Dictionary* appoint(Call& call) {
    if (!mayAppoint(call.player)) return refusal(kNoRightOfModerator);
    Player* lord = findLord(call.params.getString("uid"));
    if (!lord || lord->kingdom() != call.params.getInt("serverId")) return refusal(kNoSuchPlayer);
    if (lord->gmFlag() > 0) return refusal(kIsOneAlready);
    const int taken = int(moderatorsOf(lord->kingdom()).size());
    if (taken >= kModeratorPlaces) return refusal(kPlacesAreFull);
    lord->section("user").set("gmFlag", staff::kModerator);
    tell(*lord, "push.mod.set", wireOf("gmFlag", staff::kModerator));
    return wireOf("remain", kModeratorPlaces - taken - 1);
}

static void appointSampleLords(const std::vector<Player*>& lords, double) {
    using namespace staff;
    constexpr struct {
        int flag;
        const char* language;
    } samples[] = {
        {kModerator, "en"},
        {kModerator, "de"},
        {kChiefModerator, "fr"},
        {kSeniorModerator, "zh-Hans"},
        {kModerator, "ru"},
        {kChatMaster, "en"},
    };
    // Far down the list, so that the alliances have them as plain members if at all.
    for (size_t i = 0; i < std::size(samples) && 170 + i < lords.size(); ++i) {
        Player& moderator = *lords[170 + i];
        moderator.section("user").set("gmFlag", samples[i].flag);
        moderator.state->set("_chatLanguage", samples[i].language);
    }
}

constexpr HandlerRow moderatorHandlers[] = {
    {"mod.choose", chooseModerator},
    {"mod.get.gold", takePay},
    {"mod.get.gold.info", tellPay},
    {"mod.search.mod", listModerators},
    {"mod.search.user", findProfile},
    {"mod.set", appoint},
    {"modlang.list.get", listLanguages},
};

void addModeratorRules(Rules& rules) {
    rules.add(moderatorHandlers);
    rules.add(NeighboursRow{appointSampleLords});
}

}  // namespace server

// Founding an alliance, and all that its officers may set.
#include "allianceStore.h"
#include "engine/base/convert.h"
#include "engine/base/utf8.h"
#include "server/chat/moderation.h"
#include "server/city/city.h"
#include "server/marches/march.h"
#include "server/stock.h"
#include "server/world/land.h"

namespace server::alliances {

static bool isUnused(const std::string& text, std::string Alliance::* field, const Id& except) {
    return std::ranges::none_of(alliancesOf(0),
                                [&](const Alliance* other) { return other->uid != except && lowered(other->*field) == lowered(text); });
}

bool isNameFree(const std::string& name, const Id& except) {
    const bool hasInnerBlanksOnly = name.find_first_of("\t\n\v\f\r") == name.npos && !name.starts_with(' ') && !name.ends_with(' ');
    return !faultOfAllianceName(name) && hasInnerBlanksOnly && isWholeUtf8(name) && isUnused(name, &Alliance::name, except);
}

bool isTagFree(const std::string& tag, const Id& except) { return !faultOfAllianceTag(tag) && isUnused(tag, &Alliance::tag, except); }

// The name's first letters, or else the next tag that is free, counting on from them.
std::string freeTagFor(const std::string& name) {
    constexpr std::string_view kDigits = "0123456789ABCDEFGHIJKLMNOPQRSTUVWXYZ";
    std::string tag = (replaceAll(name, " ", "") + "000").substr(0, kTagLength);
    for (char& letter : tag) letter = char(std::toupper(uint8_t(letter)));
    while (!isTagFree(tag))
        for (int place = kTagLength - 1; place >= 0; --place)
            if ((tag[place] = kDigits[(kDigits.find(tag[place]) + 1) % kDigits.size()]) != '0') break;
    return tag;
}

static bool isLanguage(const std::string& id) {
    return std::ranges::any_of(configGroup("language")->allKeys(),
                               [&](auto& key) { return configRecord(key)->getString("lang_id") == id; });
}

static bool isFlag(const std::string& name) {
    for (int number = 1; number <= kSymbolCount; ++number)
        if (name == allianceSymbol(number)) return true;
    return std::ranges::count(allianceFlags, name);
}

bool isFreeToFound(Player& lord) { return highestLevel(lord, kHeadquarters) >= switchOf("alliance_cost", "k6"); }

static const char* whyNotProse(const Player& author, const std::string& text) {
    if (!text.empty() && isMuted(author, turnTime())) return kMuted;
    return countUtf8(text) <= kLongestIntro ? nullptr : kOddRequest;
}

static Dictionary* found(Call& call) {
    const std::string name = call.params.getString("name"), intro = call.params.getString("intro");
    const std::string language = call.params.getString("language");
    if (allianceOf(call.player)) return refusal(kHasAlliance);
    if (isGuest(call.player)) return refusal(kNotAsGuest);
    if (!isNameFree(name)) return refusal(kTaken);
    if (const char* why = whyNotProse(call.player, intro)) return refusal(why);
    if (const char* why = chargeGold(call.player, isFreeToFound(call.player) ? 0 : switchOf("alliance_cost", "k5"))) return refusal(why);
    Alliance& alliance = edit(kAlliances, foundAlliance(call.player, name, freeTagFor(name)));
    alliance.intro = intro;
    if (isLanguage(language)) alliance.language = language;
    return wireOf({{"alliance", describeAlliance(alliance, call.player)}, {"gold", goldOf(call.player)}});
}

static Dictionary* answerCheck(bool isFree) { return wireOf("result", isFree ? "0" : "1"); }

// --- attributes: each answers why not, or null

using Text = const std::string&;

static const char* setForGold(Player& lord, std::string& field, Text value, int gold) {
    if (field == value) return nullptr;
    field = value;
    return chargeGold(lord, gold);
}

static const char* setName(Player& lord, Alliance& alliance, Text name) {
    return isNameFree(name, alliance.uid) ? setForGold(lord, alliance.name, name, switchOf("alliance_cost", "k1")) : kTaken;
}

static const char* setTag(Player& lord, Alliance& alliance, Text tag) {
    if (tag == alliance.tag) return nullptr;
    if (!isTagFree(tag, alliance.uid)) return kTaken;
    const int price = alliance.wasRetagged ? switchOf("alliance_cost", "k2") : 0;  // the first time is free
    alliance.wasRetagged = true;
    return setForGold(lord, alliance.tag, tag, price);
}

static const char* setFlag(Player& lord, Alliance& alliance, Text flag) {
    return isFlag(flag) ? setForGold(lord, alliance.flag, flag, switchOf("alliance_cost", "k3")) : kOddRequest;
}

static const char* setLanguage(Player&, Alliance& alliance, Text language) {
    alliance.language = language;
    return isLanguage(language) ? nullptr : kOddRequest;
}

template <std::string Alliance::* field> const char* setProse(Player& lord, Alliance& alliance, Text text) {
    if (text == alliance.*field) return nullptr;
    alliance.*field = text;
    return whyNotProse(lord, text);
}

static const char* setNumber(int& field, Text digits, int most) {
    field = toInt(digits);
    return digits == std::to_string(field) && field >= 0 && field <= most ? nullptr : kOddRequest;
}

static const char* setRecruitment(Player&, Alliance& alliance, Text digit) {
    alliance.isOpen = digit == "1";
    return digit == "0" || digit == "1" ? nullptr : kOddRequest;
}

using ConditionSet = Alliance::Conditions Alliance::*;
template <ConditionSet set> const char* setMonthCard(Player&, Alliance& alliance, Text digits) {
    return setNumber((alliance.*set).monthCard, digits, 1);
}
template <ConditionSet set> const char* setLevel(Player&, Alliance& alliance, Text digits) {
    return setNumber((alliance.*set).level, digits, switchOf("set_join_alliance_limit", "k1"));
}
template <ConditionSet set> const char* setPower(Player&, Alliance& alliance, Text digits) {
    return setNumber((alliance.*set).power, digits, switchOf("set_join_alliance_limit", "k2"));
}

constexpr struct {
    const char* key;
    RankType right;
    const char* (*set)(Player& lord, Alliance& alliance, Text value);
} attributes[] = {
    {"abbr", BRIEF_NAME, setTag},
    {"announce", ANNOUNCEMENT, setProse<&Alliance::announcement>},
    {"castleRestriction", RECRUITMENT, setLevel<&Alliance::whileOpen>},
    {"castleRestrictionN", RECRUITMENT, setLevel<&Alliance::whileClosed>},
    {"icon", FLAG, setFlag},
    {"intro", SLOGAN, setProse<&Alliance::intro>},
    {"language", ALLIANCE_LANGUAGE, setLanguage},
    {"monthlyCardRestriction", RECRUITMENT, setMonthCard<&Alliance::whileOpen>},
    {"monthlyCardRestrictionN", RECRUITMENT, setMonthCard<&Alliance::whileClosed>},
    {"name", NAME, setName},
    {"powerRestriction", RECRUITMENT, setPower<&Alliance::whileOpen>},
    {"powerRestrictionN", RECRUITMENT, setPower<&Alliance::whileClosed>},
    {"recruit", RECRUITMENT, setRecruitment},
};

static Dictionary* setAttributes(Call& call) {
    if (!allianceOf(call.player)) return refusal(kNoAlliance);
    Alliance& alliance = change(*allianceOf(call.player));
    const auto looks = [&] { return std::tuple(alliance.name, alliance.tag, alliance.flag); };
    const auto settings = [&] {
        return std::tuple(
            looks(), alliance.language, alliance.intro, alliance.announcement, alliance.isOpen, alliance.whileOpen, alliance.whileClosed);
    };
    const auto before = looks();
    const auto settingsBefore = settings();
    for (const auto& attribute : attributes) {
        if (!call.params.has(attribute.key)) continue;
        if (!hasRight(call.player, attribute.right)) return refusal(kNoAllianceRight);
        if (const char* why = attribute.set(call.player, alliance, call.params.getString(attribute.key))) return refusal(why);
    }
    if (looks() != before) {
        markMembers(alliance);
        std::set<Id> watchers;
        for (const Id& member : alliance.uids()) {
            const std::vector<Id> near = watchersOf(cityOf(*lookAt(member)));
            watchers.insert(near.begin(), near.end());
        }
        tell(std::vector(watchers.begin(), watchers.end()), "world.refresh", done());
    }
    if (settings() != settingsBefore) tellAllianceChanged(alliance);
    return wireOf("gold", goldOf(call.player));
}

static Dictionary* nameRanks(Call& call) {
    if (const char* why = whyNoRight(call.player, RANK_NAME)) return refusal(why);
    Alliance& alliance = change(*allianceOf(call.player));
    int rank = 0;
    for (const char* key : {"rankOne", "rankTwo", "rankThree", "rankFour", "rankFive"}) {
        ++rank;
        const std::string name = call.params.getString(key);
        if (name.empty()) continue;
        if (!isRankName(name)) return refusal("115122");
        alliance.rankNames[rank] = name;
    }
    tellAllianceChanged(alliance);
    return done();
}

constexpr HandlerRow settingHandlers[] = {
    {"al.abbr", [](Call& call) { return answerCheck(isTagFree(call.params.getString("abbr"), allianceIdOf(call.player))); }},
    {"al.attr", setAttributes},
    {"al.create", found},
    {"al.name", [](Call& call) { return answerCheck(isNameFree(call.params.getString("name"), allianceIdOf(call.player))); }},
    {"al.rankname.set", nameRanks},
};

void addSettingRules(Rules& rules) { rules.add(settingHandlers); }

}  // namespace server::alliances

#include "AllianceRecords.h"
#include "AllianceInfo.h"
#include "Ext/LocalController.h"
#include "Ext/utils/configUtils.h"
#include "Ext/utils/resourceUtils.h"
#include "Ext/utils/textUtils.h"
#include "allianceRights.h"
#include "engine/base/convert.h"
#include "engine/host/json.h"
#include "nameWithTag.h"
#include "records/alliancewar/territoryRules.h"
#include "records/data.h"
#include "records/fillRecord.h"
#include "records/world/worldGrid.h"

std::string allianceMineName(int resource) {
    constexpr const char* names[] = {"115377", "115379", "115378", "115376"};
    return resource >= 0 && resource < int(std::size(names)) ? lang(names[resource]) : "";
}

std::string territoryName(const std::string& id) {
    const Dictionary* group = LocalController::shared()->getGroupByKey("territory");
    const Dictionary* record = group ? group->getDictionary(id) : nullptr;
    if (!record || territoryRules::isMain(*record)) return lang("115410");
    return record->getInt("type") == kAllianceResourceTile ? lang("115480") : lang("115442", territoryRules::numberOf(id));
}

// --- members

void AllianceInfoMember::fill(const Dictionary& dict) {
    using M = AllianceInfoMember;
    static constexpr Field<M> fields[] = {
        {"abbr", &M::abbr},
        {"alsign", &M::isTodayLogin},
        SAME_NAMES(M, isOverContributionPoint, isOverXmlPoint, kills, lang, mainCityLv, name, offLineTime, online, pic, picVer, pointId),
        SAME_NAMES(M, power, rank, uid),
    };
    fillRecord(*this, fields, dict);
}

AllianceInfoMember* AllianceInfoMember::create(const Dictionary& dict, const std::string& allianceId) {
    auto* member = autoreleased(new AllianceInfoMember());
    member->fill(dict);
    member->allianceId = allianceId;
    return member;
}

int AllianceInfoMember::secondsAway() const { return online ? 0 : std::max(0, data().getTimeStamp() - int(offLineTime / 1000)); }

// --- the log

void AllianceEventInfo::parse(const Dictionary& dict) {
    time = int(dict.getLong("ct") / 1000);
    key = dict.getString("ct");
    type = dict.getInt("t");
    params.clear();
    if (const Array* list = dict.getArray("p"))
        for (size_t i = 0; i < list->count(); ++i) params.push_back(list->getString(i));
}

std::string nameWithTag(const std::string& name, const std::string& tag) { return tag.empty() ? name : "(" + tag + ")" + name; }

using EventParameters = const std::vector<std::string>&;
using EventWords = std::vector<std::string>;

static EventWords territoryWords(EventParameters p) {
    if (p[1] == "14" || p[1] == "26") return {p[0], territoryName(p[2].empty() ? "6001" : p[2])};
    return {p[0], p[1] == "18" && !p[2].empty() ? allianceMineName(toInt(p[2])) : ""};
}

// Where the parameters tell x at `first`, then y, and perhaps the State at `state`.
static worldGrid::Place eventPlace(EventParameters p, size_t first, size_t state) {
    const int tile = worldGrid::indexOf({toInt(p[first]), toInt(p[first + 1])});
    return p.size() > state ? placeAt(tile, toInt(p[state])) : placeOfAlliance(tile);
}
static std::string eventPlaceText(EventParameters p, size_t first, size_t state) {
    const worldGrid::Place place = eventPlace(p, first, state);
    return p[first] + "," + p[first + 1] + (liesAbroad(place) ? fmt::format(" #{}", place.kingdom) : "");
}

static EventWords raidWords(EventParameters p) {
    return {p[1], CCCommonUtils::getResourceProductByType(toInt(p[2])), eventPlaceText(p, 3, 7), nameWithTag(p[6], p[5])};
}
static EventWords attackWords(EventParameters p) { return {p[1], eventPlaceText(p, 2, 6), nameWithTag(p[5], p[4])}; }

constexpr struct {
    int type;
    size_t parameters;
    size_t place;  // of x among them, followed by y; 0: it has none
    const char* key;
    EventWords (*words)(EventParameters p);
} allianceEventTexts[] = {
    {kGatherersAttacked, 7, 3, "115225", raidWords},
    {kCityAttacked, 6, 2, "115226", attackWords},
    {kScienceRaised, 3, 0, "115227", [](EventParameters p) -> EventWords { return {p[1], CCCommonUtils::getNameById(p[2])}; }},
    {kMemberJoined, 2, 0, "115228", [](EventParameters p) -> EventWords { return {p[1]}; }},
    {kMemberLeft, 2, 0, "115229", [](EventParameters p) -> EventWords { return {p[1]}; }},
    {kBossBeaten, 6, 0, "133080", [](EventParameters p) -> EventWords { return {p[1], CCCommonUtils::getNameById(p[5])}; }},
    {kTerritoryPlaced, 3, 0, "115402", territoryWords},
    {kTerritoryGivenUp, 3, 0, "115401", territoryWords},
};

std::string AllianceEventInfo::getContent() {
    for (const auto& row : allianceEventTexts) {
        if (row.type != type) continue;
        if (params.size() < row.parameters) return langWith(row.key, EventWords(4));
        if (row.place) place = eventPlace(params, row.place, row.parameters);
        return langWith(row.key, row.words(params));
    }
    return type == kAnnouncement || type == kAnnouncement + 1 ? text : "";
}

// --- research

AllianceScienceInfo::AllianceScienceInfo(const Dictionary& record) {
    using S = AllianceScienceInfo;
    static constexpr Field<S> fields[] = {
        SAME_NAMES(S, description, destip, donate, floor, hide, icon, id),
        {"max_lv", &S::maxLevel},
        {"name", &S::name},
        {"points", &S::points},
    };
    fillRecord(*this, fields, record);
}

void AllianceScienceInfo::UpdatePushInfo(const Dictionary& dict) {
    using S = AllianceScienceInfo;
    static constexpr Field<S> fields[] = {
        SAME_NAMES(S, currentPro, level, needPro, nextPara2, para1, para2, star),
        {"finishTime", &S::finishTime, worldSeconds},
        {"startTime", &S::startTime, worldSeconds},
    };
    fillRecord(*this, fields, dict);
}

void AllianceScienceInfo::SetInfoFromServer(const Dictionary& dict, bool donationsOnly) {
    constexpr const char* names[] = {"low", "mid", "high"};
    for (size_t i = 0; i < donations.size(); ++i) {
        const auto value = [&, name = std::string(names[i])](const char* key) { return dict.getInt(name + key); };
        donations[i] = {value("Res"), value("Num"), value("Contribute"), value("Progress"), i == 0 || value("Available") > 0};
    }
    if (!donationsOnly) UpdatePushInfo(dict);
}

void AllianceScienceInfo::forgetAlliance() {
    donations = {};
    level = star = currentPro = needPro = startTime = finishTime = 0;
    para1.clear();
    para2.clear();
    nextPara2.clear();
}

bool AllianceScienceInfo::isResearched() const { return data().getWorldTime() < finishTime; }

AllianceState::AllianceState() {
    const Dictionary* group = LocalController::shared()->getGroupByKey("alliancescience");
    if (!group) return;
    for (auto& [id, record] : *group)
        if (AllianceScienceInfo science(*static_cast<Dictionary*>(record)); !science.hide) sciences.emplace(science.id, science);
}

void AllianceState::updateSciences(const Array* list) {
    eachDictionary(list, [this](const Dictionary& each) {
        if (const auto science = sciences.find(each.getInt("scienceId")); science != sciences.end())
            science->second.SetInfoFromServer(each, false);
    });
    if (list) sumScienceEffects();
}

void AllianceState::sumScienceEffects() {
    scienceEffects.clear();
    for (auto& [id, science] : sciences)
        for (const std::string& effect :
             science.para1.empty() ? std::vector<std::string>() : CCCommonUtils::splitString(science.para1, ";"))
            scienceEffects[toInt(effect)] += float(std::atof(science.para2.c_str()));
}

int AllianceState::scienceLevels() const {
    int levels = 0;
    for (auto& [id, science] : sciences) levels += science.level;
    return levels;
}

int AllianceState::researchedScience() const {
    const auto found = std::ranges::find_if(sciences, [](auto& each) { return each.second.isResearched(); });
    return found == sciences.end() ? 0 : found->first;
}

void AllianceState::forgetAlliance() {
    for (auto& [id, science] : sciences) science.forgetAlliance();
    scienceEffects.clear();
    shopStock.clear();
}

// --- war

void AllianceFightInfo::parseInfo(const std::string& json) {
    const Value fight = Value::parse(json);
    const Value &attacker = fight["att"], &defender = fight["def"], &loot = attacker["res"];
    time = fight["time"].asDouble();
    win = fight["win"].asInt();
    type = fight["type"].asInt();
    role = attacker["role"].asInt();
    if (attacker) {
        attackName = attacker["name"].asString();
        attackAID = attacker["aid"].asString();
        monsterId = attacker["monsterId"].asString();
        attackAlliance = attAsn = attacker["asn"].asString();
    }
    if (defender) {
        defName = defender["name"].asString();
        defAID = defender["defAID"].asString();
        defKill = defender["kill"].asInt();
        defAlliance = defAsn = defender["asn"].asString();
    }
    selfIsAtt = attacker && attackAID == ownAlliance().uid;
    reward.clear();
    for (size_t i = 0; i < loot.size(); ++i) {
        const int resource = loot[i]["t"].asInt(-1), amount = loot[i]["v"].asInt(-1);
        if (resource == -1 || amount <= 0) continue;
        reward += CCCommonUtils::getResourceNameByType(resource) + ":" + std::to_string(amount) + (i + 1 < loot.size() ? "," : "");
    }
    if (reward.empty()) reward = "0";
}

void AllianceActivityInfo::parse(const Dictionary& dict) {
    using S = AllianceActivityInfo;
    static constexpr Field<S> times[] = {
        {"activityET", &S::activityET, worldSeconds},
        {"activityST", &S::activityST, worldSeconds},
        {"nextRoundTime", &S::nextRoundTime, worldSeconds},
        {"rewardTime", &S::rewardTime, worldSeconds},
        {"siegeET", &S::siegeET, worldSeconds},
        {"siegeST", &S::siegeST, worldSeconds},
    };
    static constexpr std::pair<const char*, int S::*> numbers[] = {
        {"allKill", &S::allKill},
        {"allRank", &S::allRank},
        {"count", &S::count},
        {"monsterId", &S::monsterId},
        {"round", &S::round},
        {"state", &S::state},
        {"userKill", &S::userKill},
        {"userRank", &S::userRank},
        {"userState", &S::userState},
        {"x", &S::x},
        {"y", &S::y},
    };
    fillRecord(*this, times, dict);
    for (auto [key, member] : numbers) this->*member = dict.getInt(key);
    monsterInfo = dict.getArray("monsterInfo") ? dict.getArray("monsterInfo") : Array::create();
}

QJAllianceItemInfo* QJAllianceItemInfo::create(const Dictionary* record) {
    using I = QJAllianceItemInfo;
    static constexpr Field<I> fields[] = {
        {"contribution", &I::contribution},
        {"id", &I::configId},
        {"itemid", &I::itemId},
        {"max", &I::maxCount},
        {"schedule", &I::schedule},
    };
    auto* item = autoreleased(new I());
    if (record) fillRecord(*item, fields, *record);
    return item->itemId >= 1 && item->maxCount >= 1 && !item->configId.empty() ? item : nullptr;
}

AllianceShieldInfo AllianceShieldInfo::from(const Dictionary& dict) {
    using S = AllianceShieldInfo;
    static constexpr Field<S> fields[] = {SAME_NAMES(S, abbr, allianceId, icon, name, picVer, type, uid, uuid)};
    S block;
    fillRecord(block, fields, dict);
    return block;
}

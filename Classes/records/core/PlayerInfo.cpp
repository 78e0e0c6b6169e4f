#include "PlayerInfo.h"
#include "Ext/LocalController.h"
#include "Ext/utils/pictureUtils.h"
#include "engine/base/convert.h"
#include "records/GlobalData.h"
#include "records/alliance/AllianceInfo.h"
#include "records/core/EffectState.h"
#include "records/data.h"
#include "records/fillRecord.h"
#include "records/lord/GeneralInfo.h"
#include "records/store/VipUtil.h"

using P = PlayerInfo;

// The "user" of the init reply.
constexpr Field<P> userFields[] = {
    {"abTest", &P::abTest},
    {"alivedays", &P::aliveDays},
    {"allianceId", &P::allianceId},
    {"alsignrewardlog", &P::alSignRewardLog},
    SAME_NAMES(P, bindFlag, chNameCount, country),
    {"countryflag", &P::countryFlag},
    {"crossFightSrcServerId", &P::crossFightSrcServerId},
    {"currentday", &P::currentDay},
    SAME_NAMES(P, exp, gmFlag, gold, inviCode),
    {"isfirstJoin", &P::isFirstJoin},
    SAME_NAMES(P, lastUpdateTime, level, maxExp, name, nickName, officer, openedSystem),
    {"payDollerTotal", &P::payDollarTotal},
    SAME_NAMES(P, payTotal, pic, picVer, regCountry),
    {"regTime", &P::regTime, wholeSeconds},
    SAME_NAMES(P, relinquishEndTime, relinquishFlag, serverName),
    {"thismonthsigndays", &P::thisMonthSignDays},
    {"uid", &P::uid},
    {"un_officer", &P::unOfficer},
    {"un_relinquishEndTime", &P::unRelinquishEndTime},
};

// Any dictionary with player data. The order counts: "playerName" beats "name", "playerId" beats "uid".
constexpr Field<P> infoFields[] = {
    SAME_NAMES(P, serverName, serverId, sciencePower, battleLose, armyDead, armyPower, firstAreaPower, fortPower, equipPower, abTest),
    SAME_NAMES(P, trooptranPower, armyCure, zombieBattleWin, moveCityTotal, battleWin, playerPower, commanderPower, armyKill),
    SAME_NAMES(P, buildingPower, defenseWin, heroPower, attackLose, detectNum, cityDes, attackWin),
    {"questpower", &P::questPower},
    {"name", &P::name},
    {"uid", &P::uid},
    {"alivedays", &P::aliveDays},
    SAME_NAMES(P, power, isApplied, rank, pointId, invited),
    {"playerName", &P::name},
    {"playerId", &P::uid},
    SAME_NAMES(P, exp, maxExp, level, mainCityLv, officer),
    {"un_officer", &P::unOfficer},
    SAME_NAMES(P, pic, regCountry, picVer, allProperties, officerProperties, equipmentProperties, scienceProperties, allianceProperties),
    {"brand", &P::monthCardBrand},
    {"bubble", &P::monthCardBubble},
};

constexpr Field<P> militaryFields[] = {
    {"WORLD_MARCH_SOLDIER", &P::worldMarchSoldier},
    {"WORLD_MARCH_COUNT", &P::worldMarchCount},
    {"ARM_ADD_MAX_PER", &P::armAddMaxPer},
};
// The server has no life bonus of riders; the foot soldiers' stands in.
constexpr const char* militaryTextKeys[] = {"ARM_ADD_SPEED",
                                            "MARCH_SPEED",
                                            "FOOT_ARMY_ATK_ADD",
                                            "FOOT_ARMY_DEFENSE",
                                            "FOOT_ARMY_LIFE",
                                            "RIDE_ARMY_ATK_ADD",
                                            "RIDE_ARMY_DEFENSE",
                                            "FOOT_ARMY_LIFE",
                                            "BOW_ARMY_ATK_ADD",
                                            "BOW_ARMY_DEFENSE",
                                            "BOW_ARMY_LIFE"};

constexpr const char* kUsualPic = "g044";
static bool noPic(const std::string& pic) { return pic.empty() || pic == "0"; }

PlayerInfo::PlayerInfo() : allianceInfo(CCSafeObject<AllianceInfo>::adopt(new AllianceInfo())) { militaryTexts.fill("0"); }
PlayerInfo::~PlayerInfo() = default;

void PlayerInfo::fillUser(const Dictionary& user) { fillRecord(*this, userFields, user); }

void PlayerInfo::updateInfo(const Dictionary& dict) {
    previousTotalPower = getTotalPower();
    fillRecord(*this, infoFields, dict);
    if (dict.has("score")) {
        int old = std::exchange(vipScore, dict.getInt("score"));
        if (vipScore > old && uid == player().uid) updateVipEffect(false);
    }
    if (noPic(pic)) pic = kUsualPic;
    if (Array* list = dict.getArray("userGenerals")) {
        generals.clear();  // the list may be empty
        parseGenerals(list);
    }
    if (Dictionary* military = dict.getDictionary("military")) {
        fillRecord(*this, militaryFields, *military);
        for (size_t i = 0; i < militaryTexts.size(); ++i) storeValue(militaryTexts[i], military->objectForKey(militaryTextKeys[i]));
    }
    totalPower = getTotalPower();
}

void PlayerInfo::reset() {
    level = country = 0;
    name.clear();
    nickName.clear();
    uid.clear();
    pic.clear();
    roomName.clear();
    officer.clear();
    unOfficer.clear();
    for (double P::* part : {&P::power,
                             &P::playerPower,
                             &P::commanderPower,
                             &P::armyPower,
                             &P::fortPower,
                             &P::sciencePower,
                             &P::buildingPower,
                             &P::heroPower,
                             &P::equipPower,
                             &P::trooptranPower,
                             &P::questPower,
                             &P::firstAreaPower,
                             &P::relinquishEndTime})
        this->*part = 0;
    for (int P::* count : {&P::battleWin,
                           &P::battleLose,
                           &P::attackWin,
                           &P::attackLose,
                           &P::defenseWin,
                           &P::armyKill,
                           &P::armyDead,
                           &P::armyCure,
                           &P::detectNum,
                           &P::cityDes,
                           &P::zombieBattleWin,
                           &P::moveCityTotal,
                           &P::rank,
                           &P::pointId,
                           &P::mainCityLv,
                           &P::worldMarchSoldier,
                           &P::worldMarchCount,
                           &P::armAddMaxPer})
        this->*count = 0;
    militaryTexts.fill("");
}

void PlayerInfo::updateVipEffect(bool withConfig) {
    effectState().vipEffectMap.clear();
    Dictionary* level = LocalController::shared()->getObjectByKey(std::to_string(6999 + VipUtil::getVipLevel(vipScore)));
    std::string effects = level->getString("effect");
    for (std::string_view effect : splitText(effects, "|"))
        if (auto parts = splitText(effect, ";"); parts.size() == 2) effectState().vipEffectMap[toInt(parts[0])] = toInt(parts[1]);
    if (!withConfig) return;
    for (auto& [id, record] : *LocalController::shared()->getGroupByKey("vip"))
        if (auto* dict = dynamic_cast<Dictionary*>(record)) effectState().vipConfigMap[dict->getInt("id")] = dict;
}

void PlayerInfo::parseGenerals(const Array* list) {
    if (!list || !list->count()) return;
    generals.clear();
    eachDictionary(list, [&](Dictionary& dict) {
        GeneralInfo* general = GeneralInfo::create(dict);
        generals.push_back(general);
    });
}

void PlayerInfo::initFacilitiesBuffInfo(int itemId, int index, int effectId, float value, int endTime) {
    if (index >= 0 && index < int(facilityBuffs.size())) facilityBuffs[index] = {itemId, effectId, value, endTime};
}

double PlayerInfo::getTotalPower() const {
    return std::max(0.0,
                    buildingPower + sciencePower + armyPower + fortPower + questPower + playerPower + heroPower + equipPower +
                        trooptranPower + commanderPower);
}

int PlayerInfo::getPayLevel() const {
    if (payDollarTotal <= 0) return 0;
    int level = 1;
    for (double limit : {100, 1000, 5000, 10000, 30000}) level += payDollarTotal >= limit;
    return level;
}

double PlayerInfo::getAttributeByKey(const std::string& key) const {
    // clang-format off
    static const std::map<std::string, std::variant<int P::*, double P::*>> members = {
        {"attack_lose", &P::attackLose},   {"attack_win", &P::attackWin},       {"defense_win", &P::defenseWin}, {"heal_troops", &P::armyCure},
        {"kill_troops", &P::armyKill},     {"loss_troops", &P::armyDead},       {"power_build", &P::buildingPower}, {"power_equip", &P::equipPower},
        {"power_fudao", &P::firstAreaPower}, {"power_lord", &P::playerPower},   {"power_science", &P::sciencePower}, {"power_trap", &P::fortPower},
        {"power_troops", &P::armyPower},   {"scout_num", &P::detectNum},        {"war_lose", &P::battleLose},    {"war_win", &P::battleWin},
    };
    // clang-format on
    if (auto found = members.find(key); found != members.end())
        return std::visit([&](auto member) { return double(this->*member); }, found->second);
    if (key == "power_sum") return playerPower + armyPower + buildingPower + sciencePower + fortPower + equipPower;
    if (key == "win_rate") {
        long long battles = (long long)battleWin + attackLose;
        return battles ? double(100LL * battleWin / battles) : 0;
    }
    return -1;
}

std::string PlayerInfo::getPic() const { return (noPic(pic) ? kUsualPic : pic) + ".png"; }
std::string PlayerInfo::getBodyPic() const { return (noPic(pic) ? kUsualPic : replaceAll(pic, "g063", "g026")) + "_middle.png"; }

std::string PlayerInfo::getCountryFlagPicName(const std::string& country) const {
    int symbol = GlobalData::shared()->nationalFlagSymbol;
    if (symbol == 1 || (symbol == 2 && regCountry == "CN")) return "CountryFlag.png";
    return (country.empty() ? countryFlag : country) + ".png";
}

std::string PlayerInfo::getCustomPicUrl() const { return CCCommonUtils::getCustomPicUrl(uid, picVer); }
bool PlayerInfo::isUseCustomPic() const { return CCCommonUtils::isUseCustomPic(picVer); }

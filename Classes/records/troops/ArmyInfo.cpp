/*
 * Fills a unit or a drill place from a dictionary through a table of keys, then adds what a plain
 * copy can't give, such as the end of training. Names, icons and features aren't kept but looked
 * up by armyId on each call, so armyId must be set before they are asked for.
 */
#include "ArmyInfo.h"
#include "Ext/LocalController.h"
#include "Ext/utils/configUtils.h"
#include "Ext/utils/textUtils.h"
#include "engine/base/convert.h"
#include "records/GlobalData.h"

using A = ArmyInfo;
constexpr Field<A> armyFields[] = {
    {"id", &A::armyId},
    {"range", &A::range},
    {"heal_silver", &A::healSilver},
    {"heal_res", &A::healRes},
    {"heal_time", &A::healTime},
    SAME_NAMES(A, time, free, upkeep, defen),
    {"defen", &A::defence},
    SAME_NAMES(A, move, attack, pve, wood, food, silver, iron, stone, load, power, speed, train, march, health),
    {"level", &A::armyLevel},
};

ArmyInfo::ArmyInfo(const Dictionary& dict) : isArmy(true) { setArmyInfo(dict); }

void ArmyInfo::setArmyInfo(const Dictionary& dict) {
    fillRecord(*this, armyFields, dict);
    item = dict.getString("item");
    if (dict.has("finish")) {
        // Cleared first because setFinishiTime returns early on an empty "finish": an empty one
        // thus ends the training, while a missing one leaves finishTime alone.
        finishTime = 0;
        setFinishiTime(dict);
    }
    if (dict.has("arm_1")) arm1 = dict.getInt("arm_1");
    else {
        // Without "arm_1" the level and arm1 come from the configuration record. armyId must be
        // known by now, so this can't go before fillRecord.
        CCSafeObject<Dictionary> config = LocalController::shared()->getObjectByKey(armyId);
        armyLevel = config->getInt("level");
        arm1 = config->getInt("arm_1");
    }
}

void ArmyInfo::setFinishiTime(const Dictionary& dict) {
    if (dict.getString("finish").empty()) return;
    storeValue(finishTime, dict.objectForKey("finish"), worldSeconds);
    train = dict.getInt("train");
}

std::string ArmyInfo::getRealItemId() const { return std::to_string(toInt(armyId)); }
std::string ArmyInfo::getName() const { return CCCommonUtils::getNameById(getRealItemId()); }
std::string ArmyInfo::getDesc() const { return lang(CCCommonUtils::getPropById(armyId, "description")); }
std::string ArmyInfo::getIcon() const { return CCCommonUtils::getPropById(armyId, "icon") + ".png"; }
std::string ArmyInfo::getBuildId() const { return CCCommonUtils::getPropById(armyId, "buildId"); }
int ArmyInfo::getImTroopAmount() const { return toInt(CCCommonUtils::getPropById(armyId, "im_troop_amount")); }

int ArmyInfo::getServerAmount() const {
    // Entries are "id;amount", split by "|": with "107000;50|107200;80" the unit 107200 gets 80.
    // One with fewer than two fields is passed over.
    for (std::string_view entry : splitText(GlobalData::shared()->mercenary, "|"))
        if (const auto fields = splitText(entry, ";"); fields.size() >= 2 && fields[0] == armyId) return toInt(fields[1]);
    return 0;
}

std::string ArmyInfo::getAttrIcon(int index) const { return pieceAt(CCCommonUtils::getPropById(armyId, "featureicon"), ";", index); }
std::string ArmyInfo::getAttrSkill(int index) const { return pieceAt(CCCommonUtils::getPropById(armyId, "skill_type2"), ";", index); }
std::pair<std::string, std::string> ArmyInfo::getAttrDesc(int index) const {
    // Two levels of separators: from "a;b|c;d", index 1 takes "c;d" and returns c and d.
    const std::string entry = pieceAt(CCCommonUtils::getPropById(armyId, "featuredescription"), "|", index);
    return {pieceAt(entry, ";", 0), pieceAt(entry, ";", 1)};
}

using T = TrainInfo;
constexpr Field<T> trainFields[] = {
    SAME_NAMES(T, id, name, cost, icon),
    {"rate_exp", &T::rateExp},
    {"total_time", &T::totalTime},
    {"spending", &T::spending},
    {"suddenly", &T::suddenly},
    {"entry_time", &T::entryTime},
};

TrainInfo::TrainInfo(const Dictionary& config) : cost(0) {
    fillRecord(*this, trainFields, config);
    available = cost == 0;
}

void TrainInfo::updateTrainInfo(const Dictionary& server) {
    // An empty genUid or finish keeps the former value, whereas end is taken over every time.
    if (!server.getString("genUid").empty()) genUid = server.getString("genUid");
    if (!server.getString("finish").empty()) finish = server.getDouble("finish");
    end = server.getDouble("end");
    double left = end / 1000 - GlobalData::shared()->getTimeStamp();
    // A cost or an end of 0 opens the place whatever the clock says. Otherwise a full second must
    // be left: an end of 5000 ms still counts at second 4, not at 5.
    if (left >= 1 || cost == 0 || end == 0) available = true;
}

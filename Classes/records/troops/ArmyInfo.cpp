#include "ArmyInfo.h"
#include "Ext/LocalController.h"
#include "records/GlobalData.h"

using A = ArmyInfo;
// clang-format off
constexpr Field<A> armyFields[] = {
    {"id", &A::armyId},       {"range", &A::range},     {"heal_silver", &A::healSilver}, {"heal_res", &A::healRes}, {"heal_time", &A::healTime},
    {"time", &A::time},       {"free", &A::free},       {"upkeep", &A::upkeep},          {"defen", &A::defen},      {"defen", &A::defence},
    {"move", &A::move},       {"attack", &A::attack},   {"pve", &A::pve},                {"wood", &A::wood},        {"food", &A::food},
    {"silver", &A::silver},   {"iron", &A::iron},       {"stone", &A::stone},            {"load", &A::load},        {"power", &A::power},
    {"speed", &A::speed},     {"train", &A::train},     {"march", &A::march},            {"health", &A::health},    {"level", &A::armyLevel},
};
// clang-format on

ArmyInfo::ArmyInfo(const Dictionary& dict) : isArmy(true) { setArmyInfo(dict); }

void ArmyInfo::setArmyInfo(const Dictionary& dict) {
    fillRecord(*this, armyFields, dict);
    item = dict.getString("item");
    if (dict.has("finish")) {
        finishTime = 0;
        setFinishiTime(dict);
    }
    if (dict.has("arm_1")) arm1 = dict.getInt("arm_1");
    else {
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

using T = TrainInfo;
// clang-format off
constexpr Field<T> trainFields[] = {
    {"id", &T::id},           {"name", &T::name},         {"cost", &T::cost},           {"icon", &T::icon},            {"rate_exp", &T::rateExp},
    {"total_time", &T::totalTime}, {"spending", &T::spending}, {"suddenly", &T::suddenly}, {"entry_time", &T::entryTime},
};
// clang-format on

TrainInfo::TrainInfo(const Dictionary& config) : cost(0) {
    fillRecord(*this, trainFields, config);
    available = cost == 0;
}

void TrainInfo::updateTrainInfo(const Dictionary& server) {
    if (!server.getString("genUid").empty()) genUid = server.getString("genUid");
    if (!server.getString("finish").empty()) finish = server.getDouble("finish");
    end = server.getDouble("end");
    double left = end / 1000 - GlobalData::shared()->getTimeStamp();
    if (left >= 1 || cost == 0 || end == 0) available = true;
}

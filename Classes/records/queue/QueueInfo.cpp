#include "QueueInfo.h"
#include "engine/base/clock.h"
#include "queueTypes.h"
#include "records/GlobalData.h"
#include "records/city/buildingTypes.h"
#include "records/fillRecord.h"

static double isNotOne(const ValueObject& value) { return value.longValue() == 0; }

constexpr Field<QueueInfo> timeFields[] = {
    {"updateTime", &QueueInfo::finishTime, worldSeconds},
    {"startTime", &QueueInfo::startTime, worldSeconds},
    {"isHelped", &QueueInfo::canHelp, isNotOne},
    {"reduceSec", &QueueInfo::helpReduceTime, wholeSeconds},
};

constexpr Field<QueueInfo> queueFields[] = {
    {"type", &QueueInfo::type},
    {"uuid", &QueueInfo::uuid},
    {"endTime", &QueueInfo::endTime, worldSeconds},
};

void QueueInfo::fillTimes(const Dictionary& dict) { fillRecord(*this, timeFields, dict); }

QueueInfo::QueueInfo(const Dictionary& dict) {
    fillRecord(*this, queueFields, dict);
    fillTimes(dict);
    qid = dict.getInt("qid") + queueTypes::idBase(type);
    if (Dictionary* job = dict.getDictionary("itemObj"); job && queueTypes::of(type).keyed) fillJob(*job);
}

void QueueInfo::fillJob(const Dictionary& job) {
    itemId = job.getInt(type == queueTypes::kHiring ? "armyId" : "itemId");
    if (type == queueTypes::kHiring) armyNum = job.getInt("num");
    para = type == queueTypes::kMaterials ? job.getInt("para") : 0;
    allianceId = type == queueTypes::kMaterials ? job.getString("allId") : "";
    if (itemId == 0) key.clear();
    else if (type == queueTypes::kBuilding) key = std::to_string(buildingIds::of(itemId, job.getInt("pos")));
    else key = std::to_string(itemId * 100LL + type);
}

double QueueInfo::getTime() const {
    return type == queueTypes::kMarch ? GlobalData::shared()->getMarchTime() : GlobalData::shared()->getWorldTime();
}

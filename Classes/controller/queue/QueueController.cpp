#include "QueueController.h"
#include "Ext/CCCommonUtils.h"
#include "Ext/CCSafeNotificationCenter.h"
#include "Ext/GUI/WaitInterface.h"
#include "controller/city/FunBuildController.h"
#include "engine/base/convert.h"
#include "engine/base/find.h"
#include "engine/scene/scheduler.h"
#include "records/GlobalData.h"
#include "records/data.h"
#include "records/fillRecord.h"
#include "records/queue/QueueState.h"

static CCSafeObject<QueueController> s_instance;

QueueController::QueueController() = default;

QueueController* QueueController::getInstance() {
    if (!s_instance) {
        s_instance = CCSafeObject<QueueController>::adopt(new QueueController());
        Scheduler::getInstance().schedule(s_instance.get(), &QueueController::onEnterFrame, 1);
    }
    return s_instance;
}

void QueueController::purgeData() {
    if (!s_instance) return;
    Scheduler::getInstance().unscheduleAllForTarget(s_instance);
    CCSafeNotificationCenter::getInstance()->removeAllObserver(s_instance);
    s_instance = nullptr;
}

// --- look-ups

// The first queue, in order of ids, that fits.
template <class Fits> static QueueInfo* first(Fits fits) {
    for (auto& [qid, queue] : queueState().queueMap)
        if (fits(queue)) return &queue;
    return nullptr;
}
template <class Fits> static QueueInfo* firstOf(int type, Fits fits) {
    return first([&](const QueueInfo& queue) { return queue.type == type && fits(queue); });
}
template <class Fits> static int countOf(int type, Fits fits) {
    int count = 0;
    for (auto& [qid, queue] : queueState().queueMap) count += queue.type == type && fits(queue);
    return count;
}
static int idOr(const QueueInfo* queue, int none) { return queue ? queue->qid : none; }

QueueInfo* QueueController::getQueueInfoById(int qid) const { return qid < 0 ? nullptr : findIn(queueState().queueMap, qid); }
int QueueController::getQueueQidByKey(const std::string& key) const {
    return idOr(first([&](const QueueInfo& queue) { return queue.key == key; }), 0);
}
int QueueController::getQueueQidByUuid(const std::string& uuid) const {
    return idOr(first([&](const QueueInfo& queue) { return queue.uuid == uuid; }), 0);
}
double QueueController::getFinishTimeByKey(const std::string& key) const {
    QueueInfo* queue = getQueueInfoById(getQueueQidByKey(key));
    return queue ? queue->finishTime : 0;
}

int QueueController::getMinTimeQidByType(int type, const std::string& key) const {
    const double now = data().getWorldTime();
    if (!key.empty())
        return idOr(firstOf(type, [&](const QueueInfo& queue) { return queue.isOccupied(now) && queue.key == key; }), QUEUE_NONE);
    // One whose rent is over takes no other job, so he comes last.
    const auto order = [now](const QueueInfo& queue) { return std::pair(queue.endTime != 0 && queue.endTime <= now, queue.finishTime); };
    const QueueInfo* soonest = nullptr;
    for (auto& [qid, queue] : queueState().queueMap)
        if (queue.type == type && queue.isOccupied(now) && (!soonest || order(queue) < order(*soonest))) soonest = &queue;
    return idOr(soonest, QUEUE_NONE);
}
int QueueController::getCanRecQidByType(int type) const {
    const double now = data().getWorldTime();
    return idOr(firstOf(type, [&](const QueueInfo& queue) { return queue.isCollectable(now); }), QUEUE_NONE);
}

// A rented queue must last as long as the job, but the second builder ends what he began.
int QueueController::canMakeItemByType(int type, double seconds) const {
    const double now = data().getWorldTime();
    return idOr(firstOf(type,
                        [&](const QueueInfo& queue) {
                            if (!queue.isIdle(now) || queue.qid >= QUEUE_NONE) return false;
                            if (queue.endTime == 0) return true;
                            if (type == queueTypes::kResearch && queue.isSecond()) return queue.endTime >= now;
                            if (type == queueTypes::kBuilding && queue.isSecond()) return queue.endTime > now;
                            return queue.endTime - now >= seconds;
                        }),
                QUEUE_NONE);
}
bool QueueController::checkIsExistAndCanMake(int buildingType) const {
    const int type = queueTypes::ofBuilding(buildingType);
    return type != -1 && canMakeItemByType(type, 1) != QUEUE_NONE;
}

int QueueController::getQueueNumByType(int type) const {
    return countOf(type, [now = data().getWorldTime()](const QueueInfo& queue) { return queue.isBusy(now); });
}
int QueueController::getQueueCanHelpNumType(int type) const {
    return countOf(type, [now = data().getWorldTime()](const QueueInfo& queue) { return queue.isBusy(now) && queue.canHelp; });
}
int QueueController::getAllQidByType(int type, std::vector<int>& out) const {
    const double now = data().getWorldTime();
    for (auto& [qid, queue] : queueState().queueMap)
        if (queue.type == type && queue.isOccupied(now)) out.push_back(qid);
    return int(out.size());
}
int QueueController::getAllQidByTypeAll(int type, std::vector<int>& out) const {
    for (auto& [qid, queue] : queueState().queueMap)
        if (queue.type == type) out.push_back(qid);
    std::sort(out.begin(), out.end());
    return int(out.size());
}

int QueueController::getScienceFreeNum() const {
    return countOf(queueTypes::kResearch, [now = data().getWorldTime()](const QueueInfo& queue) {
        return !queue.hasJob() && queue.qid < QUEUE_NONE && (queue.endTime == 0 || queue.endTime > now);
    });
}
static bool researches(bool second) {
    const double now = data().getWorldTime();
    return firstOf(queueTypes::kResearch, [&](const QueueInfo& queue) { return queue.isSecond() == second && queue.isOccupied(now); });
}
bool QueueController::get1ScienceIsInUse() const { return researches(false); }
bool QueueController::get2ScienceIsInUse() const { return researches(true); }
bool QueueController::get2ScienceIsEnable() const {
    if (countOf(queueTypes::kResearch, [](const QueueInfo&) { return true; }) < 2) return false;
    const double now = data().getWorldTime();
    return firstOf(queueTypes::kResearch, [&](const QueueInfo& queue) { return queue.isSecond() && queue.endTime > now; });
}

static QueueInfo* hiring() {
    return firstOf(queueTypes::kHiring, [](const QueueInfo& queue) { return queue.hasJob(); });
}
bool QueueController::bIsHireArmyState() const {
    QueueInfo* queue = hiring();
    return queue && queue->finishTime > data().getWorldTime();
}
bool QueueController::getHireCampRunState() const {
    return firstOf(queueTypes::kHiring, [now = data().getWorldTime()](const QueueInfo& queue) { return queue.finishTime > now; });
}
Dictionary* QueueController::getHireArmyStateData() const {
    Dictionary* state = Dictionary::create();
    if (QueueInfo* queue = hiring()) {
        state->set("finishTime", queue->finishTime);
        state->set("qid", queue->qid);
        state->set("startTime", queue->startTime);
        state->set("uuid", queue->uuid);
    }
    return state;
}

int QueueController::getItemId(const std::string& key) { return int(toLong(key) / 100); }
std::string QueueController::getJobName(const QueueInfo& queue) {
    const int id = queue.type == queueTypes::kBuilding ? buildingIds::typeOf(toInt(queue.key)) : getItemId(queue.key);
    return CCCommonUtils::getNameById(std::to_string(id));
}

int QueueController::isProceedingQuest(int target, int otherTarget) const {
    for (int builder : {1, 2}) {
        QueueInfo* queue = getQueueInfoById(getQID(queueTypes::kBuilding) + builder);
        if (queue && queue->itemId != 0 && (queue->itemId == target || queue->itemId == otherTarget)) return builder;
    }
    return 0;
}

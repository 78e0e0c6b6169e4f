// Asks for the truth about own marches whose end nobody told.
#include "lateMarches.h"
#include "EnemyInfoController.h"
#include "commands/marches/MarchCommands.h"
#include "controller/world/WorldController.h"
#include "marchTraces.h"
#include "records/data.h"
#include "records/troops/TroopState.h"

TimeUpMarchProcesser* TimeUpMarchProcesser::getInstance() { return &GlobalData::state<TimeUpMarchProcesser>(); }

void TimeUpMarchProcesser::check(const MarchInfo& march) {
    // An empty or different owner name also takes a march off the list, so the tutorial's marches
    // never lead to a request.
    if (!march.isOwn() || march.ownerName != player().name || march.state != kMarchGoing) removeTimeUpMarch(march.uuid);
    else if (worldNow() > march.endTime && !isOneOf(march.method, {kMissileMarch, kAllianceEventMarch, kAllianceEventReply}))
        addTimeUpMarch(march.uuid);
}

bool TimeUpMarchProcesser::isNeedSendRequest() const {
    constexpr double kWait = 5000;
    // The test for an empty list is needed, because all_of is true when there are no entries.
    return !m_overdue.empty() && std::ranges::all_of(m_overdue, [](const auto& entry) { return entry.second < worldNow() - kWait; });
}

void TimeUpMarchProcesser::refresh() {
    constexpr int kMostRequests = 3;
    if (m_requests < kMostRequests && isNeedSendRequest()) sendRequest();
}

void TimeUpMarchProcesser::sendRequest() {
    // Leaving here neither counts a request nor touches the moments, so the full number is still
    // there after the lesson.
    if (world().isInScriptedLesson) return;
    for (auto& [uuid, since] : m_overdue) since = worldNow();
    (new WorldMarchTimeUpCheckCommand)->sendAndRelease();
    ++m_requests;
}

void TimeUpMarchProcesser::requestDataBack(const Dictionary& reply) {
    readTroopsAtHome(reply);
    for (auto& [uuid, march] : world().marches)
        if (march.isOwn()) {
            eraseMarchDrawing(march);
            removeMarchRow(uuid);
        }
    std::erase_if(world().marches, [](const auto& entry) { return entry.second.isOwn(); });
    // The queues are emptied before the new list is read, since reading it adds rows for own
    // marches again.
    world().removeAllQueue();
    world().initMarchInfo(reply.getArray("m"));
    // A march that the server still lists keeps its moment and can lead to another request; one
    // that is gone from the table is forgotten.
    std::erase_if(m_overdue, [](const auto& entry) { return !world().bHaveThisMarch(entry.first); });
    world().readStamina(reply);
    enemyInfo().initEnemyData(reply);
}

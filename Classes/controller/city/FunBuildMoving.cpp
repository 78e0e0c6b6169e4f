// Moving buildings: the player picks two places, and what stands there changes them.
#include "Ext/CCSafeNotificationCenter.h"
#include "FunBuildController.h"
#include "cityHooks.h"
#include "commands/Request.h"
#include "controller/items/ToolController.h"
#include "controller/queue/QueueController.h"
#include "records/city/CityState.h"
#include "records/city/notices.h"

void FunBuildController::OpenMoveBuild() {
    m_moveMode = true;
    postNotification(notice::moveBegun, String::create("-1"));
}

void FunBuildController::SetMoveBuildPos(int pos) {
    m_movePositions.push_back(pos);
    if (m_movePositions.size() == 2) cityHooks().confirmMove();
    postNotification(notice::moveBegun, String::create(std::to_string(pos)));
}

void FunBuildController::CancelLastSetPos() {
    if (m_movePositions.size() != 2) return;
    const int pos = m_movePositions.back();
    m_movePositions.pop_back();
    postNotification(notice::moveUndone, String::create(std::to_string(pos)));
}

void FunBuildController::CancelMoveBuild() {
    m_moveMode = false;
    m_movePositions.clear();
    postNotification(notice::moveEnded);
}

void FunBuildController::endMoveMode() {
    cityHooks().endMoveMode();
    if (m_moveMode) CancelMoveBuild();
}

void FunBuildController::StartMoveBuild(int gold) {
    if (m_movePositions.size() < 2) return;
    CommandBase* request = Request::make("build.move");
    request->putParam("pos1", m_movePositions[0]);
    request->putParam("pos2", m_movePositions[1]);
    request->putParam("gold", gold);
    request->onReply([](const Dictionary& params) { buildings().EndMoveBuild(params); });
    request->undo([] { buildings().endMoveMode(); });  // without an answer it may have worked
    request->withSpinner()->sendAndRelease();
}

// Two buildings change places, or one goes to an empty place. What they will be goes with them.
static void exchange(std::map<int, FunBuildInfo>& table, int a, int b, int newA, int newB) {
    // The nodes stay: actors of the city point to them.
    auto first = table.extract(a), second = table.extract(b);
    auto place = [&](auto& node, int id) {
        if (!node) return;
        node.key() = id;
        node.mapped().buildKey = id;
        node.mapped().pos = buildingIds::placeOf(id);
        table.insert(std::move(node));
    };
    place(first, newA);
    place(second, newB);
}

void FunBuildController::EndMoveBuild(const Dictionary& params) {
    if (params.has("count")) tools().addTool(itemIds::kMovingPermit, params.getInt("count"));
    setGold(params, "remainGold");
    const int pos1 = params.getInt("pos1"), pos2 = params.getInt("pos2");
    const int a = getBuildIdByPos(pos1), b = getBuildIdByPos(pos2);
    const int newA = a >= 1 ? getBuildKey(buildingIds::typeOf(a), pos2) : 0, newB = b >= 1 ? getBuildKey(buildingIds::typeOf(b), pos1) : 0;
    QueueInfo* queueA = a >= 1 ? queues().getQueueInfoById(queues().getQueueQidByKey(std::to_string(a))) : nullptr;
    QueueInfo* queueB = b >= 1 ? queues().getQueueInfoById(queues().getQueueQidByKey(std::to_string(b))) : nullptr;
    auto isPlace = [](int pos) { return pos >= 0 && pos < buildingIds::kPlaces; };
    if (pos1 == pos2 || !isPlace(pos1) || !isPlace(pos2)) return endMoveMode();
    exchange(cityState().buildingMap, a, b, newA, newB);
    exchange(cityState().nextLevelMap, a, b, newA, newB);
    if (queueA) queueA->key = std::to_string(newA);
    if (queueB) queueB->key = std::to_string(newB);

    Dictionary* moved = Dictionary::create();
    const std::pair<const char*, int> parts[] = {
        {"oldBuild1", a}, {"oldBuild2", b}, {"newBuild1", newA}, {"newBuild2", newB}, {"pos1", pos1}, {"pos2", pos2}};
    for (auto& [key, number] : parts) moved->set(key, std::to_string(number));
    postNotification(notice::buildingsMoved, moved);
    endMoveMode();
}

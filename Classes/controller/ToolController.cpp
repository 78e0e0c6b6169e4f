/*
 * Holds the items of the "goods" configuration with the player's counts. The server's init and
 * pushes update records that exist already and skip ids the configuration lacks. Speed-ups change
 * gold, counts and queues at once and are added up in accPropMap, which pendingItems writes out as
 * text. purgeData drops the instance, and the next getInstance builds one from the configuration,
 * without the server's data until initToolData runs.
 */
#include "ToolController.h"
#include "Ext/CCCommonUtils.h"
#include "Ext/CCSafeNotificationCenter.h"
#include "Ext/LocalController.h"
#include "cityHooks.h"
#include "engine/base/convert.h"
#include "records/GlobalData.h"
#include "records/fillRecord.h"

static CCSafeObject<ToolController> s_instance;

ToolController* ToolController::getInstance() {
    if (!s_instance) s_instance = CCSafeObject<ToolController>::adopt(new ToolController());
    return s_instance;
}
void ToolController::purgeData() { s_instance = nullptr; }

ToolController::ToolController() {
    for (auto& [id, record] : *LocalController::shared()->getGroupByKey("goods"))
        if (auto* dict = dynamic_cast<Dictionary*>(record)) m_tools.emplace(dict->getInt("id"), ToolInfo(*dict));
}

ToolInfo& ToolController::getToolInfoById(int id) {
    if (auto found = m_tools.find(id); found != m_tools.end()) return found->second;
    return m_none = ToolInfo();
}

int ToolController::getSPDItem(int queueKind) const {
    // An item with type2 1 fits whatever queue is asked for.
    for (auto& [id, tool] : m_tools)
        if (tool.type == 2 && (tool.type2 == queueKind || tool.type2 == 1) && tool.CNT > 0) return id;
    return -1;
}

// Adds up at most ten ids in a row and stops at the first gap: from 100, with 100, 101, 102 and
// 104 known, it counts three.
int ToolController::getMateCntByType(int firstId) const {
    int sum = 0;
    for (auto tool = m_tools.find(firstId); tool != m_tools.end() && tool->first < firstId + 10; ++tool) {
        sum += tool->second.CNT;
        if (!m_tools.contains(tool->first + 1)) break;
    }
    return sum;
}

void ToolController::addTool(int id, int count, const std::string& uuid, double vanishTime) {
    ToolInfo& tool = getToolInfoById(id);
    tool.setCNT(count);
    // A time of 0 and an empty uuid mean "keep the old one", so takeLocally can change the count
    // alone.
    if (vanishTime != 0) tool.vanishTime = vanishTime;
    if (!uuid.empty()) tool.uuid = uuid;
    postNotification("msg.tool.change", Integer::create(id));
}

void ToolController::pushAddTool(const Dictionary& item) {
    auto found = m_tools.find(item.getInt("itemId"));
    if (found == m_tools.end()) return;
    found->second.SetInfoFromServer(item);
    // Posted without an id, unlike in addTool, so observers must expect null.
    postNotification("msg.tool.change");
}

int ToolController::takeLocally(int id, int count) {
    ToolInfo& tool = getToolInfoById(id);
    // Asked for 5 with 3 left, it takes 3; a negative count takes 0 and posts nothing.
    const int taken = std::clamp(count, 0, tool.CNT);
    if (taken) addTool(id, tool.CNT - taken);
    return taken;
}

void ToolController::initToolData(const Dictionary& init) {
    for (const char* section : {"items", "partArray", "materialArray"})
        eachDictionary(init.getArray(section), [this](const Dictionary& item) {
            if (auto found = m_tools.find(item.getInt("itemId")); found != m_tools.end()) found->second.SetInfoFromServer(item, true);
        });
}

bool ToolController::useSpeedUp(int qid, int itemId, bool buy) {
    GlobalData& data = *GlobalData::shared();
    auto queue = data.queueMap.find(qid);
    auto tool = m_tools.find(itemId);
    // Each refusal comes before the first change of its path, so false means that gold, count and
    // queue are as before.
    if (queue == data.queueMap.end() || tool == m_tools.end() || queue->second.finishTime <= data.getWorldTime()) return false;
    if (buy) {
        if (data.playerInfo->gold < tool->second.price) return false;
        data.playerInfo->gold = int(data.playerInfo->gold - tool->second.price);
        cityHooks().amountsChanged();
    } else if (!takeLocally(itemId, 1)) return false;
    // The first use of an item creates its entry here; bought counts those paid with gold.
    PendingUse& pending = accPropMap[std::to_string(itemId)];
    ++pending.count;
    pending.bought += buy;
    lastTapTime = data.getWorldTime();
    queue->second.finishTime -= tool->second.getSpeedUpSeconds();
    // Stays on only while time is left: 100 seconds to go and an item of 300 turn it off.
    queue->second.autoFinish = queue->second.finishTime > data.getWorldTime();
    return true;
}

std::string ToolController::pendingItems() const {
    std::string text;
    // Two of item 1001 and one of 1002 give "1001;2|1002;1".
    for (auto& [id, pending] : accPropMap) text += (text.empty() ? "" : "|") + id + ";" + std::to_string(pending.count);
    return text;
}

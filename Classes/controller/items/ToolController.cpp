#include "ToolController.h"
#include "Ext/CCCommonUtils.h"
#include "Ext/CCSafeNotificationCenter.h"
#include "Ext/LocalController.h"
#include "engine/base/convert.h"
#include "engine/base/find.h"
#include "engine/scene/scheduler.h"
#include "records/fillRecord.h"
#include "records/items/notices.h"

static CCSafeObject<ToolController> s_instance;

ToolController* ToolController::getInstance() {
    if (!s_instance) s_instance = CCSafeObject<ToolController>::adopt(new ToolController());
    return s_instance;
}
void ToolController::purgeData() { s_instance = nullptr; }

ToolController::ToolController() {
    Scheduler::getInstance().schedule(this, &ToolController::watchEnds, 1);
    auto eachOf = [](const char* group, auto visit) {
        for (auto& [id, record] : *LocalController::shared()->getGroupByKey(group)) visit(*CCCommonUtils::castDict(record));
    };
    eachOf("status", [this](const Dictionary& state) { statusGroupMap[state.getInt("group") / 100].push_back(state.getInt("id")); });
    Ids loaded;
    eachOf("goods", [&](const Dictionary& record) {
        const auto [entry, isNew] = m_tools.emplace(record.getInt("id"), ToolInfo(record));
        if (isNew) loaded.push_back(entry->first);
    });
    makeLists(loaded);
    readSkins();
    eachOf("suit_equip", [this](const Dictionary& suit) {
        if (suit.getString("id") == "2999999" || !CCCommonUtils::isOnlineServerId(suit.getString("is_visible"))) return;
        for (auto& material : CCCommonUtils::splitString(suit.getString("materialSeriesId"), "|")) makeList.push_back(toInt(material));
    });
}

void ToolController::makeLists(const Ids& loaded) {
    auto sortedBy = [&](int ToolInfo::* order) {
        std::vector<const ToolInfo*> all;
        for (int id : loaded) all.push_back(&m_tools.at(id));
        std::ranges::stable_sort(all, {}, order);
        return all;
    };
    Ids* const pages[] = {&pageList1, &pageList2, &pageList3, &pageList4};
    Ids* const mallTabs[] = {&mallOtherList, &mallPage1List, &mallPage2List, &mallPage3List};
    for (const ToolInfo* tool : sortedBy(&ToolInfo::orderNum)) {
        typeMap[tool->type].push_back(tool->itemId);
        if (tool->page >= 1 && tool->page <= 4) pages[tool->page - 1]->push_back(tool->itemId);
    }
    for (const ToolInfo* tool : sortedBy(&ToolInfo::allianceOrder))
        if (tool->priceAll > 0) allianceList.push_back(tool->itemId);
    for (const ToolInfo* tool : sortedBy(&ToolInfo::pagehot))
        if (tool->pagehot > 0) mallHotList.push_back(tool->itemId);
    for (const ToolInfo* tool : sortedBy(&ToolInfo::storeOrder))
        mallTabs[tool->pages >= 1 && tool->pages <= 3 ? tool->pages : 0]->push_back(tool->itemId);
    for (int id : loaded)
        if (m_tools.at(id).make[0] > 0) makeList.push_back(id);
    for (Ids* page : pages) std::ranges::copy_if(*page, std::back_inserter(bagList), [this](int id) { return m_tools.at(id).isShow != 1; });
    giftItemList = typeMap[ToolInfo::kGift];
}

ToolInfo& ToolController::getToolInfoById(int id) {
    if (auto found = m_tools.find(id); found != m_tools.end()) return found->second;
    return m_none = ToolInfo();
}

int ToolController::getSPDItem(int queueKind) const {
    for (auto& [id, tool] : m_tools)
        if (tool.speedsUp(queueKind) && tool.CNT > 0) return id;
    return -1;
}

int ToolController::getHaveItemByTypeId(int type) {
    for (int id : bagList)
        if (type > 0 && getToolInfoById(id).type == type && isHaveToolByID(id)) return id;
    return 0;
}

int ToolController::getTotalCountInBag() {
    return int(std::ranges::count_if(bagList, [this](int id) { return isHaveToolByID(id); }));
}

const std::vector<ToolRewardInfo>* ToolController::findToolRewards(int id) const { return findIn(m_rewards, id); }

int ToolController::getMateCntByType(int firstId) const {
    int sum = 0;
    for (auto tool = m_tools.find(firstId); tool != m_tools.end() && tool->first < firstId + 10; ++tool) {
        sum += tool->second.CNT;
        if (!m_tools.contains(tool->first + 1)) break;
    }
    return sum;
}

void ToolController::addToNewGoodsList(int id) {
    if (std::ranges::count(newGoodsList, id)) return;
    newGoodsList.push_back(id);
    postNotification(notice::newTools);
}

void ToolController::removeFromNewGoodsList(int id) {
    if (std::erase(newGoodsList, id)) postNotification(notice::newTools);
}

// Only the bag shows what is new: materials and shards lie elsewhere.
void ToolController::markIfNew(const ToolInfo& tool, int countBefore) {
    if (tool.CNT > countBefore && std::ranges::count(bagList, tool.itemId)) addToNewGoodsList(tool.itemId);
    else if (tool.CNT == 0) removeFromNewGoodsList(tool.itemId);
}

void ToolController::addTool(int id, int count, const std::string& uuid, double vanishTime) {
    ToolInfo& tool = getToolInfoById(id);
    const int before = tool.CNT;
    tool.setTotal(count);
    markIfNew(tool, before);
    if (vanishTime != 0) tool.vanishTime = vanishTime;
    if (!uuid.empty()) tool.uuid = uuid;
    postNotification(notice::toolsChanged, Integer::create(id));
}

void ToolController::pushAddTool(const Dictionary& item) {
    auto found = m_tools.find(item.getInt("itemId"));
    if (found == m_tools.end()) return;
    const int before = found->second.CNT;
    found->second.SetInfoFromServer(item);
    markIfNew(found->second, before);
    postNotification(notice::toolsChanged);
}

void ToolController::correctCount(const Dictionary& item) {
    const int id = item.getInt("itemId"), count = item.getInt("count");
    if (m_tools.contains(id) && m_tools.at(id).getTotal() != count) addTool(id, count, item.getString("uuid"));
}

int ToolController::takeLocally(int id, int count) {
    ToolInfo& tool = getToolInfoById(id);
    const int taken = std::clamp(count, 0, tool.CNT);
    if (taken) addTool(id, tool.getTotal() - taken);
    return taken;
}

void ToolController::giveBack(int id, int count) {
    getToolInfoById(id).CNT += count;  // they are nothing new
    postNotification(notice::toolsChanged, Integer::create(id));
}

void ToolController::initToolData(const Dictionary& init) {
    // The server doesn't name what was used up meanwhile.
    for (auto& [id, tool] : m_tools) tool.CNT = 0;
    for (const char* section : {"items", "partArray", "materialArray"})
        eachDictionary(init.getArray(section), [this](const Dictionary& item) {
            if (auto found = m_tools.find(item.getInt("itemId")); found != m_tools.end()) found->second.SetInfoFromServer(item, true);
        });
    for (int id : Ids(newGoodsList))
        if (!isHaveToolByID(id)) removeFromNewGoodsList(id);
    std::ranges::stable_sort(makeList, std::greater(), [this](int id) { return getToolInfoById(id).make[0]; });
}

void ToolController::initToolReward(const Dictionary& init) {
    eachDictionary(init.getArray("store"), [this](const Dictionary& pack) {
        std::vector<ToolRewardInfo>& contents = m_rewards[pack.getInt("id")] = {};
        eachDictionary(pack.getArray("reward"), [&](const Dictionary& reward) { contents.emplace_back(reward); });
    });
}

void ToolController::initItemUseTimeData(const Ref* coolDowns) {
    cdTimeMap.clear();
    eachDictionary(coolDowns, [this](const Dictionary& coolDown) { setCoolDown(coolDown); });
}

void ToolController::setCoolDown(const Dictionary& coolDown) {
    if (coolDown.getInt("cdTimeType") == 1) cdTimeMap[itemIds::kAllianceRelocation] = coolDown.getInt("endTime");
    if (coolDown.getInt("cdTimeType") == 2) buffCoolDowns[coolDown.getString("buffID")] = const_cast<Dictionary*>(&coolDown);
}

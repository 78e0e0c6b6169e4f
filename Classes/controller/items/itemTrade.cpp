// Buying items: for gold, in the hot sale and the merge shop.
#include "Ext/CCCommonUtils.h"
#include "Ext/CCSafeNotificationCenter.h"
#include "Ext/GUI/YesNoDialog.h"
#include "Ext/LocalController.h"
#include "Ext/tell.h"
#include "Ext/utils/written.h"
#include "ToolController.h"
#include "commands/items/ItemCommands.h"
#include "controller/city/FunBuildController.h"
#include "controller/social/FBUtilies.h"
#include "engine/base/convert.h"
#include "records/GlobalData.h"
#include "records/contests/notices.h"
#include "records/data.h"
#include "records/fillRecord.h"
#include "records/items/notices.h"
#include "records/store/notices.h"

static bool hasGoldOrOffersStore(double total) {
    if (total <= player().gold) return true;
    YesNoDialog::gotoPayTips();
    return false;
}

static void reportPurchase(const ToolInfo& tool, int count, const std::string& source) {
    const GlobalData& data = *GlobalData::shared();
    if (data.publishRegion == "beta") return;
    const int total = int(std::min<double>(double(tool.price) * count, INT_MAX));
    FBUtilies::appEventPurchaseItem(tool.page,
                                    data.playerInfo->level,
                                    buildings().getMainCityLv(),
                                    tool.itemId,
                                    std::to_string(tool.itemId),
                                    int(tool.price),
                                    count,
                                    total,
                                    source);
}

static void hintBought(const std::string& icon, const std::string& what) {
    CCCommonUtils::flyHintWithDefault(icon, "", lang("104918", what), 1);
}

CommandBase* ToolController::buyTool(int id, int count, Callback bought, float price, bool silent, bool batch, const std::string& source) {
    const ToolInfo& tool = getToolInfoById(id);
    if (buildings().getMainCityLv() < tool.lv) {
        tell("104917", tool.lv, tool.getName());
        return nullptr;
    }
    if (count < 1 || !hasGoldOrOffersStore(price > 0 ? price : double(tool.price) * count)) return nullptr;
    reportPurchase(tool, count, source);
    return (new ToolBuyCommand(id, count, silent, batch, std::move(bought)))->sendAndRelease();
}

CommandBase* ToolController::buyHotTool(int id, int count, Callback bought, float price, const std::string& source) {
    const ToolInfo& tool = getToolInfoById(id);
    if (count < 1 || !hasGoldOrOffersStore(price > 0 ? price : double(tool.hotPrice) * count)) return nullptr;
    reportPurchase(tool, count, source);
    return (new ToolHotBuyCommand(id, count, tool.hotPrice, std::move(bought)))->sendAndRelease();
}

void ToolController::retBuyTool(const Dictionary& reply, bool silent, int count, const Callback& bought) {
    const Dictionary& item = *CCCommonUtils::castDict(reply.objectForKey("item"));
    const int id = item.getInt("itemId");
    ToolInfo& tool = getToolInfoById(id);
    const int before = tool.CNT;
    tool.SetInfoFromServer(item);
    if (!silent) markIfNew(tool, before);
    if (const Dictionary* sale = reply.getDictionary("hotItem")) tool.hotNum = sale->getInt("num");
    const std::string name = tool.getName() + (count > 1 ? " " + written::times(count) : "");
    postNotification(notice::toolsChanged);
    FunBuildController::setGold(reply, "remainGold");
    if (bought) bought();
    if (!silent) hintBought(CCCommonUtils::getIcon(std::to_string(id)), name);
}

void ToolController::retHotItems(const Dictionary& reply) {
    for (auto& [id, tool] : m_tools) tool.isHot = false;
    eachDictionary(reply.getArray("hotItem"), [this](const Dictionary& sale) {
        ToolInfo& tool = getToolInfoById(sale.getInt("itemId"));
        tool.hotNum = sale.getInt("num");
        tool.hotPrice = sale.getInt("price");
        tool.isHot = true;
    });
    postNotification(notice::hotGoodsCame);
}

void ToolController::initMergeShop() {
    mergeShopList.clear();
    mergeShopMap.clear();
    for (auto& [id, entry] : *LocalController::shared()->getGroupByKey("merge_shop", kXmlMergeShop)) {
        const Dictionary& row = *CCCommonUtils::castDict(entry);
        mergeShopList.push_back({row.getInt("id"), row.getInt("price"), row.getInt("itemID")});
        mergeShopMap[row.getInt("id")] = mergeShopList.back();
    }
}

void ToolController::retMergeTool(const Dictionary& reply, int price) {
    takeLocally(itemIds::kMergerToken, price);
    if (const Dictionary* item = reply.getDictionary("item")) pushAddTool(*item);
    postNotification(notice::mergePackageBought);
}

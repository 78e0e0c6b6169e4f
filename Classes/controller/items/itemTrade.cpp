// Buying items: for gold, in the hot sale and the merge shop, and from the travelling merchant.
#include "Ext/CCCommonUtils.h"
#include "Ext/CCSafeNotificationCenter.h"
#include "Ext/GUI/YesNoDialog.h"
#include "Ext/LocalController.h"
#include "Ext/utils/written.h"
#include "ToolController.h"
#include "commands/items/ItemCommands.h"
#include "controller/city/FunBuildController.h"
#include "controller/equipment/QJEquipmentController.h"
#include "controller/social/FBUtilies.h"
#include "engine/base/convert.h"
#include "engine/host/settings.h"
#include "records/GlobalData.h"

static bool hasGoldOrOffersStore(double total) {
    if (total <= GlobalData::shared()->playerInfo->gold) return true;
    YesNoDialog::gotoPayTips();
    return false;
}

static void reportPurchase(const ToolInfo& tool, int count, const std::string& source) {
    const GlobalData& data = *GlobalData::shared();
    if (data.publishRegion == "beta") return;
    const int total = int(std::min<double>(double(tool.price) * count, INT_MAX));
    FBUtilies::appEventPurchaseItem(tool.page, data.playerInfo->level, FunBuildController::getInstance()->getMainCityLv(), tool.itemId,
                                    std::to_string(tool.itemId), int(tool.price), count, total, source);
}

static void hintBought(const std::string& icon, const std::string& what) {
    CCCommonUtils::flyHintWithDefault(icon, "", lang("104918", what), 1);
}

CommandBase* ToolController::buyTool(int id, int count, Callback bought, float price, bool silent, bool batch, const std::string& source) {
    const ToolInfo& tool = getToolInfoById(id);
    if (count < 1 || !hasGoldOrOffersStore(price > 0 ? price : double(tool.price) * count)) return nullptr;
    reportPurchase(tool, count, source);
    return (new ToolBuyCommand(id, count, silent, batch, std::move(bought)))->sent();
}

CommandBase* ToolController::buyHotTool(int id, int count, Callback bought, float price, const std::string& source) {
    const ToolInfo& tool = getToolInfoById(id);
    if (count < 1 || !hasGoldOrOffersStore(price > 0 ? price : double(tool.hotPrice) * count)) return nullptr;
    reportPurchase(tool, count, source);
    return (new ToolHotBuyCommand(id, count, tool.hotPrice, std::move(bought)))->sent();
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
    postNotification("msg.tool.change");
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
    postNotification("msg.tool.hotget.return");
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
    postNotification("buy.merge.ok");
}

// --- the merchant

constexpr const char* kMerchantOrder = "tool.merchante.save.index";
constexpr int kLastResource = 10;

static std::string merchantKey(const MerchantToolInfo& goods) { return fmt::format("{}:{:.0f}", goods.itemId, goods.itemNum); }

static int merchantOrder(const MerchantToolInfo& goods) {
    constexpr int resourceOrder[] = {400, 403, 402, 401};  // wood, stone, iron, food
    if (goods.itemId > kLastResource) return ToolController::getInstance()->getToolInfoById(goods.itemId).orderNum;
    return goods.itemId >= 0 && goods.itemId < 4 ? resourceOrder[goods.itemId] : 404;
}

// Goods that are all known keep the places in which the player last saw them.
static bool restoreMerchantOrder(std::vector<MerchantToolInfo>& goods) {
    const auto saved = CCCommonUtils::splitString(UserDefault::getInstance().getStringForKey(kMerchantOrder), ",");
    if (saved.empty() || saved.size() != goods.size()) return false;
    for (size_t i = 0; i < saved.size(); ++i) {
        const auto found = std::ranges::find(goods.begin() + i, goods.end(), saved[i], merchantKey);
        if (found == goods.end()) return false;
        std::iter_swap(goods.begin() + i, found);
    }
    return true;
}

void ToolController::initMerchanteInfo(const Dictionary& merchant) {
    if (merchant.getInt("isOpen") == 1) m_merchantState = kMerchantAway;
    else if (m_merchantState == kMerchantAway) m_merchantState = kMerchantUnseen;
    if (m_merchantState == kMerchantAway) postNotification("msg.tool.merchante.leave");
}

void ToolController::retMerchantItems(const Dictionary& reply) {
    merchantBuyIndex = 0;
    merchantRefreshTime = reply.getDouble("refreshTime");
    merchantGoldCost = reply.getInt("goldCost");
    merchantBestItem = MerchantToolInfo(*CCCommonUtils::castDict(reply.objectForKey("bestItem")));
    merchantItems.clear();
    eachDictionary(reply.getArray("hotItem"), [this](const Dictionary& entry) {
        MerchantToolInfo& goods = merchantItems.emplace_back(entry);
        goods.order = merchantOrder(goods);
    });
    if (restoreMerchantOrder(merchantItems)) return;
    std::ranges::stable_sort(merchantItems, {}, &MerchantToolInfo::order);
    saveMerchanteIndex();
}

void ToolController::saveMerchanteIndex() const {
    std::string order;
    for (const MerchantToolInfo& goods : merchantItems) order += (order.empty() ? "" : ",") + merchantKey(goods);
    UserDefault::getInstance().setStringForKey(kMerchantOrder, order);
    UserDefault::getInstance().flush();
}

CommandBase* ToolController::buyMerchantTool(const std::string& itemId, int itemNum, int price, int priceType, Callback bought, int num) {
    if (merchantBuyIndex < 1) return nullptr;
    if (priceType <= kLastResource && !CCCommonUtils::isEnoughResourceByType(priceType, price)) {
        YesNoDialog::gotoPayTips();
        return nullptr;
    }
    return (new ToolMerchantBuyCommand(itemId, itemNum, price, priceType, num, merchantBuyIndex - 1, std::move(bought)))->sent();
}

void ToolController::retBuyMerchantTool(const Dictionary& reply, int row, const Callback& bought) {
    if (const Dictionary* item = reply.getDictionary("item")) pushAddTool(*item);
    if (Array* equipment = reply.getArray("equip")) QJEquipmentController::getInstance()->addEquip(*equipment);
    const Dictionary* next = reply.getDictionary("hotItem");
    if (!next || row >= int(merchantItems.size())) return;

    MerchantToolInfo& goods = merchantItems[row];
    const std::string id = std::to_string(goods.itemId), amount = fmt::format(" x{:.0f}", goods.itemNum);
    if (goods.type == MerchantToolInfo::kResource)
        hintBought(CCCommonUtils::getResourceIconByType(goods.itemId), CCCommonUtils::getResourceNameByType(goods.itemId) + amount);
    else hintBought(CCCommonUtils::getIcon(id), CCCommonUtils::getNameById(id) + amount);
    if (goods.priceType > kLastResource + 1) takeLocally(goods.priceType, goods.price);
    goods = MerchantToolInfo(*next);
    saveMerchanteIndex();
    if (bought) bought();
}

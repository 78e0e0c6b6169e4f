// The travelling merchant: his goods, and the places in which the player last saw them.
#include "Ext/CCCommonUtils.h"
#include "Ext/CCSafeNotificationCenter.h"
#include "Ext/GUI/YesNoDialog.h"
#include "Ext/utils/written.h"
#include "ToolController.h"
#include "commands/items/ItemCommands.h"
#include "controller/equipment/QJEquipmentController.h"
#include "engine/host/settings.h"
#include "records/fillRecord.h"
#include "records/store/notices.h"

constexpr const char* kMerchantOrder = "tool.merchante.save.index";
constexpr int kLastResource = 10;

static std::string merchantKey(const MerchantToolInfo& goods) { return fmt::format("{}:{:.0f}", goods.itemId, goods.itemNum); }

static int merchantOrder(const MerchantToolInfo& goods) {
    constexpr int resourceOrder[] = {400, 403, 402, 401};  // wood, stone, iron, food
    if (goods.itemId > kLastResource) return tools().getToolInfoById(goods.itemId).orderNum;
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
    if (m_merchantState == kMerchantAway) postNotification(notice::merchantLeft);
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
    return (new ToolMerchantBuyCommand(itemId, itemNum, price, priceType, num, merchantBuyIndex - 1, std::move(bought)))->sendAndRelease();
}

void ToolController::retBuyMerchantTool(const Dictionary& reply, int row, const Callback& bought) {
    if (const Dictionary* item = reply.getDictionary("item")) pushAddTool(*item);
    if (Array* pieces = reply.getArray("equip")) equipment().addEquip(*pieces);
    const Dictionary* next = reply.getDictionary("hotItem");
    if (!next || row >= int(merchantItems.size())) return;

    MerchantToolInfo& goods = merchantItems[row];
    const std::string id = std::to_string(goods.itemId), amount = " " + written::times((long long)(goods.itemNum));
    const bool isResource = goods.type == MerchantToolInfo::kResource;
    const std::string icon = isResource ? CCCommonUtils::getResourceIconByType(goods.itemId) : CCCommonUtils::getIcon(id);
    const std::string name = isResource ? CCCommonUtils::getResourceNameByType(goods.itemId) : CCCommonUtils::getNameById(id);
    CCCommonUtils::flyHintWithDefault(icon, "", lang("104918", name + amount), 1);
    if (goods.priceType > kLastResource + 1) takeLocally(goods.priceType, goods.price);
    goods = MerchantToolInfo(*next);
    saveMerchanteIndex();
    if (bought) bought();
}

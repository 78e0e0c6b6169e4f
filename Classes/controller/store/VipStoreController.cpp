#include "VipStoreController.h"
#include "Ext/CCCommonUtils.h"
#include "Ext/CCSafeNotificationCenter.h"
#include "Ext/tell.h"
#include "controller/city/FunBuildController.h"
#include "controller/equipment/QJEquipmentController.h"
#include "controller/items/ToolController.h"
#include "engine/base/find.h"
#include "records/data.h"
#include "records/fillRecord.h"
#include "records/store/notices.h"

constexpr Field<VipItem> vipItemFields[] = {SAME_NAMES(VipItem, id, price, itemId, count, currency, hot_price, isGray, purchaseLimit)};

VipStoreController* VipStoreController::getInstance() { return &GlobalData::state<VipStoreController>(); }

void VipStoreController::initVipStore(const Dictionary& params) {
    constexpr int kHidden = 1;
    const Dictionary& store = *CCCommonUtils::castDict(params.objectForKey("vipstore"));
    goods.clear();
    greyGoods.clear();
    lockGoods.clear();
    storeValue(storeLevel, store.objectForKey("level"));
    storeValue(player().vipActivePoint, store.objectForKey("activepoint"));
    storeValue(player().vipUpgradePoint, store.objectForKey("upgradepoint"));
    eachDictionary(store.getArray("goods"), [this](const Dictionary& entry) {
        VipItem item;
        fillRecord(item, vipItemFields, entry);
        if (item.id.empty() || item.isGray == kHidden) return;
        goods.push_back(item);
        if (item.isGray) greyGoods.push_back(item);
    });
    eachDictionary(store.getArray("lockGoods"), [this](const Dictionary& entry) {
        if (!entry.getString("id").empty()) lockGoods.emplace(entry.getString("id"), entry.getInt("num"));
    });
    postNotification(notice::vipStoreChanged);
}

void VipStoreController::upgradeVipStore(const Dictionary& params) {
    player().vipStoreOpen = true;
    initVipStore(params);
    if (storeLevel > 1) toast("170244");
}

void VipStoreController::endBuy(const Dictionary& params) {
    postNotification(notice::vipStoreBought);
    initVipStore(params);
    FunBuildController::setGold(params, "gold");
    if (const Dictionary* item = CCCommonUtils::castDict(params.objectForKey("goods"))->getDictionary("material"))
        tools().pushAddTool(*item);
    if (Array* pieces = params.getArray("equip")) equipment().addEquip(*pieces);
}

const VipItem* VipStoreController::getItemInfoByGoodsId(const std::string& id) const { return firstWith(goods, id, &VipItem::id); }

int VipStoreController::leftToday(const VipItem& item) const { return std::max(0, item.purchaseLimit - valueIn(lockGoods, item.id)); }

CommandBase* VipStoreController::itemBuy(int goodsId) {
    if (goodsId < 0) return nullptr;
    CommandBase* request = new VipStoreCommand("purchaseGoods", std::to_string(goodsId));
    return request->sendAndRelease();
}

VipStoreCommand::VipStoreCommand(const std::string& method, const std::string& goodsId) : CommandBase("vip.store"), m_method(method) {
    m_errors = Errors::hint;
    putParam("method", method);
    if (method == "purchaseGoods") putParam("id", goodsId);
}

void VipStoreCommand::onReply(const Dictionary& params) {
    if (m_method == "getpanelInfo") vipStore().initVipStore(params);
    else if (m_method == "upgradeVipStore") vipStore().upgradeVipStore(params);
    else if (m_method == "purchaseGoods") vipStore().endBuy(params);
}

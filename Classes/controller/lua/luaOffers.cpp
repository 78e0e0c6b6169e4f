// What the scripts' offers and events do when they are tapped, and what they need to have kept.
#include "Ext/CCSafeNotificationCenter.h"
#include "Ext/GUI/PopupViewController.h"
#include "Ext/GUI/YesNoDialog.h"
#include "Ext/GUI/uiHooks.h"
#include "Ext/utils/textUtils.h"
#include "LuaController.h"
#include "commands/payment/RandomGiftCommands.h"
#include "controller/payment/PayController.h"
#include "controller/platform/loadingRecords.h"
#include "engine/base/convert.h"
#include "engine/base/log.h"
#include "luaHooks.h"
#include "records/GlobalData.h"
#include "records/data.h"
#include "records/events/ActivityEventObj.h"
#include "records/payment/StoreState.h"
#include "records/payment/notices.h"

constexpr const char* kSource = "GoldExchangePopupView";

static GoldExchangeItem* offerOnSale(const std::string& id) {
    GoldExchangeItem* offer = storeState().find(id);
    return offer && !offer->bought && offer->popup_image != "close" && offer->end > data().getWorldTime() ? offer : nullptr;
}

// --- buying

void LuaController::callPayment(const std::string& id, const std::string&, const std::string&) {
    logDebug("LuaController->callPayment_1");
    GoldExchangeItem* offer = offerOnSale(id);
    logDebug("{}", offer ? "LuaController->callPayment_3" : "LuaController->callPayment_2");
    payments().callPayment(offer, kSource);
}

void LuaController::onBtnFree(const std::string& id) {
    CCCommonUtils::recordStepByHttp("11", "function");
    if (GoldExchangeItem* offer = offerOnSale(id)) luaHooks().openInviteForPackage(*offer);
}

int LuaController::getGoldExchangeDataByType(int a, int b) const { return int(storeState().getGoldExchangeDataByType(a, b).size()); }
Node* LuaController::addGoldExchangeViewByType(int a, int b) {
    Node* offers = luaHooks().makeOfferList(a, b);
    return offers ? offers : Node::create();  // they hang up what they get
}
void LuaController::showDetailPopUpView(const std::string& id) { luaHooks().openHeroOffer(id); }

void LuaController::showDetailPopup(const std::string& id) {
    luaHooks().openOfferItems(toInt(id));
    postNotification(notice::bannersStopped);
}

// --- gifts to friends

constexpr int kRepeatedGift = 2, kSingleGift = 3;

void LuaController::callPaymentToFriend(const std::string& id, const std::string& receiverUid, const std::string& receiverName) {
    GoldExchangeItem* offer = offerOnSale(id);
    if (offer && canSendExchange(id, receiverUid, receiverName, kSingleGift)) payments().callPaymentToFriend(offer, receiverUid);
}

static auto giftTo(std::vector<ExchangeGiftStruct>& gifts, const std::string& receiverUid, const std::string& id) {
    return std::ranges::find_if(gifts,
                                [&](const ExchangeGiftStruct& gift) { return gift.exchangeId == id && gift.receiverId == receiverUid; });
}

bool LuaController::canSendExchange(const std::string& id, const std::string& receiverUid, const std::string& receiverName, int type,
                                    bool showDialog) {
    if (id.empty() || receiverUid.empty() || receiverName.empty()) return false;
    if (type == 0) {
        const auto offer = storeState().goldExchangeMap.find(id);
        if (offer == storeState().goldExchangeMap.end()) return false;
        type = toInt(offer->second->type);
    }
    const auto gift = giftTo(m_gifts, receiverUid, id);
    if (gift == m_gifts.end()) return true;
    const bool blocks = type == kSingleGift || (type == kRepeatedGift && data().changeTime(gift->sendTime) > data().getWorldTime());
    if (blocks && showDialog) YesNoDialog::show(lang("101009", receiverName));
    return !blocks;
}

void LuaController::initExchangeGiftInfo(Array* gifts) {
    m_gifts.clear();
    eachDictionary(gifts, [this](Dictionary& gift) {
        m_gifts.push_back(
            {gift.getString("exchangeId"), gift.getString("receiverId"), gift.getString("uid"), gift.getDouble("sendTime") / 1000});
    });
}

void LuaController::updateExchangeGiftInfo(const std::string& receiverUid, const std::string& id, double sendTime) {
    if (const auto gift = giftTo(m_gifts, receiverUid, id); gift != m_gifts.end()) gift->sendTime = sendTime;
    else m_gifts.push_back({id, receiverUid, player().uid, sendTime});
}

void LuaController::toSelectUser(const std::string& itemId, bool closeAll, int backTo) {
    if (closeAll) closeAllWindows();
    luaHooks().pickReceiver(itemId, backTo);
}

void LuaController::backToExchange(int type) {
    if (type == 1) luaHooks().openRechargeEvent();
    else if (type == 2) uiHooks().openGoldStore();
}

// --- the random gift

void LuaController::updateRandItem(GoldExchangeItem* item) { m_randItem = item; }
GoldExchangeItem* LuaController::getRandItem() const { return m_randItem; }
GoldExchangeItem* LuaController::getMarkedItem() const { return m_markedItem; }
void LuaController::setMarkedItem(GoldExchangeItem* item) { m_markedItem = item; }
void LuaController::getRandPackage() { (new GetRandPackage)->sendAndRelease(); }

void LuaController::callPayRandRackage() {
    if (payments().callPayment(m_randItem, kSource)) m_paying = payments().getPayState() != PayController::kIdle;
}

// --- events

void LuaController::showActRwdViewByActId(const std::string& id) { luaHooks().openEventRewards(id); }

void LuaController::getActExcData() {
    std::vector<std::string> ids;
    for (const ActivityEventObj* event : luaHooks().events())
        if (event->type == ActivityEventObj::kScripted && (event->exchange == "1" || event->exchange == "2")) ids.push_back(event->id);
    if (ids.empty()) return;
    Dictionary* params = Dictionary::create();
    params->set("ids", fmt::format("{}", fmt::join(ids, "|")));
    sendCMD("act.exchange", params);
}

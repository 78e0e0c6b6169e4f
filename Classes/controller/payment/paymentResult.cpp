#include "paymentResult.h"
#include "Ext/CCSafeNotificationCenter.h"
#include "Ext/GUI/PopupViewController.h"
#include "Ext/tell.h"
#include "Ext/utils/textUtils.h"
#include "Ext/utils/uiUtils.h"
#include "PayController.h"
#include "commands/CommandBase.h"
#include "controller/city/FunBuildController.h"
#include "controller/core/RewardController.h"
#include "controller/dailyrewards/SevenDayController.h"
#include "controller/equipment/QJEquipmentController.h"
#include "controller/events/RepayController.h"
#include "controller/lua/LuaController.h"
#include "controller/mail/MailController.h"
#include "controller/platform/AppLibHelper.h"
#include "controller/platform/loadingRecords.h"
#include "records/GlobalData.h"
#include "records/data.h"
#include "records/fillRecord.h"
#include "records/payment/StoreState.h"
#include "records/payment/notices.h"

PaymentHooks& paymentHooks() {
    static PaymentHooks hooks;
    return hooks;
}

static void markBought(GoldExchangeItem& item) {
    item.bought = true;
    if (item.type == "3") item.saleBought = true;
    if (item.type != "5") return;
    auto& card = storeState().monthCardMap[item.id];
    if (!card) {
        card = CCSafeObject<MonthCardInfo>::adopt(new MonthCardInfo());
        card->itemId = item.id;
    }
    card->buyCard();
}

// What the buyer wanted to do next runs once: when the list of what came closes, or else with the thanks.
struct NextStep {
    PayController::Callback call;
    bool waitsForList = false, showsHero = false;
};

static bool isRedPacketPaid() { return data().redPacketSwitch && payments().pendingRedPacket; }

// Of the package's chances the one that came, "200048;1".
static std::string drawnFrom(const std::string& chances, const Array& rewards) {
    std::set<std::string> came;
    eachDictionary(&rewards, [&](const Dictionary& reward) {
        if (const Dictionary* thing = reward.getDictionary("value")) came.insert(thing->getString("itemId"));
    });
    for (const std::string& chance : CCCommonUtils::splitString(chances, "|"))
        if (const std::string item = chance.substr(0, chance.find(',')); came.contains(item)) return item + ";1";
    return "";
}

static void showRewards(const std::string& itemId, const Dictionary& result, const Array& rewards, NextStep& next) {
    constexpr const char* kQuietPackage = "9007";
    if (itemId == kQuietPackage) return;
    closeAllWindows();
    if (result.has("random_hero")) {
        int hero = result.getInt("random_hero");
        next.showsHero = true;
        paymentHooks().openHeroGift(itemId, hero < 1 ? "" : std::to_string(hero), rewardsOf(&rewards));
    } else if (!isRedPacketPaid() && (rewards.count() || !next.call)) {
        const GoldExchangeItem* bought = storeState().find(itemId);
        next.waitsForList = paymentHooks().openRewards(itemId, "", next.call, bought ? drawnFrom(bought->random_show, rewards) : "");
    }
}

static void thank(const NextStep& next) {
    if (std::exchange(sevenDays().payPending, false)) {
        sevenDays().requestInfo()->sendAndRelease();
        return toast("E100076");  // a box would cover the ring
    }
    if (isRedPacketPaid()) {
        toast("E100076");
        payments().sendHongbao();
    } else if (next.waitsForList || next.showsHero) toast("E100076");  // a box would cover the list
    else if (!next.call) tell("E100076");
}

static void passGiftOn(const std::string& itemId, const std::string& name, const Dictionary& result) {
    if (Dictionary* to = result.getDictionary("exchangeto"); to && !name.empty()) {
        std::string receiver = to->getString("receiverId");
        if (to->has("receiverName"))
            mails().sendMail({.name = to->getString("receiverName"), .contents = lang("101005", name), .showResult = false});
        if (double sent = to->getDouble("sendTime"); sent > 0 && !receiver.empty())
            scripting().updateExchangeGiftInfo(receiver, itemId, std::trunc(sent / 1000));
    }
    scripting().toSelectUser(itemId, false, 0);
    tell("101004");
}

int payParseData(Dictionary* result, bool report) {
    enum { kDone, kFailed, kHandledBefore };
    if (!result) return 0;
    std::string orderId = result->getString("orderId"), itemId = result->getString("itemId");
    const int status = result->getInt("status", -1);
    if (status < kDone || status > kHandledBefore) return 0;
    if (status == kFailed) PayController::removeOrderCache(orderId);
    else payments().addToPurchaseIdList(orderId);
    if (status != kDone) {
        const bool isWaitedFor = payments().getPayState() != PayController::kIdle;  // else it is an old receipt
        if (status == kHandledBefore && isWaitedFor) thank({});                     // credited before the line dropped
        payments().endPurchase();
        if (status == kFailed) tell("E100042");
        return 1;
    }

    if (storeState().countryActiveViewOpen) CCCommonUtils::recordStep(itemId, 1);
    NextStep next{payments().takeSuccessCallBack(itemId)};
    storeState().boughtGold = result->getInt("packageGold");
    int paidBefore = player().payTotal;
    FunBuildController::setGold(*result, "gold");
    storeValue(player().payTotal, result->objectForKey("payTotal"));
    bool isFirst = paidBefore <= 0 && player().payTotal > 0, isGift = result->getBool("exchangegift");

    CCSafeObject<Array> rewards = result->getArray("reward");
    std::string name;
    auto sold = storeState().goldExchangeMap.find(itemId);
    if (sold != storeState().goldExchangeMap.end()) {
        CCSafeObject<GoldExchangeItem> item = sold->second;
        name = lang(item->name.c_str());
        if (!isGift) markBought(*item);
        if (rewards) {
            showRewards(itemId, *result, *rewards, next);
            rewarder().retReward(rewards, true, false);
        } else if (isFirst) closeAllWindows();
        postNotification(notice::purchaseAnswered, String::create(itemId));
        if (Dictionary* fresh = result->getDictionary("exchange")) storeState().keep(*fresh);
        if (Array* pieces = result->getArray("equip")) equipment().addEquip(*pieces);
        postNotification(notice::packagesChanged);
    } else if (rewards) rewarder().retReward(rewards, true, false);
    else if (isFirst && !isGift) closeAllWindows();

    if (report) AppLibHelper::triggerEventPurchase(result->getString("cost"), itemId, orderId, player().uid);
    for (const char* event : {"first_pay", "first_pay_today"})
        if (result->has(event)) AppLibHelper::sendAdjustTrack(event);
    if (result->has("repay_add")) repays().addPoint(result->getInt("repay_add"));
    if (isGift) passGiftOn(itemId, name, *result);
    else if (!result->has("google_code")) thank(next);
    payments().endPurchase();
    if (next.call && !next.waitsForList && !isGift) next.call();
    return 1;
}

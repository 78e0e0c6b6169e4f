// How this feature plugs in: its pushes, sections of the init reply, windows and scenes.
#include "Ext/CCSafeNotificationCenter.h"
#include "Ext/GUI/uiHooks.h"
#include "Ext/javaMethods.h"
#include "Ext/utils/utilHooks.h"
#include "commands/payment/PaymentCommands.h"
#include "controller/Features.h"
#include "controller/city/FunBuildController.h"
#include "controller/lua/luaHooks.h"
#include "controller/payment/FreshRechargeController.h"
#include "controller/payment/MonthCardController.h"
#include "controller/payment/PayController.h"
#include "controller/payment/paymentResult.h"
#include "engine/base/convert.h"
#include "offerParts.h"
#include "paymentWindows.h"
#include "records/core/notices.h"
#include "records/data.h"
#include "records/payment/notices.h"
#include "view/hud/hudIcons.h"

static void onPaid(Dictionary* params) {
    if (params->has("buy_gold_pack")) {
        payParseData(params, true);
        JavaBridge::getInstance().run(java::activity::removeWebView);
    } else if (params->has("gold")) {
        FunBuildController::setGold(*params, "gold");
        postNotification(notice::resourcesChanged);
    }
    postNotification(notice::purchaseAnswered);
}

static void onPackages(Dictionary* params) {
    eachDictionary(params->getArray("exchange"), [](Dictionary& entry) { storeState().keep(entry); });
    postNotification(notice::packagesChanged);
    postNotification(notice::purchaseAnswered);
}

static void onFirstPurchases(Dictionary* params) {
    if (storeValue(data().freshRechargeTotal, params->objectForKey("freshRechargeTotal"))) postNotification(notice::firstPurchasesChanged);
}

constexpr PushRow paymentPushes[] = {
    {"exchange.new", onPackages},
    {"mycard.push", [] {}},
    {"push.fresh.recharge", onFirstPurchases},
    {"push.month.card", [](Dictionary* params) { monthCards().updateMonthCardInfo(*params); }},
    {"push.pay", onPaid},
};

static void readFirstPurchases(Ref*, Dictionary* init) {
    firstPurchases().initFreshRecharge(*init);
    firstPurchases().initFreshRechargeRewardedIds(*init);
}

constexpr InitRow paymentInitRows[] = {{14, "", readFirstPurchases}};
constexpr NoticeRow paymentNotices[] = {
    {notice::dayTurned, [](Ref*) { (new GoldExchangeInfoCommand)->silently()->sendAndRelease(); }},  // a new week's offers
};
constexpr LogoutRow paymentLogouts[] = {{100, PayController::purgeData}};

constexpr WindowRow paymentWindowRows[] = {
    {"FreeListView", [] { return openPurchaseRewards("9100"); }},
    {"FreshRechargeView", openFreshRecharge},
    {"GoldExchangeFirstPayCell", [] { return openOffer(kAnyOffer, "9100"); }},
    {"GoldExchangeHeroPopUp", openHeroOfferSample},
    {"GoldExchangeMoreListView", [] { return openPackageContents("9103"); }, "server offer 9103 200000"},
    {"GoldExchangePopUpView", [] { return openOffers("9101"); }, "server offer 9101 200000"},
    {"GoldExchangeSaleView", [] { return openOffer(kAnyOffer, "9103"); }, "server offer 9103 200000; server state 503219 9000"},
    {"GoldExchangeView", openGoldStore},
    {"MonthCardAdvertisingCell", [] { return openOffer(9007); }},
    {"MonthCardBrandPopUp", [] { return openMonthCardBrand(true); }},
    {"MonthCardMainView", [] { return openMonthCard(); }},
};

void registerPayment() {
    features::add(paymentInitRows);
    features::add(paymentLogouts);
    features::add(paymentNotices);
    features::add(paymentPushes);
    features::add(paymentWindowRows);

    paymentHooks().openRewards = openPurchaseRewards;
    uiHooks().hasGoldStore = [] { return data().publishRegion != "common"; };
    uiHooks().openGoldStore = openGoldStore;
    utilHooks().pay = [](const std::string& id, const std::string& source) { payments().callPayment(storeState().onSale(id), source); };
    utilHooks().showMonthCards = openMonthCard;
    utilHooks().takeMonthCardReward = [](const std::string& card) { monthCards().rewardMonthCard(card); };
    luaHooks().makeOfferList = makeOfferStrip;
    luaHooks().openHeroOffer = openHeroOffer;
    luaHooks().openOfferItems = [](int id) { openPackageContents(std::to_string(id)); };
    luaHooks().openRechargeEvent = [] { openOffer(12); };
    addHudIcon(hudIconType::kFirstPurchases,
               {.make = makeFreshRechargeIcon, .tap = openFreshRecharge, .isOn = [] { return firstPurchases().isOpen(); }});
}

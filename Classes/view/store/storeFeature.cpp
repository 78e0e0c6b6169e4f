// How the store's windows plug in.
#include "Ext/GUI/YesNoDialog.h"
#include "VipStoreView.h"
#include "controller/Features.h"
#include "controller/lua/LuaController.h"
#include "controller/payment/paymentResult.h"
#include "controller/world/WorldController.h"
#include "offerViews.h"
#include "records/data.h"
#include "records/store/VipUtil.h"
#include "records/store/notices.h"
#include "storeKit.h"
#include "view/hud/hudIcons.h"
#include "view/payment/offerParts.h"
#include "view/payment/paymentWindows.h"

static void readVipPush(Dictionary* params) {
    VipUtil::read(*params);
    player().updateVipEffect(false);
    postNotification(notice::vipChanged);
}
constexpr PushRow storePushes[] = {{"push.vip.info", readVipPush}};

static PopupBaseView* openSamplePurchase() {
    Purchase purchase = Purchase::ofItem(itemIds::kSpeedUp1h);
    purchase.buy = [](int count) { return tools().buyTool(itemIds::kSpeedUp1h, count); };
    return confirmPurchase(std::move(purchase));
}

static PopupBaseView* openLotteryItems() {
    Dictionary* params = Dictionary::create();
    params->set("cost", 900);
    return openUseTool("qj.lottery.buy", params);
}

static PopupBaseView* openFirstMarch() { return world().marches.empty() ? nullptr : openMarchSpeedUp(world().marches.begin()->first); }

constexpr const char* kFarMarch =
    R"(server spawn field 1 700 200; server as me world.march {"point":240901,"soldiers":{"107000":10}}; login)";
constexpr const char* kStockedBag = "server item 200741 10; server item 200742 5; server item 200501 3; server item 200311 5; "
                                    "server item 200422 2; server item 200734 1; server state 510020 20000; server state 501051 3000";
constexpr const char* kOpenVipStore = R"(server as me vip.store {"method":"upgradeVipStore"}; login)";

constexpr WindowRow storeWindows[] = {
    {"ItemStatusView", openItemStatusList, kStockedBag},
    {"MolPaymentPopupView", [] { return openWebPayment("9000", "THB 150"); }},
    {"PointMallWebView", openPointMall},
    {"PropGuidePopupView", [] { return openPropGuide(itemIds::kVip1d); }, kStockedBag},
    {"PropNewUseChestsView", [] { return openChestUse(itemIds::kSealedArmyChest); }, kStockedBag},
    {"PropUseChestsView", [] { return openChestUse(itemIds::kSmallCrate); }, kStockedBag},
    {"StoreBuyConfirmDialog", openSamplePurchase, kStockedBag},
    {"StoreView", [] { return openStore(StoreTab::mall); }, kStockedBag},
    {"StoreView.bag", [] { return openStore(StoreTab::bag); }, kStockedBag},
    {"ToolNumSelectView", [] { return openToolNumSelect(itemIds::kFood10k, 3); }, kStockedBag},
    {"UseCDToolView", openFirstMarch, kFarMarch},
    {"UseItemStatusView", [] { return openItemStatus(2); }, kStockedBag},
    {"UseItemStatusView.march", [] { return openItemStatus(14); }, kStockedBag},
    {"UseResToolView", [] { return openResourceItems(Reward::kFood); }, kStockedBag},
    {"UseResToolView.stamina", [] { return openResourceItems(kStaminaResource); }, kStockedBag},
    {"UseStrengthToolView", [] { return openEnergyItems(); }, kStockedBag},
    {"UseToolView", [] { return openUseTool("use.vip"); }, kStockedBag},
    {"UseToolView.recall", [] { return openUseTool("march.cancel"); }, kStockedBag},
    {"UseToolView.lottery", openLotteryItems, kStockedBag},
    {"VipDetailView", [] { return openVip(); }, kStockedBag},
    {"VipDetailView.top", [] { return openVip(); }, kOpenVipStore, 28},
    {"VipStoreView", openVipStore, kOpenVipStore, 28},
    {"VipstoreUpShowView", [] { return openVipStorePreview(VipStorePreview::upgrade); }, kOpenVipStore, 28},
    {"VipstoreUpShowView.locked", [] { return openVipStorePreview(VipStorePreview::belowTopLevel); }, kStockedBag},
};

static void addOfferIcon() {
    addHudIcon(
        hudIconType::kOffer,
        {.make =
             [] {
                 Node* box = makeOfferBox(kRandomOfferBox);
                 if (box) box->setPosition({75, 60});
                 return box;
             },
         .tap =
             [] {
                 if (scripting().getIsPaying()) YesNoDialog::showYesDialog(lang("79022081"));
                 else openOffer(kRandomOffer);
             },
         .isOn = [] { return sellsOffers() && CCCommonUtils::checkIsOpenByKey("random_gift_switch") && scripting().getRandItem(); }});
}

void registerStore() {
    addOfferIcon();
    paymentHooks().openWebPayment = openWebPayment;
    features::add(storePushes);
    features::add(storeWindows);
}

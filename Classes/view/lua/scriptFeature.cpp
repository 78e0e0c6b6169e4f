// How the scripts, the hire camp and the rescue station plug in.
#include "Ext/GUI/uiHooks.h"
#include "Ext/utils/configUtils.h"
#include "Ext/utils/utilHooks.h"
#include "commands/payment/RandomGiftCommands.h"
#include "commands/troops/HireArmyCommands.h"
#include "controller/Features.h"
#include "controller/lua/LuaController.h"
#include "controller/lua/luaHooks.h"
#include "controller/troops/RescueController.h"
#include "records/payment/StoreState.h"
#include "view/queue/AcceleratePropsView.h"

// --- sections of the init reply

static void readOffers(Ref*, Dictionary* init) {
    if (!storeState().exchangeLoaded)
        eachDictionary(init->getArray("exchange"), [](Dictionary& dict) {
            const auto offer = CCSafeObject<GoldExchangeItem>::adopt(new GoldExchangeItem(&dict));
            if (offer->type == "10") scripting().pushResItemToVec(offer->popup_image, offer->md5_v3, offer->type);
            else if (offer->amount != 0) scripting().setMarkedItem(storeState().goldExchangeMap[offer->id]);
        });
    if (const Dictionary* gift = init->getDictionary("randomGift"); gift && CCCommonUtils::checkIsOpenByKey("random_gift_switch"))
        readRandomGift(*gift);
    scripting().initExchangeGiftInfo(init->getArray("exchange_gift"));
}

constexpr InitRow initRows[] = {
    {33, "rescueCenterInfo", [](Ref* section, Dictionary*) { rescues().initRescueList(*CCCommonUtils::castDict(section)); }},
    {34, "", readOffers},
    {51, "hireArmyShop", [](Ref*, Dictionary*) { scripting().tellScripts("hire.army.refresh"); }},
};

// --- pushes

constexpr PushRow pushes[] = {
    {"push.hire.army.shop", [](Dictionary* push) { readHireShop(*push); }},
    {"push.random.gift",
     [](Dictionary* push) {
         replaceRandomGift(*push);
         scripting().setIsPaying(false);
     }},
    {"push.rescuecenter.collect", [](Dictionary* push) { rescues().onCollected(*push); }},
    {"push.rescuecenter.modify", [](Dictionary* push) { rescues().onModified(*push); }},
};

constexpr LogoutRow logouts[] = {
    {100, [] { scripting().forgetPlayer(); }},
    {100, RescueController::purgeData},
};

// --- windows

static PopupBaseView* panel(Node* made) { return asPanel(dynamic_cast<PopupBaseView*>(made)); }

constexpr WindowRow windows[] = {
    {"AllHireSoldiersView", [] { return panel(scripting().showAllHireSoldiers()); }},
    {"HireArmyView", [] { return panel(scripting().showHireArmyView()); }},
    {"RescueView", [] { return panel(scripting().showRescueView()); }},
};

void registerScriptSamples();

void registerScripts() {
    features::add(initRows);
    features::add(logouts);
    features::add(pushes);
    features::add(windows);
    registerScriptSamples();

    luaHooks().openSpeedUps = [](int kind, int building, int qid) { openPanel(AcceleratePropsView::create(kind, building, qid)); };
    uiHooks().scriptMessage = [](const std::string& json) { scripting().recvLuaNetMessage(json); };
    utilHooks().systemBanner = [](double end, bool atOnce, const std::string& text, int type, const std::string& icon) {
        scripting().addSystemUpdate(end, atOnce, text, type, icon);
    };
}

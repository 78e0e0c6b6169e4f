// How the day's rewards plug in.
#include "Ext/GUI/PopupViewController.h"
#include "Ext/utils/dailyReset.h"
#include "controller/Features.h"
#include "controller/dailyrewards/PortActController.h"
#include "controller/dailyrewards/SevenDayController.h"
#include "controller/events/GCMRewardController.h"
#include "controller/items/itemEffects.h"
#include "dailyrewards.h"
#include "records/data.h"
#include "view/hud/hudIcons.h"
#include "view/kit/kit.h"

static void readDailyRewards(Ref*, Dictionary* init) {
    if (const Dictionary* user = init->getDictionary("user"); user && user->has("signIn")) {
        portActs().signTaken = user->getInt("signIn") != 0;
        portActs().signDataEnds = nextDailyReset();
    }
    if (const Dictionary* config = init->getDictionary("dataConfig"); config && config->getDictionary("online_reward"))
        portActs().parseTimeDiv(*config->getDictionary("online_reward"));
    if (const Dictionary* cargo = init->getDictionary("cargo")) portActs().readCargo(*cargo);
    gcmRewards().initGCMRewardData(*init);
}
static void forgetLists(Ref*, Dictionary*) {
    portActs().signRewards.clear();
    portActs().timeExRewards.clear();
}
static void askForSevenDays(Ref*, Dictionary*) {
    if (data().sevenDayOpen) sevenDays().requestInfo()->silently()->sendAndRelease();
}
constexpr InitRow dailyInitRows[] = {{0, "", forgetLists}, {20, "", readDailyRewards}, {45, "", askForSevenDays}};

constexpr PushRow dailyPushes[] = {
    {"push.exchange.cycle.share", [](Dictionary* params) { sevenDays().initRollDate(*params); }},
};

constexpr const char* kNewDay = "server daily; server supplies; server pushreward; server pushreward; login; wait 2; close";

constexpr WindowRow dailyWindows[] = {
    {"FightZombiesByNewMusicView", openSupplies},
    {"GCMRewardView", openPushRewards, kNewDay},
    {"LoginRewardView", openWelcomeDraw, kNewDay},
    {"PortActView", openSignIn},
    {"PortActView.free", openSignIn, kNewDay},
    {"TimeExchangeView", openTimeOnline},
    {"SevenDayConsumptionPopUp", openSevenDayPrize},
    {"SevenDayNewView", openSevenDays},
    {"SevenDayNewView.done", openSevenDays, "server sevenday 8; server state 503117 9000; login"},
    {"TheSecondDayRewardView", openSecondDay},
};

static void addDailyIcons() {
    addHudIcon(hudIconType::kSecondDay,
               {.make = [] { return makeCaptionIcon("secondday", "TheSecondDayRewardIcon", "100216"); },
                .tap =
                    [] {
                        if (data().receiveStat == 2) toast("100220");
                        else openSecondDay();
                    },
                .isOn = [] { return data().receiveStat <= 1; }});
    addHudIcon(hudIconType::kSignIn,
               {.make = [] { return makeCaptionIcon("TheSignReward", "TheSignRewardIcon", "170682"); }, .tap = [] { openSignIn(); }});
}

// Each waits until the one before it is closed.
void openDailyRewards() {
    const auto show = [](PopupBaseView* window) {
        if (popups().pushPop(window)) openDialog(window);
    };
    if (!portActs().hasSignedToday() && data().facebookGiftK7 == 1) show(makeSignIn());
    if (data().loginAwardAvailable) show(makeWelcomeDraw());
    show(makePushRewards());
}

void registerDailyRewards() {
    addDailyIcons();
    static constexpr UseEffectRow ticket[] = {
        {"lotteryNum", [](const ToolInfo&, const Dictionary& effects) { sevenDays().lotteryNum = effects.getInt("lotteryNum"); }}};
    addUseEffects(ticket);
    features::add(dailyInitRows);
    features::add(dailyPushes);
    features::add(dailyWindows);
}

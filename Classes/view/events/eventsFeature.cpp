// How this feature plugs in: its pushes, sections of the init reply, windows and scenes.
#include "Ext/CCCommonUtils.h"
#include "Ext/CCLoadSprite.h"
#include "controller/Features.h"
#include "controller/Shows.h"
#include "controller/core/SceneController.h"
#include "controller/events/ActivityController.h"
#include "controller/events/RepayController.h"
#include "controller/lua/luaHooks.h"
#include "controller/research/ScienceController.h"
#include "events.h"
#include "view/dailyrewards/dailyrewards.h"
#include "view/hud/hudIcons.h"

static void readSpendAndGet(Ref*, Dictionary* init) { repays().initRepayInfo(init->getDictionary("repayinfo")); }
static void readPopRate(Ref* mixed, Dictionary*) {
    if (auto* info = dynamic_cast<Dictionary*>(mixed)) events().initViewConfig(info->getString("popRate"));
}
static void readPhase(Ref* phase, Dictionary*) { events().current.parse(dynamic_cast<Dictionary*>(phase)); }
static void readEvents(Ref* list, Dictionary*) { events().paraseEventObj(dynamic_cast<Array*>(list)); }

constexpr InitRow eventInitRows[] = {
    {15, "mixedInfo", readPopRate},
    {20, "", readSpendAndGet},
    {23, "activity", readEvents},
    {23, "scoreAct", readPhase},
};

static PopupBaseView* openFirstEvent(PopupBaseView* (*open)(ActivityEventObj&)) {
    return events().list.empty() ? nullptr : open(*events().list.front());
}
constexpr const char* kScripted = "server event 57100 start; login";
constexpr WindowRow eventWindows[] = {
    {"ActivityListView", openEventList, kScripted},
    {"ActivityPopupView", [] { return openEventStory("57100"); }, kScripted},
    {"ActivityTipView", [] { return openFirstEvent(openEventTip); }, kScripted},
    {"ActivityView", [] { return openFirstEvent(openScriptedEvent); }, kScripted},
    {"QJCrazyScientistPopUp", openScientistTalk},
    {"QJCrazyScientistPopUp.running", openScientist, "server event 57025 start 7200; login"},
    {"QJserverProLayer", openContestSupport},
    {"RepayView", openRepay, "server event 57030 start; login"},
};

// Without the event's package of scripts there are none.
constexpr ShowRow eventShows[] = {
    {"ActivityDetailView", [] { return openScriptedPage("57100") != nullptr; }, kScripted},
    {"ActivityRwdView", [] { return openScriptedRewards("57100") != nullptr; }, kScripted},
};

void leaveCrossServer(Dictionary* farewell) {
    const CCSafeObject<Dictionary> waiting = std::exchange(events().waitingFarewell, nullptr);
    events().leaveCKFServer(farewell ? farewell : waiting.get());
}

void registerRewardPushes();

void registerEvents() {
    addHudIcon(hudIconType::kEvents,
               {.make = [] { return makeCaptionIcon("TheActivity", "TheActivityIcon", "133103"); },
                .tap = [] { openEventList(); },
                .isOn = [] { return sceneSwitch().currentSceneId == kCityScene; }});
    addHudIcon(hudIconType::kScientist,
               {.make = makeScientistIcon,
                .tap = [] { openScientist(); },
                // Whatever the HUD was told: an icon of a visit that is over asks at once for a new list.
                .isOn = [] { return CCCommonUtils::checkIsOpenByKey("activity_57025") && sciences().showsScientist(); }});
    addHudIcon(hudIconType::kPayback, {.make = makeRepayIcon, .tap = openRepay, .isOn = [] { return repays().isBegin(); }});
    luaHooks().events = [] {
        const auto& list = events().list;
        std::vector<ActivityEventObj*> all;
        for (auto& event : list) all.push_back(event);
        return all;
    };
    luaHooks().openEventRewards = [](const std::string& id) { openScriptedRewards(id); };
    features::add(eventInitRows);
    features::add(eventShows);
    features::add(eventWindows);
    registerRewardPushes();
}

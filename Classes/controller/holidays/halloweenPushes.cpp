// What the alliance's Halloween march tells.
#include "Ext/CCCommonUtils.h"
#include "Ext/CCSafeNotificationCenter.h"
#include "Ext/tell.h"
#include "Ext/utils/written.h"
#include "controller/Features.h"
#include "controller/holidays/ChristmasActController.h"
#include "controller/world/WorldController.h"
#include "controller/world/WorldMap.h"
#include "records/data.h"
#include "records/holidays/HalloweenActivityInfo.h"
#include "records/holidays/notices.h"
#include "records/world/WorldCityInfo.h"
#include "records/world/worldClock.h"

static void readMasks(Dictionary* params) { halloweenActivityInfo().parse(*params); }

static void onMasksArrive(Dictionary* params) {
    // The records are read before the notice, so whoever hears it finds the new state.
    readMasks(params);
    postNotification(notice::halloweenArrived);
}

static void onMasksEnd(Dictionary* params) {
    readMasks(params);
    toast("171620");
}

// Their door is painted until the morning.
static void onHouseMarked(Dictionary* params) {
    // Twelve hours in milliseconds, 43,200,000, to match what worldNow counts.
    constexpr double kPaintLasts = 12 * 3600e3;
    // With no map shown, or a tile whose owner is not found, the push is dropped and no end time
    // is kept.
    WorldCityInfo* tile = WorldMap::shown() ? world().getWorldCityInfo(params->getInt("i")) : nullptr;
    PlayerTileInfo* owner = tile ? findPlayerTile(tile->ownerName) : nullptr;
    if (!owner) return;
    // The end time must be set before the city is created again, or the new drawing would not know
    // of the paint.
    owner->halloweenEnd = worldNow() + kPaintLasts;
    WorldMap::shown()->createCity(*tile);
}

static void onMaskGift(Dictionary* params) {
    toast("171612", CCCommonUtils::getNameById(params->getString("reward")), params->getString("num"));
}

static void onNextMasks(Dictionary* params) {
    // This time comes in seconds, so it is not divided by 1000 as the calendar's times are. With
    // 90 seconds left the countdown starts from 90; at 0 or less nothing is told.
    const int left = data().changeTime(params->getInt("nextActivityTime")) - data().getWorldTime();
    if (left > 0) tell("171621", written::countdown(left));
}

static void onSockNews(Dictionary* params) { christmas().pushSocksMsg(*params); }

constexpr PushRow holidayPushes[] = {
    {"push.alliance.march.arrive", onMasksArrive},
    {"push.alliance.member.reward", onMaskGift},
    {"push.march.activity.end", onMasksEnd},
    {"push.march.activity.start", readMasks},
    {"push.next.activity.time", onNextMasks},
    {"push.sock.new", onSockNews},
    {"push.world.get.halloween", onHouseMarked},
};

void registerHolidayPushes() { features::add(holidayPushes); }

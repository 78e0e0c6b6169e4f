#include "Ext/CCCommonUtils.h"
#include "Ext/utils/written.h"
#include "events.h"
#include "records/data.h"
#include "view/allianceevents/allianceevents.h"
#include "view/contests/contests.h"
#include "view/dailyrewards/dailyrewards.h"
#include "view/holidays/holidays.h"
#include "view/lottery/lottery.h"

static void tip(ActivityEventObj& event) { openEventTip(event); }
static void shoot(ActivityEventObj& event) { openShooting(event); }
static void online(ActivityEventObj&) { openTimeOnline(); }
static void visit(ActivityEventObj&) { openScientist(); }
static void scripted(ActivityEventObj& event) { openScriptedEvent(event); }
static void staged(ActivityEventObj& event) {
    if (event.id == "57000") openStagedContest();
}
static void contest(ActivityEventObj& event) { openContestPage(event); }
static void coming(ActivityEventObj& event) {
    const bool isOver = event.endTime > 0 && event.endTime <= data().getWorldTime();
    isOver ? openEventTip(event) : openContestWait(event);
}
static void merger(ActivityEventObj&) { openMerger(); }

static void siege(ActivityEventObj&) { openSiege(); }
static void boss(ActivityEventObj& event) { openWorldBoss(event); }
static void hunt(ActivityEventObj& event) { openJesterHunt(event); }
static void holiday(ActivityEventObj& event) { openHolidayStory(event); }
static void football(ActivityEventObj& event) { openFootball(event); }
static void masks(ActivityEventObj& event) { openHalloween(event); }
static void shares(ActivityEventObj&) { openGroupPurchase(); }
static void centre(ActivityEventObj&) { openLaunchCentre(); }

constexpr const char *kStages = "event_flag_stages.png", *kOwn = "event_flag_own.png", *kStates = "event_flag_states.png",
                     *kTrade = "event_flag_trade.png";

using E = ActivityEventObj;
// clang-format off
constexpr EventKind eventKinds[] = {
    // type,              name,     info,       flag,    running,  not running: its row, its banner
    {E::kStaged,          nullptr,  nullptr,    kStages, staged,   tip,      tip},
    {E::kSiege,           nullptr,  nullptr,    kStages, siege,    siege,    siege},
    {E::kBoss,            nullptr,  nullptr,    nullptr, boss,     boss,     boss},
    {E::kScripted,        nullptr,  nullptr,    nullptr, scripted, scripted, scripted},
    {E::kChristmas,       "170055", "170056",   nullptr, holiday,  tip,      tip},
    {E::kShooting,        "170122", "170123",   kStages, shoot,    nullptr,  nullptr},
    {E::kJesterHunt,      "170300", "170301",   nullptr, hunt,     nullptr,  nullptr},
    {E::kPlay,            "101472", "101473",   nullptr, holiday,  nullptr,  nullptr},
    {E::kOwnContest,      nullptr,  "150415",   kOwn,    contest,  coming,   coming},
    {E::kAllianceContest, nullptr,  "150418",   nullptr, contest,  coming,   coming},
    {E::kStateContest,    nullptr,  "150427",   kStates, contest,  coming,   coming},
    {E::kFootball,        nullptr,  "79010000", nullptr, football, football, tip},
    {E::kMerger,          nullptr,  "79001022", nullptr, merger,   merger,   merger},
    {E::kMergerContest,   nullptr,  "150427",   nullptr, contest,  coming,   tip},
    {E::kHalloween,       nullptr,  nullptr,    kStages, masks,    nullptr,  nullptr},
    {E::kGroupPurchase,   nullptr,  nullptr,    kTrade,  shares,   nullptr,  tip},
    {E::kScientist,       nullptr,  nullptr,    nullptr, visit,    tip,      tip},
    {E::kTimeOnline,      nullptr,  nullptr,    nullptr, online,   tip,      tip},
    {E::kLaunchCentre,    nullptr,  nullptr,    kStates, centre,   nullptr,  nullptr},
};
// clang-format on

const EventKind& kindOf(const ActivityEventObj& event) {
    static constexpr EventKind unknown{}, holidays{.running = holiday, .banner = holiday};
    const auto kind = std::ranges::find(eventKinds, event.type, &EventKind::type);
    return event.new_logic == 1 ? holidays : kind == std::end(eventKinds) ? unknown : *kind;
}

std::string nameOf(const ActivityEventObj& event) {
    return kindOf(event).name ? lang(kindOf(event).name) : CCCommonUtils::getNameById(event.id);
}

std::string timeTextOf(const ActivityEventObj& event, const char* over) {
    const int now = data().getWorldTime();
    if (event.type == ActivityEventObj::kTimeless) return "";
    if (!event.startTime && !event.endTime) return lang("105800");
    if (now < event.startTime) return lang("105804", written::countdown(event.startTime - now));
    if (now < event.endTime) return lang("105805", written::countdown(event.endTime - now));
    return over ? lang(over) : "";
}

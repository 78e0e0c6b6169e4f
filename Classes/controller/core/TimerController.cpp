#include "TimerController.h"
#include "Ext/utils/textUtils.h"
#include "Ext/utils/uiUtils.h"
#include "engine/scene/scheduler.h"
#include "records/GlobalData.h"
#include "records/data.h"
#include "records/world/place.h"
#include "records/world/worldClock.h"

static TimerController* s_timers = nullptr;

struct WarName {
    int id;
    const char* textKey;
};
constexpr WarName warNames[] = {{7, "77003001"},
                                {8, "77003002"},
                                {9, "77003003"},
                                {10, "77003004"},  // by activity
                                {21, "77003001"},
                                {22, "77003002"},
                                {23, "77003003"},
                                {24, "77003004"}};  // and by tile
static std::string nameOfWar(int id) {
    for (auto& row : warNames)
        if (row.id == id) return lang(row.textKey);
    return "";
}

static double serverNow() { return GlobalData::shared()->getExactTimeStamp() * 1000; }  // UTC milliseconds
static void announce(const std::string& text) { CCCommonUtils::flySystemUpdateHint(serverNow() + 59000, true, text, 1, ""); }

TimerController* TimerController::getInstance() {
    if (!s_timers) s_timers = new TimerController();
    return s_timers;
}
void TimerController::purgeData() {
    if (TimerController* old = std::exchange(s_timers, nullptr)) old->release();
}
TimerController::TimerController() {
    Scheduler::getInstance().schedule(this, "onEnterFrame", [this](float) { checkWarTime(); }, 1);
}

void TimerController::checkWarTime() {
    constexpr int kKingdom = kThroneActivity, kFacilities = kFirstFacilityActivity;
    for (int type : {kKingdom, kFacilities, kFacilities + 1, kFacilities + 2, kFacilities + 3}) {
        const auto war = worldActivities().find(WorldActivityType(type));
        if (war == worldActivities().end() || war->second.stateAt(serverNow()) != kAtPeace) continue;
        int left = int(std::clamp(std::floor((war->second.st - serverNow()) / 1000), -1.0, 1e6));
        auto last = m_left.try_emplace(type, left + 1).first;
        int before = std::exchange(last->second, left);
        // A frame more or less must not skip the second; after a pause an old notice isn't made up for.
        constexpr int kNotices[] = {59, 300, 600, 900};
        auto due =
            std::find_if(std::begin(kNotices), std::end(kNotices), [&](int at) { return before > at && (left == at || left == at - 1); });
        if (due == std::end(kNotices)) continue;
        const std::string name = type == kKingdom ? throneName(data().playerInfo->serverId) : nameOfWar(type);
        announce(*due == 59 ? lang("110004", name, *due) : lang("110003", name, *due / 60));
    }
}

constexpr int kOpen = 3;
void TimerController::showSystemNotice(int state) {
    if (state == kOpen) announce(lang("110095", throneName(data().playerInfo->serverId)));
}
void TimerController::showSystemNotice(int id, int state) {
    if (state == kOpen) announce(lang("110505", nameOfWar(id)));
}

#include "DailyActiveController.h"
#include "Ext/CCCommonUtils.h"
#include "Ext/CCSafeNotificationCenter.h"
#include "Ext/LocalController.h"
#include "Ext/utils/dailyReset.h"
#include "commands/Request.h"
#include "controller/city/FunBuildController.h"
#include "controller/events/GCMRewardController.h"
#include "records/alliance/AllianceInfo.h"
#include "records/alliance/notices.h"
#include "records/core/notices.h"
#include "records/data.h"
#include "records/fillRecord.h"
#include "records/quests/notices.h"

using Box = DailyActiveBoxInfo;

// --- the list

DailyActiveController::DailyActiveController() {
    const auto beginDay = [this](Ref*) {
        if (!isOn()) return;
        resetAllData();
        getDataFormServer();
    };
    CCSafeNotificationCenter::getInstance()->add(this, beginDay, notice::dayTurned);
}

void DailyActiveController::getDataFormServer() {
    if (!isOn()) return;
    items.clear();
    boxes.clear();
    activePoints = curReward = 0;
    hasUnlockItem = hasInit = false;
    tomorrowTime = nextDailyReset();
    CommandBase* request = Request::make("daily.quest.ls");
    request->onReply([this](const Dictionary& params) { init(params); });
    request->withHint()->sendAndRelease();
}

void DailyActiveController::init(const Dictionary& list) {
    items.clear();
    boxes.clear();
    for (auto& [id, record] : *LocalController::shared()->getGroupByKey("daily_quest"))
        items[std::string(id.view())].initData(*static_cast<Dictionary*>(record));
    eachDictionary(list.getArray("dailyQuest"), [this](const Dictionary& sent) { updateItemInfo(sent.getString("id"), sent, false); });
    updateActivePoint();
    curReward = list.getInt("curReward");
    eachDictionary(list.getArray("rewardList"), [this](const Dictionary& sent) {
        if (const int point = sent.getInt("point"); point != 0 && !boxes.contains(point)) boxes[point].updateData(sent);
    });
    updateBoxInfo();
    hasInit = true;
    postNotification(notice::dailyTasksCame);
    postNotification("activity_day_refresh_data");
}

void DailyActiveController::updateItemInfo(const std::string& id, const Dictionary& sent, bool fromPush) {
    const auto [item, isNew] = items.try_emplace(id);
    if (isNew) item->second.initData(id);
    item->second.updateData(sent, fromPush);
}

void DailyActiveController::updateActivePoint() {
    activePoints = 0;
    for (auto& [id, item] : items) activePoints += item.show ? item.times * item.point : 0;
}

// Only the lowest box that is reached can be taken.
void DailyActiveController::updateBoxInfo() {
    bool isWaiting = false;
    for (auto& [point, box] : boxes) {
        box.state = curReward >= point ? Box::kTaken : activePoints >= point && !isWaiting ? Box::kReady : Box::kClosed;
        isWaiting |= box.state == Box::kReady;
    }
    postNotification(notice::dailyBoxesCame);
}

// The crates that wait are counted on the HUD too.
static void setWaitingBoxes(int count) {
    player().allianceInfo->allianceActiveRewardNum = std::max(0, count);
    postNotification(notice::allianceBadges);
}

void DailyActiveController::resetAllData() {
    tomorrowTime = nextDailyReset();
    activePoints = preActPoint = curReward = 0;
    for (auto& [id, item] : items) {
        item.num = item.times = 0;
        item.hasCom = item.justCompleted = false;
    }
    updateBoxInfo();
    setWaitingBoxes(0);
    postNotification(notice::dailyTasksCame);
}

bool DailyActiveController::canGetReward() const {
    return isOn() && std::ranges::any_of(boxes, [](auto& entry) { return entry.second.state == Box::kReady; });
}
bool DailyActiveController::needShow() const {
    return isOn() && std::ranges::any_of(items, [](auto& entry) { return entry.second.show && !entry.second.hasCom; });
}

// --- the order of the page

std::vector<std::string> DailyActiveController::getSortItemArr() {
    enum Place { kFresh, kOpenedNow, kOpen, kComplete, kLocked };
    const int level = buildings().getMainCityLv();
    const bool anyFresh = std::ranges::any_of(items, [](auto& entry) { return entry.second.show && entry.second.justCompleted; });
    const bool opensNew = std::exchange(hasUnlockItem, false) && !anyFresh;
    std::vector<std::pair<Place, const DailyActiveItemInfo*>> shown;
    for (auto& [id, item] : items) {
        if (!item.show) continue;
        item.locked = item.accept1 > level;
        item.newUnlocked = opensNew && !item.hasCom && item.accept1 == level;
        const Place place = item.locked                         ? kLocked
                            : item.hasCom && item.justCompleted ? kFresh
                            : item.hasCom                       ? kComplete
                            : item.newUnlocked                  ? kOpenedNow
                                                                : kOpen;
        shown.emplace_back(place, &item);
    }
    std::ranges::stable_sort(
        shown, {}, [](auto& entry) { return std::pair(entry.first, entry.first == kOpen ? -entry.second->progress() : 0); });
    std::vector<std::string> ids;
    for (auto& [place, item] : shown) ids.push_back(item->id);
    return ids;
}

// --- boxes

CommandBase* DailyActiveController::getBoxReward(int point) {
    const auto box = boxes.find(point);
    if (box == boxes.end()) return nullptr;
    box->second.state = Box::kTaken;  // no second tap
    CommandBase* request = Request::make("daily.quest.reward");
    request->onReply([this, point](const Dictionary& params) {
        gcmRewards().retReward2(params.getArray("award"), true);
        curReward = params.getInt("curReward", point);
        updateBoxInfo();
        setWaitingBoxes(player().allianceInfo->allianceActiveRewardNum - 1);
    });
    // What is known of it may be old.
    request->undo([this] {
        updateBoxInfo();
        getDataFormServer();
    });
    return request->withHint();
}

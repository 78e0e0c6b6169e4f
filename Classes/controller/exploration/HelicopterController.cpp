/*
 * Works out how long the helicopter's flight still lasts and what it costs to skip the rest, from
 * a queue that QueueController keeps. No time is stored here, so each question looks the queue up
 * again; without a queue the times are 0, which counts as being back.
 */
#include "HelicopterController.h"
#include "ExploreQuestController.h"
#include "Ext/CCCommonUtils.h"
#include "Ext/CCDevice.h"
#include "Ext/GUI/YesNoDialog.h"
#include "controller/queue/QueueController.h"
#include "records/data.h"
#include "records/fillRecord.h"
#include <cmath>

int HelicopterController::queueId() { return QueueController::getQID(queueTypes::kFlying) + 1; }
static const QueueInfo* flight() { return queues().getQueueInfoById(HelicopterController::queueId()); }

double HelicopterController::getStartTime() const { return flight() ? flight()->startTime : 0; }
double HelicopterController::getCDTime() const { return flight() ? flight()->finishTime - flight()->startTime : 0; }
// Rounded up, so the last 0.2 seconds still count as 1 and the helicopter isn't back before its
// finish time.
int HelicopterController::secondsLeft() const {
    return flight() ? int(std::ceil(std::max(0., flight()->finishTime - data().getWorldTime()))) : 0;
}

int HelicopterController::priceOf(int seconds) {
    return int(std::ceil(exploreQuests().speedUpFactor * CCCommonUtils::getGoldByTime(seconds)));
}

void HelicopterController::bringBack() {
    // It came while the question was open.
    if (isHelicopterBack()) return;
    // Worked out from the seconds left now; gold equal to the price is enough.
    const int price = priceToReturn();
    if (player().gold < price) YesNoDialog::gotoPayTips();
    else queues().finishNow(queueId(), price);
}

void HelicopterController::pushNotice() {
    constexpr int kNotice = 20151110, kKind = 9;
    // The old notice goes first and in any case, so none stays when the flight is over or this
    // kind is switched off.
    CCDevice::cancelNotice(kNotice);
    const int left = helicopter().secondsLeft();
    if (left > 0 && CCCommonUtils::isPushNotify(kKind)) CCDevice::pushNotice(kNotice, left, lang("77004099"), "0", "27");
}

void HelicopterController::setItems(const Array* list) {
    items.clear();
    eachDictionary(list,
                   [&](const Dictionary& item) { items.push_back({item.getInt("item"), item.getInt("num"), item.getString("type")}); });
}

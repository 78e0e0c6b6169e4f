#include "RepayController.h"
#include "Ext/CCSafeNotificationCenter.h"
#include "records/data.h"
#include "records/events/notices.h"
#include "records/fillRecord.h"

RepayController* RepayController::getInstance() { return &GlobalData::state<RepayController>(); }

void RepayController::initRepayInfo(const Dictionary* info) {
    *this = {};
    if (info) {
        m_startTime = info->getDouble("startTime") / 1000;
        m_endTime = info->getDouble("endTime") / 1000;
        m_oldPayPoint = m_newPayPoint = info->getInt("payPoint");
        tiers.emplace_back();
        eachDictionary(info->getArray("payRewards"), [this](const Dictionary& tier) {
            if (tier.has("point")) tiers.push_back({tier.getInt("point"), tier.getInt("color", 1), rewardsOf(tier.getArray("reward"))});
        });
        std::ranges::stable_sort(tiers, {}, &RepayRewardStruct::point);
    }
    postNotification(notice::repayCame);
}

bool RepayController::isBegin() const {
    const int now = data().getTimeStamp();
    return data().publishRegion != "common" && m_startTime > 0 && m_startTime < now && now < m_endTime;
}

void RepayController::addPoint(int total) {
    if (!isBegin() || m_newPayPoint >= total) return;
    m_newPayPoint = total;
    m_changeLV = getLVIndexByPoint(total) != getLVIndexByPoint(m_oldPayPoint);
    postNotification(notice::repayCame);
}

int RepayController::getLVIndexByPoint(int points) const {
    return std::min(int(std::ranges::upper_bound(tiers, points, {}, &RepayRewardStruct::point) - tiers.begin()), int(tiers.size()) - 1);
}

void RepayController::resetChangeLV() {
    m_oldPayPoint = m_newPayPoint;
    m_changeLV = false;
}

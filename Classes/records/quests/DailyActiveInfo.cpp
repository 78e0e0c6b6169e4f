#include "DailyActiveInfo.h"
#include "Ext/LocalController.h"
#include "Ext/utils/textUtils.h"
#include "records/fillRecord.h"

using I = DailyActiveItemInfo;
constexpr Field<I> dailyFields[] = {
    {"id", &I::id},
    {"name", &I::nameKey},
    SAME_NAMES(I, pic, icon, target, desc, desc2, point, accept1, gotype, go),
    {"show", &I::show, isOne},
};
constexpr Field<I> dailyProgress[] = {SAME_NAMES(I, num, totalNum, times, totalTimes)};

void DailyActiveItemInfo::initData(const Dictionary& record) {
    fillRecord(*this, dailyFields, record);
    for (auto [key, picture] : {std::pair{"pic", &pic}, {"icon", &icon}})
        if (record.has(key)) *picture += ".png";
}
std::string DailyActiveItemInfo::getName() const { return nameKey.empty() ? "" : lang(nameKey); }
void DailyActiveItemInfo::initData(const std::string& id) { initData(*LocalController::shared()->getObjectByKey(id)); }

void DailyActiveItemInfo::updateData(const Dictionary& sent, bool fromPush) {
    fillRecord(*this, dailyProgress, sent);
    hasCom = sent.getBool("hasCom", times >= totalTimes);
    justCompleted |= fromPush && hasCom && !sent.has("hasCom");
}

void DailyActiveBoxInfo::updateData(const Dictionary& sent) {
    storeValue(point, sent.objectForKey("point"));
    if (const Array* rewards = sent.getArray("info")) info = rewardsOf(rewards);
}

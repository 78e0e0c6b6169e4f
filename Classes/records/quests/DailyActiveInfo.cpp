#include "DailyActiveInfo.h"
#include "Ext/LocalController.h"
#include "Ext/utils/textUtils.h"
#include "records/fillRecord.h"

using I = DailyActiveItemInfo;
constexpr Field<I> dailyFields[] = {
    {"id", &I::id},
    {"name", &I::nameKey},
    {"pic", &I::pic},
    {"icon", &I::icon},
    {"target", &I::target},
    {"desc", &I::desc},
    {"desc2", &I::desc2},
    {"point", &I::point},
    {"accept1", &I::accept1},
    {"gotype", &I::gotype},
    {"go", &I::go},
    {"show", &I::show, isOne},
};
constexpr Field<I> dailyProgress[] = {{"num", &I::num}, {"totalNum", &I::totalNum}, {"times", &I::times}, {"totalTimes", &I::totalTimes}};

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

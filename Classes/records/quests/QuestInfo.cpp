#include "QuestInfo.h"
#include "Ext/utils/formatUtils.h"
#include "Ext/utils/textUtils.h"
#include "Ext/utils/written.h"
#include "engine/base/convert.h"
#include "records/fillRecord.h"

using Q = QuestInfo;
constexpr Field<Q> questTexts[] = {
    {"guide", &Q::guide},
    {"afterGuide", &Q::afterGuide},
    {"name", &Q::nameKey},
    SAME_NAMES(Q, target, icon1, icon2, rewardshow, item, num, food, wood, gold, exp, para1),
};
constexpr Field<Q> questNumbers[] = {
    SAME_NAMES(Q, type, type1, type2, kind, showtype, profile),
    {"Order", &Q::order},
    SAME_NAMES(Q, order1, order2, gotype, go),
};

// What counts speed-ups is told in seconds, and shown in minutes or hours.
static int unitOf(const std::string& id) {
    constexpr int kInMinutes = 2302301, kLastInHours = 2302309;
    const int number = toInt(id);
    return number == kInMinutes ? 60 : number > kInMinutes && number <= kLastInHours ? 3600 : 1;
}

void QuestInfo::parse(const Dictionary& record) {
    id = record.getString("id");
    fillRecord(*this, questTexts, record);
    if (toInt(id) < 0) return;
    fillRecord(*this, questNumbers, record);
    for (std::string* icon : {&icon1, &icon2})
        if (!icon->empty()) *icon += ".png";
    idGroup = toInt(id) / 100 % 100;
    idIndex = toInt(id) % 100;
    const std::string wanted = record.getString("para2");
    para2 = toInt(wanted) / unitOf(id);
    hasTarget = !wanted.empty();
}

std::string QuestInfo::getName() const {
    constexpr int kNoTarget = 999999;
    if (nameKey.empty()) return "";
    const std::string wanted = written::count(hasTarget ? para2 : kNoTarget);
    return showtype >= 1 && showtype <= 3 ? lang(nameKey, wanted, written::count(curNum), wanted) : lang(nameKey, wanted);
}
std::string QuestInfo::getTargetText() const { return target.empty() ? "" : lang(target); }

void QuestInfo::parseServerDic(const Dictionary* quest) {
    if (!quest) return;
    storeValue(state, quest->objectForKey("state"));
    if (storeValue(curNum, quest->objectForKey("num"))) curNum /= unitOf(id);
    if (const Array* entries = quest->getArray("reward")) reward = questRewardsOf(entries);
}

Rewards questRewardsOf(const Array* entries) {
    Rewards rewards = rewardsOf(entries);
    std::ranges::stable_sort(rewards, {}, [](const Reward& each) {
        return each.type == Reward::kExp ? 0 : each.type == Reward::kPower ? 1 : 2;
    });
    return rewards;
}

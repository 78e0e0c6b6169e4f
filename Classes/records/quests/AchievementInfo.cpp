#include "AchievementInfo.h"
#include "Ext/LocalController.h"
#include "Ext/utils/formatUtils.h"
#include "Ext/utils/textUtils.h"
#include "Ext/utils/written.h"
#include "engine/base/convert.h"
#include "records/city/FunBuildInfo.h"
#include "records/city/buildingTypes.h"
#include "records/fillRecord.h"

using A = AchievementInfo;
constexpr Field<A> achievementFields[] = {
    {"id", &A::id},
    {"series", &A::series},
    {"series", &A::seriesNum},
    SAME_NAMES(A, medal, level, show, para1),
    {"icon_main", &A::iconMain},
    {"icon_sub", &A::iconSub},
    {"type", &A::typeKey},
    {"dialog", &A::dialogKey},
};
constexpr Field<A> achievementProgress[] = {SAME_NAMES(A, num, state)};

void AchievementInfo::initData(const std::string& id) {
    const Dictionary& record = *LocalController::shared()->getObjectByKey(id);
    fillRecord(*this, achievementFields, record);
    unit = record.getString("goal") == "spedUp" ? 3600 : 1;
    para1 /= unit;
    iconMain += ".png";
    iconSub += ".png";
}
std::string AchievementInfo::getTypeName() const { return typeKey.empty() ? "" : lang(typeKey); }
std::string AchievementInfo::getDesc() const { return dialogKey.empty() ? "" : lang(dialogKey, written::brief(para1)); }

void AchievementInfo::updateData(const Dictionary& sent) {
    num = state = 0;
    fillRecord(*this, achievementProgress, sent);
    num /= unit;
    if (state == kOpen && num >= para1) state = kComplete;
    reward = rewardsOf(sent.getArray("reward"));
}

bool AchievementInfo::isVisible() const { return FunBuildInfo::stands(buildingTypes::kHeadquarters, show); }

using M = MedalInfo;
constexpr Field<M> medalFields[] = {{"id", &M::id},
                                    {"name", &M::nameKey},
                                    {"icon_main", &M::iconMain},
                                    {"icon_base", &M::iconBase},
                                    {"achievement", &M::achievement},
                                    {"icon_sub", &M::iconSub}};
void MedalInfo::initData(const std::string& id) {
    fillRecord(*this, medalFields, *LocalController::shared()->getObjectByKey(id));
    iconMain += ".png";
    iconBase += ".png";
}
std::string MedalInfo::getName() const { return nameKey.empty() ? "" : lang(nameKey); }

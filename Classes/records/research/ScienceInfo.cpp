#include "ScienceInfo.h"
#include "Ext/CCCommonUtils.h"
#include "Ext/LocalController.h"
#include "engine/base/convert.h"
#include "engine/base/find.h"
#include "records/city/FunBuildInfo.h"
#include "records/data.h"
#include "records/fillRecord.h"

constexpr Field<ScienceItemInfo> scienceStateFields[] = {
    {"building_condition", &ScienceItemInfo::buildingCondition},
    {"goods_need", &ScienceItemInfo::goodsNeed},
    {"level", &ScienceItemInfo::level},
    {"max_lv", &ScienceItemInfo::maxLevel},
    SAME_NAMES(ScienceItemInfo, nextPara2, para1, para2),
    {"research_need", &ScienceItemInfo::researchNeed},
    {"science_condition", &ScienceItemInfo::scienceCondition},
    {"time_research", &ScienceItemInfo::researchTime},
    {"valid", &ScienceItemInfo::valid},
};

void ScienceItemInfo::initItemInfo(const Dictionary& state) {
    fillRecord(*this, scienceStateFields, state);
    if (state.has("level")) level = std::max(level, 0);
    finishTime = data().changeTime(std::floor(state.getDouble("cd") / 1000));
    hasState = true;
}

int ScienceItemInfo::getCondition() const {
    return int(std::ranges::count_if(CCCommonUtils::splitString(scienceCondition, ";"),
                                     [](const std::string& condition) { return !scienceInfo().hasReached(toInt(condition)); }));
}

bool ScienceItemInfo::CanResearch() const {
    return getCondition() == 0 && std::ranges::all_of(CCCommonUtils::splitString(buildingCondition, "|"), [](const std::string& condition) {
               return FunBuildInfo::stands(toInt(condition) / 1000 * 1000, toInt(condition) % 1000);
           });
}

static std::string scienceProperty(int id, const char* name) { return CCCommonUtils::getPropById(std::to_string(id), name); }
std::string ScienceItemInfo::getName() const { return lang(scienceProperty(scienceId, "name")); }
std::string ScienceItemInfo::getDescription() const { return lang(scienceProperty(scienceId, "description")); }
std::string ScienceItemInfo::getIcon() const { return scienceProperty(scienceId, "icon") + ".png"; }
std::string ScienceItemInfo::getLine() const { return relation.empty() ? "" : relation + ".png"; }

int ScienceItemInfo::secondsLeft() const { return int(std::clamp(finishTime - data().getWorldTime(), 0., 1e9)); }
float ScienceItemInfo::shareDone() const { return researchTime > 0 ? 1 - float(std::min(secondsLeft(), researchTime)) / researchTime : 0; }

void ScienceInfo::initSelf() {
    if (std::exchange(configLoaded, true)) return;
    for (auto& [key, entry] : *LocalController::shared()->getGroupByKey("science2")) {
        const Dictionary& row = *CCCommonUtils::castDict(entry);
        ScienceItemInfo science;
        science.scienceId = row.getInt("id");
        science.tab = row.getInt("tab");
        science.show = row.getInt("show");
        science.relation = row.getString("relation");
        if (const auto place = CCCommonUtils::splitString(row.getString("position"), ";"); place.size() > 1) {
            science.row = toInt(place[0]);
            science.column = toInt(place[1]);
        }
        scienceMap[science.scienceId] = science;
    }
}

void ScienceInfo::initScienceState(const Array* states, const std::function<void(ScienceItemInfo&, const Dictionary&)>& apply) {
    bool applied = false;
    if (states)
        for (Ref* entry : *states) {
            if (!entry) break;
            const Dictionary& state = *CCCommonUtils::castDict(entry);
            if (!state.has("itemId")) return;
            ScienceItemInfo* science = find(state.getInt("itemId"));
            if (!science) continue;
            apply ? apply(*science, state) : science->initItemInfo(state);
            applied = true;
        }
    stateLoaded = applied;
}

ScienceItemInfo* ScienceInfo::find(int scienceId) { return findIn(scienceMap, scienceId); }

bool ScienceInfo::hasReached(int condition) {
    const ScienceItemInfo* science = find(condition - condition % 100);
    return science && science->level >= condition % 100;
}

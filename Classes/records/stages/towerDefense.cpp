#include "towerDefense.h"
#include "records/fillRecord.h"

using T = TDstageSelectData;
constexpr Field<T> stageFields[] = {
    {"stageId", &T::stageId},
    {"stage", &T::stage},
    {"chapter", &T::chapter},
    {"rate", &T::rate},
    {"preStage", &T::preStage},
    {"postStage", &T::postStage},
    {"oneStarCondition", &T::oneStarCondition},
    {"twoStarCondition", &T::twoStarCondition},
    {"firstReward", &T::firstReward},
    {"firstReward", &T::secondReward},
    {"everyReward", &T::everyReward},
    {"gotBoxReward", &T::gotBoxReward},
    {"customsNum", &T::customsNum},
};
void TDstageSelectData::fill(const Dictionary& dict) { fillRecord(*this, stageFields, dict); }

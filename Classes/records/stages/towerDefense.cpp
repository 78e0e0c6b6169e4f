/*
 * Copies what the server says of one stage into its struct, by a table that pairs each key with a
 * member.
 */
#include "towerDefense.h"
#include "records/fillRecord.h"

using T = TDstageSelectData;
constexpr Field<T> stageFields[] = {
    SAME_NAMES(T, stageId, stage, chapter, rate, preStage, postStage, oneStarCondition, twoStarCondition, firstReward),
    {"firstReward", &T::secondReward},
    SAME_NAMES(T, everyReward, gotBoxReward, customsNum),
};
void TDstageSelectData::fill(const Dictionary& dict) { fillRecord(*this, stageFields, dict); }

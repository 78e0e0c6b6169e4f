/*
 * Turns server dictionaries into the stages and the phase of a contest. A stage takes its plain
 * members through a field table, then matches targets, values and rewards by position, so that
 * later lookups go by target. A phase is filled through a table alone, and what a push lacks stays
 * as it was until reset().
 */
#include "ActivityInfo.h"
#include "Ext/utils/textUtils.h"
#include "engine/base/convert.h"
#include "engine/base/find.h"
#include "records/fillRecord.h"

constexpr Field<ActivityInfo> stageFields[] = {
    {"actId", &ActivityInfo::actId},
    {"et", &ActivityInfo::endTime, worldSeconds},
    {"eventId", &ActivityInfo::eventId},
    {"score", &ActivityInfo::score},
    {"st", &ActivityInfo::startTime, worldSeconds},
    {"t", &ActivityInfo::type},
};

void ActivityInfo::parse(const Dictionary& dict) {
    fillRecord(*this, stageFields, dict);
    lastSlot = -1;
    const Dictionary* own = dict.getDictionary("userScore");
    // Not kept from before: without the dictionary the points go back to 0.
    userScore = own ? own->getDouble("score") : 0;

    maxTarget = 0;
    targets.clear();
    rewardByTarget.clear();
    valueByTarget.clear();
    const std::string target = dict.getString("target"), value = dict.getString("value");  // the parts point into them
    const auto points = splitText(target, "|"), values = splitText(value, "|");
    const Array* rewards = dict.getArray("reward");
    // The three lists belong together by position, so unequal lengths leave the stage without
    // targets.
    if (!rewards || rewards->count() != points.size() || rewards->count() != values.size()) return;
    for (size_t i = 0; i < points.size(); ++i) {
        Array* reward = rewards->getArray(i);
        // A place without a reward list loses its target too. A target named twice stands twice in
        // targets, but its last reward and value win.
        if (!reward) continue;
        const int target = toInt(points[i]);
        rewardByTarget[target] = reward;
        valueByTarget[target] = toInt(values[i]);
        targets.push_back(target);
        maxTarget = std::max(maxTarget, target);
    }
}

Array* ActivityInfo::getScroeRweMapByKey(int target) const { return objectIn(rewardByTarget, target); }

// The first phase comes as 0 and is kept as 1.
static double fromOne(const ValueObject& value) { return value.intValue() + 1; }

constexpr Field<ActivityEventInfo> phaseFields[] = {
    {"beginTime", &ActivityEventInfo::beginTime, worldSeconds},
    {"curPhase", &ActivityEventInfo::curPhase, fromOne},
    {"endTime", &ActivityEventInfo::endTime, worldSeconds},
    {"events", &ActivityEventInfo::events},
    {"id", &ActivityEventInfo::id},
    {"maxPhase", &ActivityEventInfo::maxPhase, fromOne},
    {"rankReward", &ActivityEventInfo::rankReward},
    {"readyTime", &ActivityEventInfo::readyTime, worldSeconds},
    SAME_NAMES(ActivityEventInfo, reward, target, totalRankReward),
};

void ActivityEventInfo::parse(const Dictionary* dict) {
    if (dict) fillRecord(*this, phaseFields, *dict);
}

void ActivityEventInfo::reset() {
    // The field table has no name, so parse() could not bring it back after the wipe.
    const std::string shown = name;
    *this = {};
    name = shown;
}

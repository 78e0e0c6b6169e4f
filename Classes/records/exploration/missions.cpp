/*
 * Works out flight times and reward amounts from the survivors' effects, and builds missions and
 * survivors from two sources. The server's dictionary gives the id and the times; the
 * configuration record, found by that id, adds the rest. The id must therefore be read before the
 * record is looked up.
 */
#include "missions.h"
#include "Ext/LocalController.h"
#include "Ext/utils/textUtils.h"
#include "engine/base/find.h"
#include "engine/base/geometry.h"
#include "records/fillRecord.h"

void missionRules::addEffect(Effects& effects, int effect, double value) {
    double& sum = effects[effect];
    // Flights of 10 and 15 add up to 25, while rewards of 0.1 and 0.25 count as 0.25.
    sum = effect == kRicherRewards ? std::max(sum, value) : sum + value;
}

double missionRules::effectOf(const Effects& effects, int effect) { return valueIn(effects, effect); }

int missionRules::flightSeconds(int duration, const Effects& effects) {
    // The effect is a percentage, held between 0 and 50: 3600 seconds become 2880 at 20, and 1800
    // at 70. Fractions of a second are cut off.
    return int(duration * (100 - std::clamp(effectOf(effects, kShorterFlights), 0., 50.)) / 100);
}

long long missionRules::amountOf(const Reward& reward, const Effects& effects, double levelRatio) {
    if (reward.isThing()) return reward.count;
    constexpr double kRounding = 1e-6;  // 2000 x 3.15 is 6300
    // The bonus is added to the ratio, not multiplied with it: 100 at a ratio of 1.5 and a bonus
    // of 0.25 make 175.
    return (long long)(double(reward.count) * (effectOf(effects, kRicherRewards) + levelRatio) + kRounding);
}

using M = RescueMission;
constexpr Field<M> missionFields[] = {SAME_NAMES(M, id, state, startTime, finishTime)};
constexpr Field<M> missionRecord[] = {
    SAME_NAMES(M, color, name, description),
    {"durationTime", &M::duration},
    {"refugeeId", &M::refugeeId},
};

RescueMission RescueMission::parsexml(const Dictionary& dict) {
    RescueMission mission;
    fillRecord(mission, missionFields, dict);
    // Both lists end up in one, those of rewardInfo first.
    for (const char* list : {"rewardInfo", "rewardInfo2"})
        for (const Reward& reward : rewardsOf(dict.getArray(list))) mission.rewards.push_back(reward);
    LocalController& tables = *LocalController::shared();
    fillRecord(mission, missionRecord, *tables.getObjectByKey(std::to_string(mission.id)));
    // Must follow the configuration record, which brings refugeeId.
    mission.refugeePic = tables.getProperty(std::to_string(mission.refugeeId), "pic");
    return mission;
}

using P = RescuedPeople;
constexpr Field<P> personFields[] = {SAME_NAMES(P, id, startTime, finishTime)};
constexpr Field<P> personRecord[] = {
    {"name", &P::name},
    {"description", &P::description},
    {"pic", &P::picture},
    {"stayTime", &P::stayTime},
    {"effect1", &P::effect},
    {"value1", &P::value},
    {"show1", &P::effectText},
};

RescuedPeople RescuedPeople::parsexml(const Dictionary& dict) {
    RescuedPeople person;
    fillRecord(person, personFields, dict);
    fillRecord(person, personRecord, *LocalController::shared()->getObjectByKey(std::to_string(person.id)));
    return person;
}

double RescuedPeople::partLeft(double now) const { return shareOf(finishTime - now, stayTime); }

std::string RescuedPeople::describeEffect() const {
    using namespace missionRules;
    constexpr double kRounding = 1e-6;
    // Shorter flights come as whole percents, richer rewards as a fraction. 0.29 x 100 falls just
    // below 29 in floating point, and without the rounding the text would say 28%.
    switch (effect) {
        case kShorterFlights: return lang(effectText, std::to_string(int(value)) + "%");
        case kRicherRewards: return lang(effectText, std::to_string(int(value * 100 + kRounding)) + "%");
        case kMoreMissions:
        case kMoreFreeLists: return lang(effectText, int(value));
        default: return lang(effectText);
    }
}

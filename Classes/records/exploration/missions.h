#pragma once
// The helicopter's missions and the survivors in the camp, and the rules by which client and server work out times and amounts. A flight is
// a job in the queues, an expedition to a lonely place a march.
#include "engine/base/values.h"
#include "records/core/Reward.h"
#include <map>

namespace missionRules {
// What survivors do while they stay.
enum Effect { kShorterFlights = 1, kRicherRewards = 2, kMoreMissions = 3, kMoreFreeLists = 4 };
using Effects = std::map<int, double>;
void addEffect(Effects& effects, int effect, double value);  // of richer rewards only the highest counts
double effectOf(const Effects& effects, int effect);

int flightSeconds(int duration, const Effects& effects);
// `levelRatio`: what the headquarters make of it. Items stay as they are.
long long amountOf(const Reward& reward, const Effects& effects, double levelRatio);
}

struct RescueMission {
    enum State { kReady = 1, kUnderWay = 2, kDone = 3 };
    int id = 0, state = 0;
    double startTime = 0, finishTime = 0;  // UTC seconds
    Rewards rewards;                       // before all effects

    int color = 0;  // quality, 1 to 6
    std::string name, description;
    int duration = 0;
    int refugeeId = 0;  // who comes home with it; 0: nobody
    std::string refugeePic;

    static RescueMission parsexml(const Dictionary& dict);
};

struct RescuedPeople {
    int id = 0;
    double startTime = 0, finishTime = 0;  // UTC seconds

    std::string name, description, picture;
    int stayTime = 0;
    int effect = 0;
    double value = 0;
    std::string effectText;  // "{0}" takes the value

    static RescuedPeople parsexml(const Dictionary& dict);
    double partLeft(double now) const;  // of the stay, from 1 to 0
    std::string describeEffect() const;
};

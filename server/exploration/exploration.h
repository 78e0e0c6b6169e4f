#pragma once
// The helicopter's flights, which the queues end.
#include "records/world/worldGrid.h"
#include "server/handlers.h"

namespace server {

Dictionary* flightInWork(Player& player, const Dictionary& job);
void endFlight(Player& player, const Dictionary& job, double end, std::vector<Message>& pushes);
void cancelFlight(Player& player, const Dictionary& job);
constexpr double kFlightPriceFactor = 0.5;  // of what the same time costs elsewhere

using worldGrid::Place;
struct March;
struct Site;
// A horde leaves for the lord's city. `more` is told of it too, and holds over what its record says.
void sendHorde(const Player& lord, Place from, const std::string& horde, int milliseconds, const Dictionary* more);
void attackAsHorde(March& march, Site* city);  // the end of a horde's way to a lord's city; null: it is gone

int expeditionsLeft(Player& lord);  // today

void addMissionRules(Rules& rules);
void addExpeditionRules(Rules& rules);
void addCityZombieRules(Rules& rules);
void addHordeAttackRules(Rules& rules);

}  // namespace server

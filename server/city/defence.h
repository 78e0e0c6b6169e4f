#pragma once
// The wall's defence, and fires after an attack.
#include "server/handlers.h"

namespace server {

// With a higher wall or a science; below 0 when one is lost, by which no city falls. Damage stays as it was. Answers the change.
int strengthen(Player& player, int points);
void injure(Player& player, int points, int burningSeconds, double now, std::vector<Message>& pushes);
int mostDefence(const Player& player, double now);  // of a whole wall
double lossByFire(const Player& player);            // points an hour, while his city burns
double wallFallsAt(Player& player);                 // UTC seconds: when the fire takes its last point; 0: it won't
void restoreWall(Player& player, double now);       // whole, and without fire

}  // namespace server

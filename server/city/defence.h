#pragma once
// The wall's defence, and fires after an attack.
#include "server/handlers.h"

namespace server {

void strengthen(Player& player, int points);  // with a higher wall or a science
void injure(Player& player, int points, int burningSeconds, double now, std::vector<Message>& pushes);
int mostDefence(const Player& player, double now);  // of a whole wall
double lossByFire(const Player& player);            // points an hour, while his city burns
double wallFallsAt(Player& player);                 // UTC seconds: when the fire takes its last point; 0: it won't
void restoreWall(Player& player, double now);       // whole, and without fire

}  // namespace server

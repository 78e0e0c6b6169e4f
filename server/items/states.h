#pragma once
// Timed states: shields, boosts, skins, a missile's fallout. A lord's "effectState" has their ends in milliseconds (-1: for good), and his
// "status" what they add. Both follow the tables' group "status": "effect" and "value" (several parted by "|"), and which exclude each
// other.
#include "server/handlers.h"

namespace server {

constexpr int kShieldKind = 1, kSkinKind = 100;  // "type2" of a state
constexpr double kForGood = -1;

bool hasState(const Player& lord, int state, double now = turnTime());
int stateOfKind(const Player& lord, int kind, double now = turnTime());  // the one that runs; 0: none
double stateEnd(const Player& lord, int state);                          // milliseconds; 0: it never ran
inline bool isShielded(const Player& lord, double now = turnTime()) { return stateOfKind(lord, kShieldKind, now) != 0; }

const char* whyNotState(Player& lord, int state);  // null: it may start
// Ends its rivals; one that runs already lasts that much longer. Answers {"oldStatus", "effectState", "status"}, for a reply or for
// "status.push". A shield is a deed.
Dictionary* startState(Player& lord, int state, double seconds, bool anew = false);  // `anew`: the time that it has left is forgotten
void dropState(Player& lord, int state);                                             // ends it; the caller tells of it
void endState(Player& lord, int state);                                              // and tells him, if it ran
inline void endShield(Player& lord) { endState(lord, stateOfKind(lord, kShieldKind)); }

void addStateRules(Rules& rules);

}  // namespace server

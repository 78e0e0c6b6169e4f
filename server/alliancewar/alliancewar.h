#pragma once
// An alliance's wars, as the rules of marches tell of them and ask about them.
#include "records/world/worldGrid.h"
#include "server/handlers.h"

namespace server {

struct March;
struct Site;

// A rally or attack as the war list has it, seen by that lord.
Dictionary* describeWar(const March& march, const Player& viewer);
// To the alliances on both sides, after it has left, arrived or turned. Their open windows about it ask anew then.
void tellWarCounts(const March& march);
void tellWarCountsAt(worldGrid::Place place);  // of those on their way there, after somebody else has come or gone
void tellWarCountOf(const Id& alliance);
void tellOfJoiner(const March& march);                                                         // who joins a rally is there sooner
void tellCalledOff(const March& rally, const Player& by, const char* why = "rally_recalled");  // to all others who are in it
void tellSentHome(const March& march, const Player& by);
March* joinerOf(Player& leader, const Id& uuid);  // a march on its way to his rally; null: it isn't

// For the bulletins of both sides. `city`: whose lord led the defence.
void noteAllianceFight(const March& attacker, const Site& site, const Id& city, bool hasWon);
void noteMissileHit(const March& missile, const Id& victim);

}  // namespace server

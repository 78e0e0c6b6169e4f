#pragma once
// The troops of a march as rows of a list: a member's heading, his hero, and his soldiers two by two.
#include "records/marches/MarchInfo.h"
#include "records/world/worldRecords.h"
#include "view/kit/kit.h"

struct TroopCard {
    std::string name, count, picture;
    std::string armyId = {};  // for its tier; empty for heroes and monsters
};
void addTroopCards(MixedList& list, const std::vector<TroopCard>& cards);
std::vector<TroopCard> troopCardsOf(const MarchDetailInfo& detail, int group);

double gatheredBy(const MarchInfo& march);  // until now, whatever it can carry

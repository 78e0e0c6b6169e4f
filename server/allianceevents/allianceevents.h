#pragma once
// Events that an alliance plays as one, as other rules meet them.
#include "server/world/land.h"

namespace server {

void noteHunter(const Site& boss, const Id& uid);  // who has felled some of it has his share, whoever comes for the last blow
std::set<Id> huntersOf(const Site& boss);
void replaceBoss(const Site& fallen);  // a new one comes to its zone later, while the event runs

const char* whyNotToLaunchCentre(Player& guest);  // null: his city may go there; the ticket is taken elsewhere
Dictionary* centreWarTimes();                     // of the fight in the contest that runs, or comes next; all 0 when there is none
Dictionary* groupPurchaseOf(Player& lord);        // as "al.group.purchase.info" answers it

// --- between the files of this folder
void addSiegeRules(Rules& rules);
void addBossRules(Rules& rules);
void addGroupPurchaseRules(Rules& rules);
void addLaunchCentreRules(Rules& rules);

}  // namespace server

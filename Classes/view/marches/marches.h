#pragma once
// The windows of marches, as the map, the HUD and other features open them.
#include "records/core/Reward.h"
#include "records/world/WorldCityInfo.h"

class MarchInfo;
class NewBaseTileInfo;
class Node;
class PopupBaseView;

Node* createMarchRow(int qid);  // of the HUD's strip
struct MarchProgress {
    int secondsLeft = 0;
    float done = 0;
    std::string place = {};  // of one that stays where it is: told in place of its time
};
MarchProgress progressOfMarch(int qid);
PopupBaseView* openWatchtower();
PopupBaseView* openFirstKill(const std::string& monsterId, const Rewards& rewards);  // they have been given
Node* firstKillGuideNode(PopupBaseView* window);                                     // its button, or null

// --- the troops of a march

NewBaseTileInfo* createTroopInfoPanel(const std::string& marchUuid);  // null: the march is over
PopupBaseView* openFieldDetails(const WorldCityInfo& field, const std::string& marchUuid, int total, float rawSpeed);
PopupBaseView* openMarchTroops(const std::string& marchUuid, bool asMonster = false);
PopupBaseView* openOccupiedTroops(const std::string& marchUuid, int index);  // index -1: those of the march
const MarchInfo* ownMarchTo(WorldCityType target);                           // null: none

// --- missiles

PopupBaseView* openMissileList();
PopupBaseView* openMissileAttack(int index, int serverId);
std::string whyNoMissile(int level, bool hasAirDefence);  // at such a city; empty: it may fly
void aimMissileAt(int index, int serverId);               // asks, then lets the player choose one

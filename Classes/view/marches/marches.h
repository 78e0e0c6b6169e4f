#pragma once
// The windows of marches, places and kingdoms, as the map, the HUD and other features open them.
#include "records/core/Reward.h"
#include "records/world/worldRecords.h"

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

// --- places. All but the list need the map.

PopupBaseView* openMoveCity(int index, const std::string& invitationMail = "");
PopupBaseView* openCrossServerAlert(std::function<void()> yes);       // before it moves to another kingdom
void offerMoveTo(int index, const std::string& invitationMail = "");  // from any scene: shows the tile, then opens that
bool movesForGood();                                                  // to the kingdom that is shown: only a young city may

PopupBaseView* openAddFavorite(const FavoriteTile& place, bool isNew);
PopupBaseView* openFavorites();
PopupBaseView* openMoveTo();

// --- kingdoms

PopupBaseView* openMinimap();
PopupBaseView* openServerList();
Node* createChangeServerCover(int serverId);  // it goes by itself; null: no such kingdom is known

// --- missiles

PopupBaseView* openMissileList();
PopupBaseView* openMissileAttack(int index, int serverId);
void aimMissileAt(int index, int serverId, int level, bool hasAirDefence);  // asks, or says why not; then opens that

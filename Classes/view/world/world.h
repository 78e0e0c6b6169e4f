#pragma once
// The world map's popups and windows, as the map and other features open them.
#include "records/world/WorldCityInfo.h"
#include "records/world/worldRecords.h"
#include <span>

class NewBaseTileInfo;
class Node;
class PopupBaseView;
class Touch;

// What a tap on a type of tile opens. A feature that brings a type adds its row.
struct TilePopupRow {
    WorldCityType type;
    const char* sound;  // null: `open` plays its own
    void (*open)(const WorldCityInfo& tile);
};
void addTilePopups(std::span<const TilePopupRow> rows);
void openTilePopup(const WorldCityInfo& tile);

PopupBaseView* openWildMonster(const WorldCityInfo& tile);
PopupBaseView* openActBoss(const WorldCityInfo& tile);
PopupBaseView* openMonsterAttackUp();  // the horde that heads for the city
PopupBaseView* openFindNearMonster();
PopupBaseView* openRuinDurations(const WorldCityInfo& ruin);
PopupBaseView* openRuinSearch(int index);
PopupBaseView* openScout(const WorldCityInfo& tile);
PopupBaseView* openWarNotice(const WorldActivityTimeInfo& times);
PopupBaseView* openKingdomMoveQuestion(int mode);                      // 1, then 2
Node* worldGuideNode(PopupBaseView* window, const std::string& name);  // the button that the tutorial points to, or null

bool mapTakesTouch(Touch* touch);               // one of its own buttons lies there, over the HUD
Node* findWorldPlace(const std::string& name);  // for stories: "tile:512,384", or a march by its owner as "march:Ann"

// A march against a lord ends the own shield: while there is one, the player is asked first. `go` outlives the popup.
void askPastOwnShield(std::function<void()> go);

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

// --- what has fallen

void showCityCrash();  // blocks all play until the city is built again
void showFoolCityCrash();
PopupBaseView* openBuildingCrash();

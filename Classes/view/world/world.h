#pragma once
// The world map's popups and windows, as the map and other features open them.
#include "records/world/WorldCityInfo.h"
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
NewBaseTileInfo* createTroopInfoPanel(const std::string& marchUuid);  // null: the march is over

PopupBaseView* openWildMonster(const WorldCityInfo& tile);
PopupBaseView* openActBoss(const WorldCityInfo& tile);
PopupBaseView* openMonsterAttackUp();  // the horde that heads for the city
PopupBaseView* openFindNearMonster();
PopupBaseView* openRuinDurations(const WorldCityInfo& ruin);
PopupBaseView* openRuinSearch(int index);
PopupBaseView* openFieldDetails(const WorldCityInfo& field, const std::string& marchUuid, int total, float rawSpeed);
PopupBaseView* openScout(const WorldCityInfo& tile);
PopupBaseView* openMarchTroops(const std::string& marchUuid, bool asMonster = false);
PopupBaseView* openOccupiedTroops(const std::string& marchUuid, int index);  // index -1: those of the march
PopupBaseView* openWarNotice(const WorldActivityTimeInfo& times);
PopupBaseView* openKingdomMoveQuestion(int mode);                      // 1, then 2
Node* worldGuideNode(PopupBaseView* window, const std::string& name);  // the button that the tutorial points to, or null

bool mapTakesTouch(Touch* touch);               // one of its own buttons lies there, over the HUD
Node* findWorldPlace(const std::string& name);  // for stories: "tile:512,384", or a march by its owner as "march:Ann"

void showCityCrash();  // blocks all play until the city is built again
void showFoolCityCrash();
PopupBaseView* openBuildingCrash();

// A march against a lord ends the own shield: while there is one, the player is asked first. `go` outlives the popup.
void askPastOwnShield(std::function<void()> go);

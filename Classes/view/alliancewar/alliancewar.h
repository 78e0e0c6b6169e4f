#pragma once
// The windows of an alliance's wars and territory, as other features open them. Each answers the window, or null.
#include "records/world/place.h"
#include <string>

class AllianceTeamInfo;
class PopupBaseView;
class WorldCityInfo;

PopupBaseView* openAllianceWar(int tab = 0);  // 1: what comes from events
PopupBaseView* openWarBulletin();
PopupBaseView* openRallyDetail(AllianceTeamInfo* team);
PopupBaseView* openRallySetUp(const worldGrid::Place& target);  // how long it gathers; a hint says why there can be none
PopupBaseView* openReinforceTip(
    const worldGrid::Place& city);     // how much room an ally's city has, then the march. Null: all marches are out
PopupBaseView* openReinforcements();   // that stand in the own city
PopupBaseView* openReinforcePicker();  // which ally to help

PopupBaseView* openTerritory(int tile, bool places = false, int tab = 0);  // tab 1: the resource station
PopupBaseView* openTerritoryStock();
std::string territoryNameOf(const WorldCityInfo& building);  // as its alliance calls it
PopupBaseView* openTerritoryInformation(const WorldCityInfo& building);
PopupBaseView* openTerritoryPlacing(const std::string& uid, int tile);
PopupBaseView* openFieldPlacing(int kind, int tile);
PopupBaseView* openPlunder(const WorldCityInfo& building);  // null: nothing is taken there

#pragma once
// What the player sends from the map and its windows. None of it needs the map; one that is shown tells the cost and goes home.
#include "commands/marches/MarchCommands.h"
#include "records/mail/MailState.h"
#include "records/world/worldState.h"

class WorldCityInfo;
struct MarchSetUp;

bool afterMarchDeploy(const MarchSetUp& march);  // false: too little stamina, and a hint says so
void attackChristmas(int index);
void sendScout(const worldGrid::Place& target, int food);

void afterMarchCancel(const std::string& uuid, const std::string& itemUuid = "");
void onChangeMarchTime();  // the tutorial's march is there in a few seconds

CommandBase* addFavorite(const std::string& name, int index, int type, bool fromTile);  // send it

// The newest report on a tile, while it is fresh enough to be offered; else null.
// That of a city is kept under its lord's name, any other's under "_31" and the tile.
const MailState::ScoutMail* freshScoutMark(const WorldCityInfo& tile);

// --- for features to come; nobody uses these yet
void afterMarchSpeedUp(const std::string& uuid, const std::string& itemUuid);

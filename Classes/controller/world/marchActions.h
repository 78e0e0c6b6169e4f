#pragma once
// What the player sends from the map and its windows. None of it needs the map; one that is shown tells the cost and goes home.
#include "commands/marches/WorldCommands.h"
#include "records/mail/MailState.h"
#include "records/world/worldState.h"

class WorldCityInfo;

// A march as its set-up has chosen it.
struct MarchDeploy {
    int targetIndex = 0;
    int haveOwner = 0;  // 2 to 5: one of a ruin's durations
    int kind = -1;      // its method; -1: by the target
    int targetType = 0;
    Dictionary* soldiers = nullptr;
    Array* generals = nullptr;
    int waitIndex = -1;  // of a rally that it starts
    std::string team;    // the rally that it joins
    int heroId = 0, itemId = 0;
};
bool afterMarchDeploy(const MarchDeploy& deploy);  // false: too little stamina, and a hint says so
void attackChristmas(int index);
void sendScout(int index, int food);

void afterMarchCancel(const std::string& uuid, const std::string& itemUuid = "");
void onChangeMarchTime();  // the tutorial's march is there in a few seconds

void addFavorite(const std::string& name, int index, int type, bool fromTile);

// The newest report on a tile, while it is fresh enough to be offered; else null. A virtual player's is kept under "_31" and its index.
const MailState::ScoutMail* freshScoutMark(const WorldCityInfo& tile);

// --- for features to come; nobody uses these yet
void afterMarchSpeedUp(const std::string& uuid, const std::string& itemUuid);

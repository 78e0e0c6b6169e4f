#pragma once
// How soldiers fought for a zone of the city.
#include <map>
#include <string>

struct ZoneWar {
    int zone = 0;  // that was fought for
    int attLeft = 0;
    int attPowerLost = 0;
    int attWounded = 0;
    int attKill = 0;
    int monsterLeft = 0;
    int monsterDead = 0;
    int monsterPowerLost = 0;
    int monsterKill = 0;
    std::map<std::string, std::pair<int, int>> armyLost;  // by soldier id: that id, and how many
    bool isWin = false;
};

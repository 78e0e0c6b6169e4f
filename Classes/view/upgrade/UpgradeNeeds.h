#pragma once
// What a building's next level takes, and what of it the player lacks. Nothing here changes the game; the windows draw it.
#include "records/queue/QueueInfo.h"
#include <array>
#include <map>
#include <optional>
#include <string>
#include <vector>

class FunBuildInfo;

struct Need {
    enum Kind {            // id, amount
        resource = 0,      // 0 wood, 1 stone, 2 iron, 3 food; how much
        item = 1,          // item id; how many
        building = 2,      // type + level
        queue = 3,         // -; queue id
        gain = 4,          // 9 power, 6 experience; how much
        scienceLevel = 5,  // science id; level
        science = 6,       // science id
        scientist = 10,
    };
    int kind = resource, id = 0, amount = 0;
    bool met = false;
    bool detail = false;  // a resource: show what is held too; an item: not for sale; a building: plain icon, no way there
    bool operator==(const Need&) const = default;
};

bool isMet(int kind, int id, int amount);

struct UpgradeNeeds {
    std::vector<Need> rows;
    std::array<int, 4> missing{};  // wood, stone, iron, food
    std::map<int, int> missingItems;
    int seconds = 0, missingGold = 0, instantGold = 0;
    int queueId = QUEUE_NONE;  // a free builder, else the one who is done first
    bool isAllowed = false;    // nothing is lacking that gold can't buy; builders don't count
    bool canUpgrade = false, canInstant = false;
};

enum class ScienceRows { all, firstMissing };
UpgradeNeeds needsOf(const FunBuildInfo& building, ScienceRows sciences = ScienceRows::all);  // level 0: one that is to be built

// The rent that makes a builder stay for a job.
struct RentOffer {
    int days = 0, seconds = 0, gold = 0;
    int secondsLeft = 0;  // of the present one
};
std::optional<RentOffer> rentOffer(int queueId, int jobSeconds);

std::string missingBuildingsText(const std::string& list);  // of "400000;5|404000;3": "Needs: Headquarters Lv. 5"
std::string lockOf(int buildingType);                       // the same for a first one; "": it can be built

#pragma once
// A fight with its consequences: bonuses as they are now, losses, hospitals, grudges and deeds, and a replay that is kept.
// The caller adds loot and fire, and hands the outcome to the writer of reports.
//
//     BattleOutcome outcome = battle({.attackers = {{march.owner, march.troops}}, .city = target.uid, .defenders = reinforcements});
//     march.troops = outcome.attackers[0].standing;
#include "server/battle/fight.h"
#include "server/handlers.h"

namespace server {

struct Force {
    Id owner;  // "": a horde or a boss
    Troops troops;
    FightHero hero;
    std::string name;  // of one without an owner
};

struct Battle {
    std::vector<Force> attackers;  // the leader first
    Id city;                       // its lord leads the defence, with all soldiers at home, traps and towers
    std::vector<Force> defenders;  // behind the city's lord, if there is one
    bool breaksOff = false;        // against a horde or a boss
    bool isMerciful = false;       // nobody dies: who finds no bed is unhurt, and traps are mended
    bool isDemo = false;           // nobody loses anything, and nothing counts
};

struct ForceOutcome : Force {          // `troops` are those who were sent
    Troops standing, wounded, dead;    // a horde's fallen are dead, and so are traps
    PartyResult result;                // kills by row, and the effects that counted
    std::vector<int> states;           // that ran
    std::vector<int> skills;           // that were armed
    std::array<int, 4> refitLevels{};  // as `refitLevel` counts the classes, from 1
    int powerLost() const;             // with the wounded
};

struct BattleOutcome {
    Id reportUid;
    Winner winner = Winner::draw;
    int rounds = 0;
    std::vector<ForceOutcome> attackers, defenders;  // as they were given; a city's lord is the first defender
    std::vector<int> towers, towerKills;             // the level of each, and its kills
    std::string document;
    struct {
        int id = 0, level = 0;
    } captured;            // the loser's hero
    bool setFree = false;  // the winner freed those whom the loser held
};

// The fallen are taken from their lords here (`takeLosses`); a march brings home the standing.
BattleOutcome battle(const Battle& setup);

// For the victim's graveyard. `loot` is by resource.
void notePlunder(const Id& victim, const Id& robber, const std::map<int, long long>& loot);

// The documents of the last fights.
Id newReplayUid();
void keepReplay(const Id& reportUid, const std::string& document, const std::vector<Id>& lords);

}  // namespace server

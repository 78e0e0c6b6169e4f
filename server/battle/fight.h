#pragma once
// The one rule that decides every fight; data/config/design.md tells it in words. It knows no player and no clock: equal input gives
// equal output. For fights of lords, whose losses are real, see battle.h.
#include <array>
#include <map>
#include <string>
#include <vector>

namespace server {

using Troops = std::map<std::string, int>;  // unit id, count

struct FightHero {
    int id = 0;  // 0: none
    int level = 0;
    int vehicleAttack = 0;  // per cent, of a skill that waited for this fight
    void fields(auto& field) {
        field("id", id);
        field("level", level);
        field("vehicleAttack", vehicleAttack);
    }
};

// What one lord brings, or a horde.
struct Party {
    Troops troops;                  // soldiers and traps; what is no unit stays out of the fight
    std::map<int, double> effects;  // in per cent, by the numbers of `fightEffects`
    FightHero hero;
    std::string uid, name, picture;  // for the document
    int level = 1;
};

struct Side {
    std::vector<Party> parties;  // the leader first
    std::vector<int> towers;     // the level of each
};

struct FightOptions {
    bool breaksOff = false;  // against a horde or boss: the attacker gives up when a fifth has fallen
};

enum class Winner { attacker, defender, draw };  // as the document counts

constexpr int kFightGroups = 5;  // infantry, vehicles, gunners, zombies, traps

struct RowResult {
    std::string unit;
    int group = 0;
    int count = 0, fallen = 0, kills = 0;
    bool isTrap() const { return group == kFightGroups - 1; }
};
struct PartyResult {
    std::vector<RowResult> rows;
    int heroKills = 0;
    std::map<int, double> effects;                  // as they counted: with the towers' bonus, without those of 0
    std::array<long long, kFightGroups> victims{};  // of rows, hero and a leader's towers, by the enemy's group

    Troops fallen() const;
    Troops standing() const;
};
struct SideResult {
    std::vector<PartyResult> parties;  // as they were given
    std::vector<int> towerKills;

    long long count() const;  // soldiers and traps
    long long fallen() const;
    long long kills() const;  // the other side's fallen
};
struct FightResult {
    Winner winner = Winner::draw;
    int rounds = 0;
    SideResult attackers, defenders;
    std::string document;  // what a replay shows
};

// Attack, defence and health: of all soldiers, of each kind, and of traps.
constexpr int fightEffects[] = {800, 801, 802, 803, 804, 805, 810, 811, 812, 813, 814, 815, 820, 821, 822, 823, 824, 825};

FightResult fight(const Side& attackers, const Side& defenders, const FightOptions& options = {}, unsigned seed = 0);  // 0: no luck

// Whole shares of `total`, by largest remainder. Without any weight nobody gets anything.
std::vector<long long> shareOut(long long total, const std::vector<double>& weights);

}  // namespace server

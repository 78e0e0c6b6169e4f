#pragma once
// A fight as a replay reads it from the server's document: two players, their units, and what happens in each round.
#include "engine/base/ref.h"
#include "engine/base/safe_object.h"
#include <optional>
#include <string>
#include <vector>

struct BattleGrid {
    int x = 0, y = 0;
};

struct BattleUnitId {
    int side = 0;  // 0 attacks
    int kind = 0;  // 0 troops, 1 a general
    int index = 0;
    bool operator==(const BattleUnitId&) const = default;
};

// Troops of one kind, or a general.
struct BattleHero {
    int postion = 0;
    int arm = 0;  // the soldiers' record, or the hero's
    int level = 0;
    int currForces = 0, initForces = 0, maxForces = 0;
    BattleGrid grid;
};

struct BattlePlayer {
    std::string playerid, playername, pic;
    int playerlevel = 1, side = 0, reputation = 0;
    std::vector<BattleHero> member, generals;
};

struct SequenceResult {  // one hit of an attack
    int round = 0;
    std::string kind;  // "sh", or "bj" for a lucky one
    int value = 0;
};

struct SkillHurtResult {  // one target of an area skill
    BattleUnitId target;
    std::string effect;
    int value = 0;
};

// One step: "mv" walks, "gj" attacks, "jn" is a skill, "sk" an area skill, "xj" a trap.
struct BattleResult : Ref {
    std::string action;
    BattleUnitId actor, target;
    int round = 0, count = 1;  // its first round, and how many it lasts
    int value = 0;
    std::string objectId;  // of the skill or trap
    BattleGrid attackPos;
    std::vector<SequenceResult> hurtList;
    std::vector<SkillHurtResult> skillhHurtEffs;
};

struct BattleSequenceObject {
    std::vector<CCSafeObject<BattleResult>> results;  // that start in this round
};

struct BattleObjectManager {
    static BattleObjectManager* shared();
    static std::optional<BattleObjectManager> read(std::string_view document);  // none: it is no report

    int winside = 0;  // 0 the attacker, 2 nobody
    int battleType = 0, fround = 0, maxRound = 0;
    int attForces = 0, defForces = 0;  // that were lost
    int attRemainForces = 0, defRemainForces = 0;
    BattlePlayer attacker, defender;
    std::vector<BattleSequenceObject> battleSequences;  // by round
};

#pragma once
// A general with its skill trees.
#include "engine/base/ref.h"
#include "engine/base/safe_object.h"
#include <map>
#include <string>
#include <vector>

class GeneralSkillInfo : public Ref {
public:
    std::string skillId;
    int level = 0;  // points put into the skill
    std::string ownerUid, abilityId;
    int column = 0, row = 0;
    int maxLevel = 0;
    int type = 0;       // 0: adds effect values
    int typeValue = 0;  // 0: the values are hundredths
    int pointCost = 0;
    std::vector<float> baseValues, addValues;  // these and effectIds: last entry of the configuration first
    std::vector<std::string> desValues;
    std::vector<int> effectIds;
    std::vector<std::string> values, relations;
};

using AbilityTrees = std::map<std::string, std::map<std::string, CCSafeObject<GeneralSkillInfo>>>;  // ability id, skill id

class GeneralInfo : public Ref {
public:
    std::string uuid, generalId;
    int level = 0, att = 0, defence = 0, hp = 0, maxForces = 0, exp = 0, maxExp = 0, pos = 0;
    int status = 0;  // 1: takes a slot of the manager
    int open = 0, color = 0, num = 0, rank = 0, costFirst = 0, costSecond = 0;
    std::string ability, name;
    std::vector<std::string> addedAbilities, abilityIds;
    AbilityTrees abilitySkills;

    static GeneralInfo* create(const class Dictionary& dict);
};

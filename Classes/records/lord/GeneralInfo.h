#pragma once
// A general with its trees of skills. In play there is one, the lord himself; reports show those of others.
#include "engine/base/ref.h"
#include "engine/base/safe_object.h"
#include <map>
#include <memory>
#include <string>
#include <vector>

class Dictionary;

namespace abilityGroups {
constexpr const char *kWar = "50000", *kGrowth = "50001", *kSupport = "50002";  // the lord's own
constexpr const char *kHeroes = "50003", *kTurrets = "50004";                   // of the last line, with points of their own
constexpr const char* kAll[] = {kWar, kGrowth, kSupport, kHeroes, kTurrets};
constexpr const char* kOfLord[] = {kWar, kGrowth, kSupport};
}

// What the configuration says of a skill in its tree: read once, and shared by all generals.
struct SkillConfig {
    std::string skillId, abilityId;
    int column = 0, row = 0;
    std::vector<std::string> relations;  // the skills that it leads to
    int maxLevel = 0;
    int type = 0;       // 0: adds effect values; 10 to 37: used by hand
    int typeValue = 0;  // 0: the values are hundredths
    int pointCost = 0;
    std::vector<float> baseValues, addValues;  // these and effectIds: last entry of the configuration first
    std::vector<int> effectIds;
    std::vector<std::string> desValues, values;
    struct Need {
        std::string skillId;
        int level;
    };
    std::vector<Need> needs;  // one of them opens it

    bool isUsedByHand() const { return type >= 10 && type <= 37; }
    float effectAt(size_t index, int level) const;
};
using AbilityConfig = std::vector<std::shared_ptr<const SkillConfig>>;  // in the tree's order
const AbilityConfig& abilityConfig(const std::string& abilityId);

class GeneralInfo;

class GeneralSkillInfo : public Ref {
public:
    const std::shared_ptr<const SkillConfig> config;
    const std::string ownerUid;  // of the general; empty: nobody's
    int level = 0;               // points put into the skill

    static GeneralSkillInfo* create(const std::string& skillId, int level, const std::string& ownerUid, const std::string& abilityId);
    GeneralSkillInfo(std::shared_ptr<const SkillConfig> config, const std::string& ownerUid) : config(config), ownerUid(ownerUid) {}

    const std::string& skillId() const { return config->skillId; }
    const std::string& abilityId() const { return config->abilityId; }
    int getTotalSkillPoint() const { return level; }
    int getUpgradeSkillPointNeed() const { return config->pointCost > 0 ? config->pointCost : 1; }
    bool isComplete() const { return level >= config->maxLevel; }
    bool isLocked(bool useGivenGeneral, const GeneralInfo* general) const;  // else judged by its owner among the player's generals
};

using AbilityTrees = std::map<std::string, std::map<std::string, CCSafeObject<GeneralSkillInfo>>>;  // ability id, skill id

// Skills at level 0, in place of what the trees held.
void addAbilityTree(AbilityTrees& trees, const std::string& abilityId, const std::string& ownerUid);
void readSkillLevels(AbilityTrees& trees, const class Array* abilities);  // {"id": ability, skill: level, ...}

class GeneralInfo : public Ref {
public:
    std::string uuid, generalId;
    int level = 0, att = 0, defence = 0, hp = 0, maxForces = 0, exp = 0, maxExp = 0, pos = 0;
    int status = 0;  // 1: takes a slot of the manager
    int open = 0, color = 0, num = 0, rank = 0, costFirst = 0, costSecond = 0;
    std::string ability, name;
    std::vector<std::string> addedAbilities, abilityIds;
    AbilityTrees abilitySkills;

    static GeneralInfo* create(const Dictionary& dict);
    void readSkills(const Dictionary& dict);               // those that it doesn't tell have no level
    void updateGeneralData(const Dictionary& dict);        // what is there and not empty
    void setXMLGeneralInfo(const std::string& generalId);  // of the configuration, for reports without one
    void addAbility(const std::string& abilityId);

    std::string getName() const;
    int getUsePoint(const std::string& abilityId) const;
    GeneralSkillInfo* getSkill(const std::string& abilityId, const std::string& skillId) const;  // null: none
    bool checkHaveStudy(const std::string& skillId) const;
    std::string getAbilityBySkillId(const std::string& skillId) const;
};

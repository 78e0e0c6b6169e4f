#pragma once
// The player's heroes.
#include "HeroInfo.h"
#include "records/GlobalData.h"

// What an active skill of a hero gives while it runs.
struct HeroSkillEffectives {
    std::map<int, float> effects;
    int startTime = 0, endTime = 0;  // world seconds

    void parse(const Dictionary& dict);
    float getEffectiveValue(int effect) const;  // 0 once it has ended
};

struct HeroState {
    std::map<std::string, HeroInfo> heroMap;  // owner's uid + hero id
    std::map<std::string, std::string> heroTemplateMap;
    std::map<std::string, std::map<int, HeroSkillEffectives>> skillEffects;  // by hero and skill
    std::map<std::string, HeroConfig> configs;                               // those that were asked for
    int stars = 0;                                                           // of the Last line; heroes join for them
    std::vector<int> expItems;                                               // the items that give them EXP, once asked for
};

inline HeroState& heroState() { return GlobalData::state<HeroState>(); }

HeroInfo* ownHero(const std::string& heroId);             // null: the player has none such
const HeroConfig& heroConfig(const std::string& heroId);  // an empty one when there is none
HeroInfo* keepHero(const Dictionary& hero);               // new or known, of whatever owner
void keepHeroes(const Ref* heroes);                       // tells it once for all of them
std::string heroKey(const std::string& owner, const std::string& id);

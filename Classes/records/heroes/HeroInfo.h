#pragma once
// A hero of the player, or one held prisoner. Times are as the server sends them.
#include "engine/base/values.h"
#include "records/heroes/HeroConfig.h"
#include "records/lord/GeneralInfo.h"

enum HeroStateType { HERO_FREE = 0, HERO_MARCH = 1, HERO_CAPTURED = 2, HERO_EXECUTED = 3, HERO_CLONED = 5 };  // above 1: not available
inline const std::string kLordHero = std::to_string(heroIds::kCommander);

class HeroInfo : public Ref {
public:
    AbilityTrees abilityTrees;
    bool isPlayed = false;
    std::string heroId;
    std::string heroUid;  // whose hero it is
    std::string name;
    int userLevel = 0;
    std::string pic;
    int picVer = 0;
    int heroCurrentExp = 0, heroLvMaxExp = 0, heroLevel = 0;
    double captureTime = 0, cdTime = 0, thrashTime = 0;
    int thrashNum = 0;
    double killTime = 0;
    std::string ownerUid, ownerName, ownerPic;  // the captor
    int ownerPicVer = 0, ownerPoint = 0;
    int rotCD = 0;
    double killNow = 0, revivalCD = 0, revivalTime = 0, canKill = 0;
    int quality = 0, star = 0, power = 0;
    std::map<int, float> passiveEffects;
    std::map<std::string, int> skillLevels;
    std::map<int, float> allEffects;
    HeroStateType heroState = HERO_FREE;
    std::map<int, std::string> equipPosList;  // slot, equipment uuid
    std::vector<std::string> advanceItems;

    void fill(const Dictionary& dict);
    void update(const Dictionary& dict);  // and tells it
    void updateEffectMap(const Dictionary& dict);

    HeroStateType getHeroState() const { return heroState; }
    void setHeroState(HeroStateType state);  // tells it
    bool isAvailable() const { return heroState <= HERO_MARCH; }
    bool isOwn() const;
    HeroTier getRealQuality() const { return tierOfQuality(quality); }
    int getSkillLevel(const std::string& skillId) const;  // 1 when it isn't known
    float getEffectValueByNum(int effect) const;
    const GeneralSkillInfo* getSkill(const std::string& abilityId, const std::string& skillId) const;  // null: none
    bool checkIsHaveOfficeSkill(const std::string& skillId) const;                                     // his own, and open at his quality
    bool checkStudySkillById(const std::string& skillId) const;                                        // that, or learned in his trees

    bool isEquipped(const std::string& uuid) const;  // does he wear it?

    // --- for features to come; nobody uses these yet
    // A slot below 0: the next number; one that is taken stays as it is.
    void addEquipped(int slot, const std::string& uuid);
    void removeEquipped(const std::string& uuid);
};

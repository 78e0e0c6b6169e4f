#pragma once
// Asks about heroes: who is there, what they give, and what can be done for them. The records themselves are in HeroState.
#include "records/heroes/HeroState.h"
#include "records/heroes/notices.h"

class CommandBase;

class QJHeroController {
public:
    static QJHeroController* getInstance() { return &GlobalData::state<QJHeroController>(); }

    // Own heroes; the bare id, or the owner's uid in front of it. Null: there is none.
    HeroInfo* getHeroInfoById(const std::string& key) const;
    HeroInfo& getIsPlayedHeroInfo();  // or the lord's own; an empty record when he isn't known
    HeroInfo* getHeroCurMaxExp() const;
    std::vector<std::string> getHaveHeroIdlist() const;  // in the order of the table

    struct Lists {
        std::vector<std::string> owned, others;  // the highest level first; those that can be won, as the configuration lists them
    };
    Lists getRecruitAndNotRecruitIdList() const;
    std::vector<std::string> getHeroIdList(bool withOthers) const;
    HeroInfo* getRandomHeroInfo();      // never the same twice, if there are two; null: he has none
    void removeHero(const Array* ids);  // own ones

    static int getHeroAttributeValue(const std::string& heroId, int level, int attribute, int quality);
    static int getHeroArmyLimitBuff(const std::string& heroId);
    static std::string getHeroAttributeName(int attribute);  // text keys
    static std::string getHeroQualityName(int quality);
    enum class Frame { card, small, tall };
    static std::string getHeroQuality(int tier, Frame frame = Frame::card);  // the picture of a colour

    struct ExpItem {
        int id = 0, exp = 0, count = 0;
        bool isSold = false;
    };
    static std::vector<std::vector<ExpItem>> expItems();  // by slot, each with its smallest id first; also those he has none of
    bool checkCanLevelUp(const std::string& heroId) const;
    bool checkCanAdvance(const std::string& heroId) const;
    bool checkCanEvolution(const std::string& heroId) const;
    bool canImproveAny() const;
    enum Recruiting { kNotYet, kOwned, kReady };
    Recruiting getHeroRecruitType(const std::string& heroId) const;
    bool checkCanUnlockCard(const std::string& heroId) const { return getHeroRecruitType(heroId) == kReady; }

    bool checkSkillCanUse(const std::string& skillId) const;                     // its hero is at home or on a march
    bool checkStudySkillByIdFromAllOfficer(const std::string& skillId) const;    // the lord or a hero has learned it
    std::string getOfficerIdByOfficerSkillId(const std::string& skillId) const;  // "": nobody has it open
    float getEffectValue(const std::string& heroId, int effect) const;  // of all own heroes, and what that hero's skills give as they run
    bool isIncludeGeneralEffect(const std::string& heroId = {});  // are the lord's talents in force? That hero, or who is in play, is free
    static void refreshMap(AbilityTrees& target, const AbilityTrees& source);  // a hero's points become the lord's

    // --- for features to come; nobody uses these yet
    HeroInfo* getHeroInfoById(int id) const { return id < 1 ? nullptr : getHeroInfoById(std::to_string(id)); }
    int getHeroSkillLevel(const std::string& skillId) const;  // also by the id of its level's record
    CommandBase* selectHero(const std::string& heroId);       // puts him in play

private:
    int m_lastRandom = -1;
    HeroInfo m_spare;
};

inline QJHeroController& heroes() { return *QJHeroController::getInstance(); }

#pragma once
// The lord's skills: points, what they add, saving them; and the catalogue of his bonuses.
#include "records/lord/AttributeInfo.h"
#include "records/lord/GeneralState.h"

class GeneralManager : public Ref {
public:
    static GeneralManager* getInstance();
    static void purgeData();

    // --- generals
    void addGeneral(const Dictionary& dict);  // with the player's level and EXP
    void addGeneral(const GeneralInfo& general);
    void updateGenerals(const Array* list);   // "userGenerals" of pushes and replies; unknown ones change nothing
    void followPlayer();                      // the lord's general has the player's level and EXP
    std::map<int, std::string> generalSlots;  // place, from 1, and the uuid of who stands there

    // --- points. The lord's own come with each reward that he has claimed; a hero's with his level.
    static int endowmentOf(int level);
    int getTotalSkillPoint() const;
    int getTotalSkillPointByGeneralInfoLevel(const GeneralInfo& general) const { return endowmentOf(general.level); }
    int getTotalUsedSkillPoint(const GeneralInfo& general) const;
    int getTotalFreeSkillPoint(const GeneralInfo& general, bool byGeneralLevel) const;
    int getTotalUsedEnergyPoint(const GeneralInfo& general, const std::string& abilityId) const;
    int getTotalFreeEnergyPoint(const GeneralInfo& general, const std::string& abilityId) const;
    bool canLearnNewItem(const GeneralInfo& general, const std::string& abilityId) const;  // a study would succeed

    // --- what the skills add
    void resetGeneralSkillEffectValue();  // after every change of levels
    float getValueByEffect(int effect) const;

    // --- saving; each answers the request
    void saveSkill(const std::string& abilityId, const std::string& skillId);  // the whole tree, for this skill's new level
    void saveSkillFail(const std::string& abilityId, const std::string& skillId);
    // Not sent yet.
    class CommandBase* saveSkillForMultiHero(const std::string& abilityId, const std::string& skillId, const GeneralInfo& hero, int before);
    void TowerTalentStudy(const std::string& abilityId, const std::string& skillId);
    static Dictionary* levelsOf(const GeneralInfo& general, const std::string& abilityId);  // of the learned skills

    // --- cool-downs
    void refershSkillCDAndEffect(const Dictionary& push);
    static void readHideout(const Dictionary& reply);  // until when nobody can plunder the city

    // --- bonuses
    std::map<int, AttributeInfo> attributes;           // by id
    std::map<int, std::vector<int>> attributesByArea;  // in the order of their type
    std::map<int, std::vector<int>> attributesByProfile;
    std::map<int, std::vector<int>> buildingsByEffect;

    // --- pictures
    static std::string getBgByAbility(const std::string& abilityId);

    // --- for features to come; nobody uses these yet
    Dictionary* getGeneralAtt(const std::string& key) const;  // the configuration's record; null: none
    static int getBustPlistIndex(const std::string& generalId);
    static std::string getGeneralArmyIcon(const std::string& generalId);
    static std::string getBgBySkill(const std::string& skillId);  // the frame in the colour of its tree

private:
    GeneralManager();
    std::map<int, float> m_effectValues;
};
inline GeneralManager& generals() { return *GeneralManager::getInstance(); }

#pragma once
// The refit of the four classes of soldiers: each has a level and twelve points.
#include "UnitCost.h"
#include "records/GlobalData.h"

struct SkillInfo {
    int skillId = 0, skillLevel = 0, pointType = 0;

    void update(const Dictionary& dict);
    Dictionary* getSkillXmlInfo() const;  // null without an id
    std::string getXmlPropById(const std::string& key) const;
    std::string getPropType(const std::string& value) const;  // with sign and unit; "" of no value
    std::string toJson() const;

    // An attribute "effect" or "effect_all" is "name key;value", and of a skill "name key;value|description key;value".
    std::string name() const;
    std::string description() const;                   // "" of a plain value
    std::string valueOf(const char* attribute) const;  // as it is shown
    std::string icon() const { return getXmlPropById("icon") + ".png"; }
};

struct TransfromEventObj {
    std::string id;
    int exp = 0, level = 0, totalExp = 0, type = 0, todayTranTimes = 0, singleCostAmount = 0;
    double power = 0;
    bool isUpgrade = false;
    std::map<int, SkillInfo> skills;  // by point type

    void parse(const Dictionary& dict);
    const SkillInfo* getSkillInfoByPointType(int pointType) const;  // null: none
    std::string toJson() const;
};

class TransfromSoldiersController {
public:
    static TransfromSoldiersController* getInstance() { return &GlobalData::state<TransfromSoldiersController>(); }

    void initTransfromInfo(const Array* list);
    void refreshTransfromInfo(const Dictionary* dict);
    const TransfromEventObj* getTransfromEventObj(int type) const;  // null: none
    const SkillInfo* findSkill(int type, int pointType) const;      // likewise
    float effect(int number) const;                                 // of all points together

    // --- for features to come; nobody uses these yet
    const std::map<int, TransfromEventObj>& getAllTransfromEventObj() const { return m_classes; }

private:
    void sumEffects();
    std::map<int, TransfromEventObj> m_classes;
    std::map<int, float> m_effects;
};

inline TransfromSoldiersController& refits() { return *TransfromSoldiersController::getInstance(); }

#pragma once
// What several windows of the troops show in the same way. The layouts' pieces have the names that these look for.
#include "controller/troops/ArmyController.h"
#include "view/kit/kit.h"

struct SkillInfo;

// For the piece `amountbar` below the node.
void makePicker(AmountPicker& picker, Node* owner, std::function<void(int amount)> changed);

void showTierNumeral(Node* holder, const std::string& unitId);  // red for the tenth tier, green for special soldiers
void showUnitHead(Node* holder, const std::string& unitId, float size);
Node* showUnitFigure(Node* holder, const ArmyInfo& unit, float scale);  // a soldier stands on the holder, a trap lies around it
void showSkillIcon(Node* holder, const SkillInfo& skill, float size);   // gray while it is locked
std::string skillLevelText(const SkillInfo& skill);
std::string buildingTitle(int buildingId);

// The piece `unitcosts`: what a bill needs of each resource, red where the stock lacks it. A tap on one leads to its items.
class ResourceNeeds {
public:
    void bind(Node* owner);
    void show(const UnitBill& bill);

private:
    CCSafeObject<Node> m_row;
    std::map<int, int> m_prices;
};

// Asks whether gold may buy what the bill lacks, and once more if that has risen under the question; when nothing does, `go` runs at once.
// It is told whether to buy.
void askForMissing(Node* window, std::function<UnitBill()> billNow, std::function<void(bool buys)> go, const std::string& tipKey = "",
                   const std::string& buttonKey = "");
bool hasGoldOrOffer(long long gold);  // false: the player was led to the store

// The values of a unit, in the order of `SoldiersDataSpirte`'s icons.
enum DataType { kAttackValue, kDefenceValue, kHealthValue, kRangeValue, kSpeedValue, kLoadValue, kUpkeepValue, kPowerValue };
float valueOfUnit(const ArmyInfo& unit, DataType type);
float shareOfBar(float value, DataType type);
void showUnitStats(Node* owner, const ArmyInfo& unit);  // in each piece `unitstat` that the window has

// The pieces `unitskill`: a soldier's skills, which open their cards, or a trap's features.
void showUnitSkills(Node* owner, const ArmyInfo& soldier, int soldierClass);
void showTrapFeatures(Node* owner, const ArmyInfo& trap, std::function<void(int index)> tapped);

// A bar of one value that grows to that of each unit that it is shown.
class SoldiersDataSpirte : public Node {
public:
    static SoldiersDataSpirte* create(DataType type, const ArmyInfo& unit, Node* parent, Vec2 position);
    void refreshPer(const ArmyInfo& unit);

private:
    DataType m_type = kAttackValue;
    CCSafeObject<Node> m_bar;
    CCSafeObject<CCLabelVQ> m_value;
};

// --- the tutorial and the quests, as far as these windows heed them
std::string guideStepProperty(const char* key);
std::string recommendedQuestId();

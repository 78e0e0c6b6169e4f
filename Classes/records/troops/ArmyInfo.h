#pragma once
// A soldier type or trap type, with what the player has of it.
#include "UnitCost.h"
#include "records/fillRecord.h"

class ArmyInfo : public Ref {
public:
    int range = 0;
    std::string armyId;
    int healSilver = 0, healRes = 0;     // percent of the cost
    int healTime = 0;                    // thousandths of the training time
    int time = 0;                        // seconds for one unit before bonuses
    int free = 0, train = 0, march = 0;  // in the city, in training, away
    float upkeep = 0;
    int defen = 0, move = 0, attack = 0, defence = 0, pve = 0, health = 0;
    int wood = 0, food = 0, silver = 0, iron = 0, stone = 0;  // cost of one unit
    int armyLevel = 0;
    int load = 0;
    float power = 1, speed = 0;
    std::string item;
    int finishTime = 0;   // world seconds; 0: no training runs
    bool isArmy = false;  // else a trap
    int unlockLevel = 0;  // place in lists
    int arm1 = 0;

    ArmyInfo() = default;
    explicit ArmyInfo(const Dictionary& dict);
    void setArmyInfo(const Dictionary& dict);
    void setFinishiTime(const Dictionary& dict);

    // What the configuration says of it.
    std::string getRealItemId() const;
    std::string getName() const;
    std::string getDesc() const;
    std::string getIcon() const;
    std::string getHeadIcon() const { return "ico" + getRealItemId() + "_small.png"; }
    std::string getBuildId() const;
    int getImTroopAmount() const;  // hundredths of a place that each one adds to his march
    int getServerAmount() const;   // at most so many in one march; 0: no limit
    // Of its features and skills, from 0; "" beyond the last.
    std::string getAttrIcon(int index) const;
    std::string getAttrSkill(int index) const;                         // a point of its class's refit
    std::pair<std::string, std::string> getAttrDesc(int index) const;  // the keys of name and description

    static constexpr int kEliteOrder = 30, kSpecialOrder = 31;  // as `unlockLevel`
    bool isSpecial() const { return unlockLevel == kSpecialOrder; }
    UnitCost plainCost() const { return {{double(wood), double(stone), double(iron), double(food)}, double(time)}; }
};

class TrainInfo : public Ref {  // a drill place for a general
public:
    std::string id, genUid;
    double finish = 0, end = -1;  // milliseconds
    std::string name;
    int cost = -1;
    std::string icon;
    int rateExp = 0, totalTime = 0, spending = 0, suddenly = 0;
    double entryTime = 0;
    bool available = false;

    TrainInfo() = default;
    explicit TrainInfo(const Dictionary& config);
    void updateTrainInfo(const Dictionary& server);
};

class TreatInfo : public Ref {  // the wounded of a soldier type
public:
    int dead = 0, heal = 0;  // waiting, under treatment
    int toHeal = 0;          // chosen for the next treatment
    std::string armyId;
};

#pragma once
// Equipment as the configuration describes it, and a piece that the player owns. A kind has six qualities with consecutive item ids, of
// which the lowest is its series; so have materials.
#include "engine/base/values.h"
#include <map>
#include <vector>

class QJEquipmentPartsInfo : public Ref {
public:
    static constexpr int kSlots = 4;  // attributes, numbered from 1

    int id = 0, seriesId = 0;
    std::string name, description, icon;  // text keys; the picture without its ending
    int color = 0;                        // quality, from 1
    int power = 0;
    std::map<int, std::string> shows;          // an attribute's label
    std::map<int, std::vector<float>> values;  // one, or the least and the most
    std::map<int, std::vector<int>> effects;
    int condition = 0;  // where a part fits

    QJEquipmentPartsInfo() = default;
    explicit QJEquipmentPartsInfo(const Dictionary* record);

    int getEffectId(int slot) const;                                // 0: none
    std::string getPartValues(int slot) const;                      // " +5~10%"
    bool getPartDiasValues(std::string& show, float& value) const;  // of the first attribute that has both
};

class QJEquipmentInfo : public QJEquipmentPartsInfo {
public:
    int suitId = 0;
    int position = 0;  // 1 weapon, 2 helmet, 3 armour, 4 boots, 5 accessory
    int heroLevelLimit = 99;
    int timeLimit = 0;

    int makeId = 0;  // of the recipe, which holds the rest
    int resourceId = 0, resourceNum = 0;
    int makeSeconds = 0;
    std::vector<int> materialSeries;   // one for each place of the forge
    std::map<int, int> materialNeeds;  // series, how many
    bool canForge = false;             // enough materials, when it was last checked

    QJEquipmentInfo() = default;
    explicit QJEquipmentInfo(const Dictionary* record);

private:
    void parseCost();
};

class QJEquipSuitInfo : public Ref {
public:
    int id = 0;
    bool isNew = false;  // gives by the number and quality of what is worn; an old one only when whole
    std::string name, description, image;
    int isCore = 0;
    std::vector<int> members;                // of all groups
    std::map<int, std::vector<int>> groups;  // a piece in all its qualities, from 1
    std::map<int, std::string> shows;
    std::map<int, float> values;
    std::map<int, std::vector<float>> effects;

    struct Bonus {  // of a new set
        int pieces = 0;
        std::map<int, float> byQuality;
    };
    std::map<int, Bonus> bonuses;  // by effect

    QJEquipSuitInfo() = default;
    explicit QJEquipSuitInfo(const Dictionary* record);
    bool findItemId(int itemId) const;
    const std::vector<int>* findEquipItemId(int group) const;  // null: no such group

    // --- for features to come; nobody uses these yet
    std::map<int, float> getEffectValue(const std::string& effectId, int& num) const;
};

struct EQUIP_ON_INFO {
    std::string uuid;
    int itemId = 0;
    bool isEquipped = false;
    std::string heroId;  // who wears it; "": nobody
    std::vector<int> parts;
    std::map<int, float> attributes;  // by effect
    std::map<int, float> slotValues;  // the same by attribute slot; the store fills it in

    EQUIP_ON_INFO() = default;
    explicit EQUIP_ON_INFO(const Dictionary& piece);
    void fillSlots(const QJEquipmentInfo& record);
};

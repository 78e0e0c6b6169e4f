#pragma once
// The territory of the player's alliance: a record for each building of the configuration, what members have put into those that are
// still locked, and what the buildings do. It is gone at logout: ask for it each time (`territories()`).
#include "records/alliancewar/TerritoryRecords.h"
#include "records/alliancewar/territoryRules.h"
#include "records/city/cityTiles.h"
#include "records/world/worldGrid.h"
#include <array>
#include <map>

class WorldCityInfo;

class QJTerritoryController {
public:
    struct Picture {
        std::string pic = "territory_1.png";
        float x = 0, y = 0;
    };
    static constexpr int kKickMarchRank = 4;

    static QJTerritoryController* getInstance() { return &GlobalData::state<QJTerritoryController>(); }
    void init();   // at the login, once the switches are read
    void clear();  // the player has left his alliance

    // --- requests
    static void sendTerritoryShowCommand();
    static void sendContriCommand(const std::string& towerId, int itemId, int count);  // without a tower: to the alliance's stock

    // --- the configuration
    static const Dictionary* getTerritoryConfigData(const std::string& id);  // null: there is no such building
    static int getMaxLevel(const std::string& id);
    static bool isUpgrade(const std::string& id) { return !id.empty() && getMaxLevel(id) > 1; }
    static int getOpenTerritoryRank(const std::string& id);  // from which on members may place it
    static std::string getTerritoryStateName(int number, int state);
    static std::string getAniName(const std::string& id, int state);
    static Picture getCityPicArr(const std::string& id, int variant);  // 0: in ruins, 1: whole
    static Picture getCityPicArr(const WorldCityInfo& tile);
    std::string getPicName(const std::string& id) const;
    void addSpriteNode(const std::string& id, Node* node, float size) const;

    // --- the buildings
    const std::vector<std::string>& getTerritoryIDList() const { return m_ids; }
    AllianceTerritoryInfo* getTerritoryInfo(const std::string& id) const;  // null: none
    void takeReply(const Dictionary& params);            // with all buildings, what was given for the next levels, and the alliance's stock
    bool addTerritoryInfo(AllianceTerritoryInfo* info);  // false: the configuration doesn't know it
    void updateLevel(const std::string& id, int level);
    int getNextLevel(const std::string& id) const;
    int getMainLevel() const;

    // --- what they ask for
    static std::array<long long, 4> getResoureConditionVaule();  // what the player has: Fuel, Food, Steel, Alloy
    static bool isResoureCondition(const std::string& id);
    void addLockTerritoryData(const Dictionary& dict);
    int getLockTerritoryData(const std::string& towerId, const std::string& itemId, int level) const;

    // --- placing
    void addCreateTerritory(int tile, const std::string& id) { m_placed.emplace(tile, id); }  // the first for a tile stays
    void placeTerritory(int tile, const std::string& id) { m_placed[tile] = id; }             // it stands there from now on
    std::string getCreateTerritory(int tile) const;
    Picture getCreateTerritoryInfo(int tile) const { return getCityPicArr(getCreateTerritory(tile), 1); }
    int resAddIndex = 0;  // the tile of the resource station; 0: none is known
    void initAddresInfo(const Dictionary& reply);
    std::map<int, CCSafeObject<QJAddResInfo>> resAddInfoMap;  // by kind: Food, Fuel, Steel, Alloy

    // --- what they do
    float getTerritoryEffectValue(const std::string& id, int level, int effect) const;
    std::string getTerritoryEffectValue(const std::string& id, int level, const Dictionary& effect) const;  // as windows show it
    float getTerritoryNegativeEffectValueByNum() const;  // that a city in another's range burns faster, in per cent

    // --- for features to come; nobody uses these yet
    static bool isTerritory(int tileType) { return tileType == kTerritoryTile; }
    static std::string getTerritoryConfigId(int number) { return std::to_string(6000 + number); }
    static std::string getStoneResId() { return territoryRules::kStones; }
    static std::string getResBuildingId() { return territoryRules::kStation; }
    static std::string getTerritoryName(const std::string& id);
    int getTerritoryCount() const { return int(m_infos.size()); }

private:
    void addLocked(const std::string& id);

    std::vector<std::string> m_ids;  // as the configuration has them
    std::map<std::string, CCSafeObject<AllianceTerritoryInfo>> m_infos;
    std::map<int, AllianceTerritoryEffectInfo> m_effects;
    std::map<std::string, int> m_given;  // "tower,item,alliance,level"
    std::map<int, std::string> m_placed;
};

inline QJTerritoryController& territories() { return *QJTerritoryController::getInstance(); }

// Of a building's push, or of a detail reply: what is there overwrites the tile's record.
void readTerritoryTile(WorldCityInfo& tile, const Dictionary& params);
const WorldCityInfo* territoryAround(int index);  // the building in whose range it lies; null: none is known
territoryRules::Defence territoryDefenceOf(const WorldCityInfo& tile);

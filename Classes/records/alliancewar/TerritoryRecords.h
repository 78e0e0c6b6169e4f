#pragma once
// Buildings of the player's alliance, and what such buildings do.
#include "records/GlobalData.h"

class AllianceTerritoryInfo : public Ref {
public:
    std::string uid, allianceAbbr, allianceName, pic;
    int stat = 0;  // territoryRules::Stage
    int level = 0, curDef = 0, tq = 0;
    int pointId = 0;  // its tile; 0: not placed, -1: locked
    int type = 0;     // of its tile
    int resType = 0;
    bool fromConfig = false, hasOwner = false, fromServer = false, isMain = false;
    long long cdTime = 0;  // UTC seconds, when it may be placed again
    std::string tItemId, name;

    static AllianceTerritoryInfo* create() { return autoreleased(new AllianceTerritoryInfo()); }
    void parseInfo(const Dictionary& dict);  // of the server, or of the configuration
    int getoffEff() const { return m_offEff; }

    // --- for features to come; nobody uses these yet
    void setoffEff(int off) { m_offEff = off; }  // 1: its effects are off

private:
    int m_offEff = 0;
};

struct AllianceTerritoryEffectInfo {
    int k1 = 0, k2 = 0, v1 = 0, v2 = 0;
    std::string sv1;
    int tpye = -1;
    std::string description, title, pic;

    AllianceTerritoryEffectInfo() = default;
    explicit AllianceTerritoryEffectInfo(const Dictionary& record);
};

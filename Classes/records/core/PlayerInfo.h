#pragma once
// A player: the client's own (GlobalData::playerInfo), or another one whose profile is shown.
#include "engine/base/values.h"
#include "staff.h"

class AllianceInfo;
class GeneralInfo;

class PlayerInfo : public Ref {
public:
    int level = 0;
    std::string name, nickName, uid;
    std::string pic;  // head picture name; picVer above 0: one of the player's own
    int picVer = 0;
    int country = 0;
    std::string countryFlag, regCountry, abTest, roomName;
    int gold = 0, payTotal = 0;
    double payDollarTotal = 0;
    int exp = 0, maxExp = 0;
    std::string openedSystem;
    int gmFlag = 0;  // staff.h
    int chNameCount = 0;
    int isFirstJoin = 1;  // no alliance joined so far
    bool bindFlag = false;
    std::string inviCode;
    std::string officer, unOfficer;
    bool relinquishFlag = false;
    double relinquishEndTime = 0, unRelinquishEndTime = 0;  // milliseconds
    int regTime = 0;                                        // seconds
    int aliveDays = 0;
    std::string thisMonthSignDays;
    int currentDay = 1;
    std::string alSignRewardLog;
    int lastUpdateTime = 0;

    int crossFightSrcServerId = -1;  // home server during a fight between servers
    int serverId = -1;               // home
    int currentServerId = -1;        // whose map is shown
    std::string serverName;
    int cnServer = 0;

    std::string allianceId;                   // empty: in none
    CCSafeObject<AllianceInfo> allianceInfo;  // never null

    double power = 0;  // of other players, as sent
    double playerPower = 0, commanderPower = 0, armyPower = 0, fortPower = 0, sciencePower = 0, buildingPower = 0, heroPower = 0,
           equipPower = 0, trooptranPower = 0, questPower = 0, firstAreaPower = 0;
    double previousTotalPower = 0, totalPower = 0, maxPower = 0;  // before and after the last update

    int battleWin = 0, battleLose = 0, attackWin = 0, attackLose = 0, defenseWin = 0, armyKill = 0, armyDead = 0, armyCure = 0,
        detectNum = 0, cityDes = 0, zombieBattleWin = 0, moveCityTotal = 0;
    bool isApplied = false, invited = false;
    int rank = 0, pointId = 0, mainCityLv = 0;

    int vipScore = 0;
    int vipEndTime = 0;  // world seconds
    int vipNextDayScore = 0, vipLoginDays = 0;
    bool vipStoreOpen = false;
    int vipUpgradePoint = 1, vipActivePoint = 0, vipMaxLevel = 1;

    int baseBuildingLevel = 0;
    double protectEndTime = 0, extraStateEndTime = 0;  // milliseconds
    int sanBuQuStage = 0;
    int worldMarchSoldier = 0, worldMarchCount = 0, armAddMaxPer = 0;
    std::array<std::string, 11> militaryTexts;

    struct FacilityBuff {
        int itemId = 0, effectId = 0;
        float value = 0;
        int endTime = 0;
    };
    std::array<FacilityBuff, 4> facilityBuffs{};

    int monthCardBrand = 0, monthCardBubble = 0;
    std::vector<CCSafeObject<GeneralInfo>> generals;
    std::vector<std::string> clickZombieRw;
    std::string playedHeroId;
    std::string seeUserEquip;
    int discoveryRemainCount = 0;
    std::map<int, CCSafeObject<Dictionary>> debuffMap;
    CCSafeObject<Dictionary> allProperties, officerProperties, equipmentProperties, scienceProperties, allianceProperties;

    PlayerInfo();
    ~PlayerInfo() override;
    void fillUser(const Dictionary& user);    // the init reply's "user"
    void updateInfo(const Dictionary& dict);  // any reply that carries player data
    void reset();                             // another account
    void updateVipEffect(bool withConfig);
    void parseGenerals(const Array* list);
    void initFacilitiesBuffInfo(int itemId, int index, int effectId, float value, int endTime);

    double getTotalPower() const;
    double getArmyPower() const { return armyPower; }
    int getPayLevel() const;
    std::string getPic() const;
    std::string getCountryFlagPicName(const std::string& country) const;
    std::string getCustomPicUrl() const;
    bool isUseCustomPic() const;
    bool isInAlliance() const { return !allianceId.empty(); }
    bool isPlayerUid() const { return !uid.empty(); }
    bool isInSelfServer() const { return currentServerId == serverId; }
    bool isMOD() const { return staff::isModerator(gmFlag); }
    bool isGameMaster() const { return gmFlag == staff::kGameMaster; }

    int getMonthCardBrand() const { return monthCardBrand; }
    void setMonthCardBrand(int value) { monthCardBrand = value; }
    int getMonthCardBubble() const { return monthCardBubble; }
    void setMonthCardBubble(int value) { monthCardBubble = value; }
    const std::string& getAllianceId() const { return allianceId; }
    void setAllianceId(const std::string& id) { allianceId = id; }
    int getCnServer() const { return cnServer; }
    void setCnServer(int value) { cnServer = value; }

    // --- for features to come; nobody uses these yet
    bool allianceJoinAlertShown = false;
    std::array<int, 3> redPacketValues{};
    double getAttributeByKey(const std::string& key) const;  // -1: no such key
    std::string getBodyPic() const;
};

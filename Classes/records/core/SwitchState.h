#pragma once
// Rules and switches that the server sends. A part of GlobalData.
#include "records/heroes/TavernConfig.h"
#include <array>
#include <map>
#include <vector>

struct GeneralConfig {
    int heroK1 = 0, heroK2 = 0, heroK3 = 0, heroK4 = 0;
    float heroK5 = 0;
    float heroUpK1 = 0, heroUpK2 = 0, heroUpK3 = 0, heroUpK4 = 0;
    int flushHeroK1 = 0, flushHeroK2 = 0, flushHeroK3 = 0;
    int heroMax = 0;
    int singleRndGenFreeNum = 0;  // refilled from flushHeroK3 at midnight
    int firstRndGenFlag = 1;
    int heroNumberK1 = 16, heroNumberK2 = 3, heroNumberK3 = 3;
    int heroSoulstoneK1 = 0, heroSoulstoneK2 = 0, heroSoulstoneK3 = 0, heroSoulstoneK4 = 0;
    int abilityCostK1 = 0, abilityCostK2 = 0, abilityCostK3 = 0;
    std::map<int, int> fightNumberMap, heroNumberList, heroSkillPointMap;
    std::map<int, int> abilityLevelMap;  // level, number of ability groups open from there
    std::map<int, int> heroAbilityMap;   // colour - 1, number of ability groups
};

struct SwitchState {
    std::map<std::string, std::string> serverSwitchMap;  // as sent; CCCommonUtils::checkIsOpenByKey reads it
    GeneralConfig generalConfig;
    TavernConfig tavernConfig;

    int beginnerMoveLevel = 0;
    int gameBrightness = -1;  // percent; -1: not set
    int physicalK1 = 0, physicalK2 = 0, physicalK3 = 0, physicalK4 = 0;
    std::map<std::string, int> physicalBugMap;
    int feedMaxCount = 3;
    int mailMaxK1 = 0, mailK2 = 0, mailMaxK3 = 0;
    int chatShieldMax = 0;
    std::vector<int> cdTimeList, cdCostList;
    float cdCostK1 = 0, cdCostK2 = 0, cdCostK3 = 0, cdCostK4 = 0;
    std::map<std::string, float> cdGoldMap, resourceCostMap, resourceNum1Map, resourceNum2Map, resourceNum3Map;
    int rankingK3 = 0;
    int essenceK1 = 0, essenceK2 = 0, essenceK3 = 0;
    int flushFreeTimes = 0, flushGoldTimes = 0, flushTime = 0;
    int recruitedGeneralCount = 0;
    int heroEntry = 0;
    int quickEndBattle = 0;
    int freeSpeedUpTime = 0;  // seconds
    int playerMaxK1 = 0, playerMaxK2 = 0, playerMaxK3 = 0, playerMaxK6 = 0;
    int shieldBase2 = 0;
    std::array<int, 6> allianceCost{};
    std::array<int, 12> allianceScience{};
    std::array<int, 7> resourcesWeight{};
    std::array<int, 2> worldAllianceWar{};  // the level from which a lord without an alliance may be rallied against; places in a rally
    std::array<int, 4> worldRally{}, goldmineFb{};
    int inviteCost = 0;
    int appsflyerOpt = 1;
    int facebookGiftK7 = 0, accountK1 = 0, functionOn5K4 = 0, functionOn5K11 = 0, onOtherK1 = 0;
    int teamMarchStartTime = -1;
    int joinAllianceLimitK1 = 30, joinAllianceLimitK2 = 1000000;
    int newSkillSwitch = 0;
    int eventPopK1 = 0, eventPopK2 = 0, eventPopK3 = 6;
    int reportShareGold = 0;
    int heroActivityBuildingLevel = 0, heroButtonSwitch = 0;
    int fourKindSpeedupSwitch = 0;
    int hdLayout = 0;
    std::string trooptranK3, specialArmsK2, mercenary, cargoScience, signScience;
    int guideHintK1 = 0, guideHintK2 = 0, guideHintK3 = 0, guideHintK4 = 0;

    bool translationOn = false, mailTranslationOn = false;
    bool freshRechargeOpen = false;
    bool functionOnK5 = false, functionOnK11 = false;
    bool functionOn3K7 = false, functionOn3K8 = false;
    bool functionOn8K9 = false, functionOn8K10 = false, functionOn8K11 = false;
    bool scoreSwitch = false, chatTrumpetOn = false, paypalSwitch = false, executeSwitch = false, cloneSwitch = false;
    bool googleNodeVisible = false, buildingButtonEnlarge = false, helicopterSwitch = false, newScienceSwitch = false, taskPhone = false;
    bool sevenDayOpen = true;
    bool newbieMailOptimize = false, newProfileSwitch = false, skinChangeSwitch = false, shortenEnforceGuide = false,
         exchangeSwitch = false;
    bool gameUiVisible = false, newLocalHeroSkillXml = false, openCdcode = false, newPlayerGuideSwitch = false, redPacketSwitch = false;
    bool mercenaryBuildingSwitch = false, vplayerProtect = false, monthlyCardSwitch = false, tdSwitch = false, newHeroSwitch = false;
    bool openMercenary = false, transResForbiddenSwith = false, isCityMoved = true;
    int teleportLimitTime = 72;  // hours
    int newTransKingdomLevel = 6;
    int nationalFlagSymbol = 0;      // 1: every flag is neutral, 2: that of "CN"
    bool agent = false;              // proxy
    bool canUploadPictures = false;  // players' own photos

    // from the web service that the loading screen asks
    bool aiServiceSwitch = false, musicRecordSwitch = false, loadingOptimizedSwitch = true;

    // --- for features to come; nobody uses these yet
    bool newAccountCache = false, tempAccountCache = false, googleLoginState = false, loadingGpLogin = false, forceGpLogin = false;
    bool localDatabaseSwitch = false;
};

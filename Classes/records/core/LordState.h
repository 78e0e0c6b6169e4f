#pragma once
// Counters of the lord. A part of GlobalData.
#include <string>

struct LordState {
    int energy = 0;
    double nextEnergyRecoverTime = 0;  // milliseconds
    int buyEnergyTimesDaily = 0;
    int lastAcceptEnergyTime = 0;  // seconds
    int feedCount = 0;
    int levelUpReward = -1;
    bool loginAwardAvailable = false;
    double gmGoldLimit = 0, gmGold = 0;
    int buyGeneralTimes = 0;
    int freshRechargeTotal = 0;
    std::string medal;
    int fortUpRewardLevel = 0;
    std::string inviteFriends, socialFriendsData;
    int receiveStat = 0;  // second-day reward

    // --- for features to come; nobody uses these yet
    int foolRewardTime = 0;
    bool activityOpenViewPending = true, activityAskForPending = false;
};

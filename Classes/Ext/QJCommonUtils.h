#pragma once
// Rules of merged servers, free speed-up times, and the phone's buzzer.
#include <string>

class QJCommonUtils {
public:
    static bool isInMergeServer();
    static bool isMergerProtItem(int itemId) { return itemId == 200452; }
    static bool isMergerSpedItem(int itemId) { return itemId == 200454; }
    static int getBuildingFreeTime();    // seconds
    static int getScienceFreeTime();
    static int getNewScienceFreeTime();
    static bool checkAdvancedMassInUnionStage(double milliseconds);
    static std::string getMissilePropById(const std::string& id, const std::string& key);
};

class Vibrator {
public:
    static void vibrate(int milliseconds);
};

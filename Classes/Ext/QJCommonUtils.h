#pragma once
// Rules of merged servers, free speed-up times, the phone's buzzer, and lists of frames.
#include "engine/gfx/sprite_frame.h"

class QJCommonUtils {
public:
    static bool isInMergeServer();
    static bool isMergerProtItem(int itemId) { return itemId == 200452; }
    static bool isMergerSpedItem(int itemId) { return itemId == 200454; }
    static int getBuildingFreeTime();  // seconds
    static int getScienceFreeTime();
    static int getNewScienceFreeTime();
    static bool checkAdvancedMassInUnionStage(double milliseconds);
    static std::string getMissilePropById(const std::string& id, const std::string& key);
};

class Vibrator {
public:
    static void vibrate(int milliseconds);
};

namespace CCCommonUtils {
// --- for features to come; nobody uses these yet
std::vector<CCSafeObject<SpriteFrame>> convertVector(const Array* frames);  // for an animation; what is no frame is left out
}

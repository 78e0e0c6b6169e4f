#pragma once
// Short answers about how things stand: queues, the tower defence, notifications, and the server that the player fights on.
#include "engine/base/values.h"

namespace CCCommonUtils {
std::string getQueueIconByType(int queueType);
int getLatestChapter(int difficulty);  // of the tower defence: the last one that the player may open
bool isPushNotify(int type);
bool isKuaFuWangZhan();  // the player fights on another server
bool checkWangzhan();    // likewise, and alliance features are closed there

// --- for features to come; nobody uses these yet
int getQueueTypeByBuildType(int buildingType);  // -1: the building has no queue
int getQueueSortByType(int queueType);
inline bool isServerCrossOpen() { return true; }
inline bool isTestPlatformAndServer() { return false; }
inline void refreshOpenUUID(Dictionary*) {}
inline void recordTouchEvent() {}
inline void clearGameCache() {}
}

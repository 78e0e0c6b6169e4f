#pragma once
// Times and versions.
#include <string>

namespace CCCommonUtils {
// Moments in seconds since the epoch.
std::string timeStampToDate(long seconds);  // 2024-03-01  18:05:09, in the device's zone, as all but the next
std::string timeStampToUTCDate(long seconds);
std::string timeStampToDHM(long seconds);  // 2024-03-01  18:05
std::string timeStampToYMD(long seconds);
std::string timeStampToHour(long seconds);  // 18:05
std::string timeStampToMD(long seconds);    // 03-01
inline bool checkDayTime() { return true; }

// Spans, in the player's language.
std::string changeTimeAddUnit(int seconds);         // days alone, else hours and minutes
std::string getLanguageFormatTime(double seconds);  // "3 hours ago"

// Versions are three numbers: "1.12.0".
int compareVersion(const std::string& a, const std::string& b);  // 0: a is newer, 1: the same, 2: older, or not a version
bool checkVersion(const std::string& version);                   // this app is at least that new
bool checkIsUpdate(const std::string& version);                  // this app is older

// --- for features to come; nobody uses these yet
long long getCurrTime();  // the device's clock in milliseconds
}

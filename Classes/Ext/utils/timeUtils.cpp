/*
 * Turns moments and spans into text and compares version numbers. The timeStamp functions differ
 * only in the pattern and zone they hand to dateText, while spans take their unit words from the
 * language texts. compareVersion sets two given versions against each other; checkVersion and
 * checkIsUpdate set this app against one, through appAgainst.
 */
#include "timeUtils.h"
#include "Ext/CCDevice.h"
#include "engine/base/clock.h"
#include "textUtils.h"
#include <ctime>
#include <optional>

using namespace CCCommonUtils;

constexpr int kMinute = 60, kHour = 3600, kDay = 86400;
constexpr const char *kMinuteUnit = "105590", *kHourUnit = "105591", *kDayUnit = "105592", *kAgo = "105593";

static std::string dateText(long seconds, const char* pattern, bool utc = false) {
    time_t moment = seconds;
    tm parts{};
    char text[100];
    if (!(utc ? gmtime_r(&moment, &parts) : localtime_r(&moment, &parts))) return "";
    // strftime returns how many characters it wrote, which becomes the length of the string.
    return std::string(text, strftime(text, sizeof text, pattern, &parts));
}

std::string CCCommonUtils::timeStampToDate(long seconds) { return dateText(seconds, "%Y-%m-%d  %H:%M:%S"); }
std::string CCCommonUtils::timeStampToUTCDate(long seconds) { return dateText(seconds, "%Y-%m-%d  %H:%M:%S", true); }
std::string CCCommonUtils::timeStampToDHM(long seconds) { return dateText(seconds, "%Y-%m-%d  %H:%M"); }
std::string CCCommonUtils::timeStampToYMD(long seconds) { return dateText(seconds, "%Y-%m-%d"); }
std::string CCCommonUtils::timeStampToHour(long seconds) { return dateText(seconds, "%H:%M"); }
std::string CCCommonUtils::timeStampToMD(long seconds) { return dateText(seconds, "%m-%d"); }
long long CCCommonUtils::getCurrTime() { return (long long)(gameClock::wall() * 1000); }

std::string CCCommonUtils::changeTimeAddUnit(int seconds) {
    auto part = [](int number, const char* unit) { return std::to_string(number) + lang(unit); };
    // From a day on the rest is dropped: 90000 seconds are 1 day.
    if (seconds >= kDay) return part(seconds / kDay, kDayUnit);
    int hours = seconds / kHour, minutes = seconds / kMinute % 60;
    // Under a minute still shows as 1 minute, so a running span never reads 0.
    if (hours < 1) return part(std::max(minutes, 1), kMinuteUnit);
    // 5400 seconds give 1 hour and 30 minutes, joined by ":"; 7200 give the hours alone.
    return part(hours, kHourUnit) + (minutes > 0 ? ":" + part(minutes, kMinuteUnit) : "");
}

std::string CCCommonUtils::getLanguageFormatTime(double seconds) {
    auto [length, unit] = seconds >= kDay    ? std::pair(kDay, kDayUnit)
                          : seconds >= kHour ? std::pair(kHour, kHourUnit)
                                             : std::pair(kMinute, kMinuteUnit);
    // Parts of a unit are dropped, but at least 1 is shown: 5400 seconds read as 1 hour, 20
    // seconds as 1 minute.
    return lang("joined", std::to_string(std::max(1LL, (long long)(seconds / length))) + lang(unit), lang(kAgo));
}

int CCCommonUtils::compareVersion(const std::string& a, const std::string& b) {
    int x[3] = {}, y[3] = {};
    auto read = [](const std::string& text, int(&parts)[3]) {
        return sscanf(text.c_str(), "%d.%d.%d", &parts[0], &parts[1], &parts[2]) == 3;
    };
    if (!read(a, x) || !read(b, y)) return 2;
    // The first number that differs decides, and as a number, not as text: 1.10.0 is newer than
    // 1.9.9.
    for (int i = 0; i < 3; ++i)
        if (x[i] != y[i]) return x[i] > y[i] ? 0 : 2;
    return 1;
}

// How this app stands to a version: above 0 when newer; none when either isn't three numbers.
static std::optional<int> appAgainst(const std::string& version) {
    std::vector<std::string> own = splitString(CCDevice::getVersionName(), "."), other = splitString(version, ".");
    if (own.size() != 3 || other.size() != 3) return {};
    // atoi reads a piece that doesn't start with a number as 0, so only the count of pieces can
    // make the answer empty.
    for (int i = 0; i < 3; ++i)
        if (int x = std::atoi(own[i].c_str()), y = std::atoi(other[i].c_str()); x != y) return x > y ? 1 : -1;
    return 0;
}
bool CCCommonUtils::checkVersion(const std::string& version) { return appAgainst(version).value_or(-1) >= 0; }
bool CCCommonUtils::checkIsUpdate(const std::string& version) { return appAgainst(version).value_or(0) < 0; }

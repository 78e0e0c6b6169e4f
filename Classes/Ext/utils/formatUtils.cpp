#include "formatUtils.h"
#include "engine/base/log.h"
#include "textUtils.h"
#include <cmath>
#include <cstdarg>
#include <map>

std::string CC_ITOA(double number) { return fmt::format("{:.0f}", number); }

std::string CC_ITOA_K(long long number) {
    if (number < 1000) return std::to_string(number);
    double shown = double(number);
    int unit = 0;
    for (; shown >= 1000; ++unit) shown /= 1000;
    return fmt::format("{:.1f}{}", shown, " KMGTPE"[unit]);
}

std::string CC_CMDITOAL(long long number) {
    std::string text = std::to_string(number);
    for (int at = int(text.size()) - 3, first = number<0; at> first; at -= 3) text.insert(text.begin() + at, ',');
    return text;
}

std::string CC_SECTOA(long long seconds) {
    constexpr int day = 86400;
    seconds = std::max(0LL, seconds);
    long long days = seconds > day ? seconds / day : 0;
    long long rest = seconds - days * day;
    std::string time = fmt::format("{:02}:{:02}:{:02}", rest / 3600, rest / 60 % 60, rest % 60);
    if (!days) return time;
    const std::string unit = lang("105592");
    // Without texts, as in the server's log.
    return fmt::format("{}{} {}", days, unit.empty() ? "d" : unit, time);
}

static std::string printed(const char* pattern, va_list arguments) {
    va_list again;
    va_copy(again, arguments);
    int length = pattern ? vsnprintf(nullptr, 0, pattern, again) : 0;
    va_end(again);
    std::string text(std::max(length, 0), 0);
    if (length > 0) vsnprintf(text.data(), text.size() + 1, pattern, arguments);
    return text;
}

std::string CCCommonUtils::format(const char* pattern, ...) {
    va_list arguments;
    va_start(arguments, pattern);
    std::string text = printed(pattern, arguments);
    va_end(arguments);
    return text;
}

std::string& CCCommonUtils::format(std::string& out, const char* pattern, ...) {
    va_list arguments;
    va_start(arguments, pattern);
    out = printed(pattern, arguments);
    va_end(arguments);
    return out;
}

const char* CCCommonUtils::itoa(int number) {
    static std::map<int, std::string> texts;
    return texts.try_emplace(number, std::to_string(number)).first->second.c_str();
}

std::string CCCommonUtils::getResourceStr(int amount) { return CC_CMDITOA(std::max(amount, 0)); }

std::string CCCommonUtils::getFormatValue(float value) {
    long long hundredths = std::llround(std::fabs(double(value)) * 100);
    int decimals = hundredths % 10 ? 2 : hundredths % 100 ? 1 : 0;
    return fmt::format(" {}{:.{}f}", value > 0 ? '+' : '-', double(hundredths) / 100, decimals);
}

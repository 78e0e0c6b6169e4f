#include "written.h"
#include "engine/base/log.h"
#include "formatUtils.h"
#include "textUtils.h"
#include <cmath>

namespace written {
std::string count(long long amount) { return CC_CMDITOAL(amount); }
std::string brief(long long amount) { return amount < 0 ? "-" + CC_ITOA_K(-(amount + (amount == INT64_MIN))) : CC_ITOA_K(amount); }
std::string change(long long amount) { return amount > 0 ? "+" + count(amount) : amount < 0 ? count(amount) : ""; }

std::string percent(double share) {
    const long long hundredths = std::llround(share * 100);
    return fmt::format("{:.{}f}%", double(hundredths) / 100, hundredths % 10 ? 2 : hundredths % 100 ? 1 : 0);
}

std::string percentChange(double share) { return std::llround(share * 100) == 0 ? "" : (share > 0 ? "+" : "") + percent(share); }
std::string level(int number) { return lang("102272", number); }
std::string perHourUnit() { return "/" + lang("105591"); }
std::string perHour(long long amount) { return count(amount) + perHourUnit(); }
std::string place(int x, int y, int kingdom) { return (kingdom > 0 ? fmt::format("K:{} ", kingdom) : "") + lang("108502", x, y); }
std::string times(long long number) { return "x" + count(number); }
std::string joined(const std::string& first, const std::string& second) { return lang("joined", first, second); }
std::string titled(const std::string& title, const std::string& value) { return lang("titled", title, value); }
std::string countdown(long long seconds) { return CC_SECTOA(seconds); }

std::string span(long long seconds) {
    constexpr struct {
        int seconds;
        const char* name;
    } units[] = {{86400, "105592"}, {3600, "105591"}, {60, "105590"}, {1, "unit_second"}};
    seconds = std::max(0LL, seconds);
    auto* unit = units;
    while (unit->seconds > std::max(1LL, seconds)) ++unit;
    const std::string first = std::to_string(seconds / unit->seconds) + lang(unit->name);
    const long long rest = unit->seconds > 1 ? seconds % unit->seconds / unit[1].seconds : 0;
    return rest ? joined(first, std::to_string(rest) + lang(unit[1].name)) : first;
}
}

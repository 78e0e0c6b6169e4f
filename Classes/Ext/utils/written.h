#pragma once
// The one way to write an amount, a level, a time and a place, in the player's language.
#include <string>

namespace written {
std::string count(long long amount);      // "338,000": wherever there is room
std::string brief(long long amount);      // "950", "1.5K", "-80.0M": on icons and in the HUD
std::string change(long long amount);     // "+1,200", "-30", and "" for no change
std::string percent(double share);        // "12.5%", "30%"; of a share in hundredths, with up to two decimals
std::string percentChange(double share);  // "+12.5%", "-3%", and "" for no change
std::string level(int number);            // "Lv. 12", "12级"
std::string perHour(long long amount);    // "6,716/h", "6,716/小时"
std::string perHourUnit();                // "/h", for a label of its own
std::string times(long long count);       // "x12": how many of a thing
std::string joined(const std::string& first, const std::string& second);      // "Alliance ranking", "联盟排行榜"
std::string titled(const std::string& title, const std::string& value = "");  // "Power: 1,200", "战力：1,200"

std::string place(int x, int y, int kingdom = 0);  // "X:1075 Y:584", "K:2 X:1075 Y:584"

std::string countdown(long long seconds);  // "00:24:10", "2d 01:00:00", "2天 01:00:00": what runs, or is going to
std::string span(long long seconds);       // "8h", "1d 12h", "5m", "1天12小时": how long something lasts, in its two largest units
}

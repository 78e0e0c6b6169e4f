#pragma once
// Numbers as the game shows them.
#include <concepts>
#include <string>

// "1234567"; of a number with decimals, the whole part nearest to it.
template <std::integral T> std::string CC_ITOA(T number) { return std::to_string(number); }
std::string CC_ITOA(double number);
std::string CC_ITOA_K(long long number);    // "950", "1.5K", "2.0M"
std::string CC_CMDITOAL(long long number);  // "-1,234,567"
inline std::string CC_CMDITOA(long long number) { return CC_CMDITOAL(number); }
std::string CC_SECTOA(long long seconds);  // "00:24:10", above a day "2d 01:00:00"

namespace CCCommonUtils {
const char* itoa(int number);  // the text stays for good
std::string format(const char* pattern, ...) __attribute__((format(printf, 1, 2)));
std::string& format(std::string& out, const char* pattern, ...) __attribute__((format(printf, 2, 3)));
std::string getResourceStr(int amount);   // "1,234,567"; what is below 0 shows as 0
std::string getFormatValue(float value);  // " +12.5", " -3": with sign, and up to two decimals
}

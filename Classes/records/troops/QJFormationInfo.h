#pragma once
// A saved march. Its text is "heroid,240030|name,Raid|107000,300|107200,200".
#include <map>
#include <string>

struct QJFormationInfo {
    int index = 0;  // its tab, from 1
    std::string name, heroId;
    std::map<std::string, long> soldiers;

    bool updateFormatData(int index, const std::string& text);  // false: an entry was broken, and is left out
    std::string text() const;
    long total() const;
    static bool isValidName(const std::string& name);  // up to four ASCII letters, digits and blanks
    static constexpr int kLongestName = 4;
};

#pragma once
// The configuration's records of levels, of lords and heroes alike: what the next level costs, and what comes with it.
#include <string>

inline std::string levelRecordId(int level) { return std::to_string(100100 + level); }

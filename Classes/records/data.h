#pragma once
// The records by a short name, for sources that use them on every other line.
#include "records/GlobalData.h"

inline GlobalData& data() { return *GlobalData::shared(); }
inline PlayerInfo& player() { return *data().playerInfo; }  // who plays here

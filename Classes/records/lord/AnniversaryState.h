#pragma once
// The story of a year, for a few days after it. Times are UTC seconds.
#include "records/GlobalData.h"

struct AnniversaryState {
    CCSafeObject<Dictionary> yearDict;  // null: it isn't the time
};
inline Dictionary* yearStory() { return GlobalData::state<AnniversaryState>().yearDict; }

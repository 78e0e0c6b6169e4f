#pragma once
// What the player can share with friends.
#include "records/GlobalData.h"

struct SocialState {
    std::map<std::string, CCSafeObject<Dictionary>> fbShareMap;
};

inline SocialState& socialState() { return GlobalData::state<SocialState>(); }

#pragma once
// Short names for what the engine is asked most.
#include "engine/host/settings.h"
#include "engine/scene/director.h"

inline Size window() { return Director::getInstance()->getWinSize(); }
inline UserDefault& settings() { return UserDefault::getInstance(); }

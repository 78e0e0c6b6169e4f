#pragma once
// Property lists and other XML, refused when deeper than 64 levels.
#include "engine/fwd.h"
#include <string_view>

Dictionary* dictionaryFromPlist(std::string_view text, const char* file);  // autoreleased; null and one log line when damaged
bool isXmlDepthSafe(std::string_view text, int levels = 64);               // to be asked before the recursive parser runs

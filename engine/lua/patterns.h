#pragma once
// `find`, `match`, `gmatch` and `gsub` for scripts. A pattern of a few letters can keep the library's own busy for ever, in one call that
// nothing looks into. These do the same and call the script's hook in between, which may raise an error.
#include <lua.hpp>

void watchMatching(lua_State* L);  // from now on

#pragma once
#include "server/handlers.h"

// Games that were begun at one address are one house's (`server::houseOf`).
inline void liveTogether(server::Player& lord) { lord.state->set("_begunAt", "192.0.2.7"); }

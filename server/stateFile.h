#pragma once
// Values as JSON: what players have, and what the data files say.
#include "engine/base/values.h"

namespace server {
Dictionary* readState(std::string_view json);  // empty when damaged
std::string writeState(Dictionary& state);
}

#pragma once
// Values as JSON: what players have, and what the data files say. Of a dictionary's keys only texts are kept.
#include "engine/base/values.h"

class Value;

namespace server {
Dictionary* readState(std::string_view json);  // empty when damaged
std::string writeState(Dictionary& state);

Ref* toObject(const Value& value);
// These append.
void writeObject(std::string& json, const Ref* object);
void writeText(std::string& json, std::string_view text);
void writeReal(std::string& json, double number);
}

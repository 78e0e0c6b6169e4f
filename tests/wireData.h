#pragma once
// Server data as they arrive: every number and bool is a text.
#include "engine/base/values.h"
#include "engine/host/json.h"
#include <fstream>
#include <sstream>

inline Ref* wireValue(const Value& value) {
    if (value.kind() == Value::Kind::list) {
        Array* array = Array::create();
        for (size_t i = 0; i < value.size(); ++i) array->addObject(wireValue(value[i]));
        return array;
    }
    if (value.kind() == Value::Kind::map) {
        Dictionary* dict = Dictionary::create();
        for (size_t i = 0; i < value.size(); ++i) dict->setObject(wireValue(value[i]), value.keyAt(i));
        return dict;
    }
    return String::create(value.asString());
}

inline Dictionary* wireData(const std::string& json) { return dynamic_cast<Dictionary*>(wireValue(Value::parse(json))); }

inline Dictionary* wireFile(const std::string& path) {
    std::stringstream text;
    text << std::ifstream(path).rdbuf();
    return wireData(text.str());
}

#pragma once
// Replies and pushes, written briefly.
#include "server/handlers.h"

namespace server {

// Keys and values, in one expression: `wireOf("uuid", march.uuid, "et", march.end)`.
inline void setAll(Dictionary&) {}
template <class T, class... More> void setAll(Dictionary& wire, const char* key, const T& value, const More&... more) {
    if constexpr (std::is_convertible_v<T, Ref*>) wire.setObject(value, key);
    else if constexpr (std::is_same_v<T, bool> || std::is_convertible_v<T, std::string>) wire.set(key, value);
    else wire.setObject(number(double(value)), key);
    setAll(wire, more...);
}
template <class... All> Dictionary* wireOf(const All&... all) {
    Dictionary* wire = Dictionary::create();
    setAll(*wire, all...);
    return wire;
}
inline Dictionary* merged(Dictionary* wire, const Dictionary* more) {
    if (more)
        for (auto& [key, value] : *more) wire->setObject(value, key.view());
    return wire;
}

}  // namespace server

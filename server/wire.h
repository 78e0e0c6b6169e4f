#pragma once
// Replies and pushes, written briefly.
#include "server/handlers.h"

namespace server {

// Keys and values, in one expression: `wireOf({{"uuid", march.uuid}, {"et", march.end}})`, or for a single one `wireOf("gold", 5)`.
struct WireEntry {
    template <class T> WireEntry(const char* key, const T& value) : key(key), value(refOf(value)) {}
    const char* key;
    Ref* value;  // null removes the key

private:
    template <class T> static Ref* refOf(const T& value) {
        if constexpr (std::is_convertible_v<T, Ref*>) return value;
        else if constexpr (std::is_same_v<T, bool>) return Bool::create(value);
        else if constexpr (std::is_convertible_v<T, std::string>) return String::create(value);
        else return number(double(value));
    }
};
inline void setAll(Dictionary& wire, std::initializer_list<WireEntry> entries) {
    for (const WireEntry& entry : entries) wire.setObject(entry.value, entry.key);
}
template <class T> void setAll(Dictionary& wire, const char* key, const T& value) { setAll(wire, {{key, value}}); }
inline Dictionary* wireOf(std::initializer_list<WireEntry> entries) {
    Dictionary* wire = Dictionary::create();
    setAll(*wire, entries);
    return wire;
}
template <class T> Dictionary* wireOf(const char* key, const T& value) { return wireOf({{key, value}}); }
inline Dictionary* merged(Dictionary* wire, const Dictionary* more) {
    if (more)
        for (auto& [key, value] : *more) wire->setObject(value, key.view());
    return wire;
}

}  // namespace server

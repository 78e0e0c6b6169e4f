#pragma once
// The fields of stored structs to JSON and back; see store.h.
#include "engine/base/convert.h"
#include "engine/base/log.h"
#include "engine/host/json.h"
#include "server/stateFile.h"
#include <map>
#include <set>

namespace server::stored {

template <class T>
concept IsMap = requires { typename T::mapped_type; };
template <class T>
concept IsObject = std::is_same_v<T, CCSafeObject<Dictionary>> || std::is_same_v<T, CCSafeObject<Array>>;

template <class T> void write(std::string& json, const T& value) {
    const auto member = [&json](std::string_view name, const auto& member) {
        if (json.back() != '{') json += ',';
        writeText(json, name);
        json += ':';
        write(json, member);
    };
    if constexpr (std::is_same_v<T, bool>) {
        json += value ? "true" : "false";
    } else if constexpr (std::is_floating_point_v<T>) {
        writeReal(json, value);
    } else if constexpr (std::is_integral_v<T> || std::is_enum_v<T>) {
        json += std::to_string((long long)value);
    } else if constexpr (std::is_same_v<T, std::string>) {
        writeText(json, value);
    } else if constexpr (IsObject<T>) {
        writeObject(json, value.get());
    } else if constexpr (IsMap<T>) {
        json += '{';
        for (auto& [key, entry] : value) {
            if constexpr (std::is_same_v<typename T::key_type, std::string>) member(key, entry);
            else member(std::to_string((long long)key), entry);
        }
        json += '}';
    } else if constexpr (std::ranges::range<T>) {
        json += '[';
        for (const auto& element : value) {
            if (json.back() != '[') json += ',';
            write(json, element);
        }
        json += ']';
    } else {
        json += '{';
        const_cast<T&>(value).fields(member);
        json += '}';
    }
}

// As what a value is written: a list, a map, or (none) something single.
template <class T> constexpr Value::Kind formOf() {
    if constexpr (std::is_arithmetic_v<T> || std::is_enum_v<T> || std::is_same_v<T, std::string>) return Value::Kind::none;
    else if constexpr (std::is_same_v<T, CCSafeObject<Array>> || (std::ranges::range<T> && !IsMap<T>)) return Value::Kind::list;
    else return Value::Kind::map;
}

inline bool isSingle(const Value& json) { return json.kind() != Value::Kind::list && json.kind() != Value::Kind::map; }

// Of a list or map, all that it holds must: its elements would come back empty otherwise.
template <class T> bool fits(const Value& json) {
    if (json.isNull()) return true;
    if ((isSingle(json) ? Value::Kind::none : json.kind()) != formOf<T>()) return false;
    const auto all = [&json]<class Element>(std::type_identity<Element>) {
        for (size_t i = 0; i < json.size(); ++i)
            if (!fits<Element>(json[i])) return false;
        return true;
    };
    if constexpr (IsMap<T>) return all(std::type_identity<typename T::mapped_type>());
    else if constexpr (formOf<T>() == Value::Kind::list && !IsObject<T>) return all(std::type_identity<std::ranges::range_value_t<T>>());
    else return true;
}

template <class T> void read(const Value& json, T& value, std::string_view field = {}) {
    if (json.isNull()) return;
    if (!fits<T>(json)) {
        if (isSingle(json) || json.size() > 0) logWarn("The type of the stored field \"{}\" has changed, so its value is lost", field);
        return;
    }
    if constexpr (std::is_same_v<T, bool>) {
        value = json.asBool();
    } else if constexpr (std::is_floating_point_v<T>) {
        value = T(json.asDouble());
    } else if constexpr (std::is_integral_v<T> || std::is_enum_v<T>) {
        value = T(json.asLong());
    } else if constexpr (std::is_same_v<T, std::string>) {
        value = json.asString();
    } else if constexpr (IsObject<T>) {
        value = dynamic_cast<decltype(value.get())>(toObject(json));
    } else if constexpr (IsMap<T>) {
        value.clear();
        for (size_t i = 0; i < json.size(); ++i) {
            if constexpr (std::is_same_v<typename T::key_type, std::string>) read(json[i], value[std::string(json.keyAt(i))], field);
            else read(json[i], value[typename T::key_type(toLong(json.keyAt(i)))], field);
        }
    } else if constexpr (requires { std::tuple_size<T>::value; }) {
        for (size_t i = 0; i < std::min(json.size(), value.size()); ++i) read(json[i], value[i], field);
    } else if constexpr (std::ranges::range<T>) {
        value.clear();
        for (size_t i = 0; i < json.size(); ++i) {
            typename T::value_type element{};
            read(json[i], element, field);
            value.insert(value.end(), std::move(element));
        }
    } else {
        const auto member = [&json](const char* name, auto& member) { read(json[name], member, name); };
        value.fields(member);
    }
}

}  // namespace server::stored

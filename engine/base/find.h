#pragma once
#include <algorithm>
#include <functional>
#include <iterator>
#include <type_traits>
#include <utility>

// Looking something up where "there is none" is an everyday answer: nullptr, or an empty value.

// What a map has under the key.
template <class Map, class Key> auto* findIn(Map& map, const Key& key) {
    const auto found = map.find(key);
    return found == map.end() ? nullptr : &found->second;
}

// The same of a map whose values hold objects: the object itself.
template <class Map, class Key> auto* objectIn(Map& map, const Key& key) {
    const auto* holder = findIn(map, key);
    return holder ? holder->get() : nullptr;
}

// A copy of the value; 0, "" or false when there is none.
template <class Map, class Key> auto valueIn(const Map& map, const Key& key) {
    const auto* value = findIn(map, key);
    return value ? *value : std::remove_cvref_t<decltype(*value)>();
}

// The first entry of a list or table that passes the test, or whose member has the value.
template <class List, class Test> auto* firstWhere(List& list, Test test) {
    const auto found = std::find_if(std::begin(list), std::end(list), test);
    return found == std::end(list) ? nullptr : &*found;
}
template <class List, class Value, class Member> auto* firstWith(List& list, const Value& value, Member member) {
    return firstWhere(list, [&](auto& each) { return std::invoke(member, each) == value; });
}

// The first place of the value in a list; -1: it isn't there.
template <class List, class Value> int indexIn(const List& list, const Value& value) {
    const auto found = std::find(std::begin(list), std::end(list), value);
    return found == std::end(list) ? -1 : int(found - std::begin(list));
}

#pragma once
// What every test starts from.
#include "engine/pch.h"
#include <doctest/doctest.h>

// Failed tests show texts and lists as what they say.
template <> struct doctest::StringMaker<const char*> {
    static String convert(const char* text) { return text ? text : "null"; }
};
template <std::ranges::range T>
    requires(!doctest::detail::has_insertion_operator<T>::value)
struct doctest::StringMaker<T> {
    static String convert(const T& list) {
        String all = "[", between = "";
        for (const auto& element : list) {
            all += between + toString(element);
            between = ", ";
        }
        return all + "]";
    }
};

#pragma once
// UTF-8, tolerant: a broken sequence reads as U+FFFD, one byte long.
#include <cstdint>
#include <string>
#include <string_view>

struct Utf8Char {
    char32_t code;
    int length;  // in bytes, at least 1
};
Utf8Char decodeUtf8(std::string_view text, size_t at);  // `at` below the text's size
void appendUtf8(std::string& text, char32_t code);
std::u32string toUtf32(std::string_view text);
std::string toUtf8(std::u32string_view text);
std::u16string toUtf16(std::string_view text);
std::string toUtf8(std::u16string_view text);
bool isSilent(char32_t code);                                     // joiners, marks of direction and variation, controls: they take no room
bool isWholeUtf8(std::string_view text);                          // nothing in it is broken
size_t countUtf8(std::string_view text);                          // characters
std::string_view clampUtf8(std::string_view text, size_t bytes);  // at most so many bytes, no character cut

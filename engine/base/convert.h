#pragma once
// Texts to numbers, the way all server data and files are read: the leading decimal number counts, anything else is 0, and what is
// too large stops at the end of the type.
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

double toDouble(std::string_view text);
long long toLong(std::string_view text);
int toInt(std::string_view text);
bool toBool(std::string_view text);  // false only for "", "0" and "false"
long long saturated(double value);   // not a number: 0

std::string_view trimmed(std::string_view text);
std::vector<std::string_view> splitText(std::string_view text, std::string_view separator);  // an empty separator: one piece
std::string pieceAt(std::string_view text, std::string_view separator, int index);           // "": it has none
std::string replaceAll(std::string text, std::string_view from, std::string_view to);        // an empty `from` changes nothing
std::string toHex(const void* bytes, size_t size);                                           // upper case
std::vector<uint8_t> fromHex(std::string_view text);                                         // empty when it is not hex
std::string toBase64(const void* bytes, size_t size);
std::vector<uint8_t> fromBase64(std::string_view text);  // up to the first "=" or foreign character

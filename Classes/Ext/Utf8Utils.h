#pragma once
// Pieces of UTF-8 texts, counted in characters. A result stays valid until the next one; it is cut after 8191 bytes, never within a
// character.
class Utf8Utils {
public:
    static int fetch_utf_length(const char* p);  // bytes of the character that begins here
    static int strlen(const char* text);
    static const char* utf8sub(const char* text, int start, int count);
    static const char* utf8substring(const char* text, int startBytes, int countBytes);  // whole characters while below these bytes
};

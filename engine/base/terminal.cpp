/*
 * Makes text fit for a terminal, character by character, so that a control character written in
 * two bytes is found as well.
 */
#include "terminal.h"
#include "convert.h"
#include "utf8.h"

std::string forTerminal(std::string_view text) {
    std::string shown;
    shown.reserve(text.size());
    for (size_t at = 0; at < text.size();) {
        const auto [code, length] = decodeUtf8(text, at);
        // A real U+FFFD in the text is three bytes long and stays.
        const bool isBroken = code == 0xFFFD && length == 1;  // old terminals read single bytes
        const bool isObeyed = (code < ' ' && code != '\n' && code != '\t') || (code >= 0x7F && code < 0xA0);
        if (isBroken || isObeyed) shown += '?';
        else shown += text.substr(at, size_t(length));
        at += size_t(length);
    }
    return shown;
}

std::string inOneLine(std::string text) { return replaceAll(std::move(text), "\n", "\\n"); }

/*
 * Turns an XML property list into engine objects. dictionaryFromPlist first has isXmlDepthSafe
 * count the nesting in one pass without recursion, because both the parser and valueOf recurse
 * with each level. Then it parses a copy of the text and converts the dict below the plist
 * element. Text that is too deep, damaged or without that dict ends in the same log line and null.
 */
#include "plist.h"
#include "engine/base/convert.h"
#include "engine/base/log.h"
#include "engine/base/values.h"
#include <rapidxml/rapidxml.hpp>

// Finds the next of some letters, or the end. Large configurations pass through here, so it has to be quick.
struct Letters {
    bool among[256] = {};
    constexpr Letters(std::string_view letters) {
        // The cast keeps bytes above 127 from giving a negative index.
        for (char c : letters) among[uint8_t(c)] = true;
    }
    // With wanted false it stops at the first letter that isn't one of them, which is how
    // skipBlank uses it. text.size() means that none was found.
    size_t find(std::string_view text, size_t at, bool wanted = true) const {
        while (at < text.size() && among[uint8_t(text[at])] != wanted) ++at;
        return at;
    }
};

// Reads tags exactly as the parser does, or a ">" in a value would hide a level from the count. Where the parser gives up, so does
// this: it never gets deeper than that.
bool isXmlDepthSafe(std::string_view text, int levels) {
    static constexpr Letters blank(" \t\r\n"), nameEnd(" \t\r\n/>?"), attributeEnd(" \t\r\n/<>=?!");
    int depth = 0;
    size_t at = 0;
    auto skip = [&](std::string_view open, std::string_view close) {
        if (!text.substr(at).starts_with(open)) return false;
        size_t end = text.find(close, at + open.size());
        at = end == text.npos ? end : end + close.size();
        return true;
    };
    auto skipBlank = [&] { at = blank.find(text, at, false); };
    auto is = [&](char c) { return at < text.size() && text[at] == c; };
    while (at < text.size() && (at = text.find('<', at)) < text.size()) {
        // These come before the plain "<!" below, because comments and CDATA may hold ">" and tags
        // that don't count. One without an end sets at to npos, which ends the loop.
        if (skip("<!--", "-->") || skip("<![CDATA[", "]]>") || skip("<?", "?>")) continue;
        if (text.substr(at).starts_with("<!DOCTYPE")) {
            int brackets = 0;
            // A ">" between the brackets doesn't end the DOCTYPE.
            for (; at < text.size() && (brackets > 0 || text[at] != '>'); ++at) brackets += (text[at] == '[') - (text[at] == ']');
            continue;
        }
        if (skip("<!", ">")) continue;
        if (skip("</", ">")) {
            --depth;
            continue;
        }
        at = nameEnd.find(text, at + 1);
        if (at == text.size()) return true;
        for (skipBlank(); at < text.size() && !is('/') && !is('>'); skipBlank()) {  // attributes
            at = attributeEnd.find(text, at);
            skipBlank();
            if (!is('=')) return true;
            ++at;
            skipBlank();
            if (!is('"') && !is('\'')) return true;
            // Jumps to the matching quote, so that a ">" or "/" in the value isn't taken for the
            // tag's end.
            at = text.find(text[at], at + 1);
            if (at == text.npos) return true;
            ++at;
        }
        // Only tags that stay open count: "<a><b/></a>" reaches depth 1. With 64 levels the 64th
        // open tag passes and the 65th is refused.
        if (is('>') && ++depth > levels) return false;
    }
    return true;
}

using XmlNode = rapidxml::xml_node<>;

// Dates and data stay the text they are, undecoded. An unknown element gives null.
static Ref* valueOf(const XmlNode* node) {
    std::string_view kind{node->name(), node->name_size()};
    std::string text{node->value(), node->value_size()};
    if (kind == "string" || kind == "date" || kind == "data") return String::create(text);
    if (kind == "integer") return Integer::create(toInt(text));
    if (kind == "real") return Double::create(toDouble(text));
    if (kind == "true" || kind == "false") return Bool::create(kind == "true");
    if (kind == "array") {
        Array* array = Array::create();
        for (XmlNode* item = node->first_node(); item; item = item->next_sibling()) array->addObject(valueOf(item));
        return array;
    }
    if (kind == "dict") {
        Dictionary* dictionary = Dictionary::create();
        // Pairs each key with the element right after it; a last key without one is left out.
        for (XmlNode* key = node->first_node("key"); key; key = key->next_sibling("key"))
            if (XmlNode* value = key->next_sibling())
                dictionary->setObject(valueOf(value), std::string_view(key->value(), key->value_size()));
        return dictionary;
    }
    return nullptr;
}

Dictionary* dictionaryFromPlist(std::string_view text, const char* file) {
    if (isXmlDepthSafe(text)) {
        std::string copy(text);  // parsed in place
        // Its nodes point into copy, which therefore has to outlive it.
        rapidxml::xml_document<> document;
        try {
            document.parse<0>(copy.data());
            XmlNode* root = document.first_node("plist");
            XmlNode* dict = root ? root->first_node("dict") : nullptr;
            if (dict) return dynamic_cast<Dictionary*>(valueOf(dict));
        } catch (const rapidxml::parse_error&) {
        }
    }
    logWarn("{}: no property list", file);
    return nullptr;
}

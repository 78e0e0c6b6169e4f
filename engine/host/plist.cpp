#include "plist.h"
#include "engine/base/convert.h"
#include "engine/base/log.h"
#include "engine/base/values.h"
#include <rapidxml/rapidxml.hpp>

bool isXmlDepthSafe(std::string_view text, int levels) {
    int depth = 0;
    for (size_t at = 0; (at = text.find('<', at)) != text.npos; ++at) {
        std::string_view rest = text.substr(at);
        auto skip = [&](std::string_view open, std::string_view close) {
            if (!rest.starts_with(open)) return false;
            size_t end = rest.find(close, open.size());
            at += end == rest.npos ? rest.size() - 1 : end;
            return true;
        };
        if (skip("<!--", "-->") || skip("<![CDATA[", "]]>") || rest.starts_with("<!") || rest.starts_with("<?")) continue;
        if (rest.starts_with("</")) {
            --depth;
            continue;
        }
        size_t end = rest.find('>');
        if (end != rest.npos && rest[end - 1] != '/' && ++depth > levels) return false;
    }
    return true;
}

using XmlNode = rapidxml::xml_node<>;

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
        for (XmlNode* key = node->first_node("key"); key; key = key->next_sibling("key"))
            if (XmlNode* value = key->next_sibling()) dictionary->setObject(valueOf(value), std::string_view(key->value(), key->value_size()));
        return dictionary;
    }
    return nullptr;
}

Dictionary* dictionaryFromPlist(std::string_view text, const char* file) {
    if (isXmlDepthSafe(text)) {
        std::string copy(text);  // parsed in place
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

/*
 * Turns XML into two dictionaries, records by their "id" and groups by the value of their first
 * attribute. parseWithFile hands the file's bytes to parseWithString, which parses them and lets
 * read descend through the elements, with m_group carrying the current group from one call to the
 * next. Input that can't be read or parsed gives null and a log line.
 */
#include "CCXMLParser.h"
#include "engine/base/log.h"
#include "engine/host/files.h"
#include "engine/host/plist.h"
#include <rapidxml/rapidxml.hpp>

CCXMLParser* CCXMLParser::parseWithFile(const std::string& name) {
    auto data = FileUtils::getInstance().getData(name);
    if (data) return parseWithString(std::string(data->begin(), data->end()), name.c_str());
    logWarn("{}", data.failure().what);
    return nullptr;
}

CCXMLParser* CCXMLParser::parseWithString(const std::string& text, const char* file) {
    // Both rapidxml and read recurse once for each level of nesting, so the depth is checked
    // before either could exhaust the stack.
    if (isXmlDepthSafe(text)) {
        std::string copy = text;  // parsed in place
        rapidxml::xml_document<> document;
        try {
            // Without data nodes, read meets elements only. A closing tag that doesn't match
            // throws and ends as damaged XML.
            document.parse<rapidxml::parse_no_data_nodes | rapidxml::parse_validate_closing_tags>(copy.data());
            if (auto* root = document.first_node()) {
                CCXMLParser* parser = autoreleased(new CCXMLParser);
                // The root is only a container: its own name and attributes are not read.
                for (auto* element = root->first_node(); element; element = element->next_sibling()) parser->read(element);
                parser->m_group = nullptr;
                return parser;
            }
        } catch (const rapidxml::parse_error&) {
        }
    }
    logWarn("{}: damaged XML", file);
    return nullptr;
}

template <class Element> void CCXMLParser::read(const Element* element) {
    auto* attribute = element->first_attribute();
    auto valueOf = [](auto* attribute) { return std::string(attribute->value(), attribute->value_size()); };
    if (std::string_view(element->name(), element->name_size()) == "Group") {
        m_group = Dictionary::create();
        // Registered while still empty; the records that follow are added through m_group. A Group
        // without attributes can't be looked up, but its records still reach m_objects.
        if (attribute) m_groups.setObject(m_group, valueOf(attribute));
    } else if (attribute) {
        Dictionary* record = Dictionary::create();
        for (; attribute; attribute = attribute->next_attribute())
            record->set(std::string_view(attribute->name(), attribute->name_size()), valueOf(attribute));
        // Elements without an "id" leave no record, yet their children are read all the same.
        if (record->has("id")) {
            std::string id = record->getString("id");
            m_objects.setObject(record, id);
            if (m_group) m_group->setObject(record, id);
        }
    }
    for (auto* child = element->first_node(); child; child = child->next_sibling()) read(child);
}

static Dictionary* found(const Dictionary& all, const std::string& id) {
    Dictionary* dictionary = all.getDictionary(id);
    return dictionary ? dictionary : Dictionary::create();
}
Dictionary* CCXMLParser::getObjectByKey(const std::string& id) const { return found(m_objects, id); }
Dictionary* CCXMLParser::getGroupByKey(const std::string& id) const { return found(m_groups, id); }

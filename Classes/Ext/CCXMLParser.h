#pragma once
// Configuration records of one XML file: elements with an "id", alone or below a "Group".
#include "engine/base/values.h"

class CCXMLParser : public Ref {
public:
    static CCXMLParser* parseWithFile(const std::string& name);  // through the search paths; null and a log line when damaged
    static CCXMLParser* parseWithString(const std::string& text, const char* file = "configuration");

    Dictionary* getObjectByKey(const std::string& id) const;  // its attributes; an empty one when absent
    Dictionary* getGroupByKey(const std::string& id) const;   // the group's records by id, in the order of the file
    const Dictionary& objects() const { return m_objects; }
    const Dictionary& groups() const { return m_groups; }

private:
    template <class Element> void read(const Element* element);
    Dictionary m_objects, m_groups;
    CCSafeObject<Dictionary> m_group;  // being filled
};

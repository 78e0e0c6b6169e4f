#pragma once
// A field of research: its row of the configuration's "scienceType", and how far the player is in it. An unknown id reads as an empty row.
#include "engine/base/values.h"

struct ScienceItemInfo;

class ScienceField {
public:
    explicit ScienceField(int id);

    struct Condition {
        int science = 0;  // 0: the institute
        int level = 0;
        bool counts = true;  // one of an unknown kind is shown, but locks nothing
        bool isMet() const;
    };
    enum class Access { open, locked, oldApp, otherServer };

    int id() const { return m_id; }
    std::string name() const;
    std::string icon() const;
    int number(const char* attribute) const { return m_row->getInt(attribute); }
    std::string text(const char* attribute) const { return m_row->getString(attribute); }
    bool hasSciences() const { return !text("science").empty(); }
    std::vector<ScienceItemInfo*> sciences() const;  // those that the player has a record of

    std::vector<Condition> conditions() const;
    Access checkScienceStatus() const;
    float percent() const;  // of all its levels
    bool isComplete() const { return percent() >= 100; }
    std::string bonusLines() const;  // what it gives once it is complete

private:
    int m_id;
    CCSafeObject<Dictionary> m_row;
};

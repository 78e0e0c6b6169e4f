#pragma once
// All records in memory, and what has happened to them since the last commit. A record is text until somebody asks for it by its type.
#include "server/Database.h"
#include "server/store.h"

namespace server {

class Records {
public:
    bool open(const std::string& file);  // never called: nothing is kept
    Database::Damage damage() const { return m_database.damage(); }

    stored::Record* find(std::string_view kind, const Id& id, stored::Maker maker);
    stored::Record& edit(std::string_view kind, const Id& id, stored::Maker maker);
    void erase(std::string_view kind, const Id& id);
    void eraseAll();
    std::vector<Id> ids(std::string_view kind, std::string_view prefix);

    bool isTouched() const { return !m_touched.empty(); }
    bool commit(bool waits);  // for the disk, or only until a kill can do no harm. False: it can't be saved, and is to be taken back
    void takeBack();

private:
    struct Entry {
        std::unique_ptr<stored::Record> record;
        std::optional<std::string> saved;  // as the file has it
        bool exists = false, isTouched = false;
    };
    using Table = std::map<Id, Entry, std::less<>>;
    using Tables = std::map<std::string, Table, std::less<>>;
    struct Touched {
        Tables::iterator kind;
        Table::iterator entry;
        std::optional<std::string> before;
    };
    Tables::iterator table(std::string_view kind);
    Entry& touch(std::string_view kind, const Id& id);
    static std::optional<std::string> textOf(Entry& entry);
    void forgetTouched();

    Database m_database;
    bool m_isKept = false;
    Tables m_tables;
    std::vector<Touched> m_touched;
};

}  // namespace server

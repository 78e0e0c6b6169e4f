#pragma once
// The store's file: one SQLite table of texts by kind and id. It is read once, at the start, and held by one server at a time.
// New turns go into a log beside it first. SQLite passes over a damaged log, or a missing one, as if it had never been written; so the
// number of the last turn also stands in a small file of its own.
#include <optional>
#include <span>
#include <string>
#include <vector>

struct sqlite3;
struct sqlite3_stmt;

namespace server {

class Database {
public:
    struct Row {
        std::string kind, id;
        std::optional<std::string> text;  // none: erased
    };
    ~Database() { close(); }

    // All rows; none when the file can't be had. A damaged file is set aside, and one with the rows that are whole takes its place. When
    // only the last turns are lost, a copy is set aside, and the others stay.
    std::optional<std::vector<Row>> open(const std::string& file);
    enum Damage { kNone, kLastTurns, kSomeRows, kAll };
    Damage damage() const { return m_damage; }
    // All of them or none; they outlive a kill of the process. One that waits for the disk makes all before it outlive a power cut.
    bool write(std::span<const Row> rows, bool waits = true);

private:
    int load(const std::string& file, std::vector<Row>& rows);  // of a damaged file, those that are whole
    bool readRows(std::vector<Row>& rows);
    bool run(const std::string& command);
    void noteTurn();
    void close();

    sqlite3* m_file = nullptr;
    sqlite3_stmt *m_put = nullptr, *m_erase = nullptr;
    Damage m_damage = kNone;
    int m_turn = 0, m_turnFile = -1;
    bool m_waits = true, m_isSaving = true;
    double m_writtenBack = 0;
};

}  // namespace server

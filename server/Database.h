#pragma once
// The store's file: one SQLite table of texts by kind and id. It is read once, at the start, and held by one server at a time.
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

    // All rows; none when the file can't be had. A damaged file is set aside, and an empty one takes its place.
    std::optional<std::vector<Row>> open(const std::string& file);
    const std::string& setAsideAs() const { return m_setAside; }  // "": it was whole
    bool write(std::span<const Row> rows);                        // all of them or none; they outlive a kill of the process

private:
    int load(const std::string& file, std::vector<Row>& rows);
    bool setAside(const std::string& file);
    void close();

    sqlite3* m_file = nullptr;
    sqlite3_stmt *m_put = nullptr, *m_erase = nullptr;
    std::string m_setAside;
};

}  // namespace server

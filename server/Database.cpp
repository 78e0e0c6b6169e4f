#include "Database.h"
#include "engine/base/log.h"
#include <filesystem>
#include <sqlite3.h>
#include <zlib.h>

namespace server {

// SQLite notices a broken structure, but not a changed byte within a text.
static sqlite3_int64 checksumOf(const Database::Row& row) {
    uLong sum = 0;
    for (const std::string* part : {&row.kind, &row.id, &*row.text})
        sum = crc32_z(sum, reinterpret_cast<const Bytef*>(part->data()), part->size());
    return sqlite3_int64(sum);
}

static std::string textAt(sqlite3_stmt* statement, int column) {
    const auto* text = reinterpret_cast<const char*>(sqlite3_column_text(statement, column));
    return text ? std::string(text, sqlite3_column_bytes(statement, column)) : "";
}

int Database::load(const std::string& file, std::vector<Row>& rows) {
    std::error_code absent;
    if (std::filesystem::file_size(file, absent) == 0) return SQLITE_CORRUPT;  // it would pass for a new one
    if (const int status = sqlite3_open(file.c_str(), &m_file)) return status;
    // Until it has proved whole, closing must not write the log into it.
    sqlite3_db_config(m_file, SQLITE_DBCONFIG_NO_CKPT_ON_CLOSE, 1, nullptr);
    const char* setUp = "PRAGMA locking_mode = EXCLUSIVE; PRAGMA journal_mode = WAL; PRAGMA synchronous = NORMAL;"
                        "CREATE TABLE IF NOT EXISTS records (kind TEXT, id TEXT, value TEXT, checksum INTEGER, PRIMARY KEY (kind, id))";
    if (const int status = sqlite3_exec(m_file, setUp, nullptr, nullptr, nullptr)) return status;

    const auto isFaulty = [](void*, int, char** values, char**) { return int(std::string_view(values[0]) != "ok"); };
    if (const int status = sqlite3_exec(m_file, "PRAGMA integrity_check", isFaulty, nullptr, nullptr))
        return status == SQLITE_ABORT ? SQLITE_CORRUPT : status;

    sqlite3_stmt* all = nullptr;
    int status = sqlite3_prepare_v2(m_file, "SELECT kind, id, value, checksum FROM records", -1, &all, nullptr);
    while (status == SQLITE_OK && (status = sqlite3_step(all)) == SQLITE_ROW) {
        rows.push_back({textAt(all, 0), textAt(all, 1), textAt(all, 2)});
        status = checksumOf(rows.back()) == sqlite3_column_int64(all, 3) ? SQLITE_OK : SQLITE_CORRUPT;
    }
    sqlite3_finalize(all);
    if (status != SQLITE_DONE) return status;

    sqlite3_db_config(m_file, SQLITE_DBCONFIG_NO_CKPT_ON_CLOSE, 0, nullptr);
    const char* put = "INSERT INTO records VALUES (?1, ?2, ?3, ?4) ON CONFLICT (kind, id) DO UPDATE SET value = ?3, checksum = ?4";
    if (const int status = sqlite3_prepare_v2(m_file, put, -1, &m_put, nullptr)) return status;
    return sqlite3_prepare_v2(m_file, "DELETE FROM records WHERE kind = ?1 AND id = ?2", -1, &m_erase, nullptr);
}

bool Database::setAside(const std::string& file) {
    std::error_code error;
    int number = 0;
    do m_setAside = fmt::format("{}.damaged-{}", file, ++number);
    while (std::filesystem::exists(m_setAside, error));
    std::filesystem::rename(file + "-wal", m_setAside + "-wal", error);
    std::filesystem::rename(file, m_setAside, error);
    return !error;
}

std::optional<std::vector<Database::Row>> Database::open(const std::string& file) {
    std::vector<Row> rows;
    int status = load(file, rows);
    if (status == SQLITE_CORRUPT || status == SQLITE_NOTADB || status == SQLITE_ERROR) {
        close();
        rows.clear();
        if (setAside(file)) {
            logError("server: the store is damaged. It is kept as {}, and the kingdom begins anew", m_setAside);
            status = load(file, rows);
        }
    }
    if (status == SQLITE_OK) return rows;
    logError("server: {} can't be opened: {}", file, status == SQLITE_BUSY ? "another game uses this home" : sqlite3_errstr(status));
    close();
    return std::nullopt;
}

bool Database::write(std::span<const Row> rows) {
    const auto run = [this](const char* command) { return sqlite3_exec(m_file, command, nullptr, nullptr, nullptr) == SQLITE_OK; };
    const auto put = [this](const Row& row) {
        sqlite3_stmt* statement = row.text ? m_put : m_erase;
        sqlite3_bind_text(statement, 1, row.kind.data(), int(row.kind.size()), SQLITE_STATIC);
        sqlite3_bind_text(statement, 2, row.id.data(), int(row.id.size()), SQLITE_STATIC);
        if (row.text) {
            sqlite3_bind_text(statement, 3, row.text->data(), int(row.text->size()), SQLITE_STATIC);
            sqlite3_bind_int64(statement, 4, checksumOf(row));
        }
        const bool isDone = sqlite3_step(statement) == SQLITE_DONE;
        sqlite3_reset(statement);
        return isDone;
    };
    if (run("BEGIN") && std::all_of(rows.begin(), rows.end(), put) && run("COMMIT")) return true;
    logError("server: a turn can't be saved: {}", sqlite3_errmsg(m_file));
    run("ROLLBACK");
    return false;
}

void Database::close() {
    sqlite3_finalize(std::exchange(m_put, nullptr));
    sqlite3_finalize(std::exchange(m_erase, nullptr));
    sqlite3_close(std::exchange(m_file, nullptr));
}

}  // namespace server

#include "Database.h"
#include "engine/base/clock.h"
#include "engine/base/convert.h"
#include "engine/base/log.h"
#include "engine/host/files.h"
#include <fcntl.h>
#include <filesystem>
#include <sqlite3.h>
#include <unistd.h>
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

static std::string logOf(const std::string& file) { return file + "-wal"; }
static std::string turnFileOf(const std::string& file) { return file + "-turn"; }

int Database::load(const std::string& file, std::vector<Row>& rows) {
    std::error_code absent;
    const bool isNew = !std::filesystem::exists(file, absent);
    // An empty file would pass for a new one, and a new one takes away the log of the old.
    if (isNew ? std::filesystem::exists(logOf(file), absent) : std::filesystem::file_size(file, absent) == 0) return SQLITE_CORRUPT;
    if (const int status = sqlite3_open(file.c_str(), &m_file)) return status;
    // Until it has proved whole, closing must not write the log into it.
    sqlite3_db_config(m_file, SQLITE_DBCONFIG_NO_CKPT_ON_CLOSE, 1, nullptr);
    const char* setUp = "PRAGMA locking_mode = EXCLUSIVE; PRAGMA journal_mode = WAL; PRAGMA synchronous = FULL;"
                        "CREATE TABLE IF NOT EXISTS records (kind TEXT, id TEXT, value TEXT, checksum INTEGER, PRIMARY KEY (kind, id))";
    if (const int status = sqlite3_exec(m_file, setUp, nullptr, nullptr, nullptr)) return status;

    const auto isFaulty = [](void*, int, char** values, char**) { return int(std::string_view(values[0]) != "ok"); };
    const int faults = sqlite3_exec(m_file, "PRAGMA integrity_check", isFaulty, nullptr, nullptr);
    if (!readRows(rows) || faults != SQLITE_OK) return SQLITE_CORRUPT;
    const auto takeTurn = [](void* turn, int, char** values, char**) {
        *static_cast<int*>(turn) = toInt(values[0]);
        return 0;
    };
    if (const int failed = sqlite3_exec(m_file, "PRAGMA user_version", takeTurn, &m_turn, nullptr)) return failed;

    const char* put = "INSERT INTO records VALUES (?1, ?2, ?3, ?4) ON CONFLICT (kind, id) DO UPDATE SET value = ?3, checksum = ?4";
    if (const int failed = sqlite3_prepare_v2(m_file, put, -1, &m_put, nullptr)) return failed;
    return sqlite3_prepare_v2(m_file, "DELETE FROM records WHERE kind = ?1 AND id = ?2", -1, &m_erase, nullptr);
}

// In the order of their numbers, so that what lies behind a damaged page is found again.
bool Database::readRows(std::vector<Row>& rows) {
    constexpr sqlite3_int64 kMostMissing = 100'000;  // in one place
    sqlite3_stmt* next = nullptr;
    const char* query = "SELECT rowid, kind, id, value, checksum FROM records NOT INDEXED WHERE rowid > ?1 ORDER BY rowid";
    if (sqlite3_prepare_v2(m_file, query, -1, &next, nullptr) != SQLITE_OK) return false;
    bool isWhole = true;
    sqlite3_int64 last = 0;
    sqlite3_bind_int64(next, 1, last);
    for (sqlite3_int64 missing = 0; missing < kMostMissing;) {
        const int status = sqlite3_step(next);
        if (status == SQLITE_DONE) break;
        if (status == SQLITE_ROW) {
            last = sqlite3_column_int64(next, 0);
            missing = 0;
            Row row{textAt(next, 1), textAt(next, 2), textAt(next, 3)};
            if (checksumOf(row) == sqlite3_column_int64(next, 4)) rows.push_back(std::move(row));
            else isWhole = false;
            continue;
        }
        isWhole = false;
        ++missing;
        sqlite3_reset(next);
        sqlite3_bind_int64(next, 1, ++last);
    }
    sqlite3_finalize(next);
    return isWhole;
}

static std::string freeNameBeside(const std::string& file) {
    std::string name;
    std::error_code error;
    int number = 0;
    do name = fmt::format("{}.damaged-{}", file, ++number);
    while (std::filesystem::exists(name, error) || std::filesystem::exists(logOf(name), error));
    return name;
}

// 0: no turn was noted, or the note can't be read.
static int notedTurn(const std::string& file) {
    const auto note = FileUtils::read(turnFileOf(file));
    return note ? toInt(std::string_view(reinterpret_cast<const char*>(note->data()), note->size())) : 0;
}

std::optional<std::vector<Database::Row>> Database::open(const std::string& file) {
    std::vector<Row> rows;
    std::error_code error;
    int status = load(file, rows);
    if (status == SQLITE_CORRUPT || status == SQLITE_NOTADB || status == SQLITE_ERROR) {
        close();
        const std::vector<Row> whole = std::exchange(rows, {});
        const std::string kept = freeNameBeside(file);
        std::filesystem::rename(logOf(file), logOf(kept), error);
        error.clear();
        if (std::filesystem::exists(file)) std::filesystem::rename(file, kept, error);
        if (!error) {
            status = load(file, rows);
            m_damage = status == SQLITE_OK && !whole.empty() && write(whole) ? kSomeRows : kAll;
            if (m_damage == kSomeRows) rows = whole;
            logError("server: the store is damaged. It is kept as {}, and {}",
                     kept,
                     m_damage == kAll ? "the kingdom begins anew" : "those who lost their cities begin anew");
        }
    } else if (status == SQLITE_OK && m_turn < notedTurn(file)) {
        // Closed meanwhile: whoever else opens and closes a file takes SQLite's lock from it.
        close();
        const std::string kept = freeNameBeside(file);
        for (auto [from, to] : {std::pair(file, kept), {logOf(file), logOf(kept)}}) std::filesystem::copy_file(from, to, error);
        logError("server: the store lacks its last {} turns. It is kept as {}, and the kingdom goes on without them",
                 notedTurn(file) - m_turn,
                 kept);
        m_damage = kLastTurns;
        rows.clear();
        status = load(file, rows);
    }
    if (status == SQLITE_OK) {
        sqlite3_db_config(m_file, SQLITE_DBCONFIG_NO_CKPT_ON_CLOSE, 0, nullptr);
        m_turnFile = ::open(turnFileOf(file).c_str(), O_WRONLY | O_CREAT | O_CLOEXEC, 0644);
        noteTurn();
        m_writtenBack = gameClock::processorTime();
        return rows;
    }
    logError("server: {} can't be opened: {}",
             file,
             status == SQLITE_BUSY ? "another game uses this home. Choose another one with --home, or join that game with --connect"
                                   : sqlite3_errstr(status));
    close();
    return std::nullopt;
}

// After the turn itself is on the disk, so that a kill never leaves a number that the store lacks.
void Database::noteTurn() {
    // Not yet: a damaged store is being replaced.
    if (m_turnFile < 0) return;
    const std::string note = fmt::format("{:10}\n", m_turn);
    if (pwrite(m_turnFile, note.data(), note.size(), 0) != ssize_t(note.size())) logWarn("server: the number of a turn can't be written");
}

bool Database::run(const std::string& command) { return sqlite3_exec(m_file, command.c_str(), nullptr, nullptr, nullptr) == SQLITE_OK; }

bool Database::write(std::span<const Row> rows, bool waits) {
    if (m_waits != waits) {
        m_waits = waits;
        run(waits ? "PRAGMA synchronous = FULL" : "PRAGMA synchronous = NORMAL");
    }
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
    const std::string count = fmt::format("PRAGMA user_version = {}", m_turn + 1);
    if (!run("BEGIN") || !std::all_of(rows.begin(), rows.end(), put) || !run(count) || !run("COMMIT")) {
        // Whatever is due is tried again and again.
        if (std::exchange(m_isSaving, false)) logError("server: nothing can be saved just now: {}", sqlite3_errmsg(m_file));
        run("ROLLBACK");
        return false;
    }
    m_isSaving = true;
    ++m_turn;
    if (waits) noteTurn();
    constexpr double kWriteBackSeconds = 60;  // what is no more in the log can't be lost with it
    if (const double now = gameClock::processorTime(); now - m_writtenBack > kWriteBackSeconds) {
        m_writtenBack = now;
        run("PRAGMA wal_checkpoint");
    }
    return true;
}

void Database::close() {
    sqlite3_finalize(std::exchange(m_put, nullptr));
    sqlite3_finalize(std::exchange(m_erase, nullptr));
    sqlite3_close(std::exchange(m_file, nullptr));
    if (m_turnFile >= 0) ::close(std::exchange(m_turnFile, -1));
}

}  // namespace server

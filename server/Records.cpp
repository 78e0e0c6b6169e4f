#include "Records.h"

namespace server {

bool Records::open(const std::string& file) {
    auto rows = m_database.open(file);
    if (!rows) return false;
    for (Database::Row& row : *rows) m_tables[row.kind][row.id] = {nullptr, std::move(row.text), true};
    return m_isKept = true;
}

Records::Tables::iterator Records::table(std::string_view kind) {
    const auto found = m_tables.find(kind);
    return found != m_tables.end() ? found : m_tables.emplace(kind, Table()).first;
}

std::optional<std::string> Records::textOf(Entry& entry) {
    if (!entry.exists) return std::nullopt;
    if (!entry.record) return entry.saved;
    std::string json;
    if (entry.saved) json.reserve(entry.saved->size() + 64);
    entry.record->write(json);
    return json;
}

stored::Record* Records::find(std::string_view kind, const Id& id, stored::Maker maker) {
    Table& entries = table(kind)->second;
    const auto found = entries.find(id);
    if (found == entries.end() || !found->second.exists) return nullptr;
    Entry& entry = found->second;
    if (!entry.record) (entry.record = maker())->read(*entry.saved);
    return entry.record.get();
}

// What it holds now may differ from what is saved: tests change lords between turns.
Records::Entry& Records::touch(std::string_view kind, const Id& id) {
    const auto entries = table(kind);
    const auto entry = entries->second.try_emplace(id).first;
    if (!std::exchange(entry->second.isTouched, true)) m_touched.push_back({entries, entry, textOf(entry->second)});
    return entry->second;
}

stored::Record& Records::edit(std::string_view kind, const Id& id, stored::Maker maker) {
    find(kind, id, maker);
    Entry& entry = touch(kind, id);
    if (!entry.record) entry.record = maker();
    else if (!entry.exists) entry.record->read("{}");
    entry.exists = true;
    return *entry.record;
}

void Records::erase(std::string_view kind, const Id& id) { touch(kind, id).exists = false; }

void Records::eraseAll() {
    for (auto& [kind, entries] : m_tables)
        for (auto& [id, entry] : entries) erase(kind, id);
}

std::vector<Id> Records::ids(std::string_view kind, std::string_view prefix) {
    const Table& entries = table(kind)->second;
    std::vector<Id> found;
    for (auto entry = entries.lower_bound(prefix); entry != entries.end() && entry->first.starts_with(prefix); ++entry)
        if (entry->second.exists) found.push_back(entry->first);
    return found;
}

bool Records::commit(bool waits) {
    std::vector<Database::Row> rows;
    std::vector<Entry*> changed;
    for (auto& [kind, entry, before] : m_touched) {
        auto text = textOf(entry->second);
        if (text == entry->second.saved) continue;
        rows.push_back({kind->first, entry->first, std::move(text)});
        changed.push_back(&entry->second);
    }
    if (m_isKept && !rows.empty() && !m_database.write(rows, waits)) return false;
    for (size_t i = 0; i < rows.size(); ++i) {
        Entry& entry = *changed[i];
        entry.saved = std::move(rows[i].text);
        if (stored::readsWhatItSaved && entry.saved && entry.record && entry.record->listsFields()) entry.record->read(*entry.saved);
    }
    forgetTouched();
    return true;
}

void Records::takeBack() {
    for (auto& [kind, place, before] : m_touched) {
        Entry& entry = place->second;
        entry.exists = before.has_value();
        if (before && entry.record && textOf(entry) != before) entry.record->read(*before);
    }
    forgetTouched();
}

void Records::forgetTouched() {
    for (auto& [kind, entry, before] : m_touched) {
        entry->second.isTouched = false;
        if (!entry->second.exists) kind->second.erase(entry);
    }
    m_touched.clear();
}

}  // namespace server

#pragma once
// Records that the kingdom keeps, by kind and id. All are in memory; what a turn has edited or erased is saved with it, or taken back.
// A kind holds dictionaries, or a struct that lists its fields:
//
//     struct Help {
//         Id owner;
//         std::vector<Id> helpers;
//         void fields(auto& field) { field("owner", owner), field("helpers", helpers); }
//     };
//     constexpr Kind<Help> kHelps{"help"};
//     edit(kHelps, newId(kHelps)).owner = call.player.uid;
//
// A field is a number, bool, enum, text, CCSafeObject<Dictionary> or <Array>, another such struct, or a vector, set or map of these.
// One that a stored record lacks keeps its first value, and so does one whose type has changed since. So what is to have another form gets
// a new name; the old field stays beside it, and a `MendRow` (handlers.h) takes its value over and empties it. An index ("alliance by tag")
// is a kind too, and so is taken back with the rest.
#include "server/handlers.h"
#include "server/storedFields.h"
#include <memory>

namespace server {

template <class T = Dictionary> struct Kind {
    const char* name;
};

namespace stored {
// In tests: what was saved is read again at once, so a member that `fields` lacks is lost before anybody relies on it.
inline bool readsWhatItSaved = false;

struct Record {
    virtual ~Record() = default;
    virtual void write(std::string& json) = 0;
    virtual void read(std::string_view json) = 0;  // in place of all that it holds
    virtual bool listsFields() const { return true; }
};
template <class T> struct RecordOf : Record {
    T value{};
    T& get() { return value; }
    void write(std::string& json) override { stored::write(json, value); }
    void read(std::string_view json) override { stored::read(Value::parse(json), value = T{}); }
};
template <> struct RecordOf<Dictionary> : Record {
    CCSafeObject<Dictionary> value = Dictionary::create();
    Dictionary& get() { return *value; }
    void write(std::string& json) override { writeObject(json, value); }
    void read(std::string_view json) override { value = readState(json); }
    bool listsFields() const override { return false; }
};
using Maker = std::unique_ptr<Record> (*)();
template <class T> std::unique_ptr<Record> make() { return std::make_unique<RecordOf<T>>(); }
template <class T> T& valueOf(Record& record) {
    assert(typeid(record) == typeid(RecordOf<T>));  // else a kind has been asked for as two types
    return static_cast<RecordOf<T>&>(record).get();
}

Record* find(const char* kind, const Id& id, Maker maker);
Record& edit(const char* kind, const Id& id, Maker maker);
void erase(const char* kind, const Id& id);
Id newId(const char* kind);
std::vector<Id> ids(const char* kind, std::string_view prefix);
}

// Pointers and references hold to the end of the turn, also those to what was erased in it.
template <class T> const T* read(Kind<T> kind, const Id& id) {  // null: there is none
    stored::Record* record = stored::find(kind.name, id, stored::make<T>);
    return record ? &stored::valueOf<T>(*record) : nullptr;
}
template <class T> T& edit(Kind<T> kind, const Id& id) {  // a new one when there is none
    return stored::valueOf<T>(stored::edit(kind.name, id, stored::make<T>));
}
template <class T> void erase(Kind<T> kind, const Id& id) { stored::erase(kind.name, id); }
template <class T> Id newId(Kind<T> kind) { return stored::newId(kind.name); }  // "1", "2"...: none comes twice
// Sorted as texts. With a prefix ("1001/") it costs only what it finds.
template <class T> std::vector<Id> idsOf(Kind<T> kind, std::string_view prefix = {}) { return stored::ids(kind.name, prefix); }
template <class T> void eraseAll(Kind<T> kind) {
    for (const Id& id : idsOf(kind)) erase(kind, id);
}

// Of a list of a fixed length the oldest entries go. Answers them.
template <class Entry> std::vector<Entry> keepLast(size_t most, std::vector<Entry>& oldestFirst) {
    const auto kept = oldestFirst.end() - ptrdiff_t(std::min(most, oldestFirst.size()));
    const std::vector<Entry> gone(oldestFirst.begin(), kept);
    oldestFirst.erase(oldestFirst.begin(), kept);
    return gone;
}

}  // namespace server

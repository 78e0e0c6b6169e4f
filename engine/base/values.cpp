/*
 * Values that convert to text and numbers, and the lists and dictionaries that hold them. A
 * Dictionary keeps its keys apart from its objects: m_keys maps a key to a slot, and m_objects
 * holds one counted reference in that slot. Dictionaries with equal keys can share one map;
 * whoever has to add or remove a key calls ownKeys first, which copies a shared map. Typed getters
 * look an object up, cast it and fall back to a default when the cast fails.
 */
#include "values.h"
#include "convert.h"
#include "log.h"
#include <algorithm>
#include <array>
#include <cassert>
#include <climits>

const char* DictKey::text() const {
    if (!isText()) logWarn("Should not call this function for integer dictionary");
    return data();
}

// Clamped, not cut: 3000000000 gives 2147483647.
int ValueObject::intValue() const { return int(std::clamp<long long>(longValue(), INT_MIN, INT_MAX)); }

String* String::ofByte(uint8_t number) {
    // Built once, on first use. As these texts are kept for ever, retain and release leave their
    // counts alone, and all callers can share them.
    static const auto all = [] {
        std::array<String*, 256> texts;
        for (int i = 0; i < 256; ++i) {
            // The leading :: passes over any operator new of the class, so these lasting texts
            // come from the global one.
            texts[i] = ::new String(std::to_string(i));
            texts[i]->keepForEver();
        }
        return texts;
    }();
    return all[number];
}

double String::doubleValue() const { return toDouble(m_text); }
long long String::longValue() const { return toLong(m_text); }
bool String::boolValue() const { return toBool(m_text); }

std::string Double::getText() const { return fmt::format("{:f}", m_value); }
long long Double::longValue() const { return saturated(m_value); }

Array* Array::create(std::initializer_list<Ref*> objects) {
    Array* array = create();
    for (Ref* object : objects) array->addObject(object);
    return array;
}

void Array::insertObject(Ref* object, size_t index) {
    // An index past the end appends: 9 in a list of 3 becomes 3. Null is ignored.
    if (object) m_objects.insert(m_objects.begin() + std::min(index, m_objects.size()), CCSafeObject<Ref>(object));
}

// Compares addresses, not contents: an equal text in another object isn't found.
int Array::indexOf(Ref* object) const {
    for (size_t i = 0; i < m_objects.size(); ++i)
        if (m_objects[i].get() == object) return int(i);
    return -1;
}

void Array::removeObject(Ref* object) {
    if (int index = indexOf(object); index >= 0) removeObjectAtIndex(index);
}

void Array::removeObjectAtIndex(size_t index) {
    if (index >= m_objects.size()) return;
    CCSafeObject<Ref> kept = m_objects[index];  // its end may touch this array
    m_objects.erase(m_objects.begin() + index);
}

// Null for a null object as well as for one of another type, so the getters need one check.
template <class T> static T* as(Ref* object) { return dynamic_cast<T*>(object); }

std::string Array::getString(size_t index) const {
    auto* v = as<ValueObject>(objectAtIndex(index));
    return v ? v->getText() : "";
}
int Array::getInt(size_t index) const {
    auto* v = as<ValueObject>(objectAtIndex(index));
    return v ? v->intValue() : 0;
}
long long Array::getLong(size_t index) const {
    auto* v = as<ValueObject>(objectAtIndex(index));
    return v ? v->longValue() : 0;
}
double Array::getDouble(size_t index) const {
    auto* v = as<ValueObject>(objectAtIndex(index));
    return v ? v->doubleValue() : 0;
}
Dictionary* Array::getDictionary(size_t index) const { return as<Dictionary>(objectAtIndex(index)); }
Array* Array::getArray(size_t index) const { return as<Array>(objectAtIndex(index)); }

// The copy has its own key map but shares the objects, each retained by set.
Dictionary::Dictionary(const Dictionary& other) : Ref(other) {
    reserve(other.count());
    for (auto& [key, object] : other) set(key, object);
}

// Takes over one reference for each object, without retaining, as the destructor will release
// them. The objects must be in the order of the row's slots, and the row must have no gaps. Both
// dictionaries then use one map, marked so that neither changes it in place.
Dictionary::Dictionary(Dictionary& row, Ref* const* objects) : m_keys(row.m_keys), m_objects(objects, objects + row.m_objects.size()) {
    assert(row.count() == m_objects.size());
    if (m_keys && !m_keys->shared) m_keys->shared = true;
}

Dictionary& Dictionary::operator=(const Dictionary& other) {
    // The copy is complete before the swap, so assigning a dictionary to itself works; the old
    // objects go with the temporary.
    Dictionary(other).swap(*this);
    return *this;
}

Dictionary::~Dictionary() {
    // Removed keys leave null slots.
    for (Ref* object : m_objects)
        if (object) object->release();
}

void Dictionary::swap(Dictionary& other) {
    std::swap(m_keys, other.m_keys);
    m_objects.swap(other.m_objects);
}

Dictionary::Map& Dictionary::ownKeys() {
    if (!m_keys || m_keys->shared) {
        auto own = CCSafeObject<Keys>::adopt(new Keys);
        // A shared map has no gaps, so every key keeps its slot.
        if (m_keys) own->map = m_keys->map;
        m_keys = std::move(own);
    }
    return m_keys->map;
}

void Dictionary::reserve(size_t count) {
    if (count <= m_objects.size()) return;
    ownKeys().reserve(uint32_t(count));
    m_objects.reserve(count);
}

// Null removes the key. Otherwise the reference taken here passes to put, which doesn't retain.
void Dictionary::set(const DictKey& key, Ref* object) {
    if (object) {
        object->retain();
        return put(key, object);
    }
    const size_t slot = slotOf(key);
    // slotOf answers with the size for an absent key; returning here spares a copy of a shared
    // map.
    if (slot == m_objects.size()) return;
    Map& keys = ownKeys();
    keys.erase(Map::iterator(uint32_t(slot), &keys));
    // The slot stays as a gap, so the other keys keep theirs. It is emptied before the release,
    // whose consequences may reach this dictionary.
    std::exchange(m_objects[slot], nullptr)->release();
}

void Dictionary::put(const DictKey& key, Ref* object) {
    // With a shared map, look first: replacing the object of a known key needs no map of its own.
    // Without one, the size stands for "not looked up yet" and leads to find_or_add.
    size_t slot = m_keys && m_keys->shared ? slotOf(key) : m_objects.size();
    if (slot == m_objects.size()) {
        Map& keys = ownKeys();
        slot = keys.find_or_add(key).offset();
        m_objects.reserve(keys.capacity());
    }
    // A new key at the end gets the next slot, equal to the size. A lower slot holds the object to
    // replace, or null where a gap is filled.
    if (slot == m_objects.size()) m_objects.push_back(object);
    else if (Ref* old = std::exchange(m_objects[slot], object)) old->release();
}

// The objects are released when the temporary ends, and by then this dictionary is already empty.
void Dictionary::removeAllObjects() { Dictionary().swap(*this); }

std::vector<std::string> Dictionary::allKeys() const {
    std::vector<std::string> keys;
    keys.reserve(count());
    // An integer key 7 is listed as "7", just like the text.
    for (auto& [key, object] : *this) keys.push_back(key.isText() ? std::string(key.view()) : std::to_string(key.number()));
    return keys;
}

// The default also serves when the key exists but its object is no ValueObject.
std::string Dictionary::getString(std::string_view key, const std::string& absent) const {
    auto* value = as<ValueObject>(objectForKey(key));
    return value ? value->getText() : absent;
}
int Dictionary::getInt(std::string_view key, int absent) const {
    auto* value = as<ValueObject>(objectForKey(key));
    return value ? value->intValue() : absent;
}
long long Dictionary::getLong(std::string_view key, long long absent) const {
    auto* value = as<ValueObject>(objectForKey(key));
    return value ? value->longValue() : absent;
}
double Dictionary::getDouble(std::string_view key, double absent) const {
    auto* value = as<ValueObject>(objectForKey(key));
    return value ? value->doubleValue() : absent;
}
bool Dictionary::getBool(std::string_view key, bool absent) const {
    auto* value = as<ValueObject>(objectForKey(key));
    return value ? value->boolValue() : absent;
}
Dictionary* Dictionary::getDictionary(std::string_view key) const { return as<Dictionary>(objectForKey(key)); }
Array* Dictionary::getArray(std::string_view key) const { return as<Array>(objectForKey(key)); }

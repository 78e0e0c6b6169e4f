#include "values.h"
#include "convert.h"
#include "log.h"
#include <algorithm>
#include <climits>

const char* DictKey::text() const {
    if (!isText()) logWarn("Should not call this function for integer dictionary");
    return data();
}

int ValueObject::intValue() const { return int(std::clamp<long long>(longValue(), INT_MIN, INT_MAX)); }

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
    if (object) m_objects.insert(m_objects.begin() + std::min(index, m_objects.size()), CCSafeObject<Ref>(object));
}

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

template <class T> static T* as(Ref* object) { return dynamic_cast<T*>(object); }

std::string Array::getString(size_t index) const { auto* v = as<ValueObject>(objectAtIndex(index)); return v ? v->getText() : ""; }
int Array::getInt(size_t index) const { auto* v = as<ValueObject>(objectAtIndex(index)); return v ? v->intValue() : 0; }
long long Array::getLong(size_t index) const { auto* v = as<ValueObject>(objectAtIndex(index)); return v ? v->longValue() : 0; }
double Array::getDouble(size_t index) const { auto* v = as<ValueObject>(objectAtIndex(index)); return v ? v->doubleValue() : 0; }
Dictionary* Array::getDictionary(size_t index) const { return as<Dictionary>(objectAtIndex(index)); }
Array* Array::getArray(size_t index) const { return as<Array>(objectAtIndex(index)); }

Dictionary::Dictionary(const Dictionary& other) : Ref(other), m_map(other.m_map) {
    for (auto& [key, object] : m_map) object->retain();
}

Dictionary& Dictionary::operator=(const Dictionary& other) {
    Dictionary copy(other);
    std::swap(m_map, copy.m_map);
    return *this;
}

Dictionary::~Dictionary() {
    for (auto& [key, object] : m_map) object->release();
}

void Dictionary::set(DictKey key, Ref* object) {
    Ref* old = nullptr;
    if (object) {
        object->retain();
        auto [entry, isNew] = m_map.insert({std::move(key), object});
        if (!isNew) old = std::exchange(entry->second, object);
    } else if (auto entry = m_map.find(key); entry != m_map.end()) {
        old = entry->second;
        m_map.erase(entry);
    }
    if (old) old->release();
}

void Dictionary::adoptObject(Ref* object, std::string_view key) {
    if (Ref* old = std::exchange(m_map[DictKey::borrowed(key)], object)) old->release();
}

void Dictionary::removeAllObjects() {
    Map old;
    std::swap(old, m_map);
    for (auto& [key, object] : old) object->release();
}

std::vector<std::string> Dictionary::allKeys() const {
    std::vector<std::string> keys;
    keys.reserve(count());
    for (auto& [key, object] : m_map) keys.push_back(key.isText() ? std::string(key.view()) : std::to_string(key.number()));
    return keys;
}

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

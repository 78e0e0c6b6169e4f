#pragma once
// Counted values, as they come from the server and travel with notifications.
// Numbers from the server arrive as texts, so every value answers as a text, a number and a bool. An absent key of a Dictionary
// reads as null, "", 0 or false.
#include "engine/base/contiguous_hash.h"
#include "engine/base/dict_key.h"
#include "engine/base/ref.h"
#include "engine/base/safe_object.h"
#include "engine/base/value_memory.h"

class ValueObject : public Ref {
public:
    virtual std::string getText() const = 0;
    virtual double doubleValue() const = 0;
    virtual long long longValue() const = 0;  // whole part; beyond the type's range: its end
    int intValue() const;                     // likewise
    virtual bool boolValue() const { return longValue() != 0; }
};

class String : public ValueObject, public valueMemory::User {
public:
    static String* create(std::string text) { return autoreleased(new String(std::move(text))); }
    static String* ofByte(uint8_t number);  // its digits; the same object each time, which never ends
    explicit String(std::string text = {}) : m_text(std::move(text)) {}
    String(const char* text, size_t length) : m_text(text, length) {}
    const char* getCString() const { return m_text.c_str(); }
    const std::string& str() const { return m_text; }
    std::string getText() const override { return m_text; }
    double doubleValue() const override;  // the leading decimal number, else 0
    long long longValue() const override;
    bool boolValue() const override;  // false only for "", "0" and "false"
    size_t length() const { return m_text.size(); }

private:
    const std::string m_text;
};

class Integer : public ValueObject {
public:
    static Integer* create(int value) { return autoreleased(new Integer(value)); }
    explicit Integer(int value = 0) : m_value(value) {}
    int getValue() const { return m_value; }
    std::string getText() const override { return std::to_string(m_value); }
    double doubleValue() const override { return m_value; }
    long long longValue() const override { return m_value; }

private:
    int m_value;
};

class Bool : public ValueObject {
public:
    static Bool* create(bool value) { return autoreleased(new Bool(value)); }
    explicit Bool(bool value = false) : m_value(value) {}
    bool getValue() const { return m_value; }
    std::string getText() const override { return m_value ? "1" : "0"; }
    double doubleValue() const override { return m_value; }
    long long longValue() const override { return m_value; }

private:
    bool m_value;
};

class Double : public ValueObject {
public:
    static Double* create(double value) { return autoreleased(new Double(value)); }
    explicit Double(double value = 0) : m_value(value) {}
    double getValue() const { return m_value; }
    std::string getText() const override;  // "%f"
    double doubleValue() const override { return m_value; }
    long long longValue() const override;

private:
    double m_value;
};

class Float : public Double {
public:
    static Float* create(float value) { return autoreleased(new Float(value)); }
    explicit Float(float value = 0) : Double(value) {}
    float getValue() const { return float(Double::getValue()); }
};

class Array : public Ref, public valueMemory::User {
public:
    static Array* create() { return autoreleased(new Array()); }
    static Array* create(std::initializer_list<Ref*> objects);

    size_t count() const { return m_objects.size(); }
    void reserve(size_t count) { m_objects.reserve(count); }
    Ref* objectAtIndex(size_t index) const { return index < m_objects.size() ? m_objects[index].get() : nullptr; }
    void addObject(Ref* object) {
        if (object) m_objects.emplace_back(object);
    }
    void adoptObject(Ref* object) { m_objects.push_back(CCSafeObject<Ref>::adopt(object)); }  // with the reference that `new` gave
    void insertObject(Ref* object, size_t index);
    void removeObject(Ref* object);
    void removeObjectAtIndex(size_t index);
    void removeAllObjects() { m_objects.clear(); }
    int indexOf(Ref* object) const;

    // Typed reads, as those of a Dictionary.
    std::string getString(size_t index) const;
    int getInt(size_t index) const;
    long long getLong(size_t index) const;
    double getDouble(size_t index) const;
    Dictionary* getDictionary(size_t index) const;
    Array* getArray(size_t index) const;

    auto begin() const { return m_objects.begin(); }  // of CCSafeObject<Ref>
    auto end() const { return m_objects.end(); }

private:
    std::vector<CCSafeObject<Ref>, valueMemory::Allocator<CCSafeObject<Ref>>> m_objects;
};

// Its keys lie in a hash map and its objects in an array, slot by slot. So the rows of a table can share one map.
class Dictionary : public Ref, public valueMemory::User {
public:
    static Dictionary* create() { return autoreleased(new Dictionary()); }
    Dictionary() = default;
    Dictionary(const Dictionary& other);
    // Has the keys of a row that has lost none, and for each an object, with the reference that `new` gave.
    Dictionary(Dictionary& row, Ref* const* objects);
    Dictionary& operator=(const Dictionary& other);
    ~Dictionary() override;

    size_t count() const { return m_keys ? m_keys->map.size() : 0; }
    bool has(std::string_view key) const { return objectForKey(key); }
    Ref* objectForKey(std::string_view key) const { return found(DictKey::borrowed(key)); }
    Ref* objectForKey(int key) const { return found(DictKey(key)); }
    void setObject(Ref* object, std::string_view key) { set(DictKey::borrowed(key), object); }  // null removes the key
    void setObject(Ref* object, int key) { set(DictKey(key), object); }
    void adoptObject(Ref* object, std::string_view key) { put(DictKey::borrowed(key), object); }  // with the reference that `new` gave
    void removeObjectForKey(std::string_view key) { set(DictKey::borrowed(key), nullptr); }
    void removeAllObjects();
    void reserve(size_t count);
    std::vector<std::string> allKeys() const;

    std::string getString(std::string_view key, const std::string& absent = {}) const;
    int getInt(std::string_view key, int absent = 0) const;
    long long getLong(std::string_view key, long long absent = 0) const;
    double getDouble(std::string_view key, double absent = 0) const;
    bool getBool(std::string_view key, bool absent = false) const;
    Dictionary* getDictionary(std::string_view key) const;  // null when absent or of another kind
    Array* getArray(std::string_view key) const;

    void set(std::string_view key, const std::string& text) { setObject(String::create(text), key); }
    void set(std::string_view key, const char* text) { setObject(String::create(text), key); }
    void set(std::string_view key, int number) { setObject(Integer::create(number), key); }
    void set(std::string_view key, bool value) { setObject(Bool::create(value), key); }
    void set(std::string_view key, double number) { setObject(Double::create(number), key); }

    // Walks in the order of insertion; a new entry takes the place of the last erased one. Entries may be removed meanwhile.
    struct Iterator {
        using iterator_category = std::input_iterator_tag;
        using value_type = std::pair<const DictKey&, Ref*>;
        using reference = const value_type;
        using pointer = void;
        using difference_type = ptrdiff_t;

        const Dictionary* dictionary;
        uint32_t slot;
        reference operator*() const { return {Map::const_iterator(slot, &dictionary->m_keys->map)->first, dictionary->m_objects[slot]}; }
        Iterator& operator++() { return *this = dictionary->from(slot + 1); }
        bool operator==(const Iterator&) const = default;
    };
    Iterator begin() const { return from(0); }
    Iterator end() const { return {this, kBehind}; }

private:
    static constexpr uint32_t kBehind = UINT32_MAX;
    struct Slot {};
    using Map = contiguous_hash<chash_map_config_t<DictKey, Slot, true, DictKey::hasher, std::equal_to<DictKey>,
                                                   valueMemory::Allocator<std::pair<const DictKey, Slot>>>>;
    struct Keys : Ref, valueMemory::User {
        Map map;
        bool shared = false;  // it never changes again: who gains or loses a key takes a copy
    };

    Iterator from(uint32_t slot) const {
        while (slot < m_objects.size() && !m_objects[slot]) ++slot;
        return {this, slot < m_objects.size() ? slot : kBehind};
    }
    size_t slotOf(const DictKey& key) const { return m_keys ? m_keys->map.find(key).offset() : 0; }  // absent: behind the last
    Ref* found(const DictKey& key) const {
        const size_t slot = slotOf(key);
        return slot < m_objects.size() ? m_objects[slot] : nullptr;
    }
    Map& ownKeys();
    void set(const DictKey& key, Ref* object);
    void put(const DictKey& key, Ref* object);
    void swap(Dictionary& other);

    CCSafeObject<Keys> m_keys;
    std::vector<Ref*, valueMemory::Allocator<Ref*>> m_objects;  // null where a key was erased
};

// A function kept as a value. It runs outside any node; its object argument can be replaced before each run.
class CallFunc : public Ref {
public:
    using Function = std::function<void(Ref*)>;
    static CallFunc* create(std::function<void()> function) {
        return autoreleased(new CallFunc([f = std::move(function)](Ref*) { f(); }));
    }
    static CallFunc* createWithObject(Function function, Ref* object = nullptr) {
        return autoreleased(new CallFunc(std::move(function), object));
    }
    template <class T> static CallFunc* create(T* target, void (T::*method)()) {  // retains the target
        CallFunc* call = create([target = CCSafeObject<T>(target), method] { (target->*method)(); });
        call->m_target = target;
        return call;
    }
    template <class T> static CallFunc* createWithObject(T* target, void (T::*method)(Ref*), Ref* object = nullptr) {
        CallFunc* call =
            createWithObject([target = CCSafeObject<T>(target), method](Ref* argument) { (target->*method)(argument); }, object);
        call->m_target = target;
        return call;
    }

    explicit CallFunc(Function function, Ref* object = nullptr) : m_function(std::move(function)), m_object(object) {}
    void setObject(Ref* object) { m_object = object; }
    const Ref* getTarget() const { return m_target; }  // whose member function runs; null: a free one
    void execute() {
        CCSafeObject<CallFunc> self(this);  // the function may drop its holder
        if (m_function) m_function(m_object);
    }

private:
    Function m_function;
    CCSafeObject<Ref> m_object;
    const Ref* m_target = nullptr;
};

#pragma once
// Values that say how they travel: the server tells a byte from a short. Whatever arrives is a text, a list, a dictionary, a CCByteArray
// or a CCEmptyObj.
#include "engine/base/values.h"

class CCEmptyObj : public Ref {
public:
    static CCEmptyObj* create() { return autoreleased(new CCEmptyObj); }
};

class CCByteArray : public Ref {
public:
    static CCByteArray* create(std::vector<uint8_t> bytes) { return autoreleased(new CCByteArray(std::move(bytes))); }
    explicit CCByteArray(std::vector<uint8_t> bytes) : bytes(std::move(bytes)) {}
    std::vector<uint8_t> bytes;
};

template <class T, class Tag> class WireNumber : public ValueObject {
public:
    static WireNumber* create(T value) { return autoreleased(new WireNumber(value)); }
    explicit WireNumber(T value = 0) : m_value(value) {}
    T getValue() const { return m_value; }
    std::string getText() const override { return std::to_string(m_value); }
    double doubleValue() const override { return double(m_value); }
    long long longValue() const override { return m_value; }

private:
    T m_value;
};
using CCByte = WireNumber<uint8_t, struct ByteTag>;
using CCShort = WireNumber<int16_t, struct ShortTag>;
using CCLong = WireNumber<int32_t, struct LongTag>;  // has 8 bytes on its way
using CCLongLong = WireNumber<long long, struct LongLongTag>;
using CCBoolean = Bool;

class CCIntegerArray : public Array {  // all elements travel as integers, without their types
public:
    static CCIntegerArray* create() { return autoreleased(new CCIntegerArray); }
};
class CCStringArray : public Array {
public:
    static CCStringArray* create() { return autoreleased(new CCStringArray); }
};
class CCIntArray : public Array {  // a collection of integers for the Java part's client; elsewhere a list like others
public:
    static CCIntArray* create() { return autoreleased(new CCIntArray); }
};

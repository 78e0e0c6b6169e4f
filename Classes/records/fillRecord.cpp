/*
 * Stores loosely typed server values in typed members, one storeValue() for each kind of member.
 * Numbers share storeNumber(), which reads the value or lets a converter make it, then fits it to
 * the member's range. A null or a value of another kind returns false and leaves the member
 * untouched, which is what lets partial replies update a record.
 */
#include "fillRecord.h"
#include "GlobalData.h"
#include "engine/base/convert.h"

// Cuts the fraction off rather than rounding: 1999 gives 1.
double wholeSeconds(const ValueObject& milliseconds) { return std::trunc(milliseconds.doubleValue() / 1000); }
double worldSeconds(const ValueObject& milliseconds) { return GlobalData::shared()->changeTime(wholeSeconds(milliseconds)); }
double notZero(const ValueObject& value) { return value.longValue() != 0; }
double isOne(const ValueObject& value) { return value.longValue() == 1; }

template <class T> static bool storeNumber(T& member, Ref* value, Convert convert) {
    auto* object = dynamic_cast<ValueObject*>(value);
    if (!object) return false;
    // Without a converter this stays in integers, since a double loses exactness beyond 2^53.
    if constexpr (std::is_same_v<T, long long>) member = convert ? saturated(convert(*object)) : object->longValue();
    else if constexpr (std::is_integral_v<T>) {
        long long number = convert               ? saturated(convert(*object))
                           : std::is_signed_v<T> ? object->longValue()
                                                 : saturated(object->doubleValue());
        // Limits before narrowing, as a plain cast would wrap: 3000000000 becomes 2147483647 in an
        // int, and -1 becomes 0 in an unsigned.
        member = T(std::clamp<long long>(number, std::numeric_limits<T>::min(), std::numeric_limits<T>::max()));
    } else member = T(convert ? convert(*object) : object->doubleValue());
    return true;
}

bool storeValue(int& member, Ref* value, Convert convert) { return storeNumber(member, value, convert); }
bool storeValue(unsigned& member, Ref* value, Convert convert) { return storeNumber(member, value, convert); }
bool storeValue(long long& member, Ref* value, Convert convert) { return storeNumber(member, value, convert); }
bool storeValue(float& member, Ref* value, Convert convert) { return storeNumber(member, value, convert); }
bool storeValue(double& member, Ref* value, Convert convert) { return storeNumber(member, value, convert); }

bool storeValue(bool& member, Ref* value, Convert convert) {
    auto* object = dynamic_cast<ValueObject*>(value);
    if (object) member = convert ? convert(*object) != 0 : object->boolValue();
    return object;
}

// Texts and containers take a converter only to share the signature; they ignore it.
bool storeValue(std::string& member, Ref* value, Convert) {
    auto* object = dynamic_cast<ValueObject*>(value);
    if (object) member = object->getText();
    return object;
}

// Keeps the very dictionary of the reply, not a copy, so later changes to it show in the record.
bool storeValue(CCSafeObject<Dictionary>& member, Ref* value, Convert) {
    auto* dict = dynamic_cast<Dictionary*>(value);
    if (dict) member = dict;
    return dict;
}

bool storeValue(CCSafeObject<Array>& member, Ref* value, Convert) {
    auto* array = dynamic_cast<Array*>(value);
    if (array) member = array;
    return array;
}

#pragma once
// A record is one table of fields and one call that fills it in place:
//     constexpr Field<QueueInfo> queueFields[] = {
//         SAME_NAMES(QueueInfo, uuid, type),
//         {"updateTime", &QueueInfo::finishTime, worldSeconds},
//     };
//     void QueueInfo::fill(const Dictionary& dict) { fillRecord(*this, queueFields, dict); }
// Replies are partial: a key that the dictionary lacks, or that holds another kind of value, leaves the member alone.
#include "Ext/sameNames.h"
#include "engine/base/values.h"
#include <span>
#include <variant>

// Makes a number of a server value; what is too large for the member stops at the end of its type.
using Convert = double (*)(const ValueObject& value);
double worldSeconds(const ValueObject& milliseconds);  // UTC milliseconds to world seconds; 0 or less: 0
double wholeSeconds(const ValueObject& milliseconds);
double notZero(const ValueObject& value);
double isOne(const ValueObject& value);

// Each answers whether the value was of a fitting kind.
bool storeValue(int& member, Ref* value, Convert convert = nullptr);
bool storeValue(unsigned& member, Ref* value, Convert convert = nullptr);
bool storeValue(long long& member, Ref* value, Convert convert = nullptr);
bool storeValue(float& member, Ref* value, Convert convert = nullptr);
bool storeValue(double& member, Ref* value, Convert convert = nullptr);
bool storeValue(bool& member, Ref* value, Convert convert = nullptr);
bool storeValue(std::string& member, Ref* value, Convert convert = nullptr);
bool storeValue(CCSafeObject<Dictionary>& member, Ref* value, Convert convert = nullptr);
bool storeValue(CCSafeObject<Array>& member, Ref* value, Convert convert = nullptr);

template <class T> using Member = std::variant<int T::*, unsigned T::*, long long T::*, float T::*, double T::*, bool T::*,
                                               std::string T::*, CCSafeObject<Dictionary> T::*, CCSafeObject<Array> T::*>;

template <class T> struct Field {
    const char* key;
    Member<T> member;
    Convert convert = nullptr;  // null: the member's own type decides
};

template <class T> bool storeField(T& record, const Field<T>& field, Ref* value) {
    return value && std::visit([&](auto member) { return storeValue(record.*member, value, field.convert); }, field.member);
}

template <class T, size_t N> void fillRecord(T& record, const Field<T> (&fields)[N], const Dictionary& dict) {
    for (auto& field : fields) storeField(record, field, dict.objectForKey(field.key));
}

// The dictionaries of an array; nothing for null, and elements of another kind are left out.
template <class F> void eachDictionary(const Ref* list, F&& visit) {
    if (auto* array = dynamic_cast<const Array*>(list))
        for (size_t i = 0; i < array->count(); ++i)
            if (Dictionary* dict = array->getDictionary(i)) visit(*dict);
}

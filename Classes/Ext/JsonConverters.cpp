/*
 * Converts between JSON text, Value trees and the game's reference-counted objects. JsonParser
 * stays within Value and rebuilds the tree through `changed`. The other readers share toObject and
 * differ in what they make of numbers and nulls. getObjJson goes the opposite way and recognises
 * the classes that getJsonObj creates, so the two must be changed together.
 */
#include "JsonConverters.h"
#include "DebugHelper.h"
#include "engine/base/convert.h"
#include "engine/host/files.h"
#include <climits>

using Kind = Value::Kind;

// Builds the same tree with each value that is no list or map changed by `change`; none: left out of `keepNone` is off.
template <class Change> static Value changed(const Value& value, bool keepNone, Change change) {
    if (value.kind() != Kind::list && value.kind() != Kind::map) return change(value);
    Value result = value.kind() == Kind::list ? Value::list() : Value::map();
    for (size_t i = 0; i < value.size(); ++i) {
        // In a list this moves later items up: [1,null,2] becomes [1,2].
        if (value[i].isNull() && !keepNone) continue;
        Value item = changed(value[i], keepNone, change);
        if (value.kind() == Kind::list) result.add(std::move(item));
        else result.set(value.keyAt(i), std::move(item));
    }
    return result;
}

Value JsonParser::jsonStr2Value(const std::string& text) {
    return changed(Value::parse(text), true, [](const Value& value) -> Value {
        if (value.kind() != Kind::integer && value.kind() != Kind::real) return value;
        double number = value.asDouble();
        // The range is tested first because converting a double outside it to int is undefined. So
        // 3.0 becomes the integer 3, while 3.5 and 3000000000 stay doubles.
        bool whole = number >= INT_MIN && number <= INT_MAX && std::abs(number - int(number)) <= 2.220446049250313e-16;
        return whole ? Value(int(number)) : Value(number);
    });
}

std::string JsonParser::value2JsonStr(const Value& value) {
    if (value.kind() != Kind::list && value.kind() != Kind::map) return "";
    return changed(value, false, [](const Value& item) { return item; }).toJson();
}

// `number` and `none` say what those become; null members are left out.
template <class Number, class None> static Ref* toObject(const Value& value, Number number, None none) {
    switch (value.kind()) {
        case Kind::none: return none();
        case Kind::boolean: return Bool::create(value.asBool());
        case Kind::integer:
        case Kind::real: return number(value.asDouble());
        case Kind::text: return String::create(value.asString());
        case Kind::list: {
            Array* array = Array::create();
            for (size_t i = 0; i < value.size(); ++i) array->addObject(toObject(value[i], number, none));
            return array;
        }
        case Kind::map: break;
    }
    Dictionary* dictionary = Dictionary::create();
    for (size_t i = 0; i < value.size(); ++i) dictionary->setObject(toObject(value[i], number, none), value.keyAt(i));
    return dictionary;
}

static Ref* null() { return CCNull::create(); }
static Ref* nothing() { return nullptr; }

Ref* CCJSONConverter::getJsonObj(const Value& value) {
    // CCNumber and CCNull are what getObjJson looks for; a plain Double would be dropped when
    // written back.
    return toObject(value, [](double number) -> Ref* { return CCNumber::create(number); }, null);
}
Ref* CCJSONConverter::getJsonObj_IOS(const Value& value) {
    // The format rounds, so 2.7 becomes "3".
    return toObject(value, [](double number) -> Ref* { return String::create(fmt::format("{:.0f}", number)); }, null);
}

CCJSONConverter* CCJSONConverter::sharedConverter() {
    static CCJSONConverter converter;
    return &converter;
}

Dictionary* CCJSONConverter::dictionaryFrom(const std::string& text) {
    Value value = Value::parse(text);
    // The cast relies on toObject returning a Dictionary for a map. Any other root, a list
    // included, is logged and gives an empty dictionary, so callers never get null.
    if (value.kind() == Kind::map) return static_cast<Dictionary*>(getJsonObj(value));
    printBackTraceTolog("CCJSONConverter:wrong json format");
    return Dictionary::create();
}

std::string CCJSONConverter::strFrom(Dictionary* dictionary) {
    if (!dictionary) printBackTraceTolog("CCJSONConverter:can not convert a null pointer");
    bool known = true;
    return dictionary ? getObjJson(dictionary, known).toJson() : "{}";
}

// `known` tells a real JSON null from an object that can't be written, as both return an empty
// Value. Containers are known even when members were dropped: a CCNull under "a" and a plain
// Double under "b" give {"a":null}.
Value CCJSONConverter::getObjJson(Ref* object, bool& known) {
    known = true;
    if (auto* dictionary = dynamic_cast<Dictionary*>(object)) {
        Value map = Value::map();
        for (auto& [key, member] : *dictionary) {
            bool good;
            Value value = getObjJson(member, good);
            // Numeric keys are written as text, 7 as "7", since JSON has no other keys.
            if (good) map.set(key.isText() ? std::string(key.view()) : std::to_string(key.number()), std::move(value));
        }
        return map;
    }
    if (auto* array = dynamic_cast<Array*>(object)) {
        Value list = Value::list();
        for (auto& member : *array) {
            bool good;
            Value value = getObjJson(member, good);
            if (good) list.add(std::move(value));
        }
        return list;
    }
    if (auto* text = dynamic_cast<String*>(object)) return text->str();
    if (auto* number = dynamic_cast<CCNumber*>(object)) return number->getValue();
    if (auto* value = dynamic_cast<Bool*>(object)) return value->getValue();
    known = dynamic_cast<CCNull*>(object);
    return {};
}

Ref* CCJson::JSONObjectWithString(const std::string& text) {
    // Single precision holds whole numbers exactly only up to 2^24: 16777217 becomes 16777216.
    return toObject(Value::parse(text), [](double number) -> Ref* { return Float::create(float(number)); }, nothing);
}

bool convertCCDictToFile(const std::string& path, Dictionary* dictionary) {
    return FileUtils::write(path, CCJSONConverter::sharedConverter()->strFrom(dictionary));
}

// False means that the file could not be read. Text that is no JSON object still returns true and
// adds nothing.
bool convertFileToCCDict(const std::string& path, Dictionary* dictionary) {
    const auto bytes = FileUtils::read(path);
    if (!bytes) return false;
    for (auto& [key, value] : *CCJSONConverter::sharedConverter()->dictionaryFrom({bytes->begin(), bytes->end()}))
        dictionary->setObject(value, key.view());
    return true;
}

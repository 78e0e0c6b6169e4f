#include "stateFile.h"
#include "Ext/net/wireValues.h"
#include "engine/base/log.h"
#include "engine/host/json.h"
#include <charconv>
#include <cmath>

namespace server {

Ref* toObject(const Value& value) {
    switch (value.kind()) {
        case Value::Kind::list: {
            Array* list = Array::create();
            for (size_t i = 0; i < value.size(); ++i) list->addObject(toObject(value[i]));
            return list;
        }
        case Value::Kind::map: {
            Dictionary* dictionary = Dictionary::create();
            for (size_t i = 0; i < value.size(); ++i) dictionary->setObject(toObject(value[i]), value.keyAt(i));
            return dictionary;
        }
        case Value::Kind::boolean: return Bool::create(value.asBool());
        case Value::Kind::integer: {
            const long long number = value.asLong();
            if (number == int(number)) return Integer::create(int(number));
            return CCLongLong::create(number);
        }
        case Value::Kind::real: return Double::create(value.asDouble());
        case Value::Kind::text: return String::create(value.asString());
        case Value::Kind::none: break;
    }
    return nullptr;
}

void writeText(std::string& json, std::string_view text) {
    json += '"';
    size_t written = 0;
    for (size_t i = 0; i < text.size(); ++i) {
        const char c = text[i];
        if (uint8_t(c) >= ' ' && c != '"' && c != '\\') continue;
        json.append(text, written, i - written);
        json += uint8_t(c) < ' ' ? fmt::format("\\u{:04x}", int(c)) : std::string{'\\', c};
        written = i + 1;
    }
    json.append(text, written);
    json += '"';
}

template <class Number> static std::string_view writeNumber(std::string& json, Number number) {
    char digits[32];
    const size_t before = json.size();
    json.append(digits, std::to_chars(digits, std::end(digits), number).ptr);
    return std::string_view(json).substr(before);
}

void writeReal(std::string& json, double number) {
    if (writeNumber(json, std::isfinite(number) ? number : 0).find_first_of(".e") == std::string::npos) json += ".0";
}

static void writeDictionary(std::string& json, const Dictionary& dictionary) {
    json += '{';
    for (auto& [key, entry] : dictionary) {
        if (!key.isText()) continue;
        if (json.back() != '{') json += ',';
        writeText(json, key.view());
        json += ':';
        writeObject(json, entry);
    }
    json += '}';
}

// Every turn writes the lords that it touches, twice. So the usual kinds are told by their very type, which is quicker than a cast.
void writeObject(std::string& json, const Ref* object) {
    const std::type_info* type = object ? &typeid(*object) : nullptr;
    if (type == &typeid(Integer)) writeNumber(json, static_cast<const Integer*>(object)->getValue());
    else if (type == &typeid(String)) writeText(json, static_cast<const String*>(object)->str());
    else if (auto* dictionary = dynamic_cast<const Dictionary*>(object)) writeDictionary(json, *dictionary);
    else if (auto* list = dynamic_cast<const Array*>(object)) {
        json += '[';
        for (auto& element : *list) {
            if (json.back() != '[') json += ',';
            writeObject(json, element);
        }
        json += ']';
    } else if (auto* text = dynamic_cast<const String*>(object)) writeText(json, text->str());
    else if (auto* truth = dynamic_cast<const Bool*>(object)) json += truth->getValue() ? "true" : "false";
    else if (auto* real = dynamic_cast<const Double*>(object)) writeReal(json, real->getValue());
    else if (auto* number = dynamic_cast<const ValueObject*>(object)) writeNumber(json, number->longValue());
    else json += "null";
}

Dictionary* readState(std::string_view json) {
    auto* state = dynamic_cast<Dictionary*>(toObject(Value::parse(json)));
    return state ? state : Dictionary::create();
}

std::string writeState(Dictionary& state) {
    std::string json;
    writeDictionary(json, state);
    return json;
}

}  // namespace server

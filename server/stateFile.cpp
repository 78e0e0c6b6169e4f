#include "stateFile.h"
#include "Ext/net/wireValues.h"
#include "engine/host/json.h"

namespace server {

static Ref* toObject(const Value& value) {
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

static Value toValue(Ref* object) {
    if (auto* list = dynamic_cast<Array*>(object)) {
        Value value = Value::list();
        for (auto& element : *list) value.add(toValue(element));
        return value;
    }
    if (auto* dictionary = dynamic_cast<Dictionary*>(object)) {
        Value value = Value::map();
        for (auto& [key, entry] : *dictionary)
            if (key.isText()) value.set(std::string(key.view()), toValue(entry));
        return value;
    }
    if (auto* text = dynamic_cast<String*>(object)) return text->str();
    if (auto* truth = dynamic_cast<Bool*>(object)) return truth->getValue();
    if (auto* real = dynamic_cast<Double*>(object)) return real->getValue();
    if (auto* number = dynamic_cast<ValueObject*>(object)) return number->longValue();
    return {};
}

Dictionary* readState(std::string_view json) {
    auto* state = dynamic_cast<Dictionary*>(toObject(Value::parse(json)));
    return state ? state : Dictionary::create();
}

std::string writeState(Dictionary& state) { return toValue(&state).toJson(); }

}  // namespace server

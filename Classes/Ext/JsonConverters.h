#pragma once
// JSON to and from the game's values.
#include "engine/base/values.h"
#include "engine/host/json.h"

// Records build their texts with it, and scripts read messages. Whole numbers of 32 bits are integers, all others doubles.
class JsonParser {
public:
    static Value jsonStr2Value(const std::string& text);
    static std::string value2JsonStr(const Value& value);  // "" for anything but a list or a map; nulls are left out
};

class CCNumber : public Double {
public:
    static CCNumber* create(double value) { return autoreleased(new CCNumber(value)); }
    using Double::Double;
};
class CCNull : public Ref {
public:
    static CCNull* create() { return autoreleased(new CCNull); }
};

class CCJSONConverter {
public:
    static CCJSONConverter* sharedConverter();
    Dictionary* dictionaryFrom(const std::string& text);  // empty when it is no object
    std::string strFrom(Dictionary* dictionary);          // dictionaries, arrays, texts, bools, CCNumber and CCNull; nothing else

    static Ref* getJsonObj(const Value& value);
    static Ref* getJsonObj_IOS(const Value& value);  // numbers become texts without decimals
    static Value getObjJson(Ref* object, bool& known);
};

// As the skeletons' reader sees it: numbers in single precision, no nulls.
class CCJson {
public:
    static Ref* JSONObjectWithString(const std::string& text);
};

// A dictionary as a JSON file, by its full path. Reading adds to what is there.
bool convertCCDictToFile(const std::string& path, Dictionary* dictionary);
bool convertFileToCCDict(const std::string& path, Dictionary* dictionary);

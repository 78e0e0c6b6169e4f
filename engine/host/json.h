#pragma once
// JSON with defaults: what is missing reads as null, "", 0 or false, at any depth. Deeper than 1000 levels is refused.
#include <memory>
#include <string>
#include <string_view>
#include <vector>

class Value {
public:
    enum class Kind { none, boolean, integer, real, text, list, map };
    Value() = default;
    Value(bool value);
    Value(int value);
    Value(long long value);
    Value(double value);
    Value(const char* value);
    Value(std::string value);
    static Value list();
    static Value map();
    static Value parse(std::string_view json,
                       std::string* fault = nullptr);  // none when damaged; what is wrong goes there, else to the log

    Kind kind() const { return m_kind; }
    bool isNull() const { return m_kind == Kind::none; }
    explicit operator bool() const { return !isNull(); }
    bool asBool(bool absent = false) const;
    int asInt(int absent = 0) const;
    long long asLong(long long absent = 0) const;
    double asDouble(double absent = 0) const;
    float asFloat(float absent = 0) const { return float(asDouble(absent)); }
    std::string asString(const std::string& absent = {}) const;  // numbers too

    size_t size() const;
    const Value& operator[](size_t index) const;
    const Value& operator[](std::string_view key) const;
    bool has(std::string_view key) const { return !(*this)[key].isNull(); }
    const std::string& keyAt(size_t index) const;  // of a map; walks are in the order of the text
    void set(std::string key, Value value);
    void add(Value value);
    std::string toJson() const;

private:
    struct Content;
    Kind m_kind = Kind::none;
    union {
        bool boolean;
        long long integer;
        double real;
    } m_number{};
    std::shared_ptr<Content> m_content;  // shared by copies until one is changed
};

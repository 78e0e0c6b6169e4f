/*
 * Holds a JSON value of changeable kind and turns it from text and back. A Value keeps its kind
 * and either a number or a shared Content; set and add clone that Content first when another Value
 * shares it. parse feeds the reader's events to Builder, which stacks the open lists and maps and
 * hands each finished one to its parent. toJson goes the other way, through the recursive write. A
 * lookup that misses answers with the one null object of nothing(), so reads can be chained
 * without checks.
 */
#include "json.h"
#include "engine/base/convert.h"
#include "engine/base/log.h"
#include "engine/base/utf8.h"
#include <climits>
// Has to stand before the rapidjson headers, as it switches on their overloads for std::string.
#define RAPIDJSON_HAS_STDSTRING 1
#include <rapidjson/error/en.h>
#include <rapidjson/reader.h>
#include <rapidjson/stringbuffer.h>
#include <rapidjson/writer.h>

// What texts, lists and maps share between copies. In a map keys[i] names items[i], so both must
// grow together; append sees to that.
struct Value::Content {
    std::string text;
    std::vector<Value> items;
    std::vector<std::string> keys;                      // of a map, beside its items
    std::map<std::string, size_t, std::less<>> places;  // only once there are many keys; sorted, for whoever sends them may choose them

    static constexpr size_t kMany = 12;
    // Gives the key's place, or keys.size() when it isn't there. operator[] turns that index into
    // nothing(), and set takes it as the sign to append.
    size_t find(std::string_view key) const {
        if (!places.empty()) {
            auto place = places.find(key);
            return place == places.end() ? keys.size() : place->second;
        }
        return std::find(keys.begin(), keys.end(), key) - keys.begin();
    }
    // The key must be new. Up to 11 keys are searched one by one; the 12th builds places for 0 to
    // 11, and the 13th is entered as 12 before keys grows.
    void append(std::string key, Value value) {
        if (!places.empty()) places[key] = keys.size();
        keys.push_back(std::move(key));
        items.push_back(std::move(value));
        if (keys.size() == kMany)
            for (size_t i = 0; i < kMany; ++i) places[keys[i]] = i;
    }
};

// Bounds the recursion of write as well, and that of destroying a parsed tree; both use stack for
// each level.
static constexpr int kDepth = 1000;

Value::Value(bool value) : m_kind(Kind::boolean) { m_number.boolean = value; }
Value::Value(int value) : m_kind(Kind::integer) { m_number.integer = value; }
Value::Value(long long value) : m_kind(Kind::integer) { m_number.integer = value; }
Value::Value(double value) : m_kind(Kind::real) { m_number.real = value; }
// Without this overload a literal would become a bool, a conversion the language prefers to the
// one through std::string. Null becomes an empty text.
Value::Value(const char* value) : Value(std::string(value ? value : "")) {}
Value::Value(std::string value) : m_kind(Kind::text), m_content(std::make_shared<Content>()) { m_content->text = std::move(value); }

Value Value::list() {
    Value value;
    value.m_kind = Kind::list;
    value.m_content = std::make_shared<Content>();
    return value;
}

Value Value::map() {
    Value value = list();
    value.m_kind = Kind::map;
    return value;
}

// Reads the union member that m_kind names, as the other readers do. Null, lists and maps give
// absent; a text is converted and doesn't fall back to it.
bool Value::asBool(bool absent) const {
    switch (m_kind) {
        case Kind::boolean: return m_number.boolean;
        case Kind::integer: return m_number.integer != 0;
        case Kind::real: return m_number.real != 0;
        case Kind::text: return toBool(m_content->text);
        default: return absent;
    }
}

// Clamped, not cut: 3000000000 gives 2147483647.
int Value::asInt(int absent) const { return int(std::clamp<long long>(asLong(absent), INT_MIN, INT_MAX)); }

long long Value::asLong(long long absent) const {
    switch (m_kind) {
        case Kind::boolean: return m_number.boolean;
        case Kind::integer: return m_number.integer;
        case Kind::real: return saturated(m_number.real);
        case Kind::text: return toLong(m_content->text);
        default: return absent;
    }
}

double Value::asDouble(double absent) const {
    switch (m_kind) {
        case Kind::boolean: return m_number.boolean;
        case Kind::integer: return double(m_number.integer);
        case Kind::real: return m_number.real;
        case Kind::text: return toDouble(m_content->text);
        default: return absent;
    }
}

std::string Value::asString(const std::string& absent) const {
    switch (m_kind) {
        case Kind::boolean: return m_number.boolean ? "1" : "0";
        case Kind::integer: return std::to_string(m_number.integer);
        case Kind::real: return fmt::format("{}", m_number.real);
        case Kind::text: return m_content->text;
        default: return absent;
    }
}

size_t Value::size() const { return m_content ? m_content->items.size() : 0; }

// One object at one address, never destroyed, so references to it last through the program's end.
// Builder::seen knows a missing key by this address, which a stored null doesn't have.
static const Value& nothing() {
    static const Value* value = new Value;
    return *value;
}

// The reference leads into the items, so don't keep it over a set or add.
const Value& Value::operator[](size_t index) const { return index < size() ? m_content->items[index] : nothing(); }

const Value& Value::operator[](std::string_view key) const { return m_kind == Kind::map ? (*this)[m_content->find(key)] : nothing(); }

const std::string& Value::keyAt(size_t index) const {
    static const std::string* none = new std::string;
    return m_kind == Kind::map && index < size() ? m_content->keys[index] : *none;
}

void Value::set(std::string key, Value value) {
    // A value of another kind, null included, loses what it held and becomes a map.
    if (m_kind != Kind::map) *this = map();
    // Other owners keep the old content. The clone is one level deep, since nested values go on
    // sharing theirs.
    if (m_content.use_count() > 1) m_content = std::make_shared<Content>(*m_content);
    size_t place = m_content->find(key);
    if (place < size()) m_content->items[place] = std::move(value);
    else m_content->append(std::move(key), std::move(value));
}

void Value::add(Value value) {
    if (m_kind != Kind::list) *this = list();
    // This also lets a list be added to itself: the argument shares the content, so the count is 2
    // and the clone prevents a cycle.
    if (m_content.use_count() > 1) m_content = std::make_shared<Content>(*m_content);
    m_content->items.push_back(std::move(value));
}

namespace {
// Puts the tree together from the reader's events. The reader doesn't recurse, so depth costs no stack.
struct Builder : rapidjson::BaseReaderHandler<rapidjson::UTF8<>, Builder> {
    // A list or map that isn't closed yet, and the name that its next value will get. In a list
    // the name stays empty.
    struct Level {
        Value value;
        std::string key;
    };
    std::vector<Level> open;
    Value root;

    bool put(Value value) {
        if (open.empty()) {
            root = std::move(value);
            return true;
        }
        Level& level = open.back();
        // A name that comes twice: the first one stays.
        if (level.value.kind() == Value::Kind::list) level.value.add(std::move(value));
        else if (seen(level)) return true;
        else level.value.set(std::move(level.key), std::move(value));
        return true;
    }
    // Compares addresses instead of asking isNull: in {"a":null,"a":1} the first "a" counts as
    // there and stays null.
    static bool seen(const Level& level) {
        const Value& there = level.value[level.key];
        return &there != &nothing();
    }
    bool begin(Value value) {
        // The 1000th level still opens, the 1001st doesn't. False makes the reader stop with an
        // error, so parse gives null.
        if (open.size() == kDepth) return false;
        open.push_back({std::move(value), {}});
        return true;
    }
    bool end() {
        // Moved out first, as pop_back destroys the level. put then finds the parent on top, or
        // sets root when none is left.
        Value done = std::move(open.back().value);
        open.pop_back();
        return put(std::move(done));
    }

    bool Null() { return put({}); }
    bool Bool(bool value) { return put(value); }
    bool Int(int value) { return put(value); }
    bool Uint(unsigned value) { return put(static_cast<long long>(value)); }
    bool Int64(int64_t value) { return put(static_cast<long long>(value)); }
    // Above 9223372036854775807 the number becomes a real and may lose its last digits.
    bool Uint64(uint64_t value) { return value <= LLONG_MAX ? put(static_cast<long long>(value)) : put(double(value)); }
    bool Double(double value) { return put(value); }
    bool String(const char* text, rapidjson::SizeType size, bool) { return put(std::string(text, size)); }
    bool Key(const char* text, rapidjson::SizeType size, bool) {
        // The name waits here while a nested value is built above it: in {"a":{"b":1}} "a" is used
        // only when the inner map is closed.
        open.back().key.assign(text, size);
        return true;
    }
    bool StartObject() { return begin(Value::map()); }
    bool EndObject(rapidjson::SizeType) { return end(); }
    bool StartArray() { return begin(Value::list()); }
    bool EndArray(rapidjson::SizeType) { return end(); }
};
}

Value Value::parse(std::string_view json, std::string* fault) {
    if (json.starts_with("\xEF\xBB\xBF")) json.remove_prefix(3);
    if (json.empty()) return {};  // an empty answer is no damage
    // The view may lack the terminating zero up to which StringStream reads.
    std::string text(json);
    rapidjson::StringStream stream(text.c_str());
    rapidjson::Reader reader;
    Builder builder;
    auto result = reader.Parse < rapidjson::kParseIterativeFlag | rapidjson::kParseFullPrecisionFlag > (stream, builder);
    // The reader takes a zero byte for the end, so the position is compared too, or text behind
    // such a byte would be lost unnoticed. Blanks after the root are consumed and do no harm.
    if (!result.IsError() && stream.Tell() == text.size()) return std::move(builder.root);
    std::string what = fmt::format("damaged JSON at byte {}: {}",
                                   stream.Tell(),
                                   result.IsError() ? rapidjson::GetParseError_En(result.Code()) : "more text after its end");
    if (fault) *fault = what;
    else logWarn("{}", what);
    return {};
}

namespace {
using Writer = rapidjson::Writer<rapidjson::StringBuffer>;

void writeText(Writer& writer, const std::string& text) {
    writer.String(toUtf8(toUtf32(text)));
}  // broken characters would break the reader

// The root has depth 0. Values down to depth 1000 are written and deeper ones become null, so the
// text stays well formed.
void write(Writer& writer, const Value& value, int depth) {
    if (depth > kDepth) {
        writer.Null();
        return;
    }
    switch (value.kind()) {
        case Value::Kind::none: writer.Null(); break;
        case Value::Kind::boolean: writer.Bool(value.asBool()); break;
        case Value::Kind::integer: writer.Int64(value.asLong()); break;
        // JSON has no infinity or NaN, so these become null. Whole numbers under 1e15 fit both
        // types exactly, so the cast changes no digit; parse gives them back as integer, not real.
        case Value::Kind::real: {
            double number = value.asDouble();
            if (!std::isfinite(number)) writer.Null();
            else if (std::abs(number) < 1e15 && number == std::trunc(number))
                writer.Int64(int64_t(number));  // "3", not "3.0": readers of whole numbers stumble
            else writer.Double(number);
            break;
        }
        case Value::Kind::text: writeText(writer, value.asString()); break;
        case Value::Kind::list:
            writer.StartArray();
            for (size_t i = 0; i < value.size(); ++i) write(writer, value[i], depth + 1);
            writer.EndArray();
            break;
        case Value::Kind::map:
            writer.StartObject();
            for (size_t i = 0; i < value.size(); ++i) {
                writeText(writer, value.keyAt(i));
                write(writer, value[i], depth + 1);
            }
            writer.EndObject();
            break;
    }
}
}

std::string Value::toJson() const {
    rapidjson::StringBuffer buffer;
    Writer writer(buffer);
    write(writer, *this, 0);
    return {buffer.GetString(), buffer.GetSize()};
}

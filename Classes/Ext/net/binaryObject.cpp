/*
 * Turns dictionaries of lists, texts and numbers into tagged bytes and back, with an enciphered
 * form on top. The writing half appends to one growing buffer and picks each type byte from the
 * value's dynamic type; the reading half walks the bytes once with a cursor and picks a function
 * by that byte. Both recurse through value() and hold nesting to the same depth. Writing cuts what
 * is too much and goes on, whereas reading gives up: the first damage raises a flag, the loops
 * stop, and half-built objects are released on the way out until the caller gets null.
 */
#include "binaryObject.h"
#include "Ext/ciphers.h"
#include "Ext/serviceSettings.h"
#include "Packet.h"
#include "engine/base/log.h"
#include <bit>
#include <charconv>
#include <cstring>
#include <optional>
#include <typeinfo>

bool g_is_force_merge;

namespace {
// The numbers are the wire's type bytes and also index Reader::readers, so the order is fixed.
// kList and kObject come last because the reader's depth check covers everything from kList on.
enum Type : uint8_t {
    kNull,
    kBool,
    kByte,
    kShort,
    kInt,
    kLong,
    kFloat,
    kDouble,
    kText,
    kBools,
    kBytes,
    kShorts,
    kInts,
    kLongs,
    kFloats,
    kDoubles,
    kTexts,
    kList,
    kObject
};

constexpr int kDeepest = 64;
// Entry counts travel as int16_t and key lengths as uint16_t, which is where 32,767 and 65,535
// come from.
constexpr size_t kMostEntries = 32767, kLongestText = 32768, kLongestKey = 65535;
constexpr size_t kLargeMessage = 16 * 1024;  // from here on its values fill several blocks

// To the wire's order of bytes, or back.
template <class T> T turned(T value) {
    static_assert(std::endian::native == std::endian::little);
    // Swaps in 64 bits, then shifts the wanted bytes down: uint16_t 0x1234 becomes
    // 0x3412000000000000, and 48 bits lower 0x3412.
    return T(__builtin_bswap64(uint64_t(value)) >> (64 - 8 * sizeof value));
}

// --- writing

class Writer {
public:
    void object(const Dictionary& dictionary);
    std::vector<uint8_t> take() {
        m_bytes.resize(m_used);
        return std::move(m_bytes);
    }

private:
    // Returns the place for size new bytes. The pointer holds only until the next call, which may
    // move the buffer. The spare room grows with the buffer up to 16 KB: asking for the first 3
    // bytes makes it 259 long.
    uint8_t* room(size_t size) {
        if (m_used + size > m_bytes.size()) [[unlikely]]
            m_bytes.resize(m_used + size + std::min<size_t>(m_used + 256, 16 * 1024));
        m_used += size;
        return m_bytes.data() + m_used - size;
    }
    template <class T> void number(T value) { number(room(sizeof value), value); }
    template <class T> static void number(uint8_t* to, T value) {
        value = turned(value);
        std::memcpy(to, &value, sizeof value);
    }
    void raw(const void* data, size_t size) {
        if (size) std::memcpy(room(size), data, size);
    }
    template <class T> void typed(Type type, T value) {
        uint8_t* to = room(1 + sizeof value);
        *to = type;
        number(to + 1, value);
    }
    // The length has 16 bits, so callers must pass at most 65,535 bytes; each of them checks or
    // cuts first.
    void shortText(std::string_view text) {
        uint8_t* to = room(2 + text.size());
        number(to, uint16_t(text.size()));
        std::memcpy(to + 2, text.data(), text.size());
    }
    void blob(const void* data, size_t size) {
        typed(kBytes, int32_t(size));
        raw(data, size);
    }
    void text(const std::string& text) {
        // 32,768 bytes still go as text; one more and they go as kBytes, which the reader gives
        // back as a CCByteArray.
        if (text.size() > kLongestText) return blob(text.data(), text.size());
        *room(1) = kText;
        shortText(text);
    }
    // Returns how many entries the caller must then write: for 40,000 it announces 32,767 and
    // returns the same.
    size_t count(Type type, size_t entries) {
        if (entries > kMostEntries) logWarn("binary object: {} entries, cut to {}", entries, kMostEntries);
        typed(type, int16_t(std::min(entries, kMostEntries)));
        return std::min(entries, kMostEntries);
    }
    void list(const Array& array);
    void value(Ref* value);
    void otherValue(Ref* value);

    std::vector<uint8_t> m_bytes;
    size_t m_used = 0;
    int m_depth = 1;
    bool m_isCut = false;
};

void Writer::object(const Dictionary& dictionary) {
    // An offset, not a pointer, since the buffer may move while the entries are written.
    const size_t start = m_used;
    // The count is a placeholder, as it isn't known yet how many entries will be left out below.
    typed(kObject, int16_t(0));
    size_t written = 0;
    for (auto& [key, object] : dictionary) {
        if (!key.isText() || key.length() > kLongestKey) {
            logWarn("binary object: an entry without a text key is left out");
            continue;
        }
        if (written == kMostEntries) {
            logWarn("binary object: more than {} entries, cut", kMostEntries);
            break;
        }
        ++written;
        shortText(key.view());
        value(object);
    }
    number(m_bytes.data() + start + 1, int16_t(written));
}

void Writer::list(const Array& array) {
    const size_t entries = count(kList, array.count());
    for (size_t i = 0; i < entries; ++i) value(array.objectAtIndex(i));
}

void Writer::value(Ref* object) {
    if (!object) {
        *room(1) = kNull;
        return;
    }
    // Nearly everything is one of these. Only addresses are compared, as comparing types compares their names.
    const std::type_info* type = &typeid(*object);
    // A subclass, or a type whose type_info lies at another address, matches none of these and
    // goes on to otherValue, which tries dynamic_cast.
    if (type == &typeid(String)) return text(static_cast<String*>(object)->str());
    if (type == &typeid(Integer)) return typed(kInt, int32_t(static_cast<Integer*>(object)->getValue()));
    if (type == &typeid(CCLongLong)) return typed(kLong, int64_t(static_cast<CCLongLong*>(object)->getValue()));
    if (type == &typeid(Bool)) return typed(kBool, uint8_t(static_cast<Bool*>(object)->getValue()));
    if (type == &typeid(Double)) return typed(kDouble, std::bit_cast<uint64_t>(static_cast<Double*>(object)->getValue()));
    // A list that holds itself would go on for ever.
    if (m_depth == kDeepest || m_used > SNCHelper::LongestBody) {
        // Logged once per Writer. kNull takes the value's place, so counts that are already
        // written stay true.
        if (!std::exchange(m_isCut, true)) logWarn("binary object: nested too deeply, or too long, cut");
        *room(1) = kNull;
        return;
    }
    // The top object stands at depth 1 without passing here, so the 64 levels include it.
    ++m_depth;
    if (type == &typeid(Dictionary)) this->object(*static_cast<Dictionary*>(object));
    else if (type == &typeid(Array)) list(*static_cast<Array*>(object));
    else otherValue(object);
    --m_depth;
}

void Writer::otherValue(Ref* object) {
    const auto as = [&]<class T>(T*) { return dynamic_cast<T*>(object); };
    if (auto* v = as((String*)nullptr)) return text(v->str());
    if (auto* v = as((CCShort*)nullptr)) return typed(kShort, v->getValue());
    if (auto* v = as((Integer*)nullptr)) return typed(kInt, int32_t(v->getValue()));
    if (auto* v = as((CCStringArray*)nullptr)) {
        const size_t entries = count(kTexts, v->count());
        for (size_t i = 0; i < entries; ++i) shortText(v->getString(i).substr(0, kLongestKey));
        return;
    }
    if (auto* v = as((CCIntegerArray*)nullptr)) {
        const size_t entries = count(kInts, v->count());
        for (size_t i = 0; i < entries; ++i) number(int32_t(v->getInt(i)));
        return;
    }
    if (auto* v = as((Bool*)nullptr)) return typed(kBool, uint8_t(v->getValue()));
    if (auto* v = as((CCLong*)nullptr)) return typed(kLong, int64_t(v->getValue()));
    if (auto* v = as((CCLongLong*)nullptr)) return typed(kLong, int64_t(v->getValue()));
    if (auto* v = as((CCByte*)nullptr)) return typed(kByte, v->getValue());
    if (auto* v = as((Float*)nullptr)) return typed(kFloat, std::bit_cast<uint32_t>(v->getValue()));
    if (auto* v = as((Double*)nullptr)) return typed(kDouble, std::bit_cast<uint64_t>(v->getValue()));
    if (auto* v = as((Array*)nullptr)) return list(*v);
    if (auto* v = as((Dictionary*)nullptr)) return this->object(*v);
    // A type that isn't known here becomes null, so its key or its place in a list remains.
    if (auto* v = as((CCByteArray*)nullptr)) return blob(v->bytes.data(), v->bytes.size());
    *room(1) = kNull;
}

// --- reading

// Its functions answer objects with the reference that `new` gave, or null when the bytes are damaged.
class Reader {
public:
    // Keeps views into the bytes, so these must outlive the reader. Messages under 1,024 bytes get
    // 7 slots for earlier rows, others 509.
    explicit Reader(std::span<const uint8_t> bytes)
        : m_at(bytes.data()), m_end(bytes.data() + bytes.size()), m_rows(bytes.size() < 1024 ? 7 : 509) {}
    Dictionary* top() { return number<uint8_t>() == kObject ? static_cast<Dictionary*>(object()) : nullptr; }

private:
    using Read = Ref* (Reader::*)();

    // Past the end everything reads as 0; the value that it belongs to is dropped.
    bool has(size_t size) {
        // Compares with what is left instead of adding to m_at, as a damaged length could carry
        // the pointer past the end.
        if (size_t(m_end - m_at) >= size) return true;
        m_at = m_end;
        m_damaged = true;
        return false;
    }
    template <class T> T number() {
        if (!has(sizeof(T))) return 0;
        T value;
        std::memcpy(&value, std::exchange(m_at, m_at + sizeof value), sizeof value);
        return turned(value);
    }
    std::string_view textView() {
        const size_t size = number<uint16_t>();
        if (!has(size)) return "";
        m_at += size;
        return {reinterpret_cast<const char*>(m_at) - size, size};
    }
    int count() {
        const int16_t entries = number<int16_t>();
        if (entries < 0) m_damaged = true;
        return entries;
    }
    // A few bytes may claim many entries, but each takes at least one.
    size_t roomFor(int entries) const { return size_t(std::clamp<ptrdiff_t>(entries, 0, m_end - m_at)); }
    // Releases what was built if damage showed up meanwhile, so callers get a whole object or
    // null. The object itself mustn't be null.
    Ref* sound(Ref* object) {
        if (!m_damaged) return object;
        object->release();
        return nullptr;
    }

    Ref* empty() { return new CCEmptyObj; }
    Ref* truth() { return String::ofByte(number<uint8_t>() == 1); }
    template <class T> Ref* integer() {
        const T value = number<T>();
        // Levels, counts and switches: half of all values.
        if (std::in_range<uint8_t>(value)) return String::ofByte(uint8_t(value));
        // The longest, -9223372036854775808, takes 20.
        char digits[24];
        return new String(digits, size_t(std::to_chars(digits, std::end(digits), value).ptr - digits));
    }
    template <class T, class Bits> Ref* real() {
        // The largest double has 309 digits before the point; with sign, point and six decimals
        // that makes 317. 1.5 becomes 1.500000.
        char digits[320];
        const double value = std::bit_cast<T>(number<Bits>());
        return new String(digits, size_t(std::to_chars(digits, std::end(digits), value, std::chars_format::fixed, 6).ptr - digits));
    }
    Ref* text() {
        const std::string_view text = textView();
        return new String(text.data(), text.size());
    }
    Ref* bytes() {
        const int32_t size = number<int32_t>();
        if (size < 0 || !has(size)) return nullptr;
        m_at += size;
        return new CCByteArray({m_at - size, m_at});
    }
    // Serves the typed lists and kList alike. Typed lists carry no type byte per element, so read
    // is the element's own function; for kList it is value(), which reads that byte first.
    template <class List, Read read> Ref* list() {
        List* list = new List;
        const int entries = count();
        list->reserve(roomFor(entries));
        for (int left = entries; left > 0 && !m_damaged; --left) {
            if (Ref* element = (this->*read)()) list->adoptObject(element);
            else m_damaged = true;
        }
        return sound(list);
    }
    // m_keys and m_entries are stacks shared by all levels. A nested object pushes above its own
    // first and shrinks them again before its entry is pushed here, so what lies from first on
    // belongs to this level.
    Ref* object() {
        const size_t first = m_keys.size();
        size_t signature = 0;
        for (int left = count(); left > 0 && !m_damaged; --left) {
            const std::string_view key = textView();
            if (Ref* entry = value()) {
                m_keys.emplace_back(key.data(), key.size());
                m_entries.push_back(entry);
                // Mixes length, first and last byte of each key. A lone key "id" gives 2 << 16 |
                // 105 << 8 | 100 = 158052, slot 6 of 7. Different sets of keys may share a slot;
                // hasKeys then tells them apart.
                signature = signature * 33 + (key.empty() ? 0 : key.size() << 16 | uint8_t(key.front()) << 8 | uint8_t(key.back()));
            } else {
                m_damaged = true;
            }
        }
        // Made even when damaged, so that the dictionary takes over the entries and sound() can
        // release them with it.
        Dictionary* dictionary =
            dictionaryOf(std::span(m_keys).subspan(first), m_entries.data() + first, m_rows[signature % m_rows.size()]);
        m_keys.resize(first);
        m_entries.resize(first);
        return sound(dictionary);
    }
    static bool hasKeys(const Dictionary& row, std::span<const std::string_view> keys) {
        // Equal counts keep wanted within the keys. The order must match too, since a row made
        // from an earlier one gets its entries by position.
        if (row.count() != keys.size()) return false;
        const std::string_view* wanted = keys.data();
        for (auto& [key, entry] : row)
            if (key.view() != *wanted++) return false;
        return true;
    }
    // Most dictionaries are rows of a table, and share the keys of an earlier one.
    static Dictionary* dictionaryOf(std::span<const std::string_view> keys, Ref* const* entries, CCSafeObject<Dictionary>& earlier) {
        if (earlier && hasKeys(*earlier, keys)) return new Dictionary(*earlier, entries);
        Dictionary* dictionary = new Dictionary;
        dictionary->reserve(keys.size());
        for (size_t i = 0; i < keys.size(); ++i) dictionary->adoptObject(entries[i], keys[i]);
        earlier = dictionary;
        return dictionary;
    }
    Ref* value() {
        const uint8_t type = number<uint8_t>();
        Ref* object = type == kInt ? integer<int32_t>() : type == kText ? text() : otherValue(type);
        // A value cut off by the end of the bytes was still made, from zeros, and is dropped here.
        return object && m_damaged ? sound(object) : object;
    }
    Ref* otherValue(uint8_t type) {
        // Refuses unknown type bytes, and lists or objects below level 64. value() passes the null
        // on, and the list or object around it sets m_damaged.
        if (type >= std::size(readers) || (type >= kList && m_depth == kDeepest)) return nullptr;
        ++m_depth;
        const Read read = readers[type];
        Ref* object = (this->*read)();
        --m_depth;
        return object;
    }

    static const Read readers[19];
    const uint8_t *m_at, *m_end;
    int m_depth = 1;
    bool m_damaged = false;
    std::vector<std::string_view> m_keys;  // of the dictionaries that are being read, the innermost last
    std::vector<Ref*> m_entries;
    std::vector<CCSafeObject<Dictionary>> m_rows;  // the last one made for each signature of keys
};

// Must follow the order of Type, as the type byte is the index. Among the list entries only kInts
// and kTexts make classes of their own; the others become an Array.
const Reader::Read Reader::readers[19] = {
    // by type
    &Reader::empty,
    &Reader::truth,
    &Reader::integer<uint8_t>,
    &Reader::integer<int16_t>,
    &Reader::integer<int32_t>,
    &Reader::integer<int64_t>,
    &Reader::real<float, uint32_t>,
    &Reader::real<double, uint64_t>,
    &Reader::text,
    &Reader::list<Array, &Reader::truth>,
    &Reader::bytes,
    &Reader::list<Array, &Reader::integer<int16_t>>,
    &Reader::list<CCIntegerArray, &Reader::integer<int32_t>>,
    &Reader::list<Array, &Reader::integer<int64_t>>,
    &Reader::list<Array, &Reader::real<float, uint32_t>>,
    &Reader::list<Array, &Reader::real<double, uint64_t>>,
    &Reader::list<CCStringArray, &Reader::text>,
    &Reader::list<Array, &Reader::value>,
    &Reader::object,
};

std::string keyOr(const std::string& key) { return key.empty() ? service::text("codecKey") : key; }
}

std::vector<uint8_t> writeObject(const Dictionary& dictionary) {
    Writer writer;
    writer.object(dictionary);
    return writer.take();
}

CCSafeObject<Dictionary> readObject(std::span<const uint8_t> bytes) {
    // Declared ahead of the read and gone only after it, so a large message's values are all made
    // while the batch is open.
    std::optional<valueMemory::Batch> batch;
    if (bytes.size() >= kLargeMessage) batch.emplace();
    return CCSafeObject<Dictionary>::adopt(Reader(bytes).top());
}

std::vector<uint8_t> writeSecretObject(const Dictionary& dictionary, Packing packing, const std::string& key) {
    const std::vector<uint8_t> plain = writeObject(dictionary);
    std::vector<uint8_t> secret;
    (packing == Packing::zlib ? aes_encode_buf_with_compress : aes_encode_buf)(plain.data(), plain.size(), keyOr(key), secret);
    return secret;
}

CCSafeObject<Dictionary> readSecretObject(std::span<const uint8_t> bytes, Packing packing, const std::string& key, size_t longest) {
    std::vector<uint8_t> plain;
    const bool readable = packing == Packing::zlib ? aes_decode_buf_with_uncompress(bytes.data(), bytes.size(), keyOr(key), plain, longest)
                                                   : aes_decode_buf(bytes.data(), bytes.size(), keyOr(key), plain);
    // Bytes that can't be deciphered, or give nothing, are read as they came: so plain objects get
    // through, and anything else must pass the reader's checks.
    return readObject(readable && !plain.empty() ? std::span<const uint8_t>(plain) : bytes);
}

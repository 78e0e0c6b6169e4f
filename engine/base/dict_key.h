#pragma once
// The key of a Dictionary, held by value: short texts lie inside, longer ones in an array of their own.
#include <cstdint>
#include <cstring>
#include <string_view>

struct DictKey {
    enum Kind : uint32_t { kInt = 0, kUnsigned = 1, kText = 2, kBorrowedText = 3 };
    static constexpr size_t kInlineLength = 31;

    DictKey(const char* text) : DictKey(std::string_view(text ? text : "")) {}
    DictKey(std::string_view text) : m_kind(kText), m_length(uint32_t(text.size())) { copyText(text.data()); }
    DictKey(const std::string& text) : DictKey(std::string_view(text)) {}
    explicit DictKey(int32_t number) : m_kind(kInt), m_length(sizeof number) { std::memcpy(m_room, &number, sizeof number); }
    DictKey(const DictKey& other) : m_kind(other.m_kind == kBorrowedText ? uint32_t(kText) : other.m_kind), m_length(other.m_length) {
        if (other.m_kind == kBorrowedText || m_length > kInlineLength) copyText(other.pointer());
        else std::memcpy(m_room, other.m_room, sizeof m_room);
    }
    DictKey(DictKey&& other) noexcept : m_kind(other.m_kind), m_length(other.m_length) {
        std::memcpy(m_room, other.m_room, sizeof m_room);
        other.m_length = 0;
        other.m_kind = kInt;
    }
    DictKey& operator=(const DictKey&) = delete;
    ~DictKey() {
        if (m_kind == kText && m_length > kInlineLength) delete[] pointer();
    }

    // For look-ups: points to the caller's text instead of copying it.
    static DictKey borrowed(std::string_view text) {
        DictKey key(0);
        key.m_kind = kBorrowedText;
        key.m_length = uint32_t(text.size());
        const char* begin = text.data();
        std::memcpy(key.m_room, &begin, sizeof begin);
        return key;
    }

    bool isText() const { return m_kind >= kText; }
    uint32_t length() const { return m_length; }
    const char* data() const { return m_kind == kBorrowedText || (m_kind == kText && m_length > kInlineLength) ? pointer() : m_room; }
    const char* text() const;                                     // an integer key is logged and answers its bytes
    std::string_view view() const { return {data(), m_length}; }  // a text key's text
    int32_t number() const {
        int32_t value = 0;
        if (!isText()) std::memcpy(&value, m_room, sizeof value);
        return value;
    }
    bool operator==(const DictKey& other) const { return m_length == other.m_length && std::memcmp(data(), other.data(), m_length) == 0; }

    struct hasher {
        // The low half of 64-bit FNV-1a.
        uint32_t operator()(const DictKey& key) const {
            uint32_t hash = 0x84222325;
            const char* bytes = key.data();
            for (uint32_t i = 0; i < key.length(); ++i) hash = (hash ^ uint8_t(bytes[i])) * 0x1b3;
            return hash;
        }
    };

private:
    void copyText(const char* text) {
        char* room = m_room;
        if (m_length > kInlineLength) {
            room = new char[m_length + 1];
            std::memcpy(m_room, &room, sizeof room);
        }
        if (m_length) std::memcpy(room, text, m_length);
        room[m_length] = 0;
    }
    char* pointer() const {
        char* p;
        std::memcpy(&p, m_room, sizeof p);
        return p;
    }

    uint32_t m_kind, m_length;  // no bit fields: writing those in parts stalls the processor, and a map's entry has the room anyway
    char m_room[kInlineLength + 1] = {};
};

#pragma once
// The one hash map for keyed data. Entries lie in slots of two arrays; walks follow the slots, so they yield the order of
// insertion, except that a new entry takes the place of the last erased one. Features and the wire format rely on that order.
// Mapped pointers are not retained: whoever owns the map does that.
#include <cmath>
#include <cstdint>
#include <cstring>
#include <functional>
#include <memory>
#include <stdexcept>
#include <string>
#include <tuple>

uint32_t get_prime_(uint32_t n);  // the first bucket count that is not below n

template <class Key, class Mapped, bool Unique, class Hasher = std::hash<Key>, class Equal = std::equal_to<Key>,
          class Allocator = std::allocator<std::pair<const Key, Mapped>>>
struct chash_map_config_t {
    using key_type = Key;
    using mapped_type = Mapped;
    using value_type = std::pair<const Key, Mapped>;
    using hasher = Hasher;
    using key_equal = Equal;
    using allocator_type = Allocator;
    static constexpr bool unique_keys = Unique;
};

template <class Config> class contiguous_hash {
public:
    using key_type = typename Config::key_type;
    using mapped_type = typename Config::mapped_type;
    using value_type = typename Config::value_type;

private:
    static constexpr uint32_t kEmpty = 0xFFFFFFFF;

    struct node_t {
        uint32_t hash;  // bit 31 cleared; kEmpty: erased. Slots from used_count on are never looked at
        int32_t next, prev;
    };
    struct root_t {
        uint32_t bucket_count = 0, capacity = 0, used_count = 0, free_count = 0;
        int32_t free_head = -1;
        float max_load_factor = 1.0f;
        int32_t* buckets = nullptr;
        node_t* nodes = nullptr;
        value_type* values = nullptr;
    };

    template <class Map, class Pair> class basic_iterator {
    public:
        using iterator_category = std::forward_iterator_tag;
        using value_type = Pair;
        using difference_type = ptrdiff_t;
        using pointer = Pair*;
        using reference = Pair&;

        basic_iterator() = default;
        basic_iterator(uint32_t offset, Map* map) : m_offset(offset), m_map(map) {}
        template <class M, class P> basic_iterator(const basic_iterator<M, P>& other) : m_offset(other.offset()), m_map(other.map()) {}

        Pair& operator*() const { return m_map->m_root.values[m_offset]; }
        Pair* operator->() const { return &**this; }
        basic_iterator& operator++() {
            m_offset = m_map->advance_next_(m_offset + 1);
            return *this;
        }
        basic_iterator operator++(int) {
            auto old = *this;
            ++*this;
            return old;
        }
        bool operator==(const basic_iterator& other) const { return m_offset == other.m_offset && m_map == other.m_map; }
        uint32_t offset() const { return m_offset; }
        Map* map() const { return m_map; }

    private:
        uint32_t m_offset = 0;
        Map* m_map = nullptr;
    };

public:
    using iterator = basic_iterator<contiguous_hash, value_type>;
    using const_iterator = basic_iterator<const contiguous_hash, const value_type>;

    // Walks the entries of one key.
    class local_iterator {
    public:
        local_iterator(int32_t offset, contiguous_hash* map) : m_offset(offset), m_map(map) {}
        value_type& operator*() const { return m_map->m_root.values[m_offset]; }
        value_type* operator->() const { return &**this; }
        local_iterator& operator++() {
            m_offset = m_map->m_root.nodes[m_offset].next;
            return *this;
        }
        bool operator==(const local_iterator& other) const { return m_offset == other.m_offset; }
        int32_t offset() const { return m_offset; }

    private:
        int32_t m_offset;
        contiguous_hash* m_map;
    };

    contiguous_hash() = default;
    contiguous_hash(const contiguous_hash& other) { copy_all_(other.m_root); }
    contiguous_hash(contiguous_hash&& other) noexcept { std::swap(m_root, other.m_root); }
    contiguous_hash& operator=(const contiguous_hash& other) {
        if (this != &other) {
            dealloc_all_();
            m_root = root_t();
            copy_all_(other.m_root);
        }
        return *this;
    }
    contiguous_hash& operator=(contiguous_hash&& other) noexcept {
        if (this != &other) std::swap(m_root, other.m_root);
        return *this;
    }
    ~contiguous_hash() { dealloc_all_(); }

    size_t size() const { return m_root.used_count - m_root.free_count; }
    bool empty() const { return size() == 0; }
    uint32_t bucket_count() const { return m_root.bucket_count; }
    uint32_t capacity() const { return m_root.capacity; }

    iterator begin() { return {advance_next_(0), this}; }
    iterator end() { return {m_root.used_count, this}; }
    const_iterator begin() const { return {advance_next_(0), this}; }
    const_iterator end() const { return {m_root.used_count, this}; }

    iterator find(const key_type& key) { return {m_root.used_count == 0 ? 0 : find_value_(key), this}; }
    const_iterator find(const key_type& key) const { return {m_root.used_count == 0 ? 0 : find_value_(key), this}; }
    bool contains(const key_type& key) const { return find(key) != end(); }

    mapped_type& at(const key_type& key) {
        iterator found = find(key);
        if (found == end()) throw std::out_of_range("contiguous_hash out of range");
        return found->second;
    }
    const mapped_type& at(const key_type& key) const { return const_cast<contiguous_hash*>(this)->at(key); }

    // Adds a default value for a missing key; the reference doesn't survive the next insertion.
    mapped_type& operator[](const key_type& key)
        requires Config::unique_keys
    {
        return find_or_add(key)->second;
    }
    iterator find_or_add(const key_type& key)
        requires Config::unique_keys
    {
        const uint32_t hash = hash_(key);
        if (m_root.used_count != 0) {
            uint32_t found = find_value_(key, hash);
            if (found != m_root.used_count) return {found, this};
        }
        check_grow_();
        return {insert_new_(hash, key, mapped_type()), this};
    }

    std::pair<iterator, bool> insert(value_type value) {
        check_grow_();
        return insert_value_uncheck_(std::move(value));
    }

    size_t erase(const key_type& key)
        requires Config::unique_keys
    {
        if (m_root.used_count == 0) return 0;
        uint32_t found = find_value_(key);
        if (found == m_root.used_count) return 0;
        remove_offset_(found);
        return 1;
    }
    void erase(iterator at) { remove_offset_(at.offset()); }  // no other entry moves, so a walk can go on
    void erase(local_iterator at) { remove_offset_(at.offset()); }

    std::pair<local_iterator, local_iterator> equal_range(const key_type& key)
        requires(!Config::unique_keys)
    {
        if (m_root.used_count == 0) return {{-1, this}, {-1, this}};
        uint32_t first = find_value_(key);
        if (first == m_root.used_count) return {{-1, this}, {-1, this}};
        int32_t last = m_root.nodes[first].next;
        while (last != -1 && holds_(last, m_root.nodes[first].hash, key)) last = m_root.nodes[last].next;
        return {{int32_t(first), this}, {last, this}};
    }

    void clear_all_() {
        destroy_values_();
        if (m_root.bucket_count) std::memset(m_root.buckets, 0xFF, sizeof(int32_t) * m_root.bucket_count);
        m_root.used_count = m_root.free_count = 0;
        m_root.free_head = -1;
    }
    void clear() { clear_all_(); }

    void reserve(uint32_t count) {
        if (count > m_root.bucket_count) rehash_(count);
        // Not rounded up: who knows the number needs no more.
        if (count > m_root.capacity) move_to_(count);
    }

private:
    static uint32_t hash_(const key_type& key) { return uint32_t(typename Config::hasher()(key)) & 0x7FFFFFFF; }
    bool holds_(int32_t slot, uint32_t hash, const key_type& key) const {
        return m_root.nodes[slot].hash == hash && typename Config::key_equal()(m_root.values[slot].first, key);
    }

    uint32_t find_value_(const key_type& key) const { return find_value_(key, hash_(key)); }
    uint32_t find_value_(const key_type& key, uint32_t hash) const {
        for (int32_t slot = m_root.buckets[hash % m_root.bucket_count]; slot != -1; slot = m_root.nodes[slot].next)
            if (holds_(slot, hash, key)) return slot;
        return m_root.used_count;
    }

    uint32_t advance_next_(uint32_t slot) const {
        while (slot < m_root.used_count && m_root.nodes[slot].hash == kEmpty) ++slot;
        return slot;
    }

    std::pair<iterator, bool> insert_value_uncheck_(value_type&& value) {
        uint32_t hash = hash_(value.first);
        if constexpr (Config::unique_keys) {
            if (m_root.used_count != 0) {
                uint32_t found = find_value_(value.first, hash);
                if (found != m_root.used_count) return {{found, this}, false};
            }
            return {{insert_new_(hash, std::move(value)), this}, true};
        } else {
            int32_t first = m_root.buckets[hash % m_root.bucket_count];
            while (first != -1 && !holds_(first, hash, value.first)) first = m_root.nodes[first].next;
            if (first == -1) return {{insert_new_(hash, std::move(value)), this}, true};
            // Equal keys stay neighbours: right behind the first of them.
            uint32_t slot = take_slot_(std::move(value));
            node_t& node = m_root.nodes[slot];
            node = {hash, m_root.nodes[first].next, first};
            if (node.next != -1) m_root.nodes[node.next].prev = slot;
            m_root.nodes[first].next = slot;
            return {{slot, this}, true};
        }
    }

    template <class... Parts> uint32_t insert_new_(uint32_t hash, Parts&&... parts) {
        uint32_t slot = take_slot_(std::forward<Parts>(parts)...);
        m_root.nodes[slot].hash = hash;
        link_first_(slot);
        return slot;
    }

    template <class... Parts> uint32_t take_slot_(Parts&&... parts) {
        uint32_t slot = m_root.free_head == -1 ? m_root.used_count : uint32_t(m_root.free_head);
        new (&m_root.values[slot]) value_type(std::forward<Parts>(parts)...);  // first: it may throw
        if (m_root.free_head == -1) {
            ++m_root.used_count;
        } else {
            m_root.free_head = m_root.nodes[slot].next;
            --m_root.free_count;
        }
        return slot;
    }

    void link_first_(uint32_t slot) {
        node_t& node = m_root.nodes[slot];
        int32_t& head = m_root.buckets[node.hash % m_root.bucket_count];
        node.next = head;
        node.prev = -1;
        if (head != -1) m_root.nodes[head].prev = slot;
        head = slot;
    }

    void remove_offset_(uint32_t slot) {
        node_t& node = m_root.nodes[slot];
        if (node.prev != -1) m_root.nodes[node.prev].next = node.next;
        else m_root.buckets[node.hash % m_root.bucket_count] = node.next;
        if (node.next != -1) m_root.nodes[node.next].prev = node.prev;
        node.next = m_root.free_head;
        node.hash = kEmpty;
        m_root.free_head = slot;
        ++m_root.free_count;
        m_root.values[slot].~value_type();
    }

    void check_grow_() {
        uint32_t need = m_root.used_count - m_root.free_count + 1;
        if (float(need) > float(m_root.bucket_count) * m_root.max_load_factor) {
            if (m_root.bucket_count >= 0xFFFFFFFE) throw std::length_error("contiguous_hash too long");
            rehash_(uint32_t(std::ceil(float(m_root.bucket_count) * 2)));
        }
        if (m_root.capacity < need) {
            if (m_root.capacity == 0xFFFFFFFE) throw std::length_error("contiguous_hash too long");
            realloc_(uint32_t(std::ceil(std::max(float(m_root.capacity) * 2, float(m_root.bucket_count) * m_root.max_load_factor))));
        }
    }

    void rehash_(uint32_t count) {
        count = get_prime_(count);
        if (count > 0xFFFFFFFD) count = 0xFFFFFFFE;
        if (count > 0x3FFFFFFF) throw std::bad_alloc();
        auto* buckets = AllocOf<int32_t>().allocate(count);
        std::memset(buckets, 0xFF, sizeof(int32_t) * count);
        int32_t* old = m_root.buckets;
        uint32_t oldCount = m_root.bucket_count;
        m_root.buckets = buckets;
        m_root.bucket_count = count;
        if constexpr (Config::unique_keys) {
            for (uint32_t slot = 0; slot < m_root.used_count; ++slot)
                if (m_root.nodes[slot].hash != kEmpty) link_first_(slot);
        } else {
            for (uint32_t bucket = 0; bucket < oldCount; ++bucket)
                for (int32_t slot = old[bucket]; slot != -1;) {
                    int32_t next = m_root.nodes[slot].next;
                    link_first_(slot);
                    slot = next;
                }
        }
        if (old) AllocOf<int32_t>().deallocate(old, oldCount);
    }

    void realloc_(uint32_t count) {
        uint64_t bytes = uint64_t(count) * sizeof(value_type);
        if (bytes <= 256) bytes = (bytes + 8 + 15) / 16 * 16;
        else if (bytes <= 4096) bytes = (bytes + 255) / 256 * 256;
        else bytes = (bytes + 4095) / 4096 * 4096;
        move_to_(uint32_t(std::min<uint64_t>(bytes / sizeof(value_type), 0xFFFFFFFE)));
    }

    // Both arrays are one piece of memory, the nodes behind the values. Its size, in values:
    static size_t room_for_(uint32_t capacity) {
        return capacity + (capacity * sizeof(node_t) + sizeof(value_type) - 1) / sizeof(value_type);
    }

    void move_to_(uint32_t capacity) {
        static_assert(alignof(value_type) >= alignof(node_t));
        auto* values = Alloc().allocate(room_for_(capacity));
        auto* nodes = reinterpret_cast<node_t*>(values + capacity);
        for (uint32_t slot = 0; slot < m_root.used_count; ++slot) {
            nodes[slot] = m_root.nodes[slot];
            if (nodes[slot].hash == kEmpty) continue;
            new (&values[slot])
                value_type(std::move(const_cast<key_type&>(m_root.values[slot].first)), std::move(m_root.values[slot].second));
            m_root.values[slot].~value_type();
        }
        if (m_root.capacity) Alloc().deallocate(m_root.values, room_for_(m_root.capacity));
        m_root.nodes = nodes;
        m_root.values = values;
        m_root.capacity = capacity;
    }

    void copy_all_(const root_t& source) {
        m_root.max_load_factor = source.max_load_factor;
        uint32_t count = source.used_count - source.free_count;
        if (count == 0) return;
        rehash_(count);
        realloc_(count);
        for (uint32_t slot = 0; slot < source.used_count; ++slot)
            if (source.nodes[slot].hash != kEmpty) insert_new_(source.nodes[slot].hash, source.values[slot]);
    }

    void destroy_values_() {
        for (uint32_t slot = 0; slot < m_root.used_count; ++slot)
            if (m_root.nodes[slot].hash != kEmpty) m_root.values[slot].~value_type();
    }

    void dealloc_all_() {
        destroy_values_();
        if (m_root.buckets) AllocOf<int32_t>().deallocate(m_root.buckets, m_root.bucket_count);
        if (m_root.capacity) Alloc().deallocate(m_root.values, room_for_(m_root.capacity));
    }

    using Alloc = typename Config::allocator_type;
    template <class T> using AllocOf = typename std::allocator_traits<Alloc>::template rebind_alloc<T>;
    root_t m_root;
};

// The usual case: one entry a key.
template <class Key, class Mapped, class Hasher = std::hash<Key>>
using ordered_hash = contiguous_hash<chash_map_config_t<Key, Mapped, true, Hasher>>;

#pragma once
// Memory for texts, lists and dictionaries. As a rule each piece comes from the heap. A large message makes tens of thousands at once,
// which mostly end together: while a Batch lives, its thread cuts them from blocks, and a block goes with its last piece, on any thread.
#include <cstddef>

namespace valueMemory {
void* allocate(size_t size);  // aligned as a pointer is
void release(void* piece) noexcept;
// Empty blocks wait for the next message, as fresh memory costs more than decoding does. Once a frame, this hands a few back.
void shrink();
size_t blockCount();  // in use or waiting

class Batch {
public:
    Batch();
    Batch(const Batch&) = delete;
    ~Batch();
};

// A base for classes, and an allocator for their containers.
struct User {
    static void* operator new(size_t size) { return allocate(size); }
    static void operator delete(void* piece) noexcept { release(piece); }
};
template <class T> struct Allocator {
    static_assert(alignof(T) <= alignof(void*));
    using value_type = T;
    Allocator() = default;
    template <class U> Allocator(const Allocator<U>&) {}
    bool operator==(const Allocator&) const = default;
    T* allocate(size_t count) { return static_cast<T*>(valueMemory::allocate(count * sizeof(T))); }
    void deallocate(T* piece, size_t) noexcept { release(piece); }
};
}

#pragma once
// An allocator for vectors whose new elements nobody fills with zeroes first: whoever calls `resize` writes all of them.
#include <cstdlib>
#include <new>
#include <utility>

template <class T> struct Unfilled {
    using value_type = T;
    Unfilled() = default;
    template <class U> Unfilled(const Unfilled<U>&) {}
    bool operator==(const Unfilled&) const = default;
    T* allocate(size_t count) {
        if (void* memory = std::malloc(count * sizeof(T))) return static_cast<T*>(memory);
        throw std::bad_alloc();
    }
    void deallocate(T* memory, size_t) noexcept { std::free(memory); }
    template <class U, class... Args> void construct(U* place, Args&&... args) {
        if constexpr (sizeof...(Args) > 0) new (place) U(std::forward<Args>(args)...);
    }
};

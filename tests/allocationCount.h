#pragma once
// Counts how often this thread asks for memory; for one source file of a program. It listens at the C library: the game's library calls
// its own `new` directly, past any other. Sanitizers listen there themselves, so nothing is counted under them.
#include <cstdlib>

static thread_local size_t allocations;

#if __has_feature(address_sanitizer) || __has_feature(thread_sanitizer)
constexpr bool kCountsAllocations = false;
#else
constexpr bool kCountsAllocations = true;
extern "C" {
void* __libc_malloc(size_t size);
void* __libc_calloc(size_t count, size_t size);
void* malloc(size_t size) noexcept {
    ++allocations;
    return __libc_malloc(size);
}
void* calloc(size_t count, size_t size) noexcept {
    ++allocations;
    return __libc_calloc(count, size);
}
}
#endif

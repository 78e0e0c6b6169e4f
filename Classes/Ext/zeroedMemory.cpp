// Fresh memory is filled with zeroes in the whole process, so that a member that somebody forgot starts the same way on every phone.
// Members still get first values: nobody may build on this.
#include <cstdlib>
#include <cstring>
#include <new>

// The sanitizers bring their own `new` and `delete`, and must see both.
#if !__has_feature(address_sanitizer) && !__has_feature(thread_sanitizer)

// The C library keeps small freed pieces at hand for malloc, but not for calloc, which takes several times as long. So the compiler may
// not make a calloc of the two calls.
[[clang::no_builtin("malloc")]] static void* allocate(std::size_t size) {
    constexpr std::size_t kSmall = 1024;
    if (size > kSmall) return std::calloc(1, size);
    void* memory = std::malloc(size);
    return memory ? std::memset(memory, 0, size) : nullptr;
}

static void* zeroed(std::size_t size) {
    for (;;) {
        if (void* memory = allocate(size ? size : 1)) return memory;
        if (auto handler = std::get_new_handler()) handler();
        else throw std::bad_alloc();
    }
}

void* operator new(std::size_t size) { return zeroed(size); }
void* operator new[](std::size_t size) { return zeroed(size); }
void operator delete(void* memory) noexcept { std::free(memory); }
void operator delete[](void* memory) noexcept { std::free(memory); }
void operator delete(void* memory, std::size_t) noexcept { std::free(memory); }
void operator delete[](void* memory, std::size_t) noexcept { std::free(memory); }

#endif

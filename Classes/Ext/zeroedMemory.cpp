// Fresh memory is filled with zeroes in the whole process, so that a member that somebody forgot starts the same way on every phone.
// Members still get first values: nobody may build on this.
#include <cstdlib>
#include <new>

static void* zeroed(std::size_t size) {
    for (;;) {
        if (void* memory = std::calloc(1, size ? size : 1)) return memory;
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

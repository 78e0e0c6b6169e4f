// Compiled as far optimised as the release is: the compiler must not take fresh memory for undefined and leave out what reads it.
#include "tests/test.h"
#include <cstring>

#if !__has_feature(address_sanitizer) && !__has_feature(thread_sanitizer)  // they fill it with something else, to find who reads it
namespace {
struct Forgetful {
    Forgetful() {}
    virtual ~Forgetful() = default;
    int number;
    void* pointer;
    double size;
};
struct Heir : Forgetful {
    Heir() : sum(number + (pointer ? 1 : 0)) {}  // reads what its base forgot
    int sum;
};

[[gnu::noinline]] bool isEmpty(const Forgetful& object) { return object.number == 0 && !object.pointer && object.size == 0; }
[[gnu::noinline]] bool isEmpty(std::span<const int> numbers) { return std::ranges::count(numbers, 0) == std::ssize(numbers); }

// So that the next pieces aren't fresh from the system, which gives zeroes anyway.
[[gnu::noinline]] void soilMemory() {
    std::vector<void*> pieces;
    for (size_t size = 8; size < 4096; size += 8) {
        pieces.push_back(std::malloc(size));
        std::memset(pieces.back(), 0xAA, size);
    }
    for (void* piece : pieces) std::free(piece);
}
}

TEST_CASE("a member that somebody forgot reads as 0") {
    soilMemory();
    SUBCASE("elsewhere") {
        const std::unique_ptr<Forgetful> object(new Forgetful);
        CHECK(isEmpty(*object));
    }
    SUBCASE("where it was made") {
        const std::unique_ptr<Forgetful> object(new Forgetful);
        CHECK(object->number == 0);
        CHECK(!object->pointer);
        CHECK(object->size == 0);
    }
    SUBCASE("in the constructor") { CHECK(std::make_unique<Heir>()->sum == 0); }
    SUBCASE("in a list") {
        const std::unique_ptr<int[]> numbers(new int[200]);
        CHECK(isEmpty({numbers.get(), 200}));  // elsewhere: one that is only read where it was made needs no memory
    }
}
#endif

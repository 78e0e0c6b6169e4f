// Optimised as a release is: the compiler must not take fresh memory for undefined, as it may for the `new` of others.
#include <doctest/doctest.h>
#include <algorithm>
#include <cstring>
#include <memory>

namespace {
struct Base {
    virtual ~Base() = default;
    int forgotten;
    double* pointer;
};
struct Derived : Base {
    Derived() : set(3) {}
    int set;
    char name[16];
};

// What is freed here is handed out again below.
void dirtyMemory() {
    for (size_t size = 8; size < 256; size += 8) std::free(std::memset(std::malloc(size), 0xaa, size));
}
}

#if !__has_feature(address_sanitizer) && !__has_feature(thread_sanitizer)
TEST_CASE("a member that no constructor sets begins as zero") {
    dirtyMemory();
    std::unique_ptr<Base> base(new Base);
    CHECK((base->forgotten == 0 && !base->pointer));
    auto derived = std::make_shared<Derived>();
    CHECK((derived->forgotten == 0 && derived->set == 3 && derived->name[7] == 0));
    std::unique_ptr<int[]> numbers(new int[20]);
    CHECK(std::count(numbers.get(), numbers.get() + 20, 0) == 20);
}
#endif

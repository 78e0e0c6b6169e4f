#define DOCTEST_CONFIG_IMPLEMENT
#include "engine/base/ref.h"
#include <doctest/doctest.h>
#include <filesystem>

[[maybe_unused]] static const size_t objectsAtStart = liveObjects::count();  // which starts the counting

int main(int count, char** words) {
    setenv("LC_ALL", "C.UTF-8", 1);  // a Java machine would write 0,1 in German
    // SOURCE_DIR and BUILD_DIR lead through the working folder. The program is ROOT/build/tests/NAME.
    std::filesystem::current_path(std::filesystem::read_symlink("/proc/self/exe").parent_path() / "../..");
    return doctest::Context(count, words).run();
}

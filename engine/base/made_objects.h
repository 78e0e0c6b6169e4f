#pragma once
#include <cstddef>

// The counted objects that a thread has made while it watched, and that still live: so a script answers for what native code makes for
// it. Elsewhere nothing is slower for that.
namespace madeObjects {
void watch(bool on);
size_t count();
}

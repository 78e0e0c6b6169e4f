#define DOCTEST_CONFIG_IMPLEMENT_WITH_MAIN
#include "engine/base/ref.h"
#include <doctest/doctest.h>

[[maybe_unused]] static const size_t objectsAtStart = liveObjects::count();  // which starts the counting

#include "test.h"
TEST_CASE("x"){}

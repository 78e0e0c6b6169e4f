#pragma once
#include <cstddef>

size_t processMemory();  // bytes that the machine holds for this process now

#pragma once
// What every test starts from.
#include "engine/pch.h"
#include <doctest/doctest.h>

#pragma once
#include <string>
#include <vector>

// A line for each label of the open windows that a player can't read as it was meant: it leaves its box, its list or the screen, or
// still has a "{0}".
std::vector<std::string> labelFaults();

#pragma once
#include <string>
#include <vector>

// A line for each thing in the open windows that isn't as it was meant: a label that leaves its box, its list or the screen or still has
// a "{0}", a button or field that lies on another one or beside the window's plate.
std::vector<std::string> windowFaults();

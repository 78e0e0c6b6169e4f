#pragma once
// Stands in for the Java part's chat and mail module, without its screens: on a thread of its own it fetches what it is told of, and
// keeps the lines. The driver's `module` speaks for its player.
#include <string>
#include <vector>

void provideChatModule();
// "lines", or one of the module's calls with its arguments. Answers what is to be printed, or "error: ...".
std::string useChatModule(const std::vector<std::string>& words);

#pragma once
// What the driver's `server WORD ...` does: the rows that features add to the server's rules, and a few words about the kingdom itself.
#include <string>
#include <vector>

// The answer; throws a Failure. `text` is the words as they were written.
std::string runServerWord(const std::vector<std::string>& words, const std::string& text);
std::string serverWordsHelp();

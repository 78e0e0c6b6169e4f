#pragma once
// A question of the phone's own screens. The game draws it over all else, for the desktop's message boxes aren't to be had everywhere.
#include <functional>
#include <string>
#include <vector>

// `then` hears which answer was tapped; the back key gives the last one.
void askOverGame(const std::string& text, const std::vector<std::string>& answers, std::function<void(int answer)> then);

#pragma once
// A question of the phone's own screens. The game draws it over all else, for the desktop's message boxes aren't to be had everywhere.
#include "engine/fwd.h"
#include <functional>
#include <string>
#include <vector>

// `then` hears which answer was tapped; the back key gives the last one. `field` stands above the answers.
void askOverGame(const std::string& text, const std::vector<std::string>& answers, std::function<void(int answer)> then,
                 Node* field = nullptr);

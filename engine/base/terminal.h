#pragma once
// Texts come from outside too, and a terminal obeys some characters: they rename its window, or move its cursor over earlier lines.
#include <string>
#include <string_view>

std::string forTerminal(std::string_view text);  // with "?" for each of them; line ends and tabs stay
std::string inOneLine(std::string text);         // line ends as "\n", so that no text looks like a further answer

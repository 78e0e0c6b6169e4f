#pragma once
// What using a skill of the lord does to the records, whatever has become of the window that sent it.
#include <string>

class Dictionary;

void applySkillResult(const std::string& skill, const Dictionary& reply);

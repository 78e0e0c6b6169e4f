#pragma once
// What using a skill of the lord does to the records, whatever has become of the window that sent it.
#include <string>

class Dictionary;

bool applySkillResult(const std::string& skill, const Dictionary& reply);  // true: the player has been told what it brought

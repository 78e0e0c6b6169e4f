#pragma once
#include <string>

// How windows, mails and messages call a lord or an alliance: "(TAG)Name"; without a tag, by the name alone.
std::string nameWithTag(const std::string& name, const std::string& tag);

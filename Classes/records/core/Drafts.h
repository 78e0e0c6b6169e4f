#pragma once
// What the player has begun to write. It waits for him through a new login, until somebody else plays.
#include "records/data.h"

struct Drafts {
    std::string writer;
    std::map<std::string, std::string> texts;  // by place
    std::string returned;                      // the last that was sent and not confirmed: it may have been heard
    int sentAt = 0;                            // UTC seconds
};

std::string& draftOf(const std::string& place);
void returnDraft(const std::string& place, const std::string& text, int sentAt);  // refused, or never answered
void hearOwnWords(const std::string& words, int time);                            // as the server tells them

#pragma once
// What the player has begun to write. It waits for him through a new login, until somebody else plays.
#include "records/data.h"

struct Drafts {
    std::string writer;
    std::map<std::string, std::string> texts;  // by place
};

inline std::string& draftOf(const std::string& place) {
    Drafts& drafts = GlobalData::state<Drafts>();
    if (drafts.writer != player().uid) drafts = {player().uid, {}};
    return drafts.texts[place];
}

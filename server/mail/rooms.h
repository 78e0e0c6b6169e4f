#pragma once
// Group conversations: shared by their members, and kept.
#include "server/handlers.h"
#include <map>

namespace server::rooms {

// The lord's rooms as "chat.get.new" and "chat.get.new.mails" list them: each with its lines after the "seqId" that he knows.
void addChannels(Player& lord, const std::map<std::string, int>& knownByChannel, Array& channels);

Array* linesBetween(Player& member, const Id& room, int firstSeqId, int lastSeqId);  // newest first; none for who isn't in it

Id found(const Player& founder, const std::string& name, const std::vector<Id>& others, double now);
void say(const Id& room, const Player& sender, const std::string& text, double now, const std::string& sendLocalTime = "");
std::vector<Id> roomsOf(const Id& uid);
std::vector<Id> membersOf(const Id& room);
void hide(Player& lord, const Id& room);  // from his list, until somebody speaks; nothing for what is no room of his
void addRules(Rules& rules);

}  // namespace server::rooms

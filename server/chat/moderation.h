#pragma once
// Who may not be heard. Chat, mail, boards and friends all ask here.
#include "server/handlers.h"

namespace server {

constexpr const char *kMuted = "E100173", *kTooFast = "105307";  // what a refusal says
bool isMuted(const Player& lord, double now);
void mute(Player& lord, double until, const std::string& by = {});  // UTC seconds; -1: for good, 0: no longer
Dictionary* addMute(const Player& lord, Dictionary& wire);          // "banTime" and "banGmName", while he is muted
bool speaksTooFast(Call& call);                                     // counts a line of his, wherever others read it at once
size_t roomOfLine(std::string_view text);                           // letters; a line break takes the room of twenty
bool hasBlocked(const Player& lord, const Id& otherUid);

bool isModerator(const Player& lord);
std::string chatLanguageOf(const Player& lord);

void addModerationRules(Rules& rules);
void addModeratorRules(Rules& rules);

}  // namespace server

#pragma once
// Who may not be heard. Chat, mail, boards and friends all ask here.
#include "server/handlers.h"
#include <algorithm>
#include <map>

namespace server {

constexpr const char *kMuted = "E100173", *kTooFast = "105307";  // what a refusal says
bool isMuted(const Player& lord, double now);
void mute(Player& lord, double until, const std::string& by = {});  // UTC seconds; -1: for good, 0: no longer
Dictionary* addMute(const Player& lord, Dictionary& wire);          // "banTime" and "banGmName", while he is muted
bool speaksTooFast(Call& call);                                     // counts a line of his, wherever others read it at once
bool hasBlocked(const Player& lord, const Id& otherUid);

// Of too many lines, oldest first, one goes: the oldest of whichever house has written more than a quarter of them, so that nobody writes
// away what the others have said; else the oldest of all. Those without an author are nobody's.
template <class Line> void keepLast(size_t most, std::vector<Line>& lines, Id Line::* author) {
    if (lines.size() <= most) return;
    std::map<Id, size_t> written;
    for (const Line& line : lines) ++written[houseOf(line.*author)];
    written[""] = 0;
    const auto oldest = std::ranges::find_if(lines, [&](const Line& line) { return written[houseOf(line.*author)] > most / 4; });
    lines.erase(oldest == lines.end() ? lines.begin() : oldest);
}

// Flags 2, 4 and 5 answer players; 4 also appoints others.
constexpr int kModerator = 2, kChiefModerator = 4, kSeniorModerator = 5;
int moderatorFlagOf(const Player& lord);  // 0: he is none
std::string chatLanguageOf(const Player& lord);

void addModerationRules(Rules& rules);
void addModeratorRules(Rules& rules);

}  // namespace server

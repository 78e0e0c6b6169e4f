#pragma once
// How long the texts may be that players type, in letters. Those of mails and alliances stand in mailTypes.h and allianceRights.h.
namespace textLimits {
constexpr int kName = 16;            // of a Commander
constexpr int kFewestNameBytes = 3;  // two Chinese characters are a name
constexpr int kFriendNote = 30;
constexpr int kPlaceName = 15;
constexpr int kChatLine = 500;  // a line break takes the room of twenty
constexpr int kSuggestion = 1024;
}

#pragma once
// Who helps to run the game: a lord's "gmFlag". A player has 0, and whoever has another may mute him.

namespace staff {
constexpr int kGameMaster = 1;
constexpr int kModerator = 2, kChiefModerator = 4, kSeniorModerator = 5;  // answer players; the chief also appoints others
constexpr int kChatMaster = 3;                                            // seen as a game master in the chat
constexpr int kBuyer = 10;                                                // pays as game masters do

constexpr bool isModerator(int flag) { return flag == kModerator || flag == kChiefModerator || flag == kSeniorModerator; }
constexpr bool paysFromQuota(int flag) { return flag == kGameMaster || flag == kBuyer; }
}

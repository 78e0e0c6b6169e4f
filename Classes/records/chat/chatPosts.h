#pragma once
// The kinds of line in a chat, and its channels; as they travel.

namespace chatPost {
enum : int {
    plain = 0,
    founding = 1,     // of an alliance
    remark = 2,       // that the game makes for its player
    recruitment = 3,  // of an alliance, which "allianceId" names
    battleReport = 4,
    scoutReport = 5,
    horn = 6,  // shown over the city of everybody
    equipment = 7,
    rally = 9,
    lottery = 10,
    redPacket = 12,
    chest = 18,
    sevenDays = 19,
    missileReport = 20,
};
}

namespace chatChannel {
enum : int { country = 0, alliance = 2, board = 3 };
}

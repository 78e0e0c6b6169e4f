#pragma once
// What both sides work out of forging and wearing: how good a piece can become, how long it takes, and what a set gives. Only the lord
// wears equipment, whatever hero's window it is done in; what the pieces give is summed when they change.
#include "records/core/effectIds.h"
#include <array>
#include <map>
#include <vector>

namespace forging {
constexpr int kQualities = 6;       // 1 to 6
constexpr int kFirstAccessory = 5;  // the position of every accessory's record
constexpr int kLastAccessory = 7;
constexpr int kPlainNumbers[] = {effectIds::kTrapRoom, effectIds::kSoldierBatch};  // effects that are no per cent

constexpr bool isPlainNumber(int effect) { return effect == kPlainNumbers[0] || effect == kPlainNumbers[1]; }

// Of the qualities 1 to 6, in tenths of a per cent; together 1000. `decline`: how far a material lifts those below it.
std::array<int, kQualities> chances(const std::vector<int>& materialQualities, const std::vector<float>& decline);

int seconds(int usual, int armoryPercent);  // to forge a piece

// The bonus of a set: that of the highest quality of which, with all better ones, enough pieces are worn.
float setBonus(const std::map<int, float>& byQuality, int needed, const std::map<int, int>& wornByQuality);
}

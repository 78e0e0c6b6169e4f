#pragma once
// What a lord's "picVer" tells of the photo of his own: 1 to 999,999 is its number, and the photo is shown. Added to the number:

namespace photoVersions {
constexpr int kOutOfUse = 1000000;  // a preset portrait is shown
constexpr int kWaiting = 2000000;   // nobody has looked at it
constexpr int kTurnedDown = 3000000;

constexpr bool isShown(int version) { return version > 0 && version < kOutOfUse; }
constexpr int numberOf(int version) { return version % kOutOfUse; }
}

#pragma once
// Whose points they are, as client and server number them. In the contests of States, the alliances' kind follows the lords'.
enum ScoreKind { kPersonalScore = 1, kAllianceScore, kKingdomScore, kKingdomAllianceScore, kMergedScore, kMergedAllianceScore };
constexpr int kScoreKinds = 6;

constexpr bool isOfAlliances(ScoreKind kind) { return kind % 2 == 0; }
constexpr int kScoreGiftLimit = 10000;  // of an alliance's points, for one member in a contest

#pragma once
// How far the player has come in the tower defence.
#include "records/GlobalData.h"
#include "towerDefense.h"

struct StageState {
    QHTowerDefenseInfo towerDefenseInfo;
    std::map<int, std::map<int, TDstageSelectData>> stageSelectMap;  // chapter, stage: completed ones
    std::map<int, int> latestChapterMap;                             // by kind, 0 to 2
    std::map<int, int> chapterStarAwardMap;

    // --- for features to come; nobody uses these yet
    std::vector<int> stageResultList;
};

inline StageState& stageState() { return GlobalData::state<StageState>(); }

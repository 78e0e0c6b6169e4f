#pragma once
// What the windows of this folder ask of each other.
#include "engine/scene/actions.h"
#include "view/kit/kit.h"

void showMissedResult(int stage, bool won);
PopupBaseView* openSweepResult(int stage);  // of the one that has just been answered

// Gains come one after the other.
inline void growInTurn(const ListOf<RewardRow>& rewards) {
    for (int row = 0; row < rewards.count(); ++row)
        if (Node* cell = rewards.cellAt(row)) {
            cell->setScale(0);
            cell->runAction(Sequence::create(DelayTime::create(0.3f * float(row) + 0.1f), ScaleTo::create(0.3f, 1)));
        }
}

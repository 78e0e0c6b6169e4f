#pragma once
// What the windows of this folder ask of each other.
class PopupBaseView;

void showMissedResult(int stage, bool won);
PopupBaseView* openSweepResult(int stage);  // of the one that has just been answered

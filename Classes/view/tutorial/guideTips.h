#pragma once
class PopupBaseView;

namespace guideTips {
int currentStage();       // 0: all are done
bool bounces(int stage);  // it could be built now, and the player hasn't been led there
}
PopupBaseView* openGuideTip(int stage);  // null: there is no such stage

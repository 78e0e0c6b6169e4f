#pragma once
// The small windows that only the troops' own windows open.
#include <string>

class PopupBaseView;

PopupBaseView* openWoundedDismissal(const std::string& armyId);
PopupBaseView* openSkillGroup(int soldierClass, bool highest);
PopupBaseView* openRefitGains(int soldierClass);
PopupBaseView* openRaisedPoint(int soldierClass, int pointType);

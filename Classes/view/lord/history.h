#pragma once
#include <string>

class PopupBaseView;
PopupBaseView* openHistory();
std::string compactCount(double number);

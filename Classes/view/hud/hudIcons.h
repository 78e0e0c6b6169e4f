#pragma once
// The event icons at the HUD's right edge. A new one has a type here, a row in the group "btn_on" (data/config/player.txt), which says
// where it stands, and is added where its feature registers.
#include "engine/fwd.h"
#include <functional>
#include <map>

namespace hudIconType {
constexpr int kOffer = 1;
constexpr int kHeroSale = 2;
constexpr int kScientist = 3;
constexpr int kYearStory = 4;
constexpr int kPayback = 5;
constexpr int kFirstPurchases = 6;
constexpr int kWarOfStates = 8;
constexpr int kTip = 9;
constexpr int kVeteran = 10;
constexpr int kStages = 11;
constexpr int kSecondDay = 12;
constexpr int kSignIn = 13;
constexpr int kEvents = 14;
}

struct HudIcon {
    std::function<Node*()> make;
    std::function<void()> tap;
    std::function<bool()> isOn = [] { return true; };
    std::function<bool()> isListed = [] { return true; };  // at first; later `updateData` tells
    std::function<bool()> bounces = [] { return false; };
    float height = 120;
};
void addHudIcon(int type, HudIcon icon);
std::map<int, HudIcon>& hudIcons();  // by type

Node* makeCaptionIcon(const char* name, const char* layout, const char* caption);  // a picture with a caption

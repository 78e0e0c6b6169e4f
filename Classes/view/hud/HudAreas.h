#pragma once
// What a finger can do on the HUD. Most of its buttons are plain areas; one list says what each opens.
#include "HudPart.h"

class HudAreas : private HudPart {
public:
    using HudPart::HudPart;

    void setCanTouch(bool can);  // false: no touch reaches the HUD or anything below it, until the scene changes
    bool isCanTouch() const { return !m_cover; }
    std::vector<Rect> coveredPlaces() const;  // of the window, by what is drawn now

    void enterWorldMap();
    void OnHomeBackBtnClick();
    void goTofudao();  // to the island
    void onMailClick();
    void onVipBtnClick();
    void onFaceClick();
    void onAllianceBtnClick();
    void onStoreBtnClick();
    void onGoldBuyBtnClick();

protected:
    void bind(const Layout& layout);
    void start();
    bool press(Touch* touch);
    void lift(Touch* touch, bool cancelled);

private:
    void onActivityClick();
    void onStatusClick();
    void onWorldFindClick();
    void onGoHomeClick();
    void onAchievementClick();
    void onShowCountryView();
    void onGeneralGambleClick() {}
    void onDaibiBtnClick();

    struct Bound {
        CCSafeObject<Node> node, mark;
    };
    std::vector<Bound> m_areas;  // one for each row of the list
    CCSafeObject<Node> m_cover, m_glow;
    CCSafeObject<Touch> m_touch;
    size_t m_target = 0;  // the row that this touch began in
};

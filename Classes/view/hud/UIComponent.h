#pragma once
// The HUD: what lies over city and world, and shrinks to a title bar over windows. What it can do stands in the headers of its parts;
// what it asks of features, in hudHooks.h.
// Only the scene switch builds it, and a battle or the loading screen has none:
//     if (auto* hud = UIComponent::getInstance()) hud->showFlyCBView(exp, power);
// Windows need no HUD to say what they want of its bars: see PopupBaseView::hudRecord.
#include "HudBars.h"
#include "HudEffects.h"
#include "HudQueueBar.h"
#include "HudStatus.h"
#include "engine/scene/scene.h"

class UIComponent : public Layer, public LayoutView, public HudBars, public HudStatus, public HudEffects, public HudQueueBar {
public:
    static UIComponent* getInstance();  // null while there is none
    static bool IsInstanceExist() { return getInstance(); }
    static UIComponent* build();
    static void purgeData();

    UIComponent();
    bool init() override;
    void onEnter() override;
    bool getIsInit() const { return m_isInit; }
    void refreshUIComponent(bool force);

    void setCanTouch(bool can) { m_canTouch = can; }
    bool isCanTouch() const { return m_canTouch; }
    void hideGoogleLogin(float) {}

private:
    void bindLayout(const Layout& layout) override;
    void refreshInit();

    bool m_isInit = false, m_canTouch = true;
    Observers m_observers{this};
};

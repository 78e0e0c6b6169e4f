#pragma once
// The HUD: what lies over city and world, and shrinks to a title bar over windows. What it can do stands in the headers of its parts.
// Only the scene switch builds it, and a battle or the loading screen has none:
//     if (auto* hud = UIComponent::getInstance()) hud->showFlyCBView(exp, power);
// Windows need no HUD to say what they want of its bars: see PopupBaseView::hudRecord.
#include "HudAlerts.h"
#include "HudAreas.h"
#include "HudBars.h"
#include "HudChatLine.h"
#include "HudEffects.h"
#include "HudEntries.h"
#include "HudGuide.h"
#include "HudInvites.h"
#include "HudQuestLine.h"
#include "HudQueueBar.h"
#include "HudStatus.h"
#include "engine/scene/scene.h"

class UIComponent : public Layer,
                    public LayoutView,
                    public HudAlerts,
                    public HudAreas,
                    public HudBars,
                    public HudChatLine,
                    public HudEffects,
                    public HudEntries,
                    public HudGuide,
                    public HudInvites,
                    public HudQuestLine,
                    public HudQueueBar,
                    public HudStatus {
public:
    static UIComponent* getInstance();  // null while there is none
    static UIComponent* build();
    static void purgeData();

    UIComponent();
    bool init() override;
    void onEnter() override;
    bool getIsInit() const { return m_isInit; }
    void refreshUIComponent(bool force);
    void resetTalkPrompt() { m_talkOpenTicks = 0; }  // people in the city talk after seven quiet seconds

    bool onTouchBegan(Touch* touch, Event*) override { return press(touch); }
    void onTouchEnded(Touch* touch, Event*) override { lift(touch, false); }
    void onTouchCancelled(Touch* touch, Event*) override { lift(touch, true); }

    // --- for features to come; nobody uses these yet
    static bool IsInstanceExist() { return getInstance(); }

private:
    void bindLayout(const Layout& layout) override;
    void refreshInit();
    void onEnterFrame();

    bool m_isInit = false;
    int m_talkOpenTicks = 0;
    Timer m_tick{this};
    Observers m_observers{this};
};

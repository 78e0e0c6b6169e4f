#pragma once
// The screen from the start of the game until the city shows. What happens meanwhile is LoadingFlow's business.
#include "Ext/GUI/OnScreen.h"
#include "Ext/GUI/WindowKit.h"
#include "LoadingFlow.h"
#include "controller/core/SceneController.h"

class LoadingScene : public Layer, public LayoutView {
public:
    static LoadingScene* create() { return make<LoadingScene>(); }
    LoadingScene();
    ~LoadingScene() override;
    bool init() override;
    void onEnter() override;
    void onExit() override;
    void update(float) override;

private:
    void draw();  // all of it anew
    void bindLayout(const Layout& layout) override;
    void showChecks();
    void onGoToHelpShift() { m_flow->onGoToHelpShift(); }

    CCSafeObject<LoadingFlow> m_flow = CCSafeObject<LoadingFlow>::adopt(new LoadingFlow);
    CCSafeObject<Node> m_progressClip, m_progressEnd, m_netPanel, m_adviceNode, m_platformLogo;
    CCSafeObject<CCLabelVQ> m_percentLabel, m_tipsLabel, m_versionLabel, m_statusLabel, m_helpLabel, m_fictionLabel;
    CCSafeObject<ControlButton> m_helpBtn;
    CCSafeObject<Node> m_wifi, m_wifiRed, m_arrow1, m_arrow1Red, m_internet, m_internetRed, m_arrow2, m_arrow2Red, m_server, m_serverRed;
    float m_barWidth = 0;
    Observers m_observers{this};
};

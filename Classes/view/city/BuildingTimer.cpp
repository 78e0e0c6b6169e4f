#include "BuildingTimer.h"
#include "Ext/GUI/ParticleController.h"
#include "Ext/utils/written.h"

bool BuildingTimer::init(const BuildingTimerLook& look) {
    m_look = look;
    if (!Node::init() || !load(look.layout)) return false;
    refreshState();
    m_tick.every(0.5f, [this] { refreshState(); });
    return true;
}

void BuildingTimer::bindLayout(const Layout& layout) {
    BIND_MEMBERS(m_countDownNode, m_countDown);
    m_steamNode = layout.find("m_steamNode");
    m_bar = layout.find("m_bar");
}

void BuildingTimer::refreshState() {
    const int left = m_look.secondsLeft();
    if (left == m_shownSeconds) return;
    m_countDownNode->setVisible(left > 0);
    if (m_steamNode && left == 0) m_steamNode->removeAllChildren();
    else if (m_steamNode && m_steamNode->getChildrenCount() == 0) ParticleController::burst(m_steamNode, "diffusion_", 2, {}, 0, false);
    m_shownSeconds = left;
    m_countDown->setString(written::countdown(left));
    if (m_bar && m_look.partDone) m_bar->setScaleX(float(m_look.partDone()));
}

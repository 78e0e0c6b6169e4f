#include "MonthCardBuild.h"
#include "Ext/CCCommonUtils.h"
#include "Ext/GUI/PopupViewController.h"
#include "Ext/GUI/touchTests.h"
#include "scene/cropscene/sceneHooks.h"
#include "specialHooks.h"

void MonthCardBuild::bindLayout(const Layout& layout) {
    using W = MonthCardBuild;
    static constexpr Binding<W> table[] = {BIND(m_clickNode), BIND(m_costTips), BIND(m_upEffectNode)};
    layout.bind(*this, table);
}

bool MonthCardBuild::init() {
    if (!load("A_MonthCardEntrance")) return false;
    m_costTips->setString(lang("100900"));
    if (!sceneHooks().openMonthCards || CCCommonUtils::isBuyMonthCard("9007")) return true;
    ControlButton* offer = CCCommonUtils::addEffectPop(m_upEffectNode, "u_MonthCardBrand01.png");
    offer->addHandler(ControlEvent::touchUpInside, [](Ref*, ControlEvent) { openOrSayClosed(sceneHooks().openMonthCards); });
    m_observers.on("monthcard_refresh", [this] { m_upEffectNode->removeAllChildren(); });
    return true;
}

bool MonthCardBuild::takeTap(Touch* touch) {
    if (PopupViewController::getInstance()->getCurrViewCount() > 0 || !isTouchInside(m_clickNode, touch)) return false;
    openOrSayClosed(sceneHooks().openMonthCards);
    return true;
}

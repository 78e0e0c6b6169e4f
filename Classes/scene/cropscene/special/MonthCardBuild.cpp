#include "MonthCardBuild.h"
#include "Ext/CCCommonUtils.h"
#include "Ext/GUI/PopupViewController.h"
#include "records/core/notices.h"
#include "records/payment/notices.h"
#include "scene/cropscene/citySites.h"
#include "view/payment/paymentWindows.h"
#include "view/store/store.h"

void MonthCardBuild::bindLayout(const Layout& layout) { BIND_MEMBERS(m_clickNode, m_costTips, m_upEffectNode); }

bool MonthCardBuild::init() {
    if (!load("A_MonthCardEntrance")) return false;
    m_costTips->setString(lang("100900"));
    showOffer();
    m_observers.on({notice::monthCardsChanged, notice::initDone}, [this] { showOffer(); });
    return true;
}

void MonthCardBuild::showOffer() {
    m_upEffectNode->removeAllChildren();
    if (CCCommonUtils::isBuyMonthCard("9007")) return;
    ControlButton* offer = CCCommonUtils::addEffectPop(m_upEffectNode, "u_MonthCardBrand01.png");
    offer->addHandler(ControlEvent::touchUpInside, [](Ref*, ControlEvent) { openMonthCard(); });
}

void MonthCardBuild::hangPlate(Node* layer) {
    const CCSafeObject<Node> plate = m_costTips->getParent();
    const Vec2 place = layer->convertToNodeSpace(plate->getParent()->convertToWorldSpace(plate->getPosition()));
    plate->removeFromParent();
    plate->setPosition(place);
    layer->addChild(plate);
}

bool MonthCardBuild::takeTap(Touch* touch) {
    if (popups().getCurrViewCount() > 0 || !isBuildingTouched(m_clickNode, touch)) return false;
    openMonthCard();
    return true;
}

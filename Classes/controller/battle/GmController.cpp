#include "GmController.h"
#include "Ext/GUI/touchTests.h"
#include "engine/scene/node.h"
#include "records/data.h"

constexpr int kSwitchAreaTag = 1, kSwitchMarkTag = 2;

GmController* GmController::getInstance() { return &GlobalData::state<GmController>(); }

bool GmController::getDemoBattle() const { return m_demoBattle && player().isGameMaster(); }

void GmController::setDemoBattle(Node* node, bool visible, bool demo) {
    if (!node) return;
    node->setVisible(visible && player().isGameMaster());
    if (!player().isGameMaster()) return;
    if (Node* mark = node->getChildByTag(kSwitchMarkTag)) mark->setVisible(demo);
    m_demoBattle = demo;
}

bool GmController::onDemoBattleTouch(Node* node, Touch* touch) {
    Node* area = node && touch ? node->getChildByTag(kSwitchAreaTag) : nullptr;
    return area && isTouchInside(area, touch);
}

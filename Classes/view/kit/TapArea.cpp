#include "TapArea.h"
#include "Ext/GUI/LayoutView.h"
#include "Ext/GUI/touchTests.h"
#include "engine/base/log.h"
#include "engine/scene/clip.h"
#include "engine/ui/scroll_view.h"

TapArea* TapArea::over(Node* node, Rect box, std::function<void()> tapped) {
    if (tapped && (box.size.width <= 0 || box.size.height <= 0)) logWarn("{} has no size: nobody can tap it", node->getName());
    if (Node* before = node->getChildByName("m_tapArea")) before->removeFromParent();
    auto* area = createNode<TapArea>();
    area->setName("m_tapArea");
    area->setPosition(box.origin);
    area->setContentSize(box.size);
    area->m_tapped = std::move(tapped);
    area->setTouchEnabled(true);
    node->addChild(area);
    return area;
}

bool TapArea::onTouchBegan(Touch* touch, Event*) {
    if (!isNodeVisible(this) || !isTouchInside(this, touch) || isClippedAway(this, touch->getLocation()) || isClosing(this)) return false;
    setDown(true);
    return true;
}

static constexpr float kSlack = 15;

void TapArea::onTouchMoved(Touch* touch, Event*) {
    if (!touch->isTap(kSlack)) setDown(false);
    if (!m_down && m_tapped) yieldToList(this, touch, isSwallowsTouches());  // what only covers keeps it
}

void TapArea::onTouchEnded(Touch* touch, Event*) {
    CCSafeObject<Node> kept = this;
    const bool isTap = m_down && touch->isTap(kSlack) && !isClosing(this);
    setDown(false);
    if (isTap && m_tapped) m_tapped();
}

void TapArea::onExit() {
    setDown(false);
    Node::onExit();
}

void TapArea::setDown(bool down) {
    if (m_down == down) return;
    m_down = down;
    if (held) held(down);
}

#include "ReportColumn.h"

float hang(Node* holder, Node* node, float middle, float top) {
    const CCSafeObject<Node> kept = node;
    node->removeFromParent();
    node->setVisible(true);
    node->setPosition(0, 0);
    const Rect box = node->boundingBox();
    node->setPosition(middle - box.getMidX(), top - box.getMaxY());
    holder->addChild(node);
    return box.size.height;
}

void bringIntoSight(const Node* box) {
    Node* area = box->getParent();
    while (area && !dynamic_cast<ScrollView*>(area)) area = area->getParent();
    auto* view = static_cast<ScrollView*>(area);
    const float hidden = view ? view->convertToWorldSpace({}).y - box->convertToWorldSpace({}).y : 0;
    if (hidden > 0) view->setContentOffset(view->clampedOffset(view->getContentOffset() + Vec2(0, hidden)), true);
}

void ReportColumn::make(Node* area) {
    m_view = ScrollView::create(area->getContentSize());
    m_view->setDirection(ScrollView::vertical);
    m_view->addChild(m_content = Node::create());
    area->addChild(m_view);
}

void ReportColumn::clear() {
    m_content->removeAllChildren();
    m_end = 0;
}

void ReportColumn::add(Node* node, float gap) {
    m_end -= gap;
    m_end -= hang(m_content, node, width() / 2, m_end);
}

void ReportColumn::finish() {
    const float below = m_view->getContentOffset().y - m_view->minContainerOffset().y;  // how far it is scrolled
    m_content->setPositionY(height());
    m_view->setContentSize({width(), height()});
    m_view->setContentOffset(m_view->clampedOffset({0, m_view->minContainerOffset().y + (m_wasFinished ? below : 0)}));
    m_wasFinished = true;
}

void ReportColumn::stretch(float more) {
    m_end -= more;
    finish();
}

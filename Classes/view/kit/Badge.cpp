#include "Badge.h"
#include "parts.h"
#include "records/core/notices.h"

Badge* Badge::on(Node* node, std::function<int()> count, const std::vector<std::string>& notifications, Look look) {
    auto* badge = createNode<Badge>();
    badge->m_count = std::move(count);
    badge->m_plate = addPlate(badge, "badge_plate.png", {{}, {30, 30}});
    badge->m_plate->setInsets(14, 14, 14, 14);
    badge->m_plate->setAnchorPoint(kAnchorMiddle);
    if (look == dot) badge->m_plate->setScale(0.66f);
    else badge->m_number = addText(badge, "m_badgeCount", {}, {.font = 20, .anchor = 0.5f});
    for (const std::string& name : notifications) badge->m_observers.on(name, [badge] { badge->refresh(); });
    badge->m_observers.on(notice::initDone, [badge] { badge->refresh(); });

    putInMiddle(node, badge, "m_badge");
    badge->setLocalZOrder(1000);
    if (const Size size = node->getContentSize(); size.width > 0) badge->setPosition(Vec2(size) - Vec2(14, 8));
    badge->refresh();
    return badge;
}

Badge* Badge::on(Node* node, int count, Look look) {
    return on(node, [count] { return count; }, {}, look);
}

void Badge::onEnter() {
    Node::onEnter();
    refresh();
}

void Badge::refresh() {
    const int count = m_count();
    setVisible(count > 0);
    if (!m_number) return;
    m_number->setString(count > 99 ? "99+" : std::to_string(count));
    m_plate->setPreferredSize({std::max(30.f, m_number->getContentSize().width + 14), 30});
}

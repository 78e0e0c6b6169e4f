#include "UIComponentGold.h"
#include "Ext/utils/formatUtils.h"
#include "Ext/utils/written.h"
#include "engine/base/log.h"
#include "engine/scene/actions.h"

void UIComponentGold::bindLayout(const Layout& layout) { BIND_MEMBERS(m_goldNum, m_goldIcon); }

bool UIComponentGold::init(long gold) {
    if (!load("gameUICoin")) return false;
    m_target = m_shown = std::max(0L, gold);
    m_goldNum->setString(written::count(m_shown));
    return true;
}

void UIComponentGold::setGoldValue(long gold) {
    if (gold < 0) return logWarn("gold {}: the counter stays at {}", gold, m_target);
    m_target = gold;
    if (gold == m_shown || m_counting.isRunning()) return;
    for (Node* node : {m_goldIcon.get(), static_cast<Node*>(m_goldNum)})
        node->runAction(RepeatForever::create(Sequence::create(ScaleTo::create(0.1f, 0.95f), ScaleTo::create(0.1f, 1.15f))));
    m_counting.every(0.05f, [this] { step(); });
}

void UIComponentGold::step() {
    const long left = m_target - m_shown, far = std::abs(left);
    if (far > 0) {
        m_shown += far >= 26 ? left / 2 : far >= 16 ? 5 * left / far : left / far;
        return m_goldNum->setString(written::count(m_shown));
    }
    for (Node* node : {m_goldIcon.get(), static_cast<Node*>(m_goldNum)}) {
        node->stopAllActions();
        node->setScale(1);
    }
    m_counting.stop();
}

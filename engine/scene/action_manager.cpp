#include "action_manager.h"
#include "node.h"
#include <algorithm>

ActionManager& ActionManager::getInstance() {
    static ActionManager* manager = new ActionManager;
    return *manager;
}

void ActionManager::addAction(Action* action, Node* target, bool paused) {
    assert(action && !action->getTarget());
    int& slot = target->m_actionSlot;
    if (slot < 0) {
        if (m_free.empty()) {
            slot = int(m_entries.size());
            m_entries.emplace_back();
        } else {
            slot = m_free.back();
            m_free.pop_back();
        }
        m_entries[slot].target = target;
        m_entries[slot].paused = paused;
    }
    m_entries[slot].actions.emplace_back(action);
    action->startWithTarget(target);
}

// Removed ones leave an empty place, since their list may be walked now; `update` closes the gaps.
void ActionManager::removeAction(Action* action, Node* target) {
    if (!action || target->m_actionSlot < 0) return;
    for (auto& place : m_entries[target->m_actionSlot].actions)
        if (place.get() == action) {
            CCSafeObject<Action> kept = std::move(place);
            kept->stop();
            return;
        }
}

void ActionManager::removeAllActionsFromTarget(Node* target) {
    if (target->m_actionSlot < 0) return;
    int slot = target->m_actionSlot;
    for (size_t i = 0; i < m_entries[slot].actions.size(); ++i)
        if (CCSafeObject<Action> kept = std::move(m_entries[slot].actions[i])) kept->stop();
    m_entries[slot].target = nullptr;
    target->m_actionSlot = -1;
    if (m_walked == slot) return;  // `update` frees it
    m_entries[slot].actions.clear();
    m_free.push_back(slot);
}

Action* ActionManager::getActionByTag(int tag, const Node* target) const {
    if (target->m_actionSlot >= 0)
        for (auto& action : m_entries[target->m_actionSlot].actions)
            if (action && action->getTag() == tag) return action;
    return nullptr;
}

size_t ActionManager::getNumberOfRunningActions(const Node* target) const {
    if (target->m_actionSlot < 0) return 0;
    auto& actions = m_entries[target->m_actionSlot].actions;
    return std::count_if(actions.begin(), actions.end(), [](auto& action) { return action.get() != nullptr; });
}

void ActionManager::pauseTarget(Node* target) {
    if (target->m_actionSlot >= 0) m_entries[target->m_actionSlot].paused = true;
}
void ActionManager::resumeTarget(Node* target) {
    if (target->m_actionSlot >= 0) m_entries[target->m_actionSlot].paused = false;
}

void ActionManager::update(float seconds) {
    for (int slot = 0, known = int(m_entries.size()); slot < known; ++slot) {
        // The entry is looked up anew each time: the list may grow in a callback.
        if (!m_entries[slot].target || m_entries[slot].paused) continue;
        m_walked = slot;
        size_t count = m_entries[slot].actions.size();
        for (size_t i = 0; i < count && !m_entries[slot].paused; ++i) {
            CCSafeObject<Action> action = m_entries[slot].actions[i];
            if (!action) continue;
            action->step(seconds);
            if (action->getTarget() && action->isDone()) {
                m_entries[slot].actions[i] = nullptr;
                action->stop();
            }
        }
        m_walked = -1;
        Entry& entry = m_entries[slot];
        std::erase_if(entry.actions, [](auto& action) { return !action; });
        if (entry.actions.empty() || !entry.target) {
            if (entry.target) entry.target->m_actionSlot = -1;
            entry.target = nullptr;
            entry.actions.clear();
            m_free.push_back(slot);
        }
    }
}

#pragma once
// Steps the running actions of all nodes. Actions may add, remove and end others, and their node, while they run.
#include "engine/scene/actions.h"

class ActionManager {
public:
    static ActionManager& getInstance();
    void addAction(Action* action, Node* target, bool paused);
    void removeAction(Action* action, Node* target);
    void removeAllActionsFromTarget(Node* target);
    Action* getActionByTag(int tag, const Node* target) const;
    size_t getNumberOfRunningActions(const Node* target) const;
    void pauseTarget(Node* target);
    void resumeTarget(Node* target);
    void update(float seconds);

private:
    struct Entry {
        Node* target = nullptr;  // null: free
        std::vector<CCSafeObject<Action>> actions;
        bool paused = false;
    };
    std::vector<Entry> m_entries;  // a node knows its place
    std::vector<int> m_free;
    int m_walked = -1;
};

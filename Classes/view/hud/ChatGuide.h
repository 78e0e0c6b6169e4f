#pragma once
// Leads a new player's eye to the alliance's channel: an icon blinks for a while, a few times a day, and at first a hand points there.
#include "engine/base/safe_object.h"
#include "engine/scene/node.h"
#include "records/GlobalData.h"

class ChatGuide {
public:
    bool isRunning() const { return m_runs; }
    void start(Node* at);  // unless there were enough of them; the hand points at the node
    void countBlink();
    void stop();

private:
    bool m_runs = false;
    int m_blinks = 0, m_handBlinks = 0;
    double m_stoppedAt = 0;
    CCSafeObject<Node> m_hand;
};

inline ChatGuide& chatGuide() { return GlobalData::state<ChatGuide>(); }

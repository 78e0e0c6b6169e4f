#pragma once
// The player's queues.
#include "QueueInfo.h"
#include "records/GlobalData.h"

struct QueueState {
    std::map<int, QueueInfo> queueMap;
};

inline QueueState& queueState() { return GlobalData::state<QueueState>(); }

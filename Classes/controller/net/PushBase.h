#pragma once
// Messages that answer no request: the server's own news. A feature lists its handlers as PushRows (Features.h).
#include "engine/base/values.h"

class PushBase {
public:
    static void handleResponse(Dictionary* push);  // of "cmd" and "params"
    static void onInitEnded(bool isRead);          // hands on what came while the init data were read
    static void onReceiveReward(Dictionary* params);
};

class PushUserOff {  // the same player logged in elsewhere
public:
    static void handleResponse();
};

#pragma once
// Reads the init reply, which carries all that the game needs to start, into the client state: 58 steps in a fixed order. The core reads
// its own sections (init/sections.h), then features get theirs through their InitRows; rows of step 0 clear what an earlier login left.
// While the loading screen is up the steps are spread over frames; later on, after a reconnect, all run at once.
#include "engine/base/values.h"

class InitParse {
public:
    static constexpr int kSteps = 58;

    // Raises initParseBusy itself. False: refused, or another one is being read. `trace` tells crash reports which way the data came.
    static bool start(Dictionary* params, const char* trace = "Init;");
    static void cancel();                              // the connection was lost, or the state goes away
    static void parseSecDataInit(Dictionary* params);  // one of several partial replies

    static void parseData(Dictionary* params);  // all steps now; `start` is what replies call
};

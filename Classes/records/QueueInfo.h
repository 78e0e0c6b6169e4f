#pragma once
// A work queue of the city: what it makes and when that ends. All times are world seconds; 0 = none.
#include "engine/base/ref.h"

constexpr int QUEUE_NONE = 32767;

class QueueInfo : public Ref {
public:
    int qid = 0;               // unique over all types: the key of the queue table
    int type = 20;
    int itemId = 0;
    bool canHelp = false;      // the alliance may still be asked
    bool autoFinish = true;
    double endTime = 0;        // a rented queue expires then
    double finishTime = 0;     // end of the current job
    double startTime = 0;
    double helpReduceTime = 0;  // seconds
    std::string key;           // what the job works on; empty: no job
    std::string uuid;          // requests name the queue by it
    std::string allianceId;
    int para = 0;
    int armyNum = 0;
};

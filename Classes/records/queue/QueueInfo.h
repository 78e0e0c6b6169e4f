#pragma once
// A work queue of the city: what it makes and when that ends. All times are world seconds, 0 = none; those of marches are milliseconds of
// the world map's clock.
#include "engine/base/ref.h"

constexpr int QUEUE_NONE = 32767;

class Dictionary;

class QueueInfo : public Ref {
public:
    QueueInfo() = default;
    explicit QueueInfo(const Dictionary& dict);  // as the server sends one
    void fillTimes(const Dictionary& dict);      // of the current job
    void fillJob(const Dictionary& job);         // what is made, an "itemObj"

    bool hasJob() const { return !key.empty() && key != kReserved; }
    bool isIdle(double now) const { return key != kReserved && (key.empty() || finishTime <= now); }
    bool isBusy(double now) const { return hasJob() && finishTime > now; }
    bool isOccupied(double now) const { return key != kReserved && (!key.empty() || finishTime > now); }
    bool isCollectable(double now) const { return hasJob() && finishTime <= now + 1; }
    bool isSecond() const { return qid % 10 == 2; }
    bool isShowProgress() const { return type == 5 || (type >= 14 && type <= 23) || (type >= 31 && type <= 34); }
    double getTime() const;  // now, by the clock that its times belong to

    // The server may reserve a queue with this key: it is not busy, but takes no new job either.
    static constexpr const char* kReserved = "999";

    int qid = 0;  // unique over all types: the key of the queue table
    int type = 20;
    int itemId = 0;
    bool canHelp = false;  // the alliance may still be asked
    bool autoFinish = true;
    double endTime = 0;     // a rented queue expires then
    double finishTime = 0;  // end of the current job
    double startTime = 0;
    double helpReduceTime = 0;  // seconds
    std::string key;            // what the job works on; empty: no job
    std::string uuid;           // requests name the queue by it
    std::string allianceId;
    int para = 0;
    int armyNum = 0;  // mercenaries hired
};

#pragma once
// The work queues of the city: looks them up, ends what has run out, collects, speeds up, cancels and rents. The records are in GlobalData
// (queueMap) by queue id; where several fit, the lowest id is taken.
#include "engine/base/values.h"
#include "records/queue/QueueInfo.h"
#include "records/queue/queueTypes.h"
#include <functional>
#include <map>

class WaitInterface;

class QueueController : public Ref {
public:
    static QueueController* getInstance();
    static void purgeData();

    // --- data from the server
    bool initQueueData(const Dictionary& init);                              // the array "queue"; false: there is none
    bool initLoginFinishQueues(const Dictionary& init);                      // what ended while the player was away
    std::string addQueueInfo(const Dictionary& queue, int keyOverride = 0);  // any reply that carries a queue; answers the key of its job
    void updateQueueInfo(int qid, double finishTime, int key);               // a job begins, before the server knows
    void openQueue(const Dictionary& queue);                                 // opened or rented
    // Its job now ends then: so say the queue, what it works on, and the device's notice. Who calls this tells the others.
    void moveEnd(QueueInfo& queue, double finishTime, int noticeEarlier = 0);
    void removeQueue(int qid);
    void removeQueueByType(int type);  // their times; the keys stay

    // --- look-ups by type: QUEUE_NONE for none
    QueueInfo* getQueueInfoById(int qid) const;            // null: none
    int getQueueQidByKey(const std::string& key) const;    // 0: none
    int getQueueQidByUuid(const std::string& uuid) const;  // 0: none
    double getFinishTimeByKey(const std::string& key) const;
    int getMinTimeQidByType(int type, const std::string& key = "") const;  // works, and ends first; or works on the key
    int getCanRecQidByType(int type) const;                                // can be collected
    int canMakeItemByType(int type, double seconds) const;                 // can take a job of that length
    bool checkIsExistAndCanMake(int buildingType) const;
    int getQueueNumByType(int type) const;                       // busy ones
    int getAllQidByType(int type, std::vector<int>& out) const;  // working ones
    int getAllQidByTypeAll(int type, std::vector<int>& out) const;
    int getScienceFreeNum() const;
    bool get2ScienceIsInUse() const;
    bool get2ScienceIsEnable() const;
    bool bIsHireArmyState() const;
    Dictionary* getHireArmyStateData() const;                  // for scripts
    int isProceedingQuest(int target, int otherTarget) const;  // building types of a quest; 1 or 2: that builder works for it, 0: none
    static int getQID(int type) { return queueTypes::idBase(type); }
    static std::string getKey(int itemId, int type) { return std::to_string(itemId * 100LL + type); }
    static int getItemId(const std::string& key);
    static std::string getJobName(const QueueInfo& queue);  // of the thing that is made, to show

    // --- the second's tick, and what ends a job
    void onEnterFrame(float = 0);
    void startFinishQueue(int qid, bool send);  // `send`: the server doesn't know yet
    void collectSolider(int qid, bool flag);
    int autoHavestEquip(int qid, int buildingId);
    int autoHavestMateTool(int qid, int buildingId);

    // --- requests. `itemId` "" with gold 0: a free speed-up; `kind` is for reports.
    // `undo` puts back what the caller changed.
    void startCCDQueue(int qid, const std::string& itemId, bool finishAfter, int gold, const std::string& mark, int kind, int count,
                       CallFunc* callback = nullptr, std::function<void()> undo = {});
    void finishNow(int qid, int gold = 0, int kind = 1, CallFunc* callback = nullptr, std::function<void()> undo = {}) {  // gold 0: free
        startCCDQueue(qid, "", false, gold, "", kind, 1, callback, std::move(undo));
    }
    bool costCD(int key, const std::string& itemId, int kind);  // the queue that works on the key; false: the item is missing
    void newStartCCDQueue(int qid, bool finishAfter, int = 0, const std::string& = "", int = 1, CallFunc* callback = nullptr);
    void startCancelQueue(int qid);
    void rentQueue(int qid, int seconds, bool withCheck, std::function<void()> answered = {});  // once, after this very request
    void updateHireRes();
    void completeHiring(const std::string& queueUuid);
    void endCCDQueue(const Dictionary& params);
    void endFinishQueue(const Dictionary& params);
    void endCancelQueue(const Dictionary& params);
    void endRentQueue(const Dictionary& params);
    void rentFailed();

    bool hireCardMentioned = false;  // the locked builder tells of it once a session

    // --- marches have a line among the queues
    void addMarchQueueInfo(const std::string& uuid);
    void updateMarchQueueInfo(const std::string& uuid) { addMarchQueueInfo(uuid); }
    static bool checkMarchStatus();  // one of the player's is still out

    // --- notices of the device
    void pushQueueNotify(int qid, int delay, const std::string& text);
    void ResetNoticeParam(int status, int sound);
    void scheduleNotices();                             // of all jobs, after a login
    static int secondsForFree(const QueueInfo& queue);  // the last ones, which the player may end by a tap: the notice calls him then
    static std::string removeTheFistTitle(const std::string& text);  // its colour code

    // --- for features to come; nobody uses these yet
    std::string getLoginFinishQueueUuId(int type) const;
    int getQueueCanHelpNumType(int type) const;
    bool get1ScienceIsInUse() const;
    bool get2BuildIsEnable() const { return true; }
    bool getHireCampRunState() const;
    void startOpenQueue(const std::string& uuid);
    void pushQueueNotify(int qid, int, int delay, const std::string& text) { pushQueueNotify(qid, delay, text); }
    int getMarchQueueQid(const std::string& uuid) const;  // 0: none

private:
    QueueController();
    void speedUp(class CommandBase* request, int qid, bool finishAfter, CallFunc* callback, std::function<void(bool isOutdated)> undo);
    void endJobOnTime(int qid);
    void tickHireCamp();
    void notify(const QueueInfo& queue, int delay, const std::string& sound = "");
    void notifyOfEnd(const QueueInfo& queue, int secondsBefore);  // in place of the notice that was set before
    void dropRentWait();

    std::map<std::string, int> m_finishedQueueUuids;  // item ids
    int m_loads = 0;                                  // of the whole table: what a request changed before it is gone
    bool m_canRent = true;
    CCSafeObject<WaitInterface> m_rentWait;
};
inline QueueController& queues() { return *QueueController::getInstance(); }

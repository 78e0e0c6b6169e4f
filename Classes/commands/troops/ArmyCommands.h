#pragma once
// Training, traps, the hospital and the refit. A refusal is told in a box and changes no record.
#include "commands/CommandBase.h"
#include "records/queue/QueueInfo.h"

// A batch of soldiers or traps begins; one that is paid in gold is finished at once, and waits to be collected like any other.
class BatchCommand : public CommandBase {
protected:
    BatchCommand(const char* name, const std::string& id, int count);
    void onReply(const Dictionary& params) override;

private:
    std::string m_id;
    int m_count;
};

struct TrainSoldierCommand : BatchCommand {
    TrainSoldierCommand(const std::string& id, int count, bool useGold, bool isGuide = false) : BatchCommand("army.add", id, count) {
        putParam("gold", useGold);
        if (isGuide) putParam("isGuide", true);
    }
};
struct TrainSoldierWithCommand : BatchCommand {
    TrainSoldierWithCommand(const std::string& id, int count) : BatchCommand("army.cd", id, count) { putParam("max", 1); }
};
struct FortStartCommand : BatchCommand {
    FortStartCommand(const std::string& id, int count, bool useGold) : BatchCommand("fort.build", id, count) { putParam("gold", useGold); }
};
struct FortStartUseGoldCommand : BatchCommand {
    FortStartUseGoldCommand(const std::string& id, int count) : BatchCommand("fort.cd", id, count) { putParam("max", 1); }
};

// Made while the queue still has its job: a failure puts that back, to be collected again.
class CollectBatchCommand : public CommandBase {
protected:
    CollectBatchCommand(const char* name, const std::string& id, const std::string& queueUuid);
    void onReply(const Dictionary& params) override;
    void undo() override;

private:
    std::string m_id;
    QueueInfo m_job;
    int m_count = 0;
};

struct TrainSoldiertimeCommand : CollectBatchCommand {
    TrainSoldiertimeCommand(const std::string& id, const std::string& queueUuid) : CollectBatchCommand("army.complete", id, queueUuid) {}
};
struct FortEndCommand : CollectBatchCommand {
    FortEndCommand(const std::string& id, const std::string& queueUuid) : CollectBatchCommand("fort.build.done", id, queueUuid) {}
};

// Dismisses: "army.fire", "fort.destory" or "hospital.fire".
class fireandcomman : public CommandBase {
public:
    fireandcomman(const std::string& id, int count, const std::string& command);
    void onReply(const Dictionary& params) override;

private:
    std::string m_id;
};

// Asks for a table of costs: a trainer's, or one of `costTables`.
struct ArmyUserCommand : CommandBase {
    explicit ArmyUserCommand(int type, bool isGuide = false);
    void onReply(const Dictionary& params) override;
    const int m_type;  // not every server names it in its reply
};

using WoundedCounts = std::map<std::string, int>;

class TreatStartCommand : public CommandBase {
public:
    TreatStartCommand(const WoundedCounts& counts, bool buysResources);
    void onReply(const Dictionary& params) override;

private:
    WoundedCounts m_counts;
};

struct TreatStartUseGoldCommand : CommandBase {
    explicit TreatStartUseGoldCommand(const WoundedCounts& counts);
    void onReply(const Dictionary& params) override;
};

struct TreatEndCommand : CommandBase {
    explicit TreatEndCommand(const std::string& queueUuid) : CommandBase("hospital.cure.done") { putParam("uuid", queueUuid); }
    void onReply(const Dictionary& params) override;
};

struct TrainsfromSoldierCommand : CommandBase {
    explicit TrainsfromSoldierCommand(int type) : CommandBase("trooptran.tran") { putParam("type", type); }
    void onReply(const Dictionary& params) override;
};

// For what the player can't ask for again: after a failure it is sent once more, 10 s later. A second one leaves it to the next login.
void sendOrRepeat(std::function<CommandBase*()> makeNew);

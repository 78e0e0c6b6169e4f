#pragma once
// A running total that opens stages, each of which can be claimed once: first purchases, the shooting contest.
#include "records/core/Reward.h"
#include "records/fillRecord.h"

struct LadderStage {
    std::string id;
    int Node = -1;  // the total that it needs
    Rewards gifts;
};

class StageLadder {
public:
    virtual ~StageLadder() = default;
    virtual int total() const = 0;

    bool isCanRewardAll() const { return getLeftToNextStage(true) < 0; }
    bool hasRwdedAll() const {
        return std::ranges::all_of(stages, [this](const LadderStage& stage) { return isHasExchange(stage.id); });
    }
    bool isHasExchange(const std::string& id) const { return id.empty() || std::ranges::count(takenIds, id); }
    bool isCanExchange(const std::string& id) const {
        const auto stage = std::ranges::find(stages, id, &LadderStage::id);
        return !isHasExchange(id) && stage != stages.end() && total() >= stage->Node;
    }
    int getCanExchangeCnt() const {
        return int(std::ranges::count_if(stages, [this](const LadderStage& stage) { return isCanExchange(stage.id); }));
    }
    int getLeftToNextStage(bool amount) const {  // what is missing, or else that stage's number; -1: all are reached
        for (size_t i = 0; i < stages.size(); ++i)
            if (total() < stages[i].Node) return amount ? stages[i].Node - total() : int(i) + 1;
        return -1;
    }

    std::vector<LadderStage> stages;  // the lowest first

protected:
    void readStages(const Array* list, const char* gifts) {
        stages.clear();
        eachDictionary(list, [&](const Dictionary& stage) {
            stages.push_back({stage.getString("id"), stage.getInt("Node", -1), rewardsOf(stage.getArray(gifts))});
        });
        std::ranges::stable_sort(stages, {}, &LadderStage::Node);
    }
    void readTaken(const Array& ids) {
        takenIds.clear();
        for (size_t i = 0; i < ids.count(); ++i) takenIds.push_back(ids.getString(i));
    }
    std::vector<std::string> takenIds;
};

#pragma once
// Rewards of a reply become the player's, and fly over the screen. A fly list alternates a kind ("wood", "gold", "general"...) with its
// gain, or with the id of a general or a piece of equipment.
#include "engine/base/values.h"
#include "records/core/Reward.h"

class CommandBase;

struct GCMRewardInfo {  // one that waits for who comes back
    std::string actId, title, contents;
    Rewards reward;
};

class GCMRewardController : public Ref {
public:
    static GCMRewardController* getInstance();

    Array* retReward(const Dictionary& totals, bool apply);  // new totals by name, as mails answer them; "goods" aren't in the list
    Array* retReward2(const Array* rewards, bool fly);       // {"type", "value", "total"}, as `give` answers them

    // `reopen`: the Java module's list comes back when the last one has landed.
    void flyReward(const Array* list, bool reopen = false);
    void flyToolReward(const Array* items, bool reopen = false);  // gains: "rewardAdd", else "count" less what the player has
    Array* withGains(const Array* items) const;                   // copies with "rewardAdd", for a flight after they were applied
    std::string getPicByType(const std::string& kind, int value) const;

    std::vector<GCMRewardInfo> waiting;
    void initGCMRewardData(const Dictionary& init);
    CommandBase* sendReward(const std::string& actId);  // not sent yet; when it is paid it leaves the list

    // --- for features to come; nobody uses these yet
    Array* getFlyArr(const Array* rewards) const;  // of the same, changing nothing; an item is its "value" alone

private:
    void takeOff(int count, bool reopen);
    void aniComplete();
    int m_flying = 0;
    bool m_reopen = false;
};
inline GCMRewardController& gcmRewards() { return *GCMRewardController::getInstance(); }

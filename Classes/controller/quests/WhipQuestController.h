#pragma once
// The last loot of the lord's errands, until the HUD lets it fly.
#include "records/GlobalData.h"

class WhipQuestController {
public:
    static WhipQuestController* getInstance() { return &GlobalData::state<WhipQuestController>(); }
    void setRewardList(const Array* rewards) {  // in place of what is there; null: nothing
        if (!m_rewards) m_rewards = Array::create();
        m_rewards->removeAllObjects();
        for (size_t i = 0; rewards && i < rewards->count(); ++i) m_rewards->addObject(rewards->objectAtIndex(i));
    }
    Array* getRewardList() const { return m_rewards; }  // null: none came yet

private:
    CCSafeObject<Array> m_rewards;
};

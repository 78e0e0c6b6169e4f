#pragma once
// The bonuses that the server has granted. CCCommonUtils::getEffectValueByNum adds them up.
#include "records/GlobalData.h"

struct stateEffect {
    int effVal = 0, effNum = 0, stateId = 0;
};

struct EffectState {
    std::map<int, float> effectMap;                           // effect number, value
    std::map<int, std::vector<stateEffect>> statusEffectMap;  // by effect number; counts while the state runs
    std::map<int, double> stateEndTimeMap;                    // state id, world seconds; -1: without end
    bool missileHit = false;                                  // the city hasn't shown its gas yet
    std::map<int, int> vipEffectMap;
    std::map<int, CCSafeObject<Dictionary>> vipConfigMap;

    bool isRunning(int state) const {
        const auto found = stateEndTimeMap.find(state);
        return found != stateEndTimeMap.end() && (found->second < 0 || found->second > GlobalData::shared()->getWorldTime());
    }

    // Mode 1 sets, 2 adds, 3 subtracts.
    void updateEffectValues(int mode, int number, float value) {
        float& effect = effectMap[number];
        if (mode == 1) effect = value;
        else if (mode == 2) effect += value;
        else if (mode == 3) effect -= value;
    }
};

inline EffectState& effectState() { return GlobalData::state<EffectState>(); }

#pragma once
// The forging of equipment materials.
#include "records/GlobalData.h"
#include "records/fillRecord.h"

class MaterialMakeInfo {
public:
    int unlockMaterialNum = 0, makeMaxNum = 0;
    std::string unlockCostGold;
    int remainSpeedQueueTimes = 0;

    void setData(const Dictionary& dict);
    float getCostByunlockMaterialNum() const;  // gold for the next slot; -1: none left
};

inline MaterialMakeInfo& materialMakeInfo() { return GlobalData::state<MaterialMakeInfo>(); }

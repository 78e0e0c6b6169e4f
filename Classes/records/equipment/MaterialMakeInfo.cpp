#include "MaterialMakeInfo.h"
#include "engine/base/convert.h"

constexpr Field<MaterialMakeInfo> forgingFields[] = {
    SAME_NAMES(MaterialMakeInfo, makeMaxNum, unlockCostGold, unlockMaterialNum, remainSpeedQueueTimes),
};
void MaterialMakeInfo::setData(const Dictionary& dict) { fillRecord(*this, forgingFields, dict); }

float MaterialMakeInfo::getCostByunlockMaterialNum() const {
    auto costs = splitText(unlockCostGold, ";");
    if (unlockMaterialNum < 0 || unlockMaterialNum >= int(costs.size())) return -1;
    auto parts = splitText(costs[unlockMaterialNum], "|");
    return parts.size() == 2 ? float(toDouble(parts[1])) : -1;
}

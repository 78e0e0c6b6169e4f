#include "cityDefence.h"
#include "Ext/utils/effectUtils.h"
#include "FunBuildController.h"
#include "controller/alliancewar/QJTerritoryController.h"
#include "records/GlobalData.h"
#include "records/data.h"

double fasterFire() { return data().territoryNegativeEffect > 0 ? territories().getTerritoryNegativeEffectValueByNum() : 0; }

int cityDefence(double now) {
    const double hourly = data().worldConfig.cityFire2Values[data().gridType ? 0 : 2] * (1 + fasterFire() / 100);
    const double burnt =
        std::floor(std::max(0., std::min(now, data().cityFireTime) - data().cityFireReceivedTime) * std::max(0., hourly) / 3600000);
    return int(std::max(0., data().cityDefValue - burnt));
}

int cityDefenceMax() {
    return std::max(0, int(FunBuildController::getInstance()->getBuildPara2ByType(buildingTypes::kWall) +
                           CCCommonUtils::getEffectValueByNum(effectIds::kDefence)));
}

bool isCityBurning(double now) { return now < data().cityFireTime; }
double nextFreeRepair() { return data().lastCityDefTime + data().cityDefInterval * 60000.; }

#include "QJCommonUtils.h"
#include "Ext/LocalController.h"
#include "Ext/javaMethods.h"
#include "Ext/utils/effectUtils.h"
#include "records/GlobalData.h"
#include "records/core/effectIds.h"

static float effect(int number) { return CCCommonUtils::getEffectValueByNum(number); }

bool QJCommonUtils::isInMergeServer() { return GlobalData::shared()->serverType == 2; }
int QJCommonUtils::getBuildingFreeTime() { return int(GlobalData::shared()->freeSpeedUpTime + effect(effectIds::kFreeBuildingTime)); }
int QJCommonUtils::getScienceFreeTime() { return int(effect(effectIds::kFreeResearchTime)); }
int QJCommonUtils::getNewScienceFreeTime() { return int(effect(effectIds::kFreeResearchTime) + effect(effectIds::kMoreFreeResearchTime)); }

bool QJCommonUtils::checkAdvancedMassInUnionStage(double milliseconds) {
    int start = GlobalData::shared()->teamMarchStartTime;
    return start == -1 || milliseconds > start * 1000.0;
}

std::string QJCommonUtils::getMissilePropById(const std::string& id, const std::string& key) {
    return id.empty() ? "" : LocalController::shared()->getObjectByKey(id, kXmlMissile)->getString(key);
}

void Vibrator::vibrate(int milliseconds) { JavaBridge::getInstance().run(java::helper::vibrate, milliseconds); }

std::vector<CCSafeObject<SpriteFrame>> CCCommonUtils::convertVector(const Array* frames) {
    std::vector<CCSafeObject<SpriteFrame>> list;
    for (size_t i = 0; frames && i < frames->count(); ++i)
        if (auto* frame = dynamic_cast<SpriteFrame*>(frames->objectAtIndex(i))) list.emplace_back(frame);
    return list;
}

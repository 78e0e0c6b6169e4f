#include "Ext/utils/stateUtils.h"
#include "controller/city/FunBuildController.h"
#include "controller/stages/QHTDGameController.h"
#include "engine/base/convert.h"
#include "records/GlobalData.h"
#include "records/data.h"
#include "records/fillRecord.h"
#include "records/stages/StageState.h"
#include "sections.h"

constexpr Field<GlobalData> worldFields[] = {SAME_NAMES(GlobalData, cityDefValue, gridType, lastCityDefTime)};

void sections::initWorld(const InitReply& reply) {
    Dictionary* world = reply.dict("world");
    if (!world) return;
    fillRecord(data(), worldFields, *world);
    data().cityFireTime = world->getDouble("ft");
    data().cityFireReceivedTime = data().getTimeStamp() * 1000.0;
    data().worldConfig.maxStamina = world->getInt("maxstamina", 100);
    data().cityPoint = world->getInt("point");
    if (int point = data().cityPoint; point > 0 && data().gridType == 0) {
        constexpr int kWidth = 1201;
        auto isOutside = [](int place) { return place < 574 || place > 626; };
        if (isOutside((point - 1) % kWidth) || isOutside((point - 1) / kWidth)) data().gridType = 2;
    }
    if (world->has("stageStrength") && world->has("lastStageStrengthTime")) {
        data().stageStrength = world->getInt("stageStrength");
        data().lastStageStrengthTime = world->getDouble("lastStageStrengthTime");
    }
}

void sections::initTerritoryStatus(const InitReply& reply) {
    Array* list = reply.array("territory_status");
    if (!list) return;
    data().territoryStatusList.clear();
    eachDictionary(list, [](Dictionary& dict) {
        data().territoryStatusList.push_back({dict.getString("itemId"), dict.getBool("isPositive"), dict.getInt("level")});
    });
}

void sections::initStateSelectData(const InitReply& reply) {
    if (Array* list = reply.array("stage_select_data")) {
        stageState().stageSelectMap.clear();
        eachDictionary(list, [](Dictionary& dict) {
            TDstageSelectData stage;
            stage.fill(dict);
            stageState().stageSelectMap[stage.chapter].emplace(stage.stage, stage);
        });
        // Which district is next follows from them.
        buildings().updateBlockId();
        buildings().loginZoneOrder = buildings().currentZoneOrder;
        for (int difficulty = 0; difficulty < 3; ++difficulty)
            stageState().latestChapterMap[difficulty] = CCCommonUtils::getLatestChapter(difficulty);
    }
    std::string awarded = reply.data.getString("chapter_star_award");
    if (!awarded.empty())
        for (std::string_view chapter : splitText(awarded, ",")) stageState().chapterStarAwardMap[toInt(chapter)] = 1;
}

using D = QHTowerDefenseInfo;
constexpr Field<D> battleFields[] = {
    SAME_NAMES(D, plantZombiesId, startTime, healthValueState, healthValue, restoreTime, lastHealthTime, isNewState),
};

void sections::initQHTDBattleData(const InitReply& reply) {
    Dictionary* section = reply.dict("towerdefense");
    if (!section) return;
    QHTowerDefenseInfo& battle = stageState().towerDefenseInfo;
    battle.present = true;
    fillRecord(battle, battleFields, *section);
    battle.gone.clear();
    const std::string gone = section->getString("gone");
    for (std::string_view zombie : splitText(gone, ";"))
        if (!zombie.empty()) battle.gone.insert(toInt(zombie));
    QHTDGameController::takeRewards(*section);
}

/*
 * Answers questions about queues, tower chapters, notifications and the player's server, by
 * reading the shared state and by asking queueTypes and utilHooks.
 */
#include "stateUtils.h"
#include "configUtils.h"
#include "records/account/AccountState.h"
#include "records/data.h"
#include "records/queue/queueTypes.h"
#include "records/stages/StageState.h"
#include "utilHooks.h"

using namespace CCCommonUtils;

int CCCommonUtils::getQueueTypeByBuildType(int buildingType) { return queueTypes::ofBuilding(buildingType); }
int CCCommonUtils::getQueueSortByType(int queueType) { return queueTypes::of(queueType).rank; }
std::string CCCommonUtils::getQueueIconByType(int queueType) { return queueTypes::of(queueType).icon; }

int CCCommonUtils::getLatestChapter(int difficulty) {
    auto& chapters = stageState().stageSelectMap;
    constexpr int kMostChapters = 99;  // beyond them are the city's districts
    // Difficulty 2 covers chapters 2001 to 2099; when the map has none of them, the answer starts
    // from 2001.
    int first = difficulty * 1000 + 1, latest = first;
    for (auto& [chapter, stages] : chapters)
        if (chapter >= first && chapter < first + kMostChapters) latest = std::max(latest, chapter);
    auto stages = chapters.find(latest);
    CCSafeObject<Dictionary> config = utilHooks().towerChapter(latest);
    // A chapter is passed once it has as many recorded stages as its configuration asks for. The
    // next one is given only if it has a configuration too, so the last chapter stays the answer
    // after it is passed.
    bool passed = config && stages != chapters.end() && int(stages->second.size()) >= config->getInt("stage_num");
    return passed && utilHooks().towerChapter(latest + 1) ? latest + 1 : latest;
}

// Only a setting with status 0 turns a type off; a type without a setting counts as on.
bool CCCommonUtils::isPushNotify(int type) {
    auto& settings = accountState().pushSettingList;
    return std::none_of(settings.begin(), settings.end(), [&](auto& setting) { return setting->type == type && setting->status == 0; });
}
bool CCCommonUtils::isKuaFuWangZhan() {
    return data().serverType <= 1 && player().crossFightSrcServerId > 0 && player().crossFightSrcServerId != player().serverId;
}
bool CCCommonUtils::checkWangzhan() { return !checkIsOpenByKey("crossfight_alliance") && isKuaFuWangZhan(); }

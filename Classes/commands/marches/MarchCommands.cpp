#include "MarchCommands.h"
#include "Ext/CCSafeNotificationCenter.h"
#include "Ext/GUI/CCLabelVQ.h"
#include "Ext/GUI/PopupViewController.h"
#include "Ext/LocalController.h"
#include "Ext/tell.h"
#include "Ext/utils/configUtils.h"
#include "Ext/utils/textUtils.h"
#include "Ext/utils/uiUtils.h"
#include "controller/city/FunBuildController.h"
#include "controller/items/ToolController.h"
#include "controller/marches/lateMarches.h"
#include "controller/troops/TroopsController.h"
#include "controller/world/WorldController.h"
#include "controller/world/WorldMap.h"
#include "records/core/notices.h"
#include "records/data.h"
#include "records/fillRecord.h"
#include "records/heroes/HeroState.h"
#include "records/troops/TroopState.h"
#include "records/troops/notices.h"

void readTroopsAtHome(const Dictionary& params) {
    if (HeroInfo* hero = ownHero(params.getString("heroId")); hero && params.has("leaderState"))
        hero->setHeroState(HeroStateType(params.getInt("leaderState")));
    for (const char* key : {"soldiers", "army"})
        eachDictionary(params.getArray(key), [](const Dictionary& counts) {
            ArmyInfo* army = troopState().getArmyInfo(counts.getString("id"));
            if (army) {
                army->free = counts.getInt("free");
                army->march = counts.getInt("march", army->march);
            }
        });
    for (const char* notice : {notice::armyChanged, notice::troopsShownChanged, notice::troopsBack}) postNotification(notice);
    FunBuildController::setGold(params, "gold");
}

WorldMarchCommand::WorldMarchCommand(const MarchOrder& order)
    : CommandBase("world.march"), m_method(order.method), m_heroId(order.heroId), m_stamina(order.stamina), m_food(order.food),
      m_breaksShield(order.breaksShield) {
    with("point", order.target.index)->with("type", int(order.method))->with("ownerFlag", order.ownerFlag)->with("heroId", order.heroId);
    putParam("soldiers", order.resources ? Dictionary::create() : order.soldiers);
    putParam("res", order.resources);
    putParam("generals", order.generals);
    if (liesAbroad(order.target)) putParam("serverId", order.target.kingdom);
    if (order.ept != -1) putParam("ept", order.ept);
    if (order.waitIndex != -1) putParam("wtIndex", order.waitIndex);
    if (!order.team.empty()) putParam("team", order.team);
    if (order.heroId > 0) putParam("hasLeader", 1);
    if (order.itemId > 0) putParam("itemId", std::to_string(order.itemId));
}

static void changeFood(int amount) {
    data().resourceInfo.food += amount;
    if (amount) postNotification(notice::resourcesChanged);
}

void WorldMarchCommand::send() {
    if (!std::exchange(m_hasTaken, true)) {
        m_stamina = std::clamp(m_stamina, 0, std::max(0, world().stamina.points));
        m_food = std::clamp(m_food, 0, std::max(0, data().resourceInfo.food));
        world().addStamina(-m_stamina);
        changeFood(-m_food);
        if (m_breaksShield) m_shieldEnd = std::exchange(player().protectEndTime, 0);
        HeroInfo* hero = ownHero(std::to_string(m_heroId));
        if ((m_tookHero = hero && hero->getHeroState() == HERO_FREE)) hero->setHeroState(HERO_MARCH);
    }
    CommandBase::send();
}

void WorldMarchCommand::undo() {
    if (!std::exchange(m_hasTaken, false)) return;
    marchTroops().cancelSavedBattle();
    world().addStamina(m_stamina);
    changeFood(m_food);
    // An amount that was told since may hold it already.
    if (m_food) buildings().confirmStock();
    if (m_breaksShield) player().protectEndTime = m_shieldEnd;
    if (HeroInfo* hero = ownHero(std::to_string(m_heroId)); hero && m_tookHero) hero->setHeroState(HERO_FREE);
}

CommandBase* WorldMarchCommand::sentFrom(PopupBaseView* window) {
    const int target = getData()->getInt("point");
    window->closeWithout([target, before = world().ownMarchesTo(target)] { return world().ownMarchesTo(target) <= before; });
    return orElse(window, [this] {
        if (m_isTargetGone) closeAllWindows();
    });
}

// These say that the map shows what is no longer there.
static bool tellIfTargetIsGone(const std::string& error) {
    if (error != "103730" && error != "108896" && error != "137469" && error != "137470") return false;
    toast(error);
    if (WorldMap::shown()) WorldMap::shown()->updateDynamicMap();
    return true;
}

bool WorldMarchCommand::handleRecieve(Dictionary* reply) {
    const Dictionary& params = paramsOfReply(reply);
    const std::string error = params.getString("errorCode");
    m_isTargetGone = tellIfTargetIsGone(error);
    if (!error.empty()) {
        silently();  // a lost order is told as any other
        if (!m_isTargetGone) CCCommonUtils::flyText(lang(error, params.getString("max")), palette::red);
    }
    return CommandBase::handleRecieve(reply);
}

static void countExpeditions(const Dictionary& params) {
    int& left = player().discoveryRemainCount;
    left = params.getInt("discoveryRemainCount", left);
    const Dictionary* setting = LocalController::shared()->getGroupByKey("new_player_guide_settings")->getDictionary("discovery_setting");
    if (left > 0 && setting && left <= setting->getInt("k1")) toast("171059", left);
}

static void readRemainingItem(const Dictionary& params) {
    if (const Dictionary* item = params.getDictionary("remain")) tools().addTool(item->getInt("itemId"), item->getInt("count"));
}

void countUsedItem(const Dictionary& params, const std::string& itemUuid) {
    if (params.has("remain")) return readRemainingItem(params);
    for (auto& [id, item] : tools().getTools())
        if (!itemUuid.empty() && item.uuid == itemUuid) return void(tools().takeLocally(id, 1));
}

void WorldMarchCommand::onReply(const Dictionary& params) {
    if (m_stamina > 0 && WorldMap::shown()) WorldMap::shown()->onExperienceAni(m_stamina);
    data().resourceInfo.setResourceData(&params);
    FunBuildController::setGold(params, "gold");
    if (m_method == kDiscoveryMarch) countExpeditions(params);
    if (getData()->getInt("itemId") == marchTroops().getSelectArmyMaxItem()) marchTroops().setSelectArmyMaxItem(0);
    readRemainingItem(params);
}

WorldMarchCheck::WorldMarchCheck(int index, int cityType, int wantToFight) : CommandBase("world.march.check") {
    with("point", index)->with("cityType", cityType)->with("wantToFight", wantToFight)->silently();
}

bool WorldMarchCheck::handleRecieve(Dictionary* reply) {
    tellIfTargetIsGone(paramsOfReply(reply).getString("errorCode"));
    return CommandBase::handleRecieve(reply);
}

MarchItemCommand::MarchItemCommand(const char* name, const std::string& uuid, const std::string& itemUuid) : CommandBase(name) {
    with("uuid", uuid)->with("itemUUid", itemUuid)->withHint();
}
void MarchItemCommand::onReply(const Dictionary& params) { countUsedItem(params, getData()->getString("itemUUid")); }

void WorldMissileMarch::onReply(const Dictionary& params) { world().addMissileMarch(params); }

void WorldMarchTimeUpCheckCommand::onReply(const Dictionary& params) {
    if (!world().isInScriptedLesson) lateMarches().requestDataBack(params);
}

// A march that the server still has out stays overdue, so that it is asked for again.
void WorldResourceUpdateCommand::onReply(const Dictionary& params) {
    if (!params.getBool("isOut")) lateMarches().removeTimeUpMarch(getData()->getString("uuid"));
    readTroopsAtHome(params);
}

void WorldTutorialBattleCommand::onReply(const Dictionary& params) {
    constexpr int kItemReward = 7;
    world().pveLevel = std::max(1, world().pveLevel);
    world().firstKillItems.clear();
    eachDictionary(params.getArray("firstKillReward"), [](const Dictionary& reward) {
        const Dictionary* item = reward.getDictionary("value");
        if (!item || reward.getInt("type") != kItemReward) return;
        world().firstKillItems[item->getInt("itemId")] = item->getInt("rewardAdd");
        tools().pushAddTool(*item);
    });
}

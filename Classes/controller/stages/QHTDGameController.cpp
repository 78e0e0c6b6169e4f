#include "QHTDGameController.h"
#include "Ext/CCCommonUtils.h"
#include "Ext/CCSafeNotificationCenter.h"
#include "Ext/GUI/screenOwner.h"
#include "Ext/LocalTextController.h"
#include "Ext/tell.h"
#include "TDGameController.h"
#include "commands/Request.h"
#include "controller/core/RewardController.h"
#include "controller/items/ToolController.h"
#include "controller/world/WorldController.h"
#include "engine/base/convert.h"
#include "records/city/FunBuildInfo.h"
#include "records/core/notices.h"
#include "records/data.h"
#include "records/fillRecord.h"
#include "records/heroes/HeroState.h"
#include "records/stages/notices.h"

static QHTowerDefenseInfo& defence() { return stageState().towerDefenseInfo; }
static std::string constantOf(const char* name) { return LocalTextController::shared()->ConstantTextINIManager()->getObjectByKey(name); }

const StageConfig* QHTDGameController::stage() const {
    return defence().plantZombiesId ? stages().stage(defence().plantZombiesId) : nullptr;
}
int QHTDGameController::energyNeeded() { return toInt(constantOf("QHTDStrength")); }
std::string QHTDGameController::everydayHero() { return constantOf("QHTDHeroId"); }
bool QHTDGameController::hasStrength() const { return data().stageStrength >= energyNeeded(); }

TurretCard QHTDGameController::cardOf(const FunBuildInfo& building) const {
    TurretCard card = TDGameController::cardOf(everydayHero(), building.level, 0, 0);
    // Nobody is there who could learn from it.
    card.hero.clear();
    const HeroInfo* hero = building.heroId ? ownHero(std::to_string(building.heroId)) : nullptr;
    if (hero && hero->isAvailable()) {
        const TurretCard own = TDGameController::cardOf(std::to_string(building.heroId), hero->heroLevel, hero->quality, hero->star);
        card.hero = own.hero;
        card.kind = own.kind;
        card.skills = own.skills;
        for (double TurretCard::* value :
             {&TurretCard::attack, &TurretCard::defence, &TurretCard::health, &TurretCard::crit, &TurretCard::dodge})
            card.*value += own.*value;
    }
    return card;
}

void QHTDGameController::readHealth(const Dictionary& reply) {
    using D = QHTowerDefenseInfo;
    static constexpr Field<D> fields[] = {
        SAME_NAMES(D, healthValueState, healthValue, lastHealthTime, restoreTime, plantZombiesId, isNewState),
    };
    fillRecord(defence(), fields, reply);
    postNotification(notice::cityHealthChanged);
}

void QHTDGameController::regainHealth() {
    QHTowerDefenseInfo& health = defence();
    if (health.healthValueState != 1 || health.lastHealthTime <= 0) return;
    const int points = int((data().getTimeStamp() - health.lastHealthTime) / kRepairSeconds);  // several after a battle
    if (points < 1) return;
    health.lastHealthTime += points * kRepairSeconds;
    health.healthValue = std::min(health.healthValue + points, kCityHealth);
    if (health.healthValue == kCityHealth) health.healthValueState = 0;
    postNotification(notice::cityHealthChanged);
}

CommandBase* QHTDGameController::begin() {
    if (isFirst()) return (new Request("towerdefense.request.refreshMonster"))->with("plantZombiesId", kFirstDefence);
    auto* request = new Request("towerdefense.oldPlayer.refreshMonster");
    request->onReply([](const Dictionary& reply) {
        if (reply.has("timeNotStart")) return toast("191011");
        if (const Dictionary* energy = reply.getDictionary("stageStrengthObj"))
            world().syncTDStrength(energy->getDouble("lastStageStrengthTime"), energy->getInt("stageStrength"));
        postNotification("MSG_OTHER_INIT_FINISH");
    });
    return request;
}

CommandBase* QHTDGameController::repair(bool free) {
    auto* request = new Request(free ? "towerdefense.free.healthValue" : "towerdefense.restore.healthValue");
    request->onReply([](const Dictionary& reply) {
        if (reply.has("gold")) player().gold = reply.getInt("gold");
        readHealth(reply);
        postNotification(notice::resourcesChanged);
    });
    return request;
}

// One that the server didn't hear of comes again.
static void tellOf(CommandBase* request, int zombie) {
    defence().gone.insert(zombie);
    request->with("zombie", zombie)->silently()->orElse([zombie] { defence().gone.erase(zombie); })->sendAndRelease();
}

// What a newcomer has harvested is his client's alone until the opening ends, so the totals lack it.
static void countOnOwnStock(const Array& gains) {
    eachDictionary(&gains, [](Dictionary& gain) {
        if (const int* stock = rewarder().amount(gain.getInt("type"))) gain.set("total", *stock + gain.getInt("value"));
    });
}

void QHTDGameController::tellKill(int zombie, const std::string& hero, Vec2 at) {
    auto* request = new Request("towerdefense.kill");
    request->onReply([](const Dictionary& reply) {
        if (Array* gains = reply.getArray("gains")) {
            if (isInNewGuide()) countOnOwnStock(*gains);
            rewarder().retReward(gains, false, false);
        }
        readHealth(reply);
        postNotification(notice::defenceKill, const_cast<Dictionary*>(&reply));
    });
    tellOf(request->with("heroId", hero)->with("deadPoint", fmt::format("{:.0f}_{:.0f}", at.x, at.y)), zombie);
}

void QHTDGameController::tellArrival(int zombie) {
    auto* request = new Request("towerdefense.damage");
    request->onReply(readHealth);
    tellOf(request, zombie);
}

// Amounts by the name of the resource, and in "rewardArray" things with as many as there are now.
void QHTDGameController::takeRewards(const Dictionary& section) {
    defence().rewardList.clear();
    defence().itemRewardList.clear();
    eachDictionary(rewarder().getRewardArr(section), [&](Dictionary& reward) {
        QHTDBattleRewardData1 entry{reward.getInt("type"), reward.getInt("value")};
        if (entry.value <= 0) return;
        if (int* amount = rewarder().amount(entry.type);
            amount && (entry.type == 5 || entry.type == 2 || entry.type == 0 || entry.type == 3))
            *amount = int(std::min<long long>((long long)*amount + entry.value, INT_MAX));
        defence().rewardList.push_back(entry);
    });

    Array* items = section.getArray("rewardArray");
    if (!items || !items->count()) return;
    Array* wrapped = Array::create();
    eachDictionary(items, [&](Dictionary& item) {
        int count = item.getInt("count") - tools().getToolInfoById(item.getInt("itemId")).getCNT();
        defence().itemRewardList.push_back({item.getString("use"),
                                            item.getString("itemId"),
                                            item.getString("para1"),
                                            item.getString("para2"),
                                            item.getString("uuid"),
                                            count});
        Dictionary* reward = Dictionary::create();
        reward->set("type", "7");
        reward->setObject(&item, "value");
        wrapped->addObject(reward);
    });
    rewarder().retReward(wrapped, false, false);
}

CommandBase* QHTDGameController::enterCity() {
    auto* request = new Request("towerdefense.inPage");
    request->onReply([](const Dictionary& reply) {
        readHealth(reply);
        const Dictionary* prize = reply.getDictionary("towerdefense");
        if (!prize) return;
        takeRewards(*prize);
        if (defence().rewardList.empty() && defence().itemRewardList.empty()) return;
        postNotification(notice::resourcesChanged);
        postNotification(notice::defencePrize);
    });
    return request->silently();
}

void QHTDGameController::onRefreshMonster(Dictionary* params) {
    defence().plantZombiesId = params->getInt("plantZombiesId");
    defence().startTime = params->getDouble("startTime");
    defence().gone.clear();
    postNotification(notice::defenceStart, String::create("pushBattle"));
}

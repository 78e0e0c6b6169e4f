// What marches bring and meet: harvests, goods, camps, hordes, bosses and missiles.
#include "engine/base/convert.h"
#include "engine/base/find.h"
#include "parties.h"
#include "server/alliance/alliance.h"
#include "server/marches/march.h"
#include "server/rewards.h"
#include "server/stock.h"

namespace server {
namespace reports {

Dictionary* portraitOf(const Player& lord) {
    const Dictionary& user = lord.section("user");
    return wireOf({{"uid", lord.uid},
                   {"name", lord.name()},
                   {"alliance", allianceTagOf(lord)},
                   {"pic", user.getString("pic")},
                   {"picVer", user.getInt("picVer")},
                   {"lv", user.getInt("level")},
                   {"serverId", lord.kingdom()},
                   {"crossFightSrcServerId", isGuest(lord) ? homeKingdomOf(lord) : -1},
                   {"pointId", cityOf(lord).index}});
}

Dictionary* strangerOf(const std::string& subject, bool isMarching, Place place) {
    const Dictionary& record = *configRecord(subject);
    Dictionary* user = wireOf({{"uid", subject},
                               {"name", record.getString("name")},
                               {"pointId", place.index},
                               {"serverId", place.kingdom},
                               {"crossFightSrcServerId", -1}});
    if (record.has("nick")) setAll(*user, "pic", record.getString("pic"));
    else if (isMarching) setAll(*user, "monster", true);
    else setAll(*user, "npcId", subject);
    return user;
}

Array* lootOf(const Loot& loot) {
    Array* list = Array::create();
    for (auto [resource, amount] : loot)
        if (amount != 0) list->addObject(wireOf({{"t", resource}, {"v", amount}}));
    return list;
}

}  // namespace reports

using namespace reports;

static void sendReport(const Id& uid, int type, Dictionary* detail, const Dictionary* header = nullptr) {
    sendMail(uid, {.type = type, .header = header ? copyOf(*header) : nullptr, .detail = detail}, turnTime());
}

// --- resources

// With what he has now: clients take the counts over.
static Array* itemsOf(Player& lord, const Rewards& rewards) {
    Array* list = Array::create();
    for (const Reward& reward : rewards) {
        if (reward.type != Reward::kGoods || reward.count <= 0) continue;
        Dictionary* item = addItem(lord, reward.id, 0);
        setAll(*item, "rewardAdd", reward.count);
        list->addObject(wireOf({{"type", reward.type}, {"value", item}}));
    }
    return list;
}

void reportHarvest(Player& lord, const Harvest& harvest) {
    Dictionary* report = wireOf({{"pointId", harvest.place.index}, {"serverId", harvest.place.kingdom}, {"level", harvest.level}});
    if (!harvest.load.empty() || harvest.wasDrivenOff) setAll(*report, "reward", lootOf(harvest.load));
    if (harvest.wasDrivenOff) setAll(*report, "rewardResult", 3);
    if (!harvest.found.empty()) setAll(*report, "drop", itemsOf(lord, harvest.found));
    if (!harvest.extra.empty()) setAll(*report, "extraReward", itemsOf(lord, harvest.extra));
    const int resource = harvest.load.empty() ? 0 : harvest.load.begin()->first;
    sendMail(lord.uid, {.type = mailType::gathering, .title = fmt::format("{},{}", harvest.level, resource), .detail = report}, turnTime());
}

void reportExpedition(Player& lord, const Expedition& expedition) {
    sendReport(lord.uid,
               mailType::expedition,
               wireOf({{"point", expedition.place.index},
                       {"serverId", expedition.place.kingdom},
                       {"exploredTime", expedition.seconds},
                       {"reward", previewOf(expedition.found)},
                       {"trap", toWire(expedition.lost)}}));
}

void reportGoods(Player& sender, Player& receiver, const Loot& goods) {
    const std::string tag = allianceTagOf(sender);
    sendReport(receiver.uid,
               mailType::resourceHelp,
               wireOf({{"fromName", sender.name()},
                       {"pic", sender.section("user").getString("pic")},
                       {"alliance", tag},
                       {"traderAlliance", tag},
                       {"level", sender.section("user").getInt("level")},
                       {"pointId", cityOf(sender).index},
                       {"serverId", sender.kingdom()},
                       {"reward", lootOf(goods)}}));
}

void reportCamp(Player& lord, const Site& site, const Troops& troops) {
    Array* arms = Array::create();
    for (auto& [unit, count] : troops) arms->addObject(wireOf({{"armyId", unit}, {"armyNum", count}}));
    const Dictionary* header = wireOf({{"pointType", int(site.type)}, {"warServerId", site.place.kingdom}});
    sendReport(lord.uid,
               mailType::camp,
               merged(wireOf({{"arms", arms}, {"user", portraitOf(lord)}, {"pointId", site.place.index}, {"serverId", site.place.kingdom}}),
                      header),
               header);
}

// --- hordes and bosses

static int countIn(const Troops& troops) { return int(sizeOf(troops)); }

// As rewards look in lists; the experience stands apart.
static Dictionary* rewardKeys(const Rewards& rewards, Dictionary& attacker) {
    Array* list = Array::create();
    long long exp = 0;
    for (const Reward& reward : rewards) {
        if (reward.type == Reward::kExp) exp += reward.count;
        else if (reward.isThing())
            list->addObject(
                wireOf({{"type", reward.type}, {"value", wireOf({{"itemId", std::to_string(reward.id)}, {"rewardAdd", reward.count}})}}));
        else list->addObject(wireOf({{"type", reward.type}, {"value", reward.count}}));
    }
    setAll(attacker, "exp", exp);
    return wireOf("rateReward", list);
}

void reportHunt(const BattleOutcome& outcome, const Hunt& hunt) {
    const ForceOutcome &hunter = hunt.cameToCity ? outcome.defenders[0] : outcome.attackers[0],
                       &horde = hunt.cameToCity ? outcome.attackers[0] : outcome.defenders.back();
    const int dead = countIn(hunter.dead), hurt = countIn(hunter.wounded), survived = countIn(hunter.standing);
    Dictionary* attacker = wireOf(
        {{"hurt", hurt}, {"dead", dead}, {"survived", survived}, {"total", countIn(hunter.troops)}, {"powerLost", hunter.powerLost()}});
    Dictionary* report = rewardKeys(hunt.rewards, *attacker);
    setAll(*report,
           {{"reportUid", outcome.reportUid},
            {"xy", hunt.place.index},
            {"serverId", hunt.place.kingdom},
            {"att", attacker},
            {"def",
             wireOf({{"id", hunt.horde},
                     {"mchp", hunt.left},
                     {"mmhp", hunt.most},
                     {"dead", countIn(horde.dead)},
                     {"powerLost", horde.powerLost()}})}});
    if (hunt.cameToCity) setAll(*report, "zombieSiegeMail", "1");
    if (hunt.isFirstKill) setAll(*report, {{"firstKill", 1}, {"increaseSkillPoint", hunt.skillPoints}});
    sendReport(hunter.owner, mailType::hunt, report);
}

void reportMissed(Player& lord, Place place, const std::string& horde) {
    sendReport(
        lord.uid, mailType::hunt, wireOf({{"stat", 1}, {"xy", place.index}, {"serverId", place.kingdom}, {"def", wireOf("id", horde)}}));
}

void reportBoss(const BattleOutcome& outcome, const BossFight& fight) {
    Array* attackers = Array::create();
    for (const ForceOutcome& force : outcome.attackers) {
        if (force.owner.empty()) continue;
        Dictionary* entry = portraitOf(*lookAt(force.owner));
        setAll(*entry,
               {{"leader", int(&force == &outcome.attackers[0])},
                {"att",
                 wireOf({{"kill", valueIn(fight.damage, force.owner)}, {"dead", countIn(force.dead)}, {"hurt", countIn(force.wounded)}})}});
        attackers->addObject(entry);
    }
    Dictionary* report = wireOf({{"reportUid", outcome.reportUid},
                                 {"xy", fight.place.index},
                                 {"serverId", fight.place.kingdom},
                                 {"attList", attackers},
                                 {"def", wireOf({{"id", fight.boss}, {"mchp", fight.left}, {"mmhp", fight.most}})}});
    std::set<Id> told;
    for (const ForceOutcome& force : outcome.attackers) {
        if (force.owner.empty() || !told.insert(force.owner).second) continue;
        sendMail(force.owner, {.type = mailType::worldBoss, .reward = mailRewardText(fight.rewards), .detail = report}, turnTime());
    }
    for (auto& [uid, found] : fight.loot)
        sendMail(uid, {.title = "137460", .contents = "report_boss_dead", .reward = mailRewardText(found)}, turnTime());
}

// --- missiles

void reportStrike(const Strike& strike) {
    Dictionary* report = wireOf({{"missileId", strike.missile},
                                 {"atkUser", portraitOf(*lookAt(strike.attacker))},
                                 {"defUser", portraitOf(*lookAt(strike.victim))},
                                 {"delResource", lootOf(strike.destroyed)},
                                 {"delChip", strike.chips},
                                 {"delCityDef", strike.wall}});
    if (strike.way) setAll(*report, "attackInfo", copyOf(*strike.way));
    for (const bool isAttacker : {true, false})
        sendReport(isAttacker ? strike.attacker : strike.victim,
                   mailType::missile,
                   merged(copyOf(*report), wireOf({{"isAtt", isAttacker}, {"isSuccess", isAttacker != strike.wasShotDown}})));
}

}  // namespace server

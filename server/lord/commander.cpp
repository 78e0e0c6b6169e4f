#include "commander.h"
#include "engine/base/convert.h"
#include "profiles.h"
#include "records/lord/levelRecords.h"
#include "server/city/city.h"
#include "server/deeds.h"
#include "server/equipment/equipment.h"
#include "server/heroes/heroes.h"
#include "server/queue/queues.h"
#include "server/research/science.h"
#include "server/rewards.h"
#include "server/social/social.h"
#include "server/stock.h"
#include "server/store/vip.h"
#include "server/troops/army.h"
#include "server/wire.h"

namespace server {

// --- level and EXP

static const Dictionary& levelRecord(int level) { return *configRecord(levelRecordId(level)); }
static int highestLordLevel() { return switchOf("player_max", "k1"); }

bool isAtTop(const Player& player) { return player.section("user").getInt("level") >= highestLordLevel(); }

Dictionary* levelOf(const Player& player) {
    const Dictionary& user = player.section("user");
    Dictionary* info = Dictionary::create();
    info->set("level", user.getInt("level"));
    info->set("exp", user.getInt("exp"));
    info->set("maxExp", levelRecord(user.getInt("level")).getInt("exp"));
    return info;
}

// What the level after this one brings.
static Rewards rewardsAfter(int level) {
    const Dictionary& record = levelRecord(level);
    const std::string itemText = record.getString("level_item"), countText = record.getString("level_num");
    const auto items = splitText(itemText, "|"), counts = splitText(countText, "|");
    Rewards rewards;
    for (size_t i = 0; i < std::min(items.size(), counts.size()); ++i) rewards.push_back(Reward::item(toInt(items[i]), toInt(counts[i])));
    return rewards;
}

// Files from before rewards were claimed have no such number: they got theirs at each level. Nobody claims a level that brings nothing.
int claimedLevel(Player& player) {
    const int level = std::max(1, player.section("user").getInt("level"));
    int claimed = player.section("lord").getInt("levelUp", level);
    while (claimed < level && rewardsAfter(claimed).empty()) ++claimed;
    return claimed;
}

static Dictionary* claimLevel(Call& call) {
    const int level = call.params.getInt("level"), claimed = claimedLevel(call.player);
    if (level != claimed + 1 || level > call.player.section("user").getInt("level")) return refusal(kOddRequest);
    call.player.section("lord").set("levelUp", level);
    Dictionary* reply = Dictionary::create();
    reply->setObject(give(call.player, rewardsAfter(claimed)), "reward");
    return reply;
}

void gainExp(Player& player, int exp, std::vector<Message>& pushes) {
    if (exp <= 0) return;
    Dictionary& user = player.section("user");
    long long sum = (long long)user.getInt("exp") + exp;
    const int levelBefore = std::max(1, user.getInt("level"));
    int level = levelBefore;
    for (int needed = levelRecord(level).getInt("exp"); needed > 0 && sum >= needed; needed = levelRecord(level).getInt("exp")) {
        if (level >= highestLordLevel()) {
            // A full ring; more than the level needs would make clients ask again and again.
            sum = needed - 1;
            break;
        }
        sum -= needed;
        ++level;
    }
    player.section("lord").set("levelUp", claimedLevel(player));  // before the level rises
    user.set("level", level);
    user.set("exp", int(sum));
    pushes.push_back({"push.user.update", levelOf(player)});
    for (int reached = levelBefore + 1; reached <= level; ++reached) happened(player, {.kind = Deed::roseInLevel, .level = reached});
    if (level > levelBefore) tellPower(player, pushes);
}

// --- power

constexpr struct {
    const char* name;  // that clients know
    int (*of)(const Player& player);
} powers[] = {
    {"armyPower", armyPower},
    {"buildingPower", buildingPower},
    {"equipPower", equipmentPower},
    {"fortPower", trapPower},
    {"heroPower", heroPower},
    {"playerPower", [](const Player& player) { return levelRecord(player.section("user").getInt("level")).getInt("power"); }},
    {"questpower", [](const Player& player) { return player.section("user").getInt("questpower"); }},
    {"sciencePower", sciencePower},
    {"trooptranPower", refitPower},
};

Dictionary* powerInfo(Player& player) {
    Dictionary* info = Dictionary::create();
    for (auto& each : powers) info->set(each.name, each.of(player));
    info->set("firstAreaPower", islandPower(player));  // the buildings' power has it already
    info->set("mainCityLv", highestLevel(player, kHeadquarters));
    return info;
}
long long totalPowerOf(const Player& player) {
    long long total = 0;
    for (auto& each : powers) total += each.of(player);
    return total;
}
void tellRecord(Player& player, std::vector<Message>& pushes) {
    // It takes a look at all that he has, and neighbours do much unseen.
    if (!isHeard(player)) return;
    std::erase_if(pushes, [](const Message& push) { return push.name == "player.info"; });  // only the last one counts
    pushes.push_back({"player.info", merged(powerInfo(player), deedRecord(player))});
}
void tellPower(Player& player, std::vector<Message>& pushes) {
    tellRecord(player, pushes);
    if (isHeard(player)) happened(player, {Deed::changedPower});
}

int freeTime(Player& player, int queueType, double now) {
    constexpr int kResearchTimes[] = {effectIds::kFreeResearchTime, effectIds::kMoreFreeResearchTime};
    if (queueType == kResearch) return int(effect(player, kResearchTimes[0], now) + effect(player, kResearchTimes[1], now));
    if (queueType != kBuilding) return 0;
    const int vip = isVip(player, now) ? vipRecord(player)->getInt("speedup") * 60 : 0;
    return (vip > 0 ? vip : switchOf("freeSpdT")) + int(effect(player, effectIds::kFreeBuildingTime, now));
}

// --- requests

// Asked for by clients that have more EXP than their level holds.
static Dictionary* refreshLevel(Call& call) {
    call.push("push.user.update", levelOf(call.player));
    Dictionary* reply = Dictionary::create();
    reply->set("gold", goldOf(call.player));
    reply->setObject(amounts(call.player), "resource");
    reply->setObject(describeMine(call.player), "mine");
    return reply;
}

static constexpr HandlerRow handlers[] = {
    {"levelUp.reward", claimLevel},
    {"user.lv", refreshLevel},
};

// A copy of a section for the start, with what other features have added to it.
static Dictionary* sectionFor(const Dictionary& init, Player& player, const char* name) {
    return copyOf(init.getDictionary(name) ? *init.getDictionary(name) : player.section(name));
}

static void fillCommanderInit(Player& player, double, Dictionary& init) {
    Dictionary* user = sectionFor(init, player, "user");
    for (auto& [key, value] : *levelOf(player)) user->setObject(value, key.view());
    user->set("sign_science", signScience(player));
    user->set("serverName", kingdomName(player.kingdom(), &player));
    init.setObject(user, "user");
    init.setObject(powerInfo(player), "playerInfo");
    Dictionary* lord = sectionFor(init, player, "lord");
    lord->set("levelUp", claimedLevel(player));
    init.setObject(lord, "lord");
}

void addCommanderRules(Rules& rules) {
    rules.add(handlers);
    rules.add(InitRow{fillCommanderInit});
}

}  // namespace server

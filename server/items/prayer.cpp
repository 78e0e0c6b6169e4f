// Prayers for resources at the assistance centre. "_prayers" counts today's, "_freePrayers" those that items gave.
#include "engine/base/random.h"
#include "items.h"
#include "server/city/city.h"
#include "server/deeds.h"
#include "server/rewards.h"
#include "trade.h"

namespace server {

constexpr int kPrayersADay = 30;

// By resource: the building's figure, the names in the state, and that of the new total.
constexpr struct {
    const char *para, *amount, *price, *total, *opensAt;
} wishes[] = {
    {"para1", "wood", "goldwood", "WOOD", nullptr},
    {"para4", "silver", "goldsilver", "STONE", "k4"},
    {"para3", "iron", "goldiron", "IRON", "k3"},
    {"para2", "food", "goldfood", "FOOD", nullptr},
};

// It rises with each wish, but never above what the gift itself would cost.
static int prayerPrice(Player& lord, int resource) {
    const int gift = levelSum(lord, kAssistanceCentre, wishes[resource].para);
    return std::min(10 + 2 * todays(lord, "_prayers").getInt("paid"), goldForResource(resource, gift));
}

static Dictionary* prayerInfo(Player& lord) {
    Dictionary* info = Dictionary::create();
    for (int resource = 0; resource < int(std::size(wishes)); ++resource) {
        info->set(wishes[resource].amount, levelSum(lord, kAssistanceCentre, wishes[resource].para));
        info->set(wishes[resource].price, prayerPrice(lord, resource));
    }
    info->setObject(number(inMilliseconds(turnTime())), "ct");
    info->set("prayCount", todays(lord, "_prayers").getInt("made"));
    info->set("isFirstFree", int(!lord.state->getBool("_hasPrayed") && todays(lord, "_prayers").getInt("made") == 0));
    info->set("prayCountFree", levelSum(lord, kAssistanceCentre, "para5"));
    info->set("prayCountMax", kPrayersADay);
    info->set("freeFromItem", lord.state->getInt("_freePrayers"));
    return info;
}

static int drawPrayerLuck(Player& lord) {
    if (const int ordered = lord.state->getInt("_nextLuck")) {
        lord.state->removeObjectForKey("_nextLuck");
        return ordered;
    }
    const int roll = randomInt(0, 99);
    if (roll < 1) return 10;
    if (roll < 5) return 5;
    return roll < 20 ? 2 : 1;
}

static Dictionary* pray(Call& call) {
    Player& lord = call.player;
    const int resource = call.params.getInt("resource", -1);
    if (resource < 0 || resource >= int(std::size(wishes))) return refusal(kOddRequest);
    auto& wish = wishes[resource];
    const int amount = levelSum(lord, kAssistanceCentre, wish.para);
    if (amount <= 0 || (wish.opensAt && highestLevel(lord, kHeadquarters) < switchOf("building_base", wish.opensAt)))
        return refusal("102196");
    Dictionary& today = todays(lord, "_prayers");
    if (today.getInt("made") >= kPrayersADay) return refusal("88160004");

    const bool isFree = today.getInt("made") < levelSum(lord, kAssistanceCentre, "para5"),
               byItem = !isFree && lord.state->getInt("_freePrayers") > 0;
    const int price = isFree || byItem ? 0 : prayerPrice(lord, resource);
    if (call.params.getInt("gold") != price || call.params.getInt("num") != amount) return refusal("88160002");
    if (const char* why = chargeGold(lord, price)) return refusal(why);
    today.set("made", today.getInt("made") + 1);
    lord.state->set("_hasPrayed", 1);
    today.set("paid", today.getInt("paid") + (price > 0));
    if (byItem) lord.state->set("_freePrayers", lord.state->getInt("_freePrayers") - 1);
    const int luck = drawPrayerLuck(lord);
    give(lord, {{resource, 0, (long long)amount * luck}});
    happened(lord, {Deed::prayed, 1, resource});

    Dictionary* reply = prayerInfo(lord);
    reply->set("goldRemain", goldOf(lord));
    reply->set(wish.total, int(amountOf(lord, resource)));
    reply->set("hit", luck);
    reply->set("resource", resource);
    reply->set("num", amount);
    return reply;
}

static const char* addFreePrayers(ItemUse& use) {
    const int free = use.player.state->getInt("_freePrayers") + use.amount();
    use.player.state->set("_freePrayers", free);
    use.effects.set("freeFromItem", std::to_string(free));
    return nullptr;
}

constexpr HandlerRow prayerHandlers[] = {
    {"user.pray", pray},
    {"user.pray.info", [](Call& call) { return prayerInfo(call.player); }},
    {"user.pray.like", [](Call&) { return Dictionary::create(); }},  // these two earn nothing
    {"user.pray.share", [](Call&) { return Dictionary::create(); }},
};

void addPrayerRules(Rules& rules) {
    rules.add(prayerHandlers);
    rules.add(InitRow{[](Player& lord, double, Dictionary& init) { init.setObject(prayerInfo(lord), "pray"); }});
    rules.add(WordRow{"luck", "FACTOR: of the next wish: 1, 2, 5 or 10", [](Order& order) -> const char* {
                          order.player.state->set("_nextLuck", std::clamp(order.number(0, 1), 1, 10));
                          return nullptr;
                      }});
    addItemKind({15, ItemKind::kAny, addFreePrayers});
}

}  // namespace server

// Using, buying and fusing items. Speed-ups are used by their queues, boosts by their buildings.
#include "items.h"
#include "engine/base/convert.h"
#include "engine/base/random.h"
#include "server/alliancewar/territory.h"
#include "server/city/city.h"
#include "server/cityviews/wardrobe.h"
#include "server/deeds.h"
#include "server/lord/commander.h"
#include "server/marches/march.h"
#include "server/queue/queues.h"
#include "server/rewards.h"
#include "server/stock.h"
#include "server/troops/army.h"
#include "states.h"
#include "trade.h"

namespace server {

constexpr const char* kCannotUse = "E100008";
constexpr int kMostAtOnce = 100000;

int ItemUse::amount(const char* key) const { return int(std::min<long long>(item.getLong(key) * count, INT_MAX)); }
void tellItem(Player& lord, int item) { tell(lord, "push.item.add", addItem(lord, item, 0)); }

// --- kinds of items

static const char* openResourcePack(ItemUse& use) {
    constexpr const char* opensAt[] = {nullptr, "k4", "k3", nullptr};  // by resource: members of "building_base"
    const int resource = use.item.getInt("type2");
    if (opensAt[resource] && highestLevel(use.player, kHeadquarters) < switchOf("building_base", opensAt[resource])) return "102196";
    give(use.player, {{resource, 0, use.amount()}});
    Dictionary* total = Dictionary::create();
    total->set(resourceNames[resource], int(amountOf(use.player, resource)));
    use.call.push("push.city.refresh", total);
    return nullptr;
}

template <int type> static const char* giveAmount(ItemUse& use) {
    give(use.player, {{type, 0, use.amount()}});
    return nullptr;
}

static const char* addDiamonds(ItemUse& use) {
    // Ahead, for the answer makes the windows show the new total.
    tellAhead(use.player, "push.city.refresh", totalsOf(*give(use.player, {{Reward::kDiamond, 0, use.amount()}})));
    return nullptr;
}

// Camping, gathering, searching and hunting harm nobody. Whoever stays in another alliance's building tears it down.
static bool isWarlike(const March* march) {
    const Site* site = march->state == kMarchStaying ? siteAt(march->target) : nullptr;
    if (site && isOneOf(site->type, {kTerritoryTile, kAllianceResourceTile})) return !isBuildingOf(*site, march->owner);
    // Who joins a rally waits for it at its leader's, and fights whatever that one has chosen.
    const March* leader = march->method == kJoinRallyMarch ? findMarch(march->team) : nullptr;
    const int target = (leader ? leader : march)->targetType;
    return (leader || march->state != kMarchStaying) && isOneOf(march->method, {kAttackMarch, kScoutMarch, kRallyMarch, kJoinRallyMarch}) &&
           target != kEmptyTile && !isPeacefulTarget(target);
}

// "para" is "state;seconds". Type 22 has the state fourth, and its seconds behind it or else second.
static const char* startItemState(ItemUse& use) {
    constexpr int kEndlessColor = 5;
    const std::string para = use.item.getString("para");
    const auto parts = splitText(para, ";");
    const size_t place = use.item.getInt("type") == 22 ? 3 : 0;
    if (parts.size() < std::max<size_t>(2, place + 1)) return kCannotUse;
    const int state = toInt(parts[place]);
    const double seconds = toDouble(parts[place + 1 < parts.size() ? place + 1 : 1]) * use.count;
    const bool isEndless = use.item.getInt("color") == kEndlessColor;
    if (isEndless && use.count > 1) return kCannotUse;
    const bool isShield = use.item.getInt("type") == 4 && use.item.getInt("type2") == kShieldKind;
    if (isShield && std::ranges::any_of(marchesOf(use.player.uid), isWarlike)) return "101439";
    if (const char* why = whyNotState(use.player, state)) return why;
    for (auto& [key, value] : *startState(use.player, state, isEndless ? kForGood : seconds)) use.effects.setObject(value, key.view());
    return nullptr;
}

static Rewards fixedContents(const Dictionary& chest, int count) {
    if (chest.has("draw") && !chest.has("contents")) return {};
    return parseRewards(chest.getString(chest.has("contents") ? "contents" : "para"), count);
}

Rewards drawContents(const Dictionary& chest, int count) {
    Rewards rewards = fixedContents(chest, count), lots;
    const std::string draw = chest.getString("draw");
    // Of the weights up to each lot.
    std::vector<int> reach;
    for (std::string_view entry : splitText(draw, "|"))
        if (const auto parts = splitText(entry, ";"); parts.size() == 3 && toInt(parts[2]) > 0) {
            lots.push_back(parseRewards(entry).front());
            reach.push_back((reach.empty() ? 0 : reach.back()) + toInt(parts[2]));
        }
    if (lots.empty()) return rewards;
    std::vector<long long> times(lots.size());
    for (long long left = (long long)chest.getInt("draws", 1) * count; left > 0; --left)
        ++times[std::ranges::upper_bound(reach, randomInt(0, reach.back() - 1)) - reach.begin()];
    for (size_t i = 0; i < lots.size(); ++i)
        if (times[i] > 0) rewards.push_back({lots[i].type, lots[i].id, lots[i].count * times[i]});
    return rewards;
}

// "extra" is "key;how many a chest".
static const char* openChest(ItemUse& use) {
    const auto keys = pairs(use.item.getString("extra"));
    if (!keys.empty())
        if (const char* why = chargeItem(use.player, keys[0].first, keys[0].second * use.count)) return why;
    use.effects.setObject(give(use.player, drawContents(use.item, use.count)), "reward");
    if (!keys.empty()) use.effects.setObject(Array::create({addItem(use.player, keys[0].first, 0)}), "extra");
    if (use.item.getBool("canShare")) use.effects.set("canShare", 1);
    return nullptr;
}

static const char* openPack(ItemUse& use) { return use.item.has("contents") ? openChest(use) : kCannotUse; }

// "para" is "unit;how many".
static const char* addSoldiers(ItemUse& use) {
    const auto squad = pairs(use.item.getString("para"));
    if (squad.empty()) return kCannotUse;
    const std::string unit = std::to_string(squad[0].first);
    use.effects.set("armyId", unit);
    use.effects.set("free", std::to_string(addUnits(use.player, unit, squad[0].second * use.count)));
    tellPower(use.player, use.call.pushes);
    return nullptr;
}

static const char* hireBuilder(ItemUse& use) {
    for (Dictionary* queue : rows(use.player.list("queue")))
        if (queue->getInt("type") == kBuilding && queue->getDouble("endTime") > 0) {
            extendRent(*queue, use.amount(), use.call.now);
            for (auto& [key, value] : *queueInfo(use.player, *queue)) use.effects.setObject(value, key.view());
            return nullptr;
        }
    return kCannotUse;
}

static std::vector<ItemKind>& itemKinds() {
    constexpr int kAny = ItemKind::kAny;
    static std::vector<ItemKind> kinds = {
        {1, kAny, hireBuilder, itemIds::kFirstBuilder, itemIds::kLastBuilder},
        {3, 0, openResourcePack},
        {3, 1, openResourcePack},
        {3, 2, openResourcePack},
        {3, 3, openResourcePack},
        {3, 5, giveAmount<Reward::kGold>},
        {3, 7, addDiamonds},
        {3, 16, giveAmount<Reward::kExp>},
        {4, kAny, startItemState},
        {5, kAny, openChest},
        {13, kAny, openPack},
        {22, kAny, startItemState},
        {25, kAny, openChest},
        {33, kAny, addSoldiers},
    };
    return kinds;
}
void addItemKind(const ItemKind& kind) { itemKinds().push_back(kind); }

static const ItemKind* kindOfItem(const Dictionary& item) {
    const int id = item.getInt("id");
    const auto kind = std::find_if(itemKinds().rbegin(), itemKinds().rend(), [&](const ItemKind& each) {
        return each.type == item.getInt("type") && (each.type2 == ItemKind::kAny || each.type2 == item.getInt("type2")) &&
               id >= each.firstId && id <= each.lastId;
    });
    return kind == itemKinds().rend() ? nullptr : &*kind;
}

// --- requests

const Dictionary& itemRecord(const std::string& id) {
    const Dictionary* item = configGroup("goods")->getDictionary(id);
    return item ? *item : *Dictionary::create();
}

static Dictionary* useItems(Call& call, const Dictionary& item, int count) {
    const int id = item.getInt("id");
    if (count < 1 || count > kMostAtOnce || chargeItem(call.player, id, count)) return refusal("102198");
    const ItemKind* kind = kindOfItem(item);
    if (!kind) return refusal(kCannotUse);
    if (highestLevel(call.player, kHeadquarters) < item.getInt("lv_limit")) return refusal("102196");
    ItemUse use{call, call.player, item, count, *Dictionary::create()};
    if (const char* why = kind->use(use)) return refusal(why);
    happened(call.player, {Deed::usedItem, count, id});
    Dictionary* reply = Dictionary::create();
    reply->set("itemId", id);
    reply->set("count", itemCount(call.player, id));
    use.effects.set("remainGold", goldOf(call.player));
    reply->setObject(&use.effects, "itemEffectObj");
    return reply;
}

static Dictionary* useHeldItems(Call& call) {
    const int item = itemOfUuid(call.player, call.params.getString("uuid"));
    return useItems(call, itemRecord(std::to_string(item)), call.params.getInt("num", 1));
}

// Without "batch", a count that is one of the item's bundles ("count;gold|...") costs the bundle's price.
static long long goldPrice(const Dictionary& item, int count, bool isBatch) {
    for (auto [size, gold] : pairs(item.getString("sales")))
        if (size == count && !isBatch) return gold;
    return (long long)item.getInt("price") * count;
}

Dictionary* sellItems(Player& lord, int item, int count, const Price& price, long long gold) {
    if (ownsForGood(lord, item)) return refusal("skin_owned");
    if (count < 1 || count > INT_MAX - itemCount(lord, item)) return refusal(kCannotUse);
    if (const char* why = charge(lord, price, false, gold)) return refusal(why);
    Dictionary* reply = Dictionary::create();
    reply->setObject(addItem(lord, item, count), "item");
    reply->set("remainGold", goldOf(lord));
    happened(lord, {Deed::bought, count, item});
    return reply;
}

static Dictionary* buyItems(Call& call) {
    const Dictionary& item = itemRecord(call.params.getString("itemId"));
    const int count = call.params.getInt("num", 1);
    if (item.getInt("price") <= 0 || item.getBool("denyBuy")) return refusal(kCannotUse);
    if (highestLevel(call.player, kHeadquarters) < item.getInt("lv")) return refusal("102196");
    return sellItems(call.player, item.getInt("id"), count, {}, goldPrice(item, count, call.params.getBool("batch")));
}

static Dictionary* buyAndUseItems(Call& call) {
    Dictionary* bought = buyItems(call);
    if (bought->has("errorCode")) return bought;
    return useItems(call, itemRecord(call.params.getString("itemId")), call.params.getInt("num", 1));
}

// "para" is "targets;materials;counts", each parted by "\" into recipes and those by "|".
static Dictionary* fuse(Call& call) {
    const std::string para = itemRecord(call.params.getString("itemId")).getString("para"), wanted = call.params.getString("targetId");
    const auto parts = splitText(para, ";");
    const int times = call.params.getInt("pernum");
    if (itemRecord(call.params.getString("itemId")).getInt("type") != 13 || parts.size() < 3 || times < 1 || times > kMostAtOnce)
        return refusal(kCannotUse);
    const auto targets = splitText(parts[0], "\\"), materials = splitText(parts[1], "\\"), counts = splitText(parts[2], "\\");
    const size_t recipe = wanted.empty() ? 0 : std::ranges::find(targets, wanted) - targets.begin();
    if (recipe >= std::min({targets.size(), materials.size(), counts.size()})) return refusal(kCannotUse);
    const auto ids = splitText(materials[recipe], "|"), needs = splitText(counts[recipe], "|");
    if (ids.size() != needs.size()) return refusal(kCannotUse);
    Price price;
    for (size_t i = 0; i < ids.size(); ++i) price.items[toInt(ids[i])] += toInt(needs[i]) * times;
    if (const char* why = charge(call.player, price)) return refusal(why);
    Dictionary* made = addItem(call.player, toInt(targets[recipe]), times);
    for (auto [material, count] : price.items) tellItem(call.player, material);
    return made;
}

// What chests hold for sure, for the mall's tips.
static void fillPacks(Player&, double, Dictionary& init) {
    Array* packs = Array::create();
    for (auto& [id, entry] : *configGroup("goods")) {
        const Dictionary& item = *static_cast<Dictionary*>(entry);
        if (item.getInt("type") != 5 || item.has("draw")) continue;
        Dictionary* pack = Dictionary::create();
        pack->set("id", item.getString("id"));
        pack->setObject(previewOf(fixedContents(item, 1)), "reward");
        packs->addObject(pack);
    }
    init.setObject(packs, "store");
}

static const char* orderItem(Order& order) {
    const int item = itemRecord(order.word(0)).getInt("id");
    if (!item) return "no such item";
    addItem(order.player, item, std::max(0, order.number(1, 1)) - itemCount(order.player, item));
    tellItem(order.player, item);
    return nullptr;
}

constexpr HandlerRow itemHandlers[] = {
    {"item.buy", buyItems},
    {"item.buyAndUse", buyAndUseItems},
    {"item.compose", fuse},
    {"item.use", useHeldItems},
};

void addUseRules(Rules& rules) {
    rules.add(itemHandlers);
    rules.add(InitRow{fillPacks});
    rules.add(StartRow{[](Player& lord, double) {
        for (auto [item, count] : startEntries("item")) addItem(lord, item, count);
    }});
    rules.add(SampleRow{[](Player& lord, int, double) { give(lord, parseRewards(configRecord("sampleItems")->getString("contents"))); }});
    rules.add(WordRow{"item", "ID N: sets an item's count", orderItem});
}

}  // namespace server

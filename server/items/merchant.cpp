// The travelling merchant. A lord's "_merchant" holds the day's four "goods" and the "best" offer, as ids of the group "merchant", and
// how often he had them drawn anew.
#include "engine/base/convert.h"
#include "engine/base/random.h"
#include "items.h"
#include "server/deeds.h"
#include "server/marches/march.h"
#include "server/rewards.h"
#include "trade.h"
#include <cmath>

namespace server {

constexpr int kMerchantGoods = 4;
constexpr const char* kMerchantAway = "104940";

static const Dictionary& merchantRow(const std::string& id) { return *configRecord(id); }
static bool holdsGoods(const Array& goods, const std::string& id) {
    for (size_t i = 0; i < goods.count(); ++i)
        if (goods.getString(i) == id) return true;
    return false;
}

static constexpr const char* kSilver = "silver";
static long long silverOf(Player& lord) { return lord.section("resource").getLong(kSilver); }

// What costs silver is offered to those who have it: most lords never do.
static std::string drawMerchantRow(Player& lord, bool best, const Array& except) {
    std::vector<std::string> ids;
    for (auto& [id, entry] : *configGroup("merchant")) {
        const Dictionary& row = *static_cast<Dictionary*>(entry);
        if (row.getInt("priceType") == Reward::kSilver && row.getInt("price") > silverOf(lord)) continue;
        if (!mayGather(lord, row.getInt("priceType")) || !mayGather(lord, row.getInt("itemId"))) continue;  // not opened yet
        if (row.getBool("best") == best && !holdsGoods(except, std::string(id.view()))) ids.emplace_back(id.view());
    }
    return ids[randomInt(0, int(ids.size()) - 1)];
}

// Keeps what the stall holds, and fills it up. One draw in ten holds the best offer.
static void fillStall(Player& lord, Dictionary& stall, const Array& except) {
    Array& goods = *stall.getArray("goods");
    const std::string best = stall.getString("best");
    if (randomInt(0, 9) == 0 && !holdsGoods(goods, best) && !holdsGoods(except, best)) goods.addObject(String::create(best));
    while (goods.count() < kMerchantGoods)
        if (const std::string id = drawMerchantRow(lord, false, goods); !holdsGoods(except, id)) goods.addObject(String::create(id));
}

static void drawStall(Player& lord, Dictionary& stall) {
    stall.setObject(Array::create(), "goods");
    fillStall(lord, stall, *Array::create());
}

static Dictionary& stallOf(Player& lord) {
    Dictionary& stall = todays(lord, "_merchant");
    if (!stall.has("best")) {
        stall.set("best", drawMerchantRow(lord, true, *Array::create()));
        drawStall(lord, stall);
    }
    return stall;
}

static int refreshPrice(const Dictionary& stall) {
    const int made = stall.getInt("refreshes");
    // Through 200, at which clients ask once more.
    return made == 0 ? 0 : 25 << std::min(made - 1, 4);
}

static Dictionary* goodsInfo(const std::string& id) {
    const Dictionary& row = merchantRow(id);
    Dictionary* info = Dictionary::create();
    for (const char* key : {"itemId", "itemNum", "price", "priceType", "type", "color"}) info->set(key, row.getInt(key));
    info->set("num", 1);
    if (const int usual = row.getInt("price_hot"); usual > 0) {
        info->set("price_hot", usual);
        info->set("percent", 100 - row.getInt("price") * 100 / usual);
    }
    return info;
}

static bool isMerchantAway(Player& lord) { return lord.section("businessMan").getInt("isOpen") == 1; }

static Dictionary* listGoods(Call& call) {
    if (isMerchantAway(call.player)) return refusal(kMerchantAway);
    const Dictionary& stall = stallOf(call.player);
    Array* goods = Array::create();
    for (size_t i = 0; i < stall.getArray("goods")->count(); ++i) goods->addObject(goodsInfo(stall.getArray("goods")->getString(i)));
    Dictionary* best = goodsInfo(stall.getString("best"));
    best->set("goodsId", best->getString("itemId") + ";" + best->getString("itemNum"));
    Dictionary* reply = Dictionary::create();
    reply->setObject(goods, "hotItem");
    reply->setObject(best, "bestItem");
    reply->set("goldCost", refreshPrice(stall));
    reply->setObject(number((stall.getInt("day") + 1) * 86400000.), "refreshTime");
    return reply;
}

static Dictionary* refreshGoods(Call& call) {
    Dictionary& stall = stallOf(call.player);
    if (const char* why = chargeGold(call.player, refreshPrice(stall))) return refusal(why);
    stall.set("refreshes", stall.getInt("refreshes") + 1);
    drawStall(call.player, stall);
    Dictionary* reply = listGoods(call);
    reply->set("remainGold", goldOf(call.player));
    return reply;
}

// "priceType" is a resource, gold, or an item.
static const char* chargeForGoods(Player& lord, const Dictionary& row) {
    const int currency = row.getInt("priceType"), amount = row.getInt("price");
    if (currency == Reward::kGold) return chargeGold(lord, amount);
    if (currency > Reward::kGold) return chargeItem(lord, currency, amount);
    Price price;
    if (currency == Reward::kSilver) price.others[kSilver] = amount;
    else price.resources[currency] = amount;
    return charge(lord, price);
}

static Dictionary* buyGoods(Call& call) {
    if (isMerchantAway(call.player)) return refusal(kMerchantAway);
    Dictionary& stall = stallOf(call.player);
    Array &kept = *Array::create(), &sold = *Array::create();
    for (auto& entry : *stall.getArray("goods")) {
        const Dictionary& row = merchantRow(static_cast<String*>(entry.get())->str());
        const bool isMeant = std::ranges::all_of(std::array{"itemId", "itemNum", "price", "priceType"},
                                                 [&](const char* key) { return row.getInt(key) == call.params.getInt(key, -1); });
        (isMeant && !sold.count() ? sold : kept).addObject(entry.get());
    }
    if (!sold.count() || call.params.getInt("num") != 1) return refusal("88160002");

    const Dictionary& row = merchantRow(sold.getString(0));
    if (const char* why = chargeForGoods(call.player, row)) return refusal(why);
    enum { kResource, kItem, kEquipment };
    const int kind = row.getInt("type"), id = row.getInt("itemId"), count = row.getInt("itemNum");
    const Reward goods = kind == kResource ? Reward{id, 0, count} : Reward{kind == kItem ? Reward::kGoods : Reward::kEquip, id, count};
    const Dictionary& given = *totalsOf(*give(call.player, {goods}));
    happened(call.player, {Deed::bought, kind == kItem ? count : 1, id});
    stall.setObject(&kept, "goods");
    fillStall(call.player, stall, sold);

    Dictionary* reply = Dictionary::create();
    if (const Array* items = given.getArray("goods")) reply->setObject(items->getDictionary(0), "item");
    if (Array* equipment = given.getArray("equip")) reply->setObject(equipment, "equip");
    reply->setObject(goodsInfo(kept.getString(kept.count() - 1)), "hotItem");
    reply->setObject(amounts(call.player), "resource");
    reply->set("remainGold", goldOf(call.player));
    return reply;
}

static const char* orderMerchant(Order& order) {
    if (order.word(0) != "away" && order.word(0) != "back") return "away or back?";
    order.player.section("businessMan").set("isOpen", int(order.word(0) == "away"));
    tell(order.player, "push.businessman.refresh", copyOf(order.player.section("businessMan")));
    return nullptr;
}

constexpr HandlerRow merchantHandlers[] = {
    {"hot.item.refresh", refreshGoods},
    {"hot.item.v2.buy", buyGoods},
    {"hot.item.v2.get", listGoods},
};

void addMerchantRules(Rules& rules) {
    rules.add(merchantHandlers);
    rules.add(ChargeRow{kSilver, "102197", silverOf, [](Player& lord, long long amount) {
                            lord.section("resource").set(kSilver, int(silverOf(lord) - amount));
                        }});
    rules.add(StartRow{[](Player& lord, double) { lord.section("businessMan").set("isOpen", 0); }});
    rules.add(WordRow{"merchant", "away|back: sends the merchant on the road, or home", orderMerchant});
}

}  // namespace server

// The VIP store. A lord's "_vipStore" has its "level" (0: closed) and his "points"; "_vipBought" what he has bought on its "day".
#include "server/items/trade.h"
#include "vip.h"

namespace server {

constexpr const char *kStorePoints = "vipStorePoints", *kTooFewStorePoints = "80170016";

static int vipStoreLevel(Player& lord) { return lord.section("_vipStore").getInt("level"); }
static long long storePointsOf(Player& lord) { return lord.section("_vipStore").getInt("points"); }
static void takeStorePoints(Player& lord, long long points) { lord.section("_vipStore").set("points", int(storePointsOf(lord) - points)); }
static int highestStoreLevel() { return int(configGroup("vip_store_level")->count()); }
static int pointsForNextLevel(Player& lord) { return configRecord(std::to_string(8700201 + vipStoreLevel(lord)))->getInt("points"); }

static Price inStorePoints(int points) {
    Price price;
    price.others[kStorePoints] = points;
    return price;
}

static Dictionary* withVipStore(Dictionary* reply, Call& call) {
    constexpr int kOnShow = 2;  // "isGray"; clients drop goods with 1
    const int level = vipStoreLevel(call.player);
    Array *goods = Array::create(), *bought = Array::create();
    for (auto& [id, record] : *configGroup("vip_store_goods")) {
        Dictionary* entry = copyOf(*static_cast<Dictionary*>(record));
        if (entry->getInt("level") > level + 1) continue;
        entry->set("isGray", entry->getInt("level") > level ? kOnShow : 0);
        goods->addObject(entry);
        if (const int count = todays(call.player, "_vipBought").getInt(id.view())) {
            Dictionary* lock = Dictionary::create();
            lock->set("id", entry->getString("id"));
            lock->set("num", count);
            bought->addObject(lock);
        }
    }
    Dictionary* store = Dictionary::create();
    store->set("level", level);
    store->set("activepoint", int(storePointsOf(call.player)));
    store->set("upgradepoint", pointsForNextLevel(call.player));
    store->setObject(goods, "goods");
    store->setObject(bought, "lockGoods");
    reply->setObject(store, "vipstore");
    return reply;
}

static Dictionary* raiseVipStore(Call& call) {
    if (vipStoreLevel(call.player) >= highestStoreLevel()) return refusal("170242");
    if (const char* why = charge(call.player, inStorePoints(pointsForNextLevel(call.player)))) return refusal(why);
    call.player.section("_vipStore").set("level", vipStoreLevel(call.player) + 1);
    return withVipStore(Dictionary::create(), call);
}

static Dictionary* sellVipGoods(Call& call) {
    constexpr int kForPoints = 10;
    const std::string id = call.params.getString("id");
    const Dictionary* goods = configGroup("vip_store_goods")->getDictionary(id);
    if (!goods || goods->getInt("level") > vipStoreLevel(call.player)) return refusal(kOddRequest);
    Dictionary& bought = todays(call.player, "_vipBought");
    if (bought.getInt(id) >= goods->getInt("purchaseLimit")) return refusal("80170015");
    bought.set(id, bought.getInt(id) + 1);

    const int price = goods->getInt("price");
    const bool takesPoints = goods->getInt("currency") == kForPoints;
    Dictionary* sold = sellItems(call.player,
                                 goods->getInt("itemId"),
                                 goods->getInt("count"),
                                 takesPoints ? inStorePoints(price) : Price(),
                                 takesPoints ? 0 : price);
    if (sold->has("errorCode")) return sold;
    Dictionary *reply = Dictionary::create(), *given = Dictionary::create();
    given->setObject(sold->objectForKey("item"), "material");
    reply->setObject(given, "goods");
    reply->set("gold", goldOf(call.player));
    return withVipStore(reply, call);
}

static Dictionary* serveVipStore(Call& call) {
    if (vipOf(call.player).level < kTopVipLevel || !isVip(call.player)) return refusal("170223");
    const std::string method = call.params.getString("method");
    if (method == "upgradeVipStore") return raiseVipStore(call);
    if (method == "purchaseGoods") return sellVipGoods(call);
    return method == "getpanelInfo" ? withVipStore(Dictionary::create(), call) : refusal(kOddRequest);
}

static void fillVipStore(Player& lord, double, Dictionary& init) {
    init.set("vipstorestate", int(vipStoreLevel(lord) > 0));
    init.set("activepoint", int(storePointsOf(lord)));
    init.set("upgradepoint", pointsForNextLevel(lord));
    init.set("maxLevel", highestStoreLevel());
}

void addVipStoreRules(Rules& rules) {
    rules.add(HandlerRow{"vip.store", serveVipStore});
    rules.add(ChargeRow{kStorePoints, kTooFewStorePoints, storePointsOf, takeStorePoints});
    rules.add(InitRow{fillVipStore});
}

}  // namespace server

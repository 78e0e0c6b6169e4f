// The alliance's store: officers stock it with the alliance's points, members buy with their contribution.
#include "engine/base/find.h"
#include "server/city/city.h"
#include "server/deeds.h"
#include "services.h"

namespace server::services {

constexpr const char *kNoPoints = "115827", *kNoContribution = "115826", *kMayNotStock = "115828", *kSoldOut = "alliance_sold_out";

static const Dictionary* goodsOf(Call& call) {  // null: the store doesn't have it
    const Dictionary* goods = configGroup("goods")->getDictionary(call.params.getString("goodsId"));
    return goods && goods->getInt("price_all") > 0 ? goods : nullptr;
}

static Dictionary* stockNews(const Alliance& alliance, int item) {
    const Services& services = servicesOf(alliance);
    return wireOf(
        {{"allianceId", alliance.uid}, {"goodsId", item}, {"num", valueIn(services.stock, item)}, {"alliancePoint", services.points}});
}

static void tellOthers(Player& buyer, const Alliance& alliance, int item) {
    std::vector<Id> others = alliance.uids();
    std::erase(others, buyer.uid);
    tell(others, "al.shop.update", stockNews(alliance, item));
}

static Dictionary* listStock(Call& call) {
    const Alliance* alliance = allianceOf(call.player);
    if (!alliance) return refusal(kNoAlliance);
    Array* all = Array::create();
    for (auto [item, count] : servicesOf(*alliance).stock) all->addObject(wireOf({{"goodsId", item}, {"count", count}}));
    return wireOf({{"goods", all}, {"alliancePoint", servicesOf(*alliance).points}});
}

static Dictionary* stockUp(Call& call) {
    const Alliance* alliance = allianceOf(call.player);
    if (!alliance) return refusal(kNoAlliance);
    if (!hasRight(call.player, ALLIANCE_SHOP)) return refusal(kMayNotStock);
    const Dictionary* goods = goodsOf(call);
    if (!goods || goods->getInt("onsale") == 1) return refusal(kOddRequest);
    if (highestLevel(call.player, kHeadquarters) < goods->getInt("lv")) return refusal("102196");
    const int item = goods->getInt("id"), price = goods->getInt("price_all");
    Services& services = changeServices(*alliance);
    if (services.points < price) return refusal(kNoPoints);
    services.points -= price;
    ++services.stock[item];
    tellOthers(call.player, *alliance, item);
    return stockNews(*alliance, item);
}

static Dictionary* buy(Call& call) {
    const Alliance* alliance = allianceOf(call.player);
    const Dictionary* goods = goodsOf(call);
    if (!alliance || !goods) return refusal(alliance ? kOddRequest : kNoAlliance);
    const int item = goods->getInt("id"), price = goods->getInt("price_all");
    Dictionary& purse = purseOf(call.player);
    if (purse.getInt("accPoint") < price) return refusal(kNoContribution);
    if (goods->getInt("onsale") != 1) {
        int& stock = changeServices(*alliance).stock[item];
        if (stock < 1) return refusal(kSoldOut);
        --stock;
        tellOthers(call.player, *alliance, item);
    }
    purse.set("accPoint", purse.getInt("accPoint") - price);
    happened(call.player, {Deed::boughtFromAlliance, 1, item});
    Dictionary* reply = stockNews(*alliance, item);
    setAll(*reply, {{"point", purse.getInt("accPoint")}, {"goods", addItem(call.player, item, 1)}});
    return reply;
}

constexpr HandlerRow shopHandlers[] = {{"al.shop.buy.al", stockUp}, {"al.shop.buy.usr", buy}, {"al.shop.show", listStock}};

void addAllianceShopRules(Rules& rules) { rules.add(shopHandlers); }

}  // namespace server::services

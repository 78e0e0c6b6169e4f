// The day's hot sale, the merge shop, and gift codes.
#include "engine/base/convert.h"
#include "items.h"
#include "server/mail/mail.h"
#include "server/rewards.h"
#include "states.h"
#include "trade.h"
#include <random>

namespace server {

// --- the hot sale: the same for everybody. "_hotSale" counts what a lord has bought of it.

constexpr int kHotItems = 6, kHotStock = 5;

static std::vector<const Dictionary*> hotItemsOfToday() {
    std::vector<const Dictionary*> items;
    for (auto& [id, entry] : *configGroup("goods"))
        if (auto* item = static_cast<Dictionary*>(entry); item->getInt("pagehot") > 0 && item->getInt("price_hot") > 0)
            items.push_back(item);
    std::ranges::shuffle(items, std::mt19937(dayOf(turnTime())));
    items.resize(std::min<size_t>(items.size(), kHotItems));
    return items;
}

static Dictionary* hotOffer(Player& lord, const Dictionary& item) {
    Dictionary* offer = Dictionary::create();
    offer->set("itemId", item.getInt("id"));
    offer->set("price", item.getInt("price_hot"));
    offer->set("num", kHotStock - todays(lord, "_hotSale").getInt(item.getString("id")));
    return offer;
}

static Dictionary* listHotSale(Call& call) {
    Array* offers = Array::create();
    for (const Dictionary* item : hotItemsOfToday()) offers->addObject(hotOffer(call.player, *item));
    Dictionary* reply = Dictionary::create();
    reply->setObject(offers, "hotItem");
    return reply;
}

static Dictionary* buyHotItem(Call& call) {
    const Dictionary& item = itemRecord(call.params.getString("itemId"));
    const int count = call.params.getInt("num"), price = item.getInt("price_hot");
    if (!std::ranges::count(hotItemsOfToday(), &item) || call.params.getInt("price") != price) return refusal("88160002");
    if (count > hotOffer(call.player, item)->getInt("num")) return refusal("88160003");
    Dictionary* reply = sellItems(call.player, item.getInt("id"), count, {}, (long long)price * count);
    Dictionary& bought = todays(call.player, "_hotSale");
    bought.set(item.getString("id"), bought.getInt(item.getString("id")) + count);
    reply->setObject(hotOffer(call.player, item), "hotItem");
    return reply;
}

// --- the merge shop. "itemid" names a row, or the item that it sells.

static Dictionary* buyInMergeShop(Call& call) {
    constexpr int kMost = 10000;
    const std::string wanted = call.params.getString("itemid");
    const int count = call.params.getInt("itemnum");
    for (auto& [id, entry] : *configGroup("merge_shop")) {
        const Dictionary& row = *static_cast<Dictionary*>(entry);
        if ((row.getString("id") != wanted && row.getString("itemID") != wanted) || count < 1 || count > kMost) continue;
        Price price;
        price.items[itemIds::kMergerToken] = row.getInt("price") * count;
        Dictionary* reply = sellItems(call.player, row.getInt("itemID"), count, price, 0);
        tellItem(call.player, itemIds::kMergerToken);
        return reply;
    }
    return refusal(kOddRequest);
}

// --- gift codes

static const Dictionary* codeRecord(std::string typed) {
    typed.erase(0, typed.find_first_not_of(" \t"));
    typed.erase(typed.find_last_not_of(" \t") + 1);
    for (char& letter : typed) letter = char(std::toupper(uint8_t(letter)));
    for (auto& [id, entry] : *configGroup("gift_code"))
        if (auto* code = static_cast<Dictionary*>(entry); code->getString("code") == typed) return code;
    return nullptr;
}

static Dictionary* redeemCode(Call& call) {
    enum { kAccepted, kUnknown, kUsed, kExpired };
    // A link that started the game brings its code under a name of its own.
    const char* name = call.params.has("code") ? "code" : "telkomselpromotion";
    const Dictionary* code = codeRecord(call.params.getString(name));
    Dictionary &used = call.player.section("_codes"), *reply = Dictionary::create();
    const int result = !code                                                       ? kUnknown
                       : used.has(code->getString("id"))                           ? kUsed
                       : code->has("until") && code->getDouble("until") < call.now ? kExpired
                                                                                   : kAccepted;
    reply->set("result", result);
    if (result != kAccepted) return reply;
    used.set(code->getString("id"), 1);
    if (code->has("contents")) {
        const std::string gift = mailRewardText(parseRewards(code->getString("contents")));
        sendMail(call.player.uid, {.title = "101272", .contents = "88160011", .reward = gift}, call.now);
    }
    Array* buffs = Array::create();
    for (auto [state, seconds] : pairs(code->getString("state"))) {
        Dictionary* buff = Dictionary::create();
        buff->setObject(startState(call.player, state, seconds), "value");
        buffs->addObject(buff);
    }
    reply->set("exchangeType", int(buffs->count() > 0));
    reply->setObject(buffs, "reward");
    return reply;
}

constexpr HandlerRow shopHandlers[] = {
    {"activation.code", redeemCode},
    {"exchange.promotion", redeemCode},
    {"hot.item.buy", buyHotItem},
    {"hot.item.get", listHotSale},
    {"merge.item.buy", buyInMergeShop},
};

void addShopRules(Rules& rules) { rules.add(shopHandlers); }

}  // namespace server

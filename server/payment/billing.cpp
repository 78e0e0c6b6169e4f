// Orders, receipts and credits. An order, "UID-NUMBER-PACKAGE", may be paid however late. A lord's "_orders" has the promise of each of the
// last that were made for him, and "_wanted" that of each package that he last asked for, for the stores that need no order. Which orders
// were credited stands in records of their own, as there is no end to them. Credit and mark belong to one turn, so neither is ever stored
// without the other.
#include "engine/base/convert.h"
#include "engine/base/random.h"
#include "payment.h"
#include "receipt.h"
#include "records/core/effectIds.h"
#include "records/core/staff.h"
#include "server/account/secrets.h"
#include "server/alliance/alliance.h"
#include "server/chat/moderation.h"
#include "server/deeds.h"
#include "server/events/spendAndGet.h"
#include "server/items/redPackets.h"
#include "server/items/states.h"
#include "server/mail/mail.h"
#include "server/net/pages.h"
#include "server/rewards.h"
#include "server/signature.h"
#include "server/stock.h"
#include "server/store.h"
#include "server/wire.h"

namespace server {

enum PayStatus { kPayDone, kPayFailed, kPayKnown, kQuotaSpent };

static Dictionary* payResult(PayStatus status, const std::string& orderId) {
    Dictionary* result = Dictionary::create();
    result->set("status", int(status));
    result->set("orderId", orderId);
    return result;
}

// Clients take only a reply that names what they asked about.
static Dictionary* refusalOf(const char* textKey, const char* key, const std::string& value) {
    Dictionary* reply = refusal(textKey);
    reply->set(key, value);
    return reply;
}

// --- orders

static int goldOfPackage(Player& lord, const Dictionary& package) {
    const bool isDoubled = package.getString("type") == "3" && hasState(lord, stateIds::kDoubleGold);
    return package.getInt("gold_doller") * (isDoubled ? std::max(1, int(effect(lord, effectIds::kGoldFactor)) / 100) : 1);
}

// 0: it pays for none.
static int redPacketOf(const Dictionary& package) {
    constexpr int kRedPacket = 12;
    for (auto [kind, gold] : pairs(package.getString("show_type")))
        if (kind == kRedPacket) return gold;
    return 0;
}

// The money may be heard of long after it was paid. The buyer gets what held when he ordered.
static Dictionary* promiseOf(Player& lord, const Dictionary& package) {
    return wireOf({{"id", package.getString("id")},
                   {"promisedGold", goldOfPackage(lord, package)},
                   {"orderedAt", turnTime()},
                   {"end", package.getDouble("end")}});
}

static Dictionary* promisedPackage(Player& lord, const Dictionary& promise) {
    Dictionary* package = findPackage(lord, promise.getString("id"));
    for (const char* key : {"promisedGold", "orderedAt", "end"})
        if (package) package->setObject(promise.objectForKey(key), key);
    return package;
}

Id makeOrder(Player& lord, const Dictionary& package, const Id& unpaid) {
    constexpr size_t kMost = 100;  // "Buy" may be tapped without end, and never paid
    Dictionary& orders = lord.section("_orders");
    std::vector<Id> ids = orders.allKeys();
    const auto numberOf = [](const Id& order) { return toInt(order.substr(order.find('-') + 1)); };
    std::ranges::sort(ids, {}, numberOf);
    for (size_t i = 0; i + kMost <= ids.size(); ++i) orders.removeObjectForKey(ids[i]);
    const int next = ids.empty() ? 1 : numberOf(ids.back()) + 1;
    const Id order = unpaid.empty() ? fmt::format("{}-{}-{}", lord.uid, next, package.getString("id")) : unpaid;
    orders.setObject(promiseOf(lord, package), order);
    return order;
}

Dictionary* packageOfOrder(Player& lord, const Id& order) {
    const Dictionary& orders = lord.section("_orders");
    if (const Dictionary* promise = orders.getDictionary(order)) return promisedPackage(lord, *promise);
    if (orders.has(order)) return findPackage(lord, orders.getString(order));  // an old one, of which only the package was kept
    const auto parts = splitText(order, "-");
    return parts.size() == 3 && parts[0] == lord.uid ? findPackage(lord, std::string(parts[2])) : nullptr;
}

constexpr Kind<bool> kPaidOrders{"paidOrder"};
static Id paidKey(const Player& lord, const Id& order) { return lord.uid + "/" + sha256Of(order); }  // a store's order may be any text
bool isOrderPaid(const Player& lord, const Id& order) { return read(kPaidOrders, paidKey(lord, order)); }
static void markPaid(const Player& lord, const Id& order) { edit(kPaidOrders, paidKey(lord, order)) = true; }

// Earlier versions kept them with the lord.
static void moveOldPaidOrders(double) {
    for (const Player* each : lookAtAll()) {
        const Dictionary* paid = each->state->getDictionary("_paid");
        if (!paid) continue;
        for (const Id& order : paid->allKeys()) markPaid(*each, order);
        lord(each->uid).state->removeObjectForKey("_paid");
    }
}

static Dictionary* checkBeforePaying(Call& call) {
    const std::string product = call.params.getString("productId");
    const Dictionary* package = findPackage(call.player, product);
    if (const char* why = whyNotSold(call.player, package)) return refusalOf(why, "productId", product);
    Dictionary* reply = Dictionary::create();
    reply->set("productId", product);
    reply->set("selfOrderId", makeOrder(call.player, *package));
    return reply;
}

// --- the credit

// "item", "equipment", and one of "random_show" ("id,per cent|...").
static Rewards goodsOfPackage(const Dictionary& package) {
    Rewards goods = parseRewards(package.getString("item"));
    for (auto [id, count] : pairs(package.getString("equipment"))) goods.push_back({Reward::kEquip, id, count});
    int roll = randomInt(0, 99);
    for (auto [item, chance] : pairs(replaceAll(package.getString("random_show"), ",", ";")))
        if ((roll -= chance) < 0) {
            goods.push_back(Reward::item(item));
            break;
        }
    return goods;
}

// "gift" goes to each other member of the buyer's alliance.
static void treatAlliance(Player& buyer, const Dictionary& package) {
    const Alliance* alliance = allianceOf(buyer);
    if (!alliance || package.getString("gift").empty()) return;
    const Mail mail{.title = "88160023",
                    .contents = mailText("88160024", {buyer.name()}),
                    .reward = mailRewardText(parseRewards(package.getString("gift")))};
    for (const Id& member : alliance->uids())
        if (member != buyer.uid && !hasBlocked(*lookAt(member), buyer.uid)) sendMoreOf(member, mail, turnTime());
}

static void giveGoods(Player& lord, const Dictionary& package, Dictionary& result) {
    const int gold = package.has("promisedGold") ? package.getInt("promisedGold") : goldOfPackage(lord, package);
    give(lord, {{Reward::kGold, 0, gold}});
    result.set("packageGold", gold);
    Array* given = give(lord, goodsOfPackage(package));
    result.setObject(given, "reward");
    if (Array* equipment = totalsOf(*given)->getArray("equip")) result.setObject(equipment, "equip");
    if (const int total = redPacketOf(package)) addPaidRedPacket(lord, total);
    for (const PackageRow& row : addedPackageRows())
        if (row.credited) row.credited(lord, package, result);
    result.set("gold", goldOf(lord));
}

// The first answer may have been lost.
static void tellAgain(Player& lord) {
    Dictionary* gold = Dictionary::create();
    gold->set("gold", goldOf(lord));
    tell(lord, "push.pay", gold);
    for (Dictionary* item : rows(lord.list("items"))) tell(lord, "push.item.add", copyOf(*item));
    tell(lord, "push.city.refresh", amounts(lord));
}

// No window: others would open as many over his city as they like.
static void tellOfPresent(const Player& buyer, const Player& receiver, const Dictionary& present) {
    tell(receiver, "push.pay", wireOf("gold", present.getInt("gold")));
    tell(receiver, "push.receive.reward", wireOf("reward", present.getArray("reward")));
    if (Array* pieces = present.getArray("equip")) tell(receiver, "push.edit.equip", wireOf("equipArray", pieces));
    sendMoreOf(receiver.uid, {.title = "present_title", .contents = mailText("present_text", {buyer.name()})}, turnTime());
}

Dictionary* credit(Player& buyer, const Dictionary& package, const std::string& orderId, Player* receiver) {
    if (isOrderPaid(buyer, orderId)) {
        tellAgain(buyer);
        return payResult(kPayKnown, orderId);
    }
    const std::string id = package.getString("id");
    const bool isEarned = package.getInt("amount") > 0;  // by inviting friends: it counts nowhere as bought
    const int baseGold = isEarned ? 0 : package.getInt("gold_doller") + redPacketOf(package), today = dayOf(turnTime());
    Dictionary &user = buyer.section("user"), *result = payResult(kPayDone, orderId);
    if (!isEarned) {
        if (!buyer.state->has("_lastPayDay")) result->set("first_pay", 1);
        if (buyer.state->getInt("_lastPayDay") != today) result->set("first_pay_today", 1);
        buyer.state->set("_lastPayDay", today);
    }
    markPaid(buyer, orderId);
    user.set("payTotal", int(std::min<long long>(user.getLong("payTotal") + baseGold, INT_MAX)));
    result->set("itemId", id);
    result->set("cost", package.getString("dollar"));
    result->set("payTotal", user.getInt("payTotal"));

    if (receiver && receiver != &buyer) {
        Dictionary *present = payResult(kPayDone, ""), *to = Dictionary::create();
        giveGoods(*receiver, package, *present);
        tellOfPresent(buyer, *receiver, *present);
        to->set("receiverId", receiver->uid);
        to->set("receiverName", receiver->name());
        result->set("exchangegift", true);
        result->setObject(to, "exchangeto");
    } else {
        giveGoods(buyer, package, *result);
        markBought(buyer, package);
        if (package.getString("runs") != "random" && findPackage(buyer, id)) result->setObject(findPackage(buyer, id), "exchange");
    }
    treatAlliance(buyer, package);
    if (!isEarned) {
        happened(buyer, {Deed::paid, baseGold, toInt(id)});
        countSpending(buyer, baseGold, package.getDouble("orderedAt"));
    }
    if (const int points = spendPointsOf(buyer)) result->set("repay_add", points);
    return result;
}

void pushCredit(Player& buyer, Dictionary* result) {
    result->set("buy_gold_pack", 1);
    tellAhead(buyer, "push.pay", result);
}

// --- receipts

// Such a promise holds for one purchase, and for a week.
static Dictionary* wantedPackage(Player& lord, const std::string& item) {
    Dictionary* package = findPackage(lord, item);
    const Dictionary* promise = package ? lord.section("_wanted").getDictionary(package->getString("id")) : nullptr;
    const bool holds = promise && turnTime() < promise->getDouble("orderedAt") + 7 * 86400;
    return holds ? promisedPackage(lord, *promise) : package;
}

// Of a present for somebody who has blocked the buyer, the goods are his own.
static Player* receiverOf(const Player& buyer, const Id& uid) {
    Player* receiver = findLord(uid);
    return receiver && !hasBlocked(*receiver, buyer.uid) ? receiver : nullptr;
}

// What was paid for stands in the signed data alone. An item "9000_1002" is a present. Null: there is no such package at that price.
static Dictionary* redeem(Player& buyer, const TestReceipt& receipt, const Id& receiver) {
    const std::string item(splitText(receipt.item, "_")[0]);
    const Dictionary* ordered = packageOfOrder(buyer, item);
    const Dictionary* package = ordered ? ordered : wantedPackage(buyer, item);
    if (!package || (receipt.product != package->getString("product_id") && receipt.product != package->getString("dollar")))
        return nullptr;
    Dictionary* result = credit(buyer, *package, receipt.order, receiverOf(buyer, receiver));
    if (ordered) markPaid(buyer, item);
    else if (result->getInt("status") == kPayDone) buyer.section("_wanted").removeObjectForKey(package->getString("id"));
    return result;
}

// For every store: each has its own names for the order and for the receipt.
static Dictionary* verifyReceipt(Call& call) {
    const std::string orderId = call.params.getString("orderId", call.params.getString("txid"));
    std::string packed = call.params.getString("signData") + ":" + call.params.getString("signature");
    for (const char* key : {"signdata", "nonce", "openid", "amazonUserId", "sSignedData"})
        if (call.params.has(key)) packed = call.params.getString(key);
    const auto receipt = TestReceipt::unpack(packed);
    if (!receipt || receipt->order != orderId) return payResult(kPayFailed, orderId);
    if (receipt->buyer != call.player.uid) return refusalOf("88160025", "orderId", orderId);
    Dictionary* result = redeem(call.player, *receipt, call.params.getString("toUID"));
    return result ? result : refusalOf("payment_kept", "orderId", orderId);  // so its store keeps it, and it comes again
}

// Publishers and card sellers tell the server themselves. The answer is the status. Every client could sign a receipt in another's name, so
// the buyer's own secret comes with it.
static std::optional<std::string> hearBilling(const PageQuery& query) {
    const auto receipt = TestReceipt::unpack(valueOf(query, "receipt"));
    Player* buyer = receipt ? findLord(receipt->buyer) : nullptr;
    if (!buyer || !mayPlay(*buyer, valueOf(query, "secret"), "")) return std::nullopt;
    Dictionary* result = redeem(*buyer, *receipt, "");
    if (!result) return std::nullopt;
    pushCredit(*buyer, result);
    return result->getString("status");
}

// The code that the card's seller gets is the order and its product.
static Dictionary* startMycard(Call& call) {
    const Dictionary* package = findPackage(call.player, call.params.getString("produceId"));
    if (const char* why = whyNotSold(call.player, package)) return refusal(why);
    Dictionary* reply = Dictionary::create();
    reply->set("authcode", makeOrder(call.player, *package) + "/" + package->getString("product_id"));
    return reply;
}

static Dictionary* checkMycard(Call& call) {
    const std::string code = call.params.getString("authcode");
    if (!isOrderPaid(call.player, code.substr(0, code.find('/')))) return refusal("E100042");
    Dictionary* reply = Dictionary::create();
    reply->set("resultcode", "1");
    return reply;
}

// --- game masters pay from a quota of whole dollars

constexpr int kMonthlyQuota = 100;

static Dictionary& quotaOf(Player& lord) {
    const std::chrono::year_month_day date{std::chrono::sys_days(std::chrono::days(dayOf(turnTime())))};
    const int month = int(date.year()) * 12 + int(unsigned(date.month()));
    Dictionary& quota = lord.section("_gmQuota");
    if (quota.getInt("month") != month) quota.set("gmGold", 0);
    quota.set("month", month);
    quota.set("gmGoldLimit", kMonthlyQuota);
    return quota;
}

static Dictionary* payByQuota(Call& call) {
    const std::string orderId = call.params.getString("orderId");
    const Dictionary* package = findPackage(call.player, call.params.getString("itemId"));
    if (const char* why = staff::paysFromQuota(call.player.gmFlag()) ? whyNotSold(call.player, package) : kOddRequest)
        return refusalOf(why, "orderId", orderId);
    Dictionary& quota = quotaOf(call.player);
    const int used = quota.getInt("gmGold") + toInt(package->getString("dollar"));
    Dictionary* result = used > kMonthlyQuota ? payResult(kQuotaSpent, "") : credit(call.player, *package, "test " + orderId);
    if (result->getInt("status") == kPayDone) quota.set("gmGold", used);
    Dictionary* told = copyOf(quota);
    if (used > kMonthlyQuota) told->set("error", 1);
    result->set("orderId", orderId);
    result->setObject(told, "gmGoldInfo");
    return result;
}

static void fillQuota(Player& lord, double, Dictionary& init) {
    if (!staff::paysFromQuota(lord.gmFlag())) return;
    Dictionary* told = copyOf(init.getDictionary("lord") ? *init.getDictionary("lord") : *Dictionary::create());
    for (const char* key : {"gmGold", "gmGoldLimit"}) told->set(key, quotaOf(lord).getInt(key));
    init.setObject(told, "lord");
}

static Dictionary* noteInterest(Call& call) {
    if (const Dictionary* package = findPackage(call.player, call.params.getString("exchangeId")))
        call.player.section("_wanted").setObject(promiseOf(call.player, *package), package->getString("id"));
    return Dictionary::create();
}

constexpr HandlerRow billingHandlers[] = {
    {"mycard.check", checkMycard},
    {"mycard.start", startMycard},
    {"pay", verifyReceipt},
    {"pay.action", noteInterest},
    {"pay.amazon", verifyReceipt},
    {"pay.android", verifyReceipt},
    {"pay.before.check", checkBeforePaying},
    {"pay.ios", verifyReceipt},
    {"pay.test", payByQuota},
    {"pay.tstore", verifyReceipt},
};

void addBillingRules(Rules& rules) {
    rules.add(billingHandlers);
    rules.add(InitRow{fillQuota});
    rules.add(MendRow{"paid orders", moveOldPaidOrders});
    addPage({"/billing", hearBilling});
}

}  // namespace server

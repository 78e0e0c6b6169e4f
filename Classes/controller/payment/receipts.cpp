// A receipt's way to the server, and the cache that keeps it until the server has answered.
#include "Ext/CCCommonUtils.h"
#include "Ext/shorthands.h"
#include "PayController.h"
#include "commands/payment/PaymentCommands.h"
#include "controller/net/NetController.h"
#include "engine/base/convert.h"
#include "paymentMethods.h"
#include "records/data.h"

namespace {
using R = StoreReceipt;
struct ReceiptStore {
    const char *name, *request, *platform;  // the last one is sent as "pf"
    bool isCached;
    std::vector<std::pair<const char*, std::string R::*>> params;
};

const ReceiptStore* storeOfReceipt(const StoreReceipt& receipt) {
    // clang-format off
    static const ReceiptStore stores[] = {
        {"google",     "pay",         "",           false, {{"orderId", &R::orderId}, {"itemId", &R::itemId}, {"productId", &R::productId}, {"purchaseTime", &R::purchaseTime}, {"signData", &R::data}, {"signature", &R::signature}}},
        {"cafebazaar", "pay.android", "cafebazaar", false, {{"orderId", &R::orderId}, {"itemId", &R::itemId}, {"productId", &R::productId}, {"purchaseTime", &R::purchaseTime}, {"signData", &R::data}, {"signature", &R::signature}}},
        {"tencent",    "pay.android", "tencent",    false, {{"orderId", &R::orderId}, {"itemId", &R::itemId}, {"openid", &R::data}}},
        {"nstore",     "pay.android", "nstore",     true,  {{"orderId", &R::orderId}, {"itemId", &R::itemId}, {"nonce", &R::data}, {"paymentSeq", &R::orderId}}},
        {"onestore",   "pay.tstore",  "",           true,  {{"txid", &R::orderId}, {"signdata", &R::data}}},
        {"amazon",     "pay.amazon",  "",           true,  {{"orderId", &R::orderId}, {"itemId", &R::itemId}, {"sku", &R::productId}, {"purchaseTime", &R::purchaseTime}, {"amazonUserId", &R::data}, {"productType", &R::productType}}},
        {"AppStore",   "pay.ios",     "",           true,  {{"orderId", &R::orderId}, {"itemId", &R::itemId}, {"productId", &R::productId}, {"sSignedData", &R::data}}},
    };
    // clang-format on
    const auto store = std::ranges::find(stores, receipt.store, &ReceiptStore::name);
    return store == std::end(stores) ? nullptr : store;
}

void consumeReceipt(const StoreReceipt& receipt, int status) {
    if (receipt.store == "AppStore" || (receipt.store == "google" && !data().isGoogle())) return;
    const bool atPlatform = data().isAmazon() || data().isOnestore();
    JavaBridge::getInstance().run(atPlatform ? java::payment::consumeAtPlatform : java::payment::consume, receipt.orderId, status);
}
}

void PayController::callPaymentCheck(StoreReceipt receipt) {
    data().supportViewOpened = m_mayNeverAnswer = false;
    const ReceiptStore* store = storeOfReceipt(receipt);
    if (!store) return endPurchase();
    if (receipt.store == "google") receipt.itemId = m_package ? m_package->id : "";  // the signed data name the order
    else if (receipt.itemId.empty()) receipt.itemId = m_itemId.empty() ? settings().getStringForKey("catch_item_id") : m_itemId;
    if (receipt.store == "onestore") {
        settings().setStringForKey("tstore_txid_cache", receipt.orderId);
        settings().setStringForKey("tstore_receipt_cache", receipt.data);
        setItemId(receipt.itemId);
    }
    if (store->isCached) addOrderCache(receipt);
    if (receipt.store == "onestore" && !net().isConnected()) return endPurchase();  // the cache sends it later
    verify(receipt);
}

void PayController::verify(const StoreReceipt& whole) {
    const ReceiptStore& store = *storeOfReceipt(whole);
    StoreReceipt receipt = whole;
    std::string receiver;
    if (const auto parts = splitText(whole.itemId, "_"); parts.size() > 1 && (whole.store == "amazon" || whole.store == "AppStore")) {
        if (parts[0].empty() || parts[1].empty()) return endPurchase();
        receipt.itemId = parts[0];
        receiver = parts[1];
    }
    // Where the server has made an order, the item id is that one's.
    const std::string package = m_package && receipt.itemId == m_itemId ? m_package->id : receipt.itemId;
    if (receiver.empty()) setGoldExchangeSaleBoughtFlag(package, true);

    auto* request = new PaymentCommand(store.request, receipt.orderId, package);
    for (auto [key, member] : store.params) request->putParam(key, receipt.*member);
    if (*store.platform) request->putParam("pf", store.platform);
    if (!receiver.empty()) request->putParam("toUID", receiver);
    if (receipt.store == "google" && data().isPaypal())
        request->with("pf", data().platform)->with("cid", receipt.orderId.starts_with("Alipay") ? "Alipay" : "PayPal");
    request->askAgain();  // each order is credited once
    request->then([receipt](const Dictionary& reply) {
        if (receipt.store == "google" || receipt.store == "AppStore") (new GoldExchangeInfoCommand)->sendAndRelease();
        if (reply.has("status")) consumeReceipt(receipt, reply.getInt("status"));  // or else it waits for the next start
    });
    request->sendAndRelease();
}

// --- the cache: records of ten fields, of which the last three are empty

constexpr const char *kOrderCache = "MUVPurchaseInfoList", *kDoneOrders = "MUV_PURCHASE_SUCCESSED_KEY";
constexpr const char *kBetweenOrders = "|*|", *kBetweenFields = "|#|";

std::vector<StoreReceipt> PayController::cachedOrders() {
    const std::string cache = settings().getStringForKey(kOrderCache);
    std::vector<StoreReceipt> orders;
    for (std::string_view record : splitText(cache, kBetweenOrders)) {
        const auto views = splitText(record, kBetweenFields);
        const std::vector<std::string> field(views.begin(), views.end());
        if (field.size() == 10) orders.push_back({field[0], field[1], field[2], field[3], field[4], field[5], field[6]});
    }
    return orders;
}

static void writeOrderCache(const std::vector<StoreReceipt>& orders) {
    std::vector<std::string> records;
    for (const StoreReceipt& order : orders) {
        const std::string fields[10] = {
            order.store, order.orderId, order.data, order.productId, order.itemId, order.productType, order.purchaseTime};
        records.push_back(fmt::format("{}", fmt::join(fields, kBetweenFields)));
    }
    settings().setStringForKey(kOrderCache, fmt::format("{}", fmt::join(records, kBetweenOrders)));
    settings().flush();
}

void PayController::addOrderCache(const StoreReceipt& receipt) {
    std::vector<StoreReceipt> orders = cachedOrders();
    if (checkPurchaseSuccessed(receipt.orderId) || std::ranges::count(orders, receipt.orderId, &StoreReceipt::orderId)) return;
    orders.insert(orders.begin(), receipt);
    writeOrderCache(orders);
}

void PayController::removeOrderCache(const std::string& orderId) {
    std::vector<StoreReceipt> orders = cachedOrders();
    std::erase_if(orders, [&](const StoreReceipt& order) { return order.orderId == orderId; });
    if (!settings().getStringForKey(kOrderCache).empty()) writeOrderCache(orders);
}

bool PayController::checkPurchaseSuccessed(const std::string& orderId) {
    const std::string done = settings().getStringForKey(kDoneOrders);
    return !orderId.empty() && std::ranges::count(splitText(done, kBetweenOrders), orderId) > 0;
}

void PayController::addToPurchaseIdList(const std::string& orderId) {
    if (orderId.empty()) return;
    if (!checkPurchaseSuccessed(orderId)) {
        const std::string done = settings().getStringForKey(kDoneOrders);
        settings().setStringForKey(kDoneOrders, done.empty() ? orderId : done + kBetweenOrders + orderId);
        settings().flush();
    }
    removeOrderCache(orderId);
    checkPurchaseInfoList();
}

void PayController::checkPurchaseInfoList() {
    for (const StoreReceipt& order : cachedOrders()) {
        if (std::ranges::count(m_sentAgain, order.orderId) || !storeOfReceipt(order)) continue;
        m_sentAgain.push_back(order.orderId);
        return verify(order);
    }
    checkHistoryPurchase();
}

void PayController::collectOpenPurchases() {
    m_sentAgain.clear();
    data().purchaseHistoryChecked = false;
    checkPurchaseInfoList();
}

void PayController::checkHistoryPurchase() {
    if (!std::exchange(data().purchaseHistoryChecked, true)) JavaBridge::getInstance().run(java::payment::queryHistoryPurchase);
}

#include "PayController.h"
#include "Ext/CCCommonUtils.h"
#include "Ext/CCDevice.h"
#include "Ext/CCSafeNotificationCenter.h"
#include "Ext/GUI/YesNoDialog.h"
#include "Ext/shorthands.h"
#include "Ext/tell.h"
#include "Ext/utils/written.h"
#include "commands/Request.h"
#include "commands/payment/PaymentCommands.h"
#include "controller/city/FunBuildController.h"
#include "controller/items/ToolController.h"
#include "controller/lua/LuaController.h"
#include "controller/lua/luaHooks.h"
#include "controller/platform/AppLibHelper.h"
#include "controller/social/FBUtilies.h"
#include "engine/base/convert.h"
#include "paymentMethods.h"
#include "paymentResult.h"
#include "records/core/notices.h"
#include "records/data.h"
#include "records/payment/StoreState.h"
#include "records/payment/notices.h"

static CCSafeObject<PayController> s_payments;

PayController* PayController::getInstance() {
    if (!s_payments) s_payments = CCSafeObject<PayController>::adopt(new PayController());
    return s_payments;
}
void PayController::purgeData() { s_payments = nullptr; }

// A publisher's screen may close without a word. What was paid there still comes by a push, so all but the state is kept.
PayController::PayController() {
    auto returned = [this](Ref*) {
        if (std::exchange(m_mayNeverAnswer, false)) m_state = kIdle;
    };
    CCSafeNotificationCenter::getInstance()->add(this, returned, notice::gameInForeground);
}

// --- the channels

static std::string priceOfRow(const std::string& productId, std::string GoldPricesItem::* column) {
    std::string price = "-1";
    for (const GoldPricesItem& row : storeState().goldPricesList)
        if (row.product_id == productId && !(row.*column).empty()) price = row.*column;
    return price;
}

static std::string priceOfStore(const std::string& dollar, const std::string& productId) {
    if (const std::string own = productId.empty() ? "" : settings().getStringForKey(productId); !own.empty()) return own;
    const std::string symbol = settings().getStringForKey("gp_price_symbole");
    const float price = float(toDouble(dollar)) * float(settings().getDoubleForKey("gp_price_exchange_rate"));
    if (symbol.empty() || price <= 0) return "US $" + dollar;
    return settings().getBoolForKey("gp_price_symbole_back") ? fmt::format("{:.2f}{}", price, symbol)
                                                             : fmt::format("{}{:.2f}", symbol, price);
}

struct PayChannels {
    using Text = const std::string&;
    struct Row {
        const char* region;  // "cn_": all that begin so; "": all others
        bool checksFirst;    // the server makes an order, whose id goes to the billing in place of the package's
        void (*start)(PayController& payments, GoldExchangeItem& package);
        const char* currency;
        std::string (*price)(Text dollar, Text productId);
    };

    static void byStore(PayController& payments, GoldExchangeItem& package) {
        if (payments.leaveForBilling(java::payment::callBuyGold))
            JavaBridge::getInstance().run(java::payment::callBuyGold, package.product_id, payments.m_itemId, std::string());
    }
    static void byStoreOrPayPal(PayController& payments, GoldExchangeItem& package) {
        if (!data().isPaypal()) return byStore(payments, package);
        if (!payments.leaveForBilling(java::payment::payPal)) return;
        payments.m_mayNeverAnswer = true;
        JavaBridge::getInstance().run(java::payment::payPal, package.toJson(), player().uid);
    }
    static void byPublisher(PayController& payments, GoldExchangeItem& package) {
        if (!payments.leaveForBilling(java::publisher::doPay)) return;
        payments.m_mayNeverAnswer = true;
        GamePublisher::doPay(player().uid, payments.m_itemId, package.dollar, package.gold_doller, lang(package.name));
    }
    static void byMycard(PayController& payments, GoldExchangeItem& package) {
        if (!CCDevice::isMycardPermissionAvailable() || package.product_id.empty()) return payments.endPurchase();
        auto authorized = [](const Dictionary& reply) {
            const std::string code = reply.getString("authcode");
            if (code.empty()) return ended();
            if (PayController::getInstance()->leaveForBilling(java::payment::mycardPay))
                JavaBridge::getInstance().run(java::payment::mycardPay, code);
        };
        (new MycardStartCommand(package.product_id, package.id))->then(authorized)->orElse(ended)->sendAndRelease();
    }
    // The window covers the game, and closes without a word.
    static void byWeb(PayController& payments, GoldExchangeItem& package) {
        if (!paymentHooks().openWebPayment) return payments.onPayFailed(-1);
        payments.m_state = PayController::kIdle;
        paymentHooks().openWebPayment(package.id, PayController::getDollarText(package.dollar, package.product_id));
    }
    static void ended() { payments().endPurchase(); }
    static std::string inDollars(Text dollar, Text) { return "US $" + dollar; }

    static const Row& current() {
        // clang-format off
        static constexpr Row rows[] = {
            {"market_global", true,  byStoreOrPayPal, "",    priceOfStore},
            {"amazon",        true,  byPublisher,     "US",  inDollars},
            {"onestore",      false, byPublisher,     "₩",   [](Text dollar, Text) { return fmt::format("₩{:.0f}", std::ceil(toDouble(dollar) * 10) * 110); }},
            {"cafebazaar",    false, byStore,         "IRR", [](Text dollar, Text) { return written::count((long long)std::ceil(toDouble(dollar)) * 35000) + "IRR"; }},
            {"mycard",        false, byMycard,        "TWD", [](Text, Text product) { return "TWD " + priceOfRow(product, &GoldPricesItem::mycard); }},
            {"mol",           false, byWeb,           "THB", [](Text, Text product) { return "THB " + priceOfRow(product, &GoldPricesItem::mol); }},
            {"cn_",           true,  byPublisher,     "RMB", [](Text dollar, Text) { return "￥" + PayController::getPriceCNY(dollar); }},
            {"",              false, byPublisher,     "US",  inDollars},
        };
        // clang-format on
        const std::string region = data().isChina() ? "cn_" : data().publishRegion;
        return *std::ranges::find_if(rows, [&](const Row& row) { return region == row.region || !*row.region; });
    }
};

std::string PayController::getDollarText(const std::string& dollar, const std::string& productId) {
    return PayChannels::current().price(dollar, productId);
}

std::string PayController::getCountryCode() {
    const char* currency = PayChannels::current().currency;
    return *currency ? currency : settings().getStringForKey("gp_currency_code");
}

// --- from the tap to the billing

bool PayController::callPayment(GoldExchangeItem* package, const std::string& fromView, Callback success) {
    if (!package) toast("88160029");  // it was bought, or has ended, while its page was open
    if (!package || m_state != kIdle) return false;
    if (package->isEarned()) {
        luaHooks().openInviteForPackage(*package);
        return false;
    }
    m_state = kWaiting;
    m_package = package;
    m_fromView = fromView;
    m_success = std::move(success);
    if (!std::exchange(m_isRecording, true)) {
        auto recorded = [] { getInstance()->m_isRecording = false; };
        (new PayRecordCommand(package->id))->then([=](const Dictionary&) { recorded(); })->orElse(recorded)->sendAndRelease();
    }
    if (staff::paysFromQuota(player().gmFlag) && data().gmGoldLimit >= data().gmGold + toInt(package->dollar)) callLocalPaymentTest();
    else paymentFunction();
    return true;
}

void PayController::callPaymentToFriend(GoldExchangeItem*, const std::string&) { tell("payment_not_for_others"); }

void PayController::paymentFunction() {
    m_state = kWaiting;
    const bool lacksServices = data().publishRegion == "market_global" && !data().isGoogle();
    if (PayChannels::current().checksFirst && !lacksServices) {
        (new PaymentBeforeCheckCommand(m_package->product_id, getCountryCode()))
            ->then([](const Dictionary& reply) { getInstance()->startChannel(reply.getString("selfOrderId")); })
            ->orElse(PayChannels::ended)
            ->sendAndRelease();
        return;
    }
    if (!data().isMycard() || CCDevice::isMycardPermissionAvailable())
        FBUtilies::appEventGiftPackage(m_fromView, m_package->id, toInt(m_package->id), buildings().getMainCityLv(), player().level);
    startChannel(m_package->id);
}

void PayController::startChannel(const std::string& itemId) {
    if (!m_package) return;
    if (itemId.empty()) return onPayFailed(-1);  // nobody would know what the money was for
    setItemId(itemId);
    PayChannels::current().start(*this, *m_package);
}

// An outside screen comes to the front: windows and session must still be there when the player returns.
bool PayController::leaveForBilling(const JavaMethod& method) {
    const bool isThere = JavaBridge::getInstance().has(method);
    data().supportViewOpened = data().paymentInProgress = isThere;
    if (!isThere) onPayFailed(-1);
    return isThere;
}

void PayController::setItemId(const std::string& itemId) {
    m_itemId = itemId;
    settings().setStringForKey("catch_item_id", itemId);
    settings().flush();
}

void PayController::initBilling() { JavaBridge::getInstance().run(java::payment::callPayInit); }

void PayController::mycardCheck(const std::string& authCode) {
    (new MycardCheckCommand(authCode))
        ->then([](const Dictionary&) { getInstance()->m_state = kIdle; })
        ->orElse(PayChannels::ended)
        ->sendAndRelease();
}

// --- its ends

void PayController::endPurchase() {
    m_state = kIdle;
    m_success = nullptr;
    m_mayNeverAnswer = false;
    // The billing lay over the game: no return from it will say that the player was out.
    if (!data().inBackground) data().supportViewOpened = data().paymentInProgress = false;
    pendingRedPacket.reset();
    scripting().setIsPaying(false);
}

void PayController::onPayFailed(int code) {
    data().supportViewOpened = false;
    endPurchase();
    if (code != -1) return;
    postNotification("pay_failed");
    showErrorDialog();
}

void PayController::showErrorDialog() {
    const std::string store = data().publishRegion == "market_global" ? "Google" : data().publishRegion;
    if (!store.empty()) YesNoDialog::showYesDialog(lang("101296", store));
}

PayController::Callback PayController::takeSuccessCallBack(const std::string& packageId) {
    return m_package && m_package->id == packageId ? std::exchange(m_success, nullptr) : nullptr;
}

void PayController::setGoldExchangeSaleBoughtFlag(const std::string& packageId, bool bought) {
    if (GoldExchangeItem* package = storeState().find(packageId); package && package->type == "3") package->saleBought = bought;
}

void PayController::sendHongbao() {
    const auto packet = std::exchange(pendingRedPacket, std::nullopt);
    if (packet && m_package && m_package->redPacketGold() > 0)
        tools().stratSendRedPacket(packet->range, packet->total, packet->count, packet->itemId, packet->message, false);
}

// --- game masters, who pay from a monthly quota, and the invitations' package

void PayController::callLocalPaymentTest() {
    constexpr const char* kCard = "9007";
    const std::string id = m_package->id;
    auto* request = new PaymentCommand("pay.test", std::to_string(data().getTimeStamp()), id);
    request->with("itemId", id)->with("orderId", request->orderId());
    request->then([id](const Dictionary& reply) {
        if (const Dictionary* quota = reply.getDictionary("gmGoldInfo")) getInstance()->readQuota(*quota);
        if (id == kCard) postNotification(notice::monthCardsChanged);
        else (new GoldExchangeInfoCommand)->sendAndRelease();
    });
    request->sendAndRelease();
}

void PayController::readQuota(const Dictionary& quota) {
    data().gmGoldLimit = quota.getDouble("gmGoldLimit");
    data().gmGold = quota.getDouble("gmGold");
    if (!quota.has("error")) return toastText(fmt::format("每月配额:{:.2f} 已经使用:{:.2f}", data().gmGoldLimit, data().gmGold));
    toastText(fmt::format("每月配额使用完({:.2f}/{:.2f})，将进入正常支付流程！", data().gmGold, data().gmGoldLimit));
    if (m_package) paymentFunction();
}

void PayController::getFacebookReward(const std::string& itemId) {
    auto* request = new PaymentCommand("invite.exchange.reward", std::to_string(data().getTimeStamp()), itemId);
    request->with("sns", "facebook")->with("itemId", itemId)->with("orderId", request->orderId());
    request->then([](const Dictionary&) { (new GoldExchangeInfoCommand)->sendAndRelease(); })->sendAndRelease();
}

// --- a payment without a package

void PayController::payForGold(int gold, const std::string& gross, const std::string& currency, std::function<void(int)> callback) {
    pay("todo", std::to_string(gold), gross, currency, std::to_string(gold) + " Gold", std::move(callback));
}

void PayController::pay(const std::string& productId, const std::string& amount, const std::string& gross, const std::string& currency,
                        const std::string& description, std::function<void(int)> callback) {
    if (m_state != kIdle || !JavaBridge::getInstance().has(java::payment::genericPay)) return;
    m_state = kWaiting;
    m_genericCallback = productId == "todo" ? std::move(callback) : nullptr;
    JavaBridge::getInstance().run(java::payment::genericPay, productId, gross, amount, currency, description);
}

void PayController::onPayCallback(int result) {
    data().supportViewOpened = false;
    if (m_state == kIdle) return;
    endPurchase();
    if (const auto callback = std::exchange(m_genericCallback, nullptr); callback && result >= 1 && result <= 4) callback(result);
}

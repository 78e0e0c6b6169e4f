#pragma once
// Every purchase for real money, from the tap to the receipt: the region picks the channel, the app's Java part does the billing, and
// the server verifies and credits (paymentResult.h). A receipt is consumed only after the server's answer; until then the billing, or
// the order cache in the settings, keeps it for the next start.
// One purchase runs at a time. It ends in `notice::purchaseAnswered`, in "pay_failed" with a dialog, or, when it is cancelled, in silence.
#include "records/payment/StoreInfo.h"
#include <functional>
#include <optional>

// What a store's billing reports. Each store fills its own fields.
struct StoreReceipt {
    std::string store;  // "google", "cafebazaar", "tencent", "nstore", "onestore", "amazon", "AppStore"
    std::string orderId;
    std::string data = {};  // the signed data, the receipt, the nonce, or the store's name for the buyer
    std::string productId = {};
    std::string itemId = {};  // "9000_1002": for another player
    std::string productType = {}, purchaseTime = {}, signature = {};
};

// "US$ 1,299.50" or "5,49 €" taken apart.
struct PriceParts {
    std::string before, after;
    double amount = 0;  // 0: it has none
    static PriceParts of(const std::string& priceText);
};

class PayController : public Ref {
public:
    using Callback = std::function<void()>;
    enum State { kIdle, kWaiting };
    static PayController* getInstance();
    static void purgeData();

    // False: another purchase is under way. `success` runs once, when the list of what came closes, or at once when none opens.
    bool callPayment(GoldExchangeItem* package, const std::string& fromView, Callback success = nullptr);
    void callPaymentToFriend(GoldExchangeItem* package, const std::string& uid);  // no billing can do it, and the player is told so
    void getFacebookReward(const std::string& itemId);
    void showErrorDialog();
    int getPayState() const { return m_state; }
    void setItemId(const std::string& itemId);
    static void setGoldExchangeSaleBoughtFlag(const std::string& packageId, bool bought);

    // Both belong to the purchase under way, and go with it.
    struct RedPacket {
        int range = 0, total = 0, count = 0;
        std::string itemId, message;
    };
    std::optional<RedPacket> pendingRedPacket;  // is sent once its package is paid
    void sendHongbao();
    Callback takeSuccessCallBack(const std::string& packageId);  // empty for another package than the one under way
    void endPurchase();                                          // however it went: the next one may begin

    // --- prices, as the region's store writes them
    static std::string getDollarText(const std::string& dollar, const std::string& productId);
    static std::string getPriceCNY(const std::string& dollar);
    static std::string getCountryCode();
    static void readPriceList(const std::string& prices);  // "EUR|zuanshi_1:5,49 €;zuanshi_2:10,99 €"

    // --- what the Java part reports
    static void initBilling();
    void callPaymentCheck(StoreReceipt receipt);  // of any store
    void onPayFailed(int code);                   // -1: an error; else the player gave up
    void mycardCheck(const std::string& authCode);

    // --- a payment without a package. The callback hears the billing's result, 1 to 4.
    void pay(const std::string& productId, const std::string& amount, const std::string& gross, const std::string& currency,
             const std::string& description, std::function<void(int)> callback);
    void onPayCallback(int result);

    // --- the order cache
    static void addOrderCache(const StoreReceipt& receipt);
    static void removeOrderCache(const std::string& orderId);
    static std::vector<StoreReceipt> cachedOrders();  // the newest first
    static bool checkPurchaseSuccessed(const std::string& orderId);
    void addToPurchaseIdList(const std::string& orderId);
    void checkPurchaseInfoList();  // sends one cached order again, or asks the billing for what it still holds
    static void checkHistoryPurchase();
    void collectOpenPurchases();  // all that again: who has paid may be about to leave the game that it was for

    // --- for features to come; nobody uses these yet
    const std::string& getFromView() const { return m_fromView; }
    void onPayCancel() { onPayFailed(0); }
    void payForGold(int gold, const std::string& gross, const std::string& currency, std::function<void(int)> callback);

private:
    PayController();
    friend struct PayChannels;
    void paymentFunction();
    void startChannel(const std::string& itemId);
    bool leaveForBilling(const struct JavaMethod& method);
    void callLocalPaymentTest();
    void readQuota(const Dictionary& quota);
    void verify(const StoreReceipt& receipt);

    int m_state = kIdle;
    bool m_isRecording = false;  // "pay.action" waits for its answer
    bool m_mayNeverAnswer = false;
    CCSafeObject<GoldExchangeItem> m_package;
    std::string m_fromView, m_itemId;
    Callback m_success;
    std::function<void(int)> m_genericCallback;
    std::vector<std::string> m_sentAgain;  // order ids, since the game started
};
inline PayController& payments() { return *PayController::getInstance(); }

// Functions by which the app's Java part reports on the billing.
#include "app/jni_natives.h"
#include "controller/core/GameController.h"
#include "controller/payment/PayController.h"
#include "records/data.h"

#define TEXT(name) fromJavaText(env, name)

static void reportReceipt(StoreReceipt receipt) {
    onGameThread([receipt = std::move(receipt)] { payments().callPaymentCheck(receipt); });
}
static void reportPayFailure(int code) {
    onGameThread([code] { payments().onPayFailed(code); });
}

// --- receipts

JAVA_FUNCTION(void, org_ostrel_VQ_Payment_nativeCallPaySuccess, jstring order, jstring time, jstring product, jstring data,
              jstring signature) {
    reportReceipt({"google", TEXT(order), TEXT(data), TEXT(product), "", "", TEXT(time), TEXT(signature)});
}
JAVA_FUNCTION(void, com_brannock_of_pay_PayCafebazaar_nativeCafebazaarPaymentSuccess, jstring order, jstring time, jstring product,
              jstring data, jstring signature) {
    reportReceipt({"cafebazaar", TEXT(order), TEXT(data), TEXT(product), "", "", TEXT(time), TEXT(signature)});
}
JAVA_FUNCTION(void, org_orlix_ext_Native_nativeTstorePaymentSuccess, jstring transaction, jstring receipt, jstring item) {
    reportReceipt({"onestore", TEXT(transaction), TEXT(receipt), "", TEXT(item)});
}
JAVA_FUNCTION(void, org_orlix_ext_Native_nativeNstorePaymentSuccess, jstring sequence, jstring nonce, jstring item) {
    reportReceipt({"nstore", TEXT(sequence), TEXT(nonce), "", TEXT(item)});
}
JAVA_FUNCTION(void, org_orlix_ext_Native_nativeTencentPaymentSuccess, jstring order, jstring openId, jstring item) {
    reportReceipt({"tencent", TEXT(order), TEXT(openId), "", TEXT(item)});
}
JAVA_FUNCTION(void, org_orlix_ext_Native_nativeAmazonPaymentSuccess, jstring type, jstring time, jstring sku, jstring user, jstring order,
              jstring item) {
    reportReceipt({"amazon", TEXT(order), TEXT(user), TEXT(sku), TEXT(item), TEXT(type), TEXT(time)});
}
JAVA_FUNCTION(void, com_brannock_of_pay_PayMycard_nativeMycardPaySuccess, jstring code) {
    onGameThread([code = TEXT(code)] { payments().mycardCheck(code); });
}
JAVA_FUNCTION(void, org_ostrel_VQ_Pay_nativeOnPayCallback, jint result, jstring) {
    onGameThread([result] { payments().onPayCallback(result); });
}

// --- failures

JAVA_FUNCTION(void, org_ostrel_VQ_Payment_nativeCallPayFailed, jint code, jstring) { reportPayFailure(code); }
JAVA_FUNCTION(void, org_orlix_ext_Native_nativeAndroidPaymentFail) { reportPayFailure(0); }
JAVA_FUNCTION(void, com_brannock_of_pay_PayMycard_nativeMycardPayFailed) { reportPayFailure(0); }

// --- the rest

JAVA_FUNCTION(jstring, org_ostrel_VQ_Pay_nativeGetUserUid) { return static_cast<jstring>(toJavaText(env, player().uid)); }
JAVA_FUNCTION(void, com_brannock_of_PayGoogle_nativeCallPayInfo, jstring prices) {
    onGameThread([prices = TEXT(prices)] { PayController::readPriceList(prices); });
}
JAVA_FUNCTION(void, org_orlix_ext_Native_nativeEnableQueryHistoryPurchase) {
    onGameThread([] { game().enableQueryHistoryPurchase(); });
}

#undef TEXT

/*
 * Plays a store's billing towards the game through JavaBridge. A buy call becomes a receipt with a
 * random order number, and askTestPurchase() decides how it ends. A receipt that is charged goes
 * into a file before it is reported to PayController or the game server, and it leaves that file
 * when a final status comes back. What is still there is reported again when the game asks for its
 * purchase history. The handlers share the global `billing`, so provideBilling() comes before all
 * else.
 */
#include "billing.h"
#include "controller/payment/PayController.h"
#include "controller/payment/paymentMethods.h"
#include "engine/host/files.h"
#include "engine/host/http.h"
#include "engine/host/threads.h"
#include "question.h"
#include "records/GlobalData.h"
#include "records/account/AccountStore.h"
#include "records/data.h"
#include "server/payment/receipt.h"
#include <random>

namespace {

// The handlers read this when they are called, not when they are registered. `next` is empty
// unless an answer was set for the coming purchase.
struct Billing {
    std::string region;
    bool asksPlayer = false;
    std::optional<BillingAnswer> next;
} billing;

// --- the receipts that are kept, a line each

std::string receiptFile() { return FileUtils::getInstance().getWritablePath() + "receipts"; }

// No file means no receipts. A line that unpack() refuses is skipped, and so it's gone from the
// file after the next keepReceipts().
std::vector<TestReceipt> keptReceipts() {
    const auto bytes = FileUtils::read(receiptFile());
    if (!bytes) return {};
    const std::string text(bytes->begin(), bytes->end());
    std::vector<TestReceipt> receipts;
    for (std::string_view line : splitText(text, "\n"))
        if (const auto receipt = TestReceipt::unpack(std::string(line))) receipts.push_back(*receipt);
    return receipts;
}

// Replaces the whole file, so callers pass the full list and not just what is new.
void keepReceipts(const std::vector<TestReceipt>& receipts) {
    std::string text;
    for (const TestReceipt& receipt : receipts) text += receipt.packed() + "\n";
    FileUtils::write(receiptFile(), text);
}

// Any other status is not final.
void consumeTestReceipt(const std::string& order, int status) {
    std::vector<TestReceipt> receipts = keptReceipts();
    // The status is tested first, and the file is written only if erase_if removed something: an
    // unknown order leaves it untouched.
    if (status >= 0 && status <= 2 && std::erase_if(receipts, [&](const TestReceipt& each) { return each.order == order; }))
        keepReceipts(receipts);
}

// --- reporting one

// By region: the store whose receipts go through the game. All other channels tell the game server.
constexpr std::pair<const char*, const char*> receiptStores[] = {
    {"market_global", "google"},
    {"cafebazaar", "cafebazaar"},
    {"amazon", "amazon"},
    {"onestore", "onestore"},
    {"nstore", "nstore"},
    {"cn_tencent", "tencent"},
    {"AppStore", "AppStore"},
};

void tellServerOf(const TestReceipt& receipt) {
    auto* request = autoreleased(new HttpRequest);
    const std::string secret = AccountStore::load().uuid;
    request->setUrl(service::page("listHost", "webPort", "/billing", {{"receipt", receipt.packed()}, {"secret", secret}}));
    // The callback holds its own copy of the receipt, since the answer comes after the caller's
    // one may be gone.
    request->setResponseCallback([receipt](HttpClient*, HttpResponse* response) {
        // Consumed before the buyer is compared: the receipt is settled even if another player is
        // in the game by now.
        if (response->isSucceed()) consumeTestReceipt(receipt.order, toInt(response->getText()));
        if (receipt.buyer != player().uid) return;  // it waits for him
        if (billing.region == "mycard") payments().mycardCheck(receipt.item + "/" + receipt.product);
        else if (!response->isSucceed()) payments().onPayFailed(-1);
    });
    HttpClient::getInstance().send(request);
}

void reportTestReceipt(const TestReceipt& receipt) {
    // The projection hands out a const char*, which is compared with a std::string, so by its text
    // and not by its address.
    const auto store = std::ranges::find(receiptStores, billing.region, [](auto& row) { return row.first; });
    if (store == std::end(receiptStores)) return tellServerOf(receipt);
    StoreReceipt report{store->second, receipt.order, receipt.packed(), receipt.product, receipt.item, "CONSUMABLE", "0"};
    // These two get the plain data and a signature apart from it; the other stores get the packed
    // receipt as their data.
    if (report.store == "google" || report.store == "cafebazaar") {
        report.data = receipt.data();
        report.signature = TestReceipt::sign(report.data);
    }
    payments().callPaymentCheck(report);
    // The game's cache has it now, and never says more.
    if (report.store == "AppStore") consumeTestReceipt(receipt.order, 0);
}

// With the next frame, as a billing's own screen would.
void purchase(const std::string& product, const std::string& item) {
    std::random_device random;
    // Two random numbers of eight hex digits each, padded with zeros: "TEST." and 16 digits.
    const TestReceipt receipt{player().uid, fmt::format("TEST.{:08x}{:08x}", random(), random()), product, item};
    runOnMainThread([receipt] {
        askTestPurchase(receipt.product, [receipt](BillingAnswer answer) {
            // Nothing was charged in either case, so no receipt is written; a cancel is reported
            // as 1, a failure as -1.
            if (answer == BillingAnswer::cancel || answer == BillingAnswer::fail)
                return payments().onPayFailed(answer == BillingAnswer::fail ? -1 : 1);
            // Kept before it is reported, because the report may consume it at once. With `hold`
            // it ends here, and the receipt waits for queryHistoryPurchase.
            std::vector<TestReceipt> receipts = keptReceipts();
            receipts.push_back(receipt);
            keepReceipts(receipts);
            if (answer == BillingAnswer::buy) reportTestReceipt(receipt);
        });
    });
}

using BillingArgs = const std::vector<JavaValue>&;
// `act` is a plain function pointer, so the lambdas given here can't capture anything; what they
// need comes from `billing` or the arguments.
void playsPart(const JavaMethod& method, void (*act)(BillingArgs)) {
    JavaBridge::getInstance().provide(method.className, method.name, [act](BillingArgs args) {
        act(args);
        return JavaValue();
    });
}
// Throws if the argument is absent or isn't a text. The reference is good only as long as `args`
// is.
const std::string& textAt(BillingArgs args, size_t index) { return std::get<std::string>(args.at(index)); }

}

void provideBilling(const std::string& region, bool asksPlayer) {
    constexpr const char* kPrices =
        "USD|zuanshi_1:US $4.99;zuanshi_2:US $9.99;zuanshi_3:US $19.99;zuanshi_4:US $24.99;zuanshi_5:US $49.99;zuanshi_6:US $99.99";
    // This also drops an answer set earlier, so setNextBillingAnswer() has to come after it.
    billing = {region, asksPlayer};
    GlobalData::s_isGooglePlayAvailable = true;
    JavaBridge& bridge = JavaBridge::getInstance();
    bridge.provide(java::services::kClass, java::services::getPublishRegion.name, [](BillingArgs) { return JavaValue(billing.region); });
    bridge.provide(java::activity::kClass, java::activity::isMycardPermissionAvailable.name, [](BillingArgs) { return JavaValue(true); });

    playsPart(java::payment::callPayInit, [](BillingArgs) { PayController::readPriceList(kPrices); });
    playsPart(java::payment::callBuyGold, [](BillingArgs args) { purchase(textAt(args, 0), textAt(args, 1)); });
    playsPart(java::publisher::doPay, [](BillingArgs args) { purchase(textAt(args, 4), textAt(args, 3)); });
    // The code is "item/product": "7/gold" buys the product "gold" for item "7". Without a slash,
    // find() gives npos, npos + 1 is 0, and both become the whole text.
    playsPart(java::payment::mycardPay, [](BillingArgs args) {
        const std::string& code = textAt(args, 0);
        purchase(code.substr(code.find('/') + 1), code.substr(0, code.find('/')));
    });
    for (const JavaMethod& method : {java::payment::consume, java::payment::consumeAtPlatform})
        playsPart(method, [](BillingArgs args) { consumeTestReceipt(textAt(args, 0), std::get<int>(args.at(1))); });
    // The loop runs over a list read beforehand, so a report may rewrite the file meanwhile.
    playsPart(java::payment::queryHistoryPurchase,
              [](BillingArgs) { runOnMainThread([] { std::ranges::for_each(keptReceipts(), reportTestReceipt); }); });
}

void setNextBillingAnswer(BillingAnswer answer) { billing.next = answer; }

void askTestPurchase(const std::string& what, std::function<void(BillingAnswer)> then) {
    // The answer is cleared before `then` runs, so a purchase begun in there doesn't get it again.
    if (billing.next) return then(*std::exchange(billing.next, std::nullopt));
    if (!billing.asksPlayer) return then(BillingAnswer::buy);
    askOverGame("Test purchase, no money moves\n\n" + what, {"Buy", "Fail", "Cancel"}, [then](int answer) {
        // In the order of the buttons, which isn't that of the enum: button 1 is `fail`, while
        // BillingAnswer 1 is `cancel`.
        constexpr BillingAnswer answers[] = {BillingAnswer::buy, BillingAnswer::fail, BillingAnswer::cancel};
        then(answers[answer]);
    });
}

std::vector<std::string> unconsumedReceipts() {
    std::vector<std::string> lines;
    for (const TestReceipt& receipt : keptReceipts())
        lines.push_back(fmt::format("{} {} {}", receipt.order, receipt.product, receipt.buyer));
    return lines;
}

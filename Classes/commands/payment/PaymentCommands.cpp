/*
 * Handles the replies to the gold store's requests. Replies to a purchase are first matched by
 * product or order, so that a command leaves alone what belongs to another. Then onReply() passes
 * the data to the store, payment or month card records, while undo() puts things back in order
 * after a failure. A purchase that is over has to be closed with endPurchase() on either path.
 */
#include "PaymentCommands.h"
#include "Ext/CCCommonUtils.h"
#include "Ext/CCSafeNotificationCenter.h"
#include "Ext/GUI/YesNoDialog.h"
#include "controller/chat/ChatServiceNative.h"
#include "controller/payment/MonthCardController.h"
#include "controller/payment/PayController.h"
#include "controller/payment/paymentResult.h"
#include "records/data.h"
#include "records/payment/StoreState.h"
#include "records/payment/notices.h"

// Gives a reference into the reply, valid only as long as the reply lives. The reply must carry
// "params".
static const Dictionary& paymentParams(const Dictionary* reply) { return *CCCommonUtils::castDict(reply->objectForKey("params")); }

// A refusal that names nothing is anybody's.
static bool answersOther(const Dictionary& params, const char* key, const std::string& own) {
    return params.getString(key) != own && (params.has(key) || !params.has("errorCode"));
}

void GoldExchangeInfoCommand::onReply(const Dictionary& params) {
    StoreState& store = storeState();
    // Cleared first, so that packages the server no longer lists disappear.
    store.goldExchangeMap.clear();
    eachDictionary(params.getArray("exchange"), [&](Dictionary& entry) { store.keep(entry); });
    store.exchangeParseTime = data().getWorldTime();
    postNotification(notice::packagesCame);
    postNotification(notice::packagesChanged);
}

PayRecordCommand::PayRecordCommand(const std::string& packageId) : CommandBase("pay.action") {
    with("exchangeId", packageId)->with("pf", data().publishRegion)->silently();
}

PaymentBeforeCheckCommand::PaymentBeforeCheckCommand(const std::string& productId, const std::string& currency)
    : CommandBase("pay.before.check") {
    with("productId", productId)->with("payCurrency", currency)->withHint();
}
bool PaymentBeforeCheckCommand::handleRecieve(Dictionary* reply) {
    // A reply for another product returns false before the base class sees it.
    return !answersOther(paymentParams(reply), "productId", getData()->getString("productId")) && CommandBase::handleRecieve(reply);
}

PaymentCommand::PaymentCommand(const std::string& name, const std::string& orderId, const std::string& packageId)
    : CommandBase(name), m_orderId(orderId), m_packageId(packageId) {
    silently();
}

bool PaymentCommand::handleRecieve(Dictionary* reply) {
    if (answersOther(paymentParams(reply), "orderId", m_orderId)) return false;
    // Kept before the base class runs, for undo() to choose its message.
    m_refusal = paymentParams(reply).getString("errorCode");
    return CommandBase::handleRecieve(reply);
}

void PaymentCommand::onReply(const Dictionary& params) {
    PayController::setGoldExchangeSaleBoughtFlag(m_packageId, false);
    const bool isTest = getCommand() == "pay.test";
    // A game master whose quota is spent goes on to the billing.
    const Dictionary* quota = isTest ? params.getDictionary("gmGoldInfo") : nullptr;
    // The purchase stays open if payParseData() returns true, or if a "pay.test" reply has an
    // "error" in its "gmGoldInfo". In all other cases it ends here.
    if (!payParseData(const_cast<Dictionary*>(&params), !isTest) && !(quota && quota->has("error"))) payments().endPurchase();
}

void PaymentCommand::undo() {
    PayController::setGoldExchangeSaleBoughtFlag(m_packageId, false);
    payments().endPurchase();
    constexpr const char* kAnothers = "88160025";  // an old receipt: it waits for its buyer, and nothing has failed
    // Without an errorCode the text "88160020" is shown; with one, the code itself is the key of
    // the text.
    if (m_refusal != kAnothers) YesNoDialog::showYesDialog(lang(m_refusal.empty() ? "88160020" : m_refusal));
}

// The card's id is read from the request, not from the reply.
void MonthCardRewardCommand::onReply(const Dictionary& params) { monthCards().retReward(getData()->getString("itemId"), params); }
void MonthCardRewardCommand::undo() { postNotification(notice::monthCardsChanged); }  // its sign may have gone with the tap

void MonthCardChangeUserBB::onReply(const Dictionary& params) {
    // For a card that isn't known here, neither the player's record nor the chat is touched.
    if (!monthCards().getMonthCardInfo(params.getString("itemId"))) return;
    player().setMonthCardBrand(params.getInt("brand"));
    player().setMonthCardBubble(params.getInt("bubble"));
    ChatServiceNative::setPlayerInfo();
}

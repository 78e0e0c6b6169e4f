/*
 * Declares the requests for buying packages and for month cards. Constructors fill in the
 * parameters and choose how waiting and errors are shown. Classes that need the answer override
 * onReply(), and those that must clean up after a failure override undo(). The two that override
 * handleRecieve() do so to turn away replies meant for another product or order.
 */
#pragma once
// The gold store's requests.
#include "commands/CommandBase.h"

// The list of packages; posts "exchange.info" and `notice::packagesChanged`.
class GoldExchangeInfoCommand : public CommandBase {
public:
    GoldExchangeInfoCommand() : CommandBase("exchange.info") {}
    void onReply(const Dictionary& params) override;
};

class PayRecordCommand : public CommandBase {
public:
    explicit PayRecordCommand(const std::string& packageId);
};

// Asks the server about a product before it is paid for. The product id in its own parameters is
// what a reply is compared with, so it must stay there until the answer comes.
class PaymentBeforeCheckCommand : public CommandBase {
public:
    PaymentBeforeCheckCommand(const std::string& productId, const std::string& currency);
    bool handleRecieve(Dictionary* reply) override;
};

// Has a receipt verified, for any store: the sender adds what its store tells. Only a reply of its order is its own.
class PaymentCommand : public CommandBase {
public:
    PaymentCommand(const std::string& name, const std::string& orderId, const std::string& packageId);
    const std::string& orderId() const { return m_orderId; }
    bool handleRecieve(Dictionary* reply) override;
    void onReply(const Dictionary& params) override;
    void undo() override;

private:
    // m_orderId decides which replies are taken, m_packageId whose bought flag is cleared.
    // m_refusal is empty until a reply of this order brings an errorCode.
    std::string m_orderId, m_packageId, m_refusal;
};

class MycardStartCommand : public CommandBase {
public:
    MycardStartCommand(const std::string& productId, const std::string& itemId) : CommandBase("mycard.start") {
        // The key is "produceId" here and in PaymentStartCommand, but "productId" in
        // PaymentBeforeCheckCommand; a search for one does not find the other.
        with("produceId", productId)->with("itemId", itemId)->withSpinner();
    }
};

class MycardCheckCommand : public CommandBase {
public:
    explicit MycardCheckCommand(const std::string& authCode) : CommandBase("mycard.check") { with("authcode", authCode)->withSpinner(); }
};

class PaymentStartCommand : public CommandBase {
public:
    PaymentStartCommand(const std::string& productId, const std::string& itemId) : CommandBase("molsea.payment.start") {
        with("produceId", productId)->with("itemId", itemId);
    }
};

// --- month cards

class MonthCardRewardCommand : public CommandBase {
public:
    // onReply() reads "itemId" back from these parameters, so the key must be the same in both
    // places.
    explicit MonthCardRewardCommand(const std::string& cardId) : CommandBase("mCard.reward") { putParam("itemId", cardId); }
    void onReply(const Dictionary& params) override;
    void undo() override;
};

class MonthCardChangeUserBB : public CommandBase {
public:
    // These values are only the request. The player's brand and bubble change when the reply
    // comes, to what the reply says.
    MonthCardChangeUserBB(const std::string& cardId, int brand, int bubble) : CommandBase("change.user.bb") {
        with("itemId", cardId)->with("brand", brand)->with("bubble", bubble);
    }
    void onReply(const Dictionary& params) override;
};

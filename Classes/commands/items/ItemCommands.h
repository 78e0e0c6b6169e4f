#pragma once
// Requests about items, their states and the merchant. Refusals are shown in a dialog.
#include "commands/CommandBase.h"
#include <functional>

// Whoever waits with a spinner hears `notice::toolRefused` when it fails.
class ToolCommand : public CommandBase {
public:
    using Callback = std::function<void()>;
    using CommandBase::CommandBase;
    void undo() override;
};

class ToolUseCommand : public ToolCommand {
public:
    ToolUseCommand(const std::string& uuid, int count, const std::string& heroId = "", const std::string& prtUid = "");
    void onReply(const Dictionary& params) override;
};

class ToolBuyAndUseCommand : public ToolCommand {
public:
    ToolBuyAndUseCommand(int itemId, int count);
    void onReply(const Dictionary& params) override;
};

class ToolBuyCommand : public ToolCommand {
public:
    ToolBuyCommand(int itemId, int count, bool silent, bool batch, Callback bought);
    void onReply(const Dictionary& params) override;

private:
    bool m_silent;
    Callback m_bought;
};

class ToolHotBuyCommand : public ToolCommand {
public:
    ToolHotBuyCommand(int itemId, int count, int price, Callback bought);
    void onReply(const Dictionary& params) override;

private:
    Callback m_bought;
};

class ToolHotGetCommand : public CommandBase {
public:
    ToolHotGetCommand() : CommandBase("hot.item.get") { m_errors = Errors::none; }
    void onReply(const Dictionary& params) override;
};

class ToolMergeBuyCommand : public ToolCommand {
public:
    ToolMergeBuyCommand(const std::string& itemId, int count, int price);  // `price`: of all together
    void onReply(const Dictionary& params) override;

private:
    int m_price;
};

// --- the merchant; the success callback runs when the controller has the new goods

class ToolMerchantGetCommand : public CommandBase {
public:
    explicit ToolMerchantGetCommand(const std::string& name = "hot.item.v2.get") : CommandBase(name) {}
    void onReply(const Dictionary& params) override;
};

class ToolMerchantRefreshCommand : public ToolMerchantGetCommand {
public:
    ToolMerchantRefreshCommand() : ToolMerchantGetCommand("hot.item.refresh") {}
};

class ToolMerchantBuyCommand : public ToolCommand {
public:
    ToolMerchantBuyCommand(const std::string& itemId, int itemNum, int price, int priceType, int num, int row, Callback bought);
    void onReply(const Dictionary& params) override;

private:
    int m_row;
    Callback m_bought;
};

// --- making and fusing

class ToolCreateCommand : public CommandBase {
public:
    explicit ToolCreateCommand(int itemId) : CommandBase("create.tool") { putParam("itemId", std::to_string(itemId)); }
    void onReply(const Dictionary& params) override;
    void undo() override;
};

class ItemComposeCommand : public ToolCommand {
public:
    ItemComposeCommand(int itemId, int pernum, int allneed, const std::string& targetId, int recipe);
    void onReply(const Dictionary& params) override;

private:
    int m_recipe;
};

// --- states and skins

class ShowStatusItemCommand : public CommandBase {
public:
    ShowStatusItemCommand() : CommandBase("show.status.item") { m_errors = Errors::none; }
    void onReply(const Dictionary& params) override;
};

class CancelStatusItemCommand : public CommandBase {
public:
    explicit CancelStatusItemCommand(int stateId) : CommandBase("status.remove") { putParam("statusId", stateId); }
    void onReply(const Dictionary& params) override;
    void undo() override;
};

class SkinUseCommand : public CommandBase {
public:
    explicit SkinUseCommand(const std::string& id) : CommandBase("skin.use") { putParam("id", id); }
};

// --- red packets

class RedPacketsSendCommand : public CommandBase {
public:
    RedPacketsSendCommand(int range, int total, int num, const std::string& uuid, const std::string& message, bool useGold);
    void onReply(const Dictionary& params) override;
};

class RedPacketsGetCommand : public CommandBase {
public:
    RedPacketsGetCommand(const std::string& uuid, const std::string& serverId, bool infoOnly);
    void onReply(const Dictionary& params) override;
    void undo() override;

private:
    std::string m_key;
};

class RedPacketUidsGetCommand : public CommandBase {
public:
    RedPacketUidsGetCommand() : CommandBase("redPackets.rvd.id") {}
    void onReply(const Dictionary& params) override;
};

class GetRedPacketStatusCommand : public CommandBase {
public:
    GetRedPacketStatusCommand(const std::string& uid, int serverId);
    void onReply(const Dictionary& params) override;
};

// --- codes, the bank and the chat's helper; their senders read the reply in the success callback

class CDkeyRewardCommand : public CommandBase {
public:
    CDkeyRewardCommand(const std::string& code, int exchangeType) : CommandBase("activation.code", kOncePerName) {
        putParam("code", code);
        putParam("exchangeType", exchangeType);
    }
};

class UserBankCommand : public CommandBase {
public:
    UserBankCommand(int method, const std::string& gUid, int resourceType, int investVal);
    void onReply(const Dictionary& params) override;
};

// --- for features to come; nobody uses these yet

class MycardTestCommand : public CommandBase {
public:
    explicit MycardTestCommand(const std::string& message) : CommandBase("alice.message") { putParam("msg", message); }
    bool handleRecieve(Dictionary* reply) override;
};

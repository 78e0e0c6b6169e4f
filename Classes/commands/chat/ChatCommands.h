#pragma once
// What is said in the channels, their older lines, and who may not be heard.
#include "NewLinesCommand.h"
#include "records/chat/ChatShieldInfo.h"

using ChatText = const std::string&;

class CountryChatCommand : public CommandBase {  // "chat.country" or "al.msg"
public:
    CountryChatCommand(ChatText name, ChatText msg, int post, ChatText sendLocalTime = {}, ChatText dialog = {}, Array* msgarr = nullptr,
                       ChatText thanksUid = {});
    bool handleRecieve(Dictionary* reply) override;  // a mute says who and how long
    void onReply(const Dictionary& params) override;
};

class NoticeChatCommand : public CommandBase {  // a horn's
public:
    NoticeChatCommand(ChatText msg, int itemId, bool usePoint, ChatText sendLocalTime);
    bool handleRecieve(Dictionary* reply) override;  // a ban tells its end
    void onReply(const Dictionary& params) override;
};

// --- lines

class GetChatCommand : public CommandBase {
public:
    GetChatCommand(int channel, int start, int end);
    void onReply(const Dictionary& params) override;
    void undo() override;

private:
    int m_channel;
};

class GetMsgBySeqIdCommand : public CommandBase {  // for the Java module, which numbers the channels in its own way
public:
    GetMsgBySeqIdCommand(int start, int end, int channel, ChatText id);
    void onReply(const Dictionary& params) override;
    void undo() override;

private:
    int m_channel;
    std::string m_id;
};

class GetNewMsgCommand : public NewLinesCommand {
public:
    explicit GetNewMsgCommand(ChatText known) : NewLinesCommand("chat.get.new", known) {}
    void onReply(const Dictionary& params) override;
};

// --- mutes, blocks, complaints

class ChatBanCommand : public CommandBase {
public:
    ChatBanCommand(ChatText uid, int seconds) : CommandBase("chat.ban") { with("uid", uid)->with("time", seconds)->withHint()->askAgain(); }
    void onReply(const Dictionary& params) override;
};
class ChatUnBanCommand : public CommandBase {
public:
    explicit ChatUnBanCommand(ChatText uid) : CommandBase("chat.unban") { with("uid", uid)->withHint()->askAgain(); }
    void onReply(const Dictionary& params) override;
};
class ChatLockCommand : public CommandBase {  // blocks a lord
public:
    explicit ChatLockCommand(ChatText uid) : CommandBase("chat.lock") { with("uid", uid)->withHint(); }
    void onReply(const Dictionary& params) override;
};
class ChatUnLockCommand : public CommandBase {
public:
    explicit ChatUnLockCommand(ChatText uuid) : CommandBase("chat.unlock") { putParam("uuid", uuid); }
    void onReply(const Dictionary& params) override;
};
class ChatLockInfoCommand : public CommandBase {
public:
    ChatLockInfoCommand() : CommandBase("chat.shield.list") {}
    void onReply(const Dictionary& params) override;
};
class ReportPlayChatCommand : public CommandBase {
public:
    ReportPlayChatCommand(ChatText uid, ChatText content) : CommandBase("chat.report") {
        with("reportUid", uid)->with("content", content)->silently();
    }
};

// --- the bot of the support, which servers may have

class ChatBotStartCommand : public CommandBase {  // goes on with an earlier talk
public:
    ChatBotStartCommand() : CommandBase("alice.message.restore.context") { withHint(); }
};
class ChatBotCheckCommand : public CommandBase {  // whether its answer helped
public:
    explicit ChatBotCheckCommand(bool helped) : CommandBase("alice.message.complete") { with("feedback", helped ? "1" : "2")->withHint(); }
};

// --- others

class TranslateCommand : public CommandBase {  // by the game server, for those who can't reach the web service
public:
    TranslateCommand(ChatText msg, ChatText lang) : CommandBase("translate") { with("msg", msg)->with("lang", lang)->withHint(); }
};

class TranslateOptimizeCommand : public CommandBase {
public:
    TranslateOptimizeCommand(ChatText method, ChatText originalLang, ChatText userLang, ChatText msg, ChatText translationMsg);
    void onReply(const Dictionary& params) override;
};

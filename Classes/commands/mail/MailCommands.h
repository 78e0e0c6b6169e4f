#pragma once
// The mail's requests. Most are sent by MailController, which knows when.
#include "commands/chat/NewLinesCommand.h"
#include "controller/mail/MailController.h"

// Its reply may carry the mailbox's counters; in any case the lists and the envelope hear of it. So a mail's request writes `apply` in
// place of `onReply`.
class MailCommand : public CommandBase {
public:
    using Text = const std::string&;
    using CommandBase::CommandBase;
    void onReply(const Dictionary& params) final {
        apply(params);
        mails().takeCounts(params);
    }

protected:
    virtual void apply(const Dictionary&) {}
    void putIfAny(const char* key, Text value) {
        if (!value.empty()) putParam(key, value);
    }
    void putThread(Text fromUser, int type, bool ofModerator);  // a conversation (type -1), or all of a type
    static bool isOfModerator(Text mailUid);
};

// --- reading

class MailReadCommand : public MailCommand {
public:
    // Several are parted by |.
    MailReadCommand(Text uids, Text types) : MailCommand("mail.read") { with("uid", uids)->with("type", types)->askAgain(); }
    void setFromChat(bool shared) { m_fromChat = shared; }  // only the sender hears the answer

private:
    void apply(const Dictionary& params) override;
    bool m_fromChat = false;
};

class MailReadBatchCommand : public MailCommand {
public:
    MailReadBatchCommand(int list, int num, int offset) : MailCommand("mread.batch"), m_list(list), m_asked(offset) {
        with("num", num)->with("offset", offset)->with("type", list)->withHint();
    }
    void undo() override;

private:
    void apply(const Dictionary& params) override;
    int m_list, m_asked;
};

class MailDialogReadBatchCommand : public MailCommand {
public:
    MailDialogReadBatchCommand(Text fromUser, Text mailUid, int num, int offset)
        : MailCommand("mread.chat"), m_mailUid(mailUid), m_asked(offset) {
        if (isOfModerator(mailUid)) putParam("type", 9);
        with("num", num)->with("offset", offset)->with("fromUser", fromUser);
    }

private:
    void apply(const Dictionary& params) override;
    std::string m_mailUid;
    int m_asked;
};

class MailReadStatusCommand : public MailCommand {
public:
    MailReadStatusCommand(Text uid, int type) : MailCommand("mail.read.status") { with("uid", uid)->with("type", type)->silently(); }
};

class MailReadStatusBatchCommand : public MailCommand {
public:
    explicit MailReadStatusBatchCommand(Text uids) : MailCommand("mail.read.status.betch") { putParam("uids", uids); }

private:
    void apply(const Dictionary&) override;
};

class MailDialogReadCommand : public MailCommand {
public:
    MailDialogReadCommand(Text fromUser, int type, Text mailUid, bool isMod, Text types = "") : MailCommand("chatMail.read") {
        putThread(fromUser, type, isMod || isOfModerator(mailUid));
        putIfAny("types", types);
        withHint();
    }

private:
    void apply(const Dictionary&) override;
};

class MailDialogTranslateCommand : public MailCommand {
public:
    MailDialogTranslateCommand(Text lineUids, Text language) : MailCommand("mail.translate") {
        with("uids", lineUids)->with("lang", language)->silently();
    }

private:
    void apply(const Dictionary& params) override { mails().backInitTranslateMails(params.getArray("result")); }
};

// --- deleting and saving; what becomes of the record is chained on by `onReply`

class MailDeleteCommand : public MailCommand {
public:
    // What is gone already stays so: asked again after a lost line, it ends as if it had been heard.
    MailDeleteCommand(Text uids, int num) : MailCommand("mail.delete") { with("uids", uids)->with("num", num)->askAgain(); }
};

class MailDeleteAllCommand : public MailCommand {
public:
    MailDeleteAllCommand() : MailCommand("mail.delete.all") {}
};

class MailDialogDeleteCommand : public MailCommand {
public:
    MailDialogDeleteCommand(Text fromUser, int type, Text mailUid) : MailCommand("chatMail.delete"), m_mailUid(mailUid), m_type(type) {
        putThread(fromUser, type, isOfModerator(mailUid));
    }

private:
    void apply(const Dictionary& params) override;
    std::string m_mailUid;
    int m_type;
};

class MailBatchDelCommand : public MailCommand {
public:
    // `keys`: of the same mails in the store, where those differ.
    MailBatchDelCommand(Text uids, Text types, Text keys = "") : MailCommand("mail.delete.batch"), m_keys(keys.empty() ? uids : keys) {
        putIfAny("uids", uids);
        putIfAny("types", types);
    }

private:
    void apply(const Dictionary& params) override;
    std::string m_keys;
};

template <int kSaved> class MailSaveMarkCommand : public MailCommand {
public:
    MailSaveMarkCommand(Text uid, int type) : MailCommand(kSaved ? "mail.save" : "mail.cancel.save") {
        with("uid", uid)->with("type", type);
    }

private:
    void apply(const Dictionary& params) override;
};
using MailSaveCommand = MailSaveMarkCommand<1>;
using MailCancelSaveCommand = MailSaveMarkCommand<0>;

class MailBatchSaveCommand : public MailCommand {
public:
    MailBatchSaveCommand(Text uids, int flag) : MailCommand("mail.save.batch") {
        putIfAny("uids", uids);
        putParam("flag", flag);
    }

private:
    void apply(const Dictionary& params) override;
};

class MailDialogSaveCommand : public MailCommand {
public:
    MailDialogSaveCommand(Text fromUser, int flag, int type, Text mailUid) : MailCommand("chatMail.save"), m_type(type) {
        putThread(fromUser, type, isOfModerator(mailUid));
        putParam("flag", flag);
    }

private:
    void apply(const Dictionary& params) override;
    int m_type;
};

// --- sending and collecting

class MailSendCommand : public MailCommand {
public:
    explicit MailSendCommand(const MailController::Letter& letter);

private:
    void apply(const Dictionary& params) override;
    MailController::Letter m_letter;
};

class MailUnSignSendCommand : public MailCommand {  // the leader's notice, type 31
public:
    MailUnSignSendCommand(Text name, Text title, Text contents, Text allianceId, int type, bool showTip) : MailCommand("mail.send") {
        with("name", name)->with("title", title)->with("contents", contents)->with("allianceId", allianceId)->with("type", type);
        m_errors = showTip ? Errors::hint : Errors::none;
    }

private:
    void apply(const Dictionary&) override;
};

class MailGiftSendCommand : public MailCommand {
public:
    MailGiftSendCommand(Text name, int consumItem, int giftItem, Text contents, Text uids = "", int giftCount = 0)
        : MailCommand("mail.gift.send") {
        with("name", name)->with("contents", contents)->withHint();
        with("consum_item", std::to_string(consumItem))->with("gift_item", std::to_string(giftItem));
        putIfAny("uids", uids);
        if (giftCount != 0) putParam("gift_count", giftCount);
    }
    void undo() override;

private:
    void apply(const Dictionary& params) override;
};

class MailGetRewardCommand : public MailCommand {
public:
    MailGetRewardCommand(Text uid, int type) : MailCommand("mail.reward") { with("uid", uid)->with("type", type); }
    bool handleRecieve(Dictionary* reply) override;

private:
    void apply(const Dictionary& params) override;
};

class MailBatchRewardCommand : public MailCommand {
public:
    MailBatchRewardCommand(Text uids, Text types, bool thenDelete) : MailCommand("mail.reward.batch"), m_thenDelete(thenDelete) {
        putIfAny("uids", uids);
        putIfAny("types", types);
    }

private:
    void apply(const Dictionary& params) override;
    bool m_thenDelete;
};

class MailFightReportCommand : public CommandBase {  // a battle, for its replay
public:
    explicit MailFightReportCommand(const std::string& reportUid) : CommandBase("fight.report") { putParam("reportUid", reportUid); }
};

// --- for the Java module

class GetNewMailMsgCommand : public NewLinesCommand {
public:
    GetNewMailMsgCommand(const std::string& known, const std::string& updateTime) : NewLinesCommand("chat.get.new.mails", known) {
        if (!updateTime.empty()) putParam("updatemailtime", updateTime);
    }
    void onReply(const Dictionary& params) override;
    std::function<void(const Dictionary& channel, int knownSeqId)> readChatChannel;  // the State's and the alliance's are the chat's
};

class GetMutiMailMsgCommand : public CommandBase {
public:
    GetMutiMailMsgCommand(const std::string& clientSeq, const std::string& time, int count) : CommandBase("chat.get.system.mails.v2") {
        with("clientseq", clientSeq)->with("time", time)->with("count", count);
    }
    void onReply(const Dictionary& params) override;
};

class GetUpdateMailCommand : public CommandBase {
public:
    explicit GetUpdateMailCommand(const std::string& time) : CommandBase("chat.get.update.mails") { with("time", time)->silently(); }
    void onReply(const Dictionary& params) override;
};

#pragma once
#include "commands/CommandBase.h"
#include "records/chat/ChatShieldInfo.h"

class ChatLockCommand : public CommandBase {  // blocks a lord
public:
    explicit ChatLockCommand(const std::string& uid) : CommandBase("chat.lock") { putParam("uid", uid); }
    void onReply(const Dictionary& params) override {
        eachDictionary(params.getArray("chatShield"), [](const Dictionary& entry) { chatShieldInfo().addToList(entry); });
    }
};

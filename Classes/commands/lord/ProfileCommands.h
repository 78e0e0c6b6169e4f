#pragma once
// What is asked and changed of public profiles.
#include "commands/Request.h"

class GetUserInfoCommand : public CommandBase {
public:
    explicit GetUserInfoCommand(const std::string& uid) : CommandBase("get.user.info") { with("uid", uid)->withSpinner()->askAgain(); }
};

class GetMultiUserInfoCommand : public CommandBase {  // of all servers; "userinfo" has those whom there are
public:
    explicit GetMultiUserInfoCommand(const std::vector<std::string>& uids);
};

class GetVirtualUserInfoCommand : public CommandBase {
public:
    explicit GetVirtualUserInfoCommand(const std::string& uid) : CommandBase("get.virtual.user.info") {
        with("uid", uid)->withSpinner()->askAgain();
    }
};

// The player's own power, deeds and bonuses.
class GetPowerInfoCommand : public CommandBase {
public:
    GetPowerInfoCommand() : CommandBase("get.power.info") { withSpinner(); }
    void onReply(const Dictionary& params) override;
};

class ChangePicCommand : public CommandBase {
public:
    explicit ChangePicCommand(const std::string& pic);
    void onReply(const Dictionary& params) override;

private:
    std::string m_pic;
};

class CheckNickNameCommand : public CommandBase {
public:
    explicit CheckNickNameCommand(const std::string& name) : CommandBase("user.check.nickName") { putParam("nickName", name); }
};

class ReportCustomHeadPicCommand : public CommandBase {
public:
    explicit ReportCustomHeadPicCommand(const std::string& uid) : CommandBase("report.picVer") { with("uid", uid)->silently(); }
};

#include "smallCommands.h"
#include "Ext/LocalTextController.h"
#include "Ext/utils/deviceUtils.h"
#include "commands/net/LoginCommand.h"
#include "commands/net/LogoutCommand.h"
#include "controller/account/accountSwitch.h"
#include "controller/net/NetController.h"

GetWelcomeInfoCommand::GetWelcomeInfoCommand() : CommandBase("al.getWelcomeInfo") {
    askAgain();
    putParam("language", CCCommonUtils::getLanguageId(LocalTextController::shared()->getLanguageFileName()));
}

bool GetWelcomeInfoCommand::handleRecieve(Dictionary* reply) {
    constexpr const char* kNoAlliance = "115299";
    Dictionary* params = reply->getDictionary("params");
    if (!params) return false;
    if (const std::string error = params->getString("errorCode"); error.empty() || error == kNoAlliance)
        callSuccess(NetResult::createWithSuccess(params));
    return true;
}

DataRecordCommand::DataRecordCommand(int type, Array* param, Array* data) : QuietCommand("stat.log") {
    putParam("type", type);
    if (param && param->count()) putParam("param", param);
    if (data && data->count()) putParam("data", data);
}

GMCommand::GMCommand(const Account& target) : CommandBase("gm.ch.sv"), m_target(target) {
    putParam("zone", target.zone);
    putParam("gameUid", target.uid);
    m_errors = Errors::hint;
}

void GMCommand::onReply(const Dictionary&) {
    forgetSocialLogin();
    m_target.uuid = AccountStore::load().uuid;
    m_target.serverId = serverIdOfZone(m_target.zone);
    AccountStore::save(m_target);
    net().setServer(m_target);
    net().setIsLogout(true);
    net().disconnect();
    LoginCommand::byGameMaster = true;
    LogoutCommand::reloadNow(true);
}

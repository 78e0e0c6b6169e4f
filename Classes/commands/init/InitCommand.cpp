#include "InitCommand.h"
#include "controller/init/InitParse.h"
#include "controller/net/NetController.h"
#include "records/GlobalData.h"

InitCommand::InitCommand() : CommandBase("login.init") {
    if (g_useSmallLogin) putParam("small", "kao");
}

bool InitCommand::handleRecieve(Dictionary* reply) {
    const GlobalData& data = *GlobalData::shared();
    if (g_isInLoadingScene && data.loggedIn) return true;  // the push was faster
    Dictionary* params = reply->getDictionary("params");
    const bool isRefused = params && !params->getString("errorCode").empty();
    if (!isRefused) InitParse::start(params);
    else if (!data.loggedIn && !data.initParseBusy) net().loginUnanswered();
    return true;
}

LoginOtherCommand::LoginOtherCommand(const std::string& section) : CommandBase("login.other") {
    if (!section.empty()) putParam(section, section);
}

bool LoginOtherCommand::handleRecieve(Dictionary* reply) {
    InitParse::parseSecDataInit(reply->getDictionary("params"));
    return true;
}

bool DataConfigCommand::skipDataConfigCommand() {
    for (const char* section : {"config", "", "army", "exchange"}) (new LoginOtherCommand(section))->sendAndRelease();
    return true;
}

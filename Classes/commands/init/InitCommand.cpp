#include "InitCommand.h"
#include "controller/init/InitParse.h"
#include "records/GlobalData.h"

InitCommand::InitCommand() : CommandBase("login.init") {
    if (g_useSmallLogin) putParam("small", "kao");
}

bool InitCommand::handleRecieve(Dictionary* reply) {
    if (g_isInLoadingScene && GlobalData::shared()->loggedIn) return true;  // the push was faster
    InitParse::start(reply->getDictionary("params"));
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

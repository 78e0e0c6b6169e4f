/*
 * Sends push settings and tapped notices to the server. Both commands handle their replies
 * themselves, without the base class, so they have to run callbacks or clean up on their own.
 */
#include "PushCommands.h"
#include "Ext/CCDevice.h"
#include "Ext/tell.h"
#include "Ext/utils/textUtils.h"
#include "Ext/utils/uiUtils.h"

PushSettingCommand::PushSettingCommand(int type, int status, int audio) : CommandBase("parse.push.set"), type(type), status(status) {
    putParam("type", type);
    putParam("status", status);
    putParam("audio", audio);
}

bool PushSettingCommand::handleRecieve(Dictionary* reply) {
    Dictionary* params = reply->getDictionary("params");
    // Without "params" neither callback runs.
    if (!params) return false;
    if (params->has("errorCode")) {
        toast(params->getString("errorCode"));
        // 24 would also tell of a lost connection.
        m_errors = Errors::none;
        // The toast has already told the player, hence no error display for this result.
        callFail(NetResult::create(24));
    } else callSuccess(NetResult::create(0));
    return true;
}

PushRecordCommand::PushRecordCommand(const std::string&, const std::string& clickData) : CommandBase("push.record") {
    putParam("pushClickData", clickData);
}

bool PushRecordCommand::handleRecieve(Dictionary*) {
    // Any reply will do; its content isn't looked at.
    CCDevice::clearPushCache();
    return true;
}

#include "ProfileCommands.h"
#include "Ext/CCSafeNotificationCenter.h"
#include "controller/chat/ChatServiceNative.h"
#include "controller/city/FunBuildController.h"
#include "records/account/photoVersions.h"
#include "records/data.h"
#include "records/fillRecord.h"
#include "records/lord/notices.h"

GetMultiUserInfoCommand::GetMultiUserInfoCommand(const std::vector<std::string>& uids) : CommandBase("get.user.info.multi") {
    Array* list = Array::create();
    for (const std::string& uid : uids) list->addObject(String::create(uid));
    putParam("uids", list);
    with("allservers", "1")->askAgain();
}

void GetPowerInfoCommand::onReply(const Dictionary& params) { player().updateInfo(params); }

ChangePicCommand::ChangePicCommand(const std::string& pic) : CommandBase("pic.change"), m_pic(pic) { with("pic", pic)->withSpinner(); }
void ChangePicCommand::onReply(const Dictionary& params) {
    player().pic = m_pic;
    if (!storeValue(player().picVer, params.objectForKey("picVer")) && player().isUseCustomPic())
        player().picVer += photoVersions::kOutOfUse;
    if (params.has("gold")) FunBuildController::setGold(params, "gold");
    ChatServiceNative::setPlayerInfo();
    postNotification(notice::portraitChanged);
}

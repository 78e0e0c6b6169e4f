#include "UploadImageController.h"
#include "Ext/CCCommonUtils.h"
#include "Ext/CCSafeNotificationCenter.h"
#include "Ext/GUI/YesNoDialog.h"
#include "Ext/ciphers.h"
#include "Ext/serviceSettings.h"
#include "Ext/shorthands.h"
#include "Ext/tell.h"
#include "controller/core/GameController.h"
#include "engine/host/http.h"
#include "engine/host/json.h"
#include "records/account/notices.h"
#include "records/account/photoVersions.h"
#include "records/data.h"
#include "records/lord/notices.h"

static CCSafeObject<UploadImageController> s_uploads;

UploadImageController* UploadImageController::shared() {
    if (!s_uploads) s_uploads = CCSafeObject<UploadImageController>::adopt(new UploadImageController);
    return s_uploads;
}
void UploadImageController::purge() { s_uploads = nullptr; }

bool UploadImageController::isInReview() {
    const int version = player().picVer;
    return version > photoVersions::kWaiting && version <= photoVersions::kTurnedDown;
}

void UploadImageController::onUploadImage(int source) {
    CCSafeNotificationCenter::getInstance()->addObserver(this, &UploadImageController::getHeadImgBack, notice::portraitUrlCame);
    data().headImageUploaded = true;
    CCCommonUtils::onUploadPhoto(player().uid, source, 1);
}

void UploadImageController::getHeadImgBack(Ref* picked) {
    CCSafeNotificationCenter::getInstance()->removeObserver(this, notice::portraitUrlCame);
    const auto* path = dynamic_cast<String*>(picked);
    if (!path || path->str().empty()) return;  // he thought better of it
    game().showWaitInterface();

    const std::string uid = player().uid, number = std::to_string(photoVersions::numberOf(player().picVer) + 1);
    std::string key =
        md5Hex(fmt::format("{}data0commandNameuser/UploadPhotoparams0gameuid{}photo_seq{}", service::text("uploadSalt"), uid, number));
    for (char& digit : key) digit = char(std::toupper(digit));
    auto* request = autoreleased(new HttpRequest);
    request->setUrl(service::page("pictureHost", "picturePort", "/gameservice/upload_photo.php", {{"uid", uid}, {"pvr", number}}));
    request->setRequestType(HttpRequest::Type::post);
    request->setHeaders({"Expect:"});
    request->setTag("UploadPhoto");
    request->setRequestData(
        fmt::format(R"({{"data":[{{"commandName":"user/UploadPhoto","params":[{{"photo_seq":"{}","gameuid":{}}}]}}],"authkey":"{}"}})",
                    number,
                    uid,
                    key));
    request->options.uploadFile = path->str();
    request->setResponseCallback(this, &UploadImageController::onHttpRequestCompleted);
    HttpClient::getInstance().send(request);
}

void UploadImageController::onHttpRequestCompleted(HttpClient*, HttpResponse* response) {
    if (response->isSucceed() && parseResponseData(response->getText())) (new UpdatePicCommand)->sendAndRelease();  // the spinner stays
    else onLoadHeadImgFail();
}

bool UploadImageController::parseResponseData(const std::string& text) { return Value::parse(text)["status"].asInt() == 1; }

void UploadImageController::onLoadHeadImgFail() {
    CCCommonUtils::flyHint("", "", lang("4100004"), 2);
    game().removeWaitInterface();
}

bool UpdatePicCommand::handleRecieve(Dictionary* reply) {
    game().removeWaitInterface();
    const Dictionary* params = reply->getDictionary("params");
    if (const std::string error = params ? params->getString("errorCode") : ""; !error.empty()) {
        m_errors = Errors::none;
        YesNoDialog::showYesDialogWithTime(error.c_str(), params->getInt("expireTime"));
    }
    return CommandBase::handleRecieve(reply);
}

// The spinner was put up before the photo left.
void UpdatePicCommand::undo() { game().removeWaitInterface(); }

void UpdatePicCommand::onReply(const Dictionary& params) {
    constexpr int kInUse = 999999;
    if (!params.has("picVer")) return;
    const int version = player().picVer = params.getInt("picVer");
    settings().setStringForKey("nextUpdateHeadPicTime", params.getString("nextUpdateTime"));
    settings().flush();
    postNotification(notice::portraitUploaded);
    postNotification(notice::portraitChanged);
    if (version <= kInUse) toast("4100010");
    else if (UploadImageController::isInReview()) toast("4100007");
    game().doAppForegroundUpdate();
}

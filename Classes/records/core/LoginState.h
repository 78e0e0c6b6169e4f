#pragma once
// The running client: login, life cycle, build and device. A part of GlobalData.
#include "Ext/BARandom.h"
#include "engine/base/values.h"

struct LoginState {
    bool loggedIn = false;       // login and init are through; until then only their own requests go out
    bool initComplete = false;   // init data present
    bool initParseBusy = false;  // an init reply is being read; a second one is dropped
    bool loginReplyHandled = false;
    bool loginSentFlag = false;
    int loginCommandCount = 0;
    int loginSendTime = 0;  // world seconds

    bool inBackground = false;
    int backgroundEnterTime = 0;  // world seconds
    bool returnedToForeground = false;
    bool resumedWithinMinute = false;
    bool supportViewOpened = false;  // an outside screen is in front: popups stay
    bool headImageUploaded = false;  // likewise, and the session too
    bool paymentInProgress = false;
    CCSafeObject<Dictionary> pendingPayPush;  // came while in the background

    int selectedServerId = 0;  // for the next login
    int cityArtSet = 0;        // art set of the city: "Dozizedo/Dozizedo_%d.plist"
    bool newAccount = false;
    bool firstLoginToday = false;
    int deviceBindTimes = 0;
    bool purchaseHistoryChecked = false;
    bool updateCheckStarted = false;
    bool rateTaskOpened = false, rateTaskRewarded = false, likeTaskOpened = false, likeTaskRewarded = false;
    bool isEmulator = false;
    int supportMessageFlag = 0;
    bool sceneTransitionPending = false;
    float battleSpeed = 1;
    float randomScale = 1;
    BARandom random;
    float guidePointX = 750, guidePointY = 400;

    std::string publishRegion;  // store channel
    std::string versionName;
    std::string xmlVersion, downloadedXmlVersion, serverVersion;
    std::string updateDownloadUrl, updateStoreUrl;
    int updateType = 0;
    std::string language;
    std::string platform, platformUid, googleAccount;
    std::string androidId, imei;
    std::string gcmRegisterId, parseRegisterId;
    std::string gaid, lateGaid;  // advertising id: as reported, and one that came too early ("missed": none had come)
    std::string startType, gotoType, pushLaunchAction;
    std::string installReferrer, deeplinkParams, newInvite;
    std::string fromCountry;
    std::string connectMode;
    std::string fbLikeUrl;
    int serverType = 0;  // 2: merged
    int serverMax = 0;

    // How the app was opened. A push notice that was tapped says where it leads.
    void setStartType(const std::string& type) {
        startType = type;
        pushLaunchAction = type == "chat" || type == "mail" || type == "world_map" || type == "clearCache" ? type : "";
    }
};

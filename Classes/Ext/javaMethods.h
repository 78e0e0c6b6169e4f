#pragma once
// Every method of the app's Java part that the game calls. A namespace a class; a row a method, named as in Java (overloads with
// an ending of their own). The last "true": the arguments hold a key or token and are never logged.
#include "engine/host/java_bridge.h"

namespace java {
namespace device {
inline constexpr const char* kClass = "org/orlix/ext/Device";
inline constexpr JavaMethod getUid{kClass, "getUid", "()Ljava/lang/String;"};
inline constexpr JavaMethod getStaticUid{kClass, "getStaticUid", "()Ljava/lang/String;"};
inline constexpr JavaMethod getCountry{kClass, "getCountry", "()Ljava/lang/String;"};
inline constexpr JavaMethod getLanguage{kClass, "getLanguage", "()Ljava/lang/String;"};
inline constexpr JavaMethod getChannel{kClass, "getChannel", "()Ljava/lang/String;"};
inline constexpr JavaMethod getVersionName{kClass, "getVersionName", "()Ljava/lang/String;"};
inline constexpr JavaMethod getVersionCode{kClass, "getVersionCode", "()Ljava/lang/String;"};
inline constexpr JavaMethod getOSVersion{kClass, "getOSVersion", "()Ljava/lang/String;"};
inline constexpr JavaMethod getHandSetInfo{kClass, "getHandSetInfo", "()Ljava/lang/String;"};
inline constexpr JavaMethod getAccountInfo{kClass, "getAccountInfo", "()Ljava/lang/String;"};
inline constexpr JavaMethod getAllAccountInfo{kClass, "getAllAccountInfo", "()Ljava/lang/String;"};
inline constexpr JavaMethod getStartType{kClass, "getStartType", "()Ljava/lang/String;"};
inline constexpr JavaMethod getGotoType{kClass, "getGotoType", "()Ljava/lang/String;"};
inline constexpr JavaMethod hasEnoughSpace{kClass, "hasEnoughSpace", "(I)Z"};
inline constexpr JavaMethod showWebView{kClass, "showWebView", "(Ljava/lang/String;)V"};
inline constexpr JavaMethod clipboardGetText{kClass, "clipboardGetText", "()Ljava/lang/String;"};
inline constexpr JavaMethod clipboardSetText{kClass, "clipboardSetText", "(Ljava/lang/String;)V"};
}
namespace services {
inline constexpr const char* kClass = "org/orlix/ext/CppCallJava";
inline constexpr JavaMethod getPublishRegion{kClass, "getPublishRegion", "()Ljava/lang/String;"};
inline constexpr JavaMethod getSDcardPath{kClass, "getSDcardPath", "()Ljava/lang/String;"};
inline constexpr JavaMethod gotoMarket{kClass, "gotoMarket", "(Ljava/lang/String;Ljava/lang/String;)V"};
inline constexpr JavaMethod createBranchLinkUrl{kClass, "createBranchLinkUrl", "(Ljava/lang/String;)V"};
inline constexpr JavaMethod sendMail{kClass, "sendMail", "(Ljava/lang/String;Ljava/lang/String;Ljava/lang/String;)V"};
inline constexpr JavaMethod onUploadPhoto{kClass, "onUploadPhoto", "(III)V"};
inline constexpr JavaMethod testNetwork{kClass, "testNetwork", "(Ljava/lang/String;Ljava/lang/String;)V", true};
inline constexpr JavaMethod sendTraceLogToHelpshift{kClass, "sendTraceLogToHelpshift", "(Ljava/lang/String;Ljava/lang/String;)V"};
inline constexpr JavaMethod getPingResult{kClass, "getPingResult", "(Ljava/lang/String;)V"};
inline constexpr JavaMethod firstOpenAppsflyer{kClass, "firstOpenAppsflyer", "()V"};
inline constexpr JavaMethod tutorialCompleteAppsflyer{kClass, "tutorialCompleteAppsflyer", "(Ljava/lang/String;)V"};
inline constexpr JavaMethod clearApplicationData{kClass, "clearApplicationData", "()V"};
inline constexpr JavaMethod login_Platform{kClass, "login_Platform", "(I)V"};
inline constexpr JavaMethod login_Platform_InChildThread{kClass, "login_Platform_InChildThread", "(I)V"};
inline constexpr JavaMethod logout_Platform{kClass, "logout_Platform", "(I)V"};
inline constexpr JavaMethod isAvailable_Platform{kClass, "isAvailable_Platform", "(I)Z"};
inline constexpr JavaMethod isHaveAccountsPermission{kClass, "isHaveAccountsPermission", "(I)Z"};
inline constexpr JavaMethod isConnected_Platform{kClass, "isConnected_Platform", "(I)Z"};
inline constexpr JavaMethod getLoginedInfo_Platform{kClass, "getLoginedInfo_Platform", "(I)Ljava/lang/String;"};
}
namespace activity {
inline constexpr const char* kClass = "org/ostrel/VQ/VQ";
inline constexpr JavaMethod getNetWorkType{kClass, "getNetWorkType", "()I"};
inline constexpr JavaMethod isExternalStoragePermissionAvailable{kClass, "isExternalStoragePermissionAvailable", "()Z"};
inline constexpr JavaMethod isCameraPermissionAvailable{kClass, "isCameraPermissionAvailable", "()Z"};
inline constexpr JavaMethod isMycardPermissionAvailable{kClass, "isMycardPermissionAvailable", "()Z"};
inline constexpr JavaMethod isLimitAdTrackingEnabled{kClass, "isLimitAdTrackingEnabled", "()Z"};
inline constexpr JavaMethod getDefaultBrightness{kClass, "getDefaultBrightness", "()F"};
inline constexpr JavaMethod setBrightness{kClass, "setBrightness", "(F)V"};
inline constexpr JavaMethod SetContentView{kClass, "SetContentView", "()V"};
inline constexpr JavaMethod removeWebView{.className = kClass, .name = "removeWebView", .signature = "()V", .ofInstance = true};
inline constexpr JavaMethod logGameID{kClass, "logGameID", "(Ljava/lang/String;)V"};
inline constexpr JavaMethod logToCrash{kClass, "logToCrash", "(Ljava/lang/String;)V"};
inline constexpr JavaMethod logKeyValue{kClass, "logKeyValue", "(Ljava/lang/String;Ljava/lang/String;)V"};
inline constexpr JavaMethod logException{kClass, "logToCrash", "(Ljava/lang/Throwable;)V"};
inline constexpr JavaMethod displayWebView{.className = kClass, .name = "displayWebView", .signature = "(IIII)V", .ofInstance = true};
inline constexpr JavaMethod updateURL{
    .className = kClass, .name = "updateURL", .signature = "(Ljava/lang/String;)V", .secret = true, .ofInstance = true};
}
namespace notices {
inline constexpr const char* kClass = "org/ostrel/VQ/Jni";
inline constexpr JavaMethod setGotoType{kClass, "setGotoType", "(Ljava/lang/String;)V"};
inline constexpr JavaMethod pushNotification{kClass, "pushNotification", "(IILjava/lang/String;Ljava/lang/String;Ljava/lang/String;)V"};
inline constexpr JavaMethod cancelNotification{kClass, "cancelNotification", "(I)V"};
inline constexpr JavaMethod getPushTypeData{kClass, "getPushTypeData", "()Ljava/lang/String;"};
inline constexpr JavaMethod setPushTypeData{kClass, "setPushTypeData", "(Ljava/lang/String;)V"};
inline constexpr JavaMethod getPushClickData{kClass, "getPushClickData", "()Ljava/lang/String;"};
inline constexpr JavaMethod getPushRecordData{kClass, "getPushRecordData", "()Ljava/lang/String;"};
inline constexpr JavaMethod clearPushCache{kClass, "clearPushCache", "()V"};
inline constexpr JavaMethod sendEvent{kClass, "sendEvent", "(Ljava/lang/String;)V"};
inline constexpr JavaMethod doSetHelpShiftUserInfo{
    kClass, "doSetHelpShiftUserInfo", "(Ljava/lang/String;Ljava/lang/String;Ljava/lang/String;)V"};
inline constexpr JavaMethod finishGame{kClass, "finishGame", "()V"};
inline constexpr JavaMethod isNetworkAvailable{kClass, "isNetworkAvailable", "()Z"};
inline constexpr JavaMethod isWifiEnabled{kClass, "isWifiEnabled", "()Z"};
}
namespace platform {
inline constexpr const char* kClass = "com/brannock/of/jni/Jni";
inline constexpr JavaMethod doPlatformLogin{kClass, "doPlatformLogin", "()V"};
inline constexpr JavaMethod doPlatformQuit{kClass, "doPlatformQuit", "()V"};
inline constexpr JavaMethod trackEvent{kClass, "trackEvent", "(Ljava/lang/String;)V"};
}
namespace googlePlus {
inline constexpr const char* kClass = "com/brannock/of/util/MyGooglePlusUtil";
inline constexpr JavaMethod GooglePlusLogin{kClass, "GooglePlusLogin", "()V"};
inline constexpr JavaMethod GooglePlusLogout{kClass, "GooglePlusLogout", "()V"};
inline constexpr JavaMethod GooglePlusIsLogin{kClass, "GooglePlusIsLogin", "()Z"};
inline constexpr JavaMethod googleRemarketingReporter{kClass, "googleRemarketingReporter", "(Ljava/lang/String;Ljava/lang/String;)V"};
inline constexpr JavaMethod submitScore{kClass, "submitScore", "(I)V"};
inline constexpr JavaMethod openLeaderBoards{kClass, "openLeaderBoards", "()V"};
inline constexpr JavaMethod openAchievements{kClass, "openAchievements", "()V"};
inline constexpr JavaMethod unlockAchievements{kClass, "unlockAchievements", "(Ljava/lang/String;)V"};
}
namespace rating {
inline constexpr const char* kClass = "com/tesslytech/drumq/RateUtil";
inline constexpr JavaMethod rate{kClass, "rate", "()V"};
}
namespace helper {
inline constexpr const char* kClass = "org/orlix/lib/OrlixHelper";
inline constexpr JavaMethod getDPI{kClass, "getDPI", "()I"};
inline constexpr JavaMethod getDeviceModel{kClass, "getDeviceModel", "()Ljava/lang/String;"};
inline constexpr JavaMethod vibrate{kClass, "vibrate", "(I)V"};
inline constexpr JavaMethod getAndroidRootDataPath{kClass, "getAndroidRootDataPath", "()Ljava/lang/String;"};
inline constexpr JavaMethod getBatteryState{kClass, "getBatteryState", "()Ljava/lang/String;"};
inline constexpr JavaMethod getSDCardPath{kClass, "getSDCardPath", "()Ljava/lang/String;"};
}
namespace renderer {
inline constexpr const char* kClass = "org/orlix/lib/OrlixRenderer";
inline constexpr JavaMethod doBackWork{kClass, "doBackWork", "(J)V"};
inline constexpr JavaMethod doGLWork{kClass, "doGLWork", "(J)V"};
}
namespace bitmap {
inline constexpr const char* kClass = "org/orlix/lib/OrlixBitmap";
inline constexpr JavaMethod getStringWithEllipsis{
    kClass, "getStringWithEllipsis", "(Ljava/lang/String;Ljava/lang/String;FF)Ljava/lang/String;"};
}
namespace debug {
inline constexpr const char* kClass = "android/os/Debug";
inline constexpr JavaMethod getNativeHeapAllocatedSize{kClass, "getNativeHeapAllocatedSize", "()J"};
}
namespace tracker {
inline constexpr const char* kClass = "org/ostrel/VQ/GATracker";
inline constexpr JavaMethod sendEvent{kClass, "sendEvent", "(Ljava/lang/String;Ljava/lang/String;Ljava/lang/String;J)V"};
inline constexpr JavaMethod changeScreenView{kClass, "changeScreenView", "(Ljava/lang/String;)V"};
inline constexpr JavaMethod sendTiming{kClass, "sendTiming", "(Ljava/lang/String;JLjava/lang/String;Ljava/lang/String;)V"};
inline constexpr JavaMethod initUserServer{kClass, "initUserServer", "(Ljava/lang/String;)V"};
inline constexpr JavaMethod changeUserServer{kClass, "changeUserServer", "(Ljava/lang/String;)V"};
}
namespace facebook {
inline constexpr const char* kClass = "org/ostrel/zarn/bastion/sns/FBUtil";
inline constexpr JavaMethod Login{kClass, "Login", "()Z"};
inline constexpr JavaMethod callFacebookLogout{kClass, "callFacebookLogout", "()V"};
inline constexpr JavaMethod isLogin{kClass, "isLogin", "()Z"};
inline constexpr JavaMethod getFriendsList{kClass, "getFriendsList", "()V"};
inline constexpr JavaMethod inviteFriends{kClass, "inviteFriends", "()V"};
inline constexpr JavaMethod getAppRequestList{kClass, "getAppRequestList", "()V"};
inline constexpr JavaMethod requestForMeInfo{kClass, "requestForMeInfo", "()V"};
inline constexpr JavaMethod sendFriendRequest{kClass, "sendFriendRequest", "(Ljava/util/ArrayList;Ljava/lang/String;Ljava/lang/String;)V"};
inline constexpr JavaMethod facebookHasGranted{kClass, "facebookHasGranted", "(Ljava/lang/String;)Z"};
inline constexpr JavaMethod publishFeedDialog{
    kClass,
    "publishFeedDialog",
    "(Ljava/lang/String;Ljava/lang/String;Ljava/lang/String;Ljava/lang/String;Ljava/lang/String;ILjava/lang/String;)V"};
inline constexpr JavaMethod facebookPostAction{kClass, "facebookPostAction", "(Ljava/lang/String;Ljava/lang/String;Ljava/lang/String;)V"};
inline constexpr JavaMethod facebookPostMethod{
    kClass,
    "facebookPostMethod",
    "(Ljava/lang/String;Ljava/lang/String;Ljava/lang/String;Ljava/lang/String;Ljava/lang/String;Ljava/lang/String;)V"};
inline constexpr JavaMethod appInvite{kClass, "appInvite", "(Ljava/lang/String;)V"};
inline constexpr JavaMethod createLikeButton{kClass, "createLikeButton", "()V"};
inline constexpr JavaMethod showLike{kClass, "showLike", "()V"};
inline constexpr JavaMethod hideLike{kClass, "hideLike", "()V"};
inline constexpr JavaMethod showFansWall{kClass, "showFansWall", "()V"};
inline constexpr JavaMethod checkIsGameFans_FB{kClass, "checkIsGameFans_FB", "()V"};
inline constexpr JavaMethod fbEventCompletedTutorial{kClass, "fbEventCompletedTutorial", "()V"};
inline constexpr JavaMethod fbEventAchievedLevel{kClass, "fbEventAchievedLevel", "(I)V"};
inline constexpr JavaMethod fbEventTDFirst{kClass, "fbEventTDFirst", "(I)V"};
inline constexpr JavaMethod fbEventTD{kClass, "fbEventTD", "(I)V"};
inline constexpr JavaMethod fbEventTDResult{kClass, "fbEventTDResult", "(II)V"};
inline constexpr JavaMethod appPurchaseItem{kClass, "appPurchaseItem", "(IIIILjava/lang/String;IIILjava/lang/String;)V"};
inline constexpr JavaMethod appEventShareLog{kClass, "appEventShareLog", "(Ljava/lang/String;IILjava/lang/String;)V"};
inline constexpr JavaMethod appEventFBEntrance{kClass, "appEventFBEntrance", "(Ljava/lang/String;)V"};
inline constexpr JavaMethod appEventSpeedUp{kClass, "appEventSpeedUp", "(IIII)V"};
inline constexpr JavaMethod appEventGiftPackage{kClass, "appEventGiftPackage", "(Ljava/lang/String;Ljava/lang/String;III)V"};
inline constexpr JavaMethod appEventHireWorker{kClass, "appEventHireWorker", "(II)V"};
inline constexpr JavaMethod appEventLevelUp{kClass, "appEventLevelUp", "(I)V"};
inline constexpr JavaMethod appEventAllianceHonorExchange{kClass, "appEventAllianceHonorExchange", "(Ljava/lang/String;IIII)V"};
inline constexpr JavaMethod appEventAllianceScoreUsage{kClass, "appEventAllianceScoreUsage", "(Ljava/lang/String;II)V"};
inline constexpr JavaMethod appEventGuideComplete{kClass, "appEventGuideComplete", "(I)V"};
inline constexpr JavaMethod appEventCastleLevelUp{kClass, "appEventCastleLevelUp", "(I)V"};
}
// Posts by other apps. The activity hands out the object.
namespace sharing {
inline constexpr const char* kClass = "org/ostrel/VQ/sns/SNSHelper";
inline constexpr JavaMethod getSNSHelper{activity::kClass, "getSNSHelper", "()Lcom/tesslytech/kiv/sns/SNSHelper;"};
inline constexpr JavaMethod postFeed_facebook{
    .className = kClass, .name = "postFeed_facebook", .signature = "(Ljava/lang/String;)V", .object = &getSNSHelper};
inline constexpr JavaMethod postFeed_sina{
    .className = kClass, .name = "postFeed_sina", .signature = "(Ljava/lang/String;)V", .object = &getSNSHelper};
inline constexpr JavaMethod postFeed_email{
    .className = kClass, .name = "postFeed_email", .signature = "(Ljava/lang/String;Ljava/lang/String;)V", .object = &getSNSHelper};
inline constexpr JavaMethod postFeed_playStore{
    .className = kClass, .name = "postFeed_playStore", .signature = "()V", .object = &getSNSHelper};
}
namespace publisher {
inline constexpr const char* kClass = "org/orlix/ext/GamePublisher";
inline constexpr JavaMethod doLogin{kClass, "doLogin", "()V"};
inline constexpr JavaMethod doPay{
    kClass, "doPay", "(Ljava/lang/String;IILjava/lang/String;Ljava/lang/String;Ljava/lang/String;Ljava/lang/String;)V"};
inline constexpr JavaMethod triggerEventCompletedRegistration{
    kClass, "triggerEventCompletedRegistration", "(Ljava/lang/String;Ljava/lang/String;)V"};
inline constexpr JavaMethod triggerEventLoginComplete{
    kClass, "triggerEventLoginComplete", "(Ljava/lang/String;Ljava/lang/String;Ljava/lang/String;)V"};
inline constexpr JavaMethod triggerEventPurchase{
    kClass, "triggerEventPurchase", "(Ljava/lang/String;Ljava/lang/String;Ljava/lang/String;Ljava/lang/String;)V"};
}
namespace support {
inline constexpr const char* kClass = "net/aihelp/chatservice/ElvaChatServiceHelper";
inline constexpr JavaMethod init{kClass, "init", "(Ljava/lang/String;Ljava/lang/String;Ljava/lang/String;)V", true};
inline constexpr JavaMethod setName{kClass, "setName", "(Ljava/lang/String;)V"};
inline constexpr JavaMethod setUserId{kClass, "setUserId", "(Ljava/lang/String;)V"};
inline constexpr JavaMethod setUserName{kClass, "setUserName", "(Ljava/lang/String;)V"};
inline constexpr JavaMethod setServerId{kClass, "setServerId", "(I)V"};
inline constexpr JavaMethod setSDKLanguage{kClass, "setSDKLanguage", "(Ljava/lang/String;)V"};
inline constexpr JavaMethod useDevice{kClass, "useDevice", "()V"};
inline constexpr JavaMethod setEvaluateStar{kClass, "setEvaluateStar", "(I)V"};
inline constexpr JavaMethod setFcmToken{kClass, "setFcmToken", "(Ljava/lang/String;Z)V", true};
inline constexpr JavaMethod registerDeviceToken{kClass, "registerDeviceToken", "(Ljava/lang/String;Z)V", true};
inline constexpr JavaMethod showFAQList{kClass, "showFAQList", "()V"};
inline constexpr JavaMethod showFAQListWith{kClass, "showFAQList", "(Ljava/util/HashMap;)V"};
inline constexpr JavaMethod showFAQSection{kClass, "showFAQSection", "(Ljava/lang/String;)V"};
inline constexpr JavaMethod showFAQSectionWith{kClass, "showFAQSection", "(Ljava/lang/String;Ljava/util/HashMap;)V"};
inline constexpr JavaMethod showFAQ{kClass, "showFAQ", "(Ljava/lang/String;)V"};
inline constexpr JavaMethod showFAQWith{kClass, "showFAQ", "(Ljava/lang/String;Ljava/util/HashMap;)V"};
inline constexpr JavaMethod showConversation{kClass, "showConversation", "(Ljava/lang/String;I)V"};
inline constexpr JavaMethod showConversationWith{kClass, "showConversation", "(Ljava/lang/String;ILjava/util/HashMap;)V"};
inline constexpr JavaMethod showElvaChatServiceFrom2dx{
    kClass,
    "showElvaChatServiceFrom2dx",
    "(Ljava/lang/String;Ljava/lang/String;Ljava/lang/String;Ljava/lang/String;ILjava/lang/String;)V",
    true};
inline constexpr JavaMethod showElvaChatServiceWith{
    kClass,
    "showElvaChatServiceFrom2dx",
    "(Ljava/lang/String;Ljava/lang/String;Ljava/lang/String;Ljava/lang/String;ILjava/lang/String;Ljava/util/HashMap;)V",
    true};
inline constexpr JavaMethod showElvaChatServiceOPFrom2dx{
    kClass,
    "showElvaChatServiceOPFrom2dx",
    "(Ljava/lang/String;Ljava/lang/String;Ljava/lang/String;Ljava/lang/String;ILjava/lang/String;Ljava/util/HashMap;)V",
    true};
inline constexpr JavaMethod showElvaChatServiceOPWithNumber{
    kClass,
    "showElvaChatServiceOPFrom2dx",
    "(Ljava/lang/String;Ljava/lang/String;Ljava/lang/String;Ljava/lang/String;ILjava/lang/String;Ljava/util/HashMap;I)V",
    true};
inline constexpr JavaMethod showVIPChat{kClass, "showVIPChat", "(Ljava/lang/String;)V"};
inline constexpr JavaMethod getNotificationMessage{kClass, "getNotificationMessage", "()V"};
}
}

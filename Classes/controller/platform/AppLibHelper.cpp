#include "AppLibHelper.h"
#include "Ext/javaMethods.h"
#include "engine/host/settings.h"
#include "records/GlobalData.h"

template <class... Args> static void run(const JavaMethod& method, Args&&... args) {
    JavaBridge::getInstance().run(method, std::forward<Args>(args)...);
}

void GamePublisher::doLogin() { run(java::publisher::doLogin); }

void GamePublisher::doPay(const std::string& uid, const std::string& itemId, const std::string& price, const std::string& gold,
                          const std::string& name) {
    GlobalData* data = GlobalData::shared();
    // An outside screen comes to the front: windows must still be there when the player returns.
    bool there = JavaBridge::getInstance().has(java::publisher::doPay);
    data->supportViewOpened = data->paymentInProgress = there;
    if (there) run(java::publisher::doPay, uid, data->playerInfo->serverId, data->getTimeStamp(), itemId, price, gold, name);
}

void GamePublisher::triggerEventCompletedRegistration(const std::string& uid, const std::string& name) {
    run(java::publisher::triggerEventCompletedRegistration, uid, name);
}
void GamePublisher::triggerEventLoginComplete(const std::string& uid, const std::string& name, int level) {
    run(java::publisher::triggerEventLoginComplete, uid, name, std::to_string(level));
}
void GamePublisher::triggerEventPurchase(const std::string& cost, const std::string& itemId, const std::string& orderId,
                                         const std::string& uid) {
    run(java::publisher::triggerEventPurchase, cost, itemId, orderId, uid);
}

void AppLibHelper::sendAdjustTrack(const std::string& event) { run(java::platform::trackEvent, event); }
void AppLibHelper::tutorialCompleteAppsflyer(const std::string& uid) { run(java::services::tutorialCompleteAppsflyer, uid); }
void AppLibHelper::googleRemarketingReporter(const std::string& event, const std::string& value) {
    run(java::googlePlus::googleRemarketingReporter, event, value);
}
void AppLibHelper::updatePlatformScore(int score) {
    if (GlobalData::shared()->publishRegion == "market_global") run(java::googlePlus::submitScore, score);
}
void AppLibHelper::fbEventCompletedTutorial() { run(java::facebook::fbEventCompletedTutorial); }
void AppLibHelper::fbEventAchievedLevel(int level) { run(java::facebook::fbEventAchievedLevel, level); }
void AppLibHelper::fbEventTDFirst(int stage) { run(java::facebook::fbEventTDFirst, stage); }
void AppLibHelper::fbEventTD(int stage) { run(java::facebook::fbEventTD, stage); }
void AppLibHelper::fbEventTDResult(int stage, int result) { run(java::facebook::fbEventTDResult, stage, result); }

void AppLibHelper::fbEventMainBuildingLevel(int level) {
    int previous = UserDefault::getInstance().getIntegerForKey("catch_mb_level");
    UserDefault::getInstance().setIntegerForKey("catch_mb_level", level);
    if (previous == 0 ? level != 1 : level == previous) return;
    fbEventAchievedLevel(level);
    if (level == 6) sendAdjustTrack("reach_level_6");
}

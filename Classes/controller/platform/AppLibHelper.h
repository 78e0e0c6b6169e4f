#pragma once
// Attribution, the social network's app events, the store's score, and the partner that publishes the game in some stores; all in the
// app's Java part. Nothing comes back.
#include <string>
#include <vector>

class GamePublisher {
public:
    static void doLogin();  // the answer comes as GlobalData::platformUid
    static void doPay(const std::string& uid, const std::string& itemId, const std::string& price, const std::string& gold,
                      const std::string& name);
    static void triggerEventCompletedRegistration(const std::string& uid, const std::string& name);
    static void triggerEventLoginComplete(const std::string& uid, const std::string& name, int level);
    static void triggerEventPurchase(const std::string& cost, const std::string& itemId, const std::string& orderId,
                                     const std::string& uid);
};

class AppLibHelper {
public:
    static void sendAdjustTrack(const std::string& event);
    static void tutorialCompleteAppsflyer(const std::string& uid);
    static void googleRemarketingReporter(const std::string& event, const std::string& value);
    static void updatePlatformScore(int score);
    static void fbEventCompletedTutorial();
    static void fbEventAchievedLevel(int level);
    static void fbEventTDFirst(int stage);
    static void fbEventTD(int stage);
    static void fbEventTDResult(int stage, int result);
    static void fbEventMainBuildingLevel(int level);  // each new level once; an old player's first one on this device isn't told
    static void triggerEventCompletedRegistration(const std::string& uid, const std::string& name) {
        GamePublisher::triggerEventCompletedRegistration(uid, name);
    }
    static void triggerEventLoginComplete(const std::string& uid, const std::string& name, int level) {
        GamePublisher::triggerEventLoginComplete(uid, name, level);
    }
    static void triggerEventPurchase(const std::string& cost, const std::string& itemId, const std::string& orderId,
                                     const std::string& uid) {
        GamePublisher::triggerEventPurchase(cost, itemId, orderId, uid);
    }

    // The publisher's texts for the consent window of the Korean store, an entry a paragraph. 1: terms of service; else privacy policy.
    static const std::vector<std::string>& getServiceTerms(int kind);

    // --- for features to come; nobody uses these yet
    static void saveDataToParse() {}  // on the way to the background: there is nothing to save
};

#pragma once
// What records and the core controllers ask of rooms above them or beside them. Each has a harmless default; whoever owns the thing
// fills it in at start. Sorted by group and name.
#include "engine/base/values.h"
#include <functional>
#include <optional>

class PopupBaseView;

struct GameHooks {
    // chat
    std::function<bool()> chatReady = [] { return false; };      // it knows its switches and the alliance
    std::function<void()> fetchChat = [] {};                      // after a short time in the background
    std::function<void()> startChat = [] {};

    // connection
    std::function<void()> clearRequests = [] {};
    std::function<void()> connect = [] {};
    std::function<void(const std::string& inviter)> confirmInvite = [](const std::string&) {};
    std::function<void()> countConnectError = [] {};
    std::function<void()> disconnect = [] {};
    std::function<void(Dictionary* push)> handlePush = [](Dictionary*) {};
    std::function<bool()> isConnected = [] { return false; };
    std::function<void(bool loginAgain)> logout = [](bool) {};
    std::function<int()> port = [] { return 0; };
    std::function<void(const std::string& payload)> recordPush = [](const std::string&) {};
    std::function<void()> sendInit = [] {};
    std::function<void(int port)> setPort = [](int) {};

    // features that the return from the background may open
    std::function<void(bool like)> openRating = [](bool) {};
    std::function<void()> pauseTowerDefense = [] {};              // when a battle runs without its scene
    std::function<void(int map, bool won)> showStageResult = [](int, bool) {};

    // items and queues
    std::function<int(int itemId)> itemCount = [](int) { return 0; };
    std::function<void(Dictionary* queue)> openQueue = [](Dictionary*) {};
    std::function<void(int itemId, int count, const std::string& uuid)> setItemCount = [](int, int, const std::string&) {};

    // level-up
    std::function<bool()> isBattlePlaying = [] { return false; };
    std::function<PopupBaseView*()> makeLevelUpView = []() -> PopupBaseView* { return nullptr; };
    std::function<void(PopupBaseView*)> showLevelUpInTutorial = [](PopupBaseView*) {};

    // names and pictures
    std::function<std::string(const std::string& uid, int version)> customPicUrl = [](const std::string&, int) { return std::string(); };
    std::function<std::string(const std::string& id)> iconOf = [](const std::string&) { return std::string(); };  // of a configuration record
    std::function<bool(int version)> isCustomPic = [](int) { return false; };
    std::function<std::string(const std::string& id)> nameOf = [](const std::string&) { return std::string(); };
    std::function<std::string(int type)> resourceIcon = [](int) { return std::string(); };
    std::function<std::string(int type)> resourceName = [](int) { return std::string(); };
    std::function<std::string(long long number)> withCommas = [](long long number) { return std::to_string(number); };

    // notices
    std::function<void(const std::string& text)> flyError = [](const std::string&) {};  // red, over the dialogs
    std::function<void(Array* entries)> flyResources = [](Array*) {};                     // over the world map, when it is shown
    std::function<void(const std::string& text)> hint = [](const std::string&) {};        // flies by
    std::function<void(const std::string& text)> tell = [](const std::string&) {};        // a dialog with one button
    std::function<void(double endMilliseconds, const std::string& message, int kind)> systemNotice = [](double, const std::string&, int) {};  // kind 0: server, 1: war

    // reports
    std::function<void(const std::string& resource, int newAmount)> amountChanges = [](const std::string&, int) {};  // before it is stored
    std::function<void(const std::string& step)> loadingStep = [](const std::string&) {};
    std::function<void(const std::string& step, int value)> recordStep = [](const std::string&, int) {};

    // store
    std::function<void()> checkPurchases = [] {};                 // asks for unfinished ones
    std::function<void()> startBilling = [] {};

    // texts and configuration
    std::function<bool(const std::string& version)> checkVersion = [](const std::string&) { return false; };  // this client is at least that new
    std::function<Dictionary*(const std::string& name)> configGroup = [](const std::string&) { return Dictionary::create(); };
    std::function<Dictionary*(const std::string& id)> configRecord = [](const std::string&) { return Dictionary::create(); };
    std::function<float(int number)> effectValue = [](int) { return 0.f; };                                     // all bonuses of this kind together
    std::function<Dictionary*(const std::string& id)> missileRecord = [](const std::string&) { return Dictionary::create(); };
    std::function<std::string(const std::string& key, const std::vector<std::string>& arguments)> text =
        [](const std::string&, const std::vector<std::string>&) { return std::string(); };

    // world
    std::function<double()> worldClock = [] { return 0.; };       // milliseconds, as marches count
    struct Activity {
        double startTime = 0;                                      // UTC milliseconds
        int state = 0;                                             // 2: about to open, 3: open
    };
    std::function<std::optional<Activity>(int type)> worldActivity = [](int) { return std::optional<Activity>(); };
};

GameHooks& gameHooks();

#pragma once
// What records and the core controllers ask of rooms above them or beside them. Each has a harmless default; whoever owns the thing
// fills it in at start. Sorted by group and name.
#include "engine/base/values.h"
#include <functional>
#include <optional>

class PopupBaseView;

struct GameHooks {
    // chat
    std::function<bool()> chatReady = [] { return false; };  // it knows its switches and the alliance
    std::function<void()> fetchChat = [] {};                 // after a short time in the background
    std::function<void()> startChat = [] {};

    // features that the return from the background may open
    std::function<PopupBaseView*(bool like)> makeRatingView = [](bool) -> PopupBaseView* { return nullptr; };
    std::function<void()> pauseTowerDefense = [] {};  // when a battle runs without its scene
    std::function<void(int map, bool won)> showStageResult = [](int, bool) {};

    // generals
    std::function<void(Dictionary* push)> updateGenerals = [](Dictionary*) {};  // "push.user.update"; the player has the new level and EXP

    // HUD
    std::function<void()> showFeedbackIcon = [] {};                // the player sent an opinion
    std::function<void(bool powerCame)> showPlayer = [](bool) {};  // level, EXP or power changed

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
    std::function<std::string(const std::string& id)> iconOf = [](const std::string&) {
        return std::string();
    };  // of a configuration record
    std::function<bool(int version)> isCustomPic = [](int) { return false; };
    std::function<std::string(const std::string& id)> nameOf = [](const std::string&) { return std::string(); };
    std::function<std::string(int type)> resourceIcon = [](int) { return std::string(); };
    std::function<std::string(int type)> resourceName = [](int) { return std::string(); };

    // notices
    std::function<void(Array* entries)> flyResources = [](Array*) {};               // over the world map, when it is shown
    std::function<void(const std::string& text)> hint = [](const std::string&) {};  // flies by
    std::function<void(const std::string& text)> tell = [](const std::string&) {};  // a dialog with one button
    std::function<void(double endMilliseconds, const std::string& message, int kind)> systemNotice = [](double, const std::string&, int) {
    };  // kind 0: server, 1: war

    // reports
    std::function<void(const std::string& resource, int newAmount)> amountChanges = [](const std::string&, int) {};  // before it is stored

    // store
    std::function<void()> checkPurchases = [] {};  // asks for unfinished ones
    std::function<void()> startBilling = [] {};

    // texts and configuration
    std::function<bool(const std::string& version)> checkVersion = [](const std::string&) {
        return false;
    };  // this client is at least that new
    std::function<Dictionary*(const std::string& name)> configGroup = [](const std::string&) { return Dictionary::create(); };
    std::function<Dictionary*(const std::string& id)> configRecord = [](const std::string&) { return Dictionary::create(); };
    std::function<float(int number)> effectValue = [](int) { return 0.f; };  // all bonuses of this kind together
    std::function<Dictionary*(const std::string& id)> missileRecord = [](const std::string&) { return Dictionary::create(); };
    std::function<std::string(const std::string& key, const std::vector<std::string>& arguments)> text =
        [](const std::string&, const std::vector<std::string>&) { return std::string(); };

    // world
    std::function<double()> worldClock = [] { return 0.; };  // milliseconds, as marches count
    struct Activity {
        double startTime = 0;  // UTC milliseconds
        int state = 0;         // 2: about to open, 3: open
    };
    std::function<std::optional<Activity>(int type)> worldActivity = [](int) { return std::optional<Activity>(); };
};

GameHooks& gameHooks();

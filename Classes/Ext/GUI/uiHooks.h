#pragma once
// What the toolkit asks of features above it. Each function has a harmless default; the feature fills it in at start, so the toolkit
// builds and is tested alone. Sorted by group and name.
#include "engine/base/geometry.h"
#include "engine/fwd.h"
#include <functional>
#include <string>

class PopupBaseView;

struct HelpItem {  // something that a new player could do next
    int id = 0;
    std::string nameKey, icon;  // the picture without ".png"
    bool enabled = false, first = false;
};

struct UiHooks {
    // alliance
    std::function<void()> openAllianceHome = [] {};

    // chat and mail screens of the Java part
    std::function<bool()> isChatShowing = [] { return false; };  // it covers the game
    std::function<bool()> isForumShowing = [] { return false; };
    std::function<void()> leaveChat = [] {};
    std::function<void(const std::string& icon, const std::string& title, const std::string& text, float seconds)> chatHint =
        [](const std::string&, const std::string&, const std::string&, float) {};
    std::function<void(int secondsLeft, bool countdown, bool atOnce, const std::string& text, const std::string& icon)> chatBanner =
        [](int, bool, bool, const std::string&, const std::string&) {};
    std::function<void()> openChat;                            // unset: banners of the chat take no taps
    std::function<void(int seconds)> setBanTime = [](int) {};  // of the player that the box asks about; -1: for good
    std::function<void()> disableChatInput = [] {};
    std::function<void()> goBackToMailList = [] {};
    std::function<void()> leaveChatDialog = [] {};  // a chat dialog no longer needs a way back
    std::function<bool()> newMailList = [] { return false; };

    // help
    std::function<void()> callSupport;                      // unset: the help page has no such button
    std::function<void(int id)> goToHelpItem = [](int) {};  // refuses one that isn't enabled
    std::function<std::vector<HelpItem>(int list)> helpItems = [](int) { return std::vector<HelpItem>(); };  // 1 or 2, as things stand now
    std::function<void()> showFaq = [] {};

    // HUD
    std::function<void()> endHud = [] {};
    std::function<void(int resource)> bounceIcon = [](int) {};                 // 0 wood, 1 stone, 2 iron, 3 food
    std::function<Node*()> headNode = []() -> Node* { return nullptr; };       // the player's picture: rewards fly there
    std::function<Vec2(int resource)> iconPoint = [](int) { return Vec2(); };  // where it stands in the window
    std::function<Node*()> makeHud = []() -> Node* { return nullptr; };
    std::function<void()> showGameButtons = [] {};                         // that the player had put away
    std::function<void(PopupBaseView*)> showBars = [](PopupBaseView*) {};  // those that the panel on screen wants; null: the scene's
    std::function<void()> resetTalkPrompt = [] {};

    // icons of hints and boxes

    // items
    std::function<std::string(const std::string& id)> itemName = [](const std::string& id) { return id; };  // without its level

    // network
    std::function<bool()> hasNetwork = [] { return true; };
    std::function<bool()> isConnected = [] { return true; };

    // prices
    std::function<int(int seconds)> goldForExploration = [](int) { return 0; };
    std::function<void()> openGoldStore = [] {};
    std::function<bool()> hasGoldStore = [] { return false; };  // false: who lacks gold is only told so

    // scenes
    std::function<void()> coverScene = [] {};  // a panel comes: the world map puts its own bars away
    std::function<Node*(int)> levelNode;       // where windows hang: the running scene, until the scene container fills it in
    std::function<std::string(int reward)> rewardIcon = [](int) { return std::string(); };  // of the lottery
    std::function<void(const std::string& march)> removeArrows = [](const std::string&) {};
    // One arrow of a march that attacks a city: away from where its line meets the city by `from`, and where it lands there.
    std::function<void(const std::string& march, Vec2 from, Vec2 to)> shootArrow = [](const std::string&, Vec2, Vec2) {};
    std::function<void()> showThrone;  // on the world map, at 600,600; unset: banners of the kingdom take no taps
    std::function<void(const std::string& march)> showTroopInfo = [](const std::string&) {};
    std::function<Node*()> worldMapNode = []() -> Node* { return nullptr; };  // whose points marches are given in; null: not shown

    // game state
    std::function<bool()> isQuitting = [] { return false; };

    // scripts; phases as in TouchPhase, from 0
    std::function<void(Node*, int phase, Touch*, Event*)> scriptTouch = [](Node*, int, Touch*, Event*) {};
    std::function<void(Node*, int key)> scriptKey = [](Node*, int) {};
    std::function<void(const std::string& json)> scriptMessage = [](const std::string&) {};  // as if it came from the server

    // tutorial
    std::function<void()> endGuide = [] {};  // takes away its pointer and cover
    std::function<bool()> isInNewGuide = [] { return false; };
    std::function<bool()> isInTutorial = [] { return false; };
    std::function<bool()> needsTutorial = [] { return false; };  // a new player, who first reads the comic
};

UiHooks& uiHooks();

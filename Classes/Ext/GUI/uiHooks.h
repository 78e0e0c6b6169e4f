#pragma once
// What the toolkit asks of features above it. Sorted by group and name.
#include "Ext/hook.h"
#include "engine/fwd.h"
#include <string>

class PopupBaseView;

Node* runningScene(int = 0);

struct UiHooks {
    // alliance
    Hook<void()> openAllianceHome{"openAllianceHome"};

    // chat and mail screens of the Java part
    Hook<bool()> isChatShowing{"isChatShowing"};  // it covers the game
    Hook<bool()> isForumShowing{"isForumShowing"};
    Hook<void()> leaveChat{"leaveChat"};
    Hook<void(const std::string& icon, const std::string& title, const std::string& text, float seconds, float offset, bool useDefault)>
        chatHint{"chatHint"};
    Hook<void(int secondsLeft, bool countdown, bool atOnce, const std::string& text, const std::string& icon)> chatBanner{"chatBanner"};
    Hook<void()> openChat{"openChat"};
    Hook<void(int seconds)> setBanTime{"setBanTime"};  // of the player that the box asks about; -1: for good
    Hook<void()> disableChatInput{"disableChatInput"};
    Hook<void()> goBackToMailList{"goBackToMailList"};
    Hook<void()> leaveChatDialog{"leaveChatDialog"};  // a chat dialog no longer needs a way back
    Hook<bool()> newMailList{"newMailList"};

    // HUD
    Hook<void()> endHud{"endHud"};
    Hook<Node*()> headNode{"headNode"};  // the player's picture: rewards fly there
    Hook<Node*()> makeHud{"makeHud"};
    Hook<void()> showGameButtons{"showGameButtons"};  // that the player had put away
    Hook<void(PopupBaseView*)> showBars{"showBars"};  // those that the panel on screen wants; null: the scene's
    Hook<void()> resetTalkPrompt{"resetTalkPrompt"};
    Hook<void(int power)> soldiersAddPower{"soldiersAddPower"};  // those who have just been collected

    // items
    Hook<std::string(const std::string& id)> itemName{"itemName", [](const std::string& id) { return id; }};  // without its level

    // network
    Hook<bool()> hasNetwork{"hasNetwork", [] { return true; }};
    Hook<bool()> isConnected{"isConnected", [] { return true; }};

    // prices
    Hook<int(int seconds)> goldForExploration{"goldForExploration"};
    Hook<void()> openGoldStore{"openGoldStore"};
    Hook<bool()> hasGoldStore{"hasGoldStore"};  // false: who lacks gold is only told so

    // scenes
    Hook<void()> coverScene{"coverScene"};                  // a panel comes: the world map puts its own bars away
    Hook<Node*(int)> levelNode{"levelNode", runningScene};  // where windows hang: the running scene, until the scene container fills it in
    Hook<void()> showThrone{"showThrone"};                  // on the world map, at 600,600

    // game state
    Hook<bool()> isQuitting{"isQuitting"};

    // scripts; phases as in TouchPhase, from 0
    Hook<void(Node*, int phase, Touch*, Event*)> scriptTouch{"scriptTouch"};
    Hook<void(Node*, int key)> scriptKey{"scriptKey"};
    Hook<void(const std::string& json)> scriptMessage{"scriptMessage"};  // as if it came from the server

    // tutorial
    Hook<bool()> isInNewGuide{"isInNewGuide"};
    Hook<bool()> isInTutorial{"isInTutorial"};
    Hook<bool()> needsTutorial{"needsTutorial"};  // a new player, who first reads the comic
};

UiHooks& uiHooks();

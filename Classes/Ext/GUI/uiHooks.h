#pragma once
// What the toolkit asks of features above it. Each function has a harmless default; the feature fills it in at start, so the toolkit
// builds and is tested alone. Sorted by group and name.
#include "engine/base/clock.h"
#include "engine/base/geometry.h"
#include "engine/fwd.h"
#include <functional>
#include <string>

class PopupBaseView;

constexpr int kPanelLevel = 2, kHudLevel = 3, kDialogLevel = 4, kHintLevel = 5;  // levels of the scene container

std::string secondsAsText(int seconds);  // 00:24:10, with days from one on

struct UiHooks {
    // chat and mail screens of the Java part
    std::function<void()> disableChatInput = [] {};
    std::function<void()> goBackToMailList = [] {};
    std::function<void()> leaveChatDialog = [] {};          // a chat dialog no longer needs a way back
    std::function<bool()> newMailList = [] { return false; };

    // HUD
    std::function<void()> endHud = [] {};
    std::function<Node*()> makeHud = []() -> Node* { return nullptr; };
    std::function<void(bool in)> moveHud = [](bool) {};     // its bars slide in or out
    std::function<void(bool)> showCloseButton = [](bool) {};
    std::function<void(PopupBaseView*)> showBars = [](PopupBaseView*) {};  // those that the panel on screen wants; null: the scene's
    std::function<void(const std::string&)> showTitle = [](const std::string&) {};
    std::function<void(bool)> showTopBar = [](bool) {};
    std::function<void()> resetTalkPrompt = [] {};

    // scenes
    std::function<void()> endBattle = [] {};                 // frees what a battle's replay loaded
    std::function<bool()> isDay = [] { return true; };
    std::function<void(const std::string&)> playSound = [](const std::string&) {};
    std::function<bool(Layer*)> zoomSceneAway = [](Layer*) { return false; };  // its viewport does it; false: it has none
    std::function<Node*(int)> levelNode;                     // where windows hang: the running scene, until the scene container fills it in
    std::function<void(const std::string& march)> removeArrows = [](const std::string&) {};
    // One arrow of a march that attacks a city: away from where its line meets the city by `from`, and where it lands there.
    std::function<void(const std::string& march, Vec2 from, Vec2 to)> shootArrow = [](const std::string&, Vec2, Vec2) {};
    std::function<void(const std::string& march)> showTroopInfo = [](const std::string&) {};
    std::function<Node*()> worldMapNode = []() -> Node* { return nullptr; };  // whose points marches are given in; null: not shown
    std::function<float()> padNodeRatio = [] { return 1.f; };  // tablets enlarge dialogs

    // game state
    std::function<double()> worldTime = gameClock::wall;       // seconds, as the server's clock says
    std::function<bool()> initComplete = [] { return false; };
    std::function<bool()> isPad = [] { return false; };         // a tablet
    std::function<bool()> isQuitting = [] { return false; };
    std::function<bool()> isTouchLocked = [] { return false; };  // the first battle lets nobody drag

    // scripts; phases as in TouchPhase, from 0
    std::function<void(Node*, int phase, Touch*, Event*)> scriptTouch = [](Node*, int, Touch*, Event*) {};
    std::function<void(Node*, int key)> scriptKey = [](Node*, int) {};

    // texts
    std::function<std::string(const std::string& key)> text = [](const std::string& key) { return key; };
    std::function<std::string(int seconds)> timeText = secondsAsText;  // of countdowns
    std::function<std::string()> textLanguage = [] { return std::string("en"); };  // as their files are named: "zh_CN"

    // troops
    std::function<bool(const std::string& armyId, int armyType)> isUnitLocked = [](const std::string&, int) { return false; };  // not researched yet

    // tutorial
    std::function<bool()> isInNewGuide = [] { return false; };
    std::function<bool()> isInTutorial = [] { return false; };
};

UiHooks& uiHooks();

#pragma once
// What tests that open window after window do again and again.
#include "controller/Features.h"
#include "controller/core/SceneController.h"
#include "desktop/screen_names.h"
#include "engine/scene/action_manager.h"
#include "engine/scene/scheduler.h"
#include "engine/text/label.h"
#include <algorithm>
#include <set>

// The city's people, weather and bubbles come and go: they would hide what a window leaves, and take most of the time.
inline void freeze(Node* node) {
    Scheduler::getInstance().pauseTarget(node);
    ActionManager::getInstance().pauseTarget(node);
    for (auto& child : node->getChildren()) freeze(child);
}
inline void freezeCity() { freeze(SceneController::getInstance()->getSceneLayer()); }

// Of the game, whatever is tapped; the last wants an agreement.
inline bool endsGame(const WindowRow& row) {
    constexpr std::string_view those[] = {
        "AnnouncementView", "BanPlayerPopUpView", "ChangeServeView", "ChangeServeView.first", "LoginServiceView", "KoreaPermitPopUPView"};
    return std::ranges::count(those, row.name) > 0;
}

// What stands on labels. Clocks run on.
inline void addTexts(Node* node, std::multiset<std::string>& texts) {
    if (!node->isVisible()) return;
    if (std::string text = dynamic_cast<Label*>(node) && isOnScreen(node) ? textOf(node) : ""; !text.empty()) {
        if (text.find(':') != text.npos) std::erase_if(text, [](unsigned char letter) { return std::isdigit(letter); });
        texts.insert(text);
    }
    for (auto& child : node->getChildren()) addTexts(child, texts);
}
inline std::multiset<std::string> textsOf(Node* window) {
    std::multiset<std::string> texts;
    addTexts(window, texts);
    return texts;
}

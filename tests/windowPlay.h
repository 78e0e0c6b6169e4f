#pragma once
// What tests that open window after window do again and again.
#include "controller/Features.h"
#include "controller/core/SceneController.h"
#include "engine/scene/action_manager.h"
#include "engine/scene/scheduler.h"
#include <algorithm>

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

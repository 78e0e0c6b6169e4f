#include "uiHooks.h"
#include "engine/scene/director.h"
#include "levels.h"
#include "screenOwner.h"

UiHooks& uiHooks() {
    static UiHooks hooks = [] {
        UiHooks defaults;
        defaults.levelNode = [](int) -> Node* { return Director::getInstance()->getRunningScene(); };
        return defaults;
    }();
    return hooks;
}

Node* levelNode(int level) { return uiHooks().levelNode(level); }
bool isChatShowing() { return uiHooks().isChatShowing(); }
bool isInNewGuide() { return uiHooks().isInNewGuide(); }
bool isInTutorial() { return uiHooks().isInTutorial(); }
bool needsTutorial() { return uiHooks().needsTutorial(); }

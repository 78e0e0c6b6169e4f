#include "uiHooks.h"
#include "engine/scene/director.h"

UiHooks& uiHooks() {
    static UiHooks hooks = [] {
        UiHooks defaults;
        defaults.levelNode = [](int) -> Node* { return Director::getInstance()->getRunningScene(); };
        return defaults;
    }();
    return hooks;
}

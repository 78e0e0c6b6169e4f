/*
 * Holds the one table of hooks and forwards the plain functions of levels.h and screenOwner.h to
 * it, so their callers need not know the table.
 */
#include "uiHooks.h"
#include "Ext/CCSafeNotificationCenter.h"
#include "Ext/notices.h"
#include "engine/base/values.h"
#include "engine/scene/director.h"
#include "levels.h"
#include "screenOwner.h"

UiHooks& uiHooks() {
    // Made at the first call, so even static initialisers can use it.
    static UiHooks hooks;
    return hooks;
}

Node* runningScene(int) { return Director::getInstance()->getRunningScene(); }

Node* levelNode(int level) { return uiHooks().levelNode(level); }
bool isChatShowing() { return uiHooks().isChatShowing(); }
bool isInNewGuide() { return uiHooks().isInNewGuide(); }
bool isInTutorial() { return uiHooks().isInTutorial(); }
bool needsTutorial() { return uiHooks().needsTutorial(); }

void tellGuide(const std::string& what) { postNotification(notice::guideHeard, String::create(what)); }

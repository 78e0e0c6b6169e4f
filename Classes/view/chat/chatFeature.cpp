// How this feature plugs in: its pushes, sections of the init reply, windows and scenes.
#include "controller/Features.h"
#include "Ext/GUI/uiHooks.h"
#include "controller/chat/ChatServiceNative.h"

void registerChat() {
    uiHooks().isChatShowing = [] { return ChatServiceNative::isChatShowing; };
}

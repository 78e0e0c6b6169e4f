#pragma once
// The way back from the Java module's screens: what the player chose there happens in the game, and once its windows are closed the
// module's screen may come again.
#include "engine/base/ref.h"
#include <functional>
#include <span>
#include <string>

struct ModuleChoice {
    std::string uid, name, attachmentId;  // what they are depends on the action
};
struct ModuleAction {
    const char* name;
    void (*run)(const ModuleChoice& choice);
};

class JNIScheduleObject : public Ref {
public:
    using Text = const std::string&;
    static JNIScheduleObject* getInstance();
    static void addActions(std::span<const ModuleAction> actions);

    void setActionAfterResume(Text action, const ModuleChoice& choice, bool returnAfterPopup);
    void onResume(int channel);  // its screen has closed
    void postUnreadMailNum(int count);
    void getMultiUserInfo(Text uids);  // parted by "|"

    void stopReturnToChat();
    void goBackToNewMailList();
    static void confirmDisableDontKeepActivities();

private:
    void later(float delay, std::function<void()> task);
    void handleResume();
    void updateMailCell();

    std::string m_action;
    ModuleChoice m_choice;
    bool m_returnAfterPopup = false, m_waitingPopupClose = false;
    int m_tasks = 0;
};

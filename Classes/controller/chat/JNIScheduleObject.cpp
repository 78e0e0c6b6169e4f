#include "JNIScheduleObject.h"
#include "ChatController.h"
#include "ChatServiceNative.h"
#include "Ext/CCCommonUtils.h"
#include "Ext/CCSafeNotificationCenter.h"
#include "Ext/GUI/PopupViewController.h"
#include "Ext/GUI/YesNoDialog.h"
#include "Ext/notices.h"
#include "controller/lua/LuaController.h"
#include "controller/mail/MailController.h"
#include "engine/scene/scheduler.h"
#include "records/chat/notices.h"
#include "records/mail/notices.h"

using Module = ChatServiceNative;

static int windowCount() { return popups().getCurrViewCount() + popups().getGoBackViewCount(); }

JNIScheduleObject* JNIScheduleObject::getInstance() { return &GlobalData::state<JNIScheduleObject>(); }

static std::vector<const ModuleAction*>& moduleActions() {
    static std::vector<const ModuleAction*> rows;
    return rows;
}
void JNIScheduleObject::addActions(std::span<const ModuleAction> actions) {
    for (const ModuleAction& action : actions) moduleActions().push_back(&action);
}

void JNIScheduleObject::later(float delay, std::function<void()> task) {
    Scheduler::getInstance().schedule(this, "task" + std::to_string(++m_tasks), [task = std::move(task)](float) { task(); }, 0, 0, delay);
}

void JNIScheduleObject::setActionAfterResume(Text action, const ModuleChoice& choice, bool returnAfterPopup) {
    m_action = action;
    m_choice = choice;
    m_returnAfterPopup = returnAfterPopup;
}

void JNIScheduleObject::onResume(int channel) {
    constexpr float kSoon = 0.01f;
    Module::m_channelType = channel;
    Module::isChatShowing = Module::isForumShowing = Module::isTranslationWebViewShowing = false;
    if (windowCount() == 0 && mails().getIsNewMailListEnable() && (m_action.empty() || m_action == "showPlayerInfo"))
        later(kSoon, [] {
            if (windowCount() > 0) return;
            postNotification(notice::windowClosed);
            postNotification(notice::viewChanged);
        });
    if (!m_action.empty()) later(kSoon, [this] { handleResume(); });
    if (channel == Module::kMail || channel == Module::kRoom) later(1, [this] { updateMailCell(); });
    if (channel == Module::kCountry || channel == Module::kAlliance)
        later(1, [] {
            scripting().changeChatNotice();
            chats().getLatestMessage();
        });
    later(1, [] { postNotification(notice::backFromChat); });
    if (mails().FlyToolRewardArray->count() || mails().FlyRewardArray->count()) later(1, [] { mails().flyMutiMailReward(); });
    Module::notifyReturn2dxGame();
}

void JNIScheduleObject::updateMailCell() {
    mails().updateMailList();
    if (!Module::isChatDialogNeedBack) Module::m_channelType = -1;
}

void JNIScheduleObject::postUnreadMailNum(int count) {
    mails().NewMailUnreadNum = count;
    later(0.1f, [] { postNotification(notice::mailsChanged); });
}

void JNIScheduleObject::getMultiUserInfo(Text uids) {
    const std::vector<std::string> list = CCCommonUtils::splitString(uids, "|");
    if (list.empty()) return;
    if (Module::isChatShowing) chats().getMultiUserInfo(list);
    else later(0.1f, [list] { chats().getMultiUserInfo(list); });
}

// --- what was chosen there

void JNIScheduleObject::handleResume() {
    Module::isChatDialogNeedBack = true;
    const ModuleChoice choice = std::exchange(m_choice, {});
    if (m_action == "sendMail" && Module::enableNativeMail) m_returnAfterPopup = false;
    for (const ModuleAction* row : moduleActions())
        if (m_action == row->name) row->run(choice);
    if (!std::exchange(m_returnAfterPopup, false) || m_waitingPopupClose) return m_action.clear();
    m_waitingPopupClose = true;
    CCSafeNotificationCenter::getInstance()->add(
        this,
        [this](Ref*) {
            if (windowCount() == Module::m_curPopupWindowNum) goBackToNewMailList();
        },
        notice::windowGone);
}

void JNIScheduleObject::stopReturnToChat() {
    if (!std::exchange(m_waitingPopupClose, false)) return;
    Module::isChatDialogNeedBack = false;
    m_action.clear();
    CCSafeNotificationCenter::getInstance()->removeObserver(this, notice::windowGone);
}

void JNIScheduleObject::goBackToNewMailList() {
    if (!m_waitingPopupClose || !Module::isChatDialogNeedBack) return;
    const std::string action = m_action;
    stopReturnToChat();
    Module::m_rememberPosition = true;
    if (action == "showMailPopup") {
        Module::m_channelType = -1;
        return Module::showChannelListFrom2dx(true);
    }
    if (Module::isChatShowing) return;
    if (action == "showPlayerInfo@mod") Module::setContactModState();
    Module::showChatActivityFrom2dx();
}

void JNIScheduleObject::confirmDisableDontKeepActivities() {
    const std::string settings = lang("132132");
    YesNoDialog::showVariableTitle(lang("132131"), CallFunc::create([] { Module::gotoDevelopmentSetting(); }), settings.c_str());
}

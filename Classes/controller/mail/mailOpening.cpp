#include "Ext/CCSafeNotificationCenter.h"
#include "Ext/GUI/PopupViewController.h"
#include "Ext/GUI/WindowKit.h"
#include "Ext/notices.h"
#include "Ext/utils/textUtils.h"
#include "Ext/utils/uiUtils.h"
#include "MailController.h"
#include "controller/chat/ChatServiceNative.h"
#include "mailWindowRows.h"
#include "records/data.h"
#include "records/mail/mailContents.h"

static std::map<int, const MailWindowRow*>& mailWindows() {
    static std::map<int, const MailWindowRow*> rows;
    return rows;
}

void addMailWindows(std::span<const MailWindowRow> rows) {
    for (const MailWindowRow& row : rows) mailWindows()[row.type] = &row;
}

PopupBaseView* MailController::windowOf(MailInfo& mail, int ownType) const {
    for (int type : {ownType, kAnyMailType})
        if (PopupBaseView* window = mailWindows().contains(type) ? mailWindows()[type]->create(mail) : nullptr) return window;
    return nullptr;
}

void MailController::openMailReadPop(Text uid) {
    const CCSafeObject<MailInfo> mail = find(uid);
    if (!mail || popups().isAnimating()) return;
    if (mail->isConversation() && ChatServiceNative::enableNativeChat) return handleMailMessageForOpen(*mail);
    // A conversation is read when it is left, since lines come while it is open.
    if (mail->isConversation()) return void(popups().addPopupInView(windowOf(*mail, kAnyConversation)));
    popups().addPopupInViewWithAnim(windowOf(*mail, mail->type));
    markRead(*mail);
}

void MailController::openMailDialogViewFirst(Text name, Text fromUid, Text modLanguage, int type) {
    if (ChatServiceNative::enableNativeMail) ChatServiceNative::isChatDialogNeedBack = false;
    MailInfo* mail = findConversation(fromUid, mailType::isModLine(type));
    if (!mail) {
        Dictionary* dict = Dictionary::create();
        dict->set("type", int(mailType::isModLine(type) ? type : mailType::ownLine));
        dict->set("uid", mailType::isModLine(type) ? fromUid + "@mod" : fromUid);
        dict->set("fromUid", fromUid);
        dict->set("fromName", name);
        dict->set("modLanguage", modLanguage);
        dict->set("createTime", data().getMarchTime());
        dict->set("status", 1);
        mail = addMailToList(*dict, false);
    }
    openMailReadPop(mail->uid);
}

PopupBaseView* MailController::gettingShowPopUpViewWithiOS(MailInfo& mail) {
    change(mail, [&] { mail.status = 1; });
    PopupBaseView* window = windowOf(mail, mail.type);
    if (!window) return nullptr;
    window->setTopUiType(int(HudMode::alternative));
    window->hudRecord().close = true;
    return window;
}

void MailController::showMailPopupFromAnroid(MailInfo& mail, bool fromModule) {
    PopupBaseView* window = gettingShowPopUpViewWithiOS(mail);
    if (!window) return;
    window->setIsSystemMail(true);
    window->setIsDetectMailFromAndroid(fromModule);
    if (!fromModule) return void(popups().addPopupInView(window));
    popups().addPopupInViewWithAnim(window);
    postNotification(notice::windowOpened);
}

static void showReportTip(const std::string& title, const std::string& text) {
    constexpr int kReportHint = 3;
    if (!title.empty() && !text.empty()) CCCommonUtils::flyHint("icon_suxing.png", title, text, kReportHint);
}

void MailController::showBattleTip(MailInfo& battle) {
    const auto [name, text] = mailContents::headlineOf(battle);
    showReportTip(name, text);
}

void MailController::showMonsterTip() {
    const MailGroupInfo* hunts = findGroup(mailType::hunt);
    if (!hunts || !hunts->isListed()) return;
    const auto [monster, result] = mailContents::headlineOfHunts(*hunts);
    showReportTip(lang("105519"), monster + "   " + result);
}

void MailController::showMailWarning() {
    const int total = mailState().mailCount.total;
    if (total >= 300 && !std::exchange(m_warned, true)) tell(total >= 500 ? "105725" : "105724");
}

std::string MailController::getPointByOccupyIdx(int index) {
    const Vec2 point = mailContents::pointOf(index);
    return fmt::format("{}_{}", int(point.x), int(point.y));
}

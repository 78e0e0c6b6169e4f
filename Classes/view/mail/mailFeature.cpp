// How the mail plugs in: its pushes, sections of the init reply and windows.
#include "Ext/GUI/WindowKit.h"
#include "Ext/GUI/uiHooks.h"
#include "controller/Features.h"
#include "controller/chat/ChatServiceNative.h"
#include "controller/items/ToolController.h"
#include "controller/mail/MailController.h"
#include "controller/mail/mailWindowRows.h"
#include "mail.h"
#include "mailWindows.h"
#include "records/items/itemIds.h"
#include "sampleMail.h"
#include "view/store/store.h"

void openMailbox() {
    if (ChatServiceNative::enableNativeMail && mails().getIsNewMailListEnable()) ChatServiceNative::showChannelListFrom2dx(false);
    else openPanel(makeMailList());
}
void openMailWriter(const std::string& toName) { openPanel(makeMailWriter(toName)); }
void openGiftWriter(const std::string& toName, int itemId) { openPanel(makeGiftWriter(toName, itemId)); }

constexpr MailWindowRow windowsByMailType[] = {
    {kAnyMailType, makeMailReader},
    {kAnyConversation, makeConversation},
    {mailType::announcement, makeAnnouncement},
    {mailType::gift, makeGiftReader},
};

constexpr PushRow mailPushes[] = {
    {"push.chat.room.msg", [](Dictionary* message) { mails().pushRoomMessage(*message); }},
    {"push.mail", [](Dictionary* mail) { mails().pushMail(*mail); }},
};

static void readMailSwitches(Ref* section, Dictionary*) {
    auto* config = dynamic_cast<Dictionary*>(section);
    if (!config) return;
    ChatServiceNative::readSwitches(*config);
    mails().readSwitches(*config);
}

static void askForRooms(Ref*, Dictionary*) {
    if (mails().getChatRoomEnable() && !ChatServiceNative::enableNativeMail) mails().initChatRoomList();
}

constexpr InitRow mailInitRows[] = {
    {16, "", [](Ref*, Dictionary* init) { mails().initMails(*init); }},
    {20, "dataConfig", readMailSwitches},
    {45, "", askForRooms},
};

constexpr LogoutRow mailLogouts[] = {{100, ChatServiceNative::reset}};

// --- samples

PopupBaseView* openNewestMail(int type, MailWindowMaker make) {
    std::vector<MailInfo*> found;
    for (auto& [uid, mail] : mailState().mailMap)
        if (mail->type == type) found.push_back(mail);
    MailController::getSortMailByTime(found);
    for (MailInfo* mail : found)
        if (PopupBaseView* window = make(*mail)) return asPanel(window);
    return nullptr;
}

constexpr const char* kTalkFixture =
    "server lord Anna; server write Anna Are you still holding the east wall?; server write Anna 今晚一起守城吗; server gift Anna 200205; "
    "server room Anna Who takes the first shift tonight?; wait 1";

constexpr WindowRow mailWindowRows[] = {
    {"MailAnnouncePopUp", openSampleMail<mailType::announcement, makeAnnouncement>},
    {"MailDialogView", openSampleMail<mailType::line, makeConversation>, kTalkFixture},
    {"MailDialogView.room", openSampleMail<mailType::room, makeConversation>, kTalkFixture},
    {"MailGiftItemView", [] { return asDialog(makeGiftPicker()); }},
    {"MailGiftReadPopUpView", openSampleMail<mailType::gift, makeGiftReader>, kTalkFixture},
    {"MailPopUpView", [] { return asPanel(makeMailList()); }, kTalkFixture},
    {"MailReadPopUpView", openSampleMail<mailType::welcome, makeMailReader>},
    {"MailReadPopUpView.application", openSampleMail<mailType::application, makeMailReader>},
    {"MailReadPopUpView.invitation", openSampleMail<mailType::invitation, makeMailReader>, "server mail 17; wait 1"},
    {"MailReadPopUpView.kickOut", openSampleMail<mailType::kickOut, makeMailReader>},
    {"MailReadPopUpView.line", openSampleMail<mailType::line, makeMailReader>, kTalkFixture},
    {"MailReadPopUpView.move", openSampleMail<mailType::moveInvitation, makeMailReader>},
    {"MailReadPopUpView.officer", openSampleMail<mailType::officerApplication, makeMailReader>},
    {"MailReadPopUpView.studio", openSampleMail<mailType::studio, makeMailReader>},
    {"MailSystemListPopUp", [] { return asPanel(makeMailFolder(mailFolder::notices)); }},
    {"MailWritePopUpView", [] { return asPanel(makeMailWriter("")); }},
    {"MailWritePopUpView.gift", [] { return asPanel(makeGiftWriter("Anna", itemIds::kSpeedUp15m)); }},
};

void registerMail() {
    features::add(mailPushes);
    features::add(mailInitRows);
    features::add(mailLogouts);
    features::add(mailWindowRows);
    addMailWindows(windowsByMailType);
    addItemWay({.id = itemIds::kGiftBox, .use = [](int) { openGiftWriter(); }});
    uiHooks().newMailList = [] { return mails().getIsNewMailListEnable(); };
}

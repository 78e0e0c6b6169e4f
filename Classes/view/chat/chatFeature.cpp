// How the chat plugs in: its pushes, sections of the init reply and windows, and what the Java module's screens lead to.
#include "Ext/GUI/NoticeBanner.h"
#include "Ext/GUI/uiHooks.h"
#include "chatWindows.h"
#include "commands/chat/ChatCommands.h"
#include "controller/Features.h"
#include "controller/Shows.h"
#include "controller/chat/ChatServiceNative.h"
#include "controller/chat/JNIScheduleObject.h"
#include "controller/lua/LuaController.h"
#include "controller/mail/MailController.h"
#include "controller/world/WorldController.h"
#include "controller/world/WorldMap.h"
#include "engine/base/convert.h"
#include "records/alliance/notices.h"
#include "records/data.h"
#include "records/fillRecord.h"
#include "records/items/itemIds.h"
#include "view/dailyrewards/dailyrewards.h"
#include "view/lord/lord.h"
#include "view/lottery/lottery.h"
#include "view/store/store.h"

using Module = ChatServiceNative;

// Connects the chat to the rest of the game through tables and hooks that registerChat hands over.
// Pushes and sections of the init reply end up in the shared chat state, choices made on the
// module's screens open the matching windows, and the window rows open each window by name with
// sample content. The handlers keep no state of their own. None of it takes effect before
// registerChat has run.
PopupBaseView* openModeratorIntro();
PopupBaseView* openModeratorManager(int tab);

// --- pushes

static void showBanner(const std::string& text, int kind, int seconds) {
    // The end is counted in milliseconds, so 59 seconds add 59000 to the current time. An empty
    // text shows nothing.
    if (!text.empty()) CCCommonUtils::flySystemUpdateHint(data().getMarchTime() + seconds * 1000, true, text, kind, "");
}

// A line from a blocked sender gets neither a banner nor a place in the chat, but the badges are
// still told to refresh.
static void hearLine(Dictionary* line) {
    if (!chatShieldInfo().isShield(line->getString("senderUid"))) {
        if (line->getInt("post") == chatPost::recruitment) showBanner(ChatInfo::create(*line)->msg, kHintChat, 59);
        // A recruitment without a type can therefore show its banner and yet not be added to the
        // chat.
        if (line->has("type")) chats().receiveChat(*line);
    }
    postNotification(notice::allianceBadges);
}

static void hearMute(Dictionary* mute) { chats().changeMute(mute->getString("uid"), *mute); }

// The present flag is the default, so a push without gmFlag changes nothing.
static void becomeModerator(Dictionary* appointment) { player().gmFlag = appointment->getInt("gmFlag", player().gmFlag); }

constexpr PushRow chatPushes[] = {
    {"push.chat", hearLine},
    {"push.chat.ban", hearMute},
    {"push.mod.set", becomeModerator},
};

// --- the init reply

static void readChatSwitches(Ref* section, Dictionary*) {
    // The cast gives null for a section that is absent or isn't a dictionary, and the switches
    // then stay as they were.
    if (auto* config = dynamic_cast<Dictionary*>(section)) chats().readSwitches(*config);
}
static void readHornBan(Ref* section, Dictionary*) {
    // Divided by 1000 to go from milliseconds to seconds: 5000 becomes 5.
    if (auto* user = dynamic_cast<Dictionary*>(section)) chats().noticeBanTime = user->getDouble("noticeBanTime") / 1000;
}
// Uses nothing of the reply, which is why its row names no section.
static void startModule(Ref*, Dictionary*) { Module::openDatabase(); }

constexpr InitRow chatInitRows[] = {
    {20, "dataConfig", readChatSwitches},
    {21, "user", readHornBan},
    {45, "", startModule},
};

// --- what was chosen on a screen of the module

static void goToCoordinate(const ModuleChoice& choice) {
    // For this choice uid and name carry the two coordinates as text: "512" and "300" lead to the
    // tile (512, 300).
    const Vec2 tile(float(toInt(choice.uid)), float(toInt(choice.name)));
    showOnWorldMap(placeAt(WorldController::getIndexByPoint(tile)));
}
static void showMail(const ModuleChoice& choice) {
    // A mail that can't be found opens nothing.
    if (MailInfo* mail = mails().find(choice.uid)) mails().showMailPopupFromAnroid(*mail, false);
}
// The kind of report is a template argument, because a handler in the table is given nothing but
// the choice. Here attachmentId is the report and uid the one who shared it.
template <int post> static void showSharedReport(const ModuleChoice& choice) { openSharedReport(post, choice.attachmentId, choice.uid); }
template <bool infoOnly> static void showPacket(const ModuleChoice& choice) {
    // "abc_12" is the packet "abc" on server 12. With more or fewer parts no window opens. The
    // choice's name carries the packet's message.
    const auto parts = splitText(choice.attachmentId, "_");
    if (parts.size() == 2) openRedPacket(std::string(parts[0]), toInt(parts[1]), choice.name, infoOnly);
}

static void showProfile(const ModuleChoice& choice) { openProfile(choice.uid); }

// Picking a packet and viewing it share one handler and differ only in infoOnly. Sending one from
// here opens the tab of packages, while using the item opens the tab for gold.
constexpr ModuleAction moduleChoices[] = {
    {"banPlayer", [](const ModuleChoice& choice) { chats().shieldPlayer(choice.uid); }},
    {"gotoCoordinate", goToCoordinate},
    {"inviteJoinAlliance", [](const ModuleChoice& choice) { chats().inviteJoinAlliance(choice.uid, choice.name); }},
    {"joinAlliance", [](const ModuleChoice& choice) { openAllianceOf(choice.uid); }},
    {"joinAllianceBtnClick", [](const ModuleChoice&) { findAlliance(); }},
    {"pickRedPackage", showPacket<false>},
    {"sendMail", [](const ModuleChoice& choice) { mails().openMailDialogViewFirst(choice.name, choice.uid); }},
    {"sendRedPackage", [](const ModuleChoice&) { openRedPacketSender(false); }},
    {"showMailPopup", showMail},
    {"showPlayerInfo", showProfile},
    {"showPlayerInfo@mod", showProfile},
    {"viewBattleReport", showSharedReport<chatPost::battleReport>},
    {"viewDetectReport", showSharedReport<chatPost::scoutReport>},
    {"viewLotteryShare", [](const ModuleChoice& choice) { openSharedDraw(choice.attachmentId); }},
    {"viewMissileReport", showSharedReport<chatPost::missileReport>},
    {"viewRedPackage", showPacket<true>},
    {"viewSevenDayShare", [](const ModuleChoice&) { openSevenDays(); }},
};

// --- windows, with samples

static PopupBaseView* openSampleChat(int channel, bool withHorn = false) {
    // openChat returns nothing, so the window is fetched afterwards as the current popup.
    openChat(channel, withHorn);
    return popups().getCurrentPopupView();
}
static PopupBaseView* openSampleActions() {
    const auto& lines = chats().country.lines;
    // Without lines there is nothing to act on, and back() on an empty list would be undefined.
    return lines.empty() ? nullptr : openChatActions(lines.back(), chatChannel::country);
}
template <bool isOnlyLookedAt> static PopupBaseView* openSamplePacket() {
    // The first packet among the country's lines is taken; without one there is no window.
    for (const ChatInfo* line : chats().country.lines)
        if (line->post == chatPost::redPacket) return openRedPacket(line->redPackets, line->server, line->msg, isOnlyLookedAt);
    return nullptr;
}

// Provides what the samples look for: lines in the country chat and a packet among them. Without
// it openSampleActions and openSamplePacket may find nothing to open.
constexpr const char* kTalk =
    "server lord Anna; server say Anna state Is anybody awake?; server say Anna state 有人醒着吗？; server packet Anna 100 2; "
    "server say Anna state Good night then.; wait 1";
constexpr WindowRow chatWindowRows[] = {
    {"ChatFunView", openSampleActions, kTalk},
    {"ChatView", [] { return openSampleChat(chatChannel::country); }, "", 12, true},
    {"ChatView.alliance", [] { return openSampleChat(chatChannel::alliance); }, "", 12, true},
    {"ChatView.horn", [] { return openSampleChat(chatChannel::country, true); }, "", 12, true},
    {"ChatView.outsider", [] { return openSampleChat(chatChannel::alliance); }, kTalk},
    {"HongBaoGetView", openSamplePacket<true>, kTalk},
    {"HongBaoGetView.taken", openSamplePacket<false>, kTalk},
    {"HongBaoUseView", [] { return openRedPacketSender(true); }},
    {"HongBaoUseView.bought", [] { return openRedPacketSender(false); }},
    {"IntroPopUpView", openModeratorIntro},
    {"MODContactView", openModeratorContact, "", 12, true},
    {"MODLanguageView", openLanguageList},
    {"MODManagerPopUpView", [] { return openModeratorManager(0); }, "server gm 4; wait 1", 12, true},
    {"MODManagerPopUpView.list", [] { return openModeratorManager(1); }, "server gm 4; wait 1", 12, true},
    {"MODView", openModeratorDesk, "server gm 4; wait 1", 12, true},
    {"ShieldUnlockPopUpView", openBlockList, "", 12, true},
};

constexpr ShowRow chatShows[] = {
    {"ChatBotCheck",
     [] {
         (new ChatBotCheckCommand(true))->sendAndRelease();
         // Reports success once the command is sent, without waiting for an answer.
         return true;
     }},
    {"ChatBotStart",
     [] {
         (new ChatBotStartCommand)->sendAndRelease();
         return true;
     }},
};

// Gives the toolkit its way into the chat as plain functions. The state is read inside each of
// them, so a caller gets the value at the time of the call and not the one at registration.
static void fillToolkitHooks() {
    UiHooks& hooks = uiHooks();
    hooks.isChatShowing = [] { return Module::isChatShowing; };
    hooks.isForumShowing = [] { return Module::isForumShowing; };
    hooks.leaveChat = [] { Module::exitChatActivityFrom2dx(true); };
    hooks.chatHint = Module::flyHint;
    hooks.chatBanner = [](int left, bool isCountdown, bool atOnce, auto& text, auto& icon) {
        Module::flySystemUpdateHint(left, isCountdown, atOnce, text, icon);
    };
    hooks.openChat = [] { openChat(chatChannel::country); };
    hooks.setBanTime = [](int seconds) { chats().banTime = seconds; };
    hooks.disableChatInput = [] { Module::disableChatInputView(); };
    hooks.goBackToMailList = [] { JNIScheduleObject::getInstance()->goBackToNewMailList(); };
    hooks.leaveChatDialog = [] { Module::isChatDialogNeedBack = false; };
}

// The tables are constants at file level and last as long as the program, so they may be referred
// to after this returns.
void registerChat() {
    features::add(chatPushes);
    features::add(chatInitRows);
    features::add(chatWindowRows);
    features::add(chatShows);
    JNIScheduleObject::addActions(moduleChoices);
    addItemWay({.id = itemIds::kLoudspeaker, .use = [](int) { openChat(chatChannel::country, true); }});
    // The item pays for a packet filled with gold, hence true for the gold tab. If gold packets
    // are switched off, the window falls back to the packages.
    addItemWay({.id = itemIds::kRedPacket, .use = [](int) { openRedPacketSender(true); }});
    fillToolkitHooks();
}

// Where the Java module shows the lists: what it is handed, and what it asks for.
#include "Ext/CCSafeNotificationCenter.h"
#include "Ext/JsonConverters.h"
#include "Ext/utils/textUtils.h"
#include "Ext/utils/timeUtils.h"
#include "commands/mail/MailCommands.h"
#include "controller/chat/ChatServiceNative.h"
#include "controller/world/WorldController.h"
#include "engine/base/convert.h"
#include "engine/scene/scheduler.h"
#include "records/chat/ChatMailInfo.h"
#include "records/fillRecord.h"
#include "records/mail/mailContents.h"
#include "records/mail/notices.h"

// Hands mails and conversation lines to the Java module and carries out what the module asks in
// return. Entries going out are parked in lots in `NotifyMailDataDic` or `MailDataIndexDic`, and
// the module is told only what `add` returns for each lot. What comes in becomes a server command
// or, for mails that the module keeps, a record of the store. The index of scout reports lives in
// the shared mail state, and single changes to it are passed on to the world by name. The switches
// read first decide whether rooms are on and which list is in use, so they must be set before the
// rest is relied on.
void MailController::readSwitches(const Dictionary& dataConfig) {
    const Dictionary *functions = dataConfig.getDictionary("function_on3"), *chat = dataConfig.getDictionary("chat_switch");
    // Set before the early return below: a config without "function_on3" turns rooms off, while
    // one without "chat_switch" leaves the list settings as they were.
    m_roomsAreOn = functions && functions->getInt("k5") == 1;
    if (!chat) return;
    // Takes the part before the first bar, "1|0" giving "1"; a text without a bar is taken whole.
    const auto firstOf = [&](const char* key) { return chat->getString(key).substr(0, chat->getString(key).find('|')); };
    const std::string list = firstOf("k3"), screens = firstOf("k6");
    // Anything but "0" or "1" keeps the present choice. The new list also needs
    // `enableNativeChat`, which has to be settled before this runs.
    if (list == "0" || list == "1") m_isNewMailList = list == "1" && ChatServiceNative::enableNativeChat;
    // "1" turns the new screens on outright; another text is judged as a version by checkVersion,
    // and an empty one changes nothing.
    if (!screens.empty()) m_isNewMailUI = screens == "1" || CCCommonUtils::checkVersion(screens);
    ChatServiceNative::setIsNewMailListEnable(m_isNewMailList);
    ChatServiceNative::setMailNewUIEnable(m_isNewMailUI);
    ChatServiceNative::setMailSortType(chat->getInt("k8"));
}

// --- towards the module

void MailController::notifyMailMsgToAndroid(Array* entries, Text channelId, Text name, bool ofModerator) {
    if (!ChatServiceNative::enableNativeChat || !entries->count()) return;
    // Forty-five entries go out as lots of 20, 20 and 5, each with its own notification.
    inLots(*entries, kMailPage, [&](Array* lot) {
        ChatServiceNative::notifyMessageIndex(NotifyMailDataDic.add(lot), channelId, name, ofModerator);
    });
}

void MailController::handleMailMessage(const MailInfo& mail, const MailDialogInfo& line, bool isNew) {
    if (!ChatServiceNative::enableNativeChat) return;
    notifyMailMsgToAndroid(Array::create({ChatMailInfo::create(mail, line, isNew, ChatServiceNative::kMail)}),
                           mail.fromUid,
                           mail.senderName,
                           mailType::isModLine(line.type));
}

// The module first learns whose conversation it is, then gets the lines and the channel type, and
// only then is the screen shown.
void MailController::handleMailMessageForOpen(MailInfo& mail) {
    ChatServiceNative::setMailInfo(mail.isRoom() ? mail.chatRoomId : mail.fromUid, mail.uid, mail.senderName, mail.type);
    Array* entries = Array::create();
    // A room hands over no lines here; its entries stay empty, and notifyMailMsgToAndroid then
    // does nothing.
    if (!mail.isRoom())
        for (const MailDialogInfo* line : mail.dialogs)
            entries->addObject(ChatMailInfo::create(mail, *line, true, ChatServiceNative::kMail));
    notifyMailMsgToAndroid(entries, mail.fromUid, mail.senderName, mailType::isModLine(mail.type));
    ChatServiceNative::m_channelType = mail.isRoom() ? ChatServiceNative::kRoom : ChatServiceNative::kMail;
    ChatServiceNative::m_isNoticItemUsed = false;
    m_oldOpenMail = &mail;
    ChatServiceNative::showChatActivityFrom2dx();
}

// A long text arrives in pieces, which are joined in their order and written into the dictionary
// itself: as "contents" for fetched mails, as "newContent" for others. This has to be done before
// the pages are handed over.
void MailController::announceMails(const Array& dicts, bool areFetched) {
    eachDictionary(&dicts, [&](Dictionary& dict) {
        const Array* pieces = dict.getArray("contentsArr");  // of a long text
        if (!pieces) return;
        std::string text;
        for (size_t i = 0; i < pieces->count(); ++i) text += pieces->getString(i);
        dict.set(areFetched ? "contents" : "newContent", text);
    });
    inLots(
        dicts, kMailPage, [&](Array* page) { ChatServiceNative::notifyMailDataIndex(MailDataIndexDic.add(page), areFetched, areFetched); });
}

// --- from the module

void MailController::getUpdateMail(Text time) { (new GetUpdateMailCommand(time))->sendAndRelease(); }

void MailController::getNewMailFromServer(Text clientSeq, Text time, int count) {
    // Sent from the scheduler after this call has returned, so the lambda copies both strings
    // instead of keeping the caller's references.
    Scheduler::getInstance().schedule(
        this, "MultMail", [=](float) { (new GetMutiMailMsgCommand(clientSeq, time, count))->sendAndRelease(); }, 1, 0, 1);
}

// The module keeps an expedition's traps as "{id|count,id|count}".
static Dictionary* trapsOf(const std::string& text) {
    Dictionary* traps = Dictionary::create();
    // "{101|3,102|5}" gives 101 with "3" and 102 with "5". The counts stay strings, and an entry
    // without exactly two sides or with an empty id is skipped.
    for (const std::string& entry : CCCommonUtils::splitString(text, "{},"))
        if (const auto sides = splitText(entry, "|"); sides.size() == 2 && !sides[0].empty()) traps->set(sides[0], std::string(sides[1]));
    return traps;
}

static Dictionary* contentsFromModule(const MailInfo& mail, Dictionary& dict) {
    // Here the contents are themselves JSON and serve as the whole detail.
    if (mail.type == mailType::officerApplication) return CCJSONConverter::sharedConverter()->dictionaryFrom(dict.getString("contents"));
    Dictionary* detail = dict.getDictionary("detail") ? dict.getDictionary("detail") : Dictionary::create();
    // The mail's text is copied in only where the detail has none, so a detail's own contents win.
    if (!detail->has("contents")) detail->set("contents", dict.getString("contents"));
    if (mail.type == mailType::expedition && dict.has("trap")) detail->setObject(trapsOf(dict.getString("trap")), "trap");
    return detail;
}

MailInfo* MailController::addMailFromAndroidToList(Dictionary& dict, bool isDetail) {
    // Must come before addMailToList, which is to read the replaced contents.
    if (dict.getInt("type") == mailType::battle && dict.has("attualContent"))
        dict.setObject(dict.objectForKey("attualContent"), "contents");
    // Passed as a detail whatever `isDetail` says, because the mail has been counted already; the
    // parameter only decides whether the contents are filled in below.
    MailInfo* mail = addMailToList(dict, true);
    if (mail->type == mailType::announcement && mail->version.empty()) mail->version = dict.getString("fromUid");
    if (isDetail) mailContents::fill(*mail, *contentsFromModule(*mail, dict));
    // Only a group is announced, and only while the module's chat is not showing. The number is a
    // fixed page size, not how many were added.
    if (dynamic_cast<MailGroupInfo*>(mail) && !ChatServiceNative::isChatShowing)
        postNotification(notice::mailsAdded, Integer::create(kMailPage));
    ChatServiceNative::postAddedMailListMail(dict.getString("uid"));
    return mail;
}

// Channel 0 holds conversations, deleted by the other player's uid; elsewhere the gathered types
// go as a whole group by type. The rest, a room in channel 0 included, is deleted as a single mail
// by uid.
void MailController::deleteMailFromAndroid(int channel, int type, Text uid, Text fromUser) {
    // Help with resources forms a group only while the new screens are off.
    const bool isGroup = type == mailType::gathering || type == mailType::hunt || (type == mailType::resourceHelp && !m_isNewMailUI);
    // The module names a conversation or group by another of its lines or reports than the store.
    const MailInfo* mail = find(uid);
    CommandBase* request = nullptr;
    if (channel == 0 && type != mailType::room) {
        request = new MailDialogDeleteCommand(fromUser, -1, uid);
        mail = findConversation(fromUser, mailType::isModLine(type));
    } else if (channel != 0 && isGroup) {
        request = new MailDialogDeleteCommand("", type, "");
        mail = findGroup(type);
    } else {
        request = new MailDeleteCommand(uid, 1);
    }
    if (channel == 0 && mailType::isModLine(type)) request->putParam("mod", 1);
    // The key is settled now and copied: the store's own uid where a record was found, else the
    // one given. The record is dropped when the reply comes, and no pointer to it is kept until
    // then.
    request->onReply([key = mail ? mail->uid : uid](const Dictionary&) { mails().drop(key); })->sendAndRelease();
}

void MailController::deleteMailBySelectFromAndroid(Text uids, Text types) { (new MailBatchDelCommand(uids, types))->sendAndRelease(); }

void MailController::getMailRewardBySelectFromAndroid(Text uids, Text types, bool thenDelete) {
    (new MailBatchRewardCommand(uids, types, thenDelete))->sendAndRelease();
}

void MailController::jniSendMessage(Text text) {
    if (ChatServiceNative::sendMessageListener) ChatServiceNative::sendMessageListener->sendMessage(text);
}

// --- its index of scout reports

static void eachScoutMail(const std::string& json, const std::function<void(const std::string& name, MailState::ScoutMail)>& visit) {
    std::string fault;
    const Value list = Value::parse(json, &fault);
    // JSON that is not a list yields no visits, and the fault text is not looked at.
    for (size_t i = 0; list.kind() == Value::Kind::list && i < list.size(); ++i)
        visit(list[i]["name"].asString(), {list[i]["mailUid"].asString(), list[i]["createTime"].asInt()});
}

// Replaces the index as a whole, without telling the world. It is emptied before reading, so
// unusable JSON leaves it empty. If a name occurs twice the first report stays, whereas
// updateDectMail_ios lets the last one win.
void MailController::parseDetectInfo(Text json) {
    mailState().detectMailMap.clear();
    eachScoutMail(json, [](Text name, MailState::ScoutMail mail) { mailState().detectMailMap.emplace(name, mail); });
}

void MailController::initAllMail_ios(const ScoutMails& all) { mailState().detectMailMap = all; }

void MailController::updateDectMail_ios(const ScoutMails& changed) {
    for (const auto& [name, mail] : changed) {
        // The index is changed before the world is told, so that it finds the new report.
        mailState().detectMailMap[name] = mail;
        world().changeScoutStateByName(name);
    }
}

void MailController::DeleteDectMail_ios(const ScoutMails& deleted) {
    // The world hears only of names that were in the index; postDeletedDetectMailInfo tells it of
    // each name listed, held or not.
    for (const auto& [name, mail] : deleted)
        if (mailState().detectMailMap.erase(name)) world().changeScoutStateByName(name);
}

void MailController::postChangedDetectMailInfo(Text json) {
    eachScoutMail(json, [this](Text name, MailState::ScoutMail mail) { updateDectMail_ios({{name, mail}}); });
}

void MailController::postDeletedDetectMailInfo(Text json) {
    eachScoutMail(json, [](Text name, MailState::ScoutMail) {
        mailState().detectMailMap.erase(name);
        world().changeScoutStateByName(name);
    });
}

void MailController::getDetectMailByMailUid(Text uid) { ChatServiceNative::getDetectMailByMailUid(uid); }

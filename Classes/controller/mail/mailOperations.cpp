#include "Ext/CCSafeNotificationCenter.h"
#include "Ext/tell.h"
#include "Ext/utils/textUtils.h"
#include "Ext/utils/uiUtils.h"
#include "commands/mail/MailCommands.h"
#include "controller/chat/ChatServiceNative.h"
#include "controller/events/GCMRewardController.h"
#include "engine/base/convert.h"
#include "records/mail/notices.h"

static MailGroupInfo* asGroup(MailInfo& mail) { return dynamic_cast<MailGroupInfo*>(&mail); }

// The waves of a siege share their type with all battles, so requests name them one by one.
static std::string uidsOfWaves(const MailInfo& mail) {
    std::string uids;
    if (auto* group = dynamic_cast<const MailHeiqishiCellInfo*>(&mail))
        for (const auto& wave : group->reports)
            if (!wave->uid.empty()) uids += (uids.empty() ? "" : ",") + wave->uid;
    return uids;
}

static void mailHint(const char* key, const char* picture = "") { CCCommonUtils::flyHint(picture, "", lang(key)); }

// --- reading

CommandBase* MailController::readMailFromServer(const std::vector<MailInfo*>& list) {
    std::string uids, types;
    for (const MailInfo* mail : list) {
        uids += mail->uid + "|";
        types += std::to_string(mail->type) + "|";
    }
    return (new MailReadCommand(uids, types))->sendAndRelease();
}

CommandBase* MailController::reloadMailMore(int list, int num, int offset) {
    return (new MailReadBatchCommand(list, num, offset))->sendAndRelease();
}

CommandBase* MailController::requestMoreMail(Text fromUser, Text mailUid, int num, int count) {
    return (new MailDialogReadBatchCommand(fromUser, mailUid, num, count))->sendAndRelease();
}

void MailController::markRead(MailInfo& mail) {
    const int unread = mail.unreadItems();
    if (unread <= 0) return;
    change(mail, [&] { mail.setUnreadItems(0); });
    postNotification(notice::mailsChanged);
    if (mail.isRoom()) return rememberRead(mail);  // the server doesn't count those

    CommandBase* request = nullptr;
    if (const std::string waves = uidsOfWaves(mail); !waves.empty()) request = new MailReadStatusBatchCommand(waves);
    else if (mail.isConversation()) request = new MailDialogReadCommand(mail.fromUid, -1, mail.uid, false);
    else if (asGroup(mail)) request = new MailDialogReadCommand("", mail.type, "", false);
    else request = new MailReadStatusCommand(mail.uid, mail.type);
    request->orElse([held = CCSafeObject<MailInfo>(&mail), unread] {
        mails().change(*held, [&] { held->setUnreadItems(held->unreadItems() + unread); });
        postNotification(notice::mailsChanged);
    });
    request->sendAndRelease();
}

void MailController::notyfyReadMail(Text uid, int type) { (new MailReadStatusCommand(uid, type))->sendAndRelease(); }
void MailController::notifyReadMutiMail(Text uids) { (new MailReadStatusBatchCommand(uids))->sendAndRelease(); }
void MailController::notyfyReadDialogMail(int type, bool isMod) { (new MailDialogReadCommand("", type, "", isMod))->sendAndRelease(); }
void MailController::notyfyReadChatMail(Text fromUser, bool isMod) {
    (new MailDialogReadCommand(fromUser, -1, "", isMod))->sendAndRelease();
}

// --- deleting, saving, collecting

static bool mayDelete(const MailInfo& mail) {
    if (mail.holdsReward()) mailHint("105512");
    else if (mail.save) mailHint("105575");
    return !mail.holdsReward() && !mail.save;
}

static CommandBase* sendDeletion(CommandBase* request, MailInfo& mail, std::function<void(MailInfo&)> done) {
    return request
        ->onReply([held = CCSafeObject<MailInfo>(&mail), done = std::move(done)](const Dictionary&) {
            done(*held);
            postNotification(notice::mailsDeleted);
        })
        ->sendAndRelease();
}

CommandBase* MailController::removeMail(MailInfo& mail) {
    if (!mayDelete(mail)) return nullptr;
    CommandBase* request = nullptr;
    const std::string waves = uidsOfWaves(mail);
    if (!waves.empty()) request = new MailBatchDelCommand(waves, "", mail.uid);
    else if (mailType::isLine(mail.type)) request = new MailDialogDeleteCommand(mail.fromUid, -1, mail.uid);
    else if (asGroup(mail)) request = new MailDialogDeleteCommand("", mail.type, "");
    else request = new MailDeleteCommand(mail.uid, getCountByType(mail.tabType));
    return sendDeletion(request, mail, [](MailInfo& gone) {
        if (!uidsOfWaves(gone).empty()) ChatServiceNative::deleteMail("knight", ChatServiceNative::kSystemMail, -1);
        else if (!gone.isConversation() && !asGroup(gone))
            ChatServiceNative::deleteMail(gone.uid, ChatServiceNative::kSystemMail, gone.type);
        mails().dropDeleted(gone.uid);
        // Its window still closes, and has nothing to tell.
        gone.setUnreadItems(0);
    });
}

CommandBase* MailController::removeOneMailResource(MailGroupInfo& group, Text reportUid) {
    if (!mayDelete(group)) return nullptr;
    return sendDeletion(new MailDeleteCommand(reportUid, 1), group, [reportUid](MailInfo& mail) {
        mails().change(mail, [&] { asGroup(mail)->totalCount -= asGroup(mail)->removeReport(reportUid); });
    });
}

CommandBase* MailController::removeMailDialog(MailInfo& conversation, Text lineUid) {
    if (!mayDelete(conversation)) return nullptr;
    return sendDeletion(new MailDeleteCommand(lineUid, 1), conversation, [lineUid](MailInfo& mail) {
        mails().change(mail, [&] { mail.totalNum -= int(std::erase_if(mail.dialogs, [&](auto& line) { return line->uid == lineUid; })); });
        mail.showNewestLine();
    });
}

CommandBase* MailController::removeMailFromServer(Text uids, int num) { return (new MailDeleteCommand(uids, num))->sendAndRelease(); }

static bool isSpared(const MailInfo& mail) { return mail.save || mail.holdsReward(); }

static void dropUnspared(const std::function<bool(const MailInfo&)>& isMeant) {
    for (const auto& [uid, mail] : std::map(mailState().mailMap))
        if (isMeant(*mail) && !isSpared(*mail)) mails().dropDeleted(uid);
}

void MailController::removeAllMailFromServer() {
    CommandBase* request = new MailDeleteAllCommand;
    request->onReply([](const Dictionary&) { dropUnspared([](const MailInfo& mail) { return !mail.isRoom(); }); })->sendAndRelease();
}

CommandBase* MailController::toggleSave(MailInfo& mail) {
    constexpr int kSavedMails = 2;
    const int saved = !mail.save;
    if (saved && isMailFull(kSavedMails)) {
        tell("2210002");
        return nullptr;
    }
    CommandBase* request = nullptr;
    if (mail.isConversation()) request = new MailDialogSaveCommand(mail.fromUid, saved, -1, mail.uid);
    else if (!uidsOfWaves(mail).empty() || mail.type == mailType::missile) request = new MailBatchSaveCommand(mail.uid, saved);
    else if (asGroup(mail)) request = new MailDialogSaveCommand("", saved, mail.type, mail.uid);
    else if (saved) request = new MailSaveCommand(mail.uid, mail.type);
    else request = new MailCancelSaveCommand(mail.uid, mail.type);
    return request
        ->onReply([held = CCSafeObject<MailInfo>(&mail), saved](const Dictionary&) {
            held->save = saved;
            mailHint(saved ? "105575" : "105576", "quest_icon_1.png");
        })
        ->sendAndRelease();
}

CommandBase* MailController::collect(MailInfo& mail) {
    // A new login may have taken it out of the store while its window is open.
    return (new MailGetRewardCommand(mail.uid, mail.type))
        ->sendAndRelease()
        ->then([held = CCSafeObject<MailInfo>(&mail)](const Dictionary&) { held->rewardStatus = 1; });
}

CommandBase* MailController::sendMail(const Letter& letter) {
    if (letter.name.empty() || letter.contents.empty()) {
        tell(letter.name.empty() ? "105509" : "105540");
        return nullptr;
    }
    return (new MailSendCommand(letter))->sendAndRelease();
}

// --- the selection

void MailController::addToOpMails(Text uid, int folder) {
    if (!uid.empty()) m_opMails.insert(uid);
    else if (folder > mailFolder::system) m_opFolders.insert(folder);
}

void MailController::removeFromOpMails(Text uid, int folder) {
    if (!uid.empty()) m_opMails.erase(uid);
    else m_opFolders.erase(folder);
}

bool MailController::isInOpMails(Text uid, int folder) const { return m_opFolders.contains(folder) || m_opMails.contains(uid); }

bool MailController::canOpReward() {
    std::erase_if(m_opMails, [this](const std::string& uid) { return find(uid) && !find(uid)->holdsReward(); });
    return canOp();
}

// Requests number the folders from the system's.
static std::string typesOf(const std::set<int>& folders) {
    std::string types;
    for (int folder : folders) types += (types.empty() ? "" : ",") + std::to_string(folder - 1);
    return types;
}
static std::string withCommas(const auto& uids) { return fmt::format("{}", fmt::join(uids, ",")); }

void MailController::removeAllOpMails() {
    if (!canOp()) return;
    std::vector<std::string> named;
    for (const std::string& uid : m_opMails) named.push_back(find(uid) ? find(uid)->requestUid() : uid);
    (new MailBatchDelCommand(withCommas(named), typesOf(m_opFolders), withCommas(m_opMails)))->sendAndRelease();
}

void MailController::endRemoveAllOpMails(Text uids, const Dictionary* left) {
    bool keptReward = false;
    for (const std::string& uid : CCCommonUtils::splitString(uids, ",")) {
        m_opMails.erase(uid);
        const MailInfo* mail = find(uid);
        if (!mail) continue;
        keptReward |= mail->holdsReward() && !mail->save;
        if (!isSpared(*mail)) dropDeleted(uid);
    }
    // What each folder still has: its unread mails by its digit alone, all of them by a longer key that ends with it.
    for (const std::string& key : left ? left->allKeys() : std::vector<std::string>()) {
        const int folder = key.empty() ? 0 : key.back() - '0' + 1, count = left->getInt(key);
        if (folder < mailFolder::notices || folder >= mailFolder::count) continue;
        m_opFolders.erase(folder);
        dropUnspared([&](const MailInfo& mail) { return mail.tabType == folder; });
        (key.size() > 1 ? mailState().mailCount.totalIn(folder) : mailState().mailCount.unreadIn(folder)) = count;
        keptReward |= count > 0;
        if (key.size() > 1 && count > 0 && getCountByType(folder) == 0) reloadMailMore(mailListOfFolder[folder], 0, kMailPage);
    }
    if (keptReward && !m_isNewMailList) mailHint("105507");
    postNotification(notice::mailsDeleted);
}

void MailController::rewardAllOpMails() {
    if (canOpReward()) (new MailBatchRewardCommand(withCommas(m_opMails), typesOf(m_opFolders), false))->sendAndRelease();
}

void MailController::endRewardAllOpMails(Text uids, Text types) {
    const auto markCollected = [this](MailInfo& mail) {
        m_opMails.erase(mail.uid);
        change(mail, [&] { mail.rewardStatus = mail.status = 1; });
    };
    for (const std::string& uid : CCCommonUtils::splitString(uids, ","))
        if (MailInfo* mail = find(uid)) markCollected(*mail);
    for (const std::string& type : CCCommonUtils::splitString(types, ","))
        for (auto& [uid, mail] : mailState().mailMap)
            if (mail->tabType - 1 == toInt(type) && !mail->rewardId.empty()) markCollected(*mail);
}

void MailController::flyMutiMailReward() {
    gcmRewards().flyToolReward(std::exchange(FlyToolRewardArray, Array::create()), true);
    gcmRewards().flyReward(std::exchange(FlyRewardArray, Array::create()), true);
}

#include "Ext/CCSafeNotificationCenter.h"
#include "MailController.h"
#include "controller/chat/ChatServiceNative.h"
#include "controller/events/GCMRewardController.h"
#include "controller/items/ToolController.h"
#include "engine/base/find.h"
#include "records/data.h"
#include "records/fillRecord.h"
#include "records/mail/mailContents.h"
#include "records/mail/notices.h"

// --- finding

MailInfo* MailController::find(Text uid) const { return objectIn(mailState().mailMap, uid); }

MailInfo* MailController::findConversation(Text otherUid, bool ofModerator) const {
    for (auto& [uid, mail] : mailState().mailMap)
        if (mailType::isLine(mail->type) && mail->fromUid == otherUid && mailType::isModLine(mail->type) == ofModerator) return mail;
    return nullptr;
}

MailGroupInfo* MailController::findGroup(int type) const {
    for (auto& [uid, mail] : mailState().mailMap)
        if (auto* group = mail->type == type ? dynamic_cast<MailGroupInfo*>(mail.get()) : nullptr) return group;
    return nullptr;
}

// The server names a conversation or group after its newest line or report, so the same one comes under changing uids.
MailInfo* MailController::knownAs(const Dictionary& dict, const MailInfo& fresh) const {
    const int type = dict.getInt("type");
    if (dynamic_cast<const MailGroupInfo*>(&fresh)) return findGroup(type);
    if (mailType::isLine(type)) return findConversation(dict.getString("fromUid", dict.getString("fromUser")), mailType::isModLine(type));
    MailInfo* known = find(dict.getString("uid"));
    return known && typeid(*known) == typeid(fresh) ? known : nullptr;
}

// --- counting

namespace {
struct Weight {  // of a mail in the counters
    int total = 0, unread = 0;
    static Weight of(const MailInfo& mail) { return mail.isListed() && !mail.isRoom() ? Weight{1, mail.unreadItems()} : Weight(); }
};

void recount(const MailInfo& mail, Weight before, Weight after) {
    MailCountObj& counts = mailState().mailCount;
    const auto add = [](int& counter, int amount) { counter = std::max(0, counter + amount); };
    add(counts.totalIn(mail.tabType), after.total - before.total);
    add(counts.total, after.total - before.total);
    add(counts.unreadIn(mail.tabType), after.unread - before.unread);
    if (mail.type == mailType::announcement) add(counts.upR, after.unread - before.unread);
}
}

void MailController::change(MailInfo& mail, const std::function<void()>& edit) {
    const Weight before = Weight::of(mail);
    edit();
    if (find(mail.uid) == &mail) recount(mail, before, Weight::of(mail));
}

void MailController::drop(Text uid) {
    const CCSafeObject<MailInfo> mail = find(uid);
    if (!mail) return;
    recount(*mail, Weight::of(*mail), {});
    m_opMails.erase(mail->uid);
    for (const auto& [name, report] : ScoutMails(mailState().detectMailMap))
        if (report.mailUid == mail->uid) DeleteDectMail_ios({{name, report}});
    mailState().mailMap.erase(mail->uid);
}

void MailController::dropDeleted(Text uid) {
    const MailInfo* mail = find(uid);
    if (!mail) return;
    if (mail->isRoom()) ChatServiceNative::deleteChatRoom(mail->chatRoomId);
    else if (mail->tabType == mailFolder::players) ChatServiceNative::deleteUserMail(mail->fromUid);
    drop(uid);
}

void MailController::takeCounts(const Dictionary& message) {
    if (const Dictionary* counts = message.getDictionary("mailCount")) mailState().mailCount.fill(*counts);
    postNotification(notice::savedMailsChanged);
    postNotification(notice::mailsChanged);
}

int MailController::unreadMails() const {
    if (getIsNewMailListEnable()) return NewMailUnreadNum;  // the phone's module counts its own
    int unread = 0;
    for (int folder = 0; folder < mailFolder::count; ++folder) unread += mailState().mailCount.unreadIn(folder);
    for (const std::string& id : ChatRoomIdArray)
        if (const MailInfo* room = find(id)) unread += room->unread;
    return unread;
}

int MailController::getCountByType(int folder) const {
    return int(std::ranges::count_if(mailState().mailMap, [&](const auto& entry) {
        const int own = entry.second->tabType;
        return own == folder || (folder == mailFolder::system && own > mailFolder::notices);
    }));
}

bool MailController::isMailFull(int category) const {
    const int capacities[] = {data().mailMaxK1, data().mailK2, data().mailMaxK3};
    if (category < 0 || category >= int(std::size(capacities))) return true;
    const auto categoryOf = [](const MailInfo& mail) { return mail.save ? 2 : mail.tabType == mailFolder::players; };
    return std::ranges::count_if(mailState().mailMap, [&](auto& entry) { return categoryOf(*entry.second) == category; }) >=
           capacities[category];
}

int MailController::getMailTabTypeByInfo(const MailInfo& mail) const {
    if (mail.tabType == mailFolder::studio || mail.tabType == mailFolder::notices) return mail.tabType;
    return mail.type <= mailType::line ? 0 : mail.type == mailType::modLine ? 4 : 1;
}

void MailController::getSortMailByTime(std::vector<MailInfo*>& list) {
    std::ranges::sort(list, std::greater(), [](const MailInfo* mail) { return std::tie(mail->createTime, mail->uid); });
}

// --- adding

// A mail's row and contents never change; only what the player did with it, and a reward that waits, which may grow.
static void updateMarks(MailInfo& mail, const Dictionary& dict) {
    mail.status = dict.getInt("status", mail.status);
    mail.save = dict.getInt("save", mail.save);
    if (mail.type != mailType::present) mail.rewardStatus = dict.getInt("rewardStatus", mail.rewardStatus);
    mail.rewardId = dict.getString("rewardId", mail.rewardId);
    mail.deal = dict.getInt("deal", mail.deal);
    mail.inviteDeal = dict.getInt("deal", mail.inviteDeal);
}

static void offerOnMap(const std::string& scouted, const MailInfo& report) {
    const int time = int(report.createTime);
    if (!scouted.empty() && time >= mailState().detectMailMap[scouted].createTime)
        mails().updateDectMail_ios({{scouted, {report.uid, time}}});
}

MailInfo* MailController::addMailToList(const Dictionary& dict, bool isDetail) {
    MailInfo* fresh = MailInfo::createFor(dict);
    MailInfo* known = knownAs(dict, *fresh);
    MailInfo* mail = known ? known : fresh;
    const Weight before = known ? Weight::of(*known) : Weight();
    const bool isSingle = !mailType::isLine(dict.getInt("type")) && !dynamic_cast<MailGroupInfo*>(mail);
    const std::string key = known ? known->uid : dict.getString("uid");
    if (known && isSingle) updateMarks(*mail, dict);
    else mail->parse(dict);
    mail->uid = key;
    mailState().mailMap[key] = mail;
    offerOnMap(dict.getString("scouted"), *mail);

    if (!isSingle) mail->isReadContent = true;
    else if (Dictionary* detail = isDetail ? dict.getDictionary("detail") : nullptr) mailContents::fill(*mail, *detail);
    if (!isDetail) recount(*mail, before, Weight::of(*mail));
    return mail;
}

void MailController::addMail(const Dictionary& dict, bool isDetail, bool notify) {
    addMailToList(dict, isDetail);
    if (!isDetail && notify) postNotification(notice::mailsChanged);
}

void MailController::addMails(const Array& dicts, bool isDetail) {
    eachDictionary(&dicts, [&](const Dictionary& dict) { addMailToList(dict, isDetail); });
    postNotification(notice::mailsChanged);
}

static bool standsAlone(const MailInfo& mail) { return !mail.isConversation() && !dynamic_cast<const MailGroupInfo*>(&mail); }

void MailController::initMails(const Dictionary& init) {
    const Array* list = init.getArray("mails");
    const auto known = mailState().mailMap;
    std::set<const MailInfo*> sent;
    std::map<int, std::vector<const MailInfo*>> pages;  // of each folder the newest that stand alone
    eachDictionary(list, [&](const Dictionary& dict) {
        const MailInfo* mail = addMailToList(dict, false);
        sent.insert(mail);
        if (standsAlone(*mail)) pages[mail->tabType].push_back(mail);
    });
    // Older ones that the player has fetched, unless there is a gap.
    const auto isBeyondPage = [&](const MailInfo& mail) {
        const auto& page = pages[mail.tabType];
        return standsAlone(mail) && page.size() >= kMailPage && known.contains(page.back()->uid) &&
               std::tie(mail.createTime, mail.uid) < std::tie(page.back()->createTime, page.back()->uid);
    };
    // Rooms come by a request of their own. A conversation or group that the server doesn't know is empty, but its window may be open.
    const auto isGone = [&](const MailInfo& mail) { return !sent.contains(&mail) && !mail.isRoom() && mail.isListed(); };
    const auto listOf = [](const MailInfo* mail) { return mailListOfFolder[mail->tabType]; };
    std::map<int, int> older;  // by list
    for (const auto& [uid, mail] : std::map(mailState().mailMap)) {
        if (!list || !isGone(*mail)) continue;
        if (isBeyondPage(*mail)) {
            ++older[listOf(mail)];
            continue;
        }
        mail->forgetLines();
        if (mail->isListed()) drop(uid);
    }
    // What was done with those unheard.
    for (auto [number, count] : older) reloadMailMore(number, int(std::ranges::count(sent, number, listOf)), count);
    if (init.has("mails") || init.has("mailCount")) takeCounts(init);
    postNotification(notice::conversationChanged);
}

MailInfo* MailController::addOneDialogToMailEnd(const Dictionary& dict, bool isUnread) {
    MailDialogInfo* line = MailDialogInfo::create(dict);
    MailInfo* mail = findConversation(line->fromUid, mailType::isModLine(line->type));
    if (!mail) {
        mail = addMailToList(dict, true);
        mail->totalNum = mail->unread = 0;
    }
    bool isNew = false;
    change(*mail, [&] {
        if (!(isNew = mail->addLine(line))) return;
        ++mail->totalNum;
        mail->setUnreadItems(mail->unread + isUnread);
    });
    if (!isNew) return mail;
    mail->showNewestLine();
    // He may have another name by now.
    if (!line->fromName.empty() && line->fromUid != player().uid) {
        mail->senderName = mail->fromName = line->fromName;
        mail->alliance = dict.getString("alliance", mail->alliance);
        mail->modLanguage = dict.getString("modLanguage", mail->modLanguage);
    }
    handleMailMessage(*mail, *line, true);
    postNotification(notice::conversationChanged);
    return mail;
}

void MailController::addOneReport(const Dictionary& push) {
    const int type = push.getInt("type");
    MailGroupInfo* group = findGroup(type);
    if (!group) {
        group = static_cast<MailGroupInfo*>(addMailToList(push, false));
        change(*group, [&] {
            group->totalCount = std::max(group->totalCount, 1);
            group->setUnreadItems(std::max(group->unreadCount, 1));
        });
    } else if (const Array* reports = push.getArray(group->kind().key); reports && reports->getDictionary(0)) {
        change(*group, [&] {
            if (!group->addReport(*reports->getDictionary(0), true)) return;
            ++group->totalCount;
            group->setUnreadItems(group->unreadCount + 1);
        });
    }
    const bool ofResources = type == mailType::gathering || type == mailType::resourceHelp;
    if (type == mailType::hunt) postNotification(notice::monsterReportsChanged, String::create(group->uid));
    else if (ofResources) postNotification("mailResource_List_Change", String::create(group->uid));
}

static void takeFoundItems(const Dictionary& report) {
    for (const char* list : {"drop", "extraReward"})
        eachDictionary(report.getArray(list), [](const Dictionary& reward) {
            if (const Dictionary* item = reward.getDictionary("value"); item && reward.getInt("type") == Reward::kGoods)
                tools().addTool(item->getInt("itemId"), item->getInt("count"), item->getString("uuid"));
        });
}

// The server has dropped them already. A conversation or group stays, whichever of its lines or reports has gone.
static void dropReplaced(const Array& uids) {
    for (size_t i = 0; i < uids.count(); ++i) {
        const std::string uid = uids.getString(i);
        const MailInfo* mail = mails().find(uid);
        if (!mail || !standsAlone(*mail)) continue;
        ChatServiceNative::deleteMail(uid, ChatServiceNative::kSystemMail, mail->type);
        mails().drop(uid);
    }
}

void MailController::pushMail(Dictionary& push) {
    const int type = push.getInt("type");
    if (const Array* gone = push.getArray("gone")) dropReplaced(*gone);
    if (const Dictionary* reward = push.getDictionary("reward")) gcmRewards().retReward(*reward, true);
    if (type == mailType::gathering) eachDictionary(push.getArray("collect"), takeFoundItems);

    MailInfo* single = nullptr;
    if (mailType::isLine(type)) addOneDialogToMailEnd(push, push.getInt("status") == 0);
    else if (dynamic_cast<MailGroupInfo*>(MailInfo::createFor(push))) addOneReport(push);
    else single = addMailToList(push, false);
    Dictionary* battle = single && type == mailType::battle ? push.getDictionary("fightContents") : nullptr;
    if (battle) mailContents::fill(*single, *battle);
    takeCounts(push);

    if (!m_isNewMailList || mailType::isLine(type)) return;
    if (push.has("contentsLocal")) push.set("contents", push.getString("contentsLocal"));
    announceMails(*Array::create({&push}), false);
    if (battle) showBattleTip(*single);
    if (type == mailType::hunt) showMonsterTip();
}

void MailController::updateMailList() {
    if (m_isNewMailList) return;
    if (const auto shown = std::exchange(m_oldOpenMail, nullptr)) exitMailDialog(*shown);
    postNotification(notice::mailsChanged);
    postNotification(notice::conversationChanged);
}

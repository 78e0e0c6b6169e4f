#include "FriendsController.h"
#include "Ext/CCSafeNotificationCenter.h"
#include "Ext/GUI/WindowKit.h"
#include "commands/social/ContactCommands.h"
#include "controller/chat/ChatController.h"
#include "engine/base/convert.h"
#include "engine/base/find.h"
#include "engine/host/settings.h"
#include "records/fillRecord.h"
#include "records/social/notices.h"

constexpr const char* kSeen = "APPLYING_UID_SEEN";  // "12;112;"

static void tellOf(const char* notice, const std::string& uid) { postNotification(notice, String::create(uid)); }

static void tellChat() { chats().getFriendMember(); }

// --- asking the server

void FriendsController::startGetFriendsData() { (new ContactGetCmd)->sendAndRelease(); }
void FriendsController::startApplyFriend(Text uid) {
    if (uid.empty()) return;
    if (m_myApplyDict.contains(uid)) return toast("105389");
    (new ContactApplyCmd(uid))->sendAndRelease();
}
void FriendsController::startAcceptApply(Text uid) { (new ContactAcceptCmd(uid))->sendAndRelease(); }
void FriendsController::startRejectApply(Text uid) {
    if (find(uid)) (new ContactDeleteCmd(uid, true))->sendAndRelease();
}
void FriendsController::startDeleteFriend(Text uid) { (new ContactDeleteCmd(uid, false))->sendAndRelease(); }
void FriendsController::startUpToStarFriend(Text uid) {
    if (find(uid)) (new ContactFavoCmd(uid))->sendAndRelease();
}
void FriendsController::startDownToNormalFriend(Text uid) {
    if (find(uid)) (new ContactFavoCancelCmd(uid))->sendAndRelease();
}
void FriendsController::startChangeDescription(Text uid, Text description) {
    if (find(uid)) (new ContactDescCmd(uid, description))->sendAndRelease();
}

// --- its answers

void FriendsController::endGetFriendsData(const Dictionary& params) {
    const Array* list = params.getArray("contactList");
    if (!list) return;
    m_contactDict.clear();
    m_myApplyDict.clear();
    bool hasTold = false;
    eachDictionary(list, [&](const Dictionary& entry) {
        FriendInfo* info = FriendInfo::create(entry);
        if (info->uid.empty()) return;
        (info->contact() == Contact::askedByMe ? m_myApplyDict : m_contactDict)[info->uid] = info;
        if (info->contact() == Contact::asksMe && m_inFriendsView) addInfoToApplySeenLocal(info->uid);
        if (info->contact() == Contact::asksMe && !hasTold && !bHasInfoInApplySeenLocal(info->uid)) {
            hasTold = true;
            tellOf(notice::friendAppliesUnseen, info->uid);
        }
    });
    m_dataReady = true;
    postNotification(notice::friendsLoaded);
}

void FriendsController::endApplyFriend(const Dictionary& params) {
    FriendInfo* info = FriendInfo::create(params);
    if (info->uid.empty()) return;
    if (info->contact() == Contact::askedByMe) m_myApplyDict[info->uid] = info;
    else if (info->contact() == Contact::friendly || info->contact() == Contact::starred) {  // he had asked already
        m_myApplyDict.erase(info->uid);
        if (FriendInfo* known = find(info->uid)) known->updateInfo(params);
        else m_contactDict[info->uid] = info;
        delInfoFromApplySeenLocal(info->uid);
        toast("132114");
        tellChat();
    }
    tellOf(notice::friendAsked, info->uid);
}

void FriendsController::endAcceptApply(Text uid) {
    if (FriendInfo* info = find(uid)) {
        info->relation = int(Contact::friendly);
        delInfoFromApplySeenLocal(uid);
        tellOf(notice::friendAccepted, uid);
    }
    m_myApplyDict.erase(uid);
    tellChat();
}

void FriendsController::forget(Text uid, const char* notice) {
    m_contactDict.erase(uid);
    m_myApplyDict.erase(uid);
    delInfoFromApplySeenLocal(uid);
    tellChat();
    tellOf(notice, uid);
}

void FriendsController::change(Text uid, const Dictionary& params, const char* notice) {
    if (FriendInfo* info = find(uid)) info->updateInfo(params);
    tellOf(notice, uid);
}

void FriendsController::tellFailed() { postNotification(notice::friendRequestFailed); }

void FriendsController::onAccepted(const Dictionary& params) {
    FriendInfo* info = FriendInfo::create(params);
    if (info->uid.empty()) return;
    m_myApplyDict.erase(info->uid);
    m_contactDict[info->uid] = info;
    delInfoFromApplySeenLocal(info->uid);
    tellChat();
    postNotification(notice::friendAcceptedMe);
}

void FriendsController::onApplied(const Dictionary& params) {
    FriendInfo* info = FriendInfo::create(params);
    if (info->uid.empty()) return;
    m_contactDict[info->uid] = info;
    tellOf(notice::friendAsksMe, info->uid);
    if (m_inFriendsView) addInfoToApplySeenLocal(info->uid);
    else if (!bHasInfoInApplySeenLocal(info->uid)) tellOf(notice::friendAppliesUnseen, info->uid);
}

void FriendsController::onDeleted(const Dictionary& params) {
    if (const std::string uid = params.getString("friendUid"); !uid.empty()) forget(uid, notice::friendDeletedMe);
}

// --- who is who

FriendInfo* FriendsController::find(Text uid) const { return objectIn(m_contactDict, uid); }

Contact FriendsController::getContactState(Text uid) const {
    if (const FriendInfo* info = find(uid)) return info->contact();
    return m_myApplyDict.contains(uid) ? Contact::askedByMe : Contact::stranger;
}

std::map<Contact, FriendsController::Count> FriendsController::getNumByGroup() const {
    std::map<Contact, Count> groups;
    for (auto& [uid, info] : m_contactDict) {
        Count& count = groups[info->contact()];
        ++count.total;
        count.online += info->online > 0;
    }
    return groups;
}

// --- requests that the player has seen

static std::vector<std::string> seenApplies() {
    std::vector<std::string> uids;
    const std::string seen = UserDefault::getInstance().getStringForKey(kSeen);
    for (std::string_view uid : splitText(seen, ";"))
        if (!uid.empty()) uids.emplace_back(uid);
    return uids;
}

static void keepSeen(const std::vector<std::string>& uids) {
    std::string text;
    for (const std::string& uid : uids) text += uid + ";";
    UserDefault::getInstance().setStringForKey(kSeen, text);
    UserDefault::getInstance().flush();
}

bool FriendsController::bHasInfoInApplySeenLocal(Text uid) const { return uid.empty() || std::ranges::count(seenApplies(), uid); }

void FriendsController::addInfoToApplySeenLocal(Text uid) {
    if (bHasInfoInApplySeenLocal(uid)) return;
    std::vector<std::string> uids = seenApplies();
    uids.push_back(uid);
    keepSeen(uids);
}

void FriendsController::delInfoFromApplySeenLocal(Text uid) {
    std::vector<std::string> uids = seenApplies();
    if (std::erase(uids, uid)) keepSeen(uids);
}

void FriendsController::resetLocalSeenApply() {
    std::vector<std::string> uids;
    for (auto& [uid, info] : m_contactDict)
        if (info->contact() == Contact::asksMe) uids.push_back(uid);
    keepSeen(uids);
    postNotification(notice::friendAppliesSeen);
}

void FriendsController::checkHasNewApplyForMe() {
    // First: who hears may change the table.
    std::vector<std::string> unseen;
    for (auto& [uid, info] : m_contactDict)
        if (info->contact() == Contact::asksMe && !bHasInfoInApplySeenLocal(uid)) unseen.push_back(uid);
    for (const std::string& uid : unseen) tellOf(notice::friendAppliesUnseen, uid);
}

int FriendsController::unseenApplies() const {
    const std::vector<std::string> seen = seenApplies();
    return int(std::ranges::count_if(
        m_contactDict, [&](auto& entry) { return entry.second->contact() == Contact::asksMe && !std::ranges::count(seen, entry.first); }));
}

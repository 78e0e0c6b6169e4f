#include "AllianceManager.h"
#include "Ext/CCCommonUtils.h"
#include "Ext/CCSafeNotificationCenter.h"
#include "Ext/GUI/PopupViewController.h"
#include "Ext/LocalController.h"
#include "Ext/shorthands.h"
#include "Ext/tell.h"
#include "commands/alliance/AllianceServiceCommands.h"
#include "commands/world/PlaceCommands.h"
#include "controller/alliancewar/QJTerritoryController.h"
#include "controller/chat/ChatController.h"
#include "controller/chat/ChatServiceNative.h"
#include "controller/city/cityHooks.h"
#include "controller/contests/ScoreEvents.h"
#include "controller/queue/QueueController.h"
#include "controller/world/WorldController.h"
#include "engine/base/convert.h"
#include "engine/base/find.h"
#include "records/alliance/notices.h"
#include "records/core/notices.h"
#include "records/data.h"
#include "records/fillRecord.h"
#include "records/mail/MailState.h"
#include "records/mail/mailTypes.h"
#include "records/queue/QueueState.h"

void takeGoldOf(const Dictionary& message) {
    storeValue(player().gold, message.objectForKey("gold"));
    postNotification(notice::resourcesChanged);
    cityHooks().amountsChanged();
}

bool joinedAlliance(const Dictionary* alliance, const Dictionary& message) {
    if (!alliance || alliance->getString("uid").empty()) return false;
    ownAlliance().updateAllianceInfo(*alliance);
    player().setAllianceId(ownAlliance().uid);
    takeGoldOf(message);
    alliances().clearEvents();
    alliances().addAnnounceEvent();
    alliances().allianceListDirty = true;
    chats().forgetAlliance();
    scores().CleanAllianceScoreData();
    ChatServiceNative::setPlayerInfo();
    ChatServiceNative::setPlayerAllianceInfo();
    if (ChatServiceNative::enableNativeChat) chats().getNewMsg(ChatServiceNative::getChannelInfo());
    else chats().askForNewest();
    postNotification(notice::allianceBadges);
    postNotification(notice::allianceJoined);
    return true;
}

void leftAlliance() {
    // The next one may be asked for jobs with which nobody has helped yet.
    for (auto& [id, queue] : queueState().queueMap)
        if (queue.helpReduceTime == 0) queue.canHelp = true;
    player().setAllianceId("");
    ownAlliance().reset();
    alliances().clearEvents();
    alliances().applicants.clear();
    territories().clear();
    chats().forgetAlliance();
    scores().CleanAllianceScoreData();
    ChatServiceNative::resetPlayerIsInAlliance();
    ChatServiceNative::resetPlayerFirstJoinAlliance();
    settings().setStringForKey("alliance_member_btn_status", "");
    postNotification(notice::allianceBadges);
    postNotification(notice::allianceLeft);
}

void followAlliance(const std::string& before, const Dictionary* now) {
    alliances().clearEvents();  // more may have happened meanwhile than one page holds
    if (player().allianceId == before) return;
    if (!before.empty()) {
        leftAlliance();
        closeAllWindows();
    }
    joinedAlliance(now, *Dictionary::create());
}

void settleApplicationMails(const std::string& applicant) {
    for (auto& [uid, mail] : mailState().mailMap) {
        if (mail->type != mailType::application || mail->applicantId != applicant || mail->deal) continue;
        mail->deal = 1;
        ChatServiceNative::postMailDealStatus(uid);
    }
}

bool AllianceManager::checkRight(RankType right, int rank) {
    if (rank < kLowestRank || rank > kLeaderRank) return false;
    return CCCommonUtils::getPropById(std::to_string(kFirstRankRecord + rank - 1), rightColumns[right]) == "1";
}

// --- the log

void AllianceManager::updateAllianceEventInfo(const Dictionary& dict) {
    auto& event = events[dict.getString("ct")];
    if (!event) event = AllianceEventInfo::create();
    event->parse(dict);
}

void AllianceManager::addAnnounceEvent() {
    auto& event = events[kAnnouncementKey];
    const int time = event ? data().getTimeStamp() : ownAlliance().firstUpdateTime;
    if (!event) event = AllianceEventInfo::create();
    event->type = kAnnouncement;
    event->time = time;
    event->text = ownAlliance().announce;
}

std::string AllianceManager::oldestEventKey() const {
    std::string oldest;
    for (auto& [key, event] : events)
        if (key != kAnnouncementKey && (oldest.empty() || toLong(key) < toLong(oldest))) oldest = key;
    return oldest.empty() ? "0" : oldest;
}

// --- help

void AllianceManager::setHelpCount(int open) {
    ownAlliance().helpCount = player().isInAlliance() ? std::max(0, open) : 0;
    postNotification(notice::allianceBadges);
}

void AllianceManager::callHelp(int qid) {
    QueueInfo* queue = queues().getQueueInfoById(qid);
    if (!queue) return;
    queue->canHelp = false;
    (new AllianceCallHelpCommand(queue->uuid, queue->type, std::to_string(queue->itemId)))
        ->then([](const Dictionary&) { toast("115095"); })
        ->orElse([qid, job = queue->key] {
            if (QueueInfo* same = queues().getQueueInfoById(qid); same && same->key == job) same->canHelp = true;
        })
        ->sendAndRelease();
}

void AllianceManager::sendHelpAllToServer(Node* window, std::function<void()> failed) {
    auto* request = new AllianceHelpAllCommand;
    if (window) request->orElse(window, std::move(failed));
    const int count = ownAlliance().helpCount;
    setHelpCount(0);
    request->then([](const Dictionary&) { CCCommonUtils::flyHint("", "", lang("115215"), 1); })
        ->orElse([count] { alliances().setHelpCount(ownAlliance().helpCount + count); })
        ->sendAndRelease();
}

// --- marches and moves

void AllianceManager::onAttackView(const worldGrid::Place& place, int targetType) {
    world().openMarchDeploy({.target = place, .haveOwner = kOwned, .method = kAttackMarch, .targetType = targetType});
}

void AllianceManager::startInviteTeleport(const std::string& targetUid, const std::string& allianceId, int point) {
    if (targetUid.empty() || allianceId.empty() || allianceId != ownAlliance().uid || ownAlliance().rank < kMovesMembersFromRank) return;
    (new InviteTeleportCommand(targetUid, allianceId, point))->sendAndRelease();
}

void AllianceManager::endTeleport(const std::string& mailUid) {
    const auto mail = mailState().mailMap.find(mailUid);
    if (mail != mailState().mailMap.end() && mail->second->type == mailType::moveInvitation) mail->second->inviteDeal = 1;
}

// --- the warehouse

void AllianceManager::initItemInfoList() {
    items.clear();
    if (const Dictionary* group = LocalController::shared()->getGroupByKey("alliance_item_warehouse"))
        for (const std::string& id : group->allKeys())
            if (auto* item = QJAllianceItemInfo::create(group->getDictionary(id))) items.emplace(id, item);
}

QJAllianceItemInfo* AllianceManager::getAllianceItemInfo(int itemId) const {
    for (auto& [id, item] : items)
        if (item->itemId == itemId) return item;
    return nullptr;
}

QJAllianceItemInfo* AllianceManager::getAllianceItemInfo(const std::string& configId) const { return objectIn(items, configId); }

void AllianceManager::updateAllianceItemInfo(const Array* counts) {
    if (counts && !counts->count())
        for (auto& [id, item] : items) item->count = 0;
    eachDictionary(counts, [this](Dictionary& each) {
        if (QJAllianceItemInfo* item = getAllianceItemInfo(each.getInt("itemId"))) item->count = each.getInt("count");
    });
}

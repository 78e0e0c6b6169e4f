#pragma once
// The lists that requests fill and windows read, the log, the rights of the ranks, and what several windows do for an alliance.
// It is gone at logout: ask for it each time (`alliances()`). Every way into an alliance ends in joinedAlliance, and every way out in
// leftAlliance. A window shows a change only after the server's yes.
#include "records/alliance/AllianceInfo.h"
#include "records/alliance/AllianceRecords.h"
#include "records/alliance/allianceRights.h"

// The one way in: with the alliance, and the message that it came in for its "gold". False: there is no alliance in it.
bool joinedAlliance(const Dictionary* alliance, const Dictionary& message);
void leftAlliance();                                                    // and the one way out
void followAlliance(const std::string& before, const Dictionary* now);  // the login data tell of a way in or out that he has missed
void takeGoldOf(const Dictionary& message);
void settleApplicationMails(const std::string& applicant);  // he has withdrawn, or an officer has answered, in whatever window

class AllianceManager {
public:
    static AllianceManager* getInstance() { return &GlobalData::state<AllianceManager>(); }
    AllianceManager() { initItemInfoList(); }

    static bool checkRight(RankType right, int rank);
    static bool mayI(RankType right) { return checkRight(right, ownAlliance().rank); }

    std::map<std::string, CCSafeObject<AllianceInfo>> searchedAlliances;
    std::map<std::string, CCSafeObject<PlayerInfo>> applicants, rankedPlayers;
    bool allianceListDirty = false;    // the lobby loads anew
    bool skipAllianceWelcome = false;  // it suggests nothing
    bool mayDismissOfficials = true;   // not while somebody asks for a post

    // --- the log, by key; the announcement is one of its entries
    static constexpr const char* kAnnouncementKey = "notice_0123456789";
    std::map<std::string, CCSafeObject<AllianceEventInfo>> events;
    void updateAllianceEventInfo(const Dictionary& dict);
    void addAnnounceEvent();
    void clearEvents() { events.clear(); }
    std::string oldestEventKey() const;  // "0": there is none

    // --- help
    void setHelpCount(int open);  // how many requests the player can still answer: all who change it do so here
    void callHelp(int qid);
    void sendHelpAllToServer(Node* window = nullptr, std::function<void()> failed = {});

    // --- marches and moves
    void onAttackView(const worldGrid::Place& place, int targetType);
    void startInviteTeleport(const std::string& targetUid, const std::string& allianceId, int point);
    void endTeleport(const std::string& mailUid);
    int teleportPoint = -1;  // that a member is to be invited to

    // --- the warehouse
    std::map<std::string, CCSafeObject<QJAllianceItemInfo>> items;
    void initItemInfoList();
    QJAllianceItemInfo* getAllianceItemInfo(int itemId) const;  // null: none
    QJAllianceItemInfo* getAllianceItemInfo(const std::string& configId) const;
    void updateAllianceItemInfo(const Array* counts);
};

inline AllianceManager& alliances() { return *AllianceManager::getInstance(); }

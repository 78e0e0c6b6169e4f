#pragma once
// What the contests' windows share.
#include "contests.h"
#include "controller/contests/ScoreEvents.h"
#include "controller/events/ActivityController.h"
#include "records/data.h"
#include "view/kit/kit.h"

// Parts of a page one under another. Hidden ones take no room, and what is higher than the area scrolls.
class PartsPage {
public:
    void make(Node* area);
    void add(Node* part);  // from wherever it stands
    void arrange();        // after a change; the page keeps its place
    void showFrom(Node* part);
    Node* partAt(float y) const;  // of the points from the area's top
    ScrollView* view() const { return m_scroll; }

private:
    CCSafeObject<ScrollView> m_scroll;
    std::vector<CCSafeObject<Node>> m_parts;
};

// What places win, the player's own marked: a heading for each, and its rewards.
class BracketList {
public:
    void make(Node* area, const std::string& ownKey, const std::string& emptyKey);
    void show(const std::vector<ScoreBracket>& brackets, int rank);
    bool scrollToOwn();  // false: the player's place wins nothing
    MixedList& list() { return m_list; }

private:
    MixedList m_list;
    std::string m_ownKey;
    int m_ownRow = -1;
};

// The ways to score, as "id|id|id".
void fillWaysToScore(Node* holder, const std::string& ids, bool firstOnTop = false);
std::string rankText(int rank);  // "7", or "5000+"
inline bool lacksAlliance(const ActivityEventObj& event) { return event.type == 13 && !player().isInAlliance(); }

enum HistoryKind {
    kPastPlayers,
    kPastAlliances,
    kAllianceMembers,
    kPastStatePlayers,
    kPastStateAlliances,
    kStateMembers,
    kPastMergedPlayers,
    kPastMergedAlliances,
    kMergedMembers
};
PopupBaseView* openScoreHistory(HistoryKind kind);
PopupBaseView* openPastScores(ScoreKind kind);  // who held the places of such contests
PopupBaseView* openShrinkingPoints();
PopupBaseView* openScoreGifts();
bool showStates(Node* holder);  // the two of the running contest; false: they aren't known
Node* makeStatesContestIcon();
PopupBaseView* openCrateSample();

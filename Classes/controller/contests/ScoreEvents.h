#pragma once
// What the server told of the contests: for each kind of points the running stage, the player's place, what places win, and past rankings.
// `notice::stagesChanged` tells of stages and scores, "MSG_FRESH_SINGLE_SCORE_RANK_VIEW" of brackets,
// "MSG_SCORE_RANK_HISTORY_VIEW" of past rankings and of members.
#include "records/GlobalData.h"
#include "records/contests/ScoreKind.h"
#include "records/core/Reward.h"
#include "records/events/ActivityInfo.h"

class CommandBase;
class Node;

struct ScoreBracket {  // places that win the same
    int first = 0, last = 0;
    std::string label;  // "4-10"
    Rewards rewards;
    bool holds(int rank) const { return first <= rank && rank <= last; }
};

struct PastContest {
    double end = 0;                         // UTC seconds
    CCSafeObject<Array> ranking, kingdoms;  // the second only of contests between States
};

struct ScoreTable {
    CCSafeObject<ActivityInfo> stage;  // null: none is known
    int rank = -1;                     // 0: behind those that are counted; -1: no points yet
    std::vector<ScoreBracket> brackets;
    std::vector<PastContest> past;
    CCSafeObject<Array> members;  // what each of the player's alliance brought in
};

class ScoreEvents : public Ref {
public:
    static ScoreEvents* getInstance() { return &GlobalData::state<ScoreEvents>(); }

    ScoreTable& of(ScoreKind kind) { return m_tables.at(kind - 1); }
    // Has the stage come into another span of so many seconds since the last answer? Without a running stage, always.
    bool isSingleUpdate(int interval, ScoreKind kind);

    // --- requests. Each answers the request, for the window to chain on and send.
    CommandBase* getSingleScoreData(const std::string& activityId);
    CommandBase* getCurRankRwd(ScoreKind kind);  // the brackets; null without a stage
    CommandBase* getRank(ScoreKind kind);        // likewise
    CommandBase* getAllianceConRank(ScoreKind kind);
    CommandBase* getHistroyRank(ScoreKind kind);
    CommandBase* login();  // the staged contest's phase; "msg_init_activity_event" follows

    void pushSingleScoreValue(const Dictionary& push);
    void clearSingleActivityData(int eventType);
    void CleanAllianceScoreData();  // the player has joined or left an alliance

    // --- contests between States
    CCSafeObject<Array> vsCountry, rankFirstKingdom;
    bool isFix = false;          // kills of weaker lords count less
    bool hasLeaderFlag = false;  // the alliance shares points out
    bool isLeader = false;       // the player does
    double remainScore = 0;      // what is left of them

private:
    void retSingleScoreData(const Dictionary& params);
    void retCurRankRwd(ScoreKind kind, const Dictionary& params);
    void retRank(const Dictionary& params);
    void retHistroyRank(ScoreKind kind, const Dictionary& params);
    CommandBase* ofStage(const char* request, const char* parameter, ScoreKind kind,
                         std::function<void(const Dictionary& params)> answered);
    std::array<ScoreTable, kScoreKinds> m_tables;
    long long m_lastPushedScore = 0;
};

inline ScoreEvents& scores() { return *ScoreEvents::getInstance(); }

// Points that the leader of an alliance gives to its members in the contest between States.
struct HistoryScoreInfo {
    std::string name, score;
    double time = 0;  // UTC seconds
};
class ActivitySingleCountryController : public Ref {
public:
    static ActivitySingleCountryController* getInstance() { return &GlobalData::state<ActivitySingleCountryController>(); }
    // Each posts "msg.fresh.personal.score", the last one "msg.hostory.personal.score". Null: there is no such contest.
    CommandBase* getPersonalScore(const std::string& uid);
    CommandBase* give(const std::string& uid, int score);
    CommandBase* getHistory();

    int tRemain = 0, pAlready = 0, pLimit = 0, pAssign = 0;  // in the pool; the member got, may get in all, and may still get
    std::vector<HistoryScoreInfo> history;
};
inline ActivitySingleCountryController& scoreSharing() { return *ActivitySingleCountryController::getInstance(); }

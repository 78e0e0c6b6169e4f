#include "ScoreEvents.h"
#include "Ext/CCCommonUtils.h"
#include "Ext/CCSafeNotificationCenter.h"
#include "Ext/utils/written.h"
#include "commands/Request.h"
#include "commands/alliance/AllianceServiceCommands.h"
#include "controller/events/ActivityController.h"
#include "engine/base/convert.h"
#include "engine/base/find.h"
#include "records/contests/notices.h"
#include "records/data.h"
#include "records/fillRecord.h"
#include <cmath>

constexpr const char *kBracketsChanged = "MSG_FRESH_SINGLE_SCORE_RANK_VIEW", *kPastChanged = "MSG_SCORE_RANK_HISTORY_VIEW",
                     *kShareChanged = "msg.fresh.personal.score";

// The contests: their type in the list of events, and whose points count in each.
struct ContestRow {
    int eventType;
    ScoreKind own, alliance;
    const char* pushText;  // tells of points won
};
constexpr ContestRow contestRows[] = {
    {12, kPersonalScore, kPersonalScore, "79000044"},
    {13, kAllianceScore, kAllianceScore, "79000045"},
    {14, kKingdomScore, kKingdomAllianceScore, "79000043"},
    {17, kMergedScore, kMergedAllianceScore, "79000043"},
};

static const ContestRow* contestOf(int kind) { return firstWith(contestRows, kind, &ContestRow::own); }
static bool isKind(int kind) { return kind >= 1 && kind <= kScoreKinds; }
static int slotNow(const ActivityInfo& stage, int interval) { return int((data().getWorldTime() - stage.startTime) / interval); }

bool ScoreEvents::isSingleUpdate(int interval, ScoreKind kind) {
    ActivityInfo* stage = of(kind).stage;
    const double now = data().getWorldTime();
    if (interval < 1 || !stage || now < stage->startTime || now >= stage->endTime) return true;
    const int before = stage->lastSlot;
    stage->lastSlot = slotNow(*stage, interval);
    return stage->lastSlot != before;
}

// --- requests

static CommandBase* ask(const char* name, std::function<void(const Dictionary& params)> answered) {
    CommandBase* request = Request::make(name);
    request->onReply(std::move(answered));
    return request;
}

CommandBase* ScoreEvents::ofStage(const char* name, const char* parameter, ScoreKind kind,
                                  std::function<void(const Dictionary& params)> answered) {
    if (!of(kind).stage) return nullptr;
    return ask(name, std::move(answered))->with(parameter, of(kind).stage->actId);
}

CommandBase* ScoreEvents::getSingleScoreData(const std::string& activityId) {
    return ask("hero.event.info.get", [this](const Dictionary& params) { retSingleScoreData(params); })
        ->with("activityId", activityId)
        ->askAgain();
}
CommandBase* ScoreEvents::getCurRankRwd(ScoreKind kind) {
    return ofStage("hero.event.ranking.get", "actId", kind, [=, this](const Dictionary& params) { retCurRankRwd(kind, params); });
}
CommandBase* ScoreEvents::getRank(ScoreKind kind) {
    return ofStage("hero.self.rank", "activityId", kind, [this](const Dictionary& params) { retRank(params); });
}
CommandBase* ScoreEvents::getAllianceConRank(ScoreKind kind) {
    if (!of(kind).stage) return nullptr;
    CommandBase* request = new GetAllianceConRankCommand(of(kind).stage->actId);
    request->then([=, this](const Dictionary& params) {
        of(kind).members = params.getArray("rankList");
        postNotification(kPastChanged);
    });
    return request;
}
CommandBase* ScoreEvents::getHistroyRank(ScoreKind kind) {
    return ask("hero.event.ranking.his.get", [=, this](const Dictionary& params) { retHistroyRank(kind, params); })
        ->with("type", int(kind));
}
CommandBase* ScoreEvents::login() {
    return ask("score.login", [](const Dictionary& params) {
        events().current.parse(params.getDictionary("scoreAct"));
        postNotification("msg_init_activity_event");
    });
}

// --- replies

// Only a contest that still has a stage counts as asked for: one that is over would be asked for each second else.
static void updateListedEvent(const ContestRow& contest, const std::vector<CCSafeObject<ActivityInfo>>& stages) {
    ActivityEventObj* event = events().firstOfType(contest.eventType);
    if (!event || stages.empty()) return;
    event->scoreRefreshed = false;
    event->startTime = (*std::ranges::min_element(stages, {}, &ActivityInfo::startTime))->startTime;
    event->endTime = (*std::ranges::max_element(stages, {}, &ActivityInfo::endTime))->endTime;
}

void ScoreEvents::retSingleScoreData(const Dictionary& params) {
    constexpr int kInterval = 59;
    if (const ContestRow* contest = contestOf(params.getInt("type"))) {
        retRank(params);
        std::vector<CCSafeObject<ActivityInfo>> stages;
        // By kind: the one that runs, or comes first.
        std::map<int, CCSafeObject<ActivityInfo>> next;
        eachDictionary(params.getArray("eventList"), [&](const Dictionary& entry) {
            const CCSafeObject<ActivityInfo> stage = ActivityInfo::create();
            stage->parse(entry);
            if (stage->endTime < data().getWorldTime()) return;
            stage->lastSlot = slotNow(*stage, kInterval);
            stages.push_back(stage);
            if (auto& known = next[stage->type]; !known || stage->startTime < known->startTime) known = stage;
        });
        for (ScoreKind kind : {contest->own, contest->alliance}) {
            ScoreTable& table = of(kind);
            const CCSafeObject<ActivityInfo> before = std::exchange(table.stage, next[kind]);
            if (!before || !table.stage || before->actId != table.stage->actId) table.brackets.clear();
        }
        updateListedEvent(*contest, stages);
    }
    if (Array* kingdoms = params.getArray("vsCountry")) vsCountry = kingdoms;
    if (Array* first = params.getArray("rankFirstKingdom")) rankFirstKingdom = first;
    if (params.getInt("type") == kKingdomScore) {  // no other contest shares points out
        hasLeaderFlag = params.has("isLeader");
        isLeader = params.getBool("isLeader");
    }
    storeValue(isFix, params.objectForKey("isFix"));
    storeValue(remainScore, params.objectForKey("remainScore"));
    postNotification(notice::stagesChanged);
}

void ScoreEvents::retRank(const Dictionary& params) {
    const ContestRow* contest = contestOf(params.getInt("type"));
    if (!contest) return;
    storeValue(of(contest->own).rank, params.objectForKey("ranking"));
    if (contest->alliance != contest->own) storeValue(of(contest->alliance).rank, params.objectForKey("rankingAlliance"));
}

void ScoreEvents::retCurRankRwd(ScoreKind kind, const Dictionary& params) {
    const std::string lasts = params.getString("levelArr"), keys = params.getString("rewardArr");
    const auto levels = splitText(lasts, "|");
    const Array* rewards = params.getArray("reward");
    std::vector<ScoreBracket>& brackets = of(kind).brackets;
    brackets.clear();
    if (rewards && rewards->count() == levels.size() && levels.size() == splitText(keys, "|").size()) {
        int before = 0;
        for (size_t i = 0; i < levels.size(); ++i) {
            const int first = before + 1, last = before = toInt(levels[i]);
            const std::string label = first == last ? CC_ITOA(last) : fmt::format("{}-{}", first, last);
            if (const Array* won = rewards->getArray(i)) brackets.push_back({first, last, label, rewardsOf(won)});
        }
    }
    postNotification(kBracketsChanged);
}

void ScoreEvents::retHistroyRank(ScoreKind kind, const Dictionary& params) {
    std::vector<PastContest>& past = of(kind).past;
    past.clear();
    eachDictionary(params.getArray("history"), [&](const Dictionary& entry) {
        const auto filled = [&](const char* key) -> Array* {
            Array* list = entry.getArray(key);
            return list && list->count() ? list : nullptr;
        };
        PastContest contest{std::trunc(entry.getDouble("endTime") / 1000), filled("userList")};
        if (kind >= kKingdomScore) contest.kingdoms = filled("kingdomList");
        if (contest.ranking || contest.kingdoms) past.push_back(std::move(contest));
    });
    postNotification(kPastChanged);
}

void ScoreEvents::pushSingleScoreValue(const Dictionary& push) {
    const int kind = push.getInt("type");
    if (!push.has("score") || !isKind(kind)) return;
    events().updateCurrentScore(kind, push.getDouble("score"));
    const long long score = push.getLong("score"), added = push.getLong("addScore");
    if (ActivityInfo* stage = of(ScoreKind(kind)).stage; stage && stage->actId == push.getString("actId")) {
        stage->userScore = double(score);
        postNotification(notice::stagesChanged);
    }
    const ContestRow* contest = contestOf(kind);
    if (!contest || added == 0 || m_lastPushedScore == score) return;
    m_lastPushedScore = score;
    CCCommonUtils::flyHint("", "", lang(contest->pushText, written::change(added)), 1, 1);
}

void ScoreEvents::clearSingleActivityData(int eventType) {
    const auto* contest = std::ranges::find(contestRows, eventType, &ContestRow::eventType);
    if (contest == std::end(contestRows)) return;
    of(contest->own).stage = of(contest->alliance).stage = nullptr;
}

void ScoreEvents::CleanAllianceScoreData() {
    for (ScoreKind kind : {kAllianceScore, kKingdomAllianceScore, kMergedAllianceScore}) of(kind) = {};
    for (ScoreKind kind : {kKingdomScore, kMergedScore})  // asked for anew with the next page
        if (ActivityInfo* stage = of(kind).stage) stage->lastSlot = -1;
    of(kPersonalScore).rank = -1;
    vsCountry = rankFirstKingdom = nullptr;
    hasLeaderFlag = isLeader = false;
    remainScore = 0;
}

// --- sharing

static std::string contestOfStates() {
    constexpr int kKingdomContest = 14;
    const ActivityEventObj* event = events().firstOfType(kKingdomContest);
    return event ? event->activityid : "";
}
static CommandBase* askForSharing(const char* name, std::function<void(const Dictionary& params)> answered) {
    const std::string id = contestOfStates();
    if (id.empty()) return nullptr;
    return ask(name, std::move(answered))->withSpinner()->with("activityId", id);
}

CommandBase* ActivitySingleCountryController::getPersonalScore(const std::string& uid) {
    auto request = askForSharing("hero.event.sbfok.personal.score", [this](const Dictionary& params) {
        using C = ActivitySingleCountryController;
        constexpr Field<C> fields[] = {SAME_NAMES(C, pAlready, pAssign, pLimit, tRemain)};
        fillRecord(*this, fields, params);
        postNotification(kShareChanged);
    });
    if (request) request->with("uid", uid);
    return request;
}

CommandBase* ActivitySingleCountryController::give(const std::string& uid, int score) {
    auto request = askForSharing("hero.event.sbfok.assign", [this](const Dictionary& params) {
        const int given = params.getInt("score");
        tRemain -= given;
        pAlready += given;
        pAssign -= given;
        scores().remainScore = tRemain;
        postNotification(kShareChanged);
        postNotification(notice::stagesChanged);  // the pool stands there too
    });
    if (request) request->with("uid", uid)->with("score", CC_ITOA(score));
    return request;
}

CommandBase* ActivitySingleCountryController::getHistory() {
    return askForSharing("hero.event.sbfok.assign.his", [this](const Dictionary& params) {
        history.clear();
        eachDictionary(params.getArray("his"), [this](const Dictionary& gift) {
            history.push_back({gift.getString("name"), gift.getString("score"), std::trunc(gift.getDouble("time") / 1000)});
        });
        postNotification("msg.hostory.personal.score");
    });
}

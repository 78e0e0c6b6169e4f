#include "QuestController.h"
#include "Ext/CCCommonUtils.h"
#include "Ext/CCSafeNotificationCenter.h"
#include "Ext/GUI/PopupViewController.h"
#include "Ext/LocalController.h"
#include "Ext/QJCommonUtils.h"
#include "commands/Request.h"
#include "controller/city/FunBuildController.h"
#include "controller/city/cityHooks.h"
#include "controller/core/RewardController.h"
#include "controller/items/itemHooks.h"
#include "controller/platform/AppLibHelper.h"
#include "controller/queue/QueueController.h"
#include "controller/social/sharing.h"
#include "engine/base/convert.h"
#include "engine/base/find.h"
#include "engine/scene/scheduler.h"
#include "records/contests/notices.h"
#include "records/core/notices.h"
#include "records/data.h"
#include "records/fillRecord.h"
#include "records/quests/notices.h"
#include "records/queue/QueueState.h"
#include "records/queue/queueTypes.h"

constexpr const char* kFirstNight = "2100101";  // the quest that ends the tutorial

QuestController::QuestController() {
    CCSafeNotificationCenter::getInstance()->addObserver(this, &QuestController::levelUpLater, notice::levelRewardWaits);
}
QuestController::~QuestController() { CCSafeNotificationCenter::getInstance()->removeAllObserver(this); }

QuestInfo* QuestController::find(const std::string& id) const { return objectIn(allQuests, id); }

void QuestController::postQuestStateChangeNotification(QuestInfo* claimed) { postNotification(notice::questsChanged, claimed); }
void QuestController::postQuestNumChangeNotification() { postNotification(notice::questCountChanged); }

// The level's window waits until its rewards have flown.
void QuestController::levelUpLater(Ref*) {
    Scheduler::getInstance().schedule(this, "level up", [](float) { postNotification(notice::playerLevelUp); }, 0, 0, 1.5f);
}

// --- from the server

void QuestController::initQuest(const Array* quests) {
    gettingReward = false;
    allQuests.clear();
    currentQuests.clear();
    m_typeCounts.clear();
    for (auto& [id, record] : *LocalController::shared()->getGroupByKey("quest")) {
        auto quest = CCSafeObject<QuestInfo>::adopt(new QuestInfo);
        quest->parse(*static_cast<Dictionary*>(record));
        ++m_typeCounts[quest->type];
        allQuests[std::string(id.view())] = quest;
    }
    // They go on, and windows hold them.
    for (auto& task : chapterTasks) allQuests[task->id] = task;
    eachDictionary(quests, [this](const Dictionary& quest) { update(quest, false); });
}

// Null: the tables don't know it.
QuestInfo* QuestController::update(const Dictionary& sent, bool chapter) {
    const std::string id = sent.getString("id");
    QuestInfo* quest = find(id);
    if (!quest) return nullptr;
    quest->parseServerDic(&sent);
    quest->typeCount = m_typeCounts[quest->type];
    if (chapter) return quest;
    if (quest->state == QuestInfo::kTaken) currentQuests.erase(id);
    else currentQuests[id] = quest;
    return quest;
}

void QuestController::updateTask(const Array* quests, bool chapter) {
    if (!quests) return;
    const bool ofChapter = chapter && inChapter;
    CCSafeObject<QuestInfo> completed;
    eachDictionary(quests, [&](const Dictionary& sent) {
        const QuestInfo* known = find(sent.getString("id"));
        const int before = known ? known->state : QuestInfo::kOpen;
        QuestInfo* quest = update(sent, ofChapter);
        if (quest && before == QuestInfo::kOpen && quest->state == QuestInfo::kComplete) completed = quest;
    });
    if (ofChapter) countTasks();
    if (completed) cityHooks().startGuide(completed->guide);
    if (ofChapter) postNotification(notice::chapterTasksMoved);
    postQuestStateChangeNotification();
}

// --- the next thing worth doing

static int secondsLeft(const QueueInfo& queue) { return int(queue.finishTime - data().getWorldTime()); }

// Of the builders: what else works has no place among the goals, and a march would fit each that leads to no building.
std::vector<const QueueInfo*> QuestController::queuesFor(const QuestInfo& quest) {
    std::vector<const QueueInfo*> found;
    for (auto& [qid, queue] : queueState().queueMap)
        if (queue.type == queueTypes::kBuilding && queue.isBusy(data().getWorldTime()) && queue.itemId == quest.go) found.push_back(&queue);
    return found;
}

QuestInfo* QuestController::getRecommendQuest(bool includeComplete, bool plainOnly, bool second, bool preferRunning) {
    std::vector<QuestInfo*> candidates;
    auto consider = [&](QuestInfo* quest) {
        const bool fits = quest->order > 0 && quest->type == QuestInfo::kMain && quest->state <= int(includeComplete);
        if (fits && (!plainOnly || quest->type2 == 0 || quest->type2 == 8)) candidates.push_back(quest);
    };
    if (inChapter) std::ranges::for_each(chapterTasks, consider, [](auto& quest) { return quest.get(); });
    else std::ranges::for_each(currentQuests, consider, [](auto& entry) { return entry.second.get(); });
    if (candidates.empty()) return nullptr;
    for (size_t i = 0; i < candidates.size(); ++i)
        for (size_t j = i; j < candidates.size(); ++j)
            if (candidates[j]->order < candidates[i]->order) std::swap(candidates[i], candidates[j]);

    if (preferRunning && buildings().getBuildLevelById(buildingTypes::kHeadquarters) > 0) {
        // Work that may be ended for free comes first, then rewards and what nobody works for, last what takes time.
        auto rank = [](QuestInfo* quest) {
            if (quest->state == QuestInfo::kComplete) return 1;
            const auto queues = queuesFor(*quest);
            if (queues.empty()) return 2;
            const bool endsSoon =
                std::ranges::any_of(queues, [](auto* queue) { return secondsLeft(*queue) <= QJCommonUtils::getBuildingFreeTime(); });
            return endsSoon ? 0 : 3;
        };
        return *std::ranges::min_element(candidates, {}, rank);
    }
    if (inChapter)
        if (const auto complete = std::ranges::find(candidates, int(QuestInfo::kComplete), &QuestInfo::state); complete != candidates.end())
            return *complete;
    return candidates[second && candidates.size() > 1 ? 1 : 0];
}

std::vector<QuestInfo*> QuestController::listed() const {
    std::vector<QuestInfo*> quests;
    auto consider = [&](QuestInfo* quest) {
        if (quest->type == QuestInfo::kListed && quest->order2 > 0) quests.push_back(quest);
    };
    if (inChapter) std::ranges::for_each(chapterTasks, consider, [](auto& quest) { return quest.get(); });
    else std::ranges::for_each(currentQuests, consider, [](auto& entry) { return entry.second.get(); });
    return quests;
}

std::string QuestController::guidedQuest() {
    const QuestInfo* quest = inQuestGuide ? getRecommendQuest(false, false, false, true) : nullptr;
    return quest ? quest->id : "";
}

int QuestController::getCompleteQuestNum() {
    constexpr size_t kShown = 3;
    std::vector<QuestInfo*> quests = listed();
    std::ranges::stable_sort(quests, {}, [](const QuestInfo* quest) { return std::pair(quest->state == QuestInfo::kOpen, quest->order2); });
    quests.resize(std::min(quests.size(), kShown));
    const QuestInfo* next = recommended();
    return int(std::ranges::count(quests, int(QuestInfo::kComplete), &QuestInfo::state)) + (next && next->state == QuestInfo::kComplete);
}

int QuestController::getNewCompleteQuestNum() const {
    const std::vector<QuestInfo*> quests = listed();
    return int(std::ranges::count(quests, int(QuestInfo::kComplete), &QuestInfo::state));
}

void QuestController::generateFakeQuest(const std::string& id, int state) {
    QuestInfo* quest = recommended();
    if (!quest || quest->id != id) return;
    quest->state = state;
    postQuestStateChangeNotification();
}

std::vector<std::string> QuestController::wanting(int building) const {
    std::vector<std::string> ids;
    auto consider = [&](const QuestInfo* quest) {
        if (quest->state == QuestInfo::kOpen && quest->go == building) ids.push_back(quest->id);
    };
    for (auto& [id, quest] : currentQuests) consider(quest);
    for (auto& quest : chapterTasks) consider(quest);
    return ids;
}

// --- claims

void QuestController::resetGettingRewardFlag(float) { gettingReward = false; }

static void reportTutorialOver() {
    AppLibHelper::sendAdjustTrack("tutorial_over");
    AppLibHelper::fbEventCompletedTutorial();
    AppLibHelper::googleRemarketingReporter("completedTutorial", "");
}

void QuestController::getReward(const std::string& id, bool showsChest, Node* busyOver) {
    gettingReward = true;
    Scheduler::getInstance().schedule(this, "claim", [this](float) { resetGettingRewardFlag(); }, 0, 0, 5);
    const bool isTask = inChapter && std::ranges::any_of(chapterTasks, [&](auto& quest) { return quest->id == id; });
    CommandBase* request = Request::make("task.reward.get");
    request->onReply([this, id, isTask, showsChest](const Dictionary& params) {
        if (showsChest) showChest(params);
        else if (Array* reward = params.getArray("reward")) rewarder().retReward(reward, false, false);
        if (id == kFirstNight) reportTutorialOver();
        if (isTask && inChapter) taskClaimed(id);
        else {
            questClaimed(id);
            if (Dictionary* next = params.getDictionary("task")) updateTask(Array::create({next}), false);
        }
    });
    sharing::tellOfQuest();
    if (busyOver) request->busy(busyOver);
    const auto claimed = [this](const Dictionary&) {
        resetGettingRewardFlag();
        popups().restUnderFinger();  // the next one's "Go" comes up there
    };
    request->withHint()->with("id", id)->then(claimed)->orElse([this] {
        resetGettingRewardFlag();
        chapterRewarding = false;
        postNotification(notice::chapterStageChanged);
        postQuestStateChangeNotification();
    });
    request->sendAndRelease();
}

void QuestController::taskClaimed(const std::string& id) {
    for (auto& quest : chapterTasks)
        if (quest->id == id) quest->state = QuestInfo::kTaken;
    countTasks();
    postQuestStateChangeNotification(find(id));
    postNotification(notice::chapterStageChanged);
}

void QuestController::questClaimed(const std::string& id) {
    currentQuests.erase(id);
    postQuestStateChangeNotification(find(id));
}

// --- lists of rewards

void QuestController::startGetRewardById(int rewardId) {
    if (m_pendingRewardId) return;
    m_pendingRewardId = rewardId;
    CommandBase* request = Request::make("get.rd.info");
    request->onReply([this, rewardId](const Dictionary& params) {
        if (const Array* reward = params.getArray("reward")) rewardInfoCache[rewardId] = rewardsOf(reward);
        m_pendingRewardId = 0;
        postNotification(notice::eventRewardsCame);
    });
    request->undo([this] { m_pendingRewardId = 0; });
    request->withHint()->with("rewardId", rewardId)->sendAndRelease();
}

// --- chapters

const Dictionary* QuestController::chapterRecord(const std::string& id) const {
    const Dictionary* record = CCCommonUtils::getDictionaryData("chapter", id.empty() ? "1" : id, kXmlChapter);
    return record && record->count() ? record : nullptr;
}

void QuestController::countTasks() {
    const auto taken = std::ranges::count_if(chapterTasks, [](auto& quest) { return quest->state == QuestInfo::kTaken; });
    chapterProgress = chapterTasks.empty() ? "" : fmt::format("{}/{}", taken, chapterTasks.size());
}

void QuestController::initChapterTask(const Dictionary& chapter) {
    if (!CCCommonUtils::checkIsOpenByKey("chapter")) return;
    inChapter = chapter.getBool("isEntChapter");
    hasNextChapter = chapter.getBool("hasNextChapter");
    if (chapter.has("chapterid")) {
        chapterId = chapter.getString("chapterid");
        chapterTasks.clear();
        chapterReward.clear();
    }
    if (const Dictionary* own = chapter.getDictionary("chaterTask")) {
        if (own->has("chapterid")) chapterId = own->getString("chapterid");
        if (const Array* reward = own->getArray("reward")) chapterReward = questRewardsOf(reward);
    }
    if (const Array* tasks = chapter.getArray("chapterSubTaskArray")) {
        chapterTasks.clear();
        eachDictionary(tasks, [this](const Dictionary& task) {
            if (QuestInfo* quest = update(task, true)) chapterTasks.emplace_back(quest);
        });
    }
    countTasks();
    beginChapter();
}

// The lesson that a new chapter begins with; one that was running at the login has had it. Tasks that are complete already bring none:
// whoever did them by himself needs no help.
void QuestController::beginChapter() {
    const std::string begun = hasNextChapter ? chapterId : "none";
    const std::string before = std::exchange(m_begunChapter, begun);
    if (before.empty() || before == begun) return;
    const Dictionary* record = chapterRecord(begun);
    if (record && !record->getString("guide").empty()) cityHooks().startGuide(record->getString("guide"));
}

bool QuestController::canClaimChapter() const {
    return hasNextChapter && std::ranges::none_of(chapterTasks, [](auto& quest) { return quest->state == QuestInfo::kOpen; });
}

void QuestController::claimChapter() {
    CommandBase* request = Request::make("chapter.task");
    request->onReply([this](const Dictionary& params) {
        if (!params.getBool("result")) return;
        if (Array* reward = params.getArray("reward")) rewarder().retReward(reward, false, false);
        initChapterTask(params);
        postNotification(notice::chapterRewarded, const_cast<Dictionary*>(&params));
        postQuestStateChangeNotification();
    });
    request->undo([] { postNotification(notice::chapterStageChanged); });
    request->withSpinner()->withHint()->with("chapterid", chapterId)->sendAndRelease();
}

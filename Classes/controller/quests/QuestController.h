#pragma once
// The player's quests: those of the running chapter or of the main line, and the lists beside them. It picks the next thing worth doing and
// claims rewards; where a quest leads to is view/quests/quests.h. Each change posts `notice::questsChanged`, with the quest that was
// claimed.
#include "records/GlobalData.h"
#include "records/quests/QuestInfo.h"

class QueueInfo;

class QuestController : public Ref {
public:
    static QuestController* getInstance() { return &GlobalData::state<QuestController>(); }
    QuestController();
    ~QuestController() override;

    using Quests = std::map<std::string, CCSafeObject<QuestInfo>>;
    Quests allQuests;                              // of the tables
    Quests currentQuests;                          // those that the server gave him; the same records
    QuestInfo* find(const std::string& id) const;  // null: there is no such quest

    // --- what the HUD and windows show. `includeComplete`: one whose reward waits counts too; `plainOnly`: only buildings;
    // `preferRunning`: first those that are about to end, last those that a queue still works for.
    QuestInfo* getRecommendQuest(bool includeComplete, bool plainOnly, bool second, bool preferRunning);  // null: none
    QuestInfo* recommended() { return getRecommendQuest(true, false, false, true); }
    static std::vector<const QueueInfo*> queuesFor(const QuestInfo& quest);  // those that work for it
    bool isRecommended(std::string_view id) { return recommended() && recommended()->id == id; }
    int getCompleteQuestNum();                                 // of the first three listed ones, and the recommended one
    int getNewCompleteQuestNum() const;                        // of all listed ones
    std::vector<QuestInfo*> listed() const;                    // beside the main line, by id
    void generateFakeQuest(const std::string& id, int state);  // for the tutorial

    bool isShowQuestArrow() const { return m_showsArrow; }
    void setShowQuestArrow() { m_showsArrow = false; }
    std::vector<std::string> wanting(int building) const;  // ids of the open quests that lead to such a building
    int buildingToChoose = 0;                              // the next list of buildings opens with this one
    bool inQuestGuide = false;                             // hints lead through the recommended quest
    std::string guidedQuest();                             // the recommended one then, else ""

    // --- chapters
    std::vector<CCSafeObject<QuestInfo>> chapterTasks;
    std::string chapterId, chapterProgress;  // "2/4"
    Rewards chapterReward;
    bool inChapter = false;
    bool hasNextChapter = false;                                   // the named one is open
    bool chapterRewarding = false;                                 // a task's rewards are in the air
    const Dictionary* chapterRecord(const std::string& id) const;  // null: there is none
    void initChapterTask(const Dictionary& chapter);
    bool canClaimChapter() const;
    void claimChapter();  // its answer posts `notice::chapterRewarded` with the reply

    // --- claims. While `gettingReward`, windows take no further one.
    bool gettingReward = false;
    void getReward(const std::string& id, bool showsChest, Node* busyOver = nullptr);
    void resetGettingRewardFlag(float = 0);

    // --- lists of rewards that events ask for by number; `notice::eventRewardsCame` tells of the answer
    std::map<int, Rewards> rewardInfoCache;
    void startGetRewardById(int rewardId);

    // --- from the server
    void initQuest(const Array* quests);
    void updateTask(const Array* quests, bool chapter);
    static void postQuestStateChangeNotification(QuestInfo* claimed = nullptr);

    // --- for features to come; nobody uses these yet
    static void postQuestNumChangeNotification();

private:
    QuestInfo* update(const Dictionary& quest, bool chapter);
    void countTasks();
    void beginChapter();
    void taskClaimed(const std::string& id);
    void questClaimed(const std::string& id);
    void levelUpLater(Ref*);

    std::map<int, int> m_typeCounts;
    std::string m_begunChapter;  // whose lesson had its time; "": not logged in yet
    int m_pendingRewardId = 0;
    bool m_showsArrow = true;
};

inline QuestController& quests() { return *QuestController::getInstance(); }

// How this feature plugs in: what the server tells, its windows, and what follows a chapter's claim.
#include "Ext/GUI/PopupViewController.h"
#include "Ext/GUI/screenOwner.h"
#include "Ext/JsonConverters.h"
#include "achievements.h"
#include "controller/Features.h"
#include "controller/quests/AchievementController.h"
#include "controller/quests/DailyActiveController.h"
#include "questKit.h"
#include "questWindows.h"
#include "quests.h"
#include "records/city/notices.h"
#include "records/data.h"
#include "records/fillRecord.h"
#include "records/items/itemIds.h"
#include "records/quests/notices.h"
#include "view/alliance/alliance.h"
#include "view/allianceservices/allianceservices.h"

void openQuests() {
    CCCommonUtils::checkIsOpenByKey("new_mission_switch") ? openQuestGroups() : openShortQuestList();
    tellGuide("UI_achievement");
}

// --- pushes and notices

static void onQuests(Dictionary* params) { quests().updateTask(params->getArray("task"), false); }
static void onTasks(Dictionary* params) { quests().updateTask(params->getArray("chapterSubTaskArray"), true); }

static void onChapter(Dictionary* params) {
    const Dictionary* chapter = params->getDictionary("chapterTask");
    if (!chapter) return;
    quests().initChapterTask(*chapter);
    QuestController::postQuestStateChangeNotification();
    if (quests().inChapter && quests().hasNextChapter && quests().chapterRecord(quests().chapterId)) openChapterPicture();
}

static void onDailyTasks(Dictionary* params) {
    const Array* tasks = dailyTasks().isOn() ? params->getArray("quest") : nullptr;
    if (!tasks) return;
    eachDictionary(tasks, [](const Dictionary& task) { dailyTasks().updateItemInfo(task.getString("id"), task, true); });
    dailyTasks().updateActivePoint();
    dailyTasks().updateBoxInfo();
}

constexpr PushRow questPushes[] = {
    {"achieve.push", [] {}},
    {"push.achieve.complete", [](Dictionary* params) { achievements().updateAchievement(params->getArray("achieve")); }},
    {"push.daily.quest", onDailyTasks},
    {"push.task.chapterTask", onTasks},
    {"push.task.chapterTask.when.mainCity.levelup", onChapter},
    {"push.task.complete", onQuests},
    {"push.task.new", onQuests},
    {"task.push", onQuests},
};

static void celebrateChapter(Ref* reply) {
    if (const auto* params = dynamic_cast<Dictionary*>(reply)) openChapterReward(rewardsOf(params->getArray("reward")));
}

constexpr NoticeRow questNotices[] = {
    {notice::chapterRewarded, celebrateChapter},
    {notice::headquartersUpgraded, [](Ref*) { achievements().getDataFromServer(); }},  // it shows further steps
};

// --- the login

static void readSwitches(Ref*, Dictionary* init) {
    const Dictionary* config = init->getDictionary("dataConfig");
    const Dictionary *first = config ? config->getDictionary("function_on") : nullptr,
                     *third = config ? config->getDictionary("function_on3") : nullptr;
    if (first) achievements().openFlag = first->getInt("k9");
    if (third) dailyTasks().dailyActiveOpenFlag = third->getInt("k3");
}

static void readQuests(Ref*, Dictionary* init) {
    quests().initQuest(init->getArray("task"));
    if (const Dictionary* chapter = init->getDictionary("chapterTask")) quests().initChapterTask(*chapter);
}

static void askForTheRest(Ref*, Dictionary*) {
    achievements().getDataFromServer();
    achievements().getMedalDataFormServer();
    if (!g_useSmallLogin) dailyTasks().getDataFormServer();
}

constexpr InitRow questInit[] = {{20, "", readSwitches}, {40, "", readQuests}, {45, "", askForTheRest}};

// --- windows

static PopupBaseView* openSampleChapterReward() {
    return openChapterReward(
        {{Reward::kWood, 0, 3000}, {Reward::kFood, 0, 3000}, {Reward::kGold, 0, 80}, Reward::item(itemIds::kFood1k, 2)});
}

constexpr WindowRow questWindowRows[] = {
    {"AchievementNewView", openAchievements},
    {"DailyActiveBoxInfoView", openDailyBox},
    {"DailyActiveItemInfoView", openDailyTask},
    {"MedalNewView", openMedals},
    {"StatisticsView", [] { return openStatistics(&player()); }},
    {"MedalNewView.other",
     [] {
         constexpr const char* kMedals = R"({"medalList": [{"id": "9301", "level": 7}, {"id": "9303", "level": 4}]})";
         return openMedalWall(CCJSONConverter::sharedConverter()->dictionaryFrom(kMedals)->getArray("medalList"));
     }},
    {"AchieveFinishView", [] { return openFinishedQuest("2501909"); }},
    {"AchievementNewPopUpView", openShortQuestList},
    {"FreeBuildChapterRewardView", openSampleChapterReward, "", 5},
    {"FreeBuildChapterTaskPicture", openChapterPicture, "", 5},
    {"QuestNewPopUpView", openQuestGroups},
    {"QuestRewardPopView",
     []() -> PopupBaseView* {
         const QuestInfo* quest = quests().recommended();
         if (!quest) return nullptr;
         openQuestRewards(*quest);
         return popups().getCurrentPopupView();
     }},
    {"TaskChapterView_New", openChapter, "", 4},
    {"TaskChapterView_New.waits", openChapter, "", 6},
};

void openDailyTasks() { player().isInAlliance() ? openAllianceSign(0) : openAlliance(); }

void registerQuests() {
    features::add(questPushes);
    features::add(questNotices);
    features::add(questInit);
    features::add(questWindowRows);
}

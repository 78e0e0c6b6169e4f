#pragma once
// Notices that several files post or hear; behind each, what it carries. Scripts and Java know them by their texts.

namespace notice {
constexpr char questsChanged[] = "questStateUpdate";
constexpr char questCountChanged[] = "questNumChange";
constexpr char chapterStageChanged[] = "checkChapterRewardStage";
constexpr char chapterTasksMoved[] = "TaskChapterView_refreshViewAfterPushQuestComplete";
constexpr char chapterRewarded[] = "chapter.reward";  // Dictionary: the reply
constexpr char dailyTasksCame[] = "DAILYQEUST_INIT";
constexpr char dailyBoxesCame[] = "DAILYQEUST_BOX_INIT";
constexpr char achievementsChanged[] = "achievementStateChange";
constexpr char rewardDropped[] = "msg.play.drop.rd";  // Integer: the kind
}

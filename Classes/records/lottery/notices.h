#pragma once
// Notices that several files post or hear; behind each, what it carries. Scripts and Java know them by their texts.

namespace notice {
constexpr char lotteryChanged[] = "qj.lottery.actview.update";
constexpr char practiceTip[] = "practice_tip";
constexpr char dailyQuestPrize[] = "DAILYQEUST_REWARD";
constexpr char shootingStarted[] = "SHOOTING_ACT_START_RET";
constexpr char shootingPaid[] = "SHOOTING_ACT_REWARD_END";
}

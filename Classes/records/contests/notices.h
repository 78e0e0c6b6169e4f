#pragma once
// Notices that several files post or hear; behind each, what it carries. Scripts and Java know them by their texts.

namespace notice {
constexpr char stagesChanged[] = "MSG_FRESH_SINGLE_SCORE_VIEW";  // of a contest, and its scores
constexpr char contestPointsChanged[] = "msg_update_activity_event";
constexpr char eventRewardsCame[] = "get.rt.reward.info";
constexpr char mergePackageBought[] = "buy.merge.ok";
}

#pragma once
// Notices that several files post or hear; behind each, what it carries. Scripts and Java know them by their texts.

namespace notice {
constexpr char suppliesChanged[] = "port.time.exchange";
constexpr char suppliesTaken[] = "msg.new.time.rwd.end";  // Dictionary: the reply
constexpr char cargoTimeChanged[] = "msg.cargo.time.rwd";
constexpr char secondDayTaken[] = "msg_secondday_reward_success";
constexpr char sevenDaysChanged[] = "sevenday_refresh";
constexpr char sevenDaysRolled[] = "sevenday.roll.refresh";
constexpr char sevenDaysBubble[] = "sevenday_pop";
}

#pragma once
// Notices that several files post or hear; behind each, what it carries. Scripts and Java know them by their texts.

namespace notice {
constexpr char aprilFoolChanged[] = "APRILFOOL_REFRESHDATA";
constexpr char aprilFoolOpened[] = "msg_foolactivity_open";
constexpr char halloweenArrived[] = "msg_halloween_arrive";
constexpr char snowballThrown[] = "christmas.snow.end";
}

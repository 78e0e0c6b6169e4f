#pragma once
// Notices that several files post or hear; behind each, what it carries. Scripts and Java know them by their texts.

namespace notice {
constexpr char showHudButtons[] = "msg_show_gameui_button";
constexpr char hideHudButtons[] = "msg_hide_gameui_button";
constexpr char backButtonHidden[] = "msg_show_backbutton_unvisible";  // a script's window wants none
constexpr char backButtonDown[] = "back_Button_Normal";
constexpr char questFingerWanted[] = "msg_show_quest_finger";
constexpr char questRewardShown[] = "msg_play_quest_rect";  // Integer
}

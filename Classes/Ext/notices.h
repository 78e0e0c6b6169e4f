#pragma once
// Notices that several files post or hear; behind each, what it carries. Scripts and Java know them by their texts.

namespace notice {
constexpr char windowOpened[] = "popup_view_in";
constexpr char windowClosed[] = "popup_view_out";
constexpr char windowGone[] = "msg_popup_close_event";  // Integer: its view id
constexpr char viewChanged[] = "scene_changed";         // another scene, or another window on top
constexpr char windowRemoved[] = "msg_popup_remove";    // String: which; for scripts
constexpr char hideHints[] = "removeAllHint";
constexpr char helpWanted[] = "msg.popup.view.help";  // a tap on the question mark of the window on top
constexpr char pingResult[] = "ping_result";
constexpr char keyboardOpened[] = "InputFieldMultiLine.open";
constexpr char keyboardClosed[] = "InputFieldMultiLine.close";
constexpr char textTyped[] = "msg_input_text_event";
constexpr char gainLanded[] = "msg_shoot_end_callback";
constexpr char nudgePortrait[] = "msg_uicomponent_shake_head";     // a reward has reached the lord
constexpr char headingTapped[] = "total.tmp.info.select";          // TableViewCell: the heading of a foldable list
constexpr char cityViewBack[] = "msg_main_scence_goback";          // the camera returns to where it stood
constexpr char cityViewSaved[] = "msg_main_scence_savePos";        // the camera's place is kept, to return to
constexpr char previewGone[] = "msg_main_scence_remove_tmpbuild";  // the building that was only shown goes
constexpr char guideHeard[] = "guide_index_change";                // String: what the player did
}

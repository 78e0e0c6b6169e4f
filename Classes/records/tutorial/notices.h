#pragma once
// Notices that several files post or hear; behind each, what it carries. Scripts and Java know them by their texts.

namespace notice {
constexpr char guideEnded[] = "guide_end";
constexpr char guideTips[] = "refresh_guide_tip_icon";
constexpr char guideVideo[] = "show_guide_video";  // String: the file
constexpr char guideItem[] = "guide.prop.use";     // Integer: the item
constexpr char guideTreat[] = "msg.guide.cure";
constexpr char guideTrain[] = "msg.guide.train";
constexpr char guideRepair[] = "msg.guide.fix.bubble";
constexpr char guideTrained[] = "msg_guide_immeditate_soldier";  // String: the soldier
constexpr char guideFirstScene[] = "msg_guide_startscene_first";
constexpr char guideWarningLight[] = "msg_guide_warning_light";
constexpr char guideAdvance[] = "msg_advance_add_guide";
constexpr char introDialogOver[] = "ON_START_ANIMATION_POP_DIALOG_FINISH";
constexpr char storyOver[] = "NewPlotFinish";  // Integer: 1 at its end
constexpr char plotOver[] = "plot_play_over";
constexpr char showPub[] = "showBeerPub";
constexpr char showOuterWall[] = "showBuildOutWall";
constexpr char showCargoShip[] = "showCargo";
constexpr char showRobber[] = "showbadman";
}

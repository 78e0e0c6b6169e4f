#pragma once
// Notices that several files post or hear; behind each, what it carries. Scripts and Java know them by their texts.

namespace notice {
constexpr char timeBarNeeded[] = "msg_show_time_bar";                 // Integer: the building where work on a timer began
constexpr char checkTime[] = "msg_check_time";                        // Integer: the building whose timer a reply set
constexpr char upgradeNeedsChanged[] = "msg_refreash_build_upgrade";  // what an upgrade needs may have changed
constexpr char boostChanged[] = "msg_build_function_effect";          // Integer: the building whose production boost began or ended
constexpr char moveBegun[] = "msg_move_build";                        // String: the place that was picked; "-1": the mode began
constexpr char moveUndone[] = "msg_cancel_last_move_build";           // String: the place that was dropped
constexpr char moveEnded[] = "msg_cancel_build";
constexpr char buildingsMoved[] = "msg_finish_move_build";  // Dictionary: oldBuild1, oldBuild2, newBuild1, newBuild2, pos1, pos2
constexpr char headquartersUpgraded[] = "msg_funbuild_open";
constexpr char tileOpened[] = "msg_unlock_tile";  // Integer: a place, and at last the big tile
constexpr char zoneWar[] = "onCityZoneWar";       // Dictionary: the reply
constexpr char backFromZoneWar[] = "onCityZoneWarReturn";
constexpr char stationedHeroMoved[] = "QHTD_change_Plant";  // String: the place of the building
constexpr char stationedHeroesChanged[] = "build_change_hero";
constexpr char researchHeroShown[] = "show_science_queue";
constexpr char bubbleCollected[] = "msg_remove_state";  // Integer: the building whose bubble goes away
constexpr char outerWallShown[] = "msg_weiqiang_is_visiable";
constexpr char buildListChanged[] = "msg_refresh_build_list_view";  // Dictionary
constexpr char skinReady[] = "msg.maincity.custom";
constexpr char skinTried[] = "MSG_TMP_SKIN_CHANGE";  // String: the item
constexpr char skinsCame[] = "MSG_SKIN_CONFIG_INIT";
constexpr char avatarPieceUsed[] = "MSG_AVATAR_ITEM_USE";  // String: the item, if it was one
constexpr char wishesCame[] = "user.pray.info";            // how many are left, and what each gives
constexpr char prayed[] = "user.pray";                     // Dictionary: the luck
constexpr char recruitsCame[] = "MSG_USE_SKILL_RECRUIT_ARMY";
constexpr char cityFireChanged[] = "msg_show_city_fire";
constexpr char burnBuildings[] = "msg_show_fire_build";
constexpr char putFiresOut[] = "msg_unshow_fire_build";
constexpr char watchtowerRepaired[] = "msg_auto_fix_watch_tower";
constexpr char fortSkillUsed[] = "msg_show_fort_skill_effect";  // String: "trap id|count"
constexpr char harvestBySkill[] = "msg_show_skill_harvest";     // String: seconds
constexpr char powerGained[] = "msg_collect_soldier_add_power";
constexpr char sciencePowerGained[] = "msg_science_power_add";
constexpr char experienceLanded[] = "msg.show.exp.particle";
constexpr char powerLanded[] = "msg.show.power.particle";
constexpr char wallShadowPlays[] = "msg_play_shadow";
constexpr char wallShadowStops[] = "msg_stop_shadow";
constexpr char wallGreyed[] = "msg_set_gary";
constexpr char wallBrightened[] = "msg_set_white";
constexpr char somebodyTalks[] = "msg_person_talk";
constexpr char talkOpened[] = "msg.talk.open";
}

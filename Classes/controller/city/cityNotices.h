#pragma once
// Notifications of buildings and queues that other features listen to or post, with what each carries.

namespace cityNotices {
// queues
constexpr char kQueueAdded[] = "msg_queue_add";         // one got a job
constexpr char kQueueRemoved[] = "msg_queue_remove";    // one changed or lost its job; Integer: its id, or nothing
constexpr char kQueueTime[] = "msg_queue_time_update";  // a speed-up moved its end
constexpr char kQueueRented[] = "msg_queue_rent";
constexpr char kSpeedUpDone[] = "msg_jiasu";         // a speed-up was answered, or not even sent: show what is true
constexpr char kCollected[] = "msg_remove_state";    // Integer: the building whose bubble goes away
constexpr char kTroopsReady[] = "msg_quick_troops";  // String "building;0"
constexpr char kHelicopter[] = "msg_queue_helicopter_update";
constexpr char kDayChanged[] = "msg_day_change";

// buildings; Integer: the building's id, unless told otherwise
constexpr char kTimeBar[] = "msg_show_time_bar";              // work on a timer began
constexpr char kCheckTime[] = "msg_check_time";               // a reply set the timer
constexpr char kUpgraded[] = "msg_refreash_build_upgrade";    // nothing; what an upgrade needs may have changed
constexpr char kBoost[] = "msg_build_function_effect";        // the production boost began or ended
constexpr char kMoveMode[] = "msg_move_build";                // String: the place that was picked; "-1": the mode began
constexpr char kMoveUndone[] = "msg_cancel_last_move_build";  // String: the place that was dropped
constexpr char kMoveEnded[] = "msg_cancel_build";
constexpr char kMoved[] = "msg_finish_move_build";  // Dictionary: oldBuild1, oldBuild2, newBuild1, newBuild2, pos1, pos2
constexpr char kMainUpgraded[] = "msg_funbuild_open";
constexpr char kTileOpened[] = "msg_unlock_tile";   // Integer: a place, and at last the big tile
constexpr char kZoneWar[] = "onCityZoneWar";        // Dictionary: the reply
constexpr char kHeroMoved[] = "QHTD_change_Plant";  // String: the place of the building
constexpr char kHeroesChanged[] = "build_change_hero";
constexpr char kResearchHero[] = "show_science_queue";

// shared with everybody
constexpr char kResources[] = "city_resources_update";  // any amount of the player changed
constexpr char kGuideIcon[] = "refresh_guide_tip_icon";
constexpr char kLeaving[] = "applicationDidEnterBackground";  // the game may never come back: send what waits
constexpr char kQuests[] = "questStateUpdate";
}

#pragma once
// Notices that several files post or hear; behind each, what it carries. Scripts and Java know them by their texts.

namespace notice {
constexpr char playerLevelUp[] = "PlayerLevelup";
constexpr char levelRewardWaits[] = "levelUp.reward.delay";
constexpr char dayTurned[] = "server_day_turned";  // the server has begun a new day: what counts by days begins anew
constexpr char energyChanged[] = "city_energy_update";
constexpr char resourcesChanged[] = "city_resources_update";          // any amount of the player changed
constexpr char gameInBackground[] = "applicationDidEnterBackground";  // the game may never come back: send what waits
constexpr char gameInForeground[] = "applicationWillEnterForeground";
constexpr char javaPaused[] = "msg_native_on_pause_in_app";
constexpr char recordsCleared[] = "GlobalData.purge";
constexpr char initProgress[] = "msg_loading_init_progress";
constexpr char initDone[] = "msg.other.initFinish";  // in the middle of the game: what is on screen may be old
constexpr char startGame[] = "GameStart";
constexpr char reloadGame[] = "loading_reload";
constexpr char loggedIn[] = "LoginSucess";
constexpr char loginFailed[] = "LoginInitError";
constexpr char loggedInAgain[] = "msg_onRelogin";
constexpr char connected[] = "NConnected";
constexpr char connectionLost[] = "NConnectionLost";
constexpr char connectError[] = "sfs_connect_error";
constexpr char networkThere[] = "NetworkAvailable";
constexpr char leaveCrossServer[] = "leave_ckf_server";  // Dictionary: the push
constexpr char showLoadingHelp[] = "msg_show_loadings_fqa";
constexpr char flyingText[] = "msg_fly_text";
constexpr char screenChanged[] = "screen_changed";      // its size: everything is drawn anew
constexpr char sceneOpened[] = "msgSceneChangeFinish";  // the clouds have parted
constexpr char transitionOver[] = "_msg_transition_finished";
}

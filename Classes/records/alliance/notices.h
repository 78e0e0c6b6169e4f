#pragma once
// Notices that several files post or hear; behind each, what it carries. Scripts and Java know them by their texts.

namespace notice {
constexpr char allianceJoined[] = "alliance.joined";
constexpr char allianceLeft[] = "alliance.left";
constexpr char allianceChanged[] = "alliance.changed";              // anything of the player's alliance
constexpr char allianceGuideBegins[] = "alliance.guide.begins";     // the HUD's three steps
constexpr char invitationsChanged[] = "msg_alliance_invites_data";  // to the player
constexpr char allianceFound[] = "create.check.allianceinfo";       // AllianceInfo
constexpr char allianceEvent[] = "msg_add_alliance_event";
constexpr char allianceBadges[] = "msg_alliance_help_num_change";  // any count on the alliance's buttons
constexpr char applicationsChanged[] = "msg_alliance_apply_change";
constexpr char applicationRefused[] = "alliance.application.refused";   // String: the alliance that refused the player
constexpr char applicantAccepted[] = "msg_alliance_accept_one_player";  // String: his uid
constexpr char memberChanged[] = "msg_alliance_data_change";            // String: his uid, or a Dictionary of what changed
constexpr char membersCame[] = "msg_alliance_member_data";              // the list's records are up to date
constexpr char leaderChanged[] = "msg_alliance_Leader_change";          // Dictionary: rank, playerId
constexpr char announcementChanged[] = "msg_change_alliance_announce";
constexpr char allianceFlagChanged[] = "msg_change_alliance_icon";
constexpr char inviteToMoveSent[] = "msg.invite.teleport.send.success";
constexpr char helpAsked[] = "msg_alliance_new_help";         // Dictionary
constexpr char helpProgress[] = "msg_alliance_help_one_num";  // Dictionary
constexpr char helpGiven[] = "msg_help_time";                 // Integer: the queue's key
constexpr char helpReceived[] = "msg_receive_help";           // Integer: the queue's key
constexpr char allianceDutiesChanged[] = "activity_daily_progress_refresh_data";
constexpr char donationsChanged[] = "msg_updata_changed_donate_infor_bar";
constexpr char allianceScienceDonated[] = "msg_science_donate";
constexpr char allianceSciencePoints[] = "msg_al_science_point";
constexpr char allianceScienceChanged[] = "msg_al_science_push";  // Integer: the science
constexpr char allianceShopCame[] = "al.shop.show";
}

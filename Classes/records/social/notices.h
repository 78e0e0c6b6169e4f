#pragma once
// Notices that several files post or hear; behind each, what it carries. Scripts and Java know them by their texts.

namespace notice {
constexpr char friendsLoaded[] = "GET_FRIEND_DATA_SUC";
constexpr char friendAsked[] = "APPLY_FRIEND_SEND_SUC";
constexpr char friendAccepted[] = "ACCEPT_FRIEND_APPLY_SUC";
constexpr char friendRejected[] = "REJECT_APPLY_SUC";
constexpr char friendDeleted[] = "DELETE_FRIEND_SUC";
constexpr char friendStarred[] = "UP_FRIEND_STAR_SUC";
constexpr char friendUnstarred[] = "DOWN_FRIEND_NORMAL_SUC";
constexpr char friendNoted[] = "FRIEND_DESC_CHANGE_SUC";
constexpr char friendRequestFailed[] = "friend_request_failed";
constexpr char friendAppliesUnseen[] = "HAS_NEW_FRIEND_APPLY";
constexpr char friendAppliesSeen[] = "friend_applies_seen";
constexpr char friendAsksMe[] = "RECEIVE_APPLY_PUSH";
constexpr char friendAcceptedMe[] = "RECEIVE_MY_APPLY_ACCEPTED_PUSH";
constexpr char friendDeletedMe[] = "RECEIVE_ME_DELETED_PUSH";
constexpr char inviteLinkCame[] = "BranchLinkUrl";
constexpr char networkSignedIn[] = "MFBLoginSucess";
constexpr char networkFriendsCame[] = "MFBFriendsList";
constexpr char networkFriendsToInvite[] = "MFBInviteFriends";
constexpr char networkFriendsToAsk[] = "FB_app_request_FriendsList";
constexpr char networkIdsCame[] = "FB_request_user_id";
constexpr char networkRequestSent[] = "MFBRequestResult";
constexpr char networkPostSent[] = "MFBFeedDialogResult";
constexpr char networkLiked[] = "FBLikeResult";
constexpr char networkHelpChanged[] = "msg_facebook_help_change";
}

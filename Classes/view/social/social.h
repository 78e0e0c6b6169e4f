#pragma once
// Friends, the mine that they dig in, and invitations, as other features open them.
#include <string>

class PopupBaseView;

// --- friends in the game
PopupBaseView* openFriends();
PopupBaseView* openFriendMenu(const std::string& uid);  // null: he is no friend
PopupBaseView* openFriendNote(const std::string& uid);  // likewise

// --- the friends' gold mine
PopupBaseView* openFriendsMine();

// --- invitations
PopupBaseView* openInvitations();                                   // requests, the link, and what it has brought
PopupBaseView* openInviteCodes();                                   // codes and points
PopupBaseView* openInviteForPackage(const std::string& packageId);  // one that friends earn; null: it isn't sold

// --- outside of the game
PopupBaseView* openSocialPages();
PopupBaseView* makeRatingTask(bool likes);  // rate the game, or like its page, for a reward
void askForRating(int mainLevel);           // or for a like, when he has reached that level
void visitForTask(bool likes);              // goes there, and tells the server

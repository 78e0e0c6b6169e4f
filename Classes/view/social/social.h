#pragma once
// Friends, the mine that they dig in, and invitations, as other features open them.
#include <string>

class GoldExchangeItem;
class PopupBaseView;

PopupBaseView* openFriends();
PopupBaseView* openFriendMenu(const std::string& uid);  // null: he is no friend
PopupBaseView* openFriendNote(const std::string& uid);  // likewise

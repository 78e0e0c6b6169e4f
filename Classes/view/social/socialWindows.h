#pragma once
// Windows that only this feature opens.
#include "records/fillRecord.h"
#include "records/social/OutsideFriends.h"
#include <functional>

class PopupBaseView;

// --- the mine
PopupBaseView* openMineReward(const Dictionary& won);  // of "mine.dig"
PopupBaseView* openMineRecords();                      // who has helped
PopupBaseView* openMineWorkers();
PopupBaseView* openMineEntry();  // the gold for linking an account, then the workers

// --- whom to ask
enum PickerUse { kInvites = 0, kCallsForHelp = 2 };
PopupBaseView* openFriendPicker(const std::vector<OutsideFriend>& people, PickerUse use);

// --- invitations
PopupBaseView* openFriendRequests(const std::vector<FriendRequest>& requests);
PopupBaseView* openInvitationMethods(std::function<void()> signIn);
PopupBaseView* openInviteRewardTable();
PopupBaseView* openInviteWarning(std::function<void()> yes, std::function<void()> no);
PopupBaseView* openShareLink();

// --- ratings and posts
PopupBaseView* openRatingPrompt();
PopupBaseView* openLikePrompt();
PopupBaseView* openShareReward();

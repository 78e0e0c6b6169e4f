#pragma once
// The windows of alliances, as other features open them. Each answers the window, or null.
#include <functional>
#include <string>

class AllianceInfo;
class AllianceInfoMember;
class PopupBaseView;

bool isBarredByWar();  // a guest is away from his alliance; tells him so

PopupBaseView* openAlliance();                                      // a member's home page; for others the lobby
PopupBaseView* openAllianceHome(AllianceInfo* alliance = nullptr);  // null: the player's
PopupBaseView* openAllianceLobby();
PopupBaseView* openJoinPrompt();      // what an alliance is good for; it leads to the lobby
PopupBaseView* openJoinSuggestion();  // one tap joins the alliance that the server chooses

// Without a record it waits for one, posted as `notice::allianceFound`.
PopupBaseView* openAlliancePage(AllianceInfo* alliance);
void openInvitingAlliance(const std::string& uid, const std::string& name);  // asks the server; one that is gone: the lobby
void openKnownAlliance(const std::string& uid);                              // of those that the lobby has shown; else the lobby
PopupBaseView* openAllianceBoard(const std::string& allianceId);

struct MemberListUse {
    enum { kBounty = 0, kShield = 1, kMonthCard = 2 };
    bool invitesToMove = false;  // to `alliances().teleportPoint`
    int itemId = 0;              // is used on the member who is tapped
    int itemMode = kBounty;
};
PopupBaseView* openAllianceMembers(const std::string& allianceId, const MemberListUse& use = {});
PopupBaseView* openMemberInvitation(int tile);  // whom to invite to move there
PopupBaseView* openAllianceMarket();            // needs a market

struct PlayerPick {
    enum Mode {
        kInvite,
        kOffice,
        kCentreOffice,
        kGift,
        kCentreGift,
        kMailReceiver,
        kFriend,
        kFirstFacility = 21,
        kLastFacility = 24,
        kScore
    };
    int mode = kInvite;
    int officeId = 0;
    std::string presentId = {}, giftNameKey = {};  // for a friend: the package's id
    int backTo = 0;                                // the scripts' window that returns afterwards
};
// A mail's receiver is posted by name, as `notice::giftReceiverChosen`.
PopupBaseView* openPlayerPicker(const PlayerPick& pick = {});

enum KindomViewType { kOwnKingdomView = 0, kLaunchCentreView = 1 };
PopupBaseView* openKingdomOffices(KindomViewType type = kOwnKingdomView);
PopupBaseView* openAppointment(const std::string& uid, const std::string& name);  // the Governor taps an office for that lord

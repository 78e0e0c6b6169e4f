// How this feature plugs in: its windows, and what the HUD, the city, the bag and the scripts ask of it.
#include "Ext/GUI/uiHooks.h"
#include "Ext/JsonConverters.h"
#include "allianceKit.h"
#include "controller/Features.h"
#include "controller/lua/luaHooks.h"
#include "records/items/itemIds.h"
#include "view/store/store.h"

constexpr const char* kSampleAlliances = R"({"list": [
    {"uid": "2", "alliancename": "Ashen Pact", "abbr": "ASH", "icon": "Fire", "learderName": "RustyWarden", "curMember": 35, "maxMember": 50,
     "fightpower": 18450000, "language": "500009500", "recruit": 1, "castleRestriction": 3, "powerRestriction": 1500,
     "intro": "We take everybody who can hold a shovel. Ask for help, and give it."},
    {"uid": "5", "alliancename": "Red Lanterns", "abbr": "HDL", "icon": "Sun", "learderName": "Mei", "curMember": 15, "maxMember": 50,
     "fightpower": 6200300, "language": "500009501", "recruit": 1},
    {"uid": "6", "alliancename": "Green Harbour", "abbr": "GRN", "icon": "Cure", "learderName": "Old Tom", "curMember": 12, "maxMember": 50,
     "fightpower": 950100, "recruit": 1}]})";

static Array* sampleAllianceList() { return CCJSONConverter::sharedConverter()->dictionaryFrom(kSampleAlliances)->getArray("list"); }

static PopupBaseView* openSampleCard(int rank, bool onlyInvites) {
    auto* member = AllianceInfoMember::create(*Dictionary::create(), onlyInvites ? "" : myself().getAllianceId());
    member->uid = "900175", member->name = "Marguerite", member->pic = "g026", member->rank = rank;
    return openMemberCard(member, {320, 400}, onlyInvites);
}

template <SettingKind kind> PopupBaseView* openSettingRow() { return openAllianceSettings(kind); }
template <int mode, int office = 0> PopupBaseView* openSamplePicker() {
    return openPlayerPicker({.mode = mode, .officeId = office, .presentId = "216102", .giftNameKey = "500216102"});
}

// Among the sample lords a player of level 5 has no alliance, and one of level 12 leads one.
static constexpr WindowRow ofOutsider(const char* name, PopupBaseView* (*open)()) { return {name, open, "", 5, true}; }
static constexpr WindowRow ofLeader(const char* name, PopupBaseView* (*open)()) { return {name, open, "server office 216000", 12, true}; }

constexpr WindowRow allianceWindows[] = {
    ofOutsider("AlertAddAllianceView", openJoinSuggestion),
    ofOutsider("AllianceInfoMembersView.none", [] { return openAllianceMembers(""); }),
    ofOutsider("CheckAllianceInfoView", [] { return openAlliancePage(AllianceInfo::create(*sampleAllianceList()->getDictionary(0))); }),
    ofOutsider("JoinAllianceView", [] { return alliances().skipAllianceWelcome = true, openAllianceLobby(); }),
    ofOutsider("QJAddAllianceTip", openJoinPrompt),
    ofOutsider("QJAlertAddAllianceView", [] { return openSuggestedAlliances(sampleAllianceList()); }),
    ofOutsider("QJCreateAllianceView", openAllianceFounding),

    ofLeader("AllianceCheckView", openFlagChange),
    ofLeader("AllianceCommentView", [] { return openAllianceBoard(myself().getAllianceId()); }),
    ofLeader("AllianceEditAnnounceView", [] { return openAnnouncementEditor(ownAlliance().announce); }),
    ofLeader("AllianceFunView", openAllianceManagement),
    ofLeader("AllianceInfoMembersView", [] { return openAllianceMembers(myself().getAllianceId()); }),
    ofLeader("AllianceInfoView", [] { return openAllianceHome(); }),
    ofLeader("AllianceInviteView", [] { return openPlayerPicker(); }),
    ofLeader("AllianceInviteView.centre", openSamplePicker<PlayerPick::kCentreOffice, 222001>),
    ofLeader("AllianceInviteView.facility", openSamplePicker<PlayerPick::kFirstFacility>),
    ofLeader("AllianceInviteView.gift", openSamplePicker<PlayerPick::kGift>),
    ofLeader("AllianceManagerFunView", [] { return openSampleCard(2, false); }),
    ofLeader("AllianceManagerFunView.invite", [] { return openSampleCard(0, true); }),
    ofLeader("AllianceRankAttrView", openRankRights),
    ofLeader("AllianceUnlockView", openBoardBlocks),
    ofLeader("ChangeAllianceFlagView", openSymbolChoice),
    ofLeader("KingdomAppointView", [] { return openAppointment("900175", "Marguerite"); }),
    ofLeader("ManagerKingdomView", [] { return openKingdomOffices(); }),
    ofLeader("UpdateAllianceInfoView", openSettingRow<SettingKind::intro>),
    ofLeader("UpdateAllianceInfoView.language", openSettingRow<SettingKind::language>),
    ofLeader("UpdateAllianceInfoView.name", openSettingRow<SettingKind::name>),
    ofLeader("UpdateAllianceInfoView.ranks", openSettingRow<SettingKind::rankNames>),
    ofLeader("UpdateAllianceInfoView.recruitment", openSettingRow<SettingKind::recruitment>),
    ofLeader("UpdateAllianceInfoView.territories", openSettingRow<SettingKind::territoryNames>),
};

static void useOnMember(int itemId, int mode) { openAllianceMembers(myself().getAllianceId(), {.itemId = itemId, .itemMode = mode}); }

void registerAlliance() {
    features::add(allianceWindows);
    uiHooks().openAllianceHome = [] { openAlliance(); };
    luaHooks().pickReceiver = [](const std::string& package, int backTo) {
        openPlayerPicker({.mode = PlayerPick::kFriend, .presentId = package, .backTo = backTo});
    };
    addItemWay({.type = 32, .use = [](int item) { useOnMember(item, MemberListUse::kBounty); }});
    addItemWay({.type = 36, .use = [](int item) { useOnMember(item, MemberListUse::kShield); }});
    addItemWay({.id = itemIds::kPresentForAlly, .use = [](int item) { useOnMember(item, MemberListUse::kMonthCard); }});
}

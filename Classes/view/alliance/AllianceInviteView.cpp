// The one window in which a lord is picked from a list, and the offices of a State, which lead to it.
#include "Ext/LocalController.h"
#include "allianceKit.h"
#include "commands/alliance/KingdomCommands.h"
#include "commands/world/PlaceCommands.h"
#include "controller/chat/ChatController.h"
#include "controller/lua/LuaController.h"
#include "engine/base/convert.h"
#include "records/data.h"
#include "records/lord/notices.h"
#include "records/mail/notices.h"
#include "records/payment/StoreState.h"
#include "view/contests/contests.h"
#include "view/lord/lord.h"

namespace {

constexpr int kGovernorOffice = 216000, kCentreGovernorOffice = 222000, kLastCentreOffice = 222016;

CommandBase* appointment(const std::string& uid, int office, int serverId) {
    if (office == kGovernorOffice) return new KingdomKingChooseCommand(uid);
    if (office == kCentreGovernorOffice) return new UnKingdomKingChooseCommand(uid);
    if (office > kCentreGovernorOffice && office <= kLastCentreOffice) return new UnKingdomExecCommand(uid, office, serverId);
    return new KingdomExecCommand(uid, office);
}

void offerOffice(const std::string& uid, const std::string& name, int office, int serverId) {
    confirm(lang("110083", name, CCCommonUtils::getNameById(std::to_string(office))), [=] {
        appointment(uid, office, serverId)
            ->then([office](const Dictionary&) {
                closeAllWindows();
                openKingdomOffices(office >= kCentreGovernorOffice ? kLaunchCentreView : kOwnKingdomView);
            })
            ->sendAndRelease();
    });
}

enum class LordSource { withoutAlliance, ofState, ofTypedState };
struct PickerMode {
    int mode;
    const char *title, *line;  // they may name the gift
    bool beginsWithMembers;
    LordSource source;
};
using enum LordSource;
// clang-format off
constexpr PickerMode pickerModes[] = {
    {PlayerPick::kInvite,        "115178",             nullptr,    false, withoutAlliance},
    {PlayerPick::kOffice,        "alliance_pick_lord", "110064",   true,  ofState},
    {PlayerPick::kCentreOffice,  "alliance_pick_lord", "110064",   false, ofTypedState},
    {PlayerPick::kGift,          "110130",             "110130",   true,  ofState},
    {PlayerPick::kCentreGift,    "110130",             "110130",   false, ofTypedState},
    {PlayerPick::kMailReceiver,  "alliance_pick_lord", "101380",   true,  ofState},
    {PlayerPick::kFriend,        "alliance_pick_lord", "101000",   true,  ofState},
    {PlayerPick::kFirstFacility, "设施奖励",           "110130",   true,  ofState},
    {PlayerPick::kScore,         "alliance_pick_lord", "79000222", true,  ofState},
};
// clang-format on

class AllianceInviteView : public PopupBaseView {
public:
    static AllianceInviteView* create(const PlayerPick& pick) { return make<AllianceInviteView>(pick); }
    using PopupBaseView::init;
    bool init(const PlayerPick& pick) {
        m_pick = pick;
        const auto* mode = std::ranges::find(pickerModes, isFacility() ? PlayerPick::kFirstFacility : pick.mode, &PickerMode::mode);
        m_mode = mode == std::end(pickerModes) ? pickerModes[0] : *mode;
        if (!load(m_mode.source == ofTypedState ? "WorldSendGiftView" : "AllianceInviteView", {general(100)})) return false;
        m_nameBox->setMaxLength(20);
        if (m_recruitBtn) m_recruitBtn->setVisible(m_mode.mode == PlayerPick::kInvite);
        if (m_serverBox) makeServerBox();
        m_titleTxt->setString(pick.officeId ? written::titled(lang("110064"), CCCommonUtils::getNameById(std::to_string(pick.officeId)))
                              : m_mode.line ? withGift(m_mode.line)
                                            : lang("alliance_lords_without"));
        m_grid.make(m_infoList, {304, 230}, nullptr, {.columns = 2, .more = [this] { askForPage(); }});
        if (m_mode.beginsWithMembers && player().isInAlliance()) askForMembers();
        else askForPage();
        return true;
    }

    void onShown() override { setTitleName(withGift(m_mode.title)); }
    void onExit() override {
        PopupBaseView::onExit();
        if (m_pick.backTo >= 1) scripting().backToExchange(std::exchange(m_pick.backTo, 0));
    }

private:
    bool isFacility() const { return m_pick.mode >= PlayerPick::kFirstFacility && m_pick.mode <= PlayerPick::kLastFacility; }
    bool isGift() const { return isFacility() || m_mode.mode == PlayerPick::kGift || m_mode.mode == PlayerPick::kCentreGift; }
    std::string withGift(const char* key) const { return lang(key, m_pick.giftNameKey.empty() ? "" : lang(m_pick.giftNameKey)); }

    void makeServerBox() {
        const std::string own = std::to_string(homeStateOf(player()));
        m_serverBox->setText(own);
        m_serverId = toInt(own);
        m_server.listenForNumber(m_serverBox, 6, [this, own] {
            if (m_serverBox->getText().find_first_not_of("0123456789") != std::string::npos) m_serverBox->setText(own);
        });
    }

    // --- the list

    static std::string allianceLanguageCode() {
        const Dictionary& languages = *LocalController::shared()->getGroupByKey("language");
        for (const std::string& id : languages.allKeys())
            if (const Dictionary& row = *languages.getDictionary(id);
                !row.getString("mark").empty() && row.getString("lang_id") == ownAlliance().language)
                return row.getString("lang_ma");
        return "en";
    }

    void askForMembers() {
        const bool isRemote = m_pick.officeId == kCentreGovernorOffice;
        const std::string& id = player().getAllianceId();
        (isRemote ? static_cast<CommandBase*>(new GetRemoteAlInfoCommand(id)) : new GetAllianceMembersCommand(id))
            ->fills(m_grid)
            ->then(this,
                   [=, this](const Dictionary& params) {
                       addLords(params);
                       m_grid.setHasMore(!isRemote && m_mode.mode != PlayerPick::kScore);
                       fillEmptyList();
                   })
            ->sendAndRelease();
    }

    void askForPage() {
        constexpr int kPage = 8;
        const int page = m_pages + 1;
        CommandBase* request = m_mode.source == ofState ? static_cast<CommandBase*>(new WorldSearchUserCommand(m_query, page))
                               : m_mode.source == ofTypedState
                                   ? static_cast<CommandBase*>(new UnKindomWorldSearchUserCommand(m_serverId, m_query, page))
                                   : new SearchUserAllianceCommand(m_query, allianceLanguageCode(), page);
        request->fills(m_grid)->then(this, [=, this](const Dictionary& params) {
            if (std::exchange(m_isNewSearch, false)) m_lords.clear();
            m_pages = page;
            addLords(params);
            const Array* list = params.getArray("list");
            m_grid.setHasMore(list && list->count() > 0 && page * kPage < params.getInt("total", INT_MAX));
            fillEmptyList();
        });
        request->sendAndRelease();
    }

    void fillEmptyList() {  // there is nothing to pull
        if (m_grid.hasMore() && m_lords.empty()) askForPage();
    }

    void addLords(const Dictionary& params) {
        const bool leavesSelfOut = m_mode.mode == PlayerPick::kMailReceiver || m_mode.mode == PlayerPick::kFriend;
        const bool keepsPlace = !m_lords.empty();
        eachDictionary(params.getArray("list"), [&](Dictionary& each) {
            const std::string uid = each.getString("uid");
            if ((leavesSelfOut && uid == player().uid) || std::ranges::any_of(m_lords, [&](auto& lord) { return lord->uid == uid; }))
                return;
            m_lords.emplace_back(AllianceInfoMember::create(each));
        });
        m_grid.setEmptyText(m_query.empty() && m_mode.mode == PlayerPick::kInvite ? "115273" : "115204");
        showLords(keepsPlace);
    }

    void showLords(bool keepsPlace) {
        const bool showsTag = m_pick.officeId || m_mode.mode == PlayerPick::kGift || m_mode.mode == PlayerPick::kCentreGift;
        const auto fill = [=, this, lords = m_lords](AllianceOneMembersCell* card, int index) {
            AllianceInfoMember* lord = lords[index];
            card->setStranger(lord,
                              showsTag ? lord->abbr : CCCommonUtils::getLanguageFNByLocalSN(lord->lang),
                              [this](AllianceInfoMember& picked, Vec2) { onPicked(picked); });
        };
        m_grid.show(int(m_lords.size()), fill, keepsPlace);
    }

    void onSearchClick() {
        m_query = m_nameBox->getText();
        if (m_serverBox) m_serverId = toInt(m_serverBox->getText());
        m_pages = 0;
        m_isNewSearch = true;
        askForPage();
    }

    // --- a call to the whole State

    void onInviteClick() {
        if (ownAlliance().rank < kOfficerRank) return tell("115272");
        askGold("115263", data().inviteCost, [] {
            if (player().gold < data().inviteCost) return void(YesNoDialog::gotoPayTips());
            chats().sendCountryChat(lang("115261", ownAlliance().name), chatChannel::country, chatPost::recruitment);
        });
    }

    // --- the lord who is picked

    void onPicked(AllianceInfoMember& lord) {
        if (isGift()) offerGift(lord.uid, lord.name);
        else if (m_pick.officeId) offerOffice(lord.uid, lord.name, m_pick.officeId, m_serverId);
        else if (m_mode.mode == PlayerPick::kMailReceiver) returnName(lord.name);
        else if (m_mode.mode == PlayerPick::kFriend) offerPackage(lord.uid, lord.name);
        else if (m_mode.mode == PlayerPick::kScore) openScoreShare(lord);
        else if (ownAlliance().rank < kOfficerRank) tell("115272");
        else ask("115271", [this, uid = lord.uid] { invite(uid); });
    }

    void invite(const std::string& uid) {
        (new InvitesAllianceCommand(uid))
            ->then(this,
                   [this, uid] {
                       toast("115259");
                       removeLord(uid);
                   })
            ->sendAndRelease();
    }

    // The others close up once his card has shrunk.
    void removeLord(const std::string& uid) {
        std::erase_if(m_lords, [&](const MemberRef& lord) { return lord->uid == uid; });
        for (int index = 0; index < m_grid.count(); ++index)
            if (AllianceOneMembersCell* card = m_grid.cellAt(index); card && card->shows(uid)) card->shrink();
        m_closeUp.once(AllianceOneMembersCell::kShrinkSeconds, [this] {
            m_grid.setEmptyText("");  // somebody had been found
            showLords(true);
            fillEmptyList();
        });
    }

    // The window that waits for the name hears only once it is back on screen.
    static void returnName(const std::string& name) {
        popups().goBackPopupView();
        postNotification(notice::giftReceiverChosen, String::create(name));
    }

    void offerGift(const std::string& uid, const std::string& name) {
        askText(lang("110118", name, lang(m_pick.giftNameKey)), [=, this] {
            const int present = toInt(m_pick.presentId);
            if (isFacility()) (new LittleKingsGiftPostCommand(m_pick.mode, uid, name, present))->sendAndRelease();
            else if (m_mode.mode == PlayerPick::kCentreGift) (new UnKingsGiftPostCommand(uid, name, present))->sendAndRelease();
            else (new KingsGiftPostCommand(uid, name, present))->sendAndRelease();
        });
    }

    void offerPackage(const std::string& uid, const std::string& name) {
        const auto package = storeState().goldExchangeMap.find(m_pick.presentId);
        if (package == storeState().goldExchangeMap.end()) return;
        if (!scripting().canSendExchange(package->first, uid, name, toInt(package->second->type), true)) return;
        confirm(lang("101002", lang(package->second->name), name) + "\n" + lang("101003"), [=, id = package->first] {
            closeAllWindows();
            scripting().callPaymentToFriend(id, uid, name);
        });
    }

    void bindLayout(const Layout& layout) override {
        BIND_MEMBERS(m_infoList, m_nameBox, m_titleTxt, onSearchClick);
        if (m_mode.source == ofTypedState) BIND_MEMBERS(m_serverBox);
        else BIND_MEMBERS(m_recruitBtn, onInviteClick);
    }
    CCSafeObject<Node> m_infoList;
    CCSafeObject<EditBox> m_nameBox, m_serverBox;
    CCSafeObject<CCLabelVQ> m_titleTxt;
    CCSafeObject<ControlButton> m_recruitBtn;
    BoxListener m_server;
    PlayerPick m_pick;
    PickerMode m_mode = pickerModes[0];
    std::vector<MemberRef> m_lords;
    std::string m_query;
    int m_serverId = 0, m_pages = 0;
    bool m_isNewSearch = false;
    ListOf<AllianceOneMembersCell> m_grid;
    Timer m_closeUp{this};
};

// --- the offices

class KingdomOfficeCell : public LayoutCell<KingdomOfficeCell> {
public:
    bool init() override { return load("KingdomOfficeCell", {general(100), itemIcons()}); }
    void setData(const CCSafeObject<Dictionary>& row, const std::function<void()>& tapped) {
        const bool isOffice = row->has("posId");
        const std::string id = row->getString(isOffice ? "posId" : "presentId");
        const bool isFilled = isOffice ? row->has("uid") : row->getInt("left") > 0;
        m_clickNode->setName("office:" + id);
        icon(m_iconNode, CCCommonUtils::getPropById(id, "icon") + ".png", 68);
        m_nameTxt->setString(CCCommonUtils::getNameById(id));
        m_holderTxt->setString(!isOffice  ? lang("alliance_gifts_left", row->getInt("left"))
                               : isFilled ? LordFace::from(*row).nameWithTag()
                                          : lang("alliance_vacant"));
        m_holderTxt->setColor(isFilled ? palette::bone : palette::dim);
        m_headNode->removeAllChildren();
        if (isOffice && isFilled) PlayerHead::in(m_headNode, LordFace::from(*row), 72);
        RewardGrid::in(m_rewardNode, rewardsOf(row->getArray("reward")), {.size = 72, .gap = 8, .item = {.tip = false}});
        TapArea::over(m_clickNode, tapped);
    }

private:
    BIND_ALL(m_clickNode, m_iconNode, m_headNode, m_rewardNode, m_nameTxt, m_holderTxt);
    CCSafeObject<Node> m_clickNode, m_iconNode, m_headNode, m_rewardNode;
    CCSafeObject<CCLabelVQ> m_nameTxt, m_holderTxt;
};

// With a candidate it lists only the offices, and a tap appoints him.
class ManagerKingdomView : public PopupBaseView {
public:
    static ManagerKingdomView* create(KindomViewType type, const LordFace& candidate) { return make<ManagerKingdomView>(type, candidate); }
    using PopupBaseView::init;
    bool init(KindomViewType type, const LordFace& candidate) {
        if (!load("ManagerKingdomView")) return false;
        m_type = type;
        m_candidate = candidate;
        m_list.make(m_listNode, {608, 96});
        m_observers.on(notice::officeChanged, [this] { fetch(); });
        return true;
    }

    void onShown() override {
        setTitleName(m_candidate.uid.empty() ? lang("alliance_offices") : written::titled(lang("110064"), m_candidate.name));
        fetch();
    }

private:
    void fetch() {
        (new KingdomOfficesCommand(m_type))
            ->fills(m_list)
            ->then(this, [this](const Dictionary& params) { showRows(params); })
            ->sendAndRelease();
    }

    void showRows(const Dictionary& params) {
        const Array* offices = params.getArray("offices");
        const Dictionary* governor = offices ? offices->getDictionary(0) : nullptr;
        m_governs = governor && governor->getString("uid") == player().uid;
        eachDictionary(offices, [this](Dictionary& office) { addRow(office, [this, id = office.getInt("posId")] { onOffice(id); }); });
        if (m_candidate.uid.empty()) {
            m_list.add<HeadingRow>(52, lang("alliance_gifts"));
            eachDictionary(params.getArray("gifts"),
                           [this](Dictionary& gift) { addRow(gift, [this, id = gift.getString("presentId")] { onGift(id); }); });
        }
        m_list.show();
    }

    void addRow(Dictionary& row, std::function<void()> ofGovernor) {
        const std::function<void()> tapped = [this, ofGovernor] { m_governs ? ofGovernor() : toast("alliance_not_governor"); };
        m_list.add<KingdomOfficeCell>(96, CCSafeObject<Dictionary>(&row), tapped);
    }

    void onOffice(int office) {
        const bool isCentre = m_type == kLaunchCentreView && office != kCentreGovernorOffice;
        if (!m_candidate.uid.empty()) offerOffice(m_candidate.uid, m_candidate.name, office, player().serverId);
        else openPlayerPicker({.mode = isCentre ? PlayerPick::kCentreOffice : PlayerPick::kOffice, .officeId = office});
    }

    void onGift(const std::string& id) {
        openPlayerPicker({.mode = m_type == kLaunchCentreView ? PlayerPick::kCentreGift : PlayerPick::kGift,
                          .presentId = id,
                          .giftNameKey = CCCommonUtils::getPropById(id, "name")});
    }

    BIND_ALL(m_listNode);
    CCSafeObject<Node> m_listNode;
    KindomViewType m_type = kOwnKingdomView;
    LordFace m_candidate;
    bool m_governs = false;
    MixedList m_list;
    Observers m_observers{this};
};
}

PopupBaseView* openPlayerPicker(const PlayerPick& pick) { return asPanel(AllianceInviteView::create(pick)); }
PopupBaseView* openKingdomOffices(KindomViewType type) { return asPanel(ManagerKingdomView::create(type, {})); }
PopupBaseView* openAppointment(const std::string& uid, const std::string& name) {
    return asPanel(ManagerKingdomView::create(kOwnKingdomView, {uid, name}));
}

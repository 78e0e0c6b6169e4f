// The members of an alliance by rank, also as a picker; and the table of the ranks' rights.
#include "Ext/shorthands.h"
#include "allianceKit.h"
#include "controller/city/FunBuildController.h"
#include "controller/items/ToolController.h"
#include "controller/world/WorldController.h"
#include "engine/base/convert.h"
#include "records/alliance/notices.h"
#include "records/alliance/tradeRules.h"
#include "records/data.h"
#include "records/items/notices.h"

namespace {

struct MemberRow {  // a group's heading, or up to two of its members
    int rank = 0;
    std::string title = {};
    int count = 0;
    bool isOpen = false;
    std::vector<MemberRef> members = {};
    bool isHeading() const { return members.empty(); }
};

class AllianceInfoMembersCell : public LayoutCell<AllianceInfoMembersCell> {
public:
    bool init() override { return load("AllianceInfoMembersCell"); }
    void setData(const MemberRow& row) {
        setName("group:" + std::to_string(row.rank));
        m_titleTxt->setString(row.title);
        m_numTxt->setString(std::to_string(row.count));
        m_arrow->setRotation(row.isOpen ? 90 : 0);
        icon(m_rankIcon, row.rank == kApplicantRank ? "newAlliance_icon.png" : rankBadge(row.rank), 46);
    }

private:
    BIND_ALL(m_titleTxt, m_numTxt, m_arrow, m_rankIcon);
    CCSafeObject<CCLabelVQ> m_titleTxt, m_numTxt;
    CCSafeObject<Node> m_arrow, m_rankIcon;
};

class MemberPairCell : public TableViewCell {
public:
    static MemberPairCell* create() { return createNode<MemberPairCell>(); }
    void setData(const MemberRow& row, const AllianceOneMembersCell::Tapped& tapped) {
        for (size_t i = 0; i < m_cards.size(); ++i) {
            if (!m_cards[i]) addChild(m_cards[i] = AllianceOneMembersCell::create());
            m_cards[i]->setVisible(i < row.members.size());
            m_cards[i]->setPositionX(row.rank == kLeaderRank ? 152 : 304.f * i);
            if (i < row.members.size()) m_cards[i]->setData(row.members[i], tapped);
        }
    }

private:
    std::array<CCSafeObject<AllianceOneMembersCell>, 2> m_cards;
};

constexpr const char* kOpenGroupsKey = "alliance_member_btn_status";  // from the leader's down to the applicants'

class AllianceInfoMembersView : public PopupBaseView {
public:
    static AllianceInfoMembersView* create(const std::string& allianceId, const MemberListUse& use) {
        return make<AllianceInfoMembersView>(allianceId, use);
    }
    using PopupBaseView::init;
    bool init(const std::string& allianceId, const MemberListUse& use) {
        if (!load("AllianceInfoMembersView", {general(100)})) return false;
        m_allianceId = allianceId;
        m_use = use;
        readOpenGroups();
        m_list.make(m_listContainer, {608, 230}, [this](int row) { toggleGroup(m_rows[row]); });
        for (int post = 1; post <= kPostCount; ++post) TapArea::over(m_posts[post - 1].area, [this, post] { offerDismissal(post); });
        m_observers.on(notice::memberChanged, [this](Ref* news) { onDataChange(news); });
        m_observers.on(notice::leaderChanged, [this](Dictionary* news) { onLeaderChange(*news); });
        m_observers.on(notice::applicantAccepted, [this](String* uid) { onAccepted(uid->str()); });
        m_observers.on(notice::allianceJoined, [this] { onShown(); });
        // It doesn't say whose rank or post another officer has changed.
        m_observers.on(notice::allianceChanged, [this] {
            if (m_isOwn) catchUp();
        });
        m_observers.on(notice::inviteToMoveSent, [this] {
            if (m_use.invitesToMove) popups().goBackPopupView();
        });
        m_observers.on(notice::toolUseEnded, [this] {
            if (m_use.itemId > 0 && !tools().isHaveToolByID(m_use.itemId)) closeSelf();
        });
        return true;
    }

    void onShown() override {
        const char* itemTitle = m_use.itemMode == MemberListUse::kBounty ? "79010951" : "79011060";
        setTitleName(lang(m_use.itemId > 0 ? itemTitle : m_use.invitesToMove ? "115285" : "115027"));
        if (m_allianceId.empty()) m_allianceId = player().getAllianceId();  // he may have joined since
        m_isOwn = m_allianceId == player().getAllianceId();
        if (m_isOwn) std::ranges::copy(ownAlliance().rankNames, m_rankNames.begin() + 1);
        m_helpBtn->setVisible(m_isOwn);
        m_noAllianeNode->setVisible(m_allianceId.empty());
        m_selfNode->setVisible(!m_allianceId.empty());
        catchUp();
    }

private:
    bool listsApplicants() const { return m_isOwn && ownAlliance().rank >= kOfficerRank && !m_use.invitesToMove && !m_use.itemId; }

    void readOpenGroups() {
        const std::string stored = settings().getStringForKey(kOpenGroupsKey);
        const auto states = CCCommonUtils::splitString(stored.empty() ? "1,0,0,0,0,0" : stored, ",");
        for (size_t i = 0; i < m_isGroupOpen.size(); ++i) m_isGroupOpen[i] = i >= states.size() || toInt(states[i]) != 0;
    }

    void toggleGroup(const MemberRow& row) {
        if (!row.isHeading()) return;
        m_isGroupOpen[kLeaderRank - row.rank] ^= 1;
        if (m_isOwn) settings().setStringForKey(kOpenGroupsKey, fmt::format("{}", fmt::join(m_isGroupOpen, ",")));
        showRows();
    }

    // --- from the server

    void askForMembers() {
        (new GetAllianceMembersCommand(m_allianceId))
            ->fills(m_list)
            ->then(this, [this](const Dictionary& params) { onGetAllianceMembers(params); })
            ->sendAndRelease();
    }

    void onGetAllianceMembers(const Dictionary& params) {
        std::vector<MemberRef> members;
        for (const MemberRef& each : m_members) each->allianceId.clear();  // also of those who have left: a card may be open
        eachDictionary(params.getArray("list"), [&](Dictionary& each) {
            AllianceInfoMember* known = findMember(each.getString("uid"));
            if (!known) known = AllianceInfoMember::create({});
            known->fill(each);
            known->allianceId = m_allianceId;
            known->online |= !m_isOwn;
            known->officalType = 0;
            members.emplace_back(known);
        });
        m_members = std::move(members);
        std::ranges::stable_sort(m_members, std::greater(), [](const MemberRef& each) { return std::pair(each->online, each->power); });
        if (const Dictionary* names = params.getDictionary("rankName"))
            for (int rank = kLowestRank; rank <= kLeaderRank; ++rank) m_rankNames[rank] = names->getString(std::to_string(rank));
        if (const Dictionary* posts = params.getDictionary("allianceOffical"))
            for (int post = 1; post <= kPostCount; ++post)
                if (auto* holder = findMember(posts->getString(std::to_string(post)))) holder->officalType = post;
        alliances().mayDismissOfficials = params.getString("officalApply").empty();
        showRows();
        postNotification(notice::membersCame);
    }

    void askForApplicants() {
        (new AllianceApplylistCommand(1))
            ->then(this,
                   [this](const Dictionary& params) {
                       m_applicants.clear();
                       eachDictionary(params.getArray("list"), [this](Dictionary& each) {
                           m_applicants.emplace_back(AllianceInfoMember::create(each))->rank = kApplicantRank;
                       });
                       if (!m_members.empty()) showRows();  // else the members are still to come
                   })
            ->sendAndRelease();
    }

    void catchUp() {
        if (m_allianceId.empty() || (m_isOwn && !player().isInAlliance())) return;
        askForMembers();
        if (listsApplicants()) askForApplicants();
    }

    AllianceInfoMember* findMember(const std::string& uid) const {
        const auto found = std::ranges::find(m_members, uid, [](const MemberRef& each) { return each->uid; });
        return found == m_members.end() ? nullptr : found->get();
    }
    AllianceInfoMember* holderOf(int post) const {
        const auto found = std::ranges::find(m_members, post, [](const MemberRef& each) { return each->officalType; });
        return found == m_members.end() ? nullptr : found->get();
    }

    void onDataChange(Ref* news) {
        if (auto* gone = dynamic_cast<String*>(news)) {
            for (auto* list : {&m_members, &m_applicants})
                std::erase_if(*list, [&](const MemberRef& each) { return each->uid == gone->str(); });
        } else if (auto* change = dynamic_cast<Dictionary*>(news); change && findMember(change->getString("playerId"))) {
            AllianceInfoMember& member = *findMember(change->getString("playerId"));
            const int post = change->getInt("operateType") == AllianceProcessOfficalCommand::kDismiss ? 0 : change->getInt("offical");
            if (AllianceInfoMember* former = post ? holderOf(post) : nullptr) former->officalType = 0;
            member.rank = change->getInt("rank");
            member.officalType = post;
        }
        showRows();
    }

    void onLeaderChange(const Dictionary& news) {
        if (auto* former = findMember(news.getString("playerId"))) former->rank = news.getInt("rank");
        if (auto* leader = findMember(ownAlliance().leaderUid)) {
            leader->rank = kLeaderRank;
            leader->officalType = 0;
        }
        showRows();
    }

    void onAccepted(const std::string& uid) {
        const auto applicant = std::ranges::find(m_applicants, uid, [](const MemberRef& each) { return each->uid; });
        if (applicant == m_applicants.end()) return;
        (*applicant)->rank = kLowestRank;
        (*applicant)->allianceId = m_allianceId;
        m_members.insert(m_members.begin(), *applicant);
        m_applicants.erase(applicant);
        showRows();
    }

    // --- on screen

    void addGroup(int rank, const std::vector<MemberRef>& lords) {
        const size_t heading = m_rows.size();
        m_rows.push_back({rank, rankTitle(rank, m_rankNames[rank]), 0, m_isGroupOpen[kLeaderRank - rank] != 0});
        for (const MemberRef& lord : lords) {
            if (lord->rank != rank) continue;
            const bool beginsRow = m_rows[heading].count++ % 2 == 0;
            if (!m_rows[heading].isOpen) continue;
            if (beginsRow) m_rows.push_back({rank});
            m_rows.back().members.push_back(lord);
        }
    }

    void showRows() {
        m_rows.clear();
        for (int rank = kLeaderRank; rank >= kLowestRank; --rank) addGroup(rank, m_members);
        if (listsApplicants()) addGroup(kApplicantRank, m_applicants);
        const AllianceOneMembersCell::Tapped tapped = [this](AllianceInfoMember& member, Vec2 head) { onMemberTapped(member, head); };
        for (const MemberRow& row : m_rows)
            if (row.isHeading()) m_list.add<AllianceInfoMembersCell>(65, row);
            else m_list.add<MemberPairCell>(230, row, tapped);
        m_list.show();
        for (int post = 1; post <= kPostCount; ++post) showPost(m_posts[post - 1], post);
    }

    struct PostSlot {
        CCSafeObject<Node> area, head;
        CCSafeObject<CCLabelVQ> name;
    };
    void showPost(const PostSlot& slot, int post) {
        const AllianceInfoMember* holder = holderOf(post);
        slot.head->removeAllChildren();
        if (holder) PlayerHead::in(slot.head, faceOf(*holder), 68);
        else icon(slot.head, alliancePost(post).icon, 60)->setOpacity(130);
        slot.name->setString(holder ? holder->name : lang("alliance_vacant"));
        slot.name->setColor(holder ? palette::bone : palette::dim);
    }

    // --- taps

    void offerDismissal(int post) {
        if (!m_isOwn || ownAlliance().rank != kLeaderRank || !alliances().mayDismissOfficials || !holderOf(post)) return;
        const auto dismiss = [allianceId = m_allianceId, post, uid = holderOf(post)->uid] {
            (new AllianceProcessOfficalCommand(allianceId, AllianceProcessOfficalCommand::kDismiss, post, uid))->sendAndRelease();
        };
        YesNoDialog::show2BtnsDiaLog(lang("79010350"), CallFunc::create(dismiss), nullptr, lang("101274").c_str(), lang("108532").c_str());
    }

    void onMemberTapped(AllianceInfoMember& member, Vec2 head) {
        const bool isSelf = member.uid == player().uid;
        if (m_use.itemId > 0 && !isSelf) useItemOn(member);
        else if (!m_use.invitesToMove) openMemberCard(&member, head);
        else if (isSelf) hintOfKind(lang("115294"), 2);
        else ask("115287", [this, uid = member.uid] { alliances().startInviteTeleport(uid, m_allianceId, alliances().teleportPoint); });
    }

    void useItemOn(const AllianceInfoMember& member) {
        const int item = m_use.itemId;
        if (m_use.itemMode != MemberListUse::kBounty)
            return askText(lang("79011094", member.name, CCCommonUtils::getNameById(std::to_string(item))),
                           [item, uid = member.uid] { tools().useTool(item, 1, true, false, "", uid); });
        const worldGrid::Place city = placeAt(member.pointId);
        if (!world().mayMarchTo(city)) return;
        closeAllWindows();
        world().openMarchDeploy({.target = city, .method = kBountyMarch, .bountyItem = item});
    }

    void onHelpClick() { openRankRights(); }
    void openJoinAlliance() {
        closeAllWindows();
        openAllianceLobby();
    }

    void bindLayout(const Layout& layout) override {
        BIND_MEMBERS(m_listContainer, m_helpBtn, m_selfNode, m_noAllianeNode, onHelpClick, openJoinAlliance);
        for (int post = 1; post <= kPostCount; ++post)
            m_posts[post - 1] = {memberOf<Node>(layout, "m_officalNode{}", post),
                                 memberOf<Node>(layout, "m_officalIcon{}", post),
                                 memberOf<CCLabelVQ>(layout, "m_officalName{}", post)};
    }
    CCSafeObject<Node> m_listContainer, m_helpBtn, m_selfNode, m_noAllianeNode;
    std::array<PostSlot, kPostCount> m_posts;
    std::string m_allianceId;
    MemberListUse m_use;
    bool m_isOwn = false;
    std::array<std::string, kLeaderRank + 1> m_rankNames;  // by rank
    std::array<int, kLeaderRank + 1> m_isGroupOpen{};
    std::vector<MemberRef> m_members, m_applicants;
    std::vector<MemberRow> m_rows;
    MixedList m_list;
    Observers m_observers{this};
};

// --- the rights

constexpr const char* rightTexts[] = {"115910", "115909", "115908", "115907", "115913", "115916", "115915", "115905",
                                      "115906", "115912", "115911", "115921", "115920", "115919", "133061", "115931",
                                      "115918", "115917", "115914", "115904", "115903", "115902", "115901", "115900"};
static_assert(std::size(rightTexts) == std::size(rightColumns));

class AllianceRankAttrCell : public LayoutCell<AllianceRankAttrCell> {
public:
    bool init() override { return load("AllianceRankAttrCell"); }
    void setData(RankType right) {
        m_txt->setString(lang(rightTexts[right]));
        for (Node* tick : m_ticks->getChildren()) tick->setVisible(AllianceManager::checkRight(right, tick->getTag()));
    }

private:
    BIND_ALL(m_txt, m_ticks);
    CCSafeObject<CCLabelVQ> m_txt;
    CCSafeObject<Node> m_ticks;
};

class AllianceRankAttrView : public PopupBaseView {
public:
    static AllianceRankAttrView* create() { return make<AllianceRankAttrView>(); }
    bool init() override {
        if (!load("AllianceRankAttrView")) return false;
        m_tip->setString(lang("115927") + "\n" + lang("115928"));
        m_list.make(m_listContainer, {608, 44});
        m_list.show(int(std::size(rightTexts)), [](AllianceRankAttrCell* cell, int right) { cell->setData(RankType(right)); });
        return true;
    }
    void onShown() override { setTitleName(lang("115904")); }

private:
    BIND_ALL(m_listContainer, m_tip);
    CCSafeObject<Node> m_listContainer;
    CCSafeObject<CCLabelVQ> m_tip;
    ListOf<AllianceRankAttrCell> m_list;
};
}

PopupBaseView* openAllianceMembers(const std::string& allianceId, const MemberListUse& use) {
    return asPanel(AllianceInfoMembersView::create(allianceId, use));
}

PopupBaseView* openMemberInvitation(int tile) {
    alliances().teleportPoint = tile;
    return openAllianceMembers(player().getAllianceId(), {.invitesToMove = true});
}

PopupBaseView* openAllianceMarket() {
    if (buildings().getMaxLvBuildByType(buildingTypes::kMarket)) return openAllianceMembers(player().getAllianceId());
    hintOfKind(lang("115075"), 2);
    return nullptr;
}

PopupBaseView* openRankRights() { return asPanel(AllianceRankAttrView::create()); }

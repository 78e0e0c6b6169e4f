// A member's card: all that the player may do with him. What it shows and says follows the server's yes.
#include "Ext/GUI/ParticleController.h"
#include "Ext/GUI/touchTests.h"
#include "allianceKit.h"
#include "commands/alliance/KingdomCommands.h"
#include "controller/chat/ChatController.h"
#include "controller/city/FunBuildController.h"
#include "engine/scene/actions.h"
#include "records/alliance/notices.h"
#include "records/allianceevents/AllianceExchangeInfo.h"
#include "records/data.h"
#include "records/world/worldClock.h"
#include "view/allianceevents/allianceevents.h"
#include "view/allianceservices/allianceservices.h"
#include "view/alliancewar/alliancewar.h"
#include "view/lord/lord.h"

namespace {

class AllianceManagerFunView : public PopupBaseView {
public:
    static AllianceManagerFunView* create(AllianceInfoMember* member, Vec2 from, bool onlyInvites) {
        return make<AllianceManagerFunView>(member, from, onlyInvites);
    }
    using PopupBaseView::init;
    bool init(AllianceInfoMember* member, Vec2 from, bool onlyInvites) {
        if (!load("AllianceManagerFunView", {general(100)})) return false;
        m_member = member;
        m_from = from;
        m_onlyInvites = onlyInvites;
        setModelLayerOpacity(220);
        setModelLayerTouchCallback([this](Touch* touch) {
            if (!isTouchInside(m_clickNode, touch)) playFadeOut();
        });
        PlayerHead::in(m_flagNode, faceOf(*member), 150, {.tapped = whileOpen([this] { showProfile(); })});
        m_nameTxt->setString(member->name);
        for (int post = 1; post <= kPostCount; ++post) TapArea::over(m_posts[post - 1], whileOpen([this, post] { appoint(post); }));
        m_observers.on({notice::allianceChanged, notice::membersCame}, [this] { refresh(); });
        refresh();
        return true;
    }

    void onShown() override {
        if (std::exchange(m_hasFlownIn, true)) return;
        m_flagNode->setPosition(m_icon->convertToNodeSpace(m_from));
        m_flagNode->setScale(0.75f);
        m_flagNode->runAction(Spawn::create(MoveTo::create(0.35f, {}), ScaleTo::create(0.35f, 1)));
        play("FadeIn");
    }

private:
    using W = AllianceManagerFunView;
    struct Action {
        const char *name, *title, *icon;
        void (W::*run)();
    };
    // clang-format off
    static const Action kMail, kReinforce, kTrade, kMove, kHandOver, kTakeOver, kPromote, kDemote, kExpel, kAccept, kRefuse, kCrown, kInvite;
    // clang-format on
    using Actions = std::vector<const Action*>;

    std::function<void()> whileOpen(std::function<void()> act) {
        return [this, act] {
            const CCSafeObject<Node> kept = this;
            if (!m_isFadingOut && !isClosing()) {
                playConfirmSound();
                act();
            }
        };
    }

    void playFadeOut() {
        if (std::exchange(m_isFadingOut, true)) return;
        play("FadeOut");
        m_flagNode->runAction(Spawn::create(MoveTo::create(0.3f, m_icon->convertToNodeSpace(m_from)), ScaleTo::create(0.3f, 0.75f)));
        m_fadeOut.once(0.3f, [this] { closeSelf(); });
    }

    // --- what is offered

    bool isFellow() const { return player().isInAlliance() && m_member->allianceId == player().getAllianceId(); }
    int ownRank() const { return isFellow() && m_member->uid != player().uid ? ownAlliance().rank : 0; }

    Actions contacts() const {
        if (m_onlyInvites) return m_isInvited ? Actions{} : Actions{&kInvite};
        if (m_member->rank == kApplicantRank) return {&kAccept, &kRefuse};
        Actions actions;
        const bool crowns = ownRank() == kLeaderRank && player().relinquishEndTime > worldNow();
        if (ownRank() >= kMovesMembersFromRank && !crowns) actions.push_back(&kMove);  // four fit
        if (m_member->uid != player().uid) actions.push_back(&kMail);
        if (ownRank()) actions.insert(actions.end(), {&kReinforce, &kTrade});
        if (crowns) actions.push_back(&kCrown);
        return actions;
    }

    Actions management() const {
        const int own = m_onlyInvites ? 0 : ownRank(), his = m_member->rank;
        Actions actions;
        if (his == kLeaderRank && own > kLowestRank && own < kLeaderRank) actions.push_back(&kTakeOver);
        if (own == kLeaderRank && his >= kLowestRank) actions.push_back(&kHandOver);
        for (auto [right, action] : {std::pair{RANK_UP, &kPromote}, {RANK_DOWN, &kDemote}, {KICK, &kExpel}})
            if (mayActOn(right, own, his) && AllianceManager::checkRight(right, own)) actions.push_back(action);
        return actions;
    }

    void showActions(int firstSlot, const Actions& actions, float y) {
        for (int i = 0; i < kSlotsInRow; ++i) {
            const Slot& slot = m_slots[firstSlot + i];
            slot.node->setVisible(i < int(actions.size()));
            if (i >= int(actions.size())) continue;
            const Action* action = actions[i];
            slot.node->setPosition((i - actions.size() / 2.f) * slot.node->getContentSize().width, y);
            icon(slot.icon, action->icon, 60)->setName(action->name);
            CCCommonUtils::setAllSpriteGray(slot.icon, action == &kTrade && !hasMarket());
            slot.title->setString(lang(action->title));
            TapArea::over(slot.node, whileOpen([this, action] { (this->*action->run)(); }));
        }
    }

    // The plate is as high as what it holds, and stays in the middle of the screen.
    void refresh() {
        constexpr float kHead = 160, kRow = 128, kPosts = 168, kFoot = 20;
        const int rank = m_member->rank, post = m_member->officalType;
        const bool givesPosts = !m_onlyInvites && ownRank() == kLeaderRank && rank >= kLowestRank && rank < kLeaderRank;
        float height = kHead;
        for (int slot = 0; const Actions& row : {contacts(), management()}) {
            height += row.empty() ? 0 : kRow;
            showActions(std::exchange(slot, kSlotsInRow), row, -height);
        }
        m_lingzhuBg->setVisible(givesPosts);
        m_lingzhuBg->setPositionY(-(height += givesPosts ? kPosts : 0));
        m_clickNode->setContentSize({m_clickNode->getContentSize().width, height + kFoot});
        m_topNode->setPositionY((getContentSize().height + height) / 2 - 40);

        m_rankUp->removeAllChildren();
        if (rank >= kLowestRank) icon(m_rankUp, post ? alliancePost(post).icon : rankBadge(rank), 64);
        m_delBtn->setVisible(post);
        if (post) m_delBtn->setPositionX(m_posts[post - 1]->getPositionX() + m_posts[post - 1]->getContentSize().width - 24);
    }

    void celebrate(bool isRise) {
        refresh();
        play(isRise ? "Up" : "Down");
        m_parNode->removeAllChildren();
        constexpr std::pair<const char*, Vec2> spotlights[] = {{"Spotlight_2", {0, 200}},
                                                               {"Spotlight_Glow_2", {0, -15}},
                                                               {"Spotlight_L_1_2", {-320, 200}},
                                                               {"Spotlight_L_2_2", {-160, 200}},
                                                               {"Spotlight_R_1_2", {320, 200}},
                                                               {"Spotlight_R_2_2", {160, 200}}};
        for (auto [name, place] : spotlights)
            if (Node* light = isRise ? ParticleController::createParticle(name, place) : nullptr) m_parNode->addChild(light);
        m_effects.once(0.5f, [this, isRise] {
            ParticleController::burst(m_parNode, isRise ? "CrownUp_" : "Crown_", isRise ? 8 : 4, m_rankUp->getPosition());
            m_effectsEnd.once(1.5f, [this] { m_parNode->removeAllChildren(); });
        });
    }

    // --- what is done

    static CommandBase* saying(CommandBase* request, const std::string& line) {
        return request->then([line](const Dictionary&) { chats().sayAutomatically(line); });
    }

    void showProfile() {
        closeSelf();
        openProfile(m_member->uid);
    }
    void writeMail() {
        closeSelf();
        writeMailTo(m_member->name, m_member->uid);
    }
    void reinforce() {
        closeSelf();
        openReinforceTip(placeAt(m_member->pointId));
    }
    static bool hasMarket() { return buildings().getMaxLvBuildByType(buildingTypes::kMarket); }
    void trade() {
        if (hasMarket()) closeSelf();
        openAllianceTrade(m_member);  // or a hint that a market is missing
    }
    void inviteTeleport() {
        ask("115287", [this] {
            alliances().startInviteTeleport(m_member->uid, m_member->allianceId, -1);
            closeSelf();
        });
    }
    void accept() {
        (new AcceptAllianceApplyCommand(m_member->uid))->sendAndRelease();
        closeSelf();
    }
    void refuse() {
        (new RefuseAllianceApplyCommand(m_member->uid))->sendAndRelease();
        closeSelf();
    }
    void invite() {
        (new InvitesAllianceCommand(m_member->uid))
            ->then(this,
                   [this] {
                       toast("115259");
                       m_isInvited = true;
                       refresh();
                   })
            ->sendAndRelease();
    }

    template <int step> void changeRank() {
        const int old = m_member->rank, rank = old + step;
        askText(lang("115114", m_member->name, old, rank), [=, this] {
            saying(new SetAllianceRankCommand(m_member->uid, rank, 0), lang(step > 0 ? "115184" : "115185", m_member->name, old, rank))
                ->busy(m_clickNode)
                ->then(this,
                       [=, this] {
                           m_member->rank = rank;
                           m_member->officalType = 0;
                           celebrate(step > 0);
                       })
                ->sendAndRelease();
        });
    }

    void expel() {
        if (isBarredByWar()) return;
        askText(lang(sharesInPurchase(m_member->uid) > 0 ? "171819" : "115041", m_member->name), [this] {
            saying(new AllianceKickMemberCommand(m_member->uid), lang("115187", m_member->name))->sendAndRelease();
            closeSelf();
        });
    }

    void handOver() {
        if (isBarredByWar()) return;
        askText(lang("115112", m_member->name), [this] {
            saying(new AllianceLeaderTransCommand(m_member->uid), lang("alliance_leads", m_member->name, ownAlliance().name))
                ->busy(m_clickNode)
                ->then(this,
                       [this] {
                           m_member->rank = kLeaderRank;
                           m_member->officalType = 0;
                           celebrate(true);
                       })
                ->sendAndRelease();
        });
    }

    void takeOver() {
        if (isBarredByWar()) return;
        const int price = priceOf(AllianceCost::takeOver);
        const bool isDeserted = m_member->secondsAway() >= kLeaderAwayLimit;
        CallFunc* yes = CallFunc::create(live([this, price] {
            if (player().gold < price) return void(YesNoDialog::gotoPayTips());
            saying(new AllianceLeaderReplaceCommand, lang("alliance_leads", player().name, ownAlliance().name))
                ->then(this, [this] { closeSelf(); })
                ->sendAndRelease();
        }));
        if (auto* box = YesNoDialog::showButtonAndGold(
                lang(isDeserted ? "115254" : "115252", written::count(price)), yes, lang("115251").c_str(), price))
            static_cast<ControlButton*>(box->getGuideNode("upOk"))->setEnabled(isDeserted);
    }

    void handCrown() {
        askText(lang("110017", m_member->name), [this] {
            askText(lang("110018", m_member->name),
                    [this] { (new KingdomKingChooseCommand(m_member->uid))->then(this, [this] { refresh(); })->sendAndRelease(); });
        });
    }

    void dismissFromPost() {
        using Process = AllianceProcessOfficalCommand;
        if (m_member->officalType)
            (new Process(m_member->allianceId, Process::kDismiss, m_member->officalType, m_member->uid))->sendAndRelease();
    }
    void onDelBtnClick() {
        dismissFromPost();
        closeSelf();
    }

    void appoint(int post) {
        // The button that dismisses lies over it.
        if (post == m_member->officalType) return;
        dismissFromPost();
        saying(new SetAllianceRankCommand(m_member->uid, kOfficerRank, post),
               lang("77000042", m_member->name, lang(alliancePost(post).nameKey)))
            ->sendAndRelease();
        closeSelf();
    }

    static constexpr int kSlotsInRow = 4;
    struct Slot {
        CCSafeObject<Node> node, icon;
        CCSafeObject<CCLabelVQ> title;
    };
    void bindLayout(const Layout& layout) override {
        BIND_MEMBERS(m_topNode, m_clickNode, m_icon, m_flagNode, m_rankUp, m_lingzhuBg, m_delBtn, m_parNode, m_nameTxt, onDelBtnClick);
        for (int number = 1; Slot & slot : m_slots) {
            slot = {memberOf<Node>(layout, "m_node{}", number),
                    memberOf<Node>(layout, "m_btnNode{}", number),
                    memberOf<CCLabelVQ>(layout, "m_nameText{}", number)};
            ++number;
        }
        for (int post = 1; post <= kPostCount; ++post) m_posts[post - 1] = memberOf<Node>(layout, "m_renming{}", post);
    }
    CCSafeObject<Node> m_topNode, m_clickNode, m_icon, m_flagNode, m_rankUp, m_lingzhuBg, m_delBtn, m_parNode;
    CCSafeObject<CCLabelVQ> m_nameTxt;
    std::array<Slot, 2 * kSlotsInRow> m_slots;
    std::array<CCSafeObject<Node>, kPostCount> m_posts;
    MemberRef m_member;
    Vec2 m_from;  // of his picture in the list
    bool m_onlyInvites = false, m_isInvited = false, m_hasFlownIn = false, m_isFadingOut = false;
    Timer m_fadeOut{this}, m_effects{this}, m_effectsEnd{this};
    Observers m_observers{this};
};

using Card = AllianceManagerFunView;
// clang-format off
const Card::Action Card::kMail      {"mail",      "115107", "allianceFunMail.png",    &Card::writeMail},
                   Card::kReinforce {"reinforce", "115151", "allianceYuanYun.png",    &Card::reinforce},
                   Card::kTrade     {"trade",     "115069", "alliances_trade.png",    &Card::trade},
                   Card::kMove      {"move",      "115285", "tile_pop_icon22.png",    &Card::inviteTeleport},
                   Card::kHandOver  {"handOver",  "115108", "allianceTranLeader.png", &Card::handOver},
                   Card::kTakeOver  {"takeOver",  "115251", "allianceTranLeader.png", &Card::takeOver},
                   Card::kPromote   {"promote",   "115109", "AllianceUpRank.png",     &Card::changeRank<1>},
                   Card::kDemote    {"demote",    "115110", "allianceDownRank.png",   &Card::changeRank<-1>},
                   Card::kExpel     {"expel",     "115111", "alliacne_kickOut.png",   &Card::expel},
                   Card::kAccept    {"accept",    "115044", "accpet_in_alliance.png", &Card::accept},
                   Card::kRefuse    {"refuse",    "115045", "alliance_refuse.png",    &Card::refuse},
                   Card::kCrown     {"crown",     "110016", "icon_216000.png",        &Card::handCrown},
                   Card::kInvite    {"invite",    "115178", "icon_person_invite.png", &Card::invite};
// clang-format on
}

PopupBaseView* openMemberCard(AllianceInfoMember* member, Vec2 from, bool onlyInvites) {
    return asDialog(AllianceManagerFunView::create(member, from, onlyInvites));
}

// The friends' gold mine: friends come to dig, and what they have dug is opened with a tap.
#include "Ext/CCSafeNotificationCenter.h"
#include "Ext/GUI/ParticleController.h"
#include "Ext/GUI/TipBubbles.h"
#include "Ext/GUI/TipsView.h"
#include "Ext/GUI/fireBorder.h"
#include "Ext/GUI/game/ParticleFireAni.h"
#include "Ext/GUI/touchTests.h"
#include "Ext/shorthands.h"
#include "Ext/utils/written.h"
#include "commands/core/smallCommands.h"
#include "commands/social/MineCommands.h"
#include "controller/social/FBUtilies.h"
#include "controller/social/SocialController.h"
#include "controller/social/linking.h"
#include "engine/scene/actions.h"
#include "engine/scene/clip.h"
#include "mineFriends.h"
#include "records/account/notices.h"
#include "records/data.h"
#include "records/social/notices.h"
#include "social.h"
#include "socialWindows.h"

// --- what a dig brought: a shower of coins, then the list

class FBOpenBoxAni : public CCAniNode, public LayoutView {
public:
    static FBOpenBoxAni* create(int multiple) { return make<FBOpenBoxAni>(multiple); }
    using CCAniNode::init;
    // 2, 5 and 10 have nodes of their own; any other number, 0 and 1 included, shows the plain
    // one. m_mutiNode is judged apart, by size: 5 shows the five and m_mutiNode, 2 shows the two
    // alone.
    bool init(int multiple) {
        if (!load("BaozangCoin")) return false;
        const std::pair<Node*, int> shown[] = {{m_twoNode, 2}, {m_fiveNode, 5}, {m_tenNode, 10}};
        const bool isPlain = std::ranges::none_of(shown, [&](auto& row) { return row.second == multiple; });
        for (auto& [node, number] : shown) node->setVisible(number == multiple);
        m_oneNode->setVisible(isPlain);
        m_mutiNode->setVisible(multiple > 4);
        return true;
    }
    void onEnter() override {
        CCAniNode::onEnter();
        // The shower takes itself off its parent when its animation ends, so whoever adds it need
        // not keep a pointer to it.
        play("Coin", [this] { removeFromParent(); });
    }

private:
    BIND_ALL(m_oneNode, m_twoNode, m_fiveNode, m_tenNode, m_mutiNode);
    CCSafeObject<Node> m_oneNode, m_twoNode, m_fiveNode, m_tenNode, m_mutiNode;
};

static std::string pictureOfMultiple(int multiple) { return fmt::format("scrifice_hint_{}.png", multiple); }

class BaoZangRewardView : public PopupBaseView {
public:
    static BaoZangRewardView* create(const Dictionary& won) { return make<BaoZangRewardView>(won); }
    using PopupBaseView::init;
    // Goods and gold are each optional, and a missing one leaves its part of the layout as loaded.
    // A multiple of 1 or less gets no picture.
    bool init(const Dictionary& won) {
        if (!load("BaoZangRewardView", {common(35)})) return false;
        closeOutside(m_clickArea);
        if (const Dictionary* item = won.getDictionary("goods")) {
            const int id = item->getInt("itemId"), count = item->getInt("add");
            m_reward2->setString(CCCommonUtils::getNameById(std::to_string(id)) + " " + written::times(count));
            ItemCell::in(m_icon2, Reward::item(id, count), 100);
        }
        if (const Dictionary* gold = won.getDictionary("gold")) {
            m_reward1->setString(gold->getString("add"));
            if (const int multiple = gold->getInt("multiple"); multiple > 1) icon(m_goldNode, pictureOfMultiple(multiple), 110);
        }
        return true;
    }
    void onThankClick() { closeSelf(); }

private:
    BIND_ALL(m_reward1, m_reward2, m_goldNode, m_icon2, m_clickArea, onThankClick);
    CCSafeObject<CCLabelVQ> m_reward1, m_reward2;
    CCSafeObject<Node> m_goldNode, m_icon2, m_clickArea;
};

PopupBaseView* openMineReward(const Dictionary& won) { return asDialog(BaoZangRewardView::create(won)); }

// --- the mine

class BaoZangView : public PopupBaseView {
public:
    static BaoZangView* create() { return make<BaoZangView>(); }
    bool init() override {
        settings().setStringForKey("installFriendsInfo", "");  // asked anew
        if (!load("BaozangView", {common(35)})) return false;
        for (Node* place : {m_fireNode1.get(), m_fireNode2.get()}) place->addChild(ParticleFireAni::create());
        m_friends.make(m_friendNode, [this] { onCallHelpClick(); });
        // A call made before the friends are known waits here: sendCall gives up while there is no
        // answer, and is tried again when one comes.
        m_friends.onAnswered = [this] { sendCall(); };
        TapArea::over(m_clickRewardArea, [this] { onBoxTapped(); });
        m_observers.onAny(notice::networkFriendsToInvite, [this](Ref* posted) { m_invitable = invitableFriends(posted); });
        m_observers.on(notice::networkIdsCame, [this] { compareAccount(); });
        m_observers.on(notice::accountLinked, [this] { confirm(); });
        m_observers.on({notice::networkPostSent, "MFBAskForHelpResult"}, [this] { tellSent(); });
        // Perhaps as somebody else: the network says who it is.
        if (isSignedInToMine()) {
            constexpr float kLongest = 15;
            // Set before the request, because compareAccount ignores ids that come while no
            // comparison is on. If none come within 15 seconds, endComparing clears the flag, the
            // login button appears, and a later answer is dropped.
            m_isComparing = true;
            m_busy.show(m_mineNode);
            m_patience.once(kLongest, [this] { endComparing(); });
            FBUtilies::requestForMeInfo();
        }
        return true;
    }
    void onShown() override {
        setTitleName(lang("107050"));
        // An account confirmed before the window is shown has its friends asked for here; one
        // confirmed later has them asked for by confirm.
        if (m_isConfirmed) m_friends.ask();
        refresh();
        m_tick.every(1, [this] { refresh(); });
    }
    void onExit() override {
        data().supportViewOpened = false;
        PopupBaseView::onExit();
    }

    void onLoginClick() {
        linkOutsideAccount(this, [this] { confirm(); });
    }
    // The picker offers both those who can be invited and the friends already known; with nobody
    // to offer, a post without chosen friends is made instead. The call inside the game is a
    // separate matter, and goes out just when the mine is neither resting nor full.
    void onCallHelpClick() {
        std::vector<OutsideFriend> people = m_invitable;
        for (const FBFriendInfo& each : m_friends.known()) people.push_back({each.id, each.name, each.picture});
        data().supportViewOpened = true;
        if (people.empty()) FBUtilies::postFBSelectedFriendList({}, lang("107077"), "0");
        else openFriendPicker(people, kCallsForHelp);
        const SocialController& mine = friendsMine();
        const bool needsHelp = mine.restLeft() == 0 && !mine.isFull();
        // The order of the test matters: m_hasCalled is set only if help is needed, so a tap
        // during the rest does not use up the one call this window has.
        if (needsHelp && !std::exchange(m_hasCalled, true)) sendCall();
    }
    void onRecordClick() { openMineRecords(); }
    void onFBInfoBtnClick() { openDialog(TipsView::create(lang("107014"))); }
    void onLevelClick() {
        const SocialController& mine = friendsMine();
        openDialog(TipsView::create(lang("107055") + "\n" + lang("107006", written::count(mine.exp), written::count(mine.xml_exp))));
    }
    void onHelpClick();

private:
    BIND_ALL(m_friendNode, m_mineNode, m_fireNode1, m_fireNode2, m_boxNode, m_boxOpen, m_boxClose, m_boxEffectNode, m_clickRewardArea,
             m_btnLv, m_helpTipNode, m_helpDesc, m_lockNode, m_timeTxt, m_progress, m_lvTxt, m_fbLoginNode, m_loginBtnTxt, m_btnCallHelp,
             m_btnRecord, m_buttomNode, m_introNode, onLoginClick, onCallHelpClick, onRecordClick, onFBInfoBtnClick, onLevelClick,
             onHelpClick);

    // --- whose account it is

    void compareAccount() {
        if (!m_isComparing) return;
        endComparing();
        if (settings().getStringForKey("FB_request_user_id") == linkedOutsideId()) confirm();
        else refuseOtherAccount();
        refresh();
    }
    // Reached from the answer and from the end of the patience alike, so it stops the timer too;
    // otherwise the timer would fire after the answer.
    void endComparing() {
        m_isComparing = false;
        m_patience.stop();
        m_busy.hide();
        refresh();
    }
    // Both the login's own callback and the notice of a linked account lead here, as does a
    // matching id. The exchange lets the first one through, so friends are asked for and invited
    // once.
    void confirm() {
        if (std::exchange(m_isConfirmed, true)) return;
        m_friends.ask();
        FBUtilies::inviteFriends();
        refresh();
    }

    // --- calling. Those who play hear of it in the game too, once for each window, as soon as it is known who they are.

    void sendCall() {
        if (!m_hasCalled || m_callWasSent || !m_friends.isAnswered()) return;
        std::vector<std::string> uids, servers;
        for (const FBFriendInfo& each : m_friends.known())
            if (!each.gUid.empty()) {
                uids.push_back(each.gUid);
                servers.push_back(std::to_string(each.server));
            }
        // Marked before sending, so that another answer about friends does not send the call
        // twice. A failure clears both flags, and the next tap on the button can call again.
        m_callWasSent = true;
        (new FBMineCallHelpCommand(joined(uids, "|"), joined(servers, "|"), linkedOutsideName()))
            ->orElse(this, [this] { m_callWasSent = m_hasCalled = false; })
            ->sendAndRelease();
    }
    void tellSent() {
        constexpr int kSharedForHelp = 17;
        CCCommonUtils::flyHint("", "", lang("107081"), 1);
        (new DataRecordCommand(kSharedForHelp, nullptr, nullptr))->sendAndRelease();
    }

    // --- what is shown

    void refresh() {
        // The tick comes each second and would set the chest open or closed by the mine's record
        // in the middle of the show. listWon clears the flag and refreshes when the show is over.
        if (m_isOpening) return;  // the chest's show
        const SocialController& mine = friendsMine();
        // Once confirmed, the mine is in one of three states: resting, waiting for friends, or
        // full. Rest comes before full, so a mine with time left on its countdown is not shown
        // open, whatever its number of miners.
        const bool isReady = m_isConfirmed && isSignedInToMine(), rests = mine.restLeft() > 0, isFull = isReady && !rests && mine.isFull();
        m_fbLoginNode->setVisible(!isReady && !m_isComparing);
        m_loginBtnTxt->setString(lang(linkedOutsideId().empty() ? "105287" : "107001"));
        m_lockNode->setVisible(isReady && rests);
        m_timeTxt->setString(written::countdown(mine.restLeft()));
        m_helpTipNode->setVisible(isReady && !rests);
        // The miners still missing: with 3 of 5 come it says 2, and never less than 0 if more came
        // than were needed.
        m_helpDesc->setString(isFull ? lang("107058") : lang("107056", std::max(0, mine.xml_miner - mine.miner)));
        m_boxOpen->setVisible(isFull);
        m_boxClose->setVisible(!isFull);
        m_btnCallHelp->setVisible(isReady && !rests && !isFull);
        m_btnRecord->setVisible(isReady);
        CCCommonUtils::setButtonTitle(m_btnLv, lang("107005", mine.shownLevel()));
        // One bar serves two measures: experience during the rest, miners otherwise. The label
        // below switches by the same test, so change them together. Miners are capped there: 7 of
        // 5 reads 5/5.
        const float share = rests ? mine.expShare() : mine.minerShare();
        m_progress->setScaleX(share);
        m_lvTxt->setString(rests ? lang("107006", written::count(mine.exp), written::count(mine.xml_exp))
                                 : fmt::format("{}/{}", std::min(mine.miner, mine.xml_miner), mine.xml_miner));
    }

    // --- the chest

    void onBoxTapped() {
        if (m_isOpening || m_pause.isRunning()) return;
        constexpr float kPauseAfterDig = 4, kPause = 1;
        const SocialController& mine = friendsMine();
        m_boxNode->stopAllActions();
        if (!mine.isFull() || mine.restLeft() > 0) {
            // Both are shaken without asking which is visible, so the eye is drawn to whichever
            // stands there: the login or the count of missing friends.
            for (Node* word : {m_fbLoginNode.get(), m_helpTipNode.get()}) word->runAction(CCShake::createWithStrength(0.7f, 15, 6));
            m_boxNode->runAction(CCShake::createWithStrength(0.7f, 18, 15));
            return m_pause.once(kPause, [] {});
        }
        // Started before the command, so a second tap cannot send another dig while the first is
        // on its way. When the reply comes, showWon ends the pause and m_isOpening does the
        // refusing.
        m_pause.once(kPauseAfterDig, [] {});
        m_boxNode->runAction(CCShake::createWithStrength(0.4f, 16, 13));
        (new FBMineDigCommand)
            ->busy(m_clickRewardArea)
            ->then(this, [this](const Dictionary& won) { showWon(won); })
            ->orElse(this, [this] { refresh(); })
            ->sendAndRelease();
    }

    void showWon(const Dictionary& won) {
        m_pause.stop();
        // A copy, since the list opens more than a second after this call and the reply is lent by
        // reference. The member keeps it alive past the autorelease.
        m_won = autoreleased(new Dictionary(won));
        const Dictionary* gold = won.getDictionary("gold");
        // Without gold the multiple is 0, which takes the plain way below.
        const int multiple = gold ? gold->getInt("multiple") : 0;
        m_isOpening = true;
        m_boxClose->setVisible(false);
        m_boxOpen->setVisible(true);
        m_helpTipNode->setVisible(false);
        m_boxNode->stopAllActions();
        // The three steps last 0.07 + 0.08 + 0.05 = 0.2 seconds, just as long as kFirst, so what
        // follows starts when the chest is back to its size.
        m_boxNode->runAction(
            Sequence::create(ScaleTo::create(0.07f, 1, 1.5f), ScaleTo::create(0.08f, 1, 0.8f), ScaleTo::create(0.05f, 1, 1)));
        FBOpenBoxAni* coins = FBOpenBoxAni::create(multiple);
        // The coins become a child of the window and not of the effect node, so the node's place
        // is carried over through world coordinates.
        coins->setPosition(convertToNodeSpace(m_boxEffectNode->convertToWorldSpace({})));
        addChild(coins, 6);
        constexpr float kFirst = 0.2f, kPlain = 1.2f;
        // The steps of the show share one timer, each setting the next. A plain win is listed
        // after 0.2 + 1.2 = 1.4 seconds, a multiple after 0.2 + 0.7 + 1.5 = 2.4.
        m_show.once(kFirst, [this, multiple] {
            if (multiple < 2) m_show.once(kPlain, [this] { listWon(); });
            else showMultiple(multiple);
        });
    }

    void showMultiple(int multiple) {
        constexpr float kGrowing = 0.7f, kSparks = 1.5f;
        Sprite* number = CCLoadSprite::createSprite(pictureOfMultiple(multiple).c_str());
        // The number starts at 15 times its size and falls to 1.4 within kGrowing; the sparks are
        // timed for that landing. Its whole sequence takes 2.13 seconds and the list comes after
        // 2.2, so the number has removed itself by then. Keep that order when changing a duration.
        number->setScale(15);
        m_boxEffectNode->addChild(number);
        number->runAction(Sequence::create(ScaleTo::create(kGrowing, 1, 1.4f),
                                           ScaleTo::create(0.07f, 1, 0.8f),
                                           ScaleTo::create(0.06f, 1, 1.3f),
                                           ScaleTo::create(0.15f, 1, 0.7f),
                                           ScaleTo::create(0.15f, 1, 1),
                                           DelayTime::create(0.5f),
                                           FadeOut::create(0.5f),
                                           RemoveSelf::create()));
        m_show.once(kGrowing, [this, multiple] {
            ParticleController::burst(m_boxEffectNode, "ScienceOut_", 8);
            if (multiple == 10)
                for (const char* name : {"LevelUp_1", "LevelUp_3"})
                    if (Node* sparks = ParticleController::createParticle(name, {}, 0, nullptr, true)) m_boxEffectNode->addChild(sparks);
            m_show.once(kSparks, [this] { listWon(); });
        });
    }

    void listWon() {
        constexpr float kBeforeRest = 2.4f;
        openMineReward(*m_won);
        // The page is held as it is for 2.4 seconds behind the list. Until then m_isOpening also
        // refuses taps on the chest.
        m_show.once(kBeforeRest, [this] {
            m_isOpening = false;
            refresh();
        });
    }

    CCSafeObject<Node> m_friendNode, m_mineNode, m_fireNode1, m_fireNode2, m_boxNode, m_boxOpen, m_boxClose, m_boxEffectNode,
        m_clickRewardArea, m_helpTipNode, m_lockNode, m_fbLoginNode, m_buttomNode, m_introNode, m_progress;
    CCSafeObject<ControlButton> m_btnLv, m_btnCallHelp, m_btnRecord;
    CCSafeObject<CCLabelVQ> m_helpDesc, m_timeTxt, m_lvTxt, m_loginBtnTxt;
    CCSafeObject<Dictionary> m_won;
    std::vector<OutsideFriend> m_invitable;
    bool m_isConfirmed = false, m_isComparing = false, m_isOpening = false, m_hasCalled = false, m_callWasSent = false;
    MineFriends m_friends{this};
    Busy m_busy;
    Timer m_tick{this}, m_pause{this}, m_show{this}, m_patience{this}, m_endHelp{this};
    Observers m_observers{this};
};

// --- the help: all is dark but what the bubbles speak of. A tap anywhere ends it.

void BaoZangView::onHelpClick() {
    // Whatever hangs in m_introNode is the help, so its children tell whether it is open, and a
    // second click closes it.
    if (m_introNode->getChildrenCount() > 0) return m_introNode->removeAllChildren();
    struct Hint {
        Node* about;
        const char* key;
        Vec2 place;  // of the bubble's arrow, from the middle of what it speaks of
        int side;
    };
    // With the login showing, the help speaks of the login alone; otherwise of the friends, the
    // lower part and the bar. For the bar its parent is framed, because the bar itself is scaled
    // with the share.
    std::vector<Hint> hints = {{m_fbLoginNode, "107082", {0, 90}, kTipAbove}};
    if (!m_fbLoginNode->isVisible())
        hints = {{m_friendNode, "107085", {0, -84}, kTipBelow},
                 {m_buttomNode, "107084", {0, 44}, kTipAbove},
                 {m_progress->getParent(), "107086", {0, 24}, kTipAbove}};
    Node* holes = Node::create();
    const Size size = m_introNode->getContentSize();
    for (const Hint& hint : hints) {
        const Size area = hint.about->getContentSize();
        // Each node may have a parent of its own, so its lower left corner goes through world
        // coordinates into those of m_introNode, where holes, frames and bubbles are all placed.
        const Vec2 corner = m_introNode->convertToNodeSpace(hint.about->convertToWorldSpace({}));
        holes->addChild(DrawPolygon::create({corner, corner + Vec2(area.width, 0), corner + Vec2(area), corner + Vec2(0, area.height)}));
    }
    StencilNode* dark = StencilNode::create(holes);
    // Inverted, the stencil lets the dark layer be drawn everywhere except inside the polygons.
    dark->setInverted(true);
    dark->addChild(LayerColor::create({0, 0, 0, 180}, size.width, size.height));
    m_introNode->addChild(dark);
    for (const Hint& hint : hints) {
        const Size area = hint.about->getContentSize();
        const Vec2 corner = m_introNode->convertToNodeSpace(hint.about->convertToWorldSpace({}));
        Node* frame = Node::create();
        frame->setContentSize(area);
        frame->setPosition(corner);
        m_introNode->addChild(frame, 1);
        fireBorder(frame);
        AllianceIntroTip* tip = AllianceIntroTip::createAutoAdjust(hint.side, lang(hint.key), 420);
        // From the corner to the middle, then by the hint's own distance: a node of 100 by 40 at
        // (200, 300) with place (0, 44) puts the bubble at (250, 364).
        tip->setPosition(corner + Vec2(area) / 2 + hint.place);
        m_introNode->addChild(tip, 2);
    }
    CCModelLayerColor* cover = CCModelLayerColor::create();
    cover->setOpacity(0);
    // The cover is itself one of the children to be removed. The timer of 0 puts that off until
    // the touch has been handled, so the cover is not destroyed while its own function runs.
    cover->setTouchFunction([this](Touch*) { m_endHelp.once(0, [this] { m_introNode->removeAllChildren(); }); });
    m_introNode->addChild(cover, -1);
}

PopupBaseView* openFriendsMine() { return asPanel(BaoZangView::create()); }

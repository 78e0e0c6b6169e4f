// The mine's other windows: who has helped, the older entry with the gold for linking an account, and the workers.
#include "Ext/CCSafeNotificationCenter.h"
#include "Ext/GUI/ParticleController.h"
#include "Ext/GUI/TipsView.h"
#include "Ext/shorthands.h"
#include "Ext/utils/timeUtils.h"
#include "Ext/utils/written.h"
#include "commands/social/MineCommands.h"
#include "controller/social/FBUtilies.h"
#include "controller/social/SocialController.h"
#include "controller/social/linking.h"
#include "controller/social/sharing.h"
#include "engine/base/convert.h"
#include "engine/base/random.h"
#include "engine/scene/actions.h"
#include "mineFriends.h"
#include "records/account/notices.h"
#include "records/data.h"
#include "socialWindows.h"

// --- who has helped

class FBHelpRecordCell : public LayoutCell<FBHelpRecordCell> {
public:
    bool init() override { return load("FBHelpRecordCell"); }
    void setData(const CCSafeObject<Dictionary>& record) {
        // The record counts in milliseconds: 1700000000999 becomes 1700000000 whole seconds. The
        // label then shows how long ago that was, not the hour itself.
        const double time = data().changeTime(std::trunc(record->getDouble("time") / 1000));
        m_descTxt->setString(lang("107064", record->getString("name")));
        m_timeTxt->setString(CCCommonUtils::getLanguageFormatTime(data().getWorldTime() - time));
    }

private:
    BIND_ALL(m_descTxt, m_timeTxt);
    CCSafeObject<CCLabelVQTTF> m_descTxt;
    CCSafeObject<CCLabelVQ> m_timeTxt;
};

class FBHelpRecordView : public PopupBaseView {
public:
    static FBHelpRecordView* create() { return make<FBHelpRecordView>(); }
    bool init() override {
        if (!load("FBHelpRecordView")) return false;
        closeOutside(m_viewBg);
        m_list.make(m_infoList, {m_infoList->getContentSize().width, 45}, nullptr, {.empty = "107066", .plate = m_viewBg});
        (new MineHelpInfoCommand)
            ->fills(m_list)
            ->then(this,
                   [this](const Dictionary& params) {
                       std::vector<CCSafeObject<Dictionary>> records;
                       // Each record goes into a CCSafeObject, the type that setData of the cell
                       // expects, and not as a bare pointer into the reply.
                       eachDictionary(params.getArray("result"), [&](Dictionary& record) { records.emplace_back(&record); });
                       m_list.show(records);
                   })
            ->sendAndRelease();
        return true;
    }

private:
    BIND_ALL(m_infoList, m_viewBg);
    CCSafeObject<Node> m_infoList, m_viewBg;
    ListOf<FBHelpRecordCell> m_list;
};

PopupBaseView* openMineRecords() { return asDialog(FBHelpRecordView::create()); }

// --- the older entry

class FacebookCollectView : public PopupBaseView {
public:
    static FacebookCollectView* create() { return make<FacebookCollectView>(); }
    bool init() override {
        if (!load("FacebookCollectView", {common(35)})) return false;
        constexpr int kReward = 1;  // of the four numbers of "goldmine_fb"
        // The list must hold at least two numbers here, as index 1 is read without a check.
        m_rewardTxt->setString(written::count(data().goldmineFb[kReward]));
        // The account may be linked while the window is open; the buttons then change without a
        // new opening.
        m_observers.on(notice::accountLinked, [this] { refresh(); });
        return true;
    }
    void onShown() override {
        setTitleName(lang("107050"));
        refresh();
    }
    void onExit() override {
        data().supportViewOpened = false;
        PopupBaseView::onExit();
    }
    void onFacebookClick() {
        // A player who linked an account may have had his gold already, and then goes straight to
        // the workers. Otherwise the window stays, and refresh puts the collect button in place of
        // the login.
        linkOutsideAccount(this, [this] { friendsMine().goldReward ? goOn() : refresh(); });
    }
    void onCollectClick() {
        (new FBGetGlodMineCommand)->busy(m_collectBtn)->then(this, [this] { goOn(); })->sendAndRelease();
    }

private:
    BIND_ALL(m_descTxt, m_rewardTxt, m_loginBtn, m_collectBtn, m_goldNode, onFacebookClick, onCollectClick);
    void refresh() {
        // Three states come of these two: not linked, linked with the gold still waiting, and
        // linked with the gold taken. Not linked is tested first, so its text wins even if the
        // gold was taken before.
        const bool isLinked = !linkedOutsideId().empty(), isTaken = friendsMine().goldReward != 0;
        m_loginBtn->setVisible(!isLinked);
        // Later it only leads to the workers.
        m_collectBtn->setVisible(isLinked);
        m_goldNode->setVisible(!isTaken);
        m_descTxt->setString(lang(!isLinked ? "107002" : isTaken ? "107003" : "107051"));
    }
    // Reached from both buttons: after collecting, and after linking when the gold was taken
    // earlier. The old window closes before the next one opens.
    void goOn() {
        closeSelf();
        openMineWorkers();
    }

    CCSafeObject<CCLabelVQ> m_descTxt, m_rewardTxt;
    CCSafeObject<ControlButton> m_loginBtn, m_collectBtn;
    CCSafeObject<Node> m_goldNode;
    Observers m_observers{this};
};

PopupBaseView* openMineEntry() { return asPanel(FacebookCollectView::create()); }

// --- the workers

struct Worker {
    std::string name, picture;  // without a name: an empty place
};

class FBWorkderCell : public LayoutCell<FBWorkderCell> {
public:
    bool init() override { return load("FBWorkerCell"); }
    void setData(const Worker& worker) {
        // An empty name passes through cutName unchanged, without dots.
        m_nameTxt->setString(cutName(worker.name, 5));
        // The name decides and not the picture: a worker whose picture has no address gets an
        // empty holder, not the sign of a free place.
        if (worker.name.empty()) icon(m_head, "icon_facebook_jiahao.png", 52);
        else showOutsidePicture(m_head, worker.picture, 56);
    }

private:
    BIND_ALL(m_head, m_nameTxt);
    CCSafeObject<Node> m_head;
    CCSafeObject<CCLabelVQ> m_nameTxt;
};

// The mine itself, drawn from friendsMine(). Orders go to the server, and each reply ends in
// refresh, which compares the new state with m_digs and m_marked and starts an animation or builds
// the markers only where something changed. The same refresh runs each second for the countdowns,
// so it must stay cheap and must not send a request of its own except through a change of shift.
// m_own holds the player's own places, which come only with a reply to askForWorkers.
class FacebookMineView : public PopupBaseView {
public:
    static FacebookMineView* create() { return make<FacebookMineView>(); }
    bool init() override {
        if (!load("FacebookMineView", {common(15), common(35)})) return false;
        // Must stand before the ask in onShown, because make registers the observer that takes the
        // network's answer.
        m_friends.make(m_friendNode, [this] { onCallHelpClick(); });
        m_workers.make(m_workerNode, {70, m_workerNode->getContentSize().height}, nullptr, {.horizontal = true});
        TapArea::over(m_dialogNode, [] { openDialog(TipsView::create(lang("107020"))); });
        m_dialogNode->setVisible(false);
        // Matches m_digs, which starts as false. If the mine is already digging, the first refresh
        // sees the difference and wakes it.
        play("Sleep");
        return true;
    }
    void onShown() override {
        setTitleName(lang("107000"));
        m_friends.ask();
        refresh();
        m_tick.every(1, [this] { tick(); });
    }
    void onExit() override {
        data().supportViewOpened = false;
        PopupBaseView::onExit();
    }

    void onBtnSendClick() {
        const SocialController& mine = friendsMine();
        // One button, two orders: a full mine that isn't digging is sent to dig. Otherwise the
        // player goes in himself, if his own rest is over. While he rests, a press does nothing.
        if (mine.isFull() && mine.restLeft() == 0)
            (new FBMineDigCommand)
                ->busy(m_btnSend)
                ->then(this,
                       [this](const Dictionary& won) {
                           // The reward window opens first; refresh then shows the mine behind it
                           // at work.
                           openMineReward(won);
                           refresh();
                       })
                ->orElse(this, [this] { refresh(); })
                ->sendAndRelease();
        else if (mine.ownRestLeft() == 0) askForWorkers(true);
    }
    void onLVInfoBtnClick() { openDialog(TipsView::create(lang("107007"))); }
    void onFBInfoBtnClick() { openDialog(TipsView::create(lang("107014"))); }
    void onRecordClick() { openMineRecords(); }
    void onCallHelpClick() { sharing::publish("call_for_help", linkedOutsideName(), 0); }

private:
    BIND_ALL(m_lvTxt, m_workerNum, m_timeTxt, m_btnTime, m_btnSendTxt, m_btnSend, m_friendNode, m_workerNode, m_progress, m_dialogTxt,
             m_gouGlod, m_goldGouLine, m_btnNode, m_dialogNode, m_frieNode, m_goldTxt, m_smokingNode, m_mineNode, onBtnSendClick,
             onLVInfoBtnClick, onFBInfoBtnClick, onCallHelpClick, onRecordClick);

    // The request is the same in both cases; goesHimself only decides whether a burst greets the
    // new worker. changeShift passes false, because nobody has pressed then.
    void askForWorkers(bool goesHimself) {
        (new FBSendWorkerCommand)
            ->busy(m_btnSend)
            ->then(this,
                   [this, goesHimself](const Dictionary& params) {
                       // Without "helpInfo" in the reply the former list stays.
                       if (params.has("helpInfo")) readWorkers(params.getString("helpInfo"));
                       refresh();
                       // refresh must come first, as it brings m_marked up to date. With 3 markers
                       // the burst lies at 37 * 2 = 74, just where the last one stands.
                       if (goesHimself) ParticleController::burst(m_mineNode, "Appear_", 4, {kMarker * float(m_marked - 1), 0});
                   })
            ->sendAndRelease();
    }

    // "0|0": only the player himself is listed.
    void readWorkers(const std::string& helpers) {
        // From "0|55|0" come two workers, both with the player's name and picture; the middle
        // entry is passed over.
        m_own.clear();
        for (std::string_view each : splitText(helpers, "|"))
            if (each == "0") m_own.push_back({linkedOutsideName(), outsidePicture(linkedOutsideId())});
    }

    void refresh() {
        const SocialController& mine = friendsMine();
        // Time left means that the mine is at work. Button, workers and markers are then hidden,
        // and the countdown takes their place.
        const bool digs = mine.restLeft() > 0;
        m_lvTxt->setString(lang("107005", mine.shownLevel()));
        m_goldTxt->setString(lang("107010", mine.xml_gold));
        m_workerNum->setString(digs ? "" : lang("107008", mine.miner, mine.xml_miner));
        m_progress->setScaleX(mine.expShare());
        m_btnNode->setVisible(!digs);
        m_timeTxt->setString(digs ? lang("107017", written::countdown(mine.restLeft())) : "");
        // His own rest counts only while places are free; once the mine is full, the button offers
        // the digging at once.
        const bool rests = !mine.isFull() && mine.ownRestLeft() > 0;
        CCCommonUtils::setButtonTitle(m_btnSend, rests ? "" : lang(mine.isFull() ? "107016" : "107009"));
        m_btnTime->setString(rests ? written::countdown(mine.ownRestLeft()) : "");
        m_btnSendTxt->setString(rests ? lang("107015") : "");
        std::vector<Worker> workers = m_own;
        // Behind the workers stands one nameless entry, which the cell draws as a free place; a
        // full mine has none.
        if (!mine.isFull()) workers.push_back({});
        m_workers.show(workers);
        for (Node* place : {m_workerNode.get(), m_mineNode.get()}) place->setVisible(!digs);
        // The smallest of the three, but not below 0: 3 miners of 8 give 3 markers, 12 of 15 give
        // 10.
        const int marked = std::max(0, std::min({mine.miner, mine.xml_miner, kMostMarked}));
        // The exchange stores the new number and tells whether it differs. Without this the
        // markers would be built anew each second.
        if (std::exchange(m_marked, marked) != marked) markMiners();
        moveHook(mine.minerShare());
        if (digs != m_digs) changeShift(digs);
    }

    // Joined by lines, of which the last leads on.
    void markMiners() {
        // Three markers stand at 0, 37 and 74. Lines lie between them at 18.5 and 55.5, and the
        // last line at 111 leads on. Depth 0 puts the lines under the pictures. With no marker
        // nothing is drawn.
        m_mineNode->removeAllChildren();
        const auto add = [this](const char* picture, float x, int depth) {
            Sprite* sprite = CCLoadSprite::createSprite(picture);
            sprite->setPositionX(x);
            m_mineNode->addChild(sprite, depth);
        };
        for (int i = 0; i < m_marked; ++i) {
            const float x = kMarker * float(i);
            add("UI_facebook_picture_03.png", x, 1);
            if (i + 1 < m_marked) add("UI_facebook_line_02.png", x + kMarker / 2, 0);
            else add("UI_facebook_line_03.png", x + kMarker, 0);
        }
    }

    void changeShift(bool digs) {
        // Must be stored first: the reply to askForWorkers calls refresh, which would otherwise
        // see the same change again.
        m_digs = digs;
        play(digs ? "WakeUp" : "Sleep");
        m_frieNode->removeAllChildren();
        if (digs) {
            // The particle may be missing, hence the check before it is added.
            if (Node* fire = ParticleController::createParticle("FlagFire_3")) m_frieNode->addChild(fire);
        } else askForWorkers(false);  // a new day in the mine
    }

    // The more workers, the higher the gold hangs.
    void moveHook(float share) {
        constexpr float kRope = 170, kShortest = 40, kSeconds = 0.8f;
        // A share of 0 gives a length of 210, 0.5 gives 125 and 1 gives 40.
        const float length = kShortest + kRope * (1 - share);
        // refresh calls this again and again; without the stop, old and new movements would pull
        // at the same nodes.
        m_goldGouLine->stopAllActions();
        m_gouGlod->stopAllActions();
        m_goldGouLine->runAction(ScaleTo::create(kSeconds, 1, length / m_goldGouLine->getContentSize().height));
        m_gouGlod->runAction(MoveTo::create(kSeconds, {m_gouGlod->getPositionX(), m_goldGouLine->getPositionY() - length}));
    }

    void tick() {
        constexpr int kSpeaks = 5, kSilent = 60, kBreathes = 4;
        // Compared before it is lowered, so a value of 5 lets five ticks pass and the sixth turns
        // the bubble on or off. It is then silent far longer than it speaks.
        if (m_bubble-- <= 0) {
            const bool speaks = !m_dialogNode->isVisible();
            m_dialogNode->setVisible(speaks);
            if (speaks) m_dialogTxt->setString(lang(pickLine()));
            m_bubble = speaks ? kSpeaks : kSilent;
        }
        // m_breath rises only while the mine sleeps, since the test of m_digs comes first. Each
        // fourth such tick replaces the last breath with a new one.
        if (!m_digs && ++m_breath % kBreathes == 0) {
            m_smokingNode->removeAllChildren();
            if (Node* breath = ParticleController::createParticle("Breath")) {
                breath->setScale(180);
                m_smokingNode->addChild(breath);
            }
        }
        refresh();
    }

    std::string pickLine() const {
        // Digging is asked first and wins over a full mine; the third set is for a mine that still
        // waits for workers.
        const std::vector<const char*> lines = m_digs                   ? std::vector{"107026", "107027"}
                                               : friendsMine().isFull() ? std::vector{"107024", "107025"}
                                                                        : std::vector{"107021", "107022", "107023"};
        return lines[size_t(randomInt(0, int(lines.size()) - 1))];
    }

    CCSafeObject<CCLabelVQ> m_lvTxt, m_workerNum, m_timeTxt, m_btnTime, m_btnSendTxt, m_dialogTxt, m_goldTxt;
    CCSafeObject<ControlButton> m_btnSend;
    CCSafeObject<Node> m_friendNode, m_workerNode, m_progress, m_gouGlod, m_goldGouLine, m_btnNode, m_dialogNode, m_frieNode, m_smokingNode,
        m_mineNode;
    static constexpr float kMarker = 37;
    static constexpr int kMostMarked = 10;  // for which there is room
    std::vector<Worker> m_own;
    bool m_digs = false;
    // With m_marked at 0 the first refresh draws the markers as soon as there is one miner.
    int m_bubble = 5, m_breath = 0, m_marked = 0;
    MineFriends m_friends{this};
    ListOf<FBWorkderCell> m_workers;
    Timer m_tick{this};
};

PopupBaseView* openMineWorkers() { return asPanel(FacebookMineView::create()); }

// The alliance's sciences by tiers, and the window in which a member gives for one of them.
#include "Ext/GUI/ParticleController.h"
#include "Ext/GUI/PopupViewController.h"
#include "Ext/GUI/touchTests.h"
#include "Ext/GUI/uiHooks.h"
#include "Ext/utils/written.h"
#include "engine/scene/actions.h"
#include "records/alliance/notices.h"
#include "records/alliance/scienceRules.h"
#include "records/data.h"
#include "servicesKit.h"
#include "view/store/store.h"

namespace {

AllianceScienceInfo& scienceOf(int id) { return allianceState().sciences.at(id); }
void showTextLeft(Label* label, int seconds) { label->setString(written::countdown(seconds)); }

struct Tier {
    int floor = 0, points = 0;  // the levels of all sciences that open it
    bool isOpen = false, isLocked = true;
    std::vector<int> sciences = {};
};

class AllScienceBigCell : public LayoutCell<AllScienceBigCell> {
public:
    bool init() override { return load("AllScienceTCell"); }
    void setData(const Tier& tier) {
        setName(fmt::format("tier:{}", tier.floor));
        m_floorLabel->setString(CC_ITOA(tier.floor));
        m_titleLabel->setString(tier.isLocked ? lang("115162", allianceState().scienceLevels(), tier.points) : "");
        m_jiantouSpr->setRotation(tier.isOpen ? 0 : -90);
    }

private:
    BIND_ALL(m_floorLabel, m_titleLabel, m_jiantouSpr);
    CCSafeObject<CCLabelVQ> m_floorLabel, m_titleLabel;
    CCSafeObject<Node> m_jiantouSpr;
};

class AllScienceCell : public LayoutCell<AllScienceCell> {
public:
    bool init() override { return load("AllScienceCell"); }
    void setData(int id, bool isLocked, int place) {
        const AllianceScienceInfo& science = scienceOf(id);
        setName(fmt::format("science:{}", id));
        m_id = id;
        m_place = place;
        m_colorBG->setVisible(place % 2 == 0);
        m_nameLabel->setString(lang(science.name));
        m_desLabel->setString(lang(science.description));
        m_lvLabel->setString(lang("102272", science.level));
        m_lvNode->setPositionX(m_nameLabel->getPositionX() + m_nameLabel->getContentSize().width * m_nameLabel->getScaleX() + 20);
        Sprite* picture = icon(m_iconNode, science.icon + ".png", 70);
        CCCommonUtils::setSpriteGray(picture, isLocked);

        const bool isResearched = science.isResearched();
        m_master->setVisible(science.isAtTop());
        m_timeBarNode->setVisible(isResearched);
        for (Node* part : std::initializer_list<Node*>{m_desLabel, m_lvNode, m_nameLabel}) part->setVisible(!isResearched);
        m_starNode->removeAllChildren();
        m_starNode->setVisible(!science.isAtTop() && !isResearched);
        CCStarBar* stars = CCStarBar::createStarBar(science.donate, false);
        m_starNode->addChild(stars);
        if (!isLocked) stars->setProgress(science.star, science.currentPro, science.isPaid());
        m_yesTouchNode->setVisible(!isLocked && !isResearched && !science.isAtTop() && science.isPaid() &&
                                   AllianceManager::mayI(ALLIANCE_SCIENCE));
        m_yesTouchNode->stopAllActions();
        m_yesTouchNode->setScale(1);
        m_timeLeft.stop();
        if (!isResearched) return;
        m_curLvLabel->setString(lang("102272", science.level));
        m_nextLvLabel->setString(lang("102272", science.level + 1));
        const float whole = std::max(1, science.finishTime - science.startTime);
        m_timeLeft.start(
            [this, whole](int left) {
                showTextLeft(m_timeLabel, left);
                m_clipBarNode->setScaleX(std::min(1.f, left / whole));
            },
            science.finishTime);
    }

    // Its research has just begun.
    void showStart() {
        if (!m_timeBarNode->isVisible()) return;
        m_timeBarNode->setOpacity(0);
        m_timeBarNode->runAction(Sequence::create(DelayTime::create(0.3f), FadeIn::create(0.2f)));
    }

private:
    void onResearchClick() {
        if (allianceState().researchedScience()) return flyHintOf(lang("115807"));
        for (const char* name : {"UIGlow_1", "UIGlow_2"})
            if (Node* glow = ParticleController::createParticle(name, m_yesTouchNode->getPosition())) addChild(glow, 99);
        m_yesTouchNode->runAction(Sequence::create(ScaleTo::create(0.2f, 0.1f), Hide::create()));
        popups().restUnderFinger();  // the row opens a window
        (new AllScienceResearchCommand(m_id))
            ->orElse(this,
                     [this, id = m_id] {
                         if (id == m_id) setData(m_id, false, m_place);
                     })
            ->sendAndRelease();
    }

    BIND_ALL(m_nameLabel, m_desLabel, m_lvLabel, m_curLvLabel, m_nextLvLabel, m_timeLabel, m_iconNode, m_lvNode, m_starNode, m_master,
             m_timeBarNode, m_clipBarNode, m_yesTouchNode, m_colorBG, onResearchClick);
    CCSafeObject<CCLabelVQ> m_nameLabel, m_desLabel, m_lvLabel, m_curLvLabel, m_nextLvLabel, m_timeLabel;
    CCSafeObject<Node> m_iconNode, m_lvNode, m_starNode, m_master, m_timeBarNode, m_clipBarNode, m_yesTouchNode, m_colorBG;
    Countdown m_timeLeft{this};
    int m_id = 0, m_place = 0;
};

class AllianceScienceView : public PopupBaseView {
public:
    static AllianceScienceView* create() { return make<AllianceScienceView>(); }
    bool init() override {
        if (!load("AllianceScienceView", {common(20)})) return false;
        m_list.make(m_listNode, {608, 128}, [this](int row) { onRowTapped(m_rows[row]); });
        findTiers();
        m_observers.on(notice::allianceScienceChanged, [this](Integer* science) {
            showRows();
            const auto row = std::ranges::find(m_rows, science->getValue(), &Row::science);
            if (auto* cell = row == m_rows.end() ? nullptr : m_list.cellAt<AllScienceCell>(int(row - m_rows.begin()))) cell->showStart();
        });
        m_observers.on(notice::allianceSciencePoints, [this] { showPoints(); });
        m_observers.on(notice::allianceChanged, [this] { showRows(); });  // his rank, too
        return true;
    }
    void onShown() override {
        setTitleName(lang("115159"));
        showPoints();
        showRows();
    }
    void onExit() override {
        PopupBaseView::onExit();
        if (player().isInAlliance()) (new AllianceDonateRewardCommand)->sendAndRelease();
    }

private:
    struct Row {
        Tier* tier;
        int science = 0;  // 0: the tier's heading
    };

    void findTiers() {
        for (auto& [id, science] : allianceState().sciences) {
            Tier& tier = m_tiers[science.floor];
            if (tier.sciences.empty()) tier = {.floor = science.floor, .points = science.points};
            tier.sciences.push_back(id);
        }
    }

    void showPoints() { m_contrLabel->setString(written::count(ownAlliance().accPoint)); }

    // The tiers that are open, and the next one.
    void showRows() {
        m_rows.clear();
        for (auto& [floor, tier] : m_tiers) {
            const bool wasLocked = std::exchange(tier.isLocked, tier.points > allianceState().scienceLevels());
            if (wasLocked && !tier.isLocked) tier.isOpen = true;
            m_list.add<AllScienceBigCell>(58, tier);
            m_rows.push_back({&tier});
            if (tier.isOpen)
                for (int place = 0; int id : tier.sciences) {
                    m_list.add<AllScienceCell>(128, id, tier.isLocked, place++);
                    m_rows.push_back({&tier, id});
                }
            if (tier.isLocked) break;
        }
        m_list.show();
    }

    void onRowTapped(const Row& row) {
        if (!row.science) {
            row.tier->isOpen = !row.tier->isOpen;
            showRows();
        } else if (row.tier->isLocked) {
            flyHintOf(lang("115806"));
        } else {
            openScienceDonation(row.science);
        }
    }

    BIND_ALL(m_listNode, m_contrLabel);
    CCSafeObject<Node> m_listNode;
    CCSafeObject<CCLabelVQ> m_contrLabel;
    std::map<int, Tier> m_tiers;  // by their floor
    std::vector<Row> m_rows;
    MixedList m_list;
    Observers m_observers{this};
};

// --- donations

class AllianceScienceDonateView : public PopupBaseView {
public:
    static AllianceScienceDonateView* create(int id) { return make<AllianceScienceDonateView>(id); }
    using PopupBaseView::init;
    bool init(int id) {
        if (!load("AllianceScienceDonateView", {common(20)})) return false;
        m_id = id;
        const AllianceScienceInfo& science = scienceOf(id);
        icon(m_iconNode, science.icon + ".png", 100);
        m_nameLabel->setString(lang(science.name));
        m_desLabel->setString(lang(science.description));
        m_starNode->addChild(m_stars = CCStarBar::createStarBar(science.donate, true));
        m_observers.on(notice::allianceScienceDonated, [this] { refresh(); });
        m_observers.on(notice::allianceScienceChanged, [this] { follow(); });  // others give, too
        return true;
    }

    void onShown() override {
        follow();
        m_cooling.every(1, [this] { showWaiting(); });
        showWaiting();
    }

private:
    void follow() {
        refresh();
        if (m_longNode->isVisible() && scienceOf(m_id).donations[0].amount <= 0)
            (new AllScienceDonateRefreshCommand(m_id))->busy(m_longNode)->sendAndRelease();
    }

    void refresh() {
        if (m_counting.isRunning()) return;
        const AllianceScienceInfo& science = scienceOf(m_id);
        const bool isClosed = science.isResearched() || science.isAtTop() || science.isPaid();
        m_shortNode->setVisible(isClosed);
        m_longNode->setVisible(!isClosed);
        closeOutside(isClosed ? m_shortTouchNode : m_longTouchNode);
        m_curNumLabel->setString(lang(science.destip, science.para2));
        m_nextNumLabel->setString(science.isAtTop() ? "" : lang(science.destip, science.nextPara2));
        m_nextLabel->setVisible(!science.isAtTop());
        for (int i = 0; i < 3; ++i) showOption(m_options[i], science.donations[i]);
        showProgress(science.currentPro, science.needPro);
        if (science.isAtTop()) m_stars->setProgress(science.donate, 1, true);
        else m_stars->setProgress(science.star, science.currentPro, science.isPaid());
    }

    struct OptionNodes {
        CCSafeObject<CCLabelVQ> amount, contribution, progress;
        CCSafeObject<Node> picture, frame;
        CCSafeObject<ControlButton> button;
    };
    static void showOption(const OptionNodes& nodes, const AllianceScienceInfo::Donation& option) {
        const bool isOffered = option.isOffered && option.amount > 0;
        nodes.frame->setVisible(isOffered);
        nodes.button->setEnabled(isOffered);
        nodes.amount->setString(isOffered ? written::count(option.amount) : lang("115831"));
        nodes.amount->setColor(!isOffered                                                              ? palette::dim
                               : CCCommonUtils::isEnoughResourceByType(option.resource, option.amount) ? palette::bone
                                                                                                       : palette::red);
        nodes.contribution->setString(written::count(option.contribution));
        nodes.progress->setString(written::count(option.progress));
        nodes.picture->removeAllChildren();
        if (isOffered) icon(nodes.picture, CCCommonUtils::getResourceIconByType(option.resource), 44);
    }

    void showProgress(int has, int needs) {
        m_clipBarNode->setScaleX(shareOf(has, needs));
        m_barLabel->setString(written::count(has) + "/" + written::count(needs));
    }

    int waitingLeft() const { return int(ownAlliance().donateCDTime - data().getWorldTime()); }
    void showWaiting() {
        const int left = waitingLeft();
        m_coolNode->setVisible(left > 0);
        if (left <= 0) return void(ownAlliance().donateAvailable = 1);
        m_coolTimeLabel->setString(written::countdown(left));
        m_coolTimeLabel->setColor(left >= data().allianceScience[5] || !ownAlliance().donateAvailable ? palette::red : palette::bone);
    }

    // --- giving

    bool mayGive() {
        if (CCCommonUtils::isKuaFuWangZhan()) {
            flyHintOf(lang("79000005"), 0);
            return false;
        }
        if (m_counting.isRunning() || m_isAsking) return false;
        const double sinceJoining = data().getWorldTime() - ownAlliance().joinTime;
        if (!player().isFirstJoin && sinceJoining < data().allianceScience[2]) {
            flyHintOf(lang("115164"));
            return false;
        }
        if (ownAlliance().donateAvailable) return true;
        const int gold = priceOfWaiting();
        YesNoDialog::showButtonAndGold(lang("115802"), CallFunc::create(live([this] { clearWaiting(); })), lang("115809").c_str(), gold);
        return false;
    }
    int priceOfWaiting() const { return scienceRules::priceOfWaiting(waitingLeft(), data().allianceScience[3]); }
    void clearWaiting() {
        if (player().gold < priceOfWaiting()) return void(YesNoDialog::gotoPayTips());
        (new AllScienceDonateCDCommand)->busy(m_longNode)->then(this, [this] { showWaiting(); })->sendAndRelease();
    }

    template <int number> void onClickBtn() {
        if (!mayGive()) return;
        const AllianceScienceInfo& science = scienceOf(m_id);
        const AllianceScienceInfo::Donation option = science.donations[number - 1];
        if (option.amount < 1) return;
        if (!CCCommonUtils::isEnoughResourceByType(option.resource, option.amount)) return offerMore(option);
        m_isAsking = true;
        const int before = science.currentPro, needed = science.needPro;
        (new AllScienceDonateCommand(m_id, number))
            ->withSpinner()
            ->then([option](const Dictionary&) {
                CCCommonUtils::flyHint("u_alliance_contributeicon02.png", "", lang("115808", option.progress, option.contribution), 1, 3);
            })
            ->then(this,
                   [=, this] { before + option.progress >= needed ? closeSelf() : countUp(before, before + option.progress, needed); })
            ->atEnd(this, [this] { m_isAsking = false; })
            ->sendAndRelease();
    }

    void offerMore(const AllianceScienceInfo::Donation& option) {
        constexpr int kGold = 5;
        if (option.resource > 3 && option.resource != kGold) return flyHintOf(lang("115163"));
        if (option.resource == kGold) {
            closeAllWindows();
            return uiHooks().hasGoldStore() ? uiHooks().openGoldStore() : void(YesNoDialog::gotoPayTips());
        }
        closeSelf();
        openResourceItems(option.resource, {{option.resource, option.amount}});
    }

    void countUp(int from, int to, int needed) {
        constexpr int kSteps = 10;
        m_shown = from;
        showProgress(from, needed);
        for (OptionNodes& option : m_options) option.button->setEnabled(false);
        m_counting.every(0.05f, [=, this] {
            m_shown = std::min(to, m_shown + std::max(1, (to - from + kSteps - 1) / kSteps));
            showProgress(m_shown, needed);
            if (m_shown < to) return;
            m_counting.stop();
            refresh();
        });
    }

    void bindLayout(const Layout& layout) override {
        using W = AllianceScienceDonateView;
        BIND_MEMBERS(m_nameLabel, m_desLabel, m_curNumLabel, m_nextLabel, m_nextNumLabel, m_barLabel, m_coolTimeLabel, m_iconNode,
                     m_starNode, m_clipBarNode, m_longNode, m_shortNode, m_longTouchNode, m_shortTouchNode, m_coolNode);
        static constexpr Binding<W> table[] = {
            {"onClickBtn1", &W::onClickBtn<1>},
            {"onClickBtn2", &W::onClickBtn<2>},
            {"onClickBtn3", &W::onClickBtn<3>},
        };
        layout.bind(*this, table);
        for (int number = 1; OptionNodes & option : m_options) {
            option = {memberOf<CCLabelVQ>(layout, "m_donate{}Label", number),
                      memberOf<CCLabelVQ>(layout, "m_con{}Label", number),
                      memberOf<CCLabelVQ>(layout, "m_pro{}Label", number),
                      memberOf<Node>(layout, "m_resIcon{}", number),
                      memberOf<Node>(layout, "m_selNode{}", number),
                      memberOf<ControlButton>(layout, "m_btn{}", number)};
            ++number;
        }
    }
    CCSafeObject<CCLabelVQ> m_nameLabel, m_desLabel, m_curNumLabel, m_nextLabel, m_nextNumLabel, m_barLabel, m_coolTimeLabel;
    CCSafeObject<Node> m_iconNode, m_starNode, m_clipBarNode, m_longNode, m_shortNode, m_longTouchNode, m_shortTouchNode, m_coolNode;
    std::array<OptionNodes, 3> m_options;
    CCSafeObject<CCStarBar> m_stars;
    int m_id = 0, m_shown = 0;
    bool m_isAsking = false;
    Timer m_counting{this}, m_cooling{this};
    Observers m_observers{this};
};
}

PopupBaseView* openAllianceScience() { return asPanel(AllianceScienceView::create()); }
PopupBaseView* openScienceDonation(int science) {
    return allianceState().sciences.contains(science) ? asDialog(AllianceScienceDonateView::create(science)) : nullptr;
}

// The city's defence: how a battle begins, what it paid, and how the city is repaired.
#include "Ext/GUI/PopupViewController.h"
#include "Ext/GUI/TipsView.h"
#include "Ext/GUI/askToPay.h"
#include "Ext/GUI/screenOwner.h"
#include "Ext/utils/written.h"
#include "controller/city/FunBuildController.h"
#include "controller/stages/QHTDGameController.h"
#include "defence.h"
#include "engine/base/convert.h"
#include "engine/scene/actions.h"
#include "records/city/buildingTypes.h"
#include "records/data.h"
#include "records/stages/notices.h"
#include "scene/cropscene/DozizedoScene.h"
#include "scene/stages/CityDefence.h"
#include "stageWindows.h"
#include "stages.h"
#include "view/heroes/heroes.h"
#include "view/quests/quests.h"

// --- a battle begins when the player wants it

class StartQHTDBattleView : public PopupBaseView, public GuidedStageWindow {
public:
    static StartQHTDBattleView* create() { return make<StartQHTDBattleView>(); }
    bool init() override {
        if (!load("FightZombiesByNewMusicView2", {itemIcons()})) return false;
        constexpr const char* kPreview = "210031;1|210032;1|210033;1";
        RewardGrid::in(m_infoList,
                       itemRewardsOf(kPreview),
                       {.size = 112, .gap = 22, .centred = true, .oneLine = true, .item = {.counted = false, .named = true}});
        m_costLabel->setVisible(!cityDefenceGame().isFirst());
        m_costLabel->setString(fmt::format("{} {}", lang("stage_cost"), cityDefenceGame().energyNeeded()));
        m_costLabel->setColor(cityDefenceGame().hasStrength() ? palette::green : palette::red);
        closeOutside(m_bg);
        return true;
    }
    Node* getGuideNode(const std::string&) override { return m_btnOK; }

private:
    BIND_ALL(m_bg, m_btnOK, m_infoList, m_costLabel, onClickBtn);
    void onClickBtn() {
        tellGuide("MusicZombieView_start");
        if (!cityDefenceGame().isFirst()) {
            if (cityDefenceGame().stage()) return toast("191004");
            if (!cityDefenceGame().hasStrength()) return toast("stage_no_energy");
        }
        CommandBase* request = cityDefenceGame().begin();
        closeAllWindows();
        request->withSpinner()->sendAndRelease();
        if (cityDefenceGame().isFirst()) CCCommonUtils::recordQHLog(24, "");
    }
    CCSafeObject<Node> m_bg, m_infoList;
    CCSafeObject<CCLabelVQ> m_costLabel;
    CCSafeObject<ControlButton> m_btnOK;
};

PopupBaseView* openDefenceStart() { return asDialog(StartQHTDBattleView::create()); }

void goToDefence() {
    DozizedoScene* city = DozizedoScene::shown();
    if (!city) return leadInCity([](DozizedoScene&) { goToDefence(); });
    if (!city->part<CityDefence>().isRunning()) return void(openDefenceStart());
    closeAllWindows();
    city->part<CityDefence>().lookAtGate();
    toast("191004");
}

// --- what it paid

class QHTDBattleResultView : public PopupBaseView {
public:
    static QHTDBattleResultView* create() { return make<QHTDBattleResultView>(); }
    bool init() override {
        if (!load("QHTDBattleResultView", {itemIcons()})) return false;
        icon(m_iconNode, "Kulou_bust.png", 190);
        closeOutside(m_touchNode);
        m_list.make(m_infoList, {480, 72}, nullptr, {.plate = m_touchNode});
        // Stores first, then things. The records forget them at the next login.
        for (auto& [type, value] : stageState().towerDefenseInfo.rewardList) m_prizes.push_back({type, 0, value});
        for (const QHTDBattleRewardData& item : stageState().towerDefenseInfo.itemRewardList)
            m_prizes.push_back(Reward::item(toInt(item.itemId), item.count));
        return true;
    }
    void onShown() override {
        m_list.show(m_prizes);
        growInTurn(m_list);
    }
    void onNewLogin() override {}

private:
    BIND_ALL(m_iconNode, m_touchNode, m_infoList, onGetBtnClicked);
    void onGetBtnClicked() { closeSelf(); }
    CCSafeObject<Node> m_iconNode, m_touchNode, m_infoList;
    ListOf<RewardRow> m_list;
    Rewards m_prizes;
};

PopupBaseView* openDefencePrize() { return asDialog(QHTDBattleResultView::create()); }
void showDefencePrize() {
    PopupBaseView* prize = QHTDBattleResultView::create();
    if (popups().pushPop(prize, isInTutorial())) openDialog(prize);
}

// --- tips for a new player; whoever opens one waits for its end

class DefenceTip : public PopupBaseView {
public:
    // `more` is the timeline that a first touch plays, if there is one.
    static DefenceTip* create(const char* layout, std::function<void()> then, float lasts, const char* more = nullptr) {
        return make<DefenceTip>(layout, std::move(then), lasts, more);
    }
    using PopupBaseView::init;
    bool init(const char* layout, std::function<void()> then, float lasts, const char* more) {
        if (!load(layout)) return false;
        m_then = std::move(then);
        m_more = more;
        constexpr float kUntilRead = 0.6f;  // as long as it unfolds, a touch does nothing
        m_end.once(kUntilRead, [this, lasts] {
            TapArea::over(this, [this] { goOn(); });
            m_end.once(lasts, [this] { goOn(); });
        });
        return true;
    }

protected:
    void onRemoveAnimationPlayBack(bool keep) override {
        const auto then = m_then;
        PopupBaseView::onRemoveAnimationPlayBack(keep);
        if (then) then();
    }

private:
    BIND_ALL(m_textLabel);
    void goOn() {
        m_end.stop();
        if (const char* more = std::exchange(m_more, nullptr)) timelines()->runAnimationsForSequenceNamed(more);
        else closeSelf();
    }
    CCSafeObject<CCLabelVQ> m_textLabel;
    std::function<void()> m_then;
    const char* m_more = nullptr;
    Timer m_end{this};
};

PopupBaseView* openDefenceTip(std::function<void()> then) { return asDialog(DefenceTip::create("QHTDTips", std::move(then), 20)); }
PopupBaseView* openAlarmTip(std::function<void()> then) { return asDialog(DefenceTip::create("QHTDTips2", std::move(then), 30, "more")); }

// --- the city's health

class AddHealthView : public PopupBaseView {
public:
    static AddHealthView* create() { return make<AddHealthView>(); }
    bool init() override {
        if (!load("AddHealthView", {common(28)})) return false;
        TapArea::over(m_heroListBg, [this] {
            closeSelf();
            openHeroList();
        });
        TapArea::over(m_buildDefenseBg, [] { leadTo(kTower); });
        TapArea::over(m_campBg, [] {
            const int building = buildings().getBuildIdWithoutHero();
            leadTo(building > 0 ? building : kTower);
        });
        m_picture = m_mainNode->boundingBox();
        m_barY = m_bNode->getPositionY();
        m_wallY = m_wallSpr->getPositionY();
        m_tick.every(1, [this] { updateInfo(); });
        m_observers.on(notice::cityHealthChanged, [this] { updateInfo(); });
        return true;
    }
    void onShown() override {
        setTitleName(lang("190992"));
        updateInfo();
    }

private:
    BIND_ALL(m_mainNode, m_wallSpr, m_bNode, m_defMsgLabel, m_defMsgLabel2, m_defbarLabel, m_defBtn, m_fireLabel, m_defLabel, m_defbar,
             m_fullbar, m_middleNode, m_fufeiBtn, m_fuFeiValue, m_fullTip, m_strengthNode, m_heroListBg, m_buildDefenseBg, m_campBg,
             onClickAddDefense, onFuFeiClick, onHelpClick);
    static constexpr int kTower = buildingIds::of(buildingTypes::kWatchtower, 2);  // one of the gate's two

    static int health() { return stageState().towerDefenseInfo.healthValue; }

    // Nothing stands below the health of a whole city: the picture has room to grow.
    void layOut(bool isWhole) {
        const float lower = isWhole ? m_barY - 20 : 0;
        m_bNode->setPositionY(m_barY - lower);
        m_mainNode->setPositionY(m_picture.origin.y - lower);
        m_mainNode->setContentSize({m_picture.size.width, m_picture.size.height + lower});
        m_wallSpr->setPositionY(m_wallY + lower / 2);
    }

    void updateInfo() {
        const bool isWhole = health() >= kCityHealth;
        layOut(isWhole);
        const double left = QHTDGameController::repairReadyAt() - data().getTimeStamp();
        const bool isReady = left < 0;
        m_defBtn->setVisible(!isWhole);
        m_defBtn->setEnabled(isReady && !m_isAsking);
        CCCommonUtils::setButtonTitle(m_defBtn, isReady ? "" : written::countdown((long long)left));
        m_fireLabel->setString(isReady ? lang("190996") : "");
        m_defLabel->setString(isReady ? std::to_string(kFreeRepair) : "");
        m_fuFeiValue->setString(written::count(priceOfRepair(health())));
        m_middleNode->setVisible(!isWhole);
        m_strengthNode->setVisible(!isWhole);
        m_fullbar->setVisible(isWhole);
        m_defMsgLabel->setString(isWhole ? "" : lang("190995"));
        m_defMsgLabel2->setString(isWhole ? "" : lang("190994"));
        m_fullTip->setString(isWhole ? lang("191000") : "");
        m_defbar->setScaleX(shareOf(health(), kCityHealth));
        m_defbarLabel->setString(written::titled(lang("190992"), fmt::format("{}/{}", health(), kCityHealth)));
    }

    void send(bool free) {
        m_isAsking = true;
        cityDefenceGame()
            .repair(free)
            ->busy(free ? m_defBtn : m_fufeiBtn)
            ->atEnd(this,
                    [this] {
                        m_isAsking = false;
                        updateInfo();
                    })
            ->sendAndRelease();
        updateInfo();
    }
    void onClickAddDefense() { send(true); }

    // Zombies may go on while the player thinks about it: who agreed to a price pays no more.
    void onFuFeiClick() {
        askToPay(this,
                 {.price = [] { return priceOfRepair(health()); },
                  .ask = [this](int gold, auto& yes) { askText(lang("191001"), yes, gold); },
                  .pay =
                      [this] {
                          if (health() < kCityHealth) send(false);
                      }});
    }
    void onHelpClick() { openDialog(TipsView::create(lang("102333"))); }

    static void leadTo(int building) {
        leadInCity([building](DozizedoScene& city) { city.onMoveToBuildAndPlay(building, true); });
    }

    bool m_isAsking = false;
    Rect m_picture;
    float m_barY = 0, m_wallY = 0;
    CCSafeObject<CCLabelVQ> m_defMsgLabel, m_defMsgLabel2, m_defbarLabel, m_fireLabel, m_defLabel, m_fuFeiValue, m_fullTip;
    CCSafeObject<ControlButton> m_defBtn, m_fufeiBtn;
    CCSafeObject<Node> m_mainNode, m_wallSpr, m_bNode, m_defbar, m_fullbar, m_middleNode, m_strengthNode, m_heroListBg, m_buildDefenseBg,
        m_campBg;
    Timer m_tick{this};
    Observers m_observers{this};
};

PopupBaseView* openCityHealth() { return asPanel(AddHealthView::create()); }

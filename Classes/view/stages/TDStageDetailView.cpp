// What a stage is, what it gives and what it takes; from here it is fought or swept.
#include "Ext/GUI/YesNoDialog.h"
#include "Ext/utils/written.h"
#include "controller/city/FunBuildController.h"
#include "records/city/buildingTypes.h"
#include "records/data.h"
#include "records/stages/notices.h"
#include "records/store/VipUtil.h"
#include "scene/stages/TDStageSelectScene.h"
#include "stageWindows.h"
#include "stages.h"
#include "view/quests/quests.h"
#include "view/store/store.h"

class TDStageDetailView : public PopupBaseView, public GuidedStageWindow {
public:
    static TDStageDetailView* create(const StageConfig& stage) { return make<TDStageDetailView>(stage); }
    using PopupBaseView::init;
    bool init(const StageConfig& stage) {
        m_stage = stage;
        if (!load("TDStageDetailView", {common(36), itemIcons()})) return false;
        m_titleText->setString(lang(stage.title));
        m_desLabel->setString(lang(stage.description));
        closeOutside(m_touchNode);
        constexpr float kMiddle = 28;  // above its place below the sweeps, which come with the first victory
        if (!victory()) m_go->setPositionY(m_go->getPositionY() + kMiddle);
        m_observers.on({notice::lineSwept, notice::lineEnergyChanged}, [this] { refreshView(); });
        return true;
    }
    void onShown() override { refreshView(); }
    Node* getGuideNode(const std::string&) override { return m_go; }

private:
    BIND_ALL(m_touchNode, m_titleText, m_titleText2, m_desLabel, m_stateNoe, m_infoList, m_levelLabel, m_costLabel, m_challengeLabel, m_go,
             m_strike, m_strikeTen, onClose, onGo, onStrike, onStrikeTen);

    const TDstageSelectData* victory() const { return stages().victoryIn(m_stage.id); }

    void refreshView() {
        const bool isWon = victory();
        icon(m_stateNoe, isWon ? "Tg_zdsl.png" : "Tg_zdwtg.png", 44);
        m_titleText2->setString(lang(isWon ? "190906" : "190905"));
        m_challengeLabel->setString(lang("192328", stages().battlesLeft(m_stage), m_stage.battlesADay));
        RewardGrid::in(m_infoList, isWon ? m_stage.again : m_stage.first, {.size = 96, .oneLine = true});
        const bool isHighEnough = isWon || buildings().getMainCityLv() >= m_stage.baseLevel;
        m_levelLabel->setString(lang("stage_level", m_stage.baseLevel));
        m_levelLabel->setColor(isHighEnough ? palette::bone : palette::red);
        m_costLabel->setString(written::times(m_stage.energy));
        m_costLabel->setColor(stages().hasEnergyFor(m_stage) ? palette::green : palette::red);
        m_strike->setVisible(isWon);
        m_strikeTen->setVisible(isWon);
        const int most = stages().sweepsOfTen(m_stage);
        m_strike->setTitleForState(lang("192309", 1), ControlState::normal);
        m_strikeTen->setTitleForState(lang("192309", most > 0 ? most : kMostSweeps), ControlState::normal);
    }

    bool canBattle() {
        if (stages().battlesLeft(m_stage) <= 0) {
            toast("190972");
            return false;
        }
        if (stages().hasEnergyFor(m_stage)) return true;
        YesNoDialog::open(
            {.text = lang("190970"), .ok = lang("190971"), .hasCancel = true, .yes = CallFunc::create([] { openEnergyItems(); })});
        return false;
    }

    static void goToHeadquarters() {
        YesNoDialog::open(
            {.text = lang("192069"), .ok = lang("101270"), .yes = CallFunc::create([] { showBuilding(buildingIds::kHeadquarters); })});
    }

    void onClose() { closeSelf(); }
    void onGo() {
        if (!victory() && buildings().getMainCityLv() < m_stage.baseLevel) return goToHeadquarters();
        TDStageSelectScene* map = TDStageSelectScene::getInstance();
        if (!map || !canBattle()) return;
        if (stages().cardsFor(m_stage).empty()) return toast("stage_heroes_away");
        // Without the server's yes a victory would count for nothing.
        stages()
            .enter(m_stage.id)
            ->busy(m_go)
            ->then(this,
                   [this] {
                       closeSelf();
                       if (TDStageSelectScene* map = TDStageSelectScene::getInstance()) map->initGame(m_stage);
                   })
            ->sendAndRelease();
    }

    void strike(bool ten) {
        constexpr int kVipForTen = 3, kStagesForOne = 5;
        if (ten && VipUtil::getVipLevel(player().vipScore) < kVipForTen) return toast("190974");
        if (!ten && stages().stageToPlay(1) <= kStagesForOne) return toast("190973");
        if (victory()->rate < 3) return toast("190978");
        if (!canBattle()) return;
        stages()
            .strike(m_stage.id, ten)
            ->busy(ten ? m_strikeTen : m_strike)
            ->then(this, [id = m_stage.id] { openSweepResult(id); })
            ->sendAndRelease();
    }
    void onStrike() { strike(false); }
    void onStrikeTen() { strike(true); }

    StageConfig m_stage;
    CCSafeObject<Node> m_touchNode, m_stateNoe, m_infoList;
    CCSafeObject<CCLabelVQ> m_titleText, m_titleText2, m_desLabel, m_levelLabel, m_costLabel, m_challengeLabel;
    CCSafeObject<ControlButton> m_go, m_strike, m_strikeTen;
    Observers m_observers{this};
};

PopupBaseView* openStageDetail(int stage) {
    const StageConfig* config = stages().stage(stage);
    return config ? asDialog(TDStageDetailView::create(*config)) : nullptr;
}

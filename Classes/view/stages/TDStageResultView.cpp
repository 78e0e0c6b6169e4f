// Ends a battle or a sweep: stars and gains, or how to do better.
#include "Ext/GUI/ParticleController.h"
#include "Ext/shorthands.h"
#include "controller/city/cityVisit.h"
#include "controller/stages/TDGameController.h"
#include "engine/base/random.h"
#include "engine/scene/actions.h"
#include "records/core/notices.h"
#include "scene/stages/StageScene.h"
#include "scene/stages/TDDozizedoScene.h"
#include "scene/stages/TDStageSelectScene.h"
#include "stageWindows.h"
#include "stages.h"
#include "view/heroes/heroes.h"
#include "view/lord/lord.h"

// A battle without a map ends in the city, and the way there closes all windows.
static void openAfterBattle(const std::function<void()>& open) {
    const bool endsInCity = StageScene::getInstance() && !TDStageSelectScene::getInstance();
    if (endsInCity) cityVisit().lead = [open](DozizedoScene&) { open(); };
    else open();
}

class TDStageResultView : public PopupBaseView {
public:
    enum Way { kBattle, kSweep, kAgain };  // the last: a battle whose result the player has missed
    static TDStageResultView* create(int stage, int stars, Way way) { return make<TDStageResultView>(stage, stars, way); }
    using PopupBaseView::init;
    bool init(int stage, int stars, Way way) {
        m_way = way;
        m_stars = stars;
        if (stage == kDemoStage) stages().lastRewards.clear();
        if (!load("TDStageResultView", {common(36), itemIcons()})) return false;
        m_successNode->setVisible(stars > 0);
        m_failureNode->setVisible(stars == 0);
        m_rewards.make(m_infoList, {460, 72}, nullptr, {.plate = stars > 0 ? m_touchNode.get() : nullptr});
        // Whose finger is busy with skills and turrets doesn't mean to leave.
        scheduleOnce([this](float) { closeOutside(m_touchNode); }, way == kBattle ? 1 : 0, "seen");
        if (way == kBattle)  // going to another app closes it
            m_observers.on(notice::gameInBackground, [stage, stars] {
                settings().setBoolForKey("td_stageresult_view", true);
                settings().setIntegerForKey("td_current_mapid", stage);
                settings().setBoolForKey("td_stage_result", stars > 0);
            });
        if (way != kBattle || stage == kDemoStage) {
            showRewards();
            return true;
        }
        CommandBase* request = stages().end(stage, stars)->then(this, [this] { showRewards(); });
        if (stars > 0) request->fills(m_rewards);
        request->sendAndRelease();
        return true;
    }
    void onShown() override {
        if (m_stars > 0) addStars();
    }
    void onNewLogin() override {}

protected:
    void onRemoveAnimationPlayBack(bool keep) override {
        PopupBaseView::onRemoveAnimationPlayBack(keep);
        if (StageScene* scene = StageScene::getInstance(); scene && m_way == kBattle) scene->exitFight();
    }

private:
    BIND_ALL(m_touchNode, m_successNode, m_failureNode, m_aniNode, m_infoList, m_heroBtn, onGo, onGoToHeroInfo, onGoToTree);

    void addStars() {
        m_aniNode->removeAllChildren();
        Sprite* light = CCLoadSprite::createSprite("td_rays.png");
        light->runAction(RepeatForever::create(RotateBy::create(2, 720)));
        light->setOpacity(120);
        m_aniNode->addChild(light);
        if (Node* confetti = ParticleController::createParticle("shengli1")) m_aniNode->addChild(confetti);
        for (int i = 1; i <= 3; ++i) {
            Sprite* star = CCLoadSprite::createSprite(i <= m_stars ? "xuanguan_30.png" : "xuanguan_32.png");
            star->setScale(90 / star->getContentSize().width);
            star->setPosition(float(i - 2) * 100, i == 2 ? 14 : 0);
            m_aniNode->addChild(star);
        }
    }
    void showRewards() {
        m_rewards.show(stages().lastRewards);
        growInTurn(m_rewards);
    }

    void onGo() { closeSelf(); }
    void onGoToHeroInfo() { leaveFor(openHeroList); }
    void onGoToTree() {
        leaveFor([] { openTowerTalents(); });
    }
    void leaveFor(const std::function<void()>& open) {
        closeSelf();
        openAfterBattle(open);
    }

    Way m_way = kBattle;
    int m_stars = 0;
    CCSafeObject<Node> m_touchNode, m_successNode, m_failureNode, m_aniNode, m_infoList, m_heroBtn;
    ListOf<RewardRow> m_rewards;
    Observers m_observers{this};
};

PopupBaseView* openStageResult(int stage, int stars) {
    return asDialog(TDStageResultView::create(stage, stars, TDStageResultView::kBattle));
}
void showMissedResult(int stage, bool won) {
    settings().setBoolForKey("td_stageresult_view", false);
    const TDstageSelectData* victory = stages().victoryIn(stage);
    const int stars = won && victory ? victory->rate : 0;
    openAfterBattle([=] { asDialog(TDStageResultView::create(stage, stars, TDStageResultView::kAgain)); });
}
PopupBaseView* openSweepResult(int stage) { return asDialog(TDStageResultView::create(stage, 3, TDStageResultView::kSweep)); }

// --- a new kind of zombie

class TDStageZombieHintView : public PopupBaseView {
public:
    static TDStageZombieHintView* create(int kind) { return make<TDStageZombieHintView>(kind); }
    using PopupBaseView::init;
    bool init(int kind) {
        CCLoadSprite::autoDoResourceByPath("Battle/Battle_zombie.plist", this);
        CCLoadSprite::autoDoResourceByWorldIndex(1, this);
        if (!load("TDStageZombieHint")) return false;
        m_name->setString(lang(fmt::format("stage_zombie_{}", kind)));
        m_description->setString(lang(fmt::format("stage_zombie_about_{}", kind)));
        m_kind = kind;
        return true;
    }
    void onShown() override {
        m_spr->removeAllChildren();
        const std::string kind = zombieKind(m_kind).figure;
        Figure* figure = Figure::create(kind, "S");
        figure->setScale(1.6f);
        figure->setPosition(Vec2(m_spr->getContentSize()) / 2);
        m_spr->addChild(figure);
        const char* motion = randomInt(1, 99) >= 50 ? "attack" : "standby";
        const auto large = [&](int frame) { return fmt::format("horde_{}_{}_{}.png", kind, motion, frame); };
        figure->play(framesWhile(9, large), 0.12f);
    }

protected:
    void onRemoveAnimationPlayBack(bool keep) override {
        PopupBaseView::onRemoveAnimationPlayBack(keep);
        if (StageScene* scene = StageScene::getInstance(); scene && scene->battle()) scene->battle()->pause(false);
    }

private:
    BIND_ALL(m_spr, m_name, m_description, onSure);
    void onSure() { closeSelf(); }
    int m_kind = 1;
    CCSafeObject<Node> m_spr;
    CCSafeObject<CCLabelVQ> m_name, m_description;
};

PopupBaseView* openZombieHint(int kind) { return asDialog(TDStageZombieHintView::create(kind)); }

// --- the pause

class TDStagePauseView : public PopupBaseView {
public:
    static TDStagePauseView* create() { return make<TDStagePauseView>(); }
    bool init() override { return load("TDStagePauseView"); }

protected:
    void onRemoveAnimationPlayBack(bool keep) override {
        PopupBaseView::onRemoveAnimationPlayBack(keep);
        StageScene* scene = StageScene::getInstance();
        if (!scene || !scene->battle()) return;
        if (m_leaves) scene->exitFight();
        else scene->battle()->pause(false);
    }

private:
    BIND_ALL(onClickContinueGame, onClickReturnMap);
    void onClickContinueGame() { closeSelf(); }
    void onClickReturnMap() {
        m_leaves = true;
        closeSelf();
    }
    bool m_leaves = false;
};

PopupBaseView* openStagePause() { return asDialog(TDStagePauseView::create()); }

// Ends a battle or a sweep: stars and gains, or how to do better.
#include "engine/scene/actions.h"
#include "scene/cropscene/special/specialHooks.h"
#include "scene/stages/TDStageSelectScene.h"
#include "scene/stages/TDDozizedoScene.h"
#include "stages.h"
#include "stageWindows.h"
#include "view/lord/lord.h"

class TDStageResultView : public PopupBaseView {
public:
    enum Way { kBattle, kSweep };
    static TDStageResultView* create(int stage, int stars, Way way) { return make<TDStageResultView>(stage, stars, way); }
    using PopupBaseView::init;
    bool init(int stage, int stars, Way way) {
        m_way = way;
        m_stars = stars;
        if (!load("TDStageResultView", {common(36), itemIcons()})) return false;
        m_successNode->setVisible(stars > 0);
        m_failureNode->setVisible(stars == 0);
        m_heroBtn->setVisible(bool(specialHooks().openHeroList));
        m_rewards.make(m_infoList, {460, 72});
        closeOutside(m_touchNode);
        if (way == kSweep) {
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

protected:
    void onRemoveAnimationPlayBack(bool keep) override {
        PopupBaseView::onRemoveAnimationPlayBack(keep);
        if (TDStageSelectScene* map = TDStageSelectScene::getInstance(); map && m_way == kBattle) map->exitFight();
    }

private:
    BIND_ALL(m_touchNode, m_successNode, m_failureNode, m_aniNode, m_infoList, m_heroBtn, onGo, onGoToHeroInfo, onGoToTree);

    void addStars() {
        m_aniNode->removeAllChildren();
        Sprite* light = CCLoadSprite::createSprite("td_rays.png");
        light->runAction(RepeatForever::create(RotateBy::create(2, 720)));
        light->setOpacity(120);
        m_aniNode->addChild(light);
        for (int i = 1; i <= 3; ++i) {
            Sprite* star = CCLoadSprite::createSprite(i <= m_stars ? "xuanguan_30.png" : "xuanguan_32.png");
            star->setScale(90 / star->getContentSize().width);
            star->setPosition(float(i - 2) * 100, i == 2 ? 14 : 0);
            m_aniNode->addChild(star);
        }
    }
    void showRewards() { m_rewards.show(stages().lastRewards); }

    void onGo() { closeSelf(); }
    void onGoToHeroInfo() {
        closeSelf();
        specialHooks().openHeroList();
    }
    void onGoToTree() {
        closeSelf();
        openTowerTalents();
    }

    Way m_way = kBattle;
    int m_stars = 0;
    CCSafeObject<Node> m_touchNode, m_successNode, m_failureNode, m_aniNode, m_infoList, m_heroBtn;
    ListOf<RewardRow> m_rewards;
};

PopupBaseView* openStageResult(int stage, int stars) {
    return asDialog(TDStageResultView::create(stage, stars, TDStageResultView::kBattle));
}
PopupBaseView* openSweepResult(int stage) { return asDialog(TDStageResultView::create(stage, 3, TDStageResultView::kSweep)); }

// --- the pause

class TDStagePauseView : public PopupBaseView {
public:
    static TDStagePauseView* create() { return make<TDStagePauseView>(); }
    bool init() override { return load("TDStagePauseView"); }

protected:
    void onRemoveAnimationPlayBack(bool keep) override {
        PopupBaseView::onRemoveAnimationPlayBack(keep);
        TDStageSelectScene* map = TDStageSelectScene::getInstance();
        if (!map || !map->battle()) return;
        if (m_leaves) map->exitFight();
        else map->battle()->pause(false);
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

// How this feature plugs in: its scene and windows, and what others ask of it.
#include "Ext/utils/utilHooks.h"
#include "Ext/GUI/PopupViewController.h"
#include "Ext/GUI/VQSkeleton.h"
#include "controller/Features.h"
#include "engine/base/convert.h"
#include "records/data.h"
#include "records/core/gameHooks.h"
#include "scene/stages/TDDozizedoScene.h"
#include "scene/stages/TDStageSelectScene.h"
#include "stageWindows.h"
#include "view/hud/hudHooks.h"
#include "stages.h"

// The key leads from a battle to its pause, and from the map to the city.
static void goBack() {
    TDStageSelectScene* map = TDStageSelectScene::getInstance();
    if (!map || !map->battle()) return TDStageSelectScene::closeSelf();
    map->battle()->pause(true);
    openStagePause();
}

// The way to the map among the HUD's icons.
class VAZEnterIcon : public CCAniNode, public LayoutView {
public:
    static VAZEnterIcon* create() { return make<VAZEnterIcon>(); }
    bool init() override {
        if (!load("VAZEnterIcon")) return false;
        auto* gate = VQSkeletonAnimation::createWithFile("Spine/Dozizedo/rukou01.json", "Dozizedo/feiting.atlas");
        gate->setAnimation(0, "rukou01", true);
        gate->setScale(0.55f);
        gate->setPosition(m_spr->getContentSize().width / 2, 8);
        m_spr->addChild(gate);
        m_observers.on("msg_quest_vaz_enter", [this] { play("go"); });
        m_observers.on("msg_quest_vaz_cancel", [this] { play("default"); });
        return true;
    }

private:
    BIND_ALL(m_spr);
    CCSafeObject<Node> m_spr;
    Observers m_observers{this};
};

constexpr SceneRow stageScenes[] = {
    {kStageMapScene, [](const SceneRequest&) -> Node* { return TDStageSelectScene::create(); }, false, true, goBack}};

static PopupBaseView* openSampleSweep() {
    stages().lastRewards = {Reward::item(210031, 8), Reward::item(210104, 8)};
    return openSweepResult(101);
}

static PopupBaseView* openSampleCards() {
    std::vector<TurretCard> cards;
    for (const char* hero : {"240030", "240049", "240031", "240032", "240033", "240034", "240040", "240035"})
        cards.push_back({.hero = hero, .kind = toInt(CCCommonUtils::getPropById(heroConfig(hero).turret, "towerType"))});
    return openCardSelection(cards);
}

constexpr WindowRow stageWindows[] = {
    {"TDPlotView", [] { return openStagePlot({"plot11", "plot12"}); }},
    {"TDStageBoxGiftView", [] { return openStageBox(103); }},
    {"TDStageDetailView", [] { return openStageDetail(101); }},
    {"TDStagePauseView", openStagePause},
    {"TDStageResultView", openSampleSweep},
    {"TDStageSelectCardView", openSampleCards},
    {"TDStageZombieHintView", [] { return openZombieHint(5); }},
};

void registerStages() {
    features::add(stageScenes);
    features::add(stageWindows);
    gameHooks().pauseTowerDefense = [] {  // back from the background
        TDStageSelectScene* map = TDStageSelectScene::getInstance();
        if (!map || !map->battle() || map->battle()->battle().isOver() || PopupViewController::getInstance()->getCurrentPopupView()) return;
        map->battle()->pause(true);
        openStagePause();
    };
    constexpr int kStagesIcon = 11;
    hudHooks().icons[kStagesIcon] = {.make = []() -> Node* { return VAZEnterIcon::create(); },
                                     .tap = [] { TDStageSelectScene::open(); },
                                     .isOn = [] { return data().tdSwitch; }};
    utilHooks().towerChapter = [](int chapter) { return stages().getChapterInfo(chapter); };
}

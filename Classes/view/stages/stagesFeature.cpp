// How this feature plugs in: its scene and windows, and what others ask of it.
#include "Ext/GUI/PopupViewController.h"
#include "Ext/GUI/VQSkeleton.h"
#include "Ext/sceneIds.h"
#include "Ext/utils/utilHooks.h"
#include "controller/Features.h"
#include "controller/city/FunBuildController.h"
#include "controller/stages/QHTDGameController.h"
#include "defence.h"
#include "engine/base/convert.h"
#include "records/core/gameHooks.h"
#include "records/data.h"
#include "records/heroes/HeroState.h"
#include "records/items/itemIds.h"
#include "records/stages/notices.h"
#include "scene/stages/CityDefence.h"
#include "scene/stages/LoneBattleScene.h"
#include "scene/stages/TDDozizedoScene.h"
#include "scene/stages/TDStageSelectScene.h"
#include "stageWindows.h"
#include "stages.h"
#include "view/hud/hudIcons.h"
#include "zones.h"

// The key leads from a battle to its pause, and from the map to the city.
static void goBack() {
    StageScene* scene = StageScene::getInstance();
    if (!scene || !scene->battle()) return TDStageSelectScene::closeSelf();
    scene->pauseBattle();
}

// The map, or the battle that is asked for.
static Node* makeScene(const SceneRequest& request) {
    if (request.pointIndex > 0) return LoneBattleScene::create(request.pointIndex);
    return TDStageSelectScene::create();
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
        m_observers.on(notice::defenceEntered, [this] { play("go"); });
        m_observers.on(notice::defenceLeft, [this] { play("default"); });
        return true;
    }

private:
    BIND_ALL(m_spr);
    CCSafeObject<Node> m_spr;
    Observers m_observers{this};
};

constexpr SceneRow stageScenes[] = {{kStageMapScene, makeScene, false, true, goBack}};

static PopupBaseView* openSampleSweep() {
    stages().lastRewards = {Reward::item(itemIds::kFieldNotes, 8), Reward::item(210104, 8)};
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

static PopupBaseView* openSampleReturn(bool isWon) {
    buildings().warResult = {.zone = 10003,
                             .monsterLeft = 0,
                             .monsterDead = 42,
                             .armyLost = {{"107000", {107000, 12}}, {"107102", {107102, 5}}},
                             .isWin = isWon};
    return openZoneResult();
}

constexpr const char* kZoneFixture = "server zone 10004; login; wait 3";
constexpr WindowRow zoneWindows[] = {
    {"WarCityZoneView", [] { return openZone(false); }, kZoneFixture},
    {"WarCityZoneTroopsView", openZoneTroops, kZoneFixture},
    {"WarCityZoneTipView", [] { return openZoneTip(ZoneTip::kBefore, false); }, kZoneFixture},
    {"WarCityZoneTroopAttack", openZoneAttack, kZoneFixture},
    {"WarCityZoneUnlockView", openZoneUnlocked, kZoneFixture},
    {"WarCityZoneReturnView", [] { return openSampleReturn(true); }, kZoneFixture},
    {"WarCityZoneReturnLost", [] { return openSampleReturn(false); }, kZoneFixture},
    {"WarCityZoneMovePowerView", openMorePower, kZoneFixture},
    {"WorldCollectTipsView", openCollectTip, kZoneFixture},
};

constexpr PushRow defencePushes[] = {{"towerdefense.refresh.monster", QHTDGameController::onRefreshMonster}};

static PopupBaseView* openSamplePrize() {
    QHTowerDefenseInfo& defence = stageState().towerDefenseInfo;
    defence.itemRewardList = {{.itemId = "210031", .count = 3}, {.itemId = "210032", .count = 1}};
    defence.rewardList = {{Reward::kFood, 4000}};
    return openDefencePrize();
}

constexpr WindowRow defenceWindows[] = {
    {"AddHealthView", openCityHealth, "server health 40; login; wait 3"},
    {"QHTDBattleResultView", openSamplePrize},
    {"QHTDTips", [] { return openDefenceTip({}); }},
    {"QHTDTips2", [] { return openAlarmTip({}); }},
    {"StartQHTDBattleView", openDefenceStart},
};

bool isDefenceRunning() { return DozizedoScene::shown() && DozizedoScene::shown()->part<CityDefence>().isRunning(); }

void pauseDefence(bool paused) {
    static int windows = 0;
    windows += paused ? 1 : -1;
    if (DozizedoScene* city = DozizedoScene::shown()) city->part<CityDefence>().setQHTDPause(windows > 0);
}

bool showNewestZombie() {
    const Vec2 at = DozizedoScene::shown() ? DozizedoScene::shown()->part<CityDefence>().getNewZombiePos() : Vec2();
    if (at == Vec2()) return false;
    DozizedoScene::shown()->onMoveToPos(at.x, at.y, kMoveCentre, 0.5f, 1, true);
    return true;
}

void registerStages() {
    features::add(zoneWindows);
    features::add(stageScenes);
    features::add(stageWindows);
    gameHooks().pauseTowerDefense = [] {  // back from the background
        StageScene* scene = StageScene::getInstance();
        if (scene && !popups().getCurrentPopupView()) scene->pauseBattle();
    };
    gameHooks().showStageResult = showMissedResult;
    gameHooks().isBattlePlaying = [] {
        const StageScene* scene = StageScene::getInstance();
        return scene && scene->battle() && !scene->battle()->battle().isOver();
    };
    addHudIcon(hudIconType::kStages,
               {.make = []() -> Node* { return VAZEnterIcon::create(); },
                .tap = [] { TDStageSelectScene::open(); },
                .isOn = [] { return data().tdSwitch; }});
    features::add(defencePushes);
    features::add(defenceWindows);
    utilHooks().towerChapter = [](int chapter) { return stages().getChapterInfo(chapter); };
}

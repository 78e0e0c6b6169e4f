// How this feature plugs in: its scenes and windows, and the battles that `open` plays without the tutorial.
#include "battle.h"
#include "controller/Features.h"
#include "controller/Shows.h"
#include "controller/battle/BattleManager.h"
#include "controller/core/SceneController.h"
#include "records/battle/BattleObjectManager.h"
#include "records/battle/notices.h"
#include "records/tutorial/notices.h"
#include "scene/battle/BattleScene.h"
#include "scene/battle/BattlefieldScene.h"
#include "scene/battle/ScriptedBattles.h"
#include "scene/cropscene/CityGuide.h"

constexpr SceneRow battleScenes[] = {
    {kReplayScene, [](const SceneRequest&) -> Node* { return BattleScene::create(); }, false, false, BattleScene::goBackMainScene},
    {kSiegeScene, [](const SceneRequest&) -> Node* { return BattlefieldScene::create(); }, false, false, nullptr},
};

static PopupBaseView* openSampleResult() {
    *BattleObjectManager::shared() = {.attacker = {.playername = "Marguerite of the North"}, .defender = {.playername = "Rex"}};
    return openBattleResult();
}

constexpr WindowRow battleWindows[] = {
    {"BattleResulView", openSampleResult},
    {"HatredRankView", openHatredRank, "", 12, true},
};

// --- shows: they post what the tutorial would

static void postInTurn(Node* battle, std::initializer_list<std::pair<float, const char*>> cues) {
    for (auto [seconds, name] : cues) battle->runAction(callAfter(seconds, [name] { postNotification(name); }));
}

static bool showIntro(bool isSecondScript) {
    DozizedoScene* city = DozizedoScene::shown();
    if (!city || city->part<CityGuide>().getFirstBattle()) return false;
    if (isSecondScript) BattlefieldSceneNew::useSecondScript();
    CityGuide& guide = city->part<CityGuide>();
    guide.playCartoon("play_battle");
    BattlefieldSceneNew* battle = guide.getFirstBattle();
    battle->prompter = [battle, isSecondScript] {
        if (!battle->isOver()) return postInTurn(battle, {{0.5f, notice::kaAppears}, {4, notice::guideEnded}});
        if (isSecondScript) return postInTurn(battle, {{1, notice::battleEnds}});
        postInTurn(battle,
                   {{0.5f, notice::soldiersShoot},
                    {3, notice::collectTroops},
                    {5, notice::zombiesFlee},
                    {11, notice::hideOuterSoldiers},
                    {12, notice::tankAppears}});
    };
    return true;
}

static CityGuide* lookAtCargo() {
    DozizedoScene* city = DozizedoScene::shown();
    if (city) city->onMoveToPos(2900, 1140, kMoveCentre, 0, 0.8f, true, true);
    return city ? &city->part<CityGuide>() : nullptr;
}

static bool showCargo(bool guideMode) {
    CityGuide* guide = lookAtCargo();
    if (!guide) return false;
    guide->showCargoBattle(guideMode, false);
    guide->isJumpOverCargoClickGuide = true;  // no lesson follows
    if (guideMode) postNotification(notice::guideEnded);
    return true;
}

static bool showFool() {
    CityGuide* guide = lookAtCargo();
    if (guide) guide->getBattleLayer()->addChild(BattleFoolSceneNew::create(false, true));
    return guide;
}

static bool showSiege() {
    sceneSwitch().gotoScene(kSiegeScene, false, true, 1);
    postInTurn(sceneSwitch().getSceneLayer(), {{1, notice::battleBegins}, {4.5f, notice::battleGoesOn}, {16, notice::battleEnds}});
    return true;
}

template <int id> static bool showReplay() {
    battles().requestTestBattle(id);
    return true;
}

constexpr ShowRow battleShows[] = {
    {"BattleScene",
     [] {
         battles().requestBattleInfo();
         return true;
     },
     "server gm 1"},
    {"BattleVictory", showReplay<1>, "server gm 1"},
    {"BattleDefeat", showReplay<2>, "server gm 1"},
    {"BattleDraw", showReplay<3>, "server gm 1"},
    {"BattlefieldScene", showSiege},
    {"CargoBattle", [] { return showCargo(false); }},
    {"CargoBattleGuide", [] { return showCargo(true); }},
    {"FoolBattle", showFool},
    {"IntroBattle", [] { return showIntro(false); }},
    {"ZombieBattle", [] { return showIntro(true); }},
};

void registerBattle() {
    features::add(battleScenes);
    features::add(battleWindows);
    features::add(battleShows);
}

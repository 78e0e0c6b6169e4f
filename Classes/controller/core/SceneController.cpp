#include "SceneController.h"
#include "Ext/CCLoadSprite.h"
#include "Ext/CCSafeNotificationCenter.h"
#include "Ext/GUI/PopupViewController.h"
#include "Ext/GUI/ScreenCover.h"
#include "Ext/GUI/YesNoDialog.h"
#include "Ext/GUI/levels.h"
#include "Ext/GUI/uiHooks.h"
#include "Ext/notices.h"
#include "GameController.h"
#include "controller/city/CityActors.h"
#include "controller/download/DynamicResourceController.h"
#include "controller/world/WorldMap.h"
#include "engine/base/log.h"
#include "engine/scene/director.h"
#include "records/GlobalData.h"
#include "records/core/gameHooks.h"
#include "records/core/notices.h"

constexpr int kLevels = 12;
constexpr int kHudTag = 2006;

SceneController* SceneController::getInstance() {
    static SceneController* instance = new SceneController;
    return instance;
}

// --- levels

Node* SceneController::getLevelNode(int level) const { return m_container ? m_container->getChildByTag(level) : nullptr; }

static Layer* firstLayer(Node* level) {
    return level && level->getChildrenCount() ? dynamic_cast<Layer*>(level->getChildren().front().get()) : nullptr;
}

Layer* SceneController::getCurrentLayerByLevel(int level) {
    Node* node = getLevelNode(level);
    if (!node) return nullptr;
    if (Layer* layer = firstLayer(node)) return layer;
    Layer* layer = Layer::create();
    node->addChild(layer);
    return layer;
}

Layer* SceneController::getSceneLayer() const { return firstLayer(getLevelNode(0)); }

void SceneController::clearLayerByLevelAndSceneId(int level, int id) {
    Node* node = getLevelNode(level);
    if (node && node->getChildrenCount() && getSceneIdByTag(node->getChildren().front()->getTag()) == id) node->removeAllChildren();
}

void SceneController::onFlyOutPut(int id, int amount) const {
    if (CityActors* city = CityActors::shown()) city->onFlyOutPut(id, amount, -1);
}

static CityActors* shownCity(bool isMain) {
    CityActors* city = CityActors::shown();
    return city && city->getZhuDaoBuild() == isMain ? city : nullptr;
}
CityActors* SceneController::getDozizedoScene() const { return shownCity(true); }
CityActors* SceneController::getDozizedoSceneEx() const { return shownCity(false); }

void SceneController::addGUI() {
    Node* level = getLevelNode(kHudLevel);
    if (!level || level->getChildByTag(kHudTag)) return;
    Node* hud = uiHooks().makeHud();
    if (!hud) return;
    level->addChild(hud, 0, kHudTag);
    m_hasGui = true;
}

void SceneController::removeGUI() {
    if (!std::exchange(m_hasGui, false)) return;
    clearLayerByLevelAndSceneId(kHudLevel, 6);
    uiHooks().endHud();
}

// --- switching

void SceneController::gotoScene(int id, bool save, bool cleanUp, int pointIndex, int worldArg, int extra) {
    bool battle = id == kReplayScene || id == kSiegeScene;
    if (!battle && isGotoSelf(id)) return;
    const SceneRow* row = features::scene(id);
    if (!row) return logWarn("no scene {}", id);
    if (id == kIslandScene && !supportPacks().onCheckResReady(kIslandPacks)) return;  // its window leads there
    // What opened now would go with the old scene. The tutorial lets it come in the new one.
    if (currentSceneId != kLoadingScene) popups().setPushPopEnabled(false);
    if (battle && pointIndex == 1) {
        doLastSceneClear(id);
        doSceneInit({id}, save, cleanUp);
        postNotification(notice::viewChanged);
        return;
    }
    bool animated = row->animated && currentSceneId != kLoadingScene;
    gameHooks().startTransition({id, pointIndex, 0, worldArg}, save, cleanUp, animated, extra);
}

void SceneController::gotoLoading(int) {
    // It would build its scene without a player, or keep the loading screen from leaving.
    gameHooks().abandonTransition();
    if (currentSceneId != kLoadingScene) doLastSceneClear(kLoadingScene);
    doSceneInit({kLoadingScene}, false, true);
}

void SceneController::rebuild() {
    if (!m_container || !getSceneLayer()) return;
    m_container->setContentSize(Director::getInstance()->getWinSize());
    for (int level = 0; level < kLevels; ++level) getLevelNode(level)->setContentSize(m_container->getContentSize());
    postNotification(notice::screenChanged);
    // It is in the middle of a login: it only draws itself anew.
    if (currentSceneId == kLoadingScene) return;
    SceneRequest again{currentSceneId};
    if (const WorldMap* map = WorldMap::shown()) {
        const worldGrid::Place middle = map->middle();
        again.pointIndex = middle.index;
        again.worldArg = middle.kingdom;
    }
    doLastSceneClear(again.id);
    removeGUI();
    doSceneInit(again, false, true);
}

void SceneController::doLastSceneClear(int nextId) {
    if (GlobalData::shared()->pushLaunchAction.empty()) popups().forceClearAll(false);
    if (Layer* old = getSceneLayer()) {
        int id = getSceneIdByTag(old->getTag());
        CCSafeObject<Layer> kept = old;
        old->getParent()->removeChild(old, shouldCleanUpSceneByTag(old->getTag()));
        CCLoadSprite::releaseResourceBySceneId(id);
        if (id == kReplayScene) CCLoadSprite::loadCommonResource();
    }
    if (nextId == kLoadingScene)
        for (int level : {kHintLevel, kCoverLevel})
            if (Node* node = getLevelNode(level)) node->removeAllChildren();
}

void SceneController::doSceneInit(const SceneRequest& request, bool save, bool cleanUp) {
    const SceneRow* row = features::scene(request.id);
    if (!row || !m_container) return logWarn("no scene {}", request.id);
    CCLoadSprite::loadResourceBySceneId(request.id);
    Node* layer = row->create(request);
    if (!layer) return logError("scene {} can't be built", request.id);
    setLayerTag(layer, request.id, save, cleanUp);
    // First: the layer's own entry may ask for it.
    currentSceneId = request.id;
    getLevelNode(0)->addChild(layer);
    if (row->keepsHud) addGUI();
    else removeGUI();
    postNotification(notice::sceneOpened);
    postNotification(notice::viewChanged);
}

void goToCity() { sceneSwitch().gotoScene(kCityScene); }
void goToWorld() { sceneSwitch().gotoScene(kWorldScene); }

// --- the container

bool SceneContainer::init() {
    if (!Scene::init()) return false;
    for (int level = 0; level < kLevels; ++level) {
        Node* node = Node::create();
        node->setContentSize(getContentSize());
        addChild(node, level, level);
    }
    sceneSwitch().m_container = this;
    uiHooks().levelNode = [](int level) { return sceneSwitch().getLevelNode(level); };
    m_keys = KeyListener::create();
    m_keys->onKeyReleased = [](KeyCode key, Event*) {
        if (key == KeyCode::back) keyBackClicked();
    };
    EventDispatcher::getInstance().addEventListenerWithSceneGraphPriority(m_keys, this);
    return true;
}

SceneContainer::~SceneContainer() {
    if (sceneSwitch().m_container == this) sceneSwitch().m_container = nullptr;
}

void SceneContainer::keyBackClicked() {
    int scene = sceneSwitch().currentSceneId;
    if (scene == kLoadingScene) return;
    if (popups().isAnimating()) return;
    PopupBaseView* top = popups().getCurrentPopupView();
    if (const ScreenCover* cover = ScreenCover::shown(); cover && !cover->isUnder(top)) return cover->onBackKey();
    if (top) {
        // A question answers "cancel", a field lowers its keyboard.
        if (top->onBackKey()) return;
        if (popups().getCurrViewCount() > 1) popups().removePopupView(top, true, false);
        else popups().goBackPopupView();
        return;
    }
    const SceneRow* row = features::scene(scene);
    if (row && row->backKey) row->backKey();
}

void SceneController::askToQuit() {
    const std::string& store = GlobalData::shared()->publishRegion;
    GameController* game = GameController::getInstance();
    if (store == "uc_ad" || store == "360") game->platformQuit();
    else YesNoDialog::showQuitDialog(CallFunc::create([game] { game->quitGame(); }));
}

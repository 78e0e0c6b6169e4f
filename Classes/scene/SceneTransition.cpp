#include "SceneTransition.h"
#include "Ext/CCSafeNotificationCenter.h"
#include "Ext/sceneSheets.h"
#include "controller/core/SceneController.h"
#include "controller/platform/SoundController.h"
#include "engine/layout/layout.h"
#include "engine/scene/director.h"
#include "records/GlobalData.h"
#include "records/core/notices.h"
#include "scene/cropscene/CitySky.h"
#include "scene/cropscene/cityCalls.h"
#include "scene/world/DynamicTiledMap.h"
#include "view/hud/hudCalls.h"

constexpr int kTag = 3479, kZ = 10000;

// The city, its island and the world seem to be reached by flying.
static bool isFlownTo(int scene) { return scene == kCityScene || scene == kWorldScene || scene == kIslandScene; }

SceneTransition* SceneTransition::createTransition(const SceneRequest& request, bool save, bool cleanUp, bool animated, int) {
    Scene* running = Director::getInstance()->getRunningScene();
    if (!running || isRunning()) return nullptr;
    auto* transition = createNode<SceneTransition>();
    transition->m_request = request;
    transition->m_save = save;
    transition->m_cleanUp = cleanUp;
    transition->m_animated = animated;
    Layout clouds = Layout::load("ccbi/Cloud");
    transition->setAnimationManager(clouds.animations());
    transition->addChild(clouds.root());
    transition->setPosition(Vec2(Director::getInstance()->getWinSize()) / 2 + Vec2(0, 100));
    if (GlobalData::shared()->sceneTransitionPending) moveHud(false);
    running->addChild(transition, kZ, kTag);
    return transition;
}

static Node* current() {  // null: none
    Scene* scene = Director::getInstance()->getRunningScene();
    return scene ? scene->getChildByTag(kTag) : nullptr;
}

bool SceneTransition::isRunning() { return current(); }

void SceneTransition::abandon() {
    if (auto* transition = dynamic_cast<SceneTransition*>(current())) transition->retainRemoveFromParent();
}

void SceneTransition::onEnter() {
    CCAniNode::onEnter();
    CCSafeNotificationCenter::getInstance()->addObserver(this, &SceneTransition::handleFinishMsg, notice::sceneOpened);
}

void SceneTransition::onExit() {
    CCSafeNotificationCenter::getInstance()->removeAllObserver(this);
    CCAniNode::onExit();
}

void SceneTransition::play(const char* day, const char* night, std::function<void()> then) {
    AnimationManager* timelines = getAnimationManager();
    timelines->setAnimationCompletedCallback(std::move(then));
    timelines->runAnimationsForSequenceNamed(CitySky::checkDayTime() ? day : night);
}

void SceneTransition::start() {
    sounds().playEffects("world_cloud");
    if (!m_animated) return onTransitionMiddleFinish();
    int current = sceneSwitch().currentSceneId;
    Layer* old = sceneSwitch().getSceneLayer();
    bool zoomed = old && current != 11 && isFlownTo(m_request.id) && zoomCityAway(old);
    if (old && !zoomed && isFlownTo(current)) old->runAction(ScaleTo::create(0.2f, old->getScale() - 0.2f));
    m_awaited = 1;
    prepareScene();
    play("FadeIn", "FadeInwuyun", [this] { readyForScene(); });
}

// While the clouds close, so that the scene is soon there when they have.
void SceneTransition::prepareScene() {
    const CCSafeObject<SceneTransition> self = this;
    ++m_awaited;
    std::vector<std::string> sheets = sheetsOfScene(m_request.id);
    if (m_request.id == 11) std::ranges::copy(sheetsOfWorldMap(), std::back_inserter(sheets));
    prepareSheets(sheets, [self](const std::vector<CCSafeObject<Texture>>& textures) {
        self->m_textures = textures;
        self->readyForScene();
    });
    if (m_request.id != 11) return;
    for (const char* file : {DynamicTiledMap::kFile, DynamicTiledMap::kWasteLandFile}) {
        ++m_awaited;
        VQTMXTiledMap::prepareMapInfo(file, [self] { self->readyForScene(); });
    }
}

void SceneTransition::readyForScene() {
    if (--m_awaited == 0 && getParent()) onTransitionMiddleFinish();
}

void SceneTransition::onTransitionMiddleFinish() {
    CCSafeObject<SceneTransition> kept = this;
    sceneSwitch().doLastSceneClear(m_request.id);
    sceneSwitch().doSceneInit(m_request, m_save, m_cleanUp);
    m_textures.clear();
    // A scene that couldn't be built must not leave the clouds over the screen.
    if (getParent() && sceneSwitch().currentSceneId != m_request.id) removeFromParent();
}

void SceneTransition::handleFinishMsg(Ref*) {
    CCSafeNotificationCenter::getInstance()->removeObserver(this, notice::sceneOpened);
    if (GlobalData::shared()->sceneTransitionPending) moveHud(true);
    if (m_animated) runAction(callAfter(0.1f, [this] { playTransitionEnd(); }));
    else retainRemoveFromParent();
}

void SceneTransition::playTransitionEnd() {
    Layer* layer = sceneSwitch().getSceneLayer();
    if (layer && isFlownTo(m_request.id)) {
        layer->setScale(0.7f);
        layer->runAction(ScaleTo::create(0.25f, 1));
    }
    play("FadeOut", "FadeOutwuyun", [this] { retainRemoveFromParent(); });
}

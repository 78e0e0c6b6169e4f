// The map, the actors on its sites, and who gets a tap.
#include "DozizedoBaseScene.h"
#include "Ext/GUI/CCBLoadFile.h"
#include "Ext/notices.h"
#include "Ext/utils/deviceUtils.h"
#include "FunBuild.h"
#include "FunBuildBtnsView.h"
#include "controller/city/FunBuildController.h"
#include "controller/core/SceneController.h"
#include "engine/base/convert.h"
#include "engine/base/log.h"
#include "engine/scene/child.h"
#include "records/GlobalData.h"
#include "records/city/CityState.h"
#include "records/city/notices.h"
#include "records/core/notices.h"
#include "records/data.h"
#include "records/queue/QueueState.h"
#include "view/hud/UIComponent.h"
#include "view/hud/hudCalls.h"

constexpr int kMapTag = 123321;

DozizedoBaseScene::DozizedoBaseScene() = default;
DozizedoBaseScene::~DozizedoBaseScene() = default;

DozizedoBaseScene* DozizedoBaseScene::shown() { return dynamic_cast<DozizedoBaseScene*>(sceneSwitch().getSceneLayer()); }

bool DozizedoBaseScene::isTablet() { return CCCommonUtils::isAdriodPad(); }

// --- the map

bool DozizedoBaseScene::init(const Settings& settings) {
    if (!Layer::init()) return false;
    m_settings = settings;
    m_touchLayer = Layer::create();
    m_touchLayer->setContentSize(settings.size);
    m_touchLayer->setAnchorPoint({});
    addChild(m_touchLayer, 0, kMapTag);
    m_layout = readLayout(settings.layout, nullptr);
    addToMovingLayer(m_layout.root(), 90);
    m_batchNode = addLayer(100);
    m_overlayNode = addLayer(2002);
    m_plateNode = addLayer(2004);
    m_labelLayer = addLayer(2006);
    m_topLayer = addLayer(2008);
    m_buttonLayer = addLayer(2018);
    // Anchors are numbered from 0 whatever the first site is. A missing one stays in the list as
    // null, so that the index keeps matching the site.
    for (int i = 0; i < settings.sites; ++i) m_sites.push_back(anchor(fmt::format("m_node{}", i)));
    if (m_layout.find(fmt::format("m_node{}", settings.sites))) logWarn("{}: Node citys could not more than m_nodeCity!", settings.layout);

    m_viewport = HFViewport::create();
    m_viewport->setViewPortTarget(m_touchLayer);
    m_viewport->setSceneSize(int(settings.size.width), int(settings.size.height));
    m_viewport->setWorldBound({{}, settings.size});
    m_viewport->touchDelegate = this;
    const float fills = m_viewport->getMinZoom();
    // On phones the least zoom is what the viewport reports, but 0.5 if that is under 0.4: 0.3
    // gives 0.5, while 0.45 stays. Below, neither the limit nor the first scale goes under
    // `fills`.
    const float first = isTablet() ? 0.4f : settings.startScale, least = isTablet() ? 0.35f : fills < 0.4f ? 0.5f : fills;
    // A pinch comes to rest above the least zoom, and must be able to rest at the first view.
    m_viewport->setZoomLimitationMin(std::max(fills, std::min(least, first / float(HFViewport::kLowRest))));
    m_viewport->setZoomLimitationMax(isTablet() ? 0.7f : 1.5f);
    m_touchLayer->setScale(std::max(fills, first));
    // Behind the map: bubbles and rings hear a finger first.
    addChild(m_viewport, -1);

    m_observers.on(notice::cityViewBack, [this] { onGoBackOldPos(); });
    m_observers.on(notice::cityViewSaved, [this] { onSaveCurPos(); });
    // The site is read when the notice comes, so this clears the preview shown last.
    m_observers.on(notice::previewGone, [this] { hideTmpBuild(m_previewSite); });
    m_observers.on("MSG_REFRESH_BUILD", [this](String* id) { onUpgradeNewBuild(id->intValue()); });
    m_observers.on(notice::initDone, [this] { refreshInit(); });
    m_observers.on(notice::buildingsMoved, [this](Dictionary* move) { onFinishMoveBuild(*move); });
    return true;
}

Node* DozizedoBaseScene::addLayer(int z) {
    Node* layer = Node::create();
    addToMovingLayer(layer, z);
    return layer;
}

Node* DozizedoBaseScene::anchor(std::string_view name) const {
    Node* node = m_layout.find(name);
    if (!node) logWarn("{} has no {}", m_settings.layout, name);
    return node;
}

void DozizedoBaseScene::onEnter() {
    Layer::onEnter();
    m_tick.every(0.5f, [this] {
        // Nothing is compared before the login and onUpdateInfo() are done, nor while
        // initParseBusy is set.
        if (data().loggedIn && !data().initParseBusy && m_buildingsUp) onEnterFrame();
    });
}

void DozizedoBaseScene::onExit() {
    // Cleared first, so that a notice arriving during the teardown puts up no new actor.
    m_buildingsUp = false;
    for (FunBuild* actor : actors()) {
        actor->onBuildDelete();
        actor->removeFromParent();
    }
    Layer::onExit();
}

void DozizedoBaseScene::onEnterFrame() {
    ++m_ticks;
    buildings().refreshBuildState(*this);
    followRecords();
}

// --- actors

Node* DozizedoBaseScene::getSiteNode(int site) const {
    // Site numbers start at firstSite, the list at 0. Null can mean a site of another map or one
    // whose anchor is missing.
    site -= m_settings.firstSite;
    return site >= 0 && site < m_settings.sites ? m_sites[site].get() : nullptr;
}

FunBuild* DozizedoBaseScene::getBuildNodeByPos(int site) const {
    Node* node = getSiteNode(site);
    // The actor is found by its tag, which putActor() sets to the site number.
    return node ? childOf<FunBuild>(node, site) : nullptr;
}

FunBuild* DozizedoBaseScene::getFunBuildByBuild(int id) const {
    // An id leads to its site, as 5012 to site 12, and the actor there must still carry that id.
    // Once another building has taken the site, the old id finds nothing.
    FunBuild* actor = id > 1000 ? getBuildNodeByPos(buildingIds::placeOf(id)) : nullptr;
    return actor && actor->getBuildId() == id ? actor : nullptr;
}

std::vector<FunBuild*> DozizedoBaseScene::actors() const {
    std::vector<FunBuild*> all;
    for (int i = 0; i < m_settings.sites; ++i)
        if (FunBuild* actor = getBuildNodeByPos(m_settings.firstSite + i)) all.push_back(actor);
    return all;
}

void DozizedoBaseScene::putActor(int site, int id) {
    Node* node = getSiteNode(site);
    if (!node) return;
    // The old actor is told before it goes, and has to be gone before the new one is added, or the
    // site would hold two with the same tag.
    if (FunBuild* old = getBuildNodeByPos(site)) {
        old->onBuildDelete();
        // It may be the one that asked.
        old->retainRemoveFromParent();
    }
    // An id without a record falls back to the site number, which makes an empty site.
    FunBuild* actor = FunBuild::create(*this, id && buildings().getFunbuildById(id) ? id : site);
    node->setContentSize(actor->getContentSize());
    node->addChild(actor, 0, site);
    actor->setNamePos(node->getPosition(), zOf(node));
    // While onUpdateInfo() fills a fresh scene the flag is still down, so its many calls end in a
    // single onActorsChanged().
    if (m_buildingsUp) onActorsChanged();
}

void DozizedoBaseScene::onUpdateInfo() {
    for (auto& [id, record] : cityState().buildingMap) {
        const int site = buildingIds::placeOf(id);
        // The records cover both maps; this skips the buildings of the other one.
        if ((site < buildingIds::kIsland) != getZhuDaoBuild()) continue;
        // The first record for a site keeps it, and a second is logged and left out. Empty sites
        // are filled afterwards, when it is known what stayed free.
        if (!getSiteNode(site) || getBuildNodeByPos(site)) logWarn("building {} has no free site", id);
        else putActor(site, id);
    }
    for (int site = m_settings.firstSite; site < m_settings.firstSite + m_settings.sites; ++site)
        if (!getBuildNodeByPos(site)) putActor(site, 0);
    m_buildingsUp = true;
    onActorsChanged();
}

// A new login or the repair after a refusal replaces the records without a word to the actors.
void DozizedoBaseScene::followRecords() {
    // actors() returns a list of its own, so actors can be replaced inside the loop.
    for (FunBuild* actor : actors())
        if (actor->isOutdated()) putActor(actor->getSite(), actor->getBuildId());
    for (auto& [id, record] : cityState().buildingMap) {
        FunBuild* actor = getBuildNodeByPos(buildingIds::placeOf(id));
        // Catches a building that has a record while its site still looks empty. One that is
        // merely `placed` is left alone.
        if (actor && actor->isSite() && record.state != buildingState::placed) putActor(actor->getSite(), id);
    }
}

void DozizedoBaseScene::onUpgradeNewBuild(int id) {
    // Before the actors are up this does nothing: onUpdateInfo() goes through the records anyway.
    if (m_buildingsUp && buildings().getFunbuildById(id)) putActor(buildingIds::placeOf(id), id);
}

void DozizedoBaseScene::onCreateErrorBuild(int id) {
    // Emptied only if that very building is shown, so a late refusal can't wipe out another one on
    // the site.
    if (hasActor(id)) putActor(buildingIds::placeOf(id), 0);
}

void DozizedoBaseScene::onOpenBuildEnd(int id) {
    if (!hasActor(id)) onCreateBuild(id);
}

void DozizedoBaseScene::refreshInit() {
    // Queue keys that name no building drop out in onUpgradeNewBuild(), which looks for a record.
    for (auto& [qid, queue] : queueState().queueMap)
        if (queue.finishTime > 0) onUpgradeNewBuild(toInt(queue.key));
}

void DozizedoBaseScene::onFinishMoveBuild(const Dictionary& move) {
    if (!m_buildingsUp || !move.has("pos1") || !move.has("pos2")) return;
    putActor(move.getInt("pos2"), move.getInt("newBuild1"));
    putActor(move.getInt("pos1"), move.getInt("newBuild2"));
    // Both sites are refilled before either building is told of the move.
    for (const char* moved : {"newBuild1", "newBuild2"}) tell(move.getInt(moved), &FunBuild::onChangeEnd);
}

void DozizedoBaseScene::showTmpBuild(int site, int type) {
    m_previewSite = site;
    if (FunBuild* actor = getBuildNodeByPos(site)) actor->showTmpBuild(type);
}

void DozizedoBaseScene::hideTmpBuild(int site) {
    if (FunBuild* actor = getBuildNodeByPos(site)) actor->hideTmpBuild();
}

void DozizedoBaseScene::stopShadow(int id) {
    if (FunBuild* actor = getFunBuildByBuild(id)) actor->stopShadow();
}

void DozizedoBaseScene::closeRings() {
    // Also one that waits for the camera.
    m_ringDelay.stop();
    hideBtnsView();
}

// --- fingers

void DozizedoBaseScene::onSingleTouchBegin(Touch* touch) {
    if (m_deaf) return;
    hideLoginPrompt();
    // The site is remembered and not the actor, which may have been replaced since the last touch.
    if (FunBuild* before = getBuildNodeByPos(m_touchedSite)) {
        before->setWhite();
        before->stopShadow();
    }
    // Where two overlap, the one that is seen.
    FunBuild* front = nullptr;
    // The lowest corner wins, and on a tie the later site. The search doesn't stop at the first
    // hit, because a later actor may lie in front of it.
    for (FunBuild* actor : actors())
        if (actor->onTouchBegan(touch, nullptr) && (!front || actor->corner().y <= front->corner().y)) front = actor;
    m_touchedSite = front ? front->getSite() : -1;
    // With the last tap forgotten, the next one on that building opens it again instead of
    // counting as the second.
    if (!front || buildings().isMoveMode()) onResetLastBuildId();
}

bool DozizedoBaseScene::offerTap(Touch* touch, TapRank from, TapRank to) {
    // The multimap keeps takers in the order of TapRank, and those of one rank in the order they
    // signed up. The first that answers true ends the search.
    for (auto taker = m_tapTakers.lower_bound(from); taker != m_tapTakers.upper_bound(to); ++taker)
        if (taker->second(touch)) return true;
    return false;
}

void DozizedoBaseScene::onSingleTouchEnd(Touch* touch) {
    // A tap may lead to another scene.
    CCSafeObject<Node> kept = this;
    // Plants and zombies are asked before closeRings(), so a tap they take leaves an open ring
    // alone.
    if (m_deaf || !m_buildingsUp || !acceptsTap() || offerTap(touch, TapRank::plants, TapRank::zombies)) return;
    closeRings();
    if (offerTap(touch, TapRank::people, TapRank::talk)) return onResetLastBuildId();
    if (FunBuild* actor = getBuildNodeByPos(m_touchedSite)) {
        // The second tap on a building has only closed its ring.
        m_lastTapped = m_lastTapped == m_touchedSite ? -1 : m_touchedSite;
        if (m_lastTapped < 0 || m_tapPause.isRunning()) return;
        // For the next 0.2 seconds a tap on another building opens nothing.
        m_tapPause.once(0.2f, [] {});
        actor->onTouchEnded(touch, nullptr);
    } else if (!buildings().isMoveMode() && !offerTap(touch, TapRank::land, TapRank::signs)) {
        onTapOnGround(touch);
    }
}

void DozizedoBaseScene::onTapOnGround(Touch* touch) {
    if (UIComponent* hud = UIComponent::getInstance()) hud->showClickEff(touch->getLocation());
}

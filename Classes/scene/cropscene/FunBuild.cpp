// What a building or a site looks like, and how it gets onto the map.
#include "FunBuild.h"
#include "DozizedoScene.h"
#include "Ext/CCCommonUtils.h"
#include "Ext/GUI/screenOwner.h"
#include "FunBuildState.h"
#include "buildingParts.h"
#include "citySites.h"
#include "controller/city/FoodShopController.h"
#include "controller/city/FunBuildController.h"
#include "controller/city/buildingFacts.h"
#include "controller/items/ToolController.h"
#include "engine/base/convert.h"
#include "engine/host/settings.h"
#include "engine/scene/actions.h"
#include "records/GlobalData.h"
#include "records/city/notices.h"
#include "records/queue/queueTypes.h"
#include "records/troops/notices.h"
#include "records/tutorial/notices.h"
#include "view/exploration/exploration.h"

using namespace buildingTypes;

constexpr int kFirstInnerSite = 6, kLastInnerSite = 55, kOuterWallSite = 42;
constexpr int kDecorationTag = 88, kPlainCastle = 100, kShadowTag = 1, kFaintPicture = 150;
constexpr Vec2 kInnerMiddle{150, 80}, kFieldMiddle{93, 56};

static bool isFirstField(int site) { return site >= 32 && site <= 36; }  // their ground shows in the tutorial too

static std::string layoutOf(const std::string& pic) { return fmt::format("{}_{}_1", pic, GlobalData::shared()->cityArtSet); }

// The figure that stands in for a type's picture; null for most.
static VQSkeletonAnimation* skeletonOf(const std::string& pic) {
    if (pic.size() < 3) return nullptr;
    const std::string name = "spine" + pic.substr(3), file = "Spine/Building/" + name + "_1.json", atlas = "Building/" + name + "_1.atlas";
    if (!VQSkeletonDataManager::shared()->isSkeletonExist(file, atlas)) return nullptr;
    auto* skeleton = VQSkeletonAnimation::createWithFile(file, atlas);
    skeleton->setAnimation(0, name == "spine416000" ? "animation" : "default", true);
    return skeleton;
}

FunBuild::FunBuild(DozizedoBaseScene& city, int idOrSite) : m_city(city), m_buildId(idOrSite) {}
FunBuild::~FunBuild() = default;

FunBuild* FunBuild::create(DozizedoBaseScene& city, int idOrSite) {
    FunBuild* actor = autoreleased(new FunBuild(city, idOrSite));
    if (actor->isSite()) actor->initSite();
    else if (actor->getType() != kNoArt) actor->initBuilding();
    return actor;
}

FunBuildInfo* FunBuild::info() const { return isSite() ? nullptr : buildings().getFunbuildById(m_buildId); }
std::string FunBuild::getUUID() const { return info() ? info()->uuid : ""; }
bool FunBuild::isOutdated() const { return !isSite() && (!info() || (m_layoutNode && info()->level != m_level)); }
int FunBuild::getCurPos() const { return getSite() >= kFirstInnerSite && (!isSite() || getSite() <= kLastInnerSite) ? getSite() : -1; }
int FunBuild::standingDepth(int n) const { return cityDepth(m_zOrder, int(getContentSize().height / 2), n); }
Node* FunBuild::picture() const { return m_spine ? static_cast<Node*>(m_spine) : m_spr ? m_spr.get() : m_tileSpr.get(); }

void FunBuild::setNamePos(Vec2 corner, int z) {
    m_corner = corner;
    m_zOrder = z;
    if (!m_tileSpr && !m_layoutNode) return;
    m_upNode = put(Node::create(), m_city.getLabelLayer(), {}, 0);
    m_centerNode = put(Node::create(), m_city.getLabelLayer(), Vec2(getContentSize()) / 2, 0);

    const bool inner = citySites::isInner(getSite());
    m_tileFrame =
        put(CCLoadSprite::createSprite("Tile_frame.png"), m_city.getBatchNode(), inner ? kInnerMiddle : kFieldMiddle, kGroundDepth + 1);
    m_tileFrame->setScale(inner ? 1.3f : 1);
    m_tileFrame->setVisible(false);
    if (isSite()) placeSite();
    else placeBuilding();
    listen();
    if (getType() == kDiner) foodShops().setFoodShopBuild(this);
}

void FunBuild::onBuildDelete() {
    hideTmpBuild();
    changeBg();
    removeFunBuildState();
    if (m_glow) m_glow->removeFromParent();
    for (auto& node : std::exchange(m_sprites, {})) node->removeFromParent();
    if (auto* city = dynamic_cast<DozizedoScene*>(&m_city); city && getType() == kHeadquarters) city->removeCustomBatchLayer();
}

void FunBuild::addFunBuildNode(Node* node) { put(node, m_city.getTopLayer(), {getContentSize().width / 2, 0}, m_zOrder); }

// What it hears. Notices about one building carry its id.
void FunBuild::listen() {
    auto onOwn = [this](const char* notice, void (FunBuild::*then)()) {
        m_observers.on(notice, [this, then](Integer* id) {
            if (id->getValue() == m_buildId) (this->*then)();
        });
    };
    m_observers.on(notice::moveBegun, [this](String* site) { onMoveBuild(site->intValue()); });
    m_observers.on(notice::moveUndone, [this](String* site) { onCancelLastMoveBuild(site->intValue()); });
    m_observers.on(notice::moveEnded, [this] { onCancelMoveBuild(); });
    if (isSite()) return;
    onOwn(notice::timeBarNeeded, &FunBuild::setTime);
    onOwn(notice::boostChanged, &FunBuild::checkIncreasedStatus);
    m_observers.on("msg_play_build_shadow", [this](String* id) {
        if (id->intValue() == m_buildId) pulse({107, 205, 26});
    });
    m_observers.on("msg_stop_build_shadow", [this](String* id) {
        if (id->intValue() == m_buildId) stopShadow();
    });
    if (queueTypes::ofBuilding(getType()) > 0) {
        onOwn(notice::bubbleCollected, &FunBuild::onRemoveBuildState);
        onOwn(notice::recruitsCame, &FunBuild::onPlayParticle);
        m_observers.on(notice::troopsReady, [this](String* text) { quickProduceTroop(text->str()); });
    }
    if (producer(getType())) m_observers.on(notice::harvestBySkill, [this](String* seconds) { showHarvestAni(seconds->intValue()); });
    if (getType() == kHospital) m_observers.on(notice::guideTreat, [this] { onGuideCure(); });
    if (getType() == kInfantryBarracks) m_observers.on(notice::guideTrain, [this](Integer* which) { onGuideTrain(which->getValue()); });
    if (getType() == kWall) m_ownTick.every(1, [this] { showWallPop(); });
    if (getType() == kTrapWorks) m_observers.on(notice::fortSkillUsed, [this](String* traps) { playFortSkillEffect(traps->str()); });
    if (getType() == kRadar) {
        m_observers.on(notice::guideRepair, [this] { showFixBubble(); });
        m_observers.on(notice::guideWarningLight, [this] { afterWatchTowerFixed(true); });
        m_observers.on(notice::watchtowerRepaired, [this] { afterWatchTowerFixed(false); });
    }
}

// --- an empty site

// 0 where there is a choice, or nothing to build.
static int onlyTypeOn(int site) {
    const std::string& types = buildings().getBuildByPos(site);
    return types.find(';') == types.npos ? toInt(types) : 0;
}

// Says what is to stand here: a requirement that names a building not yet built leads nowhere else.
static Node* siteSign(int type) {
    const Layout layout = readLayout("SiteSign", nullptr);
    const std::string id = std::to_string(type);
    if (Node* holder = layout.find("m_picNode"))
        holder->addChild(CCCommonUtils::setSpriteMaxSize(CCLoadSprite::createSprite(buildingPicture(type)), 124));
    if (auto* name = dynamic_cast<Label*>(layout.find("m_siteName"))) name->setString(CCCommonUtils::getNameById(id));
    return layout.root();
}

void FunBuild::initSite() {
    const int owner = m_city.getZhuDaoBuild() ? onlyTypeOn(getSite()) : 0;
    m_tileSpr = CCLoadSprite::createSprite(owner ? "site_foundation.png" : m_city.sitePicture(getSite()));
    if (owner) m_tileSpr->addChild(m_siteSign = siteSign(owner));
    m_tileSpr->setScale(citySites::isInner(getSite()) ? 1 : 0.6f);
    setContentSize(citySites::isInner(getSite()) ? Size(300, 160) : m_tileSpr->boundingBox().size);
    // The corners of its picture lie over the neighbours' ground.
    const Size ground = m_tileSpr->getContentSize();
    m_tileSpr->addChild(m_touchNode = Node::create());
    m_touchNode->setContentSize({0.75f * ground.width, ground.height});
    m_touchNode->setPositionX(0.125f * ground.width);
    showTileWithoutBuild();
    if (getSite() == kOuterWallSite && citySites::isOpen(getSite())) postNotification(notice::outerWallShown);
    if (needsTutorial() && citySites::isField(getSite()) && !isFirstField(getSite())) m_tileSpr->setVisible(false);
    m_observers.on(notice::tileOpened, [this] { unLockTile(-1); });
    m_observers.on(notice::tileOpened, [this](Integer* site) { unLockTile(site->getValue()); });
}

void FunBuild::placeSite() {
    m_depth = standingDepth(0);
    put(m_tileSpr.get(), m_city.getBatchNode(), Vec2(getContentSize()) / 2, kGroundDepth);
    // The picture of what may be built there.
    if (!m_city.getZhuDaoBuild()) m_tileSpr->setOpacity(kFaintPicture);
}

void FunBuild::showTileWithoutBuild() {
    if (!m_tileSpr) return;
    const int zone = citySites::zoneState(getSite());
    m_tileSpr->setVisible(zone ? zone == 2 : citySites::isOpen(getSite()) || getSite() == kLastInnerSite || !m_city.getZhuDaoBuild());
}

void FunBuild::unLockTile(int site) {
    const bool named = site == getSite();
    const int zone = citySites::zoneState(getSite());
    if (zone == 1) return m_tileSpr->setVisible(false);
    if (!named && (zone != 2 || m_tileSpr->isVisible())) return;
    m_tileSpr->setVisible(true);
    m_tileSpr->setOpacity(0);
    m_tileSpr->runAction(FadeIn::create(named ? 0.3f : 1));
}

// The picture of a type as it would stand here.
void FunBuild::showTmpBuild(int type) {
    hideTmpBuild();
    const std::string pic = CCCommonUtils::getPropById(std::to_string(type), "pic");
    if (pic.empty()) return;
    const Layout layout = readLayout(layoutOf(pic), nullptr);
    m_preview = layout.root();
    for (const char* mark : {"m_lvBG", "m_arrSpr", "m_bloodNode"})
        if (Node* node = layout.find(mark)) node->setVisible(false);
    if (Node* skeleton = skeletonOf(pic)) {
        m_preview->addChild(skeleton);
        if (Node* sprite = layout.find("m_spr")) sprite->setVisible(false);
    }
    showSite(false);
    m_preview->setName("preview");
    m_preview->setPosition(m_corner);
    m_city.getBatchNode()->addChild(m_preview, depth(10));
}

void FunBuild::hideTmpBuild() {
    if (m_preview) m_preview->removeFromParent();
    m_preview = nullptr;
    showSite(true);
}

// What stands on it before anything is built: a sign, or on the island a picture of the building.
void FunBuild::showSite(bool shown) {
    if (m_siteSign) m_siteSign->setVisible(shown);
    else if (m_tileSpr && !m_city.getZhuDaoBuild()) m_tileSpr->setOpacity(shown ? kFaintPicture : 0);
}

// --- a building

void FunBuild::bindLayout(const Layout& layout) {
    using W = FunBuild;
    static constexpr Binding<W> table[] = {SAME_NAMES(W, m_arrSpr, m_fireNode, m_heroNode, m_lvBG, m_lvNode, m_spr, m_touchNode)};
    static constexpr Binding<W> castle[] = {SAME_NAMES(W, m_bloodNode, m_progress, m_progressValue)};
    static constexpr Binding<W> gate[] = {SAME_NAMES(W, m_door)};
    layout.bind(*this, table);
    if (getType() == kHeadquarters) layout.bind(*this, castle);
    if (getType() == kWall) layout.bind(*this, gate);

    m_layoutNode = layout.root();
    if (Node* edge = layout.find("m_edge1")) edge->setVisible(buildings().currentBlockId > buildings().zoneMaxCount);
    if (Node* decoration = layout.find("m_cityDecoration")) decoration->setVisible(false);
    if (Node* seasonal = m_layoutNode->getChildByTag(kDecorationTag))
        seasonal->setVisible(CCCommonUtils::checkIsOpenByKey("halloween_decoration_switch") && !isInTutorial());
}

void FunBuild::initBuilding() {
    const FunBuildInfo& record = *info();
    m_level = record.level;
    if (getType() == kHeadquarters) UserDefault::getInstance().setIntegerForKey("FUN_BUILD_MAIN", m_level);
    load(layoutOf(record.pic));
    const Rect area = m_touchNode->boundingBox();
    setContentSize({std::floor(2 * area.origin.x + area.size.width), std::floor(2 * area.origin.y + area.size.height)});
    m_arrSpr->setVisible(false);
    refreshHealthValue(0);

    m_lvLabel = CCLabelVQBMFont::create(std::to_string(std::max(m_level, 1)), "Arial_Bold.fnt");
    m_lvLabel->setFontSize(m_lvBG->boundingBox().size.width * 0.52f);
    m_lvLabel->setAnchorPoint(kAnchorMiddle);
    if (record.open > buildings().getMainCityLv() && getType() != kHeadquarters) m_lockSpr = CCLoadSprite::createSprite("build_lock.png");
    if (m_door && isInTutorial()) m_door->setVisible(false);
    showLevel();

    if ((m_spine = skeletonOf(record.pic))) {
        m_spr->setVisible(false);
        if (producer(getType())) runBuildSpine("growth");
    }
    playTimeline("Default Timeline");
    if (getType() == kOilWell) playTimeline("animation");

    if (getType() == kHeadquarters) m_observers.on(notice::skinReady, [this] { showSkin(tools().getReadySkin()); });
    if (getType() == kHeadquarters)
        m_observers.on(notice::skinTried, [this](String* goods) {
            const std::string skin = goods->intValue() == kPlainCastle ? "" : tools().skinOfGoods(goods->intValue());
            if (!skin.empty() || goods->intValue() == kPlainCastle) showSkin(skin);
        });
}

void FunBuild::placeBuilding() {
    m_depth = getType() == kFarm ? kCropsDepth : standingDepth(0);
    if (m_spine) put(m_spine.get(), m_city.getBatchNode(), {}, depth(9));
    put(m_layoutNode.get(), m_city.getBatchNode(), {}, depth(10));

    // Plates lie over all buildings, each kind together: between them they would cost two draw calls a building.
    put(m_lvBG.get(), m_city.getPlateNode(), m_lvBG->getPosition(), 0);
    put(m_arrSpr.get(), m_city.getPlateNode(), m_arrSpr->getPosition(), 1);
    put(m_lvLabel.get(), m_city.getPlateNode(), m_lvNode->getPosition(), 2);
    if (m_lockSpr) put(m_lockSpr.get(), m_city.getOverlayNode(), Vec2(getContentSize()) / 2, 0);
    if (m_bloodNode) put(m_bloodNode.get(), m_city.getLabelLayer(), m_bloodNode->getPosition(), 1);
    m_particles = put(Node::create(), m_city.getLabelLayer(), {}, 0);
    m_speParticles = put(Node::create(), m_city.getLabelLayer(), {}, 0);
    drowEffectSpr();
    createTips();
    if (getType() == kMissileSilo) showMissiles();
    if (getType() == kRadar) showWatchTowerCrash();
    if (getType() == kHeadquarters) showSkin(tools().getReadySkin());
    if ((m_heroTimer = makeHeroTimer(getType()))) addFunBuildNode(m_heroTimer);
    setTime();
}

void FunBuild::showSelf() {
    if (!m_layoutNode) return;
    for (Node* piece : std::initializer_list<Node*>{this, m_layoutNode, m_touchNode, m_upNode}) piece->setVisible(true);
    for (Node* piece : std::initializer_list<Node*>{picture(), m_arrSpr, m_lvBG, m_lvLabel, m_tileFrame}) piece->setOpacity(255);
    onCancelMoveBuild();
    showLevel();
    if (getType() == kHeadquarters) showSkin(tools().getReadySkin());
    else picture()->setVisible(true);
    canShowState();
}

void FunBuild::showLevel() {
    const bool shown = m_work == Work::none && !m_lockSpr && getType() != kWorkshop && (!m_door || m_door->isVisible());
    m_lvLabel->setVisible(shown);
    m_lvBG->setVisible(shown);
}

void FunBuild::showSkin(const std::string& skin) {
    auto& city = static_cast<DozizedoScene&>(m_city);
    m_spr->setVisible(skin.empty());
    if (m_upCCB) {  // it stands in front of either
        changeBg();
        showUping();
    }
    if (skin.empty()) return city.removeCustomBatchLayer();
    Node* layer = city.createCustomBatchLayer(skin);
    Sprite* castle = CCLoadSprite::createSpriteWithDefault(skin + ".png", "pic400000_2.png");
    castle->setName("castle " + skin);
    castle->setPosition(m_corner + Vec2(272, 237));
    layer->addChild(castle);
}

void FunBuild::runBuildSpine(const std::string& animation) {
    if (m_spine) m_spine->setAnimation(0, animation, true);
}

// --- the lock of a building that the main building doesn't allow yet

void FunBuild::onOpenLock() {
    if (!m_lockSpr || m_lockCanOpen || !info() || buildings().getMainCityLv() < info()->open) return;
    m_lockCanOpen = true;
    auto jump = [](float up) { return Ease::create(MoveBy::create(0.5f, {0, up}), Curve::elasticIn); };
    m_lockSpr->runAction(RepeatForever::create(Sequence::create(jump(10), jump(-10))));
}

void FunBuild::playOpenLock() {
    if (!m_lockSpr) return;
    m_lockCanOpen = false;
    m_lockSpr->removeFromParent();
    m_lockSpr = nullptr;
    showLevel();
}

// --- tints. The pieces of the wall follow its gate.

void FunBuild::tint(Color3B color, const char* wallNotice) {
    if (Node* node = picture()) {
        node->stopActionByTag(kShadowTag);
        node->setColor(color);
    }
    if (m_buildId == buildingIds::kWall) postNotification(wallNotice);
}

void FunBuild::setGary() { tint({166, 166, 166}, notice::wallGreyed); }
void FunBuild::setWhite() { tint({255, 255, 255}, notice::wallBrightened); }

void FunBuild::playShadow() {
    if (!picture() || getType() == kAssistanceCentre) return;
    if (getType() == kDepot && timelines()->hasSequence("animation")) return timelines()->runAnimationsForSequenceNamed("animation");
    tint({255, 255, 255}, notice::wallShadowPlays);
    pulse({166, 166, 166});
}

void FunBuild::pulse(Color3B color) {
    picture()->stopActionByTag(kShadowTag);
    picture()
        ->runAction(RepeatForever::create(Sequence::create(TintTo::create(0.5f, color), TintTo::create(0.5f, 255, 255, 255))))
        ->setTag(kShadowTag);
}

void FunBuild::stopShadow() {
    tint({255, 255, 255}, notice::wallShadowStops);
    if (getType() == kDepot || getType() == kLogisticsService) playTimeline("Default Timeline");
}

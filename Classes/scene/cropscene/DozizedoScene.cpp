#include "DozizedoScene.h"
#include "Ext/CCCommonUtils.h"
#include "Ext/CCDevice.h"
#include "Ext/DebugHelper.h"
#include "Ext/GUI/screenOwner.h"
#include "Ext/LocalController.h"
#include "Ext/notices.h"
#include "Ext/shorthands.h"
#include "FunBuild.h"
#include "citySites.h"
#include "commands/CommandBase.h"
#include "controller/city/FunBuildController.h"
#include "controller/city/cityVisit.h"
#include "controller/core/GameController.h"
#include "controller/core/SceneController.h"
#include "controller/dailyrewards/PortActController.h"
#include "controller/download/UpdateManager.h"
#include "controller/net/netHooks.h"
#include "controller/platform/PushUtil.h"
#include "controller/platform/SoundController.h"
#include "controller/stages/QHTDGameController.h"
#include "engine/base/convert.h"
#include "engine/host/settings.h"
#include "engine/scene/actions.h"
#include "engine/scene/director.h"
#include "records/GlobalData.h"
#include "records/battle/notices.h"
#include "records/city/notices.h"
#include "records/core/EffectState.h"
#include "records/core/gameHooks.h"
#include "records/core/notices.h"
#include "records/data.h"
#include "records/hud/notices.h"
#include "records/payment/notices.h"
#include "records/queue/QueueState.h"
#include "records/stages/notices.h"
#include "scene/stages/CityDefence.h"
#include "special/CitySpecials.h"
#include "view/account/account.h"
#include "view/download/UpdateAnnouncePopUpView.h"
#include "view/hud/UIComponent.h"
#include "view/payment/paymentWindows.h"
#include "view/store/store.h"
#include "view/tutorial/tutorial.h"
#include "view/upgrade/BuildUpgradeView2.h"
#include "view/world/world.h"

constexpr Size kMapSize{4698, 3798};
constexpr int kFlashTag = 987654;
constexpr int kTapWhileLocked = 5, kTapInBattle = 7;  // as the tutorial's reports count

static void note(const char* step) { game().setLoadingLog("DozizedoScene", step); }

static void tellServer(const char* command, const char* key = nullptr, const std::string& value = "") {
    auto* request = new SimpleCommand(command);
    if (key) request->putParam(key, value);
    request->sendAndRelease();
}

static Action* bobbing(int side) {
    return RepeatForever::create(Sequence::create(MoveBy::create(0.5f, {30.f * side, 50}), MoveBy::create(0.5f, {-30.f * side, -50})));
}

Sprite* makeHand(int side) {
    Sprite* hand = CCLoadSprite::createSprite("UI_hand.png");
    hand->setAnchorPoint({0, 0.5f});
    hand->setFlippedX(side < 0);
    hand->runAction(bobbing(side));
    return hand;
}

// --- coming and going

bool DozizedoScene::init() {
    for (int sheet : {36, 200}) CCLoadSprite::autoDoResourceByCommonIndex(sheet, this);
    const int style = data().cityArtSet;
    if (!DozizedoBaseScene::init({style ? fmt::format("DozizedoCities_{}", style) : "DozizedoCities", kMapSize, 0, kSites, 0.5f, 70}))
        return false;
    sceneSwitch().setPreSceneId(kCityScene);
    printDebugKeyInfo("DozizedoScene", true);
    note("init");

    m_skinNode = addLayer(200);
    m_namePlates = addLayer(2998);
    m_namePlates->setVisible(false);
    m_hand = makeHand(1);
    hideFlyArrow();
    addToMovingLayer(m_hand, 2019);
    for (int i = 0; i < 3; ++i)  // houses in front of everything; not every style has them
        if (SpriteFrame* frame = CCLoadSprite::getSF(fmt::format("loufangzhedang_{}.png", i + 1))) {
            Sprite* houses = Sprite::createWithSpriteFrame(frame);
            houses->setAnchorPoint({});
            houses->setPositionX(2046.f * i);
            addToMovingLayer(houses, 2001);
        }
    placeMap();

    m_observers.on(notice::headquartersUpgraded, [this] { onOpenNewBuild(); });
    m_observers.on(notice::moveCamera, [this](Dictionary* to) {
        onMoveToPos(float(to->getDouble("x")),
                    float(to->getDouble("y")),
                    kMoveCentre,
                    float(to->getDouble("time")),
                    float(to->getDouble("scale")),
                    true);
    });
    m_observers.on(notice::windowOpened, [this] { hideFlyArrow(); });
    m_observers.on("msg_visibel_dozizedo_scene", [this](Bool* visible) { setVisible(visible->getValue()); });

    m_parts = makeCityParts(*this);
    for (CityPart* part : m_parts) addChild(part, 1);
    if (data().cityPoint <= 0) showCityCrash();
    return true;
}

void DozizedoScene::placeMap() {
    const bool beginner = player().level == 1 && player().exp == 0;
    m_freshStart = beginner || cityVisit().cameraX == CityVisit::kNoCamera;
    const bool showsPort = portActs().isCanRwd() && !isInTutorial() && !beginner;
    Vec2 position{showsPort ? -1547.f : -1050.f, window().height - kMapSize.height};
    if (!m_freshStart && !showsPort) position = Vec2(cityVisit().cameraX, cityVisit().cameraY);
    moveLayer(position, getTouchLayerScale(), 0, true);
    if (!m_freshStart) return;

    UserDefault& settings = UserDefault::getInstance();
    settings.setStringForKey("hideQuestGuide", needsTutorial() ? "hideQuest" : "");
    if (needsTutorial()) CCLoadSprite::autoDoResourceByDozizedoIndex(32, this);
    else settings.setStringForKey("onFixWatchTower", "");
}

// What the login has announced; it counts from the next start. The manager lives as long as it works.
static void downloadXML(float) {
    data().updateCheckStarted = true;
    CCSafeObject<UpdateManager>::adopt(new UpdateManager)->update();
}

void DozizedoScene::onEnter() {
    DozizedoBaseScene::onEnter();
    for (int sheet : {2, 8}) {
        ++m_sheetsAwaited;
        auto loaded = CallFunc::create(live(this, [this] {
            if (--m_sheetsAwaited == 0 && isRunning()) buildingCallBack();
        }));
        CCLoadSprite::autoDoLoadResourceAsync("Dozizedo/Dozizedo_%d.plist", loaded, data().cityArtSet * 10 + sheet, this);
    }
    CCLoadSprite::giveupDozizedoResourceCacheWhenLoading();
    if (!needsTutorial()) sounds().playBGMusic("m_city");
    if (data().levelUpReward != -1 && data().levelUpReward < player().level) postNotification(notice::playerLevelUp);
    reportEntry();
    if (!data().updateCheckStarted) scheduleOnce(downloadXML, 3, "downloadXML");
    scheduleOnce(
        [isLed = cityVisit().lead != nullptr](float) {
            if (!isLed) remindToLink();  // who comes for something is reminded another time
            UpdateAnnouncePopUpView::showUpdateAnnounce();
        },
        1,
        "showUpdateAnnounce");
}

void DozizedoScene::reportEntry() {
    constexpr size_t kLongestLink = 250;
    UserDefault& settings = UserDefault::getInstance();
    std::string& link = g_theBranchLinkData;
    if (link.empty()) link = settings.getStringForKey("BranchLinkData");
    if (link.size() > kLongestLink) {
        link.clear();
        settings.setStringForKey("BranchLinkData", "");
        settings.flush();
    }
    // Earlier versions marked a used link under its bare text.
    if (!link.empty() && settings.getStringForKey(usedLinkKey(link)).empty() && settings.getStringForKey(link) != "OK")
        (new SimpleCommand("Branch.LinkData"))
            ->with("data", link)
            ->then([used = link](const Dictionary&) {
                UserDefault::getInstance().setStringForKey("BranchLinkData", "");
                markLinkUsed(used);
            })
            ->sendAndRelease();

    const int mode = data().appsflyerOpt, level = buildings().getMainCityLv();
    if (mode == 1 || (mode == 2 && !needsTutorial()) || (mode == 3 && level > 1) || (mode == 4 && level > 4)) CCDevice::initAppsFlyer();

    if (cityVisit().cameraX == CityVisit::kNoCamera) {
        PushUtil::getInstance()->onLoginComplete();
        tellServer("user.xml.ver.set", "version", data().xmlVersion);
    }
    cityDefenceGame().enterCity()->sendAndRelease();
}

void DozizedoScene::buildingCallBack() {
    note("buildingCallBack");
    if (areBuildingsUp()) return;
    if (!data().loggedIn || data().initParseBusy) return scheduleOnce([this](float) { buildingCallBack(); }, 0.5f, "buildings");
    onUpdateInfo();
    startCamera();
    for (CityPart* part : m_parts) part->onBuildingsUp();
    onEnterFrame();
    onOpenNewBuild();
    game().enableQueryHistoryPurchase();
}

void DozizedoScene::startCamera() {
    const Node* lord = anchor("m_lingzhuNode");
    Vec2 target = (lord ? lord->getPosition() : Vec2(kMapSize) / 2) + (isTablet() ? Vec2(50, 20) : Vec2(120, -130));
    float duration = 0.5f;
    if (!std::exchange(cityVisit().cameraPlaced, true)) {
        // A notice opened the app, and leads on.
        if (!data().startType.empty()) return;
        if (needsTutorial()) {
            target = {1475, 1875};
            duration = 0;
        }
        target += Vec2(-200, 500);
    }
    onMoveToPos(target.x, target.y, kMoveCentre, duration, isTablet() ? 0.45f : 0.5f, true);
}

void DozizedoScene::onEnterFrame() {
    DozizedoBaseScene::onEnterFrame();
    for (CityPart* part : m_parts) part->onTick(m_ticks);
}

void DozizedoScene::onExit() {
    printDebugKeyInfo("DozizedoScene", false);
    if (data().loggedIn) tellServer("towerdefense.outPage");
    cityVisit().cameraX = int(getTouchLayer()->getPositionX());
    cityVisit().cameraY = int(getTouchLayer()->getPositionY());
    if (m_screenNode) m_screenNode->removeFromParent();
    DozizedoBaseScene::onExit();
}

Node* DozizedoScene::getScreenNode() {
    constexpr int kTutorialLevel = 6;
    if (!m_screenNode) sceneSwitch().getLevelNode(kTutorialLevel)->addChild(m_screenNode = Node::create());
    return m_screenNode;
}

bool DozizedoScene::isBattleOn() const { return std::ranges::any_of(m_parts, &CityPart::blocksTaps); }

// --- sites

void DozizedoScene::onActorsChanged() {
    constexpr int kUsualSite = 8;
    m_vehicleSite = -1;
    if (buildings().getBuildNumByType(buildingTypes::kVehicleFactory) > 0) m_vehicleSite = -2;
    else if (FunBuild* usual = getBuildNodeByPos(kUsualSite); usual && usual->isSite()) m_vehicleSite = kUsualSite;
    else
        for (FunBuild* actor : actors())
            if (const int site = actor->getSite();
                m_vehicleSite < 0 && actor->isSite() && citySites::isInner(site) && site != 7 && !isGuideSite(site))
                m_vehicleSite = site;
    m_namePlates->removeAllChildren();  // made when they are next seen
    if (m_namePlates->isVisible()) showNames(true);
    for (CityPart* part : m_parts) part->onActorsChanged();
}

void DozizedoScene::onOpenNewBuild() {
    for (FunBuild* actor : actors()) actor->onOpenLock();
}

static bool canBeBuilt(const std::string& type) {
    return buildings().hasRoomFor(toInt(type)) && FunBuildInfo(LocalController::shared()->getObjectByKey(type)).isUnLock();
}

int DozizedoScene::findCanBuildTile(int preferredSite, const std::string& type) const {
    if (preferredSite >= kSites) return -1;
    if (FunBuild* preferred = getBuildNodeByPos(preferredSite); preferred && preferred->isSite()) return preferredSite;
    for (FunBuild* actor : actors()) {
        const int site = actor->getSite();
        if (!actor->isSite() || !citySites::isOpen(site) || citySites::zoneState(site) == 1) continue;
        const auto allowed = CCCommonUtils::splitString(buildings().getBuildByPos(site), ";");
        if (type.empty() ? std::ranges::any_of(allowed, canBeBuilt) : std::ranges::count(allowed, type) > 0) return site;
    }
    return -1;
}

void DozizedoScene::onYesGoToBuild() { onMoveToBuildAndPlay(findCanBuildTile(0, std::to_string(buildingTypes::kCloneLab)), true); }

int DozizedoScene::findCanBuildTileInInnerCity(int site) const {
    const FunBuild* actor = getBuildNodeByPos(site);
    return actor && actor->isSite() && site != 7 && site != m_vehicleSite && !citySites::isField(site) && citySites::isOpen(site) ? site
                                                                                                                                  : -1;
}

void DozizedoScene::showNames(bool shown) {
    m_namePlates->setVisible(shown);
    for (CityPart* part : m_parts) part->onNamesShown(shown);
    if (!shown || m_namePlates->getChildrenCount()) return;
    for (FunBuild* actor : actors()) {
        if (!actor->info()) continue;
        const Vec2 place = actor->corner() + Vec2(actor->getContentSize().width / 2, 0);
        Scale9Sprite* plate = CCLoadSprite::createScale9Sprite("UI_biaotikuang.png");
        plate->setInsets(10, 10, 0, 0);
        plate->setPreferredSize({180, 30});
        plate->setPosition(place);
        m_namePlates->addChild(plate, 0);
        CCLabelVQ* name = CCLabelVQ::create(lang(actor->info()->name), 22);
        name->setAnchorPoint(kAnchorMiddle);
        name->setMaxScaleXByWidth(170);
        name->setPosition(place);
        m_namePlates->addChild(name, 1);
    }
}

// --- the castle's skin

Node* DozizedoScene::createCustomBatchLayer(const std::string& sheet) {
    if (m_skinLayer && m_skinLayer->getName() != sheet) removeCustomBatchLayer();
    if (!m_skinLayer) {
        m_skinLayer = Node::create();
        m_skinLayer->setName(sheet);
        CCLoadSprite::autoDoResourceByPath("dresource/" + sheet + ".plist", m_skinLayer);
        m_skinNode->addChild(m_skinLayer);
    }
    m_skinLayer->removeAllChildren();
    return m_skinLayer;
}

void DozizedoScene::removeCustomBatchLayer() {
    if (m_skinLayer) m_skinLayer->removeFromParent();
    m_skinLayer = nullptr;
}

// --- leading the player somewhere

float DozizedoScene::scaleForBuilding(int idOrSite, int kind) const {
    const float scale = kind != kMoveTop ? DozizedoBaseScene::scaleForBuilding(idOrSite, kind) : CCCommonUtils::isPad() ? 0.7f : 0.5f;
    return isTablet() ? scale * 0.7f : scale;
}

void DozizedoScene::onArrived() {
    removeChildByTag(kFlashTag);
    if (std::exchange(m_zoomsIn, false)) onMoveToPos(m_lastTarget.x, m_lastTarget.y, kMoveCentre, 0.5f, 1.2f, true, true);
}

void DozizedoScene::moveToPosQ(float x, float y, int kind, float duration, float scale, bool bound, bool force) {
    const Vec2 from = getTouchLayer()->getPosition();
    const float fromScale = getTouchLayerScale();
    if (duration > 0 && !force && !isCanMove()) return;
    const bool guided = std::exchange(m_guideJustEnded, false);
    onMoveToPos(x, y, kind, 0, guided ? 0.8f : scale, bound);
    m_guideJustEnded = guided;
    if (duration <= 0) return;

    Node* map = getTouchLayer();
    map->runAction(Spawn::create(Sequence::create(DelayTime::create(0.3f * duration), MoveTo::create(0.05f * duration, map->getPosition())),
                                 ScaleTo::create(duration, map->getScale())));
    map->setPosition(from);
    map->setScale(fromScale);
    removeChildByTag(kFlashTag);
    LayerColor* flash = LayerColor::create({0, 0, 0, 0});
    addChild(flash, 10000, kFlashTag);
    auto turnRed = CallAction::create([flash] {
        flash->setColor({255, 0, 0});
        flash->setOpacity(0);
    });
    flash->runAction(Sequence::create(FadeIn::create(0.3f * duration),
                                      DelayTime::create(0.05f * duration),
                                      turnRed,
                                      FadeTo::create(0.4f * duration, 160),
                                      FadeOut::create(0.25f * duration)));
    lockWhileMoving(duration + 0.1f, force);
}

void DozizedoScene::onMoveToBuild(int typeOrSite, bool highlight) {
    if (typeOrSite == 1) typeOrSite = 0;
    FunBuild* actor = typeOrSite < kSites ? getBuildNodeByPos(typeOrSite) : getFunBuildByBuild(buildings().getMaxLvBuildByType(typeOrSite));
    if (!actor) return;
    // The next tap there shall open one.
    closeRings();
    onResetLastBuildId();
    if (isInTutorial() && guideStep() != "6077000") m_clickId = typeOrSite;
    float scale = getTouchLayerScale();
    if (!needsTutorial() && buildings().getMainCityLv() > 1 && typeOrSite != 6 && typeOrSite != buildingTypes::kInstitute) {
        const bool camp = typeOrSite == buildingTypes::kInfantryBarracks || typeOrSite == buildingTypes::kVehicleFactory;
        scale = typeOrSite == buildingTypes::kHeadquarters ? 0.8f : highlight && camp && isTablet() ? 0.75f : 1;
        if (isTablet()) scale *= 0.7f;
    }
    moveLayer(Vec2(window()) / 2 - actor->centre() * scale, scale, 1, true);
    m_camera.saved = false;
    if (typeOrSite != buildingTypes::kRadar && guideStep() != "4010104") actor->playShadow();
}

void DozizedoScene::onMoveToBuildAndPlay(int idOrSite, bool keep, bool restoreScale, bool open) {
    FunBuild* actor = actorOf(idOrSite);
    if (!actor) return;
    if (isInTutorial() && guideStep() != "6077000") m_clickId = idOrSite;
    DozizedoBaseScene::onMoveToBuildAndPlay(idOrSite, keep, restoreScale);
    if (!isPointing())
        pointAt(actor->centre() + Vec2(0, idOrSite == buildingIds::kHeadquarters ? 0 : actor->getContentSize().height / 2), keep);
    if (open) onOpenBuild(idOrSite);
}

void DozizedoScene::pointAt(Vec2 point, bool keep) {
    m_keepPointing = keep;
    m_hand->stopAllActions();
    m_hand->setPosition(point);
    m_hand->setVisible(true);
    m_hand->runAction(bobbing(1));
    m_handTime.once(5, [this] { hideFlyArrow(); });
}

void DozizedoScene::hideFlyArrow() {
    m_hand->stopAllActions();
    m_hand->setVisible(false);
}

void DozizedoScene::showRange(int site) {
    if (site >= 0) part<CityDefence>().showRange(site);
    else part<CityDefence>().hideRange();
}

bool DozizedoScene::isPointing() const { return m_hand->isVisible(); }

void DozizedoScene::onOpenBuild(int id) {
    hideFlyArrow();
    const int type = buildingIds::typeOf(id);
    if (type >= buildingTypes::kInfantryBarracks && type <= buildingTypes::kZombiePens)
        return void(openPanel(BuildUpgradeView2::create(id)));
    for (auto& [qid, queue] : queueState().queueMap)
        if (queue.itemId == type && queue.finishTime > data().getWorldTime()) return;
    Dictionary* wanted = Dictionary::create();
    wanted->set("buildId", id);
    postNotification(notice::buildListChanged, wanted);
}

Node* DozizedoScene::getBuildById(int typeOrSite, bool lock) {
    FunBuild* actor = typeOrSite < kSites ? getBuildNodeByPos(typeOrSite) : getFunBuildByBuild(buildings().getMaxLvBuildByType(typeOrSite));
    if (!actor) return part<CitySpecials>().getBuildById(typeOrSite);
    if (typeOrSite < kSites && !actor->isSite()) {  // the step wanted to build there
        clearGuideStep();
        return nullptr;
    }
    if (lock) setUnMoveScence(true);
    return actor->touchArea();
}

void DozizedoScene::showPopView(const std::string& text) {
    const auto parts = CCCommonUtils::splitString(text, "_");
    if (parts.size() == 2 && parts[0] == "gift") openOffer(toInt(parts[1]));
    if (text != "month" || effectState().isRunning(stateIds::kDoubleGold)) return;
    openMonthCard();
    if (!CCCommonUtils::isBuyMonthCard("9007")) postNotification(notice::packagesChanged, Integer::create(2));
}

// --- fingers

bool DozizedoScene::onBeginScroll(const Vec2&) {
    m_buttonsBack.stop();
    showNames(true);
    const UIComponent* hud = UIComponent::getInstance();
    if (data().gameUiVisible && hud && !hud->getCollectAction()) postNotification(notice::hideHudButtons);
    return true;
}

void DozizedoScene::onEndScroll(const Vec2&) {
    showNames(false);
    if (data().gameUiVisible) m_buttonsBack.once(0.5f, [] { postNotification(notice::showHudButtons); });
}

void DozizedoScene::onSingleTouchBegin(Touch* touch) {
    postNotification(notice::defenceLeft);
    for (CityPart* part : m_parts) part->onTouched();
    if (isBattleOn()) return reportLostTap(kTapInBattle);
    DozizedoBaseScene::onSingleTouchBegin(touch);
    if (!isSiteTouched() || buildings().isMoveMode()) showNames(true);
}

void DozizedoScene::onSingleTouchEnd(Touch* touch) {
    showNames(false);
    if (data().gameUiVisible) postNotification(notice::showHudButtons);
    DozizedoBaseScene::onSingleTouchEnd(touch);
}

bool DozizedoScene::acceptsTap() {
    if (m_tapLock.isRunning() && !UserDefault::getInstance().getBoolForKey(player().uid + "skipGuide")) {
        reportLostTap(kTapWhileLocked);
        return false;
    }
    if (isBattleOn()) return false;
    m_tapLock.once(0.5f, [] {});
    return true;
}

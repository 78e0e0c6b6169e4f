#include "CityGuide.h"
#include "CityAlarms.h"
#include "CityFlag.h"
#include "CityTroops.h"
#include "Ext/CCCommonUtils.h"
#include "Ext/CCDevice.h"
#include "Ext/GUI/ParticleController.h"
#include "Ext/GUI/PopupViewController.h"
#include "Ext/GUI/game/GainHint.h"
#include "Ext/GUI/screenOwner.h"
#include "Ext/LocalController.h"
#include "Ext/shorthands.h"
#include "FunBuild.h"
#include "citySites.h"
#include "controller/city/FunBuildController.h"
#include "controller/city/cityVisit.h"
#include "controller/platform/AppLibHelper.h"
#include "controller/platform/SoundController.h"
#include "controller/quests/QuestController.h"
#include "engine/host/settings.h"
#include "engine/scene/actions.h"
#include "engine/scene/child.h"
#include "engine/scene/director.h"
#include "records/GlobalData.h"
#include "records/dailyrewards/notices.h"
#include "records/data.h"
#include "records/hud/notices.h"
#include "records/troops/soldierIds.h"
#include "records/tutorial/notices.h"
#include "scene/battle/ScriptedBattles.h"
#include "scene/stages/CityDefence.h"
#include "special/CitySpecials.h"
#include "view/cityviews/cityviews.h"
#include "view/dailyrewards/dailyrewards.h"
#include "view/exploration/exploration.h"
#include "view/hud/UIComponent.h"
#include "view/hud/hudCalls.h"
#include "view/tutorial/tutorial.h"

constexpr int kFirstBattleTag = 101988, kCargoBattleTag = 101989;

static int mainLevel() { return buildings().getMainCityLv(); }
static int highest(int type) { return buildings().getMaxLvBuildByType(type); }
static bool isWindowOpen() { return popups().getCurrViewCount() > 0; }
static SpeBuild* cargoOf(DozizedoScene& city) { return city.part<CitySpecials>().find(specialIds::kCargo); }

CityGuide::CityGuide(DozizedoScene& city) : CityPart(city) {
    m_battles = city.addLayer(2017);
    m_fires = city.addLayer(2600);
    m_observers.on(notice::guideEnded, [this] { guideEnd(); });
    m_observers.on(notice::guideTrained, [this](String* id) { m_hint.once(1, [this, id = id->str()] { flySoldierHint(id); }); });
    m_observers.on(notice::questFingerWanted, [this] { showArrowOnQuest(false); });
    m_observers.on(notice::questFingerWanted, [this](Integer* kind) { showArrowOnQuest(kind->getValue() == 10000); });
    m_observers.on(notice::showOuterWall, [this] { showBuildOutWall(); });
    m_observers.on(notice::showCargoShip, [this] { setCargoNodeVisible(true); });
    m_observers.on(notice::suppliesTaken, [this](Dictionary* reply) {
        if (reply->getString("errorCode").empty()) onCargoGetFinish();
    });
    city.onTap(TapRank::zombies, [](Touch* touch) {
        constexpr int kTapOnZombie = 8;  // as the tutorial's reports count
        if (!tapCityZombie(touch)) return false;
        reportLostTap(kTapOnZombie);
        return true;
    });
}

void CityGuide::onBuildingsUp() {
    initArrowOnQuest();
    startGuide();
}

void CityGuide::onTick(int) {
    // The entry's own camera move comes first.
    if (!m_city.isCanMove()) return;
    if (const auto lead = std::exchange(cityVisit().lead, nullptr)) lead(m_city);
}

void CityGuide::onExit() {
    if (isInCargoBattle) onCargoBattleFinish();
    Node::onExit();
}

// --- beginning and end

void CityGuide::startGuide() {
    if (settings().getBoolForKey(player().uid + "skipGuide")) return;
    if (data().cityPoint > 0) startTutorial();
    letZombiesIn();
    if (!m_city.isFreshStart() || isInTutorial()) return;
    if (const PopupBaseView* top = popups().getCurrentPopupView(); top && top->goesFirst()) return;

    data().gotoType = CCDevice::getGotoType();
    CCDevice::setGotoType("");
    if (!data().gotoType.empty()) return m_city.showPopView(std::exchange(data().gotoType, ""));
    constexpr std::string_view withoutEvents[] = {"common", "mol", "cafebazaar", "mycard"};
    if (!std::ranges::count(withoutEvents, data().publishRegion) && mainLevel() >= 3 && !m_city.part<CityDefence>().isRunning())
        openDailyRewards();
}

// Not before the opening is over.
void CityGuide::letZombiesIn() {
    if (!isInNewGuide() && !std::exchange(m_hasZombies, true)) m_city.addToMovingLayer(makeCityZombies(), 2000);
}

void CityGuide::guideEnd() {
    letZombiesIn();
    if (data().appsflyerOpt == 2) CCDevice::initAppsFlyer();
    AppLibHelper::tutorialCompleteAppsflyer(player().uid);
    m_city.setGuideEnded(true);
    m_justEnded.once(2, [this] { m_city.setGuideEnded(false); });
    m_city.setUnMoveScence(false);
    m_unlock.once(0.5f, [this] {
        if (settings().getStringForKey("GuideLockClick") != "Lock") return;
        settings().setStringForKey("GuideLockClick", "");
        m_city.setUnMoveScence(false);
    });
    if (isInCargoBattle && isInFristCargoBattle) addCargoBattle(true, false);
    if (std::exchange(isInStartFightGuide, false) && getFirstBattle()) getFirstBattle()->battleBuildGuideEnd();
}

void CityGuide::flySoldierHint(const std::string& posted) {
    const std::string id = posted == "107200" ? posted : soldierIds::kRecruit,
                      name = id == "107200" ? lang("103520") : CCCommonUtils::getNameById(id);
    FlyHint_new::static_FlyHint("ico" + id + ".png", lang("103673"), lang("103674", 1, name), name, 1, id, true, 0, 3, 10);
}

// --- cartoons

std::span<const CityGuide::Cartoon> CityGuide::cartoons() {
    using City = DozizedoScene&;
    static constexpr Cartoon all[] = {
        {"backup_troops", [](City city) { city.part<CityTroops>().showBackupTroopCartoon(); }, true},
        {"backup_troops2", [](City city) { city.part<CityTroops>().troopsEnterCity(); }, true},
        {"click_zombie",
         [](City city) {
             if (const Node* zombie = guideToZombie())
                 city.onMoveToPos(zombie->getPositionX(), zombie->getPositionY(), kMoveKeepScale, 1, 1, true, true);
         },
         false},
        {"fengshou1", [](City city) { city.part<CityGuide>().makeCanPlayArrowPoint(); }, true},
        {"get_cargo",
         [](City city) {
             closeAllWindows();
             city.onMoveToPos(2618, 1143, kMoveCentre, 1, 0.8f, true, true);
         },
         false},
        {"moveto_flag", [](City city) { city.part<CityFlag>().moveToFlag(); }, true},
        {"moveto_radar", [](City city) { city.part<CityAlarms>().moveToWatchTowerCrash(); }, false},
        {"play_battle",
         [](City city) {
             city.onMoveToPos(data().guidePointX + 3482, data().guidePointY + 654, kMoveCentre, 0, 0.8f, true);
             city.part<CityGuide>().onPlayBattle();
         },
         false},
        {"play_battle_zombie", [](City city) { city.part<CityGuide>().onPlayBattle(); }, false},
        {"play_paobing", [](City city) { city.onPlayMoveTroops(highest(buildingTypes::kGunneryRange)); }, false},
        {"play_paobing_moveCity", [](City city) { city.onPlayMoveTroops(highest(buildingTypes::kInfantryBarracks)); }, false},
        {"raising_flag", [](City city) { city.part<CityFlag>().raisingFlag(); }, true},
        {"remove_first_battle", [](City city) { city.part<CityGuide>().removeFirstBattle(); }, true},
        {"shake", [](City city) { city.part<CityAlarms>().shake(2, 3); }, false},
        {"shake_redCase",
         [](City city) {
             city.part<CityAlarms>().shake(3, 4);
             city.part<CityAlarms>().showBlinkRed(5);
         },
         false},
        {"watch_sos", [](City city) { city.part<CityGuide>().watchSOS(); }, true},
        {"zaobing1", [](City city) { city.part<CityGuide>().playArrowOnAvailableTroopBuilding(); }, true},
    };
    return all;
}

bool CityGuide::playCartoon(std::string_view name) {
    for (const Cartoon& cartoon : cartoons())
        if (name == cartoon.name) {
            cartoon.play(m_city);
            return true;
        }
    return name == "hide_build";  // there is nothing to hide
}

void CityGuide::watchSOS() {
    const Size window = Director::getInstance()->getWinSize();
    Sprite* call = CCLoadSprite::createSprite("sos.png");
    call->setPosition(window.width / 2, window.height - 220);
    call->setOpacity(0);
    call->runAction(Sequence::create(FadeIn::create(0.5f),
                                     DelayTime::create(2),
                                     FadeOut::create(0.5f),
                                     CallAction::create([] { tellGuide("watch_sos"); }),
                                     RemoveSelf::create()));
    m_city.getScreenNode()->addChild(call);
}

// --- the hand on the quest button

void CityGuide::initArrowOnQuest() {
    m_questHand = makeHand(1);
    m_questHand->setName("questHand");
    m_questHand->setVisible(false);
    m_city.getScreenNode()->addChild(m_questHand);
    if (!quests().isShowQuestArrow()) return;
    if (const Dictionary* rules = LocalController::shared()->getGroupByKey("quest_notice")->getDictionary("7000001")) {
        auto positive = [rules](const char* key, int otherwise) { return rules->getInt(key) > 0 ? rules->getInt(key) : otherwise; };
        m_questTime = positive("base_time", 3);
        m_addedTime = positive("add_time", 2);
        m_limitLevel = positive("base_limit_level", 5);
    }
    m_questTick.every(1, [this] { updateArrowOnQuest(); });
}

static bool isPlayerBusy() {
    const UIComponent* hud = UIComponent::getInstance();
    return !hud || hud->isNewPlot() == 1 || isWindowOpen() || isOverviewOpen() || DozizedoScene::shown()->part<CityDefence>().isRunning() ||
           DozizedoScene::shown()->part<CityGuide>().isInCargoBattle || buildings().isMoveMode();
}

static void frameQuest(bool shown) {
    if (UIComponent* hud = UIComponent::getInstance()) hud->onQuestGuide(shown);
    postNotification(notice::questRewardShown, Integer::create(shown));
}

void CityGuide::showArrowOnQuest(bool forced) {
    UIComponent* hud = UIComponent::getInstance();
    if (!m_questHand || m_questHand->isVisible() || !quests().isShowQuestArrow() || mainLevel() >= 6) return;
    if ((!forced && isPlayerBusy()) || !guideStep().empty()) m_countdown = m_questTime;
    else if (hud && hud->isQuestIconVisible() && quests().recommended()) {
        m_questHandShown = true;
        if (const Node* target = hud->getNodeByIndex("UI_target"))
            m_questHand->setPosition(m_questHand->getParent()->convertToNodeSpace(middleOf(target)) + Vec2(-10, 45));  // its fingertip
        m_questHand->setVisible(true);
        frameQuest(true);
    }
}

void CityGuide::hideArrowOnQuest() {
    if (!m_questHand || !m_questHand->isVisible()) return;
    m_countdown = m_questTime;
    m_questHand->setVisible(false);
    frameQuest(false);
}

void CityGuide::updateArrowOnQuest() {
    const QuestInfo* quest = quests().recommended();
    if (!quest) return hideArrowOnQuest();
    const Dictionary* rule = LocalController::shared()->getGroupByKey("new_player_guide_settings")->getDictionary("mission_gesture_guide");
    const bool insists = rule && std::ranges::count(CCCommonUtils::splitString(rule->getString("k1"), ";"), quest->id);
    if (!isPlayerBusy() && !isInTutorial() && settings().getBoolForKey("TASK_TIPS_ON", true) && --m_countdown <= 0) {
        if (m_city.getHand()->isVisible()) m_countdown = m_questTime;
        else if (!isChatShowing()) showArrowOnQuest(false);
    } else if (!insists) {
        hideArrowOnQuest();
    }
}

void CityGuide::updateQuestArrowTime() {
    if (m_questHandShown) m_questTime = std::min(m_questTime + m_addedTime, 20.f);
}

void CityGuide::updateQuestArrowInfo() {
    if (mainLevel() < m_limitLevel) return;
    hideArrowOnQuest();
    m_questTick.stop();
    quests().setShowQuestArrow();
}

// --- the hand that taps on buildings: twice on each point, in turn

static std::vector<Vec2> tapPoints(DozizedoScene& city, int firstSite, int lastSite, std::initializer_list<int> types) {
    std::vector<Vec2> points;
    for (const FunBuild* actor : city.actors())
        if (actor->getSite() >= firstSite && actor->getSite() <= lastSite && std::ranges::count(types, actor->getType()))
            points.push_back(actor->centre() + Vec2(0, actor->getContentSize().height / 2 + 50));
    return points;
}

void CityGuide::playArrowClick(const std::vector<Vec2>& points, float seconds, std::function<void()> over) {
    m_clickOver = std::move(over);
    m_clickTime.once(seconds, [this] { stopArrowClick(); });
    m_city.hideFlyArrow();
    if (points.empty()) return;
    std::vector<FiniteTimeAction*> round;
    for (const Vec2& point : points)
        round.insert(
            round.end(),
            {Place::create(point), Repeat::create(Sequence::create(MoveBy::create(0.5f, {30, 50}), MoveBy::create(0.5f, {-30, -50})), 2)});
    m_city.getHand()->setVisible(true);
    m_city.getHand()->runAction(RepeatForever::create(Sequence::create(round)));
}

void CityGuide::stopArrowClick() {
    m_clickTime.stop();
    m_city.hideFlyArrow();
    if (auto over = std::exchange(m_clickOver, nullptr)) over();
}

void CityGuide::makeCanPlayArrowPoint() {
    const auto points = tapPoints(m_city, 17, 51, {buildingTypes::kOilWell, buildingTypes::kFarm});
    const Vec2 look = points.empty() ? Vec2(2600, 728) : points[0];
    m_city.onMoveToPos(look.x, look.y, kMoveCentre, 1, 0.7f, true, true);
    playArrowClick(points, 2, [] { tellGuide("fengshou1"); });
}

void CityGuide::playArrowOnAvailableTroopBuilding() {
    const auto points = tapPoints(m_city, 0, 16, {buildingTypes::kInfantryBarracks});
    if (!points.empty()) m_city.onMoveToPos(points[0].x, points[0].y, kMoveCentre, 1, 0.7f, true, true);
    playArrowClick(points, 10, nullptr);
    tellGuide("zaobing1");
}

void CityGuide::playArrowOnWatchTower() {
    m_city.onMoveToPos(1450, 2328, kMoveAboveMenu, 1, 0.7f, true, true);
    playArrowClick(tapPoints(m_city, 0, 16, {buildingTypes::kRadar}), 10, [] { settings().setStringForKey("onZombieGuide", ""); });
}

// --- battles

BattlefieldSceneNew* CityGuide::getFirstBattle() const { return childOf<BattlefieldSceneNew>(m_battles, kFirstBattleTag); }

bool CityGuide::blocksTaps() { return getFirstBattle() && !getFirstBattle()->isOver(); }

void CityGuide::onPlayBattle() {
    m_battles->removeChildByTag(kFirstBattleTag);
    if (UIComponent* hud = UIComponent::getInstance()) hud->setNewPlot(1);
    isInStartFight = true;
    m_battles->addChild(BattlefieldSceneNew::create(), 0, kFirstBattleTag);
    setCargoNodeVisible(false);
}

void CityGuide::removeFirstBattle() {
    m_battles->removeAllChildren();
    tellGuide("remove_first_battle");
}

void CityGuide::onFirstBattleLeft() {
    isInStartFight = isInStartFightGuide = false;
    // Its later steps bring the rest back.
    if (isInTutorial()) return;
    m_city.setUnMoveScence(false);
    if (UIComponent* hud = UIComponent::getInstance()) hud->setFeedBackVisible();
    setCargoNodeVisible(true);
}

void CityGuide::onFristBattleOver() {
    isInStartFight = false;
    data().viewportScrollLocked = false;
    if (isInNewGuide()) setGuideStep("14010100");
}

void CityGuide::onFirstBattleGuide(const std::string& step) {
    isInStartFightGuide = true;
    setGuideStep(step);
}

void CityGuide::addCargoBattle(bool first, bool jumpOver) {
    m_battles->removeChildByTag(kCargoBattleTag);
    m_battles->addChild(BattleCargoSceneNew::create(first, jumpOver), 0, kCargoBattleTag);
    if (SpeBuild* cargo = cargoOf(m_city)) cargo->showParticalVisible(true);
}

void CityGuide::showCargoBattle(bool first, bool jumpOver) {
    isJumpOverCargoClickGuide = false;
    isInFristCargoBattle = first;
    isInCargoBattle = true;
    if (first) setGuideStep("6120300");
    else addCargoBattle(false, jumpOver);
}

void CityGuide::callFirstTruck() {
    if (!isInCargoBattle) showCargoBattle(true, false);
}

void CityGuide::onCargoBattleOver() {
    const bool leadsOn = isInFristCargoBattle && !isJumpOverCargoClickGuide;
    isInCargoBattle = false;
    moveHud(true);
    m_city.setUnMoveScence(leadsOn);
    if (leadsOn) setGuideStep("6120399");
    if (SpeBuild* cargo = cargoOf(m_city)) cargo->showParticalVisible(false);
    sounds().playBGMusic("m_city");
    sounds().stopAllEffects();
}

void CityGuide::onCargoBattleFinish() {
    if (SpeBuild* cargo = cargoOf(m_city)) cargo->onAnimationPlayFinished();
}

void CityGuide::onCargoGetFinish() {
    if (SpeBuild* cargo = cargoOf(m_city)) cargo->onGetRewardFinished();
    if (std::exchange(isInFristCargoBattle, false)) setGuideStep("6120500");
}

void CityGuide::setCargoNodeVisible(bool visible) {
    if (SpeBuild* cargo = cargoOf(m_city)) cargo->setAllBuildVisible(visible);
}

// The city as it was before the outbreak, burning.
void CityGuide::onAddStartFightBuild() {
    for (auto [site, type] : {std::pair(10, buildingTypes::kMarket),
                              {8, buildingTypes::kEmbassy},
                              {11, buildingTypes::kInstitute},
                              {9, buildingTypes::kWarRoom},
                              {13, buildingTypes::kTrapWorks},
                              {14, buildingTypes::kLogisticsService},
                              {15, buildingTypes::kAssistanceCentre}})
        m_city.showTmpBuild(site, type);
    for (Vec2 place : {Vec2(1100, 1100), {770, 1300}, {1090, 1480}, {1860, 1970}})
        ParticleController::burst(m_fires, "CityFire_", 4, place, 0, false);
}

void CityGuide::onRemoveStartFightBuild() {
    for (int site = 8; site <= 15; ++site) m_city.hideTmpBuild(site);
    m_fires->removeAllChildren();
}

void CityGuide::showBuildOutWall() {
    for (FunBuild* actor : m_city.actors()) {
        if (!citySites::isField(actor->getSite())) continue;
        actor->showTileWithoutBuild();
        const int type = actor->getType();
        if (type == buildingTypes::kHospital || type == buildingTypes::kOilWell || type == buildingTypes::kFarm) actor->showSelf();
    }
}

void CityGuide::showAttention() {
    if (!settings().getStringForKey("guideStep").empty()) return;
    for (const FunBuild* actor : m_city.actors())
        if (const FunBuildInfo* record = actor->info();
            record && (record->state == buildingState::constructing || record->state == buildingState::upgrading))
            return m_city.onMoveToPos(actor->centre().x, actor->centre().y, kMoveCentre, 0.25f, 1.35f, true);
}

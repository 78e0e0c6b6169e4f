#include "CityDefence.h"
#include "CityHealth.h"
#include "Ext/CCLoadSprite.h"
#include "Ext/GUI/screenOwner.h"
#include "Ext/LocalController.h"
#include "Ext/shorthands.h"
#include "commands/CommandBase.h"
#include "controller/items/ToolController.h"
#include "controller/stages/QHTDGameController.h"
#include "controller/stages/TDGameController.h"
#include "engine/base/convert.h"
#include "engine/base/random.h"
#include "engine/scene/actions.h"
#include "records/city/FunBuildInfo.h"
#include "records/city/notices.h"
#include "records/core/notices.h"
#include "records/data.h"
#include "records/heroes/HeroState.h"
#include "records/stages/notices.h"
#include "scene/cropscene/CityGuide.h"
#include "scene/cropscene/FunBuild.h"
#include "view/hud/UIComponent.h"
#include "view/kit/kit.h"
#include "view/stages/defence.h"

constexpr float kMapHeight = 3798, kFigureSize = 1.7f;

static int depthInCity(Vec2 place) { return int(kMapHeight - place.y); }

// Those of a fallen city are burnt out.
static void showState(Sprite& turret) {
    turret.setColor(stageState().towerDefenseInfo.healthValueState == 1 ? Color3B(95, 85, 80) : Color3B(255, 255, 255));
}

CityDefence::CityDefence(DozizedoScene& city) : CityPart(city), m_layer(city.addLayer(2000)) {
    CCLoadSprite::autoDoResourceByCommonIndex(36, this);
    m_zombies.stand(m_layer, depthInCity, kFigureSize);
    m_range = CCLoadSprite::createSprite("td_range.png");
    m_layer->addChild(m_range);
    hideRange();
    m_observers.on(notice::defencePrize, [this] {
        // The server knows that it is over.
        if (!cityDefenceGame().stage()) stopGame();
        showDefencePrize();
    });
    m_observers.on(notice::initDone, [this] {  // it may have begun while the line was down, and heroes have gone to other posts
        if (!m_city.areBuildingsUp()) return;
        for (const FunBuild* building : m_city.actors()) postTurret(*building);
        startGame();
    });
    m_observers.on(notice::skinReady, [this] { fitToSkin(tools().getMaincitySkin().empty()); });
    m_observers.on(notice::skinTried, [this](String* item) { fitToSkin(tools().skinOfGoods(toInt(item->str())).empty()); });
    // The latter: it may have fallen unheard.
    m_observers.on({notice::cityHealthChanged, notice::initDone}, [this] {
        m_city.part<CityHealth>().updateHealth(0);
        m_city.part<CityHealth>().updateTDDestroyState();
        for (auto& [site, post] : m_posts) showState(*post.picture);
        if (m_battle && stageState().towerDefenseInfo.healthValueState == 1) stopGame();
    });
    m_observers.on(notice::defenceStart, [this] {
        startGame();
        m_city.part<CityHealth>().updateHealth(0);
        m_city.part<CityHealth>().updateTDDestroyState();
        if (!isInTutorial()) lookAtGate();
    });
    m_observers.on(notice::stationedHeroMoved, [this](String* site) {
        if (const FunBuild* actor = m_city.getBuildNodeByPos(site->intValue()); actor && !actor->isSite()) postTurret(*actor);
    });
    city.onTap(TapRank::plants, [this](Touch* touch) { return takeTap(touch); });
}

// The headquarters' stands on their usual roof, which another look of the city hasn't.
void CityDefence::fitToSkin(bool isPlain) {
    if (const auto post = m_posts.find(0); post != m_posts.end()) post->second.picture->setVisible(isPlain);
}

void CityDefence::onBuildingsUp() { startGame(); }

void CityDefence::onExit() {
    stopGame();
    CityPart::onExit();
}

// --- beginning and end

void CityDefence::startGame() {
    if (isRunning() || m_tip.get() || !cityDefenceGame().stage()) return;
    const std::string hasRead = player().uid + "hasReadDefenceTip";  // he may come back in the middle of it
    if (!cityDefenceGame().isFirst() || settings().getBoolForKey(hasRead)) return begin();
    m_tip = openDefenceTip([this, hasRead] {
        settings().setBoolForKey(hasRead, true);
        begin();
    });
}

// Who stands where: the headquarters, the wall and its towers always fight, other buildings by the heroes who are posted there.
static bool fights(const FunBuild& building) {
    constexpr int kLastOfWall = 3;
    return !building.isSite() && building.info() && (building.getSite() <= kLastOfWall || building.info()->heroId > 0);
}

void CityDefence::begin() {
    const StageConfig* stage = cityDefenceGame().stage();
    if (isRunning() || !stage) return;
    for (const char* sheet : {"Battle/Battle_zombie.plist", "Battle/Battle_soldier.plist"}) CCLoadSprite::autoDoResourceByPath(sheet, this);
    TowerMap map = stages().mapOf(*stage);
    map.places.resize(DozizedoScene::kSites);
    for (const FunBuild* building : m_city.actors()) map.places[size_t(building->getSite())] = building->centre();
    m_battle = std::make_unique<TowerBattle>(*stage, map, randomSource()());
    m_battle->defendCity(stageState().towerDefenseInfo.gone);
    for (const FunBuild* building : m_city.actors()) postTurret(*building);
    m_rest = 0;
    m_city.part<CityGuide>().setCargoNodeVisible(false);  // the camp calls for the next battle
    m_city.part<CityHealth>().updateHealth(0);
    scheduleUpdate();
}

void CityDefence::stopGame() {
    m_again.stop();
    if (!m_battle) return;
    unscheduleUpdate();
    m_battle = nullptr;
    m_zombies.clear();
    m_city.part<CityGuide>().setCargoNodeVisible(true);
}

// The server ends it when it has heard of every zombie, and is asked, as its last answers may be lost. One that it hasn't heard of comes
// again.
void CityDefence::end() {
    stopGame();
    constexpr float kForAnswers = 3;
    m_again.once(kForAnswers, [this] { cityDefenceGame().enterCity()->atEnd(this, [this] { begin(); })->sendAndRelease(); });
}

// --- turrets

void CityDefence::onActorsChanged() {
    for (FunBuild* actor : m_city.actors()) {
        WeakObject<Node>& known = m_actors[actor->getSite()];
        if (known.get() == actor) continue;
        known = WeakObject<Node>(actor);
        postTurret(*actor);
    }
}

void CityDefence::postTurret(const FunBuild& building) {
    const int site = building.getSite();
    if (site < 0 || site >= DozizedoScene::kSites) return;
    if (const auto before = m_posts.find(site); before != m_posts.end()) {
        before->second.picture->removeFromParent();
        m_posts.erase(before);
    }
    if (m_battle) m_battle->leave(site);
    if (!fights(building)) return;
    TurretCard card = cityDefenceGame().cardOf(*building.info());
    constexpr double kReachInCity = 3;
    card.range *= kReachInCity;
    if (m_battle) m_battle->stand(site, card);
    Sprite* picture = CCLoadSprite::createSprite(fmt::format("td_post_{}.png", card.kind));
    picture->setPosition(building.centre() + Vec2(0, 120));
    showState(*picture);
    m_layer->addChild(picture, depthInCity(building.centre()));
    m_posts[site] = {picture, card.hero, float(card.range)};
    if (site == 0) fitToSkin(tools().getMaincitySkin().empty());
}

void CityDefence::lookAtGate() {
    constexpr int kGate = 1;
    if (const FunBuild* gate = m_city.getBuildNodeByPos(kGate))
        m_city.onMoveToPos(gate->centre().x, gate->centre().y, kMoveCentre, 0.5f, 0.8f, true);
}

void CityDefence::showRange(int site) {
    const auto post = m_posts.find(site);
    const FunBuild* building = m_city.getBuildNodeByPos(site);
    m_range->setVisible(building && post != m_posts.end() && !post->second.hero.empty() &&
                        post->second.hero != QHTDGameController::everydayHero());
    if (!m_range->isVisible()) return;
    m_range->setPosition(building->centre());
    m_range->setScale(post->second.range * 2 / m_range->getContentSize().width);
}

void CityDefence::showExp(const std::string& hero, int exp) {
    for (auto& [site, post] : m_posts) {
        if (post.hero != hero) continue;
        CCLabelVQ* text = addText(m_layer, "exp", post.picture->getPosition() + Vec2(-40, 50), {.font = 34, .color = palette::green});
        text->setString(fmt::format("EXP +{}", exp));
        text->setLocalZOrder(depthInCity({}) + 1);
        text->runAction(Sequence::create(MoveBy::create(0.8f, Vec2(0, 70)), RemoveSelf::create()));
    }
}

// --- what moves

void CityDefence::update(float seconds) {
    if (!m_battle || m_isPaused) return;
    constexpr float kLongestFrame = 0.25f;
    m_rest += std::min(seconds, kLongestFrame);
    while (m_rest >= TowerBattle::kStep && !m_battle->isOver()) {
        m_rest -= float(TowerBattle::kStep);
        m_battle->step();
    }
    for (const TowerBattle::Event& event : m_battle->takeEvents()) show(event);
    m_zombies.follow(*m_battle);
    if (m_battle->isOver()) end();
}

void CityDefence::show(const TowerBattle::Event& event) {
    using Event = TowerBattle::Event;
    switch (event.kind) {
        case Event::kWave: return showPlantWaveTip(lang("stage_wave", m_battle->wave()), true, 0);
        case Event::kSkilled: return;
        case Event::kShot: {
            const bool isTar = m_battle->turrets()[size_t(event.place)].card.kind == kSlower;
            Sprite* shot = CCLoadSprite::createSprite(isTar ? "td_shot_3.png" : "td_shot_1.png");
            shot->setScale(kFigureSize);
            shot->setPosition(m_battle->map().places[size_t(event.place)] + Vec2(0, 120));
            m_layer->addChild(shot, depthInCity({}));
            shot->runAction(Sequence::create(MoveTo::create(0.2f, event.at + Vec2(0, 40)), RemoveSelf::create()));
            return;
        }
        case Event::kFell:
            cityDefenceGame().tellKill(event.zombie, event.by < 0 ? "" : m_battle->turrets()[size_t(event.by)].card.hero, event.at);
            return m_zombies.leave(event);
        case Event::kArrived:
            cityDefenceGame().tellArrival(event.zombie);
            if (FunBuild* main = m_city.getBuildNodeByPos(0)) main->shakeMainCity();
            return m_zombies.leave(event);
    }
}

static Node* makeWaveTip(const std::string& text, int style) {
    Node* tip = Node::create();
    tip->setName("waveTip");
    addPlate(tip, "label_bg.png", {{-190, -38}, {380, 76}});
    CCLabelVQ* label = addText(tip, "text", {}, {.font = 34, .color = style == 1 ? palette::red : palette::amber, .max = 350});
    label->setAnchorPoint(kAnchorMiddle);
    label->setString(text);
    return tip;
}

void CityDefence::showPlantWaveTip(const std::string& text, bool animate, int style) {
    if (m_waveTip) m_waveTip->removeFromParent();
    addChild(m_waveTip = makeWaveTip(text, style), 10);
    m_waveTip->setPosition(m_city.getContentSize().width / 2, m_city.getContentSize().height * 0.75f);
    if (animate) {
        m_waveTip->setScale(4);
        m_waveTip->runAction(EaseOut::create(ScaleTo::create(0.5f, 1), 3));
    }
    m_waveTipTime.once(animate ? 2.5f : 2, [this] { m_waveTip->setVisible(false); });
}

Vec2 CityDefence::getNewZombiePos() const { return m_battle && !m_battle->zombies().empty() ? m_battle->zombies().back().at : Vec2(); }

bool CityDefence::takeTap(Touch* touch) {
    FunBuild* main = m_battle ? m_city.getBuildNodeByPos(0) : nullptr;
    if (!main || !main->isHealthTouched(touch)) return false;
    openCityHealth();
    return true;
}

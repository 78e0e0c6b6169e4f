#include "TDDozizedoScene.h"
#include "Ext/CCLoadSprite.h"
#include "Ext/GUI/PopupViewController.h"
#include "Ext/GUI/ScreenCover.h"
#include "Ext/GUI/screenOwner.h"
#include "Ext/GUI/touchTests.h"
#include "Ext/shorthands.h"
#include "StageScene.h"
#include "controller/platform/SoundController.h"
#include "controller/stages/TDGameController.h"
#include "engine/base/random.h"
#include "engine/scene/actions.h"
#include "records/heroes/HeroState.h"
#include "view/heroes/heroes.h"
#include "view/kit/kit.h"
#include "view/stages/TDStageInfoView.h"
#include "view/stages/stages.h"
#include "view/tutorial/tutorial.h"

constexpr Size kField{640, 852};
constexpr float kSizeOnField = 1.2f, kTopBar = 76;
constexpr int kRangeDepth = 1, kUnits = 1000, kAbove = 3000;

static int depthOf(Vec2 place) { return kUnits + int(kField.height * 2 - place.y); }  // who stands lower stands in front

TDDozizedoScene::TDDozizedoScene() = default;
TDDozizedoScene::~TDDozizedoScene() = default;

bool TDDozizedoScene::init(const StageConfig& stage) {
    if (!Node::init()) return false;
    for (const char* sheet : {"Battle/Battle_zombie.plist", "Battle/Battle_soldier.plist"}) CCLoadSprite::autoDoResourceByPath(sheet, this);
    CCLoadSprite::autoDoResourceByCommonIndex(36, this);
    m_stage = stage;
    m_cards = stages().cardsFor(stage);
    m_battle = std::make_unique<TowerBattle>(
        stage, stages().mapOf(stage), randomSource()(), stages().extraCharge(), stages().fasterSkills(), stages().skills());
    if (battle().map().roads.empty() || stage.waves.empty()) return false;

    setContentSize(window());
    setSwallowsTouches(true);
    setTouchEnabled(true);
    m_field = Node::create();
    // On a short screen it lies lower, so that the bar above covers no turret.
    constexpr float kTopOfTurrets = 850;
    m_field->setPosition(0, std::min((window().height - kField.height) / 2, window().height - kTopBar - kTopOfTurrets));
    addChild(m_field);
    m_zombies.stand(m_field, depthOf, kSizeOnField);
    Sprite* ground = CCLoadSprite::createSprite(battle().map().ground);
    ground->setName("ground");
    ground->setPosition(Vec2(kField) / 2);
    m_field->addChild(ground);
    Sprite* base = CCLoadSprite::createSprite("battle_tower.png");
    base->setName("towerBase");
    base->setAnchorPoint({0.5f, 0.25f});
    const Vec2 end = battle().map().roads[0].back();
    base->setPosition(end);
    m_field->addChild(base, depthOf(end));
    addPlaces();
    addChild(m_hud = TDStageInfoView::create(*this));
    sounds().playBGMusic("m_field");
    scheduleUpdate();
    return true;
}

void TDDozizedoScene::prepare() {
    if (m_stage.plot.empty()) showPlotEnd();
    else openStagePlot(m_stage.plot);
}

void TDDozizedoScene::showPlotEnd() {
    if (!m_isWaiting) return;
    if (m_cards.size() > TowerBattle::kMostTurrets) openCardSelection(m_cards);
    else start(m_cards);
}

void TDDozizedoScene::start(std::vector<TurretCard> cards) {
    m_cards = std::move(cards);
    m_isWaiting = false;
    if (!isShow() || m_cards.size() < 2) return;
    constexpr float kLook = 2;
    m_battle->playByItself({m_cards[0]});
    for (int place = 0; place < int(m_places.size()); ++place) showTurret(place);
    m_newHero.once(kLook, [this] { openNewHeroCard(m_cards[1].hero); });
}

// --- the demonstration

bool TDDozizedoScene::isShow() const { return m_stage.id == kDemoStage && needsTutorial(); }

// It stands still as long as something is asked or explained.
void TDDozizedoScene::leadNewcomer() { m_isPaused = isInTutorial() || popups().getCurrentPopupView(); }

void TDDozizedoScene::heroJoined() {
    if (!isShow()) return pause(false);
    choose(-1);  // the lesson's tap on the same place would close its menu
    setGuideStep("8504000");
}

void TDDozizedoScene::win() {
    if (!m_hasEnded) end(3);
}

Node* TDDozizedoScene::getBaseNode() const { return m_field->getChildByName("towerBase"); }
Node* TDDozizedoScene::getTDBuildBtnNode(const std::string& name) const { return m_hud->getGuideNode(name); }

void TDDozizedoScene::addPlaces() {
    m_range = CCLoadSprite::createSprite("td_range.png");
    m_range->setVisible(false);
    m_field->addChild(m_range, kRangeDepth);
    for (int place = 0; place < int(battle().map().places.size()); ++place) {
        Node* node = m_places.emplace_back(Node::create());
        node->setName(fmt::format("place{}", place + 1));
        node->setContentSize({96, 84});
        node->setAnchorPoint(kAnchorMiddle);
        node->setPosition(battle().map().places[place]);
        m_field->addChild(node, depthOf(node->getPosition()));
        showTurret(place);
        TapArea::over(node, [this, place] {
            choose(m_chosen == place ? -1 : place);
            tellGuide(fmt::format("TDS_tower_{}", place));
        });
    }
}

void TDDozizedoScene::showTurret(int place) {
    const TowerBattle::Turret& turret = battle().turrets()[place];
    Node* node = m_places[place];
    if (Node* before = node->getChildByName("picture")) before->removeFromParent();
    Node* picture = Node::create();
    picture->setName("picture");
    picture->setPosition(Vec2(node->getContentSize()) / 2);
    node->addChild(picture, -1);
    if (turret.level == 0) {
        picture->addChild(CCLoadSprite::createSprite("td_place.png"));
        return;
    }
    Sprite* post = CCLoadSprite::createSprite(fmt::format("td_post_{}.png", turret.card.kind));
    post->setPosition(0, 14);
    picture->addChild(post);
    Node* head = Node::create();  // at the post's foot: above it, whoever walks in the lane behind would vanish
    head->setPosition(36, -16);
    picture->addChild(head);
    icon(head, heroConfig(turret.card.hero).pic + "_small.png", 40);
    for (int i = 0; i < turret.level; ++i) {
        Sprite* star = CCLoadSprite::createSprite("xuanguan_30.png");
        star->setScale(0.2f);
        star->setPosition(float(i * 2 - turret.level + 1) * 9 - 14, -34);
        picture->addChild(star);
    }
}

void TDDozizedoScene::choose(int place) {
    if (m_hud->armedSkill() >= 0) return;  // the tap aims it
    if (playsItself || m_isWaiting || battle().isOver()) place = -1;
    m_chosen = place;
    m_range->setVisible(place >= 0);
    if (place >= 0) {
        constexpr float kEmptyPlace = 70;
        const TowerBattle::Turret& turret = battle().turrets()[place];
        m_range->setPosition(battle().map().places[place]);
        m_range->setScale((turret.level > 0 ? float(turret.card.range) : kEmptyPlace) * 2 / m_range->getContentSize().width);
        if (turret.level > 0 && turret.card.kind == kGuardPost) m_hud->showHintNode(lang("stage_move_post"));
    }
    m_hud->showMenu();
}

void TDDozizedoScene::build(const TurretCard& card) {
    if (m_chosen < 0) return;
    if (battle().turretCount() >= TowerBattle::kMostTurrets) return m_hud->showHintNode(lang("stage_full", TowerBattle::kMostTurrets));
    if (!m_battle->build(m_chosen, card)) return m_hud->showHintNode(lang("190982"));
    showTurret(m_chosen);
    choose(-1);
}

void TDDozizedoScene::upgrade() {
    if (m_chosen < 0) return;
    if (!m_battle->upgrade(m_chosen)) return m_hud->showHintNode(lang("190982"));
    showTurret(m_chosen);
    choose(-1);
}

void TDDozizedoScene::cast(int skill, Vec2 at) {
    if (m_cards.empty() || !m_battle->cast(skill, at, m_cards[0])) m_hud->showHintNode(lang("190982"));
}

// The ground is for an armed skill, or for where the chosen post's soldiers shall stand; bars and buttons are none.
void TDDozizedoScene::onTouchEnded(Touch* touch, Event*) {
    if (m_isWaiting) return;
    constexpr float kBottomBar = 120;
    const float y = touch->getLocation().y;
    const bool isGround = y >= kBottomBar && y <= window().height - kTopBar;
    const Vec2 at = m_field->convertToNodeSpace(touch->getLocation());
    if (m_hud->armedSkill() >= 0) return isGround ? cast(m_hud->takeArmedSkill(), at) : showForbidden(at);
    // A tap on a turret only chooses it.
    const auto isTouched = [touch](auto& place) { return isTouchInside(place, touch); };
    if (!isGround || m_chosen < 0 || std::ranges::any_of(m_places, isTouched)) return;
    if (battle().turrets()[m_chosen].soldiers.empty() || m_battle->movePost(m_chosen, at)) choose(-1);
}

void TDDozizedoScene::showForbidden(Vec2 at) {
    Sprite* mark = CCLoadSprite::createSprite("Zb_btn_gb.png");
    mark->setScale(0.2f);
    mark->setPosition(at);
    m_field->addChild(mark, kAbove);
    mark->runAction(Sequence::create(ScaleTo::create(0.1f, 1), FadeOut::create(0.4f), RemoveSelf::create()));
}

// --- what moves

void TDDozizedoScene::update(float seconds) {
    if (isShow()) leadNewcomer();
    if (m_isWaiting || m_isPaused || m_hasEnded) return;
    if (popups().getCurrentPopupView() || ScreenCover::shown()) return;  // news lie over it, or his city has fallen
    constexpr float kLongestFrame = 0.25f;                               // a phone that hangs gives nothing away
    m_rest += std::min(seconds, kLongestFrame) * float(speed);
    while (m_rest >= TowerBattle::kStep && !battle().isOver()) {
        m_rest -= float(TowerBattle::kStep);
        m_battle->step();
        if (!playsItself) continue;
        const int before = battle().charge();
        m_battle->playByItself(m_cards);
        if (battle().charge() != before)
            for (int place = 0; place < int(m_places.size()); ++place) showTurret(place);
    }
    for (const TowerBattle::Event& event : m_battle->takeEvents()) show(event);
    m_zombies.follow(battle());
    showFields();
    m_hud->refresh();
    if (battle().isOver()) end(battle().stars());
}

void TDDozizedoScene::showFields() {
    const auto& fields = battle().fields();
    while (m_fields.size() > fields.size()) {
        m_fields.front()->removeFromParent();
        m_fields.erase(m_fields.begin());
    }
    while (m_fields.size() < fields.size()) {
        const TowerBattle::Field& next = fields[m_fields.size()];
        Sprite* field = m_fields.emplace_back(CCLoadSprite::createSprite("td_tar.png"));
        field->setPosition(next.at);
        field->setScale(float(next.reach) * 2 / field->getContentSize().width);
        m_field->addChild(field, kRangeDepth);
    }
}

void TDDozizedoScene::show(const TowerBattle::Event& event) {
    using Event = TowerBattle::Event;
    if (event.kind == Event::kWave) {
        for (int kind : stages().newKindsIn(m_stage, battle().wave())) m_hud->addZombieHint(kind);
        return m_hud->showHintNode(lang("stage_wave", battle().wave()));
    }
    if (event.kind == Event::kShot) {
        const bool isTar = battle().turrets()[event.place].card.kind == kSlower;
        Sprite* shot = CCLoadSprite::createSprite(isTar ? "td_shot_3.png" : "td_shot_1.png");
        shot->setPosition(battle().map().places[event.place] + Vec2(0, 34));
        m_field->addChild(shot, kAbove);
        shot->runAction(Sequence::create(MoveTo::create(0.12f, event.at + Vec2(0, 26)), RemoveSelf::create()));
        return;
    }
    if (event.kind == Event::kSkilled) {
        Sprite* glow = CCLoadSprite::createSprite("td_range.png");
        glow->setColor(palette::amber);
        glow->setScale(0.1f);
        glow->setPosition(battle().map().places[event.place]);
        m_field->addChild(glow, kRangeDepth);
        glow->runAction(Sequence::create(ScaleTo::create(0.5f, 0.5f), FadeOut::create(0.3f), RemoveSelf::create()));
        return;
    }
    m_zombies.leave(event);
}

void TDDozizedoScene::end(int stars) {
    m_hasEnded = true;
    choose(-1);
    if (isShow()) return StageScene::getInstance()->exitFight();
    openStageResult(m_stage.id, stars);
}

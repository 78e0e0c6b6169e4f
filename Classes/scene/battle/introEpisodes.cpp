// What the intro battle plays when the tutorial says so.
#include "Ext/GUI/LayoutView.h"
#include "Ext/GUI/screenOwner.h"
#include "ScriptedBattles.h"
#include "controller/platform/SoundController.h"
#include "engine/base/random.h"
#include "engine/scene/director.h"
#include "records/battle/notices.h"
#include "scene/cropscene/CityGuide.h"
#include "scene/cropscene/FunBuild.h"
#include "view/tutorial/GuideKaAppearView.h"

// Both areas leave battleOffset out. Corners 0, 2, 3, 1 go round the shape; 0, 1, 2, 3 would cross
// it.
constexpr std::array<Vec2, 4> kEscapeArea{{{2298, 1139}, {2696, 1376}, {2498, 1039}, {2896, 1276}}};
constexpr std::array<Vec2, 4> kCollectionArea{{{2100, 1300}, {2200, 1350}, {2300, 1180}, {2400, 1200}}};

// The name must match exactly: the "tongman1" that showSangShi can send in the second script is no
// gunman here.
static bool isGunman(GuideUnit* unit) { return unit->isAlive() && unit->getResourceName() == "tongman"; }
static bool isInEscapeArea(GuideUnit* unit) {
    return BattlefieldSceneNew::isInBoundary(kEscapeArea, unit->getSprPosition() - battleOffset());
}

// From inside, the four edges fill the whole circle.
bool BattlefieldSceneNew::isInBoundary(const std::array<Vec2, 4>& corners, Vec2 point) {
    // Adds up the angles, without their signs, under which the point sees the edges. The middle of
    // a square sees four times 90 degrees and is inside; a point far off sees only a few degrees.
    // A point on an edge still reaches 360, but one on a corner gets 0 from two edges and counts
    // as outside. The shape must be convex.
    double sum = 0;
    for (auto [from, to] : {std::pair(0, 2), {2, 3}, {3, 1}, {1, 0}}) {
        const Vec2 a = corners[from] - point, b = corners[to] - point;
        sum += std::abs(std::atan2(a.x * b.y - a.y * b.x, a.x * b.x + a.y * b.y));
    }
    return std::abs(sum - 2 * M_PI) < 0.01;
}

// No order is enforced here. Each handler takes the units as they are when its notice comes:
// tankAppears before collectTroops finds no zombie to send, yet still tells the guide ten seconds
// later.
void BattlefieldSceneNew::listenToTutorial() {
    m_observers.on(notice::zombiesFlee, [this] { onZombieEscape(); });
    m_observers.on(notice::soldiersShoot, [this] { onSoldierShootZombieEscape(); });
    m_observers.on(notice::hideOuterSoldiers, [this] { hideOutWallSoldier(); });
    m_observers.on(notice::kaAppears, [this] { onKaAppear(); });
    m_observers.on(notice::kaGone, [this] { removeKaAppear(); });
    m_observers.on(notice::collectTroops, [this] { onCollectTroops(); });
    m_observers.on(notice::tankAppears, [this] { onTankAppear(); });
}

// The delay is an action of the battle. The units are its children for as long as it lasts, so the
// captured pointer holds until the action runs.
void BattlefieldSceneNew::openFire(GuideUnit* gunman, float after) {
    runAction(callAfter(after, [gunman] { gunman->showFlash("a030_1", "NW", false); }));
}

// The crowd breaks out under fire: those in the escape area don't get far.
void BattlefieldSceneNew::onZombieEscape() {
    constexpr float kSpeed = 200;
    playBattleSound("jiqiang_fire1", true);
    for (GuideUnit* unit : m_zombies) {
        if (!isGunman(unit)) continue;
        unit->newSoldierAttack();
        openFire(unit, random01());
        runAction(callAfter(4, [unit] {
            unit->newSoldierAttack();
            sounds().stopAllEffects();
        }));
    }
    const Vec2 refuge = battleOffset() + Vec2(2000, 1700);
    for (GuideUnit* unit : m_people) {
        if (isGunman(unit)) {
            unit->startState(kSoldierSet, kUnitAttack, 9);
            runAction(callAfter(4, [unit] { unit->removeFlash(); }));
        } else if (unit->isAlive()) {
            unit->changeDirect("NW");
            unit->startState(kSoldierSet, kUnitMove, 9, true);
            Figure* figure = unit->getSprite();
            // Walk and death are actions of the figure, not of the battle, so
            // onSoldierShootZombieEscape can cancel both. At 200 points a second, 600 points take
            // 3 seconds.
            figure->runAction(
                Sequence::create(MoveTo::create(refuge.distance(figure->getPosition()) / kSpeed, refuge), FadeOut::create(0.5f)));
            // Judged by where they stand now, before they move.
            if (isInEscapeArea(unit)) figure->runAction(callAfter(2 * random01(), [unit] { unit->zombieDead(); }));
        }
    }
}

void BattlefieldSceneNew::onSoldierShootZombieEscape() {
    playBattleSound("jiqiang_fire1", true);
    for (GuideUnit* unit : m_people) {
        if (!unit->isAlive() || isGunman(unit)) continue;
        if (!isInEscapeArea(unit) || unit->getTag() % 3 != 0) {
            unit->startState(kSoldierSet, kUnitStandby, 9);
            continue;
        }
        // Drops the run to the refuge and the death that onZombieEscape may have planned. The new
        // death runs on the battle, where this can't reach it.
        unit->getSprite()->stopAllActions();
        runAction(callAfter(2 * random01(), [unit] { unit->zombieDead(); }));
    }
    for (GuideUnit* unit : m_zombies) {
        if (unit->getResourceName() == "helicopter") unit->startState(kZombieSet, kUnitMove, 2, true);
        if (!isGunman(unit)) continue;
        unit->newSoldierAttack();
        // One gunman in four fires, and only these stand down after 4 seconds.
        if (randomInt(0, 3) > 0) continue;
        openFire(unit, random01());
        runAction(callAfter(4, [unit] {
            sounds().stopAllEffects();
            unit->newSoldierStand();
        }));
    }
}

void BattlefieldSceneNew::hideOutWallSoldier() {
    for (GuideUnit* unit : m_people) {
        unit->removeFlash();
        if (unit->getSprite()) unit->getSprite()->setVisible(false);
    }
}

// --- the hero's entrance

void BattlefieldSceneNew::onKaAppear() {
    dropKaAppearNode();
    m_kaAppearNode = Node::create();
    // The node hangs on the running scene, not on the battle, so it doesn't go when the battle
    // goes; dropKaAppearNode has to take it off.
    Director::getInstance()->getRunningScene()->addChild(m_kaAppearNode, 100000);
    if (Node* entrance = GuideKaAppearView::create()) m_kaAppearNode->addChild(entrance);
    runAction(callAfter(1, [this] { troopMovePhaseTwo(); }));
}

void BattlefieldSceneNew::troopMovePhaseTwo() {
    for (GuideUnit* unit : m_zombies) {
        if (!isGunman(unit)) continue;
        unit->newSoldierAttack();
        if (randomInt(0, 3) == 0) openFire(unit, random01());
    }
    if (FunBuild* headquarters = city().getFunBuildByBuild(buildingIds::kHeadquarters)) headquarters->showZombieFly(5);
}

void BattlefieldSceneNew::removeKaAppear() {
    if (m_kaAppearNode) m_kaAppearNode->removeAllChildren();
    tellGuide("ka_appear");
}

void BattlefieldSceneNew::dropKaAppearNode() {
    if (m_kaAppearNode) std::exchange(m_kaAppearNode, nullptr)->removeFromParent();
}

// --- the tamed zombies gather, and charge

void BattlefieldSceneNew::onCollectTroops() {
    constexpr int kTamed = 30;
    // A second call starts afresh instead of adding another 30.
    for (auto& zombie : std::exchange(m_bombZombies, {})) zombie->removeFromParent();
    const auto near = [](Vec2 point) { return battleOffset() + point - Vec2(random01(), random01()) * 50; };
    for (int i = 0; i < kTamed; ++i) {
        // Draws again until the place is in the area. The box drawn from must overlap the area, or
        // this never ends.
        Vec2 place;
        do place = Vec2(2350 + 300 * random11(), 1250 + 200 * random11());
        while (!isInBoundary(kCollectionArea, place));

        guideZombieExplode* zombie = m_bombZombies.emplace_back(guideZombieExplode::create());
        zombie->setPosition(near({1300, 1847}));
        // Those who will stand lower are drawn in front: y 1200 gives 2800, y 1350 gives 2650.
        m_unitLayer->addChild(zombie, 4000 - int(place.y));
        zombie->runAction(callAfter(random01(), [zombie, way = std::vector{near({1214, 1778}), battleOffset() + place}] {
            zombie->walk(
                way,
                200 + 20 * random01(),
                [zombie] { zombie->march(zombie->getDirection()); },
                [zombie] { zombie->play(zombie->frames("standby", 9), 0.1f); });
        }));
    }
}

void BattlefieldSceneNew::onTankAppear() {
    const Vec2 bend = battleOffset() + Vec2(1685, 689), watched = battleOffset() + Vec2(2860, 870);
    if (!m_bombZombies.empty()) city().onMoveToPos(watched.x, watched.y, kMoveCentre, 10, 1, true, true);
    for (guideZombieExplode* zombie : m_bombZombies) {
        zombie->runAction(callAfter(3 * random01(), [this, zombie, bend] {
            // Down and to the right: 520 points at 60 degrees end 260 further on and 450 lower,
            // and at 260 points a second take 2 seconds.
            const float distance = 300 + 800 * random01(), angle = -toRadians(25 + 60 * random01());
            const Vec2 end = zombie->getPosition() + Vec2(std::cos(angle), std::sin(angle)) * distance;
            zombie->charge({bend, bend, end}, distance / (200 + 60 * random01()), [this, zombie] { bombHit(zombie); });
        }));
    }
    // The longest wait of 3 seconds and the longest charge, 1100 points at 200 a second, make 8.5,
    // so the charges are over by then.
    runAction(callAfter(10, [this] {
        // Fetched and held first: telling the guide may end the battle, and city() needs it on
        // screen.
        const CCSafeObject<CityGuide> guide = &city().part<CityGuide>();
        tellGuide("tank_appear");
        guide->removeFirstBattle();
    }));
}

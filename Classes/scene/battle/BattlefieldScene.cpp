/*
 * Stages a siege as a timed script. init() loads the layout, adds the layers and lets initBattle()
 * place armies and fires at the layout's named markers; after that, notices start the acts. Each
 * act gives orders to whole armies and queues the next steps as delayed calls on the scene, from
 * the general's signal to the broken gate. A BattleArmy passes an order on to its soldiers that
 * still stand and, for some types, begins to let them fall one by one. Camera moves requested by
 * the acts come back to the scene as a notice.
 */
#include "BattlefieldScene.h"
#include "Ext/CCMathUtils.h"
#include "Ext/GUI/BAMovieClip.h"
#include "Ext/GUI/ParticleController.h"
#include "Ext/GUI/screenOwner.h"
#include "Ext/shorthands.h"
#include "ScriptedBattles.h"
#include "controller/core/SceneController.h"
#include "controller/platform/SoundController.h"
#include "records/battle/notices.h"

// clang-format off
constexpr struct ArmyType {
    // An army's type is the index into this table, so its rows must keep the order of the enum
    // below.
    int rows, columns;
    const char* prefix;
    int pictureId;
    const char* direction;
    // Offsets between neighbours; an army of one soldier leaves them at zero.
    Vec2 columnStep = {}, rowStep = {};
    float deathSeconds = 0;  // between two of its soldiers' ends, from its first order on
} armyTypes[] = {
    {6,  6, "a010",    0, "NW", {16, -8},  {-16, -8},  0.5f},  // infantry
    {10, 1, "a030",    1, "SE", {20, -10}, {-20, -10}, 1},     // the wall's gunners
    {3,  3, "a020",    0, "NW", {30, -15}, {-20, -10}},        // vehicles
    {1,  1, "zhanche", 0, "NW"},                               // who throws stones
    {6,  6, "a060",    0, "NW", {16, -8},  {-16, -8},  0.5f},  // gunners
    {1,  1, "a020",    0, "NW"},                               // the generals
    {1,  1, "a020",    0, "SE"},
    {1,  1, "zhanche", 0, "SE"},                               // who throws them back
};
// clang-format on
enum { kSiegeInfantry, kWallGunners, kSiegeVehicles, kSiegeThrower, kSiegeGunners, kSiegeGeneral, kWallGeneral, kWallThrower };

class BattleArmy : public Node {
public:
    static BattleArmy* create(Node* projectiles, Node* spriteParent, Vec2 place, int type, bool isScattered) {
        auto* army = createNode<BattleArmy>();
        army->m_type = type;
        const ArmyType& kind = armyTypes[type];
        for (int i = 0; i < kind.rows * kind.columns; ++i) {
            // Soldier 8 of the infantry, with 6 columns, is in row 1, column 2: (-16, -8) + 2 *
            // (16, -8) = (16, -24) from `place`.
            Vec2 point = place + kind.rowStep * float(i / kind.columns) + kind.columnStep * float(i % kind.columns);
            if (isScattered) point = point + scatter(20, 10);
            BattleSoldier2* soldier = BattleSoldier2::create(spriteParent, projectiles, type, kind.pictureId, kind.prefix, kind.direction);
            soldier->setSoldierPosition(point);
            soldier->changeDirect(kind.direction, true);
            army->addChild(army->m_soldiers.emplace_back(soldier));
        }
        return army;
    }
    int getType() const { return m_type; }

    void attack() {
        // Random delays keep the soldiers from striking in step.
        order([](BattleSoldier2& soldier) { soldier.playAnimation(ACTION_ATTACK, CCMathUtils::getRandom(0.1f, 1.2f)); });
    }
    // `then` goes to every soldier, so it suits an army of one, such as a general; a larger army
    // would call for it once per soldier.
    void attackOnce(const std::function<void()>& then) {
        order([&](BattleSoldier2& soldier) { soldier.playAnimation(ACTION_ATTACK, 0, then, 1); });
    }
    void stormGate() {
        order([](BattleSoldier2& soldier) {
            // Both points share one scatter, so each soldier keeps its own lane from the turn to
            // the gate.
            const Vec2 turn = Vec2(2120, 730) + scatter(50, 40);
            soldier.moveToPosition({turn, turn + Vec2(-300, 150)}, 0, 45.f + CCMathUtils::getRandomInt(-10, 5));
        });
    }
    void stepForward() {
        order([](BattleSoldier2& soldier) { soldier.moveToPosition({soldier.getSoldierPosition() + Vec2(200, -100)}, 0, 90); });
    }

private:
    static Vec2 scatter(int x, int y) { return {float(CCMathUtils::getRandomInt(-x, x)), float(CCMathUtils::getRandomInt(-y, y))}; }

    void order(const std::function<void(BattleSoldier2&)>& each) {
        for (BattleSoldier2* soldier : m_soldiers) each(*soldier);
        // The first order starts the dying, so an army without orders stays whole. With
        // deathSeconds at 0 no timer is started.
        if (const float seconds = armyTypes[m_type].deathSeconds) m_deaths.every(seconds, [this] { handeDieSoldierHandle(); });
    }
    void handeDieSoldierHandle() {
        if (m_soldiers.empty()) return m_deaths.stop();
        // The cast cuts off the fraction, so the index stays within 0 and size - 1; a single
        // soldier gives 0.
        const auto fallen = m_soldiers.begin() + int(CCMathUtils::getRandom(0, float(m_soldiers.size() - 1)));
        (*fallen)->playDie();
        // Off the list, it gets no further orders and cannot be picked again, but it remains a
        // child of the army.
        m_soldiers.erase(fallen);
    }

    int m_type = 0;
    std::vector<BattleSoldier2*> m_soldiers;  // that stand; all are children
    Timer m_deaths{this};
};

static void askForCamera(const char* seconds, const char* x, const char* y) {
    Dictionary* move = Dictionary::create();
    // The numbers travel as text, and the listener in init() reads them back with getDouble().
    for (auto [key, value] : {std::pair("time", seconds), {"x", x}, {"y", y}, {"scale", "1.0"}}) move->set(key, value);
    postNotification(notice::moveCamera, move);
}

bool BattlefieldScene::init() {
    if (!Layer::init()) return false;
    // The sheets come first, because the figures made in initBattle() look up their frames by
    // name.
    for (const char* sheet : {"Battle/Battle_soldier.plist", "Battle/Battle_siege.plist", "World/World_1.plist"})
        CCLoadSprite::autoDoResourceByPath(sheet, this);
    if (!load("BattleSceneCCB")) return false;
    // These layers must exist before initBattle() fills them. Their order also puts particles
    // above projectiles and projectiles above soldiers.
    for (auto* layer : {&m_armies, &m_soldierLayer, &m_jianNode, &m_particleLayer}) m_field->addChild(*layer = Node::create());
    initBattle();
    moveCamera({2200, 720}, 0, 1);

    // There is no city behind it whose camera could move.
    m_observers.on(notice::moveCamera, [this](Dictionary* to) {
        moveCamera({float(to->getDouble("x")), float(to->getDouble("y"))}, float(to->getDouble("time")), float(to->getDouble("scale")));
    });
    m_observers.on(notice::battleBegins, [this] { goBack(); });
    m_observers.on(notice::battleGoesOn, [this] { noticeToGen(); });
    m_observers.on(notice::battleEnds, [this] { removeSelf(); });
    sounds().playBGMusic("m_field");
    return true;
}

// Collects by the beginning of the name, in the order of the children. New nodes in the layout
// join in by their name alone, and no match gives an empty list.
std::vector<Vec2> BattlefieldScene::markers(std::string_view prefix) const {
    std::vector<Vec2> places;
    for (auto& child : m_field->getChildren())
        if (child->getName().starts_with(prefix)) places.push_back(child->getPosition());
    return places;
}

void BattlefieldScene::moveCamera(Vec2 point, float seconds, float scale) {
    // The field moves, not a camera: to centre (2200, 720) at scale 1 in a window of 1000 by 600,
    // it goes to (500 - 2200, 300 - 720) = (-1700, -420).
    const Vec2 place = Vec2(window()) / 2 - point * scale;
    // Ends a move still under way, which would otherwise go on pulling the field elsewhere.
    m_field->stopAllActions();
    if (seconds <= 0) {
        m_field->setPosition(place);
        m_field->setScale(scale);
    } else m_field->runAction(Spawn::create(MoveTo::create(seconds, place), ScaleTo::create(seconds, scale)));
}

BattleArmy* BattlefieldScene::addArmy(Vec2 place, int type, bool isScattered) {
    BattleArmy* army = BattleArmy::create(m_jianNode, m_soldierLayer, place, type, isScattered);
    m_armies->addChild(army);
    return army;
}

void BattlefieldScene::addParticles(const char* prefix, int first, int last, Vec2 place) {
    for (int i = first; i <= last; ++i)
        if (SelfParticle* particle = ParticleController::createParticle(prefix + std::to_string(i), place, 0, nullptr, true))
            addParticleToBatch(m_particleLayer, particle);
}

void BattlefieldScene::initBattle() {
    for (auto [marker, type] :
         {std::pair("m_atk_bu", kSiegeInfantry), {"m_atk_qi", kSiegeVehicles}, {"m_atk_gong", kSiegeGunners}, {"m_atk_che", kSiegeThrower}})
        for (Vec2 place : markers(marker)) m_attackers.push_back(addArmy(place, type));
    for (Vec2 place : markers("m_def_che")) m_defenders.push_back(addArmy(place, kWallThrower));
    // The first three groups stand in line; from the fourth on, where i is 3, they are scattered.
    for (int i = 0; Vec2 place : markers("m_def_gong")) m_defenders.push_back(addArmy(place, kWallGunners, i++ > 2));
    // The generals stay out of the two lists, so startAttack() gives them no order.
    m_attackingGeneral = addArmy(m_atk_gen1->getPosition(), kSiegeGeneral);
    m_defendingGeneral = addArmy(m_def_gen1->getPosition(), kWallGeneral);

    for (Vec2 place : markers("m_war_fire")) addParticles("WarFire_", 1, 5, place);
    for (Vec2 place : markers("m_war_s_fire")) addParticles("UiFire_", 2, 4, place);
    for (Vec2 place : markers("m_wolfSmoke")) addParticles("WarSmoke_", 1, 2, place);
}

void BattlefieldScene::restart() {
    // Pending steps of the acts use the armies, so they have to be cancelled before the armies are
    // removed.
    stopAllActions();
    m_explosions.stop();
    m_explosion = 0;
    for (auto& layer : {m_soldierLayer, m_armies, m_jianNode, m_particleLayer}) layer->removeAllChildren();
    // The lists hold plain pointers to armies that have just been removed, so they must be emptied
    // before initBattle() fills them again.
    m_attackers.clear();
    m_defenders.clear();
    initBattle();
}

// --- the acts

void BattlefieldScene::goBack() {
    askForCamera("0.5", "2380", "610");
    // The general steps forward just after the camera's half second is over.
    runAction(callAfter(0.6f, [this] { m_defendingGeneral->stepForward(); }));
    runAction(callAfter(2.6f, [] { tellGuide("begin1"); }));
}

void BattlefieldScene::noticeToGen() {
    playBattleSound("guide_begin");
    // The general's one blow is the signal: startAttack() is handed over as what follows it.
    m_attackingGeneral->attackOnce([this] { startAttack(); });
}

void BattlefieldScene::startAttack() {
    askForCamera("2", "2010", "770");
    for (BattleArmy* army : m_attackers)
        if (army->getType() != kSiegeInfantry && army->getType() != kSiegeVehicles) army->attack();
    for (BattleArmy* army : m_defenders) army->attack();
    runAction(callAfter(0.3f, [this] { moveToTheGate(); }));
    // The explosions wait for the camera, which needs the same 2 seconds.
    runAction(callAfter(2, [this] { m_explosions.every(0.8f, [this] { playBoombParticle(); }); }));
    runAction(callAfter(3.3f, [this] { playWallDestroy(); }));
}

void BattlefieldScene::moveToTheGate() {
    for (BattleArmy* army : m_attackers)
        if (army->getType() == kSiegeInfantry) army->stormGate();
    runAction(callAfter(10, [] { tellGuide("begin2"); }));
}

void BattlefieldScene::playBoombParticle() {
    const std::vector<Vec2> places = markers("m_war_bm");
    // Each tick takes the next marker, and the timer stops itself when they run out.
    if (m_explosion >= places.size()) return m_explosions.stop();
    addParticles("MassDestruction_", 1, 9, places[m_explosion]);
    // Holds for markers 0, 2 and 4, which get falling debris as well.
    if (m_explosion <= 4 && m_explosion % 2 == 0) addParticles("Collapse_L_", 1, 4, places[m_explosion]);
    ++m_explosion;
}

void BattlefieldScene::playWallDestroy() {
    auto* gate = createNode<Figure>();
    gate->setName("brokenGate");
    gate->setAnchorPoint({0, 0});
    gate->setPosition(-210, -250);
    m_wallNode->removeAllChildren();
    m_wallNode->addChild(gate);
    // The pictures count from 1, the frames from 0. Four frames of 0.1 seconds are over before the
    // fire starts at 0.5.
    gate->play(framesWhile(4, [](int index) { return numbered("GatesBroken_%d.png", index + 1); }), 0.1f, 1);
    for (auto [prefix, count] : {std::pair("Collapse_", 8), {"Collapse_U_", 5}, {"Collapse_L_", 4}})
        addParticles(prefix, 1, count, m_desWallParNode->getPosition());
    runAction(callAfter(0.5f, [this] { playWallFire(); }));
}

void BattlefieldScene::playWallFire() {
    addParticles("WarFire_", 1, 5, m_desWallParNode->getPosition() + Vec2(50, 0));
    for (Vec2 place : markers("m_wallSmoke")) addParticles("WarFire_", 2, 3, place);
    addParticles("MassDestruction_", 1, 9, {1938, 1000});
}

void BattlefieldScene::removeSelf() {
    m_armies->setVisible(false);
    m_soldierLayer->setVisible(false);
    sounds().playBGMusic("m_city");
    goToCity();
}

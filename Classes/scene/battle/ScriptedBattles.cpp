/*
 * Plays battles from script files over the city. `load` sorts the people and the steps by tick and
 * starts a timer; each tick moves the units already there, then adds the people born in it, then
 * runs its steps, which move the camera, send hordes or end the battle. The scenes differ in their
 * layers and in what a step's number means. Whatever they take from the city, such as its sounds,
 * the HUD and the scrolling, is given back in `onExit`, so a battle may end by simply being
 * removed.
 */
#include "ScriptedBattles.h"
#include "AttackEffectManager.h"
#include "Ext/CCLoadSprite.h"
#include "Ext/GUI/CCBLoadFile.h"
#include "Ext/GUI/ParticleController.h"
#include "Ext/GUI/PopupViewController.h"
#include "Ext/GUI/screenOwner.h"
#include "Ext/LocalController.h"
#include "controller/platform/SoundController.h"
#include "engine/base/convert.h"
#include "engine/base/random.h"
#include "records/battle/notices.h"
#include "records/core/notices.h"
#include "records/data.h"
#include "scene/cropscene/CityAlarms.h"
#include "scene/cropscene/CityGuide.h"
#include "scene/holidays/CityJoke.h"
#include "view/hud/UIComponent.h"

void playBattleSound(const std::string& name, bool loops) { sounds().playEffects(name, loops); }

void screenShake() {
    if (DozizedoScene* city = DozizedoScene::shown()) city->part<CityAlarms>().shake(1, 3);
}

static void showHudOverBattle(bool shown) {
    if (UIComponent* hud = UIComponent::getInstance()) hud->setVisible(shown);
}

static void backToCitySounds() {
    sounds().stopAllEffects();
    sounds().playBGMusic("m_city");
}

// A batch draws with one blend function, so a particle joins the first batch that shares its own.
// `z` counts only for a new batch; a particle that joins another is drawn at that one's height.
void addParticleToBatch(Node* layer, ParticleSystemQuad* particle, int z) {
    for (auto& child : layer->getChildren())
        if (auto* batch = dynamic_cast<ParticleBatchNode*>(child.get()); batch && batch->getBlendFunc() == particle->getBlendFunc())
            return batch->addChild(particle);
    ParticleBatchNode* batch = ParticleController::createParticleBatch(particle);
    layer->addChild(batch, z);
    batch->addChild(particle);
}

// --- scripts

std::optional<Vec2> ScriptEntry::exactPoint(const char* name) const {
    // Anything but two parts gives none, so a step can tell a missing point from one at 0,0.
    const std::string written = text(name);
    const auto xy = splitText(written, ",");
    if (xy.size() != 2) return {};
    return Vec2(float(toDouble(xy[0])), float(toDouble(xy[1])));
}

// The point is read as a range: "2,5" with a draw of 0.5 gives 3.5.
float ScriptEntry::within(const char* name) const {
    const Vec2 range = point(name);
    return range.x + (range.y - range.x) * random01();
}

// Rounded up, so 2.2 makes 3; a negative number makes none, and the upper limit keeps a wrong
// script from flooding the scene.
int ScriptEntry::count() const { return std::clamp(wholeOf(std::ceil(number("num"))), 0, 1000); }

static std::multimap<int, ScriptEntry> entriesByTick(CCRapidXMLParser* file, const char* group) {
    // Sorts by the id as a number, so 9 comes before 10. The multimap keeps the order of insertion
    // within a tick, so entries born together run by id.
    std::map<int, Dictionary*> byId;
    if (file)
        for (auto& [id, record] : *file->getGroupByKey(group)) byId[toInt(id.view())] = static_cast<Dictionary*>(record);
    std::multimap<int, ScriptEntry> entries;
    for (auto [id, record] : byId)
        entries.insert({wholeOf(std::round(record->getDouble("born") * ScriptedBattle::kTicksASecond)), {record}});
    return entries;
}

// --- the player

bool ScriptedBattle::load(const std::string& script, const char* stepGroup, int endStep) {
    // Call this before adding layers. `endStep` is the number by which the scene's `runStep` ends
    // the battle.
    if (!Layer::init()) return false;
    for (const char* sheet :
         {"Battle/guide_soldier.plist", "Battle/Battle_soldier.plist", "Battle/Battle_zombie.plist", "World/World_1.plist"})
        CCLoadSprite::autoDoResourceByPath(sheet, this);
    CCRapidXMLParser* file = readBattleFile(script);
    m_people = entriesByTick(file, "people");
    m_steps = entriesByTick(file, stepGroup);

    // One that never ends would keep the city from the player.
    if (std::ranges::none_of(m_steps, [&](auto& step) { return step.first > 0 && step.second.whole("type") == endStep; })) {
        // Takes the tick of the last step and runs after it, as it is inserted last: with that
        // step at tick 85 the battle ends at 85. It comes no later than a minute in, even if steps
        // are due after that.
        Dictionary* end = Dictionary::create();
        end->set("type", endStep);
        m_steps.insert({m_steps.empty() ? 2 : std::clamp(m_steps.rbegin()->first, 2, 60 * kTicksASecond), {end}});
    }
    m_observers.on(notice::battleEnds, [this] { removeSelf(); });
    m_ticks.every(1.f / kTicksASecond, [this] {
        // The whole tick is skipped, count included, so the script waits and no entry is missed.
        if (isPaused()) return;
        showHudOverBattle(false);  // a window that has closed brought it back
        onEnterFrame();
    });
    return true;
}

void ScriptedBattle::onEnter() {
    Layer::onEnter();
    showHudOverBattle(false);
}

void ScriptedBattle::onExit() {
    backToCitySounds();
    showHudOverBattle(true);
    Layer::onExit();
}

// Climbs the parents, so it works only while the battle hangs below the city's scene. Fetch what
// you need from it before `removeSelf`.
DozizedoScene& ScriptedBattle::city() const {
    Node* above = getParent();
    while (!dynamic_cast<DozizedoScene*>(above)) above = above->getParent();
    return *static_cast<DozizedoScene*>(above);
}

void ScriptedBattle::onEnterFrame() {
    const CCSafeObject<Node> kept = this;  // a step may end it
    // Counted before the lookup, so the first entries reached are those of tick 1; that is why
    // `load` doesn't accept an end at tick 0.
    ++m_frameCount;
    // Before the spawning, so a new unit has its own first tick in the battle's next one.
    tickUnits();
    for (auto [person, last] = m_people.equal_range(m_frameCount); person != last; ++person) spawn(person->second);
    // A step may remove the battle; the test for a parent then keeps the remaining steps of this
    // tick from running.
    for (auto [step, last] = m_steps.equal_range(m_frameCount); step != last && getParent(); ++step)
        runStep(step->second.whole("type"), step->second);
}

Node* ScriptedBattle::addLayer(int z) {
    Node* layer = Node::create();
    addChild(layer, z);
    return layer;
}

// The unit becomes a child of the battle and only its sprite goes into `layer`. That keeps the
// pointers in `list` valid after a sprite has faded; a dead unit just ignores its ticks.
GuideUnit* ScriptedBattle::addUnit(Node* layer, UnitPlan plan, std::vector<GuideUnit*>& list) {
    constexpr int kAboveAllLayers = 10001;  // for its tip
    addChild(list.emplace_back(GuideUnit::create(layer, std::move(plan))), kAboveAllLayers);
    return list.back();
}

// Every field comes from the script, so the defaults in `UnitPlan` don't apply. A speed or scale
// of 0 is replaced later, by `walkingSpeed` and `initSpr`. The path goes in without the offset,
// which `GuideUnit::create` adds.
UnitPlan ScriptedBattle::planOf(const ScriptEntry& person) {
    return {.type = person.whole("type"),
            .resource = person.text("resource"),
            .path = person.points("position"),
            .speed = person.whole("speed"),
            .timeline = UnitPlan::readTimeline(person.text("action")),
            .description = person.text("des"),
            .zOrder = person.whole("zorder"),
            .scale = person.number("scale"),
            .repeatPeriod = person.number("delay"),
            .repeatCount = person.whole("repeat"),
            .pngMode = person.whole("png")};
}

// --- the intro

struct IntroChoice {
    // Kept outside the scene, as the choice is made before the scene exists.
    bool isFirstScript = true;
};

void BattlefieldSceneNew::useSecondScript() { GlobalData::state<IntroChoice>().isFirstScript = false; }

bool BattlefieldSceneNew::init() {
    // Reading it sets it back, so `useSecondScript` counts for one battle only.
    m_isFirstScript = std::exchange(GlobalData::state<IntroChoice>().isFirstScript, true);
    if (!load(m_isFirstScript ? "guide_battle.xml" : "zombie_battle.xml", "Operation", 3)) return false;
    m_unitLayer = addLayer(1);
    m_zombieLayer = addLayer(2);
    m_fireLayer = addLayer(100);
    m_planeLayer = addLayer(9999);
    m_effectLayer = addLayer(10000);
    setTouchEnabled(true);
    listenToTutorial();
    return true;
}

void BattlefieldSceneNew::onEnter() {
    ScriptedBattle::onEnter();
    data().viewportScrollLocked = true;
    sounds().playBGMusic("m_field");
    playBattleSound("alert");
    // The first tick runs at once instead of waiting for the timer. It can't run in `init`, since
    // steps need `city()` and so a parent. The test keeps it from running again on a later entry.
    if (m_frameCount == 0) onEnterFrame();
}

void BattlefieldSceneNew::onExit() {
    data().viewportScrollLocked = false;
    dropKaAppearNode();
    city().part<CityGuide>().onFirstBattleLeft();
    ScriptedBattle::onExit();
}

void BattlefieldSceneNew::tickUnits() {
    for (auto& zombie : m_bombZombies) zombie->changeZombieDirection();
    for (auto* units : {&m_soldiers, &m_zombies, &m_gunners})
        for (GuideUnit* unit : *units) unit->onEnterFrame();
    // At most one falls in a tick: the first that is alive and draws 0 to 3 out of 0 to 9. Those
    // early in the list therefore tend to go first.
    if (!m_massKill) return;
    const auto victim = std::ranges::find_if(m_zombies, [](GuideUnit* unit) { return unit->isAlive() && randomInt(0, 9) <= 3; });
    if (victim != m_zombies.end()) (*victim)->zombieDead();
}

void BattlefieldSceneNew::spawn(const ScriptEntry& person) {
    UnitPlan plan = planOf(person);
    // This scene repeats in whole seconds: 2.7 becomes 2. The small battles keep the fraction.
    plan.repeatPeriod = std::trunc(plan.repeatPeriod);
    Node* layer = m_unitLayer;
    if (plan.pngMode == 2) layer = m_effectLayer;
    else if (plan.pngMode == 3) layer = m_zombieLayer;
    else if (plan.pngMode == 4) layer = m_fireLayer;
    // The gunners have a list of their own, which `setUnitsPaused` leaves out, so their sprites
    // keep moving while the others are held.
    GuideUnit* unit = addUnit(layer, plan, plan.resource == "a030_1" ? m_gunners : m_soldiers);
    unit->setTag(person.whole("id"));
    // Its first tick is still to come, so this gives it something to show until then.
    unit->startState(kSoldierSet, kUnitStandby, 9);
    // A list of this scene, not the script's entries by tick that `load` filled under the same
    // name.
    m_people.push_back(unit);
}

void BattlefieldSceneNew::runStep(int type, Step step) {
    using B = BattlefieldSceneNew;
    // Numbers without a row, such as 2 and 17, do nothing. No number has two rows, so at most one
    // method runs. The row of 3 has to match the end step given to `load`.
    static constexpr std::pair<int, void (B::*)(Step)> steps[] = {
        {0, &B::moveCamera},
        {1, &B::moveCamera},
        {3, &B::end},
        {4, &B::showSangShi},
        {5, &B::flashRed},
        {6, &B::showSangShiDui},
        {7, &B::pauseForGuide},
        {8, &B::showAirPlane},
        {9, &B::showDeadSanshi},
        {10, &B::showMissile},
        {11, &B::showChenTuAnimation},
        {12, &B::showUnitsScatterFromOnePoint},
        {13, &B::showLineupUnitsMove},
        {14, &B::showBulletsFromLine},
        {15, &B::showFireman},
        {16, &B::showAnimation},
        {18, &B::showTank},
        {19, &B::showHelicopter},
    };
    for (auto [number, run] : steps)
        if (number == type) (this->*run)(step);
}

void BattlefieldSceneNew::moveCamera(Step step) {
    // Without a proper position the camera stays, rather than going to the bare offset.
    if (!step.exactPoint("position")) return;
    const Vec2 to = step.point("position") + battleOffset();
    if (step.whole("type") == 0) city().onMoveToPos(to.x, to.y, kMoveCentre, step.number("duration"), step.number("scale"), true, true);
    else city().moveToPosQ(to.x, to.y, kMoveCentre, step.number("duration"), step.number("scale"), true, true);
}

void BattlefieldSceneNew::flashRed(Step step) { city().part<CityAlarms>().showBlinkRed(step.number("duration")); }

// Keeps the battle from waiting for a tutorial that isn't there: a prompter takes over if one is
// set, otherwise `otherwise` runs after a second unless a tutorial is on by then.
void BattlefieldSceneNew::awaitTutorial(std::function<void()> otherwise) {
    if (prompter) return prompter();
    m_tutorialCheck.once(1, [otherwise] {
        if (!isInTutorial()) otherwise();
    });
}

void BattlefieldSceneNew::setUnitsPaused(bool paused) {
    // Both are needed: walks and frames are actions, which run apart from the battle's ticks.
    m_paused = paused;
    for (auto* units : {&m_soldiers, &m_zombies})
        for (GuideUnit* unit : *units) unit->setPaused(paused);
}

void BattlefieldSceneNew::pauseForGuide(Step step) {
    data().viewportScrollLocked = false;
    m_isFirstScript = true;
    if (step.whole("isPause") == 1) setUnitsPaused(true);
    awaitTutorial([this] {
        city().part<CityGuide>().isInStartFightGuide = false;
        battleBuildGuideEnd();
    });
    city().part<CityGuide>().onFirstBattleGuide(step.text("guideId"));
}

// Stops the pending check first, so that it can't end the guide a second time. The gun sound loops
// until `end` or `onExit` stops all effects.
void BattlefieldSceneNew::battleBuildGuideEnd() {
    m_tutorialCheck.stop();
    playBattleSound("jiqiang_fire1", true);
    data().viewportScrollLocked = true;
    setUnitsPaused(false);
    dropKaAppearNode();
    m_canClick = false;
}

// Doesn't leave by itself: with a prompter or a tutorial the battle stays until one of them
// removes it.
void BattlefieldSceneNew::end(Step) {
    m_canClick = m_over = true;
    sounds().stopAllEffects();
    awaitTutorial([this] { removeSelf(); });
    city().part<CityGuide>().onFristBattleOver();
}

// --- the cargo and the fool battle

bool SmallBattle::load(const char* stepGroup, int endStep, bool guideMode, bool skippable) {
    // Both small battles share this file and its people; only the group of steps and the number
    // that ends them differ.
    if (!ScriptedBattle::load("cargo_battle.xml", stepGroup, endStep)) return false;
    m_guideMode = guideMode;
    m_skippable = skippable;
    m_firstLayer = addLayer(652);
    m_secondLayer = addLayer(656);
    m_topLayer = addLayer(10000);
    setTouchEnabled(true);
    return true;
}

void SmallBattle::onEnter() {
    ScriptedBattle::onEnter();
    sounds().playBGMusic("m_cargo_batlle_bg");
    if (m_guideMode) city().setUnMoveScence(true);
}

void SmallBattle::onExit() {
    if (m_guideMode) city().setUnMoveScence(false);
    ScriptedBattle::onExit();
}

bool SmallBattle::isPaused() const { return popups().getCurrViewCount() > 0; }

bool SmallBattle::onTouchBegan(Touch*, Event*) {
    // Outside the guide the touch is left to others. In the guide it is taken even when it does
    // nothing, and only the first one can skip. The finish is reported here only if the script's
    // own step hasn't been reached.
    if (!m_guideMode) return false;
    if (!std::exchange(m_skippable, false)) return true;
    if (!m_finished) city().part<CityGuide>().onCargoBattleFinish();
    leaveCargo();
    return true;
}

// The city's own end comes last: it may hold the camera for the tutorial.
void SmallBattle::leaveCargo() {
    // Fetched before the removal, since `city()` finds its way through the parents.
    CityGuide& guide = city().part<CityGuide>();
    removeSelf();
    guide.onCargoBattleOver();
}

void SmallBattle::tickUnits() {
    constexpr int kGunsBegin = 31;
    if (m_frameCount == 1) playBattleSound("guide_begin");
    if (m_frameCount == kGunsBegin)
        for (const char* gun : {"jiqiang_fire1", "jiqiang_fire2"}) playBattleSound(gun, true);
    for (GuideUnit* unit : m_units) unit->onEnterFrame();
}

void SmallBattle::spawn(const ScriptEntry& person) {
    // The hordes of `showSangShi` go into the layer between these two, so they cover the people
    // with png 1 and pass beneath the rest.
    addUnit(person.whole("png") == 1 ? m_firstLayer : m_topLayer, planOf(person), m_units);
}

// Each would take the same time to the aim, and falls on the way; most of them late.
void SmallBattle::showSangShi(const ScriptEntry& step, const std::vector<std::string>& kinds) {
    constexpr float kWholeWay = 7.5f;
    const Vec2 origin = step.point("origin"), size = step.point("rect"), aim = step.point("aimpoint");
    for (int i = step.count(); i > 0; --i) {
        // Two draws multiplied crowd the starts near the origin's edge: over a height of 400 the
        // average is 100, not 200.
        const Vec2 start = origin + Vec2(random01() * size.x, random01() * random01() * size.y);
        UnitPlan plan{kZombieSet,
                      kinds[randomInt(0, int(kinds.size()) - 1)],
                      {start, aim},
                      wholeOf(aim.distance(start) / kWholeWay),
                      {{2, {kUnitMove, 9}}},
                      "cargosangshi"};
        float share = 0;
        // Draws from 0 to 0.6 of the way, up to three times while the result is below 0.3, so
        // about 7 in 8 fall beyond that.
        for (int draws = 0; draws < 3 && share < 0.3f; ++draws) share = 0.6f * random01();
        // A way of 750 gives a speed of 100, and a share of 0.4 then means 3 seconds, tick 30. A
        // tiny share still lands on tick 3, after the move at 2.
        plan.addAfterStart(share * aim.distance(start) / plan.walkingSpeed(), {kUnitDie, 9});
        addUnit(m_secondLayer, plan, m_units);
    }
}

bool BattleCargoSceneNew::init(bool guideMode, bool skippable) {
    m_observers.on(notice::javaPaused, [] { backToCitySounds(); });
    return load("Operation", 3, guideMode, skippable);
}

void BattleCargoSceneNew::runStep(int type, const ScriptEntry& step) {
    // Reports the finish while the battle plays on; step 3 is the one that leaves.
    if (type == 2) {
        m_finished = true;
        city().part<CityGuide>().onCargoBattleFinish();
    }
    if (type == 3) leaveCargo();
    if (type == 4) showSangShi(step, {"pangman", "gunman", "redman"});
}

bool BattleFoolSceneNew::init(bool guideMode, bool skippable) { return load("Fool", 5, guideMode, skippable); }

void BattleFoolSceneNew::runStep(int type, const ScriptEntry& step) {
    const Vec2 to = step.point("position");
    // The camera is moved only in the guide. These positions are used as written, without the
    // `battleOffset` that the intro adds.
    const bool movesCamera = m_guideMode && step.exactPoint("position");
    if (type == 0 && movesCamera) city().onMoveToPos(to.x, to.y, kMoveCentre, 0.5f, step.number("scale"), true, true);
    if (type == 1 && movesCamera) city().moveToPosQ(to.x, to.y, kMoveCentre, step.number("duration"), step.number("scale"), true, true);
    if (type == 2) {
        // Marks the finish without telling the guide, so a touch after this leaves without
        // reporting one.
        m_finished = true;
        city().onMoveToPos(1000, 1800, kMoveCentre, 1, 1.5f, true, false);
    }
    if (type == 3) {
        Node* blasts = CCBLoadFile("FoolAnimationNode");
        blasts->setPosition(950, 2200);
        addChild(blasts, 10000);
    }
    if (type == 4) showSangShi(step, {"tongman"});
    if (type == 5) {
        // What follows is static and needs neither the battle nor its city, so it can come after
        // the removal.
        removeSelf();
        CityJoke::onFoolGetFinish();
    }
}

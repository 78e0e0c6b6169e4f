#pragma once
// Battles that are played over the city, from a script and without the server. A script's "people" are units, its other groups timed
// steps; data/config/features/battle.py writes them. However a battle leaves, HUD, camera, sounds and music are as before it.
#include "Ext/GUI/OnScreen.h"
#include "GuideUnit.h"
#include "engine/scene/scene.h"

class DozizedoScene;
class ParticleSystemQuad;

void playBattleSound(const std::string& name, bool loops = false);
void screenShake();

// Particles that are drawn alike share a batch.
void addParticleToBatch(Node* layer, ParticleSystemQuad* particle, int z = 0);

// An entry of a script. What is absent reads as 0.
struct ScriptEntry {
    CCSafeObject<Dictionary> record;
    std::string text(const char* name) const { return record->getString(name); }
    int whole(const char* name) const { return record->getInt(name); }
    float number(const char* name) const { return float(record->getDouble(name)); }
    std::optional<Vec2> exactPoint(const char* name) const;  // "x,y", and no more or less
    Vec2 point(const char* name) const { return exactPoint(name).value_or(Vec2()); }
    std::vector<Vec2> points(const char* name) const { return UnitPlan::readPath(text(name)); }
    float within(const char* name) const;  // a random number of the range "least,most"
    int count() const;                     // "num", rounded up and within reason
};

class ScriptedBattle : public Layer {
public:
    void onEnter() override;
    void onExit() override;
    void onEnterFrame();  // a tick
    void removeSelf() { removeFromParent(); }
    static constexpr int kTicksASecond = 10;

protected:
    bool load(const std::string& script, const char* stepGroup, int endStep);
    Node* addLayer(int z);
    GuideUnit* addUnit(Node* layer, UnitPlan plan, std::vector<GuideUnit*>& list);
    static UnitPlan planOf(const ScriptEntry& person);
    DozizedoScene& city() const;  // while it is on screen

    virtual bool isPaused() const = 0;
    virtual void tickUnits() = 0;
    virtual void spawn(const ScriptEntry& person) = 0;
    virtual void runStep(int type, const ScriptEntry& step) = 0;

    int m_frameCount = 0;
    Observers m_observers{this};

private:
    std::multimap<int, ScriptEntry> m_people, m_steps;  // by tick, and then by id
    Timer m_ticks{this};
};

// The new player's first battle. Between its steps, and after them, the tutorial starts episodes by notifications.
class BattlefieldSceneNew : public ScriptedBattle {
public:
    static BattlefieldSceneNew* create() { return createNode<BattlefieldSceneNew>(); }
    bool init() override;
    void onEnter() override;
    void onExit() override;

    static void useSecondScript();  // for the next one
    bool isOver() const { return m_over; }
    void battleBuildGuideEnd();                                                // the pause is over
    static bool isInBoundary(const std::array<Vec2, 4>& corners, Vec2 point);  // in the order 0, 2, 3, 1

    // Stands in for the tutorial at the pause and at the end. Without one, and if the tutorial's step doesn't start, the battle goes on.
    std::function<void()> prompter;

    // --- for features to come; nobody uses these yet
    bool getCanClick() const { return m_canClick; }

private:
    using Step = const ScriptEntry&;
    bool isPaused() const override { return m_paused; }
    void tickUnits() override;
    void spawn(const ScriptEntry& person) override;
    void runStep(int type, Step step) override;
    void setUnitsPaused(bool paused);
    void awaitTutorial(std::function<void()> otherwise);
    void pauseForGuide(Step step);
    void end(Step);
    void moveCamera(Step step);
    void flashRed(Step step);

    // introSpawners.cpp
    GuideUnit* sendToWall(Step step, const std::string& resource, Vec2 start, UnitTimeline timeline);
    void showSangShi(Step step);
    void showMachines(Step step, const char* resource, UnitTimeline timeline);
    void showTank(Step step);
    void showHelicopter(Step step);
    void showDeadSanshi(Step step);
    void showUnitsScatterFromOnePoint(Step step);
    void showLineupUnitsMove(Step step);
    void showFireman(Step step);
    void showSangShiDui(Step step);
    void showBulletsFromLine(Step step);
    void showAnimation(Step step);
    void showAirPlane(Step step);
    void showMissile(Step step);
    void showBomb(Vec2 place);
    void showChenTuAnimation(Step step);
    void bombHit(Node* zombie);

    // introEpisodes.cpp
    void listenToTutorial();
    void onZombieEscape();
    void onSoldierShootZombieEscape();
    void hideOutWallSoldier();
    void onKaAppear();
    void troopMovePhaseTwo();
    void removeKaAppear();
    void dropKaAppearNode();
    void onCollectTroops();
    void onTankAppear();
    void openFire(GuideUnit* gunman, float after);

    // All are children, for as long as the battle lasts.
    std::vector<GuideUnit*> m_soldiers, m_zombies, m_gunners, m_people;
    Node *m_unitLayer = nullptr, *m_zombieLayer = nullptr, *m_fireLayer = nullptr, *m_effectLayer = nullptr, *m_planeLayer = nullptr;
    std::vector<CCSafeObject<guideZombieExplode>> m_bombZombies;
    CCSafeObject<Node> m_kaAppearNode;
    bool m_isFirstScript = true, m_paused = false, m_over = false, m_canClick = true, m_massKill = false;
    Timer m_tutorialCheck{this};
};

// What the cargo and the fool battle share. They stand still while a window is open. In guide mode they take all touches.
class SmallBattle : public ScriptedBattle {
public:
    void onEnter() override;
    void onExit() override;
    bool onTouchBegan(Touch*, Event*) override;

protected:
    bool load(const char* stepGroup, int endStep, bool guideMode, bool skippable);
    void showSangShi(const ScriptEntry& step, const std::vector<std::string>& kinds);
    void leaveCargo();
    bool m_guideMode = false, m_skippable = false, m_finished = false;

private:
    bool isPaused() const override;
    void tickUnits() override;
    void spawn(const ScriptEntry& person) override;
    std::vector<GuideUnit*> m_units;
    Node *m_firstLayer = nullptr, *m_secondLayer = nullptr, *m_topLayer = nullptr;
};

class BattleCargoSceneNew : public SmallBattle {
public:
    static BattleCargoSceneNew* create(bool guideMode, bool skippable) { return createNode<BattleCargoSceneNew>(guideMode, skippable); }
    bool init(bool guideMode, bool skippable);

private:
    void runStep(int type, const ScriptEntry& step) override;
};

class BattleFoolSceneNew : public SmallBattle {
public:
    static BattleFoolSceneNew* create(bool guideMode, bool skippable) { return createNode<BattleFoolSceneNew>(guideMode, skippable); }
    bool init(bool guideMode, bool skippable);

private:
    void runStep(int type, const ScriptEntry& step) override;
};

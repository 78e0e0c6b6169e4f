#pragma once
// The city under attack. Zombies come through the gate and up two streets to the headquarters, and heroes shoot at them from the buildings
// where they are posted; the player goes on using his city. It draws a TowerBattle and tells the server what becomes of each zombie.
#include "ZombieCrowd.h"
#include "scene/cropscene/DozizedoScene.h"

class CityDefence : public CityPart {
public:
    explicit CityDefence(DozizedoScene& city);
    void onBuildingsUp() override;
    void onActorsChanged() override;
    void onExit() override;
    void update(float seconds) override;

    void startGame();  // the battle that the records tell of, where it had stopped
    void stopGame();
    void setQHTDPause(bool paused) { m_isPaused = paused; }
    bool isRunning() const { return m_battle != nullptr; }
    const TowerBattle* battle() const { return m_battle.get(); }
    Vec2 getNewZombiePos() const;               // of the last one that came; (0, 0): none is there
    bool takeTap(Touch* touch);                 // the headquarters' health
    void postTurret(const FunBuild& building);  // anew, as its hero or level has changed
    void showExp(const std::string& hero, int exp);
    void showPlantWaveTip(const std::string& text, bool animate, int style);  // style 1 warns
    void showRange(int site);                                                 // of the hero who is posted there
    void hideRange() { m_range->setVisible(false); }
    void lookAtGate();  // there they come

private:
    void begin();  // after the tip that a new player gets
    void show(const TowerBattle::Event& event);
    void end();
    void fitToSkin(bool isPlain);

    std::unique_ptr<TowerBattle> m_battle;
    bool m_isPaused = false;
    float m_rest = 0;  // seconds that no step has used
    CCSafeObject<Node> m_layer, m_waveTip;
    WeakObject<Node> m_tip;  // that a new player reads first
    CCSafeObject<Sprite> m_range;
    ZombieCrowd m_zombies;
    struct Post {
        CCSafeObject<Sprite> picture;
        std::string hero;  // "": none is posted
        float range;
    };
    std::map<int, Post> m_posts;               // by site; they stand in peace too
    std::map<int, WeakObject<Node>> m_actors;  // likewise: the buildings that have theirs
    Timer m_again{this}, m_waveTipTime{this};
};

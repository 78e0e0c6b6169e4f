#pragma once
// A battle of the last line on the screen: it draws a TowerBattle, and hands the player's taps to it.
#include "Ext/GUI/OnScreen.h"
#include "Ext/GUI/Touchable.h"
#include "ZombieCrowd.h"
#include "controller/stages/TowerBattle.h"

class TDStageInfoView;

class TDDozizedoScene : public Touchable<Node> {
public:
    TDDozizedoScene();
    static TDDozizedoScene* create(const StageConfig& stage) { return createNode<TDDozizedoScene>(stage); }
    using Node::init;
    bool init(const StageConfig& stage);
    ~TDDozizedoScene() override;
    void update(float seconds) override;

    const TowerBattle& battle() const { return *m_battle; }
    const std::vector<TurretCard>& cards() const { return m_cards; }
    const StageConfig& stage() const { return m_stage; }
    void pause(bool paused) { m_isPaused = paused; }

    // It waits for what is said before it, and, with more heroes than places, for who comes.
    void prepare();
    void showPlotEnd();
    void start(std::vector<TurretCard> cards);
    void win();  // the demonstration's button
    void heroJoined();
    Node* getTowerNode(int place) const { return place >= 0 && place < int(m_places.size()) ? m_places[size_t(place)].get() : nullptr; }
    Node* getBaseNode() const;                               // what the road leads to
    Node* getTDBuildBtnNode(const std::string& name) const;  // "upgrade", or a hero's card; null: it isn't shown

    int speed = 1;  // or 2
    bool playsItself = false;

    void choose(int place);  // -1: none
    int chosen() const { return m_chosen; }
    void build(const TurretCard& card);  // on the chosen place
    void upgrade();
    void cast(int skill, Vec2 at);  // a point of the field
    void onTouchEnded(Touch* touch, Event*) override;

private:
    bool isShow() const;  // a newcomer's demonstration: but for one turret, which he places, it plays itself
    void leadNewcomer();
    void addPlaces();
    void showTurret(int place);
    void showForbidden(Vec2 at);  // a skill can't be aimed there
    void show(const TowerBattle::Event& event);
    void showFields();
    void end(int stars);

    StageConfig m_stage;
    std::unique_ptr<TowerBattle> m_battle;
    std::vector<TurretCard> m_cards;
    float m_rest = 0;  // seconds that no step has used
    bool m_isWaiting = true, m_isPaused = false, m_hasEnded = false;
    int m_chosen = -1;
    CCSafeObject<Node> m_field;  // the battle's points
    CCSafeObject<Sprite> m_range;
    std::vector<CCSafeObject<Node>> m_places;
    ZombieCrowd m_zombies;
    std::vector<CCSafeObject<Sprite>> m_fields;
    CCSafeObject<TDStageInfoView> m_hud;
    Timer m_newHero{this};
};

#pragma once
// What the city does for the tutorial and for quests: hands that point, the steps' cartoons, battles played over the map. Whatever ends
// here says so with `tellGuide` and its name.
#include "DozizedoScene.h"
#include <span>

class BattlefieldSceneNew;

class CityGuide : public CityPart {
public:
    explicit CityGuide(DozizedoScene& city);
    void onBuildingsUp() override;
    void onTick(int) override;
    void onTouched() override { updateQuestArrowTime(); }
    bool blocksTaps() override;
    void onExit() override;

    struct Cartoon {
        const char* name;
        void (*play)(DozizedoScene& city);
        bool posts;  // its name, when it is over; else the tutorial goes on by its own clock
    };
    static std::span<const Cartoon> cartoons();
    bool playCartoon(std::string_view name);  // false: not one of the city's
    void startGuide();

    // --- the hand on the quest button
    void showArrowOnQuest(bool forced);
    void hideArrowOnQuest();
    void updateQuestArrowTime();
    void updateQuestArrowInfo();
    void setQuestArrowCountdown(float seconds) { m_countdown = seconds; }

    // --- the hand that taps on buildings
    void makeCanPlayArrowPoint();
    void playArrowOnAvailableTroopBuilding();
    void stopArrowClick();

    // --- battles
    bool isInStartFight = false, isInStartFightGuide = false, isInCargoBattle = false, isInFristCargoBattle = false,
         isJumpOverCargoClickGuide = false;
    Node* getBattleLayer() const { return m_battles; }
    void onPlayBattle();
    BattlefieldSceneNew* getFirstBattle() const;  // null: it isn't on
    void removeFirstBattle();
    void onFirstBattleLeft();  // in whatever way
    void onFristBattleOver();
    void onFirstBattleGuide(const std::string& step);
    void showCargoBattle(bool first, bool jumpOver);
    void callFirstTruck();  // the battle for it begins when the lesson has spoken
    void onCargoBattleOver();
    void onCargoBattleFinish();
    void setCargoNodeVisible(bool visible);
    void watchSOS();

    // --- for features to come; nobody uses these yet
    void playArrowOnWatchTower();
    float getQuestArrowTime() const { return m_questTime; }
    void onAddStartFightBuild();
    void onRemoveStartFightBuild();
    void showAttention();  // the camera goes to what is being built

private:
    void letZombiesIn();
    void guideEnd();
    void showBuildOutWall();
    void onCargoGetFinish();
    void addCargoBattle(bool first, bool jumpOver);
    void flySoldierHint(const std::string& id);
    void initArrowOnQuest();
    void updateArrowOnQuest();
    void playArrowClick(const std::vector<Vec2>& points, float seconds, std::function<void()> over);

    CCSafeObject<Node> m_battles, m_fires, m_questHand;
    float m_countdown = 10, m_questTime = 10, m_addedTime = 3;
    int m_limitLevel = 5;
    bool m_hasZombies = false, m_questHandShown = false;
    std::function<void()> m_clickOver;
    Timer m_questTick{this}, m_clickTime{this}, m_unlock{this}, m_justEnded{this}, m_hint{this};
};

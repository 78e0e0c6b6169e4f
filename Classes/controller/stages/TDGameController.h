#pragma once
// The stages of the last line: what the configuration says of them, how far the player has come, and what he may do there. Battles
// themselves are a TowerBattle.
#include "TowerBattle.h"
#include "records/stages/StageState.h"

class CommandBase;

enum StageProgress { kStageLocked = 0, kStageOpen = 1, kStagePassed = 2 };

class TDGameController {
public:
    static TDGameController* getInstance() { return &GlobalData::state<TDGameController>(); }

    Dictionary* getChapterInfo(int chapter);  // null: there is none
    const std::vector<StageConfig>& getStageSelectInfo(int chapter);
    const StageConfig* stage(int id);  // null: there is none
    TowerMap mapOf(const StageConfig& stage) const;

    // --- progress
    const TDstageSelectData* victoryIn(int stage) const;  // null: never won
    int stageToPlay(int chapter) const;                   // its number in the chapter; beyond the last when all are won
    StageProgress progressOf(const StageConfig& stage) const;
    bool isComplete(int chapter);
    int getLatestChapter(int difficulty) const;
    int starsOf(int chapter) const;
    enum class Box { closed, ready, opened };
    Box chapterBox(int chapter, int number);  // 1 to 3
    Box boxOf(const StageConfig& stage) const;
    int battlesLeft(const StageConfig& stage) const;
    int sweepsOfTen(const StageConfig& stage) const;  // as many as Energy and battles allow
    bool hasEnergyFor(const StageConfig& stage) const;
    int stageWith(int item);  // that gives it each time: one that can be fought, if there is one. 0: none does
    std::vector<int> newKindsIn(const StageConfig& stage, int wave);  // of zombies that the player meets for the first time

    bool isHardOpen(int chapter);              // the hard one of that number, 1 the first
    int chapterOf(int difficulty, int shown);  // where its tab leads from the chapter that is shown

    // --- battles
    std::vector<TurretCard> cardsFor(const StageConfig& stage) const;  // heroes who can fight in it, the strongest first
    std::vector<TurretCard> cards() const;                             // the player's own who are there
    static TurretCard cardOf(const std::string& hero, int level, int quality, int star);
    // What both trees of the last line add to one of a turret's values (101 to 108, 120, 130, 140): per cent, but for the Charge.
    static double treesGive(int value);
    static TowerSkills skills();  // what the player himself can do in every battle
    double extraCharge() const { return treesGive(130); }
    double fasterSkills() const { return treesGive(140); }
    CommandBase* enter(int stage);  // these aren't sent yet
    CommandBase* end(int stage, int stars);
    CommandBase* strike(int stage, bool ten);
    CommandBase* openChapterBox(int chapter, int number);
    CommandBase* openBox(int stage);
    Rewards lastRewards;
    int lastStage = 0;
    int wantedStage = 0;  // the map shows it when it is next entered

    void startDay();  // all battles are back

    void keepVictory(const Dictionary& reply);  // of a stage or a district, if it is one

private:
    std::map<int, std::vector<StageConfig>> m_stages;
};

inline TDGameController& stages() { return *TDGameController::getInstance(); }

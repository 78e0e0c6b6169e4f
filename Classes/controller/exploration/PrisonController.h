#pragma once
// Whom the player holds captive, and what his last execution gives his soldiers for a while.
#include "records/GlobalData.h"
#include "records/heroes/HeroState.h"

class PrisonController {
public:
    static PrisonController* getInstance() { return &GlobalData::state<PrisonController>(); }

    void initData(const Dictionary& effect);         // of a login or an execution
    int getCountDownTime() const;                    // seconds; 0: no gain
    double getEndTime() const { return m_endTime; }  // UTC milliseconds

    static std::vector<std::string> convicts();  // keys of the table of heroes, in its order
    static void releaseAll();

    // --- for features to come; nobody uses these yet
    double getStartTime() const { return m_startTime; }

private:
    double m_startTime = 0, m_endTime = 0;
};
inline PrisonController& prison() { return *PrisonController::getInstance(); }

// What a hero is called: the lord by his own name, others by that of their record.
std::string nameOfHero(const std::string& heroId, const std::string& name);

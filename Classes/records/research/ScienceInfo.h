#pragma once
// What the player has researched. A science's id is a multiple of 100; a condition is such an id, or a building's type, plus a level.
#include "engine/base/ref.h"
#include "records/GlobalData.h"
#include <map>

struct ScienceItemInfo {
    int scienceId = -1, tab = -1, level = -1;
    int maxLevel = 0, column = 0, row = 0;
    std::string relation;                                                      // "2;3|2;5": the places that it leads to
    std::string scienceCondition, buildingCondition, researchNeed, goodsNeed;  // of the next level
    int researchTime = 0;                                                      // seconds for the next level
    bool valid = false;
    std::string para1, para2, nextPara2;  // the effects that it raises; by how much, now and at the next level
    double finishTime = 0;                // world seconds; 0: no research runs
    int show = 0;                         // 1: the values are per cent
    bool hasState = false;                // the server has told of it since the login

    void initItemInfo(const Dictionary& state);
    int getCondition() const;  // how many of the sciences that must come first are lacking
    std::string getName() const;
    std::string getDescription() const;  // the effect's short name
    std::string getIcon() const;

    int secondsLeft() const;  // 0: no research runs
    bool isRunning() const { return secondsLeft() > 0; }
    bool isComplete() const { return level >= maxLevel; }
    float shareDone() const;  // of the running research, against its plain time

    // --- for features to come; nobody uses these yet
    std::string getLine() const;
    bool CanResearch() const;  // none, and the buildings stand
};

class ScienceInfo : public Ref {
public:
    void initSelf();  // the sciences of the configuration
    // `apply` takes each state with its record; without it, the record is filled.
    void initScienceState(const Array* states, const std::function<void(ScienceItemInfo&, const Dictionary&)>& apply = {});
    ScienceItemInfo* find(int scienceId);  // null: there is no such science
    bool hasReached(int condition);

    std::map<int, ScienceItemInfo> scienceMap;
    bool configLoaded = false, stateLoaded = false;
};

inline ScienceInfo& scienceInfo() { return GlobalData::state<ScienceInfo>(); }

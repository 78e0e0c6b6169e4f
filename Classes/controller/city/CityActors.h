#pragma once
// What the building controller asks of the city scene that is shown. The scene's layer implements it; tests have their own.

class CityActors {
public:
    virtual ~CityActors() = default;
    virtual bool getZhuDaoBuild() const = 0;  // the main city, with the places below 100; false: the island
    virtual bool hasActor(int id) const = 0;

    // The building as a whole.
    virtual void onCreateBuild(int id) = 0;       // it was placed
    virtual void showBuildBtns(int id) = 0;       // opens its ring of actions
    virtual void onOpenBuildEnd(int id) = 0;      // the construction is over
    virtual void onUpgradeNewBuild(int id) = 0;   // it has a new level
    virtual void onResetBuild(int id) = 0;        // its time bar goes
    virtual void onCreateErrorBuild(int id) = 0;  // the place is empty again

    // Details of its actor; only called when there is one.
    virtual void setTime(int id, int seconds, bool ended) = 0;
    virtual void updateUpIcon(int id) = 0;          // the arrow of a possible upgrade
    virtual void showState(int id) = 0;             // the bubble
    virtual void checkIncreasedStatus(int id) = 0;  // the production boost
    virtual int getTickCount() const = 0;

    virtual void onFlyOutPut(int id, int amount, int resource) = 0;  // 0 wood, 1 stone, 2 iron, 3 food; -1: what the building makes
    virtual void unlockCityZoneReward(int blockId) = 0;

    static CityActors* shown();  // null: no city is on screen
};

#pragma once
// The diner: for some food it serves for a few hours, and the troops eat less meanwhile. Moments are milliseconds of the world's clock.
#include "engine/base/values.h"
#include "engine/base/weak.h"
#include "engine/fwd.h"

class FoodShopController : public Ref {
public:
    static FoodShopController* getInstance();

    void initData(const Dictionary& state);    // at login, after the buildings
    void parseData(const Dictionary& params);  // it began to serve
    void useFood(const std::string& uuid);     // of the building
    void clearFoodShop();

    bool isInState() const;        // it serves
    int getCountDownTime() const;  // seconds
    double getEndTime() const { return m_endTime; }
    void setEndTime(double time);                                         // work on the building ends it early
    int getFoodReduce() const { return isInState() ? m_foodReduce : 0; }  // an hour

    // The building in the city gets a button, or the countdown. Null: it is gone.
    void setFoodShopBuild(Node* building);
    Node* getUpdateTouchNode() const;  // for the tutorial; null: there is none

    // --- for features to come; nobody uses these yet
    double getStartTime() const { return m_startTime; }
    int getTimeLast() const { return int((m_endTime - m_startTime) / 1000); }

private:
    FoodShopController();
    ~FoodShopController() override;
    void read(const Dictionary& state);
    double m_startTime = 0, m_endTime = 0;
    int m_foodReduce = 0;
    WeakObject<Node> m_updateNode;
};
inline FoodShopController& foodShops() { return *FoodShopController::getInstance(); }

#pragma once
// What the city hands the player flies from where it was earned to its counter. Only a show: the amounts are booked elsewhere.
#include "DozizedoScene.h"

// Hears of gains that come without a tap.
class CityGains : public CityPart {
public:
    explicit CityGains(DozizedoScene& city);

private:
    void showHarvest();
};

namespace cityFlights {
void onFlyOutPutZombie(DozizedoBaseScene& city, Node* zombie, int rewardType, int amount);  // a mine's type, or:
constexpr int kHundredthsOfGold = 406000;
void onFlyTDBattleReward(DozizedoBaseScene& city, const Dictionary& reply);

enum Gain { powerAndExp, powerOnly, expOnly };
void onFlyTroopParticle(DozizedoBaseScene& city, Vec2 windowPoint, Gain gain);

// --- for features to come; nobody uses these yet
void onFlyOutPutMouthCard(DozizedoBaseScene& city, Node* source, int gold, bool fromNode);
void onAnimTDBattleReward(Node* layer, Vec2 point, const std::string& picture, int index);
void flyOutPut(DozizedoBaseScene& city, int id, int kind, int direction);  // 1 money, 2 wood, 3 iron; one piece hops away
}

// An item's icon on its way to the bag. Points count from the window's upper left corner.
class ItemFlyCell : public Node {
public:
    static ItemFlyCell* create(Vec2 start, Vec2 target, const std::string& icon, Node* layer);
};

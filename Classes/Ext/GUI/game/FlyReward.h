#pragma once
// Rewards that fly into the player's picture on the HUD.
#include "Ext/GUI/OnScreen.h"

// What an item's "value" adds to the bag: "rewardAdd", else the new total less what the player has.
int amountGained(const Dictionary& item);

// An item with its gain grows on its way from `start` to `place`, rests, and shrinks into the picture.
void flyItemToHead(Node* level, const std::string& itemId, int gain, Vec2 start, Vec2 place, std::function<void()> arrived,
                   float rest = 0.5f);

// The items of a reply's "reward" list pop up in the middle of the screen, each with its gain. The bag gets them at once.
class FlyReward : public Node {
public:
    static FlyReward* create(const Dictionary* params) { return createNode<FlyReward>(params); }
    using Node::init;
    bool init(const Dictionary* params);

private:
    void show(const Array& rewards);
    void fly(const std::string& itemId, int gain, Vec2 place);
    void removeSelf();
    Observers m_observers{this};
};

// One picture bounces where it was won, then flies over a darkened screen.
class FlyRewardPic : public Node {
public:
    static void addFlyRewardAnim(const std::string& kind, const Vec2& start, const std::string& picture, float delay);
    static FlyRewardPic* create(const std::string& /*kind*/, const Vec2& start, const std::string& picture, float delay) {
        return createNode<FlyRewardPic>(start, picture, delay);
    }
    using Node::init;
    bool init(const Vec2& start, const std::string& picture, float delay);

private:
    void playFlyAnim(Node* picture, float delay);
    void onFlyRewardDelete();
};

#pragma once
// Rewards and items to look at: one in its coloured slot, one as a line, many side by side.
#include "parts.h"
#include "records/core/Reward.h"

std::string rewardName(const Reward& reward);
std::string rewardInWords(const Reward& reward);  // "Speed-up 15m x2": where no picture tells its size
std::string rewardPicture(const Reward& reward);
std::string rewardDescription(const Reward& reward);  // empty for resources
int rewardQuality(const Reward& reward);              // the colour of its slot, 0 to 6

// A bubble over (or under) a node of that height around its position. It goes at the next touch, and with the node.
class ToastView* showTipAt(Node* thing, float height, const std::string& id, const std::string& name, const std::string& description);

struct ItemLook {
    bool counted = true;                // a count of 0 never shows
    bool brief = false;                 // from a thousand on as "1.5K"
    bool named = false;                 // its name below it
    bool tip = true;                    // a tap tells name and description
    bool gray = false;                  // locked, or taken already
    std::string description = {};       // for the tip, in place of the usual one
    std::function<void()> tapped = {};  // in place of the tip
};

//     ItemCell::in(m_picNode, Reward::item(200200, 3), 96);
class ItemCell : public Node {
public:
    static ItemCell* create(const Reward& reward, float size, const ItemLook& look = {});            // around its position
    static ItemCell* in(Node* holder, const Reward& reward, float size, const ItemLook& look = {});  // in place of the one that it has
    const Reward& reward() const { return m_reward; }

private:
    void addPicture();
    void addCount(bool brief);
    void showTip(std::string description);
    Reward m_reward;
    float m_size = 0;
};

// Slot, name and count as a line of a list, in any size; 72 is a good height.
class RewardRow : public TableViewCell {
public:
    static RewardRow* create() { return createNode<RewardRow>(); }
    static RewardRow* create(const Reward& reward, Size size);  // outside a list
    void setCellSize(Size size);
    void setData(const Reward& reward);

private:
    CCSafeObject<Node> m_picNode;
    CCSafeObject<CCLabelVQ> m_nameLabel, m_numLabel;
};

struct GridLook {
    float size = 88, gap = 12;
    bool centred = false;  // lines that aren't full
    bool oneLine = false;  // scrolls sideways; else it wraps, and scrolls when it is higher than an area that has a height
    ItemLook item = {};
};

// Fills an area from its top left, in place of the grid that it has:
//     RewardGrid::in(m_rewardNode, rewardsOf(params.getArray("reward")), {.centred = true});
class RewardGrid : public Node {
public:
    static RewardGrid* in(Node* area, const Rewards& rewards, const GridLook& look = {});
    static float heightOf(size_t count, float width, const GridLook& look = {});  // for rows that grow with their rewards
    // The pictures, to the player's, one after the other.
    void fly();

private:
    Rewards m_rewards;
};

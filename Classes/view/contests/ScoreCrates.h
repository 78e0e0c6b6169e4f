#pragma once
// The three crates of a contest on their bar, and what is in them.
#include "contestKit.h"

struct CrateLook {
    const char* scoreKey;   // before the points
    const char* titles[3];  // of the crates
    bool isBrief = false;   // "1.5K"
    bool isGreyed = false;  // a reached crate turns grey; else it stands open
    bool slides = false;    // the bar runs to its place
};

class CrateSection : public Node, public LayoutView {
public:
    static CrateSection* in(Node* holder, const CrateLook& look);
    using Node::init;
    bool init(const CrateLook& look);
    void addWay(std::function<void()> tapped);     // the points lead somewhere
    void show(ActivityInfo& stage, int tier = 0);  // a tier has three of the stage's targets
    void enterTier(int tier);                      // the bar fills, a word tells of the new crates, and it begins anew

private:
    struct Crate {
        Node* holder;
        Sprite* picture;
        CCLabelVQ* target;
    };
    std::array<Crate, 3> crates() const;
    std::optional<int> targetOf(int place) const;
    std::string numberText(double number) const;
    void moveBar(float share);
    void openCrate(int place);

    BIND_ALL(m_scoreTLabel, m_scoreLabel, m_scoreIcon, m_bar, m_bar2, m_box1OpenIcon, m_box2OpenIcon, m_box3OpenIcon, m_pt2Label,
             m_pt3Label, m_pt4Label, m_touch1Node, m_touch2Node, m_touch3Node, m_Level1S, m_Level2S);
    CCSafeObject<Node> m_scoreIcon, m_bar, m_bar2, m_touch1Node, m_touch2Node, m_touch3Node, m_Level1S, m_Level2S;
    CCSafeObject<Sprite> m_box1OpenIcon, m_box2OpenIcon, m_box3OpenIcon;
    CCSafeObject<CCLabelVQ> m_scoreTLabel, m_scoreLabel, m_pt2Label, m_pt3Label, m_pt4Label;
    const CrateLook* m_look = nullptr;
    CCSafeObject<ActivityInfo> m_stage;
    int m_tier = 0;
    float m_share = -1;
};

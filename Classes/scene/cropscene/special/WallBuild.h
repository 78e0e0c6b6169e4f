#pragma once
// The wall on both sides of the gate, for a city style that draws one: its pieces take the gate's tints, and it burns while the city's
// defence is damaged.
#include "Ext/GUI/WindowKit.h"

class WallBuild : public CCAniNode, public LayoutView {
public:
    static WallBuild* create() { return make<WallBuild>(); }                    // null: the city has no wall
    static int variantOf(int level, const std::vector<std::string>& picOrder);  // of its layout, from 1
    bool init() override;
    void setNamePos(Vec2 offset, Node* backParent, Node* frontParent);
    void onBuildDelete();

    bool onTouchBegan(Touch* touch, Event*) override;
    void onTouchEnded(Touch*, Event*) override;

    // --- for features to come; nobody uses these yet
    void onPlayUnlock();  // it fades, and goes

private:
    void bindLayout(const Layout& layout) override;
    void collect(Node* node);
    void tint(Color3B color);
    void playShadow();
    void checkFire();

    std::vector<CCSafeObject<Node>> m_pieces, m_touchAreas;
    CCSafeObject<Node> m_fTouchNode;
    bool m_burns = false, m_canClick = true;
    Observers m_observers{this};
    Timer m_fireCheck{this}, m_tap{this};
};

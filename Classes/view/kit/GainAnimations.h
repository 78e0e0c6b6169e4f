#pragma once
// What the player has just gained rains, drops or floats down, and flies to its icon on the HUD. All but the last remove themselves.
#include "Ext/GUI/CCBLoadFile.h"
#include "Ext/GUI/CCLabelVQ.h"
#include "Ext/GUI/CCVQTouchNode.h"
#include "engine/scene/sprite.h"

class DropRdCCB : public CCAniNode {  // a rain of 28 pieces
public:
    static DropRdCCB* create(int type) { return createNode<DropRdCCB>(type); }
    using CCAniNode::init;
    bool init(int type);
    void onEnter() override;

private:
    void onDropOneCell(const Vec2& place);
    int m_type = 0;
};

class DropSacrificeAnim : public CCAniNode {  // 1, 2, 5 or 10 rewards; the point is where those of the lottery fly to
public:
    static DropSacrificeAnim* create(int type, int count, const Vec2& target = {}) {
        return createNode<DropSacrificeAnim>(type, count, target);
    }
    using CCAniNode::init;
    bool init(int type, int count, const Vec2& target);
    void onEnter() override;

private:
    void onPlayEnd();
    void onDelete();
    std::vector<CCSafeObject<Sprite>> m_sprites;
    int m_type = 0, m_count = 10;
    Vec2 m_target;
};

class ParachuteAnim : public CCAniNode {  // a crate; its icon flies to the HUD
public:
    static ParachuteAnim* create(int type) { return createNode<ParachuteAnim>(type); }
    using CCAniNode::init;
    bool init(int type);
    void onEnter() override;

private:
    void onPlayEnd();
    CCSafeObject<Node> m_mainNode;
    CCSafeObject<Sprite> m_endPointSpr;
    int m_type = 0;
};

// Experience and power for a finished building. The HUD keeps one.
class FlyCBuildView : public CCAniNode, public LayoutOwner {
public:
    static FlyCBuildView* create() { return createNode<FlyCBuildView>(); }
    bool init() override;
    void onShowInfo(int exp, int power);

private:
    void bindLayout(const Layout& layout) override;
    CCSafeObject<Node> m_expItemNode, m_powerItemNode, m_expNode, m_powerNode, m_particleNode;
    CCSafeObject<CCLabelVQ> m_expName, m_expValue, m_powerName, m_powerValue;
};

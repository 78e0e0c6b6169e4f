#pragma once
// Small things that a building puts up for a while.
#include "Ext/GUI/CCVQTouchNode.h"
#include "Ext/GUI/LayoutView.h"
#include "Ext/GUI/OnScreen.h"
#include "buildingRows.h"

class DozizedoBaseScene;
class ParticleSystemQuad;

// Effects on the map move with it. Null: there is no such effect.
ParticleSystemQuad* addEffect(Node* parent, const std::string& name, Vec2 place = {});
std::vector<ParticleSystemQuad*> addEffects(Node* parent, const std::string& prefix, std::initializer_list<int> numbers, Vec2 place = {});

// Tells the tutorial what was done: "BU_423000_up".
void postGuideStep(const char* group, int number, const char* what = "");

// Sizes the buttons of a ring (its layout's "m_toolNode") and its name for a thumb, whatever the map's zoom. Then moves the buttons
// up from behind the HUD's quest, chat and main bar, and sideways until they stand between its icons; where these leave too little
// room, down. Answers how far they are on the screen from their place at the building: that room is missing there.
Vec2 keepRingOnScreen(const Node& ring, Node& buttons, float usualHeight);
// Places a ring now, and in each frame while the map still slides.
void followMap(Node& ring, const DozizedoBaseScene* city, const std::function<void()>& place);

// Scaffolding and dust. Its origin is the building's foot.
class BuildCCB : public Node, public LayoutView {
public:
    static BuildCCB* create(Plot plot) { return make<BuildCCB>(plot); }
    using Node::init;
    bool init(Plot plot);
    // Moves the scaffolding into the city, one half behind the building and one before it. `foot` is on the map.
    void setNamePos(Vec2 foot, Node* backLayer, int backZ, Node* frontLayer, int frontZ);
    void onBuildDelete();  // all of it goes

private:
    void bindLayout(const Layout& layout) override { m_root = layout.root(); }
    CCSafeObject<Node> m_root;
    std::vector<CCSafeObject<Node>> m_moved;
};

// A bubble that shows while a condition holds, and leads somewhere.
class MakeItemTip : public CCAniNode, public LayoutView {
public:
    static MakeItemTip* create(std::function<bool()> isDue, std::function<void()> action, const std::string& picture, float interval) {
        return make<MakeItemTip>(std::move(isDue), std::move(action), picture, interval);
    }
    using CCAniNode::init;
    bool init(std::function<bool()> isDue, std::function<void()> action, const std::string& picture, float interval,
              const char* layout = "MakeItemTip");
    bool onTouchBegan(Touch* touch, Event*) override;
    void onTouchEnded(Touch* touch, Event*) override;

private:
    void bindLayout(const Layout& layout) override;
    std::function<void()> m_action;
    float m_touchY = 0;
    CCSafeObject<Node> m_touchNode, m_picNode, m_upEffectNode;
    Timer m_poll{this};
};

// The same over an institute that could research something.
class ScieneQueueTip : public MakeItemTip {
public:
    static ScieneQueueTip* create(std::function<bool()> isDue) {
        return make<ScieneQueueTip>(std::move(isDue), onClickScience, "science_icon.png", 1.f, "ScieneQueueTip");
    }
    static void onClickScience();
};

// A mine gives hours of its output at once. Removes itself.
class HarvestSkillAni : public Node, public LayoutView {
public:
    static HarvestSkillAni* create(int resource) { return make<HarvestSkillAni>(resource); }  // 0 wood, 1 stone, 2 iron, 3 food
    using Node::init;
    bool init(int resource);

private:
    Timer m_start{this};
};

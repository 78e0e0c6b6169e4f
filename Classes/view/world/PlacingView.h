#pragma once
// A likeness of what is to be placed, which the player drags over the world map. The tiles under it show whether it may stand there.
#include "scene/world/mapKit.h"
#include "view/kit/kit.h"
#include <optional>

class PlacingView : public PopupBaseView {
public:
    void onEnter() override;
    void onExit() override;
    bool onTouchBegan(Touch* touch, Event*) override;
    void onTouchMoved(Touch* touch, Event*) override;
    void onTouchEnded(Touch* touch, Event*) override;
    void onTouchCancelled(Touch*, Event*) override { settle(); }
    void update(float) override;

protected:
    static WorldMapView* view();
    void makeLikeness(Sprite* picture, int index, int side);  // after the layout, which has `m_buttonNode`
    std::vector<worldGrid::Tile> footprint() const { return worldGrid::footprint(m_target, m_side); }
    template <class Test> long countTiles(Test test) const {
        return std::ranges::count_if(footprint(),
                                     [&](worldGrid::Tile place) { return test(world().tileOrLand(worldGrid::indexOf(place))); });
    }
    void reDraw();
    void startWhereItFits();  // near the place that was asked for; else there
    virtual bool isOpen(worldGrid::Tile place) const = 0;
    virtual void moved(bool fits) = 0;

    CCSafeObject<Node> m_buttonNode, m_likeness;
    worldGrid::Tile m_target;
    float m_fromEdge = 170;  // it stays so far from the window's sides

private:
    void followFinger();
    void settle();
    Vec2 foot() const { return m_likeness->getPosition() + m_picture->getPosition() - Vec2(0, m_lift); }
    Sprite* m_picture = nullptr;
    float m_lift = 0;
    std::vector<Sprite*> m_blocks;
    int m_side = 2;
    std::optional<Vec2> m_grip;  // from the likeness to the finger that drags it, in view points
    Vec2 m_finger;
    Observers m_mapChanges{this};
};

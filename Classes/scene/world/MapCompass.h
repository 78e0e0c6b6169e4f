#pragma once
// Points to the player's city while it is off the screen, and leads there. Beside it turns the spinner of tiles that are awaited.
#include "Ext/GUI/CCLabelVQ.h"
#include "Ext/GUI/CCVQTouchNode.h"

class WorldMapView;

class MapCompass : public CCVQTouchNode {
public:
    static MapCompass* create(WorldMapView& view);
    void updateDirection();  // each frame
    void showSpinner(bool shown) { m_spinner->setVisible(shown); }
    bool takes(Touch* touch) const;

    bool onTouchBegan(Touch* touch, Event*) override { return takes(touch); }
    void onTouchEnded(Touch* touch, Event*) override;

private:
    explicit MapCompass(WorldMapView& view) : m_view(view) {}
    bool isUnderPopup() const;

    WorldMapView& m_view;
    Node *m_pointer = nullptr, *m_arrow = nullptr, *m_spinner = nullptr;
    CCLabelVQ* m_distance = nullptr;
};

#pragma once
// What a tap on the map opens: a march's panel, or the popup of a tile. One of them is open at a time.
#include "engine/base/weak.h"
#include "engine/scene/node.h"
#include "records/marches/MarchInfo.h"
#include "records/world/WorldCityInfo.h"

class NewBaseTileInfo;
class WorldMapView;

// The nearest place on the window where neither the HUD nor an edge takes anything of the parts, or as little as can be.
Vec2 freePlaceNear(Vec2 wanted, const std::vector<Rect>& parts);

class MapTaps {
public:
    explicit MapTaps(WorldMapView& view) : m_view(view) {}
    bool isLocked = false;

    void onTouchDown();
    void tap(Vec2 viewPoint);
    void openTilePanel(int index);

    void addPopupView(NewBaseTileInfo* popup, const WorldCityInfo& tile);      // around the tile, which blinks meanwhile
    void flashThen(const WorldCityInfo& tile, std::function<void()> opening);  // for windows: no tap counts until then
    NewBaseTileInfo* popup() const;                                            // null: none, or it closes
    bool onCloseTilePopup();                                                   // at once; false: none was open
    void keepPopupAtTile();                                                    // each frame
    void makeRoom();                                                           // between the HUD's buttons, for a tile's popup
    Node* addHighlight(const WorldCityInfo& tile) const;

    // The camera goes with a march, until its panel closes; without one, until a finger comes.
    void showTroopInfo(const std::string& uuid, bool open);
    void follow(const MarchInfo& march, Vec2 point);
    void stopFollowing() { m_followed.clear(); }
    bool closeMarchPanel();  // by a tap beside it, which then does nothing else, or a drag; false: none was open
    const std::string& followedMarch() const { return m_followed; }
    void autoFollowZombieMarch();

private:
    bool hasMarchPanel() const { return popup() && !m_popupPoint; }
    WorldMapView& m_view;
    WeakObject<Node> m_popup, m_highlight, m_flash;
    std::optional<Vec2> m_popupPoint;  // a march's panel stays in the middle of the window
    Vec2 m_slide;                      // that the map has still to move, so that the popup is free
    Vec2 m_beside;                     // from its tile to the popup, where the map ends
    std::string m_followed;
};

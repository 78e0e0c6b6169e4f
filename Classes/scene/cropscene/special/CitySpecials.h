#pragma once
// The special buildings of the main city on their anchors, with their ring; the helicopter, the month card's office and the graveyard.
#include "SpeBuild.h"
#include "scene/cropscene/DozizedoScene.h"

class MonthCardBuild;
class RescueHelicopter;
class SpeBuildBtnsView;

class CitySpecials : public CityPart {
public:
    explicit CitySpecials(DozizedoScene& city);
    ~CitySpecials() override;
    void onBuildingsUp() override;
    void onNamesShown(bool shown) override;
    void onTick(int) override;

    SpeBuild* find(int id) const;     // also land; null: it doesn't stand here
    Node* touchAreaOf(int id) const;  // also of the helicopter and the month card
    RescueHelicopter* helicopter() const { return m_helicopter; }
    SpeBuildBtnsView* ring() const { return m_ring; }
    void showAt(std::string_view anchor, bool visible);

    bool onShowSpeBtnsView(Vec2 point, int id);  // true: it opened
    void closeRing();
    void onMoveToSpeBuildAndPlay(int id, bool keep);
    Node* getBuildById(int id);  // for the tutorial to point at; the camera goes there

private:
    void addTomb();
    void makeRoomForRing();
    bool takeTap(Touch* touch);
    bool takeTapOnSigns(Touch* touch);

    std::map<int, CCSafeObject<SpeBuild>> m_buildings;
    CCSafeObject<SpeBuildBtnsView> m_ring;
    CCSafeObject<RescueHelicopter> m_helicopter;
    CCSafeObject<MonthCardBuild> m_monthCard;
    CCSafeObject<Node> m_tombArea;
    Timer m_justClosed{this};
};

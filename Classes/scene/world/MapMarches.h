#pragma once
// Draws the marches: a figure on a line while one moves, a flag or a time bar while it stays. The world's clock has it bring each march
// up to date in each frame. All of a march's nodes are found by its tag.
#include "WorldGroundItem.h"
#include "records/marches/MarchInfo.h"
#include <set>
#include <unordered_map>

class WorldMapView;

class MapMarches {
public:
    explicit MapMarches(WorldMapView& view);
    ~MapMarches();

    bool updateMarchTarget(MarchInfo& march, double now, float seconds);  // true: it got a new figure
    void finishBattleAni(const std::string& uuid);
    void finishAllBattles();
    void clearAllMarch();
    void dropOrphans();  // the drawings of marches that have left the table

    std::optional<Vec2> getMarchPoint(const MarchInfo& march) const;  // none: it has no figure
    Node* figureOf(const MarchInfo& march) const;
    std::string marchAt(Vec2 viewPoint) const;  // the uuid of the one whose figure is there, or ""

    size_t drawnCount() const;

private:
    struct Drawing;
    struct Route {
        Vec2 start, destination;  // the line's ends
        Vec2 from, to;            // the figure's, which stops at the edge of what it attacks
    };
    Route routeOf(const MarchInfo& march) const;
    struct Step {
        Vec2 origin, way;
        bool isThere = false;
    };
    Step stepOf(MarchInfo& march, const Route& route, float seconds) const;
    bool draw(MarchInfo& march, const Route& route, Vec2 position);
    Drawing& drawingOf(const MarchInfo& march);
    Drawing* findDrawing(int tag) const;
    void removeDrawing(int tag);

    bool advance(MarchInfo& march, double now, float seconds);
    bool addFigure(MarchInfo& march, Drawing& drawing, Vec2 position);
    void addLine(const MarchInfo& march, Drawing& drawing, const Route& route);
    void turnRound(MarchInfo& march, double now);
    void startBattle(MarchInfo& march);
    void showStay(const MarchInfo& march, double now);
    void showTimeBar(const MarchInfo& march, double now);
    void changeTile(const MarchInfo& march);

    WorldMapView& m_view;
    std::unordered_map<int, std::unique_ptr<Drawing>> m_drawings;
    std::set<int> m_toldMethods;  // without a figure
};

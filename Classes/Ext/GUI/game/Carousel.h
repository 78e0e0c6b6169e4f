#pragma once
// A row of icons along the bottom of a window. One always comes to rest in the middle: it is the chosen one. The build menu and the
// skins show buildings (`ArcScrollView`), the barracks soldiers and traps (`ArmyScrollView`).
#include "Ext/GUI/OnScreen.h"
#include "engine/base/values.h"
#include "engine/layout/layout.h"
#include "engine/ui/scroll_view.h"

// What an item shows. `index` is its place in the owner's list; the last one stands leftmost.
struct CarouselItem : Ref {
    int index = 0;
    std::string title, iconName;
    bool isGray = false;
    int commonIndex = -1;  // of the sheet that the icon is in; -1: one that is loaded anyway
};
struct ArcInfo : CarouselItem {
    int maxSize = 70;       // of the icon
    std::string levelText;  // its last two digits are the level; empty: none
};
struct Army : CarouselItem {
    std::string armyId;  // its last two digits are the level
    int armyType = 0;    // 30 and 31 colour the level
};

class CarouselCell : public Node {
public:
    virtual void setChosen(bool chosen) = 0;
    void glow();    // after a tap
    int index = 0;  // the item's

protected:
    void addGlow(Node* parent, Vec2 place);

private:
    CCSafeObject<Node> m_glow;
};

// Always comes to rest with a cell in the middle of the view.
class ScrollTableView : public ScrollView {
public:
    static ScrollTableView* create(Size viewSize, float cellWidth, int cellCount);
    Vec2 minContainerOffset() override { return {offsetOf(m_cellCount - 1), 0}; }
    Vec2 maxContainerOffset() override { return {offsetOf(0), 0}; }
    int getCentreIndex() const { return m_centreIndex; }  // where it rests or is going to; 0: the leftmost
    int nearestIndex(float ahead = 0);                    // to the middle, now or when it has gone on so far
    void show(int index);                                 // at once
    void moveTo(int index);                               // and rest there
    bool isIdle() const { return m_idle; }

    std::function<void()> onScroll, onRest;
    std::function<void(Vec2 point)> onTap;  // x from the middle
    std::function<void(bool down)> onFinger;
    bool fixed = false;  // hears taps only

    bool onTouchBegan(Touch*, Event*) override;
    void onTouchMoved(Touch*, Event*) override;
    void onTouchEnded(Touch*, Event*) override;
    void onTouchCancelled(Touch*, Event*) override;
    void onExit() override;

protected:
    void scrolled() override {
        if (onScroll) onScroll();
    }

private:
    float offsetOf(int index) const { return getViewSize().width / 2 - m_cellWidth * index; }
    int clamped(int index) const { return std::clamp(index, 0, std::max(0, m_cellCount - 1)); }
    float m_cellWidth = 1;
    int m_cellCount = 0, m_centreIndex = 0;
    bool m_idle = true;
    double m_lastTouch = -1;
};

class Carousel : public Node {
public:
    template <class T> void setCallback(T* target, void (T::*callback)()) {
        m_callback = [target, callback] { (target->*callback)(); };
    }
    void moveOneCell(bool back);
    bool getAniState() const { return m_table->isIdle(); }
    void setShowPos(int position);  // in the owner's order
    int getSelectedIndex() const { return m_selectedIndex; }
    bool isTouching() const { return m_touching; }  // a finger that began on it, or in the room above it, is down
    std::function<void(bool down)> onFinger;        // the window behind doesn't hear of those on the strip
    void setTouchEnabled(bool enabled) { m_table->setTouchEnabled(enabled); }
    void onExit() override;

protected:
    struct Style {
        float cellWidth;
        float middle, height;  // of the strip of cells; it hears taps over the window's whole width, drags far above too
        int farthestTap;       // cells from the middle that a tap reaches
        bool arc;              // a black band behind, and no cell is chosen while the row moves
    };
    // `mode` 1 pops the cells in, and nothing scrolls.
    void fill(Array* items, int mode, int showPos, const Style& style, const std::function<CarouselCell*(Ref*)>& makeCell);

private:
    int inRow(int position) const { return std::clamp(int(m_cells.size()) - 1 - position, 0, int(m_cells.size()) - 1); }
    void tapped(float way);
    void setTouching(bool down);
    void show(int chosen);  // -1: none

    Style m_style{};
    int m_selectedIndex = 0;
    bool m_fixed = false, m_touching = false;
    CCSafeObject<ScrollTableView> m_table;
    std::vector<CCSafeObject<CarouselCell>> m_cells;  // from the left
    std::function<void()> m_callback;
    Observers m_observers{this};
};

enum CELL_KINDS { kBuildCells = 0, kSkinCells = 1 };
class ArcScrollView : public Carousel {
public:
    static ArcScrollView* create(Array* items, int mode, int showPos, CELL_KINDS kind);  // of ArcInfo
};

class ArmyScrollView : public Carousel {
public:
    static ArmyScrollView* create(Array* items, int mode, int showPos, int buildingId);  // of Army
};

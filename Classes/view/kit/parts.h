#pragma once
// What code makes or moves where a layout can't know the size, and the rows of lists: `LayoutCell` is the base of all that have a layout.
#include "Ext/GUI/CCLabelVQ.h"
#include "Ext/GUI/CCTableViewTouchVQCell.h"
#include "Ext/GUI/LayoutView.h"

struct TextLook {
    float font = 22;
    Color3B color = palette::bone;
    float anchor = 0;  // 0: it begins at its place, 1: it ends there
    float max = 0;     // it shrinks to this width
};
CCLabelVQ* addText(Node* parent, const std::string& name, Vec2 place, const TextLook& look = {});
Scale9Sprite* addPlate(Node* parent, const std::string& frame, Rect box);

// How many rows or pictures are made of what a server tells: an odd number must not freeze the window.
inline int shownCount(int told) {
    constexpr int kMost = 200;
    return std::clamp(told, 0, kMost);
}

// Moves a text behind another one, whatever that says now.
inline void putAfter(Node* text, Node* before, float gap = 5) { text->setPositionX(before->boundingBox().getMaxX() + gap); }

// Lines texts and nodes up under each other, as one block in the middle of their row. Empty and hidden ones take no room.
void centreBlock(std::initializer_list<Node*> lines, float gap = 4);

// The filling of the layouts' piece `bar`: scaled from the left.
void fillBar(Node* filling, double part, double whole);

// Takes the place of the one of that name in the holder; in its middle, which for a holder without a size is its place.
void putInMiddle(Node* holder, Node* node, const std::string& name);

// A row or cell that comes from a layout. It needs only `init`, which loads that, and `setData`.
template <class Self> class LayoutCell : public CCTableViewTouchVQCell, public LayoutView {
public:
    static Self* create() { return make<Self>(); }
};

// A line above a group of a `MixedList`; about 44 high.
class HeadingRow : public TableViewCell {
public:
    static HeadingRow* create() { return createNode<HeadingRow>(); }
    void setCellSize(Size size);
    void setData(const std::string& text) { m_text->setString(text); }

private:
    CCSafeObject<CCLabelVQ> m_text;
};

// A paragraph of a list; its height depends on its text.
class ParagraphRow : public TableViewCell {
public:
    static ParagraphRow* create() { return createNode<ParagraphRow>(); }
    static float heightOf(const std::string& text, float width);
    void setCellSize(Size size);
    void setData(const std::string& text) { m_text->setString(text); }

private:
    CCSafeObject<CCLabelVQ> m_text;
};

/*
 * Lays cells in a row that scrolls sideways and settles with one in the middle. The create
 * functions build their cells through fill(), which also hangs callbacks on the row. A drag ends
 * in ScrollTableView, which picks a goal and runs moveTo(); onRest then marks the centre cell and
 * calls the owner. A tap goes through tapped(), which either moves the row or reports the cell.
 * The row stands in reverse: row index 0, the leftmost, holds the last item, and inRow() turns an
 * owner's position into a row index.
 */
#include "Carousel.h"
#include "Ext/CCLoadSprite.h"
#include "Ext/CCSafeNotificationCenter.h"
#include "Ext/GUI/CCBLoadFile.h"
#include "Ext/GUI/CCModelLayer.h"
#include "Ext/GUI/ParticleController.h"
#include "Ext/utils/deviceUtils.h"
#include "Ext/utils/pictureUtils.h"
#include "Ext/utils/soldierUtils.h"
#include "engine/base/clock.h"
#include "engine/scene/actions.h"
#include "engine/scene/director.h"
#include "engine/text/label.h"
#include "records/city/buildingTypes.h"

constexpr double kTouchPause = 0.3;  // a touch that begins sooner after the last one does nothing
constexpr float kStepDistance = 30;  // a drag so far brings the next cell, however wide the cells are
// A flick is longer than 40 and on average faster than 600 a second; of its length, at most 150
// counts.
constexpr float kFlickDistance = 40, kFlickSpeed = 600, kFlickLimit = 150;
constexpr float kFlickReach = 0.75f;  // how far the row goes on, as a part of the drag
constexpr float kSnapSeconds = 0.1f;
constexpr float kDragHeight = 760;  // a drag across the large picture above the strip turns it too
constexpr const char* kCellClick = "msg_arc_cell_click";

// --- the row

ScrollTableView* ScrollTableView::create(Size viewSize, float cellWidth, int cellCount) {
    auto* view = createNode<ScrollTableView>(viewSize, nullptr);
    view->m_cellWidth = cellWidth;
    view->m_cellCount = cellCount;
    view->setDirection(horizontal);
    view->setClippingToBounds(false);
    return view;
}

// The inverse of offsetOf(). In a view 640 wide with cells of 126, an offset of 68 gives (320 -
// 68) / 126 = 2. With 100 ahead it is 152 / 126, rounded to 1: a way to the right leads to lower
// indices.
int ScrollTableView::nearestIndex(float ahead) {
    return clamped(int(std::lround((getViewSize().width / 2 - getContentOffset().x - ahead) / m_cellWidth)));
}

// Stopping the actions also drops the end of a move under way, so onRest isn't called for it.
void ScrollTableView::show(int index) {
    m_centreIndex = clamped(index);
    getContainer()->stopAllActions();
    m_idle = true;
    setContentOffset({offsetOf(m_centreIndex), 0});
}

// The goal counts as the centre from the start, before the row gets there. Two quick steps from 3
// therefore end at 5, and only the second calls onRest, since the first is stopped on its way.
void ScrollTableView::moveTo(int index) {
    m_centreIndex = clamped(index);
    m_idle = false;
    getContainer()->stopAllActions();
    getContainer()->runAction(
        Sequence::create(EaseBackOut::create(MoveTo::create(kSnapSeconds, {offsetOf(m_centreIndex), 0})), CallAction::create([this] {
                             m_idle = true;
                             if (onRest) onRest();
                         })));
}

bool ScrollTableView::onTouchBegan(Touch* touch, Event* event) {
    if (!holdsTouch(touch) || !hasVisibleParents()) return false;
    double now = gameClock::now();
    if (now - m_lastTouch < kTouchPause) return false;
    // Also the start time by which onTouchEnded() measures the speed of a flick.
    m_lastTouch = now;
    // This can leave the row between two cells with m_idle false, so the end or the cancelling of
    // the touch must bring it to rest again.
    getContainer()->stopAllActions();
    m_idle = false;
    ScrollView::onTouchBegan(touch, event);
    if (onFinger) onFinger(true);
    return true;
}

void ScrollTableView::onTouchMoved(Touch* touch, Event* event) {
    // Kept from the base class, a move can't scroll a fixed row.
    if (!fixed) ScrollView::onTouchMoved(touch, event);
}

void ScrollTableView::onTouchEnded(Touch* touch, Event* event) {
    if (std::find(m_touches.begin(), m_touches.end(), touch) == m_touches.end()) return;
    // Taken before the base class ends the touch and may change it.
    bool moved = m_touchMoved;
    ScrollView::onTouchEnded(touch, event);
    stopMoving();
    // While another finger is down, the row waits; the last one to leave decides where it goes.
    if (!m_touches.empty()) return;
    if (onFinger) onFinger(false);
    if (!moved) {
        // It caught the row on its way.
        if (getContentOffset().x != offsetOf(m_centreIndex)) return moveTo(m_centreIndex);
        m_idle = true;
        if (onTap && touch->isTap()) onTap(convertTouchToNodeSpace(touch) - Vec2(getViewSize().width / 2, 0));
        return;
    }
    float way = touch->getLocation().x - touch->getStartLocation().x;
    // 100 in 0.1 seconds is a flick, as 100 > 600 * 0.1, and looks 75 ahead. 200 in the same time
    // is capped to 150 and looks 112.5 ahead.
    bool flick = std::abs(way) > kFlickDistance && std::abs(way) > kFlickSpeed * (gameClock::now() - m_lastTouch);
    int next = nearestIndex(flick ? std::clamp(way, -kFlickLimit, kFlickLimit) * kFlickReach : 0);
    // With cells of 160, a slow drag of 50 to the left still rounds to the old centre; this makes
    // it one cell on. At either end moveTo() clamps the step, and the row springs back.
    if (next == m_centreIndex && std::abs(way) > kStepDistance) next += way > 0 ? -1 : 1;
    moveTo(next);
}

void ScrollTableView::onTouchCancelled(Touch* touch, Event* event) {
    ScrollView::onTouchCancelled(touch, event);
    stopMoving();
    if (!m_touches.empty()) return;
    if (onFinger) onFinger(false);
    // Back to the old centre, however far the drag had come. A row that is already at rest isn't
    // moved, so its owner hears nothing.
    if (!m_idle) moveTo(m_centreIndex);
}

void ScrollTableView::onExit() {
    if (!m_touches.empty()) moveTo(m_centreIndex);  // when it comes back
    ScrollView::onExit();
}

// --- the carousel

void Carousel::fill(Array* items, int mode, int showPos, const Style& style, const std::function<CarouselCell*(Ref*)>& makeCell) {
    m_style = style;
    m_fixed = mode == 1;
    int count = int(items->count());
    float width = Director::getInstance()->getWinSize().width;
    // A touch on the strip isn't meant for what lies behind.
    auto* band = CCModelLayerColor::create();
    band->setOpacity(style.arc ? 60 : 0);
    band->setRestraintTouchInside(true);
    band->setContentSize({width, style.height});
    // The carousel's own x of 0 must be the middle of the window. A middle of -19 and a height of
    // 162 put the strip from -100 to 62.
    band->setPosition(-width / 2, style.middle - style.height / 2);
    addChild(band, -1);
    // Starts at the strip's lower edge but is much taller, so that it hears drags above the strip;
    // onTap sorts out the taps up there.
    m_table = ScrollTableView::create({width, kDragHeight}, style.cellWidth, count);
    m_table->setPosition(band->getPosition());
    m_table->fixed = m_fixed || count < 2;
    m_table->onFinger = [this](bool down) { setTouching(down); };
    addChild(m_table);
    // A tapped cell becomes the selected one here without moving to the middle, so the selected
    // index may differ from that of the centre cell.
    m_observers.on(kCellClick, [this](Integer* index) {
        m_selectedIndex = index->getValue();
        if (m_callback) m_callback();
    });
    // Of 5 items, the cell at i = 0 shows item 4 and the one at i = 4 shows item 0.
    for (int i = 0; i < count; ++i) {
        CarouselCell* cell = makeCell(items->objectAtIndex(count - 1 - i));
        cell->setAnchorPoint(kAnchorMiddle);
        cell->setPosition(style.cellWidth * i, style.height / 2);
        m_table->addChild(cell, 0, i);
        m_cells.emplace_back(cell);
        if (!m_fixed) continue;
        cell->setScale(0);
        cell->runAction(EaseElasticIn::create(ScaleTo::create(0.2f, 1)));
    }
    // The callbacks below index m_cells, and inRow() needs at least one cell, so an empty row gets
    // neither.
    if (count == 0) return;
    // Placed before onScroll and onRest are set: the first choice is marked by hand, and the
    // owner's callback doesn't run for it.
    m_table->show(inRow(showPos));
    show(m_table->getCentreIndex());
    m_selectedIndex = m_cells[m_table->getCentreIndex()]->index;
    // Under an arc no cell is marked until the row rests; otherwise the mark passes from cell to
    // cell as they cross the middle.
    m_table->onScroll = [this] { show(m_style.arc ? -1 : m_table->nearestIndex()); };
    m_table->onTap = [this](Vec2 point) {
        if (point.y <= m_style.height) tapped(point.x);
    };
    m_table->onRest = [this] {
        int centre = m_table->getCentreIndex();
        show(centre);
        // Set before the callback, which can then read it with getSelectedIndex().
        m_selectedIndex = m_cells[centre]->index;
        if (m_callback) m_callback();
    };
}

void Carousel::show(int chosen) {
    for (int i = 0; i < int(m_cells.size()); ++i) {
        // Raises the chosen cell above its neighbours, which it may overlap.
        m_cells[i]->setLocalZOrder(i == chosen ? 100 : 0);
        m_cells[i]->setChosen(i == chosen);
    }
}

void Carousel::tapped(float way) {
    // Counts cells from the middle, where the centre cell reaches half a width to each side. With
    // a width of 121, 60 gives 0, 61 gives 1 and 182 gives 2.
    int cells = int(std::ceil(std::abs(way) / m_style.cellWidth - 0.5f)), centre = m_table->getCentreIndex();
    int tapped = centre + (way > 0 ? cells : -cells);
    // In a fixed row a tap reports the cell under it, and one beyond the ends does nothing. In a
    // scrolling row only the centre cell is reported; others are brought nearer.
    if (m_fixed || cells == 0) {
        if (tapped < 0 || tapped >= int(m_cells.size())) return;
        m_cells[tapped]->glow();
        postNotification(kCellClick, Integer::create(m_cells[tapped]->index));
        return;
    }
    // With a reach of 1, a tap three cells away moves the row by one. moveTo() clamps at the ends.
    cells = std::min(cells, m_style.farthestTap);
    m_table->moveTo(centre + (way > 0 ? cells : -cells));
}

// Back is one cell to the left, which is one position further in the owner's order.
void Carousel::moveOneCell(bool back) { m_table->moveTo(m_table->getCentreIndex() + (back ? -1 : 1)); }

void Carousel::setShowPos(int position) {
    if (!m_cells.empty()) m_table->moveTo(inRow(position));
}

void Carousel::setTouching(bool down) {
    m_touching = down;
    if (onFinger) onFinger(down);
}

void Carousel::onExit() {
    // The finger may still be down when the window goes, and the flag would outlast it. onFinger
    // isn't told.
    m_touching = false;
    Node::onExit();
}

// --- cells

void CarouselCell::addGlow(Node* parent, Vec2 place) {
    m_glow = Node::create();
    m_glow->setPosition(place);
    parent->addChild(m_glow, 10000);
}

// Needs the node from addGlow(), which both kinds of cell call in init().
void CarouselCell::glow() { ParticleController::burst(m_glow, "UIGlow_", 3); }

namespace {
Sprite* makeIcon(const CarouselItem& item, const std::string& frame, float maxSize, bool gray, Node* life) {
    // Asked for before the sprite is made, since the frame comes from this sheet.
    if (item.commonIndex >= 0 && item.commonIndex != 193)
        CCLoadSprite::autoDoResourceByCommonIndex(item.commonIndex, life);  // 193 is always loaded
    Sprite* icon = CCLoadSprite::createSprite(frame);
    Size size = icon->getContentSize();
    float longest = std::max(size.width, size.height);
    // Only shrinks: 140 by 100 with a limit of 70 is scaled by 0.5, while a smaller picture keeps
    // its size.
    if (longest > maxSize) icon->setScale(maxSize / longest);
    icon->setGray(gray);
    return icon;
}

// "401003" gives 3 and "7" gives 7. The minimum keeps the start inside a shorter text; an empty
// one gives 0.
int lastTwoDigits(const std::string& text) { return std::atoi(text.substr(text.size() - std::min<size_t>(2, text.size())).c_str()); }

// A building's cell: when chosen, it swaps its button for the selection sprite and enlarges the
// icon.
class ArcScrollCell : public CarouselCell {
public:
    bool init(ArcInfo* info, CELL_KINDS kind) {
        index = info->index;
        Layout layout = readLayout(kind == kSkinCells ? "ArcScrollCellNew1" : "ArcScrollCellNew", nullptr);
        BIND_MEMBERS(m_button, m_iconNode, m_select);
        addChild(layout.root());
        setContentSize({126, 124});
        if (CCCommonUtils::isPad()) {
            m_select->setScale(0.7f);
            m_select->setPositionY(12);
            m_iconNode->setScale(0.85f);
        }

        Sprite* icon = makeIcon(*info, info->iconName, float(info->maxSize), info->isGray, this);
        icon->setPosition(kIconPlace);
        m_iconNode->addChild(icon, 1000);
        addGlow(m_iconNode, kIconPlace);
        if (info->levelText.empty()) return true;
        // The digits count from 0 and the numerals from 1: "03" shows the numeral for 4.
        Sprite* level = CCCommonUtils::getRomanSprite(lastTwoDigits(info->levelText) + 1);
        level->setGray(info->isGray);
        level->setPosition(58, 22);
        m_iconNode->addChild(level, 1002);
        return true;
    }
    void setChosen(bool chosen) override {
        m_select->setVisible(chosen);
        m_button->setVisible(!chosen);
        m_iconNode->setScale(chosen ? 1.25f : 1);
    }

private:
    static constexpr Vec2 kIconPlace{58, 62};
    CCSafeObject<Node> m_button, m_iconNode;
    CCSafeObject<Sprite> m_select;
};

// A cell for a soldier or, with isFort, a trap. The two use different layouts, and a trap marks
// the choice by its plate alone.
class ArmyScrollCell : public CarouselCell {
public:
    bool init(Army* army, bool isFort) {
        index = army->index;
        m_isFort = isFort;
        if (isFort) CCLoadSprite::autoDoResourceByCommonIndex(110, this);
        Layout layout = readLayout(isFort ? "ArcScrollCellFort" : "ArcScrollCellArmy", nullptr);
        BIND_MEMBERS(m_buttonNode, m_iconNode, m_kuang, m_LvSpr, m_selectedNode);
        addChild(layout.root());
        setContentSize(isFort ? Size(125, 124) : Size(135, 175));

        if (!army->armyId.empty()) {
            // Only the last digit counts: an id that ends in 14 gives 4, shown as level 5.
            int level = lastTwoDigits(army->armyId) % 10;
            if (!isFort && army->armyType == 31) m_LvSpr->setColor({0, 255, 24});
            if (!isFort && army->armyType == 30) m_LvSpr->setColor({255, 0, 0});
            m_LvSpr->setString(CCCommonUtils::soldierLevel(level + 1));
        }
        m_plate = CCLoadSprite::createSprite("u_portrait_bg01.png");
        m_plate->setPosition(Vec2(m_kuang->getContentSize()) / 2);
        m_kuang->addChild(m_plate);
        std::string frame = army->iconName;
        // The suffix goes in after nine characters: "abcdefghi.png" becomes "abcdefghi_small.png".
        // The minimum matters for shorter names, as insert() throws beyond the end. Traps take the
        // small frame only if it exists.
        if (const std::string small = std::string(frame).insert(std::min<size_t>(9, frame.size()), "_small");
            isFort && CCLoadSprite::getSF(small))
            frame = small;
        m_iconNode->addChild(makeIcon(*army, frame, 120, army->isGray || CCCommonUtils::isUnitLocked(army->armyId, army->armyType), this),
                             1000);
        addGlow(m_iconNode, {});
        return true;
    }
    void setChosen(bool chosen) override {
        CCLoadSprite::setTexture(m_plate, chosen ? "u_portrait_bg02.png" : "u_portrait_bg01.png");
        if (m_isFort) return;
        m_selectedNode->setVisible(chosen);
        m_buttonNode->setScale(chosen ? 1.1f : 1);
    }

private:
    bool m_isFort = false;
    CCSafeObject<Node> m_buttonNode, m_iconNode, m_kuang, m_selectedNode;
    CCSafeObject<Label> m_LvSpr;
    CCSafeObject<Sprite> m_plate;
};
}

ArcScrollView* ArcScrollView::create(Array* items, int mode, int showPos, CELL_KINDS kind) {
    auto* view = createNode<ArcScrollView>();
    view->fill(items, mode, showPos, {126, -19, 162, 1, true}, [kind](Ref* item) {
        return createNode<ArcScrollCell>(static_cast<ArcInfo*>(item), kind);
    });
    return view;
}

ArmyScrollView* ArmyScrollView::create(Array* items, int mode, int showPos, int buildingId) {
    auto* view = createNode<ArmyScrollView>();
    bool isFort = buildingIds::typeOf(buildingId) == buildingTypes::kTrapWorks;
    // Traps stand 160 apart and are 125 wide, which leaves gaps. Soldiers stand 121 apart and are
    // 135 wide, so neighbours overlap by 14 and the chosen one has to be drawn on top.
    view->fill(items, mode, showPos, isFort ? Style{160, 29, 124, 2, false} : Style{121, 5, 175, 2, false}, [isFort](Ref* item) {
        return createNode<ArmyScrollCell>(static_cast<Army*>(item), isFort);
    });
    return view;
}

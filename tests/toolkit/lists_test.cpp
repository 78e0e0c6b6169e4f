/*
 * Puts the toolkit's lists and small widgets on a bare Stage and checks where their parts stand,
 * which item is chosen and which callbacks come. Taps and drags are given in screen points with y
 * upwards, and run lets time pass wherever something has to move or settle. Many expectations are
 * tables whose rows are tried on one and the same widget, so a row may start from the state in
 * which the one before it ended.
 */
#include "Ext/CCSafeNotificationCenter.h"
#include "Ext/GUI/BAMovieClip.h"
#include "Ext/GUI/Bars.h"
#include "Ext/GUI/CCModelLayer.h"
#include "Ext/GUI/CCMultiColTableView.h"
#include "Ext/GUI/CCQJScrollView.h"
#include "Ext/GUI/SmallWidgets.h"
#include "Ext/GUI/game/Carousel.h"
#include "tests/stage.h"
#include "tests/test.h"

namespace {
// Serves as data source and delegate at once. The counter made goes up only when no used grid
// could be had, so it shows how well the table recycles; touched keeps the item of the last tap,
// or -1 for none.
struct Grid : CCMultiColTableViewDataSource, CCMultiColTableViewDelegate {
    int items = 10, columns = 4, made = 0, touched = -1;
    // Rounds up, so that a part-filled last row counts: 10 items in 4 columns give (10 + 3) / 4 =
    // 3 rows.
    int numberOfCellsInTableView(CCMultiColTableView*) override { return (items + columns - 1) / columns; }
    int numberOfGridsInCell(CCMultiColTableView*) override { return columns; }
    Size gridSizeForTable(CCMultiColTableView*) override { return {150, 100}; }
    TableViewCell* gridAtIndex(CCMultiColTableView* table, int item) override {
        // The table asks for a full row of columns, so with 10 items the third row also wants 10
        // and 11; null leaves those places empty.
        if (item >= items) return nullptr;
        auto* grid = table->dequeueGrid();
        if (!grid) {
            grid = TableViewCell::create();
            // Ten narrower than the 150 of its place, which leaves a gap between neighbours for a
            // tap to fall into.
            grid->setContentSize({140, 100});
            ++made;
        }
        return grid;
    }
    void gridTouched(CCMultiColTableView*, TableViewCell* grid) override { touched = grid->getIdx(); }
};

// Lists the items of a row in the order of its children. The row must have a cell at the moment,
// so ask only for rows in sight.
std::string itemsOf(TableView* table, int row) {
    std::string text;
    for (auto& grid : table->cellAtIndex(row)->getChildren())
        text += std::to_string(static_cast<TableViewCell*>(grid.get())->getIdx()) + " ";
    return text;
}
}

TEST_CASE("a grid shows its items in rows and tells which was tapped") {
    Stage stage;
    Grid grid;
    auto* table = CCMultiColTableView::create(&grid, {640, 250});
    table->setMultiColTableViewDelegate(&grid);
    stage.scene->addChild(table);
    table->reloadData();
    CHECK(itemsOf(table, 0) == "0 1 2 3 ");
    CHECK(itemsOf(table, 2) == "8 9 ");
    struct Tap {
        Vec2 point;
        int item;
    };
    // The view is 250 high and starts at the top, so y 240 is in row 0 and y 20 in row 2. There x
    // 160 falls in column 1, x 145 in the gap from 140 to 150, and x 310 in row 2's third column,
    // where item 10 would be if there were one.
    for (Tap tap : {Tap{{160, 240}, 1}, Tap{{145, 240}, -1}, Tap{{10, 20}, 8}, Tap{{310, 20}, -1}}) {
        // Reset for each tap, or a miss would pass or fail on the item of the tap before.
        grid.touched = -1;
        stage.tap(tap.point);
        CHECK(grid.touched == tap.item);
    }
    table->setHorizontalFillOrder(lastRowFirst);
    table->reloadData();
    CHECK(itemsOf(table, 0) == "8 9 ");

    grid.items = 1000;
    table->setHorizontalFillOrder(leftToRight);
    table->reloadData();
    // 1000 items make 250 rows, 25000 high. Adding the distance to the topmost offset carries the
    // view down through nearly all of them in steps of 70, less than a row, so that cells leave
    // and arrive one row at a time.
    for (int offset = 0; offset > -24000; offset -= 70) table->setContentOffset({0, table->minContainerOffset().y - float(offset)});
    // The count runs from the very first reload: 5 rows of 4 grids have to do for the whole
    // journey.
    CHECK(grid.made <= 20);  // 4 rows in sight, and one on its way
}

TEST_CASE("a list that has shrunk since its last reload asks for no row that is gone, and tells of none") {
    Stage stage;
    struct Rows : TableViewDataSource, TableViewDelegate {
        // One field notes both the highest row asked for and the row touched, so a single -1 later
        // proves that neither callback came.
        int count = 20, highest = -1;
        int numberOfCellsInTableView(TableView*) override { return count; }
        Size cellSizeForTable(TableView*) override { return {640, 100}; }
        TableViewCell* tableCellAtIndex(TableView*, int index) override {
            highest = std::max(highest, index);
            return TableViewCell::create();
        }
        void tableCellTouched(TableView*, TableViewCell* cell) override { highest = cell->getIdx(); }
    } rows;
    auto* table = TableView::create(&rows, {640, 400});
    table->setDelegate(&rows);
    stage.scene->addChild(table);
    table->reloadData();
    // Deliberately without a reload: the table still has the layout of 20 rows while its source
    // knows only 2.
    rows.count = 2;
    rows.highest = -1;
    stage.tap({300, 50});
    // Offset zero shows the bottom end of the old layout, whose rows no longer exist in the
    // source.
    table->setContentOffset({});
    CHECK(rows.highest == -1);
    CHECK(!table->cellAtIndex(19));
}

TEST_CASE("rows grow with the screen, all or some") {
    Stage stage({640, 1420});  // 1.25 times the height that layouts were drawn for
    struct Rows : TableViewDataSource {
        int numberOfCellsInTableView(TableView*) override { return 3; }
        Size cellSizeForTable(TableView*) override { return {640, 100}; }
        TableViewCell* tableCellAtIndex(TableView*, int) override { return TableViewCell::create(); }
    } rows;
    auto* table = CCQJTableView::create(&rows, {640, 800});
    // All three rows grow by the factor of the screen: 3 * 100 * 1.25 = 375.
    CHECK(table->getContentSize().height == 375);
    table->setAllScreenHeightPercent(false);
    // With growth for all turned off, only the rows named here grow. Row 1 becomes 125 high, and
    // 100 + 125 + 100 = 325.
    table->addScreenHeightPercent(1);
    table->reloadData();
    CHECK(table->getContentSize().height == 325);
}

TEST_CASE("a carousel rests with one item in the middle, and that is the chosen one") {
    Stage stage;
    // Reads the selected index inside the callback, so the strip must have updated it before it
    // calls. Being a log, chosen also shows a call too many, or one too few.
    struct Owner : Ref {
        ArcScrollView* arc = nullptr;
        std::vector<int> chosen;
        void onChoice() { chosen.push_back(arc->getSelectedIndex()); }
    };
    auto owner = CCSafeObject<Owner>::adopt(new Owner);
    auto* items = Array::create();
    for (int i = 0; i < 7; ++i) {
        auto* info = autoreleased(new ArcInfo());
        info->index = i;
        items->addObject(info);
    }
    owner->arc = ArcScrollView::create(items, 2, 3, kBuildCells);
    owner->arc->setPosition(320, 200);
    owner->arc->setCallback(owner.get(), &Owner::onChoice);
    stage.scene->addChild(owner->arc);
    CHECK(owner->arc->getSelectedIndex() == 3);

    // Item 0 stands rightmost, so what lies to the left has the higher number.
    struct Row {
        const char* what;
        float from, to, seconds;
        std::vector<int> chosen;
    };
    // Each row goes on from the choice of the last, starting at 3. The turning point for a slow
    // drag lies between 25 and 35. Speed counts too: a flick of 120 in 0.05 seconds goes from 2 to
    // 4, as far as the slow drag of 250 went from 4 to 2. A drag past the end stops at 6, the last
    // of seven.
    const Row rows[] = {
        {"tap on the middle", 300, 300, 0.05f, {3}},
        {"tap on the left neighbour", 250, 250, 0.05f, {4}},
        {"tap far right moves one", 600, 600, 0.05f, {3}},
        {"slow drag of 25", 300, 325, 0.5f, {3}},
        {"slow drag of 35 to the right", 300, 335, 0.5f, {4}},
        {"slow drag of two cells", 400, 150, 1, {2}},
        {"flick", 200, 320, 0.05f, {4}},
        {"beyond the end", 100, 600, 0.3f, {6}},
    };
    for (const Row& row : rows) {
        INFO(row.what);
        owner->chosen.clear();
        stage.drag({row.from, 180}, {row.to, 180}, row.seconds);
        stage.run(0.5);
        // One call per gesture, even when the choice stays the same, as with the tap on the middle
        // or the drag that springs back.
        CHECK(owner->chosen == row.chosen);
        CHECK(owner->arc->getAniState());
    }
    owner->chosen.clear();
    // A choice made by code is reported through the same callback as one made by hand.
    owner->arc->setShowPos(1);
    stage.run(0.5);
    CHECK(owner->chosen == std::vector<int>{1});

    stage.tap({300, 180});
    stage.tap({300, 180});  // too soon after the last
    // The first 1 comes from setShowPos and the second from the first tap; the other tap adds
    // nothing.
    CHECK(owner->chosen == std::vector<int>{1, 1});

    // Above the strip a drag turns it too, and the window behind gets its taps; on the strip it gets none.
    int behind = 0;
    std::vector<bool> fingers;
    auto* ground = CCModelLayerColor::create();
    ground->setTouchFunction([&](Touch*) { ++behind; });
    stage.scene->addChild(ground, -1);
    // Notes isTouching rather than the argument, so the state must already be right when the
    // callback comes: true as a finger goes down, false as it lifts.
    owner->arc->onFinger = [&](bool) { fingers.push_back(owner->arc->isTouching()); };
    owner->chosen.clear();
    // A tap above the strip chooses nothing, the drag of 50 above it turns from 1 to 2, and the
    // tap on the middle reports 2 once more. Only the first two reach the ground behind.
    for (auto [from, to] : {std::pair{Vec2(100, 400), Vec2(100, 400)}, {{300, 400}, {350, 400}}, {{320, 180}, {320, 180}}}) {
        // The pause before each gesture lets the strip come to rest and keeps a tap from being
        // dropped as too soon after the last.
        stage.run(0.5);
        stage.drag(from, to, 0.5);
    }
    CHECK(owner->chosen == std::vector<int>{2, 2});
    CHECK(behind == 2);
    CHECK(fingers == std::vector{true, false, true, false, true, false});

    // A fixed row never moves, and any of its cells can be tapped.
    owner->arc->removeFromParent();
    items = Array::create();
    for (int i = 0; i < 3; ++i) {
        items->addObject(autoreleased(new ArcInfo()));
        static_cast<ArcInfo*>(items->objectAtIndex(i))->index = i;
    }
    owner->arc = ArcScrollView::create(items, 1, 1, kBuildCells);
    owner->arc->setPosition(320, 200);
    owner->arc->setCallback(owner.get(), &Owner::onChoice);
    stage.scene->addChild(owner->arc);
    owner->chosen.clear();
    stage.drag({200, 180}, {400, 180}, 0.5);
    stage.tap({190, 180});
    // The drag leaves no entry. The tap at 190, left of the centre at 320, gets item 2 because the
    // highest number stands leftmost here too.
    CHECK(owner->chosen == std::vector<int>{2});

    // Soldiers: a tap reaches two cells, but never past the last one.
    auto* army = Array::create();
    for (int i = 0; i < 4; ++i) {
        auto* record = autoreleased(new Army());
        record->index = i;
        // The id ends in the index as two digits, so index 2 gives 107002.
        record->armyId = fmt::format("1070{:02}", i);
        army->addObject(record);
    }
    auto* soldiers = ArmyScrollView::create(army, 2, 1, 423000000);
    soldiers->setPosition(320, 600);
    stage.scene->addChild(soldiers);
    stage.run(0.5);
    stage.tap({320 + 240, 600});
    stage.run(0.5);
    // Lower numbers lie to the right, so a tap 240 right of the centre heads for 0, and the strip
    // has to stop there.
    CHECK(soldiers->getSelectedIndex() == 0);
}

TEST_CASE("a slider bar in its track, and with nothing to choose") {
    Stage stage;
    auto* track = Scale9Sprite::create();
    track->setPreferredSize({300, 20});
    auto* progress = Sprite::create();
    progress->setContentSize({100, 10});
    auto* thumb = Sprite::create();
    thumb->setContentSize({40, 40});
    auto* bar = CCSliderBar::createSlider(track, progress, thumb);
    bar->setProgressScaleX(2.9f);
    // The thumb keeps 25 away from both ends, which leaves 300 - 50 = 250 to travel: the value 0.5
    // puts it at 25 + 125 = 150. The fill takes the same share of its full scale, 2.9 * 0.5 =
    // 1.45.
    bar->setLimitMoveValue(25);
    bar->setValue(0.5f);
    CHECK(thumb->getPositionX() == 150);
    CHECK(progress->getScaleX() == doctest::Approx(1.45f));
    // The minimum now equals the maximum, so a share of the range would mean dividing by zero.
    // Such a slider counts as full: the thumb stands at 300 - 25 = 275 and the fill at its whole
    // scale.
    bar->setMinimumValue(1);
    CHECK(thumb->getPositionX() == 275);
    CHECK(progress->getScaleX() == doctest::Approx(2.9f));
}

TEST_CASE("stars light up one after another") {
    Stage stage;
    auto* bar = CCStarBar::createStarBar(5, true);
    stage.scene->addChild(bar);
    auto lit = [bar] {
        std::string text;
        for (int i = 0; i < 5; ++i) text += bar->isLit(i) ? '*' : '.';
        return text;
    };
    struct Row {
        int stars, value;
        bool full;
        const char* lit;
    };
    // Tried in turn on one bar, so the last row also proves that lit stars go out again. One star
    // with the value 0 lights nothing, although four stars with 0 light all four.
    constexpr Row rows[] = {
        {0, 0, false, "....."}, {3, 10, false, "***.."}, {4, 0, false, "****."}, {5, 1, true, "*****"}, {1, 0, false, "....."}};
    for (const Row& row : rows) {
        bar->setProgress(row.stars, row.value, row.full);
        // The stars light up one by one, so the check has to wait until the last has had its turn.
        stage.run(1);
        CHECK(lit() == row.lit);
    }

    // The one that blinks goes on when its row or panel comes back.
    CCSafeObject<CCStarBar> blinking = CCStarBar::createStarBar(1, false);
    stage.scene->addChild(blinking);
    blinking->setProgress(1, 1, false);
    stage.run(1);
    // Without cleanup the node keeps its actions while it is off the stage, which lets the
    // blinking go on later. The safe object keeps the bar itself alive meanwhile.
    blinking->removeFromParentAndCleanup(false);
    stage.scene->addChild(blinking);
    stage.run(0.1);
    CHECK(blinking->getChildren().back()->getChildren().front()->getOpacity() > 200);
}

TEST_CASE("a progress bar shows so much of its fills, as high as the lower one") {
    Stage stage;
    Node *fill = LayerColor::create({255, 0, 0}, 200, 20), *second = LayerColor::create({0, 255, 0}, 200, 14),
         *ground = LayerColor::create({0, 0, 0}, 210, 30);
    auto* bar = CCProgressBar::create(fill, second, ground, {200, 20});
    bar->setBarOff(5, 5);
    stage.scene->addChild(bar);
    stage.run(0.05);
    // The bar holds the only references to these parts, so setData must take hold of the new ones
    // before it lets go of the old.
    bar->setData(fill, second, ground, {150, 20});  // with the same parts, which only it holds
    struct Row {
        float width;
        Vec2 point;
        bool shown;
    };
    // The offset moves the fills to (5, 5). Width 50 therefore ends at x 55, and the lower fill,
    // 14 high, ends at y 19, which hides y 20. A negative width shows nothing, and 999 is cut to
    // the bar's 150, ending at x 155.
    for (Row row : {Row{0, {6, 6}, false},
                    Row{-5, {3, 6}, false},
                    Row{50, {54, 18}, true},
                    Row{50, {56, 18}, false},
                    Row{50, {54, 20}, false},
                    Row{999, {154, 6}, true},
                    Row{999, {156, 6}, false}}) {
        bar->changeProgressBar(row.width);
        CHECK(isClippedAway(fill, row.point) != row.shown);
        CHECK(!isClippedAway(ground, row.point));
    }
}

TEST_CASE("a report's paper hangs down from its top, in both styles") {
    Stage stage;
    struct Row {
        float height;
        bool second;
        Rect sheet;
    };
    // The second style is 20 narrower and starts 34 lower: its bottom is at -34 - 300 = -334. A
    // height below 20 makes no sheet at all, and the size is then zero.
    for (const Row& row : {Row{300, false, {-320, -300, 640, 300}}, Row{300, true, {-310, -334, 620, 300}}, Row{10, true, {}}}) {
        auto* paper = MailPaperList::create(row.height, row.second);
        row.second ? paper->setData_2(row.height) : paper->setData(row.height);  // filled again, as rows are
        CHECK(paper->getPaperSize() == row.sheet.size);
        // One child at most, though the paper was filled twice: the second filling has to replace
        // the sheet, not add another. REQUIRE ends the test here, since front() needs a child.
        REQUIRE(paper->getChildrenCount() == (row.height >= 20));
        if (row.height >= 20) CHECK(paper->getChildren().front()->boundingBox() == row.sheet);
    }
}

TEST_CASE("a button's light sweeps across it, and again after its pause") {
    Stage stage;
    // Returns the moving light, two levels below the effect. The scene owns the effect, so the
    // plain pointer stays good for the test.
    auto lightOf = [&](bool atOnce, float pause) {
        Node* effect = ButtonLightEffect::create({216, 60}, {}, atOnce, pause);
        stage.scene->addChild(effect);
        return effect->getChildren().front()->getChildren().front().get();
    };
    // The light travels from -200 to 200. The first starts at once, the second only after its
    // pause of 1 second, and the third, with neither a start nor a pause, stays where it is.
    Node *running = lightOf(true, 1), *late = lightOf(false, 1), *never = lightOf(false, 0);
    stage.run(0.6);
    CHECK(running->getPositionX() == 200);
    CHECK(late->getPositionX() == -200);
    stage.run(1.1);
    // At 1.7 seconds the first light has rested for its pause and is on its second way across,
    // while the late one has just finished its first.
    CHECK(running->getPositionX() < 100);
    CHECK(late->getPositionX() == 200);
    CHECK(never->getPositionX() == -200);
}

TEST_CASE("a tick box that may not be ticked can still be cleared") {
    Stage stage;
    auto* box = CheckBox::create(true, "box.png");
    box->setPosition(300, 300);
    box->setCanSelect(false);
    stage.scene->addChild(box);
    // The box starts ticked, so this tap clears it, and the next one would have to tick it again,
    // which is refused.
    stage.tap({300, 300});
    CHECK_FALSE(box->isSelected());
    stage.tap({300, 300});
    CHECK_FALSE(box->isSelected());
}

TEST_CASE("circles meet rectangles") {
    struct Row {
        Rect rect;
        bool meets;
    };
    // Lying wholly inside the other counts as meeting. The corner of the fifth rectangle is about
    // 11.3 away, too far although it is only 8 off along either axis.
    for (const Row& row : {Row{{-5, -5, 10, 10}, true},
                           Row{{-50, -50, 100, 100}, true},
                           Row{{10, -3, 5, 6}, true},
                           Row{{11, -3, 5, 6}, false},
                           Row{{8, 8, 5, 5}, false},
                           Row{{-2, 9, 4, 30}, true}})
        CHECK(Circle({0, 0}, 10.9f).intersectsRect(row.rect) == row.meets);
    CHECK(Circle({0.9f, 0}, 10.9f).intersectsCircle({15.8f, 0}, 5));
    CHECK(!Circle({0.9f, 0}, 10.9f).intersectsCircle({16, 0}, 5));
}

TEST_CASE("a movie clip plays its frames and stops at the last") {
    Stage stage;
    auto& cache = SpriteFrameCache::getInstance();
    auto pixels = std::make_shared<Pixels>();
    pixels->width = pixels->height = 2;
    // Two by two pixels of four bytes each make 16.
    pixels->bytes.assign(16, 255);
    for (int i = 0; i < 15; ++i)
        cache.addSpriteFrame(SpriteFrame::createWithTexture(Texture::create(pixels), {0, 0, 2, 2}), fmt::format("walk_{:02}.png", i));
    auto* clip = BAMovieClip::create();
    stage.scene->addChild(clip);
    clip->play();
    CHECK_FALSE(clip->isPlaying());  // nothing to play
    clip->setAnimFrames("walk_%02d.png", 0, 14);
    clip->setFPS(14);
    clip->setLoopCount(1);
    clip->play();
    stage.run(0.5);
    // Half a second at 14 frames per second is 7 frames on from frame 0.
    CHECK(clip->getSpriteFrame() == cache.getSpriteFrameByName("walk_07.png"));
    stage.run(0.6);
    CHECK(clip->isPlaying());
    stage.run(0.1);
    CHECK_FALSE(clip->isPlaying());
    // After its single loop the clip rests on the last frame and does not jump back to the first.
    CHECK(clip->getCurrentFrame() == 14);
    // A frame below the range is brought up to 0.
    clip->setCurrentFrame(-5);
    CHECK(clip->getCurrentFrame() == 0);
}

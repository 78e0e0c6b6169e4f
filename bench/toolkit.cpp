// What the toolkit's everyday work costs without GL, as a share of a frame of 25 ms, and how often it asks for memory.
#include "Ext/GUI/CCRichText.h"
#include "Ext/GUI/PopupViewController.h"
#include "Ext/GUI/WindowKit.h"
#include "engine/base/log.h"
#include "engine/host/files.h"
#include "engine/host/threads.h"
#include "engine/pch.h"
#include "engine/text/rich_label.h"
#include "measure.h"
#include "tests/allocationCount.h"
#include "tests/stage.h"

// Puts everyday jobs of the toolkit on one test stage and prints a row of costs for each. A job is
// a closure; most of them end with a frame of the stage, so drawing is part of the price. The 20
// steps before the counters are read take the first-time costs out of the row. The rows run in
// order on the same stage, so what one leaves behind is there for the next.
template <class Step> static void row(const char* what, int steps, Step step) {
    for (int i = 0; i < 20; ++i) step();
    // Allocations are later divided by the steps, but objects are not: 50 steps that leave one
    // each show as 50 more. The difference is cast to long so that fewer objects than before print
    // as a negative number.
    const size_t allocated = allocations, objects = liveObjects::count();
    const double seconds = secondsOf(steps, step);
    fmt::print("{:<48}{:8.0f} us{:7.2f} % of a frame{:9.2f} allocations{:6} objects more\n",
               what,
               seconds * 1e6,
               seconds / kFrame * 100,
               double(allocations - allocated) / steps,
               long(liveObjects::count() - objects));
}

struct Window : PopupBaseView {
    bool init() override { return load("gameUI"); }
};

// A row with a single rich label. The counter goes up in create alone, so it tells how many cells
// the table really made for its 1,000 texts and how many it used again.
struct RichRow : TableViewCell {
    static inline int made = 0;
    CCRichLabelTTF* label = CCRichLabelTTF::create("", "Helvetica", 22, {600, 0});
    static RichRow* create() {
        ++made;
        auto* cell = createNode<RichRow>();
        cell->addChild(cell->label);
        return cell;
    }
    void setData(const std::string& text) { label->setString(text); }
};

int main() {
    setLogLevel(LogLevel::error);
    // The roots must be set before the stage and the sprites look for their files.
    FileUtils::getInstance().setRoots(SOURCE_DIR "/build/data/", "/tmp/");
    Stage stage;
    CCLoadSprite::loadCommonResource();
    waitForWorkers();  // one sheet comes in the background, and would count for some row
    auto frame = [&] { stage.run(Stage::kFrame); };
    row("an empty frame", 200, frame);

    fmt::print("the HUD's layout has {} nodes\n", LayoutFile::load("ccbi/gameUI.ccbi", "en")->items.size());
    row("a window of it opens, is drawn and closes", 50, [&] {
        auto* window = createNode<Window>();
        openDialog(window);
        frame();
        window->closeSelf();
    });

    std::vector<std::string> texts;
    for (int i = 0; i < 1000; ++i)
        texts.push_back(
            fmt::format("[color=ff657c93]Scout {}[/color] saw riders at [u][link bg=00000000 bg_click=00000000]X:{} Y:7[/link][/u]", i, i));
    Node* area = Node::create();
    area->setContentSize({640, 800});
    stage.scene->addChild(area);
    {
        // The list lives in this block only, so it is gone before the area's children are removed.
        ListOf<RichRow> list;
        list.make(area, {640, 80});
        list.show(texts);
        auto scroll = [&] {
            list.table()->setContentOffset(list.table()->getContentOffset() + Vec2(0, 20));
            frame();
        };
        // At 80 points a row, a new one comes in every fourth frame. With the 20 steps ahead of
        // each measurement, the two rows scroll 2,020 + 1,820 steps of 20 points, 76,800 in all.
        // The content is 80,000 high and 800 of it are in view, so the end at 79,200 isn't
        // reached.
        row("1,000 rich rows scroll by 20 points a frame", 2000, scroll);
        row("    further on, the cells' buffers have grown", 1800, scroll);
        fmt::print("    {} cells were made in all\n", RichRow::made);
    }
    area->removeAllChildren();

    // A sentence has 26 characters, so the loop stops after 16 of them, at 416.
    std::string speech;
    while (speech.size() < 400) speech += "The $Wall$ holds tonight. ";
    CCRichText* speaker = CCRichText::create();
    area->addChild(speaker);
    speaker->createWithHighlightWithInterval(speech, 0, area);
    // With the 20 steps ahead, the speech is watched for 400 frames.
    row("a speech of 400 letters is revealed, a frame", 380, frame);
    area->removeAllChildren();

    row("1,000 sprites by frame name", 50, [&] {
        for (int i = 0; i < 1000; ++i) CCLoadSprite::createSprite("ui_gold.png");
        // These sprites get no parent, so only the pool holds them. Draining within the step frees
        // them there and counts that too.
        AutoreleasePool::current().drain();
    });
}

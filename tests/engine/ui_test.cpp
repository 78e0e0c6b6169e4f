#include "engine/base/clock.h"
#include "engine/host/threads.h"
#include "engine/scene/director.h"
#include "engine/ui/control_button.h"
#include "engine/ui/control_slider.h"
#include "engine/ui/edit_box.h"
#include "engine/ui/host_views.h"
#include "engine/ui/table_view.h"
#include "engine/ui/text_field.h"
#include "tests/stage.h"
#include "tests/test.h"

namespace {
Sprite* block(float width, float height) {
    auto* sprite = Sprite::create();
    sprite->setContentSize({width, height});
    return sprite;
}

struct Rows : TableViewDataSource, TableViewDelegate {
    int count = 0, made = 0, filled = 0, touched = -1;
    std::function<float(int)> height = [](int) { return 100.f; };
    std::function<void(TableViewCell*, int)> dress;
    int numberOfCellsInTableView(TableView*) override { return count; }
    Size tableCellSizeForIndex(TableView*, int index) override { return {640, height(index)}; }
    TableViewCell* tableCellAtIndex(TableView* table, int index) override {
        ++filled;
        auto* cell = table->dequeueCell();
        if (!cell) {
            cell = TableViewCell::create();
            ++made;
        }
        cell->setName("row " + std::to_string(index));
        if (dress) dress(cell, index);
        return cell;
    }
    void tableCellTouched(TableView*, TableViewCell* cell) override { touched = cell->getIdx(); }
};

float topOf(TableView* table, int index) {
    auto* cell = table->cellAtIndex(index);
    return cell ? cell->convertToWorldSpace({0, cell->getContentSize().height}).y : -1;
}
}

TEST_CASE("a button acts when the finger leaves it inside") {
    Stage stage;
    auto* parent = Node::create();
    auto* button = ControlButton::create(Scale9Sprite::create());
    button->setPreferredSize({100, 50});
    button->setPosition(200, 200);
    parent->addChild(button);
    stage.scene->addChild(parent);
    std::string log;
    button->addHandler(ControlEvent::touchDown | ControlEvent::touchUpInside,
                       [&](Ref*, ControlEvent event) { log += event == ControlEvent::touchDown ? 'v' : '^'; });
    std::string sound;
    ControlButton::playSound = [&](auto& name) { sound = name; };
    button->setEffectStr("ui_collect");

    struct Row {
        const char* what;
        std::function<void()> before;
        Vec2 from, to;
        const char* log;
    };
    const Row rows[] = {
        {"a tap", [] {}, {200, 200}, {210, 210}, "v^"},
        {"leaving it", [] {}, {200, 200}, {200, 300}, "v"},
        {"beside it", [] {}, {260, 200}, {260, 200}, ""},
        {"in reach", [&] { button->setReach(20); }, {260, 200}, {260, 200}, "v^"},
        {"disabled", [&] { button->setEnabled(false); }, {200, 200}, {200, 200}, ""},
        {"in a hidden window",
         [&] {
             button->setEnabled(true);
             parent->setVisible(false);
         },
         {200, 200},
         {200, 200},
         ""},
    };
    for (const Row& row : rows) {
        INFO(row.what);
        log.clear();
        row.before();
        stage.drag(row.from, row.to, 0.1);
        CHECK(log == std::string(row.log));
        CHECK_FALSE(button->isHighlighted());
    }
    CHECK(sound == "ui_collect");

    // The window goes with the press.
    parent->setVisible(true);
    button->addHandler(ControlEvent::touchUpInside, [&](Ref*, ControlEvent) { parent->removeFromParent(); });
    stage.drag({200, 200}, {200, 200}, 0.1);
    CHECK(stage.scene->getChildrenCount() == 0);
}

TEST_CASE("a button shows what its state has, else what the normal one has") {
    Stage stage;
    auto* normal = Scale9Sprite::create();
    auto* disabled = Scale9Sprite::create();
    normal->setPreferredSize({120, 60});
    disabled->setPreferredSize({120, 60});
    auto* button = ControlButton::create(normal);
    button->setBackgroundSpriteForState(disabled, ControlState::disabled);
    button->setTitleForState("Build", ControlState::normal);
    button->setTitleForState("Busy", ControlState::disabled);
    button->setTitleColorForState({255, 0, 0}, ControlState::disabled);
    CHECK(button->getContentSize() == Size(120, 60));
    auto* title = dynamic_cast<Label*>(button->getTitleLabel());
    REQUIRE(title);
    button->setHighlighted(true);
    CHECK(title->getString() == "Build");
    CHECK(normal->getParent() == button);
    button->setEnabled(false);
    CHECK(title->getString() == "Busy");
    CHECK(title->getColor() == Color3B(255, 0, 0));
    CHECK(disabled->getParent() == button);
    CHECK(normal->getParent() == nullptr);
    button->setEnabled(true);
    CHECK(title->getColor() == Color3B());
    button->setPreferredSize({200, 0});
    CHECK(normal->getContentSize() == Size(200, 60));
}

TEST_CASE("a slider gives what the finger points at, within what is allowed") {
    Stage stage;
    auto* slider = ControlSlider::create(block(220, 20), block(100, 10), block(40, 40));
    slider->setPosition(320, 400);
    slider->setLimitMoveValue(10);
    slider->setMaximumValue(100);
    stage.scene->addChild(slider);
    float told = -1;
    slider->addHandler(ControlEvent::valueChanged, [&](Ref*, ControlEvent) {
        told = slider->getValue();
        slider->setValue(std::round(told));  // a target may correct it
    });
    float left = 320 - 110 + 10;
    stage.drag({left + 100, 400}, {left + 100, 400}, 0.1);
    CHECK(told == 50);
    stage.drag({left + 100, 400}, {left + 250, 400}, 0.5);
    CHECK(told == 100);
    slider->setMaximumAllowedValue(30);
    CHECK(slider->getValue() == 30);
    stage.drag({left + 60, 400}, {left + 150, 400}, 0.5);
    CHECK(slider->getValue() == 30);

    slider->setMinimumValue(1);
    slider->setMaximumValue(1);  // the player can afford exactly one
    CHECK(slider->getValue() == 1);
    CHECK(slider->getThumbSprite()->getPositionX() == 210);
    stage.drag({left + 200, 400}, {left, 400}, 0.5);
    CHECK(slider->getValue() == 1);
}

TEST_CASE("a list of 5,000 rows makes those in sight") {
    Stage stage;
    Rows rows;
    rows.count = 5000;
    rows.height = [](int index) { return index % 2 ? 60.f : 100.f; };
    auto* table = TableView::create(&rows, {640, 800});
    table->setDelegate(&rows);
    stage.scene->addChild(table);
    table->reloadData();
    CHECK(topOf(table, 0) == 800);
    CHECK(topOf(table, 3) == 800 - 260);

    for (int flick = 0; flick < 5; ++flick) {
        stage.drag({300, 100}, {300, 700}, 0.1);
        stage.run(1);
    }
    CHECK(table->getContentOffset().y - table->minContainerOffset().y > 4000);  // it went on after the finger left
    table->setContentOffset({}, true);
    stage.run(1);
    CHECK(topOf(table, 4999) == 60);
    CHECK(rows.made <= 13);  // 11 fit in when they begin with a small one

    // A touch that stops a moving list is no tap, the next one is.
    stage.drag({300, 200}, {300, 700}, 0.1);
    stage.drag({300, 700}, {300, 100}, 0.1);
    stage.run(0.1);
    rows.touched = -1;
    stage.drag({300, 400}, {300, 400}, 0.05);
    CHECK(rows.touched == -1);
    stage.drag({300, 100}, {300, 700}, 0.1);
    table->reloadData(false);  // other rows: they begin at their top, and the old ones' momentum ends
    stage.run(0.1);
    stage.drag({300, 690}, {305, 693}, 0.05);
    CHECK(rows.touched == 1);
}

TEST_CASE("a list keeps its place when rows come and go") {
    Stage stage;
    Rows rows;
    rows.count = 50;
    auto* table = TableView::create(&rows, {640, 800});
    stage.scene->addChild(table);
    table->reloadData();
    table->setContentOffset(table->minContainerOffset() + Vec2(0, 1050));  // row 10 half out of sight
    REQUIRE(topOf(table, 10) == 850);

    table->setViewSize({640, 700});
    CHECK(topOf(table, 10) == 750);
    table->setViewSize({640, 800});

    rows.count = 60;
    table->reloadData();  // the next page
    CHECK(topOf(table, 10) == 850);

    CCSafeObject<TableViewCell> row12 = table->cellAtIndex(12);
    rows.count = 59;
    table->removeCellAtIndex(11);  // in sight: what follows moves up
    CHECK(table->cellAtIndex(11) == row12);
    CHECK(topOf(table, 10) == 850);
    CHECK(topOf(table, 11) == 750);
    CHECK(topOf(table, 18) == 50);
    rows.count = 58;
    table->removeCellAtIndex(2);  // above: nothing in sight moves
    CHECK(table->cellAtIndex(10) == row12);
    CHECK(topOf(table, 10) == 750);
    rows.count = 59;
    table->insertCellAtIndex(0);
    CHECK(table->cellAtIndex(11) == row12);
    CHECK(topOf(table, 11) == 750);

    for (int count : {59, 5}) {  // a page that comes while the list swings back from a pull past its end
        rows.count = count;
        table->reloadData();
        table->setContentOffset(table->clampedOffset({}));
        const float last = topOf(table, count - 1);
        stage.drag({300, 100}, {300, 500}, 0.2);
        rows.count += 20;
        table->reloadData();
        stage.run(0.5);
        CHECK(topOf(table, count - 1) == last);
    }

    rows.count = 3;  // shorter than the view: from its top
    table->reloadData();
    CHECK(topOf(table, 0) == 800);
    rows.count = 0;
    table->reloadData();
    CHECK(table->cellAtIndex(0) == nullptr);
}

TEST_CASE("what goes into a scroll view keeps its anchor") {
    auto* view = ScrollView::create({200, 200});
    Sprite* child = block(100, 40);
    child->setPosition(100, 100);
    view->addChild(child);
    CHECK(child->boundingBox().origin == Vec2(50, 80));
}

TEST_CASE("a list stops at its ends, softly or dead") {
    Stage stage;
    Rows rows;
    rows.count = 20;
    auto* table = TableView::create(&rows, {640, 800});
    stage.scene->addChild(table);
    table->reloadData();
    Vec2 top = table->minContainerOffset();
    stage.finger(TouchPhase::began, {300, 700});
    for (int i = 0; i < 10; ++i) stage.finger(TouchPhase::moved, {300, 690.f - 30 * i});
    CHECK(table->getContentOffset().y < top.y - 100);
    stage.finger(TouchPhase::ended, {300, 420});
    stage.run(0.5);
    CHECK(table->getContentOffset() == top);

    table->setBounceable(false);
    stage.finger(TouchPhase::began, {300, 700});
    stage.finger(TouchPhase::moved, {300, 400});
    CHECK(table->getContentOffset() == top);
    stage.finger(TouchPhase::ended, {300, 400});

    // Past an end, 10 points a step at most while the cap is on.
    table->setBounceable(true);
    float furthest[2];
    for (bool capped : {true, false}) {
        table->setMomentumCapped(capped);
        table->setContentOffset({0, -200});
        stage.drag({300, 100}, {300, 290}, 0.05);
        float& most = furthest[capped] = 0;
        float step = 0, last = table->getContentOffset().y;
        for (int i = 0; i < 40; ++i) {
            stage.run(0.025);
            float now = table->getContentOffset().y;
            if (last > 0) step = std::max(step, now - last);
            most = std::max(most, last = now);
        }
        CHECK((step <= 10) == capped);
        CHECK(table->getContentOffset().y == 0);
    }
    CHECK(furthest[false] > furthest[true]);
}

TEST_CASE("who gets a gesture: button in a row in a list in a window over the dark") {
    Stage stage;
    std::string log;
    struct Dark : Layer {
        std::string* log;
        bool onTouchBegan(Touch*, Event*) override {
            *log += "dark ";
            return true;
        }
    };
    auto* dark = createNode<Dark>();
    dark->log = &log;
    dark->setTouchEnabled(true);
    stage.scene->addChild(dark);
    Rows rows;
    rows.count = 30;
    std::vector<ControlSlider*> sliders;
    rows.dress = [&](TableViewCell* cell, int) {
        if (cell->getChildrenCount()) return;
        auto* button = ControlButton::create(Scale9Sprite::create());
        button->setPreferredSize({100, 60});
        button->setPosition(100, 50);
        button->addHandler(ControlEvent::touchUpInside, [&](Ref*, ControlEvent) { log += "button "; });
        cell->addChild(button);
        auto* slider = ControlSlider::create(block(200, 20), block(200, 10), block(40, 40));
        slider->setPosition(450, 50);
        slider->setSwallowsTouches(false);  // as many windows ask; the thumb keeps its touch all the same
        cell->addChild(slider);
        sliders.push_back(slider);
    };
    auto* table = TableView::create(&rows, {640, 800});
    table->setDelegate(&rows);
    dark->addChild(table);
    table->reloadData();

    struct Row {
        const char* what;
        Vec2 from, to;
        const char* log;
        int touched;
        bool scrolls;
    };
    const Row gestures[] = {
        {"tap on a button", {100, 650}, {105, 650}, "button ", -1, false},
        {"tap on a row", {300, 650}, {305, 650}, "dark ", 1, false},
        {"drag of 18 on a button", {100, 640}, {100, 658}, "button ", -1, false},
        {"drag of 25 on a button", {100, 640}, {100, 665}, "dark ", -1, true},
        {"drag on a row", {300, 640}, {300, 665}, "dark ", -1, true},
        {"swipe across a row", {330, 650}, {300, 650}, "dark ", -1, false},
        {"sideways on a button", {80, 650}, {120, 650}, "button ", -1, false},
        {"drag of a slider's thumb", {450, 750}, {480, 790}, "", -1, false},
        {"drag on a slider's track", {360, 750}, {360, 790}, "dark ", -1, true},
    };
    for (const Row& row : gestures) {
        INFO(row.what);
        log.clear();
        rows.touched = -1;
        for (auto* slider : sliders) slider->setValue(0.5f);
        table->setContentOffset(table->minContainerOffset());
        stage.drag(row.from, row.to, 0.2);
        stage.run(0.1);
        CHECK(log == std::string(row.log));
        CHECK(rows.touched == row.touched);
        CHECK((table->getContentOffset() != table->minContainerOffset()) == row.scrolls);
    }

    // A second finger neither taps nor moves the list while the first one drags it.
    rows.touched = -1;
    table->setContentOffset(table->minContainerOffset());
    stage.finger(TouchPhase::began, {300, 300});
    stage.finger(TouchPhase::moved, {300, 400});
    Vec2 offset = table->getContentOffset();
    stage.finger(TouchPhase::began, {400, 300}, 2);
    stage.finger(TouchPhase::moved, {400, 500}, 2);
    CHECK(table->getContentOffset() == offset);
    stage.finger(TouchPhase::ended, {400, 500}, 2);
    stage.finger(TouchPhase::ended, {300, 400});
    CHECK(rows.touched == -1);

    // Whoever stops the thrown list presses no button in it.
    stage.drag({300, 300}, {300, 450}, 0.1);
    stage.run(0.3);
    REQUIRE(table->isGliding());
    log.clear();
    const Node* button = table->cellAtIndex(8)->getChildren()[0];
    const Vec2 at = button->convertToWorldSpace(Vec2(button->getContentSize()) / 2);
    stage.drag(at, at, 0.05);
    CHECK(log == "dark ");
    CHECK_FALSE(table->isGliding());
}

TEST_CASE("typing into an edit box") {
    Stage stage;
    struct Log : EditBoxDelegate {
        std::string text;
        void editBoxEditingDidBegin(EditBox*) override { text += "("; }
        void editBoxTextChanged(EditBox*, const std::string& now) override { text += now + ","; }
        void editBoxEditingDidEnd(EditBox*) override { text += ")"; }
        void editBoxReturn(EditBox*) override { text += "."; }
    } log;
    auto& input = TextInput::getInstance();
    auto* box = EditBox::create({200, 40}, nullptr);
    box->setPosition(300, 300);
    box->setMaxLength(3);
    box->setDelegate(&log);
    stage.scene->addChild(box);
    auto tap = [&](Vec2 point) { stage.drag(point, point, 0.05); };
    tap({300, 300});
    input.insertText("a");
    input.insertText("市长们");
    input.deleteBackward();
    input.insertText("\n");
    input.insertText("x");  // nobody listens
    CHECK(log.text == "(a,a市长,a市,).");
    CHECK(box->getText() == "a市");

    // Keyboards write a blank after each word, and a limit may cut behind one.
    box->setText("a b");
    CHECK(box->getText() == "a b");
    box->setText(" a b");
    CHECK(box->getText() == "a");
    box->setPassword(true);
    CHECK(box->getText() == " a ");
    box->setPassword(false);

    log.text.clear();
    box->setInputMode(InputMode::numeric);
    box->setText("1");
    tap({300, 300});
    input.insertText("a2b");
    tap({300, 600});  // beside it
    CHECK(log.text == "(12,).");

    log.text.clear();
    tap({300, 300});
    EventDispatcher::getInstance().dispatchKey(KeyCode::back, false);
    CHECK(log.text == "().");

    tap({300, 300});
    box->removeFromParent();
    CHECK(input.getTarget() == nullptr);
}

TEST_CASE("a hidden field asks its delegate, and rises and sinks with the keyboard") {
    Stage stage;
    auto* level = Node::create();
    stage.scene->addChild(level);
    struct Upper : TextFieldDelegate {
        std::string kept, heights;
        void note(const Node* field) { heights += std::to_string(int(field->convertToWorldSpace({}).y)) + " "; }
        void onTextFieldAttachWithIME(TextFieldTTF* field) override { note(field); }
        void onTextFieldDetachWithIME(TextFieldTTF* field) override { note(field); }
        bool onTextFieldInsertText(TextFieldTTF*, const char* text, size_t bytes) override {
            if (text[0] == '\n') return false;
            kept.append(text, bytes);
            return true;
        }
    } upper;
    auto& input = TextInput::getInstance();
    auto* field = TextFieldTTF::create();
    auto* other = TextFieldTTF::create();
    level->addChild(field);
    level->addChild(other);
    field->setDelegate(&upper);
    field->attachWithIME();
    input.setKeyboardHeight(300);  // a phone tells it later
    input.setKeyboardHeight(200);
    input.insertText("hm");
    CHECK(upper.kept == "hm");
    CHECK(field->getString().empty());
    other->setPositionY(100);
    other->attachWithIME();  // takes the keyboard over: it stays
    CHECK(upper.heights == "0 310 210 110 ");
    input.insertText("é");
    input.insertText("b");
    input.deleteBackward();
    input.deleteBackward();
    input.deleteBackward();
    CHECK(other->getString().empty());
    input.insertText("\n");
    CHECK_FALSE(other->isAttached());
    CHECK(level->getPositionY() == 0);
    input.setKeyboardHeight(0);
}

TEST_CASE("without a phone a video has ended and a page has failed") {
    Stage stage;
    std::string log;
    auto* video = VideoPlayer::create();
    video->addEventListener(
        [&](Ref*, VideoPlayer::EventType event) { log += event == VideoPlayer::EventType::completed ? "ended " : "? "; });
    video->setFileName("video/battle1.mp4");
    video->play();
    auto* page = WebView::create();
    page->onDidFailLoading = [&](WebView*, const std::string& address) { log += address; };
    page->loadURL("https://example.com");
    CHECK(log.empty());  // not from within the call
    stage.run(0.025);
    CHECK(log == "ended https://example.com");
}

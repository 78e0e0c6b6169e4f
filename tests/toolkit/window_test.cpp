#include "Ext/GUI/Bars.h"
#include "Ext/GUI/PopupViewController.h"
#include "Ext/GUI/SmallWidgets.h"
#include "Ext/GUI/ToastView.h"
#include "Ext/GUI/WaitInterface.h"
#include "Ext/GUI/WindowKit.h"
#include "Ext/GUI/YesNoDialog.h"
#include "Ext/GUI/uiHooks.h"
#include "engine/host/files.h"
#include "engine/ui/edit_box.h"
#include "tests/stage.h"
#include "tests/test.h"

namespace {
constexpr const char* windowText = R"(0 node - 0 0 640 852+1 0 0
1 node m_buildBG 20 20 600 774+1 0 0
1 node m_listNode 0 100 640 400 0 0
1 node m_barNode 100 540 300 40 0 0
1 node m_editNode 440 540 120 40 0 0
1 label m_timeLabel 320 700 0 0 0.5 0.5
1 button m_upBtn 320 600 200 60 0.5 0.5 >onUpClick
timeline FadeOut .2
track m_upBtn fade 0:255 .2:0
timeline ipad .1
track m_upBtn fade 0:1 .1:1
timeline iphone4 .1
track m_upBtn fade 0:4 .1:4
timeline iphone5 .1
track m_upBtn fade 0:5 .1:5
)";
constexpr const char* rowText = R"(0 node - 0 0 640 100 0 0
1 label m_nameLabel 320 50 0 0 0.5 0.5
1 button m_useBtn 560 50 80 60 0.5 0.5 >onUseClick
)";
constexpr const char* headingText = R"(0 node - 0 0 640 60 0 0
1 nine m_titleBG 0 0 640 60 0 0 plate.png
)";

// Its layouts in a folder of their own.
struct Game : Stage {
    UiHooks before = uiHooks();
    std::string packaged = FileUtils::getInstance().getPackagedPath(), folder = BUILD_DIR "/window_test/";
    explicit Game(Size window = {640, 852}) : Stage(window) {
        FileUtils::makeFolder(folder + "ccbi");
        FileUtils::write(folder + "ccbi/TestWindow.ccbi", std::string_view(windowText));
        FileUtils::write(folder + "ccbi/TestRow.ccbi", std::string_view(rowText));
        FileUtils::write(folder + "ccbi/QJTotalTmpInfoCell.ccbi", std::string_view(headingText));
        FileUtils::getInstance().setRoots(folder, FileUtils::getInstance().getWritablePath());
    }
    ~Game() {
        PopupViewController::getInstance()->forceClearAll(false);
        uiHooks() = before;
        FileUtils::getInstance().setRoots(packaged, FileUtils::getInstance().getWritablePath());
    }
    Node* area() {
        Node* node = Node::create();
        node->setContentSize({640, 400});
        scene->addChild(node);
        return node;
    }
};

std::vector<std::string> numbers(int count) {
    std::vector<std::string> names;
    for (int i = 0; i < count; ++i) names.push_back(std::to_string(i));
    return names;
}

float topOf(Node* node) { return node->convertToWorldSpace({0, node->getContentSize().height}).y; }

std::string events;

class TestRow : public TableViewCell, public LayoutView {
public:
    static TestRow* create() { return make<TestRow>(); }
    bool init() override { return load("TestRow"); }
    void setData(const std::string& name) { m_nameLabel->setString(name); }
    void onUseClick() { events += "use " + m_nameLabel->getString() + " "; }
    std::string name() const { return m_nameLabel->getString(); }

private:
    void bindLayout(const Layout& layout) override { BIND_MEMBERS(m_nameLabel, onUseClick); }
    CCSafeObject<CCLabelVQ> m_nameLabel;
};

class TestWindow : public PopupBaseView {
public:
    static TestWindow* create() { return make<TestWindow>(); }
    bool init() override {
        if (!load("TestWindow")) return false;
        m_list.make(m_listNode, {640, 100}, [](int i) { events += "row" + std::to_string(i) + " "; });
        m_observers.on("test.plain", [] { events += "plain "; });
        m_observers.on("test.params", [](Dictionary* params) { events += params->getString("id") + " "; });
        closeOutside(m_buildBG);
        return true;
    }
    void onShown() override {
        events += "shown ";
        m_list.show(names);
        m_timeLeft.start(m_timeLabel, end, [] { events += "done "; });
    }
    void onUpClick() {
        events += "up ";
        closeSelf();
    }
    Node* getGuideNode(const std::string& name) {
        using W = TestWindow;
        static constexpr GuideNode<W> table[] = {{"levelup", &W::m_upBtn}, {"nowhere", &W::m_missing}};
        return guideNode(*this, table, name);
    }
    std::vector<std::string> names{"A", "B", "C", "D", "E", "F"};
    double end = gameClock::wall() + 10;
    CCSafeObject<Node> m_buildBG, m_listNode, m_barNode, m_editNode;
    CCSafeObject<CCLabelVQ> m_timeLabel;
    CCSafeObject<ControlButton> m_upBtn, m_missing;
    ListOf<TestRow> m_list;
    using LayoutView::ask;
    using LayoutView::askGold;
    using LayoutView::live;
    using LayoutView::play;

private:
    void bindLayout(const Layout& layout) override {
        BIND_MEMBERS(m_buildBG, m_listNode, m_barNode, m_editNode, m_upBtn, m_timeLabel, onUpClick, m_missing);
    }
    Observers m_observers{this};
    Countdown m_timeLeft{this};
};
}

TEST_CASE("a window lives on screen, on the stack, and no longer than its close") {
    Game game;
    events.clear();
    size_t observers = CCSafeNotificationCenter::getInstance()->observerCount();
    CCSafeObject<TestWindow> window = TestWindow::create();
    openPanel(window);
    game.run(2.3);
    CHECK(window->m_timeLabel->getString() == "00:00:08");
    postNotification("test.plain");
    postNotification("test.params", CCSafeObject<Ref>::adopt(new Integer(1)));  // not what it understands
    auto params = CCSafeObject<Dictionary>::adopt(new Dictionary);
    params->set("id", "x7");
    postNotification("test.params", params);
    game.tap({320, 450});
    game.tap({560, 350});
    CHECK(events == "shown plain x7 row0 use B ");

    // Covered by another panel it hears and counts nothing; back again it is right at once.
    events.clear();
    openPanel(PopupBaseView::create());
    postNotification("test.plain");
    game.run(5);
    CHECK(events == "");
    bool answered = false;
    auto answer = window->live([&] { answered = true; });
    answer();
    CHECK(answered);  // replies reach it there too
    window->names = {"Z"};
    PopupViewController::getInstance()->goBackPopupView();
    CHECK(window->m_timeLabel->getString() == "00:00:03");
    CHECK(window->m_list.cellAt(0)->name() == "Z");
    game.run(4);
    CHECK(events == "shown done ");

    // A double tap acts once, and nothing reaches a closed window.
    events.clear();
    ControlButton* button = window->m_upBtn;
    button->sendActionsForControlEvents(ControlEvent::touchUpInside);
    button->sendActionsForControlEvents(ControlEvent::touchUpInside);
    postNotification("test.plain");
    answered = false;
    answer();
    CHECK(events == "up ");
    CHECK(!answered);
    game.run(0.1);
    CHECK(window->getReferenceCount() == 1);
    window = nullptr;
    CHECK(CCSafeNotificationCenter::getInstance()->observerCount() == observers);
}

TEST_CASE("a tap beside a window closes it, a drag doesn't") {
    Game game;
    CCSafeObject<TestWindow> window = TestWindow::create();
    openDialog(window);
    auto& dispatcher = EventDispatcher::getInstance();
    dispatcher.dispatchTouches(TouchPhase::began, {{1, {300, 830}}});
    dispatcher.dispatchTouches(TouchPhase::moved, {{1, {300, 800}}});
    dispatcher.dispatchTouches(TouchPhase::ended, {{1, {300, 800}}});
    game.tap({300, 640});  // on its ground
    CHECK(window->getParent());
    game.tap({300, 830});
    CHECK(!window->getParent());
}

TEST_CASE("timelines of a window tell their end once") {
    Game game;
    CCSafeObject<TestWindow> window = TestWindow::create();
    openDialog(window);
    int ended = 0;
    window->play("FadeOut", [&] { ++ended; });
    game.run(0.15);
    CHECK(ended == 0);
    game.run(1);
    CHECK(ended == 1);
    CHECK(window->m_upBtn->getOpacity() == 0);
    window->play("NoSuch", [&] { ++ended; });
    game.run(0.05);
    CHECK(ended == 2);
    CHECK(window->getGuideNode("levelup") == window->m_upBtn);
    CHECK(window->getGuideNode("nowhere") == nullptr);
}

TEST_CASE("a layout's timeline is chosen by the screen's shape") {
    struct Row {
        Size screen;
        bool useIphone4;
        int shown;
    };
    for (Row row : {Row{{768, 1024}, true, 1},
                    Row{{640, 960}, true, 4},
                    Row{{640, 960}, false, 5},
                    Row{{640, 1136}, true, 5},
                    Row{{800, 960}, true, 5}}) {
        Game game(row.screen);
        CCSafeObject<TestWindow> window = TestWindow::create();
        openDialog(window);
        PopupViewController::setScreenPlanByAnimation(window->timelines(), row.useIphone4);
        game.run(0.2);
        CHECK(window->m_upBtn->getOpacity() == row.shown);
    }
}

TEST_CASE("an answer reaches only a window that is still open, and one that closes counts no more") {
    Game game;
    events.clear();
    CCSafeObject<TestWindow> window = TestWindow::create();
    window->end = gameClock::wall() + 0.3;
    openDialog(window, true);
    auto question = [] { return dynamic_cast<YesNoDialog*>(PopupViewController::getInstance()->getCurrentPopupView()); };
    window->ask("key", [] { events += "yes "; });
    question()->keypressedBtnOk();
    window->askGold("key", 50, [] { events += "too late "; });
    game.run(0.35);
    window->closeSelf();  // it shrinks while its countdown ends
    game.run(0.1);
    question()->keypressedBtnOk();
    CHECK(events == "shown yes ");
}

TEST_CASE("a list of 1,000 holds the rows in sight, and keeps its place on reload and on the stack") {
    Game game;
    CCSafeObject<TestWindow> window = TestWindow::create();
    window->names = numbers(1000);
    openPanel(window);
    auto& list = window->m_list;
    list.scrollTo(500, false);
    game.drag({300, 200}, {300, 250}, 2);
    game.run(1);
    const float place = topOf(list.cellAt(501));
    CHECK(place > 400);
    CHECK(list.table()->getContainer()->getChildrenCount() == 5);

    window->names.resize(900);
    window->names[501] = "changed";
    openPanel(PopupBaseView::create());
    game.run(1);
    PopupViewController::getInstance()->goBackPopupView();
    CHECK(list.cellAt(501)->name() == "changed");
    CHECK(topOf(list.cellAt(501)) == place);
    list.show(window->names, false);
    CHECK(topOf(list.cellAt(0)) == 500);
}

TEST_CASE("lists: grids, and rows that differ, hide or grow with the screen") {
    Game game({640, 1420});  // a quarter higher than 1136
    ListOf<TestRow> grid, rows;
    int tapped = -1;
    grid.make(game.area(), {160, 80}, [&](int i) { tapped = i; }, {.columns = 4, .growsWithScreen = true});
    grid.show(numbers(10));
    CHECK(grid.cellAt(9)->name() == "9");
    CHECK(!grid.cellAt(10));
    game.tap({200, 150});
    CHECK(tapped == 9);  // the last row has two
    tapped = -1;
    game.tap({400, 150});
    CHECK(tapped == -1);

    bool all = false;
    rows.make(
        game.area(), {640, 100}, nullptr, {.growsWithScreen = true, .lengthOf = [&](int i) { return i % 5 == 0 || all ? 80.f : 0.f; }});
    rows.show(numbers(10));
    CHECK(topOf(rows.cellAt(5)) == 300);
    all = true;
    rows.refresh();
    CHECK(!rows.cellAt(5));
    rows.scrollTo(5, false);
    CHECK(topOf(rows.cellAt(5)) == 400);

    grid.table()->setVisible(false);
    rows.make(game.area(), {200, 400}, [&](int i) { tapped = i; }, {.horizontal = true});
    rows.show(numbers(10));
    rows.scrollTo(5, false);
    game.tap({250, 200});
    CHECK(tapped == 6);
}

TEST_CASE("each pull past a list's end asks for more once, whatever became of the last") {
    Game game;
    ListOf<TestRow> list;
    int asked = 0;
    bool answers = false;
    list.make(game.area(), {640, 100}, nullptr, {.more = [&] {
                  ++asked;
                  if (answers) list.show(numbers(10));  // at once, with nothing new
              }});
    list.show(numbers(10));
    auto pull = [&](float by) {
        game.drag({300, 200}, {300, 200 + by}, 0.5);
        game.run(1);
        return std::exchange(asked, 0);
    };
    CHECK(pull(-190) == 0);  // past its start
    list.scrollTo(9, false);
    CHECK(pull(40) == 0);
    CHECK(pull(190) == 1);
    answers = true;
    CHECK(pull(190) == 1);
}

TEST_CASE("a list asks for more when the finger lets go, and not while it waits or after its last page") {
    Game game;
    ListOf<TestRow> list;
    int asked = 0;
    std::shared_ptr<Busy> request;
    list.make(game.area(), {640, 100}, nullptr, {.more = [&] {
                  CHECK(!list.table()->isDragging());
                  ++asked;
                  request = list.waitForRows([] {});
              }});
    list.show(numbers(10));
    list.scrollTo(9, false);
    auto pull = [&] {
        game.drag({300, 200}, {300, 390}, 0.5);
        game.run(1);
        return std::exchange(asked, 0);
    };
    CHECK(pull() == 1);
    CHECK(pull() == 0);
    request = nullptr;
    CHECK(pull() == 1);
    request = nullptr;
    list.setHasMore(false);
    CHECK(pull() == 0);
}

TEST_CASE("a mixed list never fills a cell of another kind, and makes no more than are in sight") {
    struct Gap : TableViewCell {
        static Gap* create() { return createNode<Gap>(); }
        void setData(int* made) { *made += !std::exchange(used, true); }
        bool used = false;
    };
    Game game;
    MixedList list;
    list.make(game.area(), {640, 100});
    int gapsMade = 0;
    for (int i = 0; i < 60; ++i)
        if (i % 3 == 0) list.add<Gap>(50, &gapsMade);
        else list.add<TestRow>(100, std::to_string(i));
    list.show();
    for (int i = 0; i < 55; ++i) {
        list.scrollTo(i, false);
        if (i % 3 == 0) CHECK(list.cellAt<Gap>(i));
        else CHECK(list.cellAt<TestRow>(i)->name() == std::to_string(i));
    }
    CHECK(gapsMade <= 3);
}

TEST_CASE("groups: a tap on a heading opens it and closes the other; a drag or a hidden heading does not") {
    struct Group : QJTotalTmpInfoCell {
        static Group* create() { return createNode<Group>(true); }
        void setOpen(bool is) { open = is; }
        void setData(const std::string&) { m_titleBG->setPositionY(open ? 140 : 0); }
        bool open = false;
    };
    Game game;
    ListOf<Group> list, another;
    list.make(game.area(), {640, 60}, nullptr, {.openLengthOf = [](int) { return 200.f; }});
    another.make(game.area(), {640, 60}, nullptr, {.openLengthOf = [](int) { return 200.f; }});
    another.table()->setPositionY(450);
    for (auto* each : {&list, &another}) each->show(numbers(12));

    game.tap({300, 310});
    CHECK(list.openGroup() == 1);
    CHECK(list.cellAt(1)->open);
    CHECK(topOf(list.cellAt(2)) == 140);
    CHECK(another.openGroup() == -1);
    game.tap({300, 10});  // too low for all it holds
    CHECK(list.openGroup() == 4);
    CHECK(topOf(list.cellAt(4)) == 400);
    game.tap({300, 370});
    CHECK(list.openGroup() == -1);

    list.scrollTo(0, false);
    game.drag({300, 310}, {325, 310}, 0.5);
    game.drag({300, 290}, {300, 330}, 2);
    game.run(1);
    REQUIRE(topOf(list.cellAt(0)) > 415);
    game.tap({300, 410});
    CHECK(list.openGroup() == -1);
}

TEST_CASE("an amount is the same on slider, buttons and field") {
    Game game;
    CCSafeObject<TestWindow> window = TestWindow::create();
    openDialog(window);
    AmountPicker picker;
    std::vector<int> told;
    picker.make({window->m_barNode, window->m_editNode}, [&](int amount) { told.push_back(amount); });
    auto* slider = dynamic_cast<CCSliderBar*>(window->m_barNode->getChildren().front().get());
    auto* field = dynamic_cast<EditBox*>(window->m_editNode->getChildren().front().get());
    REQUIRE(slider);
    REQUIRE(field);
    picker.setRange(1, 5000);
    CHECK(picker.amount() == 1);
    picker.add(-1);
    picker.add(1499);
    CHECK(field->getText() == "1,500");
    CHECK(slider->getValue() == 1500);
    slider->setValue(2499.6f);
    CHECK(picker.amount() == 2500);
    CHECK(field->getText() == "2,500");
    field->openKeyboard();
    field->setText("");
    for (const char* key : {"9", "x", "9", "9", "9"}) field->textInserted(key);
    CHECK(field->getText() == "5,000");
    CHECK(told == std::vector<int>{1, 1500, 2500, 9, 99, 999, 5000});  // before the keyboard has gone
    field->closeKeyboard();

    field->openKeyboard();
    picker.setRange(100, 123456789);  // news that come while he types leave the field to him
    field->textInserted("2");
    CHECK(field->getText() == "2");
    field->closeKeyboard();
    CHECK(field->getText() == "100");
    for (int most : {123456785, 123456789}) {  // a float knows neither
        picker.setRange(100, most);
        game.tap({398, 560});
        CHECK(picker.amount() == most);
    }

    picker.setRange(3, 3);  // nothing to choose
    picker.add(1);
    CHECK(picker.amount() == 3);
    CHECK(slider->getValue() == 3);
}

TEST_CASE("a spinner stops touches until the answer, 15 seconds at most") {
    Game game;
    events.clear();
    CCSafeObject<TestWindow> window = TestWindow::create();
    openDialog(window);
    Busy busy;
    busy.show(window);
    game.tap({320, 600});
    CHECK(events == "shown ");
    CHECK(busy.isShown());
    game.run(15.1);
    CHECK(!busy.isShown());
    busy.show(window);
    busy.hide();
    game.tap({320, 600});
    CHECK(events == "shown done up ");
}

TEST_CASE("a spinner stops touches on its rectangle at once, and shows itself later") {
    Game game;
    CCSafeObject<TestWindow> window = TestWindow::create();
    openDialog(window);
    struct Row {
        int darkness;
        Vec2 tap;
        const char* events;
    };
    for (Row row : {Row{64, {320, 450}, ""}, Row{64, {320, 250}, "row2 "}, Row{-1, {320, 450}, "row0 "}}) {
        events.clear();
        WaitInterface* spinner = WaitInterface::show(window, {320, 450}, {200, 100}, row.darkness, 1);
        game.tap(row.tap);
        CHECK(events == row.events);
        Node* wheel = spinner->getChildren().back();
        CHECK(!wheel->isVisible());
        game.run(1);
        CHECK(wheel->isVisible());
        spinner->remove();
    }
    CHECK(!WaitInterface::show(nullptr, {}, {}, 0, 0));
}

TEST_CASE("a text scrolls only when it is too high") {
    Game game;
    auto* area = Node::create();
    area->setContentSize({300, 100});
    game.scene->addChild(area);
    CCSafeObject<CCLabelVQ> label = CCLabelVQ::create("Short", 24);
    CHECK(!scrollText(area, label));
    CHECK(label->boundingBox().getMaxY() == doctest::Approx(100));
    std::string text;
    for (int i = 0; i < 80; ++i) text += "many words ";
    label->setString(text);
    ScrollView* view = scrollText(area, label);
    REQUIRE(view);
    CHECK(label->convertToWorldSpace({0, label->getContentSize().height}).y == doctest::Approx(100));
    label->setString("Short again");
    CHECK(!scrollText(area, label));
    CHECK(area->getChildrenCount() == 1);
}

TEST_CASE("an item's toast goes at the next tap, and keeps that tap") {
    Game game;
    events.clear();
    CCSafeObject<TestWindow> window = TestWindow::create();
    openDialog(window);
    ToastView* toast = ToastView::create("200300", window->m_upBtn);
    game.scene->addChild(toast, 2000);
    game.tap({320, 600});
    CHECK(events == "shown ");
    game.tap({320, 600});
    CHECK(events == "shown up ");
}

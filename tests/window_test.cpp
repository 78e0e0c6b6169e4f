#include "test.h"
#include "Ext/GUI/Bars.h"
#include "Ext/GUI/PopupViewController.h"
#include "Ext/GUI/ToastView.h"
#include "Ext/GUI/WindowKit.h"
#include "Ext/GUI/uiHooks.h"
#include "engine/host/files.h"
#include "engine/ui/edit_box.h"
#include "stage.h"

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
)";
constexpr const char* rowText = R"(0 node - 0 0 640 100 0 0
1 label m_nameLabel 320 50 0 0 0.5 0.5
1 button m_useBtn 560 50 80 60 0.5 0.5 >onUseClick
)";

// Its layouts in a folder of their own.
struct Game : Stage {
    UiHooks before = uiHooks();
    std::string packaged = FileUtils::getInstance().getPackagedPath(), folder = BUILD_DIR "/window_test/";
    Game() {
        FileUtils::makeFolder(folder + "ccbi");
        FileUtils::write(folder + "ccbi/TestWindow.ccbi", std::string_view(windowText));
        FileUtils::write(folder + "ccbi/TestRow.ccbi", std::string_view(rowText));
        FileUtils::getInstance().setRoots(folder, FileUtils::getInstance().getWritablePath());
        uiHooks().worldTime = gameClock::wall;
    }
    ~Game() {
        PopupViewController::getInstance()->forceClearAll(false);
        uiHooks() = before;
        FileUtils::getInstance().setRoots(packaged, FileUtils::getInstance().getWritablePath());
    }
};

std::string events;

class TestRow : public TableViewCell, public LayoutView {
public:
    static TestRow* create() { return make<TestRow>(); }
    bool init() override { return load("TestRow"); }
    void setData(const std::string& name) { m_nameLabel->setString(name); }
    void onUseClick() { events += "use " + m_nameLabel->getString() + " "; }
    std::string name() const { return m_nameLabel->getString(); }

private:
    void bindLayout(const Layout& layout) override {
        using W = TestRow;
        static constexpr Binding<W> table[] = {{"m_nameLabel", &W::m_nameLabel}, {"onUseClick", &W::onUseClick}};
        layout.bind(*this, table);
    }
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
    using LayoutView::live;
    using LayoutView::play;

private:
    void bindLayout(const Layout& layout) override {
        using W = TestWindow;
        static constexpr Binding<W> table[] = {
            {"m_buildBG", &W::m_buildBG}, {"m_listNode", &W::m_listNode},   {"m_barNode", &W::m_barNode}, {"m_editNode", &W::m_editNode},
            {"m_upBtn", &W::m_upBtn},     {"m_timeLabel", &W::m_timeLabel}, {"onUpClick", &W::onUpClick}, {"m_missing", &W::m_missing},
        };
        layout.bind(*this, table);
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

TEST_CASE("lists: grids, folded rows, more at the end") {
    Game game;
    auto* area = Node::create();
    area->setContentSize({640, 400});
    game.scene->addChild(area);
    ListOf<TestRow> grid, folded;
    std::vector<std::string> names;
    for (int i = 0; i < 10; ++i) names.push_back(std::to_string(i));
    int tapped = -1;
    grid.make(area, {160, 100}, [&](int i) { tapped = i; }, {.columns = 4});
    grid.show(names);
    game.tap({200, 150});
    CHECK(tapped == 9);  // the last row has two
    tapped = -1;
    game.tap({400, 150});
    CHECK(tapped == -1);

    int pages = 0;
    bool open = false;
    auto lengthOf = [&](int i) { return i % 5 == 0 || open ? 100.f : 0.f; };
    folded.make(area, {640, 100}, nullptr, {.lengthOf = lengthOf, .more = [&] { ++pages; }});
    folded.show(names);
    CHECK(folded.cellAt(5)->convertToWorldSpace({}).y == 200);
    open = true;
    folded.refresh();
    CHECK(!folded.cellAt(5));
    folded.scrollTo(5, false);
    CHECK(folded.cellAt(5)->convertToWorldSpace({}).y == 300);
    folded.scrollTo(9, false);
    auto& dispatcher = EventDispatcher::getInstance();
    dispatcher.dispatchTouches(TouchPhase::began, {{1, {300, 50}}});
    for (float y = 50; y < 390; y += 20) dispatcher.dispatchTouches(TouchPhase::moved, {{1, {300, y}}});
    CHECK(pages == 1);
    dispatcher.dispatchTouches(TouchPhase::ended, {{1, {300, 390}}});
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
    CHECK(field->getText() == "9,999");
    field->closeKeyboard();
    CHECK(picker.amount() == 5000);
    CHECK(told == std::vector<int>{1, 1500, 2500, 5000});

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

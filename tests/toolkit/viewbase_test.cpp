// What all views stand on: the holder, the node that hears touches, and the way to layouts.
#include "Ext/GUI/CCBLoadFile.h"
#include "Ext/GUI/CCLabelVQ.h"
#include "Ext/GUI/CCVQTouchNode.h"
#include "Ext/GUI/PopupViewController.h"
#include "Ext/GUI/uiHooks.h"
#include "Ext/javaMethods.h"
#include "engine/host/files.h"
#include "engine/ui/control_button.h"
#include "records/GlobalData.h"
#include "tests/stage.h"
#include "tests/test.h"

namespace {
// The hooks are global, and tests fill them with lambdas that refer to their own locals. Putting
// the old ones back keeps later tests from calling into variables that are gone.
struct Hooks : Stage {
    UiHooks before = uiHooks();
    ~Hooks() { uiHooks() = before; }
};

// Writes one letter for each phase it hears, so that a whole gesture can be compared as a string.
// Returning true claims the touch; without that no move or end would follow.
struct Ear : CCVQTouchNode {
    std::string heard;
    bool onTouchBegan(Touch*, Event*) override {
        heard += "b";
        return true;
    }
    void onTouchMoved(Touch*, Event*) override { heard += "m"; }
    void onTouchEnded(Touch*, Event*) override { heard += "e"; }
};

template <class T> T* listening(Stage& stage) {
    T* node = createNode<T>();
    node->setTouchEnabled(true);
    node->setTouchEnabled(true);  // still one listener
    stage.scene->addChild(node);
    return node;
}
}

TEST_CASE("a holder keeps what it is given, even when only its old object held that") {
    auto holder = CCSafeObject<Node>::adopt(new Node);
    const WeakObject<Node> parent = holder.get();
    // Assigns the holder its own object while it has the only reference. The new pointer must be
    // retained before the old one is released, or the object would die in between.
    holder = holder.get();
    REQUIRE(parent);
    {
        const std::map<int, CCSafeObject<Node>> copies{{1, holder}, {2, nullptr}};
        // One reference is the holder's and one the map's; the temporary copies in the braces are
        // gone by now.
        CHECK(holder->getReferenceCount() == 2);
    }
    holder->addChild(CCSafeObject<Node>::adopt(new Node));
    const WeakObject<Node> child = holder->getChildren()[0].get();
    // The child is kept only by its parent, and the parent only by the holder. Releasing the
    // parent first would destroy the child before it could be retained.
    holder = holder->getChildren()[0];
    CHECK_FALSE(parent);
    REQUIRE(child);
    holder = nullptr;
    CHECK_FALSE(child);
}

TEST_CASE("a touch node tells a click from a drag, and hears no moves in the tutorial") {
    struct Row {
        bool click, tutorial;
        Vec2 way;
        const char* heard;
    };
    // The limit is 20 on each axis, not a distance: {20, -20} is about 28 away and still ends as a
    // click, while 20.5 along one axis loses its end. With click off, even 200 away is heard to
    // the end.
    const Row rows[] = {{true, false, {20, -20}, "bme"},
                        {true, false, {20.5f, 0}, "bm"},
                        {true, false, {0, -20.5f}, "bm"},
                        {false, false, {200, 0}, "bme"},
                        {false, true, {200, 0}, "be"}};
    for (const Row& row : rows) {
        // Made anew for each row, so the hook that refers to the row is gone before the next one
        // starts.
        Hooks stage;
        uiHooks().isInTutorial = [&] { return row.tutorial; };
        Ear* ear = listening<Ear>(stage);
        ear->setTouchClick(row.click);
        stage.drag({100, 100}, Vec2(100, 100) + row.way, Stage::kFrame);
        CHECK(ear->heard == row.heard);
    }
}

TEST_CASE("a touch node keeps its touches from those behind it unless told otherwise; the recorder notes them all") {
    CCSafeObject<TouchSprite> recorder = TouchSprite::create();  // before there is a scene
    Stage stage;
    // The declarations run from left to right, so front is added to the scene last and gets
    // touches first.
    Ear *behind = listening<Ear>(stage), *front = listening<Ear>(stage);
    stage.tap({100, 200});
    CHECK(front->heard + "|" + behind->heard == "be|");
    // The recorder sees the position even though front has swallowed the touch.
    CHECK(recorder->touchPoint == Vec2(100, 200));
    recorder = nullptr;  // its listener goes with it
    front->setSwallowsTouches(false);
    stage.tap({100, 200});
    CHECK(front->heard + "|" + behind->heard == "bebe|be");
}

TEST_CASE("a tap where something has just come up reaches nobody, and another finger goes on") {
    Stage stage;
    popups().setTouchPos({100, 100});
    popups().waitForPause();
    Ear* ear = listening<Ear>(stage);
    stage.finger(TouchPhase::began, {400, 400}, 2);
    stage.tap({100, 100});
    // One b from each touch, but no e for the tap at the position given to setTouchPos: without
    // its end it can't act as a tap. The finger at {400, 400} is unaffected and gets its e below.
    CHECK(ear->heard == "bb");
    stage.finger(TouchPhase::ended, {400, 400}, 2);
    CHECK(ear->heard == "bbe");
}

TEST_CASE("a script's node hands touches and released keys to its script") {
    Hooks stage;
    std::string heard;
    uiHooks().scriptTouch = [&](auto*, int phase, auto*, auto*) { heard += std::to_string(phase); };
    uiHooks().scriptKey = [&](auto*, int) { heard += "k"; };
    auto* node = listening<CCVQTouchNode>(stage);
    node->setLua(true);
    node->setKeyboardEnabled(true);
    stage.drag({100, 100}, {200, 100}, Stage::kFrame);
    stage.finger(TouchPhase::began, {100, 100});
    EventDispatcher::getInstance().cancelTouches();
    for (bool down : {true, false}) EventDispatcher::getInstance().dispatchKey(KeyCode::back, down);
    // The drag gives 0, 1 and 2 for began, moved and ended; the second touch begins with 0 and is
    // cancelled with 3. The key adds a single k although it is both pressed and released, so the
    // press isn't passed on.
    CHECK(heard == "01203k");
}

TEST_CASE("a tablet gets its own layout and timeline where there is one") {
    Hooks stage;
    FileUtils& files = FileUtils::getInstance();
    const std::string packaged = files.getPackagedPath(), folder = BUILD_DIR "/viewbase-test/";
    for (const char* place : {"ccbi", "dresource/ccbi"}) files.makeFolder(folder + place);
    // Each layout's label shows the layout's own path, and each has both timelines. Reading label
    // and timeline back therefore tells which file was taken and which timeline runs. One has no
    // _hdpad version on purpose.
    for (std::string name : {"ccbi/Both", "ccbi/Both_hdpad", "ccbi/One", "dresource/ccbi/One"})
        files.write(folder + name + ".ccbi",
                    "0 node - 0 0 100 100 0 0\n1 label m_a 0 0 0 0 0 0 \"" + name + "\"\ntimeline ipad 1\ntimeline iphone 1\n");
    files.setRoots(folder, files.getWritablePath());

    JavaBridge::getInstance().provide(java::helper::getDPI.className, "getDPI", [](auto&) { return JavaValue(100); });  // ten inches
    auto loaded = [](CCAniNode* owner) {
        return dynamic_cast<CCLabelVQ*>(owner->findByName("m_a"))->getString() + " " +
               owner->getAnimationManager()->getRunningSequenceName();
    };
    struct Row {
        bool tablet;
        const char *name, *folder, *loaded;
    };
    // Without a layout of its own a tablet falls back to the plain file, yet still plays the ipad
    // timeline. An extension in the name makes no difference, and a folder goes in front of ccbi.
    const Row rows[] = {{false, "Both", "", "ccbi/Both iphone"},
                        {true, "Both", "", "ccbi/Both_hdpad ipad"},
                        {true, "Both.ccbi", "", "ccbi/Both_hdpad ipad"},
                        {true, "One", "", "ccbi/One ipad"},
                        {true, "One", "dresource/", "dresource/ccbi/One ipad"}};
    for (const Row& row : rows) {
        GlobalData::shared()->functionOn5K11 = row.tablet;
        CCAniNode* owner = CCAniNode::create();
        AnimationManager* told = nullptr;
        CCBLoadFile(row.name, owner, owner, true, row.folder, [&](AnimationManager* timelines) { told = timelines; });
        CHECK(loaded(owner) == row.loaded);
        CHECK(told == owner->getAnimationManager());
    }

    // The tablet setting from the last row still holds. Loading for the full screen stretches the
    // 100 x 100 root to the window and takes the plain layout, even though Both_hdpad exists.
    CCAniNode* owner = CCAniNode::create();
    CHECK(CCBLoadFileFullScreen("Both", owner, owner)->getContentSize() == Size(640, 852));
    CHECK(owner->getContentSize() == Size(640, 852));
    CHECK(loaded(owner) == "ccbi/Both ipad");
    // The roots go back before the folder they point to is deleted.
    files.setRoots(packaged, files.getWritablePath());
    files.remove(folder);
    GlobalData::shared()->functionOn5K11 = 0;
}

TEST_CASE("a button's title shrinks to fit, and grows to 26 at most") {
    Stage stage;
    const Layout layout =
        Layout::build(LayoutFile::parse("0 node - 0 0 640 100 0 0\n1 button m_go 100 50 200 60 0.5 0.5 font=20\n", "x", "en"), "x");
    auto* button = dynamic_cast<ControlButton*>(layout.find("m_go"));
    stage.scene->addChild(layout.root());
    auto sizeOf = [&](const char* title, float share, bool byScaleOnly) {
        setButtonTitle(button, title, share, share, byScaleOnly);
        // Switches between enabled and disabled on each call, so the title has to survive a change
        // of state. It is set once and must be there for the disabled state too.
        button->setEnabled(!button->isEnabled());
        stage.run(Stage::kFrame);
        CHECK(button->getTitleForState(ControlState::disabled) == title);
        return dynamic_cast<Label*>(button->getTitleLabelForState(ControlState::normal))->getFontSize();
    };
    CHECK(sizeOf("Go", 1, false) == 26);
    // Here the size is simply the share of the largest: 26 x 0.5 = 13.
    CHECK(sizeOf("Go", 0.5f, true) == 13);
    const char* words = "Send all troops home";
    // Measured at the size the button chose, the words must nearly fill their share of the width,
    // 200 x 0.8 = 160. The tolerance admits roughly 149 to 161.
    CHECK(Label::measure(words, "Helvetica_border.fnt", sizeOf(words, 0.8f, false)).width == doctest::Approx(155).epsilon(0.04));
}

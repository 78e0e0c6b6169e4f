#include "tests/test.h"
#include "tests/stage.h"
#include "Ext/CCLoadSprite.h"
#include "Ext/CCSafeNotificationCenter.h"
#include "Ext/GUI/PopupViewController.h"
#include "Ext/GUI/uiHooks.h"
#include "engine/scene/actions.h"
#include <fmt/ranges.h>

namespace {
// Notes the posts of a name.
struct Heard : Ref {
    std::vector<std::string> names;
    explicit Heard(std::initializer_list<const char*> which) {
        for (std::string name : which)
            CCSafeNotificationCenter::getInstance()->add(this, [this, name](Ref*) { names.push_back(name); }, name);
    }
    int count(const std::string& name) { return int(std::count(names.begin(), names.end(), name)); }
};

struct Window : PopupBaseView {
    int ticks = 0;
    bool first = false;
    std::function<void()> exits;
    static Window* create(const char* name, Size size = {640, 852}) {
        auto* window = autoreleased(new Window());
        window->setName(name);
        window->init();
        window->setContentSize(size);
        window->schedule([window](float) { ++window->ticks; }, "tick", 0.1f);
        return window;
    }
    bool goesFirst() const override { return first; }
    void onExit() override {
        PopupBaseView::onExit();
        if (auto once = std::exchange(exits, nullptr)) once();
    }
};
PopupViewController* stack() { return PopupViewController::getInstance(); }
std::string top() { return stack()->getCurrentPopupView() ? stack()->getCurrentPopupView()->getName() : ""; }

struct Screen : Stage {
    using Stage::Stage;
    UiHooks hooks = uiHooks();
    ~Screen() {
        stack()->forceClearAll(false);
        uiHooks() = hooks;
    }
};
}

TEST_CASE("panels return with their state, then the scene") {
    Stage stage;
    auto heard = CCSafeObject<Heard>::adopt(new Heard({"msg_main_scence_goback", "scene_changed"}));
    CCSafeObject<Window> first = Window::create("first");
    stack()->addPopupInView(first);
    stage.run(0.5);
    stack()->addPopupInView(Window::create("second"));
    stage.run(0.5);
    CHECK(first->ticks == 5);
    CHECK(stack()->getGoBackViewCount() == 1);
    stack()->goBackPopupView();
    CHECK(stack()->getCurrentPopupView() == first);
    stage.run(0.5);
    CHECK(first->ticks == 10);
    CHECK(heard->count("msg_main_scence_goback") == 0);
    stack()->goBackPopupView();
    stage.run(0.1);
    CHECK(stack()->getCurrentPopupView() == nullptr);
    CHECK(heard->count("msg_main_scence_goback") == 1);
    CHECK(first->getReferenceCount() == 1);
}

TEST_CASE("a dialog grows from the last touch, darkens, and shrinks back") {
    Stage stage;
    stack();
    stage.tap({100, 200});
    CCSafeObject<Window> dialog = Window::create("dialog");
    stack()->addPopupView(dialog, true);
    CHECK(dialog->getPosition() == Vec2(100, 200));
    stage.run(0.125);
    CHECK(dialog->getScale() > 0.3f);
    CHECK(dialog->getScale() < 1);
    CHECK(dialog->getModelLayer()->getOpacity() == 0);
    CHECK(!dialog->isAniComplete());
    stage.run(0.05);
    CHECK(dialog->isAniComplete());
    CHECK(dialog->getPosition() == Vec2(320, 426));
    CHECK(dialog->getScale() == 1);
    CHECK(dialog->getModelLayer()->getOpacity() == 175);
    stage.tap({500, 700});
    dialog->closeSelf();
    stage.run(0.125);
    CHECK(dialog->getParent());
    CHECK(dialog->getScale() < 0.3f);
    stage.run(0.05);
    CHECK(!dialog->getParent());
    CHECK(dialog->getPosition().distance({100, 200}) < 1);
}

TEST_CASE("a slide that the scene change cuts short blocks nothing") {
    Screen screen;
    for (bool sceneChange : {true, false})
        for (bool goingBack : {true, false}) {
            INFO("scene change ", sceneChange, ", going back ", goingBack);
            const WeakObject<Window> below = Window::create("below"), sliding = Window::create("sliding");
            stack()->addPopupInView(below.get());
            stack()->addPopupInViewWithAnim(sliding.get());
            if (goingBack) screen.run(0.4), stack()->goBackPopupView();
            screen.run(0.1);
            REQUIRE(stack()->isAnimating());
            if (sceneChange) stack()->forceClearAll(false);
            else stack()->removeAllPopupView();
            screen.run(0.05);
            CHECK(!below);
            CHECK(!sliding);

            stack()->addPopupInView(Window::create("first"));
            CHECK(stack()->addPopupInViewWithAnim(Window::create("second")) > 0);
            CHECK(stack()->getCurrentPopupView()->getPositionX() == 640);
            screen.run(0.4);
            CHECK(stack()->getCurrentPopupView()->getPositionX() == 0);
            stack()->goBackPopupView();
            screen.run(0.3);
            CHECK(top() == "first");
            stack()->goBackPopupView();
            CHECK(screen.scene->getChildrenCount() == 0);
        }
}

TEST_CASE("what happens during a slide is put right at its end") {
    Screen stage;
    stack()->addPopupInView(Window::create("below"));
    CCSafeObject<Window> sliding = Window::create("sliding");
    stack()->addPopupInViewWithAnim(sliding);
    sliding->closeSelf();
    CHECK(stack()->getCurrentPopupView() == sliding);
    stage.run(0.4);
    CHECK(!sliding->getParent());
    CHECK(top() == "below");
    CHECK(stack()->getCurrentPopupView()->getPositionX() == 0);  // it had given way to the left

    // A reply's dialog stays the topmost, though the panel below it arrives later.
    stack()->addPopupInViewWithAnim(Window::create("sliding"));
    stage.run(0.4);
    stack()->goBackPopupView();
    stack()->addPopupView(Window::create("dialog"));
    stage.run(0.3);
    CHECK(top() == "dialog");
    stack()->removeLastPopupView();
    CHECK(top() == "below");
}

TEST_CASE("a panel that closes itself gives way to the one that it had covered, once its own question is gone") {
    Screen screen;
    stack()->addPopupInView(Window::create("below"));
    CCSafeObject<Window> panel = Window::create("panel"), question = Window::create("question");
    stack()->addPopupInView(panel);
    stack()->addPopupView(question);
    panel->closeSelf();
    CHECK(top() == "question");
    question->closeSelf();
    CHECK(top() == "below");
    CHECK(stack()->getCurrentPopupView()->getParent());
    stack()->getCurrentPopupView()->closeSelf();
    CHECK(top() == "");
}

TEST_CASE("no view is refused, and one that is open or stacked is there once") {
    Screen screen;
    CHECK(stack()->addPopupView(nullptr) == -1);
    CHECK(stack()->addPopupInView(nullptr) == -1);
    CHECK(stack()->addPopupInViewWithAnim(nullptr) == -1);
    CHECK(!stack()->pushPop(nullptr));
    stack()->removePopupView(nullptr);
    CHECK(stack()->goBackPopupView() == -1);

    Window *panel = Window::create("panel"), *dialog = Window::create("dialog");
    const int panelId = stack()->addPopupInView(panel), dialogId = stack()->addPopupView(dialog);
    CHECK(stack()->addPopupInView(panel) == panelId);
    CHECK(stack()->addPopupInViewWithAnim(panel) == panelId);
    CHECK(stack()->addPopupView(dialog) == dialogId);
    CHECK(stack()->getCurrViewCount() == 2);
    CHECK(stack()->getGoBackViewCount() == 0);

    stack()->addPopupInView(Window::create("other"));
    stack()->addPopupInView(panel);
    CHECK(stack()->getGoBackViewCount() == 1);
}

TEST_CASE("going back from a dialog leaves the panel below it where it is") {
    Screen screen;
    for (const char* name : {"stacked", "open"}) stack()->addPopupInView(Window::create(name));
    stack()->addPopupView(Window::create("dialog"));
    for (const char* next : {"open", "stacked", ""}) {
        stack()->goBackPopupView();
        CHECK(top() == next);
    }
}

TEST_CASE("a panel that closes on the stack gives up its request, lasts the frame and is freed") {
    Screen screen;
    auto heard = CCSafeObject<Heard>::adopt(new Heard({"msg_popup_close_event"}));
    const WeakObject<Window> stacked = Window::create("stacked");
    int cancelled = 0;
    stacked->setPendingRequest([&] { ++cancelled; });
    stacked->runAction(RepeatForever::create(DelayTime::create(1)));
    stack()->addPopupInView(stacked.get());
    stack()->addPopupInView(Window::create("open"));
    screen.run(0.1);
    stacked->closeSelf();
    CHECK(stacked);
    CHECK(cancelled == 1);
    screen.run(0.05);
    CHECK(!stacked);
    CHECK(heard->count("msg_popup_close_event") == 1);
    CHECK(top() == "open");
    CHECK(stack()->getGoBackViewCount() == 0);
}

TEST_CASE("closing all: windows may close and open others as they leave") {
    Screen screen;
    auto heard = CCSafeObject<Heard>::adopt(
        new Heard({"popup_view_out", "scene_changed", "msg_main_scence_remove_tmpbuild", "msg_main_scence_goback"}));
    for (bool forced : {false, true}) {
        Window *first = Window::create("first"), *second = Window::create("second");
        first->exits = [second] {
            stack()->addPopupView(Window::create("farewell"));
            second->closeSelf();
        };
        for (Window* window : {first, second, Window::create("third")}) stack()->addPopupView(window);
        forced ? stack()->forceClearAll(false) : stack()->removeAllPopupView();
        CHECK(screen.scene->getChildrenCount() == 1);
        CHECK(top() == "farewell");
        heard->names.clear();
        forced ? stack()->forceClearAll(false) : stack()->removeAllPopupView();
        stack()->removeAllPopupView();  // with nothing open it tells nothing
        CHECK(fmt::format("{}", fmt::join(heard->names, " ")) ==
              (forced ? "" : "popup_view_out scene_changed msg_main_scence_remove_tmpbuild msg_main_scence_goback"));
    }
}

TEST_CASE("the dark layer covers a tall screen, behind windows of any size") {
    Screen screen({640, 1385});
    for (bool panel : {true, false})
        for (Size size : {Size(640, 852), Size(640, 1385), Size(500, 300)}) {
            Window* window = Window::create("window", size);
            panel ? stack()->addPopupInView(window) : stack()->addPopupView(window);
            Node* dark = window->getModelLayer();
            CHECK(dark->convertToWorldSpace({}) == Vec2(0, 0));
            CHECK(dark->convertToWorldSpace(Vec2(dark->getContentSize())) == Vec2(640, 1385));
        }
}

TEST_CASE("a system mail leads back to the phone's mail list, where that is in use") {
    Screen screen;
    auto heard = CCSafeObject<Heard>::adopt(new Heard({"popup_view_out"}));
    for (bool phoneList : {true, false}) {
        int returns = 0;
        uiHooks().newMailList = [=] { return phoneList; };
        uiHooks().goBackToMailList = [&] { ++returns; };
        Window* mail = Window::create("mail");
        mail->setIsSystemMail(true);
        stack()->addPopupInView(mail);
        stack()->goBackPopupView();
        screen.run(0.1);
        CHECK(returns == phoneList);
        CHECK(heard->count("popup_view_out") == !phoneList);
        CHECK(screen.scene->getChildrenCount() == 0);
    }
}

TEST_CASE("a modal layer stops touches while it is seen, everywhere or on itself") {
    Screen screen;
    int below = 0;
    auto* ground = CCModelLayerColor::create();
    ground->setTouchFunction([&](Touch*) { ++below; });
    Node* parent = Node::create();
    auto* modal = CCModelLayer::create();
    modal->setContentSize({100, 100});
    parent->addChild(modal);
    for (Node* node : std::initializer_list<Node*>{ground, parent}) screen.scene->addChild(node);
    struct Row {
        bool seen, restrained;
        Vec2 point;
        int passes;
    };
    for (Row row :
         {Row{true, false, {300, 300}, 0}, Row{true, true, {300, 300}, 1}, Row{true, true, {50, 50}, 0}, Row{false, false, {50, 50}, 1}}) {
        parent->setVisible(row.seen);
        modal->setRestraintTouchInside(row.restrained);
        modal->setTouchPriority(modal->getTouchPriority() + 100);  // changes no order
        below = 0;
        screen.tap(row.point);
        CHECK(below == row.passes);
    }
}

TEST_CASE("waiting windows come one by one when nothing else is open") {
    Stage stage;
    CCSafeObject<Window> first = Window::create("first"), second = Window::create("second"), third = Window::create("third");
    CHECK(stack()->pushPop(first));
    stack()->addPopupView(first);
    CHECK(!stack()->pushPop(second));
    CHECK(!stack()->pushPop(third));
    first->closeSelf();
    CHECK(stack()->getCurrentPopupView() == second);
    second->closeSelf();
    CHECK(stack()->getCurrentPopupView() == third);
    third->closeSelf();
    CHECK(stack()->getCurrentPopupView() == nullptr);

    // Held back, none comes; then the level-up first, but not over a window that the way back has just opened.
    Window* levelUp = Window::create("level up");
    levelUp->first = true;
    stack()->setPushPopEnabled(false);
    for (Window* window : {Window::create("older"), levelUp}) CHECK(!stack()->pushPop(window));
    stack()->showPushPop();
    CHECK(top() == "");
    stack()->setPushPopEnabled(true);
    auto opener = CCSafeObject<Ref>::adopt(new Ref);
    CCSafeNotificationCenter::getInstance()->add(
        opener, [](Ref*) { stack()->addPopupView(Window::create("observer's")); }, "msg_main_scence_goback");
    stack()->addPopupView(Window::create("any"));
    stack()->removeLastPopupView();
    CHECK(top() == "observer's");
    opener = nullptr;
    for (const char* next : {"level up", "older", ""}) {
        stack()->removeLastPopupView();
        CHECK(top() == next);
    }
}

TEST_CASE("an observer closes another's window, and both hear the post") {
    struct Owner : Ref {
        CCSafeObject<Owner> other;
        int* calls;
        void onPost(Ref*) {
            ++*calls;
            other = nullptr;
        }
    };
    int calls = 0;
    auto first = CCSafeObject<Owner>::adopt(new Owner);
    first->other = CCSafeObject<Owner>::adopt(new Owner);
    first->calls = first->other->calls = &calls;
    auto* center = CCSafeNotificationCenter::getInstance();
    center->addObserver(first.get(), &Owner::onPost, "close");
    center->addObserver(first->other.get(), &Owner::onPost, "close");
    size_t known = center->observerCount();
    postNotification("close");
    CHECK(calls == 2);
    CHECK(center->observerCount() == known - 1);  // the dead one is forgotten
    postNotification("close");
    CHECK(calls == 3);
}

TEST_CASE("observers of a name come in the order of their multimap") {
    contiguous_hash<chash_map_config_t<std::string, int, false>> map;
    for (int i = 1; i <= 3; ++i) map.insert({"A", i});
    auto [entry, end] = map.equal_range("A");
    std::vector<int> order;
    for (; !(entry == end); ++entry) order.push_back(entry->second);
    CHECK(order == std::vector<int>{1, 3, 2});

    ordered_hash<std::string, int> unique;
    for (const char* key : {"A", "B", "C"}) unique[key] = 1;
    unique.erase("B");
    unique["D"] = 1;
    std::string walked;
    for (auto& [key, value] : unique) walked += key;
    CHECK(walked == "ADC");
    std::vector<uint32_t> buckets;
    for (int i = 0; i < 90; ++i) {
        unique[std::to_string(i)] = i;
        if (buckets.empty() || buckets.back() != unique.bucket_count()) buckets.push_back(unique.bucket_count());
    }
    CHECK(buckets == std::vector<uint32_t>{7, 17, 37, 89, 197});
}

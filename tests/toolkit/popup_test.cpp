/*
 * Checks how the shared controller behind popups() opens, stacks, slides, queues and closes
 * windows, and which notifications go out on the way. Panels replace one another and wait on a
 * stack for the way back, dialogs lie on top, and pushPop keeps windows until nothing else is
 * open. The controller outlives a single test, so it must be left empty; Screen sees to that at
 * its end. The last two tests look at the notification center and at the hash containers behind
 * the order of its observers.
 */
#include "Ext/CCLoadSprite.h"
#include "Ext/CCSafeNotificationCenter.h"
#include "Ext/GUI/PopupViewController.h"
#include "Ext/GUI/uiHooks.h"
#include "engine/scene/actions.h"
#include "tests/stage.h"
#include "tests/test.h"
#include <fmt/ranges.h>

namespace {
// Notes the posts of a name.
struct Heard : Ref {
    // All names go into one list in the order of their posts, so a test can check the sequence as
    // well as the counts.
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
        // Emptied before it is called, so that it runs once even if it makes the controller touch
        // this window again, or if the window leaves the stage a second time.
        if (auto once = std::exchange(exits, nullptr)) once();
    }
};
// Gives an empty string when no window is open, which the tests use as the end of a walk back.
std::string top() { return popups().getCurrentPopupView() ? popups().getCurrentPopupView()->getName() : ""; }

struct Screen : Stage {
    using Stage::Stage;
    UiHooks hooks = uiHooks();
    // Runs before the Stage is taken down, so the windows still leave a living scene. The hooks
    // are put back last, as a test may have replaced them with lambdas that refer to its own
    // variables.
    ~Screen() {
        popups().forceClearAll(false);
        uiHooks() = hooks;
    }
};
}

TEST_CASE("panels return with their state, then the scene") {
    Stage stage;
    auto heard = CCSafeObject<Heard>::adopt(new Heard({"msg_main_scence_goback", "scene_changed"}));
    CCSafeObject<Window> first = Window::create("first");
    popups().addPopupInView(first);
    stage.run(0.5);
    // The first panel leaves the stage for the stack. Its ticks stop at 5 while the second is open
    // and go on to 10 after the return, so its schedule was kept and not started anew.
    popups().addPopupInView(Window::create("second"));
    stage.run(0.5);
    CHECK(first->ticks == 5);
    CHECK(popups().getGoBackViewCount() == 1);
    popups().goBackPopupView();
    CHECK(popups().getCurrentPopupView() == first);
    stage.run(0.5);
    CHECK(first->ticks == 10);
    // Going back from one panel to another is no return to the scene; the message is due only when
    // the last panel has gone.
    CHECK(heard->count("msg_main_scence_goback") == 0);
    popups().goBackPopupView();
    stage.run(0.1);
    CHECK(popups().getCurrentPopupView() == nullptr);
    CHECK(heard->count("msg_main_scence_goback") == 1);
    // Only the test's own reference is left, so neither the controller nor the scene still holds
    // the panel.
    CHECK(first->getReferenceCount() == 1);
}

TEST_CASE("a dialog grows from the last touch, darkens, and shrinks back") {
    Stage stage;
    // Called for its effect alone: the controller has to exist before the tap whose place it must
    // remember.
    popups();
    stage.tap({100, 200});
    CCSafeObject<Window> dialog = Window::create("dialog");
    popups().addPopupView(dialog, true);
    CHECK(dialog->getPosition() == Vec2(100, 200));
    stage.run(0.125);
    CHECK(dialog->getScale() > 0.3f);
    CHECK(dialog->getScale() < 1);
    // The layer stays clear until the growing is done, and only then darkens to 175.
    CHECK(dialog->getModelLayer()->getOpacity() == 0);
    CHECK(!dialog->isAniComplete());
    stage.run(0.05);
    CHECK(dialog->isAniComplete());
    // At rest the window stands in the middle of the 640 by 852 screen.
    CHECK(dialog->getPosition() == Vec2(320, 426));
    CHECK(dialog->getScale() == 1);
    CHECK(dialog->getModelLayer()->getOpacity() == 175);
    // A touch elsewhere while the dialog is open must not change where it goes: it still shrinks
    // to (100, 200), the place it grew from.
    stage.tap({500, 700});
    dialog->closeSelf();
    stage.run(0.125);
    // Closing is not immediate. The dialog stays on the stage until it has shrunk, so its parent
    // is gone only after the next step.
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
            // Weak references, so the test itself keeps neither window alive and can see that both
            // are freed after the cut.
            const WeakObject<Window> below = Window::create("below"), sliding = Window::create("sliding");
            popups().addPopupInView(below.get());
            popups().addPopupInViewWithAnim(sliding.get());
            if (goingBack) {
                // Lets the slide in finish first; the slide that is then cut short is the one
                // back.
                screen.run(0.4);
                popups().goBackPopupView();
            }
            screen.run(0.1);
            // Without a running slide the rest would prove nothing, so the test ends here if there
            // is none.
            REQUIRE(popups().isAnimating());
            if (sceneChange) popups().forceClearAll(false);
            else popups().removeAllPopupView();
            screen.run(0.05);
            CHECK(!below);
            CHECK(!sliding);

            // A slide that still counted as running would refuse or hold up the next one. So a
            // full round follows: the new panel starts a screen's width to the right, ends at 0
            // and slides back out.
            popups().addPopupInView(Window::create("first"));
            CHECK(popups().addPopupInViewWithAnim(Window::create("second")) > 0);
            CHECK(popups().getCurrentPopupView()->getPositionX() == 640);
            screen.run(0.4);
            CHECK(popups().getCurrentPopupView()->getPositionX() == 0);
            popups().goBackPopupView();
            screen.run(0.3);
            CHECK(top() == "first");
            popups().goBackPopupView();
            CHECK(screen.scene->getChildrenCount() == 0);
        }
}

TEST_CASE("what happens during a slide is put right at its end") {
    Screen stage;
    popups().addPopupInView(Window::create("below"));
    CCSafeObject<Window> sliding = Window::create("sliding");
    popups().addPopupInViewWithAnim(sliding);
    sliding->closeSelf();
    // A close during the slide is only noted. The window stays the current one until the slide has
    // ended, and then it goes.
    CHECK(popups().getCurrentPopupView() == sliding);
    stage.run(0.4);
    CHECK(!sliding->getParent());
    CHECK(top() == "below");
    CHECK(popups().getCurrentPopupView()->getPositionX() == 0);  // it had given way to the left

    // A reply's dialog stays the topmost, though the panel below it arrives later.
    popups().addPopupInViewWithAnim(Window::create("sliding"));
    stage.run(0.4);
    // The slide back has begun but not ended when the dialog opens, so the panel below is put in
    // place after it.
    popups().goBackPopupView();
    popups().addPopupView(Window::create("dialog"));
    stage.run(0.3);
    CHECK(top() == "dialog");
    popups().removeLastPopupView();
    CHECK(top() == "below");
}

TEST_CASE("a panel that closes itself gives way to the one that it had covered, once its own question is gone") {
    Screen screen;
    popups().addPopupInView(Window::create("below"));
    CCSafeObject<Window> panel = Window::create("panel"), question = Window::create("question");
    popups().addPopupInView(panel);
    popups().addPopupView(question);
    // The panel goes while its question is still on top. What it had covered must not come up yet,
    // since that would disturb the open question.
    panel->closeSelf();
    CHECK(top() == "question");
    question->closeSelf();
    CHECK(top() == "below");
    // Being the current view is not enough: the panel from the stack has to be back on the stage
    // too.
    CHECK(popups().getCurrentPopupView()->getParent());
    popups().getCurrentPopupView()->closeSelf();
    CHECK(top() == "");
}

TEST_CASE("no view is refused, and one that is open or stacked is there once") {
    Screen screen;
    // A null view gives -1 or false and leaves the controller as it was; so does going back with
    // nothing open.
    CHECK(popups().addPopupView(nullptr) == -1);
    CHECK(popups().addPopupInView(nullptr) == -1);
    CHECK(popups().addPopupInViewWithAnim(nullptr) == -1);
    CHECK(!popups().pushPop(nullptr));
    popups().removePopupView(nullptr);
    CHECK(popups().goBackPopupView() == -1);

    Window *panel = Window::create("panel"), *dialog = Window::create("dialog");
    const int panelId = popups().addPopupInView(panel), dialogId = popups().addPopupView(dialog);
    // Adding an open window again returns the id it already has, whichever way it is added, and
    // neither the open views nor the stack grow.
    CHECK(popups().addPopupInView(panel) == panelId);
    CHECK(popups().addPopupInViewWithAnim(panel) == panelId);
    CHECK(popups().addPopupView(dialog) == dialogId);
    CHECK(popups().getCurrViewCount() == 2);
    CHECK(popups().getGoBackViewCount() == 0);

    popups().addPopupInView(Window::create("other"));
    // This panel is on the stack by now. A second entry for it would make the count 2.
    popups().addPopupInView(panel);
    CHECK(popups().getGoBackViewCount() == 1);
}

TEST_CASE("going back from a dialog leaves the panel below it where it is") {
    Screen screen;
    // The second panel sends the first to the stack, so three steps back are needed: the dialog,
    // then the open panel, then the stacked one.
    for (const char* name : {"stacked", "open"}) popups().addPopupInView(Window::create(name));
    popups().addPopupView(Window::create("dialog"));
    for (const char* next : {"open", "stacked", ""}) {
        popups().goBackPopupView();
        CHECK(top() == next);
    }
}

TEST_CASE("a panel that closes on the stack gives up its request, lasts the frame and is freed") {
    Screen screen;
    auto heard = CCSafeObject<Heard>::adopt(new Heard({"msg_popup_close_event"}));
    const WeakObject<Window> stacked = Window::create("stacked");
    int cancelled = 0;
    // A panel on the stack is off the stage, so no exit from the scene will call this off; the
    // close itself has to, and once only.
    stacked->setPendingRequest([&] { ++cancelled; });
    // An endless action, to show that closing frees the window even if one was still set on it.
    stacked->runAction(RepeatForever::create(DelayTime::create(1)));
    popups().addPopupInView(stacked.get());
    popups().addPopupInView(Window::create("open"));
    screen.run(0.1);
    stacked->closeSelf();
    // Still there right after the close, since the call may come from one of the window's own
    // methods; it is freed once time moves on.
    CHECK(stacked);
    CHECK(cancelled == 1);
    screen.run(0.05);
    CHECK(!stacked);
    CHECK(heard->count("msg_popup_close_event") == 1);
    CHECK(top() == "open");
    CHECK(popups().getGoBackViewCount() == 0);
}

TEST_CASE("closing all: windows may close and open others as they leave") {
    Screen screen;
    auto heard = CCSafeObject<Heard>::adopt(
        new Heard({"popup_view_out", "scene_changed", "msg_main_scence_remove_tmpbuild", "msg_main_scence_goback"}));
    for (bool forced : {false, true}) {
        Window *first = Window::create("first"), *second = Window::create("second");
        // The first to leave opens a new window and closes one that is still due to go, so the
        // list of windows changes while it is being worked through. The plain pointer asks that
        // second is still alive at that moment.
        first->exits = [second] {
            popups().addPopupView(Window::create("farewell"));
            second->closeSelf();
        };
        for (Window* window : {first, second, Window::create("third")}) popups().addPopupView(window);
        forced ? popups().forceClearAll(false) : popups().removeAllPopupView();
        // The farewell was opened during the closing and is not part of it, so it alone survives;
        // the second round takes it away.
        CHECK(screen.scene->getChildrenCount() == 1);
        CHECK(top() == "farewell");
        heard->names.clear();
        forced ? popups().forceClearAll(false) : popups().removeAllPopupView();
        popups().removeAllPopupView();  // with nothing open it tells nothing
        // An ordinary closing posts these four in exactly this order, while the forced one is
        // silent. The names were cleared after the first round, so only the second is judged.
        CHECK(fmt::format("{}", fmt::join(heard->names, " ")) ==
              (forced ? "" : "popup_view_out scene_changed msg_main_scence_remove_tmpbuild msg_main_scence_goback"));
    }
}

TEST_CASE("the dark layer covers a tall screen, behind windows of any size") {
    Screen screen({640, 1385});
    for (bool panel : {true, false})
        for (Size size : {Size(640, 852), Size(640, 1385), Size(500, 300)}) {
            // No window is closed between the rounds, so the layer is also checked for windows
            // that open over others; Screen clears them all at the end.
            Window* window = Window::create("window", size);
            panel ? popups().addPopupInView(window) : popups().addPopupView(window);
            Node* dark = window->getModelLayer();
            // The two corners are compared in world coordinates, so neither the window's own size
            // nor its place may shift the layer: it spans the 640 by 1385 of the screen.
            CHECK(dark->convertToWorldSpace({}) == Vec2(0, 0));
            CHECK(dark->convertToWorldSpace(Vec2(dark->getContentSize())) == Vec2(640, 1385));
        }
}

TEST_CASE("a system mail leads back to the phone's mail list, where that is in use") {
    Screen screen;
    auto heard = CCSafeObject<Heard>::adopt(new Heard({"popup_view_out"}));
    for (bool phoneList : {true, false}) {
        int returns = 0;
        // Asked on the way back: true hands over to goBackToMailList and posts no popup_view_out,
        // false takes the usual way.
        uiHooks().newMailList = [=] { return phoneList; };
        uiHooks().goBackToMailList = [&] { ++returns; };
        Window* mail = Window::create("mail");
        mail->setIsSystemMail(true);
        popups().addPopupInView(mail);
        popups().goBackPopupView();
        screen.run(0.1);
        CHECK(returns == phoneList);
        // The log is not cleared between the rounds: it holds 0 posts after the first and 1 after
        // the second.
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
    // Covers (0, 0) to (100, 100), so of the points below (50, 50) lies on it and (300, 300)
    // beside it.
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
        // Hides the parent and not the layer itself, so the layer has to ask its ancestors whether
        // it can be seen.
        parent->setVisible(row.seen);
        // Restrained, the layer stops only the touches on itself; otherwise it stops them on the
        // whole screen.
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
    // True means that the way is clear and the caller has to open the window itself, as the next
    // line does. False means that the window was put in the queue.
    CHECK(popups().pushPop(first));
    popups().addPopupView(first);
    CHECK(!popups().pushPop(second));
    CHECK(!popups().pushPop(third));
    first->closeSelf();
    // Opened right after the close and before time passes. The queue looks only later, finds this
    // window open and keeps waiting.
    popups().addPopupView(Window::create("where it led"));
    stage.run(0.1);
    CHECK(top() == "where it led");
    for (const char* next : {"second", "third", ""}) {
        popups().removeLastPopupView();
        stage.run(0.1);
        CHECK(top() == next);
    }

    // Held back, none comes; then the level-up first, but not over a window that the way back has just opened.
    Window* levelUp = Window::create("level up");
    levelUp->first = true;
    popups().setPushPopEnabled(false);
    // While held back, pushPop queues even with nothing open, and showPushPop brings none out.
    for (Window* window : {Window::create("older"), levelUp}) CHECK(!popups().pushPop(window));
    popups().showPushPop();
    stage.run(0.1);
    CHECK(top() == "");
    popups().setPushPopEnabled(true);
    auto opener = CCSafeObject<Ref>::adopt(new Ref);
    // Opens a window in answer to the return to the scene, which is the very moment at which the
    // queue could go on. The window from the observer has to win.
    CCSafeNotificationCenter::getInstance()->add(
        opener, [](Ref*) { popups().addPopupView(Window::create("observer's")); }, "msg_main_scence_goback");
    popups().addPopupView(Window::create("any"));
    popups().removeLastPopupView();
    stage.run(0.1);
    CHECK(top() == "observer's");
    // Frees the observer and ends its part; otherwise the next return to the scene would open its
    // window again.
    opener = nullptr;
    for (const char* next : {"level up", "older", ""}) {
        // The level-up was queued after the older one but comes first, because its goesFirst is
        // true.
        popups().removeLastPopupView();
        stage.run(0.1);
        CHECK(top() == next);
    }
}

TEST_CASE("an observer closes another's window, and both hear the post") {
    struct Owner : Ref {
        // The only reference to the second observer, so clearing it inside onPost frees that
        // observer in the middle of the post, unless the center keeps it for as long as the post
        // lasts.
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
    // Both are heard although the first call drops the second observer, so a post must hold on to
    // those it is about to call.
    CHECK(calls == 2);
    CHECK(center->observerCount() == known - 1);  // the dead one is forgotten
    postNotification("close");
    // Only the surviving observer adds to the count this time, from 2 to 3.
    CHECK(calls == 3);
}

TEST_CASE("observers of a name come in the order of their multimap") {
    contiguous_hash<chash_map_config_t<std::string, int, false>> map;
    for (int i = 1; i <= 3; ++i) map.insert({"A", i});
    auto [entry, end] = map.equal_range("A");
    std::vector<int> order;
    for (; !(entry == end); ++entry) order.push_back(entry->second);
    // A further value for a key goes in right behind the first one, not at the end: 1, then 1 2,
    // then 1 3 2. Observers of one name are called in that order, so a change here would change
    // who hears a post first.
    CHECK(order == std::vector<int>{1, 3, 2});

    ordered_hash<std::string, int> unique;
    for (const char* key : {"A", "B", "C"}) unique[key] = 1;
    unique.erase("B");
    unique["D"] = 1;
    std::string walked;
    for (auto& [key, value] : unique) walked += key;
    // Erasing leaves a free place that the next new key takes: A, a gap, C, and then D in the gap.
    // Nothing moves up, so the walk gives ADC and not ACD.
    CHECK(walked == "ADC");
    std::vector<uint32_t> buckets;
    for (int i = 0; i < 90; ++i) {
        unique[std::to_string(i)] = i;
        if (buckets.empty() || buckets.back() != unique.bucket_count()) buckets.push_back(unique.bucket_count());
    }
    // The map still holds A, C and D, so it ends with 93 keys. A size is noted only when it
    // differs from the last, which gives the steps of growth.
    CHECK(buckets == std::vector<uint32_t>{7, 17, 37, 89, 197});
}

#include "test.h"
#include "stage.h"
#include "Ext/CCLoadSprite.h"
#include "Ext/CCSafeNotificationCenter.h"
#include "Ext/GUI/PopupViewController.h"
#include "engine/scene/actions.h"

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
    static Window* create(const char* name) {
        auto* window = autoreleased(new Window());
        window->setName(name);
        window->init();
        window->setContentSize({640, 852});
        window->schedule([window](float) { ++window->ticks; }, "tick", 0.1f);
        return window;
    }
};
PopupViewController* stack() { return PopupViewController::getInstance(); }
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
    stack()->setTouchPos({100, 200});
    CCSafeObject<Window> dialog = Window::create("dialog");
    stack()->addPopupView(dialog, true);
    CHECK(dialog->getPosition() == Vec2(100, 200));
    CHECK(dialog->getModelLayer()->getOpacity() == 0);
    stage.run(0.175);
    CHECK(dialog->getPosition() == Vec2(320, 426));
    CHECK(dialog->getScale() == 1);
    CHECK(dialog->getModelLayer()->getOpacity() == 175);
    dialog->closeSelf();
    stage.run(0.125);
    CHECK(dialog->getParent());
    stage.run(0.05);
    CHECK(!dialog->getParent());
    CHECK(dialog->getPosition().distance({100, 200}) < 1);
}

TEST_CASE("a slide that the scene change cuts short blocks nothing") {
    Stage stage;
    stack()->addPopupInView(Window::create("below"));
    stack()->addPopupInViewWithAnim(Window::create("sliding"));
    stage.run(0.1);
    CHECK(stack()->isAnimating());
    stack()->removeAllPopupView();
    CHECK(!stack()->isAnimating());
    CHECK(stack()->getCurrViewCount() == 0);

    // Closing during a slide is carried out at its end.
    stack()->addPopupInView(Window::create("below"));
    CCSafeObject<Window> sliding = Window::create("sliding");
    stack()->addPopupInViewWithAnim(sliding);
    sliding->closeSelf();
    CHECK(stack()->getCurrentPopupView() == sliding);
    stage.run(0.4);
    CHECK(!sliding->getParent());
    CHECK(stack()->getGoBackViewCount() == 1);
    stack()->goBackPopupView();
    CHECK(stack()->getCurrentPopupView()->getName() == "below");
    stack()->removeAllPopupView();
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

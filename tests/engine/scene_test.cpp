/*
 * Checks the scene graph's behaviour over time and under touch: timers, actions, who hears a
 * gesture, coordinates and the batching of draws. Time is stepped by hand, either straight through
 * the scheduler or through a Stage, so the results don't hang on the speed of the machine; one
 * check with a second thread is the exception and has a time limit. Callbacks and listeners write
 * into logs or counters local to each case, which are then compared with the expected order or
 * number. The scheduler, the dispatcher and the director are shared by the cases.
 */
#include "engine/base/random.h"
#include "engine/host/threads.h"
#include "engine/scene/action_manager.h"
#include "engine/scene/clip.h"
#include "engine/scene/director.h"
#include "engine/scene/nine_slice.h"
#include "engine/scene/sprite.h"
#include "tests/stage.h"
#include "tests/test.h"

namespace {
// Puts a space after each name, the last one too, which is why the expected texts end in a space.
std::string joined(const std::vector<std::string>& names) {
    std::string text;
    for (auto& name : names) text += name + " ";
    return text;
}

// A layer that notes what it hears.
struct Listening : Layer {
    // Borrowed from the test, so the vector must live as long as touches can reach the layer.
    std::vector<std::string>* log = nullptr;
    std::string who;
    // What a touch inside the layer is answered with; it is noted in the log either way.
    bool claims = true;
    static Listening* make(std::vector<std::string>& log, std::string who, Rect place, bool swallow, bool claims = true) {
        auto* layer = createNode<Listening>();
        layer->log = &log;
        layer->who = std::move(who);
        layer->claims = claims;
        layer->setPosition(place.origin);
        layer->setContentSize(place.size);
        layer->setSwallowsTouches(swallow);
        layer->setTouchEnabled(true);
        return layer;
    }
    bool onTouchBegan(Touch* touch, Event*) override {
        // The bounding box is in the parent's coordinates, so the touch is taken there and not
        // into the layer itself. This needs a parent: a layer that has been taken out must not be
        // asked any more.
        if (!boundingBox().containsPoint(getParent()->convertToNodeSpace(touch->getLocation()))) return false;
        log->push_back(who + "+");
        return claims;
    }
    void onTouchMoved(Touch*, Event*) override { log->push_back(who + "~"); }
    void onTouchEnded(Touch*, Event*) override { log->push_back(who + "-"); }
    void onTouchCancelled(Touch*, Event*) override { log->push_back(who + "x"); }
};
}

TEST_CASE("a timer calls at its times") {
    struct Row {
        float interval;
        unsigned repeats;
        float delay;
        float step;
        std::vector<double> times;
    };
    // In the fourth row calls are due at 0.3, 0.6 and 0.9 while frames come at multiples of 0.2,
    // which gives 0.4, 0.6 and 1.0. Counting anew from each call would give 0.4, 0.8 and 1.2.
    const Row rows[] = {
        {0.1f, 2, 0, 0.025f, {0.1, 0.2, 0.3}},   // repeats + 1 calls, the first after one interval
        {0.1f, 1, 0.25f, 0.025f, {0.25, 0.35}},  // the delay replaces the first interval
        {0, 0, 0.5f, 0.025f, {0.5}},             // once
        {0.3f, 2, 0, 0.2f, {0.4, 0.6, 1.0}},     // what is left over counts
        {0.25f, 3, 0, 1, {1, 1, 1, 1}},          // a long step makes up for all
    };
    for (const Row& row : rows) {
        CCSafeObject<Node> node = Node::create();
        std::vector<double> times;
        double now = 0;
        // The callback holds references to locals of this round. That works because the calls of
        // each row are used up within the two seconds that follow.
        Scheduler::getInstance().schedule(node, "x", [&](float) { times.push_back(now); }, row.interval, row.repeats, row.delay);
        for (int i = 1; i <= int(2 / row.step); ++i) {
            // Multiplied and not summed up, so that rounding doesn't pile up; set before the
            // update, since the callback notes it.
            now = i * double(row.step);
            Scheduler::getInstance().update(row.step);
        }
        // Stops here when the number is wrong, as the loop below reads both lists by the same
        // index.
        REQUIRE(times.size() == row.times.size());
        for (size_t i = 0; i < times.size(); ++i) CHECK(times[i] == doctest::Approx(row.times[i]).epsilon(0.001));
    }
}

TEST_CASE("timers survive what their callbacks do") {
    auto& scheduler = Scheduler::getInstance();
    // Adopted and not created through the pool, so these are the sole owners and setting one to
    // null destroys its node at once.
    CCSafeObject<Node> first = CCSafeObject<Node>::adopt(new Node), second = CCSafeObject<Node>::adopt(new Node);
    int firstCalls = 0, secondCalls = 0, added = 0;
    scheduler.schedule(
        first,
        "kill",
        [&](float) {
            ++firstCalls;
            // Added in the middle of a walk, so it must not be called in that same walk: of the
            // ten updates nine are left for it.
            scheduler.schedule(first, "new", [&](float) { ++added; }, 0.1f);
            second = nullptr;  // destroyed while its timer waits in the same walk
            scheduler.unschedule(first, "kill");
        },
        0.1f);
    scheduler.schedule(second, "dead", [&](float) { ++secondCalls; }, 0.1f);
    for (int i = 0; i < 10; ++i) scheduler.update(0.1f);
    CHECK(firstCalls == 1);
    CHECK(secondCalls == 0);
    CHECK(added == 9);

    scheduler.pauseTarget(first);
    // The thread is joined before the update, so the resume surely lies before that frame, which
    // then makes the tenth call.
    std::thread([&] { scheduler.resumeTarget(first); }).join();  // taken in with the next frame
    scheduler.update(0.1f);
    CHECK(added == 10);

    scheduler.pauseTarget(first);
    std::jthread other([&] { scheduler.resumeTarget(first); });  // and while frames go on
    // Calls happen inside update on this thread, so added can be read here without a lock. The
    // loop ends with the first call after the resume, which is why exactly 11 is expected; the 20
    // seconds keep a lost resume from hanging the test.
    for (auto end = std::chrono::steady_clock::now() + std::chrono::seconds(20); added == 10 && std::chrono::steady_clock::now() < end;)
        scheduler.update(0.1f);
    CHECK(added == 11);
}

TEST_CASE("curves go through their points") {
    struct Row {
        Curve curve;
        float rate, quarter, half, threeQuarters;
    };
    // With rate 2, in is the square (0.25 gives 0.0625) and out the root (0.25 gives 0.5). The
    // back and elastic curves leave the range from 0 to 1 on the way, so users of a curve must not
    // rely on it.
    const Row rows[] = {
        {Curve::in, 2, 0.0625f, 0.25f, 0.5625f},
        {Curve::out, 2, 0.5f, 0.7071f, 0.866f},
        {Curve::sineIn, 0, 0.0761f, 0.2929f, 0.6173f},
        {Curve::sineOut, 0, 0.3827f, 0.7071f, 0.9239f},
        {Curve::expoIn, 0, 0.0045f, 0.0303f, 0.1758f},
        {Curve::expoOut, 0, 0.8232f, 0.9688f, 0.9945f},
        {Curve::backIn, 0, -0.0641f, -0.0877f, 0.1826f},
        {Curve::backOut, 0, 0.8174f, 1.0877f, 1.0641f},
        {Curve::elasticIn, 0, -0.0055f, -0.0156f, 0.0884f},
    };
    for (const Row& row : rows) {
        INFO(int(row.curve));
        // Both ends are compared exactly, because an action has to finish on its target and not
        // merely near it.
        CHECK(curveAt(row.curve, 0, row.rate) == 0);
        CHECK(curveAt(row.curve, 0.25f, row.rate) == doctest::Approx(row.quarter).epsilon(0.01));
        CHECK(curveAt(row.curve, 0.5f, row.rate) == doctest::Approx(row.half).epsilon(0.01));
        CHECK(curveAt(row.curve, 0.75f, row.rate) == doctest::Approx(row.threeQuarters).epsilon(0.01));
        CHECK(curveAt(row.curve, 1, row.rate) == 1);
    }
}

TEST_CASE("joined actions end on the frame, at any step") {
    // The long frame of 1 second holds two of the half-second rounds, so time left over from one
    // action has to be handed to the next.
    for (double frame : {0.025, 1.0}) {
        Stage stage;
        Node* node = Node::create();
        stage.scene->addChild(node);
        std::vector<std::string> log;
        auto note = [&log](std::string what) { return CallAction::create([&log, what] { log.push_back(what); }); };
        // One second of moving, one for the longest member of the spawn and four rounds of half a
        // second make four in all, which the three runs below cover.
        node->runAction(Sequence::create(MoveBy::create(1, {100, 0}),
                                         note("moved"),
                                         Spawn::create(ScaleTo::create(1, 2), FadeTo::create(0.5f, 0), note("together")),
                                         Repeat::create(Sequence::create(MoveBy::create(0.5f, {0, 10}), note("round")), 4),
                                         note("end")));
        stage.run(1, frame);
        CHECK(node->getPositionX() == doctest::Approx(100));
        CHECK(joined(log) == "moved together ");  // what takes no time ends in the same frame
        stage.run(1, frame);
        CHECK(node->getScale() == 2);
        CHECK(node->getOpacity() == 0);
        stage.run(2, frame);
        CHECK(node->getPositionY() == doctest::Approx(40));
        CHECK(joined(log) == "moved together round round round round end ");
        CHECK(node->getNumberOfRunningActions() == 0);
    }
}

TEST_CASE("a node may go in its own action, and comes back with its timers") {
    Stage stage;
    CCSafeObject<Node> node = Node::create();
    stage.scene->addChild(node);
    int ticks = 0;
    node->schedule([&](float) { ++ticks; }, "tick", 0.1f);
    node->runAction(MoveBy::create(1, {100, 0}));
    stage.run(0.5);
    // Without cleanup the timer and the move are kept but stand still. The 5 seconds outside add
    // nothing, and back in the scene both go on from where they were: 5 more ticks and the other
    // 50 of the way.
    node->removeFromParentAndCleanup(false);
    stage.run(5);
    CHECK(ticks == 5);
    CHECK(node->getPositionX() == doctest::Approx(50));
    stage.scene->addChild(node);
    stage.run(0.5);
    CHECK(ticks == 10);
    CHECK(node->getPositionX() == doctest::Approx(100));

    // Show comes after the removal on purpose: the sequence still has a step to go when its node
    // leaves the scene.
    node->runAction(Sequence::create(DelayTime::create(0.1f), RemoveSelf::create(), Show::create()));
    stage.run(0.2);
    CHECK(node->getParent() == nullptr);
    // The one reference left is the test's own, so neither the parent nor the finished action
    // still holds the node.
    CHECK(node->getReferenceCount() == 1);
}

TEST_CASE("who hears a touch") {
    Stage stage;
    std::vector<std::string> log;
    // A dark layer that stops everything, over it a list that lets touches through to nobody below it, in it a row with a button.
    auto* below = Listening::make(log, "map", {0, 0, 640, 852}, true);
    auto* dark = Listening::make(log, "dark", {0, 0, 640, 852}, true);
    auto* list = Listening::make(log, "list", {0, 0, 640, 400}, false);
    auto* button = Listening::make(log, "button", {10, 10, 100, 50}, true);
    auto* row = Listening::make(log, "row", {0, 0, 640, 100}, false);
    // Added before the map but with the higher order, so what counts is the order given and not
    // who came first.
    stage.scene->addChild(dark, 5);
    stage.scene->addChild(below, 0);
    dark->addChild(list);
    list->addChild(row);
    row->addChild(button);
    auto& dispatcher = EventDispatcher::getInstance();
    // One finger goes down, moves by 5 and lifts. The log is cleared first, so the text returned
    // is that of this gesture alone.
    auto gesture = [&](Vec2 point) {
        log.clear();
        dispatcher.dispatchTouches(TouchPhase::began, {{1, point}});
        dispatcher.dispatchTouches(TouchPhase::moved, {{1, point + Vec2(5, 0)}});
        dispatcher.dispatchTouches(TouchPhase::ended, {{1, point}});
        return joined(log);
    };
    CHECK(gesture({20, 20}) == "button+ button~ button- ");
    // Row and list hear it and let it pass, from the child to its parent; dark stops it, so the
    // map hears nothing.
    CHECK(gesture({300, 50}) == "row+ list+ dark+ row~ list~ dark~ row- list- dark- ");
    CHECK(gesture({300, 700}) == "dark+ dark~ dark- ");
    button->removeFromParentAndCleanup(false);
    // The same point as before: with the button gone its touch falls to the row.
    CHECK(gesture({20, 20}) == "row+ list+ dark+ row~ list~ dark~ row- list- dark- ");

    log.clear();
    dispatcher.dispatchTouches(TouchPhase::began, {{1, {300, 700}}});
    dispatcher.cancelTouches();
    CHECK(joined(log) == "dark+ darkx ");
}

TEST_CASE("a touch finds its point on a leaning plane") {
    Stage stage;
    Node* world = Node::create();
    world->setContentSize({640, 852});
    world->setPosition(30, 40);
    world->setRotation3D({-15, 0, 0});
    Node* tile = Node::create();
    tile->setPosition(200, 500);
    tile->setRotation(30);
    stage.scene->addChild(world);
    world->addChild(tile);
    for (Vec2 point : {Vec2(0, 0), Vec2(100, 50), Vec2(-120, 200)}) {
        // On the leaning plane the way back has to undo the perspective as well, so each point
        // goes out to the screen and must return to itself.
        Vec2 seen = tile->convertToWorldSpace(point), back = tile->convertToNodeSpace(seen);
        CHECK(back.distance(point) < 0.1f);
    }
    // Without the lean the tile would be seen at 40 + 500 = 540; otherwise the round trips above
    // would prove little.
    CHECK(std::abs(tile->convertToWorldSpace({}).y - 540) > 5);  // it does lean
    Vec2 flat = stage.scene->convertToWorldSpace({123, 456});
    CHECK(flat == Vec2(123, 456));
    // The camera maps points at depth 0 onto themselves, so flat nodes keep their screen
    // coordinates.
    Vec2 through = Director::getInstance()->getCamera().project({123, 456, 0});
    CHECK(through.distance({123, 456}) < 0.01f);
}

TEST_CASE("neighbours are drawn in one call, clips intersect") {
    Stage stage;
    auto pixels = std::make_shared<Pixels>();
    pixels->width = pixels->height = 8;
    pixels->bytes.assign(256, 255);
    // Two textures of equal content, so that it is the change of texture alone that parts the
    // calls.
    Texture* sheets[] = {Texture::create(pixels), Texture::create(pixels)};
    for (int i = 0; i < 6; ++i) {
        auto* sprite = Sprite::createWithTexture(sheets[i >= 3]);
        sprite->setPosition(100 + 10 * i, 100);
        stage.scene->addChild(sprite);
    }
    auto* outside = Sprite::createWithTexture(sheets[0]);
    outside->setPosition(-50, 0);
    stage.scene->addChild(outside);
    stage.director->drawScene();
    // Three sprites of each sheet give two calls. The one at -50 lies off the screen and is left
    // out: drawn, it would need a third call, and the vertices would be more than 6 * 4 = 24.
    CHECK(stage.recorder->drawCalls() == 2);
    CHECK(stage.recorder->last.vertices.size() == 24);

    auto* outer = ClipNode::create({100, 100});
    auto* inner = ClipNode::create({100, 100});
    inner->setPosition(50, 20);
    outer->addChild(inner);
    inner->addChild(Sprite::createWithTexture(sheets[0]));
    stage.scene->addChild(outer);
    stage.director->drawScene();
    // The inner clip reaches from 50 to 150 and from 20 to 120; the outer one ends at 100 both
    // ways, which leaves 50 x 80.
    CHECK(stage.recorder->last.clips.back() == Rect(50, 20, 50, 80));
}

TEST_CASE("a node that is asked where it is after a move is drawn at its new place") {
    struct Witness : Node {
        Vec2 drawnAt;
        void draw(Renderer&, const Affine& transform) override { drawnAt = transform * Vec2(); }
    };
    Stage stage;
    Node* map = Node::create();
    auto* witness = createNode<Witness>();
    map->addChild(witness);
    stage.scene->addChild(map);
    stage.run(0.05);
    map->setPosition(30, 40);
    // The question makes the node work out its new place before the next frame. If that used up
    // the mark of the change, the drawing would still go by the old place, (0, 0).
    CHECK(witness->convertToWorldSpace({}) == Vec2(30, 40));
    stage.run(0.025);
    CHECK(witness->drawnAt == Vec2(30, 40));
}

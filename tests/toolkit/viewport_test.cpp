/*
 * Sends fingers and time to an HFViewport and checks where the map under it ends up. CameraStage
 * puts a map and the viewport into a scene and registers itself as the touch delegate, so that
 * taps, drags, zooms and rests collect in one log string, in order. The tests move fingers step by
 * step, run frames so that throws and settling can play out, and then compare the map's position
 * and scale with that log. The stage must clear the delegate before it goes, because the viewport
 * belongs to the scene.
 */
#include "Ext/GUI/HFViewport.h"
#include "Ext/GUI/uiHooks.h"
#include "records/GlobalData.h"
#include "tests/stage.h"
#include "tests/test.h"

namespace {
// A scene of 2000 x 2000 under a camera that rests between 0.6 and 1.2.
struct CameraStage : Stage, ITouchDelegate {
    HFViewport* viewport = HFViewport::create();
    Node* map = Node::create();
    std::string log;
    float rest = 0;
    CameraStage() {
        map->setContentSize({2000, 2000});
        // Leaves room to move both ways: in a window of 640 x 852 the map can go from 0 down to
        // -1360 across and -1148 up.
        map->setPosition(-500, -500);
        scene->addChild(map);
        viewport->setViewPortTarget(map);
        viewport->setSceneSize(2000, 2000);
        viewport->setWorldBound({0, 0, 2000, 2000});
        // These limits hold while the fingers are down. Once they lift, the scale settles into the
        // narrower range from 0.6 to 1.2.
        viewport->setZoomLimitationMin(0.5f);
        viewport->setZoomLimitationMax(1.5f);
        viewport->touchDelegate = this;
        scene->addChild(viewport);
        run(0.025);
    }
    // This runs before Stage's own destructor, so the viewport still exists and could otherwise
    // call a delegate whose part of the object is already gone.
    ~CameraStage() { viewport->touchDelegate = nullptr; }
    void onSingleTouchEnd(const Vec2&) override { log += "tap "; }
    bool onBeginScroll(const Vec2&) override {
        log += "drag ";
        return true;
    }
    void autoMoveEnd() override { log += "rest "; }
    void onEndZoom(float scale) override {
        log += "zoomed ";
        rest = scale;
    }
    // Moves both fingers away from or towards their middle in ten even steps. The middle stays put
    // while their distance grows to factor times the first one; a factor of 3 goes through 1.2,
    // 1.4 and so on.
    void pinch(Vec2 a, Vec2 b, float factor) {
        finger(TouchPhase::began, a, 1);
        finger(TouchPhase::began, b, 2);
        Vec2 middle = (a + b) / 2;
        for (int i = 1; i <= 10; ++i) {
            float f = 1 + (factor - 1) * float(i) / 10;
            run(0.025);
            finger(TouchPhase::moved, middle + (a - middle) * f, 1);
            finger(TouchPhase::moved, middle + (b - middle) * f, 2);
        }
        finger(TouchPhase::ended, a, 1);
        finger(TouchPhase::ended, b, 2);
    }
};
}

TEST_CASE("a finger taps, drags or throws") {
    struct Row {
        Vec2 way;
        double hold;
        const char* log;
        bool thrown;
    };
    // Movement counts on each axis: {14, 14} is almost 20 long and still a tap, while 15 along one
    // axis is a drag. A finger that rests for 0.080 before it lifts doesn't throw; at 0.079 it
    // does.
    const Row rows[] = {
        {{14, 14}, 0, "tap ", false},
        {{0, 15}, 0.1, "drag rest ", false},  // rested before it was lifted
        {{-15, 0}, 0.1, "drag rest ", false},
        {{-200, 0}, 0.080, "drag rest ", false},
        {{-200, 0}, 0.079, "drag rest ", true},
        {{-200, 0}, 0, "drag rest ", true},
    };
    for (const Row& row : rows) {
        CAPTURE(row.way.x);
        CAPTURE(row.hold);
        CameraStage stage;
        stage.finger(TouchPhase::began, {400, 400});
        for (int i = 1; i <= 5; ++i) {
            stage.run(0.025);
            stage.finger(TouchPhase::moved, Vec2(400, 400) + row.way * (float(i) / 5));
        }
        Vec2 dragged = stage.map->getPosition();
        // Only the clock moves on here, so the hold is the time between the last move and the
        // lift.
        gameClock::step(row.hold);
        stage.finger(TouchPhase::ended, Vec2(400, 400) + row.way);
        stage.run(5);
        CHECK(stage.log == row.log);
        CHECK((stage.map->getPosition() != dragged) == row.thrown);
        if (row.thrown) CHECK(stage.map->getPositionX() < dragged.x - 500);  // 40 a frame, a little less each frame
    }
}

TEST_CASE("a touch that is taken back is no tap") {
    CameraStage stage;
    stage.finger(TouchPhase::began, {400, 400});
    stage.finger(TouchPhase::cancelled, {400, 400});
    CHECK(stage.log == "");
    // The cancelled finger must have been forgotten, or this one would count as the second of a
    // pinch and not as a tap.
    stage.finger(TouchPhase::began, {400, 400});
    stage.finger(TouchPhase::ended, {400, 400});
    CHECK(stage.log == "tap ");
}

TEST_CASE("the map stays in sight") {
    CameraStage stage;
    // Without throws each drag ends where the finger lifts, so the positions below come from the
    // bounds alone.
    stage.viewport->inertiaEnabled = false;
    stage.drag({100, 100}, {600, 800}, 0.2);
    stage.drag({100, 100}, {600, 800}, 0.2);
    CHECK(stage.map->getPosition() == Vec2(0, 0));
    // Four drags of -600 and -800 ask for more than the map has; it stops when its far edges meet
    // the window's, at -1360 and -1148.
    for (int i = 0; i < 4; ++i) stage.drag({600, 800}, {0, 0}, 0.2);
    CHECK(stage.map->getPosition() == Vec2(640 - 2000, 852 - 2000));

    stage.viewport->isDiamondBound = true;
    Vec2 corner{320, 426};  // the lower left corner in the window's middle
    stage.viewport->boundPos(corner);
    // boundPos corrects its argument in place. A diamond leaves out the corners of the rectangle,
    // so the corner has to move down out of the middle, but not sideways.
    CHECK(corner.x == 320);
    CHECK(corner.y < 0);
    // The scale at which the map still covers the window both ways: the larger of 640 / 2000 =
    // 0.32 and 852 / 2000 = 0.426.
    CHECK(stage.viewport->getMinZoom() == doctest::Approx(0.426));
    stage.viewport->setWorldBound({});
    CHECK(stage.viewport->getMinZoom() == 1);
}

TEST_CASE("a pinch keeps its middle and settles") {
    struct Row {
        float factor, most, rest;
    };
    // most is the scale under the fingers, rest the one it settles to: a factor of 3 stops at 1.5
    // and goes back to 1.2, and 0.2 stops at 0.5 and goes up to 0.6.
    for (Row row : {Row{1.1f, 1.1f, 1.1f}, {3, 1.5f, 1.2f}, {0.2f, 0.5f, 0.6f}}) {
        CameraStage stage;
        // Remembers which point of the map lies under the middle of the fingers. Converting the
        // same window point again after the zoom must give that point, or the map has slid away.
        Vec2 middle{300, 400}, under = stage.map->convertToNodeSpace(middle);
        stage.pinch({200, 400}, {400, 400}, row.factor);
        CHECK(stage.map->getScale() == doctest::Approx(row.most));
        CHECK(stage.map->convertToNodeSpace(middle).distance(under) < 0.5f);
        // The delegate gets the final scale as soon as the fingers lift, before the map has
        // settled there.
        CHECK(stage.rest == doctest::Approx(row.rest));
        stage.run(3);
        CHECK(stage.map->getScale() == doctest::Approx(row.rest));
        CHECK(stage.map->convertToNodeSpace(middle).distance(under) < 0.5f);
        CHECK(stage.log == "zoomed ");  // and no tap
    }
    CameraStage stage;
    // The distance between the fingers is 0, so a plain ratio would divide by zero and could spoil
    // scale and position for good.
    stage.pinch({200, 400}, {200, 400}, 2);  // both on one point
    CHECK(stage.map->getScale() >= 0.5f);
    CHECK(std::isfinite(stage.map->getPosition().length()));
    // exchange installs the new hook and returns the old one, which is put back at the end. In the
    // guide a pinch must leave the scale alone.
    auto guide = std::exchange(uiHooks().isInNewGuide, [] { return true; });
    float scale = stage.map->getScale();
    stage.pinch({200, 400}, {400, 400}, 1.2f);
    CHECK(stage.map->getScale() == scale);
    uiHooks().isInNewGuide = guide;
}

TEST_CASE("fingers that come late, are too many or end unheard don't upset the camera") {
    // doctest runs the test case again for each SUBCASE, so each starts with a fresh stage.
    CameraStage stage;
    SUBCASE("a pinch after a drag begins where the fingers are") {
        stage.finger(TouchPhase::began, {100, 400}, 1);
        stage.finger(TouchPhase::moved, {300, 400}, 1);
        stage.finger(TouchPhase::began, {500, 400}, 2);
        stage.finger(TouchPhase::began, {50, 50}, 3);
        stage.finger(TouchPhase::moved, {520, 400}, 2);
        // The first finger is at 300 when the second lands at 500, 200 apart; moving to 520 makes
        // it 220 / 200 = 1.1. Counting from where the drag began, at 100, would give another
        // scale, and the third finger must change nothing.
        CHECK(stage.map->getScale() == doctest::Approx(1.1));
    }
    SUBCASE("a finger that lifts while touches are locked is gone") {
        stage.finger(TouchPhase::began, {100, 400}, 1);
        GlobalData::shared()->viewportScrollLocked = true;
        stage.finger(TouchPhase::ended, {100, 400}, 1);
        GlobalData::shared()->viewportScrollLocked = false;
        stage.finger(TouchPhase::began, {300, 400}, 2);
        stage.finger(TouchPhase::ended, {300, 400}, 2);
        // A lift during the lock is no tap, but the finger must still be forgotten. Otherwise the
        // next one would be taken for the second of a pinch, and its tap would be missing here.
        CHECK(stage.log == "tap ");
    }
}

TEST_CASE("a leaning map zooms about the finger as well") {
    CameraStage stage;
    Node* world = Node::create();
    world->setRotation3D({-15, 0, 0});
    stage.scene->addChild(world);
    // Holds the map while it has no parent; otherwise removing it could destroy it before world
    // takes it.
    CCSafeObject<Node> map = stage.map;
    map->removeFromParentAndCleanup(false);
    world->addChild(map);
    Vec2 middle{300, 400}, under = map->convertToNodeSpace(middle);
    stage.pinch({200, 400}, {400, 400}, 1.15f);
    CHECK(map->getScale() > 1.1f);
    CHECK(map->convertToNodeSpace(middle).distance(under) < 1);
}

TEST_CASE("linked layers follow, and the program's moves end where told") {
    CameraStage stage;
    Node* far = Node::create();
    far->setContentSize({1320, 1426});
    stage.scene->addChild(far);
    stage.viewport->addViewPortTarget(far);
    stage.viewport->updatePosition({-1360, -574});
    // The layers move in proportion to their room. The map has 1360 x 1148 to move in and this one
    // 680 x 574, so -1360 becomes -680, and -574, half the height, becomes -287.
    CHECK(far->getPosition() == Vec2(-680, -287));  // the far end, and half way up
    int done = 0;
    stage.viewport->scrollTo({10, -100}, [&] { ++done; });
    stage.run(0.5);
    // An x of 10 lies beyond the map's edge at 0, and x stays at -1360; y still goes to -100, and
    // the callback comes exactly once.
    CHECK(stage.map->getPosition() == Vec2(-1360, -100));
    CHECK(done == 1);
    stage.viewport->doAutoZoom({320, 426});
    stage.run(10);
    // The automatic zoom has to end by itself and leave the viewport idle again.
    CHECK(stage.viewport->viewTouchMode == kTouchIdle);
}

/*
 * Checks skeleton figures from their text to the vertices drawn. A small figure and its atlas are
 * parsed, a node is stepped by hand, and its draw list is caught by a recording backend, so poses
 * can be compared as plain points. Further cases follow the queue of a track and its listeners,
 * and feed damaged texts to both parsers, which must answer with null.
 */
#include "engine/base/log.h"
#include "engine/gfx/renderer.h"
#include "engine/skeleton/skeleton_node.h"
#include "tests/logged.h"
#include "tests/test.h"
#include <random>

namespace {
#define PAGE "page " SOURCE_DIR "/tests/files/page.png\n"  // 100 x 100 pixels

// A region is a name, then x, y, width and height; the name may hold a space. On the page of 100
// pixels the hat begins at u 0.5 and v 0.2.
SkeletonAtlas* atlas() { return SkeletonAtlas::parse(PAGE "arm 0 0 10 20\nred hat 50 20 10 20\n", "atlas"); }

// The arm stands at x 100 and is turned by 90, so what lies along it goes upwards: the hand is at
// (100, 10) and its picture, 5 further, at (100, 15).
const char* const figure = R"({
"bones": [{"name": "root"}, {"name": "arm", "parent": "root", "x": 100, "rotation": 90}, {"name": "hand", "parent": "arm", "x": 10}],
"slots": [{"name": "back", "bone": "arm", "picture": "arm"}, {"name": "front", "bone": "hand", "picture": "arm", "color": [1, 1, 1, 0.5], "blend": "add"}],
"skins": {"default": {"back": {"arm": {}, "hat": {"picture": "red hat"}}, "front": {"arm": {"x": 5}}}, "tall": {"back": {"arm": {"scaleY": 2}}}},
"animations": {
 "wave": {"length": 1, "tracks": [
   {"bone": "arm", "set": "rotation", "keys": [[0, 0], [0.5, 90], [1, 0]]},
   {"slot": "back", "set": "picture", "keys": [[0, "arm"], [0.5, "hat"], [0.75, null]]},
   {"set": "order", "keys": [[0, ["back", "front"]], [0.5, ["front", "back"]]]}]},
 "lift": {"length": 0.5, "tracks": [
   {"bone": "root", "set": "move", "keys": [[0, 0, 0, "step"], [0.25, 0, 10, [0.5, 0, 0.5, 1]], [0.5, 0, 20]]}]},
 "still": {}}})";

SkeletonNode* make(const char* skin = "default") {
    auto* node = SkeletonNode::create(SkeletonData::parse(figure, "figure", atlas()));
    node->setSkin(skin);
    return node;
}

// The middle of each picture that the node draws, and the commands.
struct Drawn {
    std::vector<Vec2> middles;
    DrawList list;
};
// Draws the node alone, without scene or parent, so the points are in its own coordinates.
Drawn drawn(SkeletonNode* node) {
    Renderer renderer;
    RecorderBackend recorder;
    renderer.begin({640, 852}, Mat4());
    node->draw(renderer, Affine());
    renderer.finish(recorder);
    Drawn result{{}, recorder.last};
    auto& v = result.list.vertices;
    // Each picture has four vertices, and the first and the fourth lie opposite each other.
    // Halfway between them is the middle, however the picture is turned.
    for (size_t i = 0; i < v.size(); i += 4) result.middles.push_back({(v[i].x + v[i + 3].x) / 2, (v[i].y + v[i + 3].y) / 2});
    return result;
}
void checkPoint(Vec2 point, Vec2 expected) {
    CHECK(point.x == doctest::Approx(expected.x).epsilon(0.001));
    CHECK(point.y == doctest::Approx(expected.y).epsilon(0.001));
}
}

TEST_CASE("a pose follows from setup and keys") {
    SkeletonNode* node = make();
    auto setup = drawn(node);
    REQUIRE(setup.middles.size() == 2);
    checkPoint(setup.middles[0], {100, 0});
    checkPoint(setup.middles[1], {100, 15});  // 10 and 5 along the turned arm
    CHECK(setup.list.commands.size() == 2);   // matter, then light
    CHECK(setup.list.commands[1].blend == kBlendAdd);
    // White at alpha 0.5 with the colour already multiplied by it, hence 0x80 in all four bytes.
    // Vertex 4 is the first of the second picture.
    CHECK(setup.list.vertices[4].color == 0x80808080);

    node->setAnimation(0, "wave", true);
    node->update(0.25f);
    // At 0.25 the key value is 45, added to the 90 of the setup. The arm points along 135, and 15
    // along it is 15 * sqrt(0.5) both to the left and up.
    checkPoint(drawn(node).middles[1], {100 - 15 * std::sqrt(0.5f), 15 * std::sqrt(0.5f)});
    node->update(0.25f);  // the arm points to the left, wears the hat, and is drawn last
    auto half = drawn(node);
    checkPoint(half.middles[0], {85, 0});
    CHECK(half.list.vertices[4].u == 0.5f);
    CHECK(half.list.vertices[6].v == doctest::Approx(0.2));
    node->update(0.25f);
    // From 0.75 on the back slot has no picture, so the one in front is left.
    CHECK(drawn(node).middles.size() == 1);

    // A second track joins; when the first goes, nothing of it is left.
    node->setAnimation(1, "lift", false);
    node->update(0.2f);
    node->clearTracks();
    node->setAnimation(1, "lift", false);
    node->update(0.2f);
    // The first key is a step, so at 0.2 the root has not moved yet. That the back picture is
    // first again shows that the drawing order has returned to the setup as well.
    checkPoint(drawn(node).middles[0], {100, 0});
    // 0.2 + 0.175 = 0.375 lies midway between the keys at 0.25 and 0.5, and the curve is
    // symmetrical, so the height is midway between 10 and 20.
    node->update(0.175f);  // the middle of an even curve
    checkPoint(drawn(node).middles[0], {100, 15});
    node->update(9);  // stays as it ended
    checkPoint(drawn(node).middles[0], {100, 20});
}

TEST_CASE("a skin covers the default one") {
    SkeletonNode* node = make("tall");
    CHECK(node->boundingBox().size.width == doctest::Approx(40));  // 20 high, twice, lying
    // The tall skin has nothing for the front slot, which falls back on the default skin.
    CHECK(drawn(node).middles.size() == 2);
    // An unknown skin is refused and the one before it stays.
    CHECK_FALSE(node->setSkin("short"));
    CHECK(node->boundingBox().size.width == doctest::Approx(40));
}

TEST_CASE("tracks report their rounds and take up what waits") {
    CCSafeObject<SkeletonNode> node = make();
    std::string log;
    node->setCompleteListener([&](int track, int rounds) { log += fmt::format("{}:{} ", track, rounds); });
    node->setEndListener([&](int track) { log += fmt::format("end{} ", track); });

    CHECK(node->setAnimation(0, "nothing", true) == nullptr);
    node->setAnimation(0, "wave", true);
    for (int i = 0; i < 80; ++i) node->update(0.025f);
    CHECK(log == "0:1 0:2 ");
    node->update(0.5f);
    node->addAnimation(0, "lift", false);  // waits for the end of the round
    node->addAnimation(0, "wave", true, 0.3f);
    CHECK(node->getCurrent(0)->getName() == "wave");
    // Wave stood at 0.5 of its round: the first half second ends it, which is the third report,
    // and the remaining 0.25 go to lift.
    node->update(0.75f);  // a long step: lift has run for 0.25
    CHECK(node->getCurrent(0)->getName() == "lift");
    CHECK(node->getCurrent(0)->getEndTime() == 0.5f);
    // Lift is at 0.35 of its 0.5 when wave takes over, so it never completes and reports no round.
    node->update(0.1f);  // cut off 0.3 after it began
    CHECK(node->getCurrent(0)->getName() == "wave");
    CHECK(log == "0:1 0:2 0:3 ");

    log.clear();
    node->setTimeScale(0.5f);
    node->setAnimation(0, "lift", false);
    // At half speed 0.9 counts as 0.45, just short of the end at 0.5; the next 0.2 brings it to
    // 0.55.
    node->update(0.9f);
    CHECK(log == "");
    node->update(0.2f);
    node->update(5);
    CHECK(log == "0:1 end0 ");
}

TEST_CASE("a listener may set another animation or destroy the node") {
    CCSafeObject<Node> parent = Node::create();
    parent->onEnter();
    SkeletonNode* node = make();
    parent->addChild(node);
    int rounds = 0;
    node->setCompleteListener([&](int track, int) {
        if (++rounds == 1) node->setAnimation(track, "lift", true);
        else node->removeFromParent();
    });
    node->setAnimation(0, "wave", true);
    node->setAnimation(3, "still", true);
    // Leaves the parent as the node's owner, so the removal in the listener destroys the node in
    // the middle of its own update.
    AutoreleasePool::current().drain();
    Scheduler::getInstance().update(3);
    CHECK(rounds == 2);
    CHECK(parent->getChildrenCount() == 0);
    parent->onExit();
}

TEST_CASE("damaged figures and atlases give none") {
    setLogLevel(LogLevel::warn);
    Logged log;
    // Among them are a bone that is its own parent, a number too large for a float, a slot on an
    // unknown bone, keys that are too short or absent, and an order that leaves out a slot.
    const char* const broken[] = {
        "",
        "[]",
        "{}",
        R"({"bones": []})",
        R"({"bones": [{"name": "a", "parent": "a"}]})",
        R"({"bones": [{"name": "a", "x": 1e300}]})",
        R"({"bones": [{"name": "a"}], "slots": [{"name": "s", "bone": "b"}]})",
        R"({"bones": [{"name": "a"}], "animations": {"x": {"tracks": [{"bone": "a", "set": "move", "keys": [[0, 1]]}]}}})",
        R"({"bones": [{"name": "a"}], "animations": {"x": {"tracks": [{"bone": "a", "set": "scale", "keys": []}]}}})",
        R"({"bones": [{"name": "a"}], "slots": [{"name": "s", "bone": "a"}], "animations": {"x": {"tracks": [{"set": "order", "keys": [[0, []]]}]}}})",
    };
    for (const char* text : broken) {
        INFO(text);
        CHECK(SkeletonData::parse(text, "broken", atlas()) == nullptr);
    }
    for (const char* text : {"", "arm 0 0 10 20", PAGE "arm 0 0 10", PAGE "arm 0 0 10 200", PAGE "arm -1 0 10 20"})
        CHECK(SkeletonAtlas::parse(text, "broken") == nullptr);

    // Any change of a byte gives a figure that can be shown, or none.
    std::mt19937 random(7);
    std::string whole = figure;
    int shown = 0;
    for (int i = 0; i < 10000; ++i) {
        std::string text = whole;
        // Changes one to three places, as k starts at 0, 1 or 2. The 23 is the number of
        // characters in the literal and must follow it; they are ones that mean something in such
        // a text.
        for (int k = random() % 3; k >= 0; --k) text[random() % text.size()] = "0123456789-.e\"{}[],: nx"[random() % 23];
        if (i % 10 == 0) text.resize(random() % text.size());
        CCSafeObject<SkeletonData> data = SkeletonData::parse(text, "mutated", atlas());
        CCSafeObject<SkeletonNode> node = SkeletonNode::create(data);
        // Without a figure the list is empty, so the node is not touched.
        for (auto& name : data ? data->animationNames() : std::vector<std::string>()) {
            node->setAnimation(0, name, true);
            node->update(0.6f);
            drawn(node);
            ++shown;
        }
        AutoreleasePool::current().drain();
    }
    // Makes sure that enough of the changed texts still gave a figure; otherwise the loop would
    // have tried the parser alone.
    CHECK(shown > 100);
    CHECK(log.take().size() > 10);
}

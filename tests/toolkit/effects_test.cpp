/*
 * Tests particles, skeleton figures, frame animations, lines, clips and gains on a stage whose
 * renderer records what is drawn. The fixture writes a small folder of data, points the file roots
 * at it and empties the caches, so a test decides which files exist and which are damaged. A test
 * then puts a node on the scene, often runs the clock to just before and just after a moment, and
 * reads positions, callbacks or the recorded vertices and clips. Warnings are caught too, since a
 * broken file must be told once and not at each use.
 */
#include "Ext/CCLoadSprite.h"
#include "Ext/CCSafeNotificationCenter.h"
#include "Ext/GUI/BAMovieClip.h"
#include "Ext/GUI/ClipNodes.h"
#include "Ext/GUI/ParticleController.h"
#include "Ext/GUI/SmallWidgets.h"
#include "Ext/GUI/SpriteEffects.h"
#include "Ext/GUI/SpriteSheetAni.h"
#include "Ext/GUI/game/ParticleFireAni.h"
#include "Ext/utils/formatUtils.h"
#include "engine/base/convert.h"
#include "engine/host/files.h"
#include "engine/ui/control_button.h"
#include "scene/marches/SkeletonActors.h"
#include "scene/world/LineSprites.h"
#include "tests/logged.h"
#include "tests/stage.h"
#include "tests/test.h"
#include "view/kit/GainAnimations.h"

namespace {
// One page with a single region of 10 by 20, named body like the figure's one slot. A figure that
// is drawn therefore gives four vertices, which tests count to know that just one shows.
const std::string kAtlas = "page " SOURCE_DIR "/tests/files/page.png\nbody 0 0 10 20\n";
const std::string kFigure = R"({"bones": [{"name": "root"}], "slots": [{"name": "body", "bone": "root", "picture": "body"}],
    "skins": {"default": {"body": {"body": {}}}}, "animations": {"yd_1": {"length": 0.5}, "gj_1": {"length": 4}, "SW_standby": {"length": 2}}})";

struct Knight : VQHeiqishiNode {
    Knight() { initFigure("m1", nullptr); }
    void showTroops() override { ++shown; }
    void playAttackAnimation() override { ++arrows; }
    int shown = 0, arrows = 0;
};

// A folder of game data with one particle effect of 0.1 + 0.2 s, one figure, and a few frames.
struct Data : Stage {
    FileUtils& files = FileUtils::getInstance();
    // The reference to the files must stand first: members are set up in the order of their
    // declaration, and the packaged path is read through it before the constructor moves the
    // roots.
    std::string packaged = files.getPackagedPath(), folder = BUILD_DIR "/effects-test/";
    Logged log;

    Data() {
        put("particlelist/spark.plist", R"(<plist><dict><key>duration</key><real>0.1</real><key>maxParticles</key><integer>10</integer>
            <key>particleLifespan</key><real>0.2</real><key>startParticleSize</key><real>5</real><key>textureFileName</key><string>dot.png</string></dict></plist>)");
        put("World/World_3.atlas", kAtlas);
        put("Spine/World/knight.json", kFigure);
        files.setRoots(folder, files.getWritablePath());
        files.purgeCachedEntries();
        for (int i = 0; i < 4; ++i)
            SpriteFrameCache::getInstance().addSpriteFrame(SpriteFrame::createWithTexture(Texture::white(), {0, 0, 100, 40}),
                                                           fmt::format("bang{}.png", i));
        ParticleDataManager::purge();
        VQSkeletonDataManager::purge();
        ParticleController::initParticle();
    }
    // The pool is emptied first. The roots go back before the folder is removed, and the cached
    // entries are purged, so a later lookup doesn't start from entries of this folder.
    ~Data() {
        ParticleController::releasePool();
        SpriteFrameCache::getInstance().removeSpriteFrames();
        files.setRoots(packaged, files.getWritablePath());
        files.purgeCachedEntries();
        files.remove(folder);
    }
    void put(const std::string& name, std::string_view text) {
        files.makeFolder((folder + name).substr(0, (folder + name).rfind('/') + 1));
        REQUIRE(FileUtils::write(folder + name, text));
        files.purgeCachedEntries();
    }
    void checkOneLineAbout(std::string_view word) {
        // Taking the lines also empties the log, so the next call counts from here. The count is
        // required, as an empty list has no lines[0] to look at.
        const std::vector<std::string> lines = log.take();
        REQUIRE(lines.size() == 1);
        CHECK(lines[0].find(word) != std::string::npos);
    }
};
}

TEST_CASE("effects of a pool come back as new, where they are asked for") {
    Data data;
    SelfParticle* first = ParticleController::createParticleInPool("spark", {10, 20}, 0, nullptr, true);
    data.scene->addChild(first);
    first->setScale(3);
    first->setTag(9);
    first->setLocalZOrder(4);
    first->setPosVar({50, 0});
    // The effect lives 0.1 + 0.2 = 0.3 s, so after 0.5 s it has left the scene and is parked. The
    // changes made above must not show in its next use.
    data.run(0.5);
    CHECK(first->getParent() == nullptr);
    CHECK(ParticleController::parkedCount("spark") == 1);
    const size_t objects = liveObjects::count();
    for (int i = 0; i < 1000; ++i) {
        SelfParticle* next = ParticleController::createParticleInPool("spark", {float(i), 0}, 0, nullptr, true);
        CHECK(next == first);
        CHECK(next->getPosition() == Vec2(float(i), 0));
        CHECK(next->getScale() == 1);
        CHECK(next->getTag() == -1);
        CHECK(next->getLocalZOrder() == 0);
        CHECK(next->getSettings().positionVariance == Vec2());
        data.scene->addChild(next);
        data.run(0.1);
        REQUIRE(next->getParticleCount() > 0);
        const auto& corners = data.recorder->last.vertices;
        // Corners 0 and 3 lie opposite each other, so half their sum is the middle of the
        // particle. It shows that particles start at the new place and not where the last use left
        // them.
        CHECK((corners[0].x + corners[3].x) / 2 == doctest::Approx(i));
        data.run(0.4);
        CHECK(data.scene->getChildrenCount() == 0);
    }
    CHECK(liveObjects::count() == objects);

    // 600 live at once, more than are parked, so new ones are made. When they end, 512 are kept
    // for later and the other 88 are let go.
    for (int i = 0; i < 600; ++i) data.scene->addChild(ParticleController::createParticleInPool("spark", {}, 0, nullptr, true));
    data.run(0.5);
    CHECK(data.scene->getChildrenCount() == 0);
    CHECK(ParticleController::parkedCount("spark") == 512);
}

TEST_CASE("a missing or damaged effect is empty, and said once") {
    Data data;
    data.put("particlelist/cut.plist", data.files.getString("particlelist/spark.plist").substr(0, 90));
    data.put("particlelist/nonsense.plist", "\x78\x9c\xff\xfe");
    // Three ways to fail: no file, a file that breaks off after 90 characters, and bytes that are
    // no plist. Each still gives an object, which leaves the scene by itself, while
    // createFightingParticle gives null.
    for (std::string name : {"nothing", "cut", "nonsense"}) {
        CAPTURE(name);
        data.log.take();
        for (int i = 0; i < 3; ++i) {
            SelfParticle* none = ParticleController::createParticle(name, {}, 0, nullptr, true);
            REQUIRE(none);
            data.scene->addChild(none);
        }
        data.run(0.05);
        CHECK(data.scene->getChildrenCount() == 0);
        data.checkOneLineAbout(name + ".plist");
        CHECK(ParticleController::createFightingParticle(name, 1, {}, true) == nullptr);
    }
}

TEST_CASE("the camp fire rests a moment between taps") {
    Data data;
    data.put("particlelist/UiFire_1.plist", "");
    ParticleFireAni* fire = ParticleFireAni::create();
    fire->setPosition(300, 300);
    data.scene->addChild(fire);
    Touch touch(1, {300, 300});
    CHECK(fire->onTouchBegan(&touch, nullptr));
    data.run(0.15);
    CHECK_FALSE(fire->onTouchBegan(&touch, nullptr));
    data.run(0.1);
    // The refused tap came at 0.15 s and this one comes at 0.25 s, just 0.1 s later. That it is
    // taken shows that a refused tap doesn't begin the rest anew.
    CHECK(fire->onTouchBegan(&touch, nullptr));
}

TEST_CASE("skeleton files are read once, and figures outlive a purge") {
    Data data;
    auto* cache = VQSkeletonDataManager::shared();
    SkeletonData* knight = cache->getSkeletonData("Spine/World/knight.json", "World/World_3.atlas", 1);
    REQUIRE(knight);
    // The name of the skeleton file is the key: with another atlas and another last argument the
    // data that was read first comes back.
    CHECK(cache->getSkeletonData("Spine/World/knight.json", "other.atlas", 3) == knight);
    CHECK(cache->isSkeletonExist("Spine/World/knight.json", ""));
    CHECK_FALSE(cache->isSkeletonExist("Spine/World/nobody.json", ""));
    CHECK(cache->getSkeletonData("Spine/World/knight2.json", "World/World_3.atlas", 1) == nullptr);
    CHECK(cache->getAtlasByKey("Spine/World/knight2.json") == nullptr);

    auto* alive = VQSkeletonAnimation::createWithFile("Spine/World/knight.json", "World/World_3.atlas");
    data.scene->addChild(alive);
    VQSkeletonDataManager::purge();
    CHECK(alive->setAnimation(0, "gj_1", true));
    data.run(0.1);
    CHECK(data.recorder->last.vertices.size() == 4);
    CHECK(VQSkeletonDataManager::shared()->getSkeletonData("Spine/World/knight.json", "World/World_3.atlas", 1) != knight);
}

TEST_CASE("a figure whose files are missing or damaged shows nothing, is said once, and comes when they do") {
    struct Row {
        const char* file;
        // Without a value the file is removed; otherwise the text takes the file's place. Cutting
        // four characters from the atlas leaves its region as "body 0 0 10", without the last
        // number.
        std::optional<std::string> text;
    };
    const Row rows[] = {
        {"World/World_3.atlas", {}},
        {"World/World_3.atlas", kAtlas.substr(0, kAtlas.size() - 4)},
        {"World/World_3.atlas", "\xff\x01"},
        {"Spine/World/knight.json", {}},
        {"Spine/World/knight.json", kFigure.substr(0, 70)},
        {"Spine/World/knight.json", "[1, 2]"},
    };
    for (const Row& row : rows) {
        INFO(row.file, ": ", row.text.value_or("missing"));
        Data data;
        const std::string good = data.files.getString(row.file);
        if (row.text) data.put(row.file, *row.text);
        else FileUtils::remove(data.folder + row.file);
        data.files.purgeCachedEntries();
        data.log.take();
        for (int i = 0; i < 3; ++i) {
            auto* figure = VQSkeletonAnimation::createWithFile("Spine/World/knight.json", "World/World_3.atlas");
            data.scene->addChild(figure);
            CHECK(figure->setAnimation(0, "gj_1", true) == nullptr);
        }
        // Held by the test, as it isn't put on the scene. Its try is the fourth use of the broken
        // file, and the log must still hold one line.
        CCSafeObject<VQHeiqishiNode> knight = VQHeiqishiNode::create("m1");
        CHECK(knight->setSpineState("knight", 17, 1, true) == nullptr);
        data.run(0.1);
        CHECK(data.recorder->drawCalls() == 0);
        data.checkOneLineAbout(row.file);
        data.put(row.file, good);
        CHECK(knight->setSpineState("knight", 17, 1, true));
    }
}

TEST_CASE("a battle's unit shows one direction, and counts the rounds of that one") {
    Data data;
    VQSkNode* unit = VQSkNode::create();
    data.scene->addChild(unit);
    CHECK(unit->setSpineState("guard", "yd_1", "W", true) == nullptr);
    for (const char* direction : {"N", "NW", "S", "SW", "W"}) {
        data.put(VQSkNode::getJson("guard", direction), kFigure);
        data.put(VQSkNode::getAtlas("guard", direction), kAtlas);
    }
    int calls = 0;
    auto count = [&] { return CallFunc::create([&] { ++calls; }); };
    // Nine rounds of 0.5 s would take 4.5 s, longer than the 4.1 s that are run, so the single
    // call further down comes from the one round of gj_1, which is 4 s long. Five directions
    // counting together would have made nine rounds in about 1 s.
    REQUIRE(unit->setSpineState("guard", "yd_1", "W", true, count(), 9));
    unit->ShowSkByDirection("N");
    unit->ShowSkByDirection("E");  // isn't drawn
    unit->playSkAnimation("gj_1", false, count(), 1);
    data.run(3.9);
    CHECK(calls == 0);
    CHECK(unit->getSkNode("N")->isVisible());
    CHECK(data.recorder->last.vertices.size() == 4);
    data.run(0.2);
    CHECK(calls == 1);
}

TEST_CASE("a leader is mirrored for the east, and the daily box reports each time") {
    Data data;
    data.put("World/World_7.atlas", kAtlas);
    QJArmyLeaderNode* leader = QJArmyLeaderNode::create("m1");
    for (auto [direction, mirror] : {std::pair(1, 1), {3, -1}}) {
        // A skin that the file lacks doesn't keep the figure from coming. Both directions play
        // SW_standby, and direction 3 just turns the x scale negative.
        VQSkeletonAnimation* figure = leader->setSpineState("knight", "no such skin", direction, true);
        REQUIRE(figure);
        CHECK(figure->getCurrent(0)->getName() == "SW_standby");
        CHECK(figure->getScaleX() == mirror);
    }

    data.put("Dozizedo/Dozizedo_30.atlas", kAtlas);
    data.put("Spine/Dozizedo/DailyactiveViewCell.json", replaceAll(kFigure, "gj_1", "animation"));
    VQDailyActiveNode* box = VQDailyActiveNode::create();
    data.scene->addChild(box);
    int calls = 0;
    for (int round : {1, 2}) {
        // The second round brings no callback, yet the count goes to 2, so the first one is kept.
        // A round of the 4 s animation is over between 1.45 and 1.55 s.
        box->setSpineState("", 0, false, round == 1 ? CallFunc::create([&] { ++calls; }) : nullptr, 1);
        data.run(1.45);
        CHECK(calls == round - 1);
        data.run(0.1);
        CHECK(calls == round);
    }
}

TEST_CASE("a march's figure plays one round a second and reports once") {
    Data data;
    auto* knight = autoreleased(new Knight);
    data.scene->addChild(knight);
    CHECK(knight->setSpineState("nobody", 21, 1, true) == nullptr);
    int calls = 0;
    // The animation is 4 s long, but three rounds are reported between 2.9 and 3.1 s, so each
    // round is squeezed into one second.
    REQUIRE(knight->setSpineState("knight", 17, 1, true, CallFunc::create([&] { ++calls; }), 3));
    CHECK(knight->getloopOneTime() == 4);
    data.run(2.9);
    CHECK(calls == 0);
    data.run(0.2);
    CHECK(calls == 1);
    REQUIRE(knight->setSpineState("knight", 21, 1, true, nullptr, 1));
    data.run(5);
    CHECK(calls == 1);

    knight->setPosition(200, 200);
    knight->setScaleX(-1);
    knight->setScale(1.2f);
    CHECK(knight->getScaleX() == -1.2f);
    // The square reaches 48 to each side of (200, 200), even at a scale of 1.2: 247 and 153 are 47
    // away and count, 249 is 49 away and doesn't.
    CHECK(knight->clickOnHeiQiShi({247, 153}));  // a square of 96
    CHECK_FALSE(knight->clickOnHeiQiShi({249, 200}));
    data.tap({210, 210});
    CHECK(knight->shown == 2);
    knight->onStartCityAttack();
    data.run(10);
    CHECK(knight->arrows == 60);
    for (auto [direction, drawn] : std::map<int, int>{{-1, 0}, {0, 1}, {2, 4}, {7, 2}, {8, 0}})
        CHECK(VQHeiqishiNode::getExchangeDir(direction) == drawn);
}

TEST_CASE("a frame animation ends with its last frame") {
    Data data;
    int ended = 0;
    for (bool remove : {true, false}) {
        CCSafeObject<SpriteSheetAni> bang = SpriteSheetAni::create("bang", 2, remove, 0, 0.5f, 99);
        bang->setCallback([&] { ++ended; });
        data.scene->addChild(bang);
        CHECK(bang->getAnimation()->frames.size() == 4);
        bang->play(0.5f);
        data.run(1.6);  // 0.5 + 2 x 4 x 0.15 = 1.7
        CHECK(bang->getParent());
        data.run(0.15);
        CHECK((bang->getParent() == nullptr) == remove);
    }
    CHECK(ended == 2);

    SpriteSheetAni* endless = SpriteSheetAni::create("bang", 1000000000, true, 0, 0.5f, 99);
    SpriteSheetAni* empty = SpriteSheetAni::create("nothing", 1, true, 0, 0.5f, 99);
    empty->setCallback([&] { ++ended; });
    for (SpriteSheetAni* each : {endless, empty}) {
        data.scene->addChild(each);
        each->play(0.5f);
    }
    // After the wait of 0.5 s, 0.975 s are 6.5 frames of 0.15 s, so the frame is number 6, and 6
    // modulo 4 is bang2. The half frame keeps the check away from a change. The animation without
    // frames has reported its end by then as well.
    data.run(0.5 + 6 * 0.15 + 0.075);
    CHECK(endless->getSpriteFrame() == CCLoadSprite::getSF("bang2.png"));
    CHECK(ended == 3);
}

TEST_CASE("only the number's place in a frame's name is filled") {
    const std::map<std::string, std::string> rows{
        {"a_%d.png", "a_7.png"},
        {"a_%03d.png", "a_007.png"},
        {"%s%n_guard_%d.png", "%s%n_guard_7.png"},
        {"%d_%d", "7_%d"},
        {"%99999d", "%99999d"},
        {"100%", "100%"},
    };
    // The first %d is filled, with zeros in front if it asks for them. A second %d, other
    // conversions, an overlong width and a lone percent sign stay as they are.
    for (auto& [pattern, name] : rows) CHECK(numbered(pattern, 7) == name);
}

TEST_CASE("the pointing arrow bobs at its side of the target") {
    Data data;
    for (const char* name : {"guide_arrow_new.png", "suofang.png"})
        SpriteFrameCache::getInstance().addSpriteFrame(CCLoadSprite::getSF("bang0.png"), name);
    ArrowAni* pointer = ArrowAni::create();
    data.scene->addChild(pointer);
    Node *pulse = pointer->getChildren()[0], *arrow = pointer->getChildren()[1];
    struct Row {
        int width, direction;
        Vec2 start, turn;
        bool pulses;
    };
    // The target begins at (200, 300), and a size of 0 counts as 100. Direction 2 with a width of
    // 300 therefore starts at x = 200 + 150 and y = 300 + 100 + 70, and turns 20 above the
    // target's edge.
    const Row rows[] = {
        {0, 0, {250, 230}, {250, 280}, true},
        {300, 2, {350, 470}, {350, 420}, false},
        {0, 3, {350, 350}, {400, 350}, true},
        {0, 4, {150, 350}, {100, 350}, true},
    };
    for (const Row& row : rows) {
        CAPTURE(row.direction);
        pointer->play({200, 300}, row.width, 0, row.direction);
        CHECK(arrow->getPosition() == row.start);
        CHECK(pulse->isVisible() == row.pulses);
        data.run(0.5);
        CHECK(arrow->getPosition().distance(row.turn) < 3);
    }
    pointer->stop();
    const Vec2 stopped = arrow->getPosition();
    const float size = pulse->getScale();
    data.run(0.2);
    CHECK(arrow->getPosition() == stopped);
    // Stopping holds the arrow, while the pulse goes on.
    CHECK(pulse->getScale() != size);
    pointer->play({}, 0, 0, 5);
    CHECK_FALSE(arrow->isVisible());
}

TEST_CASE("a long line shows only near its ends, and a strip only on screen") {
    Data data;
    SpriteFrame* frame = CCLoadSprite::getSF("bang0.png");  // 100 wide: a quad for each 50
    struct Row {
        float length;
        size_t quad;
        uint32_t opacity;
    };
    // A line of 800 is full in its middle, while one of 1000 is clear there. Of its 20 quads,
    // number 3 starts 150 from one end and number 17 starts at 850, 150 from the other, so both
    // have half the opacity.
    for (Row row : {Row{800, 8, 255}, {1000, 0, 255}, {1000, 3, 127}, {1000, 10, 0}, {1000, 17, 127}}) {
        CCLineSprite* line = CCLineSprite::create(frame, {}, {row.length, 0}, kNotSet, kNotSet, true);
        data.scene->addChild(line);
        data.run(0.025);
        CHECK((data.recorder->last.vertices[row.quad * 4].color >> 24) == row.opacity);
        line->removeFromParent();
    }

    data.put("footprintsingle.png", data.files.getString(SOURCE_DIR "/tests/files/page.png"));
    auto* strip = CCLineBatchedSpriteCell::create(40, 20, {0, 0, 100, 20});
    REQUIRE(strip);
    data.scene->addChild(strip);
    for (auto [x, shown] : {std::pair(700, false), {680, true}, {-60, false}, {300, true}}) {
        strip->setPosition(float(x), 100);
        strip->update(0.15625f);
        CHECK(strip->isVisible() == shown);
    }
    CHECK(strip->getTextureRect().origin.x == -10);  // a period and a quarter
}

TEST_CASE("a march line shows what the screen shows of it") {
    Data data;
    Node* map = Node::create();
    data.scene->addChild(map);
    std::string texture = SOURCE_DIR "/tests/files/page.png";  // 100 x 100
    struct Row {
        Vec2 start, end;
        bool visible;
        float x, length, part;
    };
    const Row rows[] = {
        {{100, 100}, {300, 100}, true, 100, 200, 0},
        {{100, 100}, {5000, 100}, true, 100, 540, 0},
        {{-1030, 100}, {300, 100}, true, 0, 300, 30},  // the pattern goes on where it would be
        {{-250, 100}, {5000, 100}, true, 0, 640, 50},
        {{-250, -10}, {5000, -10}, false, 0, 0, 0},
    };
    // The line is cut to the stage, which is 640 wide. From -1030 to 300 there remain 300 from x =
    // 0, and as 1030 = 10 x 100 + 30, the texture starts 30 in. The second row keeps 640 - 100 =
    // 540.
    for (const Row& row : rows) {
        CAPTURE(row.start.x);
        auto* line = CCLineBatchedSprite::create(row.start, row.end, kNotSet, kNotSet, texture);
        REQUIRE(line);
        map->addChild(line);
        line->update(0.025f);
        CHECK(line->isVisible() == row.visible);
        if (row.visible) {
            CHECK(line->getPositionX() == doctest::Approx(row.x));
            CHECK(std::abs(line->getTextureRect().size.width - row.length) <= 1);
            CHECK(line->getTextureRect().origin.x == doctest::Approx(row.part));
        }
    }
}

TEST_CASE("clips show their part, within those around them") {
    Data data;
    SpriteFrame* frame = CCLoadSprite::getSF("bang0.png");
    struct Row {
        int direction;
        float share;
        Rect shown;
    };
    // The sign picks the side that stays: 0.25 of 100 is 25, at x = 0 for direction 1 and at 75
    // for -1. The outer clip is 30 high, so in the last row the whole picture, 40 high, is cut to
    // 30.
    for (Row row : {Row{1, 0.25f, {0, 0, 25, 40}}, {-1, 0.25f, {75, 0, 25, 40}}, {2, 0.5f, {0, 0, 100, 20}}, {-2, 1, {0, 0, 100, 40}}}) {
        CCClipNode* outer = CCClipNode::create(1000, 30);
        CCClipSprite* sprite = CCClipSprite::createWithSpriteFrame(frame);
        sprite->setAnchorPoint({});
        sprite->setProgressDirection(row.direction);
        sprite->setProgressX(row.share);
        sprite->setProgressY(row.share);
        outer->addChild(sprite);
        data.scene->addChild(outer);
        data.run(0.025);
        auto& list = data.recorder->last;
        REQUIRE(data.recorder->drawCalls() == 1);
        CHECK(list.clips[list.commands.back().clip] == row.shown.intersection({0, 0, 1000, 30}));
        outer->removeFromParent();
    }
}

TEST_CASE("the light on a button stays inside the list around it") {
    Data data;
    CCClipNode* list = CCClipNode::create(640, 100);
    ButtonLightEffect* light = ButtonLightEffect::create({216, 45});
    light->setPosition(300, 100);
    list->addChild(light);
    data.scene->addChild(list);
    data.run(0.375);
    auto& drawn = data.recorder->last;
    REQUIRE(data.recorder->drawCalls() == 1);
    // The light's own part starts at y = 70 and would pass the list's top edge at 100, so 30 of
    // its height is left.
    CHECK(drawn.clips[drawn.commands.back().clip] == Rect(200, 70, 200, 30));
}

TEST_CASE("sprite effects") {
    Data data;
    SpriteFrame* frame = CCLoadSprite::getSF("bang0.png");
    FilterSprite* filter = FilterSprite::createWithSpriteFrame(frame);
    filter->setParam({}, 0.2f, 1, 1);
    CHECK(filter->getFilterMat() == Mat4());
    CHECK(filter->getFilterOffset() == doctest::Approx(0.2));

    CCGradientSprite* gradient = CCGradientSprite::createWithSpriteFrame(frame);
    gradient->setPosition(100, 100);
    data.scene->addChild(gradient);
    auto corner = [&](int i) { return data.recorder->last.vertices[i].color & 0xff; };
    gradient->setColor({255, 0, 0, 255}, {0, 0, 0, 255}, {0, -1});
    data.run(0.025);
    CHECK(corner(0) == 0);
    CHECK(corner(3) == 255);
    // Without compression the colours spread over the diagonal, so a vertical run covers just the
    // middle of them: 0.146 and 0.8536 are (1 - 0.7071) / 2 and (1 + 0.7071) / 2, which gives 37
    // and 217 of 255.
    gradient->setCompressedInterpolation(false);
    data.run(0.025);
    CHECK(corner(0) == int(255 * 0.146f));
    CHECK(corner(3) == int(255 * 0.8536f));
    gradient->removeFromParent();

    // What waves is drawn only near the window.
    CCFlagWaveSprite* flag = CCFlagWaveSprite::create(frame);
    data.scene->addChild(flag);
    for (auto [x, calls] : std::map<float, int>{{100, 1}, {840, 0}}) {
        flag->setPosition(x, 100);
        data.run(0.025);
        CHECK(data.recorder->drawCalls() == calls);
    }
}

TEST_CASE("gains show for a moment, and leave") {
    Data data;
    data.put(
        "ccbi/Sacrifice.ccbi",
        "0 node - 0 0 0 0 0 0\n1 node m_dropNode10_1_1 0 0 0 0 0 0\n1 node m_dropNode10_2_1 50 0 0 0 0 0\n1 node m_dropNode10_10_1 90 0 0 0 0 0\n");
    data.files.purgeCachedEntries();
    struct Listener : Ref {
        int ends = 0;
        void hear(Ref*) { ++ends; }
    } listener;
    CCSafeNotificationCenter::getInstance()->addObserver(&listener, &Listener::hear, "msg_shoot_end_callback");
    struct Row {
        int type, count;
        double life;
    };
    for (const Row& row : {Row{1, 1, 1}, {1, 2, 1}, {1, 3, 1}, {4, 10, 0.5}, {77, 2, 1}}) {
        data.scene->addChild(DropSacrificeAnim::create(row.type, row.count, {300, 300}));
        // Looks 0.1 s before and 0.1 s after the end, so a gain that stays too long fails as well
        // as one that goes too early. Each end also sends the message that the listener counts,
        // five in all.
        data.run(row.life - 0.1);
        CHECK(data.scene->getChildrenCount() == 1);
        data.run(0.2);
        CHECK(data.scene->getChildrenCount() == 0);
    }
    CHECK(listener.ends == 5);

    std::string sounds;
    // playSound is shared beyond this test, so it is exchanged here and put back as the last step;
    // until then the names of the sounds are collected.
    const auto playSound = std::exchange(ControlButton::playSound, [&](const std::string& sound) { sounds += sound + " "; });
    data.put("ccbi/SacrificeParachute.ccbi", "0 node - 0 0 0 0 0 0\n1 node m_mainNode 0 0 0 0 0 0\n");
    ParachuteAnim* parachute = ParachuteAnim::create(3);
    parachute->setPosition(100, 100);
    data.scene->addChild(parachute);
    data.run(0.7);
    CHECK(data.scene->getChildrenCount() == 0);
    CHECK(sounds == "harvest_farm ");

    FlyCBuildView* gained = FlyCBuildView::create();  // without its layout
    data.scene->addChild(gained);
    gained->onShowInfo(120, 0);
    data.run(1);
    CHECK_FALSE(gained->isVisible());
    DropRdCCB* rain = DropRdCCB::create(4);
    data.scene->addChild(rain);
    data.run(2.9);
    CHECK(rain->getChildrenCount() == 29);
    data.run(0.2);
    // The rain has gone after 3.1 s. The one child left is the gained view, which hides itself but
    // stays on the scene.
    CHECK(data.scene->getChildrenCount() == 1);
    // A minus sign isn't counted as a digit: -123 gets no comma, -1000 gets one.
    for (auto [number, text] :
         std::map<long long, const char*>{{0, "0"}, {999, "999"}, {-1000, "-1,000"}, {1234567, "1,234,567"}, {-123, "-123"}})
        CHECK(CC_CMDITOAL(number) == text);
    ControlButton::playSound = playSound;
}

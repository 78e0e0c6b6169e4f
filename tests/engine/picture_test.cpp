// One scene with a bit of everything, beside pictures of it that a person has looked at (tests/files/picture-*.png, half size).
// When it has changed on purpose: look at the new ones, which a failing run leaves in the build folder, and copy them there.
#include "Ext/GUI/BAMovieClip.h"
#include "Ext/GUI/ClipNodes.h"
#include "Ext/GUI/SmallWidgets.h"
#include "Ext/GUI/SpriteEffects.h"
#include "Ext/GUI/SpriteSheetAni.h"
#include "Ext/GUI/TipsView.h"
#include "engine/base/random.h"
#include "engine/fx/particles.h"
#include "engine/gfx/backend_gles.h"
#include "engine/host/files.h"
#include "engine/host/view.h"
#include "engine/scene/action_manager.h"
#include "engine/scene/clip.h"
#include "engine/scene/director.h"
#include "engine/scene/nine_slice.h"
#include "engine/scene/progress.h"
#include "engine/scene/render_texture.h"
#include "engine/skeleton/skeleton_node.h"
#include "engine/text/label.h"
#include "scene/marches/SkeletonActors.h"
#include "scene/world/LineSprites.h"
#include "tests/game.h"
#include "tests/test.h"
#include "view/kit/GainAnimations.h"
#include "view/tutorial/HelpViews.h"

namespace {
// A sheet with one frame of 48 x 48: a plate with a light edge, a notch in each corner and a red disc.
const Rect kPlate{100, 60, 48, 48};
// Paints the plate into an otherwise transparent sheet and makes a new texture with each call. The
// green of the plate's body grows with y, by 2 a row, so a picture that comes out upside down
// looks different too.
Texture* art() {
    auto pixels = std::make_shared<Pixels>(Pixels{256, 256, Pixels::rgba, decltype(Pixels::bytes)(256 * 256 * 4, 0)});
    for (int y = 0; y < 48; ++y)
        for (int x = 0; x < 48; ++x) {
            // The distance to the nearest border gives the edge, the sum of the distances to the
            // nearest two borders gives the slanted notch. At (3, 4) the sum is 7 and the pixel
            // stays clear; at (8, 0) the sum is 8 and the edge distance 0, so it is light.
            int edge = std::min({x, y, 47 - x, 47 - y}), corner = std::min(x, 47 - x) + std::min(y, 47 - y);
            bool disc = std::hypot(x - 23.5f, y - 23.5f) < 12;
            Color4B color = corner < 8 ? Color4B(0, 0, 0, 0)
                            : edge < 3 ? Color4B(230, 220, 160)
                            : disc     ? Color4B(210, 60, 40)
                                       : Color4B(50, uint8_t(80 + 2 * y), 110);
            // Rows are 256 pixels of 4 bytes, so the plate's first pixel lands at byte (60 * 256 +
            // 100) * 4 = 61840.
            std::memcpy(&pixels->bytes[(size_t(kPlate.origin.y + y) * 256 + size_t(kPlate.origin.x + x)) * 4], &color, 4);
        }
    return Texture::create(pixels);
}

// Hands the node back with its own type, so that it can be placed inside the call that adds it.
template <class T> T* placed(T* node, float x, float y) {
    node->setPosition(x, y);
    return node;
}

// Most heights are measured down from the window's top, while the fire and the figure stand at
// fixed heights above the bottom. One layout thus serves windows of different heights, but its
// middle grows or shrinks with them.
void fillScene(Scene* scene, Size window) {
    SpriteFrame* frame = SpriteFrame::createWithTexture(art(), kPlate);
    scene->addChild(LayerGradient::create({70, 90, 80}, {20, 20, 40}));
    float top = window.height;

    // The inner rectangle leaves 10 pixels on each side (10 + 28 + 10 = 48). The notches reach 8
    // pixels in, so they lie wholly in the corners, which keep their size while the middle is
    // stretched.
    auto* plate = Scale9Sprite::createWithSpriteFrame(frame, {10, 10, 28, 28});
    plate->setPreferredSize({300, 120});
    scene->addChild(placed(plate, 170, top - 80));
    Sprite* gray = Sprite::createWithSpriteFrame(frame);
    gray->setGray(true);
    gray->setScale(2);
    gray->setRotation(20);
    scene->addChild(placed(gray, 400, top - 80));
    auto* ring = ProgressTimer::create(Sprite::createWithSpriteFrame(frame));
    ring->setPercentage(65);
    ring->setScale(2);
    scene->addChild(placed(ring, 550, top - 80));

    // Only where both rectangles lie does the picture show.
    auto* outer = ClipNode::create({150, 100});
    auto* inner = ClipNode::create({150, 100});
    // At three times its size the plate is 144 wide and fills what the two clips share: in the
    // outer one's coordinates x from 50 to 150 and y from 30 to 100. What is seen there is cut by
    // the clips, not by the plate's own border.
    Sprite* large = Sprite::createWithSpriteFrame(frame);
    large->setScale(3);
    outer->addChild(placed(inner, 50, 30));
    inner->addChild(placed(large, 50, 50));
    scene->addChild(placed(outer, 30, top - 270));

    auto* cover = RenderTexture::create(200, 120);
    cover->clear(0, 0, 0, 0.8f);
    // This sprite never joins the scene. It is drawn once into the texture, at the middle of its
    // 200 x 120, and has to come after the clear, which would wipe it out.
    Sprite* hole = Sprite::createWithSpriteFrame(frame);
    hole->setBlendFunc(kBlendCut);
    hole->setScale(2);
    cover->draw(placed(hole, 100, 60));
    scene->addChild(placed(cover, 330, top - 220));

    auto* wave = CCFlagWaveSprite::create(frame);
    wave->setScale(2.5f);
    scene->addChild(placed(wave, 540, top - 220));

    Label* english =
        Label::createWithSystemFont("The gate holds. Behind it, eleven hundred survivors wait for the last convoy of the winter.", "", 24);
    english->setDimensions(280, 0);
    scene->addChild(placed(english, 160, top - 380));
    Label* chinese = Label::createWithSystemFont("大门守住了。门后，一千一百名幸存者正在等待冬天的最后一支车队。", "", 24);
    // A width with height 0 wraps the text and lets it grow downwards as far as it needs. This
    // text has no spaces, so its lines must break between characters.
    chinese->setDimensions(280, 0);
    chinese->enableOutline({0, 0, 0}, 2);
    scene->addChild(placed(chinese, 480, top - 380));

    // The particles' spread is random. With a fixed seed, set before the first update, the fire
    // comes out the same in each run; another user of this source in between would change the
    // picture.
    randomSource().seed(5);
    ParticleEffect effect;
    effect.count = 60;
    auto& s = effect.settings;
    s.duration = -1;
    s.life = 1;
    s.angle = 90;
    s.angleVariance = 40;
    s.speed = 160;
    s.startSize = 30;
    s.endSize = 4;
    s.startColor = {1, 0.6f, 0.1f, 0.8f};
    s.endColor = {1, 0, 0, 0};
    s.blendSource = 770;
    s.blendDestination = 1;
    auto* fire = autoreleased(new ParticleSystemQuad());
    fire->initWithEffect(effect);
    fire->setTexture(Texture::white());
    scene->addChild(placed(fire, 150, 150));
    // Forty steps of 0.025 make one second, the life of a particle, so the picture shows the fire
    // at its full height and not just starting.
    for (int i = 0; i < 40; ++i) fire->update(0.025f);

    SkeletonAtlas* atlas = SkeletonAtlas::parse("page " SOURCE_DIR "/tests/files/page.png\narm 0 0 40 100\n", "atlas");
    // Both slots show the same picture, 100 high and moved up by 50, so that its lower end sits on
    // the bone. The hand hangs on the arm 90 higher, which makes the two pictures overlap by 10 at
    // the joint.
    const char* figure =
        R"({"bones": [{"name": "root"}, {"name": "arm", "parent": "root", "x": 20}, {"name": "hand", "parent": "arm", "y": 90}],
        "slots": [{"name": "a", "bone": "arm", "picture": "arm"}, {"name": "b", "bone": "hand", "picture": "arm", "color": [1, 0.5, 0.5, 1]}],
        "skins": {"default": {"a": {"arm": {"y": 50}}, "b": {"arm": {"y": 50}}}},
        "animations": {"wave": {"length": 1, "tracks": [{"bone": "hand", "set": "rotation", "keys": [[0, 0], [1, -120]]}]}}})";
    auto* arm = SkeletonNode::create(SkeletonData::parse(figure, "figure", atlas));
    arm->setAnimation(0, "wave", false);
    // Half of the animation's one second turns the hand to -60, halfway between its keys 0 and
    // -120.
    arm->update(0.5f);
    scene->addChild(placed(arm, 400, 60));
}

// The toolkit's sprites that change their picture, and its lines.
void fillEffects(Scene* scene, Size) {
    // Several of these sprites take a path and not a frame, so the plate is first written as a PNG
    // of its own. That must happen before the first of them is created.
    const std::string file = BUILD_DIR "/picture-plate.png";
    std::vector<uint8_t> png;
    // 48 pixels of plate with 8 empty ones on each side make 64; the blur has room to spread
    // there.
    auto plate = std::make_shared<Pixels>(Pixels{64, 64, Pixels::rgba, decltype(Pixels::bytes)(64 * 64 * 4, 0)});
    const auto sheet = art()->pixels;
    // Copies the plate row by row. The 60 and 100 repeat the origin of kPlate, and the 48 its
    // size, so they have to change together with it.
    for (size_t y = 0; y < 48; ++y) std::memcpy(&plate->bytes[((y + 8) * 64 + 8) * 4], &sheet->bytes[((60 + y) * 256 + 100) * 4], 48 * 4);
    encodePng(*plate, png);
    FileUtils::write(file, png.data(), png.size());
    SpriteFrame* frame = SpriteFrame::createWithTexture(art(), kPlate);
    scene->addChild(LayerColor::create({40, 50, 45, 255}));

    auto* blurred = SpriteBlur::create(file);
    blurred->setBlurSize(3);
    auto* faded = CCGradientSprite::create(file);
    faded->setColor({255, 255, 255, 255}, {255, 255, 255, 0}, {1, 0});
    auto* filtered = FilterSprite::create(file);
    filtered->setParam({}, 0.2f, 1.3f, 0.4f);
    auto* half = CCClipSprite::createWithSpriteFrame(frame);
    half->setProgressDirection(CCClipSprite::fromLeft);
    half->setProgressX(0.5f);
    auto clipped = [&](Node* clip) {
        Sprite* large = Sprite::createWithSpriteFrame(frame);
        large->setScale(1.5f);
        clip->addChild(large);
        return clip;
    };
    Node* sprites[] = {CCGraySprite::create(file),
                       blurred,
                       faded,
                       filtered,
                       CCCloudWaveSprite::create(file),
                       half,
                       clipped(ClippingNodeExt::createCircle({50, 50}, {})),
                       clipped(ClippingNodeExt::createRect({30, 30}, {}))};
    for (int i = 0; Node * sprite : sprites) {
        sprite->setScale(2.2f);
        // Four to a row: the sprite with i = 5 stands in column 1 of row 1, at (85 + 155, 740 -
        // 170) = (240, 570). A picture of 64 at scale 2.2 is 141 wide and fits the step of 155.
        scene->addChild(placed(sprite, 85 + i % 4 * 155, 740 - i / 4 * 170));
        ++i;
    }

    Node* lines = CCLineBatchedLayer::create();
    scene->addChild(lines);
    for (Node* line : std::initializer_list<Node*>{CCPathSprite::create({40, 400}, {600, 340}, file, 40),
                                                   CCLineSprite::create(frame, {40, 280}, {600, 220}, kNotSet, 40),
                                                   CCLineSprite::create(frame, {600, 100}, {40, 140}, 30, 40, true)}) {
        lines->addChild(line);
        // This scene is never entered, so no scheduler drives the lines; they are moved on by half
        // a second by hand.
        line->update(0.5f);
    }
}

// What moves, at one moment, with the game's own pictures. Each is large, so that a fault of one is more than a test lets pass.
void fillMoving(Scene* scene, Size) {
    // The sheets come first, since the nodes below look for their frames by name. They are read
    // from the root that the test case sets before it calls compare.
    auto& frames = SpriteFrameCache::getInstance();
    for (const char* sheet : {"Common/Common_0",
                              "Common/Common_1000",
                              "Dozizedo/Dozizedo_28",
                              "Dozizedo/Dozizedo_14",
                              "Battle/Battle_soldier",
                              "Battle/Battle_zombie"})
        frames.addSpriteFramesWithFile(sheet + std::string(".plist"));
    scene->addChild(LayerColor::create({40, 50, 45, 255}));
    auto add = [&](Node* node, float x, float y, float scale) {
        node->setScale(scale);
        scene->addChild(placed(node, x, y));
    };
    // Steps actions and then timers by fixed frames of 0.025, so that the moment of the picture
    // doesn't depend on the clock.
    auto run = [](int frames) {
        for (int i = 0; i < frames; ++i) {
            ActionManager::getInstance().update(0.025f);
            Scheduler::getInstance().update(0.025f);
        }
    };
    // Nodes move only in a running scene, so it is entered before anything is added; compare
    // leaves it again.
    scene->onEnter();
    add(ParachuteAnim::create(0), 530, 400, 1.5f);
    // The parachute gets a head start of 34 frames. With the 12 at the end it has run for 46, or
    // 1.15 seconds, when the others have run for 0.3.
    run(34);
    VQSkNode* unit = VQSkNode::create();
    unit->setSpineState("a010", "attack", "N", true);
    unit->ShowSkByDirection("SW");
    unit->playSkAnimation("move", true);
    add(unit, 260, 820, 4);
    SpriteSheetAni* film = SpriteSheetAni::create("a010_0_W_die_", 1, false, 0, 0.5f, 99);
    film->play();
    add(film, 300, 760, 4.5f);
    ArrowAni* arrow = ArrowAni::create();
    arrow->play({}, 100, 100, 4);
    add(arrow, 220, 400, 1.7f);
    add(ButtonLightEffect::create({216, 80}), 260, 270, 2.2f);
    add(CCLineBatchedSpriteCell::create(10, 16, {0, 0, 144, 32}), 320, 90, 4);
    run(12);
}

// Draws what fill puts into a scene, without a window on the screen, and compares the result at
// half size with the known picture of that name. The view has to exist before the backend, and the
// frame size has to be set before fill is given the window's size.
void compare(const std::string& name, int width, int height, void (*fill)(Scene*, Size)) {
    Director* director = Director::getInstance();
    INFO(name);
    auto view = View::openOffscreen(width, height);
    REQUIRE(view);
    auto backend = makeGlesBackend(width, height);
    director->setFrameSize({float(width), float(height)});
    Size window = director->getWinSize();
    CCSafeObject<Scene> scene = Scene::create();
    fill(scene, window);
    Renderer renderer;
    renderer.begin(window, Mat4::orthographic(window.width, window.height), 1.5f);
    renderer.clear({0, 0, 0, 1});
    scene->visit(renderer, Affine(), true);
    renderer.finish(*backend);
    auto picture = scaledDown(*backend->readScreen(), width / 2, height / 2);
    // fillMoving enters its scene and the other fills don't, hence the question.
    if (scene->isRunning()) scene->onExit();
    scene = nullptr;
    // Later tests count on the usual size. The pool is drained here, while view and backend still
    // exist, so that nodes it holds don't outlive them.
    director->setFrameSize({640, 852});
    AutoreleasePool::current().drain();

    auto known = decodeFile(std::string(SOURCE_DIR "/tests/files/") + name);
    // Starts with more than there are pixels, so a known picture that is absent or of another size
    // counts as different throughout.
    size_t different = picture->bytes.size();
    if (known && known->bytes.size() == picture->bytes.size()) {
        different = 0;
        for (size_t i = 0; i < picture->bytes.size(); i += 4) {
            int most = 0;
            // A pixel counts by its worst channel of red, green and blue; alpha is left out. A
            // green of 124 against 100 still passes, 125 counts.
            for (size_t c = i; c < i + 3; ++c) most = std::max(most, std::abs(picture->bytes[c] - known->bytes[c]));
            different += most > 24;
        }
    }
    // At 640 x 852 the half picture has 320 * 426 = 136320 pixels, so 1363 of them may differ and
    // 1364 may not.
    CHECK(different * 100 < picture->bytes.size() / 4);  // one pixel in a hundred
    // CHECK goes on after a failure, so the new picture still gets written below for someone to
    // look at.
    if (different * 100 < picture->bytes.size() / 4) return;
    std::vector<uint8_t> png;
    encodePng(*picture, png);
    FileUtils::write(std::string(BUILD_DIR "/") + name, png.data(), png.size());
}
}

TEST_CASE("the scene looks as it did") {
    for (auto [width, height] : {std::pair{640, 852}, {640, 1136}, {768, 1024}})
        compare(fmt::format("picture-{}x{}.png", width, height), width, height, fillScene);
}

TEST_CASE("the toolkit's effects look as they did") { compare("picture-effects.png", 640, 852, fillEffects); }

TEST_CASE("figures, arrow, light and parachute look as they did") {
    auto& files = FileUtils::getInstance();
    const std::string packaged = files.getPackagedPath();
    // The pictures and sheets are taken from the build folder's data. The writable path is passed
    // on as it was, and the former root is put back after the comparison for the tests that
    // follow.
    files.setRoots(BUILD_DIR "/data/", files.getWritablePath());
    compare("picture-moving.png", 640, 852, fillMoving);
    files.setRoots(packaged, files.getWritablePath());
}

TEST_CASE("help page, guide's tip and check box look as they did") {
    Game game({.screen = "640x852"});  // for its layouts, sheets and texts
    compare("picture-help.png", 640, 852, [](Scene* scene, Size) { scene->addChild(HelpView::create()); });
    compare("picture-tip.png", 640, 852, [](Scene* scene, Size window) {
        Node* tip = TipsGuideView::create("Soldiers who come back wounded wait in the hospital. Heal them before the next attack.");
        tip->setAnchorPoint(kAnchorMiddle);
        scene->addChild(placed(tip, window.width / 2, window.height / 2 + 150));
        // Both states stand side by side, unselected on the left and selected on the right, so
        // that one picture covers them.
        for (bool selected : {false, true}) {
            Node* box = CheckBox::create(selected, "bgKuang_3.png");
            box->setScale(2.4f);
            scene->addChild(placed(box, selected ? 480 : 160, 200));
        }
    });
}

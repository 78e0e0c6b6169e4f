/*
 * Checks how pictures are decoded, drawn and kept. Small files of each kind are put together byte
 * by byte, decoded, and then damaged at random with fixed seeds. Scenes are drawn through the GLES
 * backend into an offscreen view, and single points of the picture are compared by colour. Canvas
 * changes the shared Director and puts it back at its end, so one may live at a time. The texture
 * cache is shared as well, so tests that load files also remove what they added.
 */
#include "engine/base/weak.h"
#include "engine/gfx/backend_gles.h"
#include "engine/gfx/decoders.h"
#include "engine/host/files.h"
#include "engine/host/threads.h"
#include "engine/host/view.h"
#include "engine/scene/clip.h"
#include "engine/scene/director.h"
#include "engine/scene/render_texture.h"
#include "tests/test.h"
#include <csetjmp>
#include <jpeglib.h>
#include <lz4.h>
#include <random>
#include <zlib.h>

namespace {
using File = std::vector<uint8_t>;

// Appends the parts in the order they are written, which the comma fold guarantees, so a call
// reads like the layout of the file.
template <class... Parts> File joined(const Parts&... parts) {
    File file;
    (file.insert(file.end(), std::begin(parts), std::end(parts)), ...);
    return file;
}
File bytes(std::string_view text) { return {text.begin(), text.end()}; }
// Writes the highest byte first: of two bytes the first is value >> 8, the second the value
// itself. The size may be at most 4, the width of the value.
File big(uint32_t value, int size) {
    File out;
    while (size--) out.push_back(uint8_t(value >> 8 * size));
    return out;
}
File little(uint32_t value, int size) {
    File out = big(value, size);
    std::reverse(out.begin(), out.end());
    return out;
}

// All 8 x 4 and of one colour, written as each kind of file stores it.
constexpr int kWidth = 8, kHeight = 4;
// The pixel is given as it is stored, so its length sets the format: four bytes for 32 bits, three
// for RGB, two for 16 bits.
File solid(std::vector<uint8_t> pixel) {
    File out;
    for (int i = 0; i < kWidth * kHeight; ++i) out.insert(out.end(), pixel.begin(), pixel.end());
    return out;
}
// The colour is already multiplied by its alpha, as the example expects it back. PNG stores
// colours unmultiplied, so the way there and back can round a channel by one.
File png(Color4B premultiplied) {
    const File colors = solid({premultiplied.r, premultiplied.g, premultiplied.b, premultiplied.a});
    Pixels pixels{kWidth, kHeight, Pixels::rgba, {colors.begin(), colors.end()}};
    File out;
    REQUIRE(encodePng(pixels, out));
    return out;
}
File jpeg(Color3B color) {
    jpeg_compress_struct writer;
    jpeg_error_mgr errors;
    writer.err = jpeg_std_error(&errors);
    jpeg_create_compress(&writer);
    // With no buffer given, libjpeg allocates one itself. Pointer and size are final only after
    // jpeg_finish_compress, and the buffer is released with free once it is copied.
    unsigned char* out = nullptr;
    unsigned long size = 0;
    jpeg_mem_dest(&writer, &out, &size);
    writer.image_width = kWidth;
    writer.image_height = kHeight;
    writer.input_components = 3;
    writer.in_color_space = JCS_RGB;
    jpeg_set_defaults(&writer);
    jpeg_set_quality(&writer, 100, true);
    jpeg_start_compress(&writer, true);
    File pixels = solid({color.r, color.g, color.b});
    for (int y = 0; y < kHeight; ++y) {
        JSAMPROW row = &pixels[size_t(y) * kWidth * 3];
        jpeg_write_scanlines(&writer, &row, 1);
    }
    jpeg_finish_compress(&writer);
    jpeg_destroy_compress(&writer);
    File file(out, out + size);
    std::free(out);
    return file;
}
// The header holds the size of the data as stored, which is the packed size when it is compressed.
// The flag among the four bytes before it tells the reader which of the two it has.
File packed(Color4B color, bool compressed) {
    File data = solid({color.r, color.g, color.b, color.a});
    if (compressed) {
        // Room for the worst case first, then cut to the length that LZ4 reports; otherwise the
        // header would count unused bytes.
        File block(size_t(LZ4_compressBound(int(data.size()))));
        block.resize(size_t(LZ4_compress_default(
            reinterpret_cast<char*>(data.data()), reinterpret_cast<char*>(block.data()), int(data.size()), int(block.size()))));
        data = block;
    }
    return joined(
        bytes("FPX1"), little(kWidth, 2), little(kHeight, 2), File{0, uint8_t(compressed), 0, 0}, little(uint32_t(data.size()), 4), data);
}
// Both halves of a block 0x88, 0x44, 0xCC, the smallest step up.
const File etc1Block{0x88, 0x44, 0xCC, 0, 0, 0, 0, 0};
// A block covers 4 x 4 pixels, so the picture needs two side by side. Its sides are multiples of
// 4, so the padded size equals the real one.
File pkm() {
    return joined(bytes("PKM 10"), big(0, 2), big(kWidth, 2), big(kHeight, 2), big(kWidth, 2), big(kHeight, 2), etc1Block, etc1Block);
}
// The header keeps the unpacked size, high byte first, as the reader needs it before inflating.
// compress sets size to the true length, and the rest of the buffer is cut off.
File ccz(const File& pvr) {
    uLongf size = compressBound(pvr.size());
    File data(size);
    compress(data.data(), &size, pvr.data(), pvr.size());
    data.resize(size);
    return joined(bytes("CCZ!"), big(0, 2), big(1, 2), big(0, 4), big(uint32_t(pvr.size()), 4), data);
}
// The header is 52 bytes, the number it starts with, and height comes before width. The 20 bytes
// left at 0 put the mark "PVR!" at byte 44.
File oldPvr(uint32_t kind, const File& pixels) {
    return ccz(joined(little(52, 4),
                      little(kHeight, 4),
                      little(kWidth, 4),
                      little(0, 4),
                      little(kind, 4),
                      little(uint32_t(pixels.size()), 4),
                      File(20),
                      bytes("PVR!"),
                      little(1, 4),
                      pixels));
}
// The kind must be 8 bytes, here four channel letters and their four widths, or the fields after
// it would move.
File newPvr(const File& kind, const File& pixels) {
    return ccz(joined(bytes("PVR\x03"), little(0, 4), kind, File(8), little(kHeight, 4), little(kWidth, 4), File(20), pixels));
}

struct Example {
    const char* name;
    File file;
    Color4B color;
    int tolerance = 0;
};
// For 16 bits the bytes 0x34, 0x12 are the number 0x1234 with four bits to a channel, and each
// digit is doubled: 0x1 becomes 0x11. Without alpha, 0xF81F has full red and blue and no green.
// JPEG is not exact even at quality 100, so it may be off by 3.
std::vector<Example> examples() {
    return {
        {"png", png({100, 50, 0, 128}), {100, 50, 0, 128}, 1},
        {"jpeg", jpeg({200, 100, 50}), {200, 100, 50, 255}, 3},
        {"packed", packed({1, 2, 3, 4}, true), {1, 2, 3, 4}},
        {"packed, uncompressed", packed({1, 2, 3, 4}, false), {1, 2, 3, 4}},
        {"pkm", pkm(), {0x88 + 2, 0x44 + 2, 0xCC + 2, 255}},
        {"old pvr, 32 bits", oldPvr(0x12, solid({1, 2, 3, 4})), {1, 2, 3, 4}},
        {"old pvr, 16 bits", oldPvr(0x10, solid({0x34, 0x12})), {0x11, 0x22, 0x33, 0x44}},
        {"old pvr, no alpha", oldPvr(0x13, solid({0x1F, 0xF8})), {255, 0, 255, 255}},
        {"new pvr, 32 bits", newPvr(joined(bytes("rgba"), File{8, 8, 8, 8}), solid({1, 2, 3, 4})), {1, 2, 3, 4}},
    };
}

// An offscreen picture of 64 x 64 points, two pixels each, that scenes are drawn into.
struct Canvas {
    Director* director = Director::getInstance();
    std::unique_ptr<View> view = View::openOffscreen(128, 128);
    CCSafeObject<Scene> scene;
    std::shared_ptr<Pixels> picture;
    // The view is opened before this body runs, so the backend finds its context. A width of 64
    // points on 128 pixels gives the two pixels for each point.
    Canvas() {
        REQUIRE(view);
        director->setBackend(makeGlesBackend(128, 128));
        director->setDesignWidth(64);
        director->setFrameSize({128, 128});
        scene = Scene::create();
        director->runWithScene(scene);
    }
    // The scene and the pool are emptied while the backend is still set and the view still open,
    // so what they hold can give back its graphics memory. The design width and frame size return
    // to the values that other tests expect.
    ~Canvas() {
        director->runWithScene(nullptr);
        scene = nullptr;
        AutoreleasePool::current().drain();
        director->setBackend(nullptr);
        director->setDesignWidth(640);
        director->setFrameSize({640, 852});
    }
    void draw() {
        director->drawScene();
        picture = director->getBackend()->readScreen();
    }
    // "r" red, "g" green, "b" blue, "w" white, "." black, "?" anything else; of a point.
    char at(float x, float y) const {
        // Points count from the bottom and rows from the top, so (5, 5) is row 117, column 10.
        // Coordinates must lie from 0 to below 64, and draw() must have run before.
        const uint8_t* p = &picture->bytes[(size_t(127 - int(y * 2)) * 128 + size_t(x * 2)) * 4];
        // The match is exact, so a blended edge gives '?'. Test points therefore keep away from
        // edges.
        for (auto [name, r, g, b] : {std::tuple{'r', 255, 0, 0}, {'g', 0, 255, 0}, {'b', 0, 0, 255}, {'w', 255, 255, 255}, {'.', 0, 0, 0}})
            if (p[0] == r && p[1] == g && p[2] == b) return name;
        return '?';
    }
    std::string at(const std::vector<Vec2>& points) const {
        std::string names;
        for (Vec2 point : points) names += at(point.x, point.y);
        return names;
    }
};
constexpr Color4B kRed{255, 0, 0}, kGreen{0, 255, 0}, kBlue{0, 0, 255};

LayerColor* box(Color4B color, Rect place) {
    auto* layer = LayerColor::create(color, place.size.width, place.size.height);
    layer->setPosition(place.origin);
    return layer;
}
}

TEST_CASE("a picture's kind is told by its first bytes") {
    for (const Example& example : examples()) {
        INFO(example.name);
        auto pixels = decodePicture(example.file.data(), example.file.size());
        REQUIRE(pixels);
        CHECK(pixels->width == kWidth);
        CHECK(pixels->height == kHeight);
        // ETC1 stays packed after decoding, as a graphics card can take it like that, so it is
        // unpacked before colours are compared.
        if (pixels->kind == Pixels::etc1) pixels = withoutEtc1(*pixels);
        // The last pixel is compared because it is also wrong when the data began at a wrong byte
        // or rows were lost.
        const uint8_t* last = &pixels->bytes[pixels->bytes.size() - 4];
        int expected[] = {example.color.r, example.color.g, example.color.b, example.color.a};
        for (int c = 0; c < 4; ++c) CHECK(std::abs(last[c] - expected[c]) <= example.tolerance);
    }
}

TEST_CASE("damaged pictures give nothing, and take little memory") {
    std::mt19937 random(1);
    for (const Example& example : examples())
        for (int i = 0; i < 2000; ++i) {
            File file = example.file;
            // Every fourth file is cut, sometimes down to nothing.
            if (i % 4 == 0) file.resize(random() % file.size());
            // One to four bytes change. In odd rounds they lie within the first 60, where the
            // headers are, since changes across a whole file would seldom hit a size or a format
            // there.
            for (unsigned changes = random() % 4 + 1; changes-- && !file.empty();)
                file[random() % (i % 2 ? std::min<size_t>(file.size(), 60) : file.size())] = uint8_t(random());
            auto pixels = decodePicture(file.data(), file.size());
            // Damage may still leave a readable picture, but no header may talk the decoder into
            // more than 64 MB.
            if (pixels) CHECK(pixels->bytes.size() <= 64 << 20);
        }
}

TEST_CASE("blocks look the same from the graphics card and without it") {
    Canvas canvas;
    std::mt19937 random(7);
    auto pixels = std::make_shared<Pixels>(Pixels{128, 128, Pixels::etc1, decltype(Pixels::bytes)(etc1Size(128, 128), 0)});
    for (size_t block = 0; block < pixels->bytes.size(); block += 8) {
        for (size_t i = 0; i < 8; ++i) pixels->bytes[block + i] = uint8_t(random());
        // With this bit set the second colour is the first plus a step from -4 to 3. Keeping the
        // first five bits between 4 and 27 holds the sum between 0 and 30, which fits; outside
        // that range decoders may differ.
        if (pixels->bytes[block + 3] & 2)  // second colours beyond the range mean nothing
            for (size_t i = 0; i < 3; ++i) pixels->bytes[block + i] = uint8_t((pixels->bytes[block + i] & 7) | (4 + random() % 24) << 3);
    }
    auto expected = withoutEtc1(*pixels);
    auto* sprite = Sprite::createWithTexture(Texture::create(pixels));
    // 128 pixels on 64 points of two pixels each: one texel falls on one pixel, so both pictures
    // can be compared byte by byte.
    sprite->setScale(0.5f);
    sprite->setPosition(32, 32);
    canvas.scene->addChild(sprite);
    canvas.draw();
    int different = 0;
    for (size_t i = 0; i < expected->bytes.size(); ++i) different += std::abs(expected->bytes[i] - canvas.picture->bytes[i]) > 1;
    CHECK(different == 0);
}

TEST_CASE("clips, masks and targets show what they should") {
    Canvas canvas;
    SUBCASE("nested clips, and one inside a target") {
        // Outer covers 0 to 20 and inner 10 to 30, so green may show only where they overlap, 10
        // to 20. The points (25, 15) and (15, 25) lie in inner but outside outer and stay black.
        auto* outer = ClipNode::create({20, 20});
        auto* inner = ClipNode::create({20, 20});
        inner->setPosition(10, 10);
        outer->addChild(box(kRed, {0, 0, 64, 64}));
        outer->addChild(inner);
        inner->addChild(box(kGreen, {-10, -10, 64, 64}));
        canvas.scene->addChild(outer);
        canvas.draw();
        CHECK(canvas.at({{5, 5}, {15, 15}, {25, 15}, {15, 25}}) == "rg..");
    }
    SUBCASE("a mask, and its opposite") {
        // The long side runs along x + y = 40. So (5, 5) is inside, (30, 30) is outside but still
        // under the blue box, and (60, 60) is beyond the box, red both times.
        auto* mask = StencilNode::create(DrawPolygon::create({{0, 0}, {40, 0}, {0, 40}}));
        mask->addChild(box(kBlue, {0, 0, 50, 50}));
        canvas.scene->addChild(box(kRed, {0, 0, 64, 64}));
        canvas.scene->addChild(mask);
        canvas.draw();
        CHECK(canvas.at({{5, 5}, {30, 30}, {60, 60}}) == "brr");
        mask->setInverted(true);
        canvas.draw();
        CHECK(canvas.at({{5, 5}, {30, 30}, {60, 60}}) == "rbr");
    }
    SUBCASE("a hole in a cover that keeps its content") {
        auto* cover = RenderTexture::create(64, 64);
        cover->setPosition(32, 32);
        cover->clear(0, 0, 1, 1);
        CCSafeObject<LayerColor> hole = box({255, 255, 255}, {10, 40, 10, 10});
        hole->setBlendFunc(kBlendCut);
        // Drawn into the cover once, while the loop below shows two frames: the hole must last
        // without being drawn again.
        cover->draw(hole.get());
        canvas.scene->addChild(box(kRed, {0, 0, 64, 64}));
        canvas.scene->addChild(cover);
        for (int frame = 0; frame < 2; ++frame) {
            canvas.draw();
            CHECK(canvas.at({{15, 45}, {15, 15}, {45, 45}}) == "rbb");
        }
        auto pixels = cover->readPixels();
        REQUIRE(pixels);
        // The hole spans 80 to 100 pixels from the bottom, so its row 90 is row 38 of the picture.
        // Column 30 is point 15, and + 3 picks the alpha.
        CHECK(pixels->bytes[(size_t(128 - 90) * 128 + 30) * 4 + 3] == 0);  // the hole, counted from the top
    }
}

TEST_CASE("more quads than one call takes, and patches of a texture") {
    Canvas canvas;
    auto pixels = std::make_shared<Pixels>(Pixels{2, 1, Pixels::rgba, {255, 0, 0, 255, 255, 0, 0, 255}});
    CCSafeObject<Texture> texture = Texture::create(pixels);
    texture->setAntiAlias(false);
    // 40000 quads have 160000 vertices, more than an index of 16 bits can tell apart. The last
    // sprite stands alone at x 50, so its red shows that the end of the list was drawn too.
    constexpr int count = 40000;
    for (int i = 0; i < count; ++i) {
        auto* sprite = Sprite::createWithTexture(texture);
        sprite->setPosition(i == count - 1 ? 50 : 10, 10);
        sprite->setScale(4);
        canvas.scene->addChild(sprite);
    }
    canvas.draw();
    CHECK(canvas.director->getRenderer().drawCalls() == 1);
    CHECK(canvas.at({{10, 10}, {50, 10}, {30, 10}}) == "rr.");

    const uint8_t green[] = {0, 255, 0, 255};
    // Replaces just the right one of the two texels. At scale 4 the sprite spans 46 to 54, so 48
    // is still red and 52 turns green; without smoothing the two do not mix.
    texture->update(1, 0, 1, 1, green);
    canvas.draw();
    CHECK(canvas.at({{48, 10}, {52, 10}}) == "rg");
}

TEST_CASE("a picture without alpha finds it in its twin") {
    auto write = [](const char* name, const File& left, const File& right) {
        File file = joined(bytes("PKM 10"), big(0, 2), big(kWidth, 2), big(kHeight, 2), big(kWidth, 2), big(kHeight, 2), left, right);
        FileUtils::write(std::string(BUILD_DIR "/") + name, file.data(), file.size());
    };
    // The picture itself is white in both halves. In the twin the right half is black, which means
    // no alpha, so the red box behind must show at x 44.
    const File white{0xFF, 0xFF, 0xFF, 0, 0, 0, 0, 0}, black{0, 0, 0, 0, 0xFF, 0xFF, 0, 0};
    write("twin.pkm", white, white);
    write("twin_alpha.pkm", white, black);
    Canvas canvas;
    canvas.scene->addChild(box(kRed, {0, 0, 64, 64}));
    Sprite* sprite = Sprite::create(BUILD_DIR "/twin.pkm");
    sprite->setPosition(32, 32);
    sprite->setScale(4);
    canvas.scene->addChild(sprite);
    // Gray has to look up the twin too; white stays white in it, so the expected colours are the
    // same.
    for (bool gray : {false, true}) {
        sprite->setGray(gray);
        canvas.draw();
        CHECK(canvas.at({{20, 32}, {44, 32}}) == "wr");
    }
    TextureCache::getInstance().removeTexture(sprite->getTexture());
    for (const char* name : {"/twin.pkm", "/twin_alpha.pkm"}) FileUtils::remove(std::string(BUILD_DIR) + name);
}

TEST_CASE("a file's texture comes back after a lost context") {
    const std::string path = BUILD_DIR "/lost.png";
    File file = png(kGreen);
    REQUIRE(FileUtils::write(path, file.data(), file.size()));
    // Declared outside the loop, so it outlives the first Canvas and its context. The second round
    // does not load it again but draws the same object in a new context.
    CCSafeObject<Texture> texture;
    for (int context = 0; context < 2; ++context) {
        Canvas canvas;
        if (!texture) texture = TextureCache::getInstance().addImage(path);
        REQUIRE(texture);
        auto* sprite = Sprite::createWithTexture(texture);
        sprite->setPosition(32, 32);
        canvas.scene->addChild(sprite);
        canvas.draw();
        CHECK(canvas.at(32, 32) == 'g');
        // With the pixels gone from memory, the second round can get them only by reading the file
        // again.
        CHECK(texture->pixels == nullptr);  // the graphics card has them
    }
    TextureCache::getInstance().removeTexture(texture);
    FileUtils::remove(path);
}

TEST_CASE("a picture that nobody sees gives its memory back when it is short, and comes again") {
    const std::string path = BUILD_DIR "/unseen.png";
    File file = png(kGreen);
    REQUIRE(FileUtils::write(path, file.data(), file.size()));
    Canvas canvas;
    TextureCache& cache = TextureCache::getInstance();
    CCSafeObject<Texture> texture = cache.addImage(path);
    auto* sprite = Sprite::createWithTexture(texture);
    sprite->setPosition(32, 32);
    canvas.scene->addChild(sprite);
    canvas.draw();
    const float drawn = texture->lastDrawn;
    // Three tries that differ in one thing at a time: unseen for too short a time, long enough but
    // with a high limit, and long enough with a limit of 0. Only the last gives the pixels up,
    // while the texture object and its sprite remain.
    cache.releaseUnseen(drawn + 9, 0);
    CHECK(texture->isHeld());
    cache.releaseUnseen(drawn + 11, 1 << 30);
    CHECK(texture->isHeld());
    cache.releaseUnseen(drawn + 11, 0);
    CHECK_FALSE(texture->isHeld());
    // Drawing the sprite is enough to bring the pixels back; the test does not load anything
    // itself.
    canvas.draw();
    CHECK(canvas.at(32, 32) == 'g');

    // What nobody uses any more is kept for a moment.
    canvas.scene->removeAllChildren();
    const float last = texture->lastDrawn;
    // Gives up the test's own reference and keeps a weak one, which shows later whether the cache
    // has let go. The time was read before, as the texture can no longer be asked.
    const WeakObject<Texture> weak = std::exchange(texture, nullptr).get();
    AutoreleasePool::current().drain();
    cache.releaseUnseen(last + 9);
    // The same object comes back instead of a second one from the file.
    CHECK(cache.addImage(path) == weak.get());
    cache.releaseUnseen(last + 11);
    CHECK_FALSE(weak);
    FileUtils::remove(path);
}

TEST_CASE("a packed picture is only decoded when it is first drawn, unless a worker asks for it") {
    const std::string path = BUILD_DIR "/packed.png";
    const File whole = packed(kGreen, true);
    for (const bool damaged : {false, true}) {
        File file = whole;
        // The header stays whole, so loading succeeds and the size is known. The loss shows only
        // on decoding, at the first draw, and then the sprite is white.
        if (damaged) file.resize(file.size() - 3);
        REQUIRE(FileUtils::write(path, file.data(), file.size()));
        Canvas canvas;
        CCSafeObject<Texture> texture = TextureCache::getInstance().addImage(path);
        REQUIRE(texture);
        CHECK(texture->getContentSize() == Size(kWidth, kHeight));
        CHECK_FALSE(texture->isHeld());
        for (float x : {20, 44}) {
            auto* sprite = Sprite::createWithTexture(texture);
            sprite->setPosition(x, 32);
            canvas.scene->addChild(sprite);
        }
        canvas.draw();
        CHECK(canvas.at(20, 32) == (damaged ? 'w' : 'g'));
        // Otherwise the second round would find the good texture in the cache under the same path.
        TextureCache::getInstance().removeTexture(texture);
    }
    FileUtils::write(path, whole.data(), whole.size());
    CCSafeObject<Texture> texture;
    runOnWorker([&] { texture = TextureCache::getInstance().addImage(path); });
    // The worker writes to a local variable, so the test must wait before it reads the texture or
    // ends.
    waitForWorkers();
    // Here nothing was drawn, so the worker must have decoded the picture itself.
    CHECK(texture->isHeld());
    TextureCache::getInstance().removeTexture(texture);
    FileUtils::remove(path);
}

TEST_CASE("a worker keeps the picture that it finds, though the cache is emptied meanwhile") {
    TextureCache& cache = TextureCache::getInstance();
    const auto pixels = std::make_shared<Pixels>(Pixels{1, 1, Pixels::rgba, {255, 0, 0, 255}});
    for (int worker = 0; worker < 3; ++worker)
        runOnWorker([&] {
            for (int i = 0; i < 200000; ++i) {
                // Between finding the entry and taking this reference, the main thread may clear
                // the cache. The texture must not go in that moment.
                const CCSafeObject<Texture> texture = cache.addImage(pixels, "red");
                // Empties the worker's pool while the texture is still held, so this reference is
                // the last one the worker has, and it ends with the round.
                AutoreleasePool::current().drain();
            }
        });
    while (workersAreBusy()) cache.removeUnusedTextures();
    cache.removeUnusedTextures();
    // One owner left means that each texture made on the way is gone, as a living one would still
    // share the pixels.
    CHECK(pixels.use_count() == 1);
}

/*
 * Checks particle effects, tile maps and mesh models by the numbers they produce. Nodes hang below
 * the root of an OnScreen, time passes when a test steps the shared scheduler or action manager,
 * and drawn() records the vertices and commands that a visit of the tree gives. Small builders
 * write the input, a binary effect record or the text of a map, so that a test can change one
 * detail of it. The damage tests cut or alter such input, with fixed seeds so that a failure comes
 * again, and expect an empty result instead of a crash.
 */
#include "engine/base/convert.h"
#include "engine/base/log.h"
#include "engine/base/random.h"
#include "engine/base/values.h"
#include "engine/fx/mesh.h"
#include "engine/fx/particles.h"
#include "engine/fx/tmx.h"
#include "engine/gfx/renderer.h"
#include "engine/host/zip.h"
#include "engine/scene/action_manager.h"
#include "tests/logged.h"
#include "tests/test.h"

namespace {
// The base that the tests vary: ten particles that live one second make ten new ones a second, and
// a duration of -1 goes on without end. There is no speed, so particles stay where they came out.
ParticleEffect spark() {
    ParticleEffect effect;
    effect.count = 10;
    auto& s = effect.settings;
    s.life = 1;
    s.duration = -1;
    s.startSize = s.endSize = 8;
    s.startColor = s.endColor = {1, 0.5f, 0, 1};
    s.blendSource = 770;
    s.blendDestination = 1;
    return effect;
}

struct OnScreen {  // a running parent
    CCSafeObject<Node> root = Node::create();
    // Entered by hand, as no director runs a scene here. The exit in the destructor matters as
    // much, because the scheduler is shared and outlives the test.
    OnScreen() { root->onEnter(); }
    ~OnScreen() { root->onExit(); }
    // The root owns the system that is returned. A test in which the system leaves its parent has
    // to hold it by itself.
    ParticleSystemQuad* add(const ParticleEffect& effect) {
        auto* system = autoreleased(new ParticleSystemQuad());
        system->initWithEffect(effect);
        system->setTexture(Texture::white());
        root->addChild(system);
        return system;
    }
    // Visits the tree anew with its own renderer and recorder, so two calls can be compared
    // without the first list running into the second. No time passes.
    DrawList drawn() {
        Renderer renderer;
        RecorderBackend recorder;
        renderer.begin({640, 852}, Mat4());
        root->visit(renderer, Affine(), true);
        renderer.finish(recorder);
        return recorder.last;
    }
};
// Four vertices make a quad, and the first and the last are opposite corners, so their mean is the
// centre even when the quad is turned.
Vec2 middle(const DrawList& list, size_t quad = 0) {
    auto* v = &list.vertices[quad * 4];
    return {(v[0].x + v[3].x) / 2, (v[0].y + v[3].y) / 2};
}
// The number of frames is rounded, not cut, as 0.1f / 0.025f need not give exactly 4 in floats.
void run(float seconds, float frame = 0.025f) {
    for (int i = 0, frames = int(std::round(seconds / frame)); i < frames; ++i) Scheduler::getInstance().update(frame);
}

// The binary record of an effect, as the game's tools write it.
struct Record {
    // A record begins with four bytes left at 0, so the particle count, the first number added,
    // lies at byte 4. The damage test below relies on that place.
    Bytes bytes = Bytes(4);
    Record& add(std::initializer_list<float> numbers) {
        for (float number : numbers)
            bytes.insert(bytes.end(), reinterpret_cast<uint8_t*>(&number), reinterpret_cast<uint8_t*>(&number + 1));
        return *this;
    }
    Record& add(const std::string& text) {
        bytes.insert(bytes.end(), text.begin(), text.end());
        return *this;
    }
};
// Writes count 20, the name with its length before it, the common numbers, the emitter type, a
// block that depends on the type, the life, and the texture's name after a length of two bytes,
// low byte first. The high length byte is fixed at 0, so a texture name must stay below 256
// characters.
Bytes record(const std::string& name, float type, float flip = 1, const std::string& texture = "b.png", float life = 2) {
    Record r;
    r.add({20, float(name.size())}).add(name);
    r.add({flip, 90, 5, -1, 770, 1})
        .add({1, 1, 1, 1, 0, 0, 0, 0, 1, 1, 1, 0, 0, 0, 0, 0})
        .add({10, 0, 20, 0})
        .add({3, 4, 5, 6})
        .add({0, 0, 0, 0, type});
    // Types other than 0 and 1 go without these fifteen numbers. A reader that expected them for
    // type 7 would take the life and the texture from the wrong place.
    if (type == 0 || type == 1) r.add({0, -50, 100, 0, 0, 0, 0, 0, 0}).add({10.7f, 0, 2.5f, -5, 90.5f, 0});
    r.add({life, 0.5f});
    r.bytes.push_back(uint8_t(texture.size()));
    r.bytes.push_back(0);
    return r.add(texture).bytes;
}
}

TEST_CASE("particles come out evenly, and a burst gives its number at any step") {
    struct Row {
        float duration, seconds, step;
        int count, out;
    };
    // New particles come at count / life, but no longer than the duration. With 10 a second, 0.5 s
    // gives 5 and 0.3 s gives 3; 134 x 0.03 = 4.02 gives 4. A burst of 0.05 s at 20 a second gives
    // 1 even when one step lasts 0.5 s, so a long step must not stretch the emission. After 5 s
    // births and deaths balance at 10.
    const Row rows[] = {
        {-1, 0.5f, 0.025f, 10, 5},
        {-1, 5, 0.025f, 10, 10},
        {-1, 5, 1, 10, 10},
        {0.3f, 0.5f, 0.025f, 10, 3},
        {0.03f, 0.1f, 0.025f, 134, 4},
        {0.05f, 1, 0.5f, 20, 1},
        {0, 0.5f, 0.025f, 10, 0},
    };
    for (const Row& row : rows) {
        CAPTURE(row.duration);
        CAPTURE(row.step);
        ParticleEffect effect = spark();
        effect.settings.duration = row.duration;
        effect.count = row.count;
        OnScreen screen;
        auto* system = screen.add(effect);
        run(row.seconds, row.step);
        CHECK(system->getParticleCount() == row.out);
        CHECK(system->isActive() == (row.duration < 0));
    }
}

TEST_CASE("particles fly, fall and circle") {
    ParticleEffect effect = spark();
    effect.count = 1;
    effect.settings.life = 0.025f;  // out in the first frame
    effect.settings.lifeVariance = 0;
    // Gives the place of a single particle at the given age. With 40 particles and a life of 1 s,
    // one frame of 0.025 s lets out exactly one, and then the system is stopped. The effect is
    // captured by reference, so each call sees the settings as they are by then. If nothing is
    // drawn, the far point makes the check fail.
    auto place = [&](float seconds) {
        OnScreen screen;
        auto* system = screen.add(effect);
        system->setPositionType(ParticleSystemQuad::grouped);
        run(0.025f);
        system->stopSystem();
        run(seconds - 0.025f);
        auto list = screen.drawn();
        return list.vertices.empty() ? Vec2(-999, -999) : middle(list);
    };
    effect.settings.life = 1;
    effect.count = 40;
    effect.settings.angle = 90;
    effect.settings.speed = 100;
    CHECK(place(0.5f).y == doctest::Approx(50));
    effect.settings.gravity = {0, -100};
    // 100 x 0.9 upwards less 100 x 0.9 x 0.9 / 2 for the fall. The tolerance leaves room for
    // motion that is added up frame by frame.
    CHECK(place(0.9f).y == doctest::Approx(90 - 40.5).epsilon(0.03));
    effect.settings.emitterType = 1;
    effect.settings.startRadius = 20;
    effect.settings.endRadius = 40;
    effect.settings.rotatePerSecond = 180;
    // 180 degrees a second make a quarter turn in 0.5 s, and the radius is then midway between 20
    // and 40, which gives (30, 0).
    Vec2 orbit = place(0.5f);  // began below, went half round and half out
    CHECK(orbit.x == doctest::Approx(30).epsilon(0.01));
    CHECK(std::abs(orbit.y) < 0.1f);
    effect.settings.emitterType = 2;
    // A type that is neither 0 nor 1 leaves its particle at the emitter, though speed and radii
    // are still set.
    CHECK(place(0.5f) == Vec2());
}

TEST_CASE("particles stay in the world, in the parent, or with the emitter") {
    struct Row {
        ParticleSystemQuad::PositionType type;
        float x;
    };
    // The particle comes out while the emitter is at 10; then the emitter moves to 15 and the
    // parent to 100. Free keeps 10, relative gives 100 + 10, grouped gives 100 + 15. The rotation
    // must not shift the particle, as it sits on the emitter's own point.
    for (Row row : {Row{ParticleSystemQuad::free, 10}, {ParticleSystemQuad::relative, 110}, {ParticleSystemQuad::grouped, 115}}) {
        OnScreen screen;
        auto* system = screen.add(spark());
        system->setPositionType(row.type);
        system->setPosition(10, 0);
        run(0.1f);
        system->setPosition(15, 0);
        system->setRotation(30);
        screen.root->setPosition(100, 0);
        CHECK(middle(screen.drawn()).x == doctest::Approx(row.x));
    }
}

TEST_CASE("neighbouring effects of one blend and texture are one call") {
    OnScreen screen;
    for (int i = 0; i < 5; ++i) screen.add(spark())->setPosition(float(i), 0);
    run(1);
    auto list = screen.drawn();
    CHECK(list.commands.size() == 1);
    CHECK(list.commands[0].blend == kBlendAdd);
    // Five systems with ten particles each, four vertices to a particle.
    CHECK(list.commands[0].count == 200);
    screen.root->setOpacity(128);  // colours are premultiplied, so light fades as well
    // From the high byte down: alpha 0x80, blue 0, green 0x40 as half of 0x80, red 0x80.
    CHECK(screen.drawn().vertices[0].color == 0x80004080);
}

TEST_CASE("an ended effect removes itself, and can begin again") {
    ParticleEffect effect = spark();
    effect.settings.duration = 0.2f;
    OnScreen screen;
    // Held here because the parent gives the system up when it ends, and the test uses it
    // afterwards.
    CCSafeObject<ParticleSystemQuad> system = screen.add(effect);
    system->setAutoRemoveOnFinish(true);
    run(1);
    CHECK(system->getParent() == screen.root);
    // The last particles come out at about 0.2 s and live for 1 s. At 1 s some are left and the
    // system stays; at 1.25 s all are gone.
    run(0.25f);
    CHECK(system->getParent() == nullptr);
    system->resetSystem();
    screen.root->addChild(system);
    run(0.15f);
    CHECK(system->getParticleCount() > 0);
    CHECK(system->getParent() == screen.root);
}

TEST_CASE("the binary record") {
    struct Row {
        const char* name;
        float type, flip;
        float flipped, startRadius, endRadiusVariance, speed;
    };
    // Flips of -1, 0 and 1.9 are read as 1, and 2 stays 2. The stored start radius of 10.7 is kept
    // in a record without a name but becomes 10 in one with a name. Speed counts for type 0 alone,
    // the radius for type 1 alone.
    const Row rows[] = {
        {"", 0, -1, 1, 0, 0, 100},
        {"", 1, 1.9f, 1, 10.7f, 0, 0},
        {"fire", 1, 0, 1, 10, 0, 0},
        {"fire", 7, 2, 2, 0, 0, 0},
    };
    for (const Row& row : rows) {
        CAPTURE(row.type);
        auto effect = ParticleEffect::fromRecord(record(row.name, row.type, row.flip));
        REQUIRE(effect);
        CHECK(effect->count == 20);
        CHECK(effect->texture == "b.png");
        auto& s = effect->settings;
        CHECK(s.yCoordFlipped == row.flipped);
        CHECK(s.positionVariance == Vec2(5, 6));
        CHECK(s.startRadius == row.startRadius);
        CHECK(s.endRadiusVariance == row.endRadiusVariance);
        CHECK(s.speed == row.speed);
        CHECK(s.life == 2);
    }

    struct Path {
        const char *name, *directory, *path;
    };
    // A directory replaces whatever directory the record names, so a/b.png becomes
    // particlelist/b.png and is not nested below it. Without one the stored path stays as it is.
    for (Path row : {Path{"a/b.png", "particlelist/", "particlelist/b.png"},
                     {"particlelist/b.png", "particlelist/", "particlelist/b.png"},
                     {"b.png", "particlelist/", "particlelist/b.png"},
                     {"a/b.png", "", "a/b.png"},
                     {"b.png", "", "b.png"}}) {
        CCSafeObject<ParticleSystemQuad> system = CCSafeObject<ParticleSystemQuad>::adopt(new ParticleSystemQuad());
        CHECK(system->initWithData(record("", 0, 1, row.name), row.directory) == row.path);
        CHECK(system->getPosition() == Vec2(3, 4));
    }
}

TEST_CASE("damaged effects give none") {
    Bytes good = record("fire", 0);
    CHECK_FALSE(ParticleEffect::fromRecord(record("", 0, 1, "b.png", 0)));
    CHECK_FALSE(ParticleEffect::fromRecord(record("", 0, 1, "b.png", NAN)));
    CHECK_FALSE(ParticleEffect::fromRecord(record(std::string(512, 'n'), 0)));
    // The accepted range ends at 10000, so 10001 is the first count too many.
    for (float count : {0.f, 10001.f, INFINITY}) {
        Bytes bytes = good;
        std::memcpy(&bytes[4], &count, 4);
        CHECK_FALSE(ParticleEffect::fromRecord(bytes));
        CHECK(ParticleEffect::fromRecord(bytes, 30).value().count == 30);  // the caller's number counts instead
    }
    // Each shorter beginning of a good record is refused, the empty one included; the last byte
    // counts too.
    for (size_t size = 0; size < good.size(); ++size) CHECK_FALSE(ParticleEffect::fromRecord({good.data(), size}));
    std::mt19937 random(3);
    int read = 0;
    for (int i = 0; i < 10000; ++i) {
        Bytes bytes = good;
        // Alters one to four bytes, as k runs from its first value down to 0.
        for (int k = random() % 4; k >= 0; --k) bytes[random() % bytes.size()] = uint8_t(random());
        CCSafeObject<ParticleSystemQuad> system = CCSafeObject<ParticleSystemQuad>::adopt(new ParticleSystemQuad());
        if (system->initWithData(bytes, "").empty()) continue;
        ++read;
        system->setTexture(Texture::white());
        system->update(0.1f);
        Renderer renderer;
        renderer.begin({640, 852}, Mat4());
        system->draw(renderer, Affine());
        CHECK(system->getParticleCount() <= 10000);
    }
    // Enough altered records must still be readable, or the update and the drawing above would
    // hardly be tried.
    CHECK(read > 1000);

    Logged log;
    std::string file = FileUtils::getInstance().getWritablePath() + "damaged-effect.plist";
    // The packing itself is whole, but the record inside ends 9 bytes early, within the number
    // before the texture's length. So it is the record's reader that has to notice.
    Bytes packed = deflateBytes(good.data(), good.size() - 9);
    FileUtils::write(file, packed.data(), packed.size());
    CHECK(ParticleSystemQuad::create(file) == nullptr);
    FileUtils::write(file, "<plist><dict><key>maxParticles</key><integer>999999</integer></dict></plist>");
    CHECK(ParticleSystemQuad::create(file) == nullptr);
    FileUtils::remove(file);
    CHECK(ParticleSystemQuad::create(file) == nullptr);
    // One message for each of the three files: cut short, too many particles, and not there.
    CHECK(log.take().size() == 3);
}

// --- tile maps

static std::string base64(const Bytes& bytes) {
    std::string text;
    for (size_t i = 0; i < bytes.size(); i += 3) {
        // Three bytes become one number of 24 bits, which is read as four groups of six. Missing
        // bytes count as 0, and groups without any data become '='. One byte left over gives two
        // letters and two signs, two bytes give three letters and one.
        uint32_t three = 0;
        for (size_t k = 0; k < 3; ++k) three = three << 8 | (i + k < bytes.size() ? bytes[i + k] : 0);
        for (size_t k = 0; k < 4; ++k)
            text +=
                i + k > bytes.size() ? '=' : "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/"[three >> (18 - 6 * k) & 63];
    }
    return text;
}
// Puts the given data element into a layer of 3 x 2 tiles. The tileset starts at 5, so its tile
// with id 2 has the number 7 in the map.
static std::string mapWith(const std::string& data) {
    return R"(<?xml version="1.0"?><map orientation="isometric" width="3" height="2" tilewidth="20" tileheight="10">
<properties><property name="season" value="winter"/></properties>
<tileset firstgid="5" name="ground" tilewidth="20" tileheight="10"><image source="page.png" width="100" height="100"/>
 <tile id="2"><properties><property name="wet" value="1"/></properties></tile></tileset>
<layer name="tile" width="3" height="2" opacity="0.5" x="1"><properties><property name="cc_vertexz">7</property></properties>)" +
           data + R"(</layer>
<objectgroup name="places"><object name="gate" type="door" x="10" y="4" width="5" height="6"/></objectgroup></map>)";
}

TEST_CASE("a tile map reads the same from all encodings") {
    // The highest three bits are flags for flipping and the rest is the tile's number; 0 is an
    // empty place. In the csv text 2147483655 is 0x80000007 and 3758096389 is 0xe0000005.
    const std::vector<uint32_t> tiles{0, 5, 6, 0x80000007, 0, 0xe0000005};
    Bytes bytes(24);
    std::memcpy(bytes.data(), tiles.data(), 24);
    const std::string data[] = {
        "<data encoding=\"base64\">\n  " + base64(bytes) + "\n</data>",
        "<data encoding=\"base64\" compression=\"zlib\">" + base64(deflateBytes(bytes.data(), 24)) + "</data>",
        "<data encoding=\"csv\">\n0,5,6,\n2147483655,0,3758096389\n</data>",
        "<data><tile gid=\"0\"/><tile gid=\"5\"/><tile gid=\"6\"/><tile gid=\"2147483655\"/><tile/><tile gid=\"3758096389\"/></data>",
    };
    for (auto& text : data) {
        CAPTURE(text);
        TMXMapInfo* map = TMXMapInfo::parse(mapWith(text), "map");
        REQUIRE(map);
        REQUIRE(map->layers.size() == 1);
        auto& layer = map->layers[0];
        CHECK(std::vector<uint32_t>(layer.tiles.begin(), layer.tiles.end()) == tiles);
        CHECK(layer.opacity == 128);
        CHECK(layer.offset == Vec2(1, 0));
        CHECK(layer.properties["cc_vertexz"] == "7");
        CHECK(map->tileProperties[7]["wet"] == "1");
        CHECK(map->properties["season"] == "winter");
        // The file counts y from the top, the engine from the bottom: the map is 2 x 10 high, so
        // 20 - 4 - 6 = 10.
        CHECK(map->objectGroups[0].objects[0].place == Rect(10, 10, 5, 6));
        // Without its flag this is tile 12, the eighth of a set that starts at 5. A page of 100
        // holds five tiles of 20 in a row, so index 7 lies in column 2 of row 1.
        CHECK(map->tilesetFor(layer)->rectForGid(0x80000005 + 7, {100, 100}) == Rect(40, 10, 20, 10));
    }
}

TEST_CASE("tiles lie where their orientation puts them") {
    struct Row {
        TMXMapInfo::Orientation orientation;
        int x, y;
        Vec2 position;
    };
    // Tiles are 20 x 10 and the map 4 x 4, with y counted from the bottom. Orthogonal (2, 1) gives
    // 2 x 20 and (4 - 1 - 1) x 10. Isometric (0, 0) is the top corner, 3 half tiles to the right
    // and 6 half tiles up. Places outside the map, such as (4, -1), follow the same formula.
    // Staggered shifts odd rows by half a tile, and hexagonal columns are 3/4 of a tile apart.
    const Row rows[] = {
        {TMXMapInfo::orthogonal, 2, 1, {40, 20}},
        {TMXMapInfo::isometric, 0, 0, {30, 30}},
        {TMXMapInfo::isometric, 4, -1, {80, 15}},
        {TMXMapInfo::staggered, 1, 1, {30, 10}},
        {TMXMapInfo::hexagonal, 1, 0, {15, 25}},
    };
    for (const Row& row : rows) CHECK(TMXMapInfo::positionOf(row.orientation, {20, 10}, 4, 4, row.x, row.y) == row.position);
}

TEST_CASE("a shown map can change its tiles") {
    OnScreen screen;
    TMXTiledMap* map = TMXTiledMap::create(SOURCE_DIR "/tests/files/small.tmx");
    REQUIRE(map);
    screen.root->addChild(map);
    CHECK(screen.drawn().vertices.size() == 8);
    TMXLayer* layer = map->getLayer("tile");
    REQUIRE(layer);
    layer->setTileGID(6, {0, 1}, TMXMapInfo::kFlippedX);
    layer->setTileGID(6, {3, 1});  // outside
    // The number comes back without the flip flag, and the write outside the map has changed
    // nothing.
    CHECK(layer->getTileGIDAt({0, 1}) == 6);
    CHECK(layer->getTileGIDAt({-1, 1}) == 0);
    auto list = screen.drawn();
    REQUIRE(list.vertices.size() == 12);
    CHECK(list.commands.size() == 1);
    // The new tile is the third quad. Flipped, its first corner lies to the right of its second.
    CHECK(list.vertices[8].x > list.vertices[9].x);
    CHECK(middle(list, 2) == layer->getPositionAt({0, 1}) + Vec2(10, 5));
}

TEST_CASE("damaged tile maps give none") {
    Bytes bytes(24, 0), many(1 << 20, 0);
    // Among these are three tiles for six places, zlib data that was never packed, a megabyte that
    // unpacks from very little, and a width whose size in tiles must not be taken at its word.
    const std::string broken[] = {
        "",
        "<map/>",
        "<map width='3' height='2' tilewidth='20' tileheight='10'><layer/></map>",
        std::string(100000, '<'),
        mapWith("<data encoding=\"csv\">1,2,3</data>"),
        mapWith("<data encoding=\"base64\">?!</data>"),
        mapWith("<data encoding=\"base64\" compression=\"zlib\">" + base64(bytes) + "</data>"),
        mapWith("<data encoding=\"base64\" compression=\"zlib\">" + base64(deflateBytes(many.data(), many.size())) + "</data>"),
        replaceAll(mapWith(""), "<layer name=\"tile\" width=\"3\"", "<layer name=\"tile\" width=\"2000000000\""),
    };
    Logged log;
    for (auto& text : broken) {
        CAPTURE(text.substr(0, 300));
        CHECK(TMXMapInfo::parse(text, "broken") == nullptr);
    }
    CHECK(log.take().size() == std::size(broken));
    std::string good = mapWith("<data encoding=\"base64\" compression=\"zlib\">" + base64(deflateBytes(bytes.data(), 24)) + "</data>");
    std::mt19937 random(5);
    int read = 0;
    for (int i = 0; i < 10000; ++i) {
        std::string text = good;
        for (int k = random() % 3; k >= 0; --k) text[random() % text.size()] = char(random());
        TMXMapInfo* map = TMXMapInfo::parse(text, "mutated");
        read += map != nullptr;
        // Altered layers can hold tile numbers that fit no tileset, and the search has to cope
        // with them.
        if (map)
            for (auto& layer : map->layers) map->tilesetFor(layer);
        // Parsed maps wait in the pool; without this they would pile up over the whole loop.
        AutoreleasePool::current().drain();
    }
    CHECK(read > 100);
}

// --- solid figures

TEST_CASE("a model turns, hides its back and plays its clip") {
    // A square that looks at the eye, on a bone that a clip lifts.
    std::string text = R"({"bones": [{"name": "a", "at": [0, 0, 0]}, {"name": "b", "parent": "a", "at": [0, 1, 0]}],
        "parts": [{"bone": "b", "points": [0,0,0, 1,0,0, 1,1,0, 0,1,0], "colors": [255,0,0, 255,0,0, 255,0,0, 255,0,0], "triangles": [0,1,2, 0,2,3]}]})";
    OnScreen screen;
    auto* node = autoreleased(new MeshNode());
    REQUIRE(node->initWithModel(MeshModel::parse(text, "square")));
    node->setScale(10);
    screen.root->addChild(node);
    CHECK(screen.drawn().indices.size() == 6);
    // Bone b sits 1 above bone a, so the unit square spans 1 to 2 in height, and the scale makes
    // that 10 to 20.
    CHECK(node->boundingBox() == Rect(0, 10, 10, 10));
    node->setRotation3D({0, 60, 0});
    CHECK(screen.drawn().indices.size() == 6);
    // Seen at 60 degrees the width shrinks by the cosine, 10 x 0.5.
    CHECK(node->boundingBox().size.width == doctest::Approx(5));
    node->setRotation3D({0, 180, 0});
    CHECK(screen.drawn().indices.empty());

    node->setRotation3D({});
    MeshClip* clip =
        MeshClip::parse(R"({"length": 2, "tracks": {"a": [[0, 0,0,0, 0,0,0], [1, 0,0,90, 0,4,0], [2, 0,0,0, 0,0,0]]}})", "clip");
    REQUIRE(clip);
    node->runAction(PlayMeshClip::create(clip));
    // The first update only starts the action; the next takes it to second 1, the clip's middle
    // key.
    ActionManager::getInstance().update(0);
    ActionManager::getInstance().update(1);
    screen.drawn();
    // A quarter turn about bone a takes the square from x 0 to 1, y 1 to 2 to x -2 to -1, y 0 to
    // 1. The key's lift of 4 and the scale of 10 then give -20 and 40.
    Rect turned = node->boundingBox();  // the square lies to the left now, 4 higher
    CHECK(turned.getMinX() == doctest::Approx(-20));
    CHECK(turned.getMinY() == doctest::Approx(40));
}

TEST_CASE("damaged models give none") {
    Logged log;
    std::string good =
        R"({"bones":[{"name":"a","at":[0,0,0]}],"parts":[{"bone":"a","points":[0,0,0,1,0,0,1,1,0],"colors":[1,2,3,1,2,3,1,2,3],"triangles":[0,1,2]}]})";
    CHECK(MeshModel::parse(good, "good"));
    // In turn: a corner that no point has, corners that make no full triangle, a bone that does
    // not exist, points that are not whole triples, and a number too large for a float. The check
    // before this shows that the text is good without the change.
    for (auto [from, to] : std::map<std::string, std::string>{{"[0,1,2]", "[0,1,3]"},
                                                              {"[0,1,2]}", "[0,1]}"},
                                                              {"\"bone\":\"a\"", "\"bone\":\"b\""},
                                                              {"1,1,0]", "1,1]"},
                                                              {"[0,0,0]", "[1e99,0,0]"}}) {
        CAPTURE(to);
        CHECK(MeshModel::parse(replaceAll(good, from, to), "broken") == nullptr);
    }
    CHECK(MeshClip::parse(R"({"length": 0})", "broken") == nullptr);
    CHECK(MeshClip::parse(R"({"length": 1, "tracks": {"a": []}})", "broken") == nullptr);
}

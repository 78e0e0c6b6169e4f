/*
 * Draws tile maps through a recording renderer and checks the quads that come out, rather than
 * looking into the layers. Two fixtures feed the tests. One writes small maps into a scratch
 * folder and gives their tiles pictures whose place on a sheet encodes the tile number; the other
 * loads the game's own maps under a tilted camera. Because the number can be read back from a
 * vertex, a test can compare what is shown where with what the map's text says. Both fixtures
 * redirect the file roots that the whole process shares and put them back when destroyed, so they
 * must be torn down before the next test loads files.
 */
#include "Ext/CCLoadSprite.h"
#include "Ext/GUI/HFViewport.h"
#include "Ext/GUI/VQTMXTiledMap.h"
#include "engine/base/log.h"
#include "engine/host/files.h"
#include "tests/logged.h"
#include "tests/stage.h"
#include "tests/test.h"
#include <random>

namespace {
// A map of n x n whose tile at (x, y) has the number 1 + x + 100 y.
std::string mapFile(const std::string& name, int n) {
    std::string tiles;
    for (int y = 0; y < n; ++y)
        for (int x = 0; x < n; ++x) tiles += fmt::format("{}{}", tiles.empty() ? "" : ",", 1 + x + 100 * y);
    auto& files = FileUtils::getInstance();
    // The same name may be written again in another test's folder, so remembered lookups have to
    // go first.
    files.purgeCachedEntries();
    std::string text =
        fmt::format(R"(<map orientation="isometric" width="{0}" height="{0}" tilewidth="20" tileheight="10"><tileset firstgid="1"/>)", n);
    for (const char* layer : {"tile", "ground"})
        text += fmt::format(R"(<layer name="{1}" width="{0}" height="{0}"><data encoding="csv">{2}</data></layer>)", n, layer, tiles);
    FileUtils::write(files.getWritablePath() + name, text + "</map>");
    return name;
}

// A square generated map in a stage, with its files in a scratch folder.
struct Ground : Stage {
    // Must exceed the highest number plus a picture's width of 20. The largest map here has side
    // 151, so numbers run to 101 * 151 = 15251, which still fits.
    static constexpr int kSheet = 16384;
    VQTMXTiledMap* map = nullptr;
    // Built before the constructor's body runs, so messages from loading the fixture's own map
    // count in the first take() of a test.
    Logged log;
    // Paths and writable folder are saved by these initializers, before the constructor's body
    // replaces them; the destructor relies on that.
    std::vector<std::string> paths = FileUtils::getInstance().getSearchPaths();
    std::string writable = FileUtils::getInstance().getWritablePath(), folder = BUILD_DIR "/ground-test/";
    Ground(const std::string& name, int n, Vec2 centre, int wrap = -1) {
        // A picture's place on the sheet tells its number.
        Texture* sheet = Texture::create(std::make_shared<Pixels>(Pixels{kSheet, 1, Pixels::rgba, decltype(Pixels::bytes)(kSheet * 4)}));
        // The highest tile of a map is 1 + 101 * (n - 1), so 101 * n covers them. Both spellings
        // are registered because the "tile" layer asks for three digits and the "ground" layer for
        // four; from 1000 on the two names coincide.
        for (int gid = 1; gid <= 101 * n; ++gid)
            for (auto& name : {fmt::format("{:03}.png", gid), fmt::format("{:04}.png", gid)})
                SpriteFrameCache::getInstance().addSpriteFrame(SpriteFrame::createWithTexture(sheet, {float(gid), 0, 20, 10}), name);
        auto& files = FileUtils::getInstance();
        files.makeFolder(folder);
        // The roots have to change before mapFile writes, or the map would land in the real
        // writable folder.
        files.setRoots(files.getPackagedPath(), folder);
        files.addSearchPath(folder);
        mapFile(name, n);
        map = autoreleased(new VQTMXTiledMap());
        REQUIRE(map->initWithTMXFile(name, centre, {}, wrap));
        scene->addChild(map);
        show({});
    }
    // Gives back the shared state: roots first, then the search paths as saved, then the scratch
    // folder and the frames whose names later tests would otherwise find.
    ~Ground() {
        auto& files = FileUtils::getInstance();
        files.setRoots(files.getPackagedPath(), writable);
        files.setSearchPaths(paths);
        files.remove(folder);
        SpriteFrameCache::getInstance().removeSpriteFrames();
    }
    // Draws all tiles: with the window's middle at a tile.
    void show(Vec2 tile) {
        map->setScale(0.5f);
        // The position is halved like the scale, so that the tile's corner lands on 320,426. The
        // frame run afterwards refreshes what the recorder holds.
        map->setPosition(Vec2(320, 426) - map->getLayer("tile")->getPositionAt(tile) * 0.5f);
        run(0.025);
    }
    // Counts quads of four vertices over the last frame, so a tile shown by both layers counts
    // twice.
    size_t tiles() const { return recorder->last.vertices.size() / 4; }

    // What a map draws, in order: lower left corner and number.
    using Drawn = std::vector<std::array<int, 3>>;
    // Draws the layers into a private recorder, without the stage's camera or the map's scale and
    // position. The shift by 5e4 brings negative coordinates inside the 1e5 wide view and is taken
    // off again afterwards. The number is the left texture coordinate times the sheet's width: 7 /
    // 16384 * 16384 = 7.
    static Drawn drawn(VQTMXTiledMap* map) {
        Renderer renderer;
        RecorderBackend recorder;
        renderer.begin({1e5, 1e5}, Mat4());
        for (auto& layer : map->getChildren()) layer->draw(renderer, Affine{1, 0, 0, 1, 5e4, 5e4});
        renderer.finish(recorder);
        Drawn all;
        for (size_t i = 0; i < recorder.last.vertices.size(); i += 4) {
            const Vertex& corner = recorder.last.vertices[i];
            all.push_back({int(corner.x - 5e4f), int(corner.y - 5e4f), int(std::lround(corner.u * kSheet))});
        }
        return all;
    }
    int shownAt(Vec2 tile) const {  // by the first layer; 0: nothing
        const Vec2 corner = map->getLayer("tile")->getPositionAt(tile);
        for (auto [x, y, gid] : drawn(map))
            if (Vec2(float(x), float(y)) == corner) return gid;
        return 0;
    }
};

// Points the roots at the game's data and a scratch writable folder, and restores both at the end.
struct GameFiles {
    FileUtils& files = FileUtils::getInstance();
    std::string packaged = files.getPackagedPath(), writable = files.getWritablePath(), folder = BUILD_DIR "/ground-test/";
    GameFiles() {
        files.makeFolder(folder);
        files.setRoots(BUILD_DIR "/data/", folder);
    }
    ~GameFiles() {
        files.setRoots(packaged, writable);
        files.remove(folder);
    }
};

// The game's own maps under the leaning camera, in a kingdom far from the first.
struct World : GameFiles, Stage, ITouchDelegate {
    static constexpr Vec2 kOrigin{616448, 308224};
    VQTMXTiledMap *map = autoreleased(new VQTMXTiledMap()), *border = autoreleased(new VQTMXTiledMap());
    HFViewport* camera = HFViewport::create();
    std::vector<Vec2> tapped;
    World(Size window, Vec2 tile, float scale) : Stage(window) {
        for (int sheet = 1; sheet <= 4; ++sheet) CCLoadSprite::autoDoResourceByWorldIndex(sheet, scene);
        REQUIRE(map->initWithTMXFile("WorldMap.tmx", tile, kOrigin, 1204));
        REQUIRE(border->initWithTMXFile("WorldMap1.tmx", tile, kOrigin, 1204));
        // The border map has 3 more tiles a side (1204 against 1201), which puts its tile 0,0
        // further right by 3 * 128 = 384 and further up by 6 * 64 = 384. The shift makes equal
        // tiles of both maps coincide.
        border->setPosition(-384, -384);
        map->addChild(border, 2);
        map->setScale(scale);
        // Puts the middle of the given tile at the window's middle, before the lean.
        map->setPosition(Vec2(window) / 2 - middleOf(tile) * scale);
        Layer* view = Layer::create();
        view->setRotation3D({-15, 0, 0});
        view->addChild(map);
        view->addChild(camera, -1);
        scene->addChild(view);
        camera->setViewPortTarget(map);
        camera->touchDelegate = this;
        // With the ground layers hidden a tile is drawn once, which seen() insists on.
        for (VQTMXTiledMap* each : {map, border}) each->getLayer("ground")->setVisible(false);
        run(kFrame);
    }
    // As the world's rules have it, not as the layer does: tile 600,600 lies in the middle of the kingdom.
    static Vec2 middleOf(Vec2 tile) { return kOrigin + Vec2(153728 + (tile.x - tile.y) * 128, 76864 - (tile.x + tile.y - 1200) * 64); }
    // Inverse of middleOf, rounded to the nearest tile. For tile 3,1 the way from tile 0,0 is
    // (256, -256), giving x = 1 + 2 = 3 and y = -1 + 2 = 1.
    static Vec2 tileAt(Vec2 point) {
        const Vec2 way = point - middleOf({});
        return {std::round(way.x / 256 - way.y / 128), std::round(-way.x / 256 - way.y / 128)};
    }
    void onSingleTouchEnd(const Vec2& point) override { tapped.push_back(point); }

    // Where the middles of the tiles are seen, by what was handed to the screen.
    std::map<std::pair<int, int>, Vec2> seen() const {
        std::map<std::pair<int, int>, Vec2> all;
        const DrawList& list = recorder->last;
        const Size window = director->getWinSize();
        for (const DrawCommand& command : list.commands)
            for (uint32_t i = command.first; command.kind == DrawCommand::quads && i < command.first + command.count; i += 4) {
                // Vertices 0 and 3 are opposite corners, so their mean is the quad's middle, even
                // when mirrored.
                const Vec2 middle = Vec2(list.vertices[i].x + list.vertices[i + 3].x, list.vertices[i].y + list.vertices[i + 3].y) / 2;
                const Vec3 clip = list.spaces[command.space].transform({middle.x, middle.y, 0});
                // The recorded vertices already carry the map's position and scale but not the
                // lean, so these two are undone to find the tile, while the command's space gives
                // the place on the window.
                const Vec2 tile = tileAt((middle - map->getPosition()) / map->getScale());
                // Fails if a tile is drawn twice, for instance by both the map and its border.
                CHECK(all.emplace(std::pair(int(tile.x), int(tile.y)),
                                  Vec2((clip.x + 1) / 2 * window.width, (clip.y + 1) / 2 * window.height))
                          .second);
            }
        return all;
    }
};
}

// The count per layer must stay the same whether the centre is in the middle, at a corner or far
// outside the map. Outside, the map repeats: with 8 columns, column -1 shows column 7, and 1 + 7 +
// 500 = 508. A change to 7,5 must show in the repeat as well.
TEST_CASE("the ground has no edge, wherever the camera stands") {
    for (Vec2 centre : {Vec2(20, 20), {0, 0}, {39, 3}, {-5, 45}, {-100, 130}}) {
        Ground ground("ground.tmx", 40, centre);
        ground.show(centre);
        CHECK(ground.tiles() == 2 * 592);
        CHECK(ground.recorder->drawCalls() == 1);
    }
    Ground ground("tiny.tmx", 8, {0, 5});
    CHECK(ground.shownAt({-1, 5}) == 508);  // that of 7,5
    ground.map->getLayer("tile")->setTileGID(3, {7, 5});
    CHECK(ground.shownAt({-1, 5}) == 3);
}

// Walks one map at random for 300 moves and compares it after each with a map built from scratch
// at the same place. The fixed seed, and a plain remainder instead of a library distribution, make
// the walk the same everywhere.
TEST_CASE("a move reads only the tiles that enter, and shows what a new map would") {
    Ground ground("walk.tmx", 40, {20, 20});
    VQTMXLayer* layer = ground.map->getLayer("tile");
    std::mt19937 random(1);
    auto between = [&](int low, int high) { return float(low + int(random() % unsigned(high - low + 1))); };
    Vec2 centre{20, 20}, offset;
    // The changes that should be in force now; the new map is given exactly these.
    std::map<std::pair<float, float>, uint32_t> changed;
    for (int move = 0; move < 300; ++move) {
        CAPTURE(move);
        std::set<std::pair<int, int>> before;
        // Holds centre by reference, so the same call lists the old window before the move and the
        // new one after updateMap. The 40 x 40 candidates are narrowed down by the layer itself.
        auto eachOfWindow = [&](auto what) {
            for (int x = int(centre.x) - 20; x < int(centre.x) + 20; ++x)
                for (int y = int(centre.y) - 20; y < int(centre.y) + 20; ++y)
                    if (layer->isInWindow({float(x), float(y)})) what(std::pair(x, y));
        };
        eachOfWindow([&](auto tile) { before.insert(tile); });
        // Far jumps, shifts by 64 and single steps take turns. Since the candidates span 40 tiles,
        // a shift by 64 leaves no tile in common and the whole window enters.
        if (move % 25 == 24) centre = {between(-70, 110), between(-70, 110)};
        else if (move % 25 == 12) centre.x += 64;  // onto the same slots
        else centre += {between(-1, 1), between(-1, 1)};
        if (move % 40 == 39) offset = {between(-500, 500), between(-500, 500)};
        const size_t read = layer->tilesRead();
        ground.map->updateMap(centre, offset);
        // Drawn before the count is taken, so that tiles read while drawing would be counted too.
        Ground::drawn(ground.map);
        size_t entered = 0;
        eachOfWindow([&](auto tile) { entered += !before.contains(tile); });
        CHECK(layer->tilesRead() - read <= entered);

        const Vec2 tile{between(0, 39), between(0, 39)};
        // A revert may concern a tile out of sight, but a new number is taken only inside the
        // window, hence the check in the other branch.
        if (move % 3 == 0 && !changed.empty()) {
            layer->revertTileGID({changed.begin()->first.first, changed.begin()->first.second});
            changed.erase(changed.begin());
        } else if (layer->isInWindow(tile)) {
            layer->setTileGID(changed[{tile.x, tile.y}] = uint32_t(between(1, 99)), tile);
        }
        VQTMXTiledMap* fresh = VQTMXTiledMap::create("walk.tmx", {});
        for (auto [at, gid] : changed) {
            // The window must be over a tile for setTileGID to take effect, so the new map visits
            // the changed tiles before it goes to the real centre.
            fresh->updateMap({at.first, at.second}, {});
            fresh->getLayer("tile")->setTileGID(gid, {at.first, at.second});
        }
        fresh->updateMap(centre, offset);
        REQUIRE(Ground::drawn(ground.map) == Ground::drawn(fresh));
        // Releases this round's new map; without it 300 of them would pile up.
        AutoreleasePool::current().drain();
    }
}

TEST_CASE("a tile is drawn after the two behind it") {
    Ground ground("order.tmx", 60, {30, 30});
    // The ground layer holds the same numbers and would make them appear a second time.
    ground.map->removeChild(ground.map->getLayer("ground"));
    std::set<int> done;
    for (auto [x, y, gid] : Ground::drawn(ground.map)) {
        // Number + 1 is the neighbour at x + 1 and number + 100 the one at y + 1. Both lie in
        // front, so neither may have been drawn yet.
        CHECK_FALSE((done.contains(gid + 1) || done.contains(gid + 100)));
        done.insert(gid);
    }
    CHECK(done.size() == 592);
}

TEST_CASE("a changed tile shows at once, stays, and can be reverted") {
    Ground ground("changed.tmx", 60, {10, 10});
    VQTMXLayer* layer = ground.map->getLayer("tile");
    CHECK(ground.shownAt({10, 12}) == 1211);
    layer->setTileGID(7, {10, 12}, TMXMapInfo::kFlippedX);
    // Mirroring moves the vertex but not its texture coordinate: the corner goes from 570 to 570 +
    // 20 = 590 and still reads 7.
    CHECK(std::ranges::count(Ground::drawn(ground.map), std::array{590, 480, 7}) == 1);  // its left corner lies on the right
    layer->setTileGID(8, {10, 12});
    // Outside the window the call changes nothing and logs nothing: 50,50 is still 1 + 50 + 5000 =
    // 5051 below. Column 60 is outside the map, whose columns end at 59.
    layer->setTileGID(8, {50, 50});  // not in sight
    layer->setTileGID(8, {60, 1});
    layer->removeTileAt({10, 12});  // not of a streamed layer
    CHECK(ground.log.take() == std::vector<std::string>{"TMXLayer: invalid position"});
    CHECK(ground.shownAt({10, 12}) == 8);
    CHECK(layer->getTileGIDAt({50, 50}) == 5051);
    ground.map->updateMap({50, 50}, {});
    CHECK(ground.shownAt({10, 12}) == 0);
    ground.map->updateMap({10, 10}, {});
    // The change must outlast both the trip away and a reset.
    layer->reset();
    CHECK(ground.shownAt({10, 12}) == 8);
    CHECK(layer->getTileGIDAt({10, 12}) == 8);

    // Another map of the same file has nothing of it.
    VQTMXTiledMap* again = VQTMXTiledMap::create("changed.tmx", {10, 10});
    // The parsed file is shared between maps, while changed tiles belong to one map.
    CHECK(again->getInfo() == ground.map->getInfo());
    CHECK(again->getLayer("tile")->getTileGIDAt({10, 12}) == 1211);
    layer->revertTileGID({10, 12});
    // This tile was not changed; reverting it must do no harm.
    layer->revertTileGID({11, 12});
    CHECK(ground.shownAt({10, 12}) == 1211);

    // Reverted while the camera is away.
    layer->setTileGID(9, {10, 12});
    CHECK(ground.shownAt({10, 12}) == 9);
    ground.map->updateMap({40, 40}, {});
    layer->revertTileGID({10, 12});
    ground.map->updateMap({10, 10}, {});
    CHECK(ground.shownAt({10, 12}) == 1211);
}

TEST_CASE("tiles that can't be written stay in memory, and a damaged map gives none") {
    Ground ground("written.tmx", 40, {20, 20});
    // A layer's tiles are written to a file of 4 bytes a tile, here 6400.
    CHECK(FileUtils::getInstance().getData(ground.folder + "written.tmx_1.mfl")->size() == 40 * 40 * 4);
    // A folder occupies the name of the first layer's file, so that one can't be written, and the
    // second layer's file holds 5 bytes instead of 6400. The map must still draw like the
    // undisturbed one of the same size.
    FileUtils::makeFolder(ground.folder + "full.tmx_0.mfl/in the way");
    FileUtils::write(ground.folder + "full.tmx_1.mfl", "short");
    VQTMXTiledMap* map = VQTMXTiledMap::create(mapFile("full.tmx", 40), {20, 20});
    REQUIRE(map);
    CHECK(Ground::drawn(map) == Ground::drawn(ground.map));
    CHECK(ground.log.take().size() == 1);

    const std::string whole = FileUtils::getInstance().getString("full.tmx");
    FileUtils::write(ground.folder + "cut.tmx", whole.substr(0, whole.size() / 2));
    FileUtils::write(ground.folder + "nonsense.tmx", "\x89PNG");
    for (const char* name : {"missing.tmx", "cut.tmx", "nonsense.tmx"}) {
        CHECK(VQTMXTiledMap::create(name, {}) == nullptr);
        const std::vector<std::string> lines = ground.log.take();
        REQUIRE(lines.size() == 1);
        CHECK(lines[0].find(name) != std::string::npos);
    }
}

// Without an orientation the tiles lie in a plain grid, row 0 on top, so 50 at 0,0 is drawn at
// 0,10. The second tileset starts at 50, so 52 shows picture 52 - 50 + 1 = 3.
TEST_CASE("a map from a text is shown whole") {
    Ground ground("frames.tmx", 4, {});
    VQTMXTiledMap* map = VQTMXTiledMap::createWithXML(R"(<map width="3" height="2" tilewidth="20" tileheight="10">
        <properties><property name="season" value="winter"/></properties><tileset firstgid="1"/>
        <tileset firstgid="50"><tile id="2"><properties><property name="wet" value="1"/></properties></tile></tileset>
        <layer name="things" width="3" height="2"><data encoding="csv">50,0,52,0,51,0</data></layer><objectgroup name="gates"/></map>)");
    REQUIRE(map);
    CHECK(Ground::drawn(map) == Ground::Drawn{{0, 10, 1}, {40, 10, 3}, {20, 0, 2}});  // numbered from their tileset's first
    VQTMXLayer* layer = map->getLayer("things");
    layer->removeTileAt({0, 0});
    layer->setTileGID(54, {1, 0});
    layer->setTileGID(7, {2, 0});  // of another tileset
    // 54 became picture 5, the removed tile is gone, and 7 was refused, so 2,0 keeps picture 3.
    CHECK(Ground::drawn(map) == Ground::Drawn{{20, 10, 5}, {40, 10, 3}, {20, 0, 2}});
    CHECK(map->getProperty("season") == "winter");
    CHECK(map->getPropertiesForGID(52)->at("wet") == "1");
    CHECK(map->getObjectGroup("gates"));
    CHECK_FALSE(map->getObjectGroup("walls"));
}

TEST_CASE("the small world repeats a strip of itself") {
    Ground ground("small-world.tmx", 151, {0, 0}, 151);
    ground.show({0, 0});
    // A quarter of the window lies inside; around it every second tile, and no ground.
    size_t whole = ground.tiles();
    ground.map->getLayer("ground")->setVisible(false);
    ground.run(0.025);
    // Hiding the ground takes away just its share, which is the number of tiles inside. Were that
    // 148, a quarter of 592, the tile layer would draw 148 + 444 / 2 = 370.
    size_t tiles = ground.tiles(), inside = whole - tiles;
    CHECK(inside < 592 / 2);
    CHECK(tiles == doctest::Approx(inside + (592. - double(inside)) / 2).epsilon(0.02));
}

TEST_CASE("the game's maps have their sizes, and a picture for every number") {
    GameFiles files;
    Stage stage;
    for (int sheet = 1; sheet <= 4; ++sheet) CCLoadSprite::autoDoResourceByWorldIndex(sheet, stage.scene);
    struct Row {
        const char *file, *layer;
        int side;
        std::set<uint32_t> later;
    };  // numbers that the game sets
    const Row rows[] = {
        {"WorldMap.tmx", "tile", 1201, {}},
        {"WorldMap.tmx", "ground", 1201, {138}},
        {"WorldMap1.tmx", "tile", 1204, {}},
        {"WorldMap1.tmx", "ground", 1204, {}},
        {"cloud2.tmx", "cloudLayer", 64, {2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15, 16}},
    };
    for (const Row& row : rows) {
        INFO(row.file, " ", row.layer);
        VQTMXTiledMap* map = VQTMXTiledMap::create(row.file, {});
        REQUIRE(map);
        REQUIRE(map->getLayer(row.layer));
        // The layer's tag is its index in the parsed map.
        const TMXMapInfo::Layer& layer = map->getInfo()->layers[size_t(map->getLayer(row.layer)->getTag())];
        CHECK(layer.width == row.side);
        CHECK(layer.height == row.side);
        std::set<uint32_t> numbers = row.later;
        numbers.insert(layer.tiles.begin(), layer.tiles.end());
        // Zero means no tile, so it needs no picture.
        numbers.erase(0);
        std::set<Texture*> sheets;
        for (uint32_t gid : numbers) {
            // The picture's name depends on the layer: 138 is "138.png" for "tile", "0138.png" for
            // "ground" and "cloud_138.png" for the clouds.
            SpriteFrame* frame =
                CCLoadSprite::getSF(layer.name == "cloudLayer" ? fmt::format("cloud_{}.png", gid)
                                                               : fmt::format("{:0{}}.png", gid, layer.name == "tile" ? 3 : 4));
            REQUIRE_MESSAGE(frame, gid);
            sheets.insert(frame->getTexture());
        }
        CHECK(sheets.size() == 1);  // a layer is one call
    }

    // The clouds are also cut from their tileset, for showing them whole.
    TMXTiledMap* clouds = TMXTiledMap::create("cloud2.tmx");
    REQUIRE(clouds);
    stage.scene->addChild(clouds);
    stage.run(0.025);
    CHECK(stage.recorder->last.commands.back().texture->getContentSize() == Size(520, 520));
}

TEST_CASE("under the leaning camera the ground fills the window, and a touch on a tile's middle finds that tile") {
    struct Row {
        float height, scale;
        Vec2 tile;
    };
    // The rows cover the middle, two opposite corners, and 1202,17, which lies beyond the 1201
    // tiles of the inner map and so needs the border.
    for (Row row : {Row{852, 1.5f, {600, 600}}, {1136, 1, {0, 0}}, {1385, 0.8f, {1200, 1200}}, {1385, 0.8f, {1202, 17}}}) {
        CAPTURE(row.tile.x);
        World world({640, row.height}, row.tile, row.scale);
        const auto seen = world.seen();
        CHECK(seen.size() == 592);  // of both maps together
        size_t visible = 0;
        for (auto [tile, point] : seen) {
            if (!Rect(0, 0, 640, row.height).containsPoint(point)) continue;
            world.tap(point);
            // Exactly one tap must arrive per touch, so a lost or doubled one stops the test here.
            REQUIRE(world.tapped.size() == ++visible);
            CHECK(world.tapped.back().distance(World::middleOf({float(tile.first), float(tile.second)})) < 2);
        }
        CHECK(visible > 10);
        // Going the other way, from the window's corners back to the map, must hit tiles that were
        // drawn; otherwise a corner would be bare.
        for (Vec2 corner : {Vec2(), {640, 0}, {0, row.height}, {640, row.height}}) {
            const Vec2 tile = World::tileAt(world.map->convertToNodeSpace(corner));
            CHECK(seen.contains({int(tile.x), int(tile.y)}));
        }
        // It does lean: the upper half of the window shows more of the ground.
        auto y = [&](float share) { return world.map->convertToNodeSpace({320, row.height * share}).y; };
        CHECK(y(1) - y(0.5f) > 1.2f * (y(0.5f) - y(0)));
    }
}

#include "test.h"
#include "Ext/GUI/VQTMXTiledMap.h"
#include "engine/base/log.h"
#include "engine/host/files.h"
#include "stage.h"

namespace {
// A map of n x n whose tile at (x, y) has the number 1 + x + 100 y.
std::string mapFile(const std::string& name, int n) {
    std::string tiles;
    for (int y = 0; y < n; ++y)
        for (int x = 0; x < n; ++x) tiles += fmt::format("{}{}", tiles.empty() ? "" : ",", 1 + x + 100 * y);
    auto& files = FileUtils::getInstance();
    files.purgeCachedEntries();
    std::string text = fmt::format(R"(<map orientation="isometric" width="{0}" height="{0}" tilewidth="20" tileheight="10"><tileset firstgid="1"/>)", n);
    for (const char* layer : {"tile", "ground"}) text += fmt::format(R"(<layer name="{1}" width="{0}" height="{0}"><data encoding="csv">{2}</data></layer>)", n, layer, tiles);
    FileUtils::write(files.getWritablePath() + name, text + "</map>");
    return name;
}

struct Ground : Stage {
    VQTMXTiledMap* map = nullptr;
    std::set<std::string> logged;
    std::vector<std::string> paths = FileUtils::getInstance().getSearchPaths();
    std::string writable = FileUtils::getInstance().getWritablePath(), folder = BUILD_DIR "/ground-test/";
    Ground(const std::string& name, int n, Vec2 centre, int wrap = -1) {
        setLogSink([](LogLevel, std::string_view) {});  // the tiles have no pictures here
        auto& files = FileUtils::getInstance();
        files.makeFolder(folder);
        files.setRoots(files.getPackagedPath(), folder);
        files.addSearchPath(folder);
        mapFile(name, n);
        map = autoreleased(new VQTMXTiledMap());
        REQUIRE(map->initWithTMXFile(name, centre, {}, wrap));
        scene->addChild(map);
        show({});
    }
    ~Ground() {
        auto& files = FileUtils::getInstance();
        files.setRoots(files.getPackagedPath(), writable);
        files.setSearchPaths(paths);
        files.remove(folder);
        setLogSink(nullptr);
    }
    // Draws all tiles: with the window's middle at a tile.
    void show(Vec2 tile) {
        map->setScale(0.5f);
        map->setPosition(Vec2(320, 426) - map->getLayer("tile")->getPositionAt(tile) * 0.5f);
        run(0.025);
    }
    size_t tiles() const { return recorder->last.vertices.size() / 4; }
};
}

TEST_CASE("the ground has no edge, wherever the camera stands") {
    for (Vec2 centre : {Vec2(20, 20), {0, 0}, {39, 3}, {-5, 45}}) {
        Ground ground("ground.tmx", 40, centre);
        ground.show(centre);
        CHECK(ground.tiles() == 2 * 592);
        CHECK(ground.recorder->drawCalls() == 1);
    }
}

TEST_CASE("a changed tile shows at once, stays, and can be reverted") {
    Ground ground("changed.tmx", 60, {10, 10});
    VQTMXLayer* layer = ground.map->getLayer("tile");
    CHECK(layer->getTileGIDAt({10, 12}) == 1211);
    layer->setTileGID(7, {10, 12}, TMXMapInfo::kFlippedX);
    layer->setTileGID(8, {10, 12});
    layer->setTileGID(8, {50, 50});  // not in sight
    layer->setTileGID(8, {60, 1});
    CHECK(layer->getTileGIDAt({10, 12}) == 8);
    CHECK(layer->getTileGIDAt({50, 50}) == 5051);
    ground.map->updateMap({50, 50}, {});
    ground.run(0.05);
    ground.map->updateMap({10, 10}, {});
    ground.run(0.05);
    CHECK(layer->getTileGIDAt({10, 12}) == 8);

    // Another map of the same file has nothing of it.
    VQTMXTiledMap* again = VQTMXTiledMap::create("changed.tmx", {10, 10});
    CHECK(again->getInfo() == ground.map->getInfo());
    CHECK(again->getLayer("tile")->getTileGIDAt({10, 12}) == 1211);
    layer->revertTileGID({10, 12});
    layer->revertTileGID({11, 12});
    CHECK(layer->getTileGIDAt({10, 12}) == 1211);
}

TEST_CASE("the small world repeats a strip of itself") {
    Ground ground("small-world.tmx", 151, {0, 0}, 151);
    ground.show({0, 0});
    // A quarter of the window lies inside; around it every second tile, and no ground.
    size_t whole = ground.tiles();
    ground.map->getLayer("ground")->setVisible(false);
    ground.run(0.025);
    size_t tiles = ground.tiles(), inside = whole - tiles;
    CHECK(inside < 592 / 2);
    CHECK(tiles == doctest::Approx(inside + (592. - double(inside)) / 2).epsilon(0.02));
}

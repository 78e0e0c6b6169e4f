// The world map: the worst frame while 150 objects come, and a frame's share for many marches. A frame has 25 ms; drawing isn't counted.
#include "desktop/driver.h"
#include "engine/base/log.h"
#include "engine/pch.h"
#include "measure.h"
#include "scene/world/MapMarches.h"
#include "scene/world/MapTiles.h"
#include "scene/world/mapKit.h"
#include <sstream>

int main() {
    Options options{.data = SOURCE_DIR "/build/data", .headless = true, .sampleLevel = 12};
    Host host(options, *makeApplication());
    setLogLevel(LogLevel::warn);
    const auto play = [&](const std::string& commands) {
        std::istringstream in(commands);
        std::ostringstream answers;
        Driver(host, answers).run(in);
    };
    const auto frames = [&](int count) {  // the mean and the worst, in ms
        double sum = 0, worst = 0;
        for (int i = 0; i < count; ++i) {
            const double each = millisecondsOf([&] { host.step(false); });
            sum += each;
            worst = std::max(worst, each);
        }
        return std::pair(sum / count, worst);
    };
    play("until UIComponent\nwait 3\nclose\ntap m_homeBG\nwait 4\n");
    WorldMapView* map = WorldMapView::instance();
    if (!map) return 1;

    const Vec2 home = world().getSelfPoint();
    for (int i = 0; i < 150; ++i) {
        const int across = i % 10 - 5, down = i / 10 - 7;
        play(fmt::format(
            "server spawn {} {} {} {}\n", i % 3 ? "field" : "horde", 1 + i % 8, home.x + down + across, home.y + down - across));
    }
    frames(40);
    map->tiles().releaseAll();
    map->updateDynamicMap();
    double worst = 0;
    while (map->tiles().drawnCount() == 0) worst = frames(1).second;  // the server answers in these frames, on this thread
    worst = std::max(worst, frames(40).second);
    const double quiet = frames(100).first;
    std::printf("%zu tiles: worst frame %.2f ms, then %.2f ms\n", map->tiles().drawnCount(), worst, quiet);

    for (int round = 0; round < 2; ++round) {
        play("server marches 250\n");
        map->updateDynamicMap();
        frames(40);
        std::printf("%zu marches: %.2f ms more\n", map->marches().drawnCount(), frames(100).first - quiet);
    }
}

// What an alliance's land adds to a look at the map.
#include "measure.h"
#include "tests/game.h"
#include "tests/marches/kingdom.h"

TEST_CASE("alliance war") {
    Kingdom game;
    server::Player& anna = game.lord(300, 300, 15);
    foundWolves(anna);
    const auto look = [&] {
        return millisecondsOf(500, [&] {
            game.realm->request(anna, "world.get", *wireData(R"({"x": 300, "y": 300, "timeStamp": 1})"), game.now);
            AutoreleasePool::current().drain();
        });
    };
    look();
    const double empty = look();
    for (const char* id : {"6001", "6002", "6003", "6004", "6005", "16005"}) game.order(anna, fmt::format("territory {} 3 1", id));
    const double inside = look();
    fmt::print(
        "world.get: {:.3f} ms at empty land, {:.3f} ms inside a territory: {:.2f} times as much (aim: 2)\n", empty, inside, inside / empty);
}

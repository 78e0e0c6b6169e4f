// The list of timed events with 20 of them.
#include "view/events/events.h"
#include "controller/events/ActivityController.h"
#include "measure.h"
#include "tests/game.h"
#include "tests/test.h"
#include "tests/wireData.h"

// Makes 20 timed events, hands them to the controller and times how long the list takes to open,
// twice.
TEST_CASE("events") {
    Game game({.level = 12});
    // In seconds and without the zone's offset; the format below appends 000 for milliseconds.
    const int now = GlobalData::shared()->getWorldTime() - GlobalData::shared()->timeZone * 3600;
    // The two ids alternate and the starts are a minute apart: entry 3 is 57013 and starts after
    // 180 s.
    std::string entries;
    for (int i = 0; i < 20; ++i)
        entries += fmt::format(R"({}{{"id": "{}", "startTime": {}000, "endTime": {}000}})",
                               i ? "," : "",
                               i % 2 ? "57013" : "57009",
                               now + i * 60,
                               now + 90000);
    events().paraseEventObj(wireData("{\"list\": [" + entries + "]}")->getArray("list"));

    for (const char* time : {"first", "again"}) {  // the banners' pictures come later, from another thread
        fmt::print("20 events, opened {}: {:.2f} frames (aim: 2)\n", time, framesOf([] { openEventList(); }));
        game.play("wait 1; close; wait 1");
    }
}

// A whole round of the calendar with every event of the game, among sample lords.
#include "server/Realm.h"
#include "server/events/calendar.h"
#include "server/stock.h"
#include "tests/logged.h"
#include "tests/packagedData.h"
#include "tests/test.h"

using namespace server;

constexpr double kDay = 86400, kMonday = 1798416000;  // 28 December 2026

TEST_CASE("with the calendar on, who logs in daily finds every event that has no date in his list") {
    const PackagedData data;
    Realm realm({.sampleLevel = 12, .neighbours = true}, kMonday);
    Player& lord = *realm.create("phone", kMonday);
    realm.turn(kMonday, [] {
        setCalendar(true);
        return true;
    });

    Logged complaints(LogLevel::warn);
    std::map<Id, int> listed, running;
    for (int day = 0; day < 28; ++day) {
        const double noon = kMonday + day * kDay + kDay / 2 + 60;
        realm.advance(noon);
        for (const Message& message : realm.logIn(lord, noon)) {
            if (message.name != "init") continue;
            for (Dictionary* entry : rows(*message.params->getArray("activity"))) {
                if (!entry->has("startTime")) continue;
                ++listed[entry->getString("id")];
                running[entry->getString("id")] +=
                    entry->getDouble("startTime") <= noon * 1000 && noon * 1000 < entry->getDouble("endTime");
            }
        }
        realm.logOut(lord, noon + 600);
    }
    for (auto& [id, record] : *configGroup("activity")) {
        const Dictionary& event = *static_cast<Dictionary*>(record);
        if (!event.has("length") || event.has("date")) continue;
        INFO(id.view());
        CHECK(listed[std::string(id.view())] > 0);
        CHECK(running[std::string(id.view())] > 0);
    }
    for (auto& line : complaints.take()) FAIL_CHECK(line);
}

// The calendar on the server: every event begins, ends and pays once, with nobody there and across restarts.
#include "server/events/calendar.h"
#include "engine/host/files.h"
#include "server/Realm.h"
#include "server/stock.h"
#include "tests/packagedData.h"
#include "tests/test.h"
#include <unistd.h>

using namespace server;

constexpr double kHour = 3600, kDay = 24 * kHour, kMonday = 1798416000;  // 28 December 2026

static std::map<Id, std::vector<EventRun>> opened, closed;

// Four events of the test's own, in records that serve something else otherwise.
constexpr const char *kOften = "8702001", *kTwiceAWeek = "8702002", *kEveryOtherWeek = "8702003", *kHoliday = "5710001";
static void addEvents() {
    static const PackagedData data;
    static bool done = false;
    opened.clear();
    closed.clear();
    if (std::exchange(done, true)) return;
    rules();
    const auto add = [](const char* id, const char* first, const char* length, const char* period) {
        Dictionary& record = *configRecord(id);
        record.set("first", first);
        record.set("length", length);
        record.set("period", period);
        addTimedEvent({.id = id,
                       .open = [](const EventRun& run) { opened[run.id].push_back(run); },
                       .close = [](const EventRun& run) { closed[run.id].push_back(run); }});
    };
    add(kOften, "0", "3.5", "4");
    add(kTwiceAWeek, "24|72", "24", "168");
    add(kEveryOtherWeek, "120", "24", "336");
    add(kHoliday, "", "168", "");
    configRecord(kHoliday)->set("date", "12-26");
}

TEST_CASE("28 days pass: each event runs at its hours and ends once, also when the server is off for days") {
    addEvents();
    const std::string file = fmt::format("{}/calendar-{}.db", BUILD_DIR, getpid());
    FileUtils::remove(file);
    {
        Realm realm({.file = file}, kMonday + kHour);
        realm.turn(kMonday + kHour, [] {
            setCalendar(true);
            return true;
        });
        for (double time = kMonday + kHour; time < kMonday + 9 * kDay; time += 1800) realm.advance(time);
    }
    {
        Realm realm({.file = file}, kMonday + 20 * kDay);
        realm.advance(kMonday + 28 * kDay - 60);
    }
    FileUtils::remove(file);

    CHECK(opened[kOften].size() == 28 * 6);
    CHECK(opened[kTwiceAWeek].size() == 8);
    CHECK(opened[kEveryOtherWeek].size() == 2);
    for (auto& [id, runs] : opened) {
        INFO(id);
        CHECK(closed[id].size() + (runs.back().end > kMonday + 28 * kDay) == runs.size());
        for (size_t i = 1; i < runs.size(); ++i) CHECK(runs[i].start >= runs[i - 1].end);
    }
    CHECK(opened[kTwiceAWeek][1].start == kMonday + 3 * kDay);
}

TEST_CASE("a holiday comes on its date each year, also when another day was announced before") {
    addEvents();
    Realm realm({}, kMonday);
    const auto letAllBegin = [&](double time) {
        realm.turn(time, [] {
            setCalendar(true);
            return true;
        });
    };
    letAllBegin(kMonday);
    realm.advance(kMonday + 1);
    CHECK(runningEvent(kHoliday)->start == kMonday - 2 * kDay);
    CHECK(nextRun(kHoliday).start == kMonday + 363 * kDay);
    realm.advance(kMonday + 5 * kDay);
    CHECK((!runningEvent(kHoliday) && closed[kHoliday].size() == 1));

    configRecord(kHoliday)->set("date", "03-01");
    letAllBegin(kMonday + 6 * kDay);
    configRecord(kHoliday)->set("date", "12-26");
    CHECK(nextRun(kHoliday).start == kMonday + 63 * kDay);
}

TEST_CASE("the driver starts, announces and ends events; the calendar takes up what runs") {
    addEvents();
    Realm realm({}, kMonday);
    Player& lord = *realm.create("", kMonday);
    const auto order = [&](std::vector<std::string> words, double time) { return realm.order(lord, words, time); };
    const auto listed = [&](double time) {
        std::string ids;
        for (Dictionary* entry : rows(*initData(lord, time)->getArray("activity")))
            if (entry->getString("id").starts_with("8702")) ids += entry->getString("id") + " ";
        return ids;
    };
    CHECK(listed(kMonday) == "");
    CHECK(order({"event", kOften, "start", "600"}, kMonday).isDone);
    CHECK(listed(kMonday + 1) == "8702001 ");
    CHECK(order({"event", kOften, "start", "600"}, kMonday + 60).isDone);  // the first one ends, and pays
    CHECK((closed[kOften].size() == 1 && opened[kOften].size() == 2));
    CHECK(order({"event", kOften, "end"}, kMonday + 90).isDone);
    CHECK_FALSE(order({"event", kOften, "end"}, kMonday + 91).isDone);
    CHECK_FALSE(order({"event", "1", "start"}, kMonday + 92).isDone);
    CHECK(closed[kOften].size() == 2);
    CHECK(order({"event", kTwiceAWeek, "soon", "3600"}, kMonday + 100).isDone);
    CHECK(listed(kMonday + 101) == "8702002 ");
    realm.advance(kMonday + kHour + 100);
    CHECK(runningEvent(kTwiceAWeek));

    // Wednesday noon: the personal contest of this hour runs at once, from the time that the calendar says.
    CHECK(order({"calendar", "on"}, kMonday + 2.5 * kDay).isDone);
    realm.advance(kMonday + 2.5 * kDay + 1);
    CHECK(runningEvent(kOften)->start == kMonday + 2.5 * kDay);
    CHECK(order({"calendar", "off"}, kMonday + 2.5 * kDay + 60).isDone);
    realm.advance(kMonday + 5 * kDay);
    CHECK((!runningEvent(kOften) && opened[kOften].size() == 3));
}

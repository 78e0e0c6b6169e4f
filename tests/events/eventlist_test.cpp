// The list of timed events: what stands in it, in which order, and what a tap opens.
#include "controller/events/ActivityController.h"
#include "server/handlers.h"
#include "tests/cityPlay.h"
#include "tests/game.h"
#include "tests/wireData.h"

static std::string ids() {
    std::string text;
    for (auto& event : events().list) text += event->id + " ";
    return text;
}

TEST_CASE("a started event is listed after the next login, and its row and banner open the same window") {
    Game game({.level = 12});
    game.play("server event 57100 start 7200");
    CHECK(ids() == "");
    game.play("login; wait 1");
    tapEventIcon(game, "TheActivity");
    game.play("until ActivityListView 3; wait 1");
    CHECK(ids() == "57100 ");
    for (const char* place : {"event:57100", "banner:57100"}) {
        game.play(fmt::format("tap {}; until ActivityView 2; wait .5; key back; until ActivityListView 2; wait .5", place));
    }
    game.play("server event 57100 end; login");
    CHECK(ids() == "");
    game.play("server event 57100 soon 600; login");
    CHECK(events().list.at(0)->startTime > data().getWorldTime());
}

TEST_CASE("the banner of a running contest tells what it is about, and its row the stage; what else goes on joins the open list") {
    Game game({.level = 12});
    const auto infoOf = [&](const char* place) { return dynamic_cast<Label&>(*game.find(place)->findByName("m_infoTTF")).getString(); };
    game.play("server event 57000 start; login; wait 1");
    tapEventIcon(game, "TheActivity");
    game.play("until ActivityListView 3; wait 1");
    CHECK(infoOf("banner:57000") == lang("event_57000_info"));
    CHECK(infoOf("event:57000").ends_with(lang("contest_stage_gather")));
    game.play("server event 57000 stage; wait 1");
    CHECK(infoOf("event:57000").ends_with(lang("contest_stage_building")));
    game.reconnect([&] { game.play("server event 57100 start 7200"); });
    CHECK(game.find("event:57100"));
}

TEST_CASE("a contest that ends while the list is open is asked for once more") {
    Game game({.level = 12});
    game.play("server event 57014 start 7200; login; wait 1");
    tapEventIcon(game, "TheActivity");
    game.play("until ActivityListView 3");
    CHECK_FALSE(events().getActObj("57014")->scoreRefreshed);
    game.skip(7300);
    game.play("wait 2");
    CHECK(events().getActObj("57014")->scoreRefreshed);
    game.play("until ActivityListView 1");
}

TEST_CASE("whatever has a record among the events is listed") {
    Game game;
    for (auto& [id, record] : *server::configGroup("activity")) {
        events().paraseEventObj(wireData(fmt::format(R"({{"list": [{{"id": "{}", "exchange": "0"}}]}})", id.view()))->getArray("list"));
        CHECK_MESSAGE(events().list.size() + events().cards.size() == 1, id.view(), ": `isListed` doesn't know its type");
    }
}

TEST_CASE("which events are listed, and in which order") {
    Game game;
    const int now = data().getWorldTime() - data().timeZone * 3600;
    const auto entry = [now](const char* id, int from, int to) {
        return fmt::format(R"({{"id": "{}", "startTime": {}000, "endTime": {}000}})", id, now + from, now + to);
    };
    events().paraseEventObj(
        wireData(fmt::format(R"({{"list": [{}, {}, {}, 7, {}, {{"id": "57201"}}, {{"id": "57202"}}, {{"id": "nobody"}}]}})",
                             entry("57000", -90000, -3600),
                             entry("57012", 86400, 90000),
                             entry("57014", -60, 3600),
                             entry("57013", -86400, 3600)))
            ->getArray("list"));
    CHECK(ids() == "57013 57014 57012 57000 ");
    CHECK((events().cards.size() == 2 && events().cards[0]->activityid == "9007"));
}

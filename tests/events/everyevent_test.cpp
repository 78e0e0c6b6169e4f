// Every event of the calendar, started at once: each opens its window from the list, and ends.
#include "Ext/GUI/PopupViewController.h"
#include "controller/Features.h"
#include "controller/events/ActivityController.h"
#include "desktop/server_hook.h"
#include "server/net/GameServer.h"
#include "tests/cityPlay.h"
#include "view/events/events.h"

static std::vector<std::string> startAll(Game& game) {
    std::vector<std::string> ids;
    for (auto& [id, record] : *server::configGroup("activity"))
        if (static_cast<Dictionary*>(record)->has("length")) ids.emplace_back(id.view());
    for (const std::string& id : ids) game.play(fmt::format("server event {} start 7200", id));
    game.play("login; wait 2");
    closeAllWindows();
    return ids;
}

TEST_CASE("each running event opens a window, and another one or none when it is over") {
    Game game({.level = 20, .neighbours = true});
    const std::vector<std::string> ids = startAll(game);
    CHECK(events().list.size() == ids.size());
    const ActivityController::Events running = events().list;
    for (auto& event : running) {
        INFO(event->id, " ", event->type);
        CHECK(event->isRunning());
        if (event->type == 21) continue;  // the scientist has his own place on the screen
        REQUIRE((kindOf(*event).running != nullptr));
        kindOf(*event).running(*event);
        game.wait(1.5);
        CHECK(PopupViewController::getInstance()->getCurrentPopupView());
        closeAllWindows();
        game.wait(.5);
    }
    for (const std::string& id : ids) game.play(fmt::format("server event {} end", id));
    game.skip(10);
    for (auto& event : running)
        for (EventKind::Open open : {kindOf(*event).row, kindOf(*event).banner}) {
            if (open) open(*event);
            game.wait(.3);
            closeAllWindows();
        }
}

TEST_CASE("open windows of events outlive a lost connection, whose end brings new records, and go with a new login") {
    Game game({.level = 20, .prepare = foundWolves, .neighbours = true});
    game.answer("foolsday.activity.rq", Dictionary::create());  // the joke would cover the city
    startAll(game);
    game.play("server event 57010 end");
    for (const char* feature : {"events", "contests", "allianceevents", "holidays", "lottery"}) {
        INFO(feature);
        const auto openAll = [&] {
            for (const WindowRow* row : features::windows(feature)) row->open();
            game.wait(1);
            REQUIRE(PopupViewController::getInstance()->getCurrentPopupView());
        };
        openAll();
        runningServer()->dropAll();
        game.skip(15, 0.125);
        CHECK(data().loggedIn);
        closeAllWindows();
        openAll();
        game.logInAgain();
        CHECK_FALSE(PopupViewController::getInstance()->getCurrentPopupView());
    }
}

TEST_CASE("what the events' windows ask for ends its spinner when it is refused or lost, and can be asked again") {
    Game game({.level = 20, .prepare = foundWolves});
    game.answer("foolsday.activity.rq", Dictionary::create());
    startAll(game);
    const struct {
        const char *request, *event, *tap = nullptr;
    } cases[] = {
        {"score.info", "57000"},
        {"monster.siege.activity.info", "57003"},
        {"launch.center.info", "57026"},
        {"al.march.activity.info", "57019"},
        {"activity.exchange.info", "57110", "m_openBtn"},
        {"snowball.get", "57011", "m_openBtn"},
        {"get.act.boss.point", "57010", "m_btnBattle"},
        {"get.act.boss.point", "57008", "m_openBtn"},
        {"al.march.start", "57019", "m_jumpBtn"},
        {"get.act.boss.point", "57004", "m_btnBattle"},
    };
    for (auto& [request, id, tap] : cases) {
        const CCSafeObject<ActivityEventObj> event = events().getActObj(id);
        REQUIRE(event);
        const auto ask = [&, name = request] {
            game.forgetSent();
            kindOf(*event).running(*event);
            game.wait(1.5);
            if (tap) game.play(std::string("tap ") + tap + "; wait 1.5");
            CHECK(game.sent(name).size() == 1);
        };
        bool hasAskedAnew = false;  // by itself, behind the login that a lost answer brings
        for (const bool isLost : {false, true}) {
            INFO(request, isLost ? " is lost" : " is refused");
            game.answer(request, isLost ? nullptr : server::refusal("E100085"));
            ask();
            game.skip(isLost ? kTimeOut : 1);
            CHECK_FALSE(game.find("WaitInterface"));
            hasAskedAnew = game.sent(request).size() > 1;
            closeAllWindows();
            game.wait(.5);
        }
        INFO(request);
        if (!hasAskedAnew) ask();
        closeAllWindows();
        game.wait(.5);
    }
}

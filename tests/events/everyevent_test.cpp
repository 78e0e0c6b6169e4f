// Every event of the calendar, started at once: each opens its window from the list, and ends.
#include "Ext/GUI/PopupViewController.h"
#include "controller/events/ActivityController.h"
#include "server/Realm.h"
#include "server/handlers.h"
#include "tests/cityPlay.h"
#include "view/events/events.h"

TEST_CASE("each running event opens a window, and another one or none when it is over") {
    Game game({.level = 20, .neighbours = true});
    std::vector<std::string> ids;
    for (auto& [id, record] : *server::configGroup("activity"))
        if (static_cast<Dictionary*>(record)->has("length")) ids.emplace_back(id.view());
    for (const std::string& id : ids) game.play(fmt::format("server event {} start 7200", id));
    game.play("login; wait 2");
    closeWindows();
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
        closeWindows();
        game.wait(.5);
    }
    for (const std::string& id : ids) game.play(fmt::format("server event {} end", id));
    game.skip(10);
    for (auto& event : running)
        for (EventKind::Open open : {kindOf(*event).row, kindOf(*event).banner}) {
            if (open) open(*event);
            game.wait(.3);
            closeWindows();
        }
}

// The Halloween march as its officer sees it, and small things of the holidays' windows.
#include "Ext/javaMethods.h"
#include "Ext/utils/textUtils.h"
#include "desktop/screen_names.h"
#include "server/mail/mail.h"
#include "tests/sameLord.h"
#include "tests/world/map.h"

TEST_CASE("an officer sends the masks out; a gate that keeps shut is marked, and the next march is counted down to") {
    Game game({.level = 12, .prepare = foundWolves});
    for (const server::Site* site : server::sitesAround(OnMap::place(300, 300), 12)) server::removeSite(site->place);
    game.addLord("Ben", 12);
    game.play(
        "server place 300 300; server place 303 300 Ben; server for Ben alliance join IRW; server event 57019 start 200000; login; wait 1; "
        "tap TheActivity; until ActivityListView 3; wait 1; tap event:57019; until HalloweenActivityInfoPopUpView 3; wait 1");
    CHECK(game.text("m_timeLabel") == lang("171602"));
    game.play("tap m_jumpBtn; until WorldMapView 8; wait 3");
    game.skip(170);  // his own gate is the first
    CHECK(OnMap::wears(303, 300, HalloweenTag));
    game.loseAnswer("al.march.activity.info");
    game.play("close; wait .5; tap m_homeBG; wait 4; tap TheActivity; until ActivityListView 3; wait 1; tap event:57019; "
              "until HalloweenActivityInfoPopUpView 3; wait 1.5");
    game.reconnect();
    const std::string countdown = lang("171601", "#");
    CHECK(game.text("m_timeLabel").starts_with(countdown.substr(0, countdown.find('#'))));
    game.jump(200000);
    game.wait(2);
    CHECK(game.text("m_timeLabel") == lang("105801"));
}

TEST_CASE("sweets that didn't reach the masks can be given again while those wait") {
    Game game({.level = 12, .prepare = foundWolves});
    game.play("server event 57019 start; login; server halloween; until HalloweenActivityGiveCandyPopUpView 30; wait .5");
    game.refuse("al.reward.send");
    game.play("tap m_jumpBtn; wait 1");
    if (game.find("YesNoDialog")) game.play("tap m_btnOk; wait .5");
    game.play("until HalloweenActivityGiveCandyPopUpView 1; wait .5; tap m_jumpBtn; wait 1");
    CHECK_FALSE(game.find("HalloweenActivityGiveCandyPopUpView"));
    CHECK(server::itemCount(game.player(), itemIds::kBagOfSweets) == 1);
    checkSameStock(game);
}

TEST_CASE("the masks ask only him at whose gate they stand, and ask once more when he comes back") {
    Game game({.level = 12, .prepare = foundWolves});
    game.addLord("Ben", 12);
    const auto asked = [] { return findNodes("HalloweenActivityGiveCandyPopUpView").size(); };
    game.play("server for Ben alliance join IRW; server event 57019 start; server for Ben halloween");
    game.skip(22);
    game.play("login; wait 3");
    CHECK(asked() == 0);

    game.play("server halloween; until HalloweenActivityGiveCandyPopUpView 30; background; wait 2; foreground; wait 4");
    CHECK(asked() == 1);
    game.reconnect();
    game.wait(1);
    CHECK(asked() == 1);

    game.play("server for Ben halloween; tap m_jumpBtn; wait 1");  // they have left him unheard
    if (game.find("YesNoDialog")) game.play("tap m_btnOk; wait 1");
    CHECK(asked() == 0);
}

TEST_CASE("football tells of four prizes, which come by mail once, and leads to its page") {
    Game game({.level = 12});
    const auto parcels = [&] {
        return std::ranges::count(server::mailsOf(game.player().uid), "79010002", [](auto* mail) { return mail->title; });
    };
    game.play("server event 57015 start 7200; login; login");
    CHECK(parcels() == 1);
    game.play("wait 1; tap TheActivity; until ActivityListView 3; wait 1; tap event:57015; "
              "until FootBallActivityView 3; wait 1");
    CHECK(std::ranges::count_if(findNodes("ItemCell"), isOnScreen) == 4);
    std::string page;
    JavaBridge::getInstance().provide(java::services::kClass, java::services::gotoMarket.name, [&](auto& link) {
        page = std::get<std::string>(link[0]);
        return JavaValue();
    });
    game.play("tap m_linkLabel; wait .5; background; wait 90; foreground; wait 1");
    CHECK(game.find("FootBallActivityView"));
    JavaBridge::getInstance().provide(java::services::kClass, java::services::gotoMarket.name, nullptr);
    CHECK(page == lang("79010009"));
}

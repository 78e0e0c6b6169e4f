// On the world map, with each request refused and lost.
#include "tests/mishaps.h"
#include "tests/test.h"

#define TO_MAP "close; tap m_homeBG; until WorldMapView 5; wait 2.5"

TEST_CASE("the map, favourites and moves outlive a refusal and a lost answer") {
    const MishapStory stories[] = {
        {{.level = 12}, "wait .1", TO_MAP},
        {{.level = 12},
         "server place 300 300; server spawn field 1 302 300; " TO_MAP "; tap tile:302,300; wait .8",
         "tap m_addBtn; until AddFavorite 2; wait .5; tap m_btnOk; wait 1; tap m_faveBG; until FavoriteList 2; wait 1"},
    };
    replayWithMishaps(stories);
}

TEST_CASE("a city that was built again unheard gives the screen free") {
    for (const bool dropsLine : {false, true}) {
        Game game({.level = 12});
        game.play("server destroy; until cityCrash 3; wait 1");
        game.loseAnswer("world.user.rcr");
        game.play("tap m_buttonRebuild; wait .3");
        if (dropsLine) game.reconnect();
        else game.skip(38);
        game.wait(1);
        CHECK_FALSE((game.find("cityCrash") || game.find("Network error , please try again!")));
    }
}

TEST_CASE("a field tells what it holds, also when the line dropped as it was asked") {
    Game game({.level = 12});
    game.play("server place 300 300; server spawn field 1 302 300; " TO_MAP);
    game.loseAnswer("world.get.detail");
    game.play("tap tile:302,300; wait .8");
    game.reconnect();
    CHECK(game.text("m_title") != "");
}

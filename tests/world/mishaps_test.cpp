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

// The holidays' exchange and games, with each request refused and lost.
#include "tests/mishaps.h"
#include "tests/test.h"

TEST_CASE("holidays outlive a refusal and a lost answer") {
    const MishapStory stories[] = {
        {{.level = 12}, "open AprilFoolActView; wait 1", "tap m_btnReward; wait 1"},
        {{.level = 12}, "server event 57010 start; login; until FoolCityCrashView 20; wait 1", "tap m_buttonRebuild; wait 3"},
        {{.level = 12},
         "server event 57011 start; login; wait 1; open SnowBallActivityViewPopUp; wait 1",
         "tap m_goldThrowBtn; wait 4; tap m_resThrowBtn; wait 4; tap m_buyBtn; wait 1"},
    };
    replayWithMishaps(stories);
}

// Each request of the day's rewards refused and lost, and data that are odd.
#include "tests/mishaps.h"
#include "commands/CommandBase.h"
#include "controller/dailyrewards/PortActController.h"
#include "controller/dailyrewards/SevenDayController.h"
#include "server/dailyrewards/dailyRewards.h"
#include "tests/cityPlay.h"
#include "tests/wireData.h"

// The story is played again with its requests failing, and the function at the end looks at the
// game after each mishap. The first two checks are for refusals, where an answer did arrive; the
// helicopter's reward must still stand at 1 after a loss too.
TEST_CASE("what was refused or lost can be claimed again") {
    replayWithMishaps(
        {.level = 12},
        "server daily; server pushreward; server secondday 1; login; wait 1.5; tap m_rwdBtn; wait 3; tap m_btnLottery; wait 9; tap m_btnLottery; "
        "wait 1; tap m_rewardBtn; wait 1; open TheSecondDayRewardView; wait 1; tap m_btnGet; wait 1; wait 62; open FightZombiesByNewMusicView; wait 1; tap m_btnOk; wait 2; open TimeExchangeView; wait 1; close; "
        "open SevenDayNewView; wait 1; tap m_buyBtn; wait 3",
        [](Game& game, const Mishap& mishap) {
            if (mishap.request == "signIn.reward" && !mishap.isLost) CHECK_FALSE(portActs().signTaken);
            if (mishap.request == "loginAward.receive" && !mishap.isLost) CHECK(data().loginAwardAvailable);
            if (mishap.request == "receive.reward") CHECK(data().receiveStat == 1);
            game.wait(0.1);
        });
}

TEST_CASE("a crate for time online stays closed when its opening is refused or lost") {
    Game game({.level = 12});
    // 900 seconds pass, so that the crate is due before the window opens.
    game.jump(15 * 60);
    game.play("wait 1; open TimeExchangeView; wait 1");
    // A failed request may close the window, so it is opened again where it is gone; the next tap
    // needs its button.
    strike(game, "online.reward", "tap m_rwdBtn; wait 1", [&] {
        if (!game.find("TimeExchangeView")) game.play("open TimeExchangeView; wait 1");
    });
    game.play("tap m_rwdBtn; wait 2");
    // One request refused, one lost, and one that works.
    CHECK(game.sent("online.reward").size() == 3);
    checkSameStock(game);
}

TEST_CASE("odd lists of days and prizes do no harm") {
    Game game({.level = 12});
    // First nothing at all, then a number where a day's object belongs, an item without a proper
    // id, a negative price, a day far beyond the seventh and a countdown below zero.
    for (const char* reply :
         {"{}", R"({"datas": [3, {"item": "x;;|7", "gold_doller": -4}], "curstage": 40, "countdown": -1, "share": [{}]})"}) {
        game.answer("sevenday.info", wireData(reply));
        sevenDays().requestInfo()->sendAndRelease();
        game.play("wait .5; open SevenDayNewView; wait 1; close; wait .5");
    }
    game.play("login; wait 1; open SevenDayNewView; wait 1");
    game.answer("sevenday.info.lottery", wireData(R"({"id": "77", "canShare": 9, "reward": [{"value": {"itemId": 3}}, 5]})"));
    game.play("tap m_lotteryBtn; wait 2; close; wait 1");
    // The window was closed after a draw with an unknown prize. A flag left standing would keep
    // the ring from being started again.
    CHECK_FALSE(sevenDays().lotteryRunning);
    game.answer("signIn.info", wireData(R"({"currentDay": 99, "loginReward": [{"day": 3}]})"));
    game.play("server daily; login; wait 2; close");
    game.answer("online.info", wireData(R"({"xml": {"rewardID1": 4, "rewardID9": []}})"));
    game.play("open TimeExchangeView; wait 1; close");
    // Put straight into the field, past any reply, and then left to the frames that follow.
    portActs().cargoRewardInfo = "wood,1";
    game.play("wait .2");
    // A time far beyond the last step still gives a level, the highest.
    CHECK(portActs().getLvByTime(99999999) == 5);
}

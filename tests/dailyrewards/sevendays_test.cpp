// The seven days: their packages, and the ring of prizes.
#include "controller/dailyrewards/SevenDayController.h"
#include "desktop/screen_names.h"
#include "server/dailyrewards/dailyRewards.h"
#include "server/items/states.h"
#include "tests/cityPlay.h"
#include "tests/mishaps.h"

namespace {
// Prizes by their ids, handed to the server's command so that a draw has a known end.
constexpr const char *kAgain = "8761106", *kBuilding = "8761101", *kAttack = "8761107";
constexpr const char* kOpen = "open SevenDayNewView; wait 1";
}

TEST_CASE("the third day's package is bought; the fourth waits for tomorrow") {
    Game game({.level = 12});
    game.play("tap 9990009; wait .7; tap 7-day gifts; until SevenDayNewView 2; wait 1");
    CHECK(sevenDays().curStage == 3);
    // Counted before the purchase, so the checks don't depend on what the lord starts with.
    const int before = gold(), speedUps = held(itemIds::kSpeedUp8h);
    game.play("tap m_buyBtn; wait 3");
    CHECK(gold() == before + 800);
    CHECK(held(itemIds::kSpeedUp8h) == speedUps + 2);
    // Buying moves the stage from 3 to 4 at once, but the fourth package is held back by a
    // countdown.
    CHECK(sevenDays().curStage == 4);
    CHECK(sevenDays().lotteryNum == 3);
    CHECK(sevenDays().secondsLeft() > 0);
    REQUIRE(game.find("SevenDayNewView"));
    CHECK(game.find("m_timeLabel"));
    // The server refuses both: the fourth package is too early, and the third has been bought.
    for (const char* product : {"seven_4", "seven_3"})
        CHECK(game.as(game.player(), "pay.before.check", fmt::format(R"({{"productId": "{}"}})", product)).has("errorCode"));

    // The next day comes with a login, and then the fourth package can be had.
    game.play("server daily; login; wait 2; close");
    CHECK(sevenDays().canBuy());
    checkSameStock(game);
}

TEST_CASE("the ring stops on the server's prize, whose state works; once more keeps the draw") {
    Game game({.level = 12});
    server::Player& ben = game.addLord("Ben");
    // The numbers are the day, the draws left and the prize to come. With 3 draws before and 3
    // after, this prize has cost none.
    game.play(fmt::format("server sevenday 3 3 {}; login; wait 1.5; {}", kAgain, kOpen));
    game.play("tap m_lotteryBtn; until SevenDayRewardView 15; wait .5; tap m_shareBtn; wait .7");
    CHECK(sevenDays().lotteryNum == 3);
    CHECK(game.sent("sevenday.share.mes").empty());

    const double before = server::effect(game.player(), 800);
    game.play(fmt::format("server sevenday 3 2 {}; tap m_lotteryBtn; wait 1.5", kAttack));
    CHECK(sevenDays().lastLottery.id == kAttack);
    // The reply is here already, as the check above shows, but the window must not give the prize
    // away before the light stops.
    CHECK_FALSE(game.find("m_buffTime"));  // the light still runs
    game.play("until SevenDayRewardView 15; wait .5");
    CHECK(game.find("m_buffTime"));
    // Read on the server, so the state really works and isn't just displayed. The same prize drawn
    // again below must leave it at +8, not +16.
    CHECK(server::effect(game.player(), 800) == before + 8);
    CHECK(sevenDays().isHave_Buff() == 503117);
    game.play("tap m_shareBtn; wait .7");
    CHECK(game.pushedTo(ben, "push.exchange.cycle.share").size() == 1);
    CHECK(game.as(game.player(), "sevenday.share.mes", fmt::format(R"({{"id": "{}"}})", kAttack)).has("errorCode"));  // told already
    CHECK(game.find("m_Roll"));
    CHECK_FALSE(findNodes("buffTime").empty());  // at the ship

    const double end = server::stateEnd(game.player(), 503117);
    for (const char* prize : {kBuilding, kAttack})
        game.play(
            fmt::format("server sevenday 3 1 {}; tap m_lotteryBtn; until SevenDayRewardView 15; wait .5; tap m_shareBtn; wait .7", prize));
    CHECK(server::effect(game.player(), 800) == before + 8);  // beside the other prize
    // The second win of the same prize adds a day, 86,400,000 milliseconds, to the end of the
    // running state instead of starting a new one from now.
    CHECK(server::stateEnd(game.player(), 503117) == end + 86400'000.);
    game.play("tap m_lotteryBtn; wait .5");
    // Four draws were sent: once more, attack, building, attack. The last command left one draw
    // and it was used, so the fifth tap sends nothing.
    CHECK(game.sent("sevenday.info.lottery").size() == 4);  // no draws are left
}

TEST_CASE("a prize is told to the alliance, and who reads such a line comes to the ring") {
    Game game({.level = 12, .prepare = foundWolves});
    server::Player& ben = game.addLord("Ben", 12);
    // Ben joins before the login, so the alliance has someone to hear of the prize; his copy of
    // the chat push proves that it was told.
    game.play(fmt::format("server for Ben alliance join IRW; server sevenday 3 1 {}; login; wait 1.5; {}; tap m_lotteryBtn; "
                          "until SevenDayRewardView 15; wait .5; tap m_shareBtn; wait 1; close; wait 1",
                          kAttack,
                          kOpen));
    REQUIRE(!game.pushedTo(ben, "push.chat").empty());
    CHECK(game.pushedTo(ben, "push.chat").back()->getInt("post") == 19);
    // Ben now writes a line of the same kind himself, so that the player has one from somebody
    // else to tap, and its button must lead to the ring.
    CHECK_FALSE(game.as(ben, "chat.country", R"({"msg": "The ring again!", "post": 19})").has("errorCode"));
    game.play("wait 1; tap m_chatBG; wait 1.5; tap m_tab0; wait 1; tap m_joinBtn; until SevenDayNewView 3");
}

TEST_CASE("a refused or lost draw stops the ring, and the next one works") {
    replayWithMishaps({.level = 12},
                      fmt::format("server sevenday 3 2 8761103; {}; tap m_lotteryBtn; wait 12; tap m_shareBtn; wait 1", kOpen).c_str(),
                      [](Game& game, const Mishap& mishap) {
                          // Other requests of the story fail as well, but it is the draw that
                          // leaves the light running. Once it has stopped, a new tap must reach
                          // the prize within 15 seconds.
                          if (mishap.request != "sevenday.info.lottery") return;
                          CHECK_FALSE(sevenDays().lotteryRunning);
                          game.play("tap m_lotteryBtn; until SevenDayRewardView 15");
                      });
}

// On day 8 with no draws the window shows the finished state and no button to buy. The ticket
// takes the draws from 0 to 1, and the server is asked too, so that the client doesn't count
// alone.
TEST_CASE("the window opens after the last day too, and a ticket from the bag is one more draw") {
    Game game({.level = 12});
    game.play(fmt::format("server sevenday 8 0; server item 200750 1; login; wait 1.5; {}", kOpen));
    CHECK(sevenDays().curStage == 8);
    CHECK(game.find("m_completeNode"));
    CHECK_FALSE(game.find("m_buyBtn"));
    game.play("close; wait .5");
    tools().useTool(200750);
    game.wait(0.5);
    CHECK(sevenDays().lotteryNum == 1);
    CHECK(game.as(game.player(), "sevenday.info").getInt("lotteryNum") == 1);
}

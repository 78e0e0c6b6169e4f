// What comes each day, played from the city.
#include "Ext/javaMethods.h"
#include "Ext/utils/written.h"
#include "controller/dailyrewards/PortActController.h"
#include "controller/events/GCMRewardController.h"
#include "desktop/screen_names.h"
#include "server/dailyrewards/dailyRewards.h"
#include "server/payment/monthCards.h"
#include "tests/cityPlay.h"
#include "tests/mishaps.h"

namespace {
// The server's day changes before the login, so that the login already brings the new day, and the
// wait gives its windows time to open.
constexpr const char* kNewDay = "server daily; login; wait 1.5";

server::Player& lordOf(Game& game) { return game.player(); }
// Closing one window can bring up the next, so this repeats until none is left. The limit of four
// keeps a window that won't close from hanging the test.
void closeAtStart(Game& game) {
    for (int i = 0; i < 4 && PopupViewController::getInstance()->getCurrentPopupView(); ++i) game.play("close; wait .7");
}
}

TEST_CASE("signing in opens by itself on a new day, pays once, and begins again after the seventh") {
    Game game({.level = 12});
    CHECK_FALSE(game.find("PortActView"));  // today's is taken
    // With six days signed, the next claim is the seventh, the last before the count begins again.
    server::rewardsOfAllDays(lordOf(game)).set("signedDays", 6);
    game.play(kNewDay);
    REQUIRE(game.find("PortActView"));
    CHECK(game.text("m_dayLabel") == lang("170147", 6));
    const int before = gold();
    game.play("tap m_rwdBtn; wait .6");
    CHECK(gold() == before + 300);
    // What the client shows must be what the server holds, not just a sum of its own.
    CHECK(gold() == server::goldOf(game.player()));
    CHECK(portActs().signDay == 7);
    game.play("wait 2");
    CHECK_FALSE(game.find("PortActView"));
    CHECK(game.find("LoginRewardView"));  // the next thing of the day
    // A second claim on the same day is sent past the window, straight to the server, which has to
    // refuse it by itself.
    CHECK(game.as(game.player(), "signIn.reward", R"({"vip": 0})").getString("errorCode") == "88160027");

    // After day 7 the label has no count of days, and the claim is day 1 again with its own
    // reward.
    game.play(kNewDay);
    CHECK(game.text("m_dayLabel") == lang("170146"));
    const int hours = held(itemIds::kFuel50k);
    game.play("tap m_rwdBtn; wait .6");
    CHECK(held(itemIds::kFuel50k) == hours + 3);
    CHECK(portActs().signDay == 1);
}

TEST_CASE("the window that opens after midnight is about the new day") {
    Game game({.level = 12});
    game.play("tap TheSignReward; wait 1.5; close; wait .5");
    CHECK(portActs().hasSignedToday());
    // Seventy seconds from 23:59 pass midnight by ten, without a login. The client has to notice
    // the new day by itself.
    game.play("clock 23:59; wait 70");
    CHECK_FALSE(portActs().hasSignedToday());
    game.play("tap TheSignReward; wait 1.5; tap m_rwdBtn; wait .6");
    CHECK(portActs().signDay == 4);
    checkSameStock(game);
}

TEST_CASE("who signs in late goes on where he was; the second reward needs a running VIP") {
    Game game({.level = 12});
    server::Player& ben = game.addLord("Ben", 5);
    // Three days go by without a claim. The count stays at 3 and the next claim is day 4, so
    // missed days neither advance nor reset it.
    game.play("server for Ben daily; server for Ben daily; server for Ben daily");
    CHECK(game.as(ben, "signIn.info").getInt("currentDay") == 3);
    CHECK(game.as(ben, "signIn.reward", R"({"vip": 0})").getInt("day") == 4);
    ben.section("vip").set("vipEndTime", 0);
    // The ordinary reward is already taken, so only the ended VIP can stand in the way. The
    // refusal must not use up the claim, as the same request succeeds below.
    CHECK(game.as(ben, "signIn.reward", R"({"vip": 1})").has("errorCode"));
    // The end time is in milliseconds, while now() counts seconds: this VIP runs for one more
    // minute.
    ben.section("vip").setObject(server::number((game.now() + 60) * 1000), "vipEndTime");
    CHECK(game.as(ben, "signIn.reward", R"({"vip": 1})").getInt("day") == 4);
    CHECK(game.as(ben, "signIn.reward", R"({"vip": 1})").has("errorCode"));
}

TEST_CASE("the welcome draw stops on what the server has paid") {
    Game game({.level = 12});
    server::rewardsOfToday(lordOf(game)).set("signed", true);
    game.play("server daily");
    // Set again because the new day clears the mark. Otherwise the sign-in window would come up
    // first instead of the draw.
    server::rewardsOfToday(lordOf(game)).set("signed", true);
    server::rewardsOfAllDays(lordOf(game)).set("seed", 7);
    const int before = server::goldOf(game.player());
    game.play("login; wait 1.5");
    REQUIRE(game.find("LoginRewardView"));
    // Only the next request is refused: the first tap fails and leaves the draw available, and the
    // second one pays.
    game.refuse("loginAward.receive");
    game.play("tap m_btnLottery; wait .5");
    CHECK(data().loginAwardAvailable);  // it can be tried again
    game.play("tap m_btnLottery; wait .5");
    // The prize is random, so it is taken from the server's gold and the client is then compared
    // with it.
    const int won = server::goldOf(game.player()) - before;
    CHECK(won >= 5);
    CHECK(gold() == before + won);
    game.play("wait 9");
    CHECK(game.find(lang("101274")));
    // Once the draw has stopped, the same button closes the window instead of drawing again.
    game.play("tap m_btnLottery; wait 1");
    CHECK_FALSE(game.find("LoginRewardView"));
    CHECK(game.as(game.player(), "loginAward.receive").has("errorCode"));
    checkSameStock(game);

    game.play("server daily");
    server::rewardsOfToday(lordOf(game)).set("signed", true);
    game.play("login; wait 1.5");
    // Here the server pays but the client never hears of it. Only the reconnect can tell it that
    // the draw is used up, and the window must then go.
    game.loseAnswer("loginAward.receive");
    game.play("tap m_btnLottery; wait .5");
    game.reconnect();
    game.wait(1);
    CHECK_FALSE(game.find("LoginRewardView"));  // it has paid
    game.wait(1);
    CHECK(game.text("m_goldNum") == written::count(gold()));
}

TEST_CASE("a new player's second day brings the helicopter") {
    Game game;
    // receiveStat goes from 0, not yet due, through 1, ready to claim, to 2, claimed. A refused
    // claim leaves it at 1.
    CHECK(data().receiveStat == 0);
    CHECK(game.as(game.player(), "receive.reward").getString("errorCode") == "100219");
    game.play("server daily; login; wait 1.5");
    CHECK(data().receiveStat == 1);
    game.refuse("receive.reward");
    game.play("open TheSecondDayRewardView; wait .7; tap m_btnGet; wait .5");
    CHECK(data().receiveStat == 1);
    game.play("until TheSecondDayRewardView; wait 3; tap m_btnGet; wait 1");
    CHECK(data().receiveStat == 2);
    CHECK_FALSE(game.find("TheSecondDayRewardView"));
    game.play("login; wait 1.5");
    CHECK(data().receiveStat == 2);

    // Makes the reward claimable again, this time to lose the answer to a claim that the server
    // has carried out.
    game.play("server secondday 1; login; wait 1.5; open TheSecondDayRewardView; wait .7");
    game.loseAnswer("receive.reward");
    game.play("tap m_btnGet; wait .5");
    game.reconnect();
    game.wait(1);
    CHECK_FALSE(game.find("TheSecondDayRewardView"));
}

TEST_CASE("supplies come after their time, and once however often they are asked for") {
    Game game({.level = 12});
    std::string notices;
    JavaBridge::getInstance().provide(java::notices::kClass, java::notices::pushNotification.name, [&](auto& notice) {
        const int id = std::get<int>(notice[0]), delay = std::get<int>(notice[1]);
        // Other features push notices too, so only those for the supplies are recorded.
        if (id == PortActController::kCargoNotice) notices += fmt::format("{} {};", id, delay);
        return JavaValue();
    });
    CHECK(portActs().cargoRewardInfo == "goods,200200,2");
    CHECK_FALSE(portActs().isCanRwd());
    CHECK(game.as(game.player(), "cargo.reward").getString("errorCode") == "111094");
    game.play("open FightZombiesByNewMusicView; wait .6");
    const int before = held(itemIds::kSpeedUp5m);
    // The first supply is refused as too early until this minute has passed.
    game.jump(61);
    game.answer("cargo.reward", nullptr);  // the server never hears the first
    // The long wait leaves time for the lost request to be sent again, and the supply must still
    // be paid once.
    game.play("tap m_btnOk; wait 40");
    CHECK(held(itemIds::kSpeedUp5m) == before + 2);
    CHECK_FALSE(game.find("FightZombiesByNewMusicView"));
    CHECK(portActs().cargoRewardInfo == "goods,200302,1");
    CHECK(notices == "89757 300;");
    // Asking again too early repeats the last answer. Its count is the new total, not an amount to
    // add, so the stock stays at before + 2.
    const Dictionary& again = game.as(game.player(), "cargo.reward");
    CHECK(again.getDictionary("reward")->getArray("goods")->getDictionary(0)->getInt("count") == before + 2);
    CHECK(server::itemCount(game.player(), itemIds::kSpeedUp5m) == before + 2);

    // The bridge outlives this test, so the callback that refers to the local notices has to be
    // replaced before that string is gone.
    JavaBridge::getInstance().provide(java::notices::kClass, java::notices::pushNotification.name, [](auto&) { return JavaValue(); });
    server::addCardMonth(game.player(), server::kBenefitCard);
    const int fuel = server::itemCount(game.player(), itemIds::kFuel50k);
    game.jump(300);
    CHECK_FALSE(game.as(game.player(), "cargo.reward").has("errorCode"));
    // The promise was "goods,200302,1", but with the card two arrive.
    CHECK(server::itemCount(game.player(), itemIds::kFuel50k) == fuel + 2);

    game.play("login; wait 1.5; close");
    const std::string promised = portActs().cargoRewardInfo;
    // A supply that is already due is neither lost nor exchanged when a day passes.
    game.jump(86400);
    game.play("login; wait 1.5");
    CHECK((portActs().isCanRwd() && portActs().cargoRewardInfo == promised));  // midnight changes nothing of it
}

TEST_CASE("crates for time online open in order, also over a break") {
    Game game({.level = 12});
    game.jump(10 * 60);
    game.play("login; wait 1");
    closeAtStart(game);
    // Ten minutes before the login and 25 after it make 35 minutes and 10 seconds, enough for
    // three crates only if the time before the break counts.
    game.jump(25 * 60 + 10);
    game.play("open TimeExchangeView; wait 1.5");
    for (int crate = 1; crate <= 3; ++crate) game.play("tap m_rwdBtn; wait 1");
    CHECK(portActs().getLvByTime(portActs().usedSeconds) == 3);
    CHECK(portActs().secondsOnlineNow() >= 35 * 60);
    // The minute of leeway covers the waits of the test itself.
    CHECK(portActs().secondsOnlineNow() < 36 * 60);
    game.play("tap m_rwdBtn; wait 1");  // the fourth isn't due
    // The client holds back the tap on the fourth crate, so no request for it goes out.
    CHECK(game.sent("online.reward").size() == 3);
    // The time in the request has no say: 99999 is sent, yet the answer is 1800.
    CHECK(game.as(game.player(), "online.reward", R"({"online": 60, "time": 99999})").getInt("use") == 1800);
    checkSameStock(game);
}

TEST_CASE("the HUD's clock turns to night, and back") {
    Game game({.level = 12});
    const auto reads = [](const std::string& text) {
        // Comparing the text isn't enough, since a label may exist without being on screen.
        return std::ranges::any_of(findNodes(text), [&](Node* node) { return textOf(node) == text && isOnScreen(node); });
    };
    for (auto [hour, name, other] :
         {std::tuple(12, "105390", "daily_night"), {19, "daily_night", "105390"}, {1, "105390", "daily_night"}}) {
        INFO(hour);
        // Always jumps forward to the next such hour. From 19:00 to 1:00 it is 86400 + 3600 -
        // 68400 = 21600 seconds; without the added day the remainder would be negative.
        game.jump(std::fmod(86400 + hour * 3600 - std::fmod(game.now(), 86400), 86400));
        game.wait(1);
        CHECK((reads(lang(name)) && !reads(lang(other))));
    }
}

TEST_CASE("of three rewards that wait the second is claimed, and the others stay") {
    Game game({.level = 12});
    game.play("server pushreward; server pushreward; server pushreward; login; wait 1.5");
    REQUIRE(game.find("GCMRewardView"));
    // Copied before the claim, which takes this reward out of the list.
    const std::string second = GCMRewardController::getInstance()->waiting.at(1).actId;
    const int before = gold();
    game.play("tap m_rightBtn; wait .3");
    // Two quick taps must pay once: 50 gold, and one reward less in the list.
    game.tapTwice("m_rewardBtn");
    game.wait(1);
    CHECK(gold() == before + 50);
    CHECK(GCMRewardController::getInstance()->waiting.size() == 2);
    CHECK(game.as(game.player(), "activity.accept.reward", fmt::format(R"({{"actId": "{}"}})", second)).has("errorCode"));
    // The new login shows that the server too still has the other two waiting.
    game.play("login; wait 1.5");
    CHECK(GCMRewardController::getInstance()->waiting.size() == 2);
    checkSameStock(game);
}

TEST_CASE("a reward that was paid while the line was down makes way for the next") {
    Game game({.level = 12});
    game.play("server pushreward; server pushreward; login; wait 1.5");
    REQUIRE(game.find("GCMRewardView"));
    // Claims straight at the server, so the client's list still holds the reward until the
    // reconnect corrects it.
    const auto claimNext = [&] {
        const std::string id = GCMRewardController::getInstance()->waiting.at(0).actId;
        REQUIRE(!game.as(game.player(), "activity.accept.reward", fmt::format(R"({{"actId": "{}"}})", id)).has("errorCode"));
    };
    // The claim is made while the line is down. The window then stays for the second reward, which
    // the tap below collects.
    game.reconnect(claimNext);
    REQUIRE(game.find("GCMRewardView"));
    game.play("tap m_rewardBtn; wait 1");
    CHECK_FALSE(game.find("GCMRewardView"));
    checkSameStock(game);

    game.play("server pushreward; login; wait 1.5");
    REQUIRE(game.find("GCMRewardView"));
    // Now the paid reward was the only one, so the window has nothing left to show and closes.
    game.reconnect(claimNext);
    CHECK_FALSE(game.find("GCMRewardView"));
}

// The helicopter's missions, and the survivors that they bring.
#include "Ext/GUI/PopupViewController.h"
#include "Ext/javaMethods.h"
#include "Ext/utils/formatUtils.h"
#include "Ext/utils/textUtils.h"
#include "controller/exploration/ExploreQuestController.h"
#include "controller/exploration/HelicopterController.h"
#include "desktop/screen_names.h"
#include "engine/host/settings.h"
#include "engine/scene/node.h"
#include "records/data.h"
#include "scene/cropscene/special/RescueHelicopter.h"
#include "server/dailyrewards/dailyRewards.h"
#include "server/stock.h"
#include "tests/game.h"
#include "tests/mishaps.h"
#include "tests/test.h"
#include "view/tutorial/GuideController.h"

namespace {
constexpr const char* kToMissions = "tap 9990012; until ExploreQuestNewView 3; wait 1";

std::string ask(Game& game, const std::string& method, int id = 0) {
    return game.as(game.player(), "helicopter.task", fmt::format(R"({{"method": "{}", "id": {}}})", method, id)).getString("errorCode");
}
long long fuelOf(Game& game) { return server::amountOf(game.player(), 0); }
void endFlight(Game& game) {
    for (Dictionary* queue : server::rows(game.player().list("queue")))
        if (queue->getInt("type") == 13) queue->setObject(server::number(game.now() * 1000), "updateTime");
    game.wait(1.5);
}
}

TEST_CASE("effects: times are cut by half at most, and only the highest raises rewards") {
    using namespace missionRules;
    Effects effects;
    const Reward fuel{Reward::kWood, 0, 2000};
    CHECK(amountOf(fuel, effects, 3) == 6000);
    for (auto [effect, value] : {std::pair(1, 10.), {2, 0.15}, {2, 0.1}}) addEffect(effects, effect, value);
    CHECK(amountOf(fuel, effects, 3) == 6300);
    CHECK(amountOf(Reward::item(itemIds::kSpeedUp5m, 2), effects, 3) == 2);
    CHECK(flightSeconds(3600, effects) == 3240);
    addEffect(effects, 1, 60);
    CHECK(flightSeconds(3600, effects) == 1800);
}

TEST_CASE("a mission flies, is still out after a restart, comes back for gold and pays once") {
    Game game({.level = 12});
    game.play(kToMissions);
    CHECK(exploreQuests().missions.size() == 5);
    game.play("drag 320,250 320,800 .5; wait 1; tap start821001; wait 2");
    CHECK_FALSE(game.find("ExploreQuestNewView"));
    CHECK(dynamic_cast<RescueHelicopter*>(game.find("RescueHelicopter"))->getHelicopterSpr()->getScale() > 1);  // it takes off
    CHECK(helicopter().secondsLeft() == doctest::Approx(538).epsilon(0.01));  // somebody in the camp shortens flights by a tenth
    game.play("tap m_openBtn; wait 1; drag 300,330 300,830 .3; wait 1; drag 300,330 300,830 .3; wait 1.5");
    const int left = helicopter().secondsLeft();
    CHECK((game.find(CC_SECTOA(left)) || game.find(CC_SECTOA(left + 1))));  // the overview counts too

    static int told = 0;  // by the phone, in so many seconds
    JavaBridge::getInstance().provide(java::notices::kClass, java::notices::pushNotification.name, [](auto& notice) {
        if (std::get<int>(notice[0]) == 20151110) told = std::get<int>(notice[1]);
        return JavaValue();
    });
    game.logInAgain();
    CHECK(exploreQuests().isUnderWay());
    CHECK(std::abs(told - helicopter().secondsLeft()) < 10);
    const int price = helicopter().priceToReturn(), gold = server::goldOf(game.player());
    CHECK(price > 0);
    game.play("tap 9990012; wait .6; tap Missions; until ExploreQuestNewView 3; wait 1; tap Speed up; until YesNoDialog 2; wait .5; "
              "tap m_btnOk; wait 2");
    CHECK(helicopter().isHelicopterBack());
    CHECK(gold - server::goldOf(game.player()) == doctest::Approx(price).epsilon(0.2));

    const long long fuel = fuelOf(game);
    game.play("until claim821001 3; tap claim821001; close; wait 2");  // closed before the answer comes
    CHECK(fuelOf(game) == fuel + 750);
    CHECK(data().resourceInfo.wood == fuelOf(game));
    CHECK(ask(game, "giveBonus", 821001) == "E100085");
    checkSameStock(game);
}

TEST_CASE("one list a day is free; neither pays anything, and the window works after it was closed in mid-flip") {
    Game game({.level = 12});
    game.play(kToMissions);
    const int gold = server::goldOf(game.player());
    const long long fuel = fuelOf(game);
    game.play("tap m_refreshBtn; until YesNoDialog 2; wait .5; tap m_btnOk; wait .3; close; wait .5");
    game.play(kToMissions);
    CHECK(exploreQuests().refreshCount == 1);
    game.play("tap m_refreshBtn; until YesNoDialog 2; wait .5; tap m_btnOk; wait 2.5");
    CHECK(server::goldOf(game.player()) == gold - 50);
    CHECK(data().playerInfo->gold == gold - 50);
    CHECK(fuelOf(game) == fuel);
    game.play("tap ExploreNewCell; wait .5");
    CHECK(game.find("7.5K"));  // 6,000 at this level, and the quarter that a survivor promises
    game.play("tap claim821009; wait 2");
    CHECK(fuelOf(game) == fuel + 7500);
}

TEST_CASE("five missions a day, one at a time, only those that are listed, and a full camp takes nobody in") {
    Game game({.level = 12});
    const auto listed = [](int state) {
        for (auto& [id, mission] : exploreQuests().missions)
            if (mission.state == state && (state != RescueMission::kReady || mission.refugeeId == 0)) return id;
        return 0;
    };
    CHECK(ask(game, "startTask", 821999) == "E100085");
    for (int flight = 0; flight < 5; ++flight) {
        game.logInAgain();
        for (int i = 0; i < 5 && !listed(RescueMission::kReady); ++i) {
            ask(game, "refresh");
            game.logInAgain();
        }
        const int id = listed(RescueMission::kReady);
        REQUIRE(id);
        CHECK(ask(game, "startTask", id) == "");
        CHECK(ask(game, "giveBonus", id) == "E100085");
        if (flight == 0) CHECK(ask(game, "startTask", 821001) == "77004102");
        endFlight(game);
        CHECK(ask(game, "giveBonus", id) == "");
        ask(game, "refresh");
    }
    game.logInAgain();
    CHECK(ask(game, "startTask", listed(RescueMission::kReady)) == "77004101");
    game.jump(86400);
    game.logInAgain();
    CHECK(exploreQuests().taskCount == 0);

    game.play("server survivor 820002; server survivor 820003; server survivor 820004; server survivor 820005; login; wait 1");
    CHECK(exploreQuests().survivors.size() >= 4);
    CHECK_FALSE(exploreQuests().hasRoomFor(820008));
    CHECK(exploreQuests().hasRoomFor(820002));
}

TEST_CASE("a free list goes with its survivor, also under the question") {
    Game game({.level = 12});
    game.play("server survivor 820005; login; wait 1");
    game.jump(exploreQuests().survivor(820005)->finishTime - data().getTimeStamp() - 20);
    const int gold = server::goldOf(game.player());
    game.play(std::string(kToMissions) +
              "; tap m_refreshBtn; until YesNoDialog 2; wait .5; tap m_btnOk; wait 3; tap m_refreshBtn; wait 20; tap m_btnOk; wait 1");
    CHECK(server::goldOf(game.player()) == gold);
    CHECK(game.text("m_goldNum") == "50");
}

TEST_CASE("a survivor tells about himself, is sent away, or leaves when his time is over, and only he") {
    Game game({.level = 12});
    game.play(kToMissions);
    game.play("tap ExploreSOSPersonCell#2; wait .5");
    CHECK(game.text("m_effectName") == "Missions bring 25% more");
    CHECK(game.find("m_PersonSelected"));
    game.play("tap claim821009; wait .5");  // it lies below what is told of him
    CHECK(exploreQuests().mission(821009));
    game.play("tap m_currTaskCount; wait .5");
    CHECK_FALSE(game.find("m_effectName"));
    game.play("tap ExploreSOSPersonCell#2; wait .5");
    game.play("tap m_ouster; until YesNoDialog 2; wait .5; tap m_btnOk; wait 1.5");
    REQUIRE(exploreQuests().survivors.size() == 1);
    CHECK(exploreQuests().survivors[0].id == 820001);
    game.play("server survivor 820003; login; wait 1");
    game.play(kToMissions);
    game.play("tap ExploreSOSPersonCell; wait .5");
    game.jump(exploreQuests().survivors[0].finishTime - data().getTimeStamp() - 2);
    game.wait(4);
    REQUIRE(exploreQuests().survivors.size() == 1);
    CHECK(exploreQuests().survivors[0].id == 820003);
    const int limit = exploreQuests().taskLimit;
    game.play("tap ExploreSOSPersonCell; wait .5; tap m_ouster; until YesNoDialog 2; wait .5; tap m_btnOk; wait 1.5");
    CHECK(exploreQuests().taskLimit == limit - 1);  // he brought a mission a day
}

TEST_CASE("the helipad is closed until the second day's reward has come") {
    Game game({.level = 6, .prepare = [](server::Player& lord) { server::rewardsOfAllDays(lord).set("hasHelicopter", false); }});
    CHECK_FALSE(game.find("m_heliBtn"));
    game.play("tap 9990012; wait 1");
    CHECK(game.find("Not open yet."));
    CHECK(ask(game, "startTask", 821001) == "77100000");
}

TEST_CASE("a single hero needs his building's level, is flown home, and then shows his face") {
    Game game({.level = 12});
    game.play("open RescuePopUpView; wait 1");
    CHECK(game.find("m_rescueBtn")->isVisible());
    game.play("tap m_rescueBtn; wait 2");
    CHECK(helicopter().secondsLeft() > 590);
    const int before = server::itemCount(game.player(), itemIds::kSpeedUp15m);
    game.jump(620);
    game.wait(1);
    CHECK(server::itemCount(game.player(), itemIds::kSpeedUp15m) == before + 2);
    game.play("open RescuePopUpView; wait 1.5");
    CHECK(exploreQuests().savedHeroes == std::vector{1});
    exploreQuests().savedHeroes = {1, 2};
    CHECK(game.as(game.player(), "get.airplane", R"({"type": 1})").getString("errorCode") == "");  // the second needs level 10
    game.jump(620);
    CHECK(game.as(game.player(), "get.airplane", R"({"type": 1})").getString("errorCode") == "77004026");  // the third needs 15
}

TEST_CASE("a mission's requests can be refused or lost") {
    replayWithMishaps({.level = 12}, [](Game& game) {
        game.play(kToMissions);
        game.play("tap claim821009; wait 2; tap start821001; wait 2");
    });
}

TEST_CASE("whatever is refused or lost costs nothing, and the same tap works the next time") {
    const std::string toMissions = kToMissions, yes = "; until YesNoDialog 2; wait .5; tap m_btnOk; wait 1";
    const struct {
        const char *name, *request;
        std::string before, taps;
    } rows[] = {
        {"claim", "helicopter.task", toMissions, "tap claim821009; wait 1"},
        {"start", "helicopter.task", toMissions + "; drag 320,250 320,800 .5; wait 1", "tap start821001; wait 1"},
        {"new list", "helicopter.task", toMissions, "tap m_refreshBtn" + yes},
        {"send away", "helicopter.task", toMissions + "; tap ExploreSOSPersonCell; wait .5", "tap m_ouster" + yes},
        {"rescue", "get.airplane", "open RescuePopUpView; wait 1", "tap m_rescueBtn; wait 1"},
    };
    for (auto& row : rows) {
        INFO(row.name);
        Game game({.level = 12});
        const auto open = [&] { game.play("close; wait .5; " + row.before); };
        open();
        strike(game, row.request, row.taps, open);
        const long long before = fuelOf(game) + server::goldOf(game.player());
        const size_t sent = game.sent(row.request).size();
        game.play(row.taps);
        CHECK(game.sent(row.request).size() > sent);
        CHECK(fuelOf(game) + server::goldOf(game.player()) >= before);
        checkSameStock(game);
    }
}

TEST_CASE("a midnight during play brings new missions and expeditions") {
    Game game({.level = 12});
    game.play(kToMissions);
    game.play("tap m_refreshBtn; until YesNoDialog 2; wait .5; tap m_btnOk; wait 2.5");
    CHECK(exploreQuests().refreshCount == 1);
    data().playerInfo->discoveryRemainCount = 0;
    game.play("clock 23:59");
    game.skip(70);
    CHECK(exploreQuests().refreshCount == 0);
    CHECK(data().playerInfo->discoveryRemainCount == 10);
}

TEST_CASE("whoever taps on after a mission's reward starts no other one") {
    Game game({.level = 12});
    ask(game, "startTask", 821001);
    endFlight(game);
    game.logInAgain();
    game.play(kToMissions);
    game.tapTwice("claim821001", 4);
    CHECK_FALSE(exploreQuests().isUnderWay());
}

TEST_CASE("a rescued survivor flies into the camp") {
    Game game({.level = 12});
    game.play(kToMissions);
    const auto areAllThere = [] { return std::ranges::all_of(findNodes("m_PersonIcon"), &Node::isVisible); };
    game.play("tap claim821009; wait .5");
    CHECK_FALSE(areAllThere());
    game.wait(2);
    CHECK(areAllThere());
}

TEST_CASE("the tutorial introduces the first survivor") {
    UserDefault::getInstance().setIntegerForKey("survivor_flag", 0);
    Game game({.level = 12});
    ask(game, "startTask", 821001);
    endFlight(game);
    game.play("server guide on; login; wait 2; close; wait .5");
    game.play(kToMissions);
    game.play("tap claim821001; wait 2");
    CHECK(guide().step() == "16010900");
    game.play("guide follow; wait 1; guide follow; wait 1");
    CHECK_FALSE(guide().isInTutorial());
    CHECK(game.find("m_ouster"));
}

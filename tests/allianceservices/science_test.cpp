// Donations, research and what they give: the tree, the donation window, and the rules behind them.
#include "controller/city/cityDefence.h"
#include "server/city/defence.h"
#include "servicesgame.h"
#include "view/store/store.h"

static constexpr int kPlaces = 801000, kHelp = 801100, kTradeSpeed = 801200, kBuilding = 802000;
static std::string giving(int science, int option) { return fmt::format(R"({{"scienceId": {}, "option": {}}})", science, option); }
static AllianceScienceInfo& scienceOf(int id) { return allianceState().sciences.at(id); }

static Game::Start richLeader() {
    Game::Start start = loneLeader(5000);
    const auto found = start.prepare;
    start.prepare = [found](server::Player& player) {
        found(player);
        player.section("_units").removeAllObjects();
    };
    return start;
}

TEST_CASE("science: donations fill a star, close the window, and the tree of others follows") {
    Game game(richLeader());
    server::Player& ann = addFellow(game, "Ann", 6);
    game.play("open AllianceScienceView; wait 1; tap science:801000; wait 1.5");
    const AllianceScienceInfo::Donation offer = scienceOf(kPlaces).donations[0];
    REQUIRE((offer.amount == 500 && (offer.resource == 0 || offer.resource == 3)));
    const long long before = server::amountOf(game.player(), offer.resource);
    game.play("tap m_btn1; wait 0.2");
    auto* button = dynamic_cast<ControlButton*>(game.find("m_btn1"));
    CHECK(!button->isEnabled());  // while the bar fills
    game.wait(1.3);
    CHECK(button->isEnabled());
    CHECK((scienceOf(kPlaces).currentPro == 10 && ownAlliance().accPoint == 20 && ownAlliance().allianceCurrentContribution == 20));
    CHECK(before - server::amountOf(game.player(), offer.resource) >= 400);  // the mines go on meanwhile
    CHECK(game.pushedTo(ann, "push.al.science").back()->getInt("currentPro") == 10);

    const auto offers = [&] {
        std::vector<int> resources;
        for (auto& [id, science] : allianceState().sciences)
            resources.push_back(game.as(game.player(), "al.science.fresh", giving(id, 1)).getInt("midRes"));
        return resources;
    };
    const std::vector<int> told = offers();
    server::placeBuilding(game.player(), server::kHeadquarters, 0, 20, 0);  // opens more resources
    CHECK(offers() == told);

    for (int time = 2; time <= 9; ++time) game.as(ann, "al.science.donate", giving(kPlaces, 1));
    game.wait(0.5);
    CHECK(game.text("m_barLabel") == "90/100");
    game.play("tap m_btn1; wait 1.5");
    CHECK((!game.find("AllianceScienceDonateView") && scienceOf(kPlaces).star == 2 && scienceOf(kPlaces).currentPro == 0));
    CHECK(game.find("AllianceScienceView"));
}

TEST_CASE("science: after 13 quick donations gold clears the waiting, and missing goods are offered") {
    Game game(richLeader());
    for (int time = 0; time < 13; ++time) CHECK(errorOf(game, game.player(), "al.science.donate", giving(kTradeSpeed, 1)).empty());
    CHECK(errorOf(game, game.player(), "al.science.donate", giving(kPlaces, 1)) == "science_busy");
    game.logInAgain();
    game.jump(1190);  // four hours are left
    game.wait(1);
    game.play("open AllianceScienceView; wait 1; tap science:801000; wait 1; tap m_btn1; wait 1");
    CHECK(game.find("240"));
    game.play("tap m_btnOk; wait 1");
    CHECK((gold() == 5000 - 240 && ownAlliance().donateAvailable == 1));

    server::addAmount(game.player(), scienceOf(kPlaces).donations[0].resource, -1e9);
    game.push("push.city.refresh", server::amounts(game.player()));
    game.play("wait 1; tap m_btn1; until UseResToolView 1");
    CHECK(game.sent("al.science.donate").empty());
}

TEST_CASE("science: only officers start a research; its end opens a tier, helps all members and is logged") {
    Game game(kLeader);
    server::Player& ann = addFellow(game, "Ann");
    const std::string help = giving(kHelp, 1);
    CHECK(errorOf(game, ann, "al.science.research", help) == "alliance_no_right");
    CHECK(errorOf(game, ann, "al.science.donate", giving(kBuilding, 1)) == "115806");  // its tier is locked
    CHECK(errorOf(game, ann, "al.science.donate", help) == "science_done");            // it is paid

    game.play("open AllianceScienceView; wait 1");
    CHECK_FALSE(game.find("science:802000"));
    game.play("server alliance rank 1; wait .5");
    CHECK_FALSE(game.find("m_yesTouchNode"));
    game.play("server alliance rank 5; wait .5");
    game.tapTwice("m_yesTouchNode");
    game.wait(1);
    CHECK((scienceOf(kHelp).isResearched() && !game.find("m_yesTouchNode")));
    CHECK(popups().getCurrViewCount() == 1);
    CHECK(errorOf(game, game.player(), "al.science.research", giving(kTradeSpeed, 1)) == "115807");
    const double before = server::effect(ann, 142);
    data().setWorldTime(data().getTimeStamp() - 5, data().timeZone);  // the phone's clock is behind
    game.jump(1801);
    game.wait(1);
    CHECK((scienceOf(kHelp).level == 1 && !scienceOf(kHelp).isResearched() && CCCommonUtils::getEffectValueByNum(142) >= 10));
    CHECK(server::effect(ann, 142) == before + 10);
    CHECK(game.find("science:802000"));  // in the same window
    game.play("drag 300,300 300,800 .3; wait 1; find tier:3");
    CHECK(std::ranges::any_of(alliances().events,
                              [](auto& entry) { return entry.second->type == kScienceRaised && entry.second->params.back() == "801100"; }));
    server::leaveAlliance(ann);
    CHECK(server::effect(ann, 142) == before);
}

TEST_CASE("science: what strengthens the Wall neither damages nor repairs it, for members who come and go too") {
    Game game(kLeader);
    server::Player& ann = addFellow(game, "Ann");
    const auto damage = [&](const server::Player& lord) {
        return server::mostDefence(lord, game.now()) - lord.section("world").getInt("cityDefValue");
    };
    ann.section("world").set("cityDefValue", ann.section("world").getInt("cityDefValue") - 30);
    const int most = cityDefenceMax();
    game.play("server alliance science 804100 10; wait .5");
    CHECK((cityDefenceMax() == most + 5000 && data().cityDefValue == most + 5000));
    CHECK((damage(game.player()) == 0 && damage(ann) == 30));
    CHECK(damage(addFellow(game, "Ben")) == 0);
    server::leaveAlliance(ann);
    CHECK(damage(ann) == 30);
    server::joinAlliance(ann, server::allianceOf(game.player())->uid);
    CHECK(damage(ann) == 30);
}

TEST_CASE("science: who leaves after a fire that nobody has looked at since keeps his city, and its damage") {
    Game game(kLeader);
    server::Player& ann = addFellow(game, "Ann");
    game.play("server alliance science 804100 10; wait .5");
    const server::Id alliance = server::allianceOf(ann)->uid;
    for (const int defence : {server::mostDefence(ann, game.now()), 5100}) {
        std::vector<server::Message> pushes;
        ann.section("world").set("cityDefValue", defence);
        server::injure(ann, 0, 1800, game.now(), pushes);
        const int burnt = int(server::lossByFire(ann) / 2);
        game.jump(3600);
        server::leaveAlliance(ann);
        CHECK(ann.section("world").getInt("cityDefValue") == std::max(1, defence - burnt - 5000));
        CHECK(server::wallFallsAt(ann) == 0);
        server::joinAlliance(ann, alliance);
    }
    // Nor does he lose it if it still burns.
    std::vector<server::Message> pushes;
    ann.section("world").set("cityDefValue", 5100);
    server::injure(ann, 0, 1800, game.now(), pushes);
    server::leaveAlliance(ann);
    CHECK(server::wallFallsAt(ann) == 0);
}

TEST_CASE("science: odd donations are refused and change nothing") {
    Game game(richLeader());
    server::Player &ann = addFellow(game, "Ann", 6), &ben = game.addLord("Ben", 6);
    ann.section("user").set("isfirstJoin", 0);
    const struct {
        server::Player& lord;
        std::string request, error;
    } cases[] = {
        {ben, giving(kPlaces, 1), "alliance_gone"},
        {ann, giving(kPlaces, 1), "115164"},  // in his second alliance he waits a day
        {game.player(), giving(kPlaces, 4), "E100085"},
        {game.player(), giving(7, 1), "E100085"},
    };
    for (const auto& each : cases) CHECK(errorOf(game, each.lord, "al.science.donate", each.request) == each.error);
    CHECK((server::pointsOf(*server::allianceOf(ann)) == 0 && server::contributionOf(game.player()) == 0));
    game.jump(86401);
    CHECK(errorOf(game, ann, "al.science.donate", giving(kPlaces, 1)).empty());
}

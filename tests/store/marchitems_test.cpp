#include "controller/troops/TroopsController.h"
#include "controller/world/WorldController.h"
#include "server/marches/march.h"
#include "storePlay.h"
#include "tests/marches/kingdom.h"

namespace {

// It takes hours.
std::string sendFarMarch(Game& game, const char* target = "field") {
    game.play(fmt::format("server spawn {} 1 700 200", target));
    const std::string uuid = game.as(game.player(), "world.march", Kingdom::marchTo(700, 200, 10)).getString("uuid");
    game.logInAgain();
    REQUIRE(world().getMarchInfo(uuid));
    return uuid;
}

Dictionary* paramsOf(const char* key, const std::string& value) {
    Dictionary* params = Dictionary::create();
    params->set(key, value);
    return params;
}
}

TEST_CASE("a march is sped up, however long the question stays open; its arrival closes all windows") {
    Game game({.level = 12, .prepare = emptyBag});
    const std::string uuid = sendFarMarch(game);
    const double end = world().getMarchInfo(uuid)->endTime;
    const int before = gold();
    SUBCASE("from its row on the map") { game.play("tap m_homeBG; wait 4; tap m_cdBtn"); }
    SUBCASE("in the city") { openMarchSpeedUp(uuid); }
    game.play("until UseCDToolView 2; wait .5");
    const CCSafeObject<Node> picture = partOf(game, "item200229", "m_picNode")->getChildren().at(0);
    tapIn(game, "item200229", "m_buyBtn");
    game.wait(5);
    CHECK(picture->getParent());  // counting down fills no row anew
    agree(game);
    game.wait(1);
    CHECK(before - gold() == 22);
    CHECK(end - world().getMarchInfo(uuid)->endTime == doctest::Approx(1'800'000).epsilon(0.001));
    CHECK(held(itemIds::kMarchSpeedUp30m) == 0);
    CHECK(topWindow() == "UseCDToolView");
    game.jump((world().getMarchInfo(uuid)->endTime - worldNow()) / 1000 + 2);
    game.wait(1);
    CHECK(topWindow() == "");
}

TEST_CASE("a recall is bought and used, and closes its own window") {
    auto story = [](Game& game) {
        const std::string uuid = sendFarMarch(game);
        game.play("wait 20");
        openUseTool("march.cancel", paramsOf("marchId", uuid));
        game.wait(0.5);
        tapIn(game, "item200004", "m_buyBtn");
        agree(game);
        game.play("wait 1");
    };
    {
        Game game({.level = 12, .prepare = emptyBag});
        const int before = gold();
        story(game);
        CHECK(std::pair(before - gold(), held(itemIds::kRecallOrder)) == std::pair(100, 0));
        CHECK(world().marches.begin()->second.state == kMarchReturning);
        CHECK(topWindow() == "");
    }
    replayWithMishaps({.level = 12, .prepare = emptyBag}, story, [](Game& game, const Mishap& mishap) {
        if (mishap.request == "world.march.retreat")
            CHECK((held(itemIds::kRecallOrder) == 1 && isOnScreen(partOf(game, "item200004", "m_useBtn"))));
    });
}

TEST_CASE("no recall is sold for troops that have arrived or are on their way home") {
    for (const char* target : {"field", "horde"}) {
        INFO(target);
        Game game({.level = 12, .prepare = emptyBag});
        const std::string uuid = sendFarMarch(game, target);
        openUseTool("march.cancel", paramsOf("marchId", uuid));
        game.wait(0.5);
        tapIn(game, "item200004", "m_buyBtn");
        REQUIRE(topWindow() == "YesNoDialog");
        game.jump((world().getMarchInfo(uuid)->endTime - worldNow()) / 1000 + 2);
        game.wait(1);
        CHECK(topWindow() == "");
    }
}

TEST_CASE("the lord's skill stands beside the recall, and brings all marches home") {
    Game game({.level = 12, .prepare = emptyBag});
    const std::string uuid = sendFarMarch(game);
    for (bool isLearned : {false, true}) {
        if (isLearned) {
            game.player().section("_skills").set("601000", 1);
            game.logInAgain();
        }
        game.wait(5);
        openUseTool("march.cancel", paramsOf("marchId", uuid));
        game.wait(0.5);
        tapIn(game, "recallSkill", "m_useBtn");
        game.wait(1.5);
        CHECK(game.sent("skill.use").size() == size_t(isLearned));
        CHECK(topWindow() == (isLearned ? "" : "UseToolView"));
        CHECK(world().marches.empty() == isLearned);
        game.play("close; wait .5");
    }
}

TEST_CASE("the rally's, the picture's and the lottery's keys list their items and use them") {
    Game game({.level = 12, .prepare = emptyBag});
    const struct {
        const char *key, *param;
        int item;
        const char *request, *sentAs;
    } cases[] = {
        {"march.cancel.rally", "marchId", itemIds::kRallyRecall, "world.march.retreat", "uuid"},
        {"change.pic", "pic", itemIds::kPortraitCard, "pic.change", "pic"},
        {"qj.lottery.buy", "cost", 200730, "item.use", nullptr},
    };
    for (auto& each : cases) {
        INFO(each.key);
        game.play(fmt::format("close; server item {} 1; wait .5", each.item));
        openUseTool(each.key, paramsOf(each.param, "900"));
        game.wait(0.5);
        game.refuse(each.request);
        tapIn(game, fmt::format("item{}", each.item), "m_useBtn");
        REQUIRE(game.sent(each.request).size() == 1);
        if (each.sentAs) CHECK(game.sent(each.request)[0]->getString(each.sentAs) == "900");
        CHECK(held(each.item) == 1);
    }
}

TEST_CASE("diamonds and a portrait are bought and used in one go, and stay over a login") {
    Game game({.level = 12, .prepare = emptyBag});
    const int before = gold(), diamonds = data().resourceInfo.diamond, food = data().resourceInfo.food;
    openUseTool("qj.lottery.buy", paramsOf("cost", "900"));
    game.wait(0.5);
    tapIn(game, "item200730", "m_buyBtn");
    agree(game);
    game.wait(1);
    CHECK(game.text("m_numTTF") == lang("170099", CC_CMDITOA(diamonds + 100), 900));
    CHECK(data().resourceInfo.food >= food);

    for (const char* portrait : {"../g026", "g026"}) {  // the first is refused, and its card is kept for the second
        game.play("close; wait .5");
        openUseTool("change.pic", paramsOf("pic", portrait));
        game.wait(0.5);
        tapIn(game, "item200026", held(itemIds::kPortraitCard) ? "m_useBtn" : "m_buyBtn");
        game.wait(1);
        CHECK((data().playerInfo->pic == portrait) == (held(itemIds::kPortraitCard) == 0));
    }
    CHECK(topWindow() == "");
    game.logInAgain();
    CHECK(data().playerInfo->pic == "g026");
    CHECK(std::tuple(before - gold(), data().resourceInfo.diamond - diamonds, held(itemIds::kPortraitCard)) == std::tuple(300, 100, 0));
}

TEST_CASE("missing energy is bought on the spot; it grows back only below its limit") {
    Game game({.level = 12, .prepare = emptyBag});
    game.play("server energy 5");
    game.logInAgain();
    const int before = gold();
    openEnergyItems();
    game.wait(0.5);
    tapIn(game, "item200732", "m_buyBtn");
    game.play("tap m_btnOk; wait 3");
    CHECK(std::pair(before - gold(), data().stageStrength) == std::pair(40, 15));
    game.jump(650);
    game.logInAgain();
    CHECK(data().stageStrength == 17);

    game.play("server item 200733 3; wait .2");
    tools().useTool(200733, 3, true);
    game.wait(0.5);
    game.jump(650);
    game.logInAgain();
    CHECK(data().stageStrength == 167);
}

TEST_CASE("a march-size item is chosen, changed and dropped again, and stays in the bag") {
    Game game({.level = 12, .prepare = emptyBag});
    game.play("server item 200422 1; server item 200423 1");
    const int usual = marchTroops().getMaxSoilder();
    openItemStatus(14);
    game.wait(0.5);
    tapIn(game, "item200422", "m_useBtn");
    CHECK(marchTroops().getMaxSoilder() > usual);
    tapIn(game, "item200423", "m_useBtn");
    CHECK(marchTroops().getMaxSoilder() == usual + 2000);
    tapIn(game, "item200423", "m_useBtn");
    CHECK(marchTroops().getMaxSoilder() == usual);
    CHECK(game.sent("item.use").empty());
}

TEST_CASE("full stamina refuses its item and leaves the row usable") {
    Game game({.level = 12, .prepare = emptyBag});
    game.play("server item 200381 1");
    openResourceItems(kStaminaResource);
    game.wait(0.5);
    tapIn(game, "item200381", "m_useBtn");
    CHECK((game.sent("item.use").empty() && says(game, lang("103746"))));
    world().stamina.points = 10;  // only the server knows better now
    tapIn(game, "item200381", "m_useBtn");
    agree(game);
    CHECK(game.sent("item.use").size() == 1);
    CHECK((held(itemIds::kStamina) == 1 && !game.find("WaitInterface")));
}

TEST_CASE("the bag's random move works in the city and on the map; a building is moved only in the city") {
    Game game({.level = 12, .prepare = emptyBag});
    const auto use = [&](int item) {
        game.play(fmt::format("server item {0} 1; tap m_storeBG; wait .5; tap item{0}; wait .2; tap m_useBtn; wait .4", item));
        agree(game);
    };
    for (const char* way : {"wait .1", "close; tap m_homeBG; wait 4"}) {
        game.play(way);
        const int before = server::cityOf(game.player()).index;
        use(itemIds::kRandomRelocation);
        game.wait(4);
        CHECK(server::cityOf(game.player()).index != before);
        CHECK(held(itemIds::kRandomRelocation) == 0);
    }
    game.play("close; wait .5");
    use(itemIds::kMovingPermit);
    CHECK((says(game, lang("108895")) && held(itemIds::kMovingPermit) == 1));
}

TEST_CASE("a missile's state is listed first, and opens nothing") {
    Game game({.level = 12});
    game.play("server state 500902 600; server state 500901 600; tap m_statusBtn; until status1091 2");
    CHECK(rectangleOf(game.find("status1091")).origin.y > rectangleOf(game.find("status1093")).origin.y);
    CHECK(rectangleOf(game.find("status1093")).origin.y > rectangleOf(game.find("status1")).origin.y);
    game.play("tap status1091; wait .5");
    CHECK(topWindow() == "ItemStatusView");
    constexpr int kPrank = 201;
    game.play("server state 690110 600; wait .5");  // a hero's skill
    CHECK(!tools().runningState(kPrank));
}

TEST_CASE("the resource shield leaves a raider empty-handed") {
    Kingdom kingdom;
    server::Player &anna = kingdom.lord(1100, 600), &ben = kingdom.lord(1110, 600, 5);
    server::addAmount(ben, Reward::kWood, 30000);
    kingdom.order(ben, "state 510180 28800");
    kingdom.arrive(kingdom.send(anna, 1109, 599, 1000));
    CHECK(!kingdom.heard(anna, "push.world.march.win").empty());
    CHECK(server::amountOf(ben, Reward::kWood) >= 30000);
}

TEST_CASE("the attack and defence buffs count in a battle while they run") {
    enum Side { nobody, attacker, defender };
    const auto defendersLeft = [](Side side, int item, double delay = 0) {
        Kingdom kingdom;
        server::Player &anna = kingdom.lord(1100, 600), &ben = kingdom.lord(1110, 600);
        server::Player& buyer = side == attacker ? anna : ben;
        server::addGold(buyer, 200);
        if (side != nobody) REQUIRE(kingdom.refusal(buyer, "item.buyAndUse", fmt::format(R"({{"itemId": "{}"}})", item)) == "");
        kingdom.pass(delay);
        server::addUnits(ben, "107000", 1500);
        kingdom.arrive(kingdom.send(anna, 1109, 599, 1000));
        return server::sizeOf(server::soldiersAtHome(ben));
    };
    const auto usual = defendersLeft(nobody, 0);
    CHECK(defendersLeft(attacker, 200710) < usual);
    CHECK(defendersLeft(defender, 200712) > usual);
    CHECK(defendersLeft(attacker, 200710, 8 * 3600) == defendersLeft(nobody, 0, 8 * 3600));  // the luck goes by the time
}

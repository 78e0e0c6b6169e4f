// Barracks, trap works, hospital and refit, played in the sample city.
#include "Ext/GUI/game/Carousel.h"
#include "Ext/shorthands.h"
#include "engine/ui/control_button.h"
#include "records/troops/RefitState.h"
#include "tests/test.h"
#include "troopsPlay.h"
#include "view/troops/troops.h"

namespace {
constexpr int kBarracks = 423000010, kTrapWorks = 416000016, kHospital = 411000019;

// The barracks open on that type.
Game::Start cityWith(const char* type, std::function<void(server::Player&)> prepare = {}, int level = 12) {
    return {.level = level, .prepare = [=](server::Player& player) {
                settings().setStringForKey(settings().getStringForKey("game_uid") + std::to_string(kBarracks), type);
                if (prepare) prepare(player);
            }};
}

void lackFood(server::Player& player) { player.section("resource").set("food", 1200); }
bool isOn(Game& game, const char* button) { return dynamic_cast<ControlButton&>(*game.find(button)).isEnabled(); }
void passSeconds(Game& game, int seconds) {
    gameClock::setLead(gameClock::lead() + seconds);
    game.wait(1.2);
}
}

TEST_CASE("a hundred Defenders cost what is shown, and are collected once, also across a restart") {
    Game game(cityWith("107000"));
    tapRing(game, kBarracks, "m_btn3", "ProductionSoldiersView");
    CHECK(game.text("EditBox") == "208");
    enter(game, 100);
    CHECK(game.text("m_useWoodTxt") == "3,500");
    CHECK(game.text("m_useFoodTxt") == "3,200");
    CHECK(game.text("m_timeTxt") == "00:12:34");

    const long long wood = server::amountOf(game.player(), 0);
    const double power = data().playerInfo->armyPower;
    game.play("tap m_trainBtn; until m_progrossBar 2");
    CHECK(server::amountOf(game.player(), 0) == wood - 3500);
    CHECK(!game.find("m_trainBtn"));

    game.logInAgain();
    passSeconds(game, 740);
    openTraining(kBarracks);
    CHECK(hintsWithin(game, 14, "+100") == 1);
    CHECK(game.sent("army.complete").size() == 1);
    CHECK(unit("107000").free == 3100);
    CHECK(data().playerInfo->armyPower == power + 50);
    CHECK(game.find("m_trainBtn"));
}

TEST_CASE("gold is spent only as it was shown or agreed to") {
    Game game(cityWith("107000"));
    openTraining(kBarracks);
    game.wait(0.6);
    enter(game, 77);
    Node* const figure = game.find("m_soldierIconNode")->getChildren().at(0);
    lackFood(game.player());
    game.push("push.city.refresh", server::amounts(game.player()));  // the stock falls under the open window
    CHECK(game.text("EditBox") == "77");
    CHECK(game.find("m_soldierIconNode")->getChildren().at(0) == figure);

    int before = gold();
    const int instant = numberIn(game, "m_btnUseGoldTxt");
    game.play("tap m_trainBtn; until ConfirmDialogView 1; wait 0.3");
    CHECK(game.sent("army.add").empty());
    const int forFood = numberIn(game, "m_useGoldTxt");
    CHECK((forFood > 0 && forFood < instant));
    game.play("key back; wait 0.5; tap m_immediateBtn; wait 2");
    CHECK(before - server::goldOf(game.player()) == instant);
    CHECK(unit("107000").free == 3077);

    lackFood(game.player());
    game.push("push.city.refresh", server::amounts(game.player()));
    before = gold();
    game.play("tap m_trainBtn; until ConfirmDialogView 1; wait 0.3");
    const int forSomeFood = numberIn(game, "m_useGoldTxt");
    game.player().section("resource").set("food", 0);
    game.push("push.city.refresh", server::amounts(game.player()));
    game.play("tap m_btnOk; wait 1");  // more is missing than was asked about
    const int forAllFood = numberIn(game, "m_useGoldTxt");
    CHECK(forAllFood > forSomeFood);
    CHECK(gold() == before);
    game.play("tap m_btnOk; until m_progrossBar 2");
    CHECK(before - server::goldOf(game.player()) == forAllFood);
    checkSameStock(game);
}

TEST_CASE("the price rises when a bonus ends under the open window") {
    const struct {
        int effect;
        const char *opened, *price, *button;
    } windows[] = {{effectIds::kTraining, "tap 423000010; wait 2; tap Train", "m_btnUseGoldTxt", "m_immediateBtn"},
                   {121, "server wound 107000 1000; tap 411000019; wait 2; tap Heal", "m_goldText", "m_instantBtn"}};
    for (auto& window : windows) {
        CAPTURE(window.opened);
        Game game(cityWith("107000", [&](server::Player& player) {
            constexpr int kState = 590000;
            Dictionary* status = Dictionary::create();
            for (auto [key, value] : {std::pair("effNum", window.effect), {"effVal", 50}, {"stateId", kState}}) status->set(key, value);
            player.list("status").addObject(status);
            player.section("effectState").setObject(server::number((gameClock::wall() + 120) * 1000), std::to_string(kState));
        }));
        game.play(std::string(window.opened) + "; wait 2");
        const int cheap = numberIn(game, window.price), before = gold();
        passSeconds(game, 120);
        const int dear = numberIn(game, window.price);
        CHECK(dear > cheap);
        game.play(fmt::format("tap {}; wait 2", window.button));
        CHECK(before - server::goldOf(game.player()) == dear);
    }
}

TEST_CASE("each way to end a batch leaves true counts") {
    constexpr int kWholeBatch = 208;
    const struct {
        const char* name;
        std::function<void(Game&, int qid)> end;
        int gained;
    } ways[] = {
        {"gold", [](Game& game, int) { game.play("tap m_clearCDBtn"); }, kWholeBatch},
        {"gold, and the line drops before it is collected",
         [](Game& game, int) {
             game.answer("army.complete", nullptr);
             game.play("tap m_clearCDBtn; wait 0.5");
             game.reconnect();
         },
         kWholeBatch},
        {"an item", [](Game&, int qid) { armies().costCD(toInt(queue(qid).key), std::to_string(itemIds::kSpeedUp1h)); }, kWholeBatch},
        {"the progress window",
         [](Game& game, int) {
             openBatchProgress(kBarracks);
             game.play("wait 0.6; tap m_killCDBtn; until m_trainBtn 3");
         },
         kWholeBatch},
        {"cancelled", [](Game&, int qid) { queues().startCancelQueue(qid); }, 0},
    };
    for (auto& way : ways) {
        INFO(way.name);
        Game game(cityWith("107000", [](server::Player& player) { setItems(player, itemIds::kSpeedUp1h, 1); }));
        openTraining(kBarracks);
        game.play("wait 0.6; tap m_trainBtn; until m_progrossBar 2; wait 0.3");
        way.end(game, queues().getMinTimeQidByType(1));
        game.wait(2);
        CHECK(unit("107000").free == 3000 + way.gained);
        CHECK((unit("107000").train == 0 && unit("107000").finishTime == 0));
        checkSameCounts(game);
        checkSameStock(game);
        CHECK(!openBatchProgress(kBarracks));
    }
}

TEST_CASE("taps that go on after a batch was finished for gold pay for no other") {
    Game game(cityWith("107000"));
    openTraining(kBarracks);
    game.play("wait 0.6; tap m_trainBtn; until m_progrossBar 2; wait 0.3");
    const int left = gold() - numberIn(game, "m_cdGoldTxt");
    game.tapTwice("m_clearCDBtn");
    game.wait(0.6);
    CHECK(server::goldOf(game.player()) == left);
    game.play("tap m_immediateBtn; wait 0.5");
    CHECK(server::goldOf(game.player()) < left);
}

TEST_CASE("a locked type says what it waits for") {
    const struct {
        const char *type, *label;
        int level;
        std::function<std::string()> text;
    } locks[] = {
        {"107004", "m_lockTxt", 12, [] { return lang("102119", CCCommonUtils::getNameById("423000"), 13); }},
        {"107009", "m_lockTxt", 29, [] { return lang("102119", CCCommonUtils::getNameById("423000"), 30); }},
        {"107006", "scienceNameLabel", 19, [] { return CCCommonUtils::getNameById("730700"); }},
        {"107019", "m_lockTxt", 12, [] { return lang("103460"); }},
    };
    for (auto& lock : locks) {
        Game game(cityWith(lock.type, [](server::Player& player) { player.section("_science").removeAllObjects(); }, lock.level));
        openTraining(kBarracks);
        game.wait(0.6);
        CHECK(game.text(lock.label) == lock.text());
        CHECK(!game.find("m_trainBtn"));
    }
}

TEST_CASE("special soldiers train once researched, up to their cap") {
    Game game(cityWith("107019", [](server::Player& player) {
        player.section("_science").set("730800", 1);
        server::addUnits(player, "107219", 4950);
    }));
    openTraining(kBarracks);
    game.wait(0.6);
    CHECK(game.text("EditBox") == "50");
    game.play("tap m_immediateBtn; wait 2");
    CHECK(game.text("m_specialTxt") == lang("103459", "5,000/5,000"));
    CHECK((!isOn(game, "m_trainBtn") && !isOn(game, "m_immediateBtn")));
}

TEST_CASE("traps fill the wall, and 251 of 1,000 are dismissed") {
    Game game({.level = 12, .prepare = [](server::Player& player) { server::addUnits(player, "108100", 1430); }});
    tapRing(game, kTrapWorks, "m_btn3", "ProductionFortView");
    CHECK(game.text("m_fortLimitTxt") == lang("102143", "3,030", "3,100"));
    CHECK(game.text("EditBox") == "50");
    game.play("tap m_immediateBtn; wait 2");
    CHECK(game.text("EditBox") == "20");
    game.play("tap m_immediateBtn; wait 2");
    CHECK(armies().getTotalFortNum() == 3100);
    CHECK((!isOn(game, "m_trainBtn") && !isOn(game, "m_immediateBtn")));

    openUnit("108000", kTrapWorks);
    game.play("wait 0.6; tap m_jieguSp; wait 0.1; tap 320,900");
    CHECK(!game.find("m_okBtn"));  // a tap beside it hides the panel
    game.play("tap m_jieguSp; wait 0.1");
    enter(game, 250);
    game.play("tap m_addBtn; tap m_okBtn; until YesNoDialog 1; wait 0.3; tap m_btnOk; wait 1");
    CHECK(game.text("m_numValue") == lang("104907", "749"));
    checkSameCounts(game);
}

TEST_CASE("the wounded fill the beds, are healed for what is shown, and come home with one hint") {
    Game game({.level = 12, .prepare = [](server::Player& player) {
                   for (const char* where : {server::kWounded, server::kLost}) player.section(where).removeAllObjects();
               }});
    tapRing(game, kHospital, "m_btn3", "BuildingHospitalPopUpView");
    CHECK(game.find("m_noJnjureTxt"));
    game.play("server wound 107000 4000; wait 0.3");
    CHECK(game.text("m_troopText") == lang("102144", "3,100", "3,100"));
    CHECK(server::countIn(game.player(), server::kLost, "107000") == 900);

    game.play("tap EditBox; type 1; server units 107001 7; wait 0.3; type 00");  // news leave him his field
    CHECK(game.text("EditBox") == "100");
    game.play("type \\n; wait 0.1");
    CHECK(game.text("m_useWoodTxt") == "1,050");
    CHECK(game.text("m_useFoodTxt") == "960");
    game.reconnect();
    CHECK(game.text("m_timeText") == "00:04:00");
    game.play("tap m_healthBtn; wait 2");
    checkSameStock(game);
    openHospital(kHospital);
    game.play("until HealthingView 1; wait 0.6; tap m_instantBtn");
    CHECK(hintsWithin(game, 3, lang("103678")) == 1);
    CHECK(unit("107000").free == 100);
    CHECK(game.sent("hospital.cure.done").empty());
    checkSameCounts(game);

    openHospital(kHospital);
    game.wait(0.6);
    enter(game, 10);
    game.play("tap m_healthBtn; wait 1");
    CHECK(hintsWithin(game, 26, lang("103678")) == 1);  // this one runs out
    CHECK(unit("107000").free == 110);

    openHospital(kHospital);
    game.play("wait 0.6; tap m_fireBtn; until FireSoldierView 1; wait 0.3");
    enter(game, 990);
    game.play("tap m_fireBtn; until YesNoDialog 1; wait 0.3; tap m_btnOk; wait 1; tap m_selectBtn");
    const int before = gold(), price = numberIn(game, "m_goldText");
    game.play("tap m_instantBtn; wait 1");
    CHECK(before - server::goldOf(game.player()) == price);
    CHECK(unit("107000").free == 2110);
    checkSameCounts(game);
}

TEST_CASE("the hospital's windows give way to the panel that they covered") {
    Game game({.level = 12});
    game.play("open TroopsView; wait 0.6");
    for (const char* button : {"m_healthBtn", "m_instantBtn"}) {  // the healing begins, and is finished for gold
        openHospital(kHospital);
        game.play(fmt::format("wait 0.6; tap {}; until TroopsView 2; wait 1", button));
    }
    CHECK(armies().getTotalDead() + armies().getTotalTreat() == 0);
}

TEST_CASE("a timed batch of traps is collected in the city, whether it ran out or was finished for gold") {
    Game game({.level = 12});
    const int before = armies().getTotalFortNum();
    tapRing(game, kTrapWorks, "m_btn3", "ProductionFortView");
    game.play("tap m_trainBtn; wait 2");
    passSeconds(game, 3 * 3600);
    game.play(fmt::format("tap {}; wait 3", kTrapWorks));
    CHECK(armies().getTotalFortNum() == before + 50);

    tapRing(game, kTrapWorks, "m_btn3", "ProductionFortView");
    game.play("tap m_trainBtn; wait 2");
    openTraining(kTrapWorks);
    game.play(fmt::format("wait 0.6; tap m_clearCDBtn; wait 2; tap {}; wait 3", kTrapWorks));
    CHECK(armies().getTotalFortNum() == before + 100);
    checkSameCounts(game);
}

TEST_CASE("the hospital chooses what the stock pays for, highest tier first; then all, then none") {
    Game game({.level = 12, .prepare = [](server::Player& player) {
                   player.section(server::kWounded).removeAllObjects();
                   for (const char* id : {"107000", "107003"}) server::addCount(player, server::kWounded, id, 100);
                   player.section("resource").set("wood", 100 * 42 + 105);
               }});
    openHospital(kHospital);
    game.wait(0.6);
    for (const auto& expected : {std::pair(100, 10), {100, 100}, {0, 0}, {100, 10}}) {
        CHECK(std::pair(armies().getTreatInfo("107003")->toHeal, armies().getTreatInfo("107000")->toHeal) == expected);
        game.play("tap m_selectBtn");
    }
}

TEST_CASE("the end of a healing is asked for once more, and then at the next login") {
    Game game({.level = 12});
    game.play("server as me hospital.cure {\"107000\": 5}; login");
    game.onRequest = [&](const std::string& request) {
        if (request == "hospital.cure.done") game.refuse(request);
    };
    game.skip(60);
    CHECK(game.sent("hospital.cure.done").size() == 2);
    game.onRequest = nullptr;
    game.logInAgain();
    CHECK(unit("107000").free == 3005);
    checkSameCounts(game);
}

TEST_CASE("a refit reaches a level: its sparks land, its card opens, and power rises") {
    Game game({.level = 12});
    tapRing(game, kBarracks, "m_btn4", "TransformSoldiersView");
    const TransfromEventObj& refit = *refits().getTransfromEventObj(kInfantryClass);
    int tries = 0;
    for (; refit.level == 0 && tries < 6; ++tries) game.play("tap m_trainBtn; wait 0.3");
    game.play("tap m_button2");
    CHECK(game.text("m_species_level") == lang("109103", 1));  // the tabs wait
    game.play("until SoldierSkillTips2 4");
    const auto raised = std::ranges::find(refit.skills, 1, [](auto& entry) { return entry.second.skillLevel; });
    REQUIRE(raised != refit.skills.end());
    CHECK(findNodes(fmt::format("m_Particle{}", raised->first)).at(0)->getChildrenCount() == 1);
    CHECK(game.text("m_skillname").starts_with(raised->second.name()));
    CHECK(data().playerInfo->trooptranPower == 100);
    CHECK(held(itemIds::kRefitParts) == 200 - tries + 5);
    const int number = toInt(raised->second.getXmlPropById("number"));
    CHECK(CCCommonUtils::getEffectValueByNum(number) == server::effect(game.player(), number));
    game.play("tap 20,300; wait 0.3; tap m_button2; wait 0.1");
    CHECK(game.text("m_species_level") == lang("109103", 0));
}

TEST_CASE("a raised skill shows in the barracks, the unit's window and its group") {
    Game game(cityWith("107000", [](server::Player& player) { player.section("_refitPoints").set("9110599", 3); }));
    const std::string level = lang("109113", 3);
    openTraining(kBarracks);
    game.wait(0.6);
    CHECK(game.text("m_lv0") == level);
    game.play("tap m_infoBtn; until SoldierInfoView 1; wait 0.6");
    CHECK(game.text("m_lv0") == level);
    game.play(
        "tap m_infoBt0; until m_ToSkillBtn 1; tap m_ToSkillBtn; wait 0.8; tap m_species_icon5; until QJSoldierSpeciesPopUp1 1; wait 0.2");
    CHECK(game.text("m_skillLevel1") == level);
    game.play("tap m_species_icon1; until m_detailLabel 1; tap 20,60; until m_touch_node 0; tap 20,60; wait 0.3");
    CHECK(!game.find("QJSoldierSpeciesPopUp1"));
}

TEST_CASE("with each request refused or lost, nothing is spent or counted twice, and the window works on") {
    const struct {
        const char *commands, *again, *sends = nullptr;  // the tap that must work afterwards, and what it sends
    } stories[] = {
        {"open ProductionSoldiersView; wait 0.6; tap m_trainBtn; wait 0.5; tap m_clearCDBtn; wait 2", "m_infoBtn"},
        {"open ProductionFortView; wait 0.6; tap m_immediateBtn; wait 2", "m_infoBtn"},
        {"open BuildingHospitalPopUpView; wait 0.6; tap m_healthBtn; wait 0.5", "m_healthBtn", "hospital.cure"},
        {"open BuildingHospitalPopUpView; wait 0.6; tap m_instantBtn; wait 0.5", "m_instantBtn", "hospital.cd"},
        {"open TransformSoldiersView; wait 0.6; tap m_trainBtn; wait 0.5", "m_button2"},
    };
    for (auto& story : stories)
        replayWithMishaps(cityWith("107000"), story.commands, [&](Game& game, const Mishap& mishap) {
            CHECK((mishap.wasTold || mishap.isLost || mishap.request == "user.armys"));
            if (!mishap.isLost) game.skip(35);  // no word of a lost connection follows, and nothing is asked again and again
            const bool offersReload = game.find("YesNoDialog");
            CHECK(offersReload == (mishap.isLost && mishap.request == "army.add"));
            if (offersReload) game.play("key back; wait 0.5");
            const bool collectsAgain = mishap.isLost && mishap.request == "army.complete";
            CHECK(game.sent(mishap.request).size() == (collectsAgain ? 2 : 1));
            checkSameCounts(game);
            if (mishap.request == "fort.build.done") {  // the traps wait in the city now
                CHECK(!game.find("ProductionFortView"));
                return;
            }
            if (mishap.isLost && story.sends) game.play("close; wait 0.5; open BuildingHospitalPopUpView; wait 0.6");  // chooses all again
            const size_t sent = story.sends ? game.sent(story.sends).size() : 0;
            game.play(fmt::format("tap {}; wait 1", story.again));
            if (story.sends) CHECK(game.sent(story.sends).size() == sent + 1);
            else CHECK(!game.find("m_trainBtn") != (story.again == std::string("m_button2")));
        });
}

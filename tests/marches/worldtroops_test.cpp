// What a player sends from the map, by real taps, and what he sees of it.
#include "Ext/GUI/PopupViewController.h"
#include "Ext/LocalController.h"
#include "controller/core/SceneController.h"
#include "controller/marches/EnemyInfoController.h"
#include "controller/marches/marchActions.h"
#include "desktop/screen_names.h"
#include "engine/host/settings.h"
#include "records/mail/MailState.h"
#include "server/items/states.h"
#include "server/reports/reports.h"
#include "tests/mail/mailPlay.h"
#include "tests/world/map.h"
#include "view/world/world.h"

static Color3B lineColor(OnMap& game) {
    const Node* line = game.map().findByName("marchLine");
    REQUIRE(line);
    return line->getColor();
}

// Somebody else's troops, halfway on a way of two seconds.
static void showMarch(const char* uuid, int method, int target, int x) {
    const double now = worldNow();
    world().takeMarch(*server::wireOf({{"uuid", uuid},
                                       {"oType", kForeignMarch},
                                       {"mType", method},
                                       {"tType", target},
                                       {"sType", kMarchGoing},
                                       {"sp", tileAt(294, 300)},
                                       {"dp", tileAt(x, 300)},
                                       {"st", now - 1000},
                                       {"et", now + 1000}}),
                      server::kFirstKingdom);
}

static void ally(server::Player& lord, int rank = 1) {
    lord.section("user").set("allianceId", "ash");
    server::setAll(lord.section("alliance"), {{"uid", "ash"}, {"abbr", "ASH"}, {"alliancename", "Ashen"}, {"rank", rank}});
}

TEST_CASE("a field is gathered, watched and left") {
    OnMap game({.level = 12}, "server spawn field 1 303 300");
    game.tap(303, 300);
    CHECK(game.text("m_title") == "28,800");
    game.press("occupy");
    game.marchOut();
    CHECK(lineColor(game) == Color3B{0, 255, 0});

    game.tap(303, 300);  // nobody is there yet
    CHECK(world().marches.size() == 1);
    game.play("key back");
    game.arrive();
    CHECK(game.map().findByName("occupyFlag"));
    CHECK(!game.map().findByName("marchLine"));

    game.tap(303, 300);
    const auto left = [&] { return toInt(replaceAll(game.text("m_title"), ",", "")); };
    const int before = left();
    game.skip(10);
    CHECK(before - left() == doctest::Approx(20).epsilon(0.1));
    game.press("info");
    CHECK(game.reads("7,200"));
    CHECK(game.find("TroopArmyCell"));
    game.play("close; wait 0.5");

    game.tap(303, 300);
    game.press("recall");
    CHECK(game.ownMarch().state == kMarchReturning);
    CHECK(!game.map().findByName("occupyFlag"));
    game.arrive();
    CHECK(game.map().marches().drawnCount() == 0);
}

TEST_CASE("a field's details close when its troops have left") {
    OnMap game({.level = 12}, "server spawn field 1 303 300");
    game.tap(303, 300);
    game.press("occupy");
    game.marchOut();
    game.arrive();
    game.tap(303, 300);
    game.press("info");
    REQUIRE(game.find("m_alreadyGetText"));
    game.play(fmt::format(R"(server as me world.march.retreat {{"uuid": "{}"}}; wait 1)", world().marches.begin()->first));
    REQUIRE(game.ownMarch().state == kMarchReturning);
    CHECK(!game.find("m_alreadyGetText"));
}

TEST_CASE("scouting a virtual player ends the shield, as the question says") {
    OnMap game({.level = 12}, "server spawn virtual 1 304 300");
    game.tap(303, 299);
    game.press("scout");
    game.press("OK");
    game.press("m_btnScout");
    REQUIRE(game.ownMarch().method == kScoutMarch);
    CHECK(!server::isShielded(game.player()));
    CHECK(data().playerInfo->protectEndTime <= worldNow());
}

TEST_CASE("the winner of the Capitol may appoint at once, until the office passes on") {
    OnMap game({.level = 12}, "server throne open");
    game.neighbour("Bob", 594, 590);
    game.play("server place 590 590; wait 6");
    game.look(600, 600);
    game.tap(600, 600);
    game.press("occupy");
    game.press("OK");
    game.marchOut();
    game.arrive();
    game.play("server throne close; wait 1");
    game.look(594, 590);
    game.tap(594, 590);
    CHECK(game.offers("appoint"));
    game.play("server for Bob office 216000; wait 1");
    CHECK(!game.offers("appoint"));
    game.play("server office 216001; wait 1");
    CHECK(data().playerInfo->officer == "216001");
    game.play("server for Bob office 216001; wait 1");
    CHECK(data().playerInfo->officer.empty());
}

TEST_CASE("a Steel field only gives a hint to a small city") {
    OnMap game({.level = 7}, "server spawn steel 1 302 300");
    game.tap(302, 300);
    CHECK(game.buttons() == "no popup");
    CHECK(game.reads(lang("108666", 8, lang("108641"))));
}

TEST_CASE("a horde that is too strong offers the search, and the one found is beaten") {
    OnMap game({.level = 12}, "server spawn horde 8 302 300");
    game.tap(302, 300);
    game.wait(0.5);
    CHECK(!game.find("m_btn"));
    game.play("tap m_goto; wait 5; until WildMonsterPopUp 3");
    const int stamina = world().stamina.points;

    game.refuse("world.march");
    game.press("m_btn");
    game.marchOut();
    CHECK(!game.find("staminaCost"));
    game.play("wait 2; close; wait 1");
    CHECK(world().stamina.points == stamina);

    game.play("server spawn horde 1 303 301; wait 1.5");
    game.tap(303, 301);
    game.wait(0.5);
    game.press("m_btn");
    game.marchOut();
    CHECK(game.text("staminaCost") == "-10");
    CHECK(game.sent("world.march").back()->getInt("type") == kHuntMarch);
    game.skip(game.ownMarch().end / 1000 - game.now() - 5, 0.1);
    CHECK(game.wears(303, 301, MonsterAttackTag));
    game.skip(7, 0.1);
    const Node* loot = game.map().findByName("loot");
    REQUIRE(loot);
    CHECK(loot->getParent()->getPosition() == game.map().getViewPointByTilePoint({303, 301}));
    game.skip(8, 0.1);
    CHECK(game.typeAt(303, 301) == kEmptyTile);
    CHECK(!game.wears(303, 301, NamePlateTag));
}

TEST_CASE("a quest for hordes leads to the one that the server finds when none of the next level is in sight") {
    OnMap game;
    world().pveLevel = 28;
    worldLesson().huntsMonster = true;
    game.refresh();
    CHECK(game.sent("get.near.monster.point").size() == 1);
    CHECK(!worldLesson().huntsMonster);
}

TEST_CASE("at his first look at the map an ally speaks, and then opens what he has come for") {
    constexpr const char *kHeard = "tap m_contentText; until WorldCollectTipsView 2; wait 1; tap m_titleText",
                         *kToPlace = "MoveCityPopUpView";
    const auto accept = [] { offerMoveTo(tileAt(900, 800), "letter"); };
    const struct {
        const char* what;
        std::function<void()> come;
        const char *then, *opens;
        bool isCalledHome = false;
    } cases[] = {
        {"a quest for hordes", [] { worldLesson().huntsMonster = true, goToWorld(); }, kHeard, "WildMonsterPopUp"},
        {"a search for hordes", [] { data().findMonsterOnWorldEnter = true, goToWorld(); }, kHeard, "WildMonsterPopUp"},
        {"an invitation", accept, kHeard, kToPlace},
        {"he doesn't listen", accept, "key back", kToPlace},
        {"he looks at another app", accept, "background; wait 5; foreground", kToPlace},
        {"he is called home", accept, "wait 3; tap m_homeBG", kToPlace, true},
    };
    for (auto& [what, come, then, opens, isCalledHome] : cases) {
        CAPTURE(what);
        Game game({.level = 12});
        settings().setIntegerForKey("world_btn_touch_times", 0);
        come();
        game.play("until WarCityZoneTipView 5; wait 3");
        CHECK(popups().getCurrViewCount() == 1);
        if (isCalledHome) goToCity();
        game.play(fmt::format("{}; until {} 9; wait 1", then, opens));
        CHECK(popups().getCurrViewCount() == 1);
        if (opens == kToPlace) CHECK(isOnScreen(game.find("tile:900,800")));
    }
}

TEST_CASE("a tap on a march opens its panel, and the camera goes with it") {
    OnMap game({.level = 12}, "server spawn field 1 310 300; server spawn field 1 305 302");
    const std::string tapOwn = "tap march:" + game.player().name() + "; wait 0.8";
    game.tap(310, 300);
    game.press("occupy");
    game.marchOut();
    game.skip(game.ownMarch().way[0] / 1000. / 3);
    const auto tapTwiceAt = [&](Vec2 place) {
        game.map().taps().onCloseTilePopup();
        game.map().ground().centreOn(*game.map().marches().getMarchPoint(world().marches.begin()->second) - place);
        game.wait(0.1);
        game.tapTwice("march:" + game.player().name());
    };
    for (const char* beside : {"tap tile:305,302", "drag 120,250 420,330 0.3"}) {  // closes it at once, and opens nothing
        INFO(beside);
        tapTwiceAt({});
        game.play(fmt::format("{}; wait 0.8", beside));
        CHECK(game.buttons() == "no popup");
    }
    for (const Vec2 place : {Vec2(190, 30), Vec2(0, 250)}) {  // where a button comes up, and where none does
        tapTwiceAt(place);
        game.wait(0.5);
        CHECK(game.buttons() == "recall speedup troops");
    }
    game.skip(5);
    CHECK(game.map().ground().viewCentre().distance(*game.map().marches().getMarchPoint(world().marches.begin()->second)) < 2);

    for (auto [button, window] : {std::pair{"troops", "TroopInformationView"}, {"speedup", "UseCDToolView"}, {"recall", "UseToolView"}}) {
        game.press(button);
        CHECK_MESSAGE(game.find(window), window);
        game.play("close; wait 1; " + tapOwn);
    }

    game.play("server item 200004 1; wait 0.1");
    const MarchInfo& march = world().marches.begin()->second;
    const Vec2 before = *game.map().marches().getMarchPoint(march);
    afterMarchCancel(march.uuid, tools().getToolInfoById(itemIds::kRecallOrder).uuid);
    game.wait(0.3);
    CHECK(march.state == kMarchReturning);
    CHECK(game.map().marches().getMarchPoint(march)->distance(before) < 10);  // it turns where it is
}

TEST_CASE("troops come out of their city's wall and go in there: nobody is seen on the roofs") {
    OnMap game({.level = 12}, "server spawn horde 1 303 301");
    const Vec2 city = game.map().getViewPointByTilePoint({300, 300}) + Vec2(0, 64);
    game.tap(303, 301);
    game.wait(0.5);
    game.press("m_btn");
    game.marchOut();
    int seen = 0, onRoofs = 0;
    const auto watch = [&] {
        const Node* army = game.map().findByName("march:" + game.player().name());
        if (!army) return;
        for (const Node* soldier : army->getChildren()) {
            if (!soldier->isVisible() || soldier->getOpacity() < 50) continue;
            const Vec2 from = army->getPosition() + soldier->getPosition() - city;
            ++seen;
            onRoofs += std::abs(from.x) / 180 + std::abs(from.y) / 90 < 0.8f;
        }
    };
    for (const int state : {kMarchGoing, kMarchReturning}) {
        seen = 0;
        for (int i = 0; i < 40 && !world().marches.empty() && world().marches.begin()->second.state == state; ++i) {
            watch();
            game.skip(2, 0.1);
        }
        CHECK(seen > 10);
    }
    CHECK(onRoofs == 0);
}

TEST_CASE("a stranger's attack has a red line, and its panel no buttons") {
    OnMap game;
    game.neighbour("Bea", 306, 300);
    game.play("server attack Bea 60");
    game.skip(30);
    CHECK(lineColor(game) == Color3B{255, 0, 0});
    game.play("tap march:Bea; wait 0.8");
    CHECK(game.buttons() == "");
    game.skip(35);
    game.refresh();
    CHECK(game.buttons() != "recall speedup troops");
}

TEST_CASE("a shield that ended while the line was down is over") {
    OnMap game;
    REQUIRE(data().playerInfo->protectEndTime > worldNow());
    game.reconnect([&] { server::endShield(game.player()); });
    CHECK(data().playerInfo->protectEndTime <= worldNow());
}

TEST_CASE("under a shield, scouting asks first and then costs food") {
    OnMap game;
    server::endShield(game.neighbour("Bea", 304, 300));
    game.refresh();
    REQUIRE(data().playerInfo->protectEndTime > worldNow());
    game.tap(304, 300);
    game.press("scout");
    CHECK(game.reads(lang("101438")));
    game.play("tap m_btnOk; until ScoutInfo 2; wait 1");
    CHECK(game.text("m_cost") == "1,200");
    game.press("m_btnScout");
    CHECK(game.ownMarch().method == kScoutMarch);
    CHECK(data().playerInfo->protectEndTime <= worldNow());

    game.skip(game.ownMarch().end / 1000 - game.now() + 1);
    CHECK(game.wears(304, 300, ScoutIconTag));
    game.skip(9 * 60 + 50);
    game.tap(304, 300);
    game.press("scout");
    CHECK(game.text("m_lastScoutTimeLb") == lang("108799", 9));
    game.skip(10);
    CHECK(!game.find("m_mailBtn"));
    CHECK(!game.wears(304, 300, ScoutIconTag));
}

TEST_CASE("the mark of a scouted city goes with its report") {
    OnMap game;
    const server::Player& bea = game.neighbour("Bea", 304, 300);
    onServer(game, [&](server::Player& scout) { server::reportScouting(scout, *server::siteAt(server::cityOf(bea))); });
    game.refresh();
    REQUIRE(game.wears(304, 300, ScoutIconTag));
    WorldCityInfo field;  // where her troops gather
    field.type = kResourceTile;
    field.ownerName = "Bea";
    CHECK(!freshScoutMark(field));
    mails().drop(mailState().detectMailMap.at("Bea").mailUid);
    CHECK(!game.wears(304, 300, ScoutIconTag));
}

TEST_CASE("a shielded city refuses; another is attacked and burns") {
    OnMap game({.level = 12, .prepare = [](server::Player& lord) { server::endShield(lord); }});
    server::Player& bea = game.neighbour("Bea", 304, 300, 6);
    server::startState(bea, 500002, 600);
    game.refresh();
    game.tap(304, 300);
    game.press("attack");
    CHECK(game.reads(lang("108623")));
    game.tap(304, 300);
    game.press("scout");
    CHECK_FALSE(game.find("ScoutInfo"));

    server::endShield(bea);
    bea.section("_units").removeAllObjects();
    game.refresh();
    game.tap(304, 300);
    game.press("attack");
    game.marchOut();
    server::startState(bea, 500002, 600);
    game.arrive();
    game.skip(4);
    CHECK_FALSE(game.wears(304, 300, WarFireTag));  // nobody fights a shield that came in time
    game.skip(60);

    server::endShield(bea);
    game.refresh();
    game.tap(304, 300);
    game.press("attack");
    game.marchOut();
    game.arrive();
    game.skip(4);
    CHECK(game.wears(304, 300, WarFireTag));
    game.skip(8);
    CHECK(game.wears(304, 300, CityFireTag));
}

TEST_CASE("who sets up a march for what has gone meanwhile is told so, and nobody leaves") {
    constexpr const char *kCity = "server lord Bea 6; server place 303 300 Bea; server for Bea state 500004 0",
                         *kMoves = "server place 400 400 Bea",
                         *kMakesRoom =
                             "server place 400 400 Bea; server lord Cid 6; server place 303 300 Cid; server for Cid state 500004 0",
                         *kVanishes = "server spawn nothing 1 303 300";
    const struct {
        const char *what, *gone, *choose, *confirm;
    } cases[] = {
        {"server spawn horde 1 303 300", kVanishes, "m_btn", nullptr},
        {"server spawn field 1 303 300", kVanishes, "occupy", nullptr},
        {"server spawn ruin 1 303 300", kVanishes, "explore", "m_button1"},
        {kCity, kMoves, "attack", nullptr},
        {kCity, kMoves, "rally", "m_btnConfirm"},
        {kCity, kMakesRoom, "attack", nullptr},
    };
    for (auto& each : cases) {
        CAPTURE(each.what);
        CAPTURE(each.choose);
        OnMap game({.level = 12,
                    .prepare =
                        [](server::Player& lord) {
                            server::endShield(lord);
                            ally(lord);
                        }},
                   each.what);
        game.tap(303, 300);
        game.press(each.choose);
        if (each.confirm) game.press(each.confirm);
        REQUIRE(game.find("m_marchBtn"));
        game.play(each.gone);
        game.skip(1);
        game.press("m_marchBtn");
        CHECK(game.reads(lang("103730")));
        CHECK(!game.find("m_marchBtn"));
        CHECK(server::marchesOf(game.player().uid).empty());
    }
}

TEST_CASE("an ally is reinforced, not attacked, and then shows the player's troops") {
    OnMap game({.level = 12, .prepare = [](server::Player& lord) { ally(lord); }});
    ally(game.neighbour("Bea", 304, 300));
    game.refresh();
    game.tap(304, 300);
    CHECK(!game.offers("attack"));
    game.press("reinforce");
    CHECK(game.text("m_numTxt").starts_with("0/"));
    game.press("m_sendBtn");
    game.marchOut();
    CHECK(game.ownMarch().method == kReinforceMarch);
    game.arrive();
    game.tap(304, 300);
    CHECK(game.reads(lang("108741")));
    game.press("troops");
    CHECK(game.find("TroopArmyCell"));
}

TEST_CASE("a camp is made, and a recall ends the warnings only when it succeeds") {
    OnMap game;
    int x = 302;
    while (!world().tileOrLand(tileAt(x, 299)).isFreeLand()) ++x;
    game.tap(x, 299);
    game.press("occupy");
    game.marchOut();
    game.arrive();
    CHECK(game.wears(x, 299, CampFireTag));

    EnemyInfo raid(*Dictionary::create());
    raid.arrival = data().getWorldTime() + 500.;
    raid.defenceIndex = raid.positionIndex = tileAt(x, 299);
    enemyInfo().enemies.push_back(raid);
    game.refuse("world.march.retreat");
    for (const size_t warnings : {1, 0}) {
        game.tap(x, 299);
        CHECK(game.buttons() == "recall troops");
        game.press("recall");
        CHECK(enemyInfo().enemies.size() == warnings);
        game.play("close; wait 0.5");
    }
    CHECK(game.typeAt(x, 299) == kEmptyTile);
    CHECK(!game.wears(x, 299, kTilePicture));
}

TEST_CASE("a virtual player is scouted and attacked") {
    OnMap game({.level = 12, .prepare = [](server::Player& lord) { server::endShield(lord); }}, "server spawn virtual 1 304 300");
    game.tap(303, 299);
    game.press("scout");
    CHECK(game.text("m_name") == "Scrapyard");
    game.press("m_btnScout");
    CHECK(game.ownMarch().method == kScoutMarch);
    for (int ways = 0; ways < 2; ++ways) game.arrive();
    game.tap(303, 299);
    game.press("attack");
    game.marchOut();
    CHECK(game.ownMarch().method == kAttackMarch);
    CHECK(game.sent("world.march").back()->getInt("point") == tileAt(304, 300));
}

TEST_CASE("a ruin offers the searches that fit its time, lists the findings, and is left") {
    OnMap game({.level = 12}, "server spawn ruin 1 304 300; server spawn ruin 1 300 304");
    server::editSite(game.place(300, 304))->end = game.now() + 50 * 60;
    game.refresh();
    auto isOffered = [&](int duration) { return static_cast<ControlButton*>(game.find(fmt::format("m_button{}", duration)))->isEnabled(); };
    game.tap(300, 304);
    game.press("explore");
    CHECK((isOffered(1) && !isOffered(2) && !isOffered(4)));
    game.play("close; wait 0.5");

    game.tap(304, 299);
    game.press("explore");
    game.press("m_button2");
    game.marchOut();
    CHECK(game.sent("world.march").back()->getInt("ept") == 2);
    game.arrive();
    game.tap(304, 300);
    game.play("until MonsterAttackDetailView 2; wait 1; find flag1");
    game.skip(5 * 180 + 5, 5);
    CHECK(world().findings.results.size() >= 5);
    CHECK((game.find("flag6") && !game.find("flag1")));
    game.reconnect();
    game.wait(1);
    CHECK(world().findings.results.size() >= 5);
    game.play("tap m_returnBtn; wait 1; tap m_btnOk; wait 1");
    CHECK(game.ownMarch().state == kMarchReturning);
}

TEST_CASE("at a ruin, the siege leads a lone player to the alliances, until it is over") {
    OnMap game({.level = 12}, "server spawn ruin 1 304 300; server event 57003 start 600; login; wait 2");
    game.tap(304, 300);
    game.press("siege");
    game.play("tap m_btnOk; until JoinAllianceView 2; close; wait 1");
    game.skip(600);
    game.tap(304, 300);
    CHECK((game.find("explore") && !game.find("siege")));
}

TEST_CASE("the Capitol is occupied in the war, and each kick removes its own member") {
    OnMap game({.level = 12,
                .prepare =
                    [](server::Player& lord) {
                        ally(lord, 5);
                        server::endShield(lord);
                    }},
               "server throne open");
    game.play("server place 600 606; wait 6");
    game.look(600, 600);
    game.tap(600, 600);
    game.press("occupy");
    game.marchOut();
    game.play("wait 0.1");
    server::hasten(server::editMarch(game.ownMarch().uuid), 1e9);
    game.wait(2);
    for (auto [name, x] : {std::pair{"Bea", 604}, {"Cal", 596}}) {
        server::Player& member = game.neighbour(name, x, 606);
        ally(member);
        const std::string order = fmt::format(R"({{"point": {}, "type": 7, "soldiers": {{"107000": 50}}}})", worldGrid::kThroneIndex);
        server::hasten(server::editMarch(game.as(member, "world.march", order).getString("uuid")), 1e9);
        game.wait(2);
    }
    game.look(600, 600);
    game.tap(600, 600);
    CHECK(game.buttons() == "recall troops");
    game.press("troops");
    const auto members = [&] { return server::siteAt(game.place(600, 600))->marches.size(); };
    REQUIRE(members() == 3);
    CHECK(game.text("m_memberName") == game.player().name());
    CHECK_FALSE(game.find("m_memberName")->getParent()->findByName("kick"));
    game.play("drag 320,450 320,900 0.3; wait 1.5");
    const std::string last = game.find("m_memberName#2") ? "#2" : "", kicked = game.text("m_memberName" + last);
    game.loseAnswer("occupied.march.kick");
    game.play("tap kick" + last + "; wait 1; tap m_btnOk; wait 1");
    game.reconnect();
    game.wait(1);
    CHECK(members() == 2);
    CHECK(!game.reads(kicked, game.find("TroopBuildingDetailView")));
}

TEST_CASE("a boss tells its health, also without a maximum, and leads a lone player to the alliances") {
    OnMap game;
    const auto showBoss = [&](int left, int most) {
        const std::string object = R"({{"i": {}, "t": 15, "t1": "9429", "mchp": {}, "mmhp": {}, "st": 1, "rt": {}}})";
        game.showObjects(fmt::format(fmt::runtime(object), tileAt(303, 301), left, most, game.now() + 600));
    };
    for (auto [most, text] : {std::pair{1000, "25.0%"}, {0, "0.0%"}}) {
        showBoss(500, most);
        game.tap(303, 301);
        showBoss(250, most);  // others fight it meanwhile
        game.wait(0.5);
        CHECK(game.text("m_hpLabel") == text);
        game.press("m_btn");
        CHECK(game.find("JoinAllianceView"));
        game.play("close; wait 0.5");
    }
    // A rally would go to the same place in the own State.
    WorldCityInfo abroad = world().tileOrLand(tileAt(303, 301));
    for (const int kingdom : {server::kFirstKingdom, server::kSecondKingdom}) {
        abroad.serverId = kingdom;
        openActBoss(abroad);
        game.wait(0.5);
        CHECK(dynamic_cast<ControlButton*>(game.find("m_btn"))->isEnabled() == (kingdom == server::kFirstKingdom));
        game.play("close; wait 0.5");
    }
}

TEST_CASE("an incoming horde is judged against the player's force") {
    Game game({.level = 12});
    const long long own = std::llround(data().playerInfo->getArmyPower());
    for (auto [advised, sign] : {std::pair{own * 10 / 11, "m_green"},
                                 {own * 10 / 11 + 1, "m_yellow"},
                                 {own * 100 / 99, "m_yellow"},
                                 {own * 100 / 99 + 1, "m_red"}}) {
        EnemyInfo raider(*Dictionary::create()), horde = raider;
        raider.allianceId = "1";
        horde.type = kZombieMarch;
        horde.uid = "9405";
        horde.allianceId = std::to_string(advised);
        raider.arrival = horde.arrival = data().getWorldTime() + 500.;
        enemyInfo().enemies = {raider, horde};
        openMonsterAttackUp();
        game.wait(0.5);
        for (const std::string each : {"m_green", "m_yellow", "m_red"}) CHECK(bool(game.find(each)) == (each == sign));
        horde.arrival = data().getWorldTime();
        enemyInfo().enemies = {raider, horde};
        game.wait(1);
        CHECK(!game.find("MonsterAttackUp"));  // nothing comes any more
    }
}

TEST_CASE("an event monster counts the day's attacks, and is marched on without a set-up") {
    OnMap game({.level = 12}, "server spawn horde 2 302 300");
    Dictionary& record = *LocalController::shared()->getObjectByKey("9401");
    record.set("NPC", "1");
    world().activityMarchesToday = data().worldConfig.detectRewardCount + 1;
    game.tap(302, 300);
    game.wait(0.5);
    CHECK(game.text("m_descriptionText") == lang("170351", 0));
    game.answer("world.christmas.march.check", server::wireOf("point", tileAt(302, 300)));
    game.press("m_btn");
    record.set("NPC", "0");
    REQUIRE(game.sent("world.march").size() == 1);
    CHECK(game.sent("world.march")[0]->getInt("type") == kFestiveMarch);
}

TEST_CASE("a field's details show what a bonus adds") {
    OnMap game({.level = 12}, "server science 700400 0; server state 510080 3600; server station field; wait 3");
    const worldGrid::Tile field = game.ownMarch().target.tile();
    game.tap(field.x, field.y);
    game.press("info");
    CHECK(game.text("m_speedAddText") == "+ 3,600/h");
    game.play("server state 510080 0; wait 1");
    CHECK(game.text("m_speedAddText") == "");
    game.press("m_toolUseBtn");
    CHECK(game.find("UseItemStatusView"));
}

TEST_CASE("troops at a discovery show their time, which goes with their march") {
    OnMap game;
    game.showObjects(fmt::format(R"({{"i": {}, "t": 27, "t1": "1"}})", tileAt(302, 300)));
    world().takeMarch(*server::wireOf({{"uuid", "seekers"},
                                       {"oType", kForeignMarch},
                                       {"mType", kDiscoveryMarch},
                                       {"tType", kDiscoveryTile},
                                       {"sType", kMarchStaying},
                                       {"sp", tileAt(290, 300)},
                                       {"dp", tileAt(302, 300)},
                                       {"et", worldNow() + 1e6},
                                       {"exploreSt", worldNow() - 30000},
                                       {"exploreTime", 120500}}),
                      server::kFirstKingdom);
    game.wait(0.1);
    CHECK(game.reads("00:01:30"));
    world().marches.erase("seekers");
    game.wait(0.1);
    CHECK(!game.map().findByName("timeBar"));
}

TEST_CASE("knights shoot at the city that they reach") {
    OnMap game;
    showMarch("knights", kKnightMarch, kCityTile, 300);
    game.wait(0.5);
    CHECK(game.map().findByName("marchLine")->isVisible());
    CHECK(!game.map().findByName("arrow"));
    game.wait(1.5);
    CHECK(game.map().findByName("arrow"));
}

TEST_CASE("an attack turns round at the gates of whatever holds no troops, before the server has said so") {
    OnMap game;
    for (auto [target, next] : {std::pair{kFirstFacilityTile, kMarchReturning}, {kTerritoryTile, kMarchGoing}}) {
        INFO(target);
        showMarch("attack", kAttackMarch, target, 302);
        game.wait(1.5);
        CHECK(world().getMarchInfo("attack")->state == next);
        world().marches.erase("attack");
        game.wait(0.1);
    }
}

TEST_CASE("the tutorial's march is shortened, fights its horde, and frees the land") {
    OnMap game;
    worldLesson().fieldMonster = true;
    game.refresh();
    const worldGrid::Tile horde = worldGrid::tileOf(worldLesson().targets.at(0));
    afterMarchDeploy({.target = placeAt(worldGrid::indexOf(horde))});
    game.wait(0.5);
    onChangeMarchTime();
    game.skip(4, 0.1);
    CHECK(game.wears(horde.x, horde.y, MonsterAttackTag));
    game.skip(5, 0.1);
    CHECK(game.typeAt(horde.x, horde.y) == kEmptyTile);
    CHECK(game.sent("world.march").empty());
}

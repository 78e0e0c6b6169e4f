#include "Ext/GUI/touchTests.h"
#include "Ext/QJCommonUtils.h"
#include "controller/city/cityVisit.h"
#include "controller/core/SceneController.h"
#include "desktop/server_hook.h"
#include "engine/host/settings.h"
#include "records/alliance/AllianceInfo.h"
#include "records/city/CityState.h"
#include "records/heroes/HeroState.h"
#include "records/items/SacrificeInfo.h"
#include "records/queue/QueueState.h"
#include "records/troops/TroopState.h"
#include "scene/cropscene/DozizedoScene.h"
#include "scene/cropscene/FunBuild.h"
#include "scene/cropscene/FunBuildBtnsView.h"
#include "scene/cropscene/FunBuildState.h"
#include "server/city/city.h"
#include "server/net/GameServer.h"
#include "tests/cityPlay.h"
#include "tests/test.h"

namespace {
constexpr int kCastle = 400000000, kInstitute = 403000006, kDepot = 404000007, kCamp = 423000010, kField = 415000033, kEmbassy = 402000014;

DozizedoScene& city() { return *DozizedoScene::shown(); }
FunBuildBtnsView& ring() { return DozizedoBaseScene::shown()->getBtnsView(); }

FunBuild& actor(int id) {
    FunBuild* found = DozizedoBaseScene::shown()->actorOf(id);
    REQUIRE(found);
    return *found;
}
FunBuildState::Sign signOf(int id) { return actor(id).getStateBubble() ? actor(id).getStateBubble()->sign() : FunBuildState::kNone; }

std::string pointOf(Node* node) { return fmt::format("{},{}", int(middleOf(node).x), int(middleOf(node).y)); }

void look(int id) { DozizedoBaseScene::shown()->onMoveToPos(actor(id).centre().x, actor(id).centre().y, kMoveCentre, 0, 0.8f, true); }
void tap(Game& game, int id) {
    look(id);
    game.tapOn(actor(id).touchArea());
    game.wait(0.7);
}
void closeWindows(Game& game) {
    closeAllWindows();
    game.wait(1);
}

// The client hears of it with its next login.
void giveJob(Game& game, int queueType, int item, int seconds) {
    Dictionary* job = Dictionary::create();
    job->set("itemId", item);
    job->set("num", 20);
    server::begin(*server::freeQueue(game.player(), queueType, game.now()), game.now(), seconds, job);
}

// A job that only the client knows.
QueueInfo& localJob(int type, int number, int item, int seconds) {
    const int qid = QueueController::getQID(type) + number;
    QueueInfo& queue = queueState().queueMap[qid];
    queue.qid = qid;
    queue.type = type;
    queue.key = QueueController::getKey(item, type);
    queue.canHelp = true;
    queue.startTime = data().getWorldTime();
    queue.finishTime = queue.startTime + seconds;
    return queue;
}

// The main building is far ahead, so that the others can be upgraded.
const Game::Start kGrown{.level = 12,
                         .prepare = [](server::Player& player) { server::placeBuilding(player, buildingTypes::kHeadquarters, 0, 20, 0); }};
}

TEST_CASE("buildings: a tap opens the ring, the next or the way to free ground closes it, a double tap acts once") {
    Game game(kGrown);
    look(kDepot);
    const std::string at = pointOf(actor(kDepot).touchArea());
    game.play("tap " + at);
    CHECK(!ring().isOpen());
    game.play("tap " + at + "; wait .7");
    CHECK(ring().isOpen());
    game.play("tap " + at + "; wait .7");
    CHECK(!ring().isVisible());
    const Rect ground = boxInWindow(*actor(kDepot).touchArea());
    game.play(fmt::format("tap {},{}; wait .7", ground.getMidX(), ground.getMaxY() + 20));  // the roof
    CHECK(ring().isOpen());
    game.play("tap " + at + "; wait .7");

    for (auto [id, button, window] : {std::tuple{kDepot, "m_btn1", "BuildUpgradeView2"},
                                      {kField, "m_btn1", "BuildUpgradeView"},
                                      {kDepot, "m_btn2", "FunBuildView"},
                                      {419000001, "m_btn3", "CityDefenseView"}}) {
        INFO(id, " ", button);
        tap(game, id);
        game.play(fmt::format("tap {}; until {} 2", button, window));
        CHECK(!ring().isOpen());
        closeWindows(game);
    }

    tap(game, kDepot);
    REQUIRE(ring().isOpen());
    city().onMoveToBuildAndPlay(city().findCanBuildTile(0, ""), false);  // it would lie over the ground
    CHECK(!ring().isOpen());
}

TEST_CASE("buildings: a double tap opens the ring, and presses none of its buttons") {
    for (const char* place : {"site10", "site7"}) {
        INFO(place);
        Game game({.level = 12});
        game.tapTwice(place);
        game.wait(1);
        CHECK(ring().isOpen());
        CHECK(!popups().getCurrentPopupView());
    }
}

TEST_CASE("buildings: a ring that opens while the map still slides stands at its building when it rests") {
    Game game(kGrown);
    game.play("tap 400000000; wait 1; tap m_btn1; wait 1.5; key back; wait .05; tap 600,540; wait 2");
    REQUIRE(ring().isOpen());
    CHECK(ring().lacksRoom().length() < 5);
}

TEST_CASE("buildings: the ring's buttons follow type, state and the features that are there") {
    Game game(kGrown);
    struct Case {
        int id, state, queue;
        const char* buttons;
    };
    const Case cases[] = {
        {kCastle, 0, 0, "2146"},
        {kCastle, 4, 0, "5246"},
        {kEmbassy, 0, 0, "21346"},
        {kEmbassy, 4, 0, "25346"},
        {kInstitute, 0, 0, "213"},
        {kInstitute, 0, 6, "253"},
        {kCamp, 0, 0, "2143"},
        {kCamp, 4, 0, "245"},
        {kCamp, 0, 1, "2543"},
        {kField, 0, 0, "3214"},
        {kField, 12, 0, "25"},
        {411000019, 0, 3, "253"},
        {429000054, 0, 11, "2534m"},
        {460000011, 0, 0, "213"},
        {460000011, 4, 0, "25"},
    };
    for (const Case& each : cases) {
        INFO(each.id, " state ", each.state, " queue ", each.queue);
        FunBuildInfo& record = *buildings().getFunbuildById(each.id);
        record.state = each.state;
        record.isStationed = 0;
        const int qid = each.queue ? localJob(each.queue, 1, 107000, 9000).qid : 0;
        ring().onShow(each.id);
        CHECK(ring().getButtons() == each.buttons);
        record.state = 0;
        queueState().queueMap.erase(qid);
    }

    buildings().getFunbuildById(kCamp)->isStationed = 5;
    for (auto [button, window] : {std::pair("m_btnhero", "StationedView"), {"m_btn4", "TransformSoldiersView"}}) {
        tap(game, kCamp);
        game.play(fmt::format("tap {}; until {} 2; close; wait 1", button, window));
    }
    tap(game, kCamp);
    REQUIRE(city().getBuildNameById(buildingTypes::kInfantryBarracks, "soldier", 7));
    game.play("tap m_btn1; until ProductionSoldiersView 1");  // the tutorial's button, whichever is pressed
}

TEST_CASE("buildings: from an empty site to a building, with one finish request and its power") {
    ServerRule slow[] = {
        {410001, "time", 20},
        {411001, "time", 20},
        {412001, "time", 20},
        {413001, "time", 20},
        {414001, "time", 20},
        {415001, "time", 20},
    };
    Game game(kGrown);
    const double power = data().playerInfo->buildingPower;
    tap(game, 29);
    game.play("until BuildListView 2; wait 1; tap m_upBtn; until BuildUpgradeView 2; wait 1; tap m_upBtn; wait 1");
    const int id = buildings().getBuildIdByPos(29);
    REQUIRE(id > 0);
    CHECK(actor(id).isUping());
    CHECK(actor(id).getStateBubble());

    game.answer("queue.finish", nullptr);  // the power must not depend on the server's word
    game.skip(buildings().getFunbuildById(id)->updateTime - data().getWorldTime() + 2);
    CHECK(actor(id).info()->level == 1);
    CHECK(!actor(id).isUping());
    CHECK(!actor(id).getStateBubble());
    CHECK(game.sent("queue.finish").size() == 1);
    CHECK(data().playerInfo->buildingPower == power + server::configRecord(std::to_string(id / 1000 + 1))->getInt("power"));
}

TEST_CASE("buildings: an upgrade's timer replaces the harvest bubble, and its last minutes are free") {
    Game game(kGrown);
    buildings().getFunbuildById(kField)->refreshTime -= 5000;
    game.wait(1.1);
    CHECK(signOf(kField) == FunBuildState::kResource);
    CHECK(actor(kField).showsUpIcon());
    REQUIRE(buildings().startUpFunBuild(kField));
    game.wait(1.1);
    CHECK(signOf(kField) == FunBuildState::kNone);
    CHECK(!actor(kDepot).showsUpIcon());  // the builder is taken
    tap(game, kField);
    game.play("tap m_btn5; until AcceleratePropsView 2");
    closeWindows(game);

    tap(game, kField);
    game.skip(actor(kField).info()->updateTime - data().getWorldTime() - QJCommonUtils::getBuildingFreeTime() - 3);
    CHECK((ring().isOpen() && signOf(kField) == FunBuildState::kNone));
    game.wait(5);
    CHECK(!ring().isOpen());
    const int before = gold();
    game.play("tap m_freeBtn; wait 2");
    CHECK(actor(kField).info()->level == 13);
    CHECK(gold() == before);
    CHECK(data().playerInfo->buildingPower == server::buildingPower(game.player()));  // told by the server first, and not counted twice
}

TEST_CASE("buildings: gold ends work, after a question") {
    Game game(kGrown);
    REQUIRE(buildings().startUpFunBuild(kDepot));
    game.wait(1);
    const int before = gold();
    tap(game, kDepot);
    ring().onBtn1Click();
    game.wait(1);
    CHECK(gold() == before);
    game.play("tap m_btnOk; wait 2");
    CHECK(actor(kDepot).info()->level == 13);
    CHECK(gold() < before);
}

TEST_CASE("buildings: a refused upgrade takes its scaffolding and timer along") {
    Game game(kGrown);
    game.refuse("build.upgrade");
    REQUIRE(buildings().startUpFunBuild(kDepot));
    CHECK(actor(kDepot).isUping());
    game.wait(2);
    CHECK(!actor(kDepot).isUping());
    CHECK(!actor(kDepot).getStateBubble());
}

TEST_CASE("buildings: a swipe collects every farm on its way, from two percent on") {
    Game game(kGrown);
    auto fill = [](int id, double share) {
        FunBuildInfo& record = *buildings().getFunbuildById(id);
        record.refreshTime = data().getWorldTime() - share * buildings().getMaxOutPut(id) / buildings().getOutPutPerSecond(id);
    };
    const int farms[] = {415000033, 415000034, 415000035};
    for (int id : farms) fill(id, 0.03);
    fill(415000036, 0.01);
    game.wait(0.6);
    CHECK(!actor(415000036).getStateBubble());

    look(farms[1]);
    const Vec2 map = city().getTouchLayer()->getPosition();
    game.play(
        fmt::format("drag {} {} .5", pointOf(actor(farms[0]).getGuideNode("collect")), pointOf(actor(farms[2]).getGuideNode("collect"))));
    game.wait(1);
    CHECK(game.sent("build.collect").size() == 3);
    CHECK(city().getTouchLayer()->getPosition() == map);
    CHECK(!ring().isOpen());
    for (int id : farms) CHECK(!actor(id).getStateBubble());
}

TEST_CASE("buildings: the institute shows two researches in turn") {
    Game game(kGrown);
    localJob(6, 1, 700200, 9000);
    localJob(6, 2, 700300, 90000);
    look(kInstitute);
    game.wait(1);
    std::string turns;
    for (int second = 0; second < 20; ++second, game.wait(1)) {
        const bool green = game.find("m_bar")->getColor().r == 0;
        CHECK(green == (game.text("m_timeLabel").find('d') != std::string::npos));
        turns += green ? 'g' : 'w';
    }
    CHECK(turns.find("wgggggwwwwwg") != std::string::npos);
    tap(game, kInstitute);
    CHECK(ring().getButtons() == "h2543");
}

TEST_CASE("buildings: finished soldiers are collected once, and wait again after a refusal") {
    Game game(kGrown);
    giveJob(game, 1, 107000, 30);
    game.logInAgain();
    const int before = troopState().armyMap["107000"].free;
    look(kCamp);
    CHECK(game.text("m_msgLabel").ends_with("   20"));
    game.skip(31);
    game.logInAgain();
    look(kCamp);
    REQUIRE(signOf(kCamp) == FunBuildState::kCollect);

    const double power = data().playerInfo->armyPower;
    game.refuse("army.complete");
    game.play("tap m_recBtn; wait 1");
    closeWindows(game);
    CHECK(signOf(kCamp) == FunBuildState::kCollect);
    CHECK(data().playerInfo->armyPower == power);

    tap(game, kCamp);
    CHECK(game.sent("army.complete").size() == 2);
    CHECK(troopState().armyMap["107000"].free == before + 20);
    CHECK(data().playerInfo->armyPower > power);
    CHECK(cityVisit().troopCounts[buildingTypes::kInfantryBarracks] == 20);  // so many march out
    CHECK(!actor(kCamp).getStateBubble());
}

TEST_CASE("buildings: signs of the alliance, the prison and the altar") {
    Game game(kGrown);
    data().playerInfo->allianceId = "friends";
    AllianceInfo& alliance = *data().playerInfo->allianceInfo;
    alliance.helpCount = 2;
    alliance.allianceWageNum = 1;
    sacrificeInfo().freeFromItem = 1;
    game.wait(0.6);
    CHECK(actor(428000053).getStateBubble());

    auto press = [&](int id, const char* button) {
        look(id);
        game.play(fmt::format("wait 1.1; tap {}; wait .5", button));
    };
    press(428000053, "m_sacrificeBtn");
    game.play("until SacrificePopUpView 1; close; wait 1");
    HeroInfo& convict = heroState().heroMap["7240031"];
    convict.heroId = "240031";
    convict.heroUid = "7";
    convict.heroState = HERO_CAPTURED;
    press(461000055, "m_prisonBtn");
    game.play("until PrisonView 1; close; wait 1");
    press(kEmbassy, "m_allianceGongziBtn");
    game.play("until AllianceSignView 1; close");
    alliance.allianceWageNum = 0;
    REQUIRE(buildings().startUpFunBuild(kEmbassy));
    game.wait(1);
    queueState().queueMap[1101].canHelp = true;
    press(kEmbassy, "m_helpBtn");
    CHECK((game.sent("al.callhelp").size() == 1 && game.sent("al.helpall").size() == 1));
    CHECK(signOf(kEmbassy) == FunBuildState::kNone);
}

TEST_CASE("buildings: in move mode two of one area swap, the other area is refused") {
    Game game(kGrown);
    REQUIRE(buildings().startUpFunBuild(kField));
    game.wait(1);
    buildings().OpenMoveBuild();
    for (int id : {29, kField, kDepot, kField, kCastle}) tap(game, id);  // only the second counts
    CHECK(buildings().getMovePositions() == std::vector{33});
    tap(game, 413000032);
    game.play("until MoveBuildView 2; wait .5; tap m_okBtn; wait 2");
    CHECK(actor(415000032).isUping());
    CHECK(actor(415000032).getStateBubble());
    CHECK(actor(413000033).info()->level == 12);
    CHECK(!buildings().isMoveMode());
}

TEST_CASE("buildings: a boost glows until it ends; a refusal gives boost and item back") {
    Game game({.level = 12, .prepare = [](server::Player& player) { server::addItem(player, itemIds::kFarmBoost, 1); }});
    const int before = held(itemIds::kFarmBoost);
    game.refuse("building.addOutPut");
    tap(game, kField);
    CHECK(game.text("m_IncreasedGlodTxt") == actor(kField).info()->paraTexts[3]);
    game.play("tap m_btn5; wait 1");
    closeWindows(game);
    CHECK((!actor(kField).isGlowing() && held(itemIds::kFarmBoost) == before));

    tap(game, kField);
    game.play("tap m_btn3; wait 1; tap m_btnOk; wait 1");
    CHECK(actor(kField).isGlowing());
    tap(game, kField);
    CHECK(ring().getButtons() == "3214");
    CHECK(game.find("m_IncreasedTime")->getColor() == Color3B(255, 255, 255));

    // Also where the city's tick doesn't look.
    for (int id : {kField, kCamp}) {
        actor(id).info()->effectTime = data().getWorldTime() + 3;
        postNotification("msg_build_function_effect", Integer::create(id));
        CHECK(actor(id).isGlowing());
        game.wait(5);
        CHECK(!actor(id).isGlowing());
    }
}

TEST_CASE("buildings: taps that can't act say why") {
    Game game;
    tap(game, city().getCheBuildTileId());
    game.play("until Show424000TipView 1");
    closeWindows(game);
    tap(game, 55);
    CHECK(!game.find("BuildListView"));
    closeWindows(game);
    actor(418000002).info()->open = 5;
    postNotification("MSG_REFRESH_BUILD", String::create("418000002"));
    tap(game, 418000002);
    game.play("until Show424000TipView 1");
    closeWindows(game);

    actor(kCastle).info()->level = actor(418000002).info()->open;
    game.wait(1);
    postNotification("msg_funbuild_open");
    closeWindows(game);  // what the new level brings
    tap(game, 418000002);
    CHECK(!ring().isOpen());  // that opened the lock
    tap(game, 418000002);
    CHECK(ring().isOpen());

    actor(kCastle).info()->level = 30;
    game.wait(1);
    tap(game, kCastle);
    game.play("tap m_btn1; until YesNoDialog 1");
}

TEST_CASE("buildings: on the island, sites and buildings answer as far as they are switched on") {
    Game game({.level = 22});
    SceneController::getInstance()->gotoScene(kIslandScene);
    game.wait(3);
    tap(game, 103);
    game.play("until BuildListView 1");
    closeWindows(game);
    data().mercenaryBuildingSwitch = false;
    tap(game, 471000107);
    game.play("until YesNoDialog 1");
    closeWindows(game);
    data().mercenaryBuildingSwitch = true;
    tap(game, 471000107);
    CHECK(ring().getButtons() == "2134");
    tap(game, 470000110);
    game.play("tap m_btn3; wait 1; tap m_btnOk; wait 1");
    tap(game, 470000110);
    CHECK(ring().getButtons() == "214");
}

TEST_CASE("buildings: ring, bubble and scaffolding outlive no record") {
    Game game(kGrown);
    REQUIRE(buildings().startUpFunBuild(kDepot));
    game.wait(1);
    tap(game, kDepot);
    runningServer()->dropAll();
    game.wait(12);
    REQUIRE(data().loggedIn);
    CHECK((actor(kDepot).isUping() && actor(kDepot).getStateBubble()));
    game.play("background; wait 100; foreground; wait 5");
    CHECK((actor(kDepot).isUping() && actor(kDepot).getStateBubble()));

    sacrificeInfo().prayCountFree = sacrificeInfo().freeFromItem = 0;  // the well's bubble is another's
    ring().onShow(kDepot);
    cityState().buildingMap.erase(kDepot);
    game.wait(1.1);
    CHECK(!ring().isOpen());
    CHECK(actor(7).isSite());
    CHECK(!game.find("FunBuildState"));
    CHECK(!game.find("BuildCCB"));
    CHECK(!buildings().getFunbuildById(kDepot));
}

TEST_CASE("buildings: the radar's repair, the burning wall, and skills") {
    Game game(kGrown);
    postNotification("msg.guide.fix.bubble");
    CHECK(!actor(417000005).getFixRadarBubble());
    UserDefault::getInstance().setStringForKey("onFixWatchTower", "watchTowerUnFixed");
    auto isWreck = [] {
        const auto* picture = static_cast<Sprite*>(actor(417000005).touchArea()->getParent()->findByName("m_spr"));
        return picture->getSpriteFrame() == CCLoadSprite::getSF("pic417000_2_crash.png");
    };
    CHECK(!isWreck());
    city().onUpgradeNewBuild(417000005);
    CHECK(isWreck());
    postNotification("msg.guide.fix.bubble");
    look(417000005);
    game.tapOn(actor(417000005).getFixRadarBubble());
    game.wait(3.5);
    CHECK(UserDefault::getInstance().getStringForKey("onFixWatchTower") == "");
    CHECK(!isWreck());

    data().cityFireTime = (game.now() + 5) * 1000;
    look(419000001);
    game.wait(1.1);
    REQUIRE(game.find("wallFire"));
    game.tapOn(game.find("wallFire")->getChildren().front());
    game.play("until CityDefenseView 1");
    closeWindows(game);
    game.wait(5);
    CHECK(!game.find("wallFire"));

    look(kField);
    postNotification("msg_show_skill_harvest", String::create("3600"));
    game.play("until HarvestSkillAni 2; wait 6");
    CHECK(!game.find("HarvestSkillAni"));
}

#include "Ext/CCCommonUtils.h"
#include "Ext/GUI/FlyHint.h"
#include "Ext/GUI/PopupViewController.h"
#include "Ext/GUI/uiHooks.h"
#include "controller/city/FunBuildController.h"
#include "controller/city/cityDefence.h"
#include "controller/core/SceneController.h"
#include "controller/download/DynamicResourceController.h"
#include "controller/exploration/HelicopterController.h"
#include "controller/lottery/QJLotteryController.h"
#include "desktop/screen_names.h"
#include "engine/host/files.h"
#include "engine/host/settings.h"
#include "records/GlobalData.h"
#include "records/payment/StoreState.h"
#include "records/queue/QueueState.h"
#include "scene/cropscene/DozizedoSceneEx.h"
#include "scene/cropscene/FunBuild.h"
#include "scene/cropscene/special/CityLand.h"
#include "scene/cropscene/special/CitySpecials.h"
#include "scene/cropscene/special/RescueHelicopter.h"
#include "scene/cropscene/special/SpeBuildBtnsView.h"
#include "scene/cropscene/special/WallBuild.h"
#include "server/city/city.h"
#include "server/dailyrewards/dailyRewards.h"
#include "server/stock.h"
#include "tests/game.h"
#include "tests/test.h"
#include "tests/wireData.h"
#include "view/hud/UIComponent.h"
#include <filesystem>
#include <fstream>

using namespace specialIds;

namespace {
GlobalData& data() { return *GlobalData::shared(); }
DozizedoScene& city() {
    REQUIRE(DozizedoScene::shown());
    return *DozizedoScene::shown();
}
CitySpecials& specials() { return city().part<CitySpecials>(); }
CityLand& land() { return city().part<CityLand>(); }

std::string takeWindow(Game& game) {  // the name of the one on top, which closes
    PopupBaseView* window = PopupViewController::getInstance()->getCurrentPopupView();
    const std::string type = window ? window->getName() : "", name = type.substr(type.rfind(':') + 1);
    closeAllWindows();
    game.wait(0.6);
    return name;
}

// What the player is told after a tap: a hint's text, or "tip" for the window about what is locked.
std::string answerTo(Game& game, const std::string& place) {
    game.play("tap " + place + "; wait .6");
    auto* hint = dynamic_cast<FlyHint*>(game.find("FlyHint"));
    const std::string answer = game.find("Show424000TipView") ? "tip" : hint ? hint->content() : "";
    if (hint) hint->removeFromParent();
    closeAllWindows();
    game.wait(0.5);
    return answer;
}
std::string answerTo(Game& game, int id) { return answerTo(game, std::to_string(id)); }

// Brings the node to the middle of the screen, and answers where a finger finds it.
std::string pointOf(Game& game, Node* node) {
    REQUIRE(node);
    const Vec2 point = city().getPosOfScreenPos(middleOf(node));
    city().onMoveToPos(point.x, point.y, kMoveCentre, 0, 0.8f, true);
    game.wait(0.1);
    return fmt::format("{:.0f},{:.0f}", middleOf(node).x, middleOf(node).y);
}

void reenter(Game& game) {
    for (int scene : {kIslandScene, kCityScene}) {
        SceneController::getInstance()->gotoScene(scene);
        game.wait(4);
    }
}

Game::Start cityWithoutLand(int level) {
    return {.level = level,
            .prepare =
                [](server::Player& player) {
                    player.section("user").set("openedPos", "");
                    Array* kept = Array::create();
                    for (Dictionary* building : server::rows(player.list("building")))
                        if (building->getInt("pos") < 37 || building->getInt("pos") > 55) kept->addObject(building);
                    player.state->setObject(kept, "building");
                },
            .sellsLand = true};
}

// Layouts that the game's data doesn't have, as the reader takes them.
void provideLayout(const std::string& name, const std::string& lines) {
    const std::string folder = FileUtils::getInstance().getWritablePath() + "fixture/";
    std::filesystem::create_directories(folder + "ccbi");
    std::ofstream(folder + "ccbi/" + name + ".ccbi") << lines;
    FileUtils::getInstance().addSearchPath(folder, true);
}
}

TEST_CASE("land: it is bought once the main building allows, and its sites can be built on") {
    Game game(cityWithoutLand(7));
    CHECK(answerTo(game, 9996) == "tip");  // needs level 9
    CHECK(!land().tile(9996)->isUnlockable());
    CHECK(land().tile(9992)->isUnlockable());
    CHECK(!game.find("site37")->hasVisibleParents());
    game.play("shot /tmp/land-0.png");

    const int wood = data().resourceInfo.wood, price = buildings().bigTiles.at(9992).wood;
    game.play("tap 9992; until TileOpenView; wait 1; shot /tmp/land-1.png; tap m_upBtn; wait 2; shot /tmp/land-2.png");
    REQUIRE(game.sent("tile.open").size() == 1);
    CHECK(game.sent("tile.open")[0]->getInt("gold") == 0);
    CHECK(price > 0);
    CHECK(data().resourceInfo.wood == wood - price);
    CHECK(!land().tile(9992));
    CHECK(city().anchor("m_bigTileNode1")->getChildrenCount() == 0);
    for (int site = 37; site <= 42; ++site) CHECK(game.find(fmt::format("site{}", site))->hasVisibleParents() == (site <= 41));
    CHECK(city().isCanMove());

    game.logInAgain();
    CHECK(!land().tile(9992));
    CHECK(land().tile(9995));
    buildings().getFunbuildById(400000000)->level = 9;
    game.wait(1);
    CHECK(land().tile(9996)->isUnlockable());
}

TEST_CASE("land: too poor, refused, and two pieces at once") {
    Game game(cityWithoutLand(10));
    const int wood = std::exchange(data().resourceInfo.wood, 0);
    game.play("tap 9992; until TileOpenView; wait 1; shot /tmp/land-3.png; tap m_upBtn; wait 1");
    CHECK(game.sent("tile.open").empty());

    data().resourceInfo.wood = wood;
    postNotification("city_resources_update");
    game.refuse("tile.open");
    game.play("tap m_upBtn; wait 2");
    CHECK(game.sent("tile.open").size() == 1);
    CHECK(data().resourceInfo.wood == wood);
    CHECK(land().tile(9992));

    closeAllWindows();
    buildings().startOpenTile(9992, 0);
    buildings().startOpenTile(9993, 0);
    city().onMoveToSpeBuildAndPlay(9995, false);  // a quest leads there, and buys it
    game.wait(4.5);
    for (const char* anchor : {"m_bigTileNode1", "m_bigTileNode2", "m_bigTileNode4"}) CHECK(city().anchor(anchor)->getChildrenCount() == 0);
    CHECK(land().tile(9996));
    CHECK(city().isCanMove());
}

TEST_CASE("signboards: to the island from level 20, and back") {
    {
        Game game({.level = 19});
        CHECK(answerTo(game, kSignToIsland) == lang("102118", 20));
        CHECK(DozizedoScene::shown());
    }
    Game game({.level = 20});
    Dictionary *login = Dictionary::create(), *pack = Dictionary::create();
    pack->set("type", int(kIslandPacks));
    pack->set("Name", "update_island");
    login->setObject(Array::create(), "update");
    login->getArray("update")->addObject(pack);
    DynamicResourceFuDaoController::getInstance()->setDic(login);
    game.play("tap 9990015; until UpdatePopUp; wait 2");  // a pack is missing
    CHECK(DozizedoScene::shown());

    game.logInAgain();
    game.play("tap 9990015; wait 4");
    auto* island = dynamic_cast<DozizedoSceneEx*>(DozizedoBaseScene::shown());
    REQUIRE(island);
    CHECK(island->actors().size() == 20);
    game.forgetSent();
    game.play("tap 9990016; wait .35; tap 9990016; wait 5");
    CHECK(DozizedoScene::shown());
    CHECK(game.sent("towerdefense.inPage").size() == 1);
}

TEST_CASE("special buildings: too early, each says from when on") {
    Game game({.level = 3});
    data().monthlyCardSwitch = true;
    reenter(game);
    const std::pair<int, std::string> answers[] = {{kMerchant, "tip"}, {kHeroHall, lang("77775116", 10)}};
    for (auto& [id, answer] : answers) {
        INFO(id);
        CHECK(answerTo(game, id) == answer);
        CHECK(!specials().ring()->isVisible());
    }
    CHECK(answerTo(game, pointOf(game, city().anchor("m_TombArea"))) == "The graveyard opens at Headquarters level 6.");
    CHECK(answerTo(game, pointOf(game, specials().find(kTavern)->getGuideNode())) == "");  // it is hidden
    buildings().currentZoneOrder = 10002;
    for (int id : {kHeroHall, kLastLine}) CHECK(answerTo(game, id) == lang("190969"));
}

TEST_CASE("special buildings: taps and rings open what they are the doors to") {
    Game game({.level = 10});
    data().monthlyCardSwitch = true;
    reenter(game);
    game.play(fmt::format("tap {}; wait .6", int(kTalents)));
    CHECK(takeWindow(game) == "SkillTreeView");
    game.play(fmt::format("tap {}; until MonthCardMainView 2; close; wait .6", int(kMonthCard)));
    game.play(fmt::format("tap {}; until MerchantView 2; tap m_closeBtn; wait .6", int(kMerchant)));
    game.push("push.businessman.refresh", wireData(R"({"isOpen": 1})"));
    CHECK(answerTo(game, kMerchant) == lang("104940"));

    game.play("tap 9990013; wait .6; shot /tmp/ring.png");
    CHECK(specials().ring()->isShown());
    auto* hero = dynamic_cast<Sprite*>(game.find("m_heroIcon"));
    REQUIRE(hero);
    hero->setSpriteFrame(CCLoadSprite::getWhiteSpriteFrame());
    const SpriteFrame* blank = hero->getSpriteFrame();
    postNotification("RELOADHEROICON");
    CHECK(hero->getSpriteFrame() != blank);
    game.play("tap 9990013; wait .6");
    CHECK(!specials().ring()->isVisible());
    for (auto [id, text, door] : {std::tuple{kHeroHall, "200000", "HeroListPopupView"}, {kHeroHall, "118000", "UseSkillPopUpView"}}) {
        game.play(fmt::format("tap {}; wait .6; tap {}; wait .6", id, lang(text)));
        CHECK(takeWindow(game) == door);
        CHECK(!specials().ring()->isVisible());
    }

    // At the screen's edge the map slides until there is room for it.
    SpeBuild* hall = specials().find(kHeroHall);
    const Vec2 corner = hall->corner();
    for (const float x : {20.f, 620.f}) {
        INFO(x);
        city().onMoveToPosDir(corner.x, corner.y, x, 500, 0, false);
        CHECK(hall->showBoxBuildBtnsView());
        game.wait(0.6);
        CHECK(specials().ring()->lacksRoom().length() < 5);
        specials().closeRing();
        game.wait(0.6);
    }

    city().setShowSpeBuildNameLayer(true);
    CHECK(specials().find(kShip)->getSpeBuildNameLayer());
    CHECK(city().getBuildById(kTalents, false) == specials().find(kTalents)->getGuideNode());
    game.play("wait 1.2; shot /tmp/names.png");
    CHECK(city().getHand()->isVisible());
    CHECK(isOnScreen(specials().find(kTalents)->getGuideNode()));
    CHECK(city().isCanMove());
}

TEST_CASE("lucky draw: its lock goes with the main building's level, and its bubble needs tokens") {
    Game game({.level = 7});
    luckyDraw().runs = luckyDraw().open = luckyDraw().guide = false;
    luckyDraw().mainLvLim = 8;
    CHECK(answerTo(game, kLottery) == lang("170249"));
    luckyDraw().runs = true;
    CHECK(answerTo(game, kLottery) == lang("170108"));
    luckyDraw().open = true;
    CHECK(answerTo(game, kLottery) == "tip");

    const size_t locks = findNodes("lock").size();
    buildings().getFunbuildById(400000000)->level = 8;
    postNotification("msg_funbuild_open");
    CHECK(findNodes("lock").size() == locks - 1);
    for (int tokens : {101, 100}) {
        data().resourceInfo.diamond = tokens;
        postNotification("practice_tip");
        CHECK(bool(specials().find(kLottery)->getRewardBtn()) == (tokens > 100));
    }
    game.play("until FortUpReward 2; close; until FiveStarTaskView 2; close");
    game.play(fmt::format("tap {}; until QJLotteryActView 1", int(kLottery)));
}

TEST_CASE("supply ship: the card's reward comes before the seven days, again after a refusal; the ring gives the bubble back") {
    Game game({.level = 5});
    SpeBuild* ship = specials().find(kShip);
    auto* card = autoreleased(new MonthCardInfo());
    card->itemId = "9006";
    card->buy = true;
    card->count = 30;
    storeState().monthCardMap["9006"] = card;
    postNotification("pay_return");
    postNotification("sevenday_pop");  // leaves the card's bubble alone
    game.refuse("mCard.reward");
    game.play("tap " + pointOf(game, ship->getRewardBtn()) + "; wait .6; key back; wait .6");
    game.answer("mCard.reward", Dictionary::create());
    game.play("tap " + pointOf(game, ship->getRewardBtn()) + "; wait .6");
    CHECK(card->hasTakenToday());
    CHECK(findNodes("MonthCardBuild").at(0)->findByName("m_upEffectNode")->getChildrenCount() > 0);  // it still offers its own card
    game.play("tap " + pointOf(game, ship->getRewardBtn()) + "; until SevenDayNewView 2; close; wait .6");
    CHECK(ship->showBoxBuildBtnsView());
    CHECK(!ship->getRewardBtn());
    specials().closeRing();
    CHECK(ship->getRewardBtn());
}

TEST_CASE("helicopter: flights wait for each other, and a mission ends for exactly its price") {
    Game game({.level = 6, .prepare = [](server::Player& lord) { server::rewardsOfAllDays(lord).set("hasHelicopter", false); }});
    data().receiveStat = 2;
    data().helicopterSwitch = true;
    RescueHelicopter& helicopter = *specials().helicopter();
    CHECK(!helicopter.getHelicopterSpr());
    postNotification("msg_secondday_reward_success");
    game.play("wait 6; tap 9990012; wait .6");
    CHECK(helicopter.getHelicopterSpr()->getPosition() == Vec2(0, 40));
    game.play("until ExploreQuestNewView; close");

    QueueInfo& queue = queueState().queueMap[HelicopterController::queueId()];
    queue.qid = HelicopterController::queueId();
    queue.type = 13;
    queue.key = "1";
    queue.uuid = "flight";
    queue.startTime = data().getWorldTime();
    queue.finishTime = queue.startTime + 7200;
    city().helicopterCall();
    city().helicopterCall();
    game.play("wait 8");
    CHECK(helicopter.getHelicopterSpr()->getScale() < 0.01f);
    CHECK(game.text("m_timeLabel").starts_with("01:59:5"));

    for (int missing : {1, 0}) {
        game.play("tap 9990012; wait .6; tap m_spdNode; until YesNoDialog; wait .5");
        data().playerInfo->gold = uiHooks().goldForExploration(HelicopterController::getInstance()->secondsLeft()) - missing;
        REQUIRE(data().playerInfo->gold > 0);
        game.answer("queue.ccd", nullptr);
        game.play("tap m_btnOk; wait .5");
        CHECK(game.sent("queue.ccd").size() == 1 - missing);
        closeAllWindows();
        game.wait(0.5);
    }

    queue.finishTime = data().getWorldTime();
    for (int i = 0; i < 100 && helicopter.isAway(); ++i) game.wait(0.1);
    CHECK(!helicopter.isAway());
    game.wait(1.1);
    CHECK(helicopter.isAway());  // the second flight; it has no time, and comes straight back
    game.wait(16);
    CHECK(!helicopter.isAway());
    CHECK(game.find("m_heliBtn"));
}

TEST_CASE("helicopter: who has it already sees its bubble as soon as the headquarters let it fly") {
    Game game({.level = 3});
    data().receiveStat = 2;
    REQUIRE(buildings().startUpFunBuild(buildingIds::kHeadquarters, 100));
    game.wait(3);
    const std::vector<Node*> bubble = findNodes("m_heliBtn");
    CHECK((!bubble.empty() && bubble[0]->hasVisibleParents()));
}

TEST_CASE("helicopter: it is there though the line was down when it was given, and away though its start went unheard") {
    Game game({.level = 6, .prepare = [](server::Player& lord) { server::rewardsOfAllDays(lord).set("hasHelicopter", false); }});
    REQUIRE(!specials().helicopter()->getHelicopterSpr());
    game.reconnect([&] { game.play("server secondday 2"); });
    CHECK(specials().helicopter()->getHelicopterSpr());

    game.play("tap 9990012; until Start; wait 1");
    game.loseAnswer("helicopter.task");
    game.play("tap Start; wait 1");
    game.reconnect();
    CHECK(specials().helicopter()->isAway());
}

namespace {
// Block 2 with the zones 10002 and 10003 is fought for; 3 is locked; 4 would be, but a farm stands in it.
void divideIntoZones(Game& game) {
    const std::string root = "0 node - 0 0 0 0 0 0\n", end = "timeline def 1\n";
    for (auto [name, x] : {std::pair{"WarCityZoneLock1", 600}, {"WarCityZoneLock2", 1000}})
        provideLayout(
            name,
            root +
                fmt::format("1 node m_cloudTouchNode 0 0 0 0 0 0\n2 node - {0} 3000 200 200 0 0\n1 node m_wallNode {0} 2000 0 0 0 0\n", x) +
                "1 node m_zombieAttackNode0 0 0 0 0 0 0\n1 node m_cloudNode 0 0 0 0 0 0\n" + end);
    for (auto [name, zone] : {std::pair{"WarCityZone01", 10003}, {"WarCityZone02", 10004}})
        provideLayout(
            name,
            root + "1 node m_cloudTouchNode 0 0 0 0 0 0\n1 node m_cloudNode 0 0 0 0 0 0\n1 node m_pos 500 500 0 0 0 0\n" +
                fmt::format("1 node m_touchNode{0} 800 800 200 200 0 0\n1 node m_pos{0} 900 900 0 0 0 0\n1 node m_defNode{0} 0 0 0 0 0 0\n"
                            "1 node m_title{0} 860 770 80 26 0 0\n",
                            zone) +
                "1 node m_nameNode 900 1000 0 0 0 0\n1 node m_rewardNode 1200 800 100 100 0 0\n" + end);
    FunBuildController& all = buildings();
    all.blockingTileSwitch = true;
    all.zoneBlocks = {{2, {2, 2, {10002, 10003}, {}, 2, true}}, {3, {3, 3, {10004}, {}, 3, true}}, {4, {4, 4, {10005}, {1, 2}, 4}}};
    for (int id = 10002; id <= 10005; ++id)
        all.zones[id] = {.id = id, .order = id, .name = "102605", .afterDialog = "words", .armyTotal = 200};
    all.zoneUnits = {{1, {1, 33}}, {2, {2, 47}}};
    all.zoneExternals = {{1, {1, 10002, "m_shipNode"}}, {2, {2, 10003, "m_heroNode"}}};
    all.currentBlockId = 2;
    all.currentZoneOrder = 10003;
    all.remainArmy = {{0, {107000, 60}}, {1, {107100, 40}}};
    UserDefault::getInstance().setBoolForKey("WAR_CITY_ZONE_CLOUD", true);
    reenter(game);
}
}

TEST_CASE("zones: covers, the cloud and its fights, and the gate that moves outwards") {
    Game game(cityWithoutLand(5));
    const Vec2 home = city().getFunBuildByBuild(419000001)->corner();
    divideIntoZones(game);
    auto zoneArea = [&](const char* part = "m_touchNode10003") { return pointOf(game, land().zoneBuilding(2)->member(part)); };
    CHECK(!land().tile(9992));
    CHECK(land().zoneBuilding(2)->getItemId() == 9922);
    CHECK(!land().zoneBuilding(4));
    CHECK(game.find("site47")->hasVisibleParents());
    CHECK(city().getFunBuildByBuild(419000001)->corner() == Vec2(600, 2000));
    CHECK(specials().find(kShip)->isBuildVisible());
    CHECK(!specials().find(kHeroHall)->isBuildVisible());
    CHECK(answerTo(game, pointOf(game, land().zoneBuilding(3)->member("m_cloudTouchNode")->getChildren()[0])) == lang("91000068"));
    zoneArea();
    CHECK(!game.find("strength"));  // the clouds have a plate of their own, over the zone that is next
    CHECK(land().zoneBuilding(2)->member("m_pos")->getPosition() == Vec2(900, 900));

    for (auto [part, window] : {std::pair{"m_touchNode10003", "WarCityZoneTipView"}, {"m_title10003", "WarCityZoneView"}}) {
        game.play(fmt::format("tap {0}; wait .6; tap {0}; wait 2", zoneArea(part)));
        CHECK(takeWindow(game) == window);
    }
    CHECK(!UserDefault::getInstance().getBoolForKey("WAR_CITY_ZONE_CLOUD", true));
    CHECK(game.find("strength")->getScaleX() == 0.5f);

    auto fight = [&](const char* told) {
        postNotification("onCityZoneWar");
        CHECK(!city().isCanMove());
        game.wait(3.5);
        CHECK(takeWindow(game) == told);
        game.wait(2);
        CHECK(city().isCanMove());
        CHECK(UIComponent::getInstance()->isCanTouch());
    };
    for (const char* told : {"WarCityZoneTipView", "WarCityZoneTipView", "WarCityZoneReturnView"}) fight(told);  // advice comes twice
    buildings().warResult.isWin = buildings().blockComplete = true;
    fight("WarCityZoneReturnView");

    auto claim = [&](int block, int next) {
        Dictionary *reply = Dictionary::create(), *field = Dictionary::create();
        field->set("blockingId", next);
        reply->setObject(field, "currentField");
        game.answer("unlock.city.zone.pvs", reply);
        game.play("tap " + pointOf(game, land().zoneBuilding(block)->member("m_rewardNode")) + "; wait 1");
    };
    claim(2, 3);
    CHECK(takeWindow(game) == "WarCityZoneTipView");
    CHECK(!land().zoneBuilding(2));
    CHECK(land().zoneBuilding(3)->getItemId() == 9923);
    CHECK(city().getFunBuildByBuild(419000001)->corner() == Vec2(1000, 2000));
    CHECK(specials().find(kHeroHall)->isBuildVisible());

    buildings().blockComplete = true;
    city().updateCityZone();
    claim(3, FunBuildController::kAllZonesDone);
    CHECK(!land().zoneBuilding(3));
    CHECK(city().getFunBuildByBuild(419000001)->corner() == home);
}

TEST_CASE("wall: its layout follows the level, and it burns while the defence is damaged") {
    for (auto [level, variant] : {std::pair{5, 1}, {7, 2}, {20, 5}}) CHECK(WallBuild::variantOf(level, {"5", "10", "15"}) == variant);
    Game game;
    buildings().getFunbuildById(419000001)->picOrder.clear();
    provideLayout("DozizedoCities_2_wall_1",
                  "0 node - 0 0 0 0 0 0\n1 node m_backWall7 10 10 0 0 0 0\n1 node m_fTouchNode 300 500 99 99 0 0\n");
    WallBuild* wall = WallBuild::create();
    REQUIRE(wall);
    city().addChild(wall);
    wall->setNamePos({100, 0}, city().getBatchNode(), city().getTopLayer());
    Node* piece = city().getBatchNode()->getChildByName("m_backWall7");
    REQUIRE(piece);
    CHECK(piece->getPosition() == Vec2(110, 10));
    city().getFunBuildByBuild(419000001)->setGary();
    CHECK(piece->getColor().r == 166);
    for (int damage : {0, 1, 0}) {
        data().cityDefValue = cityDefenceMax() - damage;
        game.wait(1.1);
        CHECK(bool(game.find("m_fTouchNode")) == (damage > 0));
    }
}

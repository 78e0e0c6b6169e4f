// What steps play and point at, and what the game keeps back for them.
#include "Ext/CCCommonUtils.h"
#include "Ext/GUI/PopupViewController.h"
#include "Ext/LocalController.h"
#include "Ext/shorthands.h"
#include "controller/city/FunBuildController.h"
#include "controller/core/SceneController.h"
#include "controller/net/NetController.h"
#include "controller/net/netHooks.h"
#include "controller/quests/QuestController.h"
#include "controller/world/WorldController.h"
#include "desktop/screen_names.h"
#include "engine/base/convert.h"
#include "newcomer.h"
#include "records/data.h"
#include "records/stages/StageState.h"
#include "scene/cropscene/DozizedoScene.h"
#include "scene/cropscene/FunBuild.h"
#include "scene/stages/TDStageSelectScene.h"
#include "scene/world/DynamicTiledMap.h"
#include "scene/world/WorldMapView.h"
#include "server/wire.h"
#include "tests/cityPlay.h"
#include "tests/game.h"
#include "tests/logged.h"
#include "view/tutorial/GuideController.h"
#include "view/tutorial/GuideView.h"
#include "view/tutorial/HelpViews.h"
#include "view/tutorial/guideTips.h"
#include "view/tutorial/tutorialParts.h"
#include "view/world/world.h"

namespace {
int sceneId() { return SceneController::getInstance()->currentSceneId; }

constexpr const char* kAtBarracks = "4073310";

void waitUntilOver(Game& game, double most) {
    for (; !step().empty() && most > 0; most -= 0.5) {
        if (guide().view() && guide().view()->hole().size.width > 1) game.play("guide follow");
        else game.skip(0.5, 0.1);
    }
}
void tearDown(server::Player& player, const std::set<int>& types) {
    Array& buildings = player.list("building");
    for (int i = int(buildings.count()); i-- > 0;)
        if (types.contains(buildings.getDictionary(i)->getInt("itemId"))) buildings.removeObjectAtIndex(i);
}
void goTo(Game& game, int scene) {
    game.play("close");
    if (sceneId() != scene) SceneController::getInstance()->gotoScene(scene);
    for (int i = 0; i < 20 && sceneId() != scene; ++i) game.wait(0.5);
    game.wait(2);
}

// The first steps of the spare chains that play something.
std::vector<std::string> spareScenes() {
    constexpr int kFirst = 90000100, kFirstTarget = 90003000;
    std::set<int> firsts;
    std::vector<int> later;
    for (auto& [key, entry] : *LocalController::shared()->getGroupByKey("guide")) {
        const Dictionary& row = *static_cast<Dictionary*>(entry);
        if (const int id = row.getInt("id"); id >= kFirst && id < kFirstTarget) firsts.insert(id);
        later.push_back(row.getInt("next"));
    }
    for (const int id : later) firsts.erase(id);
    std::vector<std::string> result;
    for (const int id : firsts) result.push_back(std::to_string(id));
    return result;
}
}

TEST_CASE("every spare scene ends, and lets the player go") {
    Game game({.level = 12});
    constexpr double kMost = 75;
    for (const int place : {kCityScene, kWorldScene}) {
        CAPTURE(place);
        for (const std::string& first : spareScenes()) {
            CAPTURE(first);
            goTo(game, place);
            guide().setGuide(first);
            waitUntilOver(game, kMost);
            CHECK(step().empty());
            CHECK(!guide().view());
        }
    }
    goTo(game, kCityScene);
    game.play("tap 400000000; wait 1");  // the city can be played
    CHECK(game.find("m_btn1"));
}

TEST_CASE("each kind of target is found where it stands, and a tap on it ends the step") {
    constexpr const char *kSpare = "90003000", *kOn = nullptr;  // on from where the step before has led
    constexpr struct {
        const char *there, *key;
        int scene = kCityScene;
    } targets[] = {
        {"", "fixRadar_bubble"},
        {"wait 6", "BQC_cd"},
        {"", "MC_400000"},
        {"", "UI_target"},
        {"", "UI_goods"},
        {"", "CARGO_truck"},
        {"", "Guide_Cure"},
        {"", "BU_460000_soldier"},
        {"", "helicopter"},
        {"server item 200590 1", "XQ_store"},
        {kOn, "GD_first"},
        {kOn, "GD_use"},
        {"open AcceleratePropsView", "AV_use"},
        {"open AcceleratePropsView", "AV_back"},
        {"open BuildingHospitalPopUpView", "BH_cure"},
        {"open BattleView", "CZ_quick"},
        {"open BattleView", "ED_attack"},
        {"open EquipListView", "EQUIP2_make"},
        {"open EquipmentManufactureView", "EQUIP3_make"},
        {"open FirstKillView", "show_firstkill"},
        {"open HeroListPopupView", "TDJ_240036_cell"},
        {"open HeroListPopupView", "TDJ_back"},
        {"open NewHeroPopupView", "NHV_upgrade"},
        {"open ProductionSoldiersView", "SO_train"},
        {"open StartQHTDBattleView", "MusicZombieView_start"},
        {"open StationedView", "StationedView_choose"},
        {"open TowerTalentView", "TowerTalent_slot"},
        {kOn, "TowerTalent_study"},
        {"open TowerTalentView", "TowerTalent_close"},
        {"open WarCityZoneView", "WZ_attack"},
        {"open WarCityZoneTroopsView", "WZT_close"},
        {"open WarCityZoneUnlockView", "WZL_close"},
        {"open WarCityZoneReturnView", "WZR_close"},
        {"server quest 2100801; open QuestNewPopUpView", "AC_reward"},
        {"open ExploreQuestNewView", "survivor_1"},
        {"open ExploreQuestNewView", "helicoptertask_1"},
        {"open ExploreQuestNewView; wait 1; tap Start; wait 15; tap 9990012", "helicopter_sos"},  // its ring, while it is away
        {"", "HG_BTN"},
        {kOn, "HG_TRAIN"},
        {"open ScienceView", "SC2_out"},
        {"open MonsterDetailView", "TX_15"},
        {"open WildMonsterPopUp", "WM_attack"},
        {"wait 1; close; wait .5", "WL_relic", kWorldScene},
        {"", "WL_food", kWorldScene},
        {"", "TS_leader", kStageMapScene},
        {"", "TS_stage_6", kStageMapScene},
        {kOn, "TSD_go", kStageMapScene},
        {"server zone 10002; login; wait 1", "REWARD_9922"},
    };
    Game game({.level = 12});
    for (auto [window, key] : {std::pair("QuestNewPopUpView", "AC_normal"), {"ProductionSoldiersView", "SO_train_immediate"}}) {
        game.play(std::string("close; open ") + window + "; wait 1.5");
        CHECK(findGuideTarget(key));
    }
    Dictionary& record = *LocalController::shared()->getGroupByKey("guide")->getDictionary(kSpare);
    const std::string before = record.getString("area");
    settings().setStringForKey("onFixWatchTower", "watchTowerUnFixed");
    for (auto [there, key, scene] : targets) {
        CAPTURE(key);
        if (there) {
            game.play("close; wait .5");
            if (sceneId() != scene) goTo(game, scene);
            if (*there) game.play(there);
        }
        game.wait(1.5);
        record.set("area", key);
        guide().setGuide(kSpare);
        const auto hole = [] { return guide().view() ? guide().view()->hole() : Rect(); };
        for (int i = 0; i < 20 && !step().empty() && hole().size.width <= 1; ++i) game.wait(0.2);
        if (!step().empty()) {
            CHECK(hole().size.width > 1);
            const bool isToRead = std::string_view(key).ends_with("_close") && std::string_view(key).starts_with("WZ");
            auto* cover = dynamic_cast<RenderTexture*>(findNodes("guide cover").at(0));
            CHECK((cover->getSprite()->getOpacity() == 0) == isToRead);
            game.play(fmt::format("tap {},{}; wait 1.5", hole().getMidX(), hole().getMidY()));
        }
        CHECK(step().empty());
        guide().setGuide("");
    }
    record.set("area", before);
    for (const char* nothing : {"", "plot", "MC_1_2_3", "nobody_knows", "TDS_tower_2", "EQUIP1_set"}) CHECK(!findGuideTarget(nothing));
}

TEST_CASE("spare chains with several steps, or with a speech, reach their end") {
    Game game({.level = 12});
    constexpr struct {
        const char *first, *there;
        int scene = kCityScene;
    } chains[] = {{"90003190", "open MakingSoldierView"}, {"90003390", "close"}, {"6030300", "close", kWorldScene}};
    for (auto [first, there, scene] : chains) {
        CAPTURE(first);
        goTo(game, scene);
        game.play(std::string(there) + "; wait 1");
        Logged log(LogLevel::warn);
        game.play(std::string("guide ") + first);
        for (int i = 0; i < 5 && !step().empty(); ++i) game.play("guide follow; wait .5");
        CHECK(step().empty());
        for (const std::string& line : log.take()) CHECK(line.find("can't be done") == line.npos);
    }
    CHECK(game.find("BattleView"));  // from the field to who gathers there
}

TEST_CASE("the hole lies around its building after a long way of the camera") {
    Game game;
    game.play("drag 100,300 600,900 0.4; wait 1; pinch 320,600 2.0 0.5; wait 1");
    for (int i = 0; i < 3; ++i) game.play("drag 100,300 600,900 0.4");
    game.play("wait 2; guide 71000010; wait 3");
    const Rect hole = guide().view()->hole(), building = guide().view()->boxOf(guide().target());
    REQUIRE(hole.size.width > 1);
    CHECK(std::abs(hole.getMidX() - building.getMidX()) < 10);
    CHECK(std::abs(hole.getMinY() - building.getMinY()) < 30);  // from its foot up to the roof
}

TEST_CASE("a stage that scrolls away comes back to its arrow") {
    Game game({.level = 12});
    goTo(game, kStageMapScene);
    game.play("guide 71000770; wait 1");
    const auto isShown = [] { return Rect({0, 150}, {640, 1136 - 300}).containsPoint(guide().view()->hole().origin); };
    CHECK(isShown());
    TDStageSelectScene::getInstance()->setScenePosByStage(10);
    game.wait(0.5);
    CHECK(isShown());
    for (bool forWindow : {false, true}) {
        guide().view()->setArrow(guide().view()->hole(), 1);
        REQUIRE(findNodes("ArrowAni").size() == 1);
        forWindow ? postNotification("popup_view_close") : postNotification("clearArrow");
        CHECK(findNodes("ArrowAni").empty());
    }
    game.play("guide follow; wait .5");
    CHECK(step() == "71000780");
}

TEST_CASE("other features begin their lessons") {
    constexpr const char* kWaves = "2100801";
    settings().setIntegerForKey("FirstInTransformSoldiers", 1);
    settings().setIntegerForKey("FirstTransformSoldiersTools", 0);
    Game game({.level = 9, .prepare = [](server::Player& lord) { setItems(lord, itemIds::kRefitParts, 0); }});
    leadOn(game);
    goTo(game, kWorldScene);
    guide().buildingUpdate(buildingIds::kHeadquarters);  // as when it reaches this level
    game.wait(1);
    CHECK(step().empty());  // it is told at home
    goTo(game, kCityScene);
    CHECK(step() == "71001300");
    for (int i = 0; i < 4 && step() != "71001320"; ++i) game.play("guide follow; wait .5");
    CHECK(step() == "71001320");
    CHECK(sceneId() == kWorldScene);
    game.play("guide follow; wait .5");
    CHECK(step().empty());
    goTo(game, kCityScene);

    data().playerInfo->baseBuildingLevel = 9;  // of the headquarters, for this window
    game.play("open TransformSoldiersView; wait 1; tap m_trainBtn; wait .5");
    CHECK(step() == "9990081");
    game.play("guide follow; close; wait .5");

    for (int i = 0; i < 12 && !quests().isRecommended(kWaves); ++i) {
        const std::string id = quests().recommended()->id;
        game.play("server quest " + id + "; wait .5");
        quests().getReward(id, false);
        game.play("wait 1; close");
    }
    REQUIRE(quests().isRecommended(kWaves));
    game.play("wait 1; tap m_questGotoBg; wait 1");
    CHECK(step() == "50000800");
}

TEST_CASE("the lesson of a field waits while another tile's ring opens") {
    Game game;
    game.play("guide 71000410; wait 1; guide follow; wait 5");
    REQUIRE(step() == "6031200");
    const Vec2 field = WorldMapView::instance()->ground().shownTile();
    const auto openRing = [&game](Vec2 tile) {
        openTilePopup(world().tileOrLand(WorldController::getIndexByPoint(tile)));
        game.wait(1);
    };
    openRing(world().getSelfPoint());
    CHECK(step() == "6031200");
    openRing(field);
    CHECK(step() == "6031300");
}

TEST_CASE("going on without a step is told all the same") {
    Game game({.level = 3});
    int ends = 0;
    Observers ears(DozizedoScene::shown());
    ears.on("guide_end", [&] { ++ends; });
    game.forgetSent();
    guide().next();
    game.wait(0.2);
    CHECK(ends == 1);
    REQUIRE(game.sent("stat.tt").size() == 1);
    CHECK(game.sent("stat.tt")[0]->getString("id") == "2");
    game.play("tap 400000000; wait 1");
    CHECK(game.find("m_btn1"));
}

TEST_CASE("a step without force taps its target at the third miss") {
    Game game({.level = 3});
    Dictionary& record = *LocalController::shared()->getGroupByKey("guide")->getDictionary(kAtBarracks);
    const std::string enforced = record.getString("enforce"), misses = record.getString("click");
    record.set("enforce", "0");
    record.set("click", "3");
    game.play(std::string("guide ") + kAtBarracks + "; wait 3");
    REQUIRE(guide().view());
    REQUIRE(guide().view()->hole().size.width > 1);
    game.play("tap 40,300; wait .2; tap 40,300; wait .2");
    CHECK(step() == kAtBarracks);
    game.play("tap 40,300; wait .5");
    CHECK(step() != kAtBarracks);
    record.set("enforce", enforced);
    record.set("click", misses);
}

TEST_CASE("a level and a lesson that come during a lesson follow it") {
    Game game({.level = 3});
    settings().setBoolForKey(data().playerInfo->uid + "hasFirstTruck", true);
    leadOn(game);
    game.play("guide 71000100; wait 1; server exp 100000; wait 2");
    guide().wantGuide("71001300");
    CHECK(step() == "71000100");
    CHECK(!topWindow());
    guide().setGuide("");
    game.wait(1);
    CHECK(topWindow());  // the new level
    CHECK(step().empty());
    for (int i = 0; i < 6 && topWindow(); ++i) game.play("close; wait .3");
    game.wait(1);
    CHECK(step() == "71001300");
}

TEST_CASE("a lost connection is asked about above a step, whose limits rest meanwhile") {
    Game game({.level = 3});
    game.play(std::string("guide ") + kAtBarracks + "; wait 3");
    REQUIRE(guide().view());
    NetController::shared()->disconnect();
    netHooks().ask("The connection is lost.", {{"Again", [] {}}});
    game.wait(1);
    REQUIRE(netHooks().isAsking());
    CHECK(!guide().view()->isVisible());
    game.wait(40);
    CHECK(step() == kAtBarracks);
    game.play("tap m_btnOk; wait .5");
    CHECK(!netHooks().isAsking());
    CHECK(guide().view()->isVisible());
}

TEST_CASE("a film is shown once, as a card") {
    Game game({.level = 3});
    settings().setBoolForKey(data().playerInfo->uid + "skipVideo1", false);
    game.play("guide 90000240; wait 1");
    CHECK(step() == "90000240");
    waitUntilOver(game, 3);
    CHECK(step().empty());
    game.play("wait 1");
    guide().setGuide("90000240");
    game.wait(0.2);
    CHECK(step().empty());
}

TEST_CASE("the tip leads to where its building can stand") {
    Game game({.level = 5, .prepare = [](server::Player& player) { tearDown(player, {buildingTypes::kHospital}); }});
    const int stage = guideTips::currentStage();
    REQUIRE(guideTips::bounces(stage));
    const int wanted = LocalController::shared()->getGroupByKey("guide_tip")->getDictionary(std::to_string(stage))->getInt("buildkey");
    tapEventIcon(game, "GuideTipIcon");
    game.play("until GuideTipView 2; wait 1; tap m_goBtn; wait 1.5");
    CHECK(!topWindow());
    CHECK(!guideTips::bounces(stage));
    CHECK(guide().getWillBuildItemId() == wanted);
    CHECK(guide().getWillBuildItemId() == 0);  // once
    openGuideTip(9);                           // which lacks a science
    game.play("wait 1; tap m_goBtn; until ScienceView 3");
}

TEST_CASE("the tip's icon is gone after the last stage") {
    Game game({.level = 30});
    Dictionary& last = *LocalController::shared()->getGroupByKey("guide_tip")->getDictionary("9");
    last.set("show_once", "1");  // the others' buildings stand
    game.play("server science 794100 1; login; close; wait 1");
    CHECK(!findNodes("GuideTipIcon").empty());
    for (int i = 0; i < 3 && guideTips::currentStage(); ++i) {
        openGuideTip(guideTips::currentStage());
        game.play("wait 1; tap m_goBtn; wait 1.5; close");
    }
    CHECK(guideTips::currentStage() == 0);
    CHECK(findNodes("GuideTipIcon").empty());
    last.set("show_once", "");
}

TEST_CASE("help leads where it says, and is grey where it can't") {
    enum { kBuild = 1000, kGather, kTrain, kResearch, kHordes, kAlliance, kRename, kMoveCity };
    Game game({.level = 5, .neighbours = true});
    const auto isOffered = [](int id) {
        for (const int list : {1, 2})
            for (const HelpItem& item : helpItems(list))
                if (item.id == id) return item.enabled;
        return false;
    };
    const auto go = [&](int id) {
        CAPTURE(id);
        if (sceneId() != kCityScene) goTo(game, kCityScene);
        const Dictionary* item = LocalController::shared()->getGroupByKey("new_player_guide_content", 6)->getDictionary(std::to_string(id));
        game.play("close; wait .5; tap m_newuserHelpBG; until HelpPopupView; wait 1; tap " + lang(item->getString("name")) + "; wait 2");
    };
    const auto isInMiddle = [&](const std::string& place) {
        const Node* node = game.find(place);
        const Rect box = node ? rectangleOf(node) : Rect();
        return node && std::abs(box.getMidX() - 320) < 150 && std::abs(box.getMidY() - 568) < 250;
    };
    CHECK(!isOffered(kMoveCity));  // there is no leader
    go(kBuild);
    CHECK(!topWindow());
    CHECK(isInMiddle(fmt::format("site{}", DozizedoScene::shown()->findCanBuildTile(2, ""))));
    go(kResearch);
    CHECK(!topWindow());
    CHECK(isInMiddle(std::to_string(buildings().getMaxLvBuildByType(buildingTypes::kInstitute))));
    go(kTrain);
    CHECK(!topWindow());
    CHECK(sceneId() == kCityScene);
    go(kGather);
    game.wait(3);
    CHECK(sceneId() == kWorldScene);
    CHECK(game.sent("get.act.res.point").size() == 1);
    tearDown(game.player(),
             {buildingTypes::kInfantryBarracks,
              buildingTypes::kVehicleFactory,
              buildingTypes::kGunneryRange,
              buildingTypes::kZombiePens});  // what can't be done makes room on the page for the next
    game.logInAgain();
    CHECK(!isOffered(kTrain));
    go(kHordes);
    game.play("until WildMonsterPopUp 10");
    CHECK(game.sent("get.near.monster.point").size() == 1);
    go(kAlliance);
    CHECK(topWindow());
    game.play("close; open AlertAddAllianceView; wait 1; tap m_btnJoin; until AllianceInfoView; wait 1; close");
    isOffered(kMoveCity);  // asks where the leader is
    game.wait(1);
    CHECK(!isOffered(kAlliance));
    CHECK(isOffered(kMoveCity));
    go(kRename);
    CHECK(topWindow());
    data().playerInfo->chNameCount = 1;  // he has done it, and the next takes its place on the page
    game.refuse("get.leader.pt", "E100048");
    go(kMoveCity);
    game.play("until " + lang("E100048") + " 1");
    game.answer("get.leader.pt", server::wireOf("leaderWorldPoint", -1));  // the city has left the State since the question opened
    go(kMoveCity);
    game.play("until " + lang("march_no_city") + " 1");
    go(kMoveCity);
    game.play("until MoveCityPopUpView 10");
}

TEST_CASE("with all marches out, the question leads to the science that brings more") {
    Game game({.level = 6});
    for (int i = 0; i < 5 && world().getCurrentMarchCount() < world().getMaxMarchCount(); ++i) game.play("server station camp; wait 1");
    game.play("open WildMonsterPopUp; wait 1; tap m_btn; until YesNoDialog; wait 1; tap m_btnCancel; until ScienceView; wait 2");
    CHECK(game.find(CCCommonUtils::getNameById("731000")));
}

TEST_CASE("without an Institute that question leads to where it can be built") {
    Game game({.level = 6, .prepare = [](server::Player& player) { tearDown(player, {buildingTypes::kInstitute}); }});
    goTo(game, kWorldScene);
    world().showMarchAlert(1);
    game.play("until YesNoDialog; wait 1; key back; wait 1");  // closes it, and leads nowhere
    CHECK((!game.find("YesNoDialog") && sceneId() == kWorldScene));
    world().showMarchAlert(1);
    game.play("until YesNoDialog; wait 1; tap m_btnCancel; wait 1");
    CHECK(game.find(lang("108866")));
    for (int i = 0; i < 20 && sceneId() != kCityScene; ++i) game.wait(0.5);
    CHECK(sceneId() == kCityScene);
}

TEST_CASE("a player whose phone has forgotten everything lands in a whole city") {
    Game game;
    game.play("server guide on");
    game.player().section("towerdefense").set("isNewState", false);
    for (const char* key : {"finishedGuide", "firstTimeEnterGuideWorld", "QHTDTIPS2"})
        settings().setBoolForKey(data().playerInfo->uid + key, false);
    settings().setStringForKey("hideQuestGuide", "hideQuest");
    settings().setStringForKey("onFixWatchTower", "watchTowerUnFixed");
    settings().setStringForKey(data().playerInfo->uid + "guideStep", "15010040");  // of somebody else
    game.play("login; wait 5");
    CHECK(sceneId() == kCityScene);
    CHECK(step().empty());
    CHECK(settings().getStringForKey("hideQuestGuide").empty());
    CHECK(settings().getStringForKey("onFixWatchTower").empty());
    game.player().section("towerdefense").set("isNewState", true);  // as a second account has it
    game.play("login; wait 1");
    CHECK(sceneId() == kComicScene);
}

TEST_CASE("whoever isn't led meets no step") {
    Game game({.level = 12});
    guide().willGuide("71000500");
    guide().buildingUpdate(buildingIds::kHeadquarters);
    guide().wantGuide("9990010");
    game.wait(3);
    CHECK(step().empty());
}

TEST_CASE("what the configuration has wrong is told, and locks nobody in") {
    constexpr struct {
        const char *attribute, *value, *told;
    } faults[] = {
        {"plot", "nobody", "nobody speaks in the plot nobody"},
        {"area", "NOBODY_knows", "can't be done"},
        {"area", "MC_-1", "can't be done"},  // as with "MC_XXX" when all ground is taken
        {"cartoon", "unheard_of", "can't be done"},
        {"guideTips", "none", "no tip none"},
    };
    Game game({.level = 12});
    int id = 90000100;  // spare steps, each of which fails but once
    for (auto [attribute, value, told] : faults) {
        CAPTURE(value);
        const std::string step = std::to_string(id += 10);
        Dictionary& record = *LocalController::shared()->getGroupByKey("guide")->getDictionary(step);
        const std::string plays = record.getString("cartoon");
        record.set("cartoon", "");
        record.set(attribute, value);
        if (std::string_view(attribute) == "guideTips") record.set("area", "MC_400000");
        Logged log(LogLevel::warn);
        guide().setGuide(step);
        game.skip(12, 0.1);
        CHECK(std::ranges::any_of(log.take(), [told](auto& line) { return line.find(told) != line.npos; }));
        guide().setGuide("");
        for (const char* given : {attribute, "area"}) record.set(given, "");
        record.set("cartoon", plays);
    }
    game.play("tap 400000000; wait 1");
    CHECK(game.find("m_btn1"));
}

TEST_CASE("the first traps are heard once") {
    Game game({.level = 12});
    leadOn(game);
    settings().setBoolForKey("key_fort_zombie", false);
    game.forgetSent();
    for (int i = 0; i < 2; ++i) guide().startFortGuide("8160310");
    game.wait(1);
    CHECK(game.sent("get.zombie").size() == 1);
    CHECK(step() == "8160310");
}

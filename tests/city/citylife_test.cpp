#include "Ext/GUI/uiHooks.h"
#include "Ext/serviceSettings.h"
#include "controller/city/cityVisit.h"
#include "controller/platform/conversionTracking.h"
#include "desktop/screen_names.h"
#include "engine/host/settings.h"
#include "records/GlobalData.h"
#include "records/city/cityPaths.h"
#include "records/hud/notices.h"
#include "records/troops/TroopState.h"
#include "scene/cropscene/CityAlarms.h"
#include "scene/cropscene/CityFolk.h"
#include "scene/cropscene/CityGuide.h"
#include "scene/cropscene/CitySky.h"
#include "scene/cropscene/CityTroops.h"
#include "scene/cropscene/FunBuild.h"
#include "scene/cropscene/ResourceShowCell.h"
#include "scene/cropscene/cityCalls.h"
#include "scene/cropscene/cityFlights.h"
#include "tests/game.h"
#include "tests/test.h"

static DozizedoScene& city() {
    REQUIRE(DozizedoScene::shown());
    return *DozizedoScene::shown();
}
static size_t count(const char* name) { return findNodes(name).size(); }

static Dictionary* dictionary(std::initializer_list<std::pair<const char*, std::string>> entries) {
    Dictionary* all = Dictionary::create();
    for (auto& [key, value] : entries) all->set(key, value);
    return all;
}

// Puts hooks back when the test ends.
template <class Hooks> struct Kept {
    Hooks& hooks;
    Hooks before = hooks;
    ~Kept() { hooks = before; }
    Hooks* operator->() { return &hooks; }
};

TEST_CASE("city: icons fly to the HUD, by the hundreds of the amount") {
    Game game;
    for (auto [amount, icons] : {std::pair(50, 2u), {450, 4u}, {5000, 10u}}) {
        city().onFlyOutPut(415000033, amount, 3);
        CHECK(count("FlyCell") == icons);
        game.wait(6);
        CHECK(count("FlyCell") == 0);
    }
    city().onFlyOutPut(415000020, 500, 3);  // no such farm
    CHECK(count("FlyCell") == 0);

    cityFlights::onFlyOutPutMouthCard(city(), city().getTopLayer(), 1200, false);
    CHECK(count("FlyCell") == 24);
    game.wait(6);

    Dictionary* kill = dictionary({{"deadPoint", "2000_2000"}, {"errorCode", "E100085"}});
    Array* extra = Array::create();
    for (const char* type : {"0", "4"}) extra->addObject(dictionary({{"type", type}, {"value", "300"}}));
    kill->setObject(extra, "extensionReward");
    postNotification("qhTDKillZombie", kill);
    CHECK(count("FlyCell") == 0);
    kill->removeObjectForKey("errorCode");
    postNotification("qhTDKillZombie", kill);
    CHECK(count("FlyCell") == 3);
}

TEST_CASE("city: the sun shines from 6 to 18, and never at night") {
    Game game;
    auto flares = [] { return city().part<CitySky>().getChildren().front()->getChildrenCount(); };
    for (int i = 0; i < 10 && !flares(); ++i) game.wait(40);  // it may rain first
    CHECK(flares() == 4);
    game.play("clock 18:00; wait 0.6");
    for (int tick = 0; tick < 200; ++tick) {
        REQUIRE(flares() == 0);
        game.wait(0.5);
    }
    CHECK(!CitySky::checkDayTime());
}

TEST_CASE("city: soldiers share the parade ground") {
    using Squares = std::vector<std::array<int, 3>>;
    auto filled = [](std::array<int, 4> free) {
        Squares all;
        for (auto& square : CityTroops::squaresOf(free))
            if (square.soldiers) all.push_back({square.kind, square.place, square.soldiers});
        return all;
    };
    CHECK(filled({0, 0, 0, 0}).empty());
    CHECK(filled({800, 0, 0, 0}) == Squares{{1, 1, 360}, {1, 2, 360}, {1, 3, 80}});
    CHECK(filled({1, 2, 3, 4}) == Squares{{2, 0, 2}, {1, 1, 1}, {3, 2, 3}, {4, 6, 4}});
    for (auto free : {std::array{INT_MAX, INT_MAX, 5, 90000}, {3000, 3000, 3000, 3000}, {0, 0, 0, 99999}}) {
        const Squares all = filled(free);
        CHECK(all.size() <= 15);
        CHECK(all.back()[1] < 15);
    }
}

TEST_CASE("city: a camp's soldiers march out in ranks of nine, and join the squares") {
    Game game({.level = 12});
    const size_t standing = count("Figure");
    CHECK(count("square") == 15);
    auto marching = [&] {
        return std::ranges::count_if(city().getBatchNode()->getChildren(),
                                     [](auto& node) { return classOf(node) == "Figure" && node->isVisible(); });
    };
    for (auto [trained, figures] : {std::pair(0, 1), {100000, 52}}) {
        cityVisit().troopCounts[buildingTypes::kInfantryBarracks] = trained;
        city().onPlayMoveTroops(423000010);
        game.wait(1.2);
        CHECK(marching() == std::min(figures, 9));
        game.wait(0.2);
        CHECK(marching() == std::min(figures, 18));
        CHECK(count("Figure") == standing + figures);
        game.wait(25);
        CHECK(count("Figure") == standing);
        CHECK(count("MainCityArmy") == 0);
    }
    CHECK(MainCityArmy::create(city(), 423000011) == nullptr);
    for (FunBuild* actor : city().actors())  // a camp may be moved to any of them
        if (const int site = actor->getSite(); citySites::isInner(site)) {
            INFO(site);
            REQUIRE(cityPath(site));
            CHECK(cityPath(site)->front().distance(actor->centre()) < 200);
        }
}

TEST_CASE("city: every cartoon of the tutorial ends with its post, and leaves the camera free") {
    Game game({.level = 5});
    Kept ui{uiHooks()};
    ui->isInTutorial = [] { return true; };
    std::vector<std::string> posts;
    Observers ears(&city());
    ears.on("guide_index_change", [&](String* step) { posts.push_back(step->str()); });
    for (const auto& cartoon : CityGuide::cartoons()) {
        INFO(cartoon.name);
        posts.clear();
        REQUIRE(city().part<CityGuide>().playCartoon(cartoon.name));
        game.wait(20);
        CHECK(std::ranges::count(posts, cartoon.name) == cartoon.posts);
        CHECK(city().isCanMove());
        CHECK(city().getPosition() == Vec2());
    }
    CHECK(troopState().getArmyInfo("107000")->free == 310);
    CHECK(!city().part<CityGuide>().playCartoon("no such one"));

    posts.clear();
    city().part<CityGuide>().playCartoon("fengshou1");
    city().onFlyOutPut(415000033, 100, -1);  // the player has done what the hand shows
    CHECK(posts == std::vector<std::string>{"fengshou1"});
    CHECK(!city().getHand()->isVisible());

    posts.clear();
    city().part<CityAlarms>().showAlarmLight();
    game.wait(3.2);
    CHECK(posts == std::vector<std::string>{"fixRadar"});
    CHECK(count("alarmLight") == 0);
}

TEST_CASE("city: the hand points at a quest that waits, ever more seldom") {
    Game game;
    CityGuide& guide = city().part<CityGuide>();
    game.play("until questHand 12");
    for (float seconds : {13, 16, 19, 20, 20}) {
        guide.updateQuestArrowTime();
        CHECK(guide.getQuestArrowTime() == seconds);
    }
    game.play("open YesNoDialog; wait 1.1");
    CHECK(!game.find("questHand"));
    game.play("key back; wait 0.5");
    setCityQuestArrowCountdown(-1000);
    game.play("until questHand 1.1");
}

TEST_CASE("city: from level 5 on, who has tapped the quest bar sees its hand no more") {
    Game game({.level = 5});
    game.play("until questHand 12");
    updateCityQuestArrow();
    postNotification(notice::questFingerWanted);  // the next quest's
    CHECK(!game.find("questHand"));
}

TEST_CASE("city: what it asks on entry, and who answers") {
    Game game;
    for (const char* request : {"al.getWelcomeInfo", "foolsday.activity.rq", "set.countryflag"})
        CHECK_MESSAGE(game.sent(request).size() == 1, request);
    CHECK(game.sent("science.data.init").empty());  // the login has brought them
    CHECK(count("nationalFlag") == 1);
    CHECK(count("recruiter") == 0);

    Dictionary* welcome = dictionary({{"showType", "2"}});
    Array* five = Array::create();
    for (const char* uid : {"a", "b", "c", "d", "e"}) five->addObject(dictionary({{"uid", uid}}));
    welcome->setObject(five, "allianceList");
    game.answer("al.getWelcomeInfo", welcome);
    game.logInAgain();
    CHECK(game.sent("set.countryflag").size() == 1);  // the server has kept it
    REQUIRE(count("recruiter") == 3);
    const Vec2 first = city().anchor("m_PatrolsAlliance")->getPosition();
    city().onMoveToPos(first.x, first.y, kMoveCentre, 0, 0.5f, true);
    game.play("tap 335,590; until CheckAllianceInfoView 1");
}

TEST_CASE("city: a link's text names no setting") {
    Game game;
    UserDefault& settings = UserDefault::getInstance();
    const std::string before = settings.getStringForKey("account_uuid");
    settings.setStringForKey("BranchLinkData", "account_uuid");
    for (int i = 0; i < 2; ++i) game.logInAgain();
    CHECK(game.sent("Branch.LinkData").size() == 1);
    CHECK(settings.getStringForKey("account_uuid") == before);
}

TEST_CASE("city: advice comes after five quiet minutes, and a touch ends it") {
    Game game({.level = 3});
    game.wait(280);
    CHECK(!game.find("NpcTalkView"));
    game.play("until NpcTalkView 60; wait 0.3");
    CHECK(!game.text("m_contentText").empty());
    game.play("tap 320,700; wait 30");
    CHECK(!game.find("NpcTalkView"));
}

TEST_CASE("city: walkers are seen on every leg, and say five lines in all") {
    Game game({.level = 3});
    Person* person = city().part<CityFolk>().addPerson({2200, 2400}, {{30, -15}, {-30, 15}}, true);
    person->onSetType(0);
    postNotification("msg_person_talk");
    std::set<std::string> lines;
    for (int i = 0; i < 60; ++i) {
        game.wait(1);
        CHECK(isOnScreen(person->getChildren().front()));
        if (Node* bubble = game.find("TalkNoticeCell")) lines.insert(textOf(bubble->findByName("m_msgLabel")));
    }
    CHECK(lines.size() == 5);
    CHECK(!game.find("TalkNoticeCell"));

    for (auto [shown, figures] : {std::pair(1, 8u), {1, 8u}, {2, 8u}, {0, 0u}}) {
        postNotification("showbadman", Integer::create(shown));
        CHECK(count("badMan") == figures);
    }
}

TEST_CASE("city: a missile that hit while he was on the map leaves its gas for his return") {
    Game game({.level = 25});
    game.play("server lord Anna 12; tap m_homeBG; until WorldMapView 8; wait 2; server missile Anna 3 53302; wait 10; tap m_homeBG; "
              "until DozizedoScene 8; wait 4");
    CHECK(findNodes("missileGas").at(0)->getChildrenCount() == 3);
}

TEST_CASE("city: the letter over the help desk is tapped where it hangs") {
    Game game({.level = 12});
    game.push("push.elva.alert", Dictionary::create());
    const Vec2 desk = city().anchor("m_questNPC")->getPosition();
    city().onMoveToPos(desk.x, desk.y, kMoveCentre, 0, 1, true);
    game.play("until m_elvaChatNode 3; tap m_elvaChatNode; wait .5");
    CHECK(!game.find("m_elvaChatNode"));
}

TEST_CASE("city: the boards' figures") {
    for (auto [amount, text] :
         {std::pair(0, "+0"), {1000, "+1,000"}, {1001, "+1.0K"}, {-1550, "-1.5K"}, {999999, "+999.9K"}, {2500000, "+2.5M"}})
        CHECK(ResourceShowCell::numberChange(amount) == text);
    for (auto [soldiers, text] : {std::pair(99999, "99,999"), {100000, "100K"}, {9999999, "9,999K"}, {12345678, "12M"}})
        CHECK(ResourceShowCell::troopsText(soldiers) == text);
    Game game;
    const Vec2 board = city().anchor("m_showResNode")->getPosition();
    city().onMoveToPos(board.x, board.y + 140, kMoveCentre, 0, 1, true);
    game.wait(0.5);
    CHECK(textOf(game.find("ResourceShowCell")->findByName("m_foodLabel")) == "+700");
    game.play("tap 320,568; until MainCityView 1");
}

TEST_CASE("city: effects that few callers ask for come and go") {
    Game game({.level = 8});
    auto nodes = [&] { return count("SelfParticle") + count("preview"); };
    city().part<CitySky>().showSnow();
    city().part<CityFolk>().addPatrols();
    CHECK(count("Person") == 14);
    const size_t before = nodes();
    city().part<CityGuide>().onAddStartFightBuild();
    CHECK(nodes() == before + 16 + 7);
    city().part<CityGuide>().onRemoveStartFightBuild();
    CHECK(nodes() == before);
    city().part<CityAlarms>().addDefenseFailEffect();
    CHECK(nodes() > before);
    cityFlights::flyOutPut(city(), 415000033, 1, 3);
    cityFlights::onAnimTDBattleReward(city().getTopLayer(), {2000, 2000}, "ui_gold.png", 7);
    game.wait(3);
    CHECK(!city().getTopLayer()->getChildByTag(101));
}

TEST_CASE("conversion reports") {
    using namespace conversionTracking;
    Game game;
    CHECK(UrlEncode("a é/~") == "a+%C3%A9%2F~");
    CHECK(signedPing(1).empty());  // no host
    GlobalData::shared()->lateGaid = "ab-1";
    for (int i = 0; i < 2; ++i) recordGaid();
    game.wait(0.2);
    REQUIRE(game.sent("bind.gaid").size() == 1);

    for (auto [name, value] : {std::pair("mobileAdHost", "ads.test"),
                               {"mobileAdApp", "7"},
                               {"mobileAdAdvertiser", "9"},
                               {"mobileAdSignKey", "sign"},
                               {"mobileAdKey", "key"}})
        service::set(name, value);
    CHECK(signedPing(1600000000) ==
          "http://ads.test/conv/app/7/conv?v=BhAQD1gdCQFLWgEbX1waD1xOW1EaWlAbXVBPD1ZAWAQbDlFBCkMaBAsPNBEQBgBEWlNJW1VJW1VJW0MKAgIXVlxPXF"
          "IdXlRMDVwYXFROUlwYUgBPXwRMDl1OClZPClYc&conv_type=MOBILEAPP_ACTIVITE&app_type=IOS&advertiser_id=9");
    service::set("mobileAdHost", "");
}

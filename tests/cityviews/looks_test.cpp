// Looks for the city, by taps: on the castle and on the map, from the store and from the wardrobe.
#include "Ext/LocalController.h"
#include "controller/cityviews/AvatarController.h"
#include "desktop/screen_names.h"
#include "records/payment/StoreState.h"
#include "scene/cropscene/DozizedoScene.h"
#include "server/items/states.h"
#include "server/world/land.h"
#include "tests/cityPlay.h"
#include "tests/mishaps.h"
#include "tests/wireData.h"
#include "view/cityviews/cityviews.h"

namespace {
constexpr int kKeep = 510901;
constexpr const char *kRing = "tap 400000000; until FunBuildBtnsView 2; wait 1",
                     *kLooks = "tap City skin; until AvatarView 3; until Iron keep 8; wait 1", *kWardrobe = "tap m_wardrobeBtn; wait .7";
const std::string kOpen = std::string(kRing) + "; " + kLooks + "; ";

std::string worn() { return tools().getMaincitySkin(); }
void wear(Game& game, int state) {
    (new SkinSeletCommand(state))->sendAndRelease();
    game.wait(.5);
}
std::string placeOf(Game& game, int place) {  // in the line of looks, for the driver
    const Vec2 cell = game.find("m_infoList")->convertToWorldSpace({80 + 160 * float(place), 110});
    return fmt::format("{:.0f},{:.0f}", cell.x, cell.y);
}
void choose(Game& game, int place) { game.play("tap " + placeOf(game, place) + "; wait .5"); }
long lit() { return std::ranges::count_if(findNodes("m_selectedBG"), isOnScreen); }
}

TEST_CASE("a look is tried on the castle and on the map, and closing gives castle and camera back") {
    Game game({.level = 12});
    const auto castle = [] { return DozizedoScene::shown()->getBuildById(buildingTypes::kHeadquarters, false)->convertToWorldSpace({}); };
    game.play(kRing);
    const Vec2 before = castle();
    game.play(std::string(kLooks));
    for (int i = 0; i < 20 && looks().store().size() < 5; ++i) game.wait(1);  // the other packs are on their way
    CHECK(looks().store().size() == 5);
    game.play("tap Winter fortress; wait .5");
    CHECK(game.find("castle skin_winter"));
    CHECK(worn().empty());

    game.play("tap m_sceneNode; wait 2");
    CHECK(game.find("VirtualWorld"));
    game.play("tap m_sceneNode; wait 2");
    CHECK_FALSE(game.find("VirtualWorld"));

    const float height = game.find("m_bgNode")->getPositionY();
    game.play("tap m_zoomNode; wait 1");
    CHECK(game.find("m_bgNode")->getPositionY() != height);
    game.play("tap m_zoomNode; wait 1");
    CHECK(game.find("m_bgNode")->getPositionY() == height);
    const Vec2 still = castle();
    game.play("drag 320,900 440,800 .4; wait 1");
    CHECK(castle().distance(still) > 30);

    game.play("key back; wait 2");
    CHECK_FALSE(game.find("castle skin_winter"));
    CHECK(castle().distance(before) < 4);
    game.play("tap m_homeBG; until WorldMapView 5; wait 2");
    CHECK_FALSE(openSkins());
}

TEST_CASE("the wardrobe: one is lit, an item makes three days four, and changing loses no time") {
    Game game({.level = 12});
    const auto days = [&] { return (server::stateEnd(game.player(), kKeep) / 1000 - game.now()) / 86400; };
    game.play(kOpen + kWardrobe);
    REQUIRE(looks().wardrobe().size() == 3);  // the plain city, the sample's look, and an item of it
    // What is left of the one in use is told by its clock.
    for (auto [place, about] : {std::pair{1, "skin_keep_about"}, {2, "skin_keep_about_1"}}) {
        choose(game, place);
        CHECK(lit() == 1);
        CHECK(game.text("m_ConstructionTips") == lang(about));
    }
    game.play("tap m_buyBtn; wait 1.5");
    CHECK((worn() == "skin_keep" && looks().wardrobe().size() == 2));
    CHECK(days() == doctest::Approx(4).epsilon(.01));
    choose(game, 0);
    game.play("tap m_buyBtn; wait 1.5");
    CHECK(worn().empty());
    choose(game, 1);
    strike(game, "item.skin.select", "tap m_buyBtn; wait .5", [&] { CHECK(worn().empty()); });
    game.play("tap m_buyBtn; wait 1.5");
    CHECK(worn() == "skin_keep");
    CHECK(days() == doctest::Approx(4).epsilon(.01));
}

TEST_CASE("a look that he has never had comes out of its item as the one that is worn") {
    constexpr int kBehindKeep = 3;
    Game game({.level = 12});
    game.play("server item 200774 1; wait .5; " + kOpen + kWardrobe + "; until Winter fortress 8; wait .5");
    choose(game, kBehindKeep);
    game.play("tap m_buyBtn; wait 1.5");
    CHECK(worn() == "skin_winter");
    CHECK(std::ranges::count_if(findNodes("m_receiveGlow"), isOnScreen) == 1);
    game.play("key back; wait 1; " + kOpen);
    CHECK(game.find("castle skin_winter"));  // the store opens with it
}

TEST_CASE("what a reply says of ends: over, for good, and more than a year ahead") {
    Game game({.level = 12});
    const auto ends = [&](double end) {
        looks().initWardrobeData(*wireData(fmt::format(R"({{"skin_array": [{{"skinId": 510901, "endTime": {:.0f}}}]}})", end)));
        const auto pieces = looks().wardrobe();
        return pieces.size() < 3 ? "over" : pieces[1].endTime < 0 ? "for good" : "timed";
    };
    const double now = game.now() * 1000;
    game.play(kOpen + "close; wait .5");  // its pack comes
    CHECK(ends(0) == std::string("over"));
    CHECK(ends(now - 5000) == std::string("over"));
    CHECK(ends(now + 9e8) == std::string("timed"));
    CHECK(ends(now + 400 * 86400e3) == std::string("for good"));
    CHECK(ends(-1) == std::string("for good"));
}

TEST_CASE("a look that ends leaves the open wardrobe and the castle") {
    Game game({.level = 12});
    game.play("server skin 510901 60; login; wait 1");
    wear(game, kKeep);
    game.play(kOpen + kWardrobe);
    CHECK((worn() == "skin_keep" && looks().wardrobe().size() == 3));
    game.skip(65);
    CHECK((worn().empty() && looks().wardrobe().size() == 2));
    CHECK_FALSE(game.find("castle skin_keep"));
}

TEST_CASE("what is refused or lost buys nothing; a look that comes in a package leads there, if there is one") {
    Game game({.level = 12});
    game.play(kOpen + "wait .1");
    strike(game, "item.buy", "tap m_buyBtn; until YesNoDialog 2; wait .5; tap m_btnOk; wait .5", [&] { CHECK(worn().empty()); });
    game.play("drag " + placeOf(game, 3) + " " + placeOf(game, 0) +
              " .3; wait 1; tap Big top; wait .5; tap m_buyBtn; until GoldExchangeMoreListView 2; wait .5");
    PopupViewController::getInstance()->getCurrentPopupView()->closeSelf();
    game.wait(1);
    storeState().goldExchangeMap.erase("9109");
    game.play("tap Big top; wait .5");
    CHECK_FALSE(game.find("m_buyBtn"));
}

TEST_CASE("other lords see what the city wears, and that it was taken off; its new flag and level too") {
    Game game({.level = 12});
    server::Player& anna = game.addLord("Anna", 12);
    const auto city = server::cityOf(game.player()).tile();
    const auto isSeen = [&] {
        const Dictionary& map = game.as(anna, "world.get", fmt::format(R"({{"x": {}, "y": {}, "serverId": 1}})", city.x, city.y));
        return map.getString("points").find("510901") != std::string::npos;
    };
    const auto news = [&] { return game.pushedTo(anna, "world.refresh").size(); };
    CHECK_FALSE(isSeen());
    size_t before = news();
    wear(game, kKeep);
    CHECK((isSeen() && news() > before));
    before = news();
    CHECK_FALSE(game.as(game.player(), "status.remove", R"({"statusId": 510901})").has("errorCode"));
    CHECK((!isSeen() && news() > before));
    for (auto [request, params] :
         {std::pair{"set.countryflag", R"({"flag": "DE"})"}, {"build.upgrade", R"({"uuid": "building10", "gold": 1})"}}) {
        before = news();
        CHECK_FALSE(game.as(game.player(), request, params).has("errorCode"));
        CHECK(news() > before);
    }
}

TEST_CASE("who sets his flag over and over can't keep others busy") {
    Game game({.level = 12});
    server::Player& anna = game.addLord("Anna", 12);
    const auto city = server::cityOf(game.player()).tile();
    game.as(anna, "world.get", fmt::format(R"({{"x": {}, "y": {}, "serverId": 1}})", city.x, city.y));
    const auto set = [&](const char* flag) {
        return game.as(game.player(), "set.countryflag", fmt::format(R"({{"flag": "{}"}})", flag)).getString("errorCode");
    };
    const auto news = [&] { return game.pushedTo(anna, "world.refresh").size(); };
    REQUIRE(set("DE") == "");
    const size_t before = news();
    for (int i = 0; i < 300; ++i) REQUIRE(set("DE") == "");
    CHECK(news() == before);
    for (int i = 0; i < 110; ++i) set(i % 2 ? "DE" : "FR");
    CHECK(news() <= before + 100);
    CHECK(set("FR") + set("DE") == "writes_too_fast");  // one of them is set
    game.skip(31);
    CHECK(set("FR") + set("DE") == "");
}

TEST_CASE("a look whose pack has another checksum isn't shown") {
    Game game({.level = 12});
    game.play(kOpen + "wait 3; close; wait .5");
    REQUIRE(looks().store().size() == 5);
    Dictionary& state = *LocalController::shared()->getObjectByKey("510902");
    const std::string checksum = state.getString("md5_inner");
    state.set("md5_inner", "of another");
    AvatarController::purgeData();
    game.play(kOpen + "wait 5");
    CHECK(looks().store().size() == 4);
    closeAllWindows();
    state.set("md5_inner", checksum);
    AvatarController::purgeData();
}

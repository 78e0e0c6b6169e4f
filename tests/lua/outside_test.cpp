// What only scripts and the phone's Java part tell the game.
#include "Ext/CCCommonUtils.h"
#include "controller/dailyrewards/SevenDayController.h"
#include "engine/base/values.h"
#include "records/equipment/notices.h"
#include "records/heroes/notices.h"
#include "records/marches/notices.h"
#include "scene/cropscene/DozizedoScene.h"
#include "scene/cropscene/FunBuild.h"
#include "tests/game.h"
#include "tests/test.h"

TEST_CASE("scripts point at a building, and hide the city") {
    Game game({.level = 6});
    const std::function<int(Node&)> greenOnes = [&](Node& node) {
        const Color3B colour = node.getColor();
        int count = colour.g > colour.r + 20 && colour.g > colour.b + 20;
        for (Node* child : node.getChildren()) count += greenOnes(*child);
        return count;
    };
    Node& buildings = *DozizedoScene::shown()->getBatchNode();
    const int before = greenOnes(buildings);
    postNotification("msg_play_build_shadow", String::create("404000007"));
    game.wait(0.4);
    CHECK(greenOnes(buildings) > before);
    postNotification("msg_stop_build_shadow", String::create("404000007"));
    CHECK(greenOnes(buildings) == before);

    for (bool shown : {false, true}) {
        postNotification("msg_visibel_dozizedo_scene", Bool::create(shown));
        CHECK(DozizedoScene::shown()->isVisible() == shown);
    }
}

TEST_CASE("scripts light the gate of the last line") {
    Game game({.level = 12});
    DozizedoScene::shown()->onMoveToSpeBuildAndPlay(9990017, false);
    game.wait(2);
    for (const char* state : {"9990017;1", "9990017;0", "9990017;1", "9990016;0"}) {
        postNotification("msg_vaz_entrance_particle", String::create(state));
        CHECK((game.find("m_powerVAZNode") == nullptr) == (std::string_view(state) == "9990017;0"));
    }
}

TEST_CASE("scripts explain the army's overview in two steps") {
    Game game({.level = 8});
    game.play("open TroopsView; wait 1");
    const auto point = [](int value) { return Integer::create(value); };
    postNotification("troops.tip.msg", Array::create({point(300), point(500), point(300)}));
    CHECK(!game.find(lang("102110")));
    postNotification("troops.tip.msg", Array::create({point(300), point(500), point(300), point(700)}));
    game.play(fmt::format("until {} 1; tap 320,300; until {} 1; tap 320,300; wait .3", lang("102110"), lang("102150")));
    CHECK(!game.find(lang("102150")));
}

TEST_CASE("scripts tell the State what the seven days' ring gave") {
    Game game({.level = 8});
    game.play("open SevenDayNewView; wait 1");
    sevenDays().lastLottery = sevenDays().prizes().at(0);
    postNotification("sevenday.send.world");
    game.wait(2);
    REQUIRE(game.sent("chat.country").size() == 1);
    CHECK(game.sent("chat.country")[0]->getString("msg").find(lang(sevenDays().lastLottery.name)) != std::string::npos);
}

TEST_CASE("the phone tells that friends were asked for help") {
    Game game({.level = 8});
    game.play("open BaoZangView.stranger; wait 1");
    postNotification("MFBAskForHelpResult");
    game.play(fmt::format("until {} 1", lang("107081")));
}

TEST_CASE("what isn't a building is none, though it has a building's place and tag") {
    Game game({.level = 12});
    DozizedoScene& city = *DozizedoScene::shown();
    for (int site = 0; site < 60; ++site) {
        Node* building = city.getBuildNodeByPos(site);
        if (!building) continue;
        Node* impostor = Node::create();
        building->setTag(777);
        building->getParent()->addChild(impostor, 0, site);
        CHECK(city.getBuildNodeByPos(site) == nullptr);
    }
    game.wait(2);
}

TEST_CASE("what scripts post may be of any kind") {
    Game game({.level = 12});
    for (const char* name : {notice::firstKill, notice::researchWanted, notice::pieceForged, notice::heroPromoted, notice::heroToAnnounce})
        for (Ref* object : std::initializer_list<Ref*>{String::create(std::string(4096, 'A')), Node::create(), nullptr})
            postNotification(name, object);
    game.play("wait 1");
}

// What a player has to be able to see and hit in the city.
#include "Ext/CCCommonUtils.h"
#include "Ext/GUI/FlyHint.h"
#include "scene/cropscene/DozizedoScene.h"
#include "scene/cropscene/FunBuild.h"
#include "tests/game.h"
#include "tests/test.h"

static Rect onScreen(const Node* node) {
    REQUIRE(node);
    const Vec2 low = node->convertToWorldSpace({}), high = node->convertToWorldSpace(Vec2(node->getContentSize()));
    return {low, Size(high.x - low.x, high.y - low.y)};
}

TEST_CASE("a site that belongs to one building names it, until the building shows there") {
    Game game;
    auto signOn = [](int site) {
        auto* name =
            dynamic_cast<Label*>(DozizedoScene::shown()->getBuildNodeByPos(site)->touchArea()->getParent()->findByName("m_siteName"));
        return name ? name->getString() : "";
    };
    const std::string barracks = CCCommonUtils::getNameById("423000");
    CHECK(signOn(10) == barracks);
    CHECK(signOn(6) == CCCommonUtils::getNameById("403000"));
    for (int shared : {12, 20}) CHECK(signOn(shared) == "");

    Node* sign = DozizedoScene::shown()->getBuildNodeByPos(10)->touchArea()->getParent()->findByName("m_siteName");
    game.play("tap site10; wait 1");
    CHECK(!sign->hasVisibleParents());
    game.play("key back; wait 1");
    CHECK(sign->hasVisibleParents());
}

TEST_CASE("the buttons of a ring fit a thumb, also when the map zooms out under it") {
    Game game({.level = 12});
    game.play("tap 400000000; wait 1");
    const Node* button = game.find("m_btn1");
    for (float zoom : {0.5f, 0.8f, 0.45f}) {
        DozizedoScene::shown()->getTouchLayer()->setScale(zoom);
        game.wait(0.1);
        CHECK(onScreen(button).size.width == doctest::Approx(80).epsilon(0.03));
    }
}

TEST_CASE("a hint leaves the builders and a window's title in sight") {
    Game game;
    auto band = [](const char* text) { return onScreen(CCCommonUtils::flyHint("", "", text)->findByName("plate")); };
    CHECK(band("In the city").getMinX() >= onScreen(game.find("BuildQueueCell")->findByName("m_touchNode")).getMaxX());
    game.play("open BuildUpgradeView; wait 1");
    const Rect hint = band("Over a window");
    CHECK(hint.getMaxY() < onScreen(game.find("m_lvLabel")).getMinY());
    CHECK(hint.getMinY() > onScreen(game.find("m_upBtn")).getMaxY());
}

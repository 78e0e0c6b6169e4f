// What the player sees between the scenes: the loading screen with its help and dialogs, and the clouds.
#include "Ext/CCCommonUtils.h"
#include "Ext/javaMethods.h"
#include "commands/net/LogoutCommand.h"
#include "controller/core/SceneController.h"
#include "desktop/screen_names.h"
#include "engine/scene/director.h"
#include "records/GlobalData.h"
#include "records/account/AccountStore.h"
#include "tests/contentServer.h"
#include "tests/game.h"
#include "tests/test.h"

namespace {
int scene() { return SceneController::getInstance()->currentSceneId; }

void setStore(const std::string& name) {
    GlobalData::shared()->publishRegion = name;
    const JavaMethod& method = java::services::getPublishRegion;
    JavaBridge::getInstance().provide(method.className, method.name, [name](auto&) -> JavaValue { return name; });
}
}

TEST_CASE("a loading screen that takes long offers help after ten seconds, and one store's has a line of advice") {
    for (const std::string store : {"common", "market_global"}) {
        INFO(store);
        Game game({.screen = "640x1494"});
        ContentServer putsPortsBack;
        setStore(store);
        for (const char* port : {"gamePort", "kcpPort", "socketPort"}) service::set(port, "1");
        LogoutCommand::reloadNow();
        game.wait(9.5);
        CHECK(rectangleOf(game.find("m_background")).size.height >= 1494);
        CHECK(bool(game.find(lang("4100009"))) == (store == "common"));
        CHECK_FALSE(game.find("m_helpBtn"));
        game.wait(1);
        CHECK(game.find("m_helpLabel"));
        game.play("tap m_helpBtn");
        CHECK(GlobalData::shared()->supportViewOpened);
        service::useServer("127.0.0.1", runningServer()->port());
        game.play("until DozizedoScene 10");
    }
}

TEST_CASE("the dialog that is the only way on outlasts a stray tap and a trip to the phone's settings") {
    Game game;
    runningServer()->interceptWeb = [](auto&) { return "HTTP/1.1 503 Busy\r\nContent-Length: 0\r\n\r\n"; };
    AccountStore::clear();
    LogoutCommand::reloadNow();
    game.play("until YesNoDialog 2; wait 1; tap 20,300; wait 1; background; wait 5; foreground; wait 1");
    REQUIRE(game.find(lang("E100048")));
    runningServer()->interceptWeb = nullptr;
    game.play("tap m_btnOk; until DozizedoScene 5");
}

TEST_CASE("who comes back from the store without the update that is needed is asked again") {
    Game game;
    ContentServer server;
    server.announce(R"({"downloadurl": "market://game", "updateType": 2})");
    LogoutCommand::reloadNow();
    game.play("until YesNoDialog 3; wait 1; tap m_btnOk; background; wait 20; foreground; wait 3");
    CHECK(game.find(lang("77779900", "GOOGLE")));
    CHECK(scene() == kLoadingScene);
    runningServer()->onAccepted = nullptr;
    GlobalData::shared()->updateType = 0;
    game.play("tap m_btnOk; until DozizedoScene 5");
}

TEST_CASE("an update that would open a file or a program of the phone counts as none") {
    Game game;
    ContentServer server;
    server.announce(R"({"downloadurl": "intent:#Intent;end", "downloadurlcdn": "file:///sdcard/game.apk", "updateType": 2})");
    LogoutCommand::reloadNow();
    game.play("until DozizedoScene 5");
    runningServer()->onAccepted = nullptr;
}

TEST_CASE("the clouds hide the whole screen when the scene behind them changes, by day and by night") {
    static constexpr SceneRow world[] = {{11, [](const SceneRequest&) -> Node* { return Layer::create(); }, true, true, nullptr}};
    features::add(world);
    const struct {
        const char *screen, *time, *cover;
    } cases[] = {{"640x852", "12:00", "sky"}, {"640x1494", "23:30", "night"}};
    for (auto& row : cases) {
        INFO(row.screen);
        Game game({.screen = row.screen});
        game.play(std::string("clock ") + row.time);
        goToWorld();
        for (int frame = 0; frame < 100 && scene() != kWorldScene; ++frame) game.wait(0.01);
        const Node* cover = Director::getInstance()->getRunningScene()->getChildByTag(3479)->findByName(row.cover);
        REQUIRE(cover);
        CHECK(cover->getOpacity() == 255);
        const Rect covered = rectangleOf(cover);
        CHECK(covered.containsPoint({0, 0}));
        CHECK(covered.containsPoint(Vec2(Director::getInstance()->getWinSize())));
        game.wait(1);
        CHECK_FALSE(game.find("SceneTransition"));
    }
}

TEST_CASE("a reload under the clouds ends in the city all the same") {
    for (double seconds : {0.2, 0.6}) {  // they close, they open
        INFO(seconds);
        Game game({.level = 25});
        SceneController::getInstance()->gotoScene(kIslandScene);
        game.wait(seconds);
        LogoutCommand::reloadNow();
        game.wait(5);
        CHECK(scene() == kCityScene);
    }
}

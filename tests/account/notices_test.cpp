// Why somebody can't play, and what he must agree to before.
#include "Ext/CCCommonUtils.h"
#include "Ext/CCSafeNotificationCenter.h"
#include "Ext/javaMethods.h"
#include "Ext/serviceSettings.h"
#include "Ext/shorthands.h"
#include "Ext/tell.h"
#include "commands/net/LogoutCommand.h"
#include "controller/net/NetController.h"
#include "desktop/screen_names.h"
#include "desktop/server_hook.h"
#include "engine/base/convert.h"
#include "records/account/AccountStore.h"
#include "records/core/EffectState.h"
#include "records/data.h"
#include "server/net/GameServer.h"
#include "tests/contentServer.h"
#include "tests/game.h"
#include "tests/test.h"

TEST_CASE("a banned player reads how long, and a new game really is one") {
    Game game({.level = 5});
    game.play("server ban forever");
    LogoutCommand::reloadNow();
    game.play("until BanPlayerPopUpView 10; wait 0.5");
    CHECK(game.text("m_reasonTime") == lang("170822") + lang("171306"));
    CHECK(game.text("m_nameLabel") == lang("170818") + "Commander1001");
    game.play("tap New game; until YesNoDialog 3; wait 0.3; tap m_btnCancel; wait 0.5");
    CHECK(AccountStore::load().uid == "1001");
    game.play("tap New game; until YesNoDialog 3; wait 0.3; tap m_btnOk; until DozizedoScene 15; wait 2");
    CHECK(data().playerInfo->uid != "1001");
}

TEST_CASE("who isn't let in reads why until he is, whatever becomes of the line") {
    Game game({.level = 5});
    game.player().state->set("_refused", "110093");
    runningServer()->dropAll();
    game.skip(60);
    CHECK(game.find(lang("110093")));
    CHECK_FALSE(game.find(lang("E100048")));
    game.player().state->set("_refused", "E004");
    game.play("tap m_btnOk; until " + lang("79001060") + " 10; wait 0.5; tap m_btnOk; wait 2");  // to the help, and back
    CHECK(game.find(lang("79001060")));
    game.player().state->removeObjectForKey("_refused");
    postNotification("msg_onRelogin");
    game.play("until DozizedoScene 60; wait 2");
    CHECK_FALSE(game.find("YesNoDialog"));

    game.player().state->set("_refused", "E004");
    tell("E100008");  // he is just reading something else
    runningServer()->dropAll();
    game.skip(20);
    CHECK(game.find(lang("79001060")));
}

TEST_CASE("a server in maintenance says so, and a merger is counted down") {
    Game game({.level = 5});
    game.play("server merge-notice; wait 0.2");
    CHECK(game.text("m_contentText") == "59");
    game.play("background; wait .1");
    game.jump(30);
    game.play("foreground; wait 1");
    CHECK(toInt(game.text("m_contentText")) < 29);
    game.play("server maintenance The wall|Back soon");
    for (const char* port : {"gamePort", "kcpPort", "socketPort"}) service::set(port, "1");
    AccountStore::save({.uid = "1001", .uuid = AccountStore::load().uuid, .serverId = "1", .ip = "127.0.0.1", .zone = "MUV1", .port = 1});
    net().setServer(AccountStore::load());
    runningServer()->dropAll();
    game.play("until AnnouncementView 10; background; wait 5; foreground; wait 1");
    game.skip(30);
    CHECK(game.text("m_titleLabel") == "The wall");
    CHECK_FALSE(game.find("YesNoDialog"));
    LogoutCommand::reloadNow();
    game.play("wait 1; until AnnouncementView 60; wait 0.3");
    CHECK(game.text("m_titleLabel") == "The wall");
    CHECK(game.text("m_msgLabel") == "Back soon");
    game.skip(30);
    CHECK_FALSE(game.find("YesNoDialog"));  // no vague word over it
    service::useServer("127.0.0.1", runningServer()->port());
    AccountStore::clear();
    game.play("close");
    postNotification("msg_onRelogin");
    game.play("until DozizedoScene 60");
}

TEST_CASE("one store's players agree to two texts before the login, once") {
    Game game;
    const JavaMethod& method = java::services::getPublishRegion;
    JavaBridge::getInstance().provide(method.className, method.name, [](auto&) -> JavaValue { return std::string("onestore"); });
    settings().setStringForKey("service_terms_check", "");
    LogoutCommand::reloadNow();
    game.play("until KoreaPermitPopUPView 10; wait 1; tap m_btn1; wait 1");
    CHECK(game.find("KoreaPermitPopUPView"));
    game.play("tap m_btn2; until DozizedoScene 10; wait 1");
    LogoutCommand::reloadNow();
    game.play("until DozizedoScene 10");
    CHECK(settings().getStringForKey("service_terms_check") == "ok");
    JavaBridge::getInstance().provide(method.className, method.name, [](auto&) -> JavaValue { return std::string("market_global"); });
}

TEST_CASE("the code of a returning player opens his window, whose end brings the icon; testers' answers are kept") {
    Game game({.level = 5});
    game.play(
        "open CDkeyPopUpView; wait 0.3; tap m_editBox; type COMEBACK\\n; tap m_btnOk; until VeteranPlayerImportPopUp 3; wait 0.5; tap m_closeBtn; wait 4");
    CHECK_FALSE(findNodes("VeteranPlayerImportIcon").empty());  // in the list, perhaps scrolled out
    game.play("server state 503219 1; wait 3");
    CHECK(findNodes("VeteranPlayerImportIcon").empty());
    game.play("server state 503219 900; wait .5; open BackpackView; wait .5; key back; wait .5");
    CHECK_FALSE(findNodes("VeteranPlayerImportIcon").empty());
    game.loseAnswer("suggestion.make");
    game.play("server feedback 24; open TestFeedBackView; wait 1");
    game.reconnect();
    game.play("wait 1; tap m_nameEdit; type Ann\\n");
    for (int question : {1, 2})
        game.play(
            fmt::format("tap question:{}; until TestEditView 3; wait 0.3; tap m_answer; type yes{}; tap OK; wait 0.6", question, question));
    game.play("tap OK; wait 1");
    const std::string kept = game.play("server suggestions");
    CHECK(kept.find("answer 1: yes1") != std::string::npos);
    CHECK(kept.find("answer 2: yes2") != std::string::npos);
}

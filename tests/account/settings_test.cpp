#include "Ext/CCCommonUtils.h"
#include "Ext/CCLoadSprite.h"
#include "Ext/GUI/CCLabelVQ.h"
#include "Ext/GUI/PopupViewController.h"
#include "Ext/LocalTextController.h"
#include "Ext/shorthands.h"
#include "controller/net/NetController.h"
#include "records/account/AccountState.h"
#include "records/account/AccountStore.h"
#include "records/account/countries.h"
#include "records/data.h"
#include "tests/game.h"
#include "tests/mishaps.h"
#include "tests/test.h"

static void openSetting(Game& game, int entry) {
    game.play(fmt::format("tap m_settingsBtn; until SettingPopUpView 3; wait 0.6; tap setting:{}; wait 0.8", entry));
}

TEST_CASE("the settings count the time; music and a notice that are switched off stay off") {
    Game game({.level = 5});
    game.play("tap m_settingsBtn; until SettingPopUpView 3; wait 0.6");
    const std::string time = game.text("m_timeText");
    game.wait(2);
    CHECK(game.text("m_timeText") != time);
    game.play("close; wait 0.3");

    openSetting(game, 4);
    game.play("tap switch#2; wait 0.5");  // the first row's second
    CHECK_FALSE(settings().getBoolForKey("isBGMusicOn", true));
    CHECK(game.find(lang("101345")));
    game.play("close; wait 0.3");
    openSetting(game, 3);
    game.loseAnswer("parse.push.set");
    game.play("tap switch; wait 0.5");
    game.reconnect();
    CHECK((accountState().pushSettingList[0]->status == 0 && game.find("m_soundOffSpr")));
    game.logInAgain();
    CHECK(accountState().pushSettingList[0]->status == 0);
    CHECK_FALSE(settings().getBoolForKey("isBGMusicOn", true));
    settings().setBoolForKey("isBGMusicOn", true);
}

TEST_CASE("another language reloads the same city, and a flag is picked from all of them") {
    Game game({.level = 5});
    openSetting(game, 1);
    game.play("tap translate:en; wait 0.1; tap switch; wait 0.2");
    CHECK(settings().getStringForKey("LanguageTranslation.set.en") == "1");
    game.play("tap switch; tap choice:zh_CN; until YesNoDialog 3; wait 0.3; tap m_btnOk; wait 1; until DozizedoScene 10; wait 2");
    CHECK(LocalTextController::shared()->getLanguageFileName() == "zh_CN");
    CHECK(lang("101218") == "设置");
    CHECK_FALSE(CCLabelVQ::getEnableBmFont());  // those letters hold no Chinese
    CHECK(data().playerInfo->uid == "1001");
    game.play("language en");

    openSetting(game, 17);
    for (const std::string& code : CCCommonUtils::splitString(kCountryCodes, ",")) {
        INFO(code);
        CHECK(CCLoadSprite::getSF(code + ".png"));
    }
    for (int i = 0; i < 20 && !game.find("choice:SCO"); ++i) game.play("drag 320,250 320,800 0.4; wait 0.8");
    game.play("drag 320,400 320,520 0.3; wait 0.8; tap choice:SCO; until YesNoDialog 3; wait 0.3");
    game.loseAnswer("set.countryflag");
    game.play("tap m_btnOk; wait 1");
    game.reconnect();
    game.play("wait 1");
    CHECK(!popups().getCurrentPopupView());  // as after the answer
    CHECK(game.player().section("user").getString("countryflag") == "SCO");
    CHECK(data().playerInfo->countryFlag == "SCO");
    CHECK(game.as(game.player(), "set.countryflag", R"({"flag": "Atlantis"})").has("errorCode"));
}

TEST_CASE("a game master's suggestion is kept, and his tools open no other lord's game") {
    Game game({.level = 5, .prepare = [](server::Player& player) { player.section("user").set("gmFlag", staff::kGameMaster); }});
    server::Player& anna = game.addLord("Anna", 6);
    openSetting(game, 11);
    game.play("tap m_editText; type More r; background; wait 5; foreground; wait 3; open SuggestionView; wait 1");
    game.play("tap m_editText; type ain; tap Send; wait 0.5");
    CHECK(game.play("server suggestions").find("More rain") != std::string::npos);

    // State 2 begins with a new game there; the first one is found again by the device.
    game.play("close; open LoginServiceView; wait 1; tap server:MUV2; until YesNoDialog 3; close; login");
    const std::string abroad = data().playerInfo->uid;
    CHECK(abroad != "1001");
    CHECK(data().playerInfo->serverId == 2);
    game.play("open LoginServiceView; wait 1; tap server:MUV1; until YesNoDialog 3; close; login");
    CHECK(data().playerInfo->uid == "1001");

    // A visit to State 2 takes nothing from the game that he has there.
    game.play("server visit 2 on; server item 200002 1");
    REQUIRE(!game.as(game.player(), "cross.world.mv", R"({"type": 1, "serverId": 2, "itemUUid": "item200002"})").has("errorCode"));
    game.logInAgain();
    game.play("open LoginServiceView; wait 1; tap server:MUV2; until YesNoDialog 3; close; login");
    CHECK(data().playerInfo->uid == abroad);
    game.play("server visit 2 off; open LoginServiceView; wait 1; tap server:MUV1; until YesNoDialog 3; close; login");
    REQUIRE(data().playerInfo->uid == "1001");

    // Nor does moving there for good: both are listed.
    game.play("server item 200002 1");
    REQUIRE(!game.as(game.player(), "cross.world.mv", R"({"type": 0, "serverId": 2, "itemUUid": "item200002"})").has("errorCode"));
    game.logInAgain();
    for (const auto& [row, uid] : {std::pair<std::string, std::string>{"server:MUV2#3", abroad}, {"server:MUV2#2", "1001"}}) {
        INFO(row);
        game.play("open LoginServiceView; wait 1; tap " + row + "; until YesNoDialog 3; close; login");
        CHECK(data().playerInfo->uid == uid);
    }

    game.play("open ChangeServeView; wait 1; tap Ferrowmark; tap m_uidEdit; type " + anna.uid +
              "\\n; tap m_changeBtn; wait 1; until DozizedoScene 20; wait 2");
    CHECK(data().playerInfo->uid != anna.uid);
}

TEST_CASE("the relay is switched on and off again, and clearing data keeps a purchase that is under way") {
    Game game({.level = 5});
    for (const bool relay : {true, false}) {
        data().functionOn3K7 = true;  // the server's switch
        openSetting(game, 16);
        game.play(fmt::format("tap choice:{}; until YesNoDialog 3; wait 0.3; tap m_btnOk; wait 1; until DozizedoScene 10; wait 2",
                              relay ? "relay" : "direct"));
        CHECK(data().agent == relay);
    }
    settings().setStringForKey("MUVPurchaseInfoList", "order-7");
    for (const bool isLineUp : {true, false}) {
        INFO("line up: ", isLineUp);
        openSetting(game, 4);
        for (int i = 0; i < 6 && !game.find("row:12"); ++i) game.play("drag 320,250 320,700 0.4; wait 0.8");
        game.play("drag 320,250 320,600 0.4; wait 0.8; tap m_dbCleanBtn; until YesNoDialog 3; wait 0.3");
        if (!isLineUp) NetController::shared()->disconnect();
        game.play("tap m_btnOk; wait 1; until DozizedoScene 10; wait 2");
        CHECK(settings().getStringForKey("MUVPurchaseInfoList") == "order-7");
        CHECK(data().playerInfo->uid == "1001");  // the device tells who plays here
    }
    settings().setStringForKey("MUVPurchaseInfoList", "");
}

TEST_CASE("a setting that the server refuses goes back to what it was") {
    replayWithMishaps({.level = 5}, "open PushSettingView; wait 0.6; tap switch; wait 1", [](Game&, const Mishap& mishap) {
        CHECK((mishap.isLost || mishap.wasTold));
        CHECK(accountState().pushSettingList[0]->status == 1);
    });
}

// Into an alliance and out again, by taps.
#include "alliancegame.h"
#include "desktop/screen_names.h"
#include "desktop/server_hook.h"
#include "records/mail/MailState.h"
#include "server/mail/mail.h"
#include "server/net/GameServer.h"

constexpr const char* kToLobby = "tap m_allianceKuang; until QJAlertAddAllianceView; wait 1; tap m_close; wait 1";

static bool isMarked(const char* channel) { return findNodes(channel).at(0)->isVisible(); }  // on the chat line

static void search(Game& game, const std::string& key) {
    retype(game, "m_searchBox", key);
    game.play("tap m_btnSearch; wait 1");
}

TEST_CASE("alliance: one tap on a suggestion joins and pays, once") {
    Game game(kOutsider);
    const int before = gold();
    game.play("until recruiter 5; tap m_allianceKuang; until QJAlertAddAllianceView; wait 1; tap m_btnJoin; until YesNoDialog; wait 1");
    CHECK(game.find(lang("115024", ownAlliance().name)));
    CHECK((!game.find("QJAlertAddAllianceView") && !game.find("JoinAllianceView")));
    game.play("tap m_btnOk; until AllianceInfoView; wait 1; close; wait 1");
    CHECK(gold() == before + 200);
    CHECK(me().sanBuQuStage == 2);
    CHECK((!game.find("recruiter") && isMarked("m_chatunion") && game.find("m_alliance")));
    game.play("until m_joinBtn 10");

    game.logInAgain();
    CHECK((me().isInAlliance() && ownAlliance().rank == 1 && me().sanBuQuStage == 2));
    game.play(std::string(kToManagement) + "; tap entry:115039; wait 1; tap m_btnOk; wait 1");
    CHECK((!me().isInAlliance() && !game.find("AllianceFunView") && isMarked("m_chatworld") && alliances().events.empty()));
    game.loseAnswer("al.apply");
    game.play("until recruiter 3; open AlertAddAllianceView; wait 1; tap m_btnJoin; wait 1");
    game.reconnect();
    game.play("until AllianceInfoView");
    CHECK(gold() == before + 200);
}

TEST_CASE("alliance: the lobby pages by ten, and searches") {
    Game game(kOutsider);
    game.play(std::string("server alliance found 15; ") + kToLobby);
    std::vector<size_t> loaded;
    for (int pull = 0; pull < 12; ++pull) {
        if (loaded.empty() || loaded.back() != alliances().searchedAlliances.size()) loaded.push_back(alliances().searchedAlliances.size());
        game.play("drag 320,200 320,900 .5; wait 2");
    }
    CHECK(loaded == std::vector<size_t>{10, 20, 23});
    CHECK(game.sent("al.search").size() == 3);
    search(game, "hdl");
    CHECK((game.find("alliance:HDL") && !game.find("alliance:BAS")));
    search(game, "zzzz");
    CHECK(game.find(lang("115204")));
}

TEST_CASE("alliance: applying, withdrawing, and being taken in") {
    Game game(kOutsider);
    game.play(kToLobby);
    for (auto [tag, button, why] : {std::tuple{"BAS", "m_joinAlliance", "alliance_full"}, {"OWL", "m_applyBtn", "170396"}}) {
        game.play(fmt::format("tap alliance:{}; wait 1; tap {}; wait 1", tag, button));
        CHECK(game.find(lang(why)));
        game.play("tap m_btnOk; wait 1");
        CHECK(isEnabled(game, button));
        game.play("key back; wait 1");
    }
    search(game, "irw");
    game.play("tap alliance:IRW; wait 1");
    game.tapTwice("m_applyBtn", 4);  // whoever taps on withdraws nothing
    game.play("wait 1; key back; wait 1");
    CHECK(game.find(lang("115056")));
    CHECK((game.find("alliance:BAS") && dynamic_cast<EditBox*>(game.find("m_searchBox"))->getText().empty()));  // all, and nothing sought
    game.loseAnswer("al.cancelapply");
    game.play("tap alliance:IRW; wait 1; tap m_rovkeBtn; wait 1");
    game.reconnect();
    game.play("wait 30; tap m_applyBtn");
    game.skip(55);
    CHECK_FALSE(me().isInAlliance());
    game.play("until YesNoDialog 10; wait 1; tap 320,60; wait 1");
    CHECK((ownAlliance().abbr == "IRW" && game.find("CheckAllianceInfoView")));
    game.play("key back; wait 1");
    CHECK(!game.find("JoinAllianceView"));
}

TEST_CASE("alliance: who is refused may apply again, and reads of it, also that an alliance is no more") {
    Game game(kOutsider);
    server::Player& ann = game.addLord("Ann");
    server::foundAlliance(ann, "Night Owls", "NOW");
    game.as(ann, "al.attr", R"({"recruit": 0})");
    game.play(kToLobby);
    search(game, "now");
    game.play("tap alliance:NOW; wait 1");
    game.loseAnswer("al.apply");  // he applies once more
    game.play("tap m_applyBtn");
    game.skip(kTimeOut);
    const auto lastLetter = [&] { return server::mailsOf(game.player().uid).back()->title; };
    for (const bool isRefused : {true, false}) {
        CAPTURE(isRefused);
        game.play("tap m_applyBtn; wait 1");
        CHECK((game.find("m_rovkeBtn") && !game.find("m_applyBtn")));
        if (isRefused) game.as(ann, "al.refuseapply", fmt::format(R"({{"playerId": "{}"}})", game.player().uid));
        else game.as(ann, "al.dismiss");
        game.wait(1);
        CHECK((!game.find("m_rovkeBtn") && game.find("m_applyBtn")));
        CHECK(lastLetter() == (isRefused ? "114128" : "114116"));
    }
    game.play("key back; wait 1");
    CHECK(!game.find(lang("115056")));

    server::Player& ben = game.addLord("Ben");
    server::foundAlliance(ben, "Band", "BND");
    game.as(ben, "al.attr", R"({"recruit": 0})");
    search(game, "bnd");
    game.play("tap alliance:BND; wait 1; tap m_applyBtn; wait 1");
    game.reconnect([&] { game.as(ben, "al.refuseapply", fmt::format(R"({{"playerId": "{}"}})", game.player().uid)); });
    game.play("tap m_rovkeBtn; wait 1");
    CHECK((!game.find("m_rovkeBtn") && game.find("m_applyBtn")));
}

TEST_CASE("alliance: whoever lacks the month card that an alliance wants reads so, and may apply") {
    Game game(kOutsider);
    server::Player& ann = game.addLord("Ann");
    server::foundAlliance(ann, "Night Owls", "NOW");
    game.as(ann, "al.attr", R"({"monthlyCardRestriction": 1})");
    game.play(kToLobby);
    search(game, "now");
    game.play("tap alliance:NOW; wait 1");
    CHECK(game.text("m_recuritTxt") == lang("170385") + "\n" + lang("100941"));
    game.play("tap m_applyBtn; wait 1; find m_rovkeBtn");
}

TEST_CASE("alliance: a window that sends outsiders to the lobby fills when the player is taken in") {
    Game game(kOutsider);
    for (const char* window : {"AllianceHelpView", "AllianceInfoMembersView.none", "AllianceMarketView", "AllianceWarView.none"}) {
        CAPTURE(window);
        game.play(fmt::format("open {}; wait 1", window));
        CHECK(game.find("m_noAllianeNode"));
        game.play("server alliance join IRW; wait 1; tap 320,60; wait 1");
        CHECK(!game.find("m_noAllianeNode"));
        game.play("close; server alliance expel; wait 1; tap m_btnOk; wait 1");
    }
}

TEST_CASE("alliance: founding checks the name, and keeps the introduction when the gold is short") {
    Game game({.level = 5, .prepare = [](server::Player& player) { player.section("user").set("gold", 150); }});
    server::foundAlliance(game.addLord("Ben"), "Night Owls", "OWL");
    game.play(std::string(kToLobby) + "; tap m_btnAlliance; wait 1");
    for (auto [name, key] :
         {std::pair{"ab", "103931"}, {"a!c", "103930"}, {"night owls", "103932"}, {"abc", "115010"}, {"ab", "103931"}, {"abc", "115010"}}) {
        CAPTURE(name);
        retype(game, "m_nameBox", name);
        CHECK(game.text("m_step1ContentLabel") == lang(key));
        CHECK(isEnabled(game, "m_btnCreate") == (name == std::string("abc")));
    }
    game.refuse("al.name");
    retype(game, "m_nameBox", "xyz");
    CHECK_FALSE(isEnabled(game, "m_btnCreate"));

    retype(game, "m_introBox", "We howl");
    retype(game, "m_nameBox", "Wolves");
    game.play("tap m_btnCreate; until YesNoDialog; wait 1; key back; wait 1");
    CHECK_FALSE(me().isInAlliance());
    game.player().section("user").set("gold", 250);
    retype(game, "m_nameBox", "Wolves");
    game.play("tap m_btnCreate; until AllianceInfoView; wait 1");
    CHECK((gold() == 50 && ownAlliance().intro == "We howl" && ownAlliance().rank == 5));

    game.play("tap m_managerSpr; wait 1; tap entry:115037; wait 1; tap m_btnOk; wait 1");
    CHECK((!me().isInAlliance() && !server::allianceOf(game.player())));
}

TEST_CASE("alliance: an invitation is accepted from the HUD's banner") {
    Game game(kOutsider);
    game.play("server alliance invite OWL; until m_joinBtn 40; wait 1; tap m_joinBtn; until AllianceInfoView");
    CHECK(ownAlliance().abbr == "OWL");
    CHECK(mailState().mailMap.at(game.sent("al.acceptinvite").at(0)->getString("mailId"))->deal == 1);
}

TEST_CASE("alliance: being expelled or dissolved with any window open") {
    Game game({.level = 12, .prepare = [](server::Player& player) { player.section("user").set("gold", 0); }, .neighbours = true});
    game.play("server alliance rank 4");
    for (const char* window : {"AllianceInfoView",
                               "AllianceInfoMembersView",
                               "AllianceManagerFunView",
                               "AllianceFunView",
                               "AllianceCheckView",
                               "AllianceCommentView",
                               "AllianceEditAnnounceView",
                               "UpdateAllianceInfoView.recruitment"}) {
        CAPTURE(window);
        const bool isLast = window == std::string("UpdateAllianceInfoView.recruitment");
        game.play(fmt::format("open {}; wait 1; server alliance {}; wait 1", window, isLast ? "dissolve" : "expel"));
        CHECK(game.find(lang(isLast ? "115097" : "115098")));
        game.play("tap m_btnOk; wait 1");
        CHECK((PopupViewController::getInstance()->getCurrViewCount() == 0 && alliances().events.empty() && game.find("m_alliance1")));
        if (!isLast) game.play("server alliance join IRW; server alliance rank 4; wait 1; close");
    }
}

TEST_CASE("alliance: who is expelled while his line is down is told once it is up again") {
    Game game({.level = 12, .neighbours = true});
    game.play("server alliance rank 4; open AllianceInfoView; wait 1");
    runningServer()->dropAll();
    runningServer()->realm().order(game.player(), {"alliance", "expel"}, game.now());
    game.play("until YesNoDialog 20; wait 1");
    CHECK(game.find(lang("115098")));
    CHECK(!me().isInAlliance());
}

TEST_CASE("alliance: who is expelled while he looks at another app is told at his return, and only once") {
    for (const int seconds : {5, 90}) {
        CAPTURE(seconds);
        Game game({.level = 12, .neighbours = true});
        game.play(fmt::format("server alliance rank 4; wait 1; background; wait {}; server alliance expel; wait 1; foreground", seconds));
        game.play("until YesNoDialog 20; wait 1");
        CHECK(game.find(lang("115098")));
        game.play("tap m_btnOk; wait 1; background; wait 5; foreground; wait 3");
        CHECK(!game.find("YesNoDialog"));
    }
}

TEST_CASE("alliance: who is expelled between two scenes is told in the next one") {
    Game game({.level = 12, .neighbours = true});
    game.play("server alliance rank 4; wait 1; tap m_homeBG; wait .3; server alliance expel; until WorldMapView 8; until YesNoDialog 3");
}

TEST_CASE("alliance: who was expelled and accepted elsewhere while he was away is told so at his return") {
    Game game({.level = 12, .neighbours = true});
    server::Player& ann = game.addLord("Ann");
    const server::Id owls = server::foundAlliance(ann, "Night Owls", "NOW");
    game.play("server alliance rank 4; wait 1");
    runningServer()->dropAll();
    runningServer()->realm().order(game.player(), {"alliance", "expel"}, game.now());
    game.as(game.player(), "al.apply", fmt::format(R"({{"allianceId": "{}", "applyType": 1}})", owls));
    game.as(ann, "al.acceptapply", fmt::format(R"({{"playerId": "{}"}})", game.player().uid));
    game.play("until YesNoDialog 20; wait 1");
    CHECK(game.find(lang("115024", "Night Owls")));
    CHECK(me().getAllianceId() == owls);
}

TEST_CASE("alliance: no mishap on the way in leaves a button off") {
    const Game::Start start{.level = 5, .prepare = [](server::Player& player) { player.section("user").set("isfirstJoin", 0); }};
    const auto story = [&](Game& game) {
        server::foundAlliance(game.addLord("Ben"), "Night Owls", "OWL");
        game.play("tap m_allianceKuang; wait 1; tap alliance:OWL; wait 1; tap m_joinAlliance; wait 1");
    };
    replayWithMishaps(start, story, [&](Game& game, const Mishap& mishap) {
        if (mishap.request != "al.apply") return;
        CHECK((mishap.wasTold || mishap.isLost));
        CHECK((saidIn(game).empty() && !me().isInAlliance()));
        game.play("tap m_joinAlliance; until AllianceInfoView 2");
        CHECK(saidIn(game) == Texts{lang("115188")});
    });
}

TEST_CASE("alliance: who is expelled while he looks at another app, and joins another one elsewhere, is in that at his return") {
    Game game(kOutsider);
    server::Player &ben = game.addLord("Ben", 12), &own = game.player();
    const server::Id wolves = foundWolves(ben);
    server::joinAlliance(own, wolves);
    game.logInAgain();
    REQUIRE(ownAlliance().uid == wolves);
    game.play("background; wait 5");
    game.as(ben, "al.kick", fmt::format(R"({{"playerId": "{}"}})", own.uid));
    game.wait(60);
    game.as(own, "al.apply", R"({"applyType": 0})");
    REQUIRE(server::allianceIdOf(own) != "");
    game.jump(3 * 3600);
    game.play("foreground; wait 8");
    CHECK(me().getAllianceId() == server::allianceIdOf(own));
    CHECK_FALSE(game.find("YesNoDialog"));
}

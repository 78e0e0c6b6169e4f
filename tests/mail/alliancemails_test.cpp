// An alliance's mails, between two players.
#include "commands/alliance/AllianceCommands.h"
#include "controller/world/WorldMap.h"
#include "mailPlay.h"
#include "records/alliance/AllianceInfo.h"
#include "server/alliance/alliance.h"
#include "server/alliance/allianceStore.h"
#include "tests/mishaps.h"

static std::string found(Game& game, const server::Player& leader, const server::Player* member = nullptr) {
    std::string uid;
    onServer(game, [&](server::Player&) {
        uid = server::foundAlliance(server::lord(leader.uid), "Ravens", "RVN");
        if (member) server::joinAlliance(server::lord(member->uid), uid);
    });
    game.logInAgain();
    return uid;
}

static void openNewest(Game& game, int type) {
    game.play("close; wait 1");
    REQUIRE_FALSE(heldOf(type).empty());
    openMail(game, heldOf(type)[0]->uid);
}

static void acceptInvitation(Game& game) {
    server::Player& ben = game.addLord("Ben");
    found(game, ben);
    game.as(ben, "al.invite", R"({"playerId": ")" + game.player().uid + "\"}");
    game.play("wait 0.5; tap m_mailBG; wait 1; tap " + lang("103738") + "; wait 1; tap m_joinAllianceBtn; wait 1");
}

TEST_CASE("a lord is invited, hears from the leader, is asked to move and is thrown out") {
    Game game;
    acceptInvitation(game);
    REQUIRE(data().playerInfo->isInAlliance());
    openNewest(game, mailType::invitation);
    CHECK_FALSE(game.find("m_joinAllianceBtn"));

    const std::string alliance = data().playerInfo->getAllianceId(), own = game.player().uid;
    server::Player& ben = server::lord(server::findAlliance(alliance)->leader());
    game.as(ben, "mail.send", fmt::format(R"({{"allianceId": "{}", "contents": "To the wall"}})", alliance));
    openNewest(game, mailType::allianceLine);
    CHECK(game.text("m_contentText").ends_with("To the wall"));

    game.as(ben, "al.invite.move", fmt::format(R"({{"allianceId": "{}", "targetUid": "{}"}})", alliance, own));
    openNewest(game, mailType::moveInvitation);
    game.play("tap m_acceptBtn; wait 4");
    CHECK(WorldMap::shown());
    const int home = data().cityPoint;
    game.play("server item 200002 1; wait 0.5; tap m_moveBtn; wait 0.5; tap m_btnOk; wait 2");
    CHECK(data().cityPoint != home);
    CHECK(data().cityPoint == heldOf(mailType::moveInvitation)[0]->targetPoint);
    for (int login = 0; login < 2; ++login) {
        if (login) game.logInAgain();
        openNewest(game, mailType::moveInvitation);
        CHECK((game.find("m_placeText") && !game.find("m_acceptBtn")));
    }

    game.as(ben, "al.kick", R"({"playerId": ")" + own + "\"}");
    openNewest(game, mailType::kickOut);
    CHECK(game.text("m_alliancenameText") == "Ravens");
    CHECK(game.text("m_allianceLeaderText") == "Ben");
    for (auto [type, window] : {std::pair{mailType::kickOut, "JoinAllianceView"}, {mailType::invitation, "CheckAllianceInfoView"}}) {
        openNewest(game, type);
        game.play("tap m_alliancenameText; wait 1");
        CHECK(shownWindow() == window);
    }
}

TEST_CASE("an invitation stays open when the answer fails") {
    replayWithMishaps({}, acceptInvitation, [](Game& game, const Mishap& mishap) {
        if (mishap.request != "al.acceptinvite") return;
        game.play("tap m_joinAllianceBtn; wait 1");
        CHECK(data().playerInfo->isInAlliance());
    });
}

TEST_CASE("an invitation that is declined stays open until the leader has heard of it") {
    Game game;
    server::Player& ben = game.addLord("Ben");
    found(game, ben);
    game.as(ben, "al.invite", R"({"playerId": ")" + game.player().uid + "\"}");
    game.wait(.5);
    openNewest(game, mailType::invitation);
    const auto isAnswered = [] { return heldOf(mailType::invitation)[0]->deal != 0; };
    strike(game, "al.refuseinvite", "tap m_refuseAllianceBtn; wait 1", [&] { CHECK(!isAnswered()); });
    loseAnswer(game, "al.refuseinvite", [&] { game.play("tap m_refuseAllianceBtn; wait 1"); });
    CHECK(isAnswered());
}

TEST_CASE("an application that is withdrawn, or accepted elsewhere, has no answer any more") {
    Game game;
    server::Player& ben = game.addLord("Ben");
    const std::string alliance = "{\"applyType\": 1, \"allianceId\": \"" + found(game, game.player()) + "\"}";
    game.as(ben, "al.apply", alliance);
    game.wait(.5);
    openNewest(game, mailType::application);
    CHECK(game.find("m_joinAllianceBtn"));
    game.as(ben, "al.cancelapply", alliance);
    game.wait(.5);
    CHECK_FALSE(game.find("m_joinAllianceBtn"));
    game.as(ben, "al.apply", alliance);
    game.wait(.5);
    CHECK(heldOf(mailType::application).size() == 1);
    openNewest(game, mailType::application);
    CHECK(game.find("m_joinAllianceBtn"));
    (new AcceptAllianceApplyCommand(ben.uid))->sendAndRelease();  // from the list of members
    game.wait(.5);
    openNewest(game, mailType::application);
    CHECK_FALSE(game.find("m_joinAllianceBtn"));
}

TEST_CASE("the leader accepts an application from the second page, refuses a post and writes to all") {
    Game game;
    server::Player &ben = game.addLord("Ben"), &cleo = game.addLord("Cleo");
    const std::string alliance = found(game, game.player(), &cleo);
    onServer(game, [&](server::Player&) { server::alliances::fileApplication(server::lord(ben.uid), *server::findAlliance(alliance)); });
    game.play("wait 2; server mail 2 22; login");
    REQUIRE(heldOf(mailType::application).empty());
    game.play("tap m_mailBG; wait 1");
    for (int i = 0; i < 6 && !game.find("Ben"); ++i) game.play("drag 320,150 320,950 0.4; wait 1.5");
    game.play("tap Ben; wait 1");
    strike(game, "al.acceptapply", "tap m_joinAllianceBtn; wait .5", [&] { CHECK_FALSE(server::allianceOf(ben)); });
    game.play("tap m_joinAllianceBtn; wait 1.5");
    CHECK(server::allianceOf(ben));
    CHECK(shownWindow() == "MailPopUpView");

    onServer(game, [&](server::Player&) { server::alliances::applyForPost(server::lord(cleo.uid), 2); });
    openNewest(game, mailType::officerApplication);
    game.play("tap m_refBtn; wait 1");
    CHECK(server::findMail(game.player().uid, heldOf(mailType::officerApplication)[0]->uid)->deal == 1);
    CHECK(server::findAlliance(alliance)->member(cleo.uid)->post == 0);
    openNewest(game, mailType::officerApplication);
    CHECK_FALSE(game.find("m_refBtn"));

    game.play("close; wait 1; tap m_allianceKuang; until AllianceInfoView 5; wait 1; tap m_mailSpr; until MailDialogView 5; wait 1");
    game.play("tap m_input; type Dusk; key back; wait 0.5; tap m_sendBtn; wait 1");
    for (server::Player* member : {&ben, &cleo})
        CHECK(game.pushedTo(*member, "push.mail").back()->getInt("type") == mailType::allianceLine);
    CHECK(linesOf(*mails().findConversation(game.player().uid, false)) == Texts{"Dusk"});

    CHECK(game.as(ben, "mail.send", R"({"type": 31})").has("errorCode"));
    CHECK_FALSE(game.as(game.player(), "mail.send", R"({"type": 31})").has("errorCode"));
    CHECK(game.as(game.player(), "mail.send", R"({"type": 31})").getString("errorCode") == "2210010");
    CHECK(game.pushedTo(ben, "push.mail").back()->getString("title") == "77000015");
}

// The remaining requests of an alliance's life, each refused once and lost once.
#include "Ext/GUI/InputFieldMultiLine.h"
#include "Ext/shorthands.h"
#include "alliancegame.h"

static void checkSameAlliance(Game& game, const Mishap&) {
    const server::Alliance* alliance = server::allianceOf(game.player());
    REQUIRE(me().isInAlliance() == bool(alliance));
    if (!alliance) return;
    CHECK(ownAlliance().rank == server::allianceRankOf(game.player()));
    CHECK(ownAlliance().curMember == int(alliance->members.size()));
    CHECK(ownAlliance().getApplyCount() == int(alliance->applicants.size()));
}

TEST_CASE("alliance mishaps: applicants, posts and the hand-over") {
    Game::Start start = loneLeader();
    start.screen = "640x1385";
    const auto story = [](Game& game) {
        for (const char* name : {"Ben", "Cleo"})
            game.as(game.addLord(name), "al.apply", fmt::format(R"({{"allianceId": "{}", "applyType": 1}})", me().getAllianceId()));
        settings().setStringForKey("alliance_member_btn_status", "0,1,1,1,1,1");
        game.play(
            "wait 1; open AllianceInfoMembersView; wait 1; tap lord:Cleo; wait 1; tap refuse; wait 1; tap lord:Ben; wait 1; tap accept");
        game.play("wait 1; tap lord:Ben; wait 1; tap m_renming1; wait 1; tap m_officalNode1; wait 1; tap m_btnOk; wait 1");
        game.play("tap lord:Ben; wait 1; tap handOver; wait 1; tap m_btnOk; wait 1");
    };
    replayWithMishaps(start, story, [&](Game& game, const Mishap& mishap) {
        checkSameAlliance(game, mishap);
        if (mishap.request == "al.refuseapply") CHECK(game.find("lord:Cleo"));
        if (mishap.request == "al.setrank") CHECK((saidIn(game).empty() && game.text("m_officalName1") == lang("alliance_vacant")));
        if (mishap.request == "al.offical.process") CHECK(game.text("m_officalName1") == "Ben");
    });
}

TEST_CASE("alliance mishaps: the list of members comes, though its first answer was lost") {
    Game game(loneLeader());
    game.answer("al.rank", nullptr);
    game.play("open AllianceInfoMembersView");
    game.skip(kTimeOut + 3);
    CHECK(game.find("lord:" + me().name));
}

TEST_CASE("alliance mishaps: applying, the board, inviting and leaving") {
    const Game::Start start{.prepare = [](server::Player& player) { player.section("user").set("isfirstJoin", 0); }};
    const auto story = [](Game& game) {
        server::Player& ben = game.addLord("Ben");
        game.addLord("Cleo");
        server::foundAlliance(ben, "Night Owls", "OWL");
        game.as(ben, "al.attr", R"({"recruit": 0})");
        game.play(
            "tap m_allianceKuang; wait 1; tap alliance:OWL; wait 1; tap m_applyBtn; wait 1; tap m_rovkeBtn; wait 1; tap m_btnComment; wait 1");
        game.play(
            "tap m_input; type Hello; tap m_sendBtn; wait 1; close; server alliance join OWL; server alliance rank 4; wait 1; tap m_btnOk; wait 1");
        game.play("tap m_inviteSpr; wait 1; tap lord:Cleo; wait 1; tap m_btnOk; wait 1; key back; wait 1");
        game.play("tap m_managerSpr; wait 1; tap entry:115039; wait 1; tap m_btnOk; wait 1");
    };
    replayWithMishaps(start, story, [](Game& game, const Mishap& mishap) {
        checkSameAlliance(game, mishap);
        if (mishap.request == "al.cancelapply") CHECK(isEnabled(game, "m_rovkeBtn"));
        if (mishap.request == "al.comment") CHECK(static_cast<InputFieldMultiLine*>(game.find("m_input"))->getText() == "Hello");
        if (mishap.request == "al.invite") CHECK(game.find("lord:Cleo"));
    });
}

TEST_CASE("alliance mishaps: taking over, and a Governor's appointment and gift") {
    const Game::Start start{
        .level = 5, .prepare = [](server::Player& player) { player.section("user").set("gold", 1200); }, .neighbours = true};
    const auto story = [](Game& game) {
        game.play("server alliance join LNT; server alliance rank 2; server office 216000; wait 1; close; wait 1");
        const std::string former = "tap lord:" + ownAlliance().leaderName + "; wait 1; ";
        game.play("open AllianceInfoMembersView; wait 1; " + former + "tap takeOver; wait 1; tap m_btnOk; wait 1; close");
        game.play("open ManagerKingdomView; wait 1; tap office:216001; wait 1; " + former + "tap m_btnOk; wait 2");
        game.play("tap office:216102; wait 1; " + former + "tap m_btnOk; wait 1");
        game.play("close; open ManagerKingdomView; wait 1; tap office:216000; wait 1; " + former + "tap m_btnOk; wait 2");
    };
    replayWithMishaps(start, story, [](Game& game, const Mishap& mishap) {
        checkSameAlliance(game, mishap);
        if (mishap.request == "al.leader.replace") CHECK((ownAlliance().rank == 2 && game.find("takeOver")));
        for (const char* request : {"kingdom.king.exec", "kingdom.king.choose", "Send.King.Present"})
            if (mishap.request == request) CHECK(game.find("AllianceInviteView"));
    });
}

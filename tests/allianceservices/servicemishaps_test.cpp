// The requests of an alliance's services, each refused once and lost once.
#include "servicesgame.h"
#include "view/allianceservices/allianceservices.h"

static void checkPurse(Game& game, const Mishap&) {
    const server::Alliance* alliance = server::allianceOf(game.player());
    CHECK(ownAlliance().accPoint == server::contributionOf(game.player()));
    CHECK(ownAlliance().alliancePoint == server::pointsOf(*alliance));
    CHECK(ownAlliance().helpCount == game.as(game.player(), "al.showhelp").getArray("helps")->count());
}

TEST_CASE("services mishaps: helping, giving, clearing the wait and researching") {
    replayWithMishaps(
        kLeader,
        "open AllianceHelpView; wait 1; tap m_helpBtn; wait 1; tap m_helpAll; wait 1; key back; wait 1; open "
        "AllianceScienceView; wait 1; tap science:801000; wait 1; tap m_btn1; wait 2; tap 5,500; wait 1; tap m_yesTouchNode; wait 1",
        [](Game& game, const Mishap& mishap) {
            checkPurse(game, mishap);
            if (mishap.request == "al.science.research") CHECK(game.find("m_yesTouchNode"));
            if (mishap.request == "al.science.donate") CHECK(isEnabled(game, "m_btn1"));
        });
}

TEST_CASE("services mishaps: chests, the notice, the store and the rankings") {
    replayWithMishaps(
        kLeader,
        "open AllianceSignView; wait 1; tap chest:0; wait 1; tap m_btnOk; wait 2; tap m_rewardButton; wait 2; tap m_noticeBtn; "
        "wait 1; open AllianceShopView.stock; wait 1; tap goods:200202; wait 1; tap m_btnOk; wait 1; tap m_bagBtn; wait 1; tap "
        "goods:200202; wait 1; tap m_btnOk; wait 1; open AllianceDonateRankView; wait 1; open PlayerRankListView; wait 1",
        [](Game& game, const Mishap& mishap) {
            checkPurse(game, mishap);
            if (mishap.request == "mail.send") CHECK(isEnabled(game, "m_noticeBtn"));
            if (mishap.request == "al.signreward") CHECK(game.find("m_rewardButton"));
        });
}

TEST_CASE("services: being expelled under each window does no harm") {
    for (PopupBaseView* (*open)() : {+[] { return openAllianceHelp(); },
                                     +[] { return openAllianceScience(); },
                                     +[] { return openAllianceShop(); },
                                     +[] { return openAllianceSign(); },
                                     +[] { return openDonationRanking(); },
                                     +[] { return openRanking(20); },
                                     +[] { return openScienceDonation(801000); },
                                     +[] { return openTradingPartners(); }}) {
        Game game(kOutsider);
        game.play("server alliance join ASH; login; wait 1");
        REQUIRE(open());
        game.play("wait 1; server alliance expel; wait 1; tap m_btnOk; wait 2");
        CHECK((!me().isInAlliance() && allianceState().scienceEffects.empty()));
    }
}

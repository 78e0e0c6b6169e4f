// Alliance events by taps, from the city.
#include "Ext/utils/written.h"
#include "controller/world/WorldController.h"
#include "desktop/server_hook.h"
#include "records/allianceevents/AllianceExchangeInfo.h"
#include "records/allianceevents/SiegeState.h"
#include "server/alliance/alliance.h"
#include "server/deeds.h"
#include "server/marches/march.h"
#include "server/net/GameServer.h"
#include "server/payment/payment.h"
#include "tests/mishaps.h"
#include "tests/payment/buyer.h"
#include "view/allianceevents/allianceevents.h"

namespace {
struct Officer : Game {
    server::Player& ben = addLord("Ben", 12);
    server::Id alliance = foundWolves(player());
    explicit Officer(const std::string& event) : Game({.level = 12}) {
        server::joinAlliance(ben, alliance, 3);
        play("server event " + event + " start 10800; login; wait 1");
    }
};
}

TEST_CASE("the leader calls the siege from the list of events, lands on the ruin, and the page follows the waves") {
    Officer game("57003");
    CHECK(game.as(game.ben, "monster.siege.start").getString("errorCode") == "133031");
    tapEventIcon(game, "TheActivity");
    game.play("until ActivityListView 2; wait .5; tap event:57003; until AllianceActivityView 2; wait .5; tap m_btnBattle; wait 4");
    const WorldCityInfo* ruin = world().getWorldCityInfo(server::marchesOf("").at(0)->home.index);
    REQUIRE(ruin);
    CHECK(ruin->type == kRuinTile);

    openSiege();
    game.wait(1);
    CHECK(game.text("m_bTxt1") == lang("133035", 1));
    for (int wave = 2; wave <= 8; ++wave) {
        game.skip(241);
        CHECK(game.text("m_bTxt1") == lang("133035", wave));
    }
    game.play("tap m_bDetail; until AllianceWarView 2; close");
    openSiegeRewards();
    game.wait(1);
    CHECK(siegeState().goals->count() == 5);
    const std::string kills = game.text("m_tipTxt2");
    for (int wave = 9; wave <= 21; ++wave) game.play("server siege wave");
    game.skip(121);
    CHECK(game.text("m_tipTxt2") != kills);
    game.play("tap m_tab1; wait .3; tap " + lang("105823") + "; until ActivityRewardView 2; wait 1; key back; wait .5; tap " +
              lang("133086") + "; until ActivityHistoryView 2; wait 1");
}

TEST_CASE("kills and ranks stay in sight when the siege's event ends") {
    Game game({.level = 12, .neighbours = true});
    game.play("server event 57003 start; login; wait 1; close; server as me monster.siege.start");
    const double end = game.now() + 86400;
    for (int wave = 2; wave <= 21; ++wave) game.play("server siege wave");
    game.skip(121);
    game.jump(end - 40 - game.now());
    game.play("wait 3; close");
    openSiege();
    game.wait(1);
    openSiegeRewards();
    game.wait(1);
    const std::string kills = game.text("m_tipTxt2");
    CHECK(kills != written::joined(lang("133007"), "0"));
    game.skip(120);
    CHECK(game.text("m_tipTxt2") == kills);
}

TEST_CASE("who calls the siege after an ally has done so is shown how it goes") {
    Officer game("57003");
    game.play("server for Ben alliance rank 4");
    openSiege();
    game.wait(1);
    game.as(game.ben, "monster.siege.start");
    game.play("tap m_btnBattle; wait 1");
    CHECK(game.text("m_bTxt1") == lang("133035", 1));
}

TEST_CASE("a refused or lost call of the siege frees its button") {
    replayWithMishaps(
        {.level = 12},
        [](Game& game) {
            foundWolves(game.player());
            game.play("server event 57003 start; login; wait 1; open AllianceActivityView; wait 1; tap m_btnBattle; wait 4");
        },
        [](Game& game, const Mishap& mishap) {
            if (mishap.request != "monster.siege.start") return;
            game.play("tap m_btnBattle; wait 4");
            CHECK_FALSE(server::marchesOf("").empty());
        });
}

TEST_CASE("shares are bought by the two buttons, allies see them, and the eleventh isn't sold") {
    Buyer game;
    server::Player& ben = game.addLord("Ben", 6);
    server::joinAlliance(ben, foundWolves(game.player()));
    game.play("server event 57020 start; login; wait 1");
    openGroupPurchase();
    game.play("wait .5; tap m_cost_5; until YesNoDialog 3; wait .5; key back; wait .5");
    CHECK(allianceExchangeInfo().getPlayerBuyCount() == 5);
    CHECK(game.as(ben, "al.group.purchase.info").getArray("m")->getDictionary(0)->getInt("times") == 5);
    openGroupPurchase();  // a purchase closes all windows
    game.wait(.5);
    CHECK(game.text("m_upgradeTip").starts_with(lang("171810", 5, 10)));

    // Ben's five make it the second grade. The open window shows it, and both of them take turns.
    runningServer()->realm().turn(game.now(), [&] {
        server::credit(ben, *server::findPackage(ben, "9151"), "order of Ben");
        return true;
    });
    game.wait(1);
    CHECK(allianceExchangeInfo().getTotalGetCount() == 10);
    CHECK(game.text("m_levelTxt1").starts_with(CCCommonUtils::getNameById(allianceExchangeInfo().groupPurchases.at(1).goodsId)));
    for (const std::string& buyer : {ben.name(), data().playerInfo->name}) {
        CHECK(game.find(lang("171809", buyer, 5)));
        game.wait(6.5);
    }
    game.play("close; wait .5");
    allianceExchangeInfo().self.count = 9;
    openGroupPurchase();
    game.play("wait .5; tap m_cost_5; wait .5");
    CHECK_FALSE(game.find("FreeListView"));
}

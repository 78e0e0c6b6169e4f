// Packs that hold a hero or a piece of equipment, and the gallery of heroes on sale.
#include "controller/equipment/QJEquipmentController.h"
#include "controller/heroes/QJHeroController.h"
#include "controller/items/ToolController.h"
#include "server/heroes/heroes.h"
#include "tests/payment/buyer.h"
#include "tests/test.h"
#include "view/heroes/heroParts.h"
#include "view/payment/paymentWindows.h"

static std::string shownHero(Game& game) {
    auto* carousel = dynamic_cast<HeroCarousel*>(game.find("m_tabHeroView"));
    REQUIRE(carousel);
    return carousel->heroId();
}

static void turnTo(Game& game, const std::string& hero) {
    for (int i = 0; i < 12 && shownHero(game) != hero; ++i) game.play("tap m_nextBtn; wait .5");
    REQUIRE(shownHero(game) == hero);
}

TEST_CASE("the gallery goes round, and sells the pack of the hero that it shows") {
    Buyer game;
    game.play("server offer 9130 9000; server offer 9131 9000; wait .3; open RecruitCommanderView; until RecruitCommanderView 2; wait .5");
    const std::string first = shownHero(game);
    game.play("tap m_previousBtn; wait .5");
    CHECK(shownHero(game) != first);
    game.play("tap m_nextBtn; wait .5");
    CHECK(shownHero(game) == first);
    turnTo(game, "240034");  // whom a pack brings only by chance
    CHECK(game.find("m_packageNode")->getChildrenCount() == 0);
    turnTo(game, "240031");
    const int shards = ToolController::getInstance()->getToolInfoById(itemIds::kShardOfLind).getCNT();
    game.play("tap m_packageNode; until RechargeACTVCell 2; wait .5; tap m_costBtn; wait 1.5");
    CHECK(ToolController::getInstance()->getToolInfoById(itemIds::kShardOfLind).getCNT() == shards + 30);
}

TEST_CASE("a pack with a drawn hero shows him, and leads to the hall") {
    Buyer game;
    game.play("server offer 9131 9000; wait .3");
    openOffer(kAnyOffer, "9131");
    game.play("wait .5; tap m_costBtn; until ShowHeroGiftDetailView 3; wait .3");
    const auto heroes = server::rows(game.player().list("userHero"));
    REQUIRE(heroes.size() == 2);
    CHECK(ownHero(heroes.back()->getString("heroId")));
    game.play("until TDUnlockNewCardView 2; wait .5; key back; wait .5; tap m_viewBtn; wait 1.5");
    CHECK(!game.find("ShowHeroGiftDetailView"));
}

TEST_CASE("a pack names its heroes before it is bought, and brings shards of one who is there") {
    Buyer game;
    game.play("server hero 240039; server hero 240038; server hero 240034; server offer 9131 9000; wait .5; close; wait .5; close");
    openPackageContents("9131");
    game.play("wait .5");
    CHECK(game.find(lang("100949", "50%", lang(heroConfig("240039").name))));
    const auto shards = [](const char* hero) { return tools().getToolInfoById(heroConfig(hero).shards.item).getCNT(); };
    game.play("tap m_costBtn; until ShowHeroGiftDetailView 3; wait .3");
    int came = 0;
    for (const char* hero : {"240039", "240038", "240034"}) came += shards(hero);
    CHECK(came > 0);
    CHECK(game.text("m_lblDes") == lang("hero_drawn_again", came));
    CHECK(game.player().list("userHero").count() == 4);
}

TEST_CASE("the hero of the month card is sent for there, however many shards one has") {
    Buyer game;
    game.play("server item 210109 30; wait .3; open HeroAdvanceItemsAchieveView.store; wait .5");
    CHECK(game.text("m_gotoNameLabel") == lang("hero_of_month_card"));
    game.play("tap m_goToBtn; until MonthCardMainView 2; close; wait .5; open RecruitCommanderView; until RecruitCommanderView 2; wait .5");
    turnTo(game, "240037");
    game.play("tap m_StoreBtn; until MonthCardMainView 2");
    CHECK(game.find("MonthCardMainView"));
    openCards("240036");  // no number of shards recruits Novak
    CHECK(game.text("m_gotoNameLabel") == lang("190900"));
}

TEST_CASE("a pack's piece lies in the warehouse") {
    Buyer game;
    const auto pieces = [] { return QJEquipmentController::getInstance()->getAllBagEquipments().size(); };
    const size_t before = pieces();
    game.play("server offer 9108 9000; wait .3");
    game.buy("9108");
    CHECK(pieces() == before + 1);
    CHECK(game.player().list("equipArray").count() == before + 1);
}

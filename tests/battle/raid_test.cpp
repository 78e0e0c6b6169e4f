// Fights that begin on the map, by the march window.
#include "Ext/CCCommonUtils.h"
#include "Ext/CCLoadSprite.h"
#include "Ext/utils/written.h"
#include "controller/troops/ArmyController.h"
#include "records/battle/BattleObjectManager.h"
#include "server/items/states.h"
#include "server/troops/army.h"
#include "tests/world/map.h"

using server::sizeOf;

namespace {
// The player on the map with one neighbour, Bea, at 304,300, and no shield on either, so that each
// can be attacked. The helpers take an attack from the tap on her city to the replay.
struct Feud : OnMap {
    server::Player& bea;

    // The player's shield ends in the base's prepare step. Bea can only be made once the base
    // exists, so hers ends in the body, before the refresh.
    Feud(int ownLevel, int herLevel)
        : OnMap({.level = ownLevel, .prepare = [](server::Player& lord) { server::endShield(lord); }}),
          bea(neighbour("Bea", 304, 300, herLevel)) {
        server::endShield(bea);
        refresh();
    }
    // Leaves the march window open with its button ready; the caller decides whether to march or
    // to choose the demo battle first.
    void setUpAttack() {
        tap(304, 300);
        press("attack");
        play("until m_marchBtn 3; wait 0.8");
    }
    // Turns the game master flag on and leaves it on. The scene must be up before the figures are
    // read, because the shared record is that of the battle now shown.
    const BattleObjectManager& watchLatestFight() {
        play("close; server gm 1; open BattleScene; until BattleScene");
        return *BattleObjectManager::shared();
    }
};

// Traps count among the defenders, but they aren't soldiers and can't be wounded.
long long defendersOf(server::Player& lord) { return sizeOf(server::soldiersAtHome(lord)) + sizeOf(server::trapsOf(lord)); }
}

TEST_CASE("a won raid shows alike in the march, the replay and both graveyards") {
    Feud game(16, 6);
    server::addAmount(game.bea, 0, 900000);
    // All three are counted before the march, since the raid empties the city. The beds may
    // already be taken, so only the increase is this raid's doing.
    const long long defenders = defendersOf(game.bea), soldiers = sizeOf(server::soldiersAtHome(game.bea)),
                    inBed = sizeOf(server::woundedOf(game.bea));
    game.setUpAttack();
    game.marchOut();
    const long long sent = sizeOf(game.ownMarch().troops);
    game.arrive();
    const server::March back = game.ownMarch();
    REQUIRE(back.goods.contains(0));
    CHECK(defendersOf(game.bea) == 0);
    const long long wounded = sizeOf(server::woundedOf(game.bea)) - inBed;
    // The limit is the soldiers alone, not all defenders, as fallen traps don't go to the
    // hospital.
    CHECK((wounded > 0 && wounded <= soldiers));

    // Bea's own list, asked for in her name: its first entry must be the player, with exactly the
    // goods that the march carries home.
    const Dictionary& hers = *game.as(game.bea, "get.hate", R"({"count": 30})").getArray("enemyList")->getDictionary(0);
    CHECK(hers.getString("enemyUid") == game.player().uid);
    std::map<int, long long> taken;
    for (const Dictionary* detail : server::rows(*hers.getArray("detail"))) taken[detail->getInt("t")] = detail->getInt("v");
    CHECK(taken == back.goods);

    game.play("open HatredRankView; wait 1");
    CHECK(game.text("m_nameTxt") == "Bea");
    CHECK(game.text("m_beatValue") == "1");

    const BattleObjectManager& replay = game.watchLatestFight();
    CHECK(replay.defForces == defenders);
    // In spite of its name, attForces holds the attackers' losses: with 500 sent and 480 on the
    // way back it would be 20.
    CHECK(replay.attForces == sent - sizeOf(back.troops));
    game.play("until BattleResulView 90");
    CHECK(game.text("m_resultTxt") == "Victory");
    CHECK(game.text("m_defTxt") == "Bea");
    game.play("wait 1; tap m_backBtn; until WorldMapView 5");
}

TEST_CASE("a raided lord finds his wounded in the hospital, and his loss under the right icons") {
    Feud game(6, 25);
    // Resource 0 gets 900000 and resource 3 gets 400000, so that there are at least two kinds to
    // loot.
    for (int resource : {0, 3}) server::addAmount(game.player(), resource, resource ? 400000 : 900000);
    const long long inBed = sizeOf(server::woundedOf(game.player()));
    game.play("server attack Bea 60");
    // One second more than the 60 given to the attack.
    game.skip(61);
    const auto loot = server::marchesOf(game.bea.uid).at(0)->goods;
    REQUIRE(loot.size() >= 2);
    const server::Troops wounded = server::woundedOf(game.player());
    CHECK(sizeOf(wounded) > inBed);
    for (auto& [unit, count] : wounded) CHECK(armies().getTreatInfo(unit)->dead == count);
    REQUIRE(player().armyKill > 0);  // his profile knows of it at once
    CHECK(player().armyKill == game.player().section("_record").getInt("armyKill"));
    game.play("close; open HatredRankView; wait 1");
    CHECK(game.text("m_nameTxt") == "Bea");
    // The slots follow the order of the loot. The slot number goes up in the icon check, so the
    // amount has to be checked before it.
    for (int slot = 0; auto [resource, amount] : loot) {
        CHECK(game.text(fmt::format("m_resValue{}", slot)) == written::count(amount));
        CHECK(static_cast<Sprite*>(game.find(fmt::format("m_resIcon{}", slot++)))->getSpriteFrame() ==
              CCLoadSprite::getSF(CCCommonUtils::getResourceIconByType(resource)));
    }
}

TEST_CASE("the march window's demo battle is the one replayed, and its switch goes with the flag") {
    Feud game(16, 6);
    const long long defenders = defendersOf(game.bea), own = defendersOf(game.player());
    game.play("server gm 1; wait 0.2");
    game.setUpAttack();
    // The switch must be set before the march button is tapped; then no march sets out and neither
    // city loses anybody.
    game.play("tap m_gmDemoBattle; tap m_marchBtn; wait 1");
    CHECK(server::marchesOf(game.player().uid).empty());
    CHECK(defendersOf(game.bea) == defenders);
    CHECK(defendersOf(game.player()) == own);

    CHECK(game.watchLatestFight().defForces == defenders);
    // The replay has to come from the demo battle itself, without a request for a test fight.
    CHECK(game.sent("fight.test").empty());
    game.play("until BattleResulView 90; wait 1; tap m_backBtn; until WorldMapView 5; wait 3; server gm 0; wait 0.2");
    // The replay left the map, so Bea's city is brought into view again before it is tapped. With
    // the flag gone, the new window has no switch and the march is an ordinary attack.
    game.look(304, 300);
    game.setUpAttack();
    CHECK(!game.find("m_gmDemoBattle"));
    game.marchOut();
    CHECK(game.ownMarch().method == kAttackMarch);
}

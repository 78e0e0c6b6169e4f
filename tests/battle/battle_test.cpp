// Fights of lords, and the graveyard that remembers them.
#include "server/battle/battle.h"
#include "Ext/CCCommonUtils.h"
#include "Ext/CCLoadSprite.h"
#include "desktop/server_hook.h"
#include "records/battle/BattleObjectManager.h"
#include "scene/cropscene/DozizedoScene.h"
#include "server/Realm.h"
#include "server/city/city.h"
#include "server/deeds.h"
#include "server/lord/armedSkills.h"
#include "server/net/GameServer.h"
#include "server/troops/army.h"
#include "tests/game.h"
#include "tests/test.h"

using namespace server;

namespace {
std::map<std::pair<Id, Deed::Kind>, long long> deeds;

struct Duel {
    Game game{{.level = 12}};
    const Id own = game.player().uid, anna = game.addLord("Anna", 12).uid;

    Duel() {
        [[maybe_unused]] static const bool hears =
            (rules().add(DeedRow{[](Player& lord, const Deed& deed) { deeds[{lord.uid, deed.kind}] += deed.amount; }}), true);
        deeds.clear();
    }
    void inTurn(const std::function<void()>& rule) {
        REQUIRE(runningServer()->realm().turn(game.now(), [&] {
            rule();
            return true;
        }));
        game.wait(0.2);
    }
    BattleOutcome attack(const Id& from, const Id& city, int soldiers, bool isDemo = false) {
        BattleOutcome outcome;
        inTurn([&] {
            addUnits(lord(from), "107009", soldiers);
            if (!isDemo) sendOut(lord(from), {{"107009", soldiers}});
            outcome = battle({.attackers = {{from, {{"107009", soldiers}}}}, .city = city, .isDemo = isDemo});
        });
        return outcome;
    }
    void openGraveyard() { game.play("close; wait 1; open HatredRankView; wait 1"); }
};
}

TEST_CASE("a lost defence shows alike in the hospital, the replay, the deeds and both graveyards") {
    Duel duel;
    Game& game = duel.game;
    DozizedoScene::shown()->onMoveToPos(2950, 640, kMoveCentre, 0, 1, true, true);
    game.wait(1);
    game.tapOn(DozizedoScene::shown()->anchor("m_TombArea"));
    game.play("until HatredRankView; wait 1");
    CHECK(game.text("m_noText") == "No enemies yet. Give it time.");

    const long long home = sizeOf(soldiersAtHome(game.player())), traps = sizeOf(trapsOf(game.player())),
                    inBed = sizeOf(woundedOf(game.player()));
    const BattleOutcome outcome = duel.attack(duel.anna, duel.own, 30000);
    REQUIRE(outcome.winner == Winner::attacker);
    const ForceOutcome &winner = outcome.attackers[0], &loser = outcome.defenders[0];
    const long long wounded = sizeOf(loser.wounded);
    CHECK(outcome.towers.size() > 0);
    CHECK(sizeOf(soldiersAtHome(game.player())) + sizeOf(trapsOf(game.player())) == 0);
    CHECK(wounded > 0);
    CHECK(sizeOf(woundedOf(game.player())) == inBed + wounded);
    CHECK(wounded + sizeOf(loser.dead) == home + traps);
    CHECK(winner.wounded.empty());
    CHECK(soldiersAway(*lookAt(duel.anna)) == winner.standing);
    const auto replay = BattleObjectManager::read(outcome.document);
    CHECK(replay->defForces == home + traps);
    CHECK(replay->attForces == sizeOf(winner.dead));
    CHECK(deeds[{duel.anna, Deed::killed}] == home);
    CHECK(deeds[{duel.own, Deed::lostSoldiers}] == home - wounded);
    CHECK(deeds[{duel.anna, Deed::wonAttack}] + deeds[{duel.own, Deed::lostDefence}] == 2);

    const Dictionary& hers = *game.as(lord(duel.anna), "get.hate", R"({"count": 30})").getArray("enemyList")->getDictionary(0);
    CHECK(hers.getInt("type") == 2);
    CHECK(hers.getInt("num") == 1);

    duel.openGraveyard();
    CHECK(game.text("m_nameTxt") == "Anna");
    std::string shown = game.text("m_killValue1");
    std::erase(shown, ',');
    CHECK(shown == std::to_string(wounded));

    duel.inTurn([&] { notePlunder(duel.own, duel.anna, {{3, 1500}, {1, 20}, {0, 0}}); });
    duel.openGraveyard();
    CHECK(game.text("m_resValue0") + " " + game.text("m_resValue1") == "20 1,500");
    CHECK(static_cast<Sprite*>(game.find("m_resIcon1"))->getSpriteFrame() == CCLoadSprite::getSF(CCCommonUtils::getResourceIconByType(3)));
    CHECK(!game.find("m_resValue2"));
    CHECK(!game.find("m_killValue1"));

    game.refuse("get.hate");
    duel.openGraveyard();
    CHECK(!game.find("WaitInterface"));
}

TEST_CASE("who falls to the towers alone is laid to the city's lord") {
    Duel duel;
    BattleOutcome outcome;
    duel.inTurn([&] {
        const Troops few{{"107000", 3}};
        addUnits(lord(duel.own), "107000", 3);
        sendOut(lord(duel.own), few);
        lord(duel.anna).section("_units").removeAllObjects();
        addUnits(lord(duel.anna), "107000", 1);
        outcome = battle({.attackers = {{duel.own, few}}, .city = duel.anna});
    });
    REQUIRE(outcome.rounds == 0);
    CHECK(deeds[{duel.anna, Deed::killed}] == 3);
    duel.openGraveyard();
    CHECK(duel.game.text("m_killValue0") == "3");
}

TEST_CASE("armed medics bring the fallen of one attack to the hospital") {
    Duel duel;
    duel.inTurn([&] { armSkill(lord(duel.anna), "602700"); });
    const ForceOutcome helped = duel.attack(duel.anna, duel.own, 20).attackers[0];
    CHECK(!helped.wounded.empty());
    CHECK(helped.skills == std::vector{602700});
    CHECK(duel.attack(duel.anna, duel.own, 20).attackers[0].dead == Troops{{"107009", 20}});
}

TEST_CASE("a demo battle changes nothing, and only a game master gets its replay") {
    Duel duel;
    const Troops before = soldiersAtHome(*lookAt(duel.anna));
    const BattleOutcome outcome = duel.attack(duel.own, duel.anna, 30000, true);
    CHECK(!outcome.defenders[0].dead.empty());
    CHECK(soldiersAtHome(*lookAt(duel.anna)) == before);
    CHECK(deeds.empty());

    const auto ask = [&](const char* request, const std::string& json) { return &duel.game.as(duel.game.player(), request, json); };
    const std::string byUid = fmt::format(R"({{"reportUid": "{}"}})", outcome.reportUid);
    for (const char* flag : {"0", "2"}) {
        duel.game.play(std::string("server gm ") + flag);
        CHECK(ask("fight.report", byUid)->getString("report").empty());
        CHECK(ask("fight.test", R"({"id": 1})")->getString("report").empty());
    }
    duel.game.play("server gm 1");
    CHECK(ask("fight.report", byUid)->getString("report") == outcome.document);
    CHECK(ask("fight.test", R"({"id": 0})")->getString("report") == outcome.document);
    duel.inTurn([] {
        for (int i = 0; i < 200; ++i) keepReplay(newReplayUid(), "{}", {});
    });
    CHECK(ask("fight.report", byUid)->getString("errorCode") == "115282");
}

#include "server/rewards.h"
#include "server/Realm.h"
#include "server/city/city.h"
#include "server/deeds.h"
#include "server/items/states.h"
#include "server/lord/commander.h"
#include "server/stock.h"
#include "tests/packagedData.h"
#include "tests/test.h"
#include "tests/wireData.h"

using namespace server;

namespace {

// A lord with a grown city, and all that he does.
struct Lord {
    static inline std::vector<Deed> deeds;
    static inline std::vector<double> deedTimes;
    PackagedData data;
    double now = 1600000000;
    std::unique_ptr<Realm> realm;
    Player* player;

    Lord() {
        static bool once =
            (rules().add(DeedRow{[](Player&, const Deed& deed) {
                deeds.push_back(deed);
                deedTimes.push_back(turnTime());
            }}),
             rules().add(ChargeRow{"marks",
                                   "115299",
                                   [](Player& lord) { return lord.state->getLong("_marks"); },
                                   [](Player& lord, long long n) { lord.state->set("_marks", lord.state->getInt("_marks") - int(n)); }}),
             true);
        (void)once;
        realm = std::make_unique<Realm>(Realm::Options{.sampleLevel = 6}, now);
        player = realm->create("", now);
        deeds.clear();
        deedTimes.clear();
    }
    void act(const std::function<void()>& rule) {
        realm->turn(now, [&] {
            rule();
            return true;
        });
    }
    CCSafeObject<Dictionary> ask(const char* name, const std::string& json) {
        const CCSafeObject<Dictionary> reply = realm->request(*player, name, *wireData(json), now).reply;
        INFO(name, " ", reply->getString("errorCode"));
        REQUIRE(!reply->has("errorCode"));
        return reply;
    }
    std::string building(int type) {
        for (Dictionary* each : rows(player->list("building")))
            if (each->getInt("itemId") == type) return each->getString("uuid");
        return "";
    }
    static std::vector<Deed> done(Deed::Kind kind) {
        std::vector<Deed> some;
        std::ranges::copy_if(deeds, std::back_inserter(some), [kind](const Deed& deed) { return deed.kind == kind; });
        return some;
    }
};

}

TEST_CASE("give sums equal rewards and answers gains with totals, in both forms") {
    Lord lord;
    Player& player = *lord.player;
    lord.act([&] {
        const long long food = amountOf(player, 3);
        const int gold = goldOf(player), held = itemCount(player, itemIds::kSpeedUp5m);
        const Array& told = *give(player, parseRewards("3;100|200200;2|5;7|200200;3|200201|3;-50", 2));
        REQUIRE(told.count() == 3);
        CHECK(rewardsOf(&told) == Rewards{{Reward::kFood, 0, 200}, Reward::item(itemIds::kSpeedUp5m, 10), {Reward::kGold, 0, 14}});
        CHECK(told.getDictionary(0)->getLong("total") == food + 200);
        CHECK(itemCount(player, itemIds::kSpeedUp5m) == held + 10);

        const Dictionary& totals = *totalsOf(told);
        CHECK(totals.getLong("food") == amountOf(player, 3));
        CHECK(totals.getInt("gold") == gold + 14);
        CHECK(totals.getArray("goods")->getDictionary(0)->getInt("count") == held + 10);

        give(player, {{Reward::kWood, 0, LLONG_MAX}, {Reward::kWood, 0, LLONG_MAX}});
        CHECK(amountOf(player, 0) == INT_MAX);
    });
}

TEST_CASE("the counts that give tells hold the items of a level that it brings") {
    Lord lord;
    lord.act([&] {
        lord.player->section("user").set("level", 1);
        const int item = configRecord("100102")->getInt("level_item");
        REQUIRE(item > 0);
        const Array& told = *give(*lord.player, {Reward::item(item, 1), {Reward::kExp, 0, configRecord("100101")->getInt("exp")}});
        CHECK(told.getDictionary(1)->getDictionary("value")->getInt("count") == itemCount(*lord.player, item));
    });
    REQUIRE(Lord::done(Deed::roseInLevel).size() == 1);
    CHECK(Lord::done(Deed::roseInLevel)[0].level == 2);
}

TEST_CASE("charge takes all of a price or nothing") {
    const struct {
        long long food, marks, gold;
        const char* why;
    } cases[] = {
        {100, 5, 20, ""},
        {100, 11, 20, "115299"},
        {INT_MAX, 5, 20, "102197"},
        {100, 5, 1LL << 40, "E100001"},
        {-100, 5, 20, "E100085"},
        {100, -5, 20, "E100085"},
        {100, 5, -20, "E100085"},
    };
    for (auto& each : cases) {
        INFO(each.food, " ", each.marks, " ", each.gold);
        Lord lord;
        Player& player = *lord.player;
        lord.act([&] {
            player.state->set("_marks", 10);
            const long long food = amountOf(player, 3), gold = goldOf(player), paid = !*each.why;
            Price price;
            price.resources[3] = each.food;
            price.others["marks"] = each.marks;
            const char* why = charge(player, price, false, each.gold);
            CHECK(std::string(why ? why : "") == each.why);
            CHECK(amountOf(player, 3) == food - paid * each.food);
            CHECK(goldOf(player) == gold - paid * each.gold);
            CHECK(player.state->getInt("_marks") == 10 - paid * each.marks);
            CHECK(Lord::done(Deed::spent).size() == size_t(paid));
        });
    }
}

TEST_CASE("an effect is the sum of its sources, each while it lasts") {
    Lord lord;
    Player& player = *lord.player;
    lord.act([&] {
        const double before = effect(player, effectIds::kGathering);
        rules().add(EffectRow{[](const Player&, int number, double) { return number == effectIds::kGathering ? 7. : 0; }});
        startState(player, 510080, 100);
        CHECK(effect(player, effectIds::kGathering) == before + 57);
        CHECK(effect(player, effectIds::kGathering, lord.now + 100) == before + 7);
        rules().effects.pop_back();
    });
}

TEST_CASE("an upgrade is a deed at its own time, also when its owner is away, and grants the EXP that was shown") {
    Lord lord;
    const std::string upgrade = fmt::format(R"({{"uuid": "{}"}})", lord.building(kHeadquarters));
    int shown = 0;
    lord.act([&] {
        shown = buildingInfo(*lord.player, *buildingOfUuid(*lord.player, lord.building(kHeadquarters)))->getInt("exp");
        lord.player->section("user").set("level", 40);  // where no level ends
    });
    const int expBefore = lord.player->section("user").getInt("exp");
    const double end = lord.ask("build.upgrade", upgrade)->getDouble("updateTime") / 1000;
    CHECK(Lord::deeds.empty());

    lord.realm->advance(end + 86400);
    const auto built = Lord::done(Deed::built), power = Lord::done(Deed::gainedPower);
    REQUIRE(built.size() == 1);
    CHECK(built[0].id == kHeadquarters);
    CHECK(built[0].level == 7);
    CHECK(Lord::deedTimes.back() == end);
    REQUIRE(power.size() == 1);
    CHECK(power[0].amount == configRecord("400007")->getInt("power") - configRecord("400006")->getInt("power"));
    CHECK(shown > 0);
    CHECK(lord.player->section("user").getInt("exp") == expBefore + shown);
}

TEST_CASE("what is torn down and built again, or called off and begun again, grants nothing twice") {
    Lord lord;
    const std::string farm = lord.building(kFarm), site = std::to_string(buildingOfUuid(*lord.player, farm)->getInt("pos"));
    lord.act([&] {
        lord.player->section("user").set("level", 40);
        buildingOfUuid(*lord.player, lord.building(kHeadquarters))->set("level", 10);
    });
    const int exp = lord.player->section("user").getInt("exp");
    const auto finish = [&](const char* request, const std::string& json) {
        const CCSafeObject<Dictionary> reply = lord.ask(request, json);
        lord.realm->advance(lord.now += 86400);
        return reply;
    };
    finish("build.destroy", fmt::format(R"({{"uuid": "{}"}})", farm));
    const std::string create = fmt::format(R"({{"itemId": {}, "pos": {}}})", int(kFarm), site);
    const std::string queue = lord.ask("build.create", create)->getString("uuid");
    lord.ask("queue.cancel", fmt::format(R"({{"uuid": "{}"}})", queue));
    std::string uuid = finish("build.create", create)->getDictionary("itemObj")->getString("uuid");
    const std::string upgrade = fmt::format(R"({{"uuid": "{}"}})", uuid);
    for (int level = 2; level <= 6; ++level) finish("build.upgrade", upgrade);
    CHECK(Lord::done(Deed::built).size() == 6);
    CHECK(Lord::done(Deed::gainedPower).empty());
    CHECK(lord.player->section("user").getInt("exp") == exp);
    finish("build.upgrade", upgrade);
    CHECK(Lord::done(Deed::gainedPower).size() == 1);
    CHECK(lord.player->section("user").getInt("exp") > exp);
}

TEST_CASE("soldiers count when they are collected, and cancelled ones never") {
    Lord lord;
    auto train = [&] { return lord.ask("army.add", R"({"id": "107001", "num": 20})")->getDictionary("queue")->getString("uuid"); };
    lord.ask("queue.cancel", fmt::format(R"({{"uuid": "{}"}})", train()));
    const std::string queue = train();
    lord.ask("queue.ccd.m", fmt::format(R"({{"qUUID": "{}", "itemIDs": "200205;1"}})", queue));
    CHECK(Lord::done(Deed::trained).empty());
    REQUIRE(Lord::done(Deed::spedUp).size() == 1);
    CHECK(Lord::done(Deed::spedUp)[0].amount < 86400);  // only what was left

    for (int i = 0; i < 2; ++i) lord.ask("army.complete", fmt::format(R"({{"uuid": "{}", "id": "107001"}})", queue));
    const auto trained = Lord::done(Deed::trained);
    REQUIRE(trained.size() == 1);
    CHECK(trained[0].amount == 20);
    CHECK(trained[0].level == 2);
}

// Forging, wearing and making materials, from the client's controller to the server's rules and back.
#include "Ext/CCCommonUtils.h"
#include "controller/equipment/QJEquipmentController.h"
#include "controller/items/ToolController.h"
#include "controller/queue/QueueController.h"
#include "records/data.h"
#include "records/equipment/MaterialMakeInfo.h"
#include "records/equipment/forging.h"
#include "server/equipment/equipment.h"
#include "server/queue/queues.h"
#include "server/stock.h"
#include "tests/game.h"
#include "tests/mail/mailPlay.h"
#include "tests/test.h"

namespace {
constexpr int kHammer = 1201210, kBuilding = 68;
constexpr int kBuilderSet = 2999001, kRangerSet = 2999002;

int recipeOf(int kind) { return equipment().getEquipmentInfoByItemId(kind)->makeId; }

// The uuid of a new piece with values that don't matter.
std::string given(Game& game, int kind) {
    game.play(fmt::format("server equip {}; wait .2", kind));
    const auto all = equipment().getAllBagEquipments();
    std::string newest;
    for (auto& uuid : all)
        if (equipment().getEquipmentByUuid(uuid)->itemId == kind) newest = std::max(newest, uuid);
    return newest;
}
void wear(Game& game, const std::string& uuid) {
    REQUIRE(equipment().startPutOnEquipment(uuid, equipment().placeFor(uuid, 0)));
    game.wait(0.2);
}
void checkAgreement(Game& game) {
    for (int effect : {50, 53, 60, 64, 65, 67, kBuilding, 69, 78, 88, 131, effectIds::kStorage, 801, 811, 821})
        CHECK(equipment().getEquipEffect(effect) == doctest::Approx([&] {
                  double sum = 0;
                  if (const Dictionary* sums = game.player().section("_equipment").getDictionary("effects"))
                      sum = sums->getDouble(std::to_string(effect));
                  return sum;
              }()));
    CHECK(data().playerInfo->equipPower == server::equipmentPower(game.player()));
    for (auto& uuid : equipment().getAllBagEquipments()) {
        bool isWorn = false;
        for (Dictionary* piece : server::rows(game.player().list("equipArray")))
            if (piece->getString("id") == uuid) isWorn = piece->getBool("isEquipped");
        CHECK(equipment().isEquippedByUuid(uuid) == isWorn);
    }
    CHECK(equipment().getAllBagEquipments().size() == game.player().list("equipArray").count());
}
}

TEST_CASE("better materials make better pieces") {
    const std::vector<float> decline{0.5f, 0.3f, 0.2f, 0.1f, 0.05f};
    using Chances = std::array<int, 6>;
    CHECK(forging::chances({2, 2, 3}, decline) == Chances{0, 808, 192, 0, 0, 0});
    CHECK(forging::chances({1, 1, 3}, decline) == Chances{573, 293, 134, 0, 0, 0});
    CHECK(forging::chances({6}, decline) == Chances{0, 0, 0, 0, 0, 1000});
    CHECK(forging::chances({}, decline) == Chances{1000, 0, 0, 0, 0, 0});
    CHECK(forging::chances({1, 6}, {}) == Chances{500, 0, 0, 0, 0, 500});
}

TEST_CASE("the server draws qualities by the chances that the window shows") {
    Game game({.level = 12});
    server::addItem(game.player(), itemIds::kSteelPlate + 1, 20000);
    server::addItem(game.player(), itemIds::kSpring + 2, 10000);
    server::addItem(game.player(), itemIds::kForgingOil, 200000);
    server::addGold(game.player(), 1000000);
    std::array<int, 7> drawn{};
    constexpr int kTries = 500;
    for (int i = 0; i < kTries; ++i) {
        const Dictionary& reply = game.as(game.player(),
                                          "user.equip",
                                          fmt::format(R"({{"method": 13, "makeId": {}, "mataerialIds": [{}, {}, {}]}})",
                                                      recipeOf(kHammer),
                                                      itemIds::kSteelPlate + 1,
                                                      itemIds::kSteelPlate + 1,
                                                      itemIds::kSpring + 2));
        REQUIRE(reply.getDictionary("equip"));
        ++drawn[reply.getDictionary("equip")->getInt("equipId") - kHammer + 1];
    }
    CHECK(drawn[2] / double(kTries) == doctest::Approx(0.808).epsilon(0.09));
    CHECK(drawn[2] + drawn[3] == kTries);
}

TEST_CASE("a piece is forged, survives a restart, and is collected once") {
    Game game({.level = 12});
    const int plates = held(itemIds::kSteelPlate + 1), oil = held(itemIds::kForgingOil);
    const auto before = equipment().getAllBagEquipments().size();
    CHECK(equipment().forgeSeconds(*equipment().getEquipmentInfoByItemId(kHammer)) == 3132);
    equipment().startCreateEquipment(recipeOf(kHammer), {itemIds::kSteelPlate + 1, itemIds::kSteelPlate + 1, itemIds::kSpring + 2}, false);
    game.wait(0.2);
    CHECK(held(itemIds::kSteelPlate + 1) == plates - 2);
    CHECK(held(itemIds::kForgingOil) == oil - 20);
    CHECK(queues().getQueueNumByType(queueTypes::kForging) == 1);

    equipment().startCreateEquipment(recipeOf(kHammer),
                                     {itemIds::kSteelPlate, itemIds::kSteelPlate, itemIds::kSpring},
                                     false);  // one at a time
    game.wait(0.2);
    CHECK(held(itemIds::kSteelPlate + 1) == plates - 2);

    SUBCASE("stopped, all comes back") {
        queues().startCancelQueue(queues().getMinTimeQidByType(queueTypes::kForging));
        game.wait(0.2);
        CHECK(held(itemIds::kSteelPlate + 1) == plates);
        CHECK(held(itemIds::kForgingOil) == oil);
        CHECK(queues().getQueueNumByType(queueTypes::kForging) == 0);
    }
    SUBCASE("done") {
        game.jump(3200);
        game.logInAgain();
        const int qid = queues().getCanRecQidByType(queueTypes::kForging);
        REQUIRE(qid != QUEUE_NONE);
        const std::string uuid = queues().getQueueInfoById(qid)->uuid;
        game.refuse("user.equip");
        queues().autoHavestEquip(qid, 0);
        game.wait(0.2);
        CHECK(queues().getCanRecQidByType(queueTypes::kForging) == qid);  // refused, it is still there
        queues().autoHavestEquip(qid, 0);
        game.wait(0.2);
        CHECK(equipment().getAllBagEquipments().size() == before + 1);
        equipment().startFinishCrtEquip(uuid);
        game.wait(0.2);
        CHECK(equipment().getAllBagEquipments().size() == before + 1);
    }
    checkAgreement(game);
}

TEST_CASE("wrong materials make nothing") {
    Game game({.level = 12});
    const auto refused = [&](const std::string& materials) {
        return !game.as(game.player(),
                        "user.equip",
                        fmt::format(R"({{"method": 1, "makeId": {}, "mataerialIds": [{}]}})", recipeOf(kHammer), materials))
                    .getString("errorCode")
                    .empty();
    };
    server::addItem(game.player(), itemIds::kSpring + 5, 1);
    CHECK(refused("220010, 220010"));                  // too few
    CHECK(refused("220010, 220010, 220020, 220020"));  // too many
    CHECK(refused("220010, 220020, 220020"));          // of another series
    CHECK(refused("220010, 220010, 220024"));          // not held
    CHECK(refused("220015, 220015, 220020"));
    CHECK(server::itemCount(game.player(), itemIds::kSteelPlate) == 8);
    CHECK_FALSE(refused("220010, 220010, 220025"));
}

TEST_CASE("where an accessory goes") {
    struct Row {
        std::map<int, int> worn;
        int series, opened;
        bool isEighthOpen;
        int expected;
    };
    const Row rows[] = {
        {{{5, 1}, {6, 2}}, 3, 5, false, 7},
        {{{5, 1}, {6, 2}, {7, 3}}, 4, -1, false, 5},
        {{{5, 1}, {6, 2}, {7, 3}}, 4, 7, false, 7},
        {{{5, 1}, {6, 2}, {7, 3}}, 4, 7, true, 8},
        {{{5, 1}, {6, 2}, {7, 3}}, 2, 7, false, 6},  // two of a series aren't worn
    };
    for (const Row& row : rows)
        CHECK(QJEquipmentController::placeFor(row.worn, 5, row.series, row.opened, row.isEighthOpen) == row.expected);
    CHECK(QJEquipmentController::placeFor({{2, 9}}, 2, 1, -1, false) == 2);
}

TEST_CASE("worn pieces and sets count on both sides") {
    Game game({.level = 12});
    game.player().section("user").set("level", 40);
    game.logInAgain();
    const float before = CCCommonUtils::getEffectValueByNum(effectIds::kStorage);
    std::vector<std::string> pieces;
    for (int item : {1201214, 1201224, 1201233, 1201242}) pieces.push_back(given(game, item));  // qualities 5, 5, 4 and 3
    for (auto& uuid : pieces) wear(game, uuid);
    checkAgreement(game);
    const float own = equipment().getEquipmentByUuid(pieces[1])->attributes.at(effectIds::kStorage);
    CHECK(CCCommonUtils::getEffectValueByNum(effectIds::kStorage) - before - own ==
          doctest::Approx(6));  // four pieces of quality 3 or better
    CHECK(server::effect(game.player(), effectIds::kStorage) == doctest::Approx(CCCommonUtils::getEffectValueByNum(effectIds::kStorage)));

    wear(game, given(game, 1201234));
    wear(game, given(game, 1201243));  // now 5, 5, 5 and 4
    CHECK(equipment().getEquipEffect(effectIds::kStorage) - own == doctest::Approx(8));
    checkAgreement(game);

    equipment().putOffAllEquipBySuitId(kBuilderSet);
    game.wait(0.2);
    CHECK(equipment().getEquipEffect(effectIds::kStorage) == 0);
    CHECK(data().playerInfo->equipPower == 0);
    equipment().putOnAllEquipBySuitId(kBuilderSet);
    game.wait(0.2);
    CHECK(equipment().getSuitEquipped(kBuilderSet).size() == 7);  // with the sample's accessories
    checkAgreement(game);

    SUBCASE("an old set counts whole, whatever its qualities") {
        for (int item : {1201014, 1201020, 1201033}) wear(game, given(game, item));
        const std::string boots = given(game, 1201041);
        const float three = equipment().getEquipEffect(811);
        wear(game, boots);
        CHECK(equipment().getEquipEffect(811) == doctest::Approx(three + 3));
        checkAgreement(game);
    }
}

TEST_CASE("what may not be worn stays in the bag") {
    Game game({.level = 12});
    const std::string rifle = given(game, 1201350);  // for level 30
    CHECK_FALSE(equipment().startPutOnEquipment(rifle, 1));
    const auto refusal = [&](const std::string& params) { return game.as(game.player(), "user.equip", params).getString("errorCode"); };
    CHECK(refusal(fmt::format(R"({{"method": 7, "equipId": "{}", "oldEquipId": "", "heroId": 1}})", rifle)) == "77100063");
    server::Player& other = game.addLord("Anna", 12);
    const std::string hers = server::rows(other.list("equipArray"))[0]->getString("id");
    CHECK(!refusal(fmt::format(R"({{"method": 7, "equipId": "{}", "oldEquipId": "", "heroId": 1}})", hers)).empty());
    CHECK(!refusal(fmt::format(R"({{"method": 2, "equipId": "{}"}})", hers)).empty());

    const std::string hat = given(game, 1201020), worn = given(game, 1201021);
    wear(game, worn);
    CHECK(!refusal(fmt::format(R"({{"method": 2, "equipId": "{}"}})", worn)).empty());  // a worn piece isn't scrapped
    const int plates = held(itemIds::kSteelPlate);
    equipment().startDesEquipment(hat);
    game.wait(0.2);
    CHECK(held(itemIds::kSteelPlate) == plates + 2);
    CHECK(!equipment().getEquipmentByUuid(hat));
    checkAgreement(game);
}

TEST_CASE("materials are made one after another, also while the player is away") {
    Game game({.level = 12});
    const int plates = held(itemIds::kSteelPlate), springs = held(itemIds::kSpring);
    equipment().buyMaterialPlace();
    game.wait(0.2);
    CHECK(materialMakeInfo().unlockMaterialNum == 3);
    equipment().makeMaterials(itemIds::kSteelPlate, 2, std::to_string(kBuilderSet));
    game.wait(0.2);
    equipment().makeMaterials(itemIds::kSpring, 2, std::to_string(kBuilderSet));  // there is room for one
    game.wait(0.2);
    equipment().makeMaterials(itemIds::kSpring, 1, std::to_string(kBuilderSet));
    game.wait(0.2);
    const int qid = queues().getMinTimeQidByType(queueTypes::kMaterials);
    REQUIRE(qid != QUEUE_NONE);
    CHECK(queues().getQueueInfoById(qid)->allianceId == "220010;220010;220020");

    SUBCASE("all are collected once") {
        game.jump(2 * 3600);
        game.logInAgain();
        queues().autoHavestMateTool(queues().getMinTimeQidByType(queueTypes::kMaterials), 0);
        game.wait(1);
        CHECK(held(itemIds::kSteelPlate) == plates + 2);
        CHECK(held(itemIds::kSpring) == springs + 1);
        CHECK(queues().getMinTimeQidByType(queueTypes::kMaterials) == QUEUE_NONE);
    }
    SUBCASE("only a waiting order is cancelled") {
        equipment().cancelMaterial(1);
        game.wait(0.2);
        CHECK(queues().getQueueInfoById(qid)->allianceId == "220010;220020");
        equipment().cancelMaterial(0);
        game.wait(0.2);
        CHECK(queues().getQueueInfoById(qid)->allianceId == "220010;220020");
    }
    SUBCASE("a speed-up brings the next ones forward") {
        const double end = queues().getQueueInfoById(qid)->finishTime;
        server::addItem(game.player(), itemIds::kSpeedUp5m, 1);
        game.as(game.player(),
                "queue.ccd",
                R"({"qUUID": ")" + queues().getQueueInfoById(qid)->uuid + R"(", "itemUUID": "item200200", "count": 1})");
        game.logInAgain();
        CHECK(queues().getQueueInfoById(qid)->finishTime == end - 300);
        game.jump(3 * 1800 - 290);
        game.logInAgain();
        CHECK(queues().getQueueInfoById(qid)->para == 3);
    }
    equipment().makeMaterials(220050, 1, std::to_string(kRangerSet));  // waits for the Armory's level 15
    game.wait(0.2);
    CHECK(held(220050) == 0);
}

TEST_CASE("an order takes its time however the material is written, and nothing is no material") {
    Game game({.level = 12});
    const auto order = [&](const char* items) -> const Dictionary& {
        return game.as(game.player(), "user.equip", fmt::format(R"({{"method": 16, "itemId": "{}", "index": 0, "suitId": ""}})", items));
    };
    for (const char* items : {"", "0", "220010|", "-220010"}) CHECK(order(items).has("errorCode"));
    const Dictionary& queue = *order("220010x").getDictionary("queue");
    CHECK(queue.getDouble("updateTime") - queue.getDouble("startTime") == 1800 * 1000);
}

TEST_CASE("materials and gems merge as far as they reach") {
    Game game({.level = 12});
    server::addItem(game.player(), itemIds::kSteelPlate, 3);  // eleven
    game.logInAgain();
    const int better = held(itemIds::kSteelPlate + 1), gems = held(221011);
    equipment().startMaterialCreate(itemIds::kSteelPlate, true);
    equipment().compoundParts(itemIds::kGem, true);
    game.wait(0.2);
    CHECK(held(itemIds::kSteelPlate) == 3);
    CHECK(held(itemIds::kSteelPlate + 1) == better + 2);
    CHECK(held(itemIds::kGem) == 2);
    CHECK(held(221011) == gems + 3);
    equipment().startMaterialCreate(itemIds::kSteelPlate + 5, false);  // the best there is
    game.wait(0.2);
    CHECK(held(itemIds::kSteelPlate + 5) == 0);
}

TEST_CASE("of two requests under way each keeps its own piece") {
    Game game({.level = 12});
    const std::string hat = given(game, 1201020), boots = given(game, 1201040);
    game.answer("user.equip", nullptr);  // lost
    equipment().startPutOnEquipment(hat, 2);
    equipment().startPutOnEquipment(boots, 4);
    game.wait(1);
    CHECK(equipment().isEquippedByUuid(boots));
    CHECK_FALSE(equipment().isEquippedByUuid(hat));
}

// Equipment from the city, by taps.
#include "server/equipment/equipment.h"
#include "Ext/GUI/touchTests.h"
#include "Ext/utils/textUtils.h"
#include "controller/city/FunBuildController.h"
#include "controller/equipment/QJEquipmentController.h"
#include "controller/items/ToolController.h"
#include "controller/queue/QueueController.h"
#include "engine/scene/event.h"
#include "engine/scene/node.h"
#include "records/data.h"
#include "server/stock.h"
#include "tests/mishaps.h"
#include "tests/test.h"

namespace {
int held(int item) { return ToolController::getInstance()->getToolInfoById(item).getCNT(); }
int armory() { return buildings().getMaxLvBuildByType(buildingTypes::kArmory); }
}

TEST_CASE("from the Armory's ring to a piece that the lord wears") {
    Game game({.level = 12});
    game.play(fmt::format("tap {}; until FunBuildBtnsView 3; wait .6", armory()));
    game.play("tap Forge; until QJEquipmentSetView 3; wait .4; tap Foreman's set; until EquipListView 3; wait .4; tap m_upBtn");
    game.play("until EquipmentManufactureView 3; wait .4");
    CHECK(game.text("m_timeLabel") == "00:52:12");
    CHECK(game.text("m_inBtnGoldNum") == "44");
    const int plates = held(itemIds::kSteelPlate + 2), oil = held(itemIds::kForgingOil),
              before = int(equipment().getAllBagEquipments().size());
    game.play("tap m_upBtn; wait 1");
    CHECK(held(itemIds::kSteelPlate + 2) == plates - 2);  // the best materials
    CHECK(held(itemIds::kForgingOil) == oil - 20);
    CHECK_FALSE(game.find("EquipmentManufactureView"));

    game.jump(3200);
    game.play(fmt::format("tap {}; wait .5; until GainEquipPopupView 4; wait .5", armory()));
    CHECK(int(equipment().getAllBagEquipments().size()) == before + 1);
    game.player().section("user").set("level", 10);
    game.push("push.user.update", [] {
        Dictionary* level = Dictionary::create();
        level->set("level", 10);
        return level;
    }());
    game.play(
        "tap Go and wear it; until GeneralsPopupViewNew 3; wait .5; tap m_equipNode1; until EquipWareroomView 3; wait .5; tap m_itemNode1; wait .4");
    game.play("tap m_infoClickNode; until QJEquipDescriptionView 2; wait .4; key back; wait .5");
    game.tapTwice("m_equipment", 4);  // whoever taps on takes nothing off
    game.wait(.6);
    CHECK_FALSE(equipment().findOnEquipByIndex(1).empty());
    CHECK(data().playerInfo->equipPower > 0);
    CHECK(data().playerInfo->equipPower == server::equipmentPower(game.player()));
}

TEST_CASE("oil that is short is bought on the way") {
    Game game({.level = 12});
    server::addItem(game.player(), itemIds::kForgingOil, 17 - server::itemCount(game.player(), itemIds::kForgingOil));
    server::addGold(game.player(), 74 - server::goldOf(game.player()));
    game.logInAgain();
    game.play("open EquipmentManufactureView; wait .5");
    CHECK(game.text("m_inBtnGoldNum") == "74");
    const size_t before = equipment().getAllBagEquipments().size();
    game.tapTwice("m_instantBtn");
    game.wait(1);
    CHECK(!game.find("YesNoDialog"));  // the second tap bought nothing more
    CHECK(server::goldOf(game.player()) == 0);
    CHECK(held(itemIds::kForgingOil) == 0);
    CHECK(equipment().getAllBagEquipments().size() == before + 1);
}

TEST_CASE("the forge makes what it shows, of the materials chosen, also after another window or a new connection") {
    Game game({.level = 12});
    game.play("open EquipmentManufactureView; wait .5; tap grade1; wait .3");
    const std::string chances = game.text("chance");
    game.play("tap Merge; until EquipmentSynthesisView 1; wait .4; key back; wait .4");
    CHECK(game.text("chance") == chances);
    game.reconnect();
    CHECK(game.text("chance") == chances);
    game.play("tap m_upBtn; wait 1");
    const auto& orders = game.sent("user.equip");
    REQUIRE(orders.size() == 1);
    CHECK(orders[0]->getString("makeId") == "1209021");
}

TEST_CASE("a piece that the lord has lost meanwhile can't be taken off") {
    Game game({.level = 25});
    game.play("server as me user.equip {\"method\": 20, \"suitId\": 2999001, \"heroId\": 1}; login; wait 1; close; "
              "open EquipWareroomView.worn; wait .5; tap m_itemNode1; wait .4");
    REQUIRE(game.find("m_suitInfor"));
    game.reconnect([&] { game.player().list("equipArray").removeAllObjects(); });
    CHECK_FALSE(game.find("m_suitInfor"));
}

TEST_CASE("one drag orders as many materials as there are free places") {
    Game game({.level = 12});
    game.play("open MaterialSynthesisView; wait .5");
    // The finger goes from the first material over what is being made and along the places, where the third is locked.
    const auto middle = [&](const char* name) {
        Node* node = game.find(name);
        REQUIRE(node);
        return middleOf(node);
    };
    const auto finger = [&](TouchPhase phase, Vec2 place) {
        EventDispatcher::getInstance().dispatchTouches(phase, {{7, place}});
        game.wait(0.1);
    };
    finger(TouchPhase::began, middle("material1"));
    for (const char* place : {"m_collectNode", "place1", "place2", "place3"}) finger(TouchPhase::moved, middle(place));
    finger(TouchPhase::ended, middle("place3"));
    game.wait(0.5);
    const auto& orders = game.sent("user.equip");
    REQUIRE(orders.size() == 1);
    CHECK(orders[0]->getString("itemId") == "220010|220010");

    game.play("tap cancel; wait .6");
    CHECK_FALSE(game.find("cancel"));
    const int gold = server::goldOf(game.player());
    game.play("tap place2; until YesNoDialog 2; wait .5; tap m_btnOk; wait .6");
    CHECK(server::goldOf(game.player()) == gold - 200);
    equipment().makeMaterials(220010, 2, "2999001");
    game.wait(0.5);
    game.tapTwice("cancel", 4);  // whoever taps on leaves the next order, which comes up there
    game.wait(0.6);
    CHECK(game.find("cancel"));
}

TEST_CASE("accessories put on one after another fill three places, then take that of the last") {
    Game game({.level = 12, .prepare = [](server::Player& player) { player.section("user").set("level", 12); }});
    game.play("tap m_playerBG; until GeneralsPopupViewNew 2; wait .5; tap m_equipNode7; until EquipWareroomView 2; wait .5");
    const auto wear = [&](int place) {
        game.play(fmt::format("tap m_itemNode{}; wait .4; tap m_equipment; wait .6", place));
        CHECK(!game.find("m_tipsLabel"));  // it stands above, whatever place it has taken
        return equipment().getSelfEquipPosList();
    };
    wear(1);
    wear(2);
    const auto three = wear(3);
    CHECK(three.size() == 3);
    const std::string last = equipment().chosenPiece;
    const auto four = wear(4);
    CHECK(four.size() == 3);
    for (auto& [place, uuid] : three) CHECK(equipment().isEquippedByUuid(uuid) == (uuid != last));
}

TEST_CASE("a piece that is finished while the list of kinds is open comes by itself, or waits at the Armory") {
    Game game({.level = 12});
    const size_t before = equipment().getAllBagEquipments().size();
    equipment().startCreateEquipment(
        equipment().getEquipmentInfoByItemId(1201210)->makeId, {itemIds::kSteelPlate, itemIds::kSteelPlate, itemIds::kSpring}, false);
    game.play("wait .3; open EquipListView; wait .5");
    SUBCASE("it comes") {
        game.skip(3150, 5);
        game.play("until GainEquipPopupView 4");
        CHECK(equipment().getAllBagEquipments().size() == before + 1);
    }
    SUBCASE("refused, it is not asked for again and again") {
        game.refuse("user.equip");
        game.skip(3150, 5);
        CHECK(game.sent("user.equip").size() == 2);
        game.play(fmt::format("key back; wait 1; tap {}; until GainEquipPopupView 4", armory()));
    }
}

TEST_CASE("of two finished materials the one that is refused waits at the Armory") {
    Game game({.level = 12});
    const int before = held(itemIds::kSteelPlate);
    equipment().makeMaterials(itemIds::kSteelPlate, 2, "2999001");
    game.wait(0.3);
    game.jump(2 * 3600);
    game.forgetSent();
    game.play(fmt::format("close; wait .5; tap {}", armory()));
    while (game.sent("user.equip").empty()) game.wait(0.02);
    game.refuse("user.equip");
    game.play("wait 1; close; wait .5");
    CHECK(held(itemIds::kSteelPlate) == before + 1);
    game.play(fmt::format("tap {}; wait 1", armory()));
    CHECK(held(itemIds::kSteelPlate) == before + 2);
}

TEST_CASE("an order that a speed-up ends is there at once") {
    Game game({.level = 12});
    const int plates = held(itemIds::kSteelPlate);
    equipment().makeMaterials(itemIds::kSteelPlate, 1, "2999001");
    game.play("wait .3; open MaterialSynthesisView; wait .5; tap m_speedBtn; until AcceleratePropsView 2; wait .5; shot speed-up");
    const std::string uuid =
        QueueController::getInstance()->getQueueInfoById(QueueController::getInstance()->getMinTimeQidByType(queueTypes::kMaterials))->uuid;
    QueueController::getInstance()->startCCDQueue(QueueController::getInstance()->getQueueQidByUuid(uuid), "", false, 1000, "", 1, 1);
    game.play("wait .5; key back; wait 1.5");
    CHECK(held(itemIds::kSteelPlate) == plates + 1);
}

TEST_CASE("the supply lists sell oil, open the chests that are bought, and serve heroes") {
    Game game({.level = 12});
    const int gold = server::goldOf(game.player()), oil = held(itemIds::kForgingOil);
    game.play("open EquipMaterialsPlugInRandomListView.item; wait .6; tap m_buyBtn; wait 1");
    CHECK(held(itemIds::kForgingOil) == oil + 10);
    CHECK(server::goldOf(game.player()) == gold - 90);

    const auto materials = [] {
        constexpr int kMaterials = 7;
        int sum = 0;
        for (int id : ToolController::getInstance()->typeMap[kMaterials]) sum += held(id);
        return sum;
    };
    const int before = materials();
    game.play("key back; wait .5; server item 200751 0; server item 200754 0; wait .3; open EquipMaterialsPlugInRandomListView; wait .6");
    game.play("tap m_buyBtn; wait .8; tap m_btnOk; wait 2");
    CHECK(materials() > before);
    CHECK(server::goldOf(game.player()) < gold - 90);

    game.play(
        "close; wait .5; server item 210106 0; wait .3; open RecruitCommanderView; wait .8; tap m_nextBtn; wait .6; tap m_StoreBtn; until EquipMaterialsPlugInRandomListView 2");
    game.play("wait .5; tap m_buyBtn; until YesNoDialog 1; wait .5; tap m_btnOk; wait 1; key back; wait .6");
    CHECK(game.text("m_lable4") == "1/60");
}

TEST_CASE("of two plates that a piece takes the missing one leads to its chests") {
    Game game({.level = 12, .prepare = [](server::Player& player) {
                   for (int grade = 0; grade < 6; ++grade)
                       server::addItem(
                           player, itemIds::kSteelPlate + grade, (grade == 0) - server::itemCount(player, itemIds::kSteelPlate + grade));
               }});
    game.play("open EquipListView.suit; wait .5; tap m_viewBtn; wait .5");
    CHECK(!game.find("m_getBtn#2"));
    game.play("tap m_getBtn; until EquipMaterialsPlugInRandomListView 2");
}

TEST_CASE("a piece above the lord's level asks first, and a set above the Armory's level says so") {
    Game game({.level = 12, .prepare = [](server::Player& player) { player.section("user").set("level", 3); }});
    game.play("open EquipmentManufactureView; wait .5; tap m_upBtn; until YesNoDialog 1; wait .4; key back; wait .6");
    CHECK(game.sent("user.equip").empty());
    game.play("tap m_upBtn; until YesNoDialog 1; wait .4; tap m_btnOk; wait 1");
    CHECK(game.sent("user.equip").size() == 1);

    game.play("open MaterialSynthesisView; wait .5");
    const Vec2 second = game.find("m_infoList1")->convertToWorldSpace({300, 58});
    game.play(fmt::format("tap {},{}; wait .2", second.x, second.y));
    CHECK(game.play("tree").find(lang("79022113", 15)) != std::string::npos);
}

TEST_CASE("what else the Armory and the wardrobe ask, refused or lost, leaves all as it was") {
    constexpr const char* kDress = R"({"method": 20, "suitId": 2999001, "heroId": 1})";
    constexpr const char* kOrder = R"({"method": 22, "itemId": "220010|220020", "suitId": "2999001"})";
    const struct {
        const char *what, *before;
        double later;
        std::function<CommandBase*()> ask;
    } cases[] = {
        {"take a piece off", kDress, 0, [] { return equipment().startTakeOffEquipment(equipment().findOnEquipByIndex(3)); }},
        {"take a set off", kDress, 0, [] { return equipment().putOffAllEquipBySuitId(2999001); }},
        {"order one", nullptr, 0, [] { return equipment().makeMaterials(itemIds::kSteelPlate, 1, "2999001"); }},
        {"order two", nullptr, 0, [] { return equipment().makeMaterials(itemIds::kSteelPlate, 2, "2999001"); }},
        {"cancel an order", kOrder, 0, [] { return equipment().cancelMaterial(1); }},
        {"collect",
         kOrder,
         7200,
         [] {
             QueueController& queues = *QueueController::getInstance();
             return equipment().collectMaterial(queues.getQueueInfoById(queues.getMinTimeQidByType(queueTypes::kMaterials))->uuid);
         }},
    };
    const auto state = [](Game& game) {  // as the server has it; the client must agree
        std::string text;
        for (Dictionary* piece : server::rows(game.player().list("equipArray"))) {
            CHECK(equipment().isEquippedByUuid(piece->getString("id")) == piece->getBool("isEquipped"));
            text += piece->getBool("isEquipped") ? '1' : '0';
        }
        return fmt::format(
            "{} {} {}", text, game.player().list("equipArray").count(), server::itemCount(game.player(), itemIds::kSteelPlate));
    };
    for (auto& row : cases)
        for (const bool isLost : {false, true}) {
            INFO(row.what, isLost ? " lost" : " refused");
            Game game({.level = 12, .prepare = [](server::Player& player) { player.section("user").set("level", 12); }});
            if (row.before) game.as(game.player(), "user.equip", row.before);
            if (row.later > 0) game.jump(row.later);
            game.logInAgain();
            const std::string before = state(game);
            game.answer("user.equip", isLost ? nullptr : server::refusal("E100085"));
            row.ask();
            if (isLost) game.skip(38);
            else game.wait(.5);
            CHECK(!game.find("WaitInterface"));
            CHECK(state(game) == before);
            checkSameStock(game);
            game.play("close; wait 3");  // until the text has gone
            game.forgetSent();
            row.ask();
            game.wait(1);
            CHECK(!game.sent("user.equip").empty());
            CHECK(!game.find(lang("E100085")));
            state(game);
            checkSameStock(game);
        }
}

TEST_CASE("what is refused or lost costs nothing, and can be done again") {
    const struct {
        const char *window, *again;
    } stories[] = {
        {"open EquipmentManufactureView; wait .5", "tap m_upBtn; wait .6"},
        {"open EquipmentManufactureView; wait .5", "tap m_instantBtn; wait .6"},
        {"open EquipWareroomView; wait .5; tap m_itemNode3; wait .4", "tap m_equipment; wait .6"},
        {"open EquipWareroomView; wait .5; tap m_itemNode2; wait .4", "tap m_suitInfor; wait .6"},
        {"open EquipmentSplitInfoPromptView; wait .5", "tap m_button0; wait .6"},
        {"open EquipmentSynthesisView; wait .5", "tap m_synBtn_all; wait .6"},
        {"open EquipmentSynthesisGemView; wait .5", "tap m_synBtn; wait .6"},
        {"open MaterialSynthesisView; wait .5", "tap place2; until YesNoDialog 2; wait .5; tap m_btnOk; wait .6"},
    };
    const auto checkPieces = [](Game& game) {
        Array& all = game.player().list("equipArray");
        CHECK(equipment().getAllBagEquipments().size() == all.count());
        for (Dictionary* piece : server::rows(all))
            CHECK(equipment().isEquippedByUuid(piece->getString("id")) == piece->getBool("isEquipped"));
    };
    const Game::Start start{.level = 12, .prepare = [](server::Player& player) { player.section("user").set("level", 12); }};
    for (auto& story : stories) {
        INFO(story.window, story.again);
        replayWithMishaps(start, fmt::format("{}; {}", story.window, story.again).c_str(), [&](Game& game, const Mishap& mishap) {
            CHECK((mishap.wasTold || mishap.isLost));
            checkPieces(game);
            if (mishap.isLost) game.play("key back; wait .5");  // the word that the connection is gone
            if (!mishap.isLost) {
                game.play(story.again);
                CHECK(game.sent("user.equip").size() == 2);
            }
            checkPieces(game);
            checkSameStock(game);
        });
    }
}

// Equipment from the city, by taps.
#include "tests/test.h"
#include "controller/city/cityShorthands.h"
#include "controller/equipment/QJEquipmentController.h"
#include "controller/items/ToolController.h"
#include "controller/queue/QueueController.h"
#include "records/data.h"
#include "server/equipment/equipment.h"
#include "engine/scene/event.h"
#include "engine/scene/node.h"
#include "server/stock.h"
#include "tests/game.h"

namespace {
constexpr int kPlate = 220010, kOil = 200050;
QJEquipmentController& equipment() { return *QJEquipmentController::getInstance(); }
int held(int item) { return ToolController::getInstance()->getToolInfoById(item).getCNT(); }
int armory() { return buildings().getMaxLvBuildByType(buildingTypes::kForge); }
}

TEST_CASE("from the Armory's ring to a piece that the lord wears") {
    Game game({.level = 12});
    game.play(fmt::format("tap {}; until FunBuildBtnsView 3; wait .6", armory()));
    game.play("tap Forge; until QJEquipmentSetView 3; wait .4; tap Foreman's set; until EquipListView 3; wait .4; tap m_upBtn");
    game.play("until EquipmentManufactureView 3; wait .4");
    CHECK(game.text("m_timeLabel") == "00:52:12");
    CHECK(game.text("m_inBtnGoldNum") == "44");
    const int plates = held(kPlate + 2), oil = held(kOil), before = int(equipment().getAllBagEquipments().size());
    game.play("tap m_upBtn; wait 1");
    CHECK(held(kPlate + 2) == plates - 2);  // the best materials
    CHECK(held(kOil) == oil - 20);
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
    game.play("tap Wear it now; until EquipWareroomView 3; wait .5; tap m_itemNode1; wait .4; tap m_equipment; wait .6");
    CHECK_FALSE(equipment().findOnEquipByIndex(1).empty());
    CHECK(data().playerInfo->equipPower > 0);
    CHECK(data().playerInfo->equipPower == server::equipmentPower(game.player()));
}

TEST_CASE("oil that is short is bought on the way") {
    Game game({.level = 12});
    server::addItem(game.player(), kOil, 17 - server::itemCount(game.player(), kOil));
    server::addGold(game.player(), 74 - server::goldOf(game.player()));
    game.logInAgain();
    game.play("open EquipmentManufactureView; wait .5");
    CHECK(game.text("m_inBtnGoldNum") == "74");
    const size_t before = equipment().getAllBagEquipments().size();
    game.play("tap m_instantBtn; wait 1");
    CHECK(server::goldOf(game.player()) == 0);
    CHECK(held(kOil) == 0);
    CHECK(equipment().getAllBagEquipments().size() == before + 1);
}

TEST_CASE("one drag orders as many materials as there are free places") {
    Game game({.level = 12});
    game.play("open MaterialSynthesisView; wait .5");
    // The finger goes from the first material over what is being made and along the places, where the third is locked.
    const auto middle = [&](const char* name) {
        Node* node = game.find(name);
        REQUIRE(node);
        return node->convertToWorldSpace(Vec2(node->getContentSize()) / 2);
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
}

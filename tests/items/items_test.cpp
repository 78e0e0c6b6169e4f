#include "tests/cityPlay.h"
#include "tests/wireData.h"

TEST_CASE("an item reads its lists, its name and what it is a part of") {
    Game game;
    CHECK(ToolInfo(*wireData(R"({"make": "4|5"})")).make == std::array{-1, -1, -1});
    CHECK(ToolInfo(*wireData(R"({"make": "4|5|6|7"})")).make == std::array{4, 5, 6});
    CHECK(ToolInfo(*wireData(R"({"type": 3, "name": "102272", "para": "500"})")).getName() == "Lv. 500");

    ToolInfo part(*wireData(R"({"para": "0;0;300"})"));
    part.SetInfoFromServer(*wireData(R"({"count": -5})"));
    CHECK(part.getCNT() == 0);
    CHECK(part.getSpeedUpSeconds() == 300);
    part.SetInfoFromServer(*wireData(R"({"para1": "A\\B", "para2": "1;2\\3", "para3": "10;20\\30;40", "para5": "x"})"));
    CHECK(part.paraMap.size() == 3);
    std::vector<std::string> targets, materials, counts;
    REQUIRE(part.getComposeInfo(targets, materials, counts));
    CHECK(fmt::format("{} {} {}", fmt::join(targets, ""), fmt::join(materials, ""), fmt::join(counts, "")) == "AA 12 1020");
}

TEST_CASE("the bag lists items page by page, and marks what has just come") {
    Game game({.prepare = [](server::Player& player) {
        player.list("items").removeAllObjects();
        setItems(player, itemIds::kSpeedUp1h, 3);
        setItems(player, 999999, 3);
    }});
    CHECK(std::ranges::is_sorted(
        tools().bagList, {}, [](int id) { return std::pair(tools().getToolInfoById(id).page, tools().getToolInfoById(id).orderNum); }));
    CHECK(tools().getTotalCountInBag() == 1);
    CHECK(tools().getHaveItemByTypeId(ToolInfo::kSpeedUp) == itemIds::kSpeedUp1h);
    CHECK(held(999999) == 0);
    CHECK(tools().newGoodsList.empty());

    const Posts marks("msg.has.new.good");
    for (const char* count : {"4", "5"}) game.push("push.item.add", wireData(fmt::format(R"({{"itemId": 200202, "count": {}}})", count)));
    game.push("push.item.add", wireData(R"({"itemId": 210105, "count": 2})"));  // a hero's shards lie elsewhere
    CHECK(held(itemIds::kSpeedUp1h) == 5);
    CHECK(tools().newGoodsList == std::vector{itemIds::kSpeedUp1h});
    CHECK(marks.count == 1);
    game.push("push.item.del", wireData(R"({"itemId": 200202, "count": 0})"));
    CHECK(tools().newGoodsList.empty());
    CHECK(tools().getSPDItem(7) == -1);
    game.push("push.item.add", wireData(R"({"itemId": 200202, "count": 4})"));
    game.reconnect([&] { setItems(game.player(), itemIds::kSpeedUp1h, 0); });
    CHECK(tools().newGoodsList.empty());
}

TEST_CASE("contents of packs and cool-downs come with the login, and by push") {
    Game game({.prepare = [](server::Player& player) {
        player.state->setObject(wireData(R"({"all": [{"cdTimeType": 1, "endTime": 70}]})")->objectForKey("all"), "cdTimeArray");
    }});
    const auto* contents = tools().findToolRewards(itemIds::kSmallCrate);
    REQUIRE((contents && contents->size() == 3));
    CHECK(std::tuple((*contents)[0].id, (*contents)[0].num, (*contents)[1].num) == std::tuple(itemIds::kSpeedUp5m, 5, 2));
    CHECK(tools().cdTimeMap[itemIds::kAllianceRelocation] == 70);
    game.push("push.cdTime.bean", wireData(R"({"cdTimeBean": {"cdTimeType": 2, "buffID": "b", "endTime": 90}})"));
    REQUIRE(tools().buffCoolDowns.contains("b"));
    CHECK(tools().cdTimeMap[itemIds::kAllianceRelocation] == 70);
}

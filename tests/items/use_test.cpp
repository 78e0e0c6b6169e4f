#include "Ext/GUI/YesNoDialog.h"
#include "Ext/JsonConverters.h"
#include "Ext/javaMethods.h"
#include "commands/items/ItemCommands.h"
#include "controller/items/itemHooks.h"
#include "controller/marches/marchActions.h"
#include "controller/world/WorldController.h"
#include "records/core/EffectState.h"
#include "records/items/SacrificeInfo.h"
#include "records/troops/TroopState.h"
#include "server/items/states.h"
#include "server/marches/march.h"
#include "server/stock.h"
#include "tests/cityPlay.h"
#include "tests/mishaps.h"
#include "tests/ownData.h"
#include "tests/wireData.h"
#include "view/items/itemWindows.h"

static void use(Game& game, int item, int count = 1) {
    tools().useTool(item, count);
    game.wait(1);
}
static std::string nameOf(int item) { return tools().getToolInfoById(item).getName(); }

TEST_CASE("two boxes show what they gave, and what is gained meanwhile is kept") {
    Game game({.level = 12});
    game.play("server item 200501 2; server item 200200 1; wait .2");
    use(game, itemIds::kSmallCrate, 2);
    CHECK(game.text("m_labCount1") + game.text("m_labCount2") + game.text("m_labCount3") == "+10+4+4");
    CHECK(game.text("m_labDes1") == nameOf(itemIds::kSpeedUp5m));
    CHECK(held(itemIds::kSpeedUp5m) == 11);
    CHECK(held(itemIds::kSmallCrate) == 0);

    game.play("server item 200200 30; wait .2; tap 320,40; wait 2");
    CHECK(!game.find("ChestUseView"));
    CHECK(held(itemIds::kSpeedUp5m) == 30);
    checkSameStock(game);
}

TEST_CASE("a chest names and pictures its rewards alike, however they are sorted, and counts items from what was held") {
    Game game({.level = 12});
    game.play("server item 200202 2; wait .2");
    const int food = data().resourceInfo.food;
    showChest(*wireData(fmt::format(R"({{"reward": [{{"type": 7, "value": {{"itemId": 200202, "count": 7}}}}, {{"type": 6, "value": 40}},
                                        {{"type": 3, "value": 12500, "total": {}}}]}})",
                                    food + 12500)));
    game.wait(1);
    CHECK(game.text("m_labCount1") + game.text("m_labCount2") + game.text("m_labCount3") == "+5+40+12,500");
    CHECK(game.text("m_labDes2") == lang("107509"));
    CHECK(data().resourceInfo.food == food + 12500);
}

TEST_CASE("a locked chest takes its keys, and opens not without them") {
    Game game({.level = 12});
    game.play("server item 200511 3; server item 200521 5; wait .2");
    use(game, itemIds::kLockedCrate, 3);
    CHECK(game.find(lang("102198")));
    CHECK(held(itemIds::kLockedCrate) == 3);
    closeAllWindows();
    use(game, itemIds::kLockedCrate, 2);
    CHECK(game.find("ChestUseView"));
    CHECK(held(200521) == 1);
    checkSameStock(game);
}

TEST_CASE("who is in an alliance can tell it what a rare chest gave") {
    Game game({.level = 12});
    game.play("server item 200512 1; server item 200522 1; wait .2");
    data().playerInfo->allianceId = "7";
    use(game, 200512);
    game.answer("al.msg", Dictionary::create());
    game.play("wait 1; tap m_shareBtn; wait .5");
    REQUIRE(game.sent("al.msg").size() == 1);
    CHECK(game.sent("al.msg")[0]->getString("msg").starts_with(lang("88160010") + "\n"));
    CHECK(game.sent("al.msg")[0]->getInt("post") == 18);
}

TEST_CASE("each kind of item does what it says, on both sides") {
    Game game({.level = 12});
    const struct {
        int item;
        double (*figure)();
        double gain;
    } cases[] = {
        {200816, [] { return double(data().resourceInfo.food); }, 50000},
        {200620, [] { return double(sacrificeInfo().freeFromItem); }, 2},
        {200621, [] { return double(troopState().armyMap.at("107000").free); }, 200},
        {itemIds::kVipPoints100, [] { return double(data().playerInfo->vipScore); }, 200},
        {200602, [] { return double(held(itemIds::kScrap)); }, 8},
        {itemIds::kGatheringBoost8h, [] { return double(CCCommonUtils::getEffectValueByNum(65)); }, 50},
    };
    for (auto& each : cases) {
        INFO(each.item);
        game.play(fmt::format("server item {} 3; wait .2", each.item));
        const double before = each.figure();
        use(game, each.item, 2);
        CHECK(each.figure() - before == each.gain);
        CHECK(held(each.item) == 1);
        closeAllWindows();
        game.logInAgain();
        CHECK(each.figure() - before == each.gain);
    }
}

TEST_CASE("the server knows what to do with each item that has a button in the bag") {
    Game game({.level = 30});
    for (auto& [id, record] : *server::configGroup("goods")) {
        const Dictionary& item = *static_cast<Dictionary*>(record);
        constexpr int kOwnRequests = 1, kMarches = 32;  // types that other requests take
        if (item.getInt("use") != 1 || isOneOf(item.getInt("type"), {kOwnRequests, kMarches})) continue;
        INFO(id.view());
        const std::string uuid = server::addItem(game.player(), item.getInt("id"), 1)->getString("uuid");
        CHECK(game.as(game.player(), "item.use", fmt::format(R"({{"uuid": "{}", "num": 1}})", uuid)).getString("errorCode") != "E100008");
    }
}

TEST_CASE("a use that can't work is stopped before it is sent") {
    Game game({.level = 3});
    game.play("server item 200321 1; server item 208016 1; server item 200301 2; wait .2");
    for (auto [item, count, level] :
         {std::tuple{200321, 1, 8}, {itemIds::kRedPacket, 1, 6}, {itemIds::kFuel10k, 3, 0}, {itemIds::kFuel10k, 0, 0}}) {
        CHECK(!tools().useTool(item, count));
        game.wait(1);
        if (level) CHECK(game.find(lang("104917", level, nameOf(item))));
        game.wait(4);
    }
    CHECK(game.sent("item.use").empty());
}

TEST_CASE("the server refuses odd counts and what is no item") {
    Game game({.level = 12});
    game.play("server item 200301 5");
    const int goldBefore = server::goldOf(game.player());
    for (const char* count : {"0", "-1", "2000000000"})
        for (auto [request, what] : {std::pair{"item.use", R"("uuid": "item200301")"},
                                     {"item.buy", R"("itemId": "200301")"},
                                     {"item.buyAndUse", R"("itemId": "200301")"},
                                     {"item.compose", R"("itemId": "200601")"},
                                     {"merge.item.buy", R"("itemid": "200202")"}}) {
            INFO(request, " ", count);
            const std::string json = fmt::format(R"({{{0}, "num": {1}, "pernum": {1}, "itemnum": {1}}})", what, count);
            CHECK(game.as(game.player(), request, json).has("errorCode"));
        }
    CHECK(game.as(game.player(), "item.buy", R"({"itemId": "9160301", "num": 1})").has("errorCode"));  // a row of the merchant
    CHECK(game.as(game.player(), "status.remove", R"({"statusId": 500004})").has("errorCode"));
    CHECK(server::goldOf(game.player()) == goldBefore);
    CHECK(server::itemCount(game.player(), itemIds::kFuel10k) == 5);
}

TEST_CASE("a shield warns half an hour before its end, asks before it replaces one, and survives a login") {
    Game game({.level = 12});
    std::vector<int> notices;
    JavaBridge::getInstance().provide(java::notices::kClass, "pushNotification", [&](const std::vector<JavaValue>& args) {
        if (std::get<int>(args[0]) == 20160428) notices.push_back(std::get<int>(args[1]));
        return JavaValue();
    });
    game.play("server state 500004 0; server item 200401 1; server item 200402 1; wait .2");
    use(game, itemIds::kShield8h);
    REQUIRE(notices.size() == 1);
    CHECK(std::abs(notices[0] - 27000) <= 1);

    use(game, itemIds::kShield1d);
    CHECK(game.find(lang("101432")));
    CHECK(held(itemIds::kShield1d) == 1);
    game.play("tap m_btnOk; wait 1");
    CHECK(tools().runningState(ToolInfo::kShield)->stateId == 500001);
    CHECK(effectState().stateEndTimeMap[500000] == 0);

    game.logInAgain();
    game.wait(1);
    REQUIRE(tools().runningState(ToolInfo::kShield));
    CHECK(tools().runningState(ToolInfo::kShield)->endTime == server::stateEnd(game.player(), 500001));
    CHECK(data().playerInfo->protectEndTime == server::stateEnd(game.player(), 500001));
    JavaBridge::getInstance().provide(java::notices::kClass, "pushNotification", [](auto&) { return JavaValue(); });
}

TEST_CASE("both sides refuse a shield while a march is out, a weaker boost, and a drink at full stamina") {
    Game game({.level = 12});
    game.play("server item 200401 1; server item 200381 1; server item 200379 1; server item 200411 1; server item 200427 1; wait .2");
    use(game, itemIds::kGatheringRush4h);
    server::Player& anna = game.addLord("Anna", 12);
    game.play("close; server for Anna state 500004 0");
    sendScout(server::cityOf(anna), 0);
    game.wait(.5);
    REQUIRE(world().marches.size() == 1);
    game.forgetSent();
    for (auto [item, why] : {std::pair{itemIds::kShield8h, "101439"},
                             {itemIds::kGatheringBoost8h, "101433"},
                             {itemIds::kStamina, "103746"},
                             {200379, "103746"}}) {
        INFO(item);
        server::addStamina(game.player(), 100 - server::staminaOf(game.player()).points);
        world().stamina.points = 100;
        use(game, item);
        CHECK(game.find(lang(why)));
        const std::string request = fmt::format(R"({{"uuid":"{}","num":1}})", tools().getToolInfoById(item).uuid);
        CHECK(game.sent("item.use").empty());
        CHECK(game.as(game.player(), "item.use", request).getString("errorCode") == why);
        closeAllWindows();
        game.skip(4, 1);
    }
}

TEST_CASE("a pushed state is filed under its own kind, and leaves another state's effect alone") {
    Game game({.level = 12});
    game.play("server state 510080 3600; wait .2");
    game.push("status.push", wireData(R"({"effectState": {"510140": 2000000000000, "startTime": 5},
                                          "status": [{"effNum": 65, "effVal": 7, "stateId": 510140}]})"));
    CHECK(tools().stateMap.at(8).stateId == 510080);
    CHECK(tools().stateMap.at(14).startTime == 5);
    CHECK(!tools().stateMap.contains(ToolInfo::kSkin));
    CHECK(effectState().statusEffectMap[65].size() == 2);
}

TEST_CASE("a skin downloads, shows, survives a restart, comes back when it may not go, and ends on time") {
    Game game({.level = 12});
    auto worn = [&] { return game.find("castle skin_keep") != nullptr; };
    game.play("server item 200701 1; wait .2");
    use(game, 200701);
    game.wait(4);
    CHECK(worn());
    game.logInAgain();
    CHECK(worn());

    game.refuse("status.remove");
    tools().cancelCustomSkin();
    CHECK(!worn());
    game.wait(1);
    CHECK(worn());
    closeAllWindows();

    game.play("server state 510901 20; wait 18");
    CHECK(worn());
    game.wait(3);
    CHECK(!worn());
}

TEST_CASE("the rename card goes only when the server agrees") {
    Game game({.level = 12});
    game.play("server item 200021 1; wait .2");
    game.refuse("user.modify.nickName");
    tools().useItemChnageName(itemIds::kNameCard, "Rex");
    game.wait(1);
    CHECK(held(itemIds::kNameCard) == 1);
    game.answer("user.modify.nickName", Dictionary::create());
    tools().useItemChnageName(itemIds::kNameCard, "Rex");
    game.wait(1);
    CHECK(held(itemIds::kNameCard) == 0);
    CHECK(data().playerInfo->name == "Rex");
}

TEST_CASE("an item's version is compared piece by piece") {
    Game game;
    const std::string own = std::exchange(data().versionName, "1.9.0");
    for (auto [version, needsUpdate] : {std::pair{"", false}, {"1.10.0", true}, {"0.20.1", false}, {"1.9.0", false}, {"1.9", true}})
        CHECK(ToolController::isNewVersionGoods(version) == needsUpdate);
    data().versionName = own;
}

TEST_CASE("counts that a lost answer left wrong are put right") {
    Game game({.level = 12});
    game.play("server item 200301 5; wait .2");
    game.answer("item.use", nullptr);
    tools().useTool(itemIds::kFuel10k, 2);
    server::addItem(game.player(), itemIds::kFuel10k, -2);
    game.skip(60);
    CHECK(held(itemIds::kFuel10k) == 3);
}

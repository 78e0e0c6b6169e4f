#include "Ext/sceneIds.h"
#include "controller/core/SceneController.h"
#include "records/heroes/HeroState.h"
#include "server/alliance/alliance.h"
#include "storePlay.h"

namespace {
std::string wayTaken;
void noteWay(int itemId) { wayTaken = std::to_string(itemId); }

void chooseOnly(Game& game, int item, int count = 1) {
    game.play("close; wait .5");
    for (auto& [id, tool] : tools().getTools())
        if (tool.getCNT() > 0) game.play(fmt::format("server item {} 0", id));
    game.play(fmt::format("server item {} {}; wait .2", item, count));
    openStore(StoreTab::bag);
    game.play(fmt::format("wait .4; tap item{}; wait .2", item));
}
}

TEST_CASE("the bag's panel opens, moves and closes, and the last piece vanishes") {
    Game game({.level = 12, .prepare = emptyBag});
    for (int item :
         {itemIds::kSpeedUp5m, itemIds::kSpeedUp15m, itemIds::kSpeedUp1h, itemIds::kSpeedUp3h, itemIds::kGatheringBoost8h, 200735})
        game.play(fmt::format("server item {} 1", item));
    game.play("tap m_storeBG; wait .5");
    CHECK(!game.find("item200735"));
    game.play("tap item200201; wait .2");
    CHECK((game.find("m_desNode") && !game.find("m_useBtn")));
    game.play("tap item200411; wait .2");
    CHECK(game.text("m_nameLabel") == tools().getToolInfoById(itemIds::kGatheringBoost8h).getName());
    CHECK(std::ranges::count_if(findNodes("m_desNode"), isOnScreen) == 1);
    game.play("tap item200411; wait .2");
    CHECK(!game.find("m_desNode"));
    game.play("tap item200411; wait .2; tap 320,1100; wait .2");
    CHECK(!game.find("m_desNode"));

    game.play("tap item200411; wait .2; tap m_useBtn; wait .4");
    agree(game);
    game.wait(1.5);
    CHECK(held(itemIds::kGatheringBoost8h) == 0);
    CHECK((!game.find("item200411") && !game.find("m_desNode")));
    game.play("server item 200411 1; wait 1.2");  // a march brings one
    CHECK(game.find("item200411"));
}

TEST_CASE("the bag leads to the gift writer, and an ally's items to the members") {
    Game game({.level = 12, .prepare = emptyBag});
    foundWolves(game.player());
    game.logInAgain();
    const struct {
        int item;
        bool asks;
        const char* window;
    } cases[] = {{itemIds::kGiftBox, false, "MailWritePopUpView"},
                 {itemIds::kPresentForAlly, false, "AllianceInfoMembersView"},
                 {200736, true, "AllianceInfoMembersView"}};
    for (auto& each : cases) {
        INFO(each.item);
        chooseOnly(game, each.item);
        game.play("tap m_useBtn; wait .4");
        if (each.asks) agree(game);
        game.wait(0.4);
        CHECK(topWindow().ends_with(each.window));
    }
    chooseOnly(game, itemIds::kAllianceRelocation);
    game.play("tap m_useBtn; wait .4");
    CHECK(says(game, lang("relocation_of_leader")));
}

TEST_CASE("each rule of the use button") {
    Game game({.level = 12, .prepare = emptyBag});
    for (int id : {itemIds::kGiftBox, itemIds::kLoudspeaker, itemIds::kNameCard, itemIds::kPortraitCard, itemIds::kRedPacket})
        addItemWay({.id = id, .use = noteWay});
    addItemWay({.type = 3, .type2 = 16, .use = noteWay});
    enum Outcome { window, way, request, hint };
    const struct {
        int item;
        const char* question;  // null: none is asked
        Outcome outcome;
        const char* what;
    } cases[] = {
        {itemIds::kLoudspeaker, nullptr, way, "200011"},
        {itemIds::kGiftBox, nullptr, way, "200010"},
        {itemIds::kRedPacket, nullptr, way, "208016"},
        {itemIds::kSealedArmyChest, nullptr, window, "PropNewUseChestsView"},
        {itemIds::kLockedCrate, nullptr, window, "PropUseChestsView"},
        {itemIds::kExp, nullptr, way, "200382"},
        {itemIds::kFood10k, nullptr, window, "ToolNumSelectView"},
        {itemIds::kWelcomeCrate, nullptr, window, "ChestUseView"},
        {itemIds::kAllianceRelocation, nullptr, hint, "170441"},
        {itemIds::kPresentForAlly, nullptr, hint, "79011086"},
        {itemIds::kFarmBoost, "104920", request, "building.addOutPut"},
        {itemIds::kNameCard, "104955", way, "200021"},
        {itemIds::kPortraitCard, "104955", way, "200026"},
        {200736, "104955", hint, "79011200"},
        {itemIds::kGatheringRush4h, "104955", request, "item.use"},
        {itemIds::kMovingPermit, "104955", window, ""},
    };
    for (auto& each : cases) {
        INFO(each.item);
        chooseOnly(game, each.item);
        game.forgetSent();
        wayTaken.clear();
        game.play("tap m_useBtn; wait .4");
        if (each.question) {
            CHECK(game.find(lang(each.question).substr(0, lang(each.question).find('{'))));
            agree(game);
        }
        game.wait(0.4);
        if (each.outcome == window) CHECK(topWindow() == each.what);
        else if (each.outcome == way) CHECK(wayTaken == each.what);
        else if (each.outcome == hint) CHECK(says(game, lang(each.what)));
        else CHECK(std::pair(game.sent(each.what).size(), held(each.item)) == std::pair(size_t(1), 0));
    }
    CHECK(buildings().isMoveMode());
    game.play("key back; wait .5");
    sceneSwitch().gotoScene(kIslandScene);  // its buildings stay where they are
    game.wait(4);
    chooseOnly(game, itemIds::kMovingPermit);
    game.play("tap m_useBtn; wait .4");
    agree(game);
    CHECK(says(game, lang("108895")));
    CHECK(!buildings().isMoveMode());
}

TEST_CASE("a question keeps its item, a running boost is asked about once, and prisoners are warned of") {
    Game game({.level = 12, .prepare = emptyBag});
    game.play("server state 510080 600");
    chooseOnly(game, itemIds::kGatheringRush4h);
    game.play("tap m_useBtn; wait .4; server item 200200 3; wait .2");
    postNotification("msg_refreash_tool_data");  // the rows are filled anew under the question
    agree(game);
    CHECK(says(game, lang("101432")));
    agree(game);
    CHECK(std::pair(held(itemIds::kGatheringRush4h), held(itemIds::kSpeedUp5m)) == std::pair(0, 3));
    CHECK(topWindow() == "StoreView");

    HeroInfo& convict = heroState().heroMap["777_240001"];
    convict.heroUid = "777";
    convict.heroState = HERO_CAPTURED;
    chooseOnly(game, itemIds::kShield8h);
    game.play("tap m_useBtn; wait .4");
    CHECK(says(game, lang("78000190")));
}

TEST_CASE("an item that goes bad tells how long it keeps, and is gone then") {
    Game game({.level = 12, .prepare = emptyBag});
    chooseOnly(game, 200734);
    game.wait(2);
    CHECK(textIn(game, "m_desNode", "m_timeLabel").substr(0, 18) == "Valid for 2d 23:59");
    game.play("close");
    game.jump(3 * 86400 + 5);
    game.wait(2);
    CHECK(held(200734) == 0);
}

TEST_CASE("a boost that is refused or lost is back in the bag") {
    auto story = [](Game& game) {
        chooseOnly(game, itemIds::kFarmBoost);
        game.play("tap m_useBtn; wait .4");
        agree(game);
    };
    replayWithMishaps({.level = 12, .prepare = emptyBag}, story, [](Game& game, const Mishap& mishap) {
        if (mishap.request == "building.addOutPut") CHECK((held(itemIds::kFarmBoost) == 1 && game.find("item200028")));
    });
}

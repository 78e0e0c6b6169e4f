/*
 * Tries the kit's rewards, slots, badges and requests as a player would meet them and checks what
 * then stands on the screen. Apart from the first test, which only parses, each one has its own
 * Game, drives it by short scripts or by posts, and looks nodes up by name. Replies arrive in game
 * time, so what they bring is checked after a wait.
 */
#include "records/items/itemIds.h"
#include "tests/test.h"
#include "Ext/GUI/PopupViewController.h"
#include "Ext/JsonConverters.h"
#include "tests/game.h"
#include "view/kit/kit.h"

static Dictionary* kitJson(const char* text) { return CCJSONConverter::sharedConverter()->dictionaryFrom(text); }

TEST_CASE("a reward reads the same in each of the server's forms") {
    // An amount can exceed 32 bits, as 5000000000 does. Where the value is an object, rewardAdd
    // wins over count: 9 and 4 give 4. For kEquip the bare value is the id, and the amount becomes
    // 1.
    const std::pair<const char*, Reward> cases[] = {
        {R"({"type": 3, "value": "5000000000"})", {Reward::kFood, 0, 5000000000}},
        {R"({"t": 0, "v": 40})", {Reward::kWood, 0, 40}},
        {R"({"t": 7, "v": 2, "id": 200200})", Reward::item(itemIds::kSpeedUp5m, 2)},
        {R"({"type": 7, "value": {"id": 200200, "num": 3}})", Reward::item(itemIds::kSpeedUp5m, 3)},
        {R"({"type": 7, "value": {"itemId": 200200, "count": 9, "rewardAdd": 4}})", Reward::item(itemIds::kSpeedUp5m, 4)},
        {R"({"type": 14, "value": 1010010})", {Reward::kEquip, 1010010, 1}},
    };
    for (auto& [json, reward] : cases) {
        INFO(json);
        CHECK(Reward::from(*kitJson(json)) == reward);
    }
    // An entry without a count is left out, so 200301 gives nothing.
    CHECK(itemRewardsOf("200200;5|200301|200311;2") == Rewards{Reward::item(itemIds::kSpeedUp5m, 5), Reward::item(itemIds::kFood10k, 2)});
}

TEST_CASE("the sample window: tabs turn pages, a slot tells what it is, and the own row stays in sight") {
    Game game;
    game.play("open KitSample; wait 0.5");
    CHECK(game.find("m_ownRow"));
    CHECK(game.text("m_badgeCount") == "2");
    game.play("tap m_tab1; wait 0.2");
    CHECK(!game.find("m_ownRow"));
    CHECK(game.find("m_heading"));
    game.play("tap m_itemNode; wait 0.2");
    CHECK(game.text("m_detailName") == rewardName(Reward::item(200503)));
    closeAllWindows();
    game.wait(0.5);
    CHECK(!game.find("m_detailName"));
}

TEST_CASE("a slot tells a speed-up's time in the player's language") {
    Game game;
    game.play("language zh_CN; open KitSample; wait 0.5");
    // The search takes in the quotation marks, so a longer text such as 11小时 would not pass for
    // one hour.
    CHECK(game.play("tree").find("\"1小时\"") != std::string::npos);
}

TEST_CASE("a badge follows its notification, and catches up after it was off the screen") {
    Game game;
    int count = 0;
    CCSafeObject<PopupBaseView> window = createNode<PopupBaseView>();
    window->setContentSize({640, 800});
    Badge* badge = Badge::on(window, [&] { return count; }, {"kit.changed"});
    badge->setPosition(300, 300);
    openPanel(window);
    CHECK(!badge->isVisible());
    count = 120;
    postNotification("kit.changed");
    CHECK(game.text("m_badgeCount") == "99+");
    openPanel(createNode<PopupBaseView>());
    game.wait(1);
    // Changed without a post, while another panel covers the window: the badge can learn of the 3
    // only by asking again when its window returns.
    count = 3;
    PopupViewController::getInstance()->goBackPopupView();
    game.wait(1);
    CHECK(game.text("m_badgeCount") == "3");
}

TEST_CASE("what a request tells: a window while it is open, a list's newest request alone, and what is held always") {
    Game game;
    // Static, so that the lambda passed to holding can reach it without a capture.
    static std::string told;
    CCSafeObject<PopupBaseView> window = createNode<PopupBaseView>();
    openDialog(window);
    Node* area = Node::create();
    area->setContentSize({600, 400});
    window->addChild(area);
    ListOf<RewardRow> list;
    list.make(area, {600, 72}, nullptr, {.empty = "115204"});
    auto send = [&](std::string name, bool refused) {
        if (refused) game.refuse("kit." + name);
        else game.answer("kit." + name, kitJson(R"({"n": "7"})"));
        Request::make("kit." + name)
            ->silently()
            ->fills(list)
            ->then(window, [&, name](const Dictionary& params) { told += name + params.getString("n") + " ", list.show(Rewards()); })
            ->orElse(window, [name] { told += name + "! "; })
            ->then(holding(name, [](const std::string& held) { told += "(" + held + ") "; }))
            ->send();
    };
    // The wait comes first so that the replies are in; then the log is handed over and emptied for
    // the next check.
    auto heard = [&] { return game.wait(1), std::exchange(told, ""); };

    send("a", false);
    send("b", false);
    CHECK(!game.find("m_listNote"));
    // Both requests fill the same list, so a's answer never reaches the window's handler, while
    // what a holds still runs. The 7 is n from the reply.
    CHECK(heard() == "(a) b7 (b) ");
    CHECK(game.text("m_listNote") == lang("115204"));
    send("c", true);
    // A refusal runs orElse alone, so no (c) follows.
    CHECK(heard() == "c! ");
    CHECK(!list.isWaiting());
    send("d", false);
    window->closeSelf();
    // The window has gone before the reply, which leaves only the held handler to run.
    CHECK(heard() == "(d) ");
}

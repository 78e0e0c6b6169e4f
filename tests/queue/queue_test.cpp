// Queues, the builders' cells, speed-ups and hiring, against the game server.
#include "Ext/QJCommonUtils.h"
#include "controller/core/SceneController.h"
#include "controller/world/WorldController.h"
#include "desktop/screen_names.h"
#include "engine/host/settings.h"
#include "records/queue/QueueState.h"
#include "scene/cropscene/DozizedoScene.h"
#include "scene/cropscene/FunBuildBtnsView.h"
#include "tests/cityPlay.h"
#include "tests/wireData.h"
#include "view/queue/AcceleratePropsView.h"
#include "view/queue/BuildQueueCell.h"

namespace {
// Fills hooks for the length of a test.
template <class Hooks> struct Filled {
    Hooks &hooks, usual = hooks;
    ~Filled() { hooks = usual; }
    Hooks* operator->() { return &hooks; }
};

// The two cells without the HUD, which would make them anew at each notice.
struct Builders {
    CCSafeObject<BuildQueueCell> first = BuildQueueCell::create(kFirstBuilder), second = BuildQueueCell::create(kSecondBuilder);
    // Takes the HUD away first, so that its own cells don't answer the taps or notices beside
    // these two.
    Builders() {
        SceneController::getInstance()->removeGUI();
        first->setPosition(60, 700);
        second->setPosition(60, 600);
        for (Node* cell : {first.get(), second.get()}) SceneController::getInstance()->getLevelNode(3)->addChild(cell);
    }
    // The cells hang in a layer that outlives this object, so they are taken out by hand. One test
    // relies on it to replace its cells halfway.
    ~Builders() {
        first->removeFromParent();
        second->removeFromParent();
    }
};
// Bound to the positions set in Builders: 15 above a cell's y for the builder (700 gives 715, 600
// gives 615) and 30 below it for the button (670).
constexpr const char *kTapFirst = "tap 60,715", *kTapFirstButton = "tap 60,670", *kTapSecond = "tap 60,615";

// Shows the job of kFarm in the first builder's queue, so upgrade() must have started one before.
AcceleratePropsView* openSpeedUps(Game& game) {
    auto* view = AcceleratePropsView::create(AcceleratePropsView::kBuilding, kFarm, kFirstBuilder);
    openPanel(view);
    game.wait(0.5);
    return view;
}
Game::Start cityWith(std::map<int, int> items) {
    // Captures the items by value, because the function runs later, when the game prepares its
    // player. The stock is emptied first, so that held() gives exact numbers.
    return farmCity([items](server::Player& player) {
        foundWolves(player);  // else the window's first row offers one
        player.list("items").removeAllObjects();
        for (auto [item, count] : items) setItems(player, item, count);
    });
}
}

TEST_CASE("a rented builder takes any job while his rent lasts") {
    const FarmTime time(3600);
    Game game(farmCity());
    upgrade(game);
    // The rent of 100 seconds is far shorter than the job of 3600, so the first subcase also shows
    // that a job may outlast the rent in which it begins.
    rentSecondBuilder(game, 100);
    SUBCASE("it lasts") {
        upgrade(game, kOtherFarm);
        CHECK(queue(kSecondBuilder).key == std::to_string(kOtherFarm));
    }
    SUBCASE("it is over") {
        // One second past the rent. With the first builder still at the first farm, no queue is
        // left for the second.
        game.skip(101);
        CHECK(queues().canMakeItemByType(0, 3600) == QUEUE_NONE);
        upgrade(game, kOtherFarm);  // the windows ask first; the controller leaves it to the server
        CHECK(game.find(lang("E100009")));
        CHECK(building(kOtherFarm).state != buildingState::upgrading);
        CHECK(queue(kFirstBuilder).key == std::to_string(kFarm));
    }
}

TEST_CASE("a rent is paid in whole units, once, and can be tried again after a failure") {
    Game game(farmCity());
    const int before = gold();
    int& unit = buildings().buildingBase[FunBuildController::kRentSeconds];
    // A unit of zero seconds can't be divided by, so a rent must then send nothing. The usual
    // value is put back right after the call, because the table is shared.
    const int usual = std::exchange(unit, 0);
    queues().rentQueue(kSecondBuilder, 1000, true);
    unit = usual;
    game.wait(0.2);
    CHECK(game.sent("queue.rent").empty());

    // The request gets no answer and runs into the time-out. The second call falls into that wait
    // and must not send another; afterwards the waiting sign has to be gone, or the player would
    // be stuck.
    game.answer("queue.rent", nullptr);
    queues().rentQueue(kSecondBuilder, usual, true);
    queues().rentQueue(kSecondBuilder, usual, true);
    game.skip(kTimeOut);
    CHECK(game.sent("queue.rent").size() == 1);
    CHECK_FALSE(game.find("WaitInterface"));

    // One second more than a unit is charged as two units, 500 gold at 250 each, and the builder
    // stays for twice the usual time. The tolerance covers the time that passes between the rent
    // and the check.
    queues().rentQueue(kSecondBuilder, usual + 1, true);
    game.wait(0.2);
    CHECK(gold() == before - 500);
    CHECK(queue(kSecondBuilder).endTime - data().getWorldTime() == doctest::Approx(2 * usual).epsilon(0.0001));
}

TEST_CASE("jobs that are over end as their kind says") {
    Game game;
    const struct {
        int type, qid;
        // True where the finished job stays in its row until the player collects it; the other
        // kinds clear their row by themselves.
        bool waits;
    } cases[] = {{1, 4201, true}, {3, 5401, false}, {6, 3701, false}, {29, 3001, true}, {77, 7801, false}};
    // The jobs all arrive with qid 1, yet are looked up below under their own numbers: the row
    // follows from the type. They end five seconds from now, given in milliseconds.
    for (auto& each : cases)
        queues().addQueueInfo(
            *wireData(fmt::format(R"({{"qid": 1, "type": {}, "uuid": "q{}", "updateTime": {:.0f}, "itemObj": {{"itemId": 107000}}}})",
                                  each.type,
                                  each.type,
                                  (game.now() + 5) * 1000)));
    // Three seconds in, nothing is due yet. After five more the jobs are over, and the research
    // must have been reported exactly once.
    game.wait(3);
    CHECK(game.sent("science.upgrade").empty());
    game.wait(5);
    REQUIRE(game.sent("science.upgrade").size() == 1);
    CHECK(game.sent("science.upgrade")[0]->getString("itemId") == "107000");
    CHECK(game.sent("hospital.cure.done").size() == 1);
    for (auto& each : cases) CHECK(queue(each.qid).hasJob() == each.waits);
    CHECK(queues().getCanRecQidByType(1) == 4201);

    // A reserved row is not free for a new job, but it doesn't count as a job at work either.
    queue(3701).key = QueueInfo::kReserved;
    CHECK(queues().canMakeItemByType(6, 1) == QUEUE_NONE);
    CHECK(queues().getQueueNumByType(6) == 0);
}

TEST_CASE("after thousands of marches seen, an own one still has a row of its own") {
    Game game;
    auto& marches = world().marches;
    const size_t rows = queueState().queueMap.size();
    // Tag 1101 would land on 3701 and 1601 on 4201, rows that already belong to other queues. The
    // last two checks make sure that those kept their type.
    const std::set<int> own = {5, 101, 1101, 1601, 2000};  // 2600 more would be the queues of hiring, research and infantry
    for (int tag = 1; tag <= 2000; ++tag) {
        MarchInfo& march = marches["m" + std::to_string(tag)];
        march.tag = tag;
        march.owner = own.contains(tag) ? kOwnMarch : kForeignMarch;
        march.endTime = (game.now() + 60) * 1000;
        queues().addMarchQueueInfo("m" + std::to_string(tag));
    }
    // A march that isn't known must add no row, nor may the 1995 foreign ones: the map grows by
    // the five own marches.
    queues().addMarchQueueInfo("unknown");
    CHECK(queueState().queueMap.size() == rows + own.size());

    marches["m1101"].state = kMarchStaying;
    marches["m1101"].targetType = kResourceTile;
    // While a march stays on a resource tile its row changes type and takes its end from the
    // gathering, not from `endTime`. The odd value makes the source easy to tell.
    marches["m1101"].gatherStart = 9e12;
    queues().updateMarchQueueInfo("m1101");
    CHECK(queue(queues().getMarchQueueQid("m1101")).type == 14);
    CHECK(queue(queues().getMarchQueueQid("m1101")).finishTime == 9e12);
    for (int tag : own) queues().removeQueue(queues().getMarchQueueQid("m" + std::to_string(tag)));
    CHECK(queueState().queueMap.size() == rows);
    CHECK(queue(3701).type == queueTypes::kResearch);
    CHECK(queue(4201).type == 1);
}

TEST_CASE("taps on a speed-up count at once, and go out together") {
    const FarmTime time(7200);
    Game game(cityWith({{itemIds::kSpeedUp5m, 4}}));
    upgrade(game);
    openSpeedUps(game);
    const double end = queue().finishTime;
    game.play("tap m_useBtn");
    // Shorter than the minute after which a batch goes out, so the next taps join the first.
    game.skip(30);
    game.play("tap m_useBtn; tap m_useBtn; wait 0.2");
    CHECK(queue().finishTime == end - 900);
    CHECK(held(itemIds::kSpeedUp5m) == 1);
    // 7200 less three times 300 is 6300, or 01:45:00; some 30 seconds have gone by, which leaves
    // about 01:44:30.
    CHECK(game.text("m_timeText").starts_with("01:44:"));
    // That is 85 seconds after the first tap but 55 after the last: the minute starts again with
    // each tap.
    game.skip(55);
    CHECK(game.sent("queue.ccd.m").empty());

    // Makes 62 seconds since the last tap. The three subcases are the ways in which a batch
    // leaves, and the checks below hold for each of them.
    SUBCASE("a minute after the last") { game.skip(7); }
    SUBCASE("when the window closes") { game.play("key back; wait 0.5"); }
    SUBCASE("when the player leaves the game") { game.play("background; wait 1; foreground; wait 1"); }
    REQUIRE(game.sent("queue.ccd.m").size() == 1);
    // One request with the item and its number, not three requests.
    CHECK(game.sent("queue.ccd.m")[0]->getString("itemIDs") == "200200;3");
    CHECK(building(kFarm).updateTime == end - 900);
    closeAllWindows();
    // The login brings the server's state, which must agree with what was shown before and must
    // not cause a second batch.
    game.logInAgain();
    CHECK(game.sent("queue.ccd.m").size() == 1);
    CHECK(queue().finishTime == end - 900);
    CHECK(held(itemIds::kSpeedUp5m) == 1);
}

TEST_CASE("used speed-ups stay used, whatever the server tells before it hears of them") {
    const struct {
        // The server hasn't heard of the three used items, so its totals are too high by three.
        // Told of 5, the game must show 2, which is one more than the 1 that was left.
        const char* what;
        std::function<void(Game&)> happens;
        int gained;
    } cases[] = {
        {"one more is found", [](Game& game) { game.play("server item 200200 5; wait 0.5"); }, 1},
        {"the line drops", [](Game& game) { game.reconnect(); }, 0},
        {"the total comes behind the window's end",
         [](Game& game) {
             closeAllWindows();
             // Brings the old total of 4 after the window has closed and its batch is on the way.
             // The count must stay at 1.
             tools().addTool(itemIds::kSpeedUp5m, 4);
             game.wait(1);
         },
         0},
    };
    for (auto& each : cases) {
        INFO(each.what);
        const FarmTime time(7200);
        Game game(cityWith({{itemIds::kSpeedUp5m, 4}}));
        upgrade(game);
        openSpeedUps(game);
        const double end = queue().finishTime;
        const int before = gold();
        // Three items and the bought hour take off 900 and 3600 seconds. The gold has to hold out
        // against late news just like the items.
        game.play("tap m_useBtn; tap m_useBtn; tap m_useBtn; tap m_buyBtn#2; wait 0.2");  // and an hour for gold
        const int left = gold();
        CHECK(left < before);
        each.happens(game);
        CHECK(held(itemIds::kSpeedUp5m) == 1 + each.gained);
        CHECK(queue().finishTime == doctest::Approx(end - 900 - 3600));
        CHECK(gold() == left);
        closeAllWindows();
        game.wait(1);
        // Once the batch is through, the server has charged the same gold that the window showed.
        CHECK(server::goldOf(game.player()) == left);
        game.logInAgain();
        CHECK(held(itemIds::kSpeedUp5m) == 1 + each.gained);
        CHECK(queue().finishTime == doctest::Approx(end - 900 - 3600));
    }
}

TEST_CASE("the speed-up window lists what fits, and sells what isn't held") {
    constexpr int kForBuilding = 200211;
    const FarmTime time(7000);
    Game game(cityWith({{kForBuilding, 1}, {itemIds::kResearchSpeedUp5m, 1}}));
    upgrade(game);
    AcceleratePropsView* view = openSpeedUps(game);
    // The row that ends a job for free comes first since cityWith() puts the player into an
    // alliance. Without one, the offer to join takes its place, as the end of the test shows.
    CHECK(view->getRows().front() == AcceleratePropsView::kFreeRow);
    // This item isn't held, but is listed to be bought. The research item is held and still left
    // out, because it can't shorten a building job.
    CHECK(std::ranges::count(view->getRows(), itemIds::kSpeedUp5m) == 1);
    CHECK(std::ranges::count(view->getRows(), kForBuilding) == 1);
    CHECK(std::ranges::count(view->getRows(), itemIds::kResearchSpeedUp5m) == 0);

    game.play("tap m_buyBtn; until AccelerateFreeTips; tap 20,20; wait 0.5");  // too early
    // Three gold are one short of the price of 4, so the tap must lead to a question and leave the
    // job alone. The ten seconds below allow for the clock running on.
    const int before = std::exchange(data().playerInfo->gold, 3), left = secondsLeft();
    game.play("tap m_buyBtn#2; until YesNoDialog; key back; wait 0.5");
    CHECK(secondsLeft() > left - 10);
    data().playerInfo->gold = before;
    game.play("tap m_buyBtn#2");
    CHECK(gold() == before - 4);
    // Closing the window must not charge the purchase a second time.
    game.play("key back; wait 0.5");
    CHECK(gold() == before - 4);
    CHECK(secondsLeft() < left - 300);

    game.play("server alliance dissolve; wait 1; close");
    CHECK(openSpeedUps(game)->getRows().front() == AcceleratePropsView::kAllianceRow);
    game.play("tap m_buyBtn; until QJAddAllianceTip 2; wait 1; tap m_btnJoin; until JoinAllianceView 2");
}

TEST_CASE("taps that go on after the last speed-up was used buy none") {
    const FarmTime time(7200);
    Game game(cityWith({{itemIds::kSpeedUp5m, 1}}));
    upgrade(game);
    openSpeedUps(game);
    const int before = gold();
    // The first tap uses the last item, and the second arrives when none is held and the row sells
    // instead. It must not cost gold; a tap after the short pause is meant and does buy.
    game.tapTwice("m_useBtn");
    game.wait(0.6);
    CHECK(gold() == before);
    game.play("tap m_buyBtn#2");
    CHECK(gold() < before);
}

TEST_CASE("a job that is sped to its end completes, and the window goes") {
    const struct {
        int seconds;
        const char* taps;
        size_t batches, free;
    } cases[] = {
        {3000, "tap m_useBtn", 1, 0},                        // an hour is more than enough
        {3800, "tap m_useBtn; wait 1; tap m_buyBtn", 1, 1},  // the rest is free
        {305, "wait 6; tap m_buyBtn", 0, 1},
    };
    for (auto& each : cases) {
        INFO(each.seconds);
        const FarmTime time(each.seconds);
        Game game(cityWith({{itemIds::kSpeedUp1h, 1}}));
        const int before = gold();
        upgrade(game);
        openSpeedUps(game);
        game.play(std::string(each.taps) + "; wait 1.5");
        CHECK(building(kFarm).level == 6);
        CHECK_FALSE(game.find("AcceleratePropsView"));
        CHECK(gold() >= before);
        CHECK(game.sent("queue.ccd.m").size() == each.batches);
        CHECK(game.sent("queue.ccd").size() == each.free);
        // The request that ended the job already brings the result, so the game has no need to ask
        // for it again.
        CHECK(game.sent("queue.finish").empty());
        CHECK(game.sent("build.info").empty());
    }
}

TEST_CASE("several items at once: too few are refused, enough end the job") {
    const FarmTime time(850);
    Game game(cityWith({{itemIds::kSpeedUp5m, 3}}));
    upgrade(game);
    // 0 means refused: four are asked for and three are held, so none may be taken. Three make 900
    // seconds, more than the 850 of the job, and end it.
    CHECK(buildings().costCD(kFarm, "200200", 4, 0) == 0);
    CHECK(held(itemIds::kSpeedUp5m) == 3);
    CHECK(buildings().costCD(kFarm, "200200", 3, 0) == 1);
    game.wait(1);
    CHECK(building(kFarm).level == 6);
    CHECK(held(itemIds::kSpeedUp5m) == 0);
}

TEST_CASE("an ally's help counts on top of taps that aren't sent yet") {
    const FarmTime time(7200);
    Game game(cityWith({{itemIds::kSpeedUp5m, 2}}));
    upgrade(game);
    openSpeedUps(game);
    const double end = queue().finishTime;
    game.play("tap m_useBtn");
    // The server's new end knows of the ally's 60 seconds but not of the tap. The notice must take
    // the unsent 300 off again, which gives 360 in all.
    queue().finishTime = end - 60;
    queue().helpReduceTime = 60;
    postNotification("msg_help_time", Integer::create(kFarm));
    CHECK(queue().finishTime == end - 360);
}

TEST_CASE("a builder's countdown runs down to the new time, and his last minutes are free") {
    const FarmTime time(3600);
    Game game(farmCity());
    Builders builders;
    CHECK(builders.first->getCurrState() == BuildQueueCell::kIdle);
    // Two quick taps on an idle builder must show the hint once, not two on top of each other.
    game.play(std::string(kTapFirst) + "; wait 0.2; " + kTapFirst + "; wait 0.2");
    CHECK(findNodes(lang("102295")).size() == 1);

    REQUIRE(buildings().startUpFunBuild(kFarm));
    builders.first->onEnterFrame(0);
    const double end = std::exchange(queue().finishTime, data().getWorldTime() + 100);
    // A frame goes a tenth of the way to the real 100 seconds: 3600 less 350 is 3250, less 315 is
    // 2935, less 283 is 2652. Frames are run by hand, so that no other one falls in between.
    for (int shown : {3600, 3250, 2935, 2652}) {
        CHECK(textOf(builders.first->getChildren()[0]->getChildByName("m_timeLabel")) == CC_SECTOA(shown));
        builders.first->onEnterFrame(0);
    }
    // Free time goes by the real end, 100 seconds away, while the label is still counting down
    // from far above.
    CHECK(builders.first->isFree());
    queue().finishTime = end;
    game.wait(1);
    CHECK_FALSE(builders.first->isFree());

    game.play("until m_btnSprite 12; " + std::string(kTapFirstButton) + "; until AcceleratePropsView; key back; wait 0.5");
    const int before = gold();
    // Stops two seconds before the free time begins, so the first tap comes too early and sends
    // nothing. The wait of three seconds passes the border, and the same tap then ends the job
    // without gold.
    game.skip(secondsLeft() - QJCommonUtils::getBuildingFreeTime() - 2);
    game.play(std::string(kTapFirst) + "; wait 3");
    CHECK(game.sent("queue.ccd").empty());
    game.play(std::string(kTapFirst) + "; wait 1");
    REQUIRE(game.sent("queue.ccd").size() == 1);
    CHECK(game.sent("queue.ccd")[0]->getInt("isGold") == 0);
    CHECK(building(kFarm).level == 6);
    CHECK(gold() >= before);
    CHECK(builders.first->getCurrState() == BuildQueueCell::kIdle);
}

TEST_CASE("the second builder locks when his rent ends, and asks for room only when something changes") {
    Game game(farmCity());
    rentSecondBuilder(game, 10);
    Builders builders;
    game.wait(1);
    CHECK(builders.second->getCurrState() == BuildQueueCell::kIdle);
    // Counts the notices that ask for room. More than one after the rent's end would mean that the
    // cell repeats them while nothing changes.
    const Posts unfolds("SortQueuePosition");
    while (data().getWorldTime() < queue(kSecondBuilder).endTime) game.wait(0.025);
    CHECK(builders.second->getCurrState() == BuildQueueCell::kLocked);
    game.wait(3);
    CHECK(unfolds.count == 1);
    upgrade(game);
    game.wait(3);
    CHECK(unfolds.count == 2);
}

TEST_CASE("the locked builder is hired for gold or for a card") {
    Game game(cityWith({{itemIds::kSecondBuilder, 1}}));
    data().monthlyCardSwitch = false;  // else the month card is offered in its place
    // Cleared so that the value checked at the end can only come from this hiring.
    UserDefault::getInstance().deleteValueForKey("BuildQueueTime");
    const int before = gold();
    {
        // These cells are gone before the player chooses, so the hiring window must work without
        // the cell that opened it, and the new cells must learn of the result.
        Builders replaced;
        game.play(std::string(kTapSecond) + "; until HireWorkerView");
    }
    Builders builders;
    SUBCASE("gold") {
        game.play("tap m_btnUseDiamond; wait 1");
        CHECK(gold() == before - 250);
        CHECK_FALSE(game.find("HireWorkerView"));
    }
    SUBCASE("card") {
        // The second tap must not use another card: one request goes out and the single card is
        // spent.
        game.play("tap m_btnUseCard; wait 1; tap m_btnUseCard; wait 1");
        CHECK(game.sent("item.use").size() == 1);
        CHECK(held(itemIds::kSecondBuilder) == 0);
        CHECK(gold() == before);
    }
    CHECK(builders.second->getCurrState() == BuildQueueCell::kIdle);
    // 172800 seconds are the two days of one rent; a second may have gone by before the label is
    // read.
    CHECK(std::set{CC_SECTOA(172800), CC_SECTOA(172799)}.contains(game.text("m_hand3Label")));
    CHECK(UserDefault::getInstance().getDoubleForKey("BuildQueueTime") == 12);  // the next reminder
}

TEST_CASE("a builder leads to quests and VIP where there are such") {
    const FarmTime time(400);
    Game game(farmCity());
    game.play("server vip 0 0; wait 1");
    Builders builders;
    // With a chapter under way, an idle builder's tap opens the buttons of a building, where the
    // farm city's builder in the countdown test shows the hint 102295.
    game.play("server chapter 7; wait 1");
    postNotification("buil_queue_usevip");
    game.play("tap m_touchInfo3; until VipDetailView 1; close; wait .5");
    game.play(kTapFirst);
    game.wait(1.5);
    CHECK(DozizedoScene::shown()->getBtnsView().isOpen());  // of the building that the next quest wants
    CHECK_FALSE(game.find(lang("102295")));
    upgrade(game);
    CHECK(game.find(lang("103046")));
}

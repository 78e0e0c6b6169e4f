// Research from the city to the server and back.
#include "view/research/research.h"
#include "Ext/CCCommonUtils.h"
#include "Ext/GUI/PopupViewController.h"
#include "Ext/LocalController.h"
#include "Ext/utils/written.h"
#include "commands/research/ScienceCommands.h"
#include "controller/city/cityDefence.h"
#include "controller/items/ToolController.h"
#include "controller/payment/PayController.h"
#include "controller/queue/QueueController.h"
#include "controller/world/WorldController.h"
#include "desktop/screen_names.h"
#include "desktop/server_hook.h"
#include "engine/host/settings.h"
#include "records/core/EffectState.h"
#include "records/data.h"
#include "records/payment/StoreState.h"
#include "records/research/ScienceField.h"
#include "server/city/city.h"
#include "server/net/GameServer.h"
#include "server/queue/queues.h"
#include "server/research/science.h"
#include "server/stock.h"
#include "tests/mishaps.h"
#include "tests/test.h"
#include "view/research/ScienceQueueCell.h"
#include "view/research/ScienceView.h"

namespace {
constexpr int kCrops = 700100, kWells = 700200, kTools = 710100;

ScienceItemInfo& science(int id) { return *scienceInfo().find(id); }
float effect(int number) { return effectState().effectMap[number]; }  // without VIP and states
std::string popupName(Game& game) {
    return static_cast<Label*>(game.find("SciencePopupView")->findByName("m_headNode")->findByName("m_nameLabel"))->getString();
}
bool isOn(Game& game, const char* name) {
    const auto* button = static_cast<ControlButton*>(game.find(name));
    return button && button->isEnabled();
}
bool says(Game& game, const std::string& words) { return game.play("tree").find(words) != std::string::npos; }

// Of the level that an id means, 700102: by the kind of resource.
std::vector<std::pair<int, int>> priceOf(int level) {
    return server::pairs(server::configRecord(std::to_string(level))->getString("research_need"));
}

void openPopup(Game& game, int id) {
    openSciencePopup(id, ScienceController::instituteId());
    game.wait(0.3);
}
void openPage(Game& game) {
    openResearch(ScienceController::instituteId());
    game.wait(0.5);
}
Game::Start withLevels(std::map<int, int> levels, int city = 12) {
    return {.level = city, .prepare = [levels](server::Player& player) {
                for (auto [id, level] : levels) player.section("_science").set(std::to_string(id), level);
            }};
}
void dropSpeedUps(Game& game) {
    for (auto& [id, tool] : ToolController::getInstance()->getTools())
        if (tool.speedsUp(6)) server::addItem(game.player(), id, -server::itemCount(game.player(), id));
    game.logInAgain();
}
void checkAgreement(Game& game) {
    for (auto& [id, known] : scienceInfo().scienceMap) CHECK(known.level == server::scienceLevel(game.player(), id));
    for (int number : {50, effectIds::kFoodOutput, 68, 125, 805}) CHECK(effect(number) == server::scienceEffect(game.player(), number));
    CHECK(data().playerInfo->sciencePower == server::sciencePower(game.player()));
    CHECK(ScienceController::running().empty() == !server::queueAtWork(game.player(), server::kResearch));
}
}

TEST_CASE("a first research, from the bubble over the institute") {
    Game game({.level = 3});
    CHECK(game.find("ScienceQueueCell"));
    game.play("tap ScieneQueueTip; until ScienceListViewEx 1; wait .5");
    for (auto [name, listed] : {std::pair{"Supplies", true}, {"City", true}, {"Infantry", true}, {"Defence", false}})
        CHECK(bool(game.find(name)) == listed);
    const auto held = [&game](int resource) { return server::amountOf(game.player(), resource); };
    const auto price = priceOf(kCrops + 1);
    REQUIRE(price.size() == 2);
    const long long first = held(price[0].first), second = held(price[1].first);
    game.play("tap field 249901; until ScienceView 1; wait .3; tap science 700100; until SciencePopupView 1; tap m_upBtn; wait .2");
    CHECK((first - held(price[0].first) == price[0].second && second - held(price[1].first) == price[1].second));
    game.play("until Research complete 5");
    CHECK(says(game, "Power    +6"));
    CHECK(game.text("m_barLabel") == "1/10");
    CHECK(effect(effectIds::kFoodOutput) == 2);
    game.logInAgain();
    CHECK(effect(effectIds::kFoodOutput) == 2);
}

TEST_CASE("the HUD gets its cells when the institute is built") {
    Game game({.level = 4, .prepare = [](server::Player& player) {
                   for (Dictionary* building : server::rows(player.list("building")))
                       if (building->getInt("itemId") == buildingTypes::kInstitute) return player.list("building").removeObject(building);
               }});
    CHECK(!game.find("ScienceQueueCell"));
    game.play("tap site6; until BuildListView 2; wait 1; tap m_upBtn; until BuildUpgradeView 2; wait 1; tap m_upBtn; wait 1");
    game.play("until ScieneQueueTip 120; until ScienceQueueCell 1");
}

TEST_CASE("a hero's skill for the Institute shortens a research, in the window and on the server") {
    Game game(withLevels({{kCrops, 9}}));
    game.play("server hero 240036 14 4; wait .5");
    openPopup(game, kCrops);
    CHECK(game.text("m_timeLabel") == "01:25:42");  // 5,400 s, 5 per cent faster
    game.play("tap m_upBtn; wait 1");
    CHECK(server::queueOfUuid(game.player(), "queue6-1")->getDouble("updateTime") / 1000 - game.now() ==
          doctest::Approx(5142).epsilon(0.001));
}

TEST_CASE("a long research shows alike everywhere, and ends once across a restart") {
    Game game(withLevels({{kCrops, 9}}));
    openPopup(game, kCrops);
    CHECK(game.text("m_curNumLabel") + game.text("m_nextNumLabel") + " " + game.text("m_timeLabel") == "+18%+2% 01:30:00");
    for (auto [resource, amount] : priceOf(kCrops + 10)) CHECK(says(game, written::count(amount)));
    game.play("key back; server science 710200 10; login");
    openPage(game);
    CHECK(!game.find("research glow"));
    game.play("tap field 249901; wait .6; tap science 700100; wait .3");
    CHECK(game.text("m_timeLabel") == "01:15:00");
    game.play("tap m_upBtn; wait 3");
    CHECK(game.text("m_timeLabel2").starts_with("01:14:5"));
    game.play("key back; wait .3; key back; wait .6");
    CHECK(game.find("research glow"));
    CHECK(game.text("m_ResearchName3") == "Crop rotation");
    CHECK(game.text("m_timeText3").starts_with("01:14:5"));
    game.play("tap m_Details3; until SciencePopupView 1");

    game.logInAgain();
    CHECK(std::ranges::count_if(findNodes("ScienceQueueCell"), [](Node* cell) { return cell->findByName("m_timeLabel")->isVisible(); }) ==
          1);
    const double power = data().playerInfo->sciencePower;
    openPopup(game, kCrops);
    game.skip(4505, 5);
    game.wait(2);
    CHECK(game.sent("science.upgrade").size() == 1);
    CHECK(data().playerInfo->sciencePower - power == 110);
    CHECK(effect(effectIds::kFoodOutput) == 20);
    CHECK(game.text("m_maxMsgLabel") == lang("121987"));
    checkAgreement(game);
}

TEST_CASE("gold buys what is missing, and never more than was shown") {
    Game game(withLevels({{kCrops, 8}}));
    server::Player& player = game.player();
    server::addAmount(player, 3, -double(server::amountOf(player, 3)));
    game.logInAgain();
    CHECK(game.as(player, "science.research", R"({"itemId": "700100", "gold": 1})").has("errorCode"));

    openPopup(game, kCrops);
    game.play("tap m_btn#1; until UseResToolView 1; key back; until SciencePopupView 2; wait 1");
    CHECK(findNodes("SciencePopupView").size() == 1);
    int gold = server::goldOf(game.player());
    const int shown = std::stoi(game.text("m_inBtnGoldNum"));
    game.play("tap m_instantBtn; until YesNoDialog 1; wait .3; tap m_btnOk; wait 1");
    CHECK(gold - server::goldOf(game.player()) == shown);
    CHECK(science(kCrops).level == 9);

    gold = server::goldOf(game.player());
    game.play("tap m_upBtn; until ConfirmDialogView 1; wait .3; tap m_btnOk; wait 1");
    CHECK(science(kCrops).isRunning());
    CHECK(gold - server::goldOf(game.player()) == game.sent("science.research").back()->getInt("gold"));
    checkSameStock(game);
}

TEST_CASE("the server refuses what may not be researched") {
    Game game(withLevels({{kCrops, 10}, {710700, 5}, {710800, 5}}, 25));
    game.play(
        "server item 200048 0; server science 794100 2; server science 734200 0; server science 710700 5; server science 710800 5; login");
    const auto answer = [&](const char* request, int id) {
        return game.as(game.player(), request, fmt::format(R"({{"itemId": "{}", "gold": 99999}})", id)).getString("errorCode");
    };
    const std::pair<int, const char*> cases[] = {{123, "E100085"}, {kCrops, "102196"}, {735000, "102196"}, {710900, "102198"}};
    for (auto [id, why] : cases)
        for (const char* request : {"science.research", "science.directly"}) CHECK(answer(request, id) == why);
    game.play("server science 734400 0; server science 734200 3");
    CHECK(answer("science.research", 734400) == "102196");  // its own conditions are met, its field's are not
    CHECK(game.as(game.player(), "queue.rent", R"({"qUUID": "queue6-2", "rentTime": 3600})").has("errorCode"));

    openPopup(game, 710900);
    CHECK(!isOn(game, "m_upBtn"));
    CHECK(!isOn(game, "m_instantBtn"));
    game.play("server item 200048 1; wait 1; tap m_upBtn; wait 1");
    CHECK(ToolController::getInstance()->getToolInfoById(itemIds::kBlueprint).getCNT() == 0);
    CHECK(answer("science.directly", 710900) == "102152");
}

TEST_CASE("speed-ups, the free last minutes, and a cancel") {
    Game game(withLevels({{kCrops, 9}, {kWells, 8}, {710400, 10}}));
    const int itemId = itemIds::kSpeedUp5m;
    openPopup(game, kCrops);
    game.play("wait .5; drag 320,480 320,60 .3; wait .5");  // scrolls, however far
    game.tapTwice("m_upBtn");                               // nor does this close it, though it shrinks
    game.play("wait 1; server item 200200 2");
    const int left = science(kCrops).secondsLeft();
    CHECK(ScienceController::getInstance()->costCD(kWells * 100 + 6, std::to_string(itemId)));  // no queue works on that one
    CHECK(ScienceController::getInstance()->costCD(kCrops * 100 + 6, std::to_string(itemId)));
    game.wait(1);
    CHECK(science(kCrops).secondsLeft() < left - 30);
    CHECK(ToolController::getInstance()->getToolInfoById(itemId).getCNT() == 1);
    game.play("tap m_jiasuBtn; until AcceleratePropsView 1; key back");

    dropSpeedUps(game);
    openPopup(game, kCrops);
    CHECK(!game.find("m_jiasuBtn"));
    game.skip(science(kCrops).secondsLeft() - 300, 1);
    game.wait(1);
    const int gold = server::goldOf(game.player());
    game.play("tap Free; wait 1");
    CHECK(server::goldOf(game.player()) == gold);
    CHECK(science(kCrops).level == 10);

    game.play("key back");
    openPopup(game, kWells);
    game.play("tap m_upBtn; wait 1; tap m_upBtn; until YesNoDialog 1; wait .3; tap m_btnOk; wait 1");
    CHECK(server::goldOf(game.player()) < gold);
    CHECK(science(kWells).level == 9);

    const auto steel = server::amountOf(game.player(), 2);
    openPopup(game, kWells);
    game.play("tap m_upBtn; wait 1");
    queues().startCancelQueue(ScienceController::queueOf(kWells));
    CHECK(science(kWells).isRunning());
    game.wait(1);
    CHECK(server::amountOf(game.player(), 2) == steel);
    CHECK(isOn(game, "m_instantBtn"));
    checkAgreement(game);
}

TEST_CASE("the second line works while it is paid for, and its last research runs out") {
    Game game(withLevels({{kCrops, 9}, {kWells, 9}, {kTools, 9}}));
    openPopup(game, kCrops);
    game.play("tap m_upBtn; wait 1; key back");
    openPopup(game, kTools);
    CHECK(says(game, lang("102273", "Crop rotation")));
    game.play("tap m_upBtn; wait .3");
    CHECK(says(game, lang("102152")));

    closeAllWindows();
    game.wait(4);
    auto* second = static_cast<ScienceQueueCell*>(
        std::ranges::min(findNodes("ScienceQueueCell"), {}, [](Node* cell) { return cell->convertToWorldSpace({}).y; }));
    CHECK(second->getCurrState() == ScienceQueueCell::kLocked);
    const Vec2 place = second->convertToWorldSpace({});
    game.play(fmt::format("tap {:.0f},{:.0f}; wait 1", place.x, place.y));
    CHECK(PopupViewController::getInstance()->getCurrViewCount() == 1);  // the card is offered
    REQUIRE(PayController::getInstance()->callPayment(storeState().find("9007"), "test"));
    game.wait(1);
    closeAllWindows();
    game.wait(0.5);
    CHECK(queues().get2ScienceIsEnable());

    server::queueOfUuid(game.player(), "queue6-2")->setObject(server::number((game.now() + 600) * 1000), "endTime");  // its last minutes
    game.logInAgain();
    openPopup(game, kTools);
    game.play("tap m_upBtn; wait 1; key back");
    openPage(game);
    CHECK(game.text("m_ResearchName2") + ", " + game.text("m_ResearchName3") == "Crop rotation, Power tools");
    CHECK(std::ranges::count_if(findNodes("research glow"), &Node::isVisible) == 2);
    game.skip(3 * 3600, 10);
    CHECK(science(kTools).level == 10);
    CHECK(queues().getScienceFreeNum() == 1);
    CHECK(!game.find("research glow"));
    checkAgreement(game);
}

TEST_CASE("a row leads to the science that is missing, also in another field") {
    Game game(withLevels({{kCrops, 3}, {700800, 1}}));
    goToScience(700400);
    game.play("until SciencePopupView 2; wait .3");
    CHECK(!isOn(game, "m_upBtn"));
    game.play("tap Go; until science hand 1; until SciencePopupView 2");
    CHECK(popupName(game) == "Deeper wells");
    game.play("key back; wait .3");
    CHECK(game.find("science 700800")->getParent()->getParent()->findByName("m_lockSpr")->isVisible());

    goToScience(734200);
    game.play("until SciencePopupView 2; wait .3; tap Go; wait .3; until SciencePopupView 2");
    CHECK(popupName(game) == "Drill");
}

TEST_CASE("a locked field shows what it needs, and is celebrated once") {
    for (const char* key : {"lastMainCitylv", "ScUnlockType"}) UserDefault::getInstance().deleteValueForKey(key);
    Game game(withLevels({{794100, 2}}));
    UserDefault::getInstance().setIntegerForKey("lastMainCitylv", 7);
    openPage(game);
    CHECK(game.find("New field"));
    game.play("key back; wait .5");
    openPage(game);
    CHECK(!game.find("New field"));
    game.play("tap field 249911; until ScienceUnLockLimit 1; tap m_closeBtn; wait .3");
    CHECK(!game.find("ScienceUnLockLimit"));
    game.play("tap field 249911; wait .3; tap m_gotoBtn; until SciencePopupView 3");
    CHECK(popupName(game) == "Drill");
    game.play("tap m_instantBtn; wait .3; tap m_btnOk; wait 1; key back; wait .3; key back; until Unlocked 1; key back; wait .5");
    openPage(game);
    CHECK(!game.find("Unlocked"));
    game.play("tap field 249911; until ScienceView 1");
}

TEST_CASE("a field that can't be entered says why") {
    Game game({.level = 12});
    Dictionary* row = LocalController::shared()->getObjectByKey("249901");
    const std::tuple<const char*, const char*, std::string> cases[] = {
        {"needvision", "9.9.9", lang("102998", "9.9.9")}, {"needserver", "70-80", lang("115359")}, {"science", "", lang("122074")}};
    for (auto& [key, value, hint] : cases) {
        const std::string before = row->getString(key);
        row->set(key, value);
        openPage(game);
        game.play("tap field 249901; wait .5");
        CHECK(says(game, hint));
        CHECK(!game.find("ScienceView"));
        game.play("key back; wait 4");
        row->set(key, before);
    }
    openSciencePopup(123400, ScienceController::instituteId());
    CHECK(PopupViewController::getInstance()->getCurrViewCount() == 0);
    CHECK(!scienceInfo().find(123400));
}

TEST_CASE("the wall grows with its science, and a complete field's bonus counts once") {
    {
        Game game({.level = 12});
        CHECK(cityDefence(game.now() * 1000) == 7100);
        ScienceController::getInstance()->startDirResearchScience(720100);
        game.wait(1);
        CHECK(cityDefence(game.now() * 1000) == 7300);
        game.logInAgain();
        CHECK(cityDefence(game.now() * 1000) == 7300);
    }
    Game game({.level = 25});
    game.play("server science 249903; login");
    const float before = effect(805);
    ScienceController::getInstance()->startDirResearchScience(721000);
    game.play("until ScienceMaxView 3; wait .3");
    CHECK(game.text("m_ConstructionTips2").find("+8%\nPower") != std::string::npos);
    CHECK(effect(805) == before + 8);
    game.play("key back; wait .3");
    openPage(game);
    game.play("tap bonus 249903; until Complete 1; tap m_des2; wait .5");  // over another field
    CHECK((game.find("ScienceListViewEx") && !game.find("Complete")));
    checkAgreement(game);
    game.logInAgain();
    CHECK(!game.find("ScienceMaxView"));
    CHECK(effect(805) == before + 8);
}

TEST_CASE("a field that is completed while the player is away is celebrated after the next login") {
    Game game({.level = 25});
    game.play("server science 249903; login");
    const float before = effect(805);
    REQUIRE(!game.as(game.player(), "science.research", R"({"itemId": "721000"})").has("errorCode"));
    runningServer()->realm().logOut(game.player(), game.now());
    server::queueAtWork(game.player(), server::kResearch)->setObject(server::number(game.now() * 1000), "updateTime");
    game.play("login; until ScienceMaxView 5; wait 2");
    CHECK(findNodes("ScienceMaxView").size() == 1);
    CHECK(effect(805) == before + 8);
    checkAgreement(game);
}

TEST_CASE("research allows a second march and the upper tiers") {
    Game game({.level = 22});
    game.play("server science 731000 0; server science 731600 0; login");
    const int marches = world().getMaxMarchCount();
    CHECK(CCCommonUtils::isUnitLocked("107006", 1));
    game.play("server science 730500 5");
    for (int id : {731000, 730700}) ScienceController::getInstance()->startDirResearchScience(id);
    game.wait(1);
    CHECK(world().getMaxMarchCount() == marches + 1);
    CHECK(!CCCommonUtils::isUnitLocked("107006", 1));
}

TEST_CASE("false walls hide more from raiders, as the Depot's window says") {
    Game game({.level = 12});
    const auto hidden = [&] { return server::amountOf(game.player(), 0) - server::beyondDepot(game.player(), 0); };
    const long long plain = server::levelSum(game.player(), buildingTypes::kDepot, "para1"), before = hidden();
    game.play("server science 701100 10");
    CHECK(hidden() - before == plain * 30 / 100);
}

TEST_CASE("the mad scientist's share is shown and taken, while he stays") {
    Game game(withLevels({{kCrops, 9}, {kWells, 9}}));
    game.play("server scientist 7200; wait 1");
    CHECK(ScienceController::getInstance()->showsScientist());
    CHECK(ScienceController::getInstance()->getEndTime() - data().getWorldTime() == doctest::Approx(7200).epsilon(0.001));
    closeAllWindows();
    openPopup(game, kCrops);
    CHECK(game.text("m_timeLabel") == "01:15:00");
    game.play("tap m_upBtn; wait 1; key back");
    CHECK(science(kCrops).secondsLeft() == doctest::Approx(4500).epsilon(0.001));
    game.skip(7200, 10);
    openPopup(game, kWells);
    CHECK(game.text("m_timeLabel") == "01:30:00");
}

TEST_CASE("the level table, the guide and the circular page") {
    Game game(withLevels({{kCrops, 2}}));
    openPopup(game, kCrops);
    game.play("tap m_btn_tips; until ScienceInfoDetail 1; wait .3");
    const Rect mark = rectangleOf(findNodes("current level").at(0));
    for (const char* cell : {"4%", "9"}) CHECK(mark.intersectsRect(rectangleOf(game.find(cell))));
    game.play("key back; wait .3; key back; wait .3");
    openPopup(game, kWells);
    game.play("tap m_btn_tips; wait .3");
    CHECK(findNodes("current level").empty());

    game.play("server sign_science 700200; login");
    CHECK(data().signScience == "700200");
    openScienceGuide(data().signScience);
    game.play("wait .3; tap scienceBtn; until SciencePopupView 3");
    CHECK(popupName(game) == "Deeper wells");

    game.play("login; open ScienceListView; wait .6");
    CHECK(game.find("m_node1_effect"));
    CHECK(!game.find("m_node2_effect"));
    game.play("tap field 249902; until ScienceView 1; wait .3; key back; wait .6; key back; wait .6");
    CHECK(PopupViewController::getInstance()->getCurrViewCount() == 0);
}

TEST_CASE("states that come late fill the open tree, and move no effect twice") {
    Game game(withLevels({{kCrops, 3}}));
    ScienceController::getInstance()->initScience(*Dictionary::create());
    openPanel(ScienceView::create(ScienceController::instituteId(), 249901, ScienceView::kAtTop, -1, -1, true));
    CHECK(!game.find("science 700100"));
    game.play("until science 700100 1");
    (new ScienceDataInitCommand)->sendAndRelease();
    game.wait(1);
    CHECK(findNodes("science 700100").size() == 1);
    CHECK(effect(effectIds::kFoodOutput) == 6);
}

TEST_CASE("whatever is refused or lost, the popup is usable and both sides agree") {
    const auto story = [](Game& game) {
        openPopup(game, kCrops);
        game.play("tap m_upBtn; wait 4; tap m_instantBtn; wait .3; tap m_btnOk; wait 1");
    };
    replayWithMishaps({.level = 12}, story, [](Game& game, const Mishap& mishap) {
        if (mishap.request != "science.upgrade" && !mishap.isLost) CHECK(mishap.wasTold);
        game.skip(11);  // its end is told once more
        CHECK(isOn(game, "m_upBtn"));
        checkAgreement(game);
    });
}

TEST_CASE("a research whose answer is lost is found out") {
    for (const char* request : {"science.research", "science.directly"}) {
        Game game(withLevels({{kCrops, 8}}));
        openPopup(game, kCrops);
        game.loseAnswer(request);
        game.play(request == std::string("science.research") ? "tap m_upBtn" : "tap m_instantBtn; wait .3; tap m_btnOk");
        game.skip(40);
        CHECK(!ScienceController::getInstance()->isWaiting(kCrops));
        checkAgreement(game);
        checkSameStock(game);
    }
}

TEST_CASE("a speed-up or a cancel whose answer is lost is found out") {
    struct Case {
        const char *request, *params;
        void (*send)(int qid);
        int level;
        bool runs;
    };
    const Case cases[] = {
        {"queue.ccd",
         R"({"qUUID": "queue6-1", "isGold": 9999})",
         [](int qid) { queues().startCCDQueue(qid, "", false, 9999, "", 4, 1); },
         9,
         false},
        {"queue.ccd",
         R"({"qUUID": "queue6-1", "itemUUID": "item200200"})",
         [](int) { ScienceController::getInstance()->costCD(kCrops * 100 + 6, "200200"); },
         8,
         true},
        {"queue.cancel", R"({"uuid": "queue6-1"})", [](int qid) { queues().startCancelQueue(qid); }, 8, false},
    };
    for (const Case& lost : cases) {
        INFO(lost.params);
        Game game(withLevels({{kCrops, 8}}));
        openPopup(game, kCrops);
        game.play("server item 200200 2; tap m_upBtn; wait 1");
        game.answer(lost.request, nullptr);
        lost.send(ScienceController::queueOf(kCrops));
        game.wait(0.5);
        REQUIRE(!game.as(game.player(), lost.request, lost.params).has("errorCode"));
        game.skip(40);
        CHECK(science(kCrops).level == lost.level);
        CHECK((ScienceController::queueOf(kCrops) > 0) == lost.runs);
        if (lost.runs) {
            const double end = server::queueOfUuid(game.player(), "queue6-1")->getDouble("updateTime") / 1000;
            CHECK(std::abs(science(kCrops).secondsLeft() - (end - game.now())) < 2);
        }
        checkAgreement(game);
        checkSameStock(game);
    }
}

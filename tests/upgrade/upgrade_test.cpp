#include "Ext/CCCommonUtils.h"
#include "Ext/GUI/PopupViewController.h"
#include "Ext/GUI/fireBorder.h"
#include "Ext/LocalController.h"
#include "Ext/QJCommonUtils.h"
#include "Ext/javaMethods.h"
#include "controller/Features.h"
#include "controller/city/FoodShopController.h"
#include "controller/city/FunBuildController.h"
#include "controller/core/SceneController.h"
#include "controller/items/ToolController.h"
#include "controller/lottery/QJLotteryController.h"
#include "controller/quests/QuestController.h"
#include "controller/queue/QueueController.h"
#include "controller/research/ScienceController.h"
#include "desktop/screen_names.h"
#include "engine/base/clock.h"
#include "engine/base/convert.h"
#include "engine/base/log.h"
#include "records/GlobalData.h"
#include "records/city/CityState.h"
#include "records/core/EffectState.h"
#include "records/queue/QueueState.h"
#include "records/research/ScienceInfo.h"
#include "scene/cropscene/DozizedoBaseScene.h"
#include "scene/cropscene/FunBuild.h"
#include "server/city/city.h"
#include "server/queue/queues.h"
#include "server/stock.h"
#include "tests/game.h"
#include "tests/logged.h"
#include "tests/test.h"
#include "view/store/store.h"
#include "view/tutorial/GuideController.h"
#include "view/upgrade/BuildListView.h"
#include "view/upgrade/BuildUpgradeView.h"
#include "view/upgrade/BuildUpgradeView2.h"
#include "view/upgrade/UnlockViews.h"
#include "view/upgrade/UpgradeCell.h"
#include "view/upgrade/UpgradeGains.h"

using CCCommonUtils::getGoldByTime, CCCommonUtils::getResGlodByType;

namespace {
constexpr int kMain = 400000000, kDepot = 404000007, kWall = 419000001, kFarm = 415000027, kBarracks = 423000010, kSecondBuilder = 1102;
constexpr int kWood = 0, kFood = 3;

GlobalData& data() { return *GlobalData::shared(); }
FunBuildInfo& building(int id) {
    REQUIRE(buildings().getFunbuildById(id));
    return *buildings().getFunbuildById(id);
}
int openWindows() {
    return PopupViewController::getInstance()->getCurrViewCount() + PopupViewController::getInstance()->getGoBackViewCount();
}
int cost(int typeAndLevel, const char* what) { return server::configRecord(std::to_string(typeAndLevel))->getInt(what); }

// A city whose headquarters are ahead, so that every other building may rise.
Game::Start grown(int level, std::function<void(server::Player&)> more = nullptr) {
    return {level, [=](server::Player& player) {
                server::placeBuilding(player, buildingTypes::kHeadquarters, 0, level + 1, 0);
                if (more) more(player);
            }};
}
void setStock(server::Player& player, int resource, long long amount) {
    server::addAmount(player, resource, double(amount - server::amountOf(player, resource)));
}

// Both windows go through the same steps.
struct Kind {
    const char* name;
    UpgradeWindow* (*create)(int id, int pos);
};
constexpr Kind bothWindows[] = {
    {"BuildUpgradeView", [](int id, int pos) -> UpgradeWindow* { return BuildUpgradeView::create(id, pos); }},
    {"BuildUpgradeView2", [](int id, int pos) -> UpgradeWindow* { return BuildUpgradeView2::create(id, pos); }},
};
template <class View> View* show(Game& game, View* view) {
    openPanel(view);
    game.wait(0.6);
    return view;
}

std::vector<RequirementRow*> rowsOf(Node* window) {
    std::vector<RequirementRow*> rows;
    for (auto& child : static_cast<ScrollView*>(window->findByName("m_infoList")->getChildren()[0].get())->getContainer()->getChildren())
        rows.push_back(static_cast<RequirementRow*>(child.get()));
    return rows;
}
std::string textIn(Node* node, const char* name) { return textOf(node->findByName(name)); }
bool isOn(Node* window, const char* button) { return static_cast<Control*>(window->findByName(button))->isEnabled(); }
bool hasButton(Node* row) { return row->findByName("m_btn")->isVisible(); }
void tapButton(Game& game, Node* row) {
    const Rect box = rectangleOf(row->findByName("m_btn"));
    game.play(fmt::format("tap {},{}; wait 0.3", int(box.getMidX()), int(box.getMidY())));
}
bool isRed(Node* label) { return label->getColor().r == 255 && label->getColor().g < 128; }

// What a test changes of things that outlive its game.
template <class T> struct Kept {
    T& value;
    T before = value;
    ~Kept() { value = before; }
};
struct ServerField {
    Dictionary* record;
    std::string key, before = record->getString(key);
    ServerField(Dictionary* of, const std::string& name, const std::string& value) : record(of), key(name) { record->set(key, value); }
    ~ServerField() { record->set(key, before); }
};
}

// --- rules

TEST_CASE("what the next level needs decides the rows and the buttons") {
    Game game(grown(6));
    scienceInfo().scienceMap.clear();
    scienceInfo().scienceMap[710100].level = 1;
    ToolController::getInstance()->getToolInfoById(itemIds::kSpeedUp5m).denyBuy = 1;
    using F = FunBuildInfo;
    const struct {
        const char* name;
        std::function<void(F&)> change;
        std::vector<Need> rows;
        int missingGold;
        bool allowed;
        ScienceRows sciences = ScienceRows::all;
    } cases[] = {
        {"nothing", [](F&) {}, {}, 0, true},
        {"amounts of 0 or less have no row",
         [](F& b) {
             b.wood = 5;
             b.stone = -1;
             b.iron = 7;
         },
         {{0, 2, 7, true}, {0, 0, 5, true}},
         0,
         true},
        {"items that gold buys", [](F& b) { b.item = "200048;3"; }, {{1, itemIds::kBlueprint, 3}}, 1200, true},
        {"an item that isn't for sale", [](F& b) { b.item = "200200;11"; }, {{1, itemIds::kSpeedUp5m, 11, false, true}}, 0, false},
        {"but is held", [](F& b) { b.item = "200200;10"; }, {{1, itemIds::kSpeedUp5m, 10, true, true}}, 0, true},
        {"a price beyond all gold", [](F& b) { b.item = "200048;2000000000"; }, {{1, itemIds::kBlueprint, 2000000000}}, INT_MAX, true},
        {"buildings", [](F& b) { b.building = "400000;7|419000;7"; }, {{2, 400007, 0, true}, {2, 419007}}, 0, false},
        {"an item without its count", [](F& b) { b.item = "200048"; }, {}, 0, true},
        {"a building without its level", [](F& b) { b.building = "400000"; }, {}, 0, false},
        {"every science",
         [](F& b) { b.science = "710100;710200;710300"; },
         {{6, 710100, 0, true, true}, {6, 710200, 0, false, true}, {6, 710300, 0, false, true}},
         0,
         false},
        {"the first missing science",
         [](F& b) { b.science = "710100;710200;710300"; },
         {{6, 710200, 0, false, true}},
         0,
         false,
         ScienceRows::firstMissing},
        {"work that is running", [](F& b) { b.state = buildingState::upgrading; }, {}, 0, false},
    };
    for (auto& row : cases) {
        INFO(row.name);
        F record;
        record.type = buildingTypes::kDepot;
        record.level = 6;
        record.time = 1000;
        row.change(record);
        const UpgradeNeeds needs = needsOf(record, row.sciences);
        CHECK(needs.rows == row.rows);
        CHECK(needs.missingGold == row.missingGold);
        CHECK(needs.instantGold == std::min<long long>(INT_MAX, (long long)row.missingGold + getGoldByTime(1000)));
        CHECK(needs.canUpgrade == row.allowed);
        CHECK(needs.canInstant == row.allowed);
    }
    CHECK(scienceInfo().scienceMap.size() == 1);
}

TEST_CASE("a rent is offered in whole units, enough for the job") {
    Game game;
    constexpr int day = 86400;
    const struct {
        int unit, left, job, days, units;
    } cases[] = {
        {7 * day, 2 * day, 3 * day + 3600, 7, 1},
        {2 * day, -5, 2 * day + 1, 4, 2},
        {3600, 0, 9000, 1, 3},
        {3600, -1, 0, 1, 1},
        {day, 100, 100, 0, 0},  // it lasts
        {0, -5, 100, 0, 0},     // the server rents nothing
    };
    for (auto& row : cases) {
        INFO(row.unit, " ", row.left, " ", row.job);
        buildings().buildingBase[FunBuildController::kRentSeconds] = row.unit;
        buildings().buildingBase[FunBuildController::kRentPrice] = 100;
        queueState().queueMap.at(kSecondBuilder).endTime = data().getWorldTime() + row.left;
        const RentOffer offer = rentOffer(kSecondBuilder, row.job).value_or(RentOffer());
        CHECK(offer.days == row.days);
        CHECK(offer.seconds == row.units * row.unit);
        CHECK(offer.gold == row.units * 100);
    }
    CHECK(!rentOffer(1101, day));
}

TEST_CASE("values are shortened for narrow places") {
    const struct {
        const char* value;
        bool sign;
        const char* shown;
    } cases[] = {
        {"0", true, "+0"},
        {"999", true, "+999"},
        {"12.5%", false, "12.5%"},
        {"1999", false, "1K"},
        {"-50", true, "-50"},
        {"2400000", true, "+2.4M"},
    };
    for (auto& row : cases) CHECK(getShortNumStr(row.value, row.sign) == row.shown);
}

TEST_CASE("what the next level brings") {
    Game game(grown(8));  // steel is open, alloy isn't
    using Shown = std::vector<std::string>;
    const struct {
        int type;
        std::vector<const char*> now;
        const char* next;
        Shown panels, rows;
    } cases[] = {
        {buildingTypes::kFarm, {"1700", "18700", "15"}, "2100,23100,17", {"1K +400", "18K +4K"}, {"1,700 +400", "18,700 +4,400"}},
        {buildingTypes::kFarm, {"1700", "18700"}, "2100", {"1K ", "18K "}, {}},
        {buildingTypes::kDepot, {"10", "20", "30", "40"}, "11,22,33,44", {"10 +1", "40 +4", "30 +3"}, {"10 +1", "40 +4", "30 +3"}},
        {buildingTypes::kDepot, {"10", "20", "30", "40"}, "11,22,33", {}, {}},
        {buildingTypes::kMarket, {"100", "27"}, "150,29", {"100 +50", "27 +2"}, {"100 +50", "27 2"}},
        {buildingTypes::kSoldierCamp, {"20", "2"}, "18,3", {"20 -2", "2% +1%"}, {"20 -2", "2% +1%"}},
        {buildingTypes::kRescueStation, {"5", "1", "2", "3"}, "5,2,2,5", {"1% +1%", "3% +2%"}, {}},
        {buildingTypes::kRescueStation, {"5", "1", "2", "3"}, "9,1,2,3", {}, {}},
        {buildingTypes::kWatchtower, {}, "", {"50 +16", "2% "}, {"50 +16", "2% "}},
    };
    auto texts = [](const std::vector<Gain>& gains) {
        Shown shown;
        for (const Gain& gain : gains) shown.push_back(gain.title.empty() ? "no title" : gain.now + " " + gain.change);
        return shown;
    };
    for (auto& row : cases) {
        INFO(row.type, " ", row.next);
        FunBuildInfo record(LocalController::shared()->getObjectByKey(std::to_string(row.type)));
        record.level = 1;
        for (const char* value : row.now) record.paraTexts.emplace(int(record.paraTexts.size()) + 1, value);
        record.nextLevelParas = row.next;
        CHECK(texts(panelGains(record)) == row.panels);
        CHECK(texts(rowGains(record)) == row.rows);
    }

    FunBuildInfo prison;
    prison.type = buildingTypes::kPrison;
    prison.level = 2;
    prison.prisonTime = "3600;7200;18000";
    prison.executableTime = "3600;7200";
    CHECK(texts(panelGains(prison)) == Shown{"2h +3", "2h "});

    FunBuildInfo barracks = building(kBarracks);
    barracks.openArms = "1;107000|9|10;107003|13;107004";
    CHECK(nextUnit(barracks)->id == "107003");
    barracks.level = 13;
    CHECK(!nextUnit(barracks));
}

// --- the windows

TEST_CASE("the list and the time") {
    Game game(grown(14));
    building(kFarm).building.clear();
    building(kFarm).time = 1000;
    effectState().effectMap[68] = 25;
    auto* window = show(game, BuildUpgradeView::create(kFarm));
    std::vector<float> places;
    for (Node* row : rowsOf(window)) places.push_back(row->getPositionY());
    CHECK(places == std::vector<float>{25, 80, 135, 190});
    CHECK(rowsOf(window)[0]->getParent()->getContentSize().height == 222);
    CHECK(game.text("m_timeLabel") == "00:13:20");
    CHECK(textIn(window, "m_inBtnGoldNum") == CC_CMDITOA(getGoldByTime(800)));
    CHECK(game.find("m_para1Node"));
    CHECK(!window->findByName("m_node1")->hasVisibleParents());
    CHECK(window->getGuideNode(buildingTypes::kFarm) == window->findByName("m_upBtn"));
    CHECK(!window->getGuideNode(buildingTypes::kDepot));
    effectState().effectMap.erase(68);
    ToolController::tellOfStates();  // a bonus has ended
    CHECK(game.text("m_timeLabel") == "00:16:40");
}

TEST_CASE("a long list starts where something is lacking") {
    Game game({.level = 25, .screen = "640x852"});
    auto rows = rowsOf(show(game, BuildUpgradeView::create(kMain)));
    CHECK(isOnScreen((*std::ranges::find(rows, false, &RequirementRow::isMet))->findByName("m_valueLabel")));
    CHECK(!isOnScreen(rows.back()));
    game.play("drag 200,110 200,10 0.3; drag 200,280 200,10 0.3; drag 200,280 200,10 0.3; wait 1");
    CHECK(isOnScreen(rows.back()));
}

TEST_CASE("gold buys what is missing") {
    for (const Kind& kind : bothWindows) {
        INFO(kind.name);
        Game game(grown(6, [](server::Player& player) {
            setStock(player, kFood, cost(404007, "food") - 500);
            setStock(player, kWood, cost(404007, "wood") - 200);
        }));
        auto rows = rowsOf(show(game, kind.create(kDepot, 0)));
        for (Node* row : {rows[0], rows[1]}) CHECK(isRed(row->findByName("m_valueLabel")));
        const int gold = data().playerInfo->gold, price = getResGlodByType(kFood, 500) + getResGlodByType(kWood, 200);

        game.play("tap m_upBtn; until ConfirmDialogView 1; until 500 1; until 200 1");
        CHECK(game.text("m_useGoldTxt") == CC_CMDITOA(price));
        CHECK(game.sent("build.upgrade").empty());
        game.play("tap m_btnOk; wait 1");
        REQUIRE(game.sent("build.upgrade").size() == 1);
        CHECK(game.sent("build.upgrade")[0]->getInt("gold") == 2);
        CHECK(server::goldOf(game.player()) == gold - price);
        CHECK(building(kDepot).state == buildingState::upgrading);
        CHECK(openWindows() == 0);
    }
}

TEST_CASE("resources arrive under the open window") {
    for (const Kind& kind : bothWindows) {
        INFO(kind.name);
        Game game(grown(6));
        data().resourceInfo.food = data().resourceInfo.wood = 0;
        UpgradeWindow* window = show(game, kind.create(kDepot, 0));
        const size_t rows = rowsOf(window).size(), values = window->findByName("m_cellList")->getChildrenCount();
        const std::string before = textIn(window, "m_inBtnGoldNum");

        size_t rowsMade = 0;
        Kept hook{LayoutView::onLoaded};
        LayoutView::onLoaded = [&](LayoutView* view, const Layout&) { rowsMade += dynamic_cast<RequirementRow*>(view) != nullptr; };
        data().resourceInfo.food = data().resourceInfo.wood = 1000000;
        game.wait(1);
        for (RequirementRow* row : rowsOf(window)) CHECK(row->isMet());
        CHECK(textIn(window, "m_inBtnGoldNum") != before);
        CHECK(textIn(window, "m_inBtnGoldNum") == CC_CMDITOA(getGoldByTime(building(kDepot).time)));
        CHECK(rowsMade == rows);
        CHECK(window->findByName("m_cellList")->getChildrenCount() == values);

        data().resourceInfo.wood = 0;  // and nobody has told the window yet
        game.play("tap m_upBtn; until ConfirmDialogView 1");
    }
}

TEST_CASE("while all builders are busy") {
    Game game(grown(6));
    REQUIRE(buildings().startUpFunBuild(kWall));
    game.wait(1);
    auto left = [] { return int(building(kWall).updateTime - data().getWorldTime()); };

    SUBCASE("the row counts down, and the main button comes on by itself") {
        auto* window = show(game, BuildUpgradeView::create(kFarm));
        CHECK(!isOn(window, "m_upBtn"));
        CHECK(isOn(window, "m_instantBtn"));
        CHECK(!window->getGuideNode(kFarm));
        game.wait(10.5);
        Node* row = rowsOf(window).back();
        CHECK(textIn(row, "m_nameLabel") == "In progress: Wall");
        CHECK((textIn(row, "m_valueLabel") == CC_SECTOA(left()) || textIn(row, "m_valueLabel") == CC_SECTOA(left() + 1)));

        const Vec2 place = row->findByName("m_nameLabel")->getPosition();
        tapButton(game, row);
        game.play("until AcceleratePropsView 1; key back; until BuildUpgradeView 1");
        CHECK(rowsOf(window).back()->findByName("m_nameLabel")->getPosition() == place);

        gameClock::step(left() - 2);
        game.wait(4);
        game.play("tap m_upBtn; wait 1");
        CHECK(building(kFarm).state == buildingState::upgrading);
        CHECK(building(kWall).level == 7);
    }
    SUBCASE("the row names who can take the next job") {
        QueueInfo& second = queueState().queueMap.at(kSecondBuilder);
        second.key = std::to_string(kDepot);
        second.finishTime = building(kWall).updateTime - 60;
        second.endTime = data().getWorldTime() - 1;  // his rent is over
        CHECK(textIn(rowsOf(show(game, BuildUpgradeView::create(kFarm))).back(), "m_nameLabel") == "In progress: Wall");
    }
    SUBCASE("the newer row ends the job in its free time, for no gold") {
        gameClock::step(left() - QJCommonUtils::getBuildingFreeTime() - 2);
        auto* window = show(game, BuildUpgradeView2::create(kDepot));
        CHECK(textIn(rowsOf(window).back(), "m_btnLabel") == "Speed up");
        game.wait(3);
        CHECK(textIn(rowsOf(window).back(), "m_btnLabel") == "Free");
        const int gold = data().playerInfo->gold;
        tapButton(game, rowsOf(window).back());
        game.wait(1);
        CHECK(building(kWall).level == 7);
        CHECK(server::goldOf(game.player()) == gold);
        CHECK(isOn(window, "m_upBtn"));
    }
}

TEST_CASE("the only builder is taken under the open window") {
    Game game(grown(6));
    show(game, BuildUpgradeView2::create(kDepot));
    REQUIRE(buildings().startUpFunBuild(kWall));
    game.play("tap m_upBtn; until The store has a second one 1");
    CHECK(game.sent("build.upgrade").size() == 1);
}

TEST_CASE("an instant upgrade") {
    for (const Kind& kind : bothWindows) {
        INFO(kind.name);
        const struct {
            int level, mainLevel;
            bool stays;
        } cases[] = {{4, 6, true}, {4, 5, false}, {29, 30, false}};
        for (auto [level, mainLevel, stays] : cases) {
            INFO(level, " ", mainLevel);
            Game game({level, [main = mainLevel](server::Player& player) {
                           server::placeBuilding(player, buildingTypes::kHeadquarters, 0, main, 0);
                       }});
            CCSafeObject<UpgradeWindow> window = show(game, kind.create(kDepot, 0));
            const int gold = data().playerInfo->gold,
                      price = getGoldByTime(server::shortened(cost(404001 + level, "time"), server::effect(game.player(), 68)));
            game.play("tap m_instantBtn; until YesNoDialog 1");
            CHECK(textIn(game.find("YesNoDialog"), "m_goldNum") == CC_CMDITOA(price));
            game.play("tap m_btnOk");
            if (stays) CHECK(!isOn(window, "m_instantBtn"));
            game.wait(1.5);
            CHECK(game.sent("build.upgrade").size() == 1);
            CHECK(server::goldOf(game.player()) == gold - price);
            CHECK(building(kDepot).level == level + 1);
            REQUIRE(window->isRunning() == stays);
            if (!stays) continue;
            CHECK(textIn(window, "m_nameLabel") == "Depot");
            CHECK(textIn(rowsOf(window)[0], "m_valueLabel") == CC_CMDITOA(cost(404002 + level, "food")));
            CHECK(isOn(window, "m_upBtn"));
        }
    }
}

TEST_CASE("a refused instant upgrade leaves true amounts and a window that works") {
    Game game(grown(6, [](server::Player& player) { setStock(player, kWood, cost(404007, "wood")); }));
    auto* window = show(game, BuildUpgradeView2::create(kDepot));
    game.refuse("build.upgrade");
    game.play("tap m_instantBtn; wait 0.3; tap m_btnOk; wait 2; until YesNoDialog 1; tap m_btnOk; wait 0.3");
    CHECK(data().resourceInfo.wood == cost(404007, "wood"));
    for (RequirementRow* row : rowsOf(window)) CHECK(row->isMet());
    game.play("tap m_instantBtn; wait 0.3; tap m_btnOk; wait 1.5");
    CHECK(building(kDepot).level == 7);
}

TEST_CASE("a science that a later level needs shows without another login, and the server insists on it") {
    Game game(grown(6, [](server::Player& player) { server::placeBuilding(player, buildingTypes::kHeadquarters, 0, 9, 0); }));
    ServerField need(server::configRecord("404008"), "science", "730700");
    auto* window = show(game, BuildUpgradeView::create(kDepot));
    game.play("tap m_instantBtn; wait 0.3; tap m_btnOk; wait 1.5");
    CHECK(std::ranges::count(rowsOf(window), false, &RequirementRow::isMet) == 1);
    CHECK(!isOn(window, "m_upBtn"));
    CHECK(!isOn(window, "m_instantBtn"));
    REQUIRE(buildings().startUpFunBuild(kDepot));
    game.wait(2);
    CHECK(building(kDepot).state == buildingState::idle);
}

TEST_CASE("the rent ends under the open window") {
    Game game;  // the server's tables are read by now
    Dictionary* rules = server::switches().getDictionary("building_base");
    ServerField unit(rules, "k8", "604800"), price(rules, "k9", "100");
    grown(6).prepare(game.player());
    server::placeBuilding(game.player(), buildingTypes::kWall, 1, 6, 0);
    server::extendRent(*server::queueOfUuid(game.player(), queueState().queueMap.at(kSecondBuilder).uuid), 20, game.now());
    game.logInAgain();
    game.play("wait 1; close; wait .5");  // what the new level brings
    REQUIRE(buildings().startUpFunBuild(kWall));
    auto offer = [&](UpgradeWindow* window, const std::string& job) {
        show(game, window);
        game.wait(20);
        game.play("tap m_upBtn; until by 7d? 1; until " + job + " 1");
        CHECK(textIn(game.find("YesNoDialog"), "m_goldNum") == "100");
    };

    SUBCASE("accepted, the upgrade goes on once") {
        offer(BuildUpgradeView2::create(kDepot), "Upgrade of Depot");
        game.play("tap m_btnOk; wait 1");
        CHECK(game.sent("queue.rent").at(0)->getInt("rentTime") == 604800);
        CHECK(game.sent("build.upgrade").size() == 2);
        CHECK(server::goldOf(game.player()) == 400);
    }
    SUBCASE("a new building too") {
        offer(BuildUpgradeView::create(buildingTypes::kFarm, 29), "Construction of Farm");
        game.play("tap m_btnOk; wait 1");
        CHECK(game.sent("build.create").size() == 1);
    }
    SUBCASE("refused, nothing is built, nor by a later rent from elsewhere") {
        offer(BuildUpgradeView::create(kDepot), "Upgrade of Depot");
        SUBCASE("as a whole") { game.refuse("queue.rent"); }
        SUBCASE("without a queue") { game.answer("queue.rent", Dictionary::create()); }
        game.play("tap m_btnOk; wait 1");
        QueueController::getInstance()->rentQueue(kSecondBuilder, 1, true);
        game.wait(1);
        CHECK(game.sent("queue.rent").size() == 2);
        CHECK(game.sent("build.upgrade").size() == 1);
    }
}

TEST_CASE("both buttons warn before the beginner's shield ends") {
    for (auto [button, questions] : {std::pair{"m_upBtn", 1}, {"m_instantBtn", 2}}) {
        Game game({.level = 5});
        show(game, BuildUpgradeView::create(kMain));
        game.play(fmt::format("tap {}; until beginner's shield 1", button));
        for (int i = 0; i < questions; ++i) {
            CHECK(game.sent("build.upgrade").empty());
            game.play("tap m_btnOk; wait 0.5");
        }
        CHECK(game.sent("build.upgrade").size() == 1);
    }
}

TEST_CASE("the diner warns once that work ends its serving") {
    Game game(grown(8));
    static std::set<int> notices;
    for (bool comes : {true, false})
        JavaBridge::getInstance().provide(java::notices::kClass,
                                          (comes ? java::notices::pushNotification : java::notices::cancelNotification).name,
                                          [comes](const std::vector<JavaValue>& values) {
                                              if (const int id = std::get<int>(values[0]); comes) notices.insert(id);
                                              else notices.erase(id);
                                              return JavaValue();
                                          });
    constexpr int kMealEnded = 20150820;
    FoodShopController* diner = FoodShopController::getInstance();
    diner->useFood(building(460000011).uuid);
    game.wait(1);
    REQUIRE(diner->isInState());
    REQUIRE(notices.contains(kMealEnded));
    show(game, BuildUpgradeView2::create(460000011));
    game.play("tap m_instantBtn; until The Diner stops 1; tap m_btnCancel; wait 0.3");
    CHECK(diner->isInState());
    game.loseAnswer("build.upgrade");
    game.play("tap m_upBtn; wait 1");
    CHECK(game.sent("build.upgrade").size() == 1);
    CHECK(!diner->isInState());
    game.reconnect();
    CHECK(!diner->isInState());
    CHECK(!notices.contains(kMealEnded));
}

TEST_CASE("every building at its lowest and highest levels, with full, short and no data") {
    Game game({.level = 12});
    std::vector<int> types;
    for (auto& [id, record] : *LocalController::shared()->getGroupByKey("building")) types.push_back(toInt(id.view()));
    REQUIRE(types.size() > 30);
    for (int type : types)
        for (int level : {1, 29, 30})
            for (std::string_view amount : {"full", "short", "none"})
                for (const Kind& kind : bothWindows) {
                    INFO(type, " ", level, " ", amount, " ", kind.name);
                    const int id = buildingIds::of(type, 90);
                    Dictionary* standing = Dictionary::create();
                    standing->set("itemId", type);
                    standing->set("level", level);
                    FunBuildInfo& record = cityState().buildingMap[id] =
                        FunBuildInfo(LocalController::shared()->getObjectByKey(std::to_string(type)));
                    record.SetInfoFromServer(server::buildingInfo(game.player(), *standing));
                    if (amount == "short") {
                        record.nextLevelParas = "7";
                        record.openArms = "31";
                        record.prisonTime = "1";
                        record.information = "a|b;c";
                        record.time = -5;
                    }
                    if (amount == "none") {
                        (record = FunBuildInfo()).type = type;
                        record.level = level;
                    }

                    Logged warnings(LogLevel::warn);
                    UpgradeWindow* window = kind.create(id, 0);
                    REQUIRE(window);
                    openPanel(window);
                    const bool highest = level >= (type == buildingTypes::kMissileSilo ? 10 : 30);
                    CHECK(textIn(window, "m_lvLabel") == fmt::format("Lv. {}{}", level, highest ? " (MAX)" : ""));
                    if (highest) CHECK(!(isOn(window, "m_upBtn") || isOn(window, "m_instantBtn")));
                    if (amount == "full") CHECK(fmt::to_string(fmt::join(warnings.take(), "\n")) == "");
                    else CHECK(textIn(window, "m_timeLabel") == "00:00:00");
                    closeAllWindows();
                    AutoreleasePool::current().drain();
                    cityState().buildingMap.erase(id);
                }
}

TEST_CASE("what doesn't exist has no button that works, and is logged") {
    Game game;
    const size_t buildings = cityState().buildingMap.size();
    const std::function<PopupBaseView*()> cases[] = {
        [] { return BuildUpgradeView::create(499000, 29); },
        [] { return BuildUpgradeView::create(403000006); },
        [] { return BuildUpgradeView2::create(403000006); },
        [] { return BuildListView::create(90); },
        [] {
            queueState().queueMap.clear();
            return BuildUpgradeView::create(kMain);
        },
    };
    for (auto& create : cases) {
        Logged warnings(LogLevel::warn);
        CHECK(!isOn(show(game, create()), "m_upBtn"));
        CHECK(!warnings.take().empty());
        game.play("key back");
    }
    CHECK(cityState().buildingMap.size() == buildings);
    CHECK(queueState().queueMap.empty());
}

// --- where rows and pictures lead

TEST_CASE("a building's row leads to that building") {
    Game game(
        {.level = 6, .prepare = [](server::Player& player) { server::placeBuilding(player, buildingTypes::kInfantryBarracks, 10, 1, 0); }});
    auto lacking = [](Node* window) {
        const auto rows = rowsOf(window);
        return *std::ranges::find(rows, false, &RequirementRow::isMet);
    };
    auto* window = show(game, BuildUpgradeView::create(buildingTypes::kFarm, 29));
    Dictionary* farm = Dictionary::create();
    farm->set("buildId", kFarm);
    postNotification("msg_refresh_build_list_view", farm);
    CHECK(textIn(window, "m_upBtnMsgLabel") == "Upgrade");

    tapButton(game, lacking(window));
    CHECK(window->getBuildId() == kMain);
    game.wait(1.5);
    tapButton(game, lacking(window));
    game.play("until BuildUpgradeView2 1; until Infantry barracks 1; wait 1.5; key back; wait 1.5");
    CHECK(std::abs(middleOf(game.find("400000000")).x - 320) < 1);  // the city shows it again

    REQUIRE(buildings().startUpFunBuild(kBarracks));  // one that is being worked on shows its ring instead
    game.wait(0.2);
    tapButton(game, lacking(window));
    CHECK(openWindows() == 0);
}

TEST_CASE("on the island nothing leads to the main city, and the menu returns to its site") {
    Game game({.level = 20});
    SceneController::getInstance()->gotoScene(kIslandScene);
    game.wait(5);
    REQUIRE(!DozizedoBaseScene::shown()->getZhuDaoBuild());
    Node* row = rowsOf(show(game, BuildUpgradeView::create(464000100))).back();
    CHECK(textIn(row, "m_nameLabel") == "Headquarters Lv. 21");
    CHECK(!hasButton(row));

    game.play("key back; wait 1; tap site103; until BuildListView 2; wait 1");
    const Vec2 camera = DozizedoBaseScene::shown()->getTouchLayer()->getPosition();
    game.play("tap m_upBtn; wait 1");
    DozizedoBaseScene::shown()->getTouchLayer()->setPosition(camera + Vec2(100, 0));
    game.play("key back; wait 1");
    CHECK(DozizedoBaseScene::shown()->getTouchLayer()->getPosition().distance(camera) < 1);
}

TEST_CASE("a row has a button only where a feature gives it a way") {
    Game game(grown(6));
    CCSafeObject<Node> host = show(game, PopupBaseView::create());
    std::string opened;
    auto add = [&](int kind, int id, int value, bool detail, int context, int key) {
        host->removeChildByTag(1);
        auto* row = UpgradeCell::create(kind, id, value, detail, context, "");
        row->setTouchNode(host, key);
        row->setCreateBuildInfo(buildingTypes::kFarm, 29);
        row->setReopen(403000006, key);
        row->setPosition(30, 1010);  // no building is behind its button
        host->setContentSize({640, 1136});
        host->addChild(row, 1, 1);
        return row;
    };
    const struct {
        int kind, id, value;
        bool detail;
        int context, key;
        const char* opens;
    } cases[] = {
        {Need::resource, 3, INT_MAX, false, 0, kDepot, "UseResToolView"},
        {Need::resource, 3, INT_MAX, false, 0, 0, "UseResToolView"},
        {Need::resource, 0, INT_MAX, true, 1, 730700, "UseResToolView SciencePopupView"},
        {Need::resource, 0, 1, true, 1, 730700, ""},
        {Need::item, itemIds::kBlueprint, 2, true, 0, kDepot, ""},
        {Need::science, 730700, 0, true, 0, kDepot, "ScienceView"},
        {Need::building, 405001, 0, false, 0, kDepot, ""},  // none stands
        {Need::gain, 9, 50, false, 0, kDepot, ""},
    };
    for (auto& row : cases) {
        INFO(row.kind, " ", row.id, " ", row.value);
        opened.clear();
        tapButton(game, add(row.kind, row.id, row.value, row.detail, row.context, row.key));
        for (const char* window : {"UseResToolView", "SciencePopupView", "ScienceView"}) {
            if (!game.find(window)) continue;
            opened += (opened.empty() ? "" : " ") + std::string(window);
            game.play("key back; wait .5");
        }
        CHECK(opened == row.opens);
    }

    UpgradeCell* row = add(Need::item, itemIds::kBlueprint, 2, false, 0, kDepot);
    const size_t effects = row->findByName("m_btn")->getChildrenCount();
    row->refresh();
    CHECK(row->findByName("m_btn")->getChildrenCount() == effects);
    CHECK(row->findByName("m_animNode")->getChildrenCount() == 1);
    tapButton(game, row);
    CHECK(game.find(lang("104911", lang("500200048"), 0, 2)));
    game.play("key back; wait 1");
    host->setContentSize({640, 100});  // scrolled out of its list
    tapButton(game, row);
    CHECK(!game.find("BatchBuyItemView"));

    ScienceController::getInstance()->setEndTime(data().getWorldTime() + 90);
    CHECK(textIn(add(Need::scientist, 0, 0, false, 1, 0), "m_timeLabel") == "00:01:30");
    CHECK(!UpgradeCell::create(Need::resource, 0, 5, true, 1, "QJScienceUpCell")->findByName("m_value3Label")->isVisible());
}

TEST_CASE("what a level opens can be looked at") {
    Game game({.level = 3});
    show(game, BuildUpgradeView::create(kMain));
    game.play("tap UpgradeUnlockCell; until UpgradeUnlockDetailView 1");
    CHECK(game.text("m_nameLable") == "Institute");
    game.play("tap m_nameLable; until UpgradeUnlockDetailView 1; tap 20,500; wait 0.3");
    CHECK(openWindows() == 1);
    CHECK(!UpgradeUnlockDetailView::create("", 0));

    for (const Kind& kind : bothWindows) {
        show(game, kind.create(kBarracks, 0));
        game.play("until Level 4 unlocks 1; tap m_nameLabel; tap m_iconNode; until SoldierInfoView 1");
        CHECK(game.text("m_unitName") == CCCommonUtils::getNameById("107001"));
    }
}

TEST_CASE("a locked thing tells what opens it") {
    Game game;
    const std::string drawOpens = fmt::format("Needs: Headquarters Lv. {}", luckyDraw().mainLvLim);
    const std::pair<int, const char*> cases[] = {
        {buildingTypes::kArmory, "Needs: Headquarters Lv. 12"},
        {9995, "Needs: Headquarters Lv. 6"},
        {specialIds::kLottery, drawOpens.c_str()},
        {buildingTypes::kWatchtower, "Unlocked"},
        {buildingTypes::kHeadquarters, nullptr},
    };
    for (auto [id, text] : cases) {
        openDialog(Show424000TipView::create(id));
        if (text) CHECK(game.text("m_lockLabel") == text);
        if (text) CHECK(!game.text("m_desLabel").empty());
        game.play("tap 20,100; wait 0.3");
        CHECK(openWindows() == 0);
    }
    CHECK(missingBuildingsText("400000;5|419000;1|404000;3") == "Needs: Headquarters Lv. 5,Depot Lv. 3");
}

// --- the menu

TEST_CASE("the menu offers what may stand on its site") {
    Game game({.prepare = [](server::Player& player) {
        for (int site = 34; site < 42; ++site) server::placeBuilding(player, buildingTypes::kOilWell, site, 1, 0);  // all nine oil wells
    }});
    auto* menu = show(game, BuildListView::create(29));
    CHECK(menu->getSelectedType() == buildingTypes::kFarm);
    CHECK(game.text("m_numLabel") == "Built: 1/9");
    CHECK(findNodes("ArcScrollCell").size() == 5);

    std::vector<std::string> steps;
    Observers guide(menu);
    guide.on("guide_index_change", [&](String* step) { steps.push_back(step->str()); });
    menu->getGuideNode("414000");
    game.wait(0.5);
    menu->getGuideNode("413000");
    CHECK(game.text("m_lockLabel") == "Needs: Headquarters Lv. 8");
    CHECK(rectangleOf(game.find("m_select")).getMidX() == doctest::Approx(320).epsilon(0.01));
    CHECK(steps.back() == "LI_414000");

    show(game, BuildUpgradeView::create(kMain));
    building(kMain).level = 8;
    game.play("key back; wait 1");
    CHECK(game.text("m_nameLabel") == "Steel mill");
    CHECK(game.text("m_lockLabel") == "");
    game.play("key back");

    GuideController::share().setWillBuildItemId(buildingTypes::kHospital);
    CHECK(BuildListView::create(29)->getSelectedType() == buildingTypes::kHospital);
    GuideController::share().setWillBuildItemId(0);
    quests().chapterTasks = {CCSafeObject(quests().find("2200301"))};
    quests().inChapter = quests().inQuestGuide = true;
    CHECK(hasFireBorder(BuildListView::create(9)->getGuideNode("build")));
    CHECK(hasFireBorder(show(game, BuildUpgradeView::create(buildingTypes::kGunneryRange, 9))->findByName("m_upBtn")));
    CHECK(!hasFireBorder(show(game, BuildUpgradeView::create(kMain))->findByName("m_upBtn")));

    for (bool open : {false, true}) {
        data().serverSwitchMap["zone1_missilelauncher_switch"] = open ? "1" : "0";
        CHECK(isOn(BuildListView::create(106), "m_upBtn") == open);
    }
}

TEST_CASE("the menu is swiped, and a tap beside it leaves all as it was") {
    Game game;
    DozizedoBaseScene& scene = *DozizedoBaseScene::shown();
    const float scale = scene.getTouchLayerScale();
    game.play("tap site34; until BuildListView 2; wait 1");
    auto* menu = static_cast<BuildListView*>(game.find("BuildListView"));
    CHECK(game.text("m_nameLabel") == "Oil well");
    auto previewed = [&] { return static_cast<Sprite*>(findNodes("preview").at(0)->findByName("m_spr"))->getSpriteFrame(); };
    const SpriteFrame* oilWell = previewed();
    const std::string description = game.text("m_desLabel");

    game.play("drag 320,100 194,100 0.5; wait 1");
    CHECK(menu->getSelectedType() == buildingTypes::kFarm);
    CHECK(game.text("m_desLabel") != description);
    CHECK(previewed() != oilWell);
    CHECK(game.text("m_lockLabel") == "");
    game.play("drag 320,100 194,100 0.5; wait 1");
    CHECK(game.text("m_lockLabel") == "Needs: Headquarters Lv. 3");  // the kinds lie to both sides of the first

    game.play("tap m_desLabel; drag 100,900 400,800 0.3; drag 320,350 320,800 0.3; wait 0.5");
    REQUIRE(openWindows() == 1);
    game.play("tap 500,900; wait 1");
    CHECK(openWindows() == 0);
    CHECK(findNodes("preview").empty());
    CHECK(scene.getTouchLayerScale() == scale);
}

// --- the whole of it

TEST_CASE("a newcomer builds a farm, raises the headquarters, collects, and comes back") {
    constexpr int kNewFarm = 415000034;
    Game game;
    game.play(
        "tap site34; until BuildListView 2; wait 1; drag 320,100 194,100 0.5; wait 1; tap m_upBtn; until BuildUpgradeView 1; wait 0.6");
    game.play("tap m_popupReturnBtn; until BuildListView 1; wait 0.6");
    CHECK(game.text("m_nameLabel") == "Farm");
    game.play("tap m_upBtn; until BuildUpgradeView 1; wait 0.6; tap m_upBtn; wait 0.3");
    CHECK(openWindows() == 0);
    CHECK(game.sent("build.create").size() == 1);
    game.wait(3);
    CHECK(building(kNewFarm).level == 1);

    game.play("tap 400000000; until FunBuildBtnsView 2; wait 0.5; tap m_btn1; until BuildUpgradeView 1; wait 0.6; tap m_upBtn; wait 1");
    CHECK(building(kMain).state == buildingState::upgrading);
    const double end = building(kMain).updateTime;
    game.play("tap BuildQueueCell; wait 1");
    CHECK(game.sent("queue.ccd").size() == 1);
    CHECK(buildings().getMainCityLv() == 2);
    CHECK(data().getWorldTime() < end);

    const int wood = 20000 - cost(415001, "wood") - cost(400002, "wood"), food = data().resourceInfo.food;
    gameClock::step(3600);
    game.play("wait 2; close; wait 0.5; tap 415000034; wait 2");  // behind what the new level has opened
    CHECK(game.sent("build.collect").size() >= 1);
    const int collected = data().resourceInfo.food;
    CHECK(collected > food + 600);

    game.logInAgain();
    CHECK(buildings().getMainCityLv() == 2);
    CHECK(building(kNewFarm).level == 1);
    CHECK(game.find("415000034"));
    CHECK(data().resourceInfo.wood == wood);
    CHECK(data().resourceInfo.food == doctest::Approx(collected).epsilon(0.001));
    CHECK(data().playerInfo->gold == 500);
    CHECK(QueueController::getInstance()->getQueueNumByType(queueTypes::kBuilding) == 0);
}

TEST_CASE("the samples of a newcomer's upgrade windows show buildings that he has") {
    Game game;
    Logged log(LogLevel::warn);
    for (const WindowRow* row : features::windows()) {
        if (!std::string_view(row->name).starts_with("BuildUpgradeView")) continue;
        INFO(row->name);
        if (row->open()) game.play("wait .5; close; wait .5");
        for (const std::string& line : log.take()) FAIL_CHECK(line);
    }
}

// What the common helpers make of the player's state: bonuses, prices, names, flags, and the small things of windows.
#include "Ext/CCCommonUtils.h"
#include "Ext/CCDevice.h"
#include "Ext/LocalController.h"
#include "Ext/LocalTextController.h"
#include "Ext/serviceSettings.h"
#include "Ext/utils/utilHooks.h"
#include "engine/host/files.h"
#include "engine/host/java_bridge.h"
#include "engine/ui/control_button.h"
#include "records/GlobalData.h"
#include "records/alliance/AllianceRecords.h"
#include "records/city/CityState.h"
#include "records/core/EffectState.h"
#include "records/heroes/HeroState.h"
#include "records/stages/StageState.h"
#include "records/troops/TroopState.h"
#include "tests/stage.h"
#include "tests/test.h"

using namespace CCCommonUtils;

namespace {
// A new player with the game's own data.
struct Player {
    // Written back by the destructor, so tests may replace hooks freely. Tests bind the members by
    // position as [hooks, data, info], so order and number must stay.
    UtilHooks hooks = utilHooks();
    GlobalData* data;
    PlayerInfo* info;
    Player() {
        GlobalData::purgeData();
        data = GlobalData::shared();
        info = data->playerInfo;
        info->uid = "7000123456";
        data->setWorldTime(1600000000, 8);
        // The second root does not exist, so nothing downloaded can take the place of the packaged
        // data.
        FileUtils::getInstance().setRoots(BUILD_DIR "/data/", "/nowhere/");
        LocalTextController::shared()->setLanguage("en");
    }
    ~Player() {
        utilHooks() = hooks;
        FileUtils::getInstance().setRoots("./", "./");
        GlobalData::purgeData();
    }
};
}

TEST_CASE("an effect is the sum of all its sources") {
    Player player;
    auto& [hooks, data, info] = player;
    CHECK(getEffectValueByNum(68) == 0);
    int now = data->getWorldTime();
    // State 1 still runs, state 2 has no end (-1) and state 3 ended a second ago, so 5 + 7 count
    // and 100 does not.
    effectState().statusEffectMap[68] = {{5, 68, 1}, {7, 68, 2}, {100, 68, 3}};
    effectState().stateEndTimeMap = {{1, now + 10}, {2, -1}, {3, now - 1}};
    CHECK(getEffectValueByNum(68) == 12);
    effectState().effectMap[68] = 0.5f;
    effectState().vipEffectMap[68] = 20;
    // VIP effects count only until the second they end: 12 + 0.5 + 20 = 32.5 before it, 12.5 at
    // it.
    info->vipEndTime = now + 1;
    CHECK(getEffectValueByNum(68) == 32.5f);
    info->vipEndTime = now;
    CHECK(getEffectValueByNum(68) == 12.5f);

    // These add nothing until the player has an alliance and territoryPositiveEffect is set; then
    // 12.5 + 3 + 2 + 4 = 21.5.
    allianceState().scienceEffects[68] = 3;
    utilHooks().territoryEffect = [](const std::string&, int level, int) { return float(level); };
    data->territoryStatusList = {{"1", true, 2}, {"2", true, 4}};
    CHECK(getEffectValueByNum(68) == 12.5f);
    data->territoryPositiveEffect = 1;
    info->allianceId = "a";
    CHECK(getEffectValueByNum(68) == 21.5f);
    CHECK(getTerritoryEffectValueByNum(65) == 0);
}

TEST_CASE("facilities and offices add what their records say") {
    Player player;
    auto& [hooks, data, info] = player;
    Dictionary* office = LocalController::shared()->getObjectByKey("107000");  // any records will do
    Dictionary* item = LocalController::shared()->getObjectByKey("107001");
    office->set("para1", "50;68");
    // Matched with para1 by position: 68 stands second there, so its value is 9.
    office->set("para2", "1;9");
    item->set("effect", "50;2;0|68;4;0|68;100;0");
    info->officer = "107000";
    CHECK(getOfficerValueByNum(68) == 9);
    int end = data->getWorldTime() + 100;
    info->initFacilitiesBuffInfo(107001, 0, 68, 4, end);
    CHECK(getFacilitiesValueByNum(68) == 4);
    // Two end times near 1600000100 add up to about 3200000200, above the int limit of 2147483647;
    // both must still count.
    info->initFacilitiesBuffInfo(107001, 3, 68, 4, end);  // the end times of two pass 32 bits
    CHECK(getFacilitiesValueByNum(68) == 8);
    CHECK(getEffectValueByNum(68) == 17);
    office->set("para2", "1");
    CHECK(getOfficerValueByNum(68) == 0);

    HeroInfo& hero = heroState().heroMap[info->uid + "240001"];
    hero.allEffects = {{1, 5}, {2, 8}, {3, -20}};
    CHECK(getPropertyValueFromOfficer("1;2|3|x;y|", "240001") == 12);
    CHECK(getPropertyValueFromOfficer("1", "9") == 0);
    // The records changed above belong to the shared configuration, which outlives Player, so it
    // is read anew for the tests that follow.
    LocalController::shared()->init();
}

TEST_CASE("gold prices of time and resources") {
    Player player;
    CHECK(getGoldByTime(3600) == INT32_MAX);  // the server sent no curve
    player.data->cdGoldMap = {{"k1", 60}, {"k2", 50}};
    // k1 is the price of one hour and k2 the exponent in hundredths: 60 x 4^0.5 = 120 for four
    // hours, and 60 x (1/3600)^0.5 = 1 for one second. Times of zero or less cost nothing.
    struct {
        int seconds, gold;
    } times[] = {{-5, 0}, {0, 0}, {1, 1}, {3600, 60}, {4 * 3600, 120}};
    for (auto& time : times) CHECK(getGoldByTime(time.seconds) == time.gold);

    player.data->resourceCostMap = {{"k1", 100}, {"k2", 1000}, {"k3", 10000}, {"k4", 100000}};
    // k1, k4, k7 and k10 are the prices of the four steps; the other two numbers of each step, 1
    // and 0, leave price x amount unchanged.
    for (int i = 1; i <= 12; ++i)
        player.data->resourceNum1Map["k" + std::to_string(i)] = i % 3 == 1 ? float(i) : i % 3 == 2;  // step price x amount
    // Used above the last limit of 100000: 200000 x 100 + 7 = 20000007.
    player.data->resourceNum2Map = {{"k1", 100}, {"k2", 1}, {"k3", 7}};
    player.data->resourceNum3Map = {{"k1", 1}, {"k2", 2}, {"k3", 3}, {"k4", 4}};
    // An amount equal to a limit belongs to the lower step: 100 cost 1 each, but 101 cost 4 each,
    // 404 in all. Types 3, 0, 2 and 1 multiply by 1, 2, 3 and 4. An unknown type costs 0, and too
    // large a price stops at INT32_MAX.
    struct {
        int type, amount, gold;
    } costs[] = {{3, 0, 0},
                 {3, 100, 100},
                 {0, 100, 200},
                 {2, 100, 300},
                 {1, 100, 400},
                 {3, 101, 404},
                 {3, 10001, 100010},
                 {3, 200000, 20000007},
                 {9, 5, 0},
                 {3, INT32_MAX, INT32_MAX}};
    for (auto& cost : costs) {
        INFO(cost.type, " ", cost.amount);
        CHECK(getResGlodByType(cost.type, cost.amount) == cost.gold);
    }
}

TEST_CASE("what the game's numbers stand for") {
    Player player;
    auto& [hooks, data, info] = player;
    CHECK(getResourceNameByType(0) == "Fuel");
    CHECK(getResourceNameByType(8) == "");
    CHECK(getResourceIconByType(3) == "ui_food.png");
    CHECK(getResourceIconByType(8) == "");
    CHECK(getResourceLoadByType(9) == 1);
    data->resourceInfo.stone = 50;
    info->gold = 10;
    CHECK((isEnoughResourceByType(1, 50) && !isEnoughResourceByType(1, 51) && isEnoughResourceByType(5, 10) &&
           !isEnoughResourceByType(6, 0)));
    CHECK(getNeedCountByTypeAndCurrNum(1, 80) == 30);
    CHECK(getNeedCountByTypeAndCurrNum(6, 80) == 0);
    CHECK(getCurResourceByType(5) == 0);

    std::vector<int> changes;
    // The reported value is the amount held minus the one passed in: 10 - 4 = 6 and 50 - 70 = -20.
    // goldChange(10) finds no difference and reports nothing.
    utilHooks().countChange = [&](const std::string&, const std::string&, int value) { changes.push_back(value); };
    goldChange(10);
    goldChange(4);
    stoneChange(70);
    CHECK(changes == std::vector<int>{6, -20});

    CHECK(getQueueTypeByBuildType(buildingTypes::kRescueStation) == 28);
    CHECK(getQueueTypeByBuildType(0) == -1);
    CHECK(getQueueSortByType(27) == 14);
    CHECK(getQueueSortByType(28) == 0);
    CHECK(getQueueIconByType(10) == "force_icon.png");
    CHECK(getToolBgByColor(-1) == "tool_4.png");
    CHECK(getToolBgByColor(6) == "tool_7.png");
    CHECK(soldierLevel(0) == "I");
    CHECK(soldierLevel(9) == "IX");
    CHECK(getIcon("107000") == "ico107000.png");
    CHECK(getNameById("107000") == lang("500107000"));

    cityState().buildingMap[423000001].type = buildingTypes::kInfantryBarracks;
    cityState().buildingMap[423000001].level = 5;
    // Pairs of needed level and army. At level 5 the armies asking for 1 and 4 are open and the
    // one asking for 9 is not; 109999 asks for only 2 but has no entry in armyMap, so it does not
    // count.
    cityState().buildingMap[423000001].openArms = "1;107000|4;107001|9;107002|2;109999";
    for (auto* id : {"107000", "107001", "107002"}) troopState().armyMap[id].armyId = id;
    CHECK(getMaxOpenArmyLevelByBuild(buildingTypes::kInfantryBarracks) == 1);
    CHECK(getMaxOpenArmyLevelByBuild(buildingTypes::kVehicleFactory) == -1);
    Array* boosts = getTypeArray(1);
    REQUIRE(boosts->count() > 1);
    for (size_t i = 1; i < boosts->count(); ++i)
        CHECK(boosts->getDictionary(i - 1)->getInt("order_num") >= boosts->getDictionary(i)->getInt("order_num"));
}

TEST_CASE("the last chapter that may be opened") {
    Player player;
    CHECK(getLatestChapter(1) == 1001);
    auto record = CCSafeObject<Dictionary>::adopt(new Dictionary());
    record->set("stage_num", 2);
    utilHooks().towerChapter = [&](int chapter) { return chapter <= 1003 ? record.get() : nullptr; };
    auto& chapters = stageState().stageSelectMap;
    // Indexing is enough to create a stage entry. The highest begun chapter of the asked kind
    // counts, 1002, although 1001 has only one of its two stages; 2001 belongs to kind 2 and is
    // left out. Once 1002 has both stages, the answer moves on to 1003.
    chapters[1001][1];
    chapters[1002][1];
    chapters[2001][1];
    CHECK(getLatestChapter(1) == 1002);
    chapters[1002][2];
    CHECK(getLatestChapter(1) == 1003);
    chapters[1003][1];
    chapters[1003][2];
    CHECK(getLatestChapter(1) == 1003);  // there is none behind it
    CHECK(getLatestChapter(0) == 1);
}

TEST_CASE("players' own pictures") {
    Player player;
    service::set("pictureHost", "pictures.test");
    CHECK(getCustomPicUrl("", 3) == "");
    // The folder is the last six digits of the uid, 123456 of 7000123456; a shorter uid is used
    // whole.
    CHECK(getCustomPicUrl("7000123456", 3) == "http://pictures.test:80/qh/img/123456/65fd1d719c5e5f593b9a36e5189c6101.jpg");
    CHECK(getCustomPicUrl("12345", 3).starts_with("http://pictures.test:80/qh/img/12345/"));
    CHECK_FALSE(isUseCustomPic(3));
    GlobalData::shared()->canUploadPictures = true;
    CHECK((isUseCustomPic(3) && !isUseCustomPic(0) && !isUseCustomPic(1000000)));
    service::set("pictureHost", "");
}

TEST_CASE("flags depend on where the player registered") {
    Player player;
    auto& [hooks, data, info] = player;
    // The last four columns are the pictures for TW, HK, CN and DE. The player from US gets CN for
    // the first three, and under the ban for DE too. The one from TW gets each flag as its own,
    // but in zh_CN both HK and CN become CN_2 unless gmFlag is 1.
    struct {
        const char *registered, *language;
        int k4, gm;
        bool banned;
        const char *tw, *hk, *cn, *de;
    } cases[] = {
        {"US", "en", 0, 0, false, "CN", "CN", "CN", "DE"},
        {"US", "en", 0, 0, true, "CN", "CN", "CN", "CN"},
        {"TW", "en", 1, 0, false, "TW", "HK", "CN", "DE"},
        {"TW", "zh_CN", 1, 0, false, "TW", "CN_2", "CN_2", "DE"},
        {"TW", "zh_CN", 1, 1, false, "TW", "HK", "CN", "DE"},
    };
    for (auto& c : cases) {
        INFO(c.registered, " ", c.language, " ", c.gm, c.banned);
        info->regCountry = c.registered;
        info->gmFlag = c.gm;
        data->functionOn5K4 = c.k4;
        data->onOtherK1 = 1;
        data->serverSwitchMap["ban_tw_flag"] = c.banned ? "1" : "0";
        LocalTextController::shared()->setLanguage(c.language);
        auto picture = [](const char* name) { return std::string(name) + ".png"; };
        CHECK(getCountryIconByName("TW") == picture(c.tw));
        CHECK(getCountryIconByName("HK") == picture(c.hk));
        CHECK(getCountryIconByName("CN") == picture(c.cn));
        CHECK(getCountryIconByName("DE") == picture(c.de));
    }
    CHECK(getCountryIconByName("") == "UN.png");
}

TEST_CASE("tablets are told by their size") {
    Player player;
    Stage stage({1200, 1600});  // 2000 pixels across
    // The provider below reads this by reference, so changing it changes the device. 2000 / 300 is
    // 6.7 inches and 2000 / 280 is 7.1; the limit for a tablet lies between them.
    int dots = 300;
    JavaBridge::getInstance().provide("org/orlix/lib/OrlixHelper", "getDPI", [&](auto&) { return JavaValue(dots); });
    CHECK(getPadNodeRatio() == 1);
    dots = 280;
    CHECK(getPadNodeRatio() == 0.8f);
    CHECK_FALSE(isPad());
    player.data->functionOn5K11 = 1;
    CHECK(isPad());
    // The provider refers to a local variable, so it must be gone before the test ends.
    JavaBridge::getInstance().provide("org/orlix/lib/OrlixHelper", "getDPI", nullptr);
}

TEST_CASE("buttons, sprites and trees") {
    Sprite* small = Sprite::create();
    small->setContentSize({50, 40});
    // The longer side decides: 80 / 50 = 1.6 and 25 / 50 = 0.5. A sprite that already fits is
    // enlarged only when the third argument asks for it.
    CHECK(setSpriteMaxSize(small, 80)->getScale() == 1);
    CHECK(setSpriteMaxSize(small, 80, true)->getScale() == doctest::Approx(1.6));
    CHECK(setSpriteMaxSize(small, 25)->getScale() == 0.5f);

    auto* button = ControlButton::create();
    setButtonTitle(button, "Go");
    for (ControlState state : kControlStates) CHECK(button->getTitleForState(state) == "Go");
    setButtonTitle(static_cast<ControlButton*>(nullptr), "Go");

    Node* root = Sprite::create();
    Node* holder = Node::create();
    Sprite* deep = Sprite::create();
    root->addChild(holder);
    holder->addChild(deep);
    setAllSpriteGray(root, true);
    CHECK((deep->isGray() && !static_cast<Sprite*>(root)->isGray()));
    holder->setVisible(false);
    // Only the nodes above are asked, not the node's own flag: holder is hidden and still counts
    // as visible, while deep does not.
    CHECK((!isTotalVisible(deep) && isTotalVisible(holder)));

    CHECK(covertHSBToRGB(0, 1, 1) == Color3B{255, 0, 0});
    CHECK(covertHSBToRGB(90, 1, 0.5f) == Color3B{63, 127, 0});
    CHECK(covertHSBToRGB(-1, 1, 1) == Color3B{0, 0, 0});

    // Two points make a wall. The path along y = 5 meets the first at (0, 5) and the second at (5,
    // 5); the third only touches the path's end and does not count. No crossing gives (-1, -1).
    std::vector<Vec2> walls{{0, 0}, {0, 10}, {5, 0}, {5, 10}, {9, 5}, {20, 5}};
    CHECK(getCrossPoint(walls, {-5, 5}, {9, 5}) == Vec2(0, 5));
    CHECK(getCrossPoints(walls, {-5, 5}, {9, 5}).size() == 2);
    CHECK(getCrossPoint({}, {-5, 5}, {9, 5}) == Vec2(-1, -1));
    // Starts as true so that the first case also shows the helper clearing it.
    bool flip = true;
    struct {
        float angle;
        const char* direction;
        bool flip;
    } directions[] = {{0, "SW", false}, {90, "SW", true}, {180, "NW", true}, {-90, "NW", false}, {720, "SW", false}};
    for (auto& d : directions) CHECK((getDirectionStr(d.angle, flip) == d.direction && flip == d.flip));
}

TEST_CASE("an item's icon shows its colour and what it holds") {
    Player player;
    Stage stage;
    utilHooks().item = [](int id) {
        return id == 200 ? std::optional(ItemFacts{"Fuel 10K", "102209", "10000", 3, 2, 1234}) : std::nullopt;
    };
    Node* holder = Node::create();
    holder->setContentSize({100, 100});
    stage.scene->addChild(holder);
    CCSafeObject<CCLabelVQ> name = CCLabelVQ::create(), description = CCLabelVQ::create(), count = CCLabelVQ::create();
    createGoodsIcon(200, holder, {100, 100}, name, description, count);
    CHECK((name->getString() == "Fuel 10K" && description->getString() == "Fuel" && count->getString() == "1,234"));
    stage.run(0.025);
    REQUIRE(holder->getChildrenCount() == 4);
    CHECK(holder->getChildren()[0]->getPositionX() == 50);     // the background, below
    CHECK(holder->getChildren()[1]->getPositionX() == 47.5f);  // the icon
    auto* amount = dynamic_cast<Label*>(holder->getChildren().back().get());
    REQUIRE(amount);
    CHECK(amount->getString() == "10.0K");
    // An unknown item empties the name and leaves the holder with the children it had.
    createGoodsIcon(201, holder, {100, 100}, name);
    CHECK((name->getString() == "" && holder->getChildrenCount() == 4));
}

TEST_CASE("a touch area tells whether the finger is inside") {
    Stage stage;
    auto* area = ButtonNode::create({100, 50});
    area->setPosition(200, 200);
    stage.scene->addChild(area);
    std::string seen;
    area->touchDoBegin = [&](bool) { seen += "b"; };
    area->touchDoMove = [&](bool inside) { seen += inside ? "i" : "o"; };
    area->touchDoEnd = [&](bool inside) { seen += inside ? "I" : "O"; };
    stage.run(0.05);
    stage.tap({249, 224});
    // The area is centred on (200, 200) and reaches to 250 across and 225 up, so (249, 224) is
    // inside, while this touch brings no callback at all.
    stage.tap({250, 200});  // the edge is outside
    CHECK(seen == "bI");
    seen.clear();
    stage.finger(TouchPhase::began, {200, 200});
    stage.finger(TouchPhase::moved, {300, 200});
    stage.finger(TouchPhase::ended, {300, 200});
    CHECK(seen == "boO");
}

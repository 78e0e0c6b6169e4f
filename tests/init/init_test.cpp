/*
 * Checks how the reply to a login is read into the global state, and what later replies, pushes
 * and the clock do to that state. Each test builds a Client first, which purges the singletons,
 * counts messages and sets the loading flag that decides whether InitParse reads over several
 * frames or is done when start returns. The sample reply is read as it is or spoilt in one place,
 * and then the records are compared. A reading in frames goes on while the stage is run, so a test
 * can stop it halfway.
 */
#include "Ext/CCSafeNotificationCenter.h"
#include "Ext/javaMethods.h"
#include "controller/Features.h"
#include "controller/core/GameController.h"
#include "controller/init/InitParse.h"
#include "controller/init/sections.h"
#include "controller/net/NetController.h"
#include "records/GlobalData.h"
#include "records/account/AccountState.h"
#include "records/chat/ChatShieldInfo.h"
#include "records/core/EffectState.h"
#include "records/core/gameHooks.h"
#include "records/heroes/HeroState.h"
#include "records/marches/MissileState.h"
#include "records/payment/StoreState.h"
#include "records/social/SocialState.h"
#include "records/stages/StageState.h"
#include "records/troops/HireArmyShop.h"
#include "records/troops/TroopState.h"
#include "tests/stage.h"
#include "tests/test.h"
#include "tests/wireData.h"

static Dictionary* sampleInit() { return wireFile(SOURCE_DIR "/tests/files/init.json"); }
static GlobalData& data() { return *GlobalData::shared(); }

static int s_buildings = 0, s_queues = 0;
// The first row is handed its section, queue, and counts the entries; the second takes building
// out of the whole reply. The sample has to give 2 and 3.
constexpr InitRow sampleRows[] = {
    {24, "queue", [](Ref* section, Dictionary*) { eachDictionary(section, [](Dictionary&) { ++s_queues; }); }},
    {35, "", [](Ref*, Dictionary* init) { eachDictionary(init->getArray("building"), [](Dictionary&) { ++s_buildings; }); }},
};

// A client that has just started, or is in the middle of the game.
struct Client {
    Stage stage;
    std::vector<int> progress;
    int finished = 0, refreshed = 0;
    CCSafeObject<Ref> listener = CCSafeObject<Ref>::adopt(new Ref());
    GameHooks hooks = gameHooks();

    explicit Client(bool loading) {
        // The rows go in once for the whole program, however many Clients are built: added twice,
        // they would count the sample's 3 buildings as 6.
        static bool once = (features::add(sampleRows), true);
        (void)once;
        s_buildings = s_queues = 0;
        GlobalData::purgeData();
        GameController::purgeData();
        // With true a reply is spread over frames, with progress messages and InitFinish at the
        // end. With false loggedIn is set when start returns, and InitFinish isn't sent.
        g_isInLoadingScene = loading;
        JavaBridge::getInstance().provide(
            java::device::getVersionName.className, "getVersionName", [](auto&) { return JavaValue(std::string("1.0.0")); });
        auto* bus = CCSafeNotificationCenter::getInstance();
        bus->add(
            listener,
            [this](Ref* percent) { progress.push_back(static_cast<Integer*>(percent)->getValue()); },
            "msg_loading_init_progress");
        bus->add(listener, [this](Ref*) { ++finished; }, "InitFinish");
        bus->add(listener, [this](Ref*) { ++refreshed; }, "city_resources_update");
    }
    ~Client() {
        // The handlers on the bus hold this, so their target goes before the purges and before the
        // Client itself.
        listener = nullptr;
        g_isInLoadingScene = false;
        GlobalData::purgeData();
        GameController::purgeData();
        gameHooks() = hooks;
    }
};

TEST_CASE("a new login reads the init reply over several frames") {
    Client client(true);
    CHECK(InitParse::start(sampleInit()));
    CHECK(data().initParseBusy);
    CHECK_FALSE(InitParse::start(sampleInit()));  // one at a time
    CHECK_FALSE(data().loggedIn);
    for (int frames = 0; data().initParseBusy && frames < 100; ++frames) client.stage.run(Stage::kFrame);

    CHECK(client.progress.size() == 58);
    // Counted from 0, the last message is number 57 and says 100; number 28 then fits 28 * 100 /
    // 57 = 49.1, cut to 49. The test that stops halfway relies on a message with this 49.
    CHECK(client.progress[28] == 49);
    CHECK(client.progress.back() == 100);
    CHECK(client.finished == 1);
    CHECK(data().loggedIn);
    CHECK(data().initComplete);
    CHECK(s_buildings == 3);
    CHECK(s_queues == 2);

    PlayerInfo& player = *data().playerInfo;
    CHECK(player.name == "Mara 🐺");
    CHECK(player.getTotalPower() == 13200.5);
    CHECK(player.getAttributeByKey("win_rate") == 75);
    CHECK(player.clickZombieRw == std::vector<std::string>{"5", "6", "4"});
    CHECK(player.regTime == 1590000000);
    // This end time is moved by the server's zone, 8 hours or 28800 seconds, and so is that of the
    // army below. regTime isn't moved, and protectEndTime stays in milliseconds.
    CHECK(player.vipEndTime == 1600003600 + 8 * 3600);
    CHECK(player.protectEndTime == 1600007200000.0);
    CHECK(player.allianceInfo->fightPower == 3000000000u);
    CHECK(player.facilityBuffs[1].effectId == 51);
    CHECK(player.facilityBuffs[2].effectId == 0);
    CHECK(player.gold == 1350);  // and 100 of the tower battle
    CHECK(data().resourceInfo.silver == INT_MAX);
    CHECK(troopState().armyMap.size() == 2);
    CHECK(troopState().armyMap["107000"].finishTime == 1600000600 + 8 * 3600);
    CHECK_FALSE(troopState().fortMap["107500"].isArmy);
    CHECK(heroState().heroMap.count("1000200300400240030") == 1);
    CHECK(effectState().stateEndTimeMap[500526] == -1);
    CHECK(effectState().statusEffectMap[70].size() == 2);
    // This is 16:00 UTC, midnight in the server's zone: 1600012800 leaves 57600 over whole days,
    // and 57600 + 28800 = 86400.
    CHECK(data().tomorrowTime == 1600012800);
    CHECK(data().gridType == 0);
    CHECK(stageState().stageSelectMap.count(150) == 1);  // a district
    CHECK(stageState().stageSelectMap.count(1005) == 1);
    CHECK(stageState().chapterStarAwardMap.size() == 2);
    CHECK(chatShieldInfo().list.size() == 1);
    CHECK(storeState().goldExchangeMap["9001"]->giftData == "a|b|");
    CHECK(storeState().goldExchangeMap["9002"]->time == 1);

    // rules
    CHECK(data().monthlyCardSwitch);
    CHECK_FALSE(data().paypalSwitch);  // 2 is not 1
    CHECK(data().allianceCost == std::array{200, 201, 100, 202, 6, 1000});
    CHECK(data().playerMaxK2 == 0);
    CHECK(data().eventPopK3 == 6);
    CHECK(data().cdTimeList == std::vector{3600, 28800});  // as many as have a price, sorted
    CHECK(data().worldConfig.statmineInterval.seconds == 300);
    CHECK(data().worldConfig.statmineInterval.points == 1);
    CHECK(data().generalConfig.fightNumberMap == std::map<int, int>{{1, 10}});
    CHECK(data().generalConfig.abilityLevelMap[20] == 2);
    CHECK(data().functionOn8K9);
    CHECK_FALSE(data().functionOn8K10);
    CHECK(data().freshRechargeOpen);  // server 3 lies in 3-5
    CHECK(data().serverSwitchMap["td_switch"] == "0");
}

TEST_CASE("a section of the wrong kind is skipped and the rest is read") {
    Client client(false);
    // A function and not a table, because each parse ends by draining the pool and the next needs
    // new objects.
    auto wrongKinds = [] {
        return std::array<Ref*, 5>{String::create(""),
                                   String::create("x|;,-"),
                                   Array::create({String::create("1"), Dictionary::create()}),
                                   Dictionary::create(),
                                   wireData(R"({"k1": {"k1": "a"}, "1": ["b"], "id": []})")};
    };
    auto parse = [](Dictionary* init, const std::string& key) {
        INFO(key);
        GlobalData::purgeData();
        REQUIRE(InitParse::start(init));
        CHECK(data().loggedIn);
        CHECK_FALSE(data().initParseBusy);
        // Six values from the reply, one point each. One entry is spoilt at a time, so one value
        // may be missing, but a second would mean that the damage has spread.
        int read = (data().playerInfo->level == 12) + (data().resourceInfo.wood == 20000) + (troopState().armyMap.size() == 2) +
                   (data().generalConfig.heroMax == 50) + (data().worldConfig.maxStamina == 120) + stageState().towerDefenseInfo.present;
        CHECK(read >= 5);
        AutoreleasePool::current().drain();
    };
    for (const std::string& key : sampleInit()->allKeys())
        for (size_t kind = 0; kind < 5; ++kind) {
            Dictionary* init = sampleInit();
            init->setObject(wrongKinds()[kind], key);
            parse(init, key);
        }
    for (const std::string& key : sampleInit()->getDictionary("dataConfig")->allKeys())
        for (size_t kind = 0; kind < 5; ++kind) {
            Dictionary* init = sampleInit();
            init->getDictionary("dataConfig")->setObject(wrongKinds()[kind], key);
            parse(init, "dataConfig." + key);
        }
}

static size_t tableSizes() {
    // One sum over tables that a reply fills. Reading the same reply again must not append to
    // them; the sum tells that something has grown, though not which table.
    GlobalData& d = data();
    return troopState().armyMap.size() + troopState().fortMap.size() + troopState().treatMap.size() + missileState().missileMap.size() +
           heroState().heroMap.size() + troopState().trainMap.size() + accountState().pushSettingList.size() +
           socialState().fbShareMap.size() + effectState().effectMap.size() + effectState().stateEndTimeMap.size() +
           effectState().statusEffectMap[70].size() + storeState().goldExchangeMap.size() + storeState().goldPricesList.size() +
           storeState().monthCardMap.size() + d.cdTimeList.size() + d.cdCostList.size() + stageState().towerDefenseInfo.rewardList.size() +
           stageState().towerDefenseInfo.itemRewardList.size() + d.territoryStatusList.size() + chatShieldInfo().list.size() +
           hireArmyShop().items.size() + d.timeStampMap.size() + d.playerInfo->debuffMap.size() + d.playerInfo->clickZombieRw.size() +
           d.serverSwitchMap.size();
}

TEST_CASE("a thousand returns to the foreground leave nothing behind") {
    Client client(false);
    // Held by a reference of its own, since comeBack drains the pool and then reads the same reply
    // again.
    CCSafeObject<Dictionary> init = sampleInit();
    const auto comeBack = [&] {
        InitParse::start(init);
        net().forgetRequests();  // nobody answers here
        AutoreleasePool::current().drain();
    };
    comeBack();  // into an alliance, as the next ones don't
    comeBack();
    // Measured after two returns, when the tables are filled and a return does the same work as
    // the thousand that follow. The object counts can be compared because comeBack drains the pool
    // each time.
    size_t sizes = tableSizes(), objects = liveObjects::count(), observers = GameController::getInstance()->timeObserverCount();
    for (int i = 0; i < 1000; ++i) comeBack();
    CHECK(tableSizes() == sizes);
    CHECK(liveObjects::count() == objects);
    CHECK(GameController::getInstance()->timeObserverCount() == observers);
    CHECK(client.finished == 0);  // the loading screen alone hears that
    CHECK(client.refreshed >= 1001);
}

TEST_CASE("soldiers stay where windows found them, and those no longer named go") {
    Client client(false);
    InitParse::start(sampleInit());
    // Windows keep such pointers, so the second reply must write its 99 into the same object and
    // not make a new one. 107001, which it doesn't name, has to go.
    ArmyInfo* shown = troopState().getArmyInfo("107000");
    Dictionary* again = sampleInit();
    again->setObject(wireData(R"({"list": [{"id": "107000", "free": 99, "arm_1": 1}]})")->getArray("list"), "army");
    InitParse::start(again);
    CHECK(troopState().getArmyInfo("107000") == shown);
    CHECK(shown->free == 99);
    CHECK(troopState().getArmyInfo("107001") == nullptr);
}

TEST_CASE("what is left of a reply never reaches a new state") {
    Client client(true);
    // Calls stop from within the reading, at the message that says 49 percent, then runs the stage
    // for a second, so that the rest would be read if it were still waiting. The watcher lives
    // until this returns, as do the references its handler uses.
    auto stopAtHalf = [&](std::function<void()> stop) {
        auto* bus = CCSafeNotificationCenter::getInstance();
        auto watcher = CCSafeObject<Ref>::adopt(new Ref());
        bus->add(
            watcher,
            [&](Ref* percent) {
                if (static_cast<Integer*>(percent)->getValue() == 49) stop();
            },
            "msg_loading_init_progress");
        InitParse::start(sampleInit());
        client.stage.run(1);
    };
    SUBCASE("logout") {
        data().publishRegion = "market_global";
        data().loginCommandCount = 4;
        // The restart must clear what the first half has read and the count of login commands, but
        // carry publishRegion over.
        stopAtHalf([] { GlobalData::restart(); });
        CHECK(data().playerInfo->name.empty());
        CHECK(troopState().armyMap.empty());
        CHECK(data().publishRegion == "market_global");
        CHECK(data().loginCommandCount == 0);
    }
    SUBCASE("connection lost") {
        stopAtHalf([] { InitParse::cancel(); });
    }
    CHECK(client.finished == 0);
    CHECK_FALSE(data().loggedIn);
    CHECK_FALSE(data().initParseBusy);
    CHECK_FALSE(g_isInDataParsing);
    CHECK(InitParse::start(sampleInit()));  // the next login reads its own
}

TEST_CASE("logging out when the init data are complete doesn't log in the new state") {
    Client client(true);
    auto watcher = CCSafeObject<Ref>::adopt(new Ref());
    // The restart happens inside the message that ends the reading. Whatever InitParse does after
    // sending it finds a new state and mustn't mark that as logged in.
    CCSafeNotificationCenter::getInstance()->add(watcher, [](Ref*) { GlobalData::restart(); }, "InitFinish");
    InitParse::start(sampleInit());
    client.stage.run(1);
    CHECK_FALSE(data().loggedIn);
}

TEST_CASE("replies that carry no data are refused") {
    Client client(false);
    // The third has a user section and is refused all the same: its errorCode outweighs the data
    // beside it.
    for (const char* reply : {"{}", R"({"success": "1"})", R"({"errorCode": "E1", "user": {"level": 3}})"})
        CHECK_FALSE(InitParse::start(wireData(reply)));
    CHECK_FALSE(InitParse::start(nullptr));
    CHECK_FALSE(data().initParseBusy);
}

TEST_CASE("a partial reply changes only what it names") {
    Client client(false);
    InitParse::start(sampleInit());
    CHECK(data().scoreSwitch);
    // Sections that this part leaves out must keep their values and not fall back to defaults, as
    // the switch and both armies show.
    InitParse::parseSecDataInit(wireData(R"({"resource": {"wood": "7"}})"));
    CHECK(data().resourceInfo.wood == 7);
    CHECK(data().scoreSwitch);
    CHECK(data().playerInfo->vipStoreOpen);
    CHECK(troopState().armyMap.size() == 2);
}

TEST_CASE("states begin and end with pushes") {
    Client client(false);
    InitParse::start(sampleInit());
    // clear drops effect 70 as a whole, and status puts two states under 71. endTime comes in
    // milliseconds: 1600003600000 becomes 1600003600 + 28800 = 1600032400. State 500526 stands at
    // -1 from the sample, and the pushed 5 must not replace that.
    worldEffectPush(wireData(R"({"clear": ["70"], "status": [{"effVal": 9, "effNum": 71, "stateId": 500100, "endTime": 1600003600000},
                                                             {"effVal": 9, "effNum": 71, "stateId": 500526, "endTime": 5}]})"));
    CHECK(effectState().statusEffectMap.count(70) == 0);
    CHECK(effectState().statusEffectMap[71].size() == 2);
    CHECK(effectState().stateEndTimeMap[500100] == 1600003600 + 8 * 3600);
    CHECK(effectState().stateEndTimeMap[500526] == -1);
}

TEST_CASE("midnight comes once a day, by the server's clock") {
    Client client(false);
    // The division cuts 1600000000 down to the start of its day in UTC, 1599955200; plus 43200 is
    // noon there, minus 28800 is noon in the server's zone. getWorldTime has the zone added, hence
    // the check for 43200.
    constexpr int kZone = 8 * 3600, kNoon = 1600000000 / 86400 * 86400 + 43200 - kZone;
    data().setWorldTime(kNoon, 8);
    CHECK(data().getWorldTime() % 86400 == 43200);
    data().generalConfig.flushHeroK3 = 3;
    GameController::getInstance()->addMidnightObserver(0);
    // Each jump moves the clock and then plays 6 seconds, so the calls allow for these: 43184 + 6
    // leads from noon to 23:59:50, 6 + 6 to 00:00:02, and 43192 + 6 to noon again. Together that's
    // 86400, one day.
    auto jump = [&](double seconds) {
        gameClock::step(seconds);
        client.stage.run(6);
    };
    for (int day = 0; day < 3; ++day) {
        data().feedCount = 2;
        jump(43190 - 6);  // 23:59:50
        CHECK(data().feedCount == 2);
        jump(6);  // 00:00:02
        CHECK(data().feedCount == 0);
        CHECK(data().generalConfig.singleRndGenFreeNum == 3);
        data().feedCount = 1;
        jump(43198 - 6);  // noon
        CHECK(data().feedCount == 1);
    }
}

TEST_CASE("timed entries tick, end once and may renew themselves") {
    Client client(false);
    data().setWorldTime(1600000000, 0);
    auto* clock = GameController::getInstance();
    auto first = CCSafeObject<Ref>::adopt(new Ref()), second = CCSafeObject<Ref>::adopt(new Ref());
    std::vector<int> left;
    int ends = 0;
    // Runs when the entry ends, while the observers are still being walked. It renews the entry
    // for two seconds and adds an observer whose own end only counts, so the renewal happens once.
    std::function<void()> again = [&] {
        ++ends;
        second = nullptr;  // the next observer's target goes within the walk
        data().timeStampMap[5] = {5, data().getWorldTime() + 2};
        clock->addTimeObserver(5, first, [&](int seconds) { left.push_back(seconds); }, [&] { ++ends; });
    };
    data().timeStampMap[5] = {5, 1600000002};
    clock->addTimeObserver(5, first, [&](int seconds) { left.push_back(seconds); }, again);
    // Were this taken as a second observer, again would run twice and the first check of ends
    // would find 2.
    clock->addTimeObserver(5, first, nullptr, again);  // known already
    clock->addTimeObserver(5, second, nullptr, [] { FAIL("called for a target that is gone"); });
    client.stage.run(3.5);
    CHECK(left == std::vector{1, 0});
    CHECK(ends == 1);
    client.stage.run(10);
    CHECK(ends == 2);
    // An entry that isn't renewed at its end is taken out of the table.
    CHECK(data().timeStampMap.count(5) == 0);
}

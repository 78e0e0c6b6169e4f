// The whole game from its launch on: background and foreground, pushes, logins that fail in the city, and the small requests.
#include "Ext/CCCommonUtils.h"
#include "Ext/CCSafeNotificationCenter.h"
#include "Ext/GUI/PopupViewController.h"
#include "Ext/GUI/YesNoDialog.h"
#include "Ext/GUI/uiHooks.h"
#include "Ext/javaMethods.h"
#include "Ext/utils/textUtils.h"
#include "commands/core/smallCommands.h"
#include "commands/init/InitCommand.h"
#include "commands/net/LogoutCommand.h"
#include "controller/account/TestFeedBackController.h"
#include "controller/city/FunBuildController.h"
#include "controller/core/GameController.h"
#include "controller/core/SceneController.h"
#include "controller/net/NetController.h"
#include "desktop/screen_names.h"
#include "desktop/server_hook.h"
#include "engine/base/clock.h"
#include "engine/host/settings.h"
#include "engine/scene/director.h"
#include "engine/scene/stats_overlay.h"
#include "records/GlobalData.h"
#include "records/alliance/AllianceInfo.h"
#include "records/core/gameHooks.h"
#include "records/heroes/HeroState.h"
#include "records/troops/TroopState.h"
#include "server/net/GameServer.h"
#include "server/stock.h"
#include "tests/game.h"
#include "tests/test.h"
#include "tests/windowPlay.h"
#include "tests/wireData.h"

namespace {
GlobalData& data() { return *GlobalData::shared(); }
PlayerInfo& player() { return *data().playerInfo; }
int windows() { return PopupViewController::getInstance()->getCurrViewCount(); }

// The window is autoreleased: the caller gets no reference of its own and has to hand it on at
// once or hold it.
PopupBaseView* plainWindow() {
    auto* window = autoreleased(new PopupBaseView());
    window->init();
    return window;
}

// What the devices said at each login that the server accepted from now on.
struct Logins : std::vector<Dictionary> {
    // The lambda keeps this object's address, so the object has to stay where it was made.
    // Assigning replaces the callback that was there before, so one Logins listens at a time. The
    // cases make it after their Game, which leaves the login of the launch out of the list.
    Logins() {
        runningServer()->onAccepted = [this](server::Player&, const Dictionary& device, Dictionary&) { push_back(device); };
    }
};

// Counts how often a notification of one name is posted. The ear is registered as the observer,
// and the lambda counts through this object's address, so a Heard mustn't be copied or moved.
struct Heard {
    CCSafeObject<Ref> ear = CCSafeObject<Ref>::adopt(new Ref);
    int times = 0;
    explicit Heard(const char* name) {
        CCSafeNotificationCenter::getInstance()->add(ear, [this](Ref*) { ++times; }, name);
    }
};

// Copies both hook tables when it is made and writes the copies back in its destructor, which also
// runs when a REQUIRE ends the case early. It has to be made before the first change, or the copy
// would hold that change.
struct OwnHooks {  // the test's changes end with it
    GameHooks game = gameHooks();
    UiHooks toolkit = uiHooks();
    ~OwnHooks() {
        gameHooks() = game;
        uiHooks() = toolkit;
    }
};
}

TEST_CASE("coming back from the background") {
    constexpr struct {
        const char* what;
        int seconds;
        // The flag that tells why the player is outside the game, or null for a plain absence. It
        // is a member pointer into LoginState, which GlobalData inherits, so data().*row.outside
        // reaches it.
        bool LoginState::* outside;
        bool windowStays;
        // How many login.init requests and how many accepted logins the return has to cause.
        size_t inits, logins;
    } cases[] = {
        {"a short trip", 30, nullptr, false, 1, 0},
        {"a long one", 90, nullptr, false, 0, 1},
        {"a payment", 30, &LoginState::paymentInProgress, false, 0, 0},
        {"a help page", 30, &LoginState::supportViewOpened, true, 1, 0},
        {"choosing a portrait", 30, &LoginState::headImageUploaded, true, 0, 0},
        {"a long payment", 62, &LoginState::paymentInProgress, false, 0, 1},
        {"a long read of the help: the line is gone, the window isn't", 62, &LoginState::supportViewOpened, true, 1, 1},
    };
    for (auto& row : cases) {
        INFO(row.what);
        Game game;
        Logins logins;
        PopupViewController::getInstance()->addPopupView(plainWindow());
        if (row.outside) data().*row.outside = true;
        game.play(fmt::format("background; wait {}", row.seconds));
        // Changed on the server while the client is away, so the client can show 4321 only after
        // it has fetched its data again.
        game.player().section("user").set("gold", 4321);
        game.play("foreground; wait 6");
        // The flag is compared with the count as 0 or 1: true asks for exactly one open window.
        CHECK(windows() == row.windowStays);
        CHECK(game.sent("login.init").size() == row.inits);
        CHECK(logins.size() == row.logins);
        // Both sides are true or false: the new gold has to be there just when something was
        // fetched. For the payment 0 + 0 gives false, so the old gold must remain; for the long
        // read of the help 1 + 1 gives true.
        CHECK((player().gold == 4321) == (row.inits + row.logins > 0));
        CHECK(SceneController::getInstance()->currentSceneId == kCityScene);
        CHECK(data().loggedIn);
        // Also checked in the rows that set it: the return has to clear the flag, or the next
        // absence would count as a payment too.
        CHECK_FALSE(data().paymentInProgress);
    }
}

TEST_CASE("what happened during a short absence shows at the return") {
    Game game({.level = 12, .neighbours = true});
    game.play("server alliance rank 3; wait 1; server scientist 20; wait 2; background; wait 5");
    // The expulsion, the VIP time and the destruction all reach the player while the game is in
    // the background, so the checks below show what the return makes of them.
    game.play("server alliance expel; server vip 100000 3600; server destroy; wait 30; foreground; wait 2");
    CHECK(game.find("CityCrashView"));
    CHECK(game.text("m_vipText") == lang("103001", 8));
    // This node stands for having no alliance: it is there after the expulsion, and has to be gone
    // once the player has joined one below.
    CHECK(game.find("m_alliance1"));
    CHECK(ownAlliance().uid.empty());
    CHECK(findNodes("TheActivity").size() == 1);  // the scientist's icon went, and left the others as they were

    // The same way back with the opposite news. The crash window is left by its own button first,
    // so that the second absence starts from a plain city.
    game.play("tap m_buttonRebuild; wait 5; background; wait 2; server alliance join IRW; foreground; wait 2");
    CHECK_FALSE(game.find("m_alliance1"));
}

TEST_CASE("open windows show what a new login tells, and keep what was chosen") {
    Game game({.level = 12});
    // Makes the change for reconnect: it empties one named list of the player on the server. The
    // inner lambda is returned and outlives the parameter, so it copies the pointer what, while
    // game is taken by reference.
    const auto take = [&](const char* what) { return [&game, what] { game.player().state->setObject(Array::create(), what); }; };
    game.play("open BackpackView; wait .5; tap m_spdBtn; wait .5");
    REQUIRE(game.find("ItemCell"));
    game.reconnect(take("items"));
    CHECK_FALSE(game.find("ItemCell"));

    // A day is chosen by hand before the price is read. A window that went back to its first
    // choice at the login could show another price.
    game.play("close; wait .5; open SkinListView; wait 1; tap SkinListDayCell#2; wait .3");
    const std::string price = game.text("m_goldNum");
    game.reconnect();
    CHECK(game.text("m_goldNum") == price);

    // Those about one thing close without it, also one that another covers.
    const std::pair<const char*, const char*> losses[] = {
        {"open EquipmentInfoPromptView; wait .5; tap m_remove; until EquipmentSplitInfoPromptView", "equipArray"},
        {"open NewHeroPopupView; wait .5; open HeroPopupView; wait .5", "userHero"},
    };
    for (auto [commands, what] : losses) {
        INFO(what);
        game.play(fmt::format("close; wait .5; {}", commands));
        game.reconnect(take(what));
        // The hero row has two windows, one over the other. If the upper one outlives the login,
        // the back key closes it, and the lower one, whose hero is gone, must not turn up again:
        // the count below has to be 0.
        if (game.find("HeroPopupView")) game.play("key back; wait 1");
        CHECK_FALSE(windows());
    }
}

// Some close, for there is nothing left to choose.
TEST_CASE("what the server has done unheard is in the open window once the line is back") {
    constexpr struct {
        const char *window, *button, *request;
    } cases[] = {
        {"QJLotteryActView", "m_refreshBtn", "lottery.start"},
        {"QJLotteryActRewardView", "target 0", "lottery.start"},
        {"MerchantView", "m_btnRefresh", "hot.item.refresh"},
        {"SacrificePopUpView", "m_okBtn", "user.pray"},
        {"SnowBallActivityViewPopUp", "m_buyBtn", "snowball.buy"},
        {"TowerTalentView", "m_skillResetBtn", "plantscience.reset"},
        {"BuildingHospitalPopUpView", "m_healthBtn", "hospital.cure"},
        {"DetectMailPopUpView", "m_unSaveBtn", "mail.save"},
    };
    // Called by hand, because the list of windows is read here, before the loop makes its first
    // Game.
    registerFeatures();
    const std::vector<const WindowRow*> rows = features::windows();
    for (auto& [name, button, request] : cases) {
        INFO(name);
        // The search gives an iterator to a pointer, hence the two stars. For an unknown name it
        // would give the end of the list, which mustn't be read, so each name in the table has to
        // be that of a registered window.
        const WindowRow& row = **std::ranges::find(rows, std::string_view(name), &WindowRow::name);
        Game game({.level = 12});
        // The fixture is a script that prepares the city for this window. Its first character is
        // tested, so a row without one has an empty string, not null.
        if (*row.fixture) game.play(row.fixture);
        // Held here so that the object lives on if the login closes the window. Otherwise a new
        // window could get the same address and pass the comparison below.
        CCSafeObject<PopupBaseView> window = row.open();
        game.wait(1);
        // The server carries the request out, but its reply doesn't arrive: its state moves on
        // while the window still shows the old one.
        game.loseAnswer(request);
        game.play(fmt::format("tap {}; wait .4", button));
        if (game.find("YesNoDialog")) game.play("tap m_btnOk; wait .4");
        // Makes sure the button really sent the request once; without it the row would compare two
        // windows in which nothing had happened.
        REQUIRE(game.sent(request).size() == 1);
        game.reconnect();
        // A window that the login has closed leaves nothing to compare.
        if (PopupViewController::getInstance()->getCurrentPopupView() != window) continue;
        // What the open window shows after the login has to equal what a freshly opened one shows.
        // A multiset ignores the order of the texts but still counts repeated ones.
        const std::multiset<std::string> texts = textsOf(window);
        game.play("close; wait .5");
        window = row.open();
        game.wait(1.5);
        CHECK(texts == textsOf(window));
    }
}

TEST_CASE("odd data at a login end no game") {
    const struct {
        const char* what;
        void (*spoil)(Dictionary& init);
    } cases[] = {
        {"settings that are a number", [](Dictionary& init) { init.set("dataConfig", 1); }},
        {"a clock before 1970", [](Dictionary& init) { init.set("db_timezone_offset", -100000); }},
        {"a finished job in a queue below 0",
         [](Dictionary& init) {
             // The copy keeps the other fields of a real entry, so just the number below 0 and the
             // end long past are odd, and the entry it was copied from stays as it was.
             Dictionary* queue = server::copyOf(*init.getArray("queue")->getDictionary(0));
             queue->set("qid", -9000);
             queue->set("updateTime", 1000);
             init.getArray("queue")->addObject(queue);
         }},
    };
    for (auto& row : cases) {
        INFO(row.what);
        Game game({.level = 12});
        // Takes the reply that this player would get and spoils a copy of it. The next login.init
        // is then answered with that copy, while the game is already running.
        Dictionary* init = server::copyOf(game.as(game.player(), "login.init"));
        row.spoil(*init);
        game.answer("login.init", init);
        (new InitCommand)->sendAndRelease();
        game.wait(3);
        CHECK(data().loggedIn);
    }
}

TEST_CASE("who has too little gold is led to the store") {
    Game game({.level = 12});
    // Here the client takes the price for affordable and sends the request; the way to the store
    // starts from the server's error.
    game.refuse("army.cd", "E100001");  // the server knows better
    game.play("open ProductionSoldiersView; wait 1; tap m_immediateBtn; wait 1");
    CHECK(game.find(lang("104912")));

    // addGold takes a difference, so 1 minus the present gold leaves exactly 1: with 500 it adds
    // -499. The login in the next script tells the client.
    server::addGold(game.player(), 1 - server::goldOf(game.player()));
    game.play("server health 40; login; wait 3; close; open AddHealthView; wait 1; tap m_fufeiBtn; wait 1; tap m_btnOk; wait 1");
    CHECK(game.find(lang("104912")));
    // This time the client knows its gold and has to stop by itself: the store is offered without
    // a request being sent.
    CHECK(game.sent("towerdefense.restore.healthValue").empty());
}

TEST_CASE("whoever leaves the city is called back after a minute, unless they come by themselves") {
    Game game;
    // The bridge is a singleton and keeps the lambdas given to it below after this case has ended,
    // so the list they write to has to outlive the case.
    static std::vector<std::string> calls;
    for (const JavaMethod& method : {java::notices::pushNotification, java::notices::cancelNotification})
        JavaBridge::getInstance().provide(method.className, method.name, [name = method.name](const std::vector<JavaValue>& args) {
            // Calls with another number in their first argument are left out, as other notices may
            // use the same two methods. std::get throws unless that argument is an int.
            if (std::get<int>(args[0]) == 987) calls.push_back(name);
            return JavaValue();
        });
    game.play("background; wait 1; foreground");
    // The order matters: the call back is set on leaving and cancelled on the return. A cancel
    // that came first would leave it standing.
    CHECK(calls == std::vector<std::string>{java::notices::pushNotification.name, java::notices::cancelNotification.name});
}

TEST_CASE("of the pushes in the background only the last payment counts, five seconds after the return") {
    Game game;
    Heard paid("pay_return");
    // The return from a payment sends neither an init nor a login, so the gold checked below can
    // only come from the pushes.
    data().paymentInProgress = true;
    game.play("background");
    for (const char* gold : {R"({"gold": 600})", R"({"gold": 700})"}) game.push("push.pay", wireData(gold));
    game.push("push.elva.alert", wireData("{}"));
    game.play("foreground; wait 4.5");
    // Half a second before the five are over the gold is still the 500 of a new player.
    CHECK(player().gold == 500);
    game.wait(10);
    // The later push wins: 700, not 600. One notification shows that the earlier one was dropped
    // and not worked off as well.
    CHECK(player().gold == 700);
    CHECK(paid.times == 1);
    CHECK(data().supportMessageFlag == 0);
}

TEST_CASE("a finished building brings its EXP and power") {
    Game game({.level = 6});
    const double power = player().getTotalPower();
    // Pairs compare the level first and the EXP second, so a level-up that sets the EXP back still
    // counts as more: (2, 5) is greater than (1, 90).
    const std::pair before(player().level, player().exp);
    REQUIRE(FunBuildController::getInstance()->startUpFunBuild(400000000));
    game.wait(1);
    // Moves the clock by just what is left of the upgrade. With 600 seconds to go, a lead of 0
    // becomes 600 and the end is now; the wait below gives client and server time to finish it.
    gameClock::setLead(gameClock::lead() + FunBuildController::getInstance()->getFunbuildById(400000000)->updateTime - game.now());
    game.wait(5);
    CHECK(player().getTotalPower() > power);
    CHECK(std::pair(player().level, player().exp) > before);
    // The client's EXP has to be the server's, not merely larger than before.
    CHECK(player().exp == game.player().section("user").getInt("exp"));
}

TEST_CASE("pushes keep the client's records current, and empty ones harm nothing") {
    const struct {
        const char *name, *params;
        // Reads one number from the records after the push. Where several facts count, they are
        // weighted into one: 9 dead times 10, plus 0 because the unknown id 7 gets no record,
        // makes 90.
        double (*value)();
        double expected;
    } cases[] = {
        {"army.food", R"({"food": 12})", [] { return double(data().resourceInfo.food); }, 12},
        {"army.open",
         R"({"id": "107009", "free": 3})",
         [] { return double(troopState().armyMap["107009"].free * troopState().armyMap["107009"].isArmy); },
         3},
        {"fort.open",
         R"({"id": "107909", "free": 4})",
         [] { return double(troopState().fortMap["107909"].free + troopState().fortMap["107909"].isArmy); },
         4},
        {"hospital.receive",
         R"({"hospital": [{"id": "107003", "dead": 5}, {"id": "107003", "dead": 9}, {"id": "7", "dead": 1}]})",
         [] { return troopState().treatMap["107003"].dead * 10. + troopState().treatMap.contains("7"); },
         90},
        {"army.info",
         R"({"soldiers": [{"id": "107009", "free": 5, "march": 2}, {"id": "8", "free": 1}]})",
         [] {
             // 5 free and 2 on the march make 52; a record made for the unknown id 8 would add
             // 100.
             return troopState().armyMap["107009"].free * 10. + troopState().armyMap["107009"].march +
                    100 * troopState().armyMap.count("8");
         },
         52},
        {"army.info.airborne.add",
         R"({"soldiers": [{"id": "107000", "free": 900, "add": 50}]})",
         [] { return double(troopState().armyMap["107000"].free); },
         900},
        {"army.up", R"({"fort": [{"id": "107909", "attack": 61}]})", [] { return double(troopState().fortMap["107909"].attack); }, 61},
        {"push.new.hero",
         R"({"userList": [{"heroUid": "1001", "heroId": "240001"}, {"heroUid": "6", "heroId": "240001"}, {"heroUid": "6"}]})",
         [] {
             // The keys are the owner's uid followed by the hero's id. The third entry names no
             // hero and is expected under 240030, which makes 3.
             return double(heroState().heroMap.count("1001240001") + heroState().heroMap.count("6240001") +
                           heroState().heroMap.count("6240030"));
         },
         3},
        {"stageStrength.removeHero",
         R"({"removeHeroId": ["240001"]})",
         [] { return double(heroState().heroMap.count("1001240001") + heroState().heroMap.count("6240001")); },
         1},
        {"push.leader.autofree", R"({"userUids": ["6"], "heroIds": []})", [] { return double(heroState().heroMap.count("6240030")); }, 0},
        {"push.al.leader.trans", R"({"alliance": {"learderUid": "1001"}})", [] { return double(player().allianceInfo->rank); }, 5},
        {"push.al.apply", R"({"u": "somebody"})", [] { return double(player().allianceInfo->applyCount); }, 1},
        {"push.alliance.num", R"({"t": 0, "n": 4})", [] { return double(player().allianceInfo->militaryNum); }, 4},
        {"status.push",
         R"({"effectState": {"500100": 2000000000000, "startTime": 1}, "status": [{"effNum": 68, "effVal": 25, "stateId": 500100}]})",
         [] { return double(CCCommonUtils::getEffectValueByNum(68)); },
         25},
        {"status.push", R"({"oldStatus": 500100})", [] { return double(CCCommonUtils::getEffectValueByNum(68)); }, 0},
        {"lord.recover.energy", R"({"energy": 44})", [] { return double(data().energy); }, 44},
        {"push.picVer.update", R"({"uid": "1001", "picVer": 7})", [] { return double(player().picVer); }, 7},
        {"push.picVer.update", R"({"uid": "somebody", "picVer": 8})", [] { return double(player().picVer); }, 7},
        {"push.user.update", R"({"exp": 17})", [] { return player().level * 100. + player().exp; }, 117},
        {"push.world.injured",
         R"({"cityDefValue": 6, "ft": 1900000000000})",
         [] { return data().cityFireTime + data().cityDefValue; },
         1900000000006},
        {"push.pay", R"({"buy_gold_pack": 1, "status": 0, "gold": 9000, "google_code": 1})", [] { return double(player().gold); }, 9000},
    };
    // One game serves all rows, and later rows build on earlier ones, so their order matters: the
    // hero added as 1001240001 is removed two pushes later, and the state that gives 25 is taken
    // back to 0.
    Game game;
    for (auto& row : cases) {
        INFO(fmt::format("{} {}", row.name, row.params));
        game.push(row.name, wireData(row.params));
        // The empty push follows the real one and comes before the check, so it must neither fail
        // nor wipe what was just written.
        game.push(row.name, wireData("{}"));
        CHECK(row.value() == row.expected);
    }
}

TEST_CASE("windows that the server's news open wait for their moment") {
    Game game;
    OwnHooks hooks;
    bool fighting = true, inTutorial = true;
    // Both makers give plain windows: the case is about when they open, not about what they show.
    gameHooks().makeLevelUpView = plainWindow;
    gameHooks().makeRatingView = [](bool) { return plainWindow(); };
    gameHooks().isBattlePlaying = [&] { return fighting; };
    uiHooks().isInTutorial = [&] { return inTutorial; };
    // The rating is asked for during both the tutorial and the fight, the level-up after the
    // tutorial but still during the fight. Neither may open yet.
    game.push("push.popup.5star", wireData("{}"));
    inTutorial = false;
    game.push("push.user.update", wireData(R"({"level": 3, "exp": 0})"));
    CHECK(windows() == 0);
    fighting = false;
    // Posted twice, since a window that waits must open once and not once for each notification.
    for (int i = 0; i < 2; ++i) postNotification("scene_changed");
    // The second request for a rating. The loop below still has to find one rating, which opens
    // after the level-up is closed, and then nothing.
    game.push("push.popup.5star", wireData("{}"));
    for (int left : {1, 1, 0}) {  // the level-up once, then the rating
        CHECK(windows() == left);
        game.play("wait 1");
        if (left) game.play("key back; wait 2");
    }
}

TEST_CASE("the level-up's energy flies, and touches come back even when its layer is gone") {
    Game game;
    Heard energy("city_energy_update");
    Node* layer = Node::create();
    // The last argument of addChild is the tag. The layer with its child is built by hand, as no
    // level-up has opened one here.
    layer->addChild(Node::create(), 0, 495);
    Director::getInstance()->getRunningScene()->addChild(layer, 100, 3245);
    GameController::getInstance()->onTouchEnded(nullptr, nullptr);
    CHECK_FALSE(EventDispatcher::getInstance().isEnabled());
    // Removing a node also ends the actions that run on it, so whatever turns the touches on again
    // can't depend on this layer. Without that the game would stay deaf to touches.
    layer->removeFromParent();
    game.wait(1.5);
    CHECK(EventDispatcher::getInstance().isEnabled());
    CHECK(energy.times == 1);
}

TEST_CASE("a login that is refused in the city leads back through the loading screen") {
    Game game;
    // While this mark is set the server refuses the player's logins with E008. Dropping the
    // connections then makes the client log in again from inside the city.
    game.player().state->set("_refused", "E008");
    runningServer()->dropAll();
    game.play("until YesNoDialog 10; wait 1");
    // Taken away before the button is tapped, or the login behind the loading screen would be
    // refused as well.
    game.player().state->removeObjectForKey("_refused");
    game.play("tap m_btnOk; until LoadingScene 2; wait 5");
    CHECK(SceneController::getInstance()->currentSceneId == kCityScene);
    CHECK(data().loggedIn);
}

TEST_CASE("logged in elsewhere: the game stands still behind a dialog that stays") {
    Game game;
    Logins logins;
    // The test framework runs the case anew for each SUBCASE, so both ways of being logged out
    // start with a fresh game and an empty list of logins.
    SUBCASE("the server says so") { game.push("push.user.off", wireData("{}")); }
    SUBCASE("the phone's own connection does") { postNotification("LoginKick"); }
    // Neither a tap beside the dialog nor the back key may close it.
    game.play("wait 1; tap 20,300; key back");
    CHECK(Director::getInstance()->isPaused());
    // A return from the background would normally wake the game and ask the server for news. Here
    // the dialog has to stay and no login may follow, for that would throw the other device out in
    // turn.
    game.play("background; wait 5; foreground; wait 5");
    CHECK(game.find(lang("E100083")));
    CHECK(logins.empty());
}

TEST_CASE("a new account keeps nothing of the old player") {
    Game game({.level = 6});
    const Account old = AccountStore::load();
    // Account and device are read before the switch and written back at the end: the account on
    // the client's side, the device in the server's state.
    const std::string device = game.player().state->getString("_device");
    (new NewACCCommand(0, 2))->sendAndRelease();
    game.play("until LoadingScene 2; wait 5");
    CHECK(SceneController::getInstance()->currentSceneId == kCityScene);
    CHECK(player().uid != old.uid);
    CHECK(AccountStore::load().uid == player().uid);
    // The old city stood at level 6, so a 1 shows that its buildings are gone.
    CHECK(FunBuildController::getInstance()->getMainCityLv() == 1);
    AccountStore::save(old);  // for the tests after this one
    game.player().state->set("_device", device);
}

TEST_CASE("scenes change behind the clouds, one switch at a time, and the back key closes windows first") {
    // Static, so that the rows stay valid after the case: nothing here takes them out of the
    // features again.
    static constexpr SceneRow others[] = {
        {11, [](const SceneRequest&) -> Node* { return LayerColor::create({40, 90, 40, 255}); }, true, true, nullptr},
        {14, [](const SceneRequest&) -> Node* { return Layer::create(); }, false, true, nullptr},
    };
    features::add(others);
    Game game;
    SceneController& scenes = *SceneController::getInstance();
    Heard changed("scene_changed");
    scenes.gotoScene(7);  // there is none: it must not block the next
    scenes.gotoScene(kWorldScene);
    // Asked for while the switch to the world is still under way, and dropped, not queued: the two
    // changes counted below are the one to the world and the one back.
    scenes.gotoScene(kStageMapScene);
    game.wait(0.1);
    // After 0.1 seconds the clouds are still closing, so the old scene is the current one.
    CHECK(scenes.currentSceneId == kCityScene);
    game.wait(3);
    CHECK(scenes.currentSceneId == kWorldScene);
    scenes.gotoScene(kCityScene);
    game.wait(3);
    CHECK(scenes.currentSceneId == kCityScene);
    CHECK(changed.times == 2);
    CHECK_FALSE(Director::getInstance()->getRunningScene()->getChildByTag(3479));

    PopupViewController::getInstance()->addPopupView(plainWindow());
    game.play("wait 1; key back; wait 1");
    CHECK(windows() == 0);
    // With no window open the first back key brings up the question whether to quit; the second
    // closes that question and must not quit the game.
    game.play("key back; until QuitGameView 1; wait 1; key back; wait 1");  // of a game that is linked to nothing
    CHECK(windows() == 0);
    CHECK_FALSE(IsQuitGame());
}

TEST_CASE("opinions: the topics are read once, and what wasn't saved is sent again") {
    Game game;
    auto* feedback = TestFeedBackController::shared();
    Heard opened("TESTFEEDBACK_OPEN");
    // A refused read has to leave the topics unread, so that a later call asks again.
    game.refuse("suggestion.get");
    feedback->initFeedBack();
    game.wait(0.2);
    CHECK_FALSE(feedback->getHasInit());
    // The same reply lies ready twice. The second call must not read the topics again: one
    // notification and two entries are expected, not four.
    for (int i = 0; i < 2; ++i) {
        game.answer("suggestion.get", wireData(R"({"version": "v", "serverId": 4, "endTime": 1900000000000,
                                                   "suggestion": [{"index": 1, "content": "a"}, {"index": 2, "content": "b"}]})"));
        feedback->initFeedBack();
        game.wait(0.2);
    }
    CHECK(opened.times == 1);
    CHECK(feedback->getEntries()->count() == 2);
    // The server sends milliseconds and the controller keeps seconds: 1900000000000 / 1000.
    CHECK(feedback->getEndTime() == 1900000000);

    // An edit for an index that isn't among the topics is ignored, and leaves nothing to send.
    postNotification("TESTFEEDBACK_DATACHANGE", wireData(R"({"index": 9, "suggestion": "no such topic"})"));
    CHECK_FALSE(feedback->getHasAtLeastOne());
    for (const char* edit : {R"({"index": 2, "suggestion": "more"})", R"({"index": 2, "suggestion": "less"})"})
        postNotification("TESTFEEDBACK_DATACHANGE", wireData(edit));
    const struct {
        const char* reply;
        // The running total of requests, not those of one row. The refused save keeps the opinion,
        // so the second row sends it again and thanks; by the third nothing is left, and the total
        // stays at 2.
        size_t sent;
        bool thanked;
    } saves[] = {{R"({"errorCode": "E100085"})", 1, false}, {"{}", 2, true}, {"{}", 2, false}};
    for (auto& save : saves) {
        game.answer("suggestion.save", wireData(save.reply));
        feedback->sendCmd();
        game.wait(1);
        CHECK(game.sent("suggestion.save").size() == save.sent);
        CHECK(bool(game.find(lang("105082"))) == save.thanked);
        // Lets the thanks disappear, or the next row would find the text of this one.
        game.wait(5);
    }
    // Of the two edits of topic 2 the later one replaced the earlier.
    CHECK(game.sent("suggestion.save").back()->getString("suggestion") == "less");
    CHECK(game.sent("suggestion.save").back()->getInt("index") == 2);
}

TEST_CASE("the alliance's welcome: having none is an answer, another error isn't") {
    Game game;
    for (auto [error, answered] : {std::pair{"", true}, {"115299", true}, {"E100085", false}}) {
        INFO(error);
        bool called = false;
        game.refuse("al.getWelcomeInfo", error);
        auto* request = new GetWelcomeInfoCommand;
        // The lambda writes to a variable of this round of the loop, so the reply has to come
        // within the 0.2 seconds waited below.
        request->setCallback(CallFunc::create([&] { called = true; }));
        request->sendAndRelease();
        game.wait(0.2);
        CHECK(called == answered);
        CHECK(game.sent("al.getWelcomeInfo").back()->getString("language") == "500009500");
    }
    // Even the real error opened no dialog.
    CHECK(windows() == 0);
}

TEST_CASE("statistics leave out empty lists, and a refusal bothers nobody") {
    Game game;
    game.refuse("stat.log");
    (new DataRecordCommand(3, Array::create(), Array::create({String::create("x")})))->sendAndRelease();
    CCCommonUtils::recordQHLog(2, "wave");
    game.wait(0.2);
    // The command got an empty list and one with an entry. Just the second has a key in the
    // request, so an empty list is left out and not sent as an empty value.
    CHECK(game.sent("stat.log").back()->allKeys() == std::vector<std::string>{"cmdBaseTime", "type", "data"});
    CHECK(game.sent("record.fileLog").back()->getString("params") == "wave");
    CHECK(windows() == 0);
}

TEST_CASE("a game master changes the server, and only the next login says who it is") {
    Game game;
    Logins logins;
    Account target = AccountStore::load();
    // Puts the new zone into the copied account and keeps the old one for the check after the
    // refusal.
    const std::string zone = std::exchange(target.zone, "MUV7");
    game.refuse("gm.ch.sv");
    (new GMCommand(target))->sendAndRelease();
    game.wait(1);
    // A refusal must leave the stored account as it was.
    CHECK(AccountStore::load().zone == zone);
    game.answer("gm.ch.sv", Dictionary::create());
    (new GMCommand(target))->sendAndRelease();
    game.wait(6);
    game.logInAgain();
    // One login from the change of server, one from logInAgain. The indexes below need both.
    REQUIRE(logins.size() == 2);
    // The number in the zone's name is what the login sends: MUV7 gives 7.
    CHECK(logins[0].getString("serverId") == "7");
    CHECK(logins[0].getInt("gmLogin") == 1);
    CHECK(logins[1].getInt("gmLogin") == 0);
}

TEST_CASE("the statistics overlay counts the frames that are drawn") {
    Game game;
    // Switched on twice, because a second overlay would still be there after the single switch-off
    // below.
    for (int i = 0; i < 2; ++i) setDisplayStats(true);
    // One drawn frame for each 0.1 seconds makes 10 a second. 21 steps go just past two seconds,
    // so a whole second has been counted whenever the counting began.
    for (int i = 0; i < 21; ++i) game.wait(0.1);  // each draws its last frame
    CHECK(game.text("statistics").starts_with("10 fps"));
    setDisplayStats(false);
    CHECK_FALSE(game.find("statistics"));
}

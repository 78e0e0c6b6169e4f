/*
 * Runs the real client network code against a game server in the same process and checks logins,
 * request matching, timeouts, recovery and a second connection. Each case builds a Line, which
 * resets the client's singletons, records dialogs instead of showing them and starts the server on
 * a local port. The case then sends commands and calls run, which alternates both sides and
 * advances their common clock. Cases bend the server through intercept, push and dropAll, or by
 * destroying it. Client state is global, so the Line destructor has to restore the hooks and purge
 * the singletons before the next case.
 */
#include "Ext/CCSafeNotificationCenter.h"
#include "Ext/net/Connection.h"
#include "Ext/serviceSettings.h"
#include "commands/init/InitCommand.h"
#include "commands/net/LoginCommand.h"
#include "commands/net/LogoutCommand.h"
#include "controller/Features.h"
#include "controller/core/GameController.h"
#include "controller/core/SceneController.h"
#include "controller/net/NetController.h"
#include "controller/net/NetControllerAdvanced.h"
#include "controller/net/netHooks.h"
#include "desktop/java_network.h"
#include "engine/host/files.h"
#include "engine/host/http.h"
#include "engine/host/settings.h"
#include "engine/host/threads.h"
#include "engine/scene/scheduler.h"
#include "records/GlobalData.h"
#include "records/account/AccountStore.h"
#include "records/city/CityState.h"
#include "records/core/gameHooks.h"
#include "server/net/GameServer.h"
#include "tests/ownData.h"
#include "tests/stage.h"
#include "tests/test.h"
#include "tests/wireData.h"

using server::GameServer;

namespace {
GlobalData& data() { return *GlobalData::shared(); }

// A client in its city, and the game server, on one clock.
struct Line {
    const std::string folder = BUILD_DIR "/network-test";
    Stage stage;
    // The comma runs registerFeatures before the copy is taken, so the destructor puts back the
    // hooks as they are after registration.
    GameHooks hooks = (registerFeatures(), gameHooks());
    NetHooks netHooksBefore = netHooks();
    // Lets the cases compare a dialog with its key, such as "E100048", instead of a translated
    // sentence.
    OwnTexts texts = keysAsTexts({"110093", "79001060", "E006", "E008", "E100048", "something new"});
    std::unique_ptr<GameServer> server;
    // Zero only until the first open, which stores the port the server really got. A later open
    // asks for that port again, so a returning server is where the client looks for it.
    int port = 0;
    std::vector<std::string> asked;     // texts of dialogs
    std::vector<DialogButton> buttons;  // of the last one

    // The folder is emptied before the settings are opened in it, so no account or player of an
    // earlier run is found. The first case runs with both values of native; the others use the
    // default.
    explicit Line(bool native = true) {
        FileUtils::remove(folder);
        FileUtils::makeFolder(folder);
        UserDefault::getInstance().open(folder + "/settings");
        UserDefault::getInstance().setBoolForKey("snc", native);
        provideJavaNetwork();
        forget();
        SceneController::getInstance()->currentSceneId = kCityScene;
        // Both hooks capture this, so they must not outlive the Line; the destructor puts the
        // earlier ones back.
        netHooks().ask = [this](const std::string& text, const std::vector<DialogButton>& shown) -> Node* {
            asked.push_back(text);
            buttons = shown;
            return nullptr;
        };
        netHooks().showBan = [this](const std::string& reason) { asked.push_back("ban " + reason); };
        open();
        GameController::getInstance();
    }
    // Members are destroyed after this body, so a server that is still up is there while the
    // client disconnects. Pending HTTP requests are cancelled so that none of them answers into
    // the next case.
    ~Line() {
        net().disconnect();
        forget();
        HttpClient::getInstance().cancelAll();
        SceneController::getInstance()->currentSceneId = kLoadingScene;
        g_isInLoadingScene = false;
        gameHooks() = hooks;
        netHooks() = netHooksBefore;
    }
    // Drops what the client holds in memory but leaves the settings and the players' files, much
    // like quitting the program and starting it again.
    void forget() {
        NetController::purgeShared();
        NetControllerAdvanced::purgeShared();
        GameController::purgeData();
        GlobalData::purgeData();
    }
    void open() {
        GameServer::Options options;
        options.players = folder + "/players";
        options.ports = {port};
        server = GameServer::start(options);
        REQUIRE(server);
        port = server->port();
        service::useServer("127.0.0.1", port);
    }

    // Both sides, and what travels between them takes no game time.
    void run(double seconds) {
        // Rounding keeps a quotient such as 5.9999 from losing a frame.
        for (int i = 0, frames = int(std::round(seconds / Stage::kFrame)); i < frames; ++i) {
            // One frame carries whole exchanges, request and answer included, and ends early when
            // neither side has more to move. The bound of 50 keeps two sides that go on answering
            // each other from holding the frame for good.
            for (int round = 0; round < 50; ++round) {
                if (server) server->step(gameClock::wall());
                if (!(Connection::stepAll() | (server && server->isSending()))) break;
            }
            // Waits in real time while the game clock stands still. The server is stepped here
            // too, since it may be the one that has to answer; without a server the loop ends only
            // once the request has failed.
            while (HttpClient::getInstance().pending() > 0) {
                if (server) server->step(gameClock::wall());
                drainMainQueue();
            }
            stage.run(Stage::kFrame);
        }
    }
    // Gives the login one second and asserts nothing, because several cases expect it to be
    // refused or to find no server.
    void logIn() {
        auto* login = new LoginCommand;
        login->setDefaultUserName();
        login->sendAndRelease();
        run(1);
    }
    std::string uid() { return data().playerInfo->uid; }
};

struct Note : CommandBase {  // writes down what happens to it
    // Shared by all Notes and kept from case to case, so a case that reads it clears it first.
    static inline std::vector<std::string> all;
    std::string tag;
    explicit Note(const std::string& name, const std::string& tag = {}, CheckType check = CheckType(0), Dictionary* same = nullptr)
        : CommandBase(name, check, same), tag(tag.empty() ? name : tag) {}
    void onReply(const Dictionary&) override { all.push_back(tag); }
    // Marks a request that ended without a good reply: the cases below see it for an unknown
    // command, a timeout and a lost line.
    void undo() override { all.push_back("undo " + tag); }
};
}

TEST_CASE("network: a new player logs in, and is the same one the next time") {
    for (bool native : {true, false}) {
        INFO(native);
        Line line(native);
        line.logIn();
        REQUIRE(data().loggedIn);
        // A copy, because forget purges the object it comes from.
        const std::string uid = line.uid();
        // The players' folder started empty, so this is the number of the server's first player,
        // in both passes of the loop.
        CHECK(uid == "1001");
        CHECK(AccountStore::load().uid == uid);
        CHECK(UserDefault::getInstance().getScrambledForKey("game_uid") == uid);
        // From here on neither side remembers the player in memory: the client can know the uid
        // only from its settings, the server only from its files.
        net().disconnect();
        line.forget();
        line.server = nullptr;  // its players are in files
        line.open();
        line.logIn();
        CHECK(data().loggedIn);
        CHECK(line.uid() == uid);
    }
}

TEST_CASE("network: login answers") {
    Line line;
    line.logIn();
    const Account mine = AccountStore::load();
    int relogins = 0;
    g_isInLoadingScene = true;  // which would begin the next login
    auto scene = CCSafeObject<Ref>::adopt(new Ref);
    CCSafeNotificationCenter::getInstance()->add(scene, [&](Ref*) { ++relogins; }, "msg_onRelogin");
    // Refers to the running server's own data, so what is written here decides the next login's
    // answer. It holds because this case never replaces the server.
    Dictionary& state = *line.server->realm().find(mine.uid)->state;
    // Disconnects first so that each login opens a new line, and resets both records so that they
    // tell of this login alone.
    const auto again = [&] {
        net().disconnect();
        line.asked.clear();
        relogins = 0;
        line.logIn();
    };

    // An empty shown means that no dialog may appear; relogins counts the msg_onRelogin notices.
    const struct {
        const char *answer, *shown;
        int relogins;
    } cases[] = {
        {"4;77;cheating", "ban 4;77;cheating", 0},
        {"E004", "79001060", 0},
        {"110093", "110093", 0},
        {"E006", "E006", 0},
        {"E008", "E008", 0},
        {"something new", "something new", 0},
        {"E002", "", 1},
    };
    for (auto& row : cases) {
        INFO(row.answer);
        // An answer may wipe the stored account, as the checks after the loop show for the last
        // row, E002. Each row therefore starts with the good account put back.
        AccountStore::save(mine);
        state.set("_refused", row.answer);
        again();
        CHECK_FALSE(data().loggedIn);
        CHECK(relogins == row.relogins);
        CHECK(line.asked == (*row.shown ? std::vector<std::string>{row.shown} : std::vector<std::string>{}));
    }
    CHECK(AccountStore::load().uid.empty());
    CHECK(UserDefault::getInstance().getScrambledForKey("game_uid").empty());

    SUBCASE("a wrong secret: the account is forgotten") {
        // doctest runs the case from its start for each subcase, so the table has just run and
        // left E002 as the refusal. It has to go before another answer can be seen.
        state.removeObjectForKey("_refused");
        Account wrong = mine;
        wrong.uuid = "guess";
        AccountStore::save(wrong);
        again();
        CHECK(relogins == 1);
        CHECK(AccountStore::load().uid.empty());
    }
    SUBCASE("back to the previous account") {
        state.set("_refused", "E003");
        AccountStore::save(mine);
        Account previous{"77", "", "5", "10.0.0.5", "MUV5", 9933};
        AccountStore::savePrevious(previous);
        again();
        CHECK(relogins == 1);
        CHECK(AccountStore::load().uid == "77");
        CHECK(net().getIp() == "10.0.0.5");
        // Going back uses the previous account up, so it can't be returned to twice.
        CHECK(AccountStore::loadPrevious().uid.empty());
    }
    SUBCASE("another server") {
        state.removeObjectForKey("_refused");
        state.setObject(wireData(R"({"ip": "10.0.0.7", "port": "8088", "zone": "MUV7", "uid": "1009"})"), "_server");
        AccountStore::save(mine);
        again();
        CHECK(relogins == 1);
        const Account account = AccountStore::load();
        CHECK(account.serverId == "7");
        CHECK(account.port == 8088);
        CHECK(account.uid == "1009");
        // One that can't be reached drops the player instead of storing half an address.
        state.setObject(wireData(R"({"ip": "10.0.0.8", "port": "0", "zone": "MU", "uid": "1010"})"), "_server");
        AccountStore::save(mine);
        net().setIp("127.0.0.1");
        again();
        CHECK(AccountStore::load().uid.empty());
        CHECK(AccountStore::load().ip == mine.ip);
    }
    SUBCASE("one that leads to itself: the player says how long to go on") {
        state.removeObjectForKey("_refused");
        const std::string itself = fmt::format(R"({{"ip": "127.0.0.1", "port": "{}", "zone": "MUV1", "uid": "{}"}})", line.port, mine.uid);
        state.setObject(wireData(itself), "_server");
        AccountStore::save(mine);
        int logins = 0;
        // Each pass is one more login that is sent back to the same server. It stops at the first
        // dialog, and the limit of 20 turns an endless chain into a failed check.
        do again();
        while (line.asked.empty() && ++logins < 20);
        CHECK(line.asked == std::vector<std::string>{"E100048"});
    }
}

TEST_CASE("network: replies find their requests, and the rest are pushes") {
    Line line;
    Note::all.clear();
    int pushed = 0;
    // A push row holds a lambda without captures, so the counter is reached through a static
    // pointer that is set anew on each run.
    static int* count;
    count = &pushed;
    static constexpr PushRow rows[] = {{"test.push", [](Dictionary* params) { *count += params->getInt("n"); }}};
    // Initialised once per process, so the rows are added a single time even if the case runs
    // again. They are static because they must outlast the case.
    static bool once = (features::add(rows), true);
    (void)once;
    line.logIn();
    (new Note("act.ls", "first"))->sendAndRelease();
    (new Note("stat.tt"))->sendAndRelease();
    (new Note("act.ls", "second"))->sendAndRelease();
    (new Note("no.such.thing"))->sendAndRelease();
    line.server->push(line.uid(), "test.push", wireData(R"({"n": "3"})"));
    line.run(0.2);
    // Two requests share the name act.ls, yet each gets its own reply, in the order of sending.
    // The unknown command ends in undo, not in onReply.
    CHECK(Note::all == std::vector<std::string>{"first", "stat.tt", "second", "undo no.such.thing"});
    CHECK(pushed == 3);

    data().initComplete = false;  // this one must not come between half-read data
    line.server->push(line.uid(), "test.push", wireData(R"({"n": "3"})"));
    line.run(0.2);
    CHECK(pushed == 3);
    // initComplete is still false, yet these two pushes take effect, unlike test.push just above.
    line.server->push(line.uid(), "stageStrength.limit", wireData(R"({"strengthLimt": 80})"));
    line.server->push(line.uid(), "plantscience.reinstateTime", wireData(R"({"reinstateTime": 300})"));
    line.run(0.2);
    CHECK(data().stageStrengthLimit == 80);
    CHECK(data().stageStrengthReinstateTime == 300);
    for (const char* early : {"init", "init.error"}) CHECK(features::push(early)->beforeInit);
}

TEST_CASE("network: a request like one that waits is not sent") {
    Line line;
    line.logIn();
    // Only the parameters in check are compared. With {"a": "1"} a waiting {"a": "1", "b": "2"}
    // counts as the same, since the extra b is ignored, while a waiting {"b": "1"} does not, since
    // it has no a.
    const struct {
        const char* what;
        CheckType type;
        const char *first, *check;
        bool sent;
    } cases[] = {
        {"anything goes", kSendAlways, R"({"a": "1"})", R"({"a": "1"})", true},
        {"once a name", kOncePerName, R"({"a": "1"})", R"({"a": "2"})", false},
        {"the same parameters", kOncePerParams, R"({"a": "1", "b": "2"})", R"({"a": "1"})", false},
        {"another value", kOncePerParams, R"({"a": "1"})", R"({"a": "2"})", true},
        {"a value that the older one lacks", kOncePerParams, R"({"b": "1"})", R"({"a": "1"})", true},
        {"nothing to compare", kOncePerParams, R"({"a": "1"})", "", true},
    };
    for (auto& row : cases) {
        INFO(row.what);
        Note::all.clear();
        auto* first = new Note("act.ls");
        for (auto& [key, value] : *wireData(row.first)) first->putParam(std::string(key.view()), value);
        // Nothing runs between the two sends, so the first is sure to be still waiting when the
        // second is judged.
        first->sendAndRelease();
        (new Note("act.ls", "", row.type, wireData(row.check)))->sendAndRelease();
        line.run(0.2);
        // A request that is held back leaves no undo either: one entry then, two when both are
        // sent.
        CHECK(Note::all.size() == 1u + row.sent);
    }
}

TEST_CASE("network: no answer within 30 s") {
    Line line;
    line.logIn();
    Note::all.clear();
    int code = 0;
    auto* request = new Note("act.ls");
    request->setFailCallback(CallFunc::createWithObject([&](Ref* result) { code = dynamic_cast<NetResult*>(result)->getErrorCode(); }));
    request->sendAndRelease();
    // Cancelled before it is sent, so it must leave neither a reply nor an undo in the list.
    request = new Note("stat.tt");
    request->cancel();
    request->sendAndRelease();
    bool initFailed = false;  // this one is asked for again
    auto* init = new InitCommand;
    init->setFailCallback(CallFunc::createWithObject([&](Ref*) { initFailed = true; }));
    init->sendAndRelease();
    int inits = 0;
    // nullopt leaves the answer to the server. Heartbeats keep getting theirs, so the line counts
    // as alive and only the requests run out of time.
    line.server->intercept = [&](const std::string& name, Dictionary&) -> std::optional<server::Answer> {
        inits += name == "login.init";
        return name == "time.heartbeat.check" ? std::nullopt : std::optional(server::Answer());  // deaf to all else
    };
    line.run(29.5);
    CHECK(inits == 1);
    CHECK(Note::all.empty());
    // Now 35.5 s after sending. The plain request has failed once with kNoReply, while init went
    // out a second time without calling its fail callback.
    line.run(6);
    CHECK(Note::all == std::vector<std::string>{"undo act.ls"});
    CHECK(code == NetResult::kNoReply);
    CHECK_FALSE(initFailed);
    CHECK(inits == 2);
    CHECK(line.asked.empty());
    data().loggedIn = false;  // as after a reconnection: nothing goes on without the login's data
    // Long enough for the second init to run out as well. Without a login it isn't repeated, and
    // the player is asked instead.
    line.run(36);
    CHECK(line.asked == std::vector<std::string>{"E100048"});
    line.asked.clear();
    // A refused init ends in the same dialog as an unanswered one; the refusal's own code,
    // E100085, isn't shown.
    line.server->intercept = [](const std::string&, Dictionary&) { return server::Answer(server::refusal("E100085")); };
    (new InitCommand)->sendAndRelease();
    line.run(0.2);
    CHECK(line.asked == std::vector<std::string>{"E100048"});
}

TEST_CASE("network: what a logout leaves") {
    Line line;
    line.logIn();
    // The tuple holds references, so assigning to kept() sets all eight fields and comparing it
    // reads them as they are then. A field that a logout must keep belongs in this list and in
    // values.
    const auto kept = [] {
        GlobalData& d = data();
        return std::tie(d.publishRegion,
                        d.platformUid,
                        d.versionName,
                        d.gcmRegisterId,
                        d.fromCountry,
                        d.selectedServerId,
                        d.cityArtSet,
                        d.loginSentFlag);
    };
    const std::tuple values{"market_global", "p1", "1.2", "token", "NZ", 7, 3, true};
    kept() = values;
    data().energy = 17;
    const std::string uid = line.uid();
    int failed = 0;
    // Still under way when the logout goes out. Its fail callback must stay silent, even after the
    // 40 s below, which exceed the 30 s limit for an answer.
    auto* request = new CommandBase("act.ls");
    request->setFailCallback(CallFunc::create([&] { ++failed; }));
    request->sendAndRelease();
    auto* logout = new LogoutCommand(1);
    int done = 0;
    logout->setSuccessCallback(CallFunc::create([&] { ++done; }));
    logout->sendAndRelease();
    line.run(1);
    CHECK(done == 1);
    CHECK(line.uid() != uid);
    CHECK_FALSE(data().loggedIn);
    CHECK_FALSE(net().isConnected());
    // The inner parentheses make this a single bool for doctest, which would otherwise take the
    // comparison apart to print the tuples.
    CHECK((kept() == values));
    CHECK(data().energy == 0);
    CHECK(cityState().buildingMap.empty());
    line.run(40);
    CHECK_FALSE(net().isConnected());  // whoever logs out isn't logged in again behind their back
    CHECK(failed == 0);
    line.logIn();
    // The logout cleared the data in memory but not the stored account, so the same player
    // returns.
    CHECK(line.uid() == uid);
}

TEST_CASE("network: the server goes and comes back") {
    Line line;
    UserDefault::getInstance().setIntegerForKey("CONNECT_TIMES",
                                                3);  // what counted in the loading scene must not stop the game from recovering
    line.logIn();
    Note::all.clear();
    line.server = nullptr;
    // The loss isn't noticed at once: the checks place it between 38 and 42 s after the server has
    // gone.
    line.run(38);
    CHECK(net().isConnected());
    (new Note("act.ls", "lost"))->sendAndRelease();  // long before its own time is up
    line.run(4);
    CHECK_FALSE(net().isConnected());
    CHECK(Note::all == std::vector<std::string>{"undo lost"});
    // Sent while there is no line, so they have to wait for the next login. The extra parameter
    // lets the server's side tell them from other requests of that name.
    for (const char* tag : {"a", "b", "c"}) (new Note("act.ls", tag))->with("waited", true)->sendAndRelease();

    SUBCASE("in time") {
        line.run(10);
        line.open();
        std::vector<double> times;
        line.server->intercept = [&](const std::string& name, Dictionary& params) -> std::optional<server::Answer> {
            if (name == "act.ls" && params.has("waited")) times.push_back(gameClock::now());
            return std::nullopt;
        };
        line.run(6);
        CHECK(data().loggedIn);
        line.run(2);
        REQUIRE(times.size() == 3);
        // Waiting requests go out half a second apart, not in one burst. Approx allows epsilon
        // times one plus the value, here about 0.05 * 1.5 = 0.075 s.
        for (size_t i : {1, 2}) CHECK(times[i] - times[i - 1] == doctest::Approx(0.5).epsilon(0.05));
        CHECK(Note::all == std::vector<std::string>{"undo lost", "a", "b", "c"});
        line.run(30);
        CHECK(line.asked.empty());
    }
    SUBCASE("too late: the player is asked") {
        // The player is asked somewhere between 15 and 21 s into these runs, so the other subcase
        // brings the server back after 10.
        line.run(15);
        CHECK(line.asked.empty());
        line.run(6);
        CHECK(line.asked == std::vector<std::string>{"E100048"});
    }
}

TEST_CASE("network: the line comes back though the server says only then that it is up") {
    Line line;
    line.logIn();
    line.server->dropAll();
    // Line::run won't do here: it finishes all HTTP work within a frame, and this case needs the
    // moment between losing the line and hearing that the server is up. The game clock stands
    // still meanwhile, so the loop is bounded by a count.
    for (int i = 0; i < 1000 && data().loggedIn; ++i) {
        line.server->step(gameClock::wall());
        Connection::stepAll();
        drainMainQueue();
    }
    // The question whether the server is up is now open. The next request connects before the
    // answer comes, which leaves a line without a login, and the client must recover from that by
    // itself.
    REQUIRE(HttpClient::getInstance().pending() == 1);
    (new Note("act.ls"))->sendAndRelease();  // which connects
    while (HttpClient::getInstance().pending() > 0) {
        line.server->step(gameClock::wall());
        drainMainQueue();
    }
    REQUIRE_FALSE(data().loggedIn);
    line.run(8);
    CHECK(data().loggedIn);
}

TEST_CASE("network: while the server is down, the ports are tried in turn") {
    Line line;
    line.server = nullptr;
    SceneController::getInstance()->currentSceneId = kLoadingScene;
    UserDefault::getInstance().setIntegerForKey("CONNECT_TIMES", 1);  // as the loading scene begins
    const int port = line.port;
    // The third is the server's real port, where nothing listens until the server is opened again
    // below.
    for (auto [name, value] : {std::pair{"gamePort", 1}, {"kcpPort", 2}, {"socketPort", port}}) service::set(name, std::to_string(value));
    std::string attempts;  // port@seconds
    const double start = gameClock::now();
    auto observer = CCSafeObject<Ref>::adopt(new Ref);
    CCSafeNotificationCenter::getInstance()->add(
        observer,
        [&](Ref*) {
            // The real port differs from run to run, so it is written as 3 to make the text
            // comparable.
            if (g_sfs_status == 1)
                attempts += fmt::format(" {}@{:.0f}", g_sfs__serverPort == port ? 3 : g_sfs__serverPort, gameClock::now() - start);
        },
        "msg_net_current_status");
    line.logIn();
    line.run(25);
    // The seconds are rounded. An even step of about 5.18 s gives 0, 5.18, 10.36, 15.54, 20.72 and
    // 25.9, so the gap from 10 to 16 is no pause after the third port.
    CHECK(attempts == " 1@0 2@5 3@10 1@16 2@21 3@26");
    line.open();
    line.run(6);
    CHECK(data().loggedIn);
}

TEST_CASE("network: failed connects turn the stored port") {
    Line line;
    line.server = nullptr;
    for (auto [name, port] : {std::pair{"gamePort", "1"}, {"socketPort", "2"}, {"socketPort80", "3"}}) service::set(name, port);
    line.logIn();
    std::vector<int> stored;
    for (int i = 0; i < 4; ++i) {
        // Long enough for one more connect to fail. Each failure stores the next of the three
        // ports, and 3 wraps round to 1.
        line.run(5.2);
        stored.push_back(UserDefault::getInstance().getIntegerForKey("account_port"));
    }
    CHECK(stored == std::vector{2, 3, 1, 2});
}

TEST_CASE("network: a quiet line stays up, and so does one in the background for a minute") {
    Line line;
    line.logIn();
    // Far longer than the roughly 40 s after which a silent server is given up, so the line must
    // be kept alive without any requests from the player.
    line.run(100);
    CHECK(net().isConnected());
    net().enterBackGround();
    line.run(58);
    CHECK(net().isConnected());
    // 62 s in the background by now: the line is given up, but without a dialog.
    line.run(4);
    CHECK_FALSE(net().isConnected());
    CHECK(line.asked.empty());
}

TEST_CASE("network: visiting another kingdom") {
    Line line;
    line.logIn();
    UserDefault& settings = UserDefault::getInstance();
    // Both settings are written before initConnectionList, so that they are in place when the
    // visit is set up.
    settings.setScrambledForKey("na_uid", "cr_" + line.uid());
    settings.setScrambledForKey("na_sid", "7");
    NetControllerAdvanced& other = *NetControllerAdvanced::shared();
    other.initConnectionList();
    other.connect();
    line.run(1);
    CHECK(other.getIsLogin());
    CHECK(net().isConnected());
    CHECK(data().loggedIn);
    std::vector<std::string> marks;
    auto ear = CCSafeObject<Ref>::adopt(new Ref);
    CCSafeNotificationCenter::getInstance()->add(
        ear, [&](Ref* params) { marks.push_back(static_cast<Dictionary*>(params)->getString("IsFromCrossObserver")); }, "leave_ckf_server");
    // Answers every request with a push attached, so the same push arrives over either line. The
    // mark tells them apart: "1" from the visited kingdom's line, empty from the main one.
    line.server->intercept = [](const std::string&, Dictionary&) {
        return server::Answer{Dictionary::create(), {{"push.leave.ckf", Dictionary::create()}}};
    };
    for (RequestRoad* road : std::initializer_list<RequestRoad*>{&other, &net()}) {
        // send, unlike sendAndRelease, leaves the caller's reference alone, so the command is
        // autoreleased. The run after it keeps the two marks in order.
        road->send(autoreleased(new CommandBase("act.ls")));
        line.run(0.2);
    }
    // Must go before the lines are dropped, or the new login would get the empty answer too.
    line.server->intercept = nullptr;
    CHECK(marks == std::vector<std::string>{"1", ""});
    line.server->dropAll();
    line.run(0.1);
    CHECK_FALSE(other.getIsLogin());
    line.run(2);
    CHECK(other.getIsLogin());
    // A line closed on purpose stays closed, while the dropped one above was logged in again
    // within about two seconds.
    other.disconnect();
    line.run(10);
    CHECK_FALSE(other.isConnected());
}

TEST_CASE("network: ports of proxies") {
    Line line;
    data().fromCountry = "CN";
    NetControllerAdvanced& other = *NetControllerAdvanced::shared();
    // A proxy port is a base plus ten times the zone's number plus 3, 2 or 1 for 9933, 8080 or 80.
    // The base is 10000 up to zone 7999; 8000 starts again from 50000 and 900000 from 60000. So
    // MUV1 with 9933 gives 10000 + 10 + 3 = 10013, and MUV899999 gives 50000 + 891999 * 10 + 3 =
    // 8969993. An empty zone counts as 1.
    const struct {
        const char* zone;
        int port, real;
    } cases[] = {
        {"MUV1", 9933, 10013},
        {"MUV1", 8080, 10012},
        {"MUV1", 80, 10011},
        {"", 80, 10011},
        {"MUV7999", 9933, 89993},
        {"MUV8000", 9933, 50003},
        {"MUV899999", 9933, 8969993},
        {"MUV900000", 9933, 60003},
    };
    for (auto& row : cases) {
        other.setZone(row.zone);
        other.setPort(row.port);
        CHECK(other.getRealPort(true) == row.real);
        // With false the port comes back unchanged, whatever the zone.
        CHECK(other.getRealPort(false) == row.port);
    }
}

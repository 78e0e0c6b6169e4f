#include "Ext/CCSafeNotificationCenter.h"
#include "Ext/javaMethods.h"
#include "Ext/net/Connection.h"
#include "Ext/serviceSettings.h"
#include "Ext/utils/textUtils.h"
#include "controller/Features.h"
#include "controller/core/GameController.h"
#include "controller/core/SceneController.h"
#include "controller/init/InitParse.h"
#include "controller/net/NetController.h"
#include "controller/net/netHooks.h"
#include "desktop/java_network.h"
#include "engine/host/files.h"
#include "engine/host/http.h"
#include "engine/host/java_bridge.h"
#include "engine/host/settings.h"
#include "engine/host/threads.h"
#include "records/GlobalData.h"
#include "records/account/AccountStore.h"
#include "records/core/gameHooks.h"
#include "scene/LoadingFlow.h"
#include "server/net/GameServer.h"
#include "tests/ownData.h"
#include "tests/stage.h"
#include "tests/test.h"
#include "tests/wireData.h"

using server::GameServer;

namespace {
GlobalData& data() { return *GlobalData::shared(); }

// A phone with the game on its loading screen, whose picture nobody draws, and the game server.
struct Phone {
    const std::string folder = BUILD_DIR "/loading-test";
    Stage stage;
    GameHooks gameBefore = (registerFeatures(), gameHooks());
    NetHooks netBefore = netHooks();
    OwnTexts texts = keysAsTexts({"E100048", "E100069"});
    std::unique_ptr<GameServer> server;
    TcpListener* web = nullptr;  // or something else that answers web requests
    CCSafeObject<LoadingFlow> flow;
    std::vector<std::string> asked;     // texts of dialogs
    std::vector<DialogButton> buttons;  // of the last one

    Phone() {
        FileUtils::remove(folder);
        FileUtils::makeFolder(folder);
        UserDefault::getInstance().open(folder + "/settings");
        FileUtils::getInstance().setDeviceRoots(folder, folder);
        const JavaMethod& id = java::device::getUid;
        JavaBridge::getInstance().provide(id.className, id.name, [](auto&) -> JavaValue { return std::string("phone-1"); });
        provideJavaNetwork();
        network(true);
        netHooks().ask = [this](const std::string& text, const std::vector<DialogButton>& shown) -> Node* {
            asked.push_back(text);
            buttons = shown;
            return nullptr;
        };
        stage.director->runWithScene(SceneContainer::create());
    }
    ~Phone() {
        stop();
        FileUtils::getInstance().setDeviceRoots("", "");
        gameHooks() = gameBefore;
        netHooks() = netBefore;
    }
    static void network(bool there) {
        JavaBridge::getInstance().provide("org/ostrel/VQ/Jni", "isNetworkAvailable", [there](auto&) -> JavaValue { return there; });
    }
    void open(int port = 0) {
        GameServer::Options options;
        options.players = folder + "/players";
        options.ports = {port};
        server = GameServer::start(options);
        REQUIRE(server);
        if (!port) service::useServer("127.0.0.1", server->port());
    }
    void start() {
        stop();
        g_isInLoadingScene = true;
        GameController::getInstance();
        flow = CCSafeObject<LoadingFlow>::adopt(new LoadingFlow);
        flow->start();
    }
    void stop() {  // as if the game were closed
        if (flow) flow->stop();
        flow = nullptr;
        HttpClient::getInstance().cancelAll();
        NetController::shared()->disconnect();
        NetController::purgeShared();
        GameController::purgeData();
        GlobalData::purgeData();
        g_isInLoadingScene = false;
        SceneController::getInstance()->currentSceneId = kLoadingScene;
        asked.clear();
    }
    // Until the city shows; what travels takes no game time. Answers the seconds.
    double run(double most, const std::function<void()>& eachFrame = nullptr) {
        constexpr double frame = 1 / 60.;
        double seconds = 0;
        for (; seconds < most && SceneController::getInstance()->currentSceneId != kCityScene; seconds += frame) {
            for (int round = 0; round < 50; ++round) {
                if (server) server->step(gameClock::wall());
                if (!(Connection::stepAll() | (server && server->isSending()))) break;
            }
            while (HttpClient::getInstance().pending() > 0) {
                if (server) server->step(gameClock::wall());
                if (web) web->Update(0);
                drainMainQueue();
            }
            stage.run(frame, frame);
            if (eachFrame) eachFrame();
        }
        return seconds;
    }
    bool hasAskedForServers() {
        return GameController::getInstance()->getLoadingLogString().find("sendCmdGetServerList") != std::string::npos;
    }
};
}

TEST_CASE("loading: who is signed in on the phone goes along with the login") {
    Phone phone;
    phone.start();
    const auto tell = [](const char* json) { postNotification("onResponsed3rdPlatformLoading", String::create(json)); };
    tell(R"({"msgId": "login_sucess_google", "displayName": "Ada", "userId": "g1"})");
    CHECK(data().platformUid == "g1");
    CHECK(UserDefault::getInstance().getStringForKey("loadingGPName") == "Ada");
    tell("{broken");
    CHECK(UserDefault::getInstance().getStringForKey("loadingGPName") == "-1");
}

TEST_CASE("loading: from the first picture into the city, and again") {
    Phone phone;
    phone.open();
    phone.start();
    float last = phone.flow->progress();
    CHECK(last == doctest::Approx(0.05));
    CHECK(phone.run(10, [&] {
        CHECK(phone.flow->progress() >= last);
        last = phone.flow->progress();
    }) < 3);
    CHECK(last == 1);
    CHECK(phone.hasAskedForServers());
    CHECK(g_retry_connect == 1);
    const std::string uid = data().playerInfo->uid;
    REQUIRE(!uid.empty());

    phone.start();
    CHECK(phone.run(10) < 3);
    CHECK_FALSE(phone.hasAskedForServers());
    CHECK(data().playerInfo->uid == uid);
    CHECK(phone.asked.empty());
}

TEST_CASE("loading: a number or secret that can be none locks nobody out, whether it is said now or was stored before") {
    const std::string odd(30000, '7');
    const std::pair<const char*, const char*> cases[] = {{"uid", "game_uid"}, {"uuid", "account_uuid"}};
    Phone phone;
    phone.open();
    phone.start();
    phone.run(10);
    for (auto& [field, setting] : cases) {
        INFO(field);
        const Account mine = AccountStore::load();
        REQUIRE(!mine.uuid.empty());
        g_isInLoadingScene = false;
        InitParse::start(wireData(fmt::format(R"({{"user": {{"{}": "{}"}}}})", field, odd)));
        CHECK(AccountStore::load().uid == mine.uid);
        CHECK(AccountStore::load().uuid == mine.uuid);

        UserDefault::getInstance().setStringForKey(setting, odd);
        UserDefault::getInstance().setScrambledForKey(setting, odd);
        phone.start();
        CHECK(phone.run(10) < 3);
        CHECK(data().playerInfo->uid == mine.uid);
        CHECK(phone.asked.empty());
    }
}

TEST_CASE("loading: a login that the server leaves unanswered ends in a question, also after a logout") {
    Phone phone;
    phone.open();
    phone.start();
    phone.run(10);
    const std::string uid = data().playerInfo->uid;
    for (bool isLoggedOut : {false, true}) {
        INFO(isLoggedOut);
        phone.start();
        NetController::shared()->setIsLogout(isLoggedOut);
        data().deeplinkParams = std::string(30000, 'x');  // more than it reads from a stranger
        phone.run(40);
        REQUIRE(phone.asked == std::vector<std::string>{"E100048"});
        data().deeplinkParams.clear();
        phone.buttons[0].action();
        CHECK(phone.run(10) < 3);
        CHECK(data().playerInfo->uid == uid);
    }
}

TEST_CASE("loading: the bar waits for what isn't there yet") {
    Phone phone;
    phone.open();
    phone.start();
    phone.run(10);  // gives the phone an account
    phone.server = nullptr;
    phone.network(false);
    phone.start();
    phone.run(4);
    CHECK(phone.flow->progress() == doctest::Approx(0.15));
    phone.network(true);
    phone.start();
    phone.run(4);
    CHECK(phone.flow->progress() == doctest::Approx(0.6));
}

TEST_CASE("loading: a server that is down is tried at its ports in turn, and found once it is up") {
    Phone phone;
    phone.open();
    phone.start();
    phone.run(10);
    const int port = phone.server->port();
    phone.server = nullptr;
    service::set("kcpPort", "1");
    service::set("socketPort", "2");

    phone.start();
    g_sfs__serverPort = 0;
    std::vector<std::pair<int, double>> attempts;
    double seconds = 0, helpAt = 0;
    phone.run(20, [&] {
        seconds += 1 / 60.;
        if (g_sfs__serverPort && (attempts.empty() || attempts.back().first != g_sfs__serverPort))
            attempts.emplace_back(g_sfs__serverPort, seconds);
        if (!phone.flow->needsHelp()) helpAt = seconds;
    });
    CHECK(helpAt == doctest::Approx(10).epsilon(0.01));
    CHECK(service::usual("gamePort") + " " + service::usual("kcpPort") + " " + service::usual("socketPort") == "9933 8099 8088");
    const std::vector<int> order{port, 1, 2, port};
    REQUIRE(attempts.size() == order.size());
    for (size_t i = 0; i < order.size(); ++i) {
        CHECK(attempts[i].first == order[i]);
        if (i) CHECK(attempts[i].second - attempts[i - 1].second == doctest::Approx(5.2).epsilon(0.02));
    }
    phone.run(3);
    REQUIRE(phone.buttons.size() == 1);
    CHECK(phone.buttons[0].title == lang("105248"));  // another try, not only help
    const std::string player = AccountStore::load().uid;
    phone.open(port);
    phone.buttons[0].action();
    phone.run(30);
    CHECK(SceneController::getInstance()->currentSceneId == kCityScene);
    CHECK(AccountStore::load().uid == player);
}

TEST_CASE("loading: a server that is no longer where it was is found by the list") {
    Phone phone;
    phone.open();
    phone.start();
    phone.run(10);
    Account account = AccountStore::load();
    const std::string ip = std::exchange(account.ip, "127.0.0.9");
    AccountStore::save(account);
    phone.start();
    CHECK(phone.run(30) < 20);
    CHECK(AccountStore::load().ip == ip);
    CHECK(AccountStore::load().uid == account.uid);
    CHECK(phone.asked.empty());
}

TEST_CASE("loading: when the servers don't answer, a page elsewhere tells whether the player's line is to blame") {
    const struct {
        const char *probe, *elsewhere;
        size_t tests;
        bool reached;
    } cases[] = {
        {"HTTP/1.1 200 OK\r\n\r\n{\"code\":0}", "", 0, true},
        {"HTTP/1.1 200 OK\r\n\r\n<html>", "HTTP/1.1 200 OK\r\n\r\n", 1, true},
        {"\x80\x01 no web server at all", "HTTP/1.1 502 Bad Gateway\r\n\r\n", 1, false},
    };
    Phone phone;
    phone.open();
    phone.start();
    phone.run(10);
    for (const char* port : {"gamePort", "kcpPort", "socketPort"}) service::set(port, "1");
    service::set("speedTestPage", service::address("listHost", "webPort") + "/speed");
    for (auto& row : cases) {
        INFO(row.probe);
        std::vector<std::string> methods;
        phone.server->interceptWeb = [&](const server::WebRequest& request) -> std::optional<std::string> {
            if (request.path != "/speed") return row.probe;
            methods.push_back(request.method);
            return row.elsewhere;
        };
        phone.start();
        phone.run(6);
        CHECK(methods == std::vector<std::string>(row.tests, "GET"));
        CHECK(phone.flow->checks().server == row.reached);
        phone.server->interceptWeb = nullptr;
    }
    service::set("speedTestPage", "");
}

TEST_CASE("loading: server lists that lead nowhere") {
    struct Case {
        const char *what, *body, *question;
    };
    constexpr Case cases[] = {
        {"nothing", "", "E100048"},
        {"a hotel's login page", "<html>Welcome</html>", "E100048"},
        {"no servers", R"({"serverList":[]})", "E100048"},
        {"no port", R"({"serverList":[{"ip":"127.0.0.1","zone":"MUV1"}]})", "E100048"},
        {"a short zone", R"({"serverList":[{"ip":"","zone":"-1","port":"-1"}]})", "E100048"},
        {"a secret without a number",
         R"({"serverList":[{"ip":"127.0.0.1","zone":"MUV1","port":"9933","uuid":"s","gameUid":["1001"]}]})",
         "E100048"},
        {"a number that can't be kept",
         R"({"serverList":[{"ip":"127.0.0.1","zone":"MUV1","port":"9933","uuid":"s","gameUid":"10\n01"}]})",
         "E100048"},
        {"maintenance", R"({"serverList":[{"ip":"127.0.0.1","zone":"MUV1","port":"9933","state":"999"}]})", "E100069"},
    };
    Phone phone;
    phone.open();  // for a free port
    const int port = phone.server->port();
    phone.server = nullptr;
    auto web = TcpListener::Listen("127.0.0.1", port);
    REQUIRE(web);
    std::string body;
    web->onData = [&](TcpListener::Id id, std::span<const uint8_t>) {
        const std::string answer = fmt::format("HTTP/1.1 200 OK\r\nContent-Length: {}\r\nConnection: close\r\n\r\n{}", body.size(), body);
        web->Write(id, {reinterpret_cast<const uint8_t*>(answer.data()), answer.size()});
        web->Close(id);
    };
    phone.web = web.get();
    for (auto& row : cases) {
        INFO(row.what);
        body = row.body;
        phone.start();
        phone.run(1);
        CHECK(phone.asked == std::vector<std::string>{row.question});
        CHECK(AccountStore::load().ip.empty());
    }
}

TEST_CASE("loading: an offered update can wait") {
    Phone phone;
    phone.open();
    phone.start();
    struct Offer : Ref {
        void onLogin(Ref*) { data().updateType = 1; }
    };
    auto offer = CCSafeObject<Offer>::adopt(new Offer);
    CCSafeNotificationCenter::getInstance()->addObserver(offer.get(), &Offer::onLogin, "LoginSucess");
    phone.run(3);
    REQUIRE(phone.buttons.size() == 2);
    CHECK(SceneController::getInstance()->currentSceneId == kLoadingScene);
    phone.buttons[1].action();
    phone.run(3);
    CHECK(SceneController::getInstance()->currentSceneId == kCityScene);
    CHECK(phone.asked.size() == 1);
}

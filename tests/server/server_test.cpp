#include "Ext/net/Connection.h"
#include "Ext/net/binaryObject.h"
#include "Ext/net/iclock.h"
#include "controller/net/NetController.h"
#include "controller/net/SimpleNetController.h"
#include "engine/base/clock.h"
#include "engine/base/convert.h"
#include "engine/host/files.h"
#include "engine/host/json.h"
#include "engine/host/threads.h"
#include "server/account/secrets.h"
#include "server/net/GameServer.h"
#include "server/net/address.h"
#include "server/net/proof.h"
#include "tests/logged.h"
#include "tests/test.h"
#include <arpa/inet.h>
#include <netinet/tcp.h>
#include <poll.h>
#include <random>
#include <sys/socket.h>
#include <unistd.h>

using server::GameServer;

namespace {
// The server, and a client that knows nothing of ours but the bytes.
struct Server {
    const std::string folder = BUILD_DIR "/server-test";
    std::unique_ptr<GameServer> server;
    double now = 1600000000;

    Server() {
        FileUtils::remove(folder);
        FileUtils::makeFolder(folder);
        GameServer::Options options;
        options.players = folder + "/players";
        options.files = folder + "/packages";
        options.ports = {0};
        server = GameServer::start(options);
        REQUIRE(server);
    }
    int dial(int kind) {
        const int socket = ::socket(AF_INET, kind, 0);
        sockaddr_in address{AF_INET, htons(uint16_t(server->port())), {htonl(INADDR_LOOPBACK)}, {}};
        REQUIRE(connect(socket, reinterpret_cast<sockaddr*>(&address), sizeof address) == 0);
        const int on = 1;
        if (kind == SOCK_STREAM) setsockopt(socket, IPPROTO_TCP, TCP_NODELAY, &on, sizeof on);
        return socket;
    }
    // What comes back within that many milliseconds.
    std::string talk(int socket, std::string_view bytes, int patience = 20) {
        send(socket, bytes.data(), bytes.size(), MSG_NOSIGNAL);
        std::string answer;
        for (const int64_t start = iclock64(); answer.empty() && iclock64() - start <= patience;) {
            server->step(now);
            pollfd waited{socket, POLLIN, 0};
            poll(&waited, 1, patience ? 1 : 0);
            char room[65536];
            const ssize_t got = recv(socket, room, sizeof room, MSG_DONTWAIT);
            if (got > 0) answer.append(room, got);
            if (patience == 0) break;
        }
        return answer;
    }
    std::string talkHex(int socket, std::string_view hex) {
        const auto bytes = fromHex(hex);
        const std::string answer = talk(socket, {reinterpret_cast<const char*>(bytes.data()), bytes.size()});
        return toHex(answer.data(), answer.size());
    }
    std::string page(const std::string& address, const char* method = "POST", const std::string& host = "127.0.0.1") {
        const int socket = dial(SOCK_STREAM);
        const std::string answer = talk(socket, fmt::format("{} {} HTTP/1.1\r\nHost: {}\r\n\r\n", method, address, host));
        close(socket);
        return answer;
    }
};

constexpr const char* kHandshake =
    "80003912000300016302000001610300000001701200020003617069080005312E332E360002636C080011494F532076657273696F6E3A2031302E33";
constexpr const char* kHandshakeReply = "8000141200030001630200000161030000000170120000";
}

TEST_CASE("server: it proves which one it is, and names the host by which it is asked") {
    Server s;
    const auto bodyOf = [&](const std::string& page) { return page.substr(page.find("\r\n\r\n") + 4); };
    const std::string proof = bodyOf(s.page("/gameservice/proof?question=who", "GET", "router:9000"));
    const std::string key = server::whoProves(proof, "who router:9000");
    CHECK(key.size() == 64);
    CHECK(server::whoProves(bodyOf(s.page("/gameservice/proof?question=else", "GET")), "else 127.0.0.1:80") == key);
    std::string changed = proof;
    changed[0] = changed[0] == '0' ? '1' : '0';
    for (auto& [text, question] : {std::pair{proof, "who"}, {changed, "who router:9000"}, {std::string(), "who router:9000"}})
        CHECK(server::whoProves(text, question) == "");

    // Through a forwarded port, a guest knows it by another address than its own.
    CHECK(s.page("/gameservice/getserverlist.php?uuid=dev1", "POST", "router:9000").find(R"("ip":"router")") != std::string::npos);
    const int guest = s.dial(SOCK_STREAM);
    s.talkHex(guest, kHandshake);
    const auto say = [&](const std::vector<uint8_t>& bytes) {
        return s.talk(guest, {reinterpret_cast<const char*>(bytes.data()), bytes.size()}, 1000);
    };
    say(SNCHelper::loginPacket("", "", "MUV1", nullptr));
    std::string named;
    s.server->intercept = [&](const std::string&, Dictionary&) {
        named = server::serverAddress.host;
        return std::nullopt;
    };
    say(SNCHelper::requestPacket("time.heartbeat.check", nullptr));
    CHECK(named == "router");
    close(guest);
}

TEST_CASE("server: a foreign client, byte for byte") {
    Server s;
    const int socket = s.dial(SOCK_STREAM);
    const char* heartbeat =
        "80003C120003000163020100016103000D00017012000300016308001474696D652E6865617274626561742E636865636B00017204FFFFFFFF000170120000";
    CHECK(s.talkHex(socket, heartbeat) == "");                                  // before the handshake nothing is answered
    CHECK(s.talkHex(socket, std::string_view(kHandshake).substr(0, 2)) == "");  // TCP may cut it anywhere
    CHECK(s.talkHex(socket, kHandshake + 2) == kHandshakeReply);
    CHECK(s.talkHex(socket, heartbeat) == "");  // nor is a request before the login
    // The first player by its number, and nobody in particular: new players, whose data follow at once.
    const char* as1001 =
        "80004712000300016302000001610300010001701200040002756E0800043130303100027A6E0800044D55563100027077080000000170120001000767616D6555696408000431303031";
    for (const char* newcomer :
         {as1001, "80002F12000300016302000001610300010001701200040002756E08000000027A6E08000000027077080000000170120000"}) {
        const std::string login = s.talkHex(socket, newcomer);
        CHECK(login.starts_with("80001A1200030001630200000161030001000170120001000170120000A0"));  // the data are compressed
        std::string bodies;
        SNCHelper::PacketReader reader;
        reader.onBody = [&](const std::vector<uint8_t>& body) { bodies.append(body.begin(), body.end()); };
        CHECK(reader.read(fromHex(login)));
        CHECK(bodies.find("init") != bodies.npos);
    }
    // From now on 1001 has a secret.
    CHECK(s.talkHex(socket, as1001) == "80002812000300016302000001610300010001701200020002656303000200026570100001000445303031");
    CHECK(s.talkHex(socket, heartbeat) ==
          "800034120003000163020100016103000D00017012000200016308001474696D652E6865617274626561742E636865636B000170120000");
    CHECK(s.talkHex(socket, "8000141200030001630200000161030002000170120000") ==
          "80001F120003000163020000016103000200017012000100027A6E0800044D555631");
    close(socket);
}

static const std::string kListForDev1 =
    "/gameservice/getserverlist.php?uuid=dev1&accList=&type=1&ver=2&t=1600000000&sig=08425b02397c83c629f8d2f28c1567d7";

TEST_CASE("server: web requests") {
    Server s;
    const std::string answer = s.page(kListForDev1);
    REQUIRE(answer.starts_with("HTTP/1.1 200"));
    const Value reply = Value::parse(std::string_view(answer).substr(answer.find("\r\n\r\n") + 4));
    const Value& entry = reply["serverList"][size_t(0)];
    CHECK(entry["port"].asString() == std::to_string(s.server->port()));
    CHECK(entry["gameUid"].asString() == "1001");
    CHECK(entry["uuid"].asString().size() == 32);
    const std::string again = s.page(kListForDev1);
    CHECK(again.find("\"1001\"") != again.npos);  // the same player, with another secret
    CHECK(again != answer);
    CHECK(s.page(kListForDev1 + "0").starts_with("HTTP/1.1 403"));
    CHECK(s.page("/gameservice/probe.php?uuid=x").ends_with("{\"code\":0}"));

    const int socket = s.dial(SOCK_STREAM);  // of a client that says that it has no more to say
    const std::string_view request = "POST /gameservice/probe.php HTTP/1.0\r\n\r\n";
    send(socket, request.data(), request.size(), MSG_NOSIGNAL);
    shutdown(socket, SHUT_WR);
    CHECK(s.talk(socket, "").starts_with("HTTP/1.1 200"));
    close(socket);

    const int stranger = s.dial(SOCK_STREAM);  // who may not send a photo isn't waited for while he sends one
    s.talk(stranger, "POST /gameservice/upload_photo.php?uid=1001 HTTP/1.1\r\nContent-Length: 500000\r\n\r\n");
    char byte;
    CHECK(recv(stranger, &byte, 1, MSG_DONTWAIT) == 0);
    close(stranger);

    FileUtils::makeFolder(s.folder + "/packages/qh/config/1.0");
    FileUtils::write(s.folder + "/packages/qh/config/1.0/config_7.zip", "zip");
    CHECK(s.page("/qh/config/1.0/config_7.zip", "GET").ends_with("\r\n\r\nzip"));
    for (const char* path : {"/qh/config/../../../players/1001.json",
                             "/qh/config/..%2f..%2f..%2fplayers/1001.json",
                             "/players/1001.json",
                             "/qh/config/",
                             "/"}) {
        INFO(path);
        CHECK(s.page(path, "GET").starts_with("HTTP/1.1 404"));
    }
}

TEST_CASE("server: what is sent by strangers harms nobody") {
    Server s;
    const int good = s.dial(SOCK_STREAM);
    CHECK(s.talkHex(good, kHandshake) == kHandshakeReply);
    std::mt19937 random(1);
    const auto handshake = fromHex(kHandshake);
    for (int i = 0; i < 600; i++) {
        const int socket = s.dial(i % 2 ? SOCK_STREAM : SOCK_DGRAM);
        std::string bytes(1 + random() % 300, 0);
        for (char& byte : bytes) byte = char(random());
        // Some get through the first door, or look like a web request or a conversation.
        if (i % 5 == 1) bytes.insert(0, reinterpret_cast<const char*>(handshake.data()), handshake.size());
        if (i % 5 == 3) bytes = "GET /" + bytes + "\r\n\r\n";
        if (i % 2 == 0 && bytes.size() > 24) {
            bytes[4] = 81;
            bytes[5] = 0;
            bytes.replace(12, 8, 8, 0);
        }
        s.talk(socket, bytes, 0);
        close(socket);
    }
    CHECK(s.talkHex(good, "8000141200030001630200000161030002000170120000") != "");
    close(good);
}

TEST_CASE("server: a device begins three games at most, and as many devices as like do so at one address") {
    Server s;
    const auto begin = [&](const std::string& device) {
        const int socket = s.dial(SOCK_STREAM);
        s.talkHex(socket, kHandshake);
        Dictionary* phone = Dictionary::create();
        phone->set("deviceId", device);
        const auto login = SNCHelper::loginPacket("", "", "MUV1", phone);
        CHECK(s.talk(socket, {reinterpret_cast<const char*>(login.data()), login.size()}) != "");
        close(socket);
    };
    for (int i = 0; i < 8; ++i) begin("dev1");
    const int next = toInt(s.server->realm().nextUid());
    CHECK(next <= 1004);
    const server::Player* left = s.server->realm().findDevice("dev1");
    s.server->realm().turn(s.now, [&] {
        server::leaveDevice(server::lord(left->uid), "dev1");
        return true;
    });
    const std::string list = s.page(kListForDev1);  // it leads to the login
    CHECK((list.starts_with("HTTP/1.1 200") && list.find("gameUid") == list.npos));
    begin("dev1");  // he has left his game for another one, and goes on with it
    CHECK(s.server->realm().findDevice("dev1") == left);
    for (int i = 0; i < 25; ++i) begin(std::to_string(i));
    CHECK(toInt(s.server->realm().nextUid()) == next + 25);
}

TEST_CASE("server: oddities are told once a minute, however many come") {
    Server s;
    Logged log(LogLevel::warn);
    const int socket = s.dial(SOCK_STREAM);
    s.talkHex(socket, "A00002FFFF80000100");  // doesn't uncompress; can't be read
    for (int i = 0; i < 20; ++i) s.page(fmt::format("/nothing/{}", i), "GET");
    CHECK(log.take().size() == 1);
    s.now += 61;
    s.page("/nothing/more", "GET");
    CHECK(log.take() == std::vector<std::string>{"server: no page /nothing/more, and 21 other oddities since the last one"});
    close(socket);
}

TEST_CASE("server: who sends without a pause keeps nobody else waiting") {
    Server s;
    const int busy = s.dial(SOCK_STREAM), other = s.dial(SOCK_STREAM);
    s.talkHex(busy, kHandshake);
    const auto sendAll = [&](const std::vector<uint8_t>& bytes) {
        return s.talk(busy, {reinterpret_cast<const char*>(bytes.data()), bytes.size()});
    };
    sendAll(SNCHelper::loginPacket("", "", "MUV1", nullptr));
    int answered = 0;
    s.server->intercept = [&](const std::string&, Dictionary&) {
        usleep(1000);
        ++answered;
        return std::nullopt;
    };
    constexpr int kCalls = 100;
    std::vector<uint8_t> calls;
    for (int i = 0; i < kCalls; ++i) {
        const auto call = SNCHelper::requestPacket("time.heartbeat.check", nullptr);
        calls.insert(calls.end(), call.begin(), call.end());
    }
    send(busy, calls.data(), calls.size(), MSG_NOSIGNAL);
    const auto handshake = fromHex(kHandshake);
    send(other, handshake.data(), handshake.size(), MSG_NOSIGNAL);
    s.server->step(s.now);
    CHECK(answered > 0);
    CHECK(answered < kCalls / 4);
    s.server->step(s.now);
    char reply[64];
    CHECK(recv(other, reply, sizeof reply, MSG_DONTWAIT) > 0);
    for (int step = 0; step < kCalls && answered < kCalls; ++step) s.server->step(s.now);
    CHECK(answered == kCalls);
    close(busy);
    close(other);
}

TEST_CASE("server: however many strangers there are, they share one share of a step, and each has his turn") {
    Server s;
    int answered = 0;
    s.server->interceptWeb = [&](const server::WebRequest&) {
        usleep(1000);
        ++answered;
        return "HTTP/1.1 200 OK\r\n\r\n";
    };
    std::vector<int> sockets;
    constexpr int kStrangers = 60;
    const std::string_view request = "GET /any HTTP/1.1\r\n\r\n";
    for (int i = 0; i < kStrangers; ++i) {
        sockets.push_back(s.dial(SOCK_STREAM));
        send(sockets.back(), request.data(), request.size(), MSG_NOSIGNAL);
    }
    s.server->step(s.now);
    CHECK(answered > 0);
    CHECK(answered < kStrangers / 4);
    for (int step = 0; step < kStrangers && answered < kStrangers; ++step) s.server->step(s.now);
    CHECK(answered == kStrangers);
    for (int socket : sockets) close(socket);
}

TEST_CASE("server: nobody puts a visitor out by his name") {
    Server s;
    const int sockets[] = {s.dial(SOCK_STREAM), s.dial(SOCK_STREAM)};
    const auto say = [&](int socket, const std::vector<uint8_t>& bytes) {
        return s.talk(socket, {reinterpret_cast<const char*>(bytes.data()), bytes.size()});
    };
    for (int socket : sockets) {
        s.talkHex(socket, kHandshake);
        CHECK(say(socket, SNCHelper::loginPacket("cr_1001", "", "MUV2", nullptr)) != "");
    }
    for (int socket : sockets) {
        CHECK(say(socket, SNCHelper::requestPacket("time.heartbeat.check", nullptr)) != "");
        close(socket);
    }
}

TEST_CASE("server: connections end by silence, strangers' first, and make room for others") {
    const int port = Server().server->port();  // a free one
    const auto listener = TcpListener::Listen("127.0.0.1", port);
    REQUIRE(listener);
    std::vector<TcpListener::Id> closed;
    listener->onClosed = [&](TcpListener::Id id) { closed.push_back(id); };
    sockaddr_in address{AF_INET, htons(uint16_t(port)), {htonl(INADDR_LOOPBACK)}, {}};
    std::vector<int> sockets;
    const auto dial = [&](uint32_t now) {
        sockets.push_back(socket(AF_INET, SOCK_STREAM, 0));
        REQUIRE(connect(sockets.back(), reinterpret_cast<sockaddr*>(&address), sizeof address) == 0);
        listener->Update(now);
    };
    for (int i = 0; i < 3; ++i) dial(0);
    listener->setStanding(1, PeerPlace::kPlayer);
    listener->setStanding(2, PeerPlace::kClient);
    listener->Update(9'000);
    CHECK(closed.empty());
    listener->Update(11'000);
    CHECK(closed == std::vector<TcpListener::Id>{3});
    send(sockets[1], "x", 1, MSG_NOSIGNAL);
    listener->Update(80'000);
    listener->Update(91'000);
    CHECK(closed == std::vector<TcpListener::Id>{3, 1});
    for (int i = 0; i < 250; ++i) dial(91'000);
    CHECK(closed == std::vector<TcpListener::Id>{3, 1, 4});  // the first stranger, not the client who has been silent for longer
    listener->setStanding(200, PeerPlace::kLeft);
    dial(91'000);
    CHECK(closed.back() == 200);

    const std::vector<uint8_t> answer(16 << 20);  // for who doesn't read
    listener->Write(253, answer);
    listener->Update(91'000);
    CHECK(closed.back() == 200);  // one may be long
    listener->Write(253, answer);
    listener->Update(91'000);
    CHECK(closed.back() == 253);
    for (int socket : sockets) close(socket);
}

TEST_CASE("connection: a server that talks rubbish") {
    gameClock::useSteps();
    const int listener = socket(AF_INET, SOCK_STREAM, 0);
    sockaddr_in address{AF_INET, 0, {htonl(INADDR_LOOPBACK)}, {}};
    socklen_t size = sizeof address;
    REQUIRE(bind(listener, reinterpret_cast<sockaddr*>(&address), size) == 0);
    REQUIRE(listen(listener, 5) == 0);
    getsockname(listener, reinterpret_cast<sockaddr*>(&address), &size);
    std::mt19937 random(2);
    for (int i = 0; i < 200; i++) {
        int connected = 0, ended = 0;
        const auto connection = Connection::open(Connection::Transport::tcp,
                                                 "127.0.0.1",
                                                 ntohs(address.sin_port),
                                                 {[&] { ++connected; }, [](Dictionary*) {}, [&](bool) { ++ended; }});
        Connection::stepAll();
        const int peer = accept(listener, nullptr, nullptr);
        std::string bytes(random() % 500, 0);
        for (char& byte : bytes) byte = char(random());
        const auto hello = fromHex(kHandshakeReply);
        if (i % 2) bytes.insert(0, reinterpret_cast<const char*>(hello.data()), hello.size());
        send(peer, bytes.data(), bytes.size(), MSG_NOSIGNAL);
        close(peer);
        for (int round = 0; round < 5; round++) Connection::stepAll();
        drainMainQueue();
        CHECK(connected == i % 2);
        CHECK(ended == 1);
        connection->close();
        Connection::stepAll();
    }
    close(listener);
}

TEST_CASE("connection: a server that asks for enciphered requests gets the heartbeat so too") {
    gameClock::useSteps();
    const int port = Server().server->port();  // a free one
    const auto foreign = TcpListener::Listen("127.0.0.1", port);
    REQUIRE(foreign);
    std::string heard;
    foreign->onData = [&](TcpListener::Id id, std::span<const uint8_t> bytes) {
        if (heard.empty())
            foreign->Write(id, fromHex(fmt::format("{}80001A1200030001630200000161030001000170120001000170120000", kHandshakeReply)));
        heard.append(bytes.begin(), bytes.end());
    };
    SimpleNetController client(Connection::Transport::tcp, {[](Dictionary*) { g_is_force_merge = true; }, [] {}, [] {}});
    client.connect("127.0.0.1", port);
    for (int second = 0; second < 20; ++second) {
        gameClock::step(1);
        Connection::stepAll();
        foreign->Update(0);
        drainMainQueue();
    }
    g_is_force_merge = false;
    CHECK(heard.find("time.heartbeat.check") != heard.npos);
    CHECK(heard.find("bindata") != heard.npos);
    CHECK(heard.find("clientTime") == heard.npos);
}

#include "Ext/net/messages.h"
#include "desktop/server_hook.h"
#include "engine/base/clock.h"
#include "records/data.h"
#include "server/account/secrets.h"
#include "server/alliance/alliance.h"
#include "server/alliancewar/alliancewar.h"
#include "server/city/city.h"
#include "server/deeds.h"
#include "server/mail/rooms.h"
#include "server/marches/march.h"
#include "server/net/GameServer.h"
#include "server/payment/payment.h"
#include "server/stock.h"
#include "server/store.h"
#include "server/wire.h"
#include "tests/fullDisk.h"
#include "tests/game.h"
#include "tests/logged.h"
#include "tests/packagedData.h"
#include "tests/test.h"
#include "tests/wireData.h"
#include <arpa/inet.h>
#include <filesystem>
#include <fmt/ranges.h>
#include <random>
#include <regex>
#include <sqlite3.h>
#include <sys/wait.h>
#include <unistd.h>

namespace turns {
using namespace server;

constexpr double kStart = 1600000000;  // a Sunday, 12:26:40
constexpr int kFuel = 0;

struct Parcel {
    enum Way { onFoot, byCart };
    struct Stop {
        double time = 0;
        void fields(auto& field) { field("time", time); }
    };
    Id sender;
    Way way = onFoot;
    long long weight = 7;
    std::map<int, int> goods;
    std::vector<Stop> stops;
    std::set<Id> seenBy;
    CCSafeObject<Dictionary> label;
    void fields(auto& field) {
        field("sender", sender);
        field("way", way);
        field("weight", weight);
        field("goods", goods);
        field("stops", stops);
        field("seenBy", seenBy);
        field("label", label);
    }
};
constexpr Kind<Parcel> kParcels{"test.parcel"};
std::vector<std::string> ran;

// Changes all there is to change, and only then looks whether it may.
Dictionary* handOver(Call& call) {
    Player& other = lord(call.params.getString("to"));
    const int amount = call.params.getInt("amount");
    const bool isShort = amountOf(call.player, kFuel) < amount;
    addAmount(other, kFuel, amount);
    addAmount(call.player, kFuel, -amount);
    const Id id = newId(kParcels);
    edit(kParcels, id).sender = call.player.uid;
    erase(kParcels, std::to_string(toInt(id) - 1));
    cancel("test.last");
    if (!isShort) at(call.now + 10, "test.note", wireData(R"({"word": "handed"})"), "test.last");
    else at(call.now + 5, "test.note", wireData(R"({"word": "refused"})"));
    leaveWord(other.uid, "push.city.refresh", amounts(other));
    call.push("behind", Dictionary::create());
    tellAhead(call.player, "ahead", Dictionary::create());
    call.afterRefusal = [](Player& player) { tell(player, "truth", amounts(player)); };
    Dictionary* reply = isShort ? refusal("102197") : Dictionary::create();
    reply->set("parcel", id);
    return reply;
}

struct Home {
    PackagedData data;
    const std::string folder = fmt::format("{}/test-homes/turns-{}", BUILD_DIR, getpid()), file = folder + "/kingdom.db";
    std::unique_ptr<Realm> realm;

    Home() {
        [[maybe_unused]] static const bool once = [] {
            rules().add(HandlerRow{"test.hand", handOver});
            rules().add(EventRow{"test.note", [](const Dictionary& args, double now) {
                                     ran.push_back(fmt::format("{} {}", args.getString("word"), now - kStart));
                                 }});
            rules().add(
                CalendarRow{[](double now) { ran.push_back(fmt::format("day {}", now - kStart)); }, [](double) { ran.push_back("week"); }});
            return true;
        }();
        ran.clear();
        FileUtils::remove(folder);
        FileUtils::makeFolder(folder);
    }
    ~Home() { FileUtils::remove(folder); }
    Realm& open(double now = kStart, bool neighbours = false) {
        realm = nullptr;
        realm.reset(new Realm({file, folder, 0, neighbours}, now));
        REQUIRE(realm->isOpen());
        return *realm;
    }
    Player& newLord() { return *realm->create("", kStart); }
};

Dictionary* gift(const Id& to, int amount) { return wireData(fmt::format(R"({{"to": "{}", "amount": {}}})", to, amount)); }

std::string namesOf(const std::vector<Message>& pushes) {
    std::string names;
    for (const Message& push : pushes)
        if (!std::regex_search(push.name, std::regex("science\\.init$|\\.limit$|\\.reinstateTime$")))  // those come at every login
            names += (names.empty() ? "" : " ") + push.name;
    return names;
}

// A client that knows only the bytes.
struct Caller {
    int socket = ::socket(AF_INET, SOCK_STREAM, 0);
    SNCHelper::PacketReader reader;
    std::deque<CCSafeObject<Dictionary>> calls;

    Caller(int port, const Id& uid, const std::string& secret) {
        sockaddr_in address{AF_INET, htons(uint16_t(port)), {htonl(INADDR_LOOPBACK)}, {}};
        REQUIRE(connect(socket, reinterpret_cast<sockaddr*>(&address), sizeof address) == 0);
        reader.onBody = [this](const std::vector<uint8_t>& body) { calls.push_back(readObject(body)->getDictionary("p")); };
        send(SNCHelper::handshakePacket());
        send(SNCHelper::loginPacket(uid, "", "MUV1", wireData(R"({"uuid": ")" + secret + R"("})")));
        REQUIRE(await("init"));
    }
    ~Caller() { close(socket); }
    void send(const std::vector<uint8_t>& packet) { ::send(socket, packet.data(), packet.size(), MSG_NOSIGNAL); }
    CCSafeObject<Dictionary> await(const std::string& name) {  // null: the server is gone
        for (uint8_t room[65536];;) {
            for (; !calls.empty(); calls.pop_front())
                if (calls.front() && calls.front()->getString("c") == name)
                    return std::exchange(calls.front(), nullptr)->getDictionary("p");
            const ssize_t got = recv(socket, room, sizeof room, 0);
            if (got <= 0) return nullptr;
            REQUIRE(reader.read({room, size_t(got)}));
        }
    }
};

TEST_CASE("turns: a server that is killed at any moment loses nothing that it has answered, and keeps no half of a turn") {
    Home home;
    home.open(gameClock::wall());
    std::string secrets[2];
    home.realm->turn(gameClock::wall(), [&] {
        for (std::string& secret : secrets) secret = newSecret(home.newLord());
        return true;
    });
    const auto sum = [] { return amountOf(lord("1001"), kFuel) + amountOf(lord("1002"), kFuel); };
    const long long atFirst = sum();
    std::mt19937 random(3);
    int answered = 0;
    for (int round = 0; round < 30; ++round) {
        home.realm = nullptr;
        int ends[2], port = 0;
        REQUIRE(pipe(ends) == 0);
        const pid_t child = fork();
        if (child == 0) {
            const auto server = GameServer::start({.ports = {0}, .players = home.folder});
            if (server) port = server->port();
            if (write(ends[1], &port, sizeof port) < 0 || !server) _exit(1);
            for (alarm(60);; AutoreleasePool::current().drain()) server->step(gameClock::wall());
        }
        REQUIRE(::read(ends[0], &port, sizeof port) == sizeof port);
        close(ends[0]);
        close(ends[1]);
        Caller lords[] = {{port, "1001", secrets[0]}, {port, "1002", secrets[1]}};
        std::thread killer([child, wait = 2000 + random() % 40000] {
            usleep(wait);
            kill(child, SIGKILL);
        });
        for (int giver = 0;; giver = 1 - giver) {
            lords[giver].send(SNCHelper::requestPacket("test.hand", gift(giver ? "1001" : "1002", 1 + random() % 50), false));
            const auto reply = lords[giver].await("test.hand");
            if (!reply) break;
            if (!reply->has("errorCode")) answered = reply->getInt("parcel");
        }
        killer.join();
        waitpid(child, nullptr, 0);

        home.open(gameClock::wall());
        REQUIRE(sum() == atFirst);
        const std::vector<Id> parcels = idsOf(kParcels);
        REQUIRE(parcels.size() <= 1);
        REQUIRE((parcels.empty() ? 0 : toInt(parcels[0])) >= answered);
    }
    CHECK(answered > 0);
}

TEST_CASE("turns: what one lord does reaches another at once, or at his next login") {
    Home home;
    home.open();
    Player &anna = home.newLord(), &ben = home.newLord();
    const long long before = amountOf(ben, kFuel);
    home.realm->listen(ben.uid);
    const Answer answer = handle(anna, "test.hand", *gift(ben.uid, 100), kStart);
    REQUIRE(namesOf(answer.pushes) == "behind ahead");
    CHECK(answer.pushes[1].isAhead);
    REQUIRE(namesOf(home.realm->heard(ben.uid)) == "push.city.refresh");
    CHECK(home.realm->heard(ben.uid)[0].params->getInt("wood") == before + 100);

    handle(ben, "login.dataconfig", *Dictionary::create(), kStart + 1);  // he is there, so he has heard it
    home.realm->logOut(ben, kStart + 1);
    CHECK_FALSE(isOnline(ben.uid));
    handle(anna, "test.hand", *gift(ben.uid, 20), kStart + 2);
    CHECK(home.realm->heard(ben.uid).size() == 1);

    home.open(kStart + 3);
    CHECK(lord("1002").lastLogout() == kStart + 1);
    const std::vector<Message> messages = home.realm->logIn(lord("1002"), kStart + 3);
    REQUIRE(namesOf(messages) == "init push.city.refresh");
    CHECK(messages[0].params->getDictionary("resource")->getInt("wood") == before + 120);
    handle(lord("1002"), "login.dataconfig", *Dictionary::create(), kStart + 4);  // the client's own, as it loads
    CHECK(namesOf(home.realm->logIn(lord("1002"), kStart + 5)) == "init push.city.refresh");
    handle(lord("1002"), "login.dataconfig", *Dictionary::create(), kStart + 60);
    CHECK(namesOf(home.realm->logIn(lord("1002"), kStart + 61)) == "init");
}

TEST_CASE("turns: a refusal takes back lords, records, events and pushes, and may then tell the truth") {
    Home home;
    home.open();
    Player &anna = home.newLord(), &ben = home.newLord();
    handle(anna, "test.hand", *gift(ben.uid, 1), kStart);
    for (Player* each : {&anna, &ben}) settle(*each, kStart + 1);  // time alone changes what their soldiers owe
    home.realm->listen(ben.uid);
    const std::string before = writeState(*anna.state) + writeState(*ben.state);

    const Answer answer = handle(anna, "test.hand", *gift(ben.uid, 99'000'000), kStart + 1);
    CHECK(answer.reply->getString("errorCode") == "102197");
    CHECK(answer.reply->getString("parcel") == "2");
    CHECK(writeState(*anna.state) + writeState(*ben.state) == before);
    CHECK(idsOf(kParcels) == std::vector<Id>{"1"});
    CHECK(read(kParcels, "1")->sender == anna.uid);
    CHECK(home.realm->heard(ben.uid).empty());
    REQUIRE(namesOf(answer.pushes) == "truth");
    CHECK(answer.pushes[0].params->getInt("wood") == amountOf(anna, kFuel));
    home.realm->advance(kStart + 60);
    CHECK(fmt::format("{}", fmt::join(ran, ", ")) == "handed 10");

    Player visitor{.uid = anna.uid, .isVisitor = true};
    CHECK(handle(visitor, "test.hand", *gift(ben.uid, 0), kStart + 60).reply->has("errorCode"));
    CHECK_FALSE(handle(visitor, "time.heartbeat.check", *Dictionary::create(), kStart + 60).reply->has("errorCode"));
}

TEST_CASE("turns: records and events outlive the server, and events run in order, each at its own time") {
    Home home;
    const auto note = [](double after, const std::string& word) {
        return at(kStart + after, "test.note", wireData(R"({"word": ")" + word + "\"}"));
    };
    home.open().turn(kStart, [&] {
        edit(kParcels, "a/1") = {
            "\"A\"\\\n\x01 安", Parcel::byCart, 1LL << 40, {{-3, 4}}, {{0.1}, {1e15}}, {"x", "y"}, wireData(R"({"n": ["1"]})")};
        edit(kParcels, "b/1");
        for (int i = 0; i < 11; ++i) note(20, std::to_string(i));
        note(50000, "late");
        cancel(note(15, "never"));
        note(10.5, "first");
        return true;
    });
    home.open(kStart + 2 * 86400).advance(kStart + 2 * 86400);
    std::vector<std::string> expected{"first 10.5"};
    for (int i = 0; i < 11; ++i) expected.push_back(fmt::format("{} 20", i));
    expected.insert(expected.end(), {"day 41600", "week", "late 50000", "day 128000"});
    CHECK(ran == expected);

    REQUIRE(idsOf(kParcels, "a/") == std::vector<Id>{"a/1"});
    const Parcel& parcel = *read(kParcels, "a/1");
    CHECK(parcel.sender == "\"A\"\\\n\x01 安");
    CHECK((parcel.way == Parcel::byCart && parcel.weight == 1LL << 40 && parcel.goods.at(-3) == 4 && parcel.seenBy.size() == 2));
    CHECK((parcel.stops.at(0).time == 0.1 && parcel.stops.at(1).time == 1e15));
    CHECK(parcel.label->getArray("n")->getInt(0) == 1);
    CHECK_FALSE(read(kParcels, "b/1")->label);
}

TEST_CASE("turns: a field that was stored as something else keeps its first value, and the log names it") {
    Logged log(LogLevel::warn);
    Parcel parcel;
    stored::read(Value::parse(R"({"sender": ["a"], "weight": "5", "goods": [1], "stops": [2], "seenBy": "b"})"), parcel);
    CHECK((parcel.sender.empty() && parcel.weight == 5 && parcel.goods.empty() && parcel.stops.empty() && parcel.seenBy.empty()));
    const std::vector<std::string> told = log.take();
    REQUIRE(told.size() == 4);
    for (size_t i = 0; i < 4; ++i) CHECK(told[i].find(std::array{"\"sender\"", "\"goods\"", "\"stops\"", "\"seenBy\""}[i]) != told[i].npos);
    stored::read(Value::parse(R"({"goods": {"3": {"count": 4}}})"), parcel);
    CHECK((parcel.goods.empty() && log.take().size() == 1));
}

TEST_CASE("turns: a clock that ran ahead and is put right doesn't take the kingdom's time back") {
    constexpr double kAhead = 2 * 86400;
    Home home;
    home.open();
    home.newLord();
    home.realm->turn(kStart + kAhead, [] { return addAmount(lord("1001"), kFuel, 1), true; });
    CHECK(home.open(kStart).time() == kStart + kAhead);

    Game game;
    const double before = game.now();
    gameClock::setLead(gameClock::lead() - kAhead);
    game.wait(1);
    CHECK(game.now() == doctest::Approx(before + 1).epsilon(1e-10));
}

TEST_CASE("turns: an upgrade ends while its owner is away, dated to its own time") {
    static std::vector<double> builtAt;
    rules().add(DeedRow{[](Player&, const Deed& deed) {
        if (deed.kind == Deed::built) builtAt.push_back(turnTime());
    }});
    for (const bool isServerDown : {false, true}) {
        Home home;
        home.open();
        Player& anna = home.newLord();
        placeBuilding(anna, kHeadquarters, 0, 5, kStart);
        placeBuilding(anna, buildingTypes::kFarm, 33, 1, kStart);
        builtAt.clear();
        const auto farm = [] { return rows(lookAt("1001")->list("building")).back(); };  // looking settles nothing
        const Answer answer = handle(anna, "build.upgrade", *wireData(R"({"uuid": ")" + farm()->getString("uuid") + "\"}"), kStart);
        const double end = answer.reply->getDouble("updateTime") / 1000;
        REQUIRE(end > kStart);
        home.realm->advance(end - 0.5);
        CHECK(farm()->getInt("level") == 1);
        if (isServerDown) home.open(end + 5000);
        home.realm->advance(end + 5000);
        CHECK(farm()->getInt("level") == 2);
        CHECK(farm()->getDouble("refreshTime") == end * 1000);
        CHECK(std::exchange(builtAt, {}) == std::vector{end});
    }
}

TEST_CASE("turns: a new home has its neighbours once, and names are unique over all kingdoms") {
    Home home;
    home.open(kStart, true);
    home.open(kStart, true);
    CHECK(lookAtAll(kFirstKingdom).size() == 180);
    REQUIRE(lookAtAll(kSecondKingdom).size() == 20);
    std::set<int> levels;
    for (const Player* each : lookAtAll()) {
        levels.insert(highestLevel(*each, kHeadquarters));
        CHECK(uidOfName(each->name()) == each->uid);
    }
    CHECK(levels.size() == 30);

    Player& anna = home.newLord();
    CHECK(anna.uid == "1001");
    std::string taken = lookAtAll(kSecondKingdom)[0]->name();
    for (char& letter : taken) letter = char(std::toupper(letter));
    CHECK_FALSE(rename(anna, taken));
    CHECK(rename(anna, "Commander1002"));
    CHECK(uidOfName("Commander1001") == "");
    CHECK(home.newLord().name() == "Commander1002-2");
}

TEST_CASE("turns: who took a name when letters that aren't seen still counted is found by it") {
    const std::string name = "Anna ❤️";
    Home home;
    home.open();
    home.newLord();
    home.realm->turn(kStart, [&] {
        REQUIRE(rename(lord("1001"), name));
        eraseAll(Kind<Id>{"name"});
        edit(Kind<Id>{"name"}, "anna ❤️") = "1001";
        erase(Kind<bool>{"done"}, "mend.spaced names");
        return true;
    });
    home.open();
    CHECK(uidOfName(name) == "1001");
}

struct OldFights {
    std::vector<std::string> texts;
    void fields(auto& field) { field("fights", texts); }
};

TEST_CASE("turns: an alliance's past fights stay in their order, also from when they were kept otherwise") {
    Home home;
    home.open();
    const Id anna = home.newLord().uid, stranger = home.newLord().uid;
    home.realm->turn(kStart, [&] {
        edit(Kind<OldFights>{"allianceFights"}, foundWolves(lord(anna))).texts = {"second", "first"};
        erase(Kind<bool>{"done"}, "mend.fights");
        return true;
    });
    home.open();
    home.realm->turn(kStart, [&] {
        for (int i = 0; i < 5; ++i) noteAllianceFight({.owner = stranger}, {}, anna, false);
        return true;
    });
    const Answer answer =
        home.realm->request(*home.realm->find(anna), "al.fight.bulletin", *wireData(R"({"start": 5, "end": 600})"), kStart);
    const Array& oldest = *answer.reply->getArray("result");
    REQUIRE(oldest.count() == 2);
    CHECK(oldest.getString(0) + " " + oldest.getString(1) == "second first");
}

TEST_CASE("turns: an order that was credited while lords still kept theirs isn't credited again") {
    Home home;
    home.open();
    home.newLord();
    home.realm->turn(kStart, [&] {
        lord("1001").section("_paid").set("order", "9000");
        erase(Kind<bool>{"done"}, "mend.paid orders");
        return true;
    });
    home.open();
    CHECK(isOrderPaid(*lookAt("1001"), "order"));
    CHECK_FALSE(isOrderPaid(*lookAt("1001"), "another"));
}

TEST_CASE("turns: the tutorial leads new players if the server shall, but nobody with a grown city") {
    const PackagedData files;
    for (const bool leads : {false, true}) {
        Realm realm({.leadsNewPlayers = leads}, kStart);
        CHECK(realm.create("phone", kStart)->section("_tutorial").getInt("isLed") == int(leads));
        CHECK(realm.create("tablet", kStart, 12)->section("_tutorial").getInt("isLed") == 0);
    }
}

TEST_CASE("turns: what a long absence has left to do is done in portions") {
    Home home;
    home.open().turn(kStart, [] {
        for (int i = 1; i <= 3; ++i) at(kStart + i, "test.note", wireOf("word", "late"));
        return true;
    });
    int portions = 1;
    while (!home.realm->advance(kStart + 10, 0)) ++portions;
    CHECK(portions > 2);
    CHECK(ran == std::vector<std::string>{"late 1", "late 2", "late 3"});
}

TEST_CASE("turns: players' files of old are taken over once; a damaged one stays, and is told of") {
    Home home;
    Logged log;
    Player old{"1001", "secret"};
    {
        Realm spare({}, kStart);
        start(old, kStart);
        old.section("user").set("uuid", "secret");
    }
    FileUtils::write(home.folder + "/1001.json", writeState(*old.state));
    FileUtils::write(home.folder + "/1002.json", "{\"user\": {\"uu");
    home.open();
    CHECK(mayPlay(lord("1001"), "secret", ""));
    CHECK(uidOfName(old.name()) == "1001");
    addAmount(lord("1001"), kFuel, 5);
    home.realm->advance(kStart);

    home.open();
    CHECK(amountOf(lord("1001"), kFuel) == amountOf(old, kFuel) + 5);
    Player& fresh = *home.realm->create("phone", kStart);
    CHECK(fresh.uid == "1003");
    CHECK(namesOf(home.realm->logIn(fresh, kStart)) == "init push.save.damaged");
    CHECK(FileUtils::read(home.folder + "/1002.json")->size() == 13);
}

TEST_CASE("turns: a damaged store is set aside as it is, and told of; one that is in use is left alone") {
    const std::pair<const char*, void (*)(Bytes&)> damages[] = {
        {"emptied", [](Bytes& file) { file.clear(); }},
        {"cut", [](Bytes& file) { file.resize(file.size() / 2); }},
        {"no store at all", [](Bytes& file) { std::ranges::fill(file, 'x'); }},
        {"one letter",
         [](Bytes& file) {
             for (size_t i = 0; i + 9 < file.size(); ++i)
                 if (std::memcmp(&file[i], "Commander", 9) == 0) file[i] = 'K';
         }},
    };
    Home home;
    Logged log;
    int number = 0;
    for (auto [what, damage] : damages) {
        INFO(what);
        home.open().create("phone", kStart);
        CHECK_FALSE(Realm({home.file}, kStart).isOpen());
        home.realm = nullptr;
        Bytes file = *FileUtils::read(home.file);
        damage(file);
        FileUtils::write(home.file, file.data(), file.size());

        home.open();
        // If only his record is lost, others may still speak of him.
        Player* replaced = home.realm->findDevice("phone");
        CHECK(bool(replaced) == (std::string_view(what) == "one letter"));
        CHECK((*FileUtils::read(fmt::format("{}.damaged-{}", home.file, ++number)) == file));
        CHECK(namesOf(home.realm->logIn(replaced ? *replaced : *home.realm->create("phone", kStart), kStart)) == "init push.save.damaged");
        if (!replaced) CHECK(namesOf(home.realm->logIn(*home.realm->create("phone", kStart), kStart)) == "init");
    }
}

TEST_CASE("turns: of a damaged store all who are whole play on, and only the others begin anew") {
    Home home;
    Logged log;
    home.open();
    for (int i = 0; i < 2; ++i) addAmount(home.newLord(), kFuel, 5);
    home.realm->advance(kStart);
    const long long before = amountOf(lord("1002"), kFuel);
    home.realm = nullptr;
    Bytes file = *FileUtils::read(home.file);
    const std::string_view name = "Commander1001";
    for (auto at = file.begin(); (at = std::search(at, file.end(), name.begin(), name.end())) != file.end(); ++at) *at ^= 1;
    FileUtils::write(home.file, file.data(), file.size());

    home.open();
    CHECK(amountOf(lord("1002"), kFuel) == before);
    CHECK(amountOf(lord("1001"), kFuel) == before - 5);
    CHECK(namesOf(home.realm->logIn(lord("1002"), kStart)) == "init");
    CHECK(namesOf(home.realm->logIn(lord("1001"), kStart)) == "init push.save.damaged");
}

TEST_CASE("turns: nobody trips over what a damaged store has lost, and no number comes twice") {
    const std::pair<const char*, const char*> losses[] = {
        {"room", "room1"},
        {"counter", "room"},
        {"march", "march1"},
        {"event", "march.march1"},
        {"player", "1002"},  // the newest
        {"player", "1002' OR kind = 'name"},
    };
    for (auto [kind, id] : losses) {
        INFO(kind);
        Home home;
        Logged log;
        home.open();
        home.newLord();
        Player& anna = home.newLord();
        const std::vector<Id> both{"1002", "1001"};
        home.realm->turn(kStart, [&] {
            addUnits(anna, "107000", 50);
            rooms::found(anna, "Ours", {"1001"}, kStart);
            return true;
        });
        const int army = soldiersAtHome(anna)["107000"], camp = nearestFree(cityOf(anna), 1, 4);
        const std::string order = fmt::format(R"({{"type": 0, "point": {}, "soldiers": {{"107000": 5}}}})", camp);
        REQUIRE(home.realm->request(anna, "world.march", *wireData(order), kStart).reply->getString("errorCode") == "");
        home.realm = nullptr;

        sqlite3* file = nullptr;
        sqlite3_open(home.file.c_str(), &file);
        sqlite3_exec(file,
                     fmt::format("UPDATE records SET value = value || ' ' WHERE kind = '{}' AND id = '{}'", kind, id).c_str(),
                     nullptr,
                     nullptr,
                     nullptr);
        CHECK(sqlite3_changes(file) > 0);
        sqlite3_close(file);

        home.open();
        const Id newcomer = home.newLord().uid;
        CHECK(newcomer == "1003");
        CHECK(rooms::roomsOf(newcomer).empty());
        home.realm->turn(kStart, [&] {
            CHECK(rooms::membersOf(rooms::found(lord(newcomer), "New", {"1001"}, kStart)) == std::vector<Id>{newcomer, "1001"});
            return true;
        });
        const bool isRoomLost = std::string_view(kind) == "room";
        CHECK(rooms::membersOf("room1") == (isRoomLost ? std::vector<Id>() : both));
        const Answer rooms = home.realm->request(lord("1001"), "chat.room.user.rooms", *Dictionary::create(), kStart);
        CHECK(rooms.reply->getArray("rooms")->count() == (isRoomLost ? 1 : 2));

        home.realm->advance(kStart + 86400);
        home.realm->turn(kStart + 86400, [] {
            for (const March* march : marchesOf("1002")) turnHome(editMarch(march->uuid), Turn::recalled);
            return true;
        });
        home.realm->advance(kStart + 2 * 86400);
        CHECK(soldiersAway(lord("1002")).empty());
        if (std::string_view(kind) != "player") CHECK(soldiersAtHome(lord("1002"))["107000"] == army);
    }
}

TEST_CASE("turns: what can't be saved is refused, and says so") {
    Home home;
    Logged log;
    const Id uid = (home.open(), home.newLord().uid);
    home.realm->advance(kStart);
    {
        const FullDisk full;
        Player& player = *home.realm->playerOf(uid);
        CHECK(home.realm->logIn(player, kStart).empty());
        CHECK(home.realm->whyNotSaved() == std::string("game_not_saved"));
        CHECK(handle(player, "test.hand", *gift(uid, 1), kStart).reply->getString("errorCode") == "game_not_saved");
    }
    CHECK_FALSE(home.realm->logIn(*home.realm->playerOf(uid), kStart).empty());
}

TEST_CASE("turns: a log that is damaged or missing is noticed, and all who lost something are told") {
    const struct {
        const char* what;
        void (*damage)(const std::string& file);
        bool areLordsLeft;
    } damages[] = {
        {"a kill alone", [](const std::string&) {}, true},
        {"one bit of the log",
         [](const std::string& file) {
             Bytes log = *FileUtils::read(file + "-wal");
             log[log.size() / 2] ^= 1;
             FileUtils::write(file + "-wal", log.data(), log.size());
         },
         true},
        {"only the store was copied", [](const std::string& file) { FileUtils::remove(file + "-wal"); }, true},
        {"only the log was copied", [](const std::string& file) { FileUtils::remove(file); }, false},
    };
    Home home;
    Logged log;
    for (auto [what, damage, areLordsLeft] : damages) {
        INFO(what);
        home.open().create("phone", kStart);
        home.open();  // closing writes the log back
        for (int i = 0; i < 20; ++i) {
            addAmount(lord("1001"), kFuel, 1);
            home.realm->advance(kStart);
        }
        const std::string killed = home.folder + "/killed", file = killed + "/kingdom.db";
        FileUtils::remove(killed);
        FileUtils::makeFolder(killed);
        for (const char* end : {"", "-wal", "-turn"}) std::filesystem::copy_file(home.file + end, file + end);
        damage(file);
        const bool isWhole = std::string_view(what) == "a kill alone";
        Realm after({file}, kStart);
        REQUIRE(after.isOpen());
        CHECK(bool(after.playerOf("1001")) == areLordsLeft);
        Player& player = areLordsLeft ? *after.find("1001") : *after.create("phone", kStart);
        CHECK(namesOf(after.logIn(player, kStart)) == (isWhole ? "init" : "init push.save.damaged"));
        CHECK((FileUtils::exists(file + ".damaged-1") || FileUtils::exists(file + ".damaged-1-wal")) == !isWhole);
    }
}

TEST_CASE("turns: a rule that throws is taken back, and ends nothing but its own turn") {
    rules().add(HandlerRow{"test.throw", [](Call& call) -> Dictionary* {
                               addAmount(call.player, kFuel, 1000);
                               throw std::bad_alloc();
                           }});
    rules().add(EventRow{"test.fail", [](const Dictionary&, double now) {
                             ran.push_back(fmt::format("fails {}", now - kStart));
                             throw std::out_of_range("past the end");
                         }});
    Home home;
    Logged log;
    home.open();
    Player& anna = home.newLord();
    const long long before = amountOf(anna, kFuel);
    CHECK(handle(anna, "test.throw", *Dictionary::create(), kStart).reply->getString("errorCode") == "E100085");
    CHECK(amountOf(anna, kFuel) == before);
    home.realm->turn(kStart, [] {
        at(kStart + 1, "test.fail", nullptr);
        at(kStart + 2, "test.note", wireData(R"({"word": "next"})"));
        return true;
    });
    home.realm->advance(kStart + 3);
    CHECK(fmt::format("{}", fmt::join(ran, ", ")) == "fails 1, next 2");  // and it is tried again later
    addAmount(lord("1001"), kFuel, 5);
    home.realm->advance(kStart + 3);
    home.open();
    CHECK(amountOf(lord("1001"), kFuel) == before + 5);
}

TEST_CASE("turns: word that was left for a login is read in the city, and word that came to a minimised game at the return") {
    Game game;
    runningServer()->dropAll();
    leaveWord(game.player().uid, "push.save.damaged", Dictionary::create());
    game.logInAgain();
    CHECK(game.find("YesNoDialog"));
    game.play("close; background");
    game.push("push.save.damaged", wireData(R"({"word": "later"})"));
    data().paymentInProgress = true;  // no init data come, with which the server would say it again
    game.play("foreground; wait 3");
    CHECK(game.find("YesNoDialog"));
}

}

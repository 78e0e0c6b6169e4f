/*
 * Tests the reliable transport over UDP from the bottom up. First two control blocks talk without
 * sockets: the tests set the clock and carry each datagram by hand, or give them to a `BadLine`.
 * Then sessions and a listener talk over real sockets on this machine, though mostly with a clock
 * that the tests still move themselves. Last come the parity shards, alone and then between two
 * sessions whose datagrams pass through a relay that drops some.
 */
#include "tests/test.h"

#include "Ext/net/FEC.h"
#include "Ext/net/UDPListener.h"
#include "Ext/net/UDPSession.h"
#include "Ext/net/Waker.h"
#include "Ext/net/iclock.h"

#include <arpa/inet.h>
#include <random>
#include <sys/socket.h>
#include <unistd.h>

namespace {

std::string hex(const std::string& bytes) {
    std::string text;
    for (uint8_t byte : bytes) text += fmt::format("{:02X}", byte);
    return text;
}

std::string randomText(std::mt19937& random, size_t length) {
    std::string text(length, 0);
    for (char& c : text) c = char(random());
    return text;
}

std::span<const uint8_t> bytesOf(const std::string& text) { return {reinterpret_cast<const uint8_t*>(text.data()), text.size()}; }

// A control block with the game's settings, whose datagrams pile up in `sent`.
class End {
public:
    End() {
        // No delay, a flush interval of 30 ms, a resend once 2 later datagrams were acknowledged,
        // and no congestion window.
        ikcp_nodelay(kcp.get(), 1, 30, 2, 1);
        ikcp_wndsize(kcp.get(), 1024, 1024);
        kcp->output = [](const char* bytes, int length, ikcpcb*, void* user) {
            static_cast<End*>(user)->sent.emplace_back(bytes, length);
            return 0;
        };
    }
    // The control block holds this object's address for its output, so a copy would write into the
    // `sent` of the first.
    End(const End&) = delete;

    int send(const std::string& message) { return ikcp_send(kcp.get(), message.data(), int(message.size())); }
    int input(const std::string& datagram) { return ikcp_input(kcp.get(), datagram.data(), long(datagram.size())); }
    void input(const std::vector<std::string>& datagrams) {
        // Datagrams from a proper peer must be accepted; the test with arbitrary bytes uses the
        // other overload, which leaves the result to the caller.
        for (const std::string& datagram : datagrams) CHECK(input(datagram) == 0);
    }
    std::optional<std::string> read() {
        const int size = ikcp_peeksize(kcp.get());
        // Negative means that no whole message is there yet. Size 0 is an empty message and is
        // returned as such.
        if (size < 0) return {};
        std::string message(size, 0);
        REQUIRE(ikcp_recv(kcp.get(), message.data(), size) == size);
        return message;
    }
    std::vector<std::string> flush(uint32_t now) {
        // Sets the time and flushes directly, past the schedule that `ikcp_update` would keep, so
        // a test can ask about a single millisecond. The datagrams are handed over and `sent`
        // starts empty again.
        kcp->current = now;
        ikcp_flush(kcp.get());
        return std::exchange(sent, {});
    }

    // Both ends have the same conversation number, or they would refuse each other's datagrams. On
    // the wire its lowest byte comes first: 44 33 22 11.
    std::unique_ptr<ikcpcb, void (*)(ikcpcb*)> kcp{ikcp_create(0x11223344, this), ikcp_release};
    std::vector<std::string> sent;
};

// Loses, doubles, delays and so reorders datagrams.
class BadLine {
public:
    BadLine(std::mt19937& random, unsigned lossPercent) : random_(random), loss_(lossPercent) {}

    // Takes all that `from` has put out. One sent at step 100 arrives between 120 and 159, or not
    // at all, and one in 20 of the survivors comes twice, each copy with its own delay. Sorted by
    // arrival, a later datagram can so overtake an earlier one.
    void carry(End& from, End& to, uint32_t step) {
        for (std::string& datagram : std::exchange(from.sent, {}))
            for (unsigned copies = random_() % 100 < loss_ ? 0 : 1 + (random_() % 20 == 0); copies > 0; copies--)
                onTheWay_.emplace(step + 20 + random_() % 40, datagram);
        while (!onTheWay_.empty() && onTheWay_.begin()->first <= step) {
            CHECK(to.input(onTheWay_.begin()->second) == 0);
            onTheWay_.erase(onTheWay_.begin());
        }
    }

private:
    // The test's own generator, shared by both lines: a case is repeatable as a whole, and the
    // generator must outlive the line.
    std::mt19937& random_;
    unsigned loss_;
    std::multimap<uint32_t, std::string> onTheWay_;
};

}  // namespace

TEST_CASE("kcp: the bytes that other peers expect") {
    End client, server;
    CHECK(client.send("hello") == 0);
    auto sent = client.flush(1000);
    REQUIRE(sent.size() == 1);
    // The head has 24 bytes, lowest byte first: the conversation, 51 for data, fragment 0, the
    // free window 0004 (1,024), the time E8030000 (1,000), the number 0, the next number awaited
    // 0, and the length 5.
    CHECK(hex(sent[0]) == "4433221151000004E8030000000000000000000005000000"
                          "68656C6C6F");

    server.input(sent);
    CHECK(server.read() == "hello");
    sent = server.flush(5000);
    REQUIRE(sent.size() == 1);
    // 52 acknowledges. It returns the sender's time, 1,000, and not the server's 5,000, so that
    // the client can measure the way there and back. The next number awaited is now 1.
    CHECK(hex(sent[0]) == "4433221152000004E8030000000000000100000000000000");

    End fresh;
    CHECK(fresh.send(std::string(3000, 'x')) == 0);
    std::vector<std::pair<size_t, int>> sizesAndFragments;
    // 3,000 bytes are cut into 1,376, 1,376 and 248, each with a head of 24. Byte 5 counts the
    // fragments still to come, so the reader knows at 0 that the message is whole.
    for (const std::string& datagram : fresh.flush(0)) sizesAndFragments.emplace_back(datagram.size(), datagram[5]);
    CHECK(sizesAndFragments == std::vector<std::pair<size_t, int>>{{1400, 2}, {1400, 1}, {272, 0}});
}

TEST_CASE("kcp: the longest message") {
    End client, server;
    // 127 fragments of 1,376 bytes. One byte more would need a 128th and is refused. The window of
    // 1,024 lets the longest go out in one flush.
    const std::string longest(174'752, 'x');
    CHECK(client.send(longest + 'x') == -2);
    CHECK(client.send(longest) == 0);
    server.input(client.flush(0));
    CHECK(server.read() == longest);
}

TEST_CASE("kcp: a lost datagram is sent again after 200 ms, on a fast line after 30") {
    End client, server;
    client.send("lost");
    // The first datagram is thrown away here.
    client.flush(0);
    CHECK(client.flush(199).empty());
    server.input(client.flush(200));
    // The acknowledgement of the datagram sent at 200 comes at 200. This measured round trip of 0
    // ms brings the wait down from 200 to 30.
    client.input(server.flush(200));
    CHECK(server.read() == "lost");

    client.send("lost again");
    CHECK(client.flush(1000).size() == 1);
    CHECK(client.flush(1029).empty());
    CHECK(client.flush(1030).size() == 1);
}

TEST_CASE("kcp: two later arrivals show a loss before the time is up") {
    End client, server;
    // With 1,300 bytes each, no two fit into one datagram, so exactly one of the three can be
    // lost.
    for (int i = 0; i < 3; i++) client.send(std::string(1300, char('a' + i)));
    auto sent = client.flush(0);
    REQUIRE(sent.size() == 3);
    server.input({sent[1], sent[2]});
    client.input(server.flush(5));
    // Only 5 ms have passed, far from the 200 of the timer: the two acknowledged successors alone
    // cause the resend, and only the missing one goes out.
    CHECK(client.flush(5).size() == 1);
}

TEST_CASE("kcp: everything arrives once and in order over a bad line") {
    struct Case {
        unsigned loss;
        bool gameSettings, stream;
    };
    // The fourth case runs with slow settings and small windows instead of the game's, the last
    // one with messages joined to a stream.
    for (const Case& c : {Case{0, true, false}, {10, true, false}, {40, true, false}, {10, false, false}, {10, true, true}}) {
        INFO("loss ", c.loss, ", the game's settings: ", c.gameSettings, ", stream: ", c.stream);
        std::mt19937 random(c.loss);
        End ends[2];
        for (End& end : ends) {
            end.kcp->stream = c.stream;
            if (c.gameSettings) continue;
            ikcp_nodelay(end.kcp.get(), 0, 20, 0, 0);
            ikcp_wndsize(end.kcp.get(), 32, 128);
        }
        BadLine lines[2] = {{random, c.loss}, {random, c.loss}};
        std::string sent[2], received[2];
        std::vector<size_t> lengths[2], receivedLengths[2];
        // The clock passes its end on the way.
        for (uint32_t step = 0; step < 120'000 && (step < 2000 || received[0] != sent[1] || received[1] != sent[0]); step += 10) {
            for (int i = 0; i < 2; i++) {
                if (step < 2000) {
                    // Every 500 ms a message of up to 20,000 bytes, which needs several fragments;
                    // in between up to 300.
                    const std::string message = randomText(random, 1 + random() % (step % 500 ? 300 : 20'000));
                    REQUIRE(ends[i].send(message) == 0);
                    sent[i] += message;
                    lengths[i].push_back(message.size());
                }
                // The unsigned subtraction starts the clock 1,000 ms before its end. It passes to
                // 0 at step 1000, while messages are still being sent.
                ikcp_update(ends[i].kcp.get(), step - 1000);
                // The line goes by `step`, which doesn't wrap, since it sorts its datagrams by
                // time of arrival.
                lines[i].carry(ends[i], ends[1 - i], step);
                while (auto message = ends[i].read()) {
                    received[i] += *message;
                    receivedLengths[i].push_back(message->size());
                }
            }
        }
        for (int i = 0; i < 2; i++) {
            CHECK(received[i] == sent[1 - i]);
            // A stream doesn't keep the borders between messages, so only its bytes can be
            // compared.
            if (!c.stream) CHECK(receivedLengths[i] == lengths[1 - i]);
        }
    }
}

TEST_CASE("kcp: a reader that pauses stops the sender, and a lost word of its return doesn't matter") {
    End client, server;
    // 1,376 bytes and the head fill one datagram, so 3,000 messages are 3,000 segments, far more
    // than the windows hold.
    for (int i = 0; i < 3000; i++) client.send(std::string(1376, char(i)));
    uint32_t now = 0;
    for (; now < 3000; now += 10) {
        server.input(client.flush(now));
        client.input(server.flush(now));
    }
    // Nobody reads, so at most one window of ordered and one of early segments may pile up, 1,024
    // each.
    CHECK(server.kcp->ready.size() + server.kcp->early.size() <= 2048);
    int read = 0;
    while (server.read()) read++;
    // This flush would have told the client that there is room again. As it is lost, the client
    // has to ask by itself, which the 30 s of the loop leave time for.
    server.flush(now);  // lost
    for (; now < 30'000 && read < 3000; now += 10) {
        server.input(client.flush(now));
        while (server.read()) read++;
        client.input(server.flush(now));
    }
    CHECK(read == 3000);
}

TEST_CASE("kcp: any bytes may come in") {
    std::mt19937 random(7);
    End client, server;
    uint32_t now = 0;
    // Begins with one datagram, so that picking from `seen` works before any traffic.
    std::vector<std::string> seen{std::string(24, 0)};
    for (int round = 0; round < 100'000; round++) {
        // The cap keeps the queue from growing without end while forged windows hold the client
        // back.
        if (round % 8 == 0 && client.kcp->waiting.size() < 100) client.send(randomText(random, random() % 3000));
        for (End* end : {&client, &server}) {
            for (std::string& datagram : end->flush(now)) {
                (end == &client ? server : client).input(datagram);
                // Keeps up to 200 real datagrams as patterns; later ones replace a random one, so
                // the patterns follow the conversation.
                if (seen.size() < 200) seen.push_back(std::move(datagram));
                else seen[random() % 200] = std::move(datagram);
            }
        }
        std::string datagram = random() % 4 ? seen[random() % seen.size()] : randomText(random, random() % 2048);
        // Up to three bytes change within the first 48, the room of two heads, where a change does
        // more than in the text.
        for (int changes = random() % 4; changes > 0 && !datagram.empty(); changes--)
            datagram[random() % std::min<size_t>(datagram.size(), 48)] = char(random() % 3 ? random() : 255);
        // Mostly restores the conversation number, as datagrams with a wrong one are turned away
        // before the rest is looked at.
        if (datagram.size() >= 4 && random() % 8) datagram.replace(0, 4, "\x44\x33\x22\x11");
        if (random() % 4 == 0) datagram.resize(random() % (datagram.size() + 1));
        (random() % 2 ? client : server).input(datagram);
        // The server reads seldom and the client not at all, so the queues come to their limits.
        if (random() % 16 == 0) server.read();
        now += random() % 20;
        for (End* end : {&client, &server}) {
            // Whatever the datagrams claimed, no queue may outgrow the window.
            REQUIRE(end->kcp->ready.size() <= 1024);
            REQUIRE(end->kcp->early.size() <= 1024);
            REQUIRE(end->kcp->flying.size() <= 1024);
            REQUIRE(end->kcp->acknowledgements.size() <= 1024);
        }
    }
}

namespace {

// A server that answers each message with itself, and a client beside it.
struct Loopback {
    // Declared before the client, so the client goes first when a `Loopback` ends.
    std::unique_ptr<UDPListener> server;
    std::unique_ptr<UDPSession> client;
    std::vector<UDPListener::Id> closed;
    // 256 ms before the 32-bit clock starts again at 0, so tests that run a little longer cross
    // that point.
    uint32_t now = 0xFFFFFF00;

    // Port 0 takes a free one, and `dial` asks the server for it. The handlers hold `this`, so a
    // `Loopback` must stay where it was made.
    explicit Loopback(const char* address = "127.0.0.1") : server(UDPListener::Listen(address, 0)) {
        REQUIRE(server);
        server->onMessage = [this](UDPListener::Id id, std::span<const uint8_t> message) { server->Write(id, message); };
        server->onClosed = [this](UDPListener::Id id) { closed.push_back(id); };
        client = dial();
    }
    std::unique_ptr<UDPSession> dial(const char* address = "127.0.0.1") {
        auto session = UDPSession::Dial(address, server->port());
        REQUIRE(session);
        ikcp_nodelay(session->kcp(), 1, 30, 2, 1);
        ikcp_wndsize(session->kcp(), 1024, 1024);
        return session;
    }
    // What comes back until there are `length` bytes, or 10 s have passed.
    std::string receive(UDPSession& session, size_t length) {
        std::string received;
        std::vector<uint8_t> message;
        // A round is one millisecond of the protocol's clock, whatever it takes in real time.
        for (int i = 0; i < 10'000 && received.size() < length; i++, now++) {
            // Updated before and after the server, so that a question and its answer can fit into
            // the same round. Only the given session is updated; others rest meanwhile.
            session.Update(now);
            server->Update(now);
            session.Update(now);
            while (session.Read(message) > 0) received.append(message.begin(), message.end());
        }
        return received;
    }
};

}  // namespace

TEST_CASE("udp session: a server tells its clients apart and returns what each of them sent") {
    Loopback line;
    auto other = line.dial();
    std::mt19937 random(1);
    const std::string a = randomText(random, 150'000), b = randomText(random, 1000);
    // Still below the longest message of 174,752 bytes, so it can travel whole.
    CHECK(line.client->Write(bytesOf(a).data(), int(a.size())) == int(a.size()));
    CHECK(other->Write(bytesOf(b).data(), int(b.size())) == int(b.size()));
    CHECK(line.receive(*line.client, a.size()) == a);
    CHECK(line.receive(*other, b.size()) == b);
}

TEST_CASE("udp session: messages longer than the reader's buffer come as a stream") {
    Loopback line;
    std::mt19937 random(2);
    const std::string sent = randomText(random, 150'000);
    line.client->Write(bytesOf(sent).data(), int(sent.size()));
    std::string received;
    // Each read takes at most 1,000 of the 150,000 bytes; the rest of the message must wait for
    // the next read instead of being dropped.
    uint8_t buffer[1000];
    for (int i = 0; i < 10'000 && received.size() < sent.size(); i++, line.now++) {
        line.client->Update(line.now);
        line.server->Update(line.now);
        while (int count = line.client->Read(buffer, sizeof buffer)) received.append(buffer, buffer + count);
    }
    CHECK(received == sent);
}

TEST_CASE("udp session: an empty message doesn't hide the next one") {
    End peer;
    const int socket = ::socket(AF_INET, SOCK_DGRAM, 0);
    sockaddr_in address{AF_INET, 0, {htonl(INADDR_LOOPBACK)}, {}};
    socklen_t size = sizeof address;
    REQUIRE(bind(socket, reinterpret_cast<sockaddr*>(&address), size) == 0);
    getsockname(socket, reinterpret_cast<sockaddr*>(&address), &size);
    auto session = UDPSession::Dial("127.0.0.1", ntohs(address.sin_port));
    REQUIRE(session);
    // The session chose its own conversation number; the hand-made peer must be taken for its
    // partner.
    session->kcp()->conv = peer.kcp->conv;
    session->Write(bytesOf("x").data(), 1);
    session->Update(0);
    char byte;
    // The text doesn't matter: this tells the address to which the forged datagram has to go.
    recvfrom(socket, &byte, 1, 0, reinterpret_cast<sockaddr*>(&address), &size);

    peer.send("first");
    peer.send("second");
    // Both messages share this datagram: 24 + 5 bytes and 24 + 6 bytes.
    std::string datagram = peer.flush(0).at(0);
    datagram.erase(24, 5);  // "first" loses its text
    // Byte 20 is the lowest of the length. With the text cut out and the length at 0, the first
    // segment is well formed but empty.
    datagram[20] = 0;
    sendto(socket, datagram.data(), datagram.size(), 0, reinterpret_cast<sockaddr*>(&address), size);
    session->Wait(1000);
    session->Update(1);
    std::vector<uint8_t> message;
    // Gives the 6 bytes of "second". Had the empty message been returned as 0, a reader would take
    // it for the end and stop.
    CHECK(session->Read(message) == 6);
    close(socket);
}

TEST_CASE("udp listener: sessions end by silence, by a new conversation from the same address, or when the client doesn't read") {
    Loopback line;
    const auto say = [&](const std::string& text) {
        line.client->Write(bytesOf(text).data(), int(text.size()));
        return line.receive(*line.client, text.size());
    };
    CHECK(say("one") == "one");
    ikcpcb* kcp = line.client->kcp();
    const uint32_t conv = kcp->conv + 1;
    // The same socket, as when a program starts again and gets its old port.
    ikcpcb fresh{conv, kcp->user};
    fresh.output = kcp->output;
    *kcp = fresh;
    CHECK(say("two") == "two");
    CHECK(line.closed == std::vector<UDPListener::Id>{1});

    // Brings the server up to the present before the silence is measured: 59 s are borne, 61 s are
    // not.
    line.server->Update(line.now);
    line.now += 59'000;
    line.server->Update(line.now);
    CHECK(line.closed.size() == 1);
    line.now += 2'000;
    line.server->Update(line.now);
    CHECK(line.closed == std::vector<UDPListener::Id>{1, 2});
    CHECK_FALSE(line.server->Write(2, bytesOf("gone")));

    const auto idle = line.dial();
    idle->Write(bytesOf("x").data(), 1);
    CHECK(line.receive(*idle, 1) == "x");
    // 3 MiB, and `idle` is not updated any more, so nothing is acknowledged. One such answer may
    // wait; the second, with 6 MiB in all, ends session 3.
    const std::string answer(3 << 20, 'a');
    for (int written : {1, 2}) {
        line.server->Write(3, bytesOf(answer));
        line.server->Update(++line.now);
        CHECK(line.closed.size() == (written == 1 ? 2 : 3));
    }
}

TEST_CASE("udp listener: strangers have few places, and put out no client") {
    Loopback line;
    line.client->Write(bytesOf("x").data(), 1);
    CHECK(line.receive(*line.client, 1) == "x");
    // Without this the first client would be the oldest stranger, and the first to go.
    line.server->setStanding(1, PeerPlace::kClient);
    std::vector<std::unique_ptr<UDPSession>> strangers;
    for (int i = 0; i < 300; ++i) {
        strangers.push_back(line.dial());
        strangers.back()->Write(bytesOf("x").data(), 1);
        strangers.back()->Update(++line.now);
        line.server->Update(line.now);
    }
    // 249 of the 300 remain. The first to be closed is 2, the oldest of the strangers, and not the
    // client with number 1.
    CHECK(line.closed.size() == 51);
    CHECK(line.closed[0] == 2);
}

TEST_CASE("udp listener: whoever is reached at many addresses answers from the one that was dialled") {
    Loopback line("0.0.0.0");
    const auto guest = line.dial("127.0.0.2");
    guest->Write(bytesOf("hello").data(), 5);
    CHECK(line.receive(*guest, 5) == "hello");
}

TEST_CASE("udp session: a client learns at once that the server has started anew") {
    Loopback line;
    line.client->Write(bytesOf("one").data(), 3);
    CHECK(line.receive(*line.client, 3) == "one");
    CHECK_FALSE(line.client->isForgotten());
    const int port = line.server->port();
    // The old listener has to give up the port before a new one can take it.
    line.server = nullptr;
    line.server = UDPListener::Listen("127.0.0.1", port);
    REQUIRE(line.server);
    line.client->Write(bytesOf("two").data(), 3);
    // The new server knows nothing of the conversation, whose numbers are already past the first.
    // The client must hear of it within a second of the protocol's time.
    for (int i = 0; i < 1000 && !line.client->isForgotten(); ++i, ++line.now) {
        line.client->Update(line.now);
        line.server->Update(line.now);
    }
    CHECK(line.client->isForgotten());

    // One whose opening datagram comes too late is no such client.
    Loopback fresh;
    auto late = fresh.dial();
    late->Write(bytesOf("abc").data(), 3);
    // Claims to have sent the datagram but drops it, so the server first hears of this client
    // through "def", the second message.
    late->kcp()->output = [](const char*, int length, ikcpcb*, void*) { return length; };
    late->Update(fresh.now);
    // The function finds its session through the user pointer, so the one from another session
    // serves as well.
    late->kcp()->output = line.client->kcp()->output;
    late->Write(bytesOf("def").data(), 3);
    // The resend brings "abc" after all, and the order is right. A missing beginning alone must
    // not be taken for a forgotten conversation.
    CHECK(fresh.receive(*late, 6) == "abcdef");
    CHECK_FALSE(late->isForgotten());
}

TEST_CASE("udp session: another thread can end the wait") {
    Loopback line;
    Waker waker;
    // The wake may come before the wait has begun or in its midst; in both cases the wait must end
    // early.
    std::thread other([&] { waker.wake(); });
    const int64_t start = iclock64();
    line.client->Wait(10'000, &waker);
    CHECK(iclock64() - start < 5'000);
    other.join();
    line.client->Wait(0, &waker);
}

TEST_CASE("reed-solomon: any shards, as many as there were with data, bring back the rest") {
    std::mt19937 random(3);
    // 200 and 55 make 255 shards, the most that are allowed: the same with 56 is refused below.
    for (auto [data, parity] : {std::pair{2, 1}, {10, 3}, {3, 10}, {200, 55}}) {
        INFO(data, " data shards, ", parity, " with parity");
        ReedSolomon coder = ReedSolomon::New(data, parity);
        std::vector<Shard> shards(data + parity);
        // The shards with data come first. Those for parity are filled as well, but only to give
        // them their size, since `Encode` writes over them.
        for (Shard& shard : shards) {
            shard = std::make_shared<std::vector<uint8_t>>(50);
            for (uint8_t& byte : *shard) byte = uint8_t(random());
        }
        coder.Encode(shards);
        for (int round = 0; round < 5; round++) {
            // Copies the pointers and not the bytes. The gaps are made in this list only, so
            // `shards` still holds what must come back.
            std::vector<Shard> left = shards;
            std::vector<int> order(shards.size());
            for (size_t i = 0; i < order.size(); i++) order[i] = int(i);
            std::shuffle(order.begin(), order.end(), random);
            // As many as there is parity, the most that can be made good, drawn from both kinds.
            for (int i = 0; i < parity; i++) left[order[i]] = nullptr;
            coder.Reconstruct(left);
            for (size_t i = 0; i < shards.size(); i++) REQUIRE(*left[i] == *shards[i]);
        }
        std::vector<Shard> tooFew(data + parity);
        // One data shard is missing and no parity is given, so there is one too few.
        for (int i = 1; i < data; i++) tooFew[i] = shards[i];
        CHECK_THROWS(coder.Reconstruct(tooFew));
    }
    for (auto [data, parity] : {std::pair{0, 3}, {3, 0}, {200, 56}}) CHECK_THROWS(ReedSolomon::New(data, parity));
    CHECK(galDivide(0, 5) == 0);
    CHECK_THROWS(galDivide(5, 0));
    CHECK(galExp(0, 0) == 1);
}

TEST_CASE("fec: parity replaces lost datagrams without a resend, and broken groups are survived") {
    // Two sessions with a relay between them, which loses one datagram of each three.
    int relay[2];
    sockaddr_in addresses[2];
    std::unique_ptr<UDPSession> ends[2];
    for (int i = 0; i < 2; i++) {
        // Doesn't block, so `take` can return an empty text when nothing is waiting.
        relay[i] = socket(AF_INET, SOCK_DGRAM | SOCK_NONBLOCK, 0);
        addresses[i] = {AF_INET, 0, {htonl(INADDR_LOOPBACK)}, {}};
        socklen_t size = sizeof addresses[i];
        REQUIRE(bind(relay[i], reinterpret_cast<sockaddr*>(&addresses[i]), size) == 0);
        getsockname(relay[i], reinterpret_cast<sockaddr*>(&addresses[i]), &size);
        // Each two datagrams with data are followed by one with parity.
        ends[i] = UDPSession::DialWithOptions("127.0.0.1", ntohs(addresses[i].sin_port), 2, 1);
        REQUIRE(ends[i]);
        // The 0 switches off the resend after skipped datagrams, and the clock stays at 0
        // throughout, so no timer runs out. What was lost can only come back through parity.
        ikcp_nodelay(ends[i]->kcp(), 1, 30, 0, 1);
        ends[i]->kcp()->conv = 1;
    }
    // Both tell the relay where they are; nothing else of this arrives.
    std::vector<std::string> passed;
    const auto take = [&](int i) {
        char bytes[2048];
        socklen_t size = sizeof addresses[i];
        // Overwrites the relay's own address with that of the sender, and this is where `give`
        // sends to afterwards. So `take` must have received something on a side before `give` can
        // use it.
        const ssize_t got = recvfrom(relay[i], bytes, sizeof bytes, 0, reinterpret_cast<sockaddr*>(&addresses[i]), &size);
        return got < 0 ? std::string() : std::string(bytes, got);
    };
    const auto give = [&](int i, const std::string& datagram) {
        sendto(relay[i], datagram.data(), datagram.size(), 0, reinterpret_cast<sockaddr*>(&addresses[i]), sizeof addresses[i]);
    };
    ikcp_send(ends[1]->kcp(), "x", 1);
    ends[1]->Update(0);
    take(1);

    std::string sent, received;
    for (int i = 0; i < 20; i++) {
        // Two messages of 1,000 bytes or more don't fit into one datagram, so 20 of them make 20
        // datagrams with data and 10 with parity. The differing lengths show whether a restored
        // one gets its own length back.
        const std::string message(1000 + i, char('a' + i));
        sent += message;
        ends[0]->Write(bytesOf(message).data(), int(message.size()));
    }
    ends[0]->Update(0);
    std::mt19937 random(4);
    for (int i = 0;; i++) {
        const std::string datagram = take(0);
        if (datagram.empty()) break;
        // The first byte counts the datagrams, and byte 4 tells data, F1, from parity, F2.
        CHECK(uint8_t(datagram[0]) == i);
        CHECK(uint8_t(datagram[4]) == (i % 3 == 2 ? 0xF2 : 0xF1));
        passed.push_back(datagram);
        // The lost one moves through the groups: 0 in the first, 4 in the second, 8 in the third,
        // which is parity, and then the same again. The others are given twice, as copies must do
        // no harm.
        if (i % 3 != i / 3 % 3) {
            give(1, datagram);
            give(1, datagram);
        }
    }
    CHECK(passed.size() == 30);
    ends[1]->Update(0);
    std::vector<uint8_t> message;
    while (ends[1]->Read(message) > 0) received.append(message.begin(), message.end());
    CHECK(received == sent);

    for (int i = 0; i < 3000; i++) {
        std::string datagram = passed[random() % passed.size()];
        // The change falls into the first 8 bytes, where the number and the kind stand. Half of
        // the datagrams are also cut to 11 bytes or fewer.
        datagram[random() % 8] = char(random());
        datagram.resize(random() % 2 ? random() % 12 : datagram.size());
        give(1, datagram);
        // Empties the socket now and then, or most of the datagrams would be dropped before the
        // session saw them.
        if (i % 50 == 0) ends[1]->Update(0);
    }
    for (int socket : relay) close(socket);
}

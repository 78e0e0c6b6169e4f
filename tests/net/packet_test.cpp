#include "tests/test.h"

#include "Ext/net/Packet.h"

#include <random>
#include <zlib.h>

using namespace SNCHelper;
using Bytes = std::vector<uint8_t>;

namespace {

Bytes noise(size_t length) {
    std::mt19937 random{unsigned(length)};
    Bytes bytes(length);
    for (uint8_t& byte : bytes) byte = uint8_t(random());
    return bytes;
}

struct Collector {
    PacketReader reader;
    std::vector<Bytes> bodies;
    Collector() {
        reader.onBody = [this](Bytes body) { bodies.push_back(std::move(body)); };
    }
};

Bytes joined(const std::vector<Bytes>& parts) {
    Bytes all;
    for (const Bytes& part : parts) all.insert(all.end(), part.begin(), part.end());
    return all;
}

// A packet that claims to be compressed.
Bytes compressedPacket(const Bytes& packed) {
    Bytes packet{0xA8, uint8_t(packed.size() >> 24), uint8_t(packed.size() >> 16), uint8_t(packed.size() >> 8), uint8_t(packed.size())};
    return joined({packet, packed});
}

}  // namespace

TEST_CASE("packet: header and length by the size of the body") {
    struct Case {
        Bytes body;
        uint8_t header;
        int lengthBytes;
    };
    const Case cases[] = {
        {Bytes(), 0x80, 2},
        {Bytes(1024), 0x80, 2},
        {Bytes(1025), 0xA0, 2},
        {Bytes(65'535), 0xA0, 2},
        {noise(65'530), 0xA8, 4},  // grows past 65,535 when compressed
        {Bytes(65'536), 0xA8, 4},
        {noise(300'000), 0xA8, 4},
    };
    for (const Case& c : cases) {
        INFO(c.body.size(), " bytes");
        const Bytes packet = writePacket(c.body);
        CHECK(packet[0] == c.header);
        size_t length = 0;
        for (int i = 1; i <= c.lengthBytes; i++) length = length << 8 | packet[i];
        CHECK(length == packet.size() - 1 - c.lengthBytes);
        Collector collector;
        CHECK(collector.reader.read(packet));
        REQUIRE(collector.bodies.size() == 1);
        CHECK(collector.bodies[0] == c.body);
    }
}

TEST_CASE("packet: a stream cut anywhere gives the same bodies") {
    const std::vector<Bytes> bodies{noise(57), Bytes(), Bytes(5000, 'x'), noise(1500), noise(1)};
    Bytes stream{0x88, 0, 0, 0, 2, 'h', 'i'};  // a long length for a short body
    for (const Bytes& body : bodies) stream = joined({stream, writePacket(body)});
    std::vector<Bytes> expected{{'h', 'i'}};
    expected.insert(expected.end(), bodies.begin(), bodies.end());

    const std::span<const uint8_t> all = stream;
    for (size_t cut = 0; cut <= all.size(); cut++) {
        Collector collector;
        CHECK(collector.reader.read(all.first(cut)));
        CHECK(collector.reader.read(all.subspan(cut)));
        REQUIRE(collector.bodies == expected);
    }
    Collector collector;
    for (size_t i = 0; i < all.size(); i++) REQUIRE(collector.reader.read(all.subspan(i, 1)));
    CHECK(collector.bodies == expected);
}

TEST_CASE("packet: a broken one is left out, and the next one in the same chunk arrives") {
    Bytes good(3000, 'x');
    uLongf size = compressBound(good.size());
    Bytes packed(size);
    compress(packed.data(), &size, good.data(), good.size());
    packed.resize(size);
    Bytes cutOff(packed.begin(), packed.end() - 5), changed = packed;
    changed[size / 2] ^= 0x55;
    // 65 MiB of zeros in a few kB.
    Bytes zeros(65 << 20);
    size = compressBound(zeros.size());
    Bytes bomb(size);
    compress(bomb.data(), &size, zeros.data(), zeros.size());
    bomb.resize(size);

    for (const Bytes& broken : {Bytes(), noise(100), cutOff, changed, bomb}) {
        INFO(broken.size(), " bytes");
        Collector collector;
        CHECK(collector.reader.read(joined({compressedPacket(broken), writePacket(good)})));
        CHECK(collector.bodies == std::vector<Bytes>{good});
    }

    int calls = 0;
    PacketReader reader;
    reader.onBody = [&](Bytes) {
        if (++calls == 1) throw std::out_of_range("past the end");
    };
    CHECK(reader.read(joined({writePacket(good), writePacket(good)})));
    CHECK(calls == 2);
}

TEST_CASE("packet: a reader that expects little takes no more, packed or not") {
    Collector collector;
    collector.reader.longest = 2000;
    const Bytes fits(2000, 7), tooLong(2001, 7);
    CHECK(collector.reader.read(joined({writePacket(tooLong), writePacket(fits)})));
    CHECK(collector.bodies == std::vector<Bytes>{fits});
    CHECK_FALSE(collector.reader.read(writePacket(noise(2100))));
}

TEST_CASE("packet: a length that no packet may have ends the stream") {
    Collector collector;
    CHECK_FALSE(collector.reader.read(Bytes{0x88, 0x04, 0, 0, 1}));
    CHECK_FALSE(Collector().reader.read(Bytes{0x88, 0xFF, 0xFF, 0xFF, 0xFF}));
    CHECK(Collector().reader.read(Bytes{0x88, 0x04, 0, 0, 0}));
}

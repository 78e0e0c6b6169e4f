// The init message of a grown city, 1 MB: bytes to a tree of values and back, beside good libraries that do the same data in their own
// format. Decoding includes freeing the tree.
#include "Classes/Ext/net/Packet.h"
#include "Classes/Ext/net/binaryObject.h"
#include "engine/base/clock.h"
#include "engine/host/json.h"
#include "tests/wireData.h"
#include <algorithm>
#include <cstdio>
#include <google/protobuf/struct.pb.h>
#include <google/protobuf/util/json_util.h>
#include <malloc.h>
#include <rapidjson/document.h>
#include <rapidjson/writer.h>

// Median milliseconds.
template <class Work> static double measure(Work work) {
    std::vector<double> times;
    for (int i = 0; i < 41; ++i) {
        const double start = gameClock::processorTime();
        work();
        times.push_back((gameClock::processorTime() - start) * 1000);
    }
    std::sort(times.begin(), times.end());
    return times[times.size() / 2];
}

int main() {
    // Else what ran before decides who has to ask the system for memory again in each round, which can take longer than the work.
    mallopt(M_TRIM_THRESHOLD, 256 << 20);
    mallopt(M_MMAP_THRESHOLD, 32 << 20);
    // As the server writes it, the section of a city over and over until it is a megabyte.
    std::stringstream file;
    file << std::ifstream(SOURCE_DIR "/tests/files/init.json").rdbuf();
    const std::string section = file.str();
    std::string json = "{";
    for (int i = 0; json.size() < 1'000'000; ++i) json += (i ? "," : "") + ("\"section" + std::to_string(i)) + "\":" + section;
    json += "}";
    const CCSafeObject<Dictionary> tree = wireData(json);
    AutoreleasePool::current().drain();
    const std::vector<uint8_t> bytes = writeObject(*tree);

    rapidjson::Document document;
    document.Parse(json.c_str());
    google::protobuf::Struct message;
    if (!google::protobuf::util::JsonStringToMessage(json, &message).ok()) return 1;
    const std::string protobuf = message.SerializeAsString();

    const double decode = measure([&] { readObject(bytes); }), encode = measure([&] { writeObject(*tree); });
    const double jsonDecode = measure([&] {
        rapidjson::Document fresh;
        fresh.Parse(json.data(), json.size());
    });
    const double jsonEncode = measure([&] {
        rapidjson::StringBuffer buffer;
        rapidjson::Writer<rapidjson::StringBuffer> writer(buffer);
        document.Accept(writer);
    });
    const double structDecode = measure([&] {
        google::protobuf::Struct fresh;
        fresh.ParseFromString(protobuf);
    });
    const double structEncode = measure([&] { message.SerializeAsString(); });

    printf("decode  %5.1f ms  %.2f of RapidJSON, %.2f of a protobuf Struct\n", decode, decode / jsonDecode, decode / structDecode);
    printf("encode  %5.1f ms  %.2f of RapidJSON, %.2f of a protobuf Struct\n", encode, encode / jsonEncode, encode / structEncode);
    const std::vector<uint8_t> packet = SNCHelper::writePacket(bytes);
    const double pack = measure([&] { SNCHelper::writePacket(bytes); });
    const double unpack = measure([&] {
        SNCHelper::PacketReader reader;
        if (!reader.read(packet)) std::abort();
    });
    printf("packet  %5.1f ms to write, %.1f ms to read, %zu of %zu kB\n", pack, unpack, packet.size() / 1000, bytes.size() / 1000);
}

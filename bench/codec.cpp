// The init message of a grown city, 1 MB: bytes to a tree of values and back, beside good libraries that do the same data in their own
// format. Decoding includes freeing the tree.
//
//   bench_codec [FILE]      another message, as JSON
#include "Classes/Ext/net/Packet.h"
#include "Classes/Ext/net/binaryObject.h"
#include "measure.h"
#include <cstdio>
#include <fstream>
#include <google/protobuf/struct.pb.h>
#include <google/protobuf/util/json_util.h>
#include <malloc.h>
#include <rapidjson/document.h>
#include <rapidjson/writer.h>
#include <sstream>

// Builds one message as JSON, as a tree of values and as a protobuf Struct, and times how fast
// each is read and written. typed turns the parsed JSON into the tree, writeObject makes the bytes
// from it, and these feed both the decoding and the packet figures. The first decodings run before
// the allocator is set up for the repeated ones.
static std::string readFile(const char* path) {
    std::stringstream text;
    text << std::ifstream(path).rdbuf();
    return text.str();
}

// Repeats the sample under section0, section1 and so on until the text has a million bytes, so it
// ends up to one section longer. An unreadable sample still ends the loop, as the keys alone add
// length, but the text is then no JSON.
static std::string grownCity() {
    const std::string section = readFile(SOURCE_DIR "/tests/files/init.json");
    std::string json = "{";
    for (int i = 0; json.size() < 1'000'000; ++i) json += (i ? "," : "") + ("\"section" + std::to_string(i)) + "\":" + section;
    return json + "}";
}

// With the types that a server gives its numbers.
static Ref* typed(const rapidjson::Value& value) {
    if (value.IsObject()) {
        Dictionary* dictionary = Dictionary::create();
        dictionary->reserve(value.MemberCount());
        for (auto& member : value.GetObject()) dictionary->setObject(typed(member.value), member.name.GetString());
        return dictionary;
    }
    if (value.IsArray()) {
        Array* array = Array::create();
        for (auto& element : value.GetArray()) array->addObject(typed(element));
        return array;
    }
    if (value.IsString()) return String::create(value.GetString());
    if (value.IsBool()) return Bool::create(value.GetBool());
    // The narrowest type is asked for first, since IsInt64 and IsNumber hold for small integers
    // too: 5 becomes an Integer, 3000000000 a CCLongLong and 0.5 a Double.
    if (value.IsInt()) return Integer::create(value.GetInt());
    if (value.IsInt64()) return CCLongLong::create(value.GetInt64());
    if (value.IsNumber()) return Double::create(value.GetDouble());
    return CCEmptyObj::create();
}

int main(int count, char** arguments) {
    const std::string json = count > 1 ? readFile(arguments[1]) : grownCity();
    rapidjson::Document document;
    const double jsonFirst = millisecondsOf([&] { document.Parse(json.data(), json.size()); });
    // A failed parse leaves the document null, so bad input ends here too.
    if (!document.IsObject()) return 1;
    const CCSafeObject<Dictionary> tree = static_cast<Dictionary*>(typed(document));
    // The tree outlives this because its safe object holds it; other temporaries in the pool go
    // before the first decoding.
    AutoreleasePool::current().drain();
    const std::vector<uint8_t> bytes = writeObject(*tree);
    const double first = millisecondsOf([&] { readObject(bytes); });

    // Else what ran before decides who has to ask the system for memory again in each round, which can take longer than the work.
    mallopt(M_TRIM_THRESHOLD, 256 << 20);
    // Blocks below 32 MB now come from the heap, which keeps up to 256 MB free at its top, so the
    // buffers of a 1 MB message are reused from round to round.
    mallopt(M_MMAP_THRESHOLD, 32 << 20);
    google::protobuf::Struct message;
    if (!google::protobuf::util::JsonStringToMessage(json, &message).ok()) return 1;
    const std::string protobuf = message.SerializeAsString();

    const auto [decode, jsonDecode] = compare([&] { readObject(bytes); }, [&] { rapidjson::Document().Parse(json.data(), json.size()); });
    const auto [encode, jsonEncode] = compare([&] { writeObject(*tree); },
                                              [&] {
                                                  // A new buffer each time, so its growth counts, as
                                                  // writeObject too returns a new vector.
                                                  rapidjson::StringBuffer buffer;
                                                  rapidjson::Writer<rapidjson::StringBuffer> writer(buffer);
                                                  document.Accept(writer);
                                              });
    const auto [structDecode, structEncode] =
        compare([&] { google::protobuf::Struct().ParseFromString(protobuf); }, [&] { message.SerializeAsString(); });
    const std::vector<uint8_t> packet = SNCHelper::writePacket(bytes);
    const auto [pack, unpack] = compare([&] { SNCHelper::writePacket(bytes); },
                                        [&] {
                                            // A packet that can't be read back ends the run before
                                            // a figure is printed.
                                            if (!SNCHelper::PacketReader().read(packet)) std::abort();
                                        });

    printf("decode  %5.2f ms  %.2f of RapidJSON, %.2f of a protobuf Struct\n", decode, decode / jsonDecode, decode / structDecode);
    printf("encode  %5.2f ms  %.2f of RapidJSON, %.2f of a protobuf Struct\n", encode, encode / jsonEncode, encode / structEncode);
    printf("first   %5.2f ms  %.2f of RapidJSON: decoding into memory that the process has never touched\n", first, first / jsonFirst);
    printf("packet  %5.2f ms to write, %.1f ms to read, %zu of %zu kB\n", pack, unpack, packet.size() / 1000, bytes.size() / 1000);
}

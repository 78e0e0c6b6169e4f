/*
 * Checks the binary form of values and messages in both directions: exact bytes, reading back,
 * broken input, enciphering, and what a server's message means to the client. Most cases put a
 * value under the key "k" of a one-entry object, compare its bytes as hex, read them again and
 * compare the result as the text that `shown` makes of it. The later cases turn to how values live
 * in memory: reading on a worker, rows with equal keys, and blocks that are given back. Those run
 * on a `Stage`, whose frames carry out work queued for the main thread.
 */
#include "Ext/net/Packet.h"
#include "Ext/net/messages.h"
#include "engine/base/convert.h"
#include "engine/host/threads.h"
#include "tests/logged.h"
#include "tests/stage.h"
#include "tests/test.h"
#include "tests/wireData.h"
#include <random>

using namespace SNCHelper;

namespace {
using Bytes = std::vector<uint8_t>;
std::string hex(const Bytes& bytes) { return toHex(bytes.data(), bytes.size()); }

Dictionary* with(Ref* value) {
    Dictionary* dictionary = Dictionary::create();
    dictionary->setObject(value, "k");
    return dictionary;
}
std::string encoded(Ref* value) { return hex(writeObject(*with(value))).substr(12); }  // without the object's head and the key
// Puts back the six bytes that `encoded` cuts off: type 12, the count 0001, the key's length 0001
// and 6B for "k".
CCSafeObject<Dictionary> decoded(const std::string& value) { return readObject(fromHex("12000100016B" + value)); }

// Texts as they are, lists in [], objects in {}, bytes in <>.
std::string shown(Ref* value) {
    // Numbers come out here too, as their text. A null pointer fails every cast and ends as "?",
    // which is how the message cases below recognise a missing content.
    if (auto* text = dynamic_cast<String*>(value)) return text->str();
    if (auto* bytes = dynamic_cast<CCByteArray*>(value)) return "<" + hex(bytes->bytes) + ">";
    if (dynamic_cast<CCEmptyObj*>(value)) return "null";
    std::string all;
    if (auto* list = dynamic_cast<Array*>(value)) {
        for (auto& element : *list) all += (all.empty() ? "" : " ") + shown(element);
        return "[" + all + "]";
    }
    if (auto* dictionary = dynamic_cast<Dictionary*>(value)) {
        for (auto& [key, entry] : *dictionary) all += (all.empty() ? "" : " ") + std::string(key.view()) + ":" + shown(entry);
        return "{" + all + "}";
    }
    return "?";
}
}

TEST_CASE("codec: each kind of value, there and back") {
    // The typed lists get elements of mixed kinds on purpose. In the list of integers the text
    // "-2" travels as FFFFFFFE, and in the list of texts the number 7 travels as 0001 37.
    auto* integers = CCIntegerArray::create();
    for (Ref* element : {(Ref*)Integer::create(7), (Ref*)String::create("-2")}) integers->addObject(element);
    auto* texts = CCStringArray::create();
    for (Ref* element : {(Ref*)Integer::create(7), (Ref*)String::create("x")}) texts->addObject(element);
    // The bytes begin with the type, and numbers have their highest byte first. `CCLong` and
    // `CCLongLong` share type 05 with 8 bytes, so 1 << 40 is 05 and then 0000010000000000.
    const struct {
        Ref* value;
        const char *bytes, *text;
    } cases[] = {
        {CCEmptyObj::create(), "00", "null"},
        {Bool::create(true), "0101", "1"},
        {CCByte::create(0xFF), "02FF", "255"},
        {CCShort::create(-1), "03FFFF", "-1"},
        {Integer::create(-2), "04FFFFFFFE", "-2"},
        {CCLong::create(-3), "05FFFFFFFFFFFFFFFD", "-3"},
        {CCLongLong::create(1LL << 40), "050000010000000000", "1099511627776"},
        {Float::create(1.5f), "063FC00000", "1.500000"},
        {Double::create(0), "070000000000000000", "0.000000"},
        {String::create("1.3.6"), "080005312E332E36", "1.3.6"},
        {CCByteArray::create({1, 2}), "0A000000020102", "<0102>"},
        {integers, "0C000200000007FFFFFFFE", "[7 -2]"},
        {texts,
         "1000020001370001"
         "78",
         "[7 x]"},
        {Array::create({String::create("a"), with(Integer::create(1))}),
         "110002080001611200010001"
         "6B0400000001",
         "[a {k:1}]"},
    };
    // The bytes are compared in their own right, as a mere round trip would also pass if writer
    // and reader were wrong in the same way.
    for (auto& row : cases) {
        INFO(row.bytes);
        CHECK(encoded(row.value) == row.bytes);
        const auto back = decoded(row.bytes);
        REQUIRE(back);
        CHECK(shown(back->objectForKey("k")) == row.text);
    }
    // These only arrive.
    for (auto [bytes, text] : {std::pair{"0102", "0"},
                               {"0900020100", "[1 0]"},
                               {"0B0001FFFF", "[-1]"},
                               {"0D0001000000000000000A", "[10]"},
                               {"0E00013FC00000", "[1.500000]"}})
        CHECK(shown(decoded(bytes)->objectForKey("k")) == text);
    // A text's length has 2 bytes, but servers read it as signed from 32,769 on.
    CHECK(encoded(String::create(std::string(32768, 'x'))).substr(0, 6) == "088000");
    // One character more changes the type from 08 to 0A, that of bytes, whose length takes 4
    // bytes: 00008001 is 32,769.
    CHECK(encoded(String::create(std::string(32769, 'x'))).substr(0, 10) == "0A00008001");
}

TEST_CASE("codec: entries that can't travel leave the rest readable") {
    Dictionary* dictionary = with(Integer::create(1));
    // An entry under a number instead of a text is left out. The count in the object's head must
    // leave it out as well, or the reader would look for a third entry after "l".
    dictionary->setObject(Integer::create(2), 5);
    dictionary->setObject(Integer::create(3), "l");
    CHECK(shown(readObject(writeObject(*dictionary))) == "{k:1 l:3}");
    Array* list = Array::create();
    // A list's count has 2 bytes and is signed, so 32,767 is the most that can be told. The
    // elements beyond are dropped, and the count agrees with what follows it.
    for (int i = 0; i < 40000; i++) list->addObject(CCByte::create(0));
    const auto back = readObject(writeObject(*with(list)));
    REQUIRE(back);
    CHECK(back->getArray("k")->count() == 32767);

    // One that holds itself comes to an end, and is told of once.
    Logged log(LogLevel::warn);
    Array* endless = Array::create();
    // It holds itself twice, so the work would double with each level: a limit on depth alone
    // would still leave an enormous number of visits.
    for (int i = 0; i < 2; ++i) endless->addObject(endless);
    writeObject(*with(endless));
    CHECK(log.take().size() == 1);
    // The list keeps itself alive by its own references; without this it would stay in memory
    // after the test.
    endless->removeAllObjects();
}

TEST_CASE("codec: broken and hostile bytes give nothing") {
    // In turn: nothing at all, half a count, a list where an object must stand, entries that are
    // announced but absent, and values cut off after their type. The last three announce a length
    // or count far beyond the bytes that follow, such as 7FFFFFFF with a single byte behind it.
    // Such a number must be held against what is left before memory is taken for it.
    for (const char* bytes : {"",
                              "1200",
                              "110000",
                              "12FFFF",
                              "12000100016B14",
                              "12000100016B13",
                              "12000100016B0AFFFFFFFF",
                              "12000100016B0A7FFFFFFF00",
                              "12000100016B11FFFF"}) {
        INFO(bytes);
        CHECK_FALSE(readObject(fromHex(bytes)));
    }
    // The outer object counts as the first level and the empty list at the end as the last. For 64
    // levels the loop adds 62 lists of one element between them.
    const auto nested = [](int levels) {
        std::string text = "120001000161";
        for (int i = 2; i < levels; i++) text += "110001";
        return text + "110000";
    };
    CHECK(readObject(fromHex(nested(64))));
    CHECK_FALSE(readObject(fromHex(nested(65))));
    // Far past the limit: a reader that went down all the levels by calling itself would use up
    // the stack.
    CHECK_FALSE(readObject(fromHex(nested(500'000))));

    const Bytes whole = writeObject(*wireFile(SOURCE_DIR "/tests/files/init.json"));
    // About 500 cuts spread evenly over the message. The whole length is not among them, so each
    // piece lacks its end and must be refused.
    for (size_t cut = 0; cut < whole.size(); cut += 1 + whole.size() / 500) CHECK_FALSE(readObject(std::span(whole).first(cut)));
    // A fixed seed, so that a failure comes again in the next run.
    std::mt19937 random(1);
    for (int i = 0; i < 3000; i++) {
        Bytes changed = whole;
        for (int j = 0; j < 5; j++) changed[random() % changed.size()] = uint8_t(random());
        // Five changed bytes may still make a readable message, so no result is demanded. What was
        // read must also bear being written, which goes through all its values.
        if (auto read = readObject(changed)) writeObject(*read);
    }
}

TEST_CASE("codec: enciphered objects") {
    // Fixed bytes, because writer and reader could change together and still understand each
    // other, but no longer the server.
    CHECK(hex(writeSecretObject(*wireData(R"({"a": "1"})"))) == "8836960B764012CF20E93686B80A6D7B");
    Dictionary* dictionary = wireFile(SOURCE_DIR "/tests/files/init.json");
    for (Packing packing : {Packing::none, Packing::zlib}) {
        // The packing isn't taken from the bytes: the reader is told the same one as the writer,
        // and the same key where one is given.
        CHECK(shown(readSecretObject(writeSecretObject(*dictionary, packing), packing)) == shown(dictionary));
        CHECK(shown(readSecretObject(writeSecretObject(*dictionary, packing, "another key of 16"), packing, "another key of 16")) ==
              shown(dictionary));
    }
}

TEST_CASE("messages: what the client sends, byte for byte") {
    // A packet is 80, the length of the rest in 2 bytes, and an object with `c`, `a` and `p`. Here
    // 0039 says that 57 bytes follow. The entries must keep this order for the bytes to match.
    CHECK(hex(handshakePacket()) ==
          "80003912000300016302000001610300000001701200020003617069080005312E332E360002636C080011494F532076657273696F6E3A2031302E33");
    // The empty second argument is not left out: it travels as a text of length 0, 080000.
    CHECK(
        hex(loginPacket("1001", "", "MUV1", wireData(R"({"gameUid": "1001"})"))) ==
        "80004712000300016302000001610300010001701200040002756E0800043130303100027A6E0800044D55563100027077080000000170120001000767616D6555696408000431303031");
    CHECK(hex(logoutPacket()) == "800014120003000163020000016103000200017012"
                                 "0000");
    // The name, the number -1 and the parameters lie in an object of their own under the outer
    // `p`. Null parameters become an empty object, the closing 000170120000.
    CHECK(hex(requestPacket("queue.ccd", nullptr)) == "8000311200030001630201000161"
                                                      "03000D000170120003000163080009"
                                                      "71756575652E636364"
                                                      "00017204FFFFFFFF000170120000");
}

TEST_CASE("messages: what the server's mean") {
    const auto read = [](const std::string& packet) {
        const Bytes bytes = fromHex(packet);
        // `readMessage` wants the object alone, so the 80 and the two bytes of length are skipped.
        // The packet is gone when this returns; the message must own all that it holds.
        return readMessage(std::span(bytes).subspan(3));
    };
    const auto message = [](int controller, int action, const std::string& params) {
        const Bytes packet = messagePacket(controller, action, wireData(params));
        return readMessage(std::span(packet).subspan(3));
    };
    const auto login = [&](const std::string& params) { return message(kSystem, kLogin, params); };
    const auto call = [&](const std::string& params) { return message(kExtension, kExtensionCall, params); };
    // A refused login carries `ec`, with the reason in `ep`. The reason decides the kind: "full"
    // and E001 end the connection, while "4;12" and "5" arrive as ordinary replies, the latter
    // without an error message. A content of "?" means that there is none.
    const struct {
        const char* what;
        ServerMessage message;
        ServerMessage::Kind kind;
        const char* content;
    } cases[] = {
        {"handshake", read("8000141200030001630200000161030000000170120000"), ServerMessage::connected, "?"},
        {"login", read("80001A1200030001630200000161030001000170120001000170120000"), ServerMessage::reply, "{cmd:login params:{}}"},
        {"wrong account",
         read("80002812000300016302000001610300010001701200020002656303000200026570100001000445303031"),
         ServerMessage::ended,
         "{cmd:login params:{errorMessage:E001}}"},
        {"an unlisted refusal", login(R"({"ec": 2, "ep": ["full"]})"), ServerMessage::ended, "{cmd:login params:{errorMessage:full}}"},
        {"a refusal without a reason", login(R"({"ec": 2})"), ServerMessage::ended, "{cmd:login params:{errorMessage:}}"},
        {"a ban leaves the line up", login(R"({"ec": 2, "ep": ["4;12"]})"), ServerMessage::reply, "{cmd:login params:{errorMessage:4;12}}"},
        {"code 5", login(R"({"ec": 2, "ep": ["5"]})"), ServerMessage::reply, "{cmd:login params:{}}"},
        {"a login without a body is none", login("{}"), ServerMessage::ignored, "?"},
        {"logout",
         read("80001F120003000163020000016103000200017012000100027A6E0800044D555631"),
         ServerMessage::ended,
         "{cmd:logout params:{zoneName:MUV1}}"},
        {"dropped", read("80001412000300016302000001610303ED000170120000"), ServerMessage::dropped, "?"},
        {"heartbeat",
         read("800034120003000163020100016103000D00017012000200016308001474696D652E6865617274626561742E636865636B000170120000"),
         ServerMessage::heartbeat,
         "?"},
        {"a reply", call(R"({"c": "queue.ccd", "p": {"a": 1}})"), ServerMessage::reply, "{cmd:queue.ccd params:{a:1}}"},
        {"a reply without parameters", call(R"({"c": "queue.ccd"})"), ServerMessage::reply, "{cmd:queue.ccd}"},
        {"public chat",
         message(kSystem, kPublicMessage, R"({"t": "0", "p": "x", "m": "hi"})"),
         ServerMessage::reply,
         "{cmd:push.chat params:x msg:hi}"},
        {"another controller", message(3, 1, "{}"), ServerMessage::ignored, "?"},
        {"rubbish", readMessage(Bytes(40, 0x55)), ServerMessage::ignored, "?"},
    };
    for (auto& row : cases) {
        INFO(row.what);
        CHECK(row.message.kind == row.kind);
        CHECK(shown(row.message.content) == row.content);
    }
}

TEST_CASE("messages: parameters in pieces") {
    const Bytes whole = writeSecretObject(*wireData(R"({"text": "some text"})"), Packing::zlib);
    Dictionary* params = Dictionary::create();
    // The count says 3 but only two pieces are there. The reader must join what it finds, in the
    // order of the numbers.
    params->set("cdata_size", 3);  // the last one is missing
    // Cut in the middle of the enciphered bytes, so neither piece can be read alone: joining has
    // to come before deciphering and unpacking.
    params->setObject(CCByteArray::create({whole.begin(), whole.begin() + 10}), "cdata_0");
    params->setObject(CCByteArray::create({whole.begin() + 10, whole.end()}), "cdata_1");
    Dictionary* call = Dictionary::create();
    call->set("c", "x");
    call->setObject(params, "p");
    const Bytes packet = messagePacket(kExtension, kExtensionCall, call);
    CHECK(shown(readMessage(std::span(packet).subspan(3)).content) == "{cmd:x params:{text:some text}}");
}

TEST_CASE("codec: a large message is read on a worker while frames go on, and arrives in order") {
    Stage stage;
    std::vector<std::string> keys;
    std::vector<uint8_t> bytes;
    {
        // The block ends the life of the written message before the objects are counted below.
        Dictionary message;
        // 7919 and 20011 have no common divisor, so the 20,000 keys all differ. They run 0, 7919,
        // 15838, 3746 and so on: out of sequence, so that sorted keys couldn't be mistaken for
        // kept order.
        for (int i = 0; i < 20000; ++i) message.set(keys.emplace_back(std::to_string(i * 7919 % 20011)), std::string(100, 'x'));
        bytes = writeObject(message);
    }
    stage.run(Stage::kFrame);
    const size_t before = liveObjects::count();
    CCSafeObject<Dictionary> arrived;
    // The reading is part of the inner function's capture, so it happens on the worker. Only the
    // handing over to `arrived` is left to the main thread.
    runOnWorker([&] { runOnMainThread([&arrived, read = readObject(bytes)] { arrived = read; }); });
    for (bool busy = true; busy;) {
        // Asked before the frame is run, so one more frame follows after the worker is done and
        // can carry out the handing over that it queued.
        busy = workersAreBusy();
        // Makes and frees objects on the main thread while the worker makes its own, so that both
        // are at it together.
        stage.scene->removeAllChildren();
        stage.scene->addChild(Node::create());
        stage.run(Stage::kFrame);
    }
    REQUIRE(arrived);
    CHECK(arrived->allKeys() == keys);
    arrived = nullptr;
    stage.scene->removeAllChildren();
    // The count returns to where it was: neither the message nor the frames in between have left
    // an object behind.
    CHECK(liveObjects::count() == before);
}

TEST_CASE("codec: rows with the same keys don't feel each other's changes") {
    // The last two have keys of the same lengths, first and last letters as the others.
    const char* json =
        R"({"rows": [{"id": "1", "level": "a"}, {"id": "2", "level": "b"}, {"id": "3", "level": "c"}, {"id": "4", "level": "d"},
                                    {"id": "5", "label": "e"}, {"level": "f", "id": "6"}]})";
    const CCSafeObject<Dictionary> message = readObject(writeObject(*wireData(json)));
    const Array& rows = *message->getArray("rows");
    // A removed key, added keys and a replaced value, each in a row that came with the same keys
    // as its neighbours.
    rows.getDictionary(0)->removeObjectForKey("id");
    rows.getDictionary(0)->set("name", "x");
    rows.getDictionary(1)->set("count", "y");
    rows.getDictionary(2)->set("level", "z");
    CHECK(writeObject(*message) == writeObject(*wireData(R"({"rows": [{"name": "x", "level": "a"}, {"id": "2", "level": "b", "count": "y"},
        {"id": "3", "level": "z"}, {"id": "4", "level": "d"}, {"id": "5", "label": "e"}, {"level": "f", "id": "6"}]})")));
    // This row wasn't touched. If the rows shared their keys and a change weren't kept apart, the
    // "count" of the second row would turn up here.
    CHECK_FALSE(rows.getDictionary(3)->has("count"));
    CHECK(rows.getDictionary(3)->getInt("id") == 4);
}

TEST_CASE("codec: a message with more values than the blocks hold arrives whole") {
    Stage stage;
    Array* row = Array::create();
    for (int i = 0; i < 1000; ++i) row->addObject(Integer::create(i * 1000));
    Dictionary message;
    // The same list stands under 800 keys, so only 1,000 values are made here. It is written out
    // each time, and 800,000 arrive.
    for (int i = 0; i < 800; ++i) message.setObject(row, std::to_string(i));
    const CCSafeObject<Dictionary> arrived = readObject(writeObject(message));
    for (const char* key : {"0", "799"}) CHECK(arrived->getArray(key)->getInt(999) == 999000);
}

TEST_CASE("codec: a value kept from a large message outlives it, and the rest of the memory goes back") {
    Stage stage;
    Dictionary message;
    for (int i = 0; i < 2000; ++i) message.setObject(wireData(fmt::format(R"({{"id": "{}"}})", i)), std::to_string(i));
    // Freed blocks needn't go back at once, so the stage runs on for a while before they are
    // counted.
    const auto blocksAfterAWhile = [&] {
        stage.run(20);
        return valueMemory::blockCount();
    };
    const size_t before = blocksAfterAWhile();

    // The message itself ends with this statement. Only the one row is held from here on.
    CCSafeObject<Dictionary> kept = readObject(writeObject(message))->getDictionary("1234");
    message.removeObjectForKey("0");
    CHECK(readObject(writeObject(message))->count() == 1999);  // takes the blocks that the first has left
    // The row may keep its own surroundings in memory, but not the blocks of the other 1,999.
    CHECK(blocksAfterAWhile() <= before + 2);
    // The row grows far beyond its single entry after its message is gone, so its new entries must
    // find memory elsewhere.
    for (int i = 0; i < 50; ++i) kept->set(std::to_string(i), i);
    CHECK(kept->getInt("id") == 1234);
    kept = nullptr;
    CHECK(blocksAfterAWhile() == before);
}

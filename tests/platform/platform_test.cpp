// What the game asks of the app's Java part, and what it does with the answers.
#include "Ext/BARandom.h"
#include "Ext/CCDevice.h"
#include "Ext/CCMathUtils.h"
#include "Ext/CCXMLParser.h"
#include "Ext/CrashController.h"
#include "Ext/DebugHelper.h"
#include "Ext/JsonConverters.h"
#include "Ext/QJCommonUtils.h"
#include "Ext/Utf8Utils.h"
#include "Ext/cipherSettings.h"
#include "Ext/ciphers.h"
#include "Ext/javaMethods.h"
#include "Ext/serviceSettings.h"
#include "Ext/staticDefaults.h"
#include "commands/platform/PushCommands.h"
#include "controller/net/NetController.h"
#include "controller/platform/AppLibHelper.h"
#include "controller/platform/ECServiceNative.h"
#include "controller/platform/GATrackingController.h"
#include "controller/platform/PushUtil.h"
#include "controller/platform/SoundController.h"
#include "engine/base/convert.h"
#include "engine/base/log.h"
#include "engine/host/audio.h"
#include "engine/host/files.h"
#include "engine/host/settings.h"
#include "engine/host/threads.h"
#include "engine/scene/scheduler.h"
#include "records/GlobalData.h"
#include "records/core/EffectState.h"
#include "records/core/gameHooks.h"
#include "tests/logged.h"
#include "tests/ownData.h"
#include "tests/test.h"
#include <climits>

namespace {
// A fresh device: a folder of its own, no settings, and a Java part that lists what it is told.
struct Device {
    // Ends with a slash, since the names of files are simply appended.
    std::string folder;
    Logged log;
    Device() {
        // A writable array, because mkdtemp puts the real name in place of the X's.
        char name[] = "/tmp/platformtest-XXXXXX";
        folder = std::string(mkdtemp(name)) + "/";
        FileUtils::getInstance().setRoots(folder + "app", folder);
        FileUtils::getInstance().setDeviceRoots(folder + "card", folder + "data");
        UserDefault::getInstance().open(folder + "settings");
        // The answers, the settings and GlobalData belong to the whole process and outlast a test,
        // so each device begins by clearing them.
        CCDevice::forgetAnswers();
        GlobalData::purgeData();
        JavaBridge::getInstance().setLogCalls(true);
    }
    ~Device() {
        JavaBridge::getInstance().setLogCalls(false);
        FileUtils::getInstance().setDeviceRoots("", "");
        // The settings leave their file before the folder is removed.
        UserDefault::getInstance().open("");
        FileUtils::remove(folder);
        gameHooks() = GameHooks();
    }
    // Taking empties the log, so each check sees only what came after the one before; a bare call
    // throws away what doesn't matter.
    std::vector<std::string> taken() {  // the calls since the last time
        std::vector<std::string> calls;
        for (const std::string& line : log.take())
            if (line.starts_with("java: ")) calls.push_back(line.substr(line.rfind('/', line.find('(')) + 1));
        return calls;
    }
    // Gives the Java method a fixed answer whatever its arguments are. A later call for the same
    // method replaces the answer.
    void answer(const JavaMethod& method, JavaValue value) {
        JavaBridge::getInstance().provide(method.className, method.name, [value](const std::vector<JavaValue>&) { return value; });
    }
    void put(const std::string& name, const std::string& text) {
        // The folder may not be there yet, as with card/ on a fresh device.
        FileUtils::makeFolder((folder + name).substr(0, (folder + name).rfind('/')));
        FileUtils::write(folder + name, text);
    }
    std::string read(const std::string& name) {
        auto data = FileUtils::read(folder + name);
        // Tells a file that is missing from one that is empty.
        return data ? std::string(data->begin(), data->end()) : "(none)";
    }
};
using Calls = std::vector<std::string>;
}

TEST_CASE("the first device id that was ever stored stays") {
    Device device;
    CHECK(CCDevice::getLocalStorageUid() == "");
    CHECK(device.read("card/LocalDeviceUid.bin") == "(none)");  // asking writes no empty file
    device.answer(java::device::getUid, std::string("first"));
    CHECK(CCDevice::getDeviceUid() == "first");
    CHECK(device.read("card/LocalDeviceUid.bin") == "first");
    CHECK(device.read("data/LocalDeviceUid.bin") == "(none)");

    device.answer(java::device::getUid, std::string("after a new installation"));
    // Without this the answer kept in memory would pass the check, and the file would never be
    // read.
    CCDevice::forgetAnswers();
    CHECK(CCDevice::getDeviceUid() == "first");

    // An empty file counts as no id at all, so Java is asked again.
    device.put("card/LocalDeviceUid.bin", "");  // as a version before left it
    CCDevice::forgetAnswers();
    CHECK(CCDevice::getDeviceUid() == "after a new installation");
    // Only the first line counts, without its line end.
    device.put("card/LocalDeviceUid.bin", "line\r\nmore");
    CHECK(CCDevice::getLocalStorageUid() == "line");
}

// An empty answer is asked for again, which is why "fr" gets through. After that the first real
// answer stays, and "de" is never seen.
TEST_CASE("device answers are kept once they aren't empty") {
    Device device;
    device.answer(java::device::getLanguage, std::string());
    CHECK(CCDevice::getLanguage() == "");
    device.answer(java::device::getLanguage, std::string("fr"));
    CHECK(CCDevice::getLanguage() == "fr");
    device.answer(java::device::getLanguage, std::string("de"));
    CHECK(CCDevice::getLanguage() == "fr");

    device.answer(java::device::getOSVersion, std::string("9"));
    CHECK(CCDevice::getOSVersion() == "Android9");
    // Empty values are dropped, so userName is missing from the keys. This answer isn't kept: the
    // damaged text given next is read anew and leaves an empty dictionary, not a null one.
    device.answer(java::services::getLoginedInfo_Platform, std::string(R"({"is_connect":"1","userName":"","userId":"7"})"));
    CHECK(CCDevice::getLoginedInfo_Platform(0)->allKeys() == Calls{"is_connect", "userId"});
    device.answer(java::services::getLoginedInfo_Platform, std::string("{damaged"));
    CHECK(CCDevice::getLoginedInfo_Platform(0)->count() == 0);
}

TEST_CASE("base64, also of what is cut off or followed by something else") {
    for (auto& [text, coded] :
         std::map<std::string, std::string>{{"", ""}, {"a", "YQ=="}, {"ab", "YWI="}, {"abc", "YWJj"}, {"\xFF\xFE\xFD\xFC", "//79/A=="}}) {
        CHECK(CCDevice::base64Encode(text) == coded);
        CHECK(CCDevice::base64DEcode(coded) == text);
    }
    // Decoding ends at the first foreign character and doesn't go on behind it. The six letters
    // before it hold 36 bits, which are four whole bytes; the other four bits are dropped.
    CHECK(CCDevice::base64DEcode("YWJjYW!JjYWJj") == "abca");
    // Five letters hold 30 bits: three bytes, and six bits that make no byte.
    CHECK(CCDevice::base64DEcode("YWJjY") == "abc");
}

TEST_CASE("sounds: switches, downloaded copies, one preload a frame") {
    // Lets the audio run without sound hardware. It has to be set before the audio is first
    // opened.
    setenv("SDL_AUDIODRIVER", "dummy", 1);
    Device device;
    auto* sound = SoundController::sharedSound();
    UserDefault::getInstance().setBoolForKey("isBGMusicOn", false);
    // The engine is shared by all tests, so music left over from another one would spoil the check
    // below.
    AudioEngine::getInstance().stopBackgroundMusic();
    sound->playBGMusic("m_city");
    // The name is remembered even though the music is switched off and nothing plays.
    CHECK(sound->getBG_NAME() == "m_city");
    CHECK_FALSE(AudioEngine::getInstance().isBackgroundMusicPlaying());
    sound->playEffects("city_click");
    CHECK(AudioEngine::getInstance().lastEffect() == "sounds/effects/city_click.ogg");
    UserDefault::getInstance().setBoolForKey("isEffectOn", false);
    sound->playEffects("ui_confirm");
    // Still the effect from before, since the switch kept the new one from playing.
    CHECK(AudioEngine::getInstance().lastEffect() == "sounds/effects/city_click.ogg");

    int frames = 0;
    // Each update stands for one frame. The limit of 100 keeps a loader that never ends from
    // hanging the test.
    for (; sound->isLoading() && frames < 100; ++frames) sound->update(0);
    CHECK(frames <= 82);
    sound->update(0);  // ends its timer
    // Counted after the timer has ended, so that a further update must neither take away nor add
    // one.
    size_t timers = Scheduler::getInstance().timerCount();
    sound->update(0);
    CHECK(Scheduler::getInstance().timerCount() == timers);
    // Lets the work begun by the preloading end here, while the device's folder still exists.
    waitForWorkers();
    drainMainQueue();
}

TEST_CASE("screens and timings of the tracker") {
    Device device;
    auto* tracker = GATrackingController::getInstance();
    // Starts with an empty group in place of the real configuration, so the test alone decides
    // which switches exist.
    OwnConfig events("ga_event", "");
    Dictionary* group = LocalController::shared()->getGroupByKey("ga_event");
    tracker->changeScreen("World");
    CHECK(device.taken().empty());  // no switch, no report
    Dictionary* on = Dictionary::create();
    // The entry being there is enough to switch reports on; only an "open" of 0 switches them off
    // again. The group holds this same object, so the change made to it further down takes effect.
    group->setObject(on, "10002");
    tracker->changeScreen("World");
    // The same screen twice in a row is told once, and "none" isn't told at all.
    tracker->changeScreen("World");
    tracker->changeScreen("none");
    tracker->changeScreen("Ptroop_Speedup");  // unknown, and still told
    CHECK(device.taken() == Calls{"GATracker.changeScreenView(\"World\")", "GATracker.changeScreenView(\"Ptroop_Speedup\")"});
    on->set("open", "0");
    CHECK_FALSE(CCCommonUtils::isGaEvent("10002"));

    // A second start doesn't open a second timing, and the first end uses it up, so the second end
    // has nothing to report.
    tracker->startTiming("a", "b", "c");
    tracker->startTiming("a", "b", "c");
    tracker->endTiming("a", "b", "c");
    tracker->endTiming("a", "b", "c");
    CHECK(device.taken().size() == 1);

    // Only the last of these three gets through: the first has the value 0, and the second belongs
    // to the event that was just switched off.
    CCCommonUtils::addGAEvent("GoldChange", "Change", 0, "");
    CCCommonUtils::addGAEvent("GoldChange", "Change", 5, "10002");
    CCCommonUtils::addGAEvent("GoldChange", "Change", 5, "");
    CHECK(device.taken() == Calls{"GATracker.sendEvent(\"GoldChange\", \"Change\", \"\", 5)"});
    // The first click sends both dhb_click and dhb_num, the second only dhb_click: one counts
    // clicks, the other is sent a single time.
    CCCommonUtils::addGAEvent("GaEventRescued", "dhb", "");
    CCCommonUtils::addGAEvent("GaEventRescued", "dhb", "");
    CHECK(device.taken() == Calls{"GATracker.sendEvent(\"dhb_click\", \"click\", \"\", 1)",
                                  "GATracker.sendEvent(\"dhb_num\", \"click\", \"\", 1)",
                                  "GATracker.sendEvent(\"dhb_click\", \"click\", \"\", 1)"});
}

TEST_CASE("the main building's level is told once, and not for old players") {
    struct {
        // known is the level stored on the device, 0 if there is none. A first level of 1 is news,
        // but 7 with nothing stored means an old player on a new device, who isn't reported. Level
        // 6 is told to a second tracker as well.
        int known, level;
        Calls told;
    } cases[] = {
        {0, 1, {"FBUtil.fbEventAchievedLevel(1)"}},
        {0, 7, {}},
        {7, 8, {"FBUtil.fbEventAchievedLevel(8)"}},
        {8, 8, {}},
        {5, 6, {"FBUtil.fbEventAchievedLevel(6)", "Jni.trackEvent(\"reach_level_6\")"}},
    };
    for (auto& [known, level, told] : cases) {
        INFO(known << " -> " << level);
        // A new device for each case, and made before the level is stored, because its constructor
        // opens fresh settings.
        Device device;
        UserDefault::getInstance().setIntegerForKey("catch_mb_level", known);
        AppLibHelper::fbEventMainBuildingLevel(level);
        CHECK(device.taken() == told);
        // The level is stored even when nothing was told. That is how the old player's 7 becomes
        // the known level, and the next step to 8 is reported.
        CHECK(UserDefault::getInstance().getIntegerForKey("catch_mb_level") == level);
    }
}

TEST_CASE("a payment marks the screen in front, unless there is none") {
    Device device;
    GlobalData::shared()->playerInfo->serverId = 12;
    GamePublisher::doPay("u", "i", "0.99", "100", "n");
    // Java has no answer for doPay yet, so no payment screen opens and no mark may be left behind.
    CHECK_FALSE(GlobalData::shared()->paymentInProgress);
    CHECK(device.taken().empty());
    // An empty answer is enough: what counts is that the method is there.
    device.answer(java::publisher::doPay, {});
    GamePublisher::doPay("u", "i", "0.99", "100", "n");
    CHECK(GlobalData::shared()->paymentInProgress);
    CHECK(GlobalData::shared()->supportViewOpened);
    CHECK(device.taken().size() == 1);
}

TEST_CASE("support staff learn who asks") {
    Device device;
    device.answer(java::device::getVersionCode, std::string("31"));
    GlobalData* data = GlobalData::shared();
    data->publishRegion = "market_global";
    // The space is there for the link below, where it must turn into %20.
    data->playerInfo->uid = "9 9";
    data->playerInfo->serverId = 4;
    service::set("supportAdminHost", "admin.local");
    // In this region only the version is passed on; the server, the region and the link to the
    // player's page come with the second call.
    CHECK(supportConfig(false).toJson() ==
          R"({"enableContactUs":"after_viewing_faqs","hs-custom-metadata":{"VersionCode":"31","hs-tags":["31"]}})");
    data->publishRegion = "mol";
    Value staff = supportConfig(true)["hs-custom-metadata"];
    CHECK(staff["hs-tags"].toJson() == R"(["s4","31","mol"])");
    CHECK(staff["GM"].asString() ==
          "http://admin.local/vqadmin/admin/admincp.php?mod=user&act=userinfo&action=view&Gserver=s4&useruid=9%209");

    // Throws away the calls made so far, so that the count of 3 below holds.
    device.taken();
    CCCommonUtils::showHelpShiftFAQ("400000");  // nothing is written about it: all questions
    CHECK(data->supportViewOpened);
    CHECK(device.taken().size() == 3);  // who the player is, twice, and the questions; no empty name
    // Now the building has a question of its own, and its help_id of 77 is what Java must get, not
    // the building's id.
    OwnConfig buildings("building", "<Item id='400000' help_id='77'/>");
    CCCommonUtils::showSingleFAQ("400000");
    CHECK(device.taken().back().starts_with("ElvaChatServiceHelper.showFAQ(\"77\", {"));
    Value numbers = Value::map();
    // A number isn't passed on as a value, so this map reaches Java empty. A map that was empty
    // from the start arrives as null.
    numbers.set("n", 1);
    ECServiceNative::showFAQs(numbers);
    ECServiceNative::showFAQs(Value::map());
    CHECK(device.taken() == Calls{"ElvaChatServiceHelper.showFAQList({})", "ElvaChatServiceHelper.showFAQList(null)"});
}

TEST_CASE("soft assertions report only while the switch is on") {
    Device device;
    printBackTraceTolog("odd");
    CHECK(device.taken().empty());
    CrashController::setFabricFlag(true);
    printBackTraceTolog("odd");
    Calls lines = device.taken();
    // The message goes out first and last, with the lines of the backtrace between them.
    CHECK(lines.size() > 3);
    CHECK(lines[0] == "VQ.logToCrash(\"odd\")");
    CHECK(lines[1].starts_with("VQ.logToCrash(\"backtrace #0 0x"));
    CHECK(lines.back() == lines[0]);

    // Must be on before the object is made and held, since only references taken while it is on
    // are recorded.
    traceReferences(true);
    auto object = CCSafeObject<String>::adopt(new String("x"));
    for (int i = 0; i < 50; ++i) CCSafeObject<Ref> holder(object.get());
    device.taken();
    printRefDebugInfo(object);
    // 50 holders have come and gone, but only ten entries of ten lines are told, with two more
    // calls: 102.
    CHECK(device.taken().size() == 10 * 10 + 2);  // the last ten times
    traceReferences(false);
    CrashController::setFabricFlag(false);

    for (const char* view : {"A", "B", "C"}) printDebugBaseViewKeyInfo(view, true);
    device.taken();
    // The newest window comes first, and each name is followed by a space, also the last one.
    printDebugBaseViewKeyInfo("B", false);
    CHECK(device.taken().back() == "VQ.logKeyValue(\"PopupStackInfo\", \"C A \")");
}

TEST_CASE("ciphers") {
    // Has 20 characters, more than the 16 that AES-128 needs. The key "short" further down is
    // refused.
    const std::string key = "0123456789abcdefmore";
    struct {
        size_t size, blocks;
    } sizes[] = {{0, 0}, {16, 1}, {17, 2}};
    // The text is filled up to whole blocks of 16 bytes: 17 bytes take two blocks. A text that
    // fits exactly gets no extra block, and an empty one gives no output.
    for (auto [size, blocks] : sizes) {
        std::string text(size, 'x');
        std::vector<uint8_t> out, back;
        CHECK(aes_encode_buf(text.data(), size, key, out));
        CHECK(out.size() == blocks * 16);
        CHECK(aes_decode_buf(out.data(), out.size(), key, back));
        // The decoded bytes can be longer than the text, since the filling comes back too, so only
        // the first part is compared.
        CHECK(std::string(back.begin(), back.begin() + size) == text);
    }
    // Known answers: what servers and stored data hold.
    CHECK(aes_encode("hello", key) == "rDUMs6MGtDC/zyxRBCsyaw==");
    CHECK(aes_decode(*aes_encode("hello", key), key) == "hello");
    CHECK(aes_decode(*aes_encode("", key), key) == "");
    CHECK(getSpecString() == "kaEqtlWnozKvyPd5");
    uint8_t block[16] = {0x00, 0x11, 0x22, 0x33, 0x44, 0x55, 0x66, 0x77, 0x88, 0x99, 0xaa, 0xbb, 0xcc, 0xdd, 0xee, 0xff};
    AES({0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15}).Cipher(block, 16);
    CHECK(toHex(block, 16) == "69C4E0D86A7B0430D8CDB78070B4C55A");  // FIPS-197

    std::vector<uint8_t> out, back;
    std::string text(100000, 'a');
    CHECK(aes_encode_buf_with_compress(text.data(), text.size(), key, out));
    CHECK(aes_decode_buf_with_uncompress(out.data(), out.size(), key, back));
    CHECK(std::string(back.begin(), back.end()) == text);
    // One flipped bit in the second block must make the whole decoding fail. The output is emptied
    // as well, although it still held the text of the good run.
    out[20] ^= 1;
    CHECK_FALSE(aes_decode_buf_with_uncompress(out.data(), out.size(), key, back));
    CHECK(back.empty());
    CHECK_FALSE(aes_encode_buf("x", 1, "short", out));
    // These four letters stand for three bytes, which can't be a whole block.
    CHECK_FALSE(aes_decode("YWJj", key));
    CHECK_FALSE(aes_encode("x", "short"));

    AesEncryptor cipher("abc");
    std::string password = "sixteen letters!";
    auto bytes = fromBase64(cipher.EncryptString(password));
    // Here a text of exactly 16 bytes does get another block, unlike with the functions above, so
    // the two ciphers can't read each other's filling.
    CHECK(bytes.size() == 32);
    // The two directions use different writing: encrypting gives base64, while decrypting expects
    // hex digits.
    CHECK(cipher.DecryptString(toHex(bytes.data(), bytes.size())) == password);
    CHECK(cipher.DecryptString("12") == "");
    // A short key is filled up to 16 characters with the digit 0, not with zero bytes.
    CHECK(AesEncryptor("abc0000000000000").EncryptString("x") == cipher.EncryptString("x"));
}

TEST_CASE("JSON to the game's values and back") {
    // "a" appears twice and the first value stays. 4294967296 is one more than 32 bits can hold,
    // so it becomes a real number but is still written without a fraction. The null counts as an
    // element of the list, and is left out only when the list is written.
    Value value = JsonParser::jsonStr2Value(R"({"a":3,"b":3.5,"c":4294967296,"d":[1,null],"a":4})");
    CHECK(value["a"].kind() == Value::Kind::integer);
    CHECK(value["a"].asInt() == 3);
    CHECK(value["b"].kind() == Value::Kind::real);
    CHECK(value["c"].kind() == Value::Kind::real);
    CHECK(value["d"].size() == 2);
    CHECK(JsonParser::value2JsonStr(value) == R"({"a":3,"b":3.5,"c":4294967296,"d":[1]})");
    // Only lists and maps make a document here; a bare text gives an empty result.
    CHECK(JsonParser::value2JsonStr("text") == "");
    CHECK(JsonParser::value2JsonStr(Value::map()) == "{}");

    auto* converter = CCJSONConverter::sharedConverter();
    const char* text = R"({"n":2.5,"t":"x","b":true,"z":null,"l":[{"k":"v"}]})";
    // This converter keeps the null and the order of the keys, unlike the parser above, so the
    // text comes back letter by letter.
    CHECK(converter->strFrom(converter->dictionaryFrom(text)) == text);
    const std::string file = BUILD_DIR "/dictionary-test.json";
    Dictionary* read = Dictionary::create();
    CHECK(convertCCDictToFile(file, converter->dictionaryFrom(text)));
    CHECK(convertFileToCCDict(file, read));
    CHECK(converter->strFrom(read) == text);
    FileUtils::remove(file);
    // The file is gone by now, which must be reported by the result.
    CHECK_FALSE(convertFileToCCDict(file, read));
    // A list at the top gives an empty dictionary, not a null pointer.
    CHECK(converter->dictionaryFrom("[1]")->count() == 0);
    // Rounded to the nearest whole number; cutting off would give 2.
    CHECK(dynamic_cast<String*>(CCJSONConverter::getJsonObj_IOS(2.6))->str() == "3");
    auto* skeleton = dynamic_cast<Dictionary*>(CCJson::JSONObjectWithString(R"({"n":16777217,"z":null})"));
    // 16777217 is 2^24 + 1, the first whole number that a float can't hold, so it comes out one
    // lower. The null isn't taken over at all.
    CHECK(skeleton->getDouble("n") == 16777216);
    CHECK_FALSE(skeleton->has("z"));
}

TEST_CASE("records of an XML file, in its order") {
    auto* parser = CCXMLParser::parseWithString(
        "<root><i id='0' n='before'/><Group id='g'><i id='2' n='a&amp;b'/><i n='no id'/><i id='1'/></Group><Group id='h'><i id='3'/></Group></root>");
    REQUIRE(parser);
    // The order is that of the file, not sorted, and the record without an id is left out.
    CHECK(parser->getGroupByKey("g")->allKeys() == Calls{"2", "1"});
    CHECK(parser->getObjectByKey("2")->getString("n") == "a&b");
    // Records outside any group are found by their id as well.
    CHECK(parser->getObjectByKey("0")->getString("n") == "before");
    CHECK(parser->getGroupByKey("none")->count() == 0);
    // Its log takes up what is said about the broken texts.
    Device quiet;
    for (const char* text : {"", "<root><i id='1'></root>", "text"}) CHECK(CCXMLParser::parseWithString(text) == nullptr);
}

TEST_CASE("random numbers follow from their seed") {
    // The reference: the same method written down with 64 bits, so that nothing wraps by accident.
    auto reference = [](long long seed, int count) {
        // Slots 1 to 55 are used and slot 0 stays free. The absolute value means that seeds 5 and
        // -5 give the same numbers.
        long long all[56] = {}, last = 161803398 - std::llabs(seed), next = 1;
        auto wrap = [](long long x) {
            // Cuts the number to 32 bits as an int would, then lifts a negative one by INT_MAX: -1
            // becomes 2147483646.
            x = int32_t(uint32_t(x));
            return x < 0 ? x + INT_MAX : x;
        };
        all[55] = last;
        for (int i = 1; i < 55; ++i) {
            // 21 and 55 have no common divisor, so the steps reach each slot from 1 to 54 exactly
            // once: 21, 42, 8, 29 and so on.
            all[21 * i % 55] = next;
            next = wrap(last - next);
            last = all[21 * i % 55];
        }
        // Four rounds of mixing, each slot less the one 31 places further on in the ring of 55.
        for (int k = 0; k < 4; ++k)
            for (int i = 1; i < 56; ++i) all[i] = wrap(all[i] - all[1 + (i + 30) % 55]);
        long long value = 0;
        // The two places stay 21 apart and go round from 55 back to 1. Each new number overwrites
        // the slot it came from, so later ones depend on it.
        for (int i = 1, j = 22; count-- > 0; i = i % 55 + 1, j = j % 55 + 1) value = all[i] = wrap(all[i] - all[j]);
        return value;
    };
    for (long seed : {0L, 1L, -5L, 1600000000L, 2147483647L}) {
        BARandom random(seed);
        int value = 0;
        for (int i = 0; i < 200; ++i) value = random.nextInt();
        CHECK(value == reference(seed, 200));
        for (int i = 0; i < 1000; ++i) {
            // The limits may come in either order; the lower one is included and the upper one
            // isn't, so 5 never appears.
            int drawn = random.nextInt(5, 2);
            CHECK((drawn >= 2 && drawn <= 4));
        }
    }
    // Two equal calls with different results, so the generator moves on with each. Another draw
    // put before them would shift both values.
    CHECK(CCMathUtils::getRandom(0, 1) == doctest::Approx(0.850785));
    CHECK(CCMathUtils::getRandom(0, 1) == doctest::Approx(0.138896));
    CHECK(CCMathUtils::getRandomInt(3, 3) == 3);
    struct {
        int x, y;
    } cell{60, 0};
    // The cell is passed by its address and changed on the way: 60 lies outside and is brought
    // back to 45, which the position already follows.
    CHECK(CCMathUtils::getPosByGrid(&cell).x == 1180);
    CHECK(cell.x == 45);
}

TEST_CASE("pieces of UTF-8 texts") {
    // Counts characters, not bytes: four bytes, three characters. The literal is split because b
    // is a hex digit and would otherwise become part of the escape before it.
    CHECK(Utf8Utils::strlen("a\xC3\xA9"
                            "b") == 3);
    CHECK(std::string(Utf8Utils::utf8sub("a\xC3\xA9"
                                         "b",
                                         1,
                                         1)) == "\xC3\xA9");
    CHECK(std::string(Utf8Utils::utf8substring("a\xC3\xA9"
                                               "b",
                                               1,
                                               1)) == "\xC3\xA9");
    CHECK(std::string(Utf8Utils::utf8sub("ab\xE6\xAD", 1, 9)) == "b\xE6\xAD");  // cut off in a character: nothing behind it is read
    std::string wide;
    for (int i = 0; i < 4000; ++i) wide += "\xE6\xAD\xA6";
    // The 4000 characters take 12000 bytes, but the result is limited. It ends after 2730 whole
    // characters, 8190 bytes, and isn't cut within the next one.
    CHECK(std::string(Utf8Utils::utf8sub(wide.c_str(), 0, 4000)).size() == 8190);
}

TEST_CASE("prices of the message payment") {
    CHECK_FALSE(isMolSmsPrice("THB 45"));
    CHECK(isMolSmsPrice("THB 90"));
}

TEST_CASE("the consent window's texts are two whole documents") {
    auto &terms = AppLibHelper::getServiceTerms(1), &policy = AppLibHelper::getServiceTerms(2);
    CHECK(terms.size() == 186);
    CHECK(policy.size() == 119);
    // The addresses are compared: an unknown number gives the very same policy, not a copy.
    CHECK(&AppLibHelper::getServiceTerms(7) == &policy);
    for (auto* document : {&terms, &policy}) {
        int article = 0;
        for (auto& entry : *document) {
            CHECK_FALSE(entry.empty());
            // Each entry that begins like an article heading must carry the next number, so a
            // heading that is lost, doubled or moved breaks the count.
            if (entry.starts_with("제 ")) CHECK(entry.starts_with(fmt::format("제 {} 조 (", ++article)));
        }
        CHECK(article > 10);
    }
}

TEST_CASE("the push registration goes to the server once both it and the player are there") {
    Device device;
    auto* push = PushUtil::getInstance();
    // Nothing is connected here, so a command that was sent stays waiting and shows up as
    // processing. Clearing the queue makes the next question independent of this one.
    auto sent = [] {
        bool waits = NetController::shared()->isProcessing();  // for a connection
        NetController::shared()->clearRequestQueue();
        return waits;
    };
    // Clears away whatever earlier tests left in the queue.
    sent();
    push->onRegisterdParseAccount("older", "bd");
    // The registration alone isn't sent; the login that follows brings it along.
    CHECK_FALSE(sent());
    push->onLoginComplete();
    CHECK(sent());
    push->onRegisterdAccount("fcm", "id", "");
    CHECK_FALSE(sent());  // with the next login
    push->onLoginComplete();
    CHECK(sent());
    CHECK(CCSafeObject<FCMTokenCommand>::adopt(new FCMTokenCommand("id|fcm"))->getData()->getString("parseRegisterId") == "id|fcm");
}

TEST_CASE("answers to push requests") {
    Device device;
    auto answer = [](const char* name, bool refused, bool withParams = true) {
        Dictionary *reply = Dictionary::create(), *params = Dictionary::create();
        reply->set("cmd", name);
        // The key alone marks a refusal, even with an empty value.
        if (refused) params->set("errorCode", "");
        if (withParams) reply->setObject(params, "params");
        return reply;
    };
    for (bool refused : {false, true}) {
        auto setting = CCSafeObject<PushSettingCommand>::adopt(new PushSettingCommand(3, 1, 0));
        int code = -1;
        setting->setCallback(CallFunc::createWithObject([&](Ref* result) { code = dynamic_cast<NetResult*>(result)->getErrorCode(); }));
        // A reply without parameters isn't taken, and the callback isn't called, so code keeps its
        // -1 for the next line.
        CHECK_FALSE(setting->onHandleRecieve(answer("parse.push.set", refused, false)));
        CHECK(code == -1);
        CHECK(setting->onHandleRecieve(answer("parse.push.set", refused)));
        CHECK(code == (refused ? 24 : 0));
    }
    device.taken();  // the hint that told of the refusal
    auto record = CCSafeObject<PushRecordCommand>::adopt(new PushRecordCommand("", "data"));
    // A reply to another command is left alone, and Java's cache of pushes must stay as it is.
    CHECK_FALSE(record->onHandleRecieve(answer("other", false)));
    CHECK(device.taken() == Calls{});
    CHECK(record->onHandleRecieve(answer("push.record", false)));
    CHECK(device.taken() == Calls{"Jni.clearPushCache()"});
}

TEST_CASE("free speed-up times add up, and early alliance marches end with their stage") {
    Device device;
    GlobalData* data = GlobalData::shared();
    data->freeSpeedUpTime = 300;
    effectState().effectMap = {{222, 59.6f}, {221, 0.5f}, {232, 0.5f}};
    // 300 and 59.6 make 359.6, and the fraction is cut off, not rounded.
    CHECK(QJCommonUtils::getBuildingFreeTime() == 359);
    CHECK(QJCommonUtils::getScienceFreeTime() == 0);
    // The two halves are added before the fraction is cut off; cut one by one they would give 0.
    // The 300 seconds count only for buildings.
    CHECK(QJCommonUtils::getNewScienceFreeTime() == 1);
    struct {
        // The start is in seconds and now in milliseconds: 600 ends at 600000, and only the
        // millisecond after it is allowed. -1 means no stage is set. The last case gives 1.6e12,
        // which would overflow if it were multiplied in 32 bits.
        int start;
        double now;
        bool allowed;
    } marches[] = {{-1, 0, true}, {600, 600000, false}, {600, 600001, true}, {1600000000, 1.6e12, false}};
    for (auto [start, now, allowed] : marches) {
        data->teamMarchStartTime = start;
        CHECK(QJCommonUtils::checkAdvancedMassInUnionStage(now) == allowed);
    }
}

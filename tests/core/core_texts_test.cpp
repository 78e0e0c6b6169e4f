// Texts, configuration and formatting, as every window reads them.
#include "Ext/CCCommonUtils.h"
#include "Ext/CCDevice.h"
#include "Ext/LocalController.h"
#include "Ext/LocalTextController.h"
#include "Ext/cipherSettings.h"
#include "engine/base/log.h"
#include "engine/host/java_bridge.h"
#include "engine/host/settings.h"
#include "engine/host/zip.h"
#include "records/GlobalData.h"
#include "tests/test.h"
#include <filesystem>
#include <unistd.h>

namespace fs = std::filesystem;

namespace {
// A game of its own in a folder: what is packaged, what was downloaded, and its settings.
struct Home {
    // The process id keeps test programs that run at the same time out of each other's folders.
    std::string folder = fs::temp_directory_path() / ("texts" + std::to_string(getpid())), packaged = folder + "/game/",
                writable = folder + "/home/";
    std::vector<std::string> warnings;
    Home() {
        fs::remove_all(folder);
        for (auto* part : {"game/local", "game/localRelease", "home"}) fs::create_directories(folder + "/" + part);
        FileUtils::getInstance().setRoots(packaged, writable);
        UserDefault::getInstance().open(folder + "/settings");
        // Keeps warnings and errors only, so tests can count them. The sink holds this, so the
        // destructor has to remove it.
        setLogSink([this](LogLevel level, std::string_view text) {
            if (level >= LogLevel::warn) warnings.emplace_back(text);
        });
    }
    ~Home() {
        setLogSink(nullptr);
        fs::remove_all(folder);
        FileUtils::getInstance().setRoots("./", "./");
        FileUtils::getInstance().purgeCachedEntries();
    }
    void file(const std::string& name, std::string_view content) {
        REQUIRE(FileUtils::write(folder + "/" + name, content));
        // The paths found earlier are forgotten, or a download written now could stay hidden
        // behind the packaged file.
        FileUtils::getInstance().purgeCachedEntries();
    }
};

// Builds a packed file: the marks EF FE, units as two bytes with the high one first, then the
// deflated text, XORed with a key of 8 bytes over and over. units states the room for the unpacked
// text; 9000 characters are too many for 1.
std::string packed(std::string_view content, int units) {
    Bytes bytes = deflateBytes(content.data(), content.size());
    std::string file{char(0xEF), char(0xFE), char(units >> 8), char(units)};
    for (size_t i = 0; i < bytes.size(); ++i) file += char(bytes[i] ^ cipherSettings().packing[i % 8]);
    return file;
}

template <class... Args>
concept Fits = requires(CCINIParser table, Args... arguments) { table.getObjectByKey("1", "1", arguments...); };
}

TEST_CASE("text files are read as they are written") {
    CCINIParser table;
    table.parse(
        "a=b=c\r\n a = b \n   \nno text\n\nempty=\n=nobody\ntwice=1\ntwice=2\nlines=one\\ntwo\nrich=spend $50 gold$ now\nlast={0} has {1}{0}");
    // A line is cut at its first =, so a is b=c, and spaces beside it belong to key and text.
    // Lines without = or without a key give no text, the later of two equal keys wins, and a
    // written \n becomes a line break.
    struct {
        const char *key, *text;
    } cases[] = {
        {"a", "b=c"}, {" a ", " b "}, {"no text", ""}, {"empty", ""}, {"", ""}, {"twice", "2"}, {"lines", "one\ntwo"}, {"absent", ""}};
    for (auto& c : cases) CHECK_MESSAGE(table.getObjectByKey(c.key) == c.text, c.key);
    CHECK(table.count() == 8);

    // The second argument says how many values are filled in; {1} stays as written when the count
    // is 1 or the value is null.
    CHECK(table.getObjectByKey("last", "2", "A", "B") == "A has BA");
    CHECK(table.getObjectByKey("last", "1", "A", "B") == "A has {1}A");
    CHECK(table.getObjectByKey("last", "2", "A", nullptr) == "A has {1}A");
    // Values go in one after another: {0} becomes {1}, which the next value then fills, so all
    // three places show it.
    CHECK(table.getObjectByKey("last", "2", "{1}", "x\\ny") == "x\ny has x\nyx\ny");
    // The dollar signs part plain from highlighted text, and the space before the first moves into
    // the highlighted part.
    CHECK(table.getHighlightStringVector("rich") == std::vector<std::string>{"spend", " 50 gold", " now"});
    CHECK(table.getHighlightStringVector("absent").empty());
    static_assert(Fits<const char*> && Fits<char*, std::nullptr_t>);
    static_assert(!Fits<int> && !Fits<std::string>);  // they would be read as pointers
}

TEST_CASE("a downloaded text file counts, until it is damaged") {
    Home home;
    home.file("game/local/text_en.ini", "1=packaged\n2={0} men in {1}");
    auto* texts = LocalTextController::shared();
    texts->setLanguage("en");
    CHECK(lang("1") == "packaged");
    CHECK(lang("2", 12, std::string("York")) == "12 men in York");

    std::string download = packed("1=downloaded", 1);
    home.file("home/text_en.ini", download);
    texts->initINIInfo();
    CHECK(lang("1") == "downloaded");
    // A download replaces the whole packaged file, so a key it lacks is empty.
    CHECK(lang("2") == "");

    std::string tooLarge = packed("1=" + std::string(9000, 'x'), 1), bent = download;
    bent[9] ^= 1;
    // Too large for its units, one bit changed, cut short, a head alone, half a head and an empty
    // file: each must fall back to the packaged text with a single warning.
    for (std::string damaged :
         {tooLarge, bent, download.substr(0, 12), std::string("\xEF\xFE\xFF\xFF"), std::string("\xEF\xFE"), std::string()}) {
        home.file("home/text_en.ini", damaged);
        home.warnings.clear();
        texts->initINIInfo();
        CHECK(lang("1") == "packaged");
        CHECK(home.warnings.size() == 1);
    }
}

// Only en and zh_CN have files. The chosen language goes before the device's, and either falls
// back to en if it has no file: de on a zh_CN device gives en, not zh_CN.
TEST_CASE("the language of the texts") {
    Home home;
    home.file("game/local/text_en.ini", "1=yes");
    home.file("game/local/text_zh_CN.ini", "1=\u662f");
    auto& settings = UserDefault::getInstance();
    auto* texts = LocalTextController::shared();
    // clang-format off
    struct { const char *device, *mapped, *chosen, *used; } cases[] = {
        {"fr_FR", "fr", "", "en"},  {"zh-Hans-CN", "zh_CN", "", "zh_CN"}, {"zh-Hant-TW", "zh_TW", "", "en"}, {"fa_IR", "pr", "", "en"},
        {"xx", "en", "", "en"},     {"en_GB", "en", "zh_CN", "zh_CN"},    {"zh_CN", "zh_CN", "de", "en"},
    };
    // clang-format on
    for (auto& c : cases) {
        INFO(c.device, " ", c.chosen);
        JavaBridge::getInstance().provide("org/orlix/ext/Device", "getLanguage", [&](auto&) { return JavaValue(std::string(c.device)); });
        // CCDevice keeps the answer, so without this the first case's language would serve for
        // all.
        CCDevice::forgetAnswers();
        CHECK(LocalTextController::getLanguageFileNameBasedOnUserSystem() == c.mapped);
        texts->setLanguage(c.chosen);
        settings.setStringForKey("current-version-code", "1.2");
        CHECK(texts->getLanguageFileName() == c.used);
        CHECK(lang("1") == (std::string(c.used) == "en" ? "yes" : "\u662f"));
        CHECK(settings.getStringForKey("preferred-language") == c.used);
    }
    settings.setStringForKey("preferred-language", "de");
    // The provider refers to a loop variable that is gone, and the shared texts outlive this test,
    // so both are put back.
    JavaBridge::getInstance().provide("org/orlix/ext/Device", "getLanguage", nullptr);
    CCDevice::forgetAnswers();
    texts->setLanguage("en");
}

TEST_CASE("configuration: records, groups and damaged files") {
    Home home;
    home.file("game/localRelease/database.local.xml",
              "<?xml version='1.0'?><!-- all --><Database a='1'><Group kind='goods'><Item id='9' name='a &amp; b'/><Item id='10'/><Item/>"
              "<Item id='3' x='1' y='2'/></Group><Other id='11'/><Group id='more'><Thing id='3' x='5'/></Group></Database>");
    auto* config = LocalController::shared();
    config->init();
    CHECK(CCCommonUtils::getPropById("9", "name") == "a & b");
    // 11 has an id but stands outside a group, so it is not read.
    CHECK(CCCommonUtils::getPropById("11", "id") == "");
    CHECK(CCCommonUtils::getPropById("3", "y") == "");  // the later record of an id replaces the whole earlier one
    CHECK(config->getObjectByKey("3")->getInt("x") == 5);
    CHECK(config->getGroupByKey("goods")->allKeys() == std::vector<std::string>{"9", "10", "3"});
    // Lookup by id and by group differ when an id comes twice: the group goods still holds its own
    // record 3, with x 1, while the id leads to the later one, with x 5.
    CHECK(config->getGroupByKey("goods")->getDictionary("3")->getInt("x") == 1);
    CHECK(config->getObjectByKey("9") == config->getGroupByKey("goods")->getDictionary("9"));
    CHECK(config->getObjectByKey("absent")->count() == 0);
    CHECK(config->getGroupByKey("absent")->count() == 0);
    for (int type : {17, 38, 40, -1}) CHECK(config->getObjectByKey("9", type)->count() == 0);

    auto& settings = UserDefault::getInstance();
    settings.setStringForKey("current-app-version-code", "1.2.3");
    settings.setStringForKey("current-version-code", "1.2.9");
    for (int i = 0; i < 3; ++i) config->init();
    CHECK(GlobalData::shared()->downloadedXmlVersion == "1.2.3|0");

    home.file("home/database.local.xml", packed("<D><Group id='g'><Item id='9' name='new'/></Group></D>", 1));
    config->init();
    CHECK(CCCommonUtils::getPropById("9", "name") == "new");
    CHECK(GlobalData::shared()->downloadedXmlVersion == "1.2.9|0");

    std::string deep;
    // 100000 groups inside each other would use up the stack of a reader that calls itself for
    // each level without a limit.
    for (int i = 0; i < 100000; ++i) deep += "<Group id='9'>";
    for (auto& damaged : {deep,
                          std::string("<D><Item id='9'/><Group/></D>"),
                          std::string("<D><Group id='g'><Item id='9' name='half'/></Gr"),
                          std::string("\xEF\xFE\1\1xx")}) {
        // The name half stands before the cut, yet must not show: a damaged file leaves no records
        // behind.
        home.file("home/database.local.xml", damaged);
        config->init();
        CHECK(CCCommonUtils::getPropById("9", "name") == "a & b");
    }
    // Sound but empty, unlike the files above, so it does replace the packaged one.
    home.file("home/database.local.xml", "<D/>");
    config->init();
    CHECK(config->getObjectByKey("9")->count() == 0);
}

TEST_CASE("a merged file replaces records, a damaged one nothing") {
    Home home;
    home.file("game/localRelease/database.local.xml", "<D><Group id='skills'><Item id='1' v='old'/><Item id='2' v='old'/></Group></D>");
    home.file("game/localRelease/newLocalheroSkill.xml", "<D><Group id='skills'><Item id='1' v='new'/></Group></D>");
    auto* config = LocalController::shared();
    config->init();
    config->loadNewLocalHeroSkill();
    CHECK(CCCommonUtils::getPropById("1", "v") == "new");
    CHECK(CCCommonUtils::getPropById("2", "v") == "old");
    // The merged group takes the place of the old one and holds just record 1, while record 2 can
    // still be found by its id.
    CHECK(config->getGroupByKey("skills")->count() == 1);
    home.file("home/newLocalheroSkill.xml", "<D><Group id='skills'><Item id='2' v='new'/>");
    config->loadNewLocalHeroSkill();
    CHECK(CCCommonUtils::getPropById("2", "v") == "old");
}

TEST_CASE("the game's own texts and configuration can be read") {
    FileUtils::getInstance().setRoots(BUILD_DIR "/data/", "/nowhere/");
    CCSafeObject<CCINIParser> texts[2];
    for (int i : {0, 1}) {
        std::string file = std::string("local/text_") + (i ? "zh_CN" : "en") + ".ini";
        texts[i] = CCINIParser::parseWithFile(file, file);
        REQUIRE(texts[i]);
    }
    CHECK(texts[0]->count() == texts[1]->count());
    auto* config = LocalController::shared();
    config->init();
    Dictionary* goods = config->getGroupByKey("goods");
    // getGroupByKey gives an empty group for an unknown name, and the loop would then pass without
    // a single check.
    REQUIRE(goods->count() > 0);
    for (auto& [id, record] : *goods) {
        INFO(id.view());
        for (auto& table : texts) CHECK(table->getObjectByKey(CCCommonUtils::getPropById(std::string(id.view()), "name")) != "");
    }
    FileUtils::getInstance().setRoots("./", "./");
}

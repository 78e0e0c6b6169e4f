// The common helpers: numbers, times, cutting of texts, switches.
#include "Ext/CCCommonUtils.h"
#include "Ext/CCDevice.h"
#include "Ext/LocalTextController.h"
#include "Ext/utils/written.h"
#include "engine/base/clock.h"
#include "engine/host/files.h"
#include "engine/host/java_bridge.h"
#include "engine/host/settings.h"
#include "records/GlobalData.h"
#include "tests/test.h"

using namespace CCCommonUtils;
using Texts = std::vector<std::string>;

namespace {
struct GameTexts {  // the finished data
    GameTexts() {
        FileUtils::getInstance().setRoots(BUILD_DIR "/data/", "/nowhere/");
        // The texts are shared and may come from other roots, so they are read again after the
        // roots change.
        LocalTextController::shared()->initINIInfo();
    }
    ~GameTexts() { FileUtils::getInstance().setRoots("./", "./"); }
};
}

TEST_CASE("numbers as the game shows them") {
    // The limits of each form: CC_ITOA rounds 2.6 to 3, CC_ITOA_K leaves -5000 unshortened, and
    // CC_SECTOA writes days only above 86400 seconds, so a full day is still 24:00:00.
    // getFormatValue keeps two decimals without closing zeros and gives plus only above 0, so 0 is
    // shown with a minus. format must return a text of over 200000 characters whole.
    struct {
        std::string shown;
        const char* wanted;
    } cases[] = {
        {CC_ITOA(-5), "-5"},
        {CC_ITOA(1e15), "1000000000000000"},
        {CC_ITOA(2.6f), "3"},
        {CC_ITOA(12345678901L), "12345678901"},
        {CC_ITOA_K(999), "999"},
        {CC_ITOA_K(1500), "1.5K"},
        {CC_ITOA_K(1000000), "1.0M"},
        {CC_ITOA_K(INT64_MAX), "9.2E"},
        {CC_ITOA_K(-5000), "-5000"},
        {CC_CMDITOA(999), "999"},
        {CC_CMDITOA(1000), "1,000"},
        {CC_CMDITOA(-123456), "-123,456"},
        {CC_CMDITOAL(-1234567890123), "-1,234,567,890,123"},
        {CC_SECTOA(-1), "00:00:00"},
        {CC_SECTOA(1450), "00:24:10"},
        {CC_SECTOA(86400), "24:00:00"},
        {CC_SECTOA(86401), "1d 00:00:01"},
        {CC_SECTOA(176400), "2d 01:00:00"},
        {getResourceStr(-5), "0"},
        {getResourceStr(1234567), "1,234,567"},
        {getFormatValue(2.11f), " +2.11"},
        {getFormatValue(2.10f), " +2.1"},
        {getFormatValue(12), " +12"},
        {getFormatValue(-3), " -3"},
        {getFormatValue(0), " -0"},
        {getFormatValue(1.999f), " +2"},
        {format("%s %03d", std::string(200000, 'x').c_str(), 7).substr(199999), "x 007"},
    };
    for (auto& c : cases) CHECK(c.shown == c.wanted);
    CHECK(itoa(7) == itoa(7));
}

TEST_CASE("times with their units") {
    GameTexts texts;
    std::string minute = lang("105590"), hour = lang("105591"), day = lang("105592"), ago = " " + lang("105593");
    // Without the texts both sides of each check would lack their units and agree.
    REQUIRE(minute != "");
    // changeTimeAddUnit shows 59 seconds as one minute and drops what is smaller beside days:
    // 90061 is a day, an hour, a minute and a second, shown as 1 day. getLanguageFormatTime rounds
    // down: 7199 seconds are one hour.
    struct {
        std::string shown, wanted;
    } cases[] = {
        {changeTimeAddUnit(59), "1" + minute},
        {changeTimeAddUnit(3600), "1" + hour},
        {changeTimeAddUnit(3660), "1" + hour + ":1" + minute},
        {changeTimeAddUnit(90061), "1" + day},
        {getLanguageFormatTime(30), "1" + minute + ago},
        {getLanguageFormatTime(7199), "1" + hour + ago},
        {getLanguageFormatTime(2e5), "2" + day + ago},
        {timeStampToUTCDate(951782405), "2000-02-29  00:00:05"},
    };
    for (auto& c : cases) CHECK(c.shown == c.wanted);
}

TEST_CASE("amounts, levels and times are written one way in each language") {
    using namespace written;
    GameTexts texts;
    // change(0) and percentChange(-0.001) write nothing, and percent(-0.001) is 0% with no minus.
    // span shows its largest unit and the one right below it: 86400 + 59 x 60 has no full hour
    // beside the day, so it is just 1d.
    struct {
        // Kept as functions, not as texts, since they run once in English and again after the
        // language has changed.
        std::string (*write)();
        const char *english, *chinese;
    } cases[] = {
        {[] { return brief(-1500); }, "-1.5K", "-1.5K"},
        {[] { return change(338000) + change(0) + change(-1200); }, "+338,000-1,200", "+338,000-1,200"},
        {[] { return percent(12.5) + percent(29.999) + percent(-0.001); }, "12.5%30%0%", "12.5%30%0%"},
        {[] { return percentChange(2.25) + percentChange(-0.001) + percentChange(-3); }, "+2.25%-3%", "+2.25%-3%"},
        {[] { return level(12); }, "Lv. 12", "12级"},
        {[] { return perHour(6716); }, "6,716/h", "6,716/小时"},
        {[] { return countdown(176400); }, "2d 01:00:00", "2天 01:00:00"},
        {[] { return span(-5); }, "0s", "0秒"},
        {[] { return span(90); }, "1m 30s", "1分钟30秒"},
        {[] { return span(86400 + 59 * 60); }, "1d", "1天"},
        {[] { return span(36 * 3600); }, "1d 12h", "1天12小时"},
    };
    for (auto& c : cases) CHECK(c.write() == c.english);
    LocalTextController::shared()->setLanguage("zh_CN");
    for (auto& c : cases) CHECK(c.write() == c.chinese);
    LocalTextController::shared()->setLanguage("en");
}

TEST_CASE("versions are compared by their numbers") {
    JavaBridge::getInstance().provide("org/orlix/ext/Device", "getVersionName", [](auto&) { return JavaValue(std::string("1.10.2")); });
    CCDevice::forgetAnswers();
    // compareVersion gives 1 for equal, 0 when the first is higher, by number, as 10 is above 9,
    // and 2 otherwise. 2 also stands for versions that cannot be compared, such as 1.1 with its
    // two parts; checkVersion and checkIsUpdate are then both false.
    struct {
        const char* other;
        int against;
        bool reached, outdated;
    } cases[] = {{"1.10.2", 1, true, false},
                 {"1.9.9", 0, true, false},
                 {"1.10.3", 2, false, true},
                 {"2.0.0", 2, false, true},
                 {"1.1", 2, false, false},
                 {"", 2, false, false}};
    for (auto& c : cases) {
        INFO(c.other);
        CHECK(compareVersion("1.10.2", c.other) == c.against);
        CHECK(checkVersion(c.other) == c.reached);
        CHECK(checkIsUpdate(c.other) == c.outdated);
    }
    JavaBridge::getInstance().provide("org/orlix/ext/Device", "getVersionName", nullptr);
    CCDevice::forgetAnswers();
}

TEST_CASE("texts are cut") {
    CHECK(splitString("a;;b", ";") == Texts{"a", "b"});
    CHECK(splitString(",a,b,", ",") == Texts{"a", "b"});
    CHECK(splitString(",", ",").empty());
    CHECK(splitString("a|b;c", ";|") == Texts{"a", "b", "c"});
    CHECK(splitString("a;b", "") == Texts{"a;b"});
    // split keeps empty parts where splitString drops them, and an empty text still gives one
    // part.
    CHECK(split("a;;b", ";")->count() == 3);
    CHECK(split("", ";")->count() == 1);
    CHECK(split("a;b", "")->count() == 1);
    CHECK(getPointByString("12;30", ";") == Vec2(12, 30));
    CHECK(getPointByString("", ";") == Vec2());
    std::string text = "aa";
    StringReplace(text, "a", "aa");
    // Each a was replaced once, as inserted text is not searched again; an empty search text
    // changes nothing.
    StringReplace(text, "", "x");
    CHECK(text == "aaaa");

    const std::string mixed = "a\u00e9\u4e2db";
    CHECK(subStrByUtf8(mixed, 1, 2) == "\u00e9\u4e2d");
    CHECK(subStrByUtf8(mixed, 3, 9) == "b");
    CHECK(subStrByUtf8(mixed, 4, 1) == "");
    CHECK(formatStrByLen(mixed, 7) == mixed);
    // The length is counted in bytes, here 1 + 2 + 3 + 1. A character begun below the limit is
    // kept whole: after 3 bytes the limit of 4 still lets the next 3 in.
    CHECK(formatStrByLen(mixed, 4) == "a\u00e9\u4e2d...");  // whole characters
    CHECK(formatStrByLen("\u4e2d\xE4", 3) == "\u4e2d...");  // a cut-off last one
}

TEST_CASE("switches and server lists") {
    GlobalData* data = GlobalData::shared();
    data->serverSwitchMap = {{"on", "1"}, {"off", "0"}, {"odd", "11"}};
    CHECK(checkIsOpenByKey("on"));
    // Only the exact text 1 opens a switch, not 11.
    for (auto* key : {"off", "odd", "absent"}) CHECK_FALSE(checkIsOpenByKey(key));
    data->serverSwitchMap.clear();

    auto& settings = UserDefault::getInstance();
    int home = std::exchange(data->playerInfo->serverId, 7);
    // isSwitchOn parts its list at ; and compares the number in account_zone, while
    // isOnlineServerId parts at , and compares the player's serverId. So 1-5;7 holds zone 7 but
    // not server 7, and 1-5,7 the reverse. A list with no entries is off for zones but open for
    // servers.
    struct {
        const char* list;
        bool zoneSeven, homeSeven;
    } cases[] = {{"all", true, true},
                 {"close", false, false},
                 {"1-5;7", true, false},
                 {"1-5;8", false, false},
                 {"1-5,7", false, true},
                 {"6-9", true, true},
                 {"", false, true},
                 {",,", false, true},
                 {"-", false, true}};
    for (auto& c : cases) {
        INFO(c.list);
        settings.setStringForKey("account_zone", "MUV7");
        CHECK(isSwitchOn(c.list) == c.zoneSeven);
        settings.setStringForKey("account_zone", "");
        CHECK(isSwitchOn(c.list) == (std::string(c.list) == "all"));
        CHECK(isOnlineServerId(c.list) == c.homeSeven);
    }
    data->playerInfo->serverId = home;
}

// Two players in processes of their own and a server in a third, in real time, by taps alone.
#include "Ext/ciphers.h"
#include "engine/base/convert.h"
#include "engine/host/files.h"
#include "engine/host/json.h"
#include "engine/host/settings.h"
#include "engine/host/zip.h"
#include "tests/makeZip.h"
#include "tests/processes.h"
#include "tests/test.h"
#include <filesystem>
#include <map>

namespace {
constexpr const char *kAnna = "Commander1001", *kBen = "Commander1002";  // by the order in which they came

void enterCity(PlayerProcess& player) {
    player.see("m_homeBG");
    player.play("wait 1; close");
}
void goOut(PlayerProcess& player, bool firstTime) {
    player.press("m_homeBG", "WorldMapView");
    if (firstTime) {
        player.see("Allie");
        player.play("wait 0.5; close");
    }
    player.see("m_xCoordText");
}
void openChat(PlayerProcess& player, const std::string& channel) {
    player.press("m_chatBG", channel);
    player.press(channel, "m_input");
}
void say(PlayerProcess& player, const std::string& words) {
    player.write("m_input", words);
    player.press("m_sendBtn", "m_msgLabel");
}
std::string tileOf(PlayerProcess& player, int beside) {  // whose own city is in the middle of the map
    return fmt::format("tile:{},{}", std::stoi(player.read("m_xCoordText")) - beside, std::stoi(player.read("m_yCoordText")) - beside);
}
}

TEST_CASE("two players meet, found an alliance, help each other, part, and fight; the server dies in between") {
    const std::vector<std::string> grownCities{"--sample", "5"};
    auto server = std::make_unique<ServerProcess>(grownCities);
    PlayerProcess anna("anna");
    enterCity(anna);
    PlayerProcess ben("ben");
    enterCity(ben);

    openChat(anna, "m_tab0");
    say(anna, "Is anybody out there?");
    openChat(ben, "m_tab0");
    ben.see("Is anybody out there?");
    say(ben, "I am. Join me!");
    anna.see("I am. Join me!");
    ben.play("close");
    ben.press("m_allianceKuang", "QJAlertAddAllianceView");
    ben.press("m_close", "m_btnAlliance");
    ben.press("m_btnAlliance", "m_nameBox");
    ben.write("m_nameBox", "East Watch\\n");
    ben.press("m_btnCreate", "AllianceInfoView");
    ben.play("close");

    anna.play("close");
    anna.press("m_allianceKuang", "QJAlertAddAllianceView");
    anna.press("m_close", "m_searchBox");
    anna.write("m_searchBox", "East Watch\\n");
    anna.press("m_btnSearch", "alliance:EAS");
    anna.press("alliance:EAS", "m_joinAlliance");
    anna.press("m_joinAlliance", "AllianceInfoView");
    anna.play("close");

    // He finds her a place beside his city.
    ben.press("m_allianceKuang", "m_memberSpr");
    ben.press("m_memberSpr", "group:1");
    ben.press("group:1", std::string("lord:") + kAnna);
    ben.press(std::string("lord:") + kAnna, "move");
    ben.press("move", "m_btnOk");
    ben.press("m_btnOk", "Invitation sent.");
    anna.press("m_mailBG", "Invitation to relocate");
    anna.press("Invitation to relocate", "m_acceptBtn");
    anna.press("m_acceptBtn", "Allie");  // it is her first look at the map
    anna.press("Allie", "m_titleText");
    anna.press("m_titleText", "MoveCityPopUpView");
    anna.press("m_moveBtn", "m_btnOk");
    anna.play("wait 0.5; tap m_btnOk");
    anna.seeNoMore("MoveCityPopUpView");

    const std::string hers = tileOf(anna, 1);

    // She helps him with his headquarters, whose level 6 ends his shield.
    ben.play("close; wait 0.5");
    ben.press("400000000", "m_btn1");
    ben.press("m_btn1", "m_upBtn");
    ben.press("m_upBtn", "m_btnOk");
    ben.press("m_btnOk", "m_helpBtn");
    ben.press("m_helpBtn", "Your alliance has been asked for help.");
    anna.press("m_allianceHelpAll", "m_helpBtn");
    anna.play("wait 0.5; tap m_helpBtn");
    ben.see(std::string(kAnna) + " has helped you");
    anna.play("close");
    ben.press("400000000", "m_btn5");
    ben.press("m_btn5", "Use");
    ben.play("wait 0.5; tap Use; wait 0.5; tap Use; wait 0.5; tap Use");
    ben.press("Free", "Headquarters upgraded");
    ben.play("close; wait 1; close; wait 0.5");

    // Her goods and his soldiers are on their way when the server dies.
    goOut(ben, true);
    const std::string his = tileOf(ben, 1);
    anna.press(his, "aid");
    anna.press("aid", "amount:0");
    anna.write("amount:0", "4000\\n");
    anna.press("m_btnTrade", "BuildQueueView");
    ben.press(hers, "reinforce");
    ben.press("reinforce", "YuanJunTipView");
    ben.press("m_sendBtn", "m_marchBtn");
    ben.press("m_marchBtn", "BuildQueueView");
    server = nullptr;
    server = std::make_unique<ServerProcess>(grownCities);
    openChat(ben, "m_tab1");
    openChat(anna, "m_tab1");
    anna.write("m_input", "Are you still there?");
    for (int i = 0; i < 30 && !ben.sees("Are you still there?"); ++i) {
        anna.tryOut("tap m_sendBtn");
        ben.tryOut("until Are you still there? 4");
    }
    ben.play("close");
    ben.see("Recall");  // they have come to her city
    ben.press("m_mailBG", "+2,920");

    // She leaves, and comes for his stores.
    anna.play("close");
    anna.press("m_allianceKuang", "m_managerSpr");
    anna.press("m_managerSpr", "entry:115039");
    anna.press("entry:115039", "m_btnOk");
    anna.press("m_btnOk", "m_xCoordText");
    anna.seeNoMore("BuildQueueView");  // she has one march, and it is bringing her carts home
    anna.press(his, "scout");
    anna.press("scout", "m_btnOk");
    anna.press("m_btnOk", "m_btnScout");
    anna.press("m_btnScout", "BuildQueueView");
    anna.press("m_mailBG", std::string("Scouted: (EAS)") + kBen);
    anna.press("Reports", "Target scouted");
    anna.press("Target scouted", "Can be taken");
    anna.play("close");
    anna.seeNoMore("BuildQueueView");
    anna.press(his, "attack");
    anna.press("attack", "m_marchBtn");
    anna.press("m_marchBtn", "BuildQueueView");
    anna.press("m_mailBG", "Nobody came back to tell the story.");
    anna.press("Reports", "Attackers wiped out");
    anna.press("Attackers wiped out", std::string("You vs. (EAS)") + kBen);
    ben.see("Killed 1,400");
    ben.press("Reports", "Killed 1,400");
    ben.press("Killed 1,400", std::string(kAnna) + " vs. My city");
}

TEST_CASE("who has played alone joins a server all the same") {
    PlayerProcess("carl", "").see("m_homeBG");
    const ServerProcess server;
    PlayerProcess carl("carl");
    carl.see("m_homeBG");
}

TEST_CASE("a server knows its players at any address, who runs it from his own home too, and no other one is told of them") {
    const std::string first = ServerProcess::address(), second = "127.251" + first.substr(first.find('.', 4));
    // The devices that servers know him by, and their number for him.
    const auto play = [](const std::string& name, const std::string& server) {
        PlayerProcess player(name, server);
        player.see("m_homeBG");
        player.quit();
        std::map<std::string, std::string> known;
        for (const auto& folder : std::filesystem::directory_iterator(player.home + "/servers")) {
            UserDefault settings;
            settings.open(folder.path() / "settings");
            if (const auto device = FileUtils::read(folder.path() / "LocalDeviceUid.bin"))
                known[std::string(asText(*device))] = settings.getStringForKey("game_uid");
        }
        return known;
    };
    const auto alone = play("server", "");
    REQUIRE(alone.size() == 1);
    std::map<std::string, std::string> guest;
    {
        const ServerProcess server;
        CHECK(play("server", first) == alone);
        guest = play("eve", first);
        REQUIRE(guest.size() == 1);
        CHECK(guest.begin()->second != alone.begin()->second);
    }
    {
        const ServerProcess server({"--listen", second});
        CHECK(play("eve", second) == guest);
    }
    const ServerProcess stranger({}, "stranger");
    CHECK(play("eve", first).size() == 2);
}

TEST_CASE("a joined server's own scripts run only by the player's word") {
    const ServerProcess server;
    const std::string packages = server.home + "/packages/", folder = server.home + "/unpacked/";
    const std::string shipped = BUILD_DIR "/data/server/packages/",
                      edition = Value::parse(asText(*FileUtils::read(shipped + "login.json")))["luaVersion_v3"].asString();
    ZipFiles files;
    REQUIRE(unzip(shipped + "qh/lua/lua_" + edition + ".zip", [&](const ZipEntry& entry) { return folder + entry.name; }));
    for (const auto& file : std::filesystem::recursive_directory_iterator(folder))
        if (file.is_regular_file())
            files.emplace_back(file.path().string().substr(folder.size()),
                               replaceAll(std::string(asText(*FileUtils::read(file.path()))), '"' + edition + '"', "\"of the server\""));
    FileUtils::makeFolder(packages + "qh/lua/");
    const std::pair<std::string, bool> rows[] = {{edition, false}, {edition, true}, {edition, false}, {"2.0.0", true}};
    for (auto& [version, trusts] : rows) {
        INFO(version, " ", trusts);
        const std::string archive = packages + "qh/lua/lua_" + version + ".zip";
        makeZip(archive, files);
        FileUtils::write(
            packages + "login.json",
            fmt::format(R"({{"luaVersion_v3":"{}","luaCode_v3":"{}","update":[]}})", version, md5Hex(asText(*FileUtils::read(archive)))));
        PlayerProcess hal("hal", ServerProcess::address(), trusts ? std::vector<std::string>{"--trust"} : std::vector<std::string>());
        hal.see("m_homeBG");
        hal.play("wait 1; close; open script.offer");
        hal.see("m_editionLabel");
        CHECK(hal.read("m_editionLabel") == (trusts ? "Edition of the server" : "Edition " + edition));
        CHECK(hal.log().find("play with --trust") != std::string::npos);  // since the first time
        hal.quit();
    }
}

TEST_CASE("a speed-up counts though the game is closed at once") {
    const std::string toSpeedUps = "tap 400000000; until Speed up 4; wait .5; tap Speed up; until AcceleratePropsView 4; wait 1; ";
    const std::vector<std::string> grownCity{"--sample", "12"};
    {
        PlayerProcess dora("dora", "", grownCity);
        dora.see("m_homeBG");
        dora.play("server item 200200 5; close; wait 1; close; tap 400000000; wait 2; tap Upgrade; wait 2; tap m_upBtn; wait 2; close; "
                  "wait 1; tap 400000000; wait 2; " +
                  toSpeedUps + "tap Use");
        CHECK(dora.read("m_numLabel") == "4");
        dora.quit();
    }
    PlayerProcess dora("dora", "", grownCity);
    dora.see("m_homeBG");
    dora.play("wait 1; close; wait 1; close; " + toSpeedUps);
    CHECK(dora.read("m_numLabel") == "4");
}

TEST_CASE("what was told just before the game was closed isn't told again") {
    const std::vector<std::string> grownCity{"--sample", "12"};
    {
        PlayerProcess gina("gina", "", grownCity);
        gina.see("m_homeBG");
        gina.play("server alliance rank 4; server alliance expel");
        gina.see("YesNoDialog");
        gina.quit();
    }
    PlayerProcess gina("gina", "", grownCity);
    gina.see("m_homeBG");
    gina.play("wait 3");
    CHECK_FALSE(gina.sees("YesNoDialog"));
}

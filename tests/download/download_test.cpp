#include "engine/host/download.h"
#include "Ext/CCSafeNotificationCenter.h"
#include "Ext/GUI/PopupViewController.h"
#include "controller/core/SceneController.h"
#include "controller/download/UpdateManager.h"
#include "desktop/screen_names.h"
#include "engine/gfx/sprite_frame.h"
#include "engine/host/settings.h"
#include "records/GlobalData.h"
#include "tests/contentServer.h"
#include "tests/game.h"
#include "tests/ownData.h"
#include "tests/test.h"
#include "view/download/UpdatePopUp.h"

namespace {
using Outcome = Download::Outcome;
using Paths = std::vector<std::string>;

std::string setting(const char* key) { return UserDefault::getInstance().getStringForKey(key); }

struct Pack {
    std::string name, archive, md5;
    int type;
    Pack(const std::string& name, int type, const ZipFiles& files) : name(name), archive(zipped(files)), md5(md5Hex(archive)), type(type) {}
    std::string path(const char* platform = "android") const { return "/qj/lua/dr_" + name + md5 + "_" + platform + ".zip"; }
    std::string entry() const {
        return fmt::format(R"({{"type":{},"Name":"{}","Version":"1","Md5Ios":"","Md5Android":"{}","remove":true}})", type, name, md5);
    }
};
Pack areaPack(const std::string& sheet, const std::string& content = "art") {
    return {"update_" + sheet, kIslandPacks, {{"update_" + sheet + "/" + sheet + ".plist", content}}};
}
std::string listOf(const Paths& entries) { return fmt::format(R"({{"update":[{}]}})", fmt::join(entries, ",")); }

struct Listener : UpdateManagerDelegateProtocol {
    Paths heard;
    void onError(UpdateManager::UMErrorCode code) override { heard.push_back("error " + std::to_string(int(code))); }
    void onProgress(int percent) override {
        if (percent == 100) heard.push_back("100%");
    }
    void onSuccess() override { heard.push_back("success"); }
};
}

TEST_CASE("a download that fails in any way leaves what was installed, and nothing of its own") {
    Game game;
    const std::string good = zipped({{"art/a.txt", "new"}, {"art/deep/b.txt", std::string(3000, 'b')}});
    std::string damaged = zipped({{"art/a.txt", "new"}, {"art/b.txt", "0123456789 are the bytes that will be spoilt"}});
    damaged[damaged.find("art/b.txt") + 14] ^= 0x55;
    const struct {
        const char* what;
        std::string body;
        Outcome outcome;
        size_t missing = 0;
        bool wrongSum = false;
    } cases[] = {
        {"error page", "", Outcome::transfer},
        {"cut off", good, Outcome::transfer, 40},
        {"other bytes", good, Outcome::checksum, 0, true},
        {"no archive", "<html>Log in to the hotel's network</html>", Outcome::unpack},
        {"second entry damaged", damaged, Outcome::unpack},
        {"leads out", zipped({{"art/a.txt", "new"}, {"../escaped", "x"}}), Outcome::unpack},
        {"endless name",
         zipped({{"art/a.txt", "new"}, {"art/" + std::string(200, 'a') + "/" + std::string(200, 'b') + "/" + std::string(200, 'c'), "x"}}),
         Outcome::unpack},
        {"good", good, Outcome::done},
    };
    putFile("art/a.txt", "old");
    putFile("art/stale.txt", "old");
    for (auto& row : cases) {
        INFO(row.what);
        ContentServer server;
        if (!row.body.empty()) server.serve("/a.zip", row.body, row.missing);
        std::vector<Outcome> outcomes;
        download({.url = service::address("contentHost", "contentPort") + "/a.zip",
                  .archive = inHome("a.zip"),
                  .md5 = md5Hex(row.wrongSum ? "" : row.body),
                  .folder = inHome(""),
                  .replaces = inHome("art"),
                  .onDone = [&](Outcome outcome) { outcomes.push_back(outcome); }});
        game.wait(0.5);
        CHECK(outcomes == std::vector{row.outcome});
        const bool isDone = row.outcome == Outcome::done;
        CHECK(fileText("art/a.txt") == (isDone ? "new" : "old"));
        CHECK(FileUtils::exists(inHome("art/stale.txt")) != isDone);
        for (const char* left : {"a.zip", "a.zip.new", "a.zip.files", "escaped", "../escaped"})
            CHECK_FALSE(FileUtils::exists(inHome(left)));
    }
}

TEST_CASE("the island's packs come one by one behind their window, which then leads there") {
    Game game({.level = 25});
    ContentServer server;
    const Pack first = areaPack("First"), second = areaPack("Second"),
               shared("update_ccbi", kIslandPacks, {{"update_ccbi/update_ccbi.plist", ""}});
    server.serve(first.path(), first.archive);
    server.serve(second.path(), second.archive);
    server.serve(shared.path("ios"), shared.archive);
    server.announce(listOf(
        {first.entry(), second.entry(), shared.entry(), R"({"type":3,"Name":"off","Version":"0.0.0","Md5Ios":"","Md5Android":"1"})"}));
    const auto asked = [&] {
        Paths packs = server.asked;
        std::erase_if(packs, [](const std::string& path) { return path.find("/dr_update_") == path.npos; });  // the city's skins
        return packs;
    };
    game.logInAgain();
    CHECK(asked().empty());  // not before the player wants to go there

    SceneController::getInstance()->gotoScene(kIslandScene);
    auto* popup = dynamic_cast<UpdatePopUp*>(PopupViewController::getInstance()->getCurrentPopupView());
    REQUIRE(popup);
    popup->onUpdateState(50, 3145728, 1572864);
    CHECK(game.text("m_sizeLabel") == "1.50MB/3.00MB (1/3)");
    CHECK(game.text("m_percentLabel") == "50.00%");
    game.wait(3);
    CHECK(game.text("m_sizeLabel").ends_with("(2/3)"));
    CHECK_FALSE(game.find("m_infobtn"));
    game.play("until m_infobtn 5; tap m_infobtn; wait 3");
    CHECK(asked() == Paths{first.path(), second.path(), shared.path("ios")});
    CHECK(SceneController::getInstance()->currentSceneId == kIslandScene);

    // A pack whose files are gone is needed again.
    FileUtils::remove(inHome("update_Second"));
    CHECK(DynamicResourceFuDaoController::getInstance()->getNeedDownLoadFileNume(kIslandPacks) == 1);
    DynamicResourceFuDaoController::getInstance()->checkRes();
    game.wait(3);
    CHECK(DynamicResourceFuDaoController::getInstance()->onCheckResReady(kIslandPacks));
}

TEST_CASE("a wrong pack is asked for once more at the other host, then given up, and the window says so") {
    Game game({.level = 25});
    ContentServer server;
    const Pack bad = areaPack("Bad"), good = areaPack("Good");
    server.serve(bad.path(), good.archive);
    server.serve("/other" + bad.path(), good.archive);
    server.serve(good.path(), good.archive);
    service::set("contentRetryPort", service::text("contentPort") + "/other");
    server.announce(listOf({bad.entry(), good.entry()}));
    game.logInAgain();
    SceneController::getInstance()->gotoScene(kIslandScene);
    game.wait(8);
    REQUIRE(server.asked == Paths{bad.path(), "/other" + bad.path(), good.path()});
    CHECK(server.times[1] - server.times[0] == doctest::Approx(2).epsilon(0.1));
    CHECK(setting("update_Bad") == "");
    CHECK(setting("update_Good") == good.md5);
    CHECK(game.text("m_Loading") == lang("88400003"));
    CHECK_FALSE(game.find("m_infobtn"));
}

TEST_CASE("the login's own packs: only the newest record counts, and none leads to another folder or to what is the player's own") {
    Game game;
    ContentServer server;
    const auto skin = [](const char* art) {
        return Pack("skin",
                    kMainPacks,
                    {{"skin/skin.plist", art},
                     {"skin/_alpha_skin.pkm", ""},
                     {"skin/_alpha_skin_alpha.pkm", ""},
                     {"settings.new/x", ""},
                     {"./receipts", ""}});
    };
    Paths told;
    const auto ear = CCSafeObject<Ref>::adopt(new Ref);
    CCSafeNotificationCenter::getInstance()->add(
        ear, [&](Ref* name) { told.push_back(static_cast<String*>(name)->str()); }, "msg.dynamic.download.finish");
    for (const char* own : {"kept", "receipts"}) putFile(own, "1");
    UserDefault::getInstance().setStringForKey("preferred-language", "en");
    Paths wanted;
    for (const Pack& pack : {skin("old"), skin("new")}) {
        server.serve(pack.path(), pack.archive);
        Paths entries{pack.entry()};
        for (const char* name : {"", ".", "..", "skin/..", "a b", "settings", "preferred-language"})
            entries.push_back(Pack(name, kMainPacks, {{"x", ""}}).entry());
        server.announce(listOf(entries));
        game.logInAgain();
        game.wait(6);
        wanted.push_back(pack.path());
    }
    game.logInAgain();
    CHECK(server.asked == wanted);
    CHECK(told == Paths{"skin", "skin"});
    CHECK(fileText("skin/skin.plist") == "new");
    for (const char* own : {"kept", "receipts"}) CHECK(fileText(own) == "1");
    CHECK_FALSE(FileUtils::exists(inHome("settings.new")));
    CHECK(setting("preferred-language") == "en");
}

TEST_CASE("a downloaded sheet stays until its last user has gone") {
    Game game;
    FileUtils& files = FileUtils::getInstance();
    putFile("dresource/coat.pvr.ccz", files.getString("loading.png"));
    putFile("dresource/coat.plist",
            "<plist><dict><key>frames</key><dict><key>coat.png</key><dict><key>frame</key><string>{{0,0},{4,4}}</string></dict></dict>"
            "<key>metadata</key><dict><key>textureFileName</key><string>coat.pvr.ccz</string></dict></dict></plist>");
    for (auto [unload, isThere] : {std::pair(true, false), {false, true}, {false, true}, {true, true}, {true, false}}) {
        DynamicResourceController::getInstance()->loadNameTypeResource("coat", unload);
        CHECK((SpriteFrameCache::getInstance().getSpriteFrameByName("coat.png") != nullptr) == isThere);
    }
}

TEST_CASE("new configuration comes by itself in the city, brings data and nothing else, and comes once") {
    Game game;
    ContentServer server;
    const std::string path = "/qh/config/1.0.0/config_7.zip", manifest = fileText("lua_v3/luaVersion.bin"),
                      script = fileText("lua_v3/main.lua");
    const std::string texts = FileUtils::getInstance().getString("local/text_en.ini");
    server.serve(path,
                 zipped({{"text_en.ini", texts},
                         {"more/extra.xml", "<a/>"},
                         {"lua_v3/main.lua", "evil()"},
                         {"./lua_v3/luaVersion.bin", "0"},
                         {"LocalDeviceUid.bin", "evil"}}));
    server.announce(R"({"xmlVersion":"7"})");
    game.logInAgain();
    game.wait(2);
    CHECK(server.asked == Paths{path});
    CHECK(setting("current-version-code") == "7");
    CHECK(fileText("more/extra.xml") == "<a/>");
    CHECK(fileText("lua_v3/main.lua") == script);
    CHECK(fileText("lua_v3/luaVersion.bin") == manifest);
    CHECK(fileText("LocalDeviceUid.bin") != "evil");

    Listener listener;
    const auto update = [&](int times = 1) {
        listener.heard.clear();
        server.asked.clear();
        {
            const auto manager = CCSafeObject<UpdateManager>::adopt(new UpdateManager);  // it lives on while it works
            manager->setDelegate(&listener);
            while (times--) manager->update();
        }
        game.wait(0.5);
        return listener.heard;
    };
    CHECK(update() == Paths{"error 2"});
    GlobalData::shared()->versionName = "1.0.1";  // a new app drops what the old one fetched
    CHECK(update() == Paths{"error 1"});
    CHECK_FALSE(FileUtils::exists(inHome("text_en.ini")));
    GlobalData::shared()->versionName = "1.0.0";
    CHECK(update(2) == Paths{"error 4", "100%", "success"});

    // The app ended between transfer and unpacking.
    GlobalData::shared()->xmlVersion = "8";
    UserDefault::getInstance().setStringForKey("downloaded-version-code", "8");
    putFile("tmp_update.zip", "damaged");
    CHECK(update() == Paths{"error 3"});
    CHECK(server.asked.empty());
    CHECK(setting("downloaded-version-code") == "");
    CHECK(setting("current-version-code") == "7");

    // The build server's number.
    service::set("buildHost", "127.0.0.1");
    service::set("buildPort", service::text("contentPort"));
    server.serve("/job/localSync/ws/local_version_code.bin/*view*/", "12\n");
    server.serve("/qh/config/1.0.0/config_local_jenkins_xml_12.zip", zipped({{"local_version_code.bin", "12"}}));
    const auto manager = CCSafeObject<UpdateManager>::adopt(new UpdateManager);
    manager->setDelegate(&listener);
    for (const Paths& heard : {Paths{"100%", "success"}, Paths{"error 2"}}) {
        listener.heard.clear();
        manager->updateJenkins();
        game.wait(0.5);
        CHECK(listener.heard == heard);
    }
    manager->deleteVersion();
    FileUtils::remove(inHome("text_en.ini"));
}

TEST_CASE("another version is announced once a day, with numbered notes") {
    Game game;
    ContentServer server;
    std::optional<OwnConfig> config(std::in_place, "upgradeNotice", "");
    Dictionary* notes = LocalController::shared()->getGroupByKey("upgradeNotice");
    for (int level : {1, 2, 2, 3, 4, 1, 3}) {
        Dictionary* row = Dictionary::create();
        row->set("title_lv", level);
        row->set("content", "190008");
        notes->setObject(row, std::to_string(notes->count()));
    }
    server.announce(R"({"serverVersion":"1.0.5"})");
    game.logInAgain();
    CHECK(game.text("m_updateText") == "Your version: 1.0.0, Version needed: 1.0.5");
    Paths numbers;
    for (auto& label : game.find("1.")->getParent()->getChildren())
        if (textOf(label) != lang("190008")) numbers.push_back(textOf(label));
    CHECK(numbers == Paths{"1.", "1.1.", "1.2.", "1.2.1.", "2.", "2.0.1."});
    config.reset();
    game.logInAgain();
    CHECK_FALSE(game.find("m_updateText"));

    UserDefault::getInstance().setStringForKey("firstOpenAfterUpdate1", "0.9.0");  // the player has updated
    server.announce(R"({"serverVersion":"1.0.0"})");
    game.logInAgain();
    CHECK(game.text("m_updateText") == "Your version: 1.0.0");
    CHECK_FALSE(game.find("m_updateBtn"));
}

TEST_CASE("an archive that came with the game isn't fetched, one that another server has sent is, and may have to leave its scripts out") {
    Game game;
    ContentServer server;
    const std::string ours = zipped({{"art/a.txt", "ours"}, {"a.lua", "ours"}}),
                      theirs = zipped({{"art/a.txt", "theirs"}, {"a.lua", "theirs"}});
    putFile("came/qj/a.zip", ours);
    takeArchivesFrom(inHome("came"));
    takeForeignScripts(false);
    for (const std::string& archive : {ours, theirs}) {
        server.serve("/qj/a.zip", archive);
        for (const std::string folder : {"one/", "two/"}) {
            putFile(folder + "there", "");
            download({.url = service::address("contentHost", "contentPort") + "/qj/a.zip",
                      .archive = inHome(folder + "a.zip"),
                      .md5 = md5Hex(archive),
                      .folder = inHome(folder)});
            game.wait(0.5);
            CHECK(fileText(folder + "art/a.txt") == (archive == ours ? "ours" : "theirs"));
            CHECK(fileText(folder + "a.lua") == "ours");
        }
    }
    CHECK(std::ranges::count(server.asked, "/qj/a.zip") == 2);
    takeArchivesFrom("");
    takeForeignScripts(true);
}

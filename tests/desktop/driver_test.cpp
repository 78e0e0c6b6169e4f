/*
 * Plays a small game without a window through the driver's text commands and compares the answers
 * line by line. Play builds a host around SmallGame, feeds it the commands and keeps status,
 * answers and game for the checks; its host is gone when the constructor returns, so a second Play
 * on the same home starts from what the first one left. The last tests build hosts themselves, to
 * see what is read, moved and written in a home folder. The clock's lead outlives a game, so tests
 * that change it put it back to 0.
 */
#include "desktop/driver.h"
#include "desktop/server_folder.h"
#include "engine/base/clock.h"
#include "engine/host/files.h"
#include "engine/host/settings.h"
#include "engine/host/threads.h"
#include "engine/scene/actions.h"
#include "engine/scene/director.h"
#include "engine/scene/sprite.h"
#include "engine/text/label.h"
#include "engine/ui/edit_box.h"
#include "engine/ui/scroll_view.h"
#include "tests/test.h"
#include <sstream>

namespace {
// A game with a button that shows a door for one second, and a clock that ticks.
struct SmallGame : Application {
    // Calls from the host in the order they came, which is what the first story compares.
    std::vector<std::string> log;
    std::string drags;
    int ticks = 0;

    // A layer that takes touches inside its own box and hands them to whichever functions are set;
    // an unset one is passed over.
    struct Ear : Layer {
        std::function<void(Touch*)> moved, ended;
        bool onTouchBegan(Touch* touch, Event*) override {
            // The touch is brought into the node's own space first, so the box starts at 0,0
            // wherever the node stands.
            return Rect({}, getContentSize()).containsPoint(convertTouchToNodeSpace(touch));
        }
        void onTouchMoved(Touch* touch, Event*) override {
            if (moved) moved(touch);
        }
        void onTouchEnded(Touch* touch, Event*) override {
            if (ended) ended(touch);
        }
    };
    bool applicationDidFinishLaunching() override {
        log.push_back("launch");
        // 40 frames a second.
        Director::getInstance()->setAnimationInterval(0.025);
        show();
        return true;
    }
    // Builds a whole new scene, at launch and again when the screen changes. The door is hidden
    // anew then, while log, drags and ticks belong to the game and go on.
    void show() {
        Scene* scene = Scene::create();
        auto* button = createNode<Ear>();
        button->setName("m_button");
        button->setContentSize({100, 50});
        button->setPosition(20, 30);
        button->setTouchEnabled(true);
        auto* door = Node::create();
        door->setName("m_door");
        door->setVisible(false);
        // The door is held by a plain pointer. That works because door and button belong to the
        // same scene and go with it.
        button->ended = [door](Touch*) {
            door->setVisible(true);
            door->runAction(Sequence::create(DelayTime::create(1), Hide::create()));
        };
        scene->addChild(door);
        auto* field = createNode<Ear>();
        field->setContentSize({640, 640});
        field->setPosition(0, 200);
        field->moved = [this](Touch* touch) {
            // Overwritten with each move, so at the end it tells where the drag arrived.
            drags = fmt::format("{} at {:.0f},{:.0f}", touch->getID(), touch->getLocation().x, touch->getLocation().y);
        };
        field->setTouchEnabled(true);
        scene->addChild(field);
        scene->addChild(button);
        auto* edit = EditBox::create({200, 50}, Scale9Sprite::create());
        edit->setName("m_edit");
        edit->setPosition(500, 60);
        scene->addChild(edit);
        scene->addChild(Label::createWithSystemFont("Level 12", "", 20));
        // Holds a line break, an escape sequence that would set a terminal's title, and the
        // control character 9B both as UTF-8 and as a stray byte. The literal is split because a
        // hex escape takes all hex digits that follow: joined, \x9B would swallow the 2.
        scene->addChild(Label::createWithSystemFont("Host\n\x1b]0;title\a\xC2\x9B"
                                                    "2J\x9B",
                                                    "",
                                                    20));
        auto* row = Node::create();
        row->setName("m_row");
        // Three times as high as the list's view of 200, so there is something to scroll.
        row->setContentSize({640, 600});
        auto* list = ScrollView::create({640, 200}, row);
        list->setDirection(ScrollView::vertical);
        list->setContentSize({640, 600});
        list->setPosition(0, 900);
        scene->addChild(list);
        scene->schedule([this](float) { ++ticks; }, "tick", 1);
        Director::getInstance()->runWithScene(scene);
    }
    void applicationDidEnterBackground() override { log.push_back("background"); }
    void applicationWillEnterForeground() override { log.push_back("foreground"); }
    void setLanguage(const std::string& code) override { log.push_back(code); }
    void screenChanged() override { show(); }
    // Stands for places that have a name in the game but not in the tree: site33 is tapped as the
    // button.
    Node* findPlace(const std::string& name) override {
        return name == "site33" ? Director::getInstance()->getRunningScene()->findByName("m_button") : nullptr;
    }
};

struct Play {
    // A member, so it can be looked at after the run, while the host that uses it lives in the
    // constructor alone.
    SmallGame game;
    std::vector<std::string> answers;
    int status;
    explicit Play(const std::string& commands, const std::string& home = {}) {
        Options options;
        options.headless = true;
        options.home = home;
        Host host(options, game);
        std::istringstream in(commands);
        std::ostringstream out;
        status = Driver(host, out).run(in);
        std::istringstream lines(out.str());
        for (std::string line; std::getline(lines, line);) answers.push_back(line);
    }
};
}

TEST_CASE("a story is played as a player would") {
    Play play("language zh_CN\n"
              "tap m_button\nuntil m_door\nwait 1.1\nfind m_door\n"
              "tap site33\nuntil m_door 5\n"
              "drag 100,300 300,400 0.5\n"
              "background\nwait 10\nforeground\nwait 2.5\nscreen 640x1385\ntree 1\nquit\nwait 5\n");
    CHECK(play.status == 0);
    REQUIRE(play.answers.size() >= 5);
    // The fifth answer is that of find: after 1.1 seconds the door, shown for one, is hidden
    // again.
    CHECK(play.answers[4] == "Scene/m_door Node 0,0 0x0 hidden");
    CHECK(play.game.drags == "100 at 300,400");
    CHECK(play.answers.back() == "ok");
    CHECK(std::count(play.answers.begin(), play.answers.end(), "Scene 0,0 640x1385") == 1);
    // In the background time passes, but the game stands still.
    CHECK(play.game.ticks == 7);
    // The language comes before the launch because it was the first command. The last entry comes
    // from quitting, which sends the game to the background once more.
    CHECK(play.game.log == std::vector<std::string>{"zh_CN", "launch", "background", "foreground", "background"});
}

TEST_CASE("the mouse's wheel scrolls a list, and presses nothing") {
    // 70,55 is the middle of the button, which spans 20 to 120 and 30 to 80. Wheel turns there
    // must not count as a tap, or the door would show at the end.
    Play play("wait 1\nfind m_row\nwheel 300,1000 1\nfind m_row\nwheel 70,55 1\nwheel 200,55 -1\nwheel 70,55 -1\nfind m_door\n");
    CHECK(play.answers.at(1) == "Scene/ScrollView/ClipNode/m_row Node 0,900 640x600 visible");
    // One notch moves the list by 80, from 900 to 820.
    CHECK(play.answers.at(3) == "Scene/ScrollView/ClipNode/m_row Node 0,820 640x600 visible");
    CHECK(play.answers.at(7).ends_with("hidden"));
}

TEST_CASE("nodes are found by their text, and fields take what is typed") {
    Play play("find Level 12\nfind level\nfind Level\ntap m_edit\ntype Nora 市\nfind m_edit\nkey back\ntype more\ntree Level 12\n");
    REQUIRE(play.answers.size() == 9);
    CHECK(play.answers[0].ends_with("visible \"Level 12\""));
    // Capitals matter: level finds nothing, while Level does.
    CHECK(play.answers[1].starts_with("error: "));
    CHECK(play.answers[2] == play.answers[0]);  // a part of it will do
    // The field is placed by its middle: 500,60 less half of 200x50 gives 400,35.
    CHECK(play.answers[5].ends_with("EditBox 400,35 200x50 visible \"Nora 市\""));
    CHECK(play.answers[7] == "error: no field is open");  // the key closed the keyboard
    CHECK(play.answers[8].ends_with("\"Level 12\""));     // that node alone
}

TEST_CASE("no text on screen commands the terminal, or looks like an answer of its own") {
    Play play("find Host\ntree Host\n");
    REQUIRE(play.answers.size() == 2);
    // The line break is spelled out, so an answer stays one line. The other control characters
    // become question marks: the two bytes of the UTF-8 one give a single mark, and the stray byte
    // one too.
    for (const std::string& answer : play.answers) CHECK(answer.ends_with("\"Host\\n?]0;title??2J?\""));
}

TEST_CASE("a command that fails says so, and the next one is read") {
    Play play(
        "dance\ntap m_nothing\nuntil m_door 1\ntap m_button#2\nwait soon\nwait -1\ndrag 1,2\nfind m_nothing\nopen HouseView\nkey home\nscreen 9x9\nclock 25:00\n"
        "shot /no/such/folder/x.png\ntype x\nfind m_button\n");
    // One failed command is enough for the status, even though the last one succeeds.
    CHECK(play.status == 1);
    REQUIRE(play.answers.size() == 15);
    // All but the last of the fifteen answers are errors. That last one shows that reading went on
    // and the button is as it was.
    for (size_t i = 0; i + 1 < play.answers.size(); ++i) {
        INFO(i << ": " << play.answers[i]);
        CHECK(play.answers[i].starts_with("error: "));
    }
    CHECK(play.answers.back() == "Scene/m_button Ear 20,30 100x50 visible");
}

TEST_CASE("the clock goes on where the last run ended") {
    const std::string home = BUILD_DIR "/driver-home";
    FileUtils::remove(home);
    // The lead is shared by the whole process and may not be 0 here, so the checks look at what
    // was added to it.
    double before = gameClock::lead();
    Play("wait 7200\n", home);
    CHECK(gameClock::lead() - before == doctest::Approx(7200).epsilon(0.01));
    Play("wait 1\n", home);
    CHECK(gameClock::lead() - before == doctest::Approx(7201).epsilon(0.01));
    {
        SmallGame game;
        Options options;
        options.headless = true;
        options.home = home;
        const Host host(options, game);
        // Set while the host lives. When it ends with no lead there is nothing to remember, and
        // the clock's file must be gone, or the next start would bring back the old lead.
        gameClock::setLead(0);  // the device's was put right
    }
    CHECK_FALSE(FileUtils::exists(home + "/clock"));
    FileUtils::remove(home);
    gameClock::setLead(0);
}

TEST_CASE("homes of before: own server and last one know the player, and what was downloaded stays behind") {
    const std::string home = BUILD_DIR "/test-homes/old";
    FileUtils::remove(home);
    FileUtils::makeFolder(home);
    // The old layout: one settings file for everything, lying in the home itself, with the
    // player's account beside the general preferences.
    FileUtils::write(home + "/settings", "settings 2\naccount_uuid=secret\nlast_server=10.0.0.1\npreferred-language=zh_CN\nend\n");
    for (const char* file : {"LocalDeviceUid.bin", "receipts", "Main.lua"}) FileUtils::write(home + "/" + file, "old");
    Options options;
    options.headless = true;
    options.home = home;
    SmallGame game;
    const Host host(options, game);
    CHECK(UserDefault::getInstance().getStringForKey("preferred-language") == "zh_CN");
    // The account belongs to a server, so it must not be found among the settings shared by all.
    CHECK(UserDefault::getInstance().getStringForKey("account_uuid") == "");
    // The last server's folder is named by address and port, with the colon written as %3A.
    for (const std::string folder : {"own", "10.0.0.1%3A9933"}) {
        INFO(folder);
        const bool isLast = folder != "own";
        const auto has = [&](const char* file) { return FileUtils::exists(home + "/servers/" + folder + "/" + file); };
        CHECK(has("LocalDeviceUid.bin"));
        CHECK(has("settings"));
        // Receipts go to the last server alone, while the device's id and the settings are given
        // to both.
        CHECK(has("receipts") == isLast);
        CHECK_FALSE(has("Main.lua"));
    }
    CHECK_FALSE(FileUtils::exists(home + "/settings"));

    // An older version that opens it later doesn't find him.
    const std::string own = home + "/servers/own/settings", known(asText(*FileUtils::read(own)));
    // As if the older program had run here again and made a new account. The second takeover finds
    // folders that are already filled, and must leave them as they are.
    FileUtils::write(home + "/settings", "settings 2\naccount_uuid=newcomer\nend\n");
    takeOverOldHome(home);
    CHECK(asText(*FileUtils::read(own)) == known);
    FileUtils::remove(home);
}

TEST_CASE("a server alone leaves the settings to the player who uses the same home") {
    const std::string home = BUILD_DIR "/test-homes/server-alone", file = home + "/servers/own/settings";
    FileUtils::remove(home);
    FileUtils::makeFolder(home + "/servers/own");
    FileUtils::write(file, "settings 2\nlanguage=en\nend\n");
    const std::string chosen = "settings 2\nlanguage=zh_CN\nmore=1\nend\n";
    SmallGame game;
    {
        Options options;
        options.home = home;
        options.serverOnly = true;
        const Host host(options, game);
        FileUtils::write(file, chosen);
    }
    // Compared as a whole text, so even a reordered or dropped line would show.
    CHECK(asText(*FileUtils::read(file)) == chosen);
    FileUtils::remove(home);
}

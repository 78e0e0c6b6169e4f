#include "engine/layout/layout.h"
#include "Ext/sameNames.h"
#include "engine/base/convert.h"
#include "engine/base/random.h"
#include "engine/host/files.h"
#include "engine/scene/nine_slice.h"
#include "engine/text/label.h"
#include "engine/ui/control_button.h"
#include "engine/ui/edit_box.h"
#include "tests/logged.h"
#include "tests/stage.h"
#include "tests/test.h"
#include <filesystem>

namespace {
// Frames of the size that their names tell ("40x20.png"), and texts that are their keys.
struct Settings {
    LayoutSettings before = layoutSettings();
    Logged log;
    Settings() {
        layoutSettings() = {};
        layoutSettings().frame = [](const std::string& name) -> SpriteFrame* {
            Size size{float(toInt(name)), float(toInt(name.substr(name.find('x') + 1)))};
            return size.width > 0 ? SpriteFrame::createWithTexture(Texture::white(), {{}, size}) : nullptr;
        };
    }
    ~Settings() { layoutSettings() = before; }
};

Layout fromText(std::string_view text) { return Layout::build(LayoutFile::parse(text, "test", layoutSettings().language), "test"); }

Rect onScreen(Node* node) { return node->getNodeToWorldTransform().bounds({{}, node->getContentSize()}); }

bool near(const Rect& a, const Rect& b) { return a.origin.distance(b.origin) < 0.01f && Vec2(a.size).distance(b.size) < 0.01f; }
}

TEST_CASE("what a layout draws stands in its place, on short and tall screens") {
    constexpr const char* text = R"(0 node - 0 0 640 852+1 0 0
1 node body 0 78 640 696+1 0 0
2 nine plate 320 348+0.5 600 100 0.5 0.5 30x30.png
1 sprite fitted 100 100 80 80 0.5 0.5 40x20.png
2 nine child 40 40 20 10 0.5 0.5 30x30.png
1 sprite corner 0 200 80 80 0 0 40x20.png
1 sprite turned 300 200 0 0 0.5 0.5 40x20.png turn=90 scale=2
1 shade bar 10 10 50 5 0 0 color=#ff0000 opacity=51
en 1 node only 1 1 1 1 0 0
zh 1 node only 2 2 2 2 0 0
)";
    struct Row {
        const char* name;
        Rect low, tall;
    };
    const Row rows[] = {
        {"body", {0, 78, 640, 696}, {0, 78, 640, 1044}},
        {"plate", {20, 376, 600, 100}, {20, 550, 600, 100}},
        {"fitted", {60, 80, 80, 40}, {60, 80, 80, 40}},  // as large as fits, in the middle of its 80 x 80
        {"child", {90, 95, 20, 10}, {90, 95, 20, 10}},   // counts in those 80 x 80
        {"corner", {0, 220, 80, 40}, {0, 220, 80, 40}},
        {"turned", {280, 160, 40, 80}, {280, 160, 40, 80}},
        {"only", {1, 1, 1, 1}, {1, 1, 1, 1}},
    };
    Settings settings;
    for (float height : {852.f, 1200.f}) {
        Stage stage({640, height});
        Layout layout = fromText(text);
        stage.scene->addChild(layout.root());
        for (const Row& row : rows) {
            INFO(row.name, " ", height);
            Rect seen = onScreen(layout.find(row.name));
            INFO(seen.origin.x, " ", seen.origin.y, " ", seen.size.width, " ", seen.size.height);
            CHECK(near(seen, height == 852 ? row.low : row.tall));
        }
        CHECK(layout.find("bar")->getOpacity() == 51);
    }
    CHECK(settings.log.take().empty());
}

namespace {
struct Window : Node, LayoutOwner {
    CCSafeObject<Node> m_listNode;
    CCSafeObject<Sprite> m_icon, m_missing;
    CCSafeObject<Scale9Sprite> m_wrong;
    CCSafeObject<ControlButton> m_button;
    CCSafeObject<EditBox> m_noBox;
    std::string calls;
    void onPlain() { calls += "plain "; }
    void onSender(Ref* sender) { calls += sender == m_button ? "sender " : "another "; }
    void onShot(Node*) { calls += "shot "; }
    void onWhole(Ref*, ControlEvent event) { calls += event == ControlEvent::touchUpInside ? "whole " : "? "; }
    void bindLayout(const Layout& layout) override {
        using W = Window;
        static constexpr LayoutBinding<W> table[] = {
            SAME_NAMES(W, m_listNode, m_icon, m_missing, m_wrong, m_button, m_noBox, onPlain, onSender, onWhole),
            {"onNobody", &W::onPlain},
            {"onShot", &W::onShot},
        };
        layout.bind(*this, table);
    }
};
constexpr const char* windowText = R"(0 node - 0 0 640 852 0 0
1 node m_listNode 0 0 640 400 0 0
1 sprite m_icon 0 0 0 0 0.5 0.5 40x20.png
1 sprite m_wrong 0 0 0 0 0.5 0.5 40x20.png
1 node m_extra 0 0 0 0 0 0
1 button - 100 800 100 60 0.5 0.5 30x30.png >onPlain
1 button m_button 300 800 100 60 0.5 0.5 30x30.png >onSender
1 button - 500 800 100 60 0.5 0.5 30x30.png >onWhole
1 button - 500 700 100 60 0.5 0.5 30x30.png >onLost
)";
}

TEST_CASE("names bind to members and buttons; what lacks gets a stand-in") {
    Settings settings;
    Stage stage;
    CCSafeObject<Window> window = autoreleased(new Window());
    Layout layout = fromText(windowText);
    window->addChild(layout.root());
    stage.scene->addChild(window);
    layout.bindTo(window);
    CHECK(window->m_listNode == layout.find("m_listNode"));
    CHECK(window->m_icon == layout.find("m_icon"));
    for (Node* standIn : std::initializer_list<Node*>{window->m_missing, window->m_wrong, window->m_noBox}) {
        REQUIRE(standIn);
        CHECK(!standIn->getParent());
    }
    for (float x : {100, 300, 500}) stage.tap({x, 800});
    CHECK(window->calls == "plain sender whole ");
    CHECK(layout.differences(true) == std::vector<std::string>{"test: no member m_missing",
                                                               "test: m_wrong is no Scale9Sprite",
                                                               "test: no member m_noBox",
                                                               "test: no button calls onNobody",
                                                               "test: no timeline calls onShot",
                                                               "test: nobody binds m_extra",
                                                               "test: nobody answers onLost"});

    // Asked name by name, the same table answers.
    Sprite* other = Sprite::create();
    CHECK(window->onAssignCCBMemberVariable(window, "m_icon", other));
    CHECK(window->m_icon == other);
    CHECK(!window->onAssignCCBMemberVariable(window, "m_extra", other));
    CHECK(!window->onAssignCCBMemberVariable(other, "m_icon", layout.root()));
    window->onResolveCCBCCControlSelector(window, "onPlain")(other, ControlEvent::touchUpInside);
    CHECK(window->calls == "plain sender whole plain ");
    CHECK(!window->onResolveCCBCCControlSelector(window, "onLost"));

    // A button that outlives its window calls nobody.
    CCSafeObject<ControlButton> button = window->m_button;
    layout.root()->removeFromParentAndCleanup(false);
    window->removeFromParent();
    AutoreleasePool::current().drain();
    REQUIRE(window->getReferenceCount() == 1);
    window = nullptr;
    button->sendActionsForControlEvents(ControlEvent::touchUpInside);
}

TEST_CASE("without its file a window still has a root and members") {
    Settings settings;
    Stage stage;
    CCSafeObject<Window> window = autoreleased(new Window());
    Layout layout = Layout::load("ccbi/NoSuchWindow");
    layout.bindTo(window);
    CHECK(layout.root()->getContentSize() == Size(640, 852));
    CHECK(window->m_listNode);
    CHECK(window->m_button);
    Layout::load("ccbi/NoSuchWindow.ccbi");
    CHECK(settings.log.take() == std::vector<std::string>{"no layout ccbi/NoSuchWindow.ccbi"});
    int ended = 0;
    stage.scene->addChild(layout.root());
    layout.animations()->setAnimationCompletedCallback([&] { ++ended; });
    layout.animations()->runAnimationsForSequenceNamed("FadeOut");
    CHECK(ended == 0);
    stage.run(0.1);
    CHECK(ended == 1);  // windows that close after it do close
}

TEST_CASE("timelines") {
    Settings settings;
    Stage stage;
    Layout layout = fromText(R"(0 node - 0 0 640 852 0 0
1 node box 100 50 10 10 0 0 opacity=0
1 sprite star 0 0 80 80 0.5 0.5 40x40.png
1 node spark 0 0 0 0 0 0 hidden
timeline In 1
track box move 0:0,100 in 1:0,0
track box fade .5:0 1:200
track star scale 0:.5 1:1
track spark show 0:0 .5:1
timeline "Default Timeline" .5 loop
track box turn 0:0 .5:90
timeline wait 0
track box color 0:#102030
)");
    AnimationManager* manager = layout.animations();
    Node *box = layout.find("box"), *star = layout.find("star"), *spark = layout.find("spark");
    std::string ended;
    manager->setAnimationCompletedCallback([&] { ended += manager->getLastCompletedSequenceName() + " "; });
    manager->runAnimationsForSequenceNamed("In");
    CHECK(box->getPositionY() == 150);  // at once, so that nothing flickers
    stage.run(1);
    CHECK(box->getPositionY() == 150);  // not on screen yet
    stage.scene->addChild(layout.root());
    stage.run(0.5);
    CHECK(box->getPositionY() == doctest::Approx(125));
    CHECK(box->getOpacity() == 0);
    CHECK(star->getScale() == doctest::Approx(1.5));  // its 80 points are twice the picture
    CHECK(spark->isVisible());
    spark->setVisible(false);
    stage.run(0.25);
    CHECK(box->getOpacity() == 100);
    CHECK(!spark->isVisible());  // what stands still is left to the code
    CHECK(ended == "");
    stage.run(0.25);
    CHECK(box->getPosition() == Vec2(100, 50));
    CHECK(ended == "In ");
    CHECK(manager->getRunningSequenceName() == "");

    manager->runAnimationsForSequenceNamed("Default Timeline");
    stage.run(0.75);
    CHECK(box->getRotation() == doctest::Approx(45));
    CHECK(box->getOpacity() == 200);  // other timelines' work stays
    CHECK(ended == "In Default Timeline ");

    // The callback may run the next one and replace itself.
    manager->setAnimationCompletedCallback([&] {
        manager->setAnimationCompletedCallback([&] { ended += "last "; });
        manager->runAnimationsForSequenceNamed("wait");
    });
    stage.run(0.3);
    stage.run(1);
    CHECK(ended == "In Default Timeline last ");
    CHECK(box->getColor() == Color3B{0x10, 0x20, 0x30});
}

TEST_CASE("timelines call what their owner made for them, and never press a button") {
    struct Owner : Node, LayoutOwner {
        std::string calls;
        std::function<void()> atBang = [] {};
        Node* sender = nullptr;
        void onStart(Node*) { calls += "start "; }
        void onFlash(Node* member) {
            calls += "flash ";
            sender = member;
        }
        void onBang(Node*) {
            calls += "bang ";
            atBang();
        }
        void onPay() { calls += "paid "; }
        void bindLayout(const Layout& layout) override {
            static constexpr LayoutBinding<Owner> table[] = {SAME_NAMES(Owner, onStart, onFlash, onBang, onPay)};
            layout.bind(*this, table);
        }
    };
    constexpr const char* text = R"(0 node - 0 0 640 852 0 0
1 node gun 0 0 1 1 0 0
1 node sky 0 0 1 1 0 0
1 button - 0 0 1 1 0 0 30x30.png >onPay
timeline Shot 1 auto loop
track gun call 0:onStart .1:onPay .5:onBang 1.02:onBang
track sky call .2:onFlash .4:onNobody 1:onFlash
timeline Quiet 1
)";
    struct Row {
        const char* what;
        std::vector<double> frames;
        void (*atBang)(const Layout&);
        const char* calls;
    };
    const Row rows[] = {
        {"each once, when due", {.1, .2, .1}, nullptr, "start flash "},
        {"a long frame, then the next round", {1.1, .05}, nullptr, "start flash bang flash end start "},
        {"stopped", {1, 1}, [](const Layout& l) { l.animations()->stop(); }, "start flash bang "},
        {"another begins", {1, .5}, [](const Layout& l) { l.animations()->runAnimationsForSequenceNamed("Quiet"); }, "start flash bang "},
        {"closed", {1, 1}, [](const Layout& l) { l.root()->removeFromParent(); }, "start flash bang "},
    };
    Settings settings;
    for (const Row& row : rows) {
        INFO(row.what);
        Stage stage;
        const CCSafeObject<Owner> owner = createNode<Owner>();
        const Layout layout = fromText(text);
        layout.bindTo(owner);
        CHECK(layout.differences() == std::vector<std::string>{"test: nobody answers onNobody", "test: nobody answers onPay"});
        if (row.atBang) owner->atBang = [&] { row.atBang(layout); };
        layout.animations()->setAnimationCompletedCallback([&] { owner->calls += "end "; });
        stage.scene->addChild(layout.root());
        for (double seconds : row.frames) stage.director->step(seconds);
        CHECK(owner->calls == row.calls);
        CHECK(owner->sender == layout.find("sky"));
    }
}

TEST_CASE("an owner without a table is asked name by name, also for what timelines call") {
    struct Owner : Node, CCBMemberVariableAssigner, CCBSelectorResolver {
        std::string calls;
        bool onAssignCCBMemberVariable(Ref*, const char* name, Node*) override {
            calls += std::string(name) + " ";
            return true;
        }
        ControlHandler onResolveCCBCCControlSelector(Ref*, const char* name) override {
            return [this, name = std::string(name)](Ref*, ControlEvent) { calls += "button:" + name + " "; };
        }
        TimelineHandler onResolveCCBCCCallFuncSelector(Ref*, const char* name) override {
            if (std::string_view(name) != "onBang") return nullptr;
            return [this](Node* member) { calls += "bang:" + member->getName() + " "; };
        }
    };
    Settings settings;
    Stage stage;
    const CCSafeObject<Owner> owner = createNode<Owner>();
    const Layout layout = fromText("0 node - 0 0 640 852 0 0\n1 button m_gun 100 100 80 80 0.5 0.5 40x20.png >onFire\n"
                                   "timeline Shot 1 auto\ntrack m_gun call .2:onNobody .5:onBang\n");
    layout.bindTo(owner);
    stage.scene->addChild(layout.root());
    stage.tap({100, 100});
    stage.run(1);
    CHECK(owner->calls == "m_gun button:onFire bang:m_gun ");
    CHECK(layout.differences() == std::vector<std::string>{"test: nobody answers onNobody"});

    // One with a table answers the same question from it.
    const CCSafeObject<Window> window = autoreleased(new Window());
    window->onResolveCCBCCCallFuncSelector(window, "onShot")(owner);
    CHECK(window->calls == "shot ");
    for (const char* name : {"onLost", "onPlain"}) CHECK_FALSE(window->onResolveCCBCCCallFuncSelector(window, name));
    CHECK_FALSE(window->onResolveCCBCCControlSelector(window, "onShot"));
    CHECK_FALSE(window->onResolveCCBCCCallFuncSelector(owner, "onShot"));
}

TEST_CASE("a layout file that is cut or nonsense still gives a root and members, and one log line") {
    Settings settings;
    Stage stage;
    const std::string folder = BUILD_DIR "/layout-test/";
    FileUtils::makeFolder(folder);
    for (auto [name, content] : {std::pair{"empty", ""},
                                 {"nonsense", "\x89PNG\r\n\x1a\nwhat is\nthis"},
                                 {"cut", "0 node - 0 0 640 852 0 0\n1 node m_listNode 10"}}) {
        INFO(name);
        FileUtils::write(folder + name + ".ccbi", content);
        settings.log.take();
        for (int i = 0; i < 2; ++i) {
            const CCSafeObject<Window> window = autoreleased(new Window());
            const Layout layout = Layout::load(folder + name);
            layout.bindTo(window);
            CHECK(layout.root()->getContentSize() == Size(640, 852));
            CHECK((window->m_listNode && window->m_button));
        }
        const std::vector<std::string> lines = settings.log.take();
        CHECK_MESSAGE(lines.size() == 1, fmt::format("{}", fmt::join(lines, "\n")));
    }
    FileUtils::remove(folder);
}

TEST_CASE("damaged layouts give a log line at most") {
    Settings settings;
    Stage stage;
    std::string whole = std::string(windowText) +
                        "timeline In 1 loop\ntrack m_icon scale 0:1 out 1:2\ntrack m_icon frame 0:20x20.png 1:40x20.png\n"
                        "track m_icon call 0:onClose .5:onClose\n";
    auto& random = randomSource();
    random.seed(7);
    for (int round = 0; round < 10000; ++round) {
        std::string text = whole;
        for (int i = 0; i < 4; ++i) {
            size_t at = random() % text.size();
            if (random() % 3 == 0) text.erase(at, random() % 40);
            else if (random() % 2) text[at] = "0123456789-+=.,:#>\"\n e"[random() % 22];
            else text.insert(at, text.substr(random() % text.size(), random() % 60));
        }
        settings.log.take();
        auto file = LayoutFile::parse(text, "test", "en");
        REQUIRE(settings.log.take().size() <= 1);
        Layout layout = Layout::build(file, "test");
        stage.scene->addChild(layout.root());
        layout.animations()->runAnimationsForSequenceNamed("In");
        stage.run(0.05);
        layout.root()->removeFromParent();
    }
}

// The game's own layouts, with the pictures and texts that the game has.
TEST_CASE("every layout of the game can be read") {
    namespace fs = std::filesystem;
    const std::string data = BUILD_DIR "/data/";
    REQUIRE_MESSAGE(fs::exists(data + "ccbi"), "make the game's data first");
    Settings settings;
    auto& files = FileUtils::getInstance();
    std::string packaged = files.getPackagedPath();
    files.setRoots(data, files.getWritablePath());
    std::map<std::string, CCSafeObject<SpriteFrame>> frames;
    for (auto& entry : fs::recursive_directory_iterator(data)) {
        if (entry.path().extension() != ".plist" || entry.path().parent_path().filename().string().starts_with("particle")) continue;
        INFO(entry.path().string());
        auto sheet = SpriteFrameCache::readSheet(entry.path().string());
        REQUIRE(sheet);
        for (auto& frame : sheet->frames)
            frames[frame.name] = SpriteFrame::createWithTexture(Texture::white(), frame.rect, false, frame.offset, frame.originalSize);
    }
    layoutSettings().frame = [&](const std::string& name) -> SpriteFrame* {
        if (auto found = frames.find(name); found != frames.end()) return found->second;
        return fs::exists(data + name) ? SpriteFrame::createWithTexture(Texture::white(), {0, 0, 640, 852}) : nullptr;
    };
    for (auto [language, file] : {std::pair<std::string, std::string>("en", "text_en.ini"), {"zh", "text_zh_CN.ini"}}) {
        std::set<std::string, std::less<>> keys;
        auto bytes = FileUtils::read(data + "local/" + file);
        REQUIRE(bytes);
        for (std::string_view line : splitText({reinterpret_cast<const char*>(bytes->data()), bytes->size()}, "\n"))
            keys.emplace(trimmed(line.substr(0, line.find('='))));
        layoutSettings().language = language;
        layoutSettings().text = [&](const std::string& key) {
            if (!keys.contains(key)) logWarn("no text {}", key);
            return key;
        };
        Stage stage({640, 1385});
        int count = 0;
        for (auto& entry : fs::directory_iterator(data + "ccbi")) {
            INFO(entry.path().filename().string(), " ", language);
            settings.log.take();
            Layout layout = Layout::load(entry.path().string());
            CHECK(layout.exists());
            stage.scene->addChild(layout.root());
            for (const LayoutTimeline& timeline : LayoutFile::load(entry.path().string(), language)->timelines) {
                layout.animations()->runAnimationsForSequenceNamed(timeline.name);
                stage.run(std::min(timeline.seconds, 3.f) + 0.05);
                if (timeline.seconds <= 3) CHECK(layout.animations()->getLastCompletedSequenceName() == timeline.name);
            }
            stage.run(0.025);
            const std::vector<std::string> lines = settings.log.take();
            CHECK_MESSAGE(lines.empty(), fmt::format("{}", fmt::join(lines, "\n")));
            layout.root()->removeFromParent();
            ++count;
        }
        CHECK(count > 100);
    }
    files.setRoots(packaged, files.getWritablePath());
}

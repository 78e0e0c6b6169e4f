// Who holds a sheet, and for how long.
#include "test.h"
#include "Ext/GUI/FlyHint.h"
#include "Ext/GUI/PopupViewController.h"
#include "Ext/GUI/WindowKit.h"
#include "engine/host/files.h"
#include "engine/host/threads.h"
#include "stage.h"

namespace {
constexpr const char *kCommon = "Common/Common_%d.plist", *kSheet = "Common/Common_6.plist";

struct Data : Stage {
    FileUtils& files = FileUtils::getInstance();
    std::string packaged = files.getPackagedPath(), folder = BUILD_DIR "/sheets-test/";
    Data() {
        put("Common", "Common_6", "plate.png");
        put("Item_Icon", "Item_Icon", "item1.png");
        files.setRoots(folder, files.getWritablePath());
    }
    void put(const std::string& family, const std::string& sheet, const char* frame) {
        const std::string path = folder + family + "/" + sheet;
        files.makeFolder(folder + family);
        files.write(path + ".png", files.getString(SOURCE_DIR "/tests/files/page.png"));
        files.write(path + ".plist", fmt::format("<plist><dict><key>frames</key><dict><key>{}</key><dict><key>frame</key><string>{}</string>"
                                                 "<key>sourceSize</key><string>{}</string></dict></dict><key>metadata</key><dict><key>format</key>"
                                                 "<integer>2</integer></dict></dict></plist>", frame, "{{0,0},{20,20}}", "{20,20}"));
    }
    ~Data() {
        PopupViewController::getInstance()->forceClearAll(false);
        files.setRoots(packaged, files.getWritablePath());
        files.remove(folder);
    }
    static bool isLoaded(const char* sheet) { return SpriteFrameCache::getInstance().isSpriteFramesWithFileLoaded(sheet); }
    void settle() {
        waitForWorkers();
        run(0.05);
    }
};

struct Window : PopupBaseView {
    static Window* open() {
        Window* window = make<Window>();
        openDialog(window);
        return window;
    }
    using LayoutView::make;
    bool init() override {
        addChild(holder);
        return load("WaitInterface", {common(6)});
    }
    Node* holder = Node::create();
};
}

TEST_CASE("a sheet stays until the last of its windows has closed") {
    Data data;
    const std::string frame = "plate.png";
    Window *first = Window::open(), *second = Window::open();
    const WeakObject<Texture> texture = icon(second, frame, 50)->getTexture();
    first->closeSelf();
    data.run(0.1);
    REQUIRE(CCLoadSprite::getSF(frame));
    CHECK(CCLoadSprite::getSF(frame)->getTexture() == texture.get());
    second->closeSelf();
    data.run(0.1);
    CHECK_FALSE(CCLoadSprite::getSF(frame));
    CHECK_FALSE(texture);
}

TEST_CASE("200 windows with their sheets leave no object, texture or listener behind") {
    Data data;
    auto visit = [&](int round) {
        Window* window = Window::make<Window>();
        round % 2 ? openPanel(window) : openDialog(window, round % 4);
        for (const char* frame : {"plate.png", "item1.png"}) REQUIRE(icon(window->holder, frame, 50)->getContentSize().width == 20);
        data.run(0.2);
        if (round % 10 == 9) PopupViewController::getInstance()->removeAllPopupView();  // with those that were stacked meanwhile
        else if (round % 2 == 0) window->closeSelf();
        data.run(0.2);
    };
    auto census = [] {
        return std::array{liveObjects::count(), TextureCache::getInstance().count(), EventDispatcher::getInstance().listenerCount(),
                          ResourceUsedController::getInstance()->shareCount(), Scheduler::getInstance().timerCount()};
    };
    visit(9);  // what is made once
    const auto before = census();
    liveObjects::recordTypes(true);
    for (int round = 0; round < 200; ++round) visit(round);
    for (auto& [type, count] : liveObjects::byType()) FAIL_CHECK(count, " of ", type);
    liveObjects::recordTypes(false);
    CHECK(census() == before);
    CHECK_FALSE(data.isLoaded(kSheet));
}

TEST_CASE("after a toast, the window below still gets its item icons") {
    Data data;
    Window* window = Window::open();
    flyHint("item1.png", "", "toast");
    data.run(4);
    CHECK_FALSE(CCLoadSprite::getSF("item1.png"));
    CHECK(CCLoadSprite::createSprite("item1.png")->getContentSize().width == 20);
    window->closeSelf();
    data.run(0.1);
    CHECK_FALSE(CCLoadSprite::getSF("item1.png"));
}

TEST_CASE("a load in the background always answers, and takes no sheet from a window") {
    Data data;
    Window* window = Window::open();
    int answers = 0;
    for (int index : {6, 987654}) CCLoadSprite::autoDoLoadResourceAsync(kCommon, CallFunc::create([&] { ++answers; }), index, Node::create());
    CHECK(answers == 0);
    data.settle();
    CHECK(answers == 2);
    CHECK(data.isLoaded(kSheet));
    window->closeSelf();
    data.settle();
    CHECK_FALSE(data.isLoaded(kSheet));

    // Its node goes before the sheet has come.
    CCSafeObject<Node> brief = CCSafeObject<Node>::adopt(new Node);
    CCLoadSprite::autoDoLoadResourceAsync(kCommon, nullptr, 6, brief);
    brief = nullptr;
    data.settle();
    CHECK_FALSE(data.isLoaded(kSheet));
}

TEST_CASE("queued sheets come one a frame") {
    Data data;
    bool complete = false;
    Observers ears(data.scene);
    ears.on("spriteLoadComplete", [&] { complete = true; });
    for (const char* sheet : {"no/such.plist", kSheet}) FrameSpriteLoader::getInstance()->addToLoadArr(sheet);
    FrameSpriteLoader::getInstance()->start();
    data.run(data.kFrame);
    CHECK_FALSE((complete || data.isLoaded(kSheet)));
    data.run(data.kFrame);
    CHECK((complete && data.isLoaded(kSheet)));
    CCLoadSprite::doReleaseResource(kSheet, false);
}

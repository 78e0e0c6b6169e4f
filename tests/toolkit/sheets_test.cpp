// Who holds a sheet, and for how long.
#include "Ext/GUI/PopupViewController.h"
#include "Ext/GUI/WindowKit.h"
#include "Ext/utils/uiUtils.h"
#include "engine/base/convert.h"
#include "engine/host/files.h"
#include "engine/host/threads.h"
#include "records/GlobalData.h"
#include "records/core/PlayerInfo.h"
#include "tests/logged.h"
#include "tests/stage.h"
#include "tests/test.h"
#include "tests/wireData.h"

namespace {
// kSheet is kCommon with 6 filled in. Some tests load by number and then ask by path, so the two
// must stay in step.
constexpr const char *kCommon = "Common/Common_%d.plist", *kSheet = "Common/Common_6.plist";

// Points the file roots at a folder of tiny sheets made for the test. The packaged path is read by
// a member initialiser, before the constructor body changes the roots, so the destructor can put
// it back; files must be declared ahead of it because that initialiser uses it.
struct Data : Stage {
    FileUtils& files = FileUtils::getInstance();
    std::string packaged = files.getPackagedPath(), folder = BUILD_DIR "/sheets-test/";
    Data() {
        put("Common", "Common_6", "plate.png");
        put("Item_Icon", "Item_Icon", "item1.png");
        files.setRoots(folder, files.getWritablePath());
    }
    // Writes a sheet with a single frame of 20 x 20, replacing one of the same name. Unused
    // textures are dropped first, so that a picture still cached from an earlier file can't stand
    // in for the new one.
    void put(const std::string& family, const std::string& sheet, const char* frame) {
        TextureCache::getInstance().removeUnusedTextures();
        const std::string path = folder + family + "/" + sheet;
        files.makeFolder(folder + family);
        files.write(path + ".png", files.getString(SOURCE_DIR "/tests/files/page.png"));
        // The rectangle and the size go in as arguments because fmt would read their braces as
        // placeholders in the format string. Arguments are copied untouched, so the file gets
        // {{0,0},{20,20}}.
        files.write(path + ".plist",
                    fmt::format("<plist><dict><key>frames</key><dict><key>{}</key><dict><key>frame</key><string>{}</string>"
                                "<key>sourceSize</key><string>{}</string></dict></dict><key>metadata</key><dict><key>format</key>"
                                "<integer>2</integer></dict></dict></plist>",
                                frame,
                                "{{0,0},{20,20}}",
                                "{20,20}"));
    }
    // The windows are cleared while the test folder is still the root; only then do the roots go
    // back and the files disappear.
    ~Data() {
        PopupViewController::getInstance()->forceClearAll(false);
        files.setRoots(packaged, files.getWritablePath());
        files.remove(folder);
    }
    static bool isLoaded(const char* sheet) { return SpriteFrameCache::getInstance().isSpriteFramesWithFileLoaded(sheet); }
    void forgetPictures() { run(12); }  // those of closed windows stay for a moment
    // The order matters: the workers finish first, and the frames run afterwards let the main loop
    // deal with what they brought.
    void settle() {
        waitForWorkers();
        run(0.05);
    }
};

// Its layout is loaded together with common sheet 6, so each open window has its own share in
// kSheet. That makes opening and closing one the way these tests take and drop a share.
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
    // Until init adds it as a child, only the autorelease pool keeps this node.
    Node* holder = Node::create();
};
}

TEST_CASE("a sheet stays until the last of its windows has closed") {
    Data data;
    const std::string frame = "plate.png";
    Window *first = Window::open(), *second = Window::open();
    Sprite* picture = icon(second, frame, 50);
    // A weak reference, so that watching the texture doesn't keep it alive.
    const WeakObject<Texture> texture = picture->getTexture();
    // This may drop only the first window's share; the frame and the picture in the second must go
    // on using the very same texture.
    first->closeSelf();
    data.run(0.1);
    REQUIRE(CCLoadSprite::getSF(frame));
    CHECK(CCLoadSprite::getSF(frame)->getTexture() == texture.get());
    CHECK(picture->getTexture() == texture.get());
    second->closeSelf();
    data.run(0.1);
    CHECK_FALSE(CCLoadSprite::getSF(frame));
    // The frame has left the cache but the texture lingers, so a window opened soon after gets the
    // same texture back instead of a second copy. It goes only once forgetPictures has let enough
    // time pass.
    CHECK(texture);
    CHECK(icon(Window::open(), frame, 50)->getTexture() == texture.get());
    closeAllWindows();
    data.forgetPictures();
    CHECK_FALSE(texture);
}

TEST_CASE("200 windows with their sheets leave no object, texture or listener behind") {
    Data data;
    // Even rounds open a dialog and close it again. Odd rounds open a panel and leave it, so those
    // of rounds 1, 3, 5 and 7 pile up until round 9 closes everything. The last round, 199, ends
    // in 9 too, so no window is open at the final count.
    auto visit = [&](int round) {
        Window* window = Window::make<Window>();
        round % 2 ? openPanel(window) : openDialog(window, round % 4);
        for (const char* frame : {"plate.png", "item1.png"}) REQUIRE(icon(window->holder, frame, 50)->getContentSize().width == 20);
        data.run(0.2);
        if (round % 10 == 9) closeAllWindows();  // with those that were stacked meanwhile
        else if (round % 2 == 0) window->closeSelf();
        data.run(0.2);
    };
    auto census = [] {
        return std::array{liveObjects::count(),
                          TextureCache::getInstance().count(),
                          EventDispatcher::getInstance().listenerCount(),
                          ResourceUsedController::getInstance()->shareCount(),
                          Scheduler::getInstance().timerCount()};
    };
    // One visit before the first census lets caches and shared objects come into being, so that
    // they count on both sides of the comparison. Round 9 closes its own window.
    visit(9);  // what is made once
    data.forgetPictures();
    const auto before = census();
    liveObjects::recordTypes(true);
    for (int round = 0; round < 200; ++round) visit(round);
    // Textures of closed windows linger, so time must pass before this count just as it did before
    // the first.
    data.forgetPictures();
    // Names the type of each object left over, which the census can't do: its five numbers only
    // show that something grew.
    for (auto& [type, count] : liveObjects::byType()) FAIL_CHECK(count, " of ", type);
    liveObjects::recordTypes(false);
    CHECK(census() == before);
    CHECK_FALSE(data.isLoaded(kSheet));
}

TEST_CASE("after a toast, the window below still gets its item icons") {
    Data data;
    Window* window = Window::open();
    CCCommonUtils::flyHint("item1.png", "", "toast");
    data.run(1);
    const CCSafeObject<Sprite> meanwhile = CCLoadSprite::createSprite("item1.png");
    data.run(4);
    // The toast has gone and its share in the item sheet with it, although the window is still
    // open. The sprite made meanwhile keeps its picture all the same.
    CHECK_FALSE(CCLoadSprite::getSF("item1.png"));
    CHECK(meanwhile->getContentSize().width == 20);
    // The sheet has to be loaded again for this. A width of 20 proves the real frame; the white
    // picture used for a missing one is 2 wide.
    CHECK(CCLoadSprite::createSprite("item1.png")->getContentSize().width == 20);
    // The sheet that was fetched again now belongs to the window, so closing it must be enough to
    // let the sheet go.
    window->closeSelf();
    data.run(0.1);
    CHECK_FALSE(CCLoadSprite::getSF("item1.png"));
}

TEST_CASE("a load in the background always answers, and takes no sheet from a window") {
    Data data;
    Window* window = Window::open();
    int answers = 0;
    // Sheet 6 is already loaded by the window and 987654 has no file; both must still call back,
    // and not from within the call itself. Nothing here keeps the holder nodes, so they go with
    // the autorelease pool, and the window's share must outlast theirs.
    for (int index : {6, 987654})
        CCLoadSprite::autoDoLoadResourceAsync(kCommon, CallFunc::create([&] { ++answers; }), index, Node::create());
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
    // The node was adopted, not made with create, so this was its last reference and it dies at
    // once, with the load still under way. A sheet that then arrives has no holder and must not
    // stay.
    brief = nullptr;
    data.settle();
    CHECK_FALSE(data.isLoaded(kSheet));
}

TEST_CASE("a window doesn't wait for a sheet that is on its way to the callback's node") {
    Data data;
    auto node = CCSafeObject<Node>::adopt(new Node);
    // No holder is passed, so the sheet is held for the callback's target. stopAllActions serves
    // as a harmless method to call on it.
    CCLoadSprite::autoDoLoadResourceAsync(kCommon, CallFunc::create(node.get(), &Node::stopAllActions), 6);
    Window* window = Window::open();
    // Checked before any frame has run: the window must load the sheet itself if the background
    // load isn't done yet.
    CHECK(CCLoadSprite::getSF("plate.png"));
    window->closeSelf();
    data.settle();
    // The window's share is gone, so what keeps the sheet now is the node; dropping that node
    // frees it at once, without another frame.
    CHECK(data.isLoaded(kSheet));
    node = nullptr;
    CHECK_FALSE(data.isLoaded(kSheet));
}

TEST_CASE("a sheet that can't be read gives white pictures, and one log line") {
    Data data;
    const std::string sheet = data.folder + kSheet, picture = data.folder + "Common/Common_6.png";
    // An empty content means that the file is removed; otherwise the file is overwritten with it.
    struct Row {
        const char* what;
        std::string file;
        std::optional<std::string> content;
    };
    // The good files are read here, before the loop damages them, so the cut versions are cut from
    // whole ones.
    const Row rows[] = {{"missing", sheet, {}},
                        {"cut", sheet, data.files.getString(sheet).substr(0, 70)},
                        {"nonsense", sheet, "\x89 no list"},
                        {"without picture", picture, {}},
                        {"picture cut", picture, data.files.getString(picture).substr(0, 60)}};
    Logged log;
    for (const Row& row : rows) {
        INFO(row.what);
        // Repairs what the previous row broke, so that each row has one fault only.
        data.put("Common", "Common_6", "plate.png");
        row.content ? data.files.write(row.file, *row.content) : data.files.remove(row.file);
        const auto holder = CCSafeObject<Node>::adopt(new Node);
        // Loading twice shows that the second failure isn't logged again.
        for (int i = 0; i < 2; ++i) CCLoadSprite::autoDoResourceByCommonIndex(6, holder);
        const auto lines = log.take();
        CHECK_MESSAGE(lines.size() == 1, fmt::format("{}", fmt::join(lines, "\n")));
        CHECK(CCLoadSprite::createSprite("plate.png")->getContentSize() == Size(2, 2));
        // Throws away what createSprite may have logged, so the next row counts its own lines
        // only.
        log.take();
    }
}

TEST_CASE("the further pages of a sheet come and go with it") {
    Data data;
    data.put("Common", "Common_6-mail1", "letter.png");
    // Ends with the key it replaces, so the replacement inserts the list of pages before the
    // format and loses nothing.
    const std::string further = "<key>furtherPages</key><array><string>Common_6-mail1.plist</string></array><key>format</key>";
    data.files.write(data.folder + kSheet, replaceAll(data.files.getString(kSheet), "<key>format</key>", further));
    data.files.write(data.folder + "Common/Common_6-mail1.plist",
                     replaceAll(data.files.getString("Common/Common_6-mail1.plist"),
                                "<key>format</key>",
                                "<key>textureFileName</key><string>Common_6-mail1.png</string><key>format</key>"));
    for (bool inBackground : {false, true}) {
        auto holder = CCSafeObject<Node>::adopt(new Node);
        if (inBackground) CCLoadSprite::autoDoLoadResourceAsync(kCommon, nullptr, 6, holder);
        else CCLoadSprite::autoDoResourceByCommonIndex(6, holder);
        data.settle();
        // The extra parentheses make this one bool, since doctest can't take apart an expression
        // with &&. The two textures compared next show that the frames really come from different
        // pages.
        REQUIRE((CCLoadSprite::getSF("plate.png") && CCLoadSprite::getSF("letter.png")));
        CHECK(CCLoadSprite::getSF("plate.png")->getTexture() != CCLoadSprite::getSF("letter.png")->getTexture());
        holder = nullptr;
        CHECK_FALSE(CCLoadSprite::getSF("letter.png"));
    }
}

TEST_CASE("a series is loaded up to its first gap, and each scene has its sheets") {
    Data data;
    // Together with the unnumbered sheet from Data this gives Item_Icon, Item_Icon1 and
    // Item_Icon3. With 2 missing the search ends after 1, and item13.png stays unloaded though its
    // file exists.
    for (const char* number : {"1", "3"})
        data.put("Item_Icon", fmt::format("Item_Icon{}", number), fmt::format("item1{}.png", number).c_str());
    CCLoadSprite::doResource_ItemIcon(true);
    CHECK((CCLoadSprite::getSF("item1.png") && CCLoadSprite::getSF("item11.png") && !CCLoadSprite::getSF("item13.png")));
    CCLoadSprite::doResource_ItemIcon(false);
    CHECK_FALSE(CCLoadSprite::getSF("item11.png"));

    struct Row {
        int scene;
        const char* details;
        size_t count;
        std::vector<const char*> some;
    };
    // Null details and an empty dictionary differ: scene 11 takes 6 sheets with the former and
    // none with the latter. The paths listed are samples, the count covers the whole set.
    const Row rows[] = {
        {13, nullptr, 22, {"Dozizedo/Dozizedo_0.plist", "Dozizedo/Dozizedo_31.plist"}},
        {11, nullptr, 6, {"World/World_4.plist", "World_6/World_6.plist"}},
        {11, "{}", 0, {}},
        {5, R"({"pveSceneId": 100000})", 2, {"PVE/PVE_11.plist", "PVE/PVE_12.plist"}},
        {2,
         R"({"skill1": 7, "bg": 3, "soldier": ["bow"]})",
         4,
         {"Battle/Battle_1007.plist", "Battle/Battle_32.plist", "Battle/Battle_bow.plist"}},
    };
    ResourceUsedController* shares = ResourceUsedController::getInstance();
    const size_t before = shares->shareCount();
    // The test folder has no files for these sheets. Shares are counted here, not pictures, and
    // the log lines that come of it are caught.
    Logged quiet;
    for (const Row& row : rows) {
        const CCSafeObject<Dictionary> details = row.details ? wireData(row.details) : nullptr;
        CCLoadSprite::loadResourceBySceneId(row.scene, details);
        CHECK(shares->shareCount() == before + row.count);
        for (const char* sheet : row.some) CHECK(shares->countOf(sheet) == 1);
        // The details help decide which sheets a scene has, so releasing needs the same ones as
        // loading to get back to the old count.
        CCLoadSprite::releaseResourceBySceneId(row.scene, details);
        CHECK(shares->shareCount() == before);
    }
}

TEST_CASE("a language or country leads to its flag, which lives as long as the node") {
    Data data;
    data.put("Common", "Common_108", "CN.png");
    data.put("Common", "Common_112", "TW.png");
    struct Row {
        const char *code, *home, *flag;
    };
    // The home country can decide: zh-Hant gives TW.png at home in TW but CN.png in US. A code
    // without a flag gives null, written here as an empty name.
    const Row rows[] = {{"CN", "US", "CN.png"},
                        {"zh_CN", "US", "CN.png"},
                        {"zh-Hans", "US", "CN.png"},
                        {"zh-Hans_CN", "US", "CN.png"},
                        {"zh-Hant", "TW", "TW.png"},
                        {"zh-Hant", "US", "CN.png"},
                        {"en-TW", "TW", "TW.png"},
                        {"en_XX", "US", ""}};
    for (const Row& row : rows) {
        INFO(row.code);
        GlobalData::shared()->playerInfo->regCountry = row.home;
        SpriteFrame* flag = CCLoadSprite::loadNationalFlag(row.code, Node::create());
        CHECK((flag ? flag->getName() : "") == row.flag);
    }
    // The pool alone kept the holder nodes, so draining it destroys them and must free the flags'
    // sheets.
    AutoreleasePool::current().drain();
    CHECK_FALSE(CCLoadSprite::getSF("CN.png"));
}

TEST_CASE("queued sheets come one a frame") {
    Data data;
    bool complete = false;
    Observers ears(data.scene);
    ears.on("spriteLoadComplete", [&] { complete = true; });
    // The missing sheet comes first and uses up a frame of its own without stopping the queue. The
    // real one follows in the second frame, and completion is announced in that same frame.
    for (const char* sheet : {"no/such.plist", kSheet}) FrameSpriteLoader::getInstance()->addToLoadArr(sheet);
    FrameSpriteLoader::getInstance()->start();
    data.run(data.kFrame);
    CHECK_FALSE((complete || data.isLoaded(kSheet)));
    data.run(data.kFrame);
    CHECK((complete && data.isLoaded(kSheet)));
    // No node holds a queued sheet, so it has to be released by hand or it would outlive the test.
    CCLoadSprite::doReleaseResource(kSheet, false);
}

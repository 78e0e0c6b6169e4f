#include "Ext/CCThreadManager.h"
#include "Ext/GUI/CCWebView.h"
#include "Ext/GUI/HFHeadImgNode.h"
#include "Ext/GUI/WebImages.h"
#include "Ext/javaMethods.h"
#include "Ext/net/HFHttpClient.h"
#include "Ext/utils/utilHooks.h"
#include "engine/host/files.h"
#include "engine/host/threads.h"
#include "engine/scene/render_texture.h"
#include "records/GlobalData.h"
#include "tests/logged.h"
#include "tests/stage.h"
#include "tests/test.h"
#include "tests/webServer.h"
#include <filesystem>

namespace {
std::string png(int width, int height) {
    Bytes file;
    encodePng({width, height, Pixels::rgba, decltype(Pixels::bytes)(size_t(width * height * 4), 255)}, file);
    return {file.begin(), file.end()};
}

struct Web : Stage {
    FileUtils& files = FileUtils::getInstance();
    std::string writable = files.getWritablePath(), folder = BUILD_DIR "/web-test/";
    WebServer server{{{"/wide", png(120, 80)}, {"/small", png(30, 30)}, {"/cut-off", png(30, 30).substr(0, 40)}, {"/huge", png(4097, 1)}}};
    UtilHooks hooks = utilHooks();

    Web() {
        files.makeFolder(folder);
        files.setRoots(files.getPackagedPath(), folder);
        GlobalData::shared()->canUploadPictures = true;
    }
    ~Web() {
        utilHooks() = hooks;
        HFUrlImageCache::purge();
        files.setRoots(files.getPackagedPath(), writable);
        files.remove(folder);
    }
    void settle(const std::function<void()>& beforeFrame = [] {}) {
        for (int quiet = 0, rounds = 0; quiet < 6 && rounds < 5000; ++rounds) {
            const int asked = server.requests;  // a request may be sent and answered within one frame
            waitForWorkers();
            beforeFrame();
            static std::mutex frame;  // the worker rests meanwhile, so each hand-over takes a frame of its own
            CCThreadManager* threads = CCThreadManager::getInstance();
            std::lock_guard lock(frame);
            threads->runInNewThread([] { std::lock_guard rest(frame); });
            run(kFrame);
            quiet = HttpClient::getInstance().pending() || server.requests != asked ? 0 : quiet + 1;
            if (!quiet) std::this_thread::sleep_for(std::chrono::milliseconds(2));
        }
    }
};

struct Asker : Ref {
    std::vector<std::string> answers;
    void hear(Ref* path) { answers.push_back(path ? static_cast<String*>(path)->str() : "none"); }
    void ask(const std::string& url) { HFUrlImageCache::shared()->loadImageAsync(url, CallFunc::createWithObject(this, &Asker::hear)); }
};
}

TEST_CASE("a web picture is fetched once for all who wait, and again after three days") {
    Web web;
    const std::string url = web.server("/wide"), path = HFUrlImageCache::getCachePath(url);
    Asker first, second;
    first.ask(url);
    second.ask(url);
    second.ask(url);
    HFUrlImageCache::shared()->cancelImageLoad(url, &second);
    web.settle();
    CHECK(web.server.requests == 1);
    CHECK(first.answers == std::vector{path});
    CHECK(second.answers == std::vector{path});
    CHECK(decodeFile(path)->width == 120);

    for (auto [age, requests] : {std::pair{259190, 1}, {259210, 2}}) {
        std::filesystem::last_write_time(path, std::filesystem::file_time_type::clock::now() - std::chrono::seconds(age));
        first.ask(url);
        web.settle();
        CHECK(web.server.requests == requests);
    }
    CHECK(first.answers == std::vector(3, path));
}

TEST_CASE("what is no picture, or can't be stored, is answered with none") {
    Web web;
    web.files.makeFolder(HFUrlImageCache::getCachePath(web.server("/small")) + "/in the way");
    std::filesystem::last_write_time(HFUrlImageCache::getCachePath(web.server("/small")),
                                     std::filesystem::file_time_type::clock::now() - std::chrono::hours(100));
    for (const std::string& url : {web.server("/missing"),
                                   web.server("/text"),
                                   web.server("/cut-off"),
                                   web.server("/huge"),
                                   web.server("/small"),
                                   std::string("file:///etc/passwd"),
                                   std::string()}) {
        INFO(url);
        Asker asker;
        Logged log;
        asker.ask(url);
        web.settle();
        const auto lines = log.take();
        CHECK_MESSAGE(lines.size() == !url.empty(), fmt::format("{}", fmt::join(lines, "\n")));
        CHECK(asker.answers == std::vector<std::string>{"none"});
        CHECK_FALSE(std::filesystem::is_regular_file(HFUrlImageCache::getCachePath(url)));
    }
}

TEST_CASE("web pictures are stored on a memory card") {
    Web web;
    const std::string card = BUILD_DIR "/web-test-card/", url = web.server("/small");
    const auto insert = [](const std::string& path) {
        JavaBridge::getInstance().provide(java::services::kClass, "getSDcardPath", [path](auto&) -> JavaValue { return path; });
        JavaBridge::getInstance().provide(
            java::activity::kClass, "isExternalStoragePermissionAvailable", [path](auto&) -> JavaValue { return !path.empty(); });
    };
    web.files.makeFolder(card);
    insert(card);
    Asker asker;
    asker.ask(url);
    web.settle();
    const std::string path = HFUrlImageCache::getCachePath(url);
    CHECK(path.starts_with(card));
    CHECK(asker.answers == std::vector{path});
    insert("");
    web.files.remove(card);
}

TEST_CASE("a head picture: the last one asked for, also from a damaged file") {
    Web web;
    CCSafeObject<HFHeadImgNode> head = HFHeadImgNode::create();
    CCSafeObject<Node> holder = Node::create();
    auto shown = [&] { return holder->getChildrenCount() == 1 ? holder->getChildren()[0]->boundingBox().size : Size(); };

    web.files.write(HFUrlImageCache::getCachePath(web.server("/wide")), "damaged");
    CHECK(head->initHeadImgUrl2(holder, web.server("/wide"), 1, 60));
    web.settle();
    CHECK(shown() == Size(60, 40));

    // The cell is used again while a download is on its way.
    head->initHeadImgUrl2(holder, web.server("/small"), 1, 60);
    head->initHeadImgUrl2(holder, web.server("/wide"), 0.25f);
    web.settle();
    CHECK(shown() == Size(30, 20));
    // And while a file is being read, by a player without a picture.
    head->initHeadImgUrl2(holder, web.server("/small"), 1, 60);
    CHECK_FALSE(head->initHeadImgUrl2(holder, ""));
    web.settle();
    CHECK(shown() == Size(30, 20));

    head->initHeadImgUrl2(holder, web.server("/wide"), 1, 60, true, {}, true);
    web.settle();
    auto* round = dynamic_cast<RenderTexture*>(holder->getChildren()[0].get());
    REQUIRE(round);
    CHECK(round->getSprite()->boundingBox().size == Size(60, 60));  // a whole disc, from its middle

    GlobalData::shared()->canUploadPictures = false;
    CHECK_FALSE(head->initHeadImgUrl2(holder, web.server("/small")));
}

TEST_CASE("a head picture whose file is damaged again and again is fetched anew six times, and the old one stays") {
    Web web;
    const std::string url = web.server("/wide"), path = HFUrlImageCache::getCachePath(url);
    auto damage = [&] {
        if (web.files.exists(path)) web.files.write(path, "damaged");
    };
    const CCSafeObject<Node> holder = Node::create(), old = Node::create();
    holder->addChild(old);
    HFHeadImgNode::create()->initHeadImgUrl2(holder, url);
    web.settle(damage);
    CHECK(web.server.requests.load() == 1 + 6);
    CHECK(old->getParent() == holder);
}

TEST_CASE("a composed head picture: underlay, head, then the cut-out that wipes") {
    Web web;
    for (auto [name, side] : {std::pair{"underlay.png", 100.f}, {"cut-out.png", 96.f}})
        SpriteFrameCache::getInstance().addSpriteFrame(SpriteFrame::createWithTexture(Texture::white(), {0, 0, side, side}), name);
    Node* holder = Node::create();
    holder->addChild(Node::create());
    web.scene->addChild(holder);
    REQUIRE(HFHeadImgNode::create()->initHeadImgUrl3(
        holder, web.server("/wide"), 1, 60, true, {40, 70}, {100, 100}, "underlay.png", "cut-out.png"));
    std::string drawn;
    web.settle([&] {
        const DrawList& list = web.recorder->last;
        for (const DrawCommand& command : list.commands)
            for (uint32_t first = command.first; command.target != 0 && first < command.first + command.count; first += 4) {
                const Vertex &from = list.vertices[first], &to = list.vertices[first + 3];
                drawn += fmt::format("{} wide at {},{}{}; ",
                                     std::abs(to.x - from.x),
                                     (from.x + to.x) / 2,
                                     (from.y + to.y) / 2,
                                     command.blend == kBlendCut ? " wipes" : "");
            }
    });
    CHECK(drawn == "100 wide at 50,50; 60 wide at 40,70; 96 wide at 50,50 wipes; ");
    CHECK(holder->getChildrenCount() == 1);
}

TEST_CASE("a picture may come after its place has gone") {
    Web web;
    HFHeadImgNode::create()->initHeadImgUrl2(Node::create(), web.server("/wide"));
    HFHeadImgNode::create()->initHeadImgUrl(Sprite::create(), web.server("/wide"), 1);
    LoadWebImg::create()->setLoadURL(web.server("/wide"));
    CCSafeObject<LoadWebImg> stays = LoadWebImg::create();
    stays->setWidth(60);
    stays->setLoadURL(web.server("/wide"));
    web.settle();
    CHECK(stays->boundingBox().size == Size(60, 40));
}

TEST_CASE("uploads go one after another, and only 200 is a success") {
    Web web;
    web.files.write(web.folder + "photo.jpg", "the photo");
    using enum HttpRequest::Type;
    struct Row {
        HttpRequest::Type type;
        std::string url, file;
        long status;
        std::vector<std::string> sent;
    };
    const Row rows[] = {
        {post, web.server("/up"), "photo.jpg", 200, {"multipart/form-data", "name=\"file\"", "the photo", "name=\"data\"\r\n\r\nbody"}},
        {post, web.server("/up"), "", 200, {"POST /up", "\r\n\r\nbody"}},
        {post, web.server("/up"), "gone.jpg", -1, {}},
        {put, web.server("/up"), "", 200, {"PUT /up", "\r\n\r\nbody"}},
        {remove, web.server("/up"), "", 200, {"DELETE /up"}},
        {get, web.server("/created"), "", 201, {}},
        {get, "http://127.0.0.1:1/", "", -1, {}},
    };
    size_t answered = 0;
    for (const Row& row : rows) {
        auto* request = autoreleased(new HFHttpRequest);
        request->setRequestType(row.type);
        request->setUrl(row.url);
        request->setRequestData("body");
        if (!row.file.empty()) request->setUploadFile(web.folder + row.file);
        request->setResponseCallback([&, request](HttpClient*, HttpResponse* response) {
            INFO(response->getText());
            CHECK(&row == &rows[answered++]);
            CHECK(response->getHttpRequest() == request);
            CHECK(response->getResponseCode() == row.status);
            CHECK(response->isSucceed() == (row.status == 200));
            CHECK(response->getErrorBuffer().empty() == response->isSucceed());
            for (auto& piece : row.sent) CHECK(response->getText().find(piece) != std::string::npos);
        });
        HFHttpClient::getInstance()->send(request);
    }
    CHECK(HttpClient::getInstance().pending() == 1);
    web.settle();
    CHECK(answered == std::size(rows));
    CHECK(HFHttpClient::getInstance()->getRequestQueueSize() == 0);
}

TEST_CASE("the phone's web view lies where its node does, until the node is gone") {
    Stage stage({1280, 1704});
    static std::string calls;
    for (const char* name : {"displayWebView", "updateURL", "removeWebView"})
        JavaBridge::getInstance().provide(java::activity::kClass, name, [name](const std::vector<JavaValue>& args) {
            calls += name;
            for (auto& value : args)
                calls += " " + (std::get_if<int>(&value) ? std::to_string(std::get<int>(value)) : std::get<std::string>(value));
            calls += "; ";
            return JavaValue();
        });
    Node* area = Node::create();
    area->setPosition(20, 100);
    stage.scene->addChild(area);
    CCWebView* page = CCWebView::create({10, 0}, {300, 500}, area);
    page->loadFile("help.html");
    page->setVisible(false);
    stage.run(0.1);
    CHECK(calls == "displayWebView 60 504 600 1000; updateURL file:///android_asset/help.html; ");
    area->removeFromParent();
    CHECK(calls.ends_with("removeWebView; "));
}

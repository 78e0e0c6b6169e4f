// The library as a phone's app runs it: from a real Java machine, on a surface of the app's own, with the game server elsewhere.
#include "Ext/GUI/InputFieldMultiLine.h"
#include "Ext/GUI/PopupViewController.h"
#include "controller/core/SceneController.h"
#include "desktop/screen_names.h"
#include "engine/base/log.h"
#include "engine/gfx/texture.h"
#include "engine/host/java_bridge.h"
#include "engine/host/threads.h"
#include "engine/host/view.h"
#include "engine/scene/director.h"
#include "tests/javaMachine.h"
#include "tests/processes.h"
#include "tests/test.h"
#include <thread>

namespace {
constexpr const char *kGame = "com/ferrowmark/Game", *kApp = "com/ferrowmark/App";
constexpr double kLongest = 120;  // seconds; only on a very busy machine it takes more than a few

// The base starts the Java machine first and the server member comes next, so the constructor's
// body can already hand the server's address and home folder to Java. On the way out the order is
// reversed: server, surface, and the machine last.
struct Phone : JavaMachine {
    std::unique_ptr<View> surface;
    const ServerProcess server{{"--sample", "6"}};

    Phone() : JavaMachine("phone") {
        REQUIRE_MESSAGE(trouble.empty(), trouble);
        setLogLevel(LogLevel::warn);
        setenv("SDL_AUDIODRIVER", "dummy", 1);
        native("load", "(Ljava/lang/String;)V", text(BUILD_DIR "/libgame.so"));
        call("org/orlix/ext/Device", "setUid", "(Ljava/lang/String;)V", text("a phone"));
        call(kApp, "begin", "()V");
        call(kGame,
             "start",
             "(Ljava/lang/String;Ljava/lang/String;Ljava/lang/String;)V",
             text(server.home + "/../../../data"),
             text(server.home + "/../phone"),
             text(ServerProcess::address()));
        native("nativeSetConfig", "(Ljava/lang/String;Ljava/lang/String;)V", text("snc"), text("true"));
        call("org/ostrel/VQ/Net", "cutOff", "()V");  // this app has no network client
    }
    jobject text(const std::string& words) { return static_cast<jobject>(toJavaText(env, words)); }

    // The first call must have isNew true, because otherwise the present surface is resized and
    // there has to be one. The result is the answer of the Java side.
    bool show(int width, int height, bool isNew) {
        if (isNew) {
            // Frees the old surface before the new one is opened; a plain assignment would have
            // both alive for a moment.
            surface = nullptr;
            surface = View::openOffscreen(width, height);
        } else surface->resize(width, height);
        REQUIRE(surface);
        return call(kGame, "surface", "(IIZ)Z", width, height, isNew);
    }
    bool frame() { return call(kGame, "frame", "()Z"); }
    // Counts the game's time in frames, not by the clock: with an interval of 1/60 second,
    // wait(0.3) runs about 18 frames, and each of them must succeed.
    void wait(double seconds) {
        for (; seconds > 0; seconds -= Director::getInstance()->getAnimationInterval()) REQUIRE(frame());
    }
    // Asks before the first wait, then after each 0.1 seconds of game time. The condition is asked
    // once more at the end, so it must bear being asked repeatedly.
    void until(const std::function<bool()>& isSo) {
        for (double waited = 0; !isSo() && waited < kLongest; waited += 0.1) wait(0.1);
        REQUIRE(isSo());
    }
    static Node* seen(const std::string& name) {
        const std::vector<Node*> found = findNodes(name);
        return !found.empty() && isOnScreen(found[0]) ? found[0] : nullptr;
    }
    static size_t windows() { return size_t(PopupViewController::getInstance()->getCurrViewCount()); }

    void tap(const std::string& name) {
        until([&] { return seen(name); });
        wait(0.6);  // while it slides in
        const Director& director = *Director::getInstance();
        const Size size = seen(name)->getContentSize(), whole = surface->getFrameSize(), game = director.getFrameSize();
        // The game's area sits in the middle of the surface, so half of what is left over is
        // added: an area 700 wide in a surface of 800 puts the tap 50 further right.
        const Vec2 pixel = director.toDevice(seen(name)->convertToWorldSpace(Vec2(size) / 2)) +
                           Vec2((whole.width - game.width) / 2, (whole.height - game.height) / 2);
        call(kApp, "tap", "(FF)V", pixel.x, pixel.y);
        wait(0.3);
    }
    void back() {
        call(kApp, "back", "()V");
        wait(0.6);
    }
    bool keyboardIs(const char* state) { return call(kApp, "keyboardIs", "(Ljava/lang/String;)Z", text(state)); }
};

bool isInCity() { return SceneController::getInstance()->currentSceneId == kCityScene; }
}

TEST_CASE("a phone's app starts the game and plays in the city by its few entries") {
    Phone phone;
    REQUIRE(phone.show(640, 1136, true));
    phone.until(isInCity);
    phone.wait(3);
    // The later checks count windows from none, so whatever is open has to go first. The limit
    // ends the loop if going back closes nothing.
    for (int i = 0; i < 20 && Phone::windows() > 0; ++i) phone.back();  // what the day brings
    REQUIRE(Phone::windows() == 0);

    phone.tap("m_chatBG");
    phone.until([] { return Phone::windows() == 1; });
    phone.tap("m_input");
    CHECK(phone.keyboardIs("open"));
    phone.call(kGame, "keyboardHeight", "(I)V", 500);
    phone.wait(0.3);
    const auto* field = dynamic_cast<InputFieldMultiLine*>(Phone::seen("m_input"));
    REQUIRE(field);
    // The field has to move above a keyboard 500 high, with one unit of tolerance.
    CHECK(rectangleOf(field).getMinY() >= 499);
    // The last character takes four bytes in UTF-8 and two units in a Java string. A single erase
    // must remove it whole and leave the three-byte character before it.
    phone.call(kGame, "type", "(Ljava/lang/String;)V", phone.text("All quiet \xE4\xBD\xA0\xF0\x9F\x98\x80"));
    phone.call(kGame, "erase", "()V");
    phone.wait(0.3);
    CHECK(field->getText() == "All quiet \xE4\xBD\xA0");
    phone.call(kGame, "keyboardHeight", "(I)V", 0);
    phone.wait(0.3);
    CHECK(phone.keyboardIs("closed"));
    phone.tap("m_sendBtn");
    phone.until([] { return Phone::seen("All quiet \xE4\xBD\xA0"); });
    phone.back();
    CHECK(Phone::windows() == 0);

    // Another shape, with bars; then the system takes the surface away and gives a new one.
    phone.show(800, 1000, false);
    phone.until(isInCity);
    phone.tap("m_chatBG");
    phone.until([] { return Phone::windows() == 1; });
    phone.back();
    phone.wait(1);
    const auto before = Director::getInstance()->getBackend()->readScreen();
    phone.call(kGame, "background", "(Z)V", JNI_TRUE);
    std::atomic<int> reads = 0;  // 1: a thread of Java has begun, 2: it has ended
    std::thread reader([&] {
        // Holds the lock while the main thread asks for a frame. If the frame didn't wait for this
        // lock, reads would still be 1 when it returns.
        const std::lock_guard steady(FrameLock::getInstance());
        reads = 1;
        std::this_thread::sleep_for(std::chrono::milliseconds(200));
        reads = 2;
    });
    while (reads == 0) std::this_thread::yield();
    phone.frame();
    CHECK(reads == 2);
    reader.join();
    phone.show(800, 1000, true);
    phone.call(kGame, "background", "(Z)V", JNI_FALSE);
    phone.wait(0.3);
    const auto after = Director::getInstance()->getBackend()->readScreen();
    REQUIRE(after->bytes.size() == before->bytes.size());
    double difference = 0, brightness = 0;
    for (size_t i = 0; i < after->bytes.size(); ++i) {
        difference += std::abs(after->bytes[i] - before->bytes[i]);
        // Bytes 3, 7 and so on are left out of the brightness. A black picture afterwards would
        // differ by about the whole brightness, ten times the limit, while small movements pass.
        brightness += i % 4 == 3 ? 0 : before->bytes[i];
    }
    CHECK(difference < brightness / 10);
    CHECK(isInCity());

    constexpr std::pair<const char*, int> others[] = {
        {"com.brannock.of.PayGoogle", 1},
        {"com.brannock.of.pay.PayCafebazaar", 1},
        {"com.brannock.of.pay.PayMycard", 2},
        {"com.brannock.of.util.MyGooglePlusUtil", 1},
        {"org.orlix.ext.CppCallJava", 1},
        {"org.orlix.ext.Native", 41},
        {"org.ostrel.VQ.Jni", 1},
        {"org.ostrel.VQ.Pay", 2},
        {"org.ostrel.VQ.Payment", 2},
        {"org.ostrel.VQ.VQ", 2},
        {"org.ostrel.zarn.bastion.sns.FBUtil", 10},
    };
    for (auto [type, count] : others)
        for (const jobject words : {jobject(nullptr), phone.text("x|1_2")}) {
            CAPTURE(type);
            // Each class is gone through with a null text and with a real one. The count is
            // pinned, so an entry that is added or lost shows up here.
            CHECK(phone.callAll(type, words, -1) == count);
            phone.wait(0.2);
        }
    // Goes last, since no frame succeeds after it.
    phone.native("quitGame", "()V");
    CHECK_FALSE(phone.frame());
}

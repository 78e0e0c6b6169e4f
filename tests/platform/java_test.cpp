// The library in a real Java machine, with stand-in classes from tests/java.
#include "Ext/CCDevice.h"
#include "Ext/CCSafeNotificationCenter.h"
#include "Ext/javaHost.h"
#include "Ext/javaMethods.h"
#include "Ext/net/JavaNet.h"
#include "Ext/net/binaryObject.h"
#include "commands/net/LoginCommand.h"
#include "controller/net/NetController.h"
#include "controller/net/NetControllerAdvanced.h"
#include "controller/social/FBUtilies.h"
#include "engine/base/log.h"
#include "engine/base/values.h"
#include "engine/host/files.h"
#include "engine/host/java_bridge.h"
#include "engine/host/settings.h"
#include "engine/host/threads.h"
#include "records/GlobalData.h"
#include "tests/javaMachine.h"
#include "tests/logged.h"
#include "tests/test.h"
#include "tests/wireData.h"
#include <atomic>
#include <filesystem>

namespace {
// Notes what a notification carried and on which thread it arrived. The blocks below use it to
// prove that messages from Java's threads are delivered on the main one.
struct Listener : Ref {
    std::string heard;
    bool onMain = false;
    void hear(Ref* object) {
        // An object that isn't a text leaves the old words in place, while onMain is written by
        // every call.
        if (auto* text = dynamic_cast<String*>(object)) heard = text->str();
        onMain = isMainThread();
    }
};

constexpr const char* kDevice = "org.orlix.ext.Device";
}

TEST_CASE("the library works inside a Java machine") {
    JavaMachine machine("platform");  // a process can have one, once; so this is one test without subcases
    REQUIRE_MESSAGE(machine.trouble.empty(), machine.trouble);
    auto& java = JavaBridge::getInstance();
    // The machine starts the library as the phone does, and JNI_OnLoad makes the bridge call Java from now on.
    machine.native("load", "(Ljava/lang/String;)V", machine.env->NewStringUTF(BUILD_DIR "/libgame.so"));
    // Without this the blocks below would prove nothing: the bridge must have the very machine
    // that this test started.
    REQUIRE(java.env() == machine.env);
    // Declared after the machine and so destroyed before it. The bridge lets go of the machine
    // even when a REQUIRE leaves the test early.
    struct Restore {
        ~Restore() { JavaBridge::getInstance().setJavaVM(nullptr); }
    } restore;
    // The first character lies outside the 16-bit range: four bytes in UTF-8, a pair of units in
    // Java. JNI's own modified UTF-8 writes it in another way, so a bridge that used JNI's plain
    // text functions would damage it. The last letter has two bytes.
    const std::string emoji = "\xF0\x9F\x98\x80 caf\xC3\xA9";

    {
        INFO("Java calls the library");
        UserDefault::getInstance().open("");
        CHECK(machine.native("emojiComesBack", "()Z"));

        CCSafeObject<Listener> listener = CCSafeObject<Listener>::adopt(new Listener);
        CCSafeNotificationCenter::getInstance()->addObserver(listener.get(), &Listener::hear, "java test");
        machine.native("postFromThread", "()V");
        CHECK(listener->heard == "");  // not on Java's thread
        // The posted message waits in the main queue until it is drained here; only then does the
        // listener hear it.
        drainMainQueue();
        CHECK(listener->heard == "\xF0\x9F\x98\x80");
        CHECK(listener->onMain);
    }
    {
        INFO("the library calls Java");
        constexpr JavaMethod set{kDevice, "clipboardSetText", "(Ljava/lang/String;)V"},
            get{kDevice, "clipboardGetText", "()Ljava/lang/String;"};
        java.run(set, emoji);
        CHECK(java.call(get, std::string()) == emoji);
        // The one method here that isn't static, so the bridge needs an object of the class to
        // call it on. The next line shows that it works on the same clipboard.
        java.run({.className = kDevice, .name = "append", .signature = "(Ljava/lang/String;)V", .ofInstance = true}, "!");
        CHECK(java.call(get, std::string()) == emoji + "!");
        // Two bytes begin a four-byte character that never ends. Each of them becomes one
        // replacement character, EF BF BD, and the exclamation mark after them isn't swallowed.
        java.run(set, "broken \xF0\x9F!");
        CHECK(java.call(get, std::string()) == "broken \xEF\xBF\xBD\xEF\xBF\xBD!");
        // One argument of each kind, to show that none is passed in another's width. 1LL << 40 is
        // 1099511627776, which 32 bits can't hold; 0.5 and 0.25 are exact in binary, so they print
        // without rounding.
        CHECK(java.call(
                  {kDevice, "mixed", "(ZIJFDLjava/lang/String;)Ljava/lang/String;"}, std::string(), true, -5, 1LL << 40, 0.5f, 0.25, "x") ==
              "true -5 1099511627776 0.5 0.25 x");
        CHECK(java.call({kDevice, "big", "()J"}, 0LL) == 1LL << 40);
        // The fallback is a double although Java returns a float, so the answer is widened on its
        // way back.
        CHECK(java.call({kDevice, "half", "()F"}, 0.) == 0.5);
        Value map = Value::map(), inner = Value::map(), list = Value::list();
        list.add("a");
        list.add(emoji);
        inner.set("tags", list);
        map.set("meta", inner);
        constexpr JavaMethod takesMap{kDevice, "map", "(Ljava/util/HashMap;)Ljava/lang/String;"};
        // The expected text is how Java prints a HashMap with another map and a list inside, so
        // nested values have become Java's own collections.
        CHECK(java.call(takesMap, std::string(), JavaMap{map}) == "{meta={tags=[a, " + emoji + "]}}");
        // No map at all arrives as null, not as an empty map.
        CHECK(java.call(takesMap, std::string(), JavaMap{}) == "null");
        // A text given for a Throwable parameter is wrapped in an exception with that text as its
        // message.
        CHECK(java.call({kDevice, "thrown", "(Ljava/lang/Throwable;)Ljava/lang/String;"}, std::string(), "message") ==
              "java.lang.NullPointerException: message");
    }
    {
        INFO("the social network's kit gets all arguments, in its own order");
        using namespace FBUtilies;
        const auto said = [&](const char* type) { return java.call({type, "said", "()Ljava/lang/String;"}, std::string()); };
        // Each entry pairs a call with the method name and arguments that Java must have seen. The
        // order can differ between the two sides: fbPublishFeedDialog takes the description before
        // the link, and Java gets the link first.
        const std::pair<std::function<void()>, const char*> calls[] = {
            {[] { CHECK(fbLogin()); }, "Login[]"},
            {[] { CHECK(fbIsLogin()); }, "isLogin[]"},
            {[] { fbLogout(); }, "callFacebookLogout[]"},
            {[] { CHECK(fbHasGranted("posts")); }, "facebookHasGranted[posts]"},
            {[] { requestForMeInfo(); }, "requestForMeInfo[]"},
            {[] { getFBFriendList(); }, "getFriendsList[]"},
            {[] { inviteFriends(); }, "inviteFriends[]"},
            {[] { getAppRequestList(); }, "getAppRequestList[]"},
            {[] { postFBSelectedFriendList({"1", "2"}, "come", "0"); }, "sendFriendRequest[[<1>, <2>], come, 0]"},
            {[] { postFBSelectedFriendList({}, "come", "2"); }, "sendFriendRequest[[], come, 2]"},
            {[] { appInvite("link"); }, "appInvite[link]"},
            {[] { fbPublishFeedDialog("name", "caption", "description", "link", "picture", 1, "ref"); },
             "publishFeedDialog[name, caption, link, description, picture, 1, ref]"},
            {[] { fbPostAction("a", "b", "c"); }, "facebookPostAction[a, b, c]"},
            {[] { fbPostMethod("a", "b", "c", "d", "e", "f"); }, "facebookPostMethod[a, b, c, d, e, f]"},
            {[] { fbCreateLikeButton(); }, "createLikeButton[]"},
            {[] { fbLike(); }, "showLike[]"},
            {[] { removeLike(); }, "hideLike[]"},
            {[] { fbShowFansWall(); }, "showFansWall[]"},
            {[] { checkIsGameFans_FB(); }, "checkIsGameFans_FB[]"},
            {[] { appEventPurchaseItem(1, 2, 3, 4, "4", 5, 6, 30, "store"); }, "appPurchaseItem[1, 2, 3, 4, 4, 5, 6, 30, store]"},
            {[] { appEventShareLog("a", 1, 2, "b"); }, "appEventShareLog[a, 1, 2, b]"},
            {[] { appEventFBEntrance("feed"); }, "appEventFBEntrance[feed]"},
            {[] { appEventSpeedUp(1, 2, 3, 4); }, "appEventSpeedUp[1, 2, 3, 4]"},
            {[] { appEventGiftPackage("a", "b", 1, 2, 3); }, "appEventGiftPackage[a, b, 1, 2, 3]"},
            {[] { appEventHireWorker(1, 2); }, "appEventHireWorker[1, 2]"},
            {[] { appEventLevelUp(1); }, "appEventLevelUp[1]"},
            {[] { appEventAllianceHonorExchange("a", 1, 2, 3, 4); }, "appEventAllianceHonorExchange[a, 1, 2, 3, 4]"},
            {[] { appEventAllianceScoreUsage("a", 1, 2); }, "appEventAllianceScoreUsage[a, 1, 2]"},
            {[] { appEventGuideComplete(1); }, "appEventGuideComplete[1]"},
            {[] { appEventCastleLevelUp(5); }, "appEventCastleLevelUp[5]"},
        };
        for (auto& [call, wanted] : calls) {
            call();
            CHECK(said(java::facebook::kClass) == wanted);
        }
        // These go to the sharing class instead of the social network's, so they need a table of
        // their own.
        const std::pair<std::function<void()>, const char*> posts[] = {{[] { postFeed_FB("x"); }, "facebook x"},
                                                                       {[] { postFeed_sina("x"); }, "sina x"},
                                                                       {[] { postFeed_email("x", "y"); }, "email x, y"},
                                                                       {[] { postFeed_market(); }, "store"}};
        for (auto& [post, wanted] : posts) {
            post();
            CHECK(said(java::sharing::kClass) == wanted);
        }
    }
    {
        INFO("Java runs work on its own thread, however often it hands the number back");
        std::atomic<int> runs = 0;
        CCSafeObject<Listener> listener = CCSafeObject<Listener>::adopt(new Listener);
        CCSafeNotificationCenter::getInstance()->addObserver(listener.get(), &Listener::hear, "msg_native_on_pause_in_app");
        // Adds 1 only when it runs off the main thread. The count is checked at once, so the call
        // has to return after the work is done, and a second run under the same number would make
        // it 2.
        runOnBackThread([&] { runs += !isMainThread(); });
        CHECK(runs.load() == 1);
        // The pause message is only heard once the main queue is drained, as with any message
        // posted from another thread.
        drainMainQueue();
        CHECK(listener->onMain);
        runOnGLThread([&] { runs += 10; });
        // 1 from before and 10 from this one run; 21 would mean that the work ran twice.
        CHECK(runs.load() == 11);
        // Java reads this flag through the library. It is global, so it is set back at once for
        // the blocks that follow.
        g_isInLoadingScene = true;
        CHECK(machine.call("org/orlix/lib/OrlixRenderer", "isLoading", "()Z"));
        g_isInLoadingScene = false;

        // It is still true from the pause message, and the check below would pass without any new
        // one.
        listener->onMain = false;
        CCSafeNotificationCenter::getInstance()->addObserver(listener.get(), &Listener::hear, "msg_native_on_resume_in_app");
        machine.call("org/orlix/lib/OrlixRenderer", "nativeOnResumeInApp", "()V");
        machine.call("org/orlix/lib/OrlixRenderer", "FBLikeResult", "(I)V", 2);
        drainMainQueue();
        CHECK(listener->onMain);
        CHECK(g_nFBLikeResult == 2);
    }
    {
        INFO("what Java finds out lands in its own place");
        // Pairs the name of a native setter with the field it must fill. Each setter is handed its
        // own name as the value, so a text that lands in another's field can't be mistaken for the
        // right one.
        constexpr std::pair<const char*, std::string GlobalData::*> places[] = {{"nativeSetAdReferrer", &GlobalData::installReferrer},
                                                                                {"nativeSetAndroidID", &GlobalData::androidId},
                                                                                {"nativeSetFromCountry", &GlobalData::fromCountry},
                                                                                {"nativeSetGcmRegisterId", &GlobalData::gcmRegisterId},
                                                                                {"nativeSetGotoType", &GlobalData::gotoType},
                                                                                {"nativeSetIMEI", &GlobalData::imei},
                                                                                {"nativeSetParseRegisterId", &GlobalData::parseRegisterId}};
        for (auto& [name, place] : places) {
            machine.native(name, "(Ljava/lang/String;)V", machine.env->NewStringUTF(name));
            CHECK(GlobalData::shared()->*place == name);
        }
    }
    {
        INFO("objects that Java received, plain and packed");
        const auto bytesOf = [&](Packing packing) {
            // The same record is written with each packing, with a letter beyond ASCII and a list
            // inside, and then copied into an array that Java owns.
            const std::vector<uint8_t> bytes = writeSecretObject(*wireData(R"({"words": "caf\u00e9", "rows": [{"n": 5}]})"), packing);
            const jbyteArray array = machine.env->NewByteArray(jsize(bytes.size()));
            machine.env->SetByteArrayRegion(array, 0, jsize(bytes.size()), reinterpret_cast<const jbyte*>(bytes.data()));
            return array;
        };
        const jclass net = machine.env->FindClass("org/ostrel/VQ/Net");
        const jlong handle = machine.env->CallStaticLongMethod(
            net, machine.env->GetStaticMethodID(net, "unpack", "([B[B)J"), bytesOf(Packing::none), bytesOf(Packing::zlib));
        // The handle is a plain number on Java's side and stands for one reference. Adopting takes
        // that reference over without adding another, so the list is freed at the end of the
        // block.
        const auto list = CCSafeObject<Array>::adopt(fromHandle<Array>(handle));
        REQUIRE(list->count() == 4);
        // The first three entries hold the same record, however it was packed; the fourth is
        // another one.
        for (int i = 0; i < 3; ++i) {
            CHECK(list->getDictionary(i)->getString("words") == "caf\xC3\xA9");
            CHECK(list->getDictionary(i)->getArray("rows")->getDictionary(0)->getInt("n") == 5);
        }
        CHECK(list->getDictionary(3)->getInt("number") == 7);
    }
    {
        INFO("requests and replies by Java's network client");
        // Carries one parameter of each kind and writes the reply into the caller's string. It
        // keeps only a reference to that string, so the string must outlive the request.
        struct Request : CommandBase {
            std::string& answer;
            explicit Request(std::string& answer) : CommandBase("a.b"), answer(answer) {
                // Replaces the data of the base class, so it must come before the parameters;
                // after them it would throw them away.
                setData(Dictionary::create());  // without the time
                putParam("n", 5);
                putParam("yes", true);
                putParam("lost", 0.5);  // this client has no place for it
                putParam("text", "caf\xC3\xA9");
                putParam("list", Array::create({Integer::create(1), String::create("x")}));
                // An array of its own type, and Java has to be told so: below it arrives as
                // ints:[7], while the mixed list arrives as [1 x].
                auto* numbers = CCIntArray::create();
                numbers->addObject(Integer::create(7));
                putParam("ints", numbers);
            }
            void onReply(const Dictionary& params) override {
                answer = params.getArray("list")->getString(0) + (params.has("IsFromCrossObserver") ? " from abroad" : "");
            }
        };
        GlobalData::shared()->loggedIn = true;
        std::string answer;
        (new Request(answer))->sendAndRelease();
        constexpr const char* kNet = "org/ostrel/VQ/Net";
        CHECK(java.call({kNet, "sent", "()Ljava/lang/String;"}, std::string()) ==
              "a.b{n=int:5 yes=bool:true text=caf\xC3\xA9 list=[1 x] ints=ints:[7]}");
        // The request gave up its first reference when it was sent and lives until its reply.
        // After the answer and the drained pool fewer objects must be left than here, or the
        // request has leaked.
        const size_t before = liveObjects::count();
        java.run({kNet, "answer", "(Ljava/lang/String;)V"}, "a.b");
        CHECK(answer == "caf\xC3\xA9");
        AutoreleasePool::current().drain();
        CHECK(liveObjects::count() < before);

        NetControllerAdvanced::shared()->setIsLogin(true);
        // The answer is there as soon as send returns. The words "from abroad" show that the reply
        // came with the mark of this second controller.
        NetControllerAdvanced::shared()->send(autoreleased(new Request(answer)));
        CHECK(answer == "caf\xC3\xA9 from abroad");
        NetControllerAdvanced::purgeShared();

        machine.call(kNet, "nativeConnectMode", "(Ljava/lang/String;)V", machine.env->NewStringUTF("L01"));
        CHECK(GlobalData::shared()->connectMode == "L01");
        CHECK_FALSE(machine.call(kNet, "nativeIsForceMerge", "()Z"));
        // With this switch on, the next request reaches Java as one parameter of bytes instead of
        // the single values seen above.
        g_is_force_merge = true;
        CHECK(machine.call(kNet, "nativeIsForceMerge", "()Z"));
        (new Request(answer))->sendAndRelease();
        CHECK(java.call({kNet, "sent", "()Ljava/lang/String;"}, std::string()) == "a.b{bindata=bytes}");
        g_is_force_merge = false;

        // A login of the library's own client passes through Java, which gives its reference back.
        use_snc = true;
        const CCSafeObject<LoginCommand> login = CCSafeObject<LoginCommand>::adopt(new LoginCommand);
        // Stands for the reference that travels through Java. The count goes from 1 to 2 here and
        // must be 1 again afterwards: 2 would be a leak, and 0 would free the command while login
        // still holds it.
        login->retain();
        CHECK(JavaNet::queryLoginParam(login->getData(), login));
        CHECK(login->getData()->getString("carrier") == "tests");
        CHECK(login->getReferenceCount() == 1);
        use_snc = false;
        NetController::purgeShared();
        GlobalData::purgeData();
    }
    {
        INFO("what throws, is missing or null gives the fallback, on any thread");
        Logged log;
        // Everything that can go wrong is asked twice, to tell what is logged once from what is
        // logged each time. The last call is a good one: an exception left pending in JNI would
        // spoil it.
        auto calls = [&] {
            for (int i = 0; i < 2; ++i) {
                CHECK(java.call({kDevice, "getUid", "()Ljava/lang/String;"}, std::string("none")) == "none");
                CHECK(java.call({kDevice, "notThere", "()I"}, -1) == -1);
                CHECK(java.call({kDevice, "big", "()I"}, -1) == -1);  // another signature
                CHECK(java.call({"no.such.Class", "x", "()Z"}, true));
                CHECK(java.call({kDevice, "getChannel", "()Ljava/lang/String;"}, std::string("none")) == "none");
            }
            CHECK(java.call({kDevice, "half", "()F"}, 0.) == 0.5);
        };
        // A thread that Java didn't start has to be attached before it may call. It is joined
        // before the main thread begins, so the order of the log lines is fixed.
        std::thread(calls).join();
        calls();
        const std::vector<std::string> lines = log.take();
        // The missing method, the wrong signature and the missing class give one line each. getUid
        // throws twice on each of two threads, which makes four. The null from getChannel isn't
        // logged.
        REQUIRE(lines.size() == 3 + 4);  // each missing one once, what was thrown each time
        CHECK(lines[0] == "getUid threw java.lang.IllegalStateException: no id \xF0\x9F\x98\x80");
    }
}

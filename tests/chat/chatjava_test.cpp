// The Java module's calls, from threads of a real Java machine to the running game.
#include "controller/chat/ChatController.h"
#include "tests/chatModule.h"
#include "tests/javaMachine.h"
#include "tests/mail/mailPlay.h"

TEST_CASE("chat: the module calls each function, with nothing and with nonsense, and fetches lines and texts") {
    JavaMachine machine("chat");
    REQUIRE_MESSAGE(machine.trouble.empty(), machine.trouble);
    const auto text = [&](const std::string& words) { return static_cast<jobject>(toJavaText(machine.env, words)); };
    REQUIRE(machine.native("load", "(Ljava/lang/String;)V", text(BUILD_DIR "/libgame.so")));
    JavaBridge::getInstance().setJavaVM(nullptr);  // the game's own calls stay with the desktop's stand-in

    Game game;
    ChatModule module({"notifyMessageIndex"});
    const char* host = "com/tessly/chatservice/host/GameHost";
    const std::string words = "For you \xF0\x9F\x98\x80";
    game.play("server lord Ben; server say Ben state " + words + "; server packet Ben 10 2; wait 1");
    CHECK(module.taken() == Texts{"notifyMessageIndex(0,0,,false)", "notifyMessageIndex(1,0,,false)"});
    CHECK(machine.call(host, "lineIs", "(ILjava/lang/String;)Z", 0, text("Ben " + words + " g044 null 0true")));
    const std::string packet = chats().country.lines.back()->redPackets;
    CHECK(machine.call(host, "lineIs", "(ILjava/lang/String;)Z", 1, text("Ben " + lang("79010921") + " g044 " + packet + "_1 0true")));
    CHECK(machine.call(host, "lineIs", "(ILjava/lang/String;)Z", 7, nullptr));
    CHECK(machine.call(host, "textsAre", "(ILjava/lang/String;Ljava/lang/String;)Z", 258, text("105300"), text(lang("105300"))));

    for (const jobject words : {jobject(nullptr), text("x|1_2")}) {
        CHECK(machine.callAll("com.tessly.chatservice.host.GameHost", words, -1) == 85);
        game.wait(3);
    }
}

// The module's calls, from a thread of a real Java machine to the running game and its server.
#include "mailPlay.h"
#include "tests/chatModule.h"
#include "tests/javaMachine.h"

TEST_CASE("the module fetches a page, opens mails, writes and founds a room from Java") {
    JavaMachine machine("mail");
    REQUIRE_MESSAGE(machine.trouble.empty(), machine.trouble);
    const auto text = [&](const std::string& words) { return static_cast<jobject>(toJavaText(machine.env, words)); };
    REQUIRE(machine.native("load", "(Ljava/lang/String;)V", text(BUILD_DIR "/libgame.so")));
    JavaBridge::getInstance().setJavaVM(nullptr);  // the game's own calls, its network among them, stay with the desktop's stand-in

    Game game;
    const auto java = [&](const char* name, const char* signature, auto... args) {
        const bool went = machine.call("com/tessly/chatservice/host/GameHost", name, signature, args...);
        game.wait(2);
        return went;
    };
    server::Player &ben = game.addLord("Ben"), &cleo = game.addLord("Cleo");
    game.play("server mail 2 19; wait 1");
    const std::string words = "For you \xF0\x9F\x98\x80";
    const std::string gift = receive(game, {.type = mailType::gift, .fromUid = ben.uid, .contents = words, .reward = "goods,200202,1"});
    const int sentAt = int(game.now()), before = held(itemIds::kSpeedUp1h);
    ChatModule module({});

    REQUIRE(java("askForMails", "()V"));
    CHECK(java("fetches", "(II)Z", 0, 20));
    CHECK(java("fetches", "(II)Z", 1, 1));
    CHECK(java("fetches", "(II)Z", 2, 0));
    REQUIRE(java("giftIs", "(Ljava/lang/String;I)Z", text(ben.uid + " Ben " + words + " goods,200202,1"), sentAt));

    CHECK(java("openGift", "()V"));
    CHECK(shownWindow() == "MailGiftReadPopUpView");
    CHECK(game.text("m_bodyText") == words);
    CHECK(server::findMail(game.player().uid, gift)->status == 1);
    game.play("close; wait 1");
    CHECK(java("collectAndDeleteGift", "()V"));
    CHECK(held(itemIds::kSpeedUp1h) == before + 1);
    CHECK_FALSE(server::findMail(game.player().uid, gift));

    Dictionary* parcel = wireData(R"({"mailInfo": {"uid": "kept", "type": 2, "itemIdFlag": 1, "title": "2210022", "contents": "2210023|7",
                                                   "createTime": 1700000000, "reply": 6}})");
    parcel->retain();
    CHECK(java("handOver", "(J)V", reinterpret_cast<jlong>(parcel)));
    CHECK(game.text("m_bodyText") == lang("2210023", 7));
    CHECK((game.find("m_likeBtn") && game.find("m_shareBtn")));
    CHECK(mails().find("kept")->createTime == 1700000000);

    CHECK(java("writeAndFoundRoom", "(Ljava/lang/String;)V", text(ben.uid)));
    CHECK(game.pushedTo(ben, "push.mail").at(0)->getString("contents") == "Thanks");
    const MailInfo& room = *heldOf(mailType::room).at(0);
    CHECK(room.senderName == "Ben");
    CHECK(java("useRoom", "(Ljava/lang/String;Ljava/lang/String;)V", text(room.uid), text(cleo.uid)));
    CHECK(room.senderName == "Night watch");
    CHECK(game.pushedTo(cleo, "push.chat.room.msg").back()->getDictionary("body")->getString("msg") == "All quiet");
}

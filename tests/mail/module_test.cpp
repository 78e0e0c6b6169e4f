// With the switches of the Java module on, against its stand-in.
#include "commands/mail/MailCommands.h"
#include "controller/marches/marchActions.h"
#include "mailPlay.h"
#include "records/world/WorldCityInfo.h"
#include "tests/chatModule.h"
#include "tests/mishaps.h"

// Plays a client against a server in the same program while a ChatModule records the calls that
// the client makes to it. The cases call on mails() what the module would call, let the game run
// so that replies arrive, then compare the recorded calls with what client and server hold.
// Reading taken() also empties the record, so each check sees only the calls since the last one.
// The waits matter, because a request has no effect on the client before its reply.
static std::vector<size_t> sizesOf(const std::map<int, CCSafeObject<Array>>& batches) {
    std::vector<size_t> sizes;
    for (auto& [index, batch] : batches) sizes.push_back(batch->count());
    return sizes;
}

TEST_CASE("mails and lines are handed over in pages of their own, and a conversation goes by its newest line") {
    Game game;
    game.play("server mail 2 20; wait 1");
    ChatModule module({"notifyMailDataIndex", "notifyMessageIndex", "showChannelListFrom2dx"});
    mails().getNewMailFromServer("0", "0", 50);
    game.wait(2);
    // Pages hold 20. The player had one mail before the 20 that were sent, so the 21 make a full
    // page and a page of one.
    CHECK(sizesOf(mails().MailDataIndexDic.held) == std::vector<size_t>{20, 1});
    CHECK(module.taken() == Texts{"notifyMailDataIndex(0,true,true)", "notifyMailDataIndex(1,true,true)"});

    MailInfo* talk = nullptr;
    // Each call returns the conversation the line was added to. The lines are l0 to l44, so l44 is
    // the newest and stands for all of them below.
    for (int i = 0; i < 45; ++i)
        talk = mails().addOneDialogToMailEnd(
            *wireData(fmt::format(R"({{"uid": "l{0}", "type": 1, "fromUid": "7", "fromName": "Anna", "contents": "{0}"}})", i)), true);
    // Drops what adding the lines has left behind, here and in the module's record, so that only
    // the pages made by opening are counted: 45 lines as 20, 20 and 5.
    mails().NotifyMailDataDic.held.clear();
    module.taken();
    openMail(game, talk->uid);
    CHECK(sizesOf(mails().NotifyMailDataDic.held) == std::vector<size_t>{20, 20, 5});
    CHECK(module.taken().back().starts_with("showChatActivityFrom2dx"));
    CHECK(shownWindow() == "");

    // Naming the newest line removes the whole conversation, not just that line.
    mails().deleteMailFromAndroid(0, mailType::line, "l44", "7");
    game.wait(1);
    CHECK_FALSE(mails().findConversation("7", false));
}

TEST_CASE("the envelope opens the module's list, which opens and deletes a mail") {
    Game game;
    const std::string uid = receive(game, {.title = "2210022", .contents = "2210023|7"});
    ChatModule module({"showChannelListFrom2dx"});
    game.play("tap m_mailBG; wait 1");
    CHECK(module.taken() == Texts{"showChannelListFrom2dx(false)"});
    CHECK(shownWindow() == "");

    // The client forgets the mail, so what is shown next must come from the data that the module
    // hands back.
    mails().drop(uid);
    // The tap above opened the module's list. The flag is taken back by hand before the mail is
    // shown in the game's own window.
    ChatServiceNative::isChatShowing = false;
    Dictionary* kept = wireData(R"({"uid": ")" + uid + R"(", "type": 2, "itemIdFlag": 1, "title": "2210022", "contents": "2210023|7"})");
    mails().showMailPopupFromAnroid(*mails().addMailFromAndroidToList(*kept, true), true);
    game.wait(1);
    // The contents are a text id with its argument after the "|", so the window must show the
    // finished text.
    CHECK(game.text("m_bodyText") == lang("2210023", 7));

    mails().deleteMailFromAndroid(ChatServiceNative::kSystemMail, mailType::system, uid, "");
    game.wait(1);
    CHECK_FALSE(mails().find(uid));
    CHECK(server::mailsOf(game.player().uid).size() == 1);
}

TEST_CASE("a question that is asked again leaves the module's list too") {
    Game game;
    const server::Mail question{.type = mailType::application, .fromUid = "7", .contents = "2210032"};
    const std::string first = receive(game, question);
    ChatModule module({"deleteMail"});
    const std::string second = receive(game, question);
    // The client drops the first question when the second arrives, and must tell the module of it
    // by uid, channel and type.
    CHECK(module.taken() ==
          Texts{fmt::format("deleteMail({},{},{})", first, int(ChatServiceNative::kSystemMail), int(mailType::application))});
    CHECK((!mails().find(first) && mails().find(second)));
}

TEST_CASE("batches are paid at their replies, each mail once, and only the flight waits") {
    Game game;
    const std::string first = receive(game, {.reward = "gold,0,10|goods,200202,1"}), second = receive(game, {.reward = "gold,0,200"});
    const std::string locked = receive(game, {.reward = "gold,0,3000", .header = wireData(R"({"mbLevel": 20})")});
    ChatModule module({"setMutiMailRewardStatus"});
    const int before = gold();
    mails().getMailRewardBySelectFromAndroid(first + "," + locked, "", false);
    game.wait(0.5);
    // Names `first` again after it was paid. Only `second` is new, so the total is 10 + 200 = 210,
    // and the module hears of one mail per batch.
    mails().getMailRewardBySelectFromAndroid(first + "," + second, "", false);
    game.wait(0.5);
    CHECK(gold() == before + 210);
    CHECK(module.taken() == Texts{"setMutiMailRewardStatus(" + first + ")", "setMutiMailRewardStatus(" + second + ")"});
    // A mail above the player's level stays unpaid inside a batch without holding up the others.
    CHECK(mails().find(locked)->holdsReward());
    CHECK_FALSE(game.find("flying reward"));

    // The gold was already added at the replies; this only starts the flight, for both batches
    // together. The short wait catches the numbers before they are gone.
    mails().flyMutiMailReward();
    game.wait(0.1);
    CHECK((game.find(" + 10") && game.find(" + 200")));
    game.wait(4);
    checkSameStock(game);
}

TEST_CASE("the module founds, renames and empties a room") {
    Game game;
    server::Player& ben = game.addLord("Ben");
    ChatModule module({"onCreateChatroomSuccess", "postIsChatRoomMemberFlag"});
    // Name and members are set first, since createChatRoom is given only the opening line.
    mails().setChatRoomInfo("Watch", "Ben", ben.uid);
    mails().createChatRoom("Hello");
    game.wait(1);
    const std::string room = heldOf(mailType::room).at(0)->uid;
    CHECK(std::ranges::count(module.taken(), "onCreateChatroomSuccess()") == 1);
    CHECK(linesOf(*mails().find(room)).back() == "Hello");
    CHECK(mails().find(room)->unread == 0);

    mails().modifyChatRoomName("Night", room);
    game.wait(1);
    // A room keeps its name where other mails keep their sender's.
    CHECK(mails().find(room)->senderName == "Night");

    // The kick has to come before the founder leaves, as only the founder may remove members.
    mails().kickChatRoomMembers({ben.uid}, room);
    mails().quitChatRoom(room);
    game.wait(1);
    CHECK(module.taken() == Texts{"postIsChatRoomMemberFlag(" + room + ",false)"});
    CHECK(game.as(ben, "chat.room.members", R"({"id": ")" + room + "\"}").has("errorCode"));
}

TEST_CASE("a battle shows its tip only with the module") {
    Game game;
    const auto attack = [&] {
        receive(game,
                {.type = mailType::battle,
                 .detail = wireData(
                     R"({"battleType": 3, "winner": "x", "defGen": [], "atkGen": [], "atkUser": {"uid": "x", "name": "Ben"},
                "defArmyTotal": {"kill": 1200, "dead": 34}, "defUser": {"uid": ")" +
                     game.player().uid + "\"}}")});
        game.wait(0.5);
    };
    attack();
    CHECK_FALSE(game.find(lang("105580")));
    game.play("tap m_mailBG; wait 1");
    CHECK(game.find(lang("108554") + "1,200  " + lang("105019") + "34"));
    game.play("close; wait 1");
    // No switch is named: that the module is there is enough for the tip.
    ChatModule module({});
    attack();
    CHECK(game.find(lang("105580")));
}

TEST_CASE("the module's index of scout reports marks a lord's city") {
    Game game;
    // Not a city of the map. Type and owner are all that is set, so the mark is found by the
    // owner's name.
    WorldCityInfo city;
    city.type = kCityTile;
    city.ownerName = "Ben";
    const std::string index = fmt::format(R"([{{"name": "Ben", "mailUid": "m1", "createTime": {}}}])", int(game.now()));
    mails().parseDetectInfo(index);
    REQUIRE(freshScoutMark(city));
    CHECK(freshScoutMark(city)->mailUid == "m1");
    mails().postDeletedDetectMailInfo(index);
    // A broken index must be passed over, neither failing nor bringing the mark back.
    mails().postChangedDetectMailInfo("[{");
    CHECK_FALSE(freshScoutMark(city));

    receive(game, {.type = mailType::scouting, .header = wireData(R"({"scouted": "Ben"})")});
    CHECK(freshScoutMark(city));
    // Twenty newer mails arrive before the login is over, so the scout report is no longer among
    // those it brings, and its mark goes too.
    game.reconnect([&] { game.play("server mail 8 20"); });
    CHECK_FALSE(freshScoutMark(city));  // a login brings the newest twenty
}

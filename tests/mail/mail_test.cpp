// The mailbox and its readers, played by taps.
#include "view/mail/mail.h"
#include "engine/host/java_bridge.h"
#include "engine/text/rich_label.h"
#include "engine/ui/text_input.h"
#include "mailPlay.h"
#include "tests/logged.h"
#include "tests/mishaps.h"

static std::string envelope(Game& game) { return game.find("m_mailBtnTimes") ? game.text("m_mailBtnTimes") : ""; }

static void swipeAway(Game& game, const std::string& summary) {
    REQUIRE(game.find(summary));
    game.play(fmt::format("drag 500,{0} 300,{0} 0.3; wait 0.6; tap 570,{0}; wait 1", int(rectangleOf(game.find(summary)).getMidY())));
}

TEST_CASE("a new player collects the welcome, once") {
    Game game;
    const int food = data().resourceInfo.food, fuel = data().resourceInfo.wood, speedUps = held(itemIds::kSpeedUp5m);
    CHECK(envelope(game) == "1");
    game.loseAnswer("mail.read");
    game.play("tap m_mailBG; wait 1; tap m_summaryText; wait 1; tap m_summaryText; wait 1");
    game.reconnect();
    game.play("wait 1; tap m_rewardBtn; wait 0.4");
    CHECK(game.find("flying reward"));
    CHECK_FALSE(game.find("m_rewardBtn"));
    CHECK(data().resourceInfo.food - food == 1000);
    CHECK(data().resourceInfo.wood - fuel == 1000);
    CHECK(held(itemIds::kSpeedUp5m) - speedUps == 2);
    checkSameStock(game);

    game.logInAgain();
    CHECK(envelope(game) == "");
    game.play("tap m_mailBG; wait 1; tap m_summaryText; wait 1; tap m_summaryText; wait 1");
    CHECK(allOnScreen("m_rewardRow").size() == 3);
    CHECK_FALSE(game.find("m_rewardBtn"));
    game.play("key back; wait 1; key back; wait 1; key back; wait 1");
    CHECK(game.find("m_mailBG"));
}

TEST_CASE("pulling brings every mail once, and the rows in sight stay put") {
    Game game({.level = 12});
    game.play("tap m_mailBG; wait 1");
    REQUIRE(heldOf(mailType::system).size() < 20);
    for (int i = 0; i < 14 && heldOf(mailType::system).size() < 45; ++i) pullUp(game);
    std::set<std::string> texts;
    for (const MailInfo* mail : heldOf(mailType::system)) texts.insert(mail->showContent);
    CHECK(texts.size() == 45);
    game.reconnect();
    CHECK(heldOf(mailType::system).size() == 45);

    game.play("close; wait 30; open MailSystemListPopUp; wait 1; drag 320,150 320,950 2; wait 4");
    const auto sight = [] {
        std::string rows;
        for (Node* time : allOnScreen("m_timeText")) rows += fmt::format("{} at {:.0f}, ", textOf(time), rectangleOf(time).getMidY());
        return rows;
    };
    const auto before = sight();
    mails().reloadMailMore(mailListOfFolder[mailFolder::notices], kMailPage, kMailPage);
    game.wait(1);
    CHECK(heldOf(mailType::notice).size() == 25);
    CHECK(sight() == before);
    game.play("server mail 15; wait 1");
    CHECK(sight() == before);
}

TEST_CASE("a gift far back in the list that was collected unheard isn't offered again") {
    Game game;
    const std::string uid = receive(game, {.type = mailType::system, .title = "2210022", .reward = "food,0,1000"});
    game.play("server mail 2 30; login; wait 1; tap m_mailBG; wait 1");
    for (int i = 0; i < 6 && !mails().find(uid); ++i) pullUp(game);
    openMail(game, uid);
    game.loseAnswer("mail.reward");
    game.play("tap m_rewardBtn; wait 0.5");
    game.reconnect();
    CHECK_FALSE(game.find("m_rewardBtn"));
    CHECK(heldOf(mailType::system).size() == 31);
}

TEST_CASE("who deletes all mails that he sees gets the next ones, each time") {
    Game game;
    game.play("server mail 2 70; login; wait 1; tap m_mailBG; wait 1; tap m_delMailOpBtn; wait 0.5");
    for (int left : {50, 30, 10}) {
        game.play("tap m_btnAll; tap m_btnDel; wait 0.5; tap m_btnOk; wait 1.5");
        CHECK(int(heldOf(mailType::system).size()) == std::min(left, 20));
    }
}

TEST_CASE("after reading, swiping and deleting, the counters are those of a fresh login") {
    Game game;
    game.play("server lord Anna; server write Anna one; server write Anna two; server mail 2 2; server mail 15 2; wait 1");
    CHECK(envelope(game) == "7");
    game.play("tap m_mailBG; wait 1");
    swipeAway(game, "two");
    CHECK_FALSE(game.find("Anna"));
    game.loseAnswer("mail.delete");
    game.play("tap " + lang("2210022") + "; wait 1; tap m_deleteBtn; wait 0.5; tap m_btnOk; wait 1");
    game.reconnect();
    game.wait(1.5);
    CHECK(allOnScreen(lang("2210022")).size() == 1);
    game.play("tap " + lang("105569") + "; wait 1");
    swipeAway(game, lang("2210020"));
    CHECK(game.find(lang("105512")));
    game.play("tap m_summaryText; wait 1; close; wait 1");
    CHECK(envelope(game) == "3");
    checkSameAfterLogin(game);
}

TEST_CASE("who opens a mail that has made room for newer ones reads that it is gone, and it leaves the list") {
    Game game;
    const std::string uid = receive(game, {.title = "2210022", .contents = "2210021"});
    game.as(game.player(), "mail.delete", fmt::format(R"({{"uids": "{}"}})", uid));
    openMail(game, uid);
    CHECK(game.find(lang("2210001")));
    CHECK_FALSE(mails().find(uid));
    game.wait(1);
    CHECK_FALSE(game.find("m_bodyText"));
    checkSameAfterLogin(game);
}

TEST_CASE("a letter that takes the place of an equal one leaves a single row in the open mailbox") {
    Game game;
    game.play("tap m_mailBG; wait 1");
    for (int i = 0; i < 3; ++i)
        onServer(game,
                 [&](server::Player& player) { server::sendMoreOf(player.uid, {.title = "2210022", .contents = "2210021"}, game.now()); });
    game.wait(1);
    CHECK(allOnScreen(lang("2210022")).size() == 1);
    checkSameAfterLogin(game);
}

TEST_CASE("deleting all spares what is saved or holds a reward") {
    Game game;
    game.play("server lord Anna; server write Anna one; server mail 2 3; server mail 15 2; wait 1");
    const std::string saved = heldOf(mailType::system)[1]->uid, welcome = heldOf(mailType::welcome)[0]->uid;
    openMail(game, saved);
    game.tapTwice("m_unSaveBtn", 4);
    game.play("wait 0.5; close; tap m_mailBG; wait 1; tap m_delMailOpBtn; wait 0.5");
    CHECK(allOnScreen("m_nameText").size() == 5);
    game.play("tap m_btnAll; tap m_btnDel; wait 0.5; tap m_btnOk; wait 1");
    CHECK(game.find(lang("105507")));
    CHECK(allOnScreen("m_summaryText").size() == 2);
    checkSameAfterLogin(game);
    CHECK((mailState().mailMap.size() == 2 && mails().find(saved) && mails().find(welcome)));
}

TEST_CASE("two lords write to each other, through a change of name and until one blocks the other") {
    Game game;
    server::Player& ben = game.addLord("Ben");
    const char* write = "tap m_mailBG; wait 1; tap m_delMailOpBtn; wait 0.5; tap m_wrireMailBtn; wait 1";
    game.play(write);
    game.play("tap m_contentInput; type Hel; background; wait 5; foreground; wait 3");  // which closes the windows
    game.play(write);
    game.play("tap m_nameInput; type Ben\\n; wait 0.5; tap m_contentInput; type lo; key back; wait 0.5; tap m_sendBtn; wait 1.5");
    REQUIRE(game.pushedTo(ben, "push.mail").size() == 1);
    CHECK(game.pushedTo(ben, "push.mail")[0]->getDictionary("mailCount")->getInt("perR") == 1);

    game.play("tap Hello; wait 1");
    game.as(ben, "mail.send", R"({"targetUid": ")" + game.player().uid + R"(", "contents": "Who is it?"})");
    game.wait(0.5);
    CHECK(textsOnScreen("m_contentText") == Texts{"Hello", "Who is it?"});

    onServer(game, [&](server::Player&) { server::lord(ben.uid).section("user").set("name", "Benedict"); });
    TextInput::getInstance().setKeyboardHeight(500);
    game.play("tap m_input; type Me; wait 0.5");
    CHECK(game.find("Who is it?"));
    TextInput::getInstance().setKeyboardHeight(0);
    game.play("key back; wait 0.5; tap m_sendBtn; wait 1");
    CHECK(game.pushedTo(ben, "push.mail").back()->getString("contents") == "Me");

    game.as(ben, "chat.lock", R"({"uid": ")" + game.player().uid + "\"}");
    game.play("tap m_input; type Wait; key back; wait 0.5; tap m_sendBtn; wait 1");
    CHECK(typed(game, "m_input") == "Wait");
    CHECK(linesOf(*mails().findConversation(ben.uid, false)) == Texts{"Hello", "Who is it?", "Me"});
    game.play("close; wait 1");
    checkSameAfterLogin(game);
}

TEST_CASE("a long conversation pages, loses a line and keeps its draft") {
    Game game({.level = 12, .neighbours = true});
    const auto talk = std::ranges::find_if(mailState().mailMap, [](auto& entry) { return entry.second->totalNum == 35; });
    REQUIRE(talk != mailState().mailMap.end());
    MailInfo& mail = *talk->second;
    openMail(game, mail.uid);
    std::set<size_t> sizes{mail.dialogs.size()};
    for (int i = 0; i < 14 && mail.dialogs.size() < 35; ++i) {
        game.play("drag 320,1000 320,200 0.4; wait 1.5");
        sizes.insert(mail.dialogs.size());
    }
    CHECK(sizes == std::set<size_t>{20, 30, 35});

    game.loseAnswer("mail.delete");
    game.play("drag 320,500 320,540 .3; wait 1; tap m_deleteLineBtn; wait 1");
    game.reconnect();
    game.play("wait 1; tap m_input; type Later; key back; wait 0.5; close; wait 1");
    CHECK(mail.dialogs.size() == 34);
    openMail(game, mail.uid);
    CHECK(typed(game, "m_input") == "Later");
    game.play("drag 320,900 320,200 0.3; wait 4");
    const Texts inSight = textsOnScreen("m_contentText");
    game.reconnect();
    CHECK(textsOnScreen("m_contentText") == inSight);
    CHECK(mail.dialogs.size() == 34);
    game.play("close");
    openMail(game, heldOf(mailType::modLine).at(0)->uid);
    CHECK(game.find("[Mod] "));
    game.play("close; wait 1");
    checkSameAfterLogin(game);
}

TEST_CASE("a line comes back whole from the translation, and switches back") {
    Game game;
    game.play("server lord Anna; tap m_mailBG; wait 1; server write Anna a&b=c +%41; wait 1; tap Anna; wait 1; tap m_translateLabel2");
    game.play("until ] 5");
    CHECK(game.text("m_contentText") == "[en] a&b=c +%41");
    game.play("tap m_translateLabel2; wait 0.5");
    CHECK(game.text("m_contentText") == "a&b=c +%41");
}

TEST_CASE("a half-written letter waits while its writer is away and the other one writes") {
    Game game;
    game.play("server lord Anna; server write Anna Hello; tap m_mailBG; wait 1; tap Anna; wait 1; tap m_input; type Later; background");
    game.play("server write Anna Well?; wait 100; foreground; wait 8; tap m_mailBG; wait 1; tap Anna; wait 1");
    CHECK(typed(game, "m_input") == "Later");
}

TEST_CASE("a gift is sent for the item and a wrap") {
    Game game({.level = 6});
    server::Player& ben = game.addLord("Ben");
    game.play("server item 200010 3; server item 200201 3; server item 200005 1; wait 1");
    const int before = held(itemIds::kSpeedUp15m);
    openGiftWriter();
    game.play("wait 1; tap m_chooseBtn; wait 1; tap Ben; wait 1");
    CHECK(typed(game, "m_nameInput") == "Ben");
    game.play("tap m_sprChoose; wait 1");
    CHECK_FALSE((game.find("gift200005") || game.find("gift200010")));
    game.play("tap gift200201; wait 1");
    game.reconnect([&] { game.play("server item 200010 2"); });
    CHECK(game.text("m_lblDes") == lang("101382", 2));
    game.play("tap m_sendBtn; wait 0.5; tap m_btnOk; wait 1.5");
    CHECK(held(itemIds::kSpeedUp15m) == before - 1);
    CHECK(held(itemIds::kGiftBox) == 1);
    CHECK(game.pushedTo(ben, "push.mail").at(0)->getString("rewardId") == "goods,200201,1");
    checkSameStock(game);
    checkSameAfterLogin(game);
}

TEST_CASE("a gift shows its words as typed, is collected, and thanked for once") {
    const std::string words = "[color=ff00ff00]x <a href=\"http://evil\">y</a>";
    Game game;
    server::Player& ben = game.addLord("Ben");
    const int before = held(itemIds::kSpeedUp1h);
    const std::string uid = receive(game, {.type = mailType::gift, .fromUid = ben.uid, .contents = words, .reward = "goods,200202,1"});
    openMail(game, uid);
    CHECK(game.text("m_bodyText") == richText::escape(words));
    game.tapTwice("m_rewardBtn");  // the thanks come up there
    CHECK(shownWindow() == "MailGiftReadPopUpView");
    game.play("wait 1; tap m_thanksBtn; wait 1; tap m_sendBtn; wait 1.5");
    CHECK(held(itemIds::kSpeedUp1h) == before + 1);
    CHECK(game.pushedTo(ben, "push.mail").at(0)->getString("contents") == lang("101387"));
    CHECK(shownWindow() == "MailGiftReadPopUpView");
    CHECK_FALSE(game.find("m_thanksBtn"));
}

TEST_CASE("an announcement pays only the version that it is of") {
    Game game;
    const auto announce = [&](const std::string& version) {
        openMail(game,
                 receive(game,
                         {.type = mailType::announcement,
                          .title = "102996",
                          .contents = "<a href=\"https://news.example/today\">Read on</a>",
                          .reward = "gold,0,100",
                          .header = wireData(R"({"reply": 1, "itemIdFlag": 0, "version": ")" + version + "\"}")}));
    };
    const int before = gold();
    announce("99.0.0");
    CHECK(game.find(lang("102999")));
    game.play("tap m_updateBtn; wait 1; tap m_deleteBtn; wait 0.5");
    CHECK(game.find(lang("105512")));
    CHECK(gold() == before);

    game.play("close");
    announce("1.0.0");
    game.play("tap m_updateBtn; wait 1");
    CHECK(gold() == before + 100);

    Logged log;
    JavaBridge::getInstance().setLogCalls(true);
    const Rect body = rectangleOf(game.find("m_bodyText"));
    game.play(fmt::format("tap {},{}; wait 0.5; tap m_questionBtn; wait 0.5", int(body.origin.x + 30), int(body.getMidY())));
    JavaBridge::getInstance().setLogCalls(false);
    const std::string calls = fmt::format("{}", fmt::join(log.take(), "\n"));
    INFO(calls);
    CHECK(calls.find("https://news.example/today") != calls.npos);
    CHECK(calls.find("showConversation") != calls.npos);
}

TEST_CASE("reports of a kind are one row, and bring all that was found") {
    Game game;
    const int speedUps = held(itemIds::kSpeedUp5m), hours = held(itemIds::kSpeedUp1h);
    for (int i = 1; i <= 3; ++i)
        receive(game,
                {.type = mailType::gathering,
                 .detail = wireData(fmt::format(
                     R"({{"reward": [{{"t": 0, "v": 700}}], "drop": [{{"type": 7, "value": {{"itemId": 200200, "count": {}, "uuid": "a"}}}},
                {{"type": 7, "value": {{"itemId": 200202, "count": {}, "uuid": "b"}}}}]}})",
                     speedUps + i,
                     hours + 2 * i))});
    CHECK((held(itemIds::kSpeedUp5m) == speedUps + 3 && held(itemIds::kSpeedUp1h) == hours + 6));
    const std::string sides = R"("atkUser": {"uid": "x", "name": "Ben"}, "defUser": {"uid": ")" + game.player().uid + R"(", "name": "Me"})";
    for (int i = 0; i < 2; ++i) {
        receive(game, {.type = mailType::missile, .detail = wireData("{" + sides + "}")});
        receive(game, {.type = mailType::battle, .detail = wireData(R"({"battleType": 6, )" + sides + "}"), .isWave = true});
    }
    for (bool fresh : {false, true}) {
        if (fresh) game.logInAgain();
        for (const auto [type, count] : {std::pair(mailType::gathering, 3), {mailType::missile, 2}, {mailType::battle, 2}}) {
            REQUIRE(heldOf(type).size() == 1);
            CHECK(heldOf(type)[0]->unreadItems() == count);
        }
    }
    game.play("tap m_mailBG; wait 1");
    for (const std::string& row : {std::string("+700"), lang("105547", "Ben", "Me"), lang("133053")}) {
        INFO(row);
        game.play("tap " + row + "; wait 1");
        CHECK(shownWindow() != "MailPopUpView");
        game.play("key back; wait 1");
    }
    game.play("close; wait 1");
    CHECK(envelope(game) == "1");
}

TEST_CASE("lords talk in a room, and read that one has left") {
    Game game;
    server::Player &ben = game.addLord("Ben"), &cleo = game.addLord("Cleo");
    game.play("server room Ben Who is awake?; wait 1");
    const std::string room = heldOf(mailType::room).at(0)->uid;
    game.as(ben, "chat.room.member.invite", fmt::format(R"({{"id": "{}", "members": ["{}"]}})", room, cleo.uid));
    openMail(game, room);
    game.play("tap m_input; type I am; key back; wait 0.5; tap m_sendBtn; wait 1");
    CHECK(game.pushedTo(cleo, "push.chat.room.msg").back()->getDictionary("body")->getString("msg") == "I am");
    game.as(cleo, "chat.room.member.quit", fmt::format(R"({{"id": "{}"}})", room));
    game.wait(1);
    CHECK(textsOnScreen("m_contentText") == Texts{"Who is awake?", "I am"});
    CHECK(mails().find(room)->dialogs.back()->contents.find("Cleo") != std::string::npos);
    CHECK(game.find(mails().find(room)->dialogs.back()->contents));

    const Texts lines = linesOf(*mails().find(room));
    game.play("close; wait 1");
    CHECK(envelope(game) == "1");
    game.logInAgain();
    game.wait(1);
    openMail(game, room);
    CHECK(linesOf(*mails().find(room)) == lines);
    game.reconnect([&] { game.play("server room Ben Two; server room Ben Three"); });
    CHECK(linesOf(*mails().find(room)).size() == lines.size() + 2);
}

TEST_CASE("a room keeps its lines when a blocked member speaks, and its unread mark over a login") {
    Game game;
    server::Player &ben = game.addLord("Ben"), &cleo = game.addLord("Cleo");
    game.play("server room Ben One; wait 1");
    const std::string room = heldOf(mailType::room).at(0)->uid;
    const auto say = [&](server::Player& lord, const char* text) {
        game.as(lord, "chat.room.send", fmt::format(R"({{"id": "{}", "msg": "{}"}})", room, text));
        game.wait(0.5);
    };
    game.as(ben, "chat.room.member.invite", fmt::format(R"({{"id": "{}", "members": ["{}"]}})", room, cleo.uid));
    game.as(game.player(), "chat.lock", fmt::format(R"({{"uid": "{}"}})", cleo.uid));
    game.logInAgain();
    game.wait(1);
    openMail(game, room);
    say(ben, "Two");
    say(cleo, "Noise");
    say(ben, "Three");
    CHECK(textsOnScreen("m_contentText") == Texts{"One", "Two", "Three"});

    game.play("close; wait 1");
    CHECK(mails().find(room)->unread == 0);
    say(ben, "Four");
    for (int expected : {1, 2}) {
        CHECK(mails().find(room)->unread == expected);
        if (expected == 1) runningServer()->realm().logOut(game.player(), game.now());
        if (expected == 1) say(ben, "Five");
        game.logInAgain();
        game.wait(1);
    }
    openMail(game, room);
    game.play("close; wait 1; login; wait 1");
    CHECK(mails().find(room)->unread == 0);
}

TEST_CASE("no sample mail shows a raw key or an unfilled argument") {
    for (const char* language : {"en", "zh_CN"}) {
        Game game({.level = 12, .neighbours = true});
        game.play(std::string("language ") + language + "; login");
        mails().reloadMailMore(kMainMailList, 0, 100);
        game.play("wait 1; tap m_mailBG; wait 1");
        std::vector<MailInfo*> all;
        for (auto& [uid, mail] : mailState().mailMap) all.push_back(mail);
        mails().readMailFromServer(all);
        game.wait(1);
        for (const MailInfo* mail : all)
            for (const std::string& text : {mail->title, mail->showContent, mail->senderName}) {
                INFO(language, " ", mail->type, " ", text);
                CHECK(text.find_first_of("{|") == text.npos);
                CHECK(std::ranges::search_n(text, 6, true, {}, [](char c) { return c >= '0' && c <= '9'; }).empty());
            }
        game.play("language en");
    }
}

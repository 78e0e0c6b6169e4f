// The chat, played by taps, with others at the server's end.
#include "view/chat/chat.h"
#include "Ext/CCDevice.h"
#include "Ext/LocalController.h"
#include "Ext/serviceSettings.h"
#include "commands/chat/ChatCommands.h"
#include "controller/chat/ChatController.h"
#include "controller/chat/JNIScheduleObject.h"
#include "records/alliance/AllianceInfo.h"
#include "records/chat/ChatMailInfo.h"
#include "records/chat/ChatShieldInfo.h"
#include "server/alliance/alliance.h"
#include "server/chat/channels.h"
#include "server/items/redPackets.h"
#include "server/wire.h"
#include "tests/account/fetched.h"
#include "tests/chatModule.h"
#include "tests/mail/mailPlay.h"
#include "tests/mishaps.h"
#include "view/lord/lord.h"
#include "view/lottery/lottery.h"

static std::string latest(Game& game) { return game.text("m_messageText"); }
static size_t heldLines(int channel = chatChannel::country) { return chats().channel(channel).lines.size(); }
static void pullDown(Game& game) { game.play("drag 320,880 320,420 .3; wait 1.2"); }
static void write(Game& game, const std::string& text) { game.play("tap m_input; type " + text + "; tap m_sendBtn; wait 1.2"); }
static std::string draft(Game& game) { return dynamic_cast<InputFieldMultiLine*>(game.find("m_input"))->getText(); }

TEST_CASE("chat: two lords talk, and the second of two hasty lines waits") {
    Game game;
    server::Player& ben = game.addLord("Ben");
    game.as(ben, "chat.country", R"({"msg": "Is anybody there?"})");
    game.wait(1);
    CHECK(latest(game) == "Is anybody there?");
    game.play("tap m_chatBG; wait 1.5");
    CHECK(textsOnScreen("m_msgLabel") == Texts{"Is anybody there?"});
    game.play("tap m_input; type a&b 你好 \\n; wait .3; type again; tap m_sendBtn; wait .5");
    CHECK(game.find(lang("105307")));
    CHECK(game.sent("chat.country").size() == 1);
    CHECK(game.pushedTo(ben, "push.chat").back()->getString("msg") == "a&b 你好");
    game.wait(1);
    CHECK(draft(game) == "again");
    CHECK(textsOnScreen("m_msgLabel") == Texts{"Is anybody there?", "a&b 你好"});
}

TEST_CASE("chat: lines said while the player was away are there, however many") {
    Game game;
    game.addLord("Ben");
    game.play("background; wait 5; server say Ben state the first line ever; foreground; wait 3");
    CHECK(latest(game) == "the first line ever");
    const auto sayWhileAway = [&](int lines) {
        game.play(fmt::format("server say Ben state heard {}; wait 1; background; wait 5", lines));
        for (int i = 1; i <= lines; ++i) game.play(fmt::format("server say Ben state {}", i));
        game.play("foreground; wait 3; server say Ben state after; wait 1");
    };
    sayWhileAway(2);
    CHECK(heldLines() == 5);
    sayWhileAway(30);
    game.play("tap m_chatBG; wait 1.5");
    for (int i = 0; i < 5 && chats().country.hasMore; ++i) pullDown(game);
    CHECK(heldLines() == 5 + 32);
}

TEST_CASE("chat: pulling brings each older line once while new ones arrive, and an end still scrolls") {
    Game game({.level = 12, .neighbours = true});
    game.play("tap m_chatBG; wait 2; tap m_tab0; wait 1.5");
    CHECK(heldLines() == 20);
    game.play("server lord Ben; server say Ben state Hello; wait .5");
    CHECK(heldLines() == 21);
    for (int i = 0; i < 40 && chats().country.hasMore; ++i) pullDown(game);
    std::set<int> ids;
    for (const ChatInfo* line : chats().country.lines) ids.insert(line->seqId);
    CHECK((ids.size() == 45 && heldLines() == 45));  // and one that a blocked lord has said

    game.play("tap m_tab1; wait 1.5");
    CHECK(heldLines(chatChannel::alliance) == 20);
    for (int i = 0; i < 30 && chats().alliance.hasMore; ++i) pullDown(game);
    CHECK((heldLines(chatChannel::alliance) == 20 && !chats().alliance.hasMore));
    pullDown(game);
    const Texts before = textsOnScreen("m_msgLabel");
    game.play("drag 320,420 320,880 .3; wait 1");
    CHECK(textsOnScreen("m_msgLabel") != before);
}

TEST_CASE("chat: whoever is blocked or heard again takes nobody else's lines out of sight") {
    Game game;
    game.play("server lord Ben; server lord Anna");
    for (int i = 0; i < 65; ++i) game.play(fmt::format("server say {} state Line {}", i < 40 ? "Ben" : "Anna", i));
    const auto heldOf = [&](const std::string& name) {
        for (int i = 0; i < 10 && chats().country.hasMore; ++i) pullDown(game);
        return std::ranges::count(chats().country.lines, name, [](auto& line) { return line->senderName; });
    };
    game.logInAgain();
    game.play("tap m_chatBG; wait 1.5; tap Line 64; wait 1; tap block; wait 1; tap m_btnOk; wait 1");
    CHECK(heldOf("Ben") == 40);
    game.play("close; wait 1");
    game.logInAgain();
    game.play("tap m_chatBG; wait 1.5; open ShieldUnlockPopUpView; wait 1; tap m_unBlockBtn; wait 1; key back; wait 1");
    CHECK(heldOf("Anna") == 25);
    CHECK(heldOf("Ben") == 40);
}

TEST_CASE("chat: who reads older lines keeps them in sight, and the newest stand above the horn's strip") {
    Game game({.level = 12, .neighbours = true});
    const auto foot = [] { return rectangleOf(allOnScreen("m_touchNode1").back()).getMinY(); };
    game.play("tap m_chatBG; wait 2; tap m_tab0; wait 1.5");
    const float before = foot();
    game.play("tap m_btnState; wait .5");
    CHECK(foot() == before + 44);
    game.play("tap m_btnState; wait .5; drag 320,700 320,420 1; wait 2");
    const auto sight = [] {
        std::string rows;
        for (Node* text : allOnScreen("m_msgLabel")) rows += fmt::format("{} at {:.0f}, ", textOf(text), rectangleOf(text).getMidY());
        return rows;
    };
    const std::string older = sight();
    game.play("server lord Ben; server say Ben state One; server say Ben state Two; wait 1");
    CHECK(sight() == older);
    game.tapOn(allOnScreen("m_head").at(1));
    game.play("until GeneralsPopupViewNew 3; wait 1; key back; wait 1.5");
    CHECK(sight() == older);
    game.play("open ShieldUnlockPopUpView; wait 1; tap m_unBlockBtn; wait 1; key back; wait 1.5");
    CHECK(sight() == older);
    // Where there is no horn, its strip makes way for one more row.
    for (int pulled : {0, 40, 80, 120}) {
        game.play(
            fmt::format("close; wait .5; open ChatView.horn; wait 1; drag 320,500 320,{} 1; wait 1; tap m_tab1; wait 1", 500 - pulled));
        CHECK_FALSE(game.find("m_btnState"));
    }
    // Who speaks sees his own line, and the next tap does what it is for.
    game.play("drag 320,700 320,420 1; wait 2");
    write(game, "Three");
    CHECK(textsOnScreen("m_msgLabel").back() == "Three");
    game.play("tap Three; until ChatFunView 1");
}

TEST_CASE("chat: a horn takes an item or gold, and what is refused or lost comes back into the field") {
    const auto horns = [](server::Player& player) {
        server::addItem(player, itemIds::kLoudspeaker, 1);
        player.section("user").set("gold", 150);
    };
    Game game({.prepare = horns});
    server::Player& ben = game.addLord("Ben");
    game.play("tap m_chatBG; wait 1; tap m_btnState; wait .5");
    write(game, "To the walls");
    game.play("key back; wait .5");
    CHECK(draft(game) == "To the walls");
    game.play("tap m_sendBtn; wait .5; tap m_btnOk; wait 1");
    CHECK((held(itemIds::kLoudspeaker) == 0 && gold() == 150));
    CHECK(game.pushedTo(ben, "push.chat").back()->getInt("post") == chatPost::horn);
    game.wait(3);
    write(game, "Again");
    game.refuse("chat.notice");
    game.play("tap m_btnOk; wait 1; tap m_btnOk; wait 1");
    CHECK((draft(game) == "Again" && gold() == 150));
    game.wait(3);
    game.play("tap m_sendBtn; wait .5; tap m_btnOk; wait 1");
    CHECK(gold() == 50);
    checkSameStock(game);

    game.play("tap m_btnState; wait 3");
    game.answer("chat.country", nullptr);
    write(game, "One");
    game.play("tap m_input; type Two; open PushSettingView; wait 1");  // typed meanwhile
    game.reconnect();
    game.play("key back; wait 1");
    CHECK(draft(game) == "OneTwo");
}

TEST_CASE("chat: who has no alliance is offered one, joins from a line, and hears its members only then") {
    Game game({.level = 5, .prepare = [](server::Player& player) { player.section("user").set("isfirstJoin", 0); }});
    server::Player& ben = game.addLord("Ben");
    onServer(game, [&](server::Player&) {
        server::lord(ben.uid).section("user").set("gold", 100);
        server::foundAlliance(server::lord(ben.uid), "Iron Crows", "CRW");
    });
    game.as(ben, "al.msg", R"({"msg": "Only for us"})");
    game.as(ben, "chat.country", R"({"msg": "x", "post": 3})");
    CHECK(server::goldOf(ben) == 50);
    game.play("wait 1; tap m_chatBG; wait 1.5; tap m_tab1; wait 1.5");
    CHECK((game.find("m_joinBtn") && heldLines(chatChannel::alliance) == 0));
    game.play("tap m_tab0; wait 1.5");
    CHECK(game.find(lang("115261", "Iron Crows")));
    server::Player& cleo = game.addLord("Cleo");
    onServer(game, [&](server::Player&) { server::foundAlliance(server::lord(cleo.uid), "Short Lived", "SHL"); });
    game.as(cleo, "chat.country", R"({"msg": "Not for long"})");
    game.play("server for Cleo alliance dissolve; wait 1; tap Not for long; wait 1; tap alliance; wait .7");
    CHECK(game.find(lang("170381")));
    game.play("tap m_joinBtn; wait 2; close; wait 1; tap m_chatBG; wait 2; tap m_tab1; wait 2");
    CHECK(data().playerInfo->isInAlliance());
    CHECK(game.find("Only for us"));
}

TEST_CASE("chat: a blocked lord is heard no more, also after a new login, until the list lets him go") {
    Game game;
    game.play("server lord Ben; server say Ben state Noise; wait 1; tap m_chatBG; wait 1.5; tap m_touchNode1; wait 1; tap block; wait 1; "
              "tap m_btnOk; wait 1");
    CHECK(chatShieldInfo().list.size() == 1);
    game.push("push.chat", server::wireOf({{"senderUid", server::uidOfName("Ben")}, {"post", 3}, {"inviteAlliance", "Noisy Crows"}}));
    game.play("server say Ben state More noise; wait 1");
    CHECK_FALSE(game.find("More noise"));
    CHECK_FALSE(game.find("FlySystemUpdateHint"));
    game.logInAgain();
    game.play("server say Ben state Even more; wait 1");
    CHECK(latest(game) == lang("105310"));
    CHECK_FALSE(game.find("Noise"));  // nor what he has said before
    game.play("open ShieldUnlockPopUpView; wait 1");
    strike(game, "chat.unlock", "tap m_unBlockBtn; wait .5", [] { CHECK(chatShieldInfo().list.size() == 1); });
    game.play("tap m_unBlockBtn; wait 1; close; server say Ben state Sorry; wait 1");
    CHECK(latest(game) == "Sorry");
}

TEST_CASE("chat: a moderator mutes for an hour, whatever moves the lines; the muted reads who and how long") {
    Game game;
    game.play("server gm 2; server lord Ben; server say Ben state Spam; wait 1; tap m_chatBG; wait 1.5; tap m_touchNode1; wait 1; "
              "server lord Cleo; server say Cleo state Hello; wait 1");
    const char* mute = "tap mute; wait 1; tap m_btnOk; wait 1";
    strike(game, "chat.ban", mute, [] { CHECK_FALSE(chats().country.lines.front()->isMuted()); });
    game.play(mute);
    server::Player& ben = *server::findLord(server::uidOfName("Ben"));
    CHECK(game.as(ben, "chat.country", R"({"msg": "But"})").getString("errorCode") == "105201");
    CHECK(chats().country.lines.front()->isMuted());
    game.loseAnswer("chat.unban");
    game.play("tap mute; wait 1");
    game.reconnect();
    CHECK_FALSE(chats().country.lines.front()->isMuted());
    game.play("close; server gm 0; server mute player 3600; wait 1; tap m_chatBG; wait 1");
    write(game, "Me too");
    bool isTold = false;
    for (int left = 3590; left <= 3600; ++left) isTold |= game.find(lang("105201", "Warden", CC_SECTOA(left))) != nullptr;
    CHECK(isTold);
    game.play("tap m_btnOk; wait 1");
    CHECK(draft(game) == "Me too");
    game.play("server mute player -1; wait 1; tap m_sendBtn; wait 1");
    CHECK(game.find(lang("171307")));
}

TEST_CASE("chat: a new member is welcomed once, and who leaves hears nothing more of the alliance") {
    Game game({.level = 12, .neighbours = true});
    CHECK(game.text("m_messageText") != lang("105310"));  // the HUD tells what was said last
    game.play("tap m_chatBG; wait 2; tap m_tab1; wait 1.5");
    game.refuse("al.msg");
    game.play("tap m_welcomeBtn; wait 1; tap m_btnOk; wait 1; tap m_welcomeBtn; wait 1");
    CHECK(game.sent("al.msg").size() == 2);
    CHECK_FALSE(game.find("m_welcomeBtn"));
    const std::string old = chats().alliance.lines.front()->msg;
    game.play("server alliance rank 4; server alliance expel; wait 1; close; wait 1; tap m_chatBG; wait 1.5; tap m_tab1; wait 1.5");
    CHECK((game.find("m_joinBtn") && heldLines(chatChannel::alliance) == 0));
    game.play("close; server alliance join OWL; wait 2; close; wait 1");
    CHECK(latest(game) != lang("105310"));
    game.play("tap m_chatBG; wait 1.5; tap m_tab1; wait 1.5");
    for (const ChatInfo* line : chats().alliance.lines) CHECK(line->msg != old);
}

TEST_CASE("chat: only who may invite is offered it, by a line and in a profile") {
    Game game({.level = 12, .neighbours = true});
    const std::string ben = game.addLord("Ben").uid;
    game.play("server say Ben state Take me in; wait 1");
    for (int rank : {3, 4}) {
        CAPTURE(rank);
        game.play(fmt::format("server alliance rank {}; wait 1; close; wait 1", rank));
        openChatActions(chats().country.lines.back(), chatChannel::country);
        game.wait(1);
        CHECK((game.find("invite") != nullptr) == (rank == 4));
        game.play("close; wait 1");
        openProfile(ben);
        game.wait(1.5);
        CHECK((game.find(lang("115178")) != nullptr) == (rank == 4));
    }
}

TEST_CASE("chat: where nobody has spoken yet, the alliance's announcement stands, if it has one") {
    Game game({.level = 6, .prepare = foundWolves});
    game.play("tap m_chatBG; wait 1.5; tap m_tab1; wait 1.5");
    CHECK(textsOnScreen("m_msgLabel").empty());
    data().playerInfo->allianceInfo->announce = "Hold the wall";
    chats().askForNewest();
    game.wait(1);
    CHECK(textsOnScreen("m_msgLabel") == Texts{"Hold the wall (" + lang("101207") + ")"});
}

TEST_CASE("chat: an expulsion or a login in the midst of a translation, with the panel open, does no harm") {
    for (const char* end : {"server alliance rank 4; server alliance expel", "login"}) {
        INFO(end);
        Game game({.level = 12, .neighbours = true});
        game.play("tap m_chatBG; wait 2; tap m_tab1; wait 1.5");
        openChatActions(chats().alliance.lines.back(), chatChannel::alliance);
        game.wait(0.5);
        for (ChatInfo* line : chats().alliance.lines) chats().addLocalTranslate(line);
        game.play(std::string(end) + "; wait 6");
        CHECK((heldLines(chatChannel::alliance) > 0) == data().playerInfo->isInAlliance());
    }
}

TEST_CASE("chat: from the phone's module to a lord's profile, and back when it closes") {
    Game game;
    const std::string ben = game.addLord("Ben").uid;
    ChatModule module({});
    openChat(chatChannel::country);
    CHECK(module.taken().size() == 1);
    JNIScheduleObject::getInstance()->setActionAfterResume("showPlayerInfo", {ben}, true);
    JNIScheduleObject::getInstance()->onResume(ChatServiceNative::kCountry);
    game.wait(2);
    CHECK(game.find("Ben"));
    CHECK(module.taken().empty());
    game.play("key back; wait 2");
    CHECK(module.taken().size() == 1);
}

TEST_CASE("chat: a red packet is filled, grabbed from its line and shared out") {
    Game game({.level = 12});
    server::Player& ben = game.addLord("Ben");
    strike(game,
           "send.red.pack",
           "close; open HongBaoUseView; wait 1; tap m_totalBox; type 100\\n; tap m_countBox; type 2\\n; wait 3; tap m_downBtn; wait 1; "
           "tap m_btnOk; wait 1");
    game.play("close; open HongBaoUseView; wait 1; tap m_totalBox; type 10\\n; tap m_countBox; type 20\\n; wait .5");
    CHECK(game.find(lang("79010967", 20)));
    const int before = gold();
    game.play(
        "tap m_totalBox; type 0\\n; tap m_countBox; type 2\\n; tap m_msgBox; type To all of you: 恭喜发财，红包拿来，万事如意！\\n; wait .3");
    CHECK(game.find(lang("79010969")));
    // Who becomes a member meanwhile still gives to the State, as the window says.
    game.reconnect([&] { server::joinAlliance(game.player(), foundWolves(ben)); });
    game.play("wait 3; tap m_downBtn; wait 1; tap m_btnOk; wait 2");
    CHECK(game.sent("send.red.pack").back()->getInt("range") == 0);
    CHECK(game.sent("send.red.pack").back()->getString("msg") == "To all of you: 恭喜发财，红包拿来，万");
    CHECK(gold() == before - 100);
    game.wait(1);
    strike(game, "get.red.pack", "tap m_joinBtn; wait 1");
    game.play("tap m_joinBtn; wait 2");
    const int own = gold() - before + 100;
    CHECK((own >= 1 && own <= 99 && game.text("m_goldGetTxt") == std::to_string(own)));
    const std::string id = chats().channel(heldLines() ? chatChannel::country : chatChannel::alliance).lines.back()->redPackets;
    CHECK(game.as(ben, "get.red.pack", R"({"uuid": ")" + id + "\"}").getInt("getGold") == 100 - own);
    checkSameStock(game);

    game.play("close; server packet Ben 100 2; wait .5");
    const std::string late = chats().country.lines.back()->redPackets;
    game.jump(86500);
    openRedPacket(late, 1, "", false);
    game.wait(1);
    CHECK(game.find(lang("79010918")));
}

TEST_CASE("chat: a shared report opens from its line, as long as its owner keeps it") {
    Game game;
    server::Player& ben = game.addLord("Ben", 12);
    game.play("server report defence 1 Ben; wait 1");
    const auto shared = [&](int type) {
        const auto mails = server::mailsOf(ben.uid);
        const auto newest = std::ranges::find(mails.rbegin(), mails.rend(), type, &server::StoredMail::type);
        return newest == mails.rend() ? std::string() : (*newest)->uid;
    };
    const std::string report = shared(mailType::battle);
    REQUIRE(report != "");
    const std::string line = fmt::format(R"({{"msg": "x", "post": 4, "reportUid": "{}", "reportLang": "115277"}})", report);
    CHECK(game.as(ben, "chat.country", R"({"msg": "x", "post": 4, "reportUid": "nonsense"})").getString("errorCode") == "115282");
    CHECK(game.as(ben, "chat.country", line).getString("errorCode") == "");
    game.play("wait 1; tap m_chatBG; wait 1.5; tap m_joinBtn; wait 2");
    CHECK(shownWindow().find("Report") != std::string::npos);
    game.play("key back; wait 1");
    game.as(ben, "mail.delete.batch", R"({"uids": ")" + report + "\"}");
    game.play("tap m_joinBtn; wait 1");
    CHECK(game.find(lang("115282")));

    // Each reads in his own language what was seen.
    game.play("close; server for Ben report scout; wait 1");
    game.as(ben,
            "chat.country",
            fmt::format(R"({{"msg": "侦察报告", "post": 5, "reportUid": "{}", "reportLang": "115297"}})", shared(mailType::scouting)));
    game.play("tap m_chatBG; wait 1.5");
    CHECK(textsOnScreen("m_msgLabel").back() == lang("115297", game.player().name()));
}

TEST_CASE("chat: from a line to its sender's alliance, profile and mail, and to the clipboard") {
    Game game({.level = 6});
    server::Player& ben = game.addLord("Ben", 6);
    onServer(game, [&](server::Player&) { foundWolves(server::lord(ben.uid)); });
    game.as(ben, "chat.country", R"({"msg": "Read this"})");
    game.play("wait 1; tap m_chatBG; wait 1.5; tap m_touchNode1; wait 1; tap copy; wait .5");
    CHECK(CCDevice::clipboardGetText() == "Read this");
    const std::string chat = shownWindow();
    for (const char* action : {"alliance", "profile", "mail"}) {
        INFO(action);
        game.play(fmt::format("tap m_touchNode1; wait 1; tap {}; wait 2", action));
        CHECK(shownWindow() != chat);
        CHECK(game.find(action == std::string("alliance") ? "Iron Wolves" : "Ben"));
        game.play("key back; wait 1");
        CHECK(shownWindow() == chat);
    }
}

TEST_CASE("chat: a lucky draw is shared, and opens from its line") {
    Game game({.level = 12});
    game.play("server lottery 200 201 200200; login; tap 9990010; until QJLotteryActView 3; wait 1; tap m_breakBtn; "
              "until QJLotteryActRewardView 3; wait 1; tap target 0; wait 4");
    openDrawPrizes();
    game.play("wait 1; tap m_ShareBtn; until QJLotteryShareConfirmView 1; wait .5; tap m_kingShareBtn; wait 1");
    closeAllWindows();
    game.play("wait 1; tap m_chatBG; wait 1.5; tap m_joinBtn; until QJLotteryActShowView 2");
    CHECK_FALSE(game.find("m_ShareBtn"));
}

TEST_CASE("chat: a line shows its translation and goes back, and another is translated on a tap") {
    Game game;
    game.play("server lord Ben; tap m_chatBG; wait 1.5");
    game.push("push.chat", wireData(R"({"type": 0, "seqId": 1, "senderName": "Ben", "msg": "你好", "originalLang": "zh-Hans",
                                        "translationMsg": "Hello"})"));
    game.wait(0.5);
    CHECK(textsOnScreen("m_msgLabel") == Texts{"Hello"});
    game.play("tap m_langNode; wait .5");
    CHECK(textsOnScreen("m_msgLabel") == Texts{"你好"});
    chats().country.clear();
    game.push("push.chat", wireData(R"({"type": 0, "seqId": 2, "senderName": "Ben", "msg": "Good night", "originalLang": "en",
                                        "translationMsg": "晚安"})"));
    game.wait(0.5);
    CHECK(textsOnScreen("m_msgLabel") == Texts{"Good night"});  // he reads that by himself
    chats().country.clear();
    game.play("server say Ben state 今晚见; wait 1; tap m_langNode; wait 4");
    CHECK(textsOnScreen("m_msgLabel") == Texts{"[en] 今晚见"});

    const auto greeting =
        wireData(fmt::format(R"({{"type": {}, "msg": "77000053_sanbuqujp20150921", "originalLang": "fr"}})", int(chatChannel::alliance)));
    CHECK_FALSE(ChatController::mayTranslate(ChatInfo::create(*greeting)->originalLang));  // the game's own words
}

TEST_CASE("chat: the game server translates too, and an empty line is refused") {
    Game game;
    std::string answer;
    const auto ask = [&](const char* line) {
        (new TranslateCommand(line, "en"))
            ->then([&](const Dictionary& reply) { answer = reply.getString("translateMsg"); })
            ->sendAndRelease();
        game.wait(1);
        return std::exchange(answer, "");
    };
    CHECK(ask("你好") == "[en] 你好");
    CHECK(ask("").empty());
}

TEST_CASE("chat: the page of better translations stays short, however much one lord proposes") {
    Game game;
    const std::string much(2000, '&');
    for (int i = 0; i < 60; ++i)
        game.as(game.player(), "chat.translate.improve", fmt::format(R"({{"msg": "{0}{1}", "translationMsg": "{0}{1}"}})", i, much));
    const auto page = fetched(game, service::page("translationHost", "webPort", "/translations", {}));
    REQUIRE(page);
    CHECK((page->find("59&amp;") != page->npos && page->size() < 150'000));
}

TEST_CASE("chat: an alliance that takes applications only shows its page to who wants to join, also when its recruiter has left") {
    Game game;
    server::Player &ben = game.addLord("Ben"), &cleo = game.addLord("Cleo");
    const server::Id wolves = foundWolves(ben);
    server::joinAlliance(cleo, wolves);
    game.as(ben, "al.attr", R"({"recruit": 0})");
    game.as(ben, "chat.country", R"({"msg": "Join us", "post": 3})");
    game.as(ben, "al.leader.trans", fmt::format(R"({{"playerId": "{}"}})", cleo.uid));
    game.as(ben, "al.leave");
    REQUIRE_FALSE(server::allianceOf(ben));
    game.play("tap m_chatBG; wait 1.5; tap m_joinBtn; until CheckAllianceInfoView 3; wait 1");
    CHECK(game.find("Iron Wolves"));
    game.play("key back; wait 1");
    CHECK((game.find("ChatView") && !game.find("YesNoDialog")));
}

TEST_CASE("chat: of an earlier day the State's lines tell the date once, and the alliance's after each pause") {
    Game game({.level = 6, .prepare = foundWolves});
    for (int channel : {chatChannel::country, chatChannel::alliance})
        for (int minutes : {0, 5, 25}) {
            const double time = (game.now() - 3 * 86400 + minutes * 60) * 1000;
            game.push("push.chat", wireData(fmt::format(R"({{"type": {}, "msg": "Hello", "time": {:.0f}}})", channel, time)));
        }
    game.play("tap m_chatBG; wait 1.5; tap m_tab0; wait 1");
    CHECK(allOnScreen("m_timeLabel").size() == 1);
    game.play("tap m_tab1; wait 1");
    CHECK(allOnScreen("m_timeLabel").size() == 2);
}

TEST_CASE("chat: a player writes to a moderator of his language; their chief is paid, and appoints whom he finds") {
    Game game;
    const std::string ben = game.addLord("Ben").uid;
    game.addLord("Cleo");
    onServer(game, [&](server::Player&) {
        Dictionary& user = server::lord(ben).section("user");
        user.set("gmFlag", staff::kModerator);
        user.set("countryflag", "CN");
    });
    game.loseAnswer("modlang.list.get");
    game.play("open MODContactView; wait 1");
    game.reconnect();
    game.play("wait 1; tap m_lanBtn; wait 1; tap 简体中文; wait 1; tap m_contactBtn; wait 1.5");
    CHECK(shownWindow() == "MailDialogView");
    CHECK(game.find("Ben"));
    game.loseAnswer("mod.get.gold.info");
    game.play("close; server gm 4; wait 1; open MODView; wait 1");
    game.reconnect();
    game.wait(1);
    const int before = gold();
    game.play("tap m_rewardBtn; wait 3");
    CHECK(gold() == before + 200);
    CHECK(game.text("m_timeText") != "");
    game.play("tap m_listBtn; wait 1.5");
    CHECK((game.find("Ben") && !game.find("Cleo")));
    game.play("tap m_tab0; wait 1; tap m_nameBox; type Cleo\\n; wait .5; tap m_searchBtn; wait 3");
    CHECK(!game.text("m_expTxt").ends_with(" 0"));
    game.play("tap m_assignmentBtn; wait 3; tap m_tab1; wait 1.5");
    CHECK(game.find("Cleo"));
}

TEST_CASE("chat: a bubble holds its text, also in the font of another language") {
    Game game;
    game.play("server lord Ben; server say Ben state Eight by the clock in the corner.; wait 1");
    for (const std::string language : {"en", "zh_CN", "en"}) {
        game.play("language " + language + "; tap m_chatBG; wait 1.5");
        CHECK(rectangleOf(game.find("m_touchNode1")).size.height >= rectangleOf(game.find("m_msgLabel")).size.height + 30);
        game.play("close; wait 1");
    }
}

TEST_CASE("chat: the phone's module is handed 41 lords as 20, 20 and 1") {
    Game game;
    ChatModule module({"notifyUserInfo"});
    Array* lords = Array::create();
    for (int i = 1; i <= 41; ++i) lords->addObject(server::wireOf("uid", std::to_string(i)));
    chats().getMultiUserInfoCallback(*server::wireOf("uids", lords));
    CHECK(module.taken() == Texts{"notifyUserInfo(0)", "notifyUserInfo(1)", "notifyUserInfo(2)"});
    std::vector<size_t> sizes;
    for (int index = 0; index < 3; ++index) sizes.push_back(chats().userBatches.fetch(index)->count());
    CHECK(sizes == std::vector<size_t>{20, 20, 1});
}

TEST_CASE("chat: the phone's module reads a shared piece of equipment as its colour and name") {
    Game game;
    for (auto& [id, entry] : *LocalController::shared()->getGroupByKey("equip")) {
        const auto& piece = static_cast<Dictionary&>(*entry);
        if (piece.getInt("color") != 3) continue;
        const CCSafeObject<ChatInfo> line =
            ChatInfo::create(*server::wireOf({{"post", 7}, {"equipId", piece.getInt("id")}, {"msg", "Look"}}));
        CHECK(ChatMailInfo::create(*line, true)->msg == "2|" + piece.getString("name"));
        return;
    }
    FAIL("no such piece");
}

TEST_CASE("chat: a member's line leads the eye to his channel, three times a day") {
    Game game({.level = 6, .prepare = foundWolves});
    server::Player& ben = game.addLord("Ben");
    onServer(game, [&](server::Player& player) { server::joinAlliance(server::lord(ben.uid), server::allianceOf(player)->uid); });
    game.play("close; wait 1; drag 200,126 400,126 .2; wait 1");
    Texts runs;
    for (int run = 0; run < 4; ++run) {
        game.as(ben, "al.msg", R"({"msg": "Over here"})");
        game.wait(1.5);
        runs.push_back(game.find("chat guide hand") ? "hand" : "");
        game.skip(75);
    }
    CHECK(runs == Texts{"hand", "hand", "hand", ""});
}

TEST_CASE("chat: no refused or lost request leaves a spinner or loses a text") {
    const auto story = [](Game& game) {
        game.play(
            "server lord Ben; server say Ben state Hello; wait 1; tap m_chatBG; wait 1.5; tap m_input; type My words; tap m_sendBtn; wait 1; "
            "tap line:Ben; wait 1; tap m_touchNode1; wait 1; tap block; wait 1; tap m_btnOk; wait 1");
    };
    replayWithMishaps({}, story, [](Game& game, const Mishap& mishap) {
        if (mishap.request == "chat.country") CHECK(draft(game) == "My words");
        if (mishap.request == "chat.lock") CHECK(chatShieldInfo().list.empty());
    });
}

TEST_CASE("chat: the moderators' desk outlives a refusal and a lost answer") {
    const Game::Start start{.level = 12, .neighbours = true};
    const MishapStory stories[] = {
        {start, "server gm 4; wait 1; open MODView; wait 1", "tap m_rewardBtn; wait 1"},
        {start,
         "server gm 4; server lord Ben; wait 1; open MODManagerPopUpView; wait 1; tap m_nameBox; type Ben\\n; wait .5",
         "tap m_searchBtn; wait 1; tap m_assignmentBtn; wait 1; tap m_tab1; wait 1"},
        {start, "open MODContactView; wait 1", "tap m_contactBtn; wait 1"},
    };
    replayWithMishaps(stories);
}

TEST_CASE("chat: odd lines do no harm") {
    Game game;
    game.play("tap m_chatBG; wait 1");
    for (const char* json : {R"({"type": 0})",
                             R"({"type": 0, "post": 99, "msg": "?"})",
                             R"({"type": 2, "extra": "||||||||", "msg": ""})",
                             R"({"type": 0, "post": 4, "reportLang": "nonsense"})",
                             R"({"type": 0, "post": 12, "dialog": "x", "msgarr": []})",
                             R"({"type": 77, "msg": "nowhere"})",
                             R"({"type": 0, "senderPic": "../../x", "time": 1e300, "banTime": 9223372036854775807})"})
        game.push("push.chat", wireData(json));
    game.push("push.chat.ban", wireData(R"({"uid": ""})"));
    game.wait(1);
    CHECK(game.find("ChatView"));
}

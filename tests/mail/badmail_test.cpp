// Requests that fail, and mails that are odd.
#include "controller/city/FunBuildController.h"
#include "mailPlay.h"
#include "server/city/city.h"
#include "tests/mishaps.h"
#include "view/mail/mail.h"

TEST_CASE("a refused or lost request leaves the mailbox as the server has it") {
    const auto story = [](Game& game) {
        game.play("server lord Anna; server write Anna one; server mail 2; wait 1; tap m_mailBG; wait 1");
        game.play(
            "tap m_summaryText; wait 1; tap m_summaryText; wait 1; tap m_rewardBtn; wait 1; tap m_unSaveBtn; wait 1; tap m_addSaveBtn; wait 1");
        game.play("tap m_deleteBtn; wait 0.5; tap m_btnOk; wait 3");
        game.play("tap Anna; wait 1; tap m_input; type two; key back; wait 0.5; tap m_sendBtn; wait 1; key back; wait 1");
        game.play("tap m_delMailOpBtn; wait 0.5; tap m_btnAll; tap m_btnDel; wait 0.5; tap m_btnOk; wait 1");
    };
    replayWithMishaps({}, story, [](Game& game, const Mishap& mishap) {
        const std::map<std::string, const char*> usableAgain = {{"mail.reward", "m_rewardBtn"},
                                                                {"mail.save", "m_unSaveBtn"},
                                                                {"mail.cancel.save", "m_addSaveBtn"},
                                                                {"mail.delete", "m_deleteBtn"}};
        if (usableAgain.contains(mishap.request)) {
            CHECK((mishap.isLost || mishap.wasTold));
            CHECK(dynamic_cast<ControlButton&>(*game.find(usableAgain.at(mishap.request))).isEnabled());
        }
        if (mishap.request == "mail.send") CHECK(typed(game, "m_input") == "two");
        for (const server::StoredMail* stored : server::mailsOf(game.player().uid)) {
            if (mailType::isLine(stored->type)) continue;
            const MailInfo* mail = mails().find(stored->uid);
            REQUIRE(mail);
            CHECK(std::tie(mail->save, mail->rewardStatus, mail->status) == std::tie(stored->save, stored->rewardStatus, stored->status));
        }
        game.play("close; wait 1");
        checkSameAfterLogin(game);
    });
}

TEST_CASE("a page, a gift or a room's line that failed can be tried again") {
    const auto story = [](Game& game) {
        game.play("server lord Ben; server mail 2 25; server item 200010 1; server room Ben Hello; login");
        game.play("wait 1; tap m_mailBG; wait 1");
        for (int i = 0; i < 5 && heldOf(mailType::system).size() < 25; ++i) pullUp(game);
        game.play("close; wait 1");
        openMail(game, heldOf(mailType::room).at(0)->uid);
        game.play("tap m_input; type Here; key back; wait 0.5; tap m_sendBtn; wait 1; close; wait 1");
        server::growBuildings(game.player(), 6, game.now());
        buildings().getFunbuildById(400000000)->level = 6;
        openGiftWriter("Ben", itemIds::kSpeedUp5m);
        game.play("wait 1; tap m_sendBtn; wait 0.5; tap m_btnOk; wait 1");
    };
    std::set<std::string> triedAgain;
    replayWithMishaps({}, story, [&](Game& game, const Mishap& mishap) {
        if (mishap.request == "chat.room.send") {
            CHECK(typed(game, "m_input") == "Here");
        } else if (shownWindow() == "MailWritePopUpView") {
            CHECK(held(itemIds::kGiftBox) == 1);
            game.play("tap m_sendBtn; wait 0.5; tap m_btnOk; wait 1");
            CHECK(held(itemIds::kGiftBox) == 0);
        } else if (shownWindow() == "MailPopUpView") {
            for (int i = 0; i < 5; ++i) pullUp(game);
            CHECK(heldOf(mailType::system).size() == 25);
        } else {
            return;
        }
        triedAgain.insert(mishap.request);
    });
    for (const char* request : {"chat.room.send", "mail.read", "mread.batch"}) CHECK(triedAgain.contains(request));
}

TEST_CASE("a conversation goes on after its only line was deleted unheard") {
    Game game;
    game.play("server lord Anna; server write Anna One; tap m_mailBG; wait 1; tap Anna; wait 1");
    game.loseAnswer("mail.delete");
    game.play("tap m_deleteLineBtn; wait 0.5");
    game.reconnect();
    game.play("server write Anna Two; wait 0.5");
    CHECK(textsOnScreen("m_contentText").at(0) == "Two");
}

TEST_CASE("a mail that is on its way is not sent again") {
    Game game;
    game.answer("mail.send", nullptr);
    openMailWriter("Ben");
    game.play("wait 1; tap m_contentInput; type Hello; key back; wait 0.5; tap m_sendBtn; tap m_sendBtn; wait 1");
    CHECK(game.sent("mail.send").size() == 1);
}

TEST_CASE("odd mails give plain rows, which open") {
    Game game;
    const char* odd[] = {
        R"("type": 999, "title": "99999999", "contents": "99999999|a", "itemIdFlag": 1)",
        R"("type": -4, "rewardId": "goods,1|wood|,,|goods,999999,2")",
        R"("type": 1, "fromUid": "x", "chats": "none")",
        R"("type": 4, "fightContents": {"atkUser": 3, "defGen": "x", "atkWarEffect": ["{", "}{", 4]})",
        R"("type": 5, "collect": {"a": 1})",
        R"("type": 18, "monster": [3, {"monsterId": "0", "result": 77}])",
        R"("type": 28, "rewardId": "goods")",
        R"("type": 26, "contents": "{\"a\":")",
    };
    for (const char* fields : odd) {
        INFO(fields);
        game.push("push.mail", wireData(fmt::format(R"({{"uid": "odd", "createTime": {}, {}}})", (long long)(game.now() * 1000), fields)));
        game.play("wait 0.5; tap m_mailBG; wait 1");
        openMail(game, "odd");
        game.play("close; wait 1");
        CHECK(game.find("m_mailBG"));
        mails().drop("odd");
    }
}

TEST_CASE("a reader outlives its mail") {
    Game game;
    const std::string uid = heldOf(mailType::welcome).at(0)->uid;
    const int speedUps = held(itemIds::kSpeedUp5m);
    openMail(game, uid);
    mails().initMails(*wireData(R"({"mails": [{"uid": "other", "type": 2}]})"));
    REQUIRE_FALSE(mails().find(uid));
    game.play("tap m_rewardBtn; wait 1");
    CHECK(held(itemIds::kSpeedUp5m) == speedUps + 2);
    CHECK_FALSE(game.find("m_rewardBtn"));
    game.logInAgain();
    CHECK(mails().find(uid)->rewardStatus == 1);
}

#include "Ext/CCCommonUtils.h"
#include "Ext/shorthands.h"
#include "controller/social/FBUtilies.h"
#include "desktop/server_hook.h"
#include "desktop/sign_in.h"
#include "engine/scene/director.h"
#include "records/account/AccountStore.h"
#include "records/account/accountKinds.h"
#include "records/data.h"
#include "server/city/city.h"
#include "server/dailyrewards/dailyRewards.h"
#include "server/mail/mail.h"
#include "server/net/GameServer.h"
#include "server/net/address.h"
#include "server/signature.h"
#include "server/store.h"
#include "tests/game.h"
#include "tests/mishaps.h"
#include "tests/test.h"
#include "tests/wireData.h"

static std::string bindAs(const char* field, const std::string& id, int type, const std::string& token = "") {
    return fmt::format(R"({{"{}": "{}", "optType": {}, "accessToken": "{}"}})",
                       field,
                       id,
                       type,
                       token.empty() ? signatureOf(fmt::format("{}:{}:", field, id), "signInKey") : token);
}

static size_t rewardMails(const server::Player& player) {
    return std::ranges::count(server::mailsOf(player.uid), std::string("first_link_text"), &server::StoredMail::contents);
}

static void openAccountFromCity(Game& game) {
    game.play("tap m_settingsBtn; until SettingPopUpView 3; wait 0.6; tap setting:0; until SetAccountView 3; wait 1");
    if (game.find("AccountBindPopUp")) game.play("tap " + lang("77770156") + "; wait 0.5");
}

TEST_CASE("an outside account leads to one player, and only who proves it hears of him") {
    Game game({.level = 3});
    server::Player &anna = game.addLord("Anna", 3), &ben = game.addLord("Ben");
    CHECK(game.as(anna, "user.bind", R"({"facebook": "fb1", "optType": 1})").getString("errorCode") == "link_unproved");
    CHECK(game.as(anna, "user.bind", R"({"mail": "a@b", "pass": "x", "optType": 1})").getString("errorCode") == "link_unproved");
    game.as(ben, "user.bind", bindAs("facebook", "fb1", 2, "invented"));  // who only asks closes it to nobody
    CHECK(game.as(anna, "user.bind", bindAs("facebook", "fb1", 1)).getInt("status") == 0);
    CHECK(anna.section("user").getString("facebook") == "fb1");

    // Ben's phone learns whose it is, unless it only guesses the id.
    CHECK(game.as(ben, "user.bind", bindAs("facebook", "fb1", 2, "forged")).getString("gameUserName") == "");
    CHECK(game.as(ben, "user.bind", bindAs("facebook", "fb1", 1)).getString("gameUserName") == "Anna");
    CHECK(anna.section("user").getString("facebook") == "fb1");
    game.as(ben, "user.bind", bindAs("facebook", "fb1", 4));
    CHECK(anna.section("user").getString("facebook") == "");
    CHECK(game.as(anna, "user.bind", bindAs("facebook", "fb1", 2)).getString("gameUserName") == "Ben");

    CHECK(game.as(ben, "user.bind", bindAs("facebook", "fb2", 1)).getString("errorCode") == "link_kind_taken");
    CHECK(game.as(anna, "bind.cancel", R"({"type": "1"})").getString("errorCode") == "101292");
    game.as(ben, "bind.cancel", R"({"type": "1"})");
    CHECK(game.as(anna, "user.bind", bindAs("facebook", "fb1", 2)).getString("gameUid") == "");

    game.as(ben, "user.bind", bindAs("facebook", "fb1", 1));
    game.play("server for Ben ban forever");
    const Dictionary& banned = game.as(anna, "user.bind", bindAs("facebook", "fb1", 2));
    CHECK(banned.getString("errorCode") == "E100200");
    CHECK(banned.getString("uuid") == "");

    // Nobody finds the proof by trying.
    for (int i = 0; i < 4; ++i) game.as(anna, "user.bind", bindAs("facebook", "fb1", 2, "forged"));
    CHECK(game.as(anna, "user.bind", bindAs("facebook", "fb1", 2)).getString("gameUserName") == "Ben");
    for (int i = 0; i < 5; ++i) game.as(anna, "user.bind", bindAs("facebook", "fb1", 2, "forged"));
    CHECK(game.as(anna, "user.bind", bindAs("facebook", "fb1", 2)).getString("errorCode") == "link_locked");
    CHECK(game.as(game.player(), "user.bind", bindAs("facebook", "fb1", 2)).getString("gameUserName") == "Ben");  // nor locks him out
    game.jump(901);
    CHECK(game.as(anna, "user.bind", bindAs("facebook", "fb1", 2)).getString("gameUserName") == "Ben");
}

TEST_CASE("what one server is told of an account opens the game on no other") {
    Game game({.level = 5});
    game.play("signin Ada; open SetAccountNextView; wait 0.6; tap m_gNode; wait 1");
    const std::string told = game.sent("user.bind").back()->getString("accessToken");
    const std::string older = signatureOf("googlePlay:gp70001:", "signInKey");  // the same for all servers
    CHECK(told == tokenFor(server::serverAddress.key, sha256Of(older)));
    server::Player &anna = game.addLord("Anna"), &ben = game.addLord("Ben");
    const auto foundBy = [&](const char* field, const std::string& id, const std::string& token) {
        return game.as(ben, "user.bind", bindAs(field, id, 2, token)).getString("gameUid");
    };
    CHECK(foundBy("googlePlay", "gp70001", told) == game.player().uid);
    CHECK(foundBy("googlePlay", "gp70001", tokenFor("another", sha256Of(older))) == "");

    // An account that was linked before finds its game by the new token.
    const std::string before = signatureOf("facebook:fb1:", "signInKey"), now = tokenFor(server::serverAddress.key, sha256Of(before));
    game.as(anna, "user.bind", bindAs("facebook", "fb1", 1, before));
    CHECK(foundBy("facebook", "fb1", tokenFor("another", sha256Of(before))) == "");
    CHECK(foundBy("facebook", "fb1", now) == anna.uid);
}

TEST_CASE("accounts that lead nowhere don't fill the store") {
    Game game;
    const auto rows = [&](const char* kind) {
        size_t count = 0;
        runningServer()->realm().turn(game.now(), [&] {
            count = server::idsOf(server::Kind<std::string>{kind}).size();
            return true;
        });
        return count;
    };
    const size_t proofs = rows("linkProof");
    CHECK(game.as(game.player(), "user.bind", bindAs("facebook", "own", 1)).getInt("status") == 0);
    for (int i = 0; i < 20; ++i) {
        game.as(game.player(), "user.bind", bindAs("googlePlay", std::to_string(i), 1));
        game.as(game.player(), "bind.cancel", R"({"type": "2"})");  // it is free again, whoever proves it next
    }
    CHECK(rows("linkProof") == proofs + 1);
    CHECK(game.as(game.player(), "user.bind", bindAs("facebook", "own", 2, "forged")).getString("errorCode") == "link_unproved");
    CHECK(game.as(game.player(), "user.bind", bindAs("oicq", std::string(999, 'x'), 1)).getString("errorCode") == "link_unproved");
}

TEST_CASE("who wants to quit links his game, is paid for it once, and takes the link off again") {
    Game game({.level = 5});
    game.play("key back; until QuitGameView 3; wait 0.6; signin cancel; tap m_facebokNode; wait 1");
    CHECK(linkedId(accountKind("fb")) == "");
    game.loseAnswer("user.bind");
    game.play("signin Ada; tap m_facebokNode; wait 1");
    game.reconnect();
    CHECK(game.player().section("user").getString("facebook") == "fb70001");
    CHECK(game.text("m_tipsTxt1") == lang("105295"));
    CHECK(rewardMails(game.player()) == 1);
    game.play("close; wait 0.5");
    openAccountFromCity(game);
    CHECK(game.text("m_fbActMsgLabel") == "Ada Moreno " + lang("105295"));
    CHECK(game.text("m_noAct1Label") == lang("105255") + lang("105256"));

    game.play("tap m_bindBtn; until SetAccountNextView 3; wait 0.6; tap m_facebokNode; until WarningView 3; tap m_cancelBtn; wait 0.5");
    CHECK(linkedId(accountKind("fb")) == "fb70001");
    game.play("tap m_facebokNode; until WarningView 3; tap m_okBtn; wait 1");
    CHECK(linkedName(accountKind("fb")) == "");
    CHECK(settings().getScrambledForKey("tmpFaceBook_token") == "");
    game.play("signin Ada; tap m_facebokNode; wait 1");
    CHECK(linkedId(accountKind("fb")) == "fb70001");
    CHECK(rewardMails(game.player()) == 1);
}

TEST_CASE("the game of an outside account is played here after two questions, or the link moves to this one") {
    const struct {
        const char *kind, *field, *row;
    } kinds[] = {{"fb", "facebook", "m_facebokNode"}, {"gp", "googlePlay", "m_gNode"}, {"weibo", "weibo", "m_weiboNode"}};
    for (auto& row : kinds) {
        INFO(row.kind);
        Game game({.level = 5});
        if (std::string(row.kind) == "weibo") game.play("language zh_CN");  // others aren't offered it
        const std::string id = row.kind + std::string("70002"),
                          tap = fmt::format("signin Bruno; tap {}; until YesNoDialog 3; wait 0.5", row.row);
        server::Player& anna = game.addLord("Anna", 7);
        game.as(anna, "user.bind", bindAs(row.field, id, 1));
        const Account before = AccountStore::load();

        openAccountFromCity(game);
        game.play("tap m_bindBtn; until SetAccountNextView 3; wait 0.6; " + tap);
        CHECK(game.find(lang("105297") + "  Anna"));
        game.play("tap m_btnCancel; wait 1.5; tap m_btnCancel; wait 0.5");  // move it here? no
        CHECK(linkedId(accountKind(row.kind)) == "");
        game.play(tap + "; tap m_btnCancel; wait 1.5; tap m_btnOk; wait 1");
        CHECK(linkedId(accountKind(row.kind)) == id);
        CHECK(anna.section("user").getString(row.field) == "");

        game.as(game.player(), "bind.cancel", fmt::format(R"({{"type": "{}"}})", accountKind(row.kind).cancelCode));
        game.as(anna, "user.bind", bindAs(row.field, id, 1));
        rememberLink(accountKind(row.kind), "", "");
        game.play("close; wait 0.5");
        openAccountFromCity(game);
        game.play("tap m_changeBtn; until SetAccountNextView 3; wait 0.6; signin Bruno; " + fmt::format("tap {}", row.row) +
                  "; until WarningView 3; tap m_okBtn; until YesNoDialog 3; wait 0.5; tap m_btnOk; wait 1.5; tap m_btnCancel; wait 0.5");
        CHECK(AccountStore::load().uid == before.uid);
        game.play(fmt::format("signin Bruno; tap {}", row.row) +
                  "; until WarningView 3; tap m_okBtn; until YesNoDialog 3; wait 0.5; tap m_btnOk; wait 1.5; tap m_btnOk; wait 1; until "
                  "DozizedoScene 10; wait 2");
        CHECK(data().playerInfo->name == "Anna");
        CHECK(AccountStore::load().uid == anna.uid);
        CHECK(FBUtilies::fbIsLogin() == (std::string(row.kind) == "fb"));  // her friends' mine needs no further sign-in
        game.play("language en");
    }
}

TEST_CASE("the game itself asks who signs in, over all else") {
    Game game({.level = 5});
    const std::string begin = "signin ask; tap m_facebokNode; wait 0.5; ";
    game.play("open QuitGameView; wait 0.6; " + begin + "key back; wait 0.5");
    CHECK(game.find("QuitGameView"));
    CHECK(linkedId(accountKind("fb")) == "");
    game.play(begin + "tap Chen Yu; wait 1");
    CHECK(linkedName(accountKind("fb")) == "Chen Yu");
    CHECK(game.text("m_tipsTxt1") == lang("105295"));
}

TEST_CASE("the word of an outside account is typed outside of the scene, which scripts can read") {
    Game game({.level = 5});
    provideSignIn(true);
    game.play("open QuitGameView; wait 0.6; signin Chen; tap m_facebokNode; wait 0.5; tap word; type swordfish");
    const Node* top = game.find("word");
    while (top && top->getParent()) top = top->getParent();
    CHECK(top == Director::getInstance()->getNotificationNode());
    game.play("tap OK; wait 1");
    CHECK(linkedName(accountKind("fb")) == "Chen Yu");
    provideSignIn(false);
}

TEST_CASE("a game that has no server to go to isn't gone to") {
    Game game({.level = 5});
    game.answer("user.bind", wireData(R"({"gameUid": "1002", "uuid": "x", "ip": "127.0.0.1", "zone": "MUV1", "gameUserName": "Anna"})"));
    game.play(
        "open SetAccountNextView.change; wait 0.6; signin Bruno; tap m_gNode; until WarningView 3; tap m_okBtn; until YesNoDialog 3; wait 0.5; "
        "tap m_btnOk; wait 1.5; tap m_btnOk; wait 1");
    CHECK(game.find(lang("E100048")));
    CHECK(AccountStore::load().uid == "1001");
    CHECK(linkedId(accountKind("gp")) == "");
}

TEST_CASE("how to keep a game safe is told once a level, and a way back is promised only while there is one") {
    Game game({.level = 5});
    settings().setBoolForKey("AccountBindPopUp", true);
    server::placeBuilding(game.player(), buildingTypes::kHeadquarters, 0, 6, 0);  // while he was away
    game.logInAgain();
    game.play(
        "until FortUpReward 5; wait .5; close; wait 1; close; tap m_settingsBtn; until SettingPopUpView 3; wait 0.6; tap setting:0; until AccountBindPopUp 3; close; wait 0.5");
    game.play("tap m_settingsBtn; until SettingPopUpView 3; wait 0.6; tap setting:0; until SetAccountView 3; wait 1");
    CHECK_FALSE(game.find("AccountBindPopUp"));

    const char* link = "tap m_bindBtn; until SetAccountNextView 3; wait 0.6; signin Ada; tap m_facebokNode; wait 1; ";
    game.play(link + std::string("tap m_facebokNode; until WarningView 3; tap m_okBtn; wait 1; key back; wait 0.6"));
    game.play("tap m_newBtn; until WarningView 3; tap m_okBtn; wait 0.5");
    CHECK(game.text("m_infoLabel") == lang("171044"));
    game.play("tap m_cancelBtn; wait 0.5; " + std::string(link) +
              "key back; wait 0.6; tap m_newBtn; until WarningView 3; tap m_okBtn; wait 0.5");
    CHECK(game.find(lang("171043")));
    game.play("tap m_btnOk; wait 1; until DozizedoScene 10; wait 2");
    openAccountFromCity(game);
    CHECK(game.text("m_fbActMsgLabel") == lang("105230"));
}

TEST_CASE("a new game warns what is lost, and a device begins three") {
    Game game;
    const auto grow = [&](const std::string& uid) {
        runningServer()->realm().turn(game.now(), [&] {
            server::growBuildings(server::lord(uid), 4, game.now());
            server::endRewardsOfToday(server::lord(uid));
            return true;
        });
        game.logInAgain();
        game.play("wait 1; close; wait .5");  // what the new level brings
    };
    openAccountFromCity(game);
    game.play("tap m_newBtn; until WarningView 3; wait 0.3");
    CHECK(game.text("m_infoLabel") == lang("137436", 1, 1, 2));
    game.play("tap m_okBtn; wait 0.5");
    CHECK(game.text("m_infoLabel") == lang("171044"));
    game.play("tap m_okBtn; wait 1; until DozizedoScene 10; wait 2");
    const std::string second = data().playerInfo->uid;
    CHECK(second != "1001");
    CHECK(data().playerInfo->name == "Commander" + second);

    openAccountFromCity(game);
    game.play("tap m_newBtn; until WarningView 3; tap m_okBtn; wait 0.5; tap m_okBtn; wait 0.3");
    CHECK(game.find(lang("171201", 3)));
    CHECK(data().playerInfo->uid == second);
    grow(second);
    openAccountFromCity(game);
    game.play("tap m_newBtn; until WarningView 3; tap m_okBtn; wait 0.5; tap m_okBtn; wait 1; until DozizedoScene 10; wait 2");
    const std::string third = data().playerInfo->uid;
    CHECK(third != second);

    grow(third);
    openAccountFromCity(game);
    game.play("tap m_newBtn; until WarningView 3; wait 0.3");
    CHECK(game.text("m_infoLabel") == lang("137438", 1));
    game.play("tap m_okBtn; wait 0.5");
    CHECK(game.text("m_infoLabel") == lang("137441"));
    game.play("tap m_okBtn; wait 1");
    CHECK(game.text("m_infoLabel") == lang("105265"));
    CHECK(AccountStore::load().uid == third);
}

TEST_CASE("a double tap answers one warning, and the game is still there") {
    Game game;
    openAccountFromCity(game);
    game.play("tap m_newBtn; until WarningView 3; wait 0.5");
    game.tapTwice("m_okBtn");
    CHECK(game.text("m_infoLabel") == lang("171044"));
    CHECK(game.sent("new_account").empty());
}

TEST_CASE("a grown city that nothing leads back to isn't left") {
    Game game({.level = 12});
    openAccountFromCity(game);
    game.play("tap m_changeBtn; until YesNoDialog 3; wait 0.3");
    CHECK(game.find(lang("171234", 10)));
}

TEST_CASE("a sign-in that the server refuses or never answers says so, and changes nothing here") {
    replayWithMishaps(
        {.level = 5}, "signin Ada; open SetAccountNextView; wait 0.6; tap m_gNode; wait 1", [](Game& game, const Mishap& mishap) {
            CHECK((mishap.isLost || game.find(lang("105291"))));
            CHECK(linkedId(accountKind("gp")) == "");
            CHECK(AccountStore::load().uid == "1001");
        });
}

// E-mail accounts, and that no secret is kept or told in clear.
#include "Ext/CCCommonUtils.h"
#include "Ext/CCDevice.h"
#include "Ext/ciphers.h"
#include "Ext/serviceSettings.h"
#include "Ext/shorthands.h"
#include "desktop/server_hook.h"
#include "engine/base/convert.h"
#include "engine/base/log.h"
#include "engine/host/files.h"
#include "fetched.h"
#include "quickPasswords.h"
#include "records/account/AccountStore.h"
#include "records/data.h"
#include "server/account/secrets.h"
#include "server/mail/mail.h"
#include "server/net/GameServer.h"
#include "server/stateFile.h"
#include "tests/logged.h"
#include "tests/mishaps.h"
#include "tests/test.h"
#include <filesystem>

namespace {
std::string signInAs(const server::Player& sender, const std::string& address, const std::string& password) {
    return fmt::format(
        R"({{"userName": "{}", "newEmail": "{}", "pwd": "{}"}})", address, address, AesEncryptor(sender.uid).EncryptString(password));
}

std::string lettersNow(Game& game) { return fetched(game, service::address("pictureHost", "picturePort") + "/letters").value_or(""); }

// The page behind the link of the newest letter that says so.
std::string openLetter(Game& game, const std::string& text) {
    const std::string host = service::address("pictureHost", "picturePort"), letters = lettersNow(game);
    const size_t letter = letters.find(text);
    REQUIRE(letter != letters.npos);
    const std::string link = letters.substr(letters.find("/account/", letter));
    return fetched(game, host + replaceAll(link.substr(0, link.find('"')), "&amp;", "&")).value_or("");
}

void typeInto(Game& game, const char* box, const std::string& text) { game.play(fmt::format("tap {}; type {}\\n; wait 0.2", box, text)); }
}

TEST_CASE("an address is linked, changed and confirmed; another device needs the right password, and after a reset the new one") {
    const QuickPasswords quick;
    Game game({.level = 5});
    server::Player& anna = game.addLord("Anna", 6);
    game.play(
        "tap m_settingsBtn; until SettingPopUpView 3; wait 0.6; tap setting:19; wait 0.5; tap m_newAcountBtn; until QJAcountView 3; wait 0.3");
    typeInto(game, "m_addressEdit", "me@example.org");
    typeInto(game, "m_pwdEdit", "rainy-days");
    CHECK(game.play("find m_pwdEdit").find("rainy") == std::string::npos);
    typeInto(game, "m_pwdConfirmEdit", "rainy-dayz");
    game.play("tap m_okBtn; wait 0.3");
    CHECK(game.text("m_desLabel") == lang("79010667"));
    CHECK(game.sent("qj.account.bind").empty());
    game.play("background; wait 5; foreground; wait 1; open QJAcountView; wait 0.3");  // what he typed first is still there
    for (const char* box : {"m_pwdEdit", "m_pwdConfirmEdit"}) typeInto(game, box, "rainy-days");
    game.play("tap m_okBtn; wait 1");
    CHECK(game.text("m_label3") == "me@example.org");

    // Changing it voids the letter to the old one.
    game.play(
        "close; tap m_settingsBtn; until SettingPopUpView 3; wait 0.6; tap setting:19; until QJAccountInfoView 3; wait 0.6; tap m_changeEmailBtn; wait 0.6");
    typeInto(game, "m_addressEdit", "Me@Example.com");
    game.play("tap m_changeBtn; wait 0.2; tap m_pwdEdit; type short\\n; wait 0.2; tap m_commitBtn; wait 0.2; tap m_close; wait 0.2");
    CHECK(game.text("m_desLabel") == lang("79010646"));
    const char* change = "tap m_changeBtn; wait 0.2; tap m_pwdEdit; type rainy-days\\n; wait 0.2; tap m_commitBtn; wait 1";
    strike(
        game, "qj.account.changemail", change, [&] { CHECK(game.player().section("user").getString("qj_account") == "me@example.org"); });
    game.loseAnswer("qj.account.changemail");
    game.play(change);
    game.reconnect();
    game.wait(0.6);
    CHECK(game.text("m_email") == "Me@Example.com");
    game.play("tap m_changeEmailBtn; wait 0.6");
    typeInto(game, "m_addressEdit", "Me@Example.com");
    game.play(change);
    CHECK(game.player().section("user").getString("qj_account") == "Me@Example.com");
    CHECK_FALSE(runningServer()->realm().order(game.player(), {"letter", "me@example.org"}, game.now()).isDone);
    CHECK(game.as(anna, "qj.account.login", signInAs(anna, "me@example.com", "rainy-days")).getInt("status") == 1);
    game.play("key back; wait 0.6; server letter me@example.com; wait 0.5");
    CHECK(settings().getIntegerForKey("QJ_AccountStatus") == 1);
    CHECK(game.text("m_status") == lang("79010664"));
    CHECK(game.find(lang("79010621")));
    CHECK_FALSE(runningServer()->realm().order(game.player(), {"letter", "me@example.com"}, game.now()).isDone);  // it works once
    game.play("close; wait 0.5; key back; until YesNoDialog 3; close; wait 0.5");  // nobody warns him that his game may be lost

    CHECK(game.as(anna, "qj.account.login", signInAs(anna, "me@example.com", "sunny-days")).getInt("status") == 2);
    CHECK(game.as(anna, "qj.account.login", signInAs(anna, "nobody@example.com", "rainy-days")).getInt("status") == 2);
    CHECK(game.as(anna, "qj.account.login", R"({"userName": "me@example.com", "pwd": "no base64"})").has("errorCode"));
    CHECK(game.as(anna, "qj.account.login", signInAs(anna, "me@example.com", "rainy-days")).getString("gameUid") == game.player().uid);

    game.as(anna, "qj.account.bind", signInAs(anna, "<i>@example.org", "night-shift"));
    const std::string letters = lettersNow(game);
    CHECK(letters.find("&lt;i&gt;@example.org") != letters.npos);
    CHECK(letters.find("<i>") == letters.npos);

    CHECK(game.as(anna, "qj.account.resetpassword", R"({"userName": "nobody@example.com"})").getBool("success"));
    const size_t before = splitText(lettersNow(game), "/account/reset").size();
    for (int i = 0; i < 6; ++i) game.as(anna, "qj.account.resetpassword", R"({"userName": "me@example.com"})");
    CHECK(splitText(lettersNow(game), "/account/reset").size() == before + 6);
    game.play("server letter me@example.com storm-coming");
    CHECK(game.as(anna, "qj.account.login", signInAs(anna, "me@example.com", "rainy-days")).getInt("status") == 2);
    CHECK(game.as(anna, "qj.account.login", signInAs(anna, "me@example.com", "storm-coming")).has("gameUid"));

    // Who guesses is locked out, and nobody else.
    for (int i = 0; i < 5; ++i) game.as(anna, "qj.account.login", signInAs(anna, "me@example.com", "wrong-wrong"));
    CHECK(game.as(anna, "qj.account.login", signInAs(anna, "me@example.com", "storm-coming")).getString("errorCode") == "mail_locked");
    server::Player& ben = game.addLord("Ben");
    CHECK(game.as(ben, "qj.account.login", signInAs(ben, "me@example.com", "storm-coming")).has("gameUid"));
    game.jump(901);
    CHECK(game.as(anna, "qj.account.login", signInAs(anna, "me@example.com", "storm-coming")).has("gameUid"));
}

TEST_CASE("who was linked while the line dropped isn't asked for his address again") {
    const QuickPasswords quick;
    Game game({.level = 5});
    game.play("open QJAcountView; wait 0.3");
    typeInto(game, "m_addressEdit", "me@example.org");
    for (const char* box : {"m_pwdEdit", "m_pwdConfirmEdit"}) typeInto(game, box, "rainy-days");
    game.loseAnswer("qj.account.bind");
    game.play("tap m_okBtn; wait 0.5");
    game.reconnect();
    game.wait(1);
    CHECK_FALSE(game.find("QJAcountView"));
    CHECK(settings().getStringForKey("QJ_Account") == "me@example.org");
}

TEST_CASE("an address is his who first opens his letter to it, whoever else claims it and however often") {
    const QuickPasswords quick;
    Game game({.level = 5});
    server::Player &me = game.player(), &ben = game.addLord("Ben"), &anna = game.addLord("Anna");
    const auto addressOf = [](server::Player& lord) { return lord.section("user").getString("qj_account"); };
    const auto bind = [&](server::Player& lord) {
        return game.as(lord, "qj.account.bind", signInAs(lord, "me@example.org", "rainy-days")).getString("errorCode");
    };
    CHECK(bind(ben) == "");
    CHECK(bind(me) == "");
    for (const char* address : {"ben@example.org", "me@example.org"})
        CHECK(game.as(ben, "qj.account.changemail", signInAs(ben, address, "rainy-days")).getBool("success"));
    CHECK(game.as(anna, "qj.account.login", signInAs(anna, "me@example.org", "rainy-days")).getInt("status") == 1);
    game.as(anna, "qj.account.resetpassword", R"({"userName": "me@example.org"})");
    const std::string mine = lang("mail_letter_reset", me.name());
    CHECK(openLetter(game, mine).find("type=password") != std::string::npos);

    CHECK(openLetter(game, lang("mail_letter_confirm", me.name())).find(lang("79010696")) != std::string::npos);
    CHECK(openLetter(game, lang("mail_letter_confirm", "Ben")).find(lang("mail_link_dead")) != std::string::npos);
    CHECK(game.as(anna, "qj.account.login", signInAs(anna, "me@example.org", "rainy-days")).getString("gameUid") == me.uid);
    CHECK(addressOf(me) == "me@example.org");
    CHECK(addressOf(ben) == "");
    CHECK(bind(ben) == "mail_taken");
}

TEST_CASE("the page of letters keeps the newest hundred") {
    const QuickPasswords quick;
    Game game({.level = 5});
    for (int i = 0; i < 101; ++i) {
        server::Player& guest = game.addLord(fmt::format("Guest{}", i));
        game.as(guest, "qj.account.bind", signInAs(guest, fmt::format("{}@example.com", i), "rainy-days"));
    }
    const auto opens = [&](const char* address) {
        return runningServer()->realm().order(game.player(), {"letter", address}, game.now()).isDone;
    };
    CHECK((!opens("0@example.com") && opens("1@example.com") && opens("100@example.com")));
}

TEST_CASE("a letter and the page behind its link speak the language of its player's game") {
    const QuickPasswords quick;
    Game game({.level = 5});
    game.play("language zh_CN; login; wait 1");
    const std::string letter = lang("mail_letter_confirm", game.player().name()), thanks = lang("79010696");
    game.play("language en");
    REQUIRE(letter != lang("mail_letter_confirm", game.player().name()));
    game.as(game.player(), "qj.account.bind", signInAs(game.player(), "me@example.org", "rainy-days"));
    CHECK(openLetter(game, letter).find(thanks) != std::string::npos);
}

TEST_CASE("a new password shuts out every phone but the lord's own that asked for it, and those learn why") {
    const QuickPasswords quick;
    Game game({.level = 5});
    server::Player &me = game.player(), &anna = game.addLord("Anna", 6);
    server::Realm& realm = runningServer()->realm();
    const std::string phone = CCDevice::getDeviceUid();
    game.as(me, "qj.account.bind", signInAs(me, "me@example.org", "rainy-days"));
    const std::string secret = me.uuid;
    REQUIRE(secret != "");
    for (server::Player* asker : {&me, &anna}) {
        game.as(*asker, "qj.account.resetpassword", R"({"userName": "me@example.org"})");
        game.play("server letter me@example.org sunny-days");  // which proves the address, too
        CHECK(game.as(anna, "qj.account.login", signInAs(anna, "me@example.org", "sunny-days")).has("gameUid"));
        CHECK(realm.findDevice(phone) == (asker == &me ? &me : nullptr));
        CHECK(server::mayPlay(me, secret, "") == (asker == &me));  // purchases are proved by it
    }
    const auto lettersToNext = [&] {
        const server::Player& next = *realm.create(phone, game.now());
        return std::ranges::count(server::mailsOf(next.uid), "password_changed_title", &server::StoredMail::title);
    };
    const auto signIn = [&] {
        return realm.turn(game.now(), [&] {
            server::playsOn(server::lord(me.uid), "", phone);
            return true;
        });
    };
    signIn();  // with the new password: a game that he begins later is no surprise
    CHECK(lettersToNext() == 0);
    signIn();
    game.as(anna, "qj.account.resetpassword", R"({"userName": "me@example.org"})");
    game.play("server letter me@example.org storm-coming");
    CHECK(lettersToNext() == 1);
}

TEST_CASE("only wrong passwords lock, and only him who guesses") {
    const QuickPasswords quick;
    Game game({.level = 5});
    server::Player &me = game.player(), &anna = game.addLord("Anna");
    game.as(me, "qj.account.bind", signInAs(me, "me@example.org", "rainy-days"));
    game.as(anna, "qj.account.bind", signInAs(anna, "anna@example.org", "rainy-days"));
    game.play("server letter anna@example.org");
    const auto change = [&](const char* password) {
        return game.as(me, "qj.account.changemail", signInAs(me, "anna@example.org", password)).getString("errorCode");
    };
    for (int i = 0; i < 12; ++i) REQUIRE(change("rainy-days") == "mail_taken");
    for (int i = 0; i < 5; ++i) REQUIRE(change("sunny-days") == "");
    CHECK(change("rainy-days") == "mail_locked");
    CHECK(game.as(anna, "qj.account.login", signInAs(anna, "me@example.org", "rainy-days")).getInt("status") == 1);
    game.jump(901);
    CHECK(change("rainy-days") == "mail_taken");
}

TEST_CASE("a player signs in with an address and goes on in the game that it belongs to") {
    const QuickPasswords quick;
    Game game({.level = 5});
    server::Player& anna = game.addLord("Anna", 6);
    game.as(anna, "qj.account.bind", signInAs(anna, "anna@example.org", "night-shift"));
    game.play(
        "server for Anna letter anna@example.org; open SetAccountNextView.change; wait 0.6; tap m_QJNode; until QJAcountView 3; wait 0.3");
    typeInto(game, "m_addressEdit", "anna@example.org");
    typeInto(game, "m_pwdEdit", "night-shift");
    game.loseAnswer("qj.account.login");
    game.play("tap m_loginBtn; wait 0.5");
    game.reconnect();
    game.play("until YesNoDialog 3; wait 0.5");
    CHECK(game.find("Anna"));
    game.play("tap m_btnOk; wait 1.5; tap m_btnOk; wait 1; until DozizedoScene 10; wait 2");
    CHECK(data().playerInfo->name == "Anna");
}

// The files of the home are those of the server too.
TEST_CASE("no password, token or secret is written or logged in clear, but for the device's own") {
    const QuickPasswords quick;
    Logged log(LogLevel::info);
    Game game({.level = 5});
    game.play("signin Ada; open QuitGameView; wait 0.6; tap m_facebokNode; wait 1; close; open QJAcountView; wait 0.3");
    typeInto(game, "m_addressEdit", "me@example.org");
    for (const char* box : {"m_pwdEdit", "m_pwdConfirmEdit"}) typeInto(game, box, "rainy-days");
    game.play("tap m_okBtn; wait 1");
    // Before the colon stands the server's key, which everybody may know.
    const std::string proof = settings().getScrambledForKey("tmpFaceBook_token"), token = proof.substr(proof.find(':') + 1);
    const std::string own = AccountStore::load().uuid;
    REQUIRE(token.size() == 64);
    REQUIRE(own.size() == 32);
    const std::string sent = AesEncryptor(game.player().uid).EncryptString("rainy-days"), device = CCDevice::getDeviceUid();
    const auto check = [&](const std::string& text, const std::string& where, bool isDevices) {
        INFO(where);
        for (const std::string& secret : {std::string("rainy-days"), sent, token}) CHECK(text.find(secret) == text.npos);
        if (isDevices) return;
        CHECK(text.find(own) == text.npos);
        CHECK(text.find(device) == text.npos);
    };
    settings().flush();
    const std::string home = FileUtils::getInstance().getWritablePath() + "../..";  // the server's players are there too
    for (const auto& entry : std::filesystem::recursive_directory_iterator(home)) {
        const std::string name = entry.path().filename();
        if (!entry.is_regular_file()) continue;
        const auto bytes = FileUtils::read(entry.path());
        if (bytes) check(std::string(bytes->begin(), bytes->end()), entry.path(), name == "settings" || name == "LocalDeviceUid.bin");
    }
    for (const std::string& line : log.take()) check(line, line, false);
}

// The window of flags may take two frames to open, and terms of hundreds of lines scroll like short ones. A password's digest is slow on
// purpose: about 100 ms.
#include "view/account/account.h"
#include "Ext/ciphers.h"
#include "measure.h"
#include "tests/game.h"
#include "tests/test.h"

TEST_CASE("windows") {
    Game game({.level = 5});
    for (int round = 0; round < 3; ++round) {
        const double flags = millisecondsOf([&] {
            openFlags();
            game.wait(0.025);
        });
        game.play("close; wait 1; open KoreaPermitPopUPView; wait 3");
        const double terms = millisecondsOf([&] { game.play("drag 320,700 320,900 1"); });
        game.play("close; wait 1");
        const double city = millisecondsOf([&] { game.wait(1); });
        std::printf("flags open in %.1f ms; a second of scrolling terms takes %.1f ms, of the city alone %.1f ms\n", flags, terms, city);
    }
}

TEST_CASE("a password") {
    Game game;
    const std::string sent = AesEncryptor(game.player().uid).EncryptString("rainy-days");
    const std::string request = fmt::format(R"({{"userName": "me@example.org", "pwd": "{}"}})", sent);
    game.as(game.player(), "qj.account.login", request);  // the first one also makes up nobody's password
    std::printf("a password is checked in %.0f ms\n", millisecondsOf([&] { game.as(game.player(), "qj.account.login", request); }));
}

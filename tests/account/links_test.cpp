#include "desktop/sign_in.h"
#include "records/account/accountKinds.h"
#include "server/signature.h"
#include "tests/game.h"
#include "tests/test.h"

static std::string bindAs(const char* field, const std::string& id, int type, const std::string& token = "") {
    return fmt::format(R"({{"{}": "{}", "optType": {}, "accessToken": "{}"}})", field, id, type,
                       token.empty() ? signatureOf(fmt::format("{}:{}", field, id), "signInKey") : token);
}

TEST_CASE("an outside account leads to one player, and only who proves it hears of him") {
    Game game({.level = 3});
    server::Player &anna = game.addLord("Anna", 3), &ben = game.addLord("Ben");
    CHECK(game.as(anna, "user.bind", bindAs("facebook", "fb1", 1, "forged")).getString("errorCode") == "link_unproved");
    CHECK(game.as(anna, "user.bind", R"({"mail": "a@b", "pass": "x", "optType": 1})").getString("errorCode") == "link_unproved");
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
}

// The friends' gold mine: linking an account, calling, helping, digging.
#include "Ext/javaMethods.h"
#include "Ext/shorthands.h"
#include "Ext/utils/textUtils.h"
#include "controller/social/FBUtilies.h"
#include "controller/social/SocialController.h"
#include "desktop/sign_in.h"
#include "engine/base/random.h"
#include "records/data.h"
#include "records/social/OutsideFriends.h"
#include "scene/cropscene/DozizedoSceneEx.h"
#include "scene/cropscene/special/CitySpecials.h"
#include "server/account/links.h"
#include "server/social/network.h"
#include "server/social/social.h"
#include "server/stock.h"
#include "tests/mishaps.h"
#include "tests/test.h"

namespace {
std::string errorOf(Dictionary& reply) { return reply.getString("errorCode"); }
bool says(Game& game, const std::string& words) { return game.play("tree").find(words) != std::string::npos; }
std::string helping(const server::Player& lord) { return fmt::format(R"({{"server": 1, "gUid": "{}"}})", lord.uid); }
void linkAs(server::Player& lord, const char* id) { server::link(lord, accountKind("fb"), id, lord.name()); }

constexpr const char* kEnter = "tap 9990003; until BaoZangView 3; wait 1";
constexpr const char* kSignIn = "signin Ada; tap m_loginBtn; wait 2";
}

TEST_CASE("signing in links the account and shows who plays; somebody else is sent away") {
    Game game({.level = 12, .neighbours = true});
    game.play(kEnter);
    CHECK(game.find("m_fbLoginNode"));
    CHECK(!game.find("m_btnRecord"));
    using java::facebook::Login;
    JavaBridge::getInstance().provide(Login.className, Login.name, [](const auto&) -> JavaValue { return false; });
    game.play("tap m_loginBtn; wait .5");
    CHECK(says(game, lang("107080")));
    provideSignIn(false);
    game.play("signin Ada; tap m_loginBtn; wait 2");
    CHECK(linkedOutsideId() == "fb70001");
    REQUIRE(game.sent("user.bind").size() == 1);
    CHECK(!game.find("m_fbLoginNode"));
    CHECK(game.find("m_btnCallHelp"));
    CHECK(says(game, "Bruno"));
    CHECK(game.sent("mine.friend").size() == 1);

    game.play("tap m_helpBtn; wait .5; tap m_clickRewardArea; wait .5");  // the help takes the tap
    CHECK(game.sent("mine.dig").empty());

    // Another account on this device, later.
    game.play("close; wait 1");
    FBUtilies::fbLogout();
    game.play(std::string(kEnter) + "; signin Bruno; tap m_loginBtn; wait 1");
    CHECK(says(game, lang("107078")));
    CHECK(game.sent("user.bind").size() == 1);
    CHECK(linkedOutsideId() == "fb70001");
    CHECK(game.find("m_fbLoginNode"));
}

TEST_CASE("a call reaches the friends, each helps once, and the record tells it") {
    Game game({.level = 12});
    server::Player &anna = game.addLord("Anna", 12), &stranger = game.addLord("Stan", 12);
    linkAs(anna, "fb70002");
    game.play(std::string(kEnter) + "; " + kSignIn);
    CHECK(errorOf(game.as(anna, "mine.help", helping(game.player()))) == "mine_no_help");  // nobody has called
    const char* call = "tap m_btnCallHelp; until FacebookInviteView 2; wait 1; key back; wait 1";
    strike(game, "mine.callHelp", call);
    game.forgetSent();
    game.play(call);
    CHECK(game.sent("mine.callHelp").size() == 1);
    REQUIRE(game.pushedTo(anna, "mine.call.push").size() == 1);
    CHECK(game.pushedTo(anna, "mine.call.push")[0]->getString("fId") == "fb70001");
    CHECK(game.pushedTo(anna, "mine.call.push")[0]->getString("fbName") == "Ada Moreno");
    CHECK(errorOf(game.as(stranger, "mine.help", helping(game.player()))) == "107072");

    CHECK(errorOf(game.as(anna, "mine.help", helping(game.player()))).empty());
    CHECK(errorOf(game.as(anna, "mine.help", helping(game.player()))) == "mine_no_help");
    game.wait(1.5);
    CHECK(game.text("m_lvTxt") == "1/3");
    game.play("tap m_btnRecord; until FBHelpRecordView 1; wait .5");
    CHECK(says(game, lang("107064", "Anna")));
    game.play("key back; wait 1");

    // She calls while the row is covered: her place in it moves to the front, and a tap helps her.
    game.play("tap m_btnCallHelp; until FacebookInviteView 2; wait 1");
    game.as(anna, "mine.callHelp", fmt::format(R"({{"uids": "{0}|{0}|{0}", "servers": "1"}})", game.player().uid));
    game.play("wait 1; key back; wait 1");
    strike(game, "mine.help", "tap Bruno Ke...; wait 1", [&] { CHECK(game.pushedTo(anna, "mine.help.push").empty()); });
    game.play("tap Bruno Ke...; wait 1");
    CHECK(game.pushedTo(anna, "mine.help.push").size() == 1);
    game.play("tap Bruno Ke...; wait .5");
    CHECK(says(game, lang("107079", "Bruno Keller")));
}

TEST_CASE("each call is told, and sample lords leave a place for each player who was called") {
    Game game({.level = 12, .neighbours = true});
    server::Player& anna = game.addLord("Anna", 12);
    linkAs(game.player(), "fb70001");
    linkAs(anna, "fb70002");
    for (int call : {1, 2}) {
        game.as(game.player(), "mine.callHelp", fmt::format(R"({{"uids": "{}", "servers": "1"}})", anna.uid));
        CHECK(int(game.pushedTo(anna, "mine.call.push").size()) == call);
    }
    game.jump(600);
    const auto miners = [&] { return game.as(game.player(), "mine.self").getInt("miner"); };
    CHECK(errorOf(game.as(anna, "mine.help", helping(game.player()))).empty());
    CHECK(miners() == 3);
}

TEST_CASE("the chest pays at once, whatever becomes of the window") {
    Game game({.level = 12, .neighbours = true});
    game.play(std::string(kEnter) + "; " + kSignIn + "; tap m_clickRewardArea; wait 1.5");
    CHECK(game.sent("mine.dig").empty());
    game.play("tap m_btnCallHelp; until FacebookInviteView 2; wait 1; key back; wait 1");
    game.skip(200);  // the sample friends come one by one
    CHECK(friendsMine().isFull());
    const int gold = server::goldOf(game.player()), speedUps = server::itemCount(game.player(), itemIds::kSpeedUp5m);
    game.play("tap m_clickRewardArea; wait .1; close; wait 1");
    const int won = server::goldOf(game.player()) - gold;
    CHECK(std::ranges::count(std::vector{20, 40, 100, 200}, won) == 1);
    CHECK(server::itemCount(game.player(), itemIds::kSpeedUp5m) == speedUps + 1);
    checkSameStock(game);
    game.play(std::string(kEnter) + "; wait 1");
    CHECK(game.find("m_lockNode"));
    CHECK(friendsMine().restLeft() > 86000);
    CHECK(errorOf(game.as(game.player(), "mine.dig")) == "mine_rests");

    game.jump(86500);
    game.play("server mine fill");
    game.logInAgain();
    game.play(std::string(kEnter) + "; wait 1; tap m_clickRewardArea; until BaoZangRewardView 6; wait .5; tap m_thankBtn; wait 3");
    CHECK(friendsMine().level == 2);
    CHECK(errorOf(game.as(game.player(), "mine.dig")) == "mine_rests");
}

TEST_CASE("a game master sees on the map that the mine is full") {
    Game game({.level = 12, .prepare = [](server::Player& lord) {
                   lord.section("user").set("gmFlag", staff::kGameMaster);
                   linkAs(lord, "fb70001");
               }});
    const auto bubble = [] { return DozizedoScene::shown()->part<CitySpecials>().find(specialIds::kMine)->getRewardBtn(); };
    CHECK(!bubble());
    game.play("server mine fill; login; wait 2");
    CHECK(bubble());
}

TEST_CASE("the older entry pays for the link once, and leads to the workers") {
    Game game({.level = 12});
    const int gold = server::goldOf(game.player());
    game.play("open FacebookCollectView; signin Chen; tap m_loginBtn; wait 2; tap m_collectBtn; until FacebookMineView 2; wait 1");
    CHECK(server::goldOf(game.player()) == gold + 200);
    CHECK(game.as(game.player(), "mine.bind").getInt("gold") == gold + 200);
    strike(game, "mine.self", "tap m_btnSend; wait .5", [] { CHECK(friendsMine().miner == 0); });
    game.forgetSent();
    game.play("tap m_btnSend; wait 2");
    CHECK(friendsMine().miner == 1);
    CHECK(game.text("m_btnTime").starts_with("07:59"));
    game.play("tap m_btnSend; wait 1");
    CHECK(game.sent("mine.self").size() == 1);
    game.jump(8 * 3600);
    game.play("wait 1; tap m_btnSend; wait 1");
    CHECK(friendsMine().miner == 2);
}

TEST_CASE("a dig that fails costs no miner") {
    replayWithMishaps(
        {.level = 12},
        [](Game& game) {
            FBUtilies::fbLogout();
            linkAs(game.player(), "fb70004");
            game.play("server mine fill; login");
            game.play(std::string(kEnter) + "; signin Dina; tap m_loginBtn; wait 2; tap m_clickRewardArea; wait 1");
        },
        [](Game& game, const Mishap& mishap) {
            if (mishap.request != "mine.dig") return;
            CHECK((mishap.wasTold || mishap.isLost));
            CHECK(friendsMine().isFull());
            CHECK(game.find("m_boxOpen"));
        });
}

TEST_CASE("lists of friends that are damaged or odd") {
    struct {
        const char* json;
        size_t count;
    } cases[] = {{"", 0},
                 {"{}", 0},
                 {"[1, \"x\", {\"name\": \"nobody\"}]", 0},
                 {"[{\"id\": \"1\"}, 5, {\"id\": \"2\", \"name\": \"B\"}]", 2},
                 {"[{", 0}};
    for (auto& row : cases) {
        INFO(row.json);
        settings().setStringForKey("installFriendsInfo", row.json);
        CHECK(playingFriends().size() == row.count);
    }
    CHECK(outsidePicture("a/../b?c").find("/a%2F..%2Fb%3Fc/picture?type=square") != std::string::npos);
}

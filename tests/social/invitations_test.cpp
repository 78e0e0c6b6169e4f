// Invitations: requests of friends, codes, links and points; packages that friends earn; ratings and posts.
#include "Ext/CCDevice.h"
#include "Ext/CCSafeNotificationCenter.h"
#include "Ext/javaMethods.h"
#include "Ext/serviceSettings.h"
#include "Ext/shorthands.h"
#include "Ext/utils/textUtils.h"
#include "controller/city/FunBuildController.h"
#include "controller/net/netHooks.h"
#include "controller/social/FBUtilies.h"
#include "controller/social/sharing.h"
#include "engine/base/find.h"
#include "records/data.h"
#include "records/social/SocialState.h"
#include "server/account/links.h"
#include "server/net/address.h"
#include "server/payment/payment.h"
#include "server/signature.h"
#include "server/social/network.h"
#include "server/stock.h"
#include "server/wire.h"
#include "tests/account/fetched.h"
#include "tests/mishaps.h"
#include "tests/test.h"
#include "view/payment/paymentWindows.h"
#include "view/social/social.h"
#include "view/social/socialWindows.h"

namespace {
std::string errorOf(Dictionary& reply) { return reply.getString("errorCode"); }
bool says(Game& game, const std::string& words) { return game.play("tree").find(words) != std::string::npos; }
std::string with(const char* key, const std::string& value) { return fmt::format(R"({{"{}": "{}"}})", key, value); }
// As if he had signed in.
void linkAs(server::Player& lord, const std::string& id) {
    const std::string account = "facebook:" + id;
    server::link(lord, accountKind("fb"), id, lord.name());
    server::provesAccount(account, signatureOf(account + ":", "signInKey"), lord.uid);
}
std::string codeOf(Game& game, server::Player& lord) {
    server::initData(lord, game.now());
    return lord.section("user").getString("inviCode");
}
}

TEST_CASE("friends are asked in pages, and a dialog that is called off keeps its page") {
    Game game({.level = 12});
    server::link(game.player(), accountKind("fb"), "fb70001", "Ada");  // by an earlier version, which noted no proof
    game.play("login; signin Ada");
    FBUtilies::fbLogin();
    game.wait(0.5);
    FBUtilies::inviteFriends();
    game.wait(0.5);
    const std::vector<OutsideFriend> people = invitableFriends();
    REQUIRE(people.size() == 120);
    openFriendPicker(people, kInvites);
    game.play("until FacebookInviteView 2; wait 1");
    const auto asked = [] {
        return std::ranges::count_if(idleOutsiders(), [](auto& person) { return server::hasRequest(person.id, "fb70001"); });
    };
    for (int i = 0; i < 3; ++i) game.play(fmt::format("tap FriendPicCell#{}; wait .1", i + 1));
    game.reconnect();
    game.play("social cancel; tap m_sendBtn; wait .5");
    CHECK(asked() == 0);
    game.play("tap m_sendBtn; wait 1");
    CHECK(asked() == 47);
    game.play("tap m_searchBox; type omar\\n; wait .3; tap m_searchBtn; wait .5; tap m_sendBtn; wait 1");
    const auto found = asked() - 47;
    CHECK((found > 0 && found < 20));
    game.play("tap m_sendBtn; wait 1");  // of all again; the three who were left out come first
    CHECK(asked() == 97 + found);
    game.play("tap m_sendBtn; wait 1");
    CHECK(asked() == 120);
    CHECK(says(game, lang("107067")));

    const auto requestsFor = [&](const server::Player& reader) {
        const std::string token = tokenFor(server::serverAddress.key, sha256Of(signatureOf("facebook:fb70001:", "signInKey")));
        return fetched(game, service::pageAt("graphBase", "/network/requests", {{"id", "fb70001"}, {"token", token}, {"uid", reader.uid}}));
    };
    CHECK(requestsFor(game.player()));
    CHECK_FALSE(requestsFor(game.addLord("Anna")));  // she isn't there
}

TEST_CASE("a request reaches people of the network alone, and ends with its sender's link") {
    Game game;
    for (const char* id : {"fb70101", "fb70102"}) {
        game.as(game.player(), "bind.cancel", with("type", "1"));
        game.as(game.player(), "user.bind", fmt::format(R"({{"optType": 4, "facebook": "{}", "accessToken": "mine"}})", id));
        const std::string uid = game.player().uid;
        fetched(game,
                service::pageAt(
                    "graphBase", "/network/send", {{"id", id}, {"token", "mine"}, {"uid", uid}, {"to", "fb70150,fb70999,fb70abc"}}));
        CHECK(server::hasRequest("fb70150", id));
        for (const char* nobody : {"fb70999", "fb70abc"}) CHECK_FALSE(server::hasRequest(nobody, id));
    }
    CHECK_FALSE(server::hasRequest("fb70150", "fb70101"));
}

TEST_CASE("a friend's request is accepted, once for ever, and pays at once") {
    Game game;
    server::Player &anna = game.addLord("Anna", 1), &zoe = game.addLord("Zoe", 1);
    linkAs(anna, "fb70002");
    linkAs(zoe, "fb70003");
    openInvitations();
    game.play("until InviteForGiftView 2; wait 1; tap m_giftBtn; wait .5");
    CHECK(game.find("m_fbNode"));
    game.play("signin Ada; tap m_facebookBtn; wait 2; social request Bruno; social request Chen; wait 1");
    game.play("tap m_inviteBtn; wait .5; tap m_giftBtn; wait 1.5");
    CHECK(says(game, "Bruno Keller"));
    const char* accept = "tap m_acceptBtn; until YesNoDialog 1; wait .5; tap m_btnOk; wait 2";
    strike(game, "invite.fbId.accept", accept, [&] { CHECK(game.player().state->getString("_inviter").empty()); });
    game.play(accept);
    CHECK(game.player().state->getString("_inviter") == anna.uid);
    CHECK(errorOf(game.as(game.player(), "invite.fbId.accept", with("fbId", "fb70003"))) == "105044");
    game.play("close; wait 1");
    openInvitations();
    game.play("until InviteForGiftView 2; wait 1; tap " + lang("invite_write", "Anna") + "; until MailDialogView 2");

    CHECK(game.as(anna, "invite.info").getInt("inviteCount") == 1);
    const int gold = server::goldOf(anna);
    CHECK(errorOf(game.as(anna, "invite.reward", R"({"count": 3})")) == "invite_too_few");
    CHECK(errorOf(game.as(anna, "invite.reward", R"({"count": 1})")).empty());
    CHECK(server::goldOf(anna) == gold + 100);
    CHECK(errorOf(game.as(anna, "invite.reward", R"({"count": 1})")) == "invite_too_few");
}

TEST_CASE("twenty invitees: each step pays what it shows") {
    Game game({.level = 12, .neighbours = true});
    game.play("server invitees 17");  // three came with the sample
    game.loseAnswer("invite.info");
    openInvitations();
    game.play("until InviteForGiftView 2; wait 1");
    game.reconnect();
    int gold = server::goldOf(game.player());
    for (int paid : {100, 200, 300, 500, 1000}) {
        game.play("tap m_rewardBtn; wait 2");
        CHECK(server::goldOf(game.player()) == gold + paid);
        gold += paid;
    }
    game.play("tap m_rewardBtn; wait 1");
    CHECK(game.sent("invite.reward").size() == 5);
    game.wait(3);
    checkSameStock(game);
}

TEST_CASE("codes, a copied link, and the points of two generations") {
    Game game({.level = 6});  // A
    server::Player &b = game.addLord("Bea", 6), &c = game.addLord("Carl", 6), &d = game.addLord("Dora", 6);
    const std::string code = codeOf(game, game.player());
    CHECK(code.size() == 8);
    CHECK(errorOf(game.as(game.player(), "invitecode.accept", with("inviteCode", code))) == "105077");  // one's own
    std::string small = code;
    for (char& letter : small) letter = char(std::tolower(letter));
    CHECK(errorOf(game.as(b, "invite.accept", with("code", small))).empty());
    CHECK(errorOf(game.as(c, "invitecode.accept", with("inviteCode", codeOf(game, b)))).empty());

    openInvitations();
    game.play("until InviteForGiftView 2; wait 1");
    sharing::forgetLink();
    postNotification("BranchLinkUrl");  // the phone could make none
    game.play("tap m_copyBtn; wait .5");
    CHECK_FALSE(game.find("InvitationMethodView"));
    game.play("close; wait 1");
    openInvitations();
    game.play("until InviteForGiftView 2; wait 1; close; wait 1");
    settings().setStringForKey(usedLinkKey(sharing::link()), "not reported yet");  // it may stand from an earlier game
    game.forgetSent();
    openInvitations();
    game.play("until InviteForGiftView 2; wait 1; tap m_copyBtn; until InvitationMethodView 1; wait .5");
    const std::string link = CCDevice::clipboardGetText();
    REQUIRE(link.find("code=") != std::string::npos);
    CHECK(link.find(CCDevice::getDeviceUid()) == std::string::npos);
    CHECK(game.sent("Branch.Invite").size() == 1);
    game.as(d, "Branch.LinkData", with("data", link.substr(link.find("code=") + 5)));
    CHECK(d.state->getString("_inviter") == game.player().uid);

    game.play("close; wait 1");
    openInviteCodes();
    game.play("until DeepLinkView 2; wait 1; tap m_recordBtn; until DeepLinkInviteView 2; wait 1");
    CHECK(game.text("m_infoLabel2") == "20");
    CHECK(game.text("m_infoLabel3") == "5");

    game.play("social link nimb://deeplink/new/" + c.uid + "; login; wait 2");
    CHECK(game.player().state->getString("_inviter") == c.uid);  // whom his own invitee has brought
    CHECK(game.sent("newinvite.accept").size() == 1);

    // Another player on this device gets a link of his own.
    GlobalData::purgeData();
    sharing::forgetLink();
    CHECK(sharing::link().empty());
}

TEST_CASE("a package that three friends earn") {
    Game game({.level = 12});
    linkAs(game.player(), "fb70001");
    game.play("login");
    CHECK(server::whyNotSold(game.player(), server::findPackage(game.player(), "9140")) == std::string("package_not_sold"));
    openOffers("9140");
    game.wait(0.5);
    CHECK(says(game, lang("offer_free")));
    game.play("tap m_costBtn; until InviteForPackageView 2; wait 1");
    CHECK(!game.find("GoldExchangePopUpView"));  // it would cover the window
    CHECK(game.text("m_valueText") == "0/3");
    game.play("tap m_rewardBtn; wait .5");
    CHECK(game.sent("invite.exchange.reward").empty());
    int number = 70002;
    for (const char* name : {"Bea", "Carl", "Dora"}) {
        server::Player& lord = game.addLord(name);
        const std::string id = fmt::format("fb{}", number++);
        linkAs(lord, id);
        game.play("signin Ada");
        FBUtilies::fbLogin();
        game.wait(0.3);
        FBUtilies::postFBSelectedFriendList({id}, "", "0");
        game.wait(0.5);
        game.as(lord, "invite.bind", R"({"inviter": "fb70001", "sns": "facebook"})");
        game.as(lord, "invite.bind", R"({"inviter": "fb70001", "sns": "facebook"})");
    }
    game.play("close; wait 1");
    openInviteForPackage("9140");
    game.play("until InviteForPackageView 2; wait 1");
    CHECK(game.text("m_valueText") == "3/3");
    const int gold = server::goldOf(game.player());
    game.play("tap m_rewardBtn; wait 3");
    CHECK(server::goldOf(game.player()) == gold + 1000);
    CHECK(game.sent("pay.before.check").empty());
    // It counts neither as bought nor for his inviter's points.
    CHECK(game.player().state->getInt("_dollars") == 0);
    CHECK(game.player().section("user").getInt("payTotal") == 0);
    CHECK(errorOf(game.as(game.player(), "fresh.recharge.reward", R"({"id": "9160401"})")) == "88160027");
    Dictionary& again = game.as(game.player(), "invite.exchange.reward", R"({"itemId": "9140", "orderId": "5"})");
    CHECK(errorOf(again) == "88160022");
    CHECK(again.getString("orderId") == "5");
    CHECK(server::goldOf(game.player()) == gold + 1000);
    game.play("close; wait 1");
    openInviteForPackage("9140");
    game.wait(1);
    CHECK(game.text("m_valueText") == "3/3");
    game.jump(7 * 86400);
    CHECK(game.text("m_valueText") == "0/3");
}

TEST_CASE("a rating and a like are rewarded after the way back; \"never\" ends the prompts") {
    Game game({.level = 5});
    game.play(
        "server rate; until FiveStarTaskView 2; wait .5; tap m_goBtn; wait 1; background; wait 90; foreground; until FiveStarTaskView 3; wait 1");
    const int items = server::itemCount(game.player(), itemIds::kFuel1k);
    game.play("tap m_rewardBtn; wait 2");
    CHECK(server::itemCount(game.player(), itemIds::kFuel1k) == items + 2);
    CHECK(data().rateTaskRewarded);
    CHECK(data().scoreSwitch);
    game.play("close; wait 1; open EvaluationView; wait .5; tap " + lang("113992") + "; wait 1");
    CHECK(!data().scoreSwitch);
    game.logInAgain();
    CHECK(!data().scoreSwitch);
}

TEST_CASE("who has rated and logs in anew before he claims is offered his reward at his return and at the next level") {
    for (bool returns : {true, false}) {
        CAPTURE(returns);
        Game game({.level = 5});
        game.play("server rate; until FiveStarTaskView 2; wait .5; tap m_goBtn; wait 1");
        game.logInAgain();
        if (returns) game.play("background; wait 5; foreground; until FiveStarTaskView 3; wait 1");
        else {
            REQUIRE(FunBuildController::getInstance()->startUpFunBuild(400000000, 1000));
            game.play("until FortUpReward 5; wait .5; tap _btn_enter; until FiveStarTaskView 5; wait .5");
        }
        const int items = server::itemCount(game.player(), itemIds::kFuel1k);
        game.play("tap m_rewardBtn; wait 2");
        CHECK(server::itemCount(game.player(), itemIds::kFuel1k) == items + 2);
    }
}

TEST_CASE("a like is answered as the network's page has ended") {
    const struct {
        int result;
        const char* says;  // null: nothing, as the player called it off
    } cases[] = {{0, "9000003"}, {2, nullptr}, {1, "E100085"}};
    for (auto& each : cases) {
        CAPTURE(each.result);
        Game game({.level = 5});
        g_nFBLikeResult = each.result;
        postNotification("FBLikeResult");
        game.wait(0.5);
        for (const char* key : {"9000003", "E100085"}) CHECK(says(game, lang(key)) == (each.says && std::string(each.says) == key));
        CHECK((settings().getStringForKey(data().playerInfo->uid + "fbLiked") == "liked") == (each.result == 0));
        settings().setStringForKey(data().playerInfo->uid + "fbLiked", "");
    }
}

TEST_CASE("requests for invitations that fail are told") {
    replayWithMishaps({.level = 12, .neighbours = true},
                      "open InviteForGiftView; wait 1; tap m_rewardBtn; wait 1.5; close; wait 1; open DeepLinkView; wait 1; "
                      "tap m_selBeInvitedBtn; wait .5; tap m_codeBox; type NOSUCHCODE\\n; wait .3; tap m_OkBtn; wait 1; close; wait 1; "
                      "open InviteForPackageView; wait 1",
                      [](Game&, const Mishap& mishap) {
                          if (mishap.request.find("invite") != std::string::npos) CHECK((mishap.isLost || mishap.wasTold));
                      });
}

TEST_CASE("the headquarters' fourth level brings the rating, and the next the like") {
    for (int level : {3, 4}) {
        CAPTURE(level);
        Game game({.level = level});
        data().rateTaskOpened = data().rateTaskRewarded = level == 4;
        REQUIRE(FunBuildController::getInstance()->startUpFunBuild(400000000, 1000));  // for gold, at once
        game.play("until FortUpReward 5; wait .5; tap _btn_enter; until FiveStarTaskView 5; wait .5");
        CHECK(says(game, lang(level == 3 ? "2000212" : "2000285")));
        game.play("tap m_goBtn; wait 1; background; wait 5; foreground; until FiveStarTaskView 3; wait 1; tap m_rewardBtn; wait 2");
        CHECK((level == 3 ? data().rateTaskRewarded : data().likeTaskRewarded));
    }
}

TEST_CASE("three posts a day are paid") {
    Game game({.level = 12});
    game.play("signin Ada");
    FBUtilies::fbLogin();
    game.wait(0.5);
    int silver = data().resourceInfo.silver;
    for (int post = 1; post <= 4; ++post) {
        game.play("open ShareView; wait .5; tap m_rewardBtn; wait 1.5");
        CHECK(data().resourceInfo.silver == silver + 1000 * std::min(post, 3));
    }
    CHECK(says(game, lang("share_enough")));
    game.as(game.player(), "feedReward", R"({"key": "a", "type": 0})");
    CHECK(game.player().section("resource").getInt("silver") == silver + 3000);
}

TEST_CASE("the link that started the game pays once; stories are told now and then") {
    Game game({.level = 12});
    const int silver = data().resourceInfo.silver;
    const std::pair<const char*, const char*> links[] = {
        {"fbAPPLink", "https://a.b/?request_ids=123&ref=notif"},
        {"iso_fbAPPLink", "https://a.b/?feed_key=123_feed"},
        {"fbAPPLink", "ferrowmark://promotion?id=77&x=1"},
    };
    for (auto [key, link] : links) {
        settings().setStringForKey(key, link);
        sharing::followAppLink();
        sharing::followAppLink();
    }
    game.wait(1);
    CHECK(data().resourceInfo.silver == silver + 1000);

    FBUtilies::fbLogout();
    static std::vector<std::string> told;
    JavaBridge::getInstance().provide(
        java::facebook::facebookPostMethod.className, java::facebook::facebookPostMethod.name, [](const auto& args) -> JavaValue {
            told.push_back(std::get<std::string>(args[2]));
            return {};
        });
    const auto tellAll = [] {
        sharing::tellStory("wishing_five", {"5"});
        sharing::tellStory("wishing_ten", {"10"});  // both are one kind
        sharing::tellStory("achievement", {"medal2", "3", "50"});
    };
    tellAll();
    CHECK(told.empty());  // nobody is signed in
    game.play("signin Ada");
    FBUtilies::fbLogin();
    game.wait(0.5);
    objectIn(socialState().fbShareMap, "achievement")->set("Limit", "0");  // however often its server would have it told
    tellAll();
    tellAll();
    game.jump(3700);
    tellAll();
    CHECK(told == std::vector<std::string>{"5", "medal2/3/50", "medal2/3/50"});
}

// Friends in the game: asking, answering, stars and notes.
#include "server/social/friends.h"
#include "Ext/CCSafeNotificationCenter.h"
#include "Ext/shorthands.h"
#include "Ext/utils/textUtils.h"
#include "controller/social/FriendsController.h"
#include "records/data.h"
#include "records/social/notices.h"
#include "server/wire.h"
#include "tests/mishaps.h"
#include "tests/test.h"
#include "view/lord/lord.h"

namespace {
std::string to(const server::Player& lord) { return fmt::format(R"({{"friendUid": "{}"}})", lord.uid); }
std::string errorOf(Dictionary& reply) { return reply.getString("errorCode"); }
bool says(Game& game, const std::string& words) { return game.play("tree").find(words) != std::string::npos; }
constexpr const char* kOpenList = "tap 9990018; until FriendsView 3; wait 1";
}

TEST_CASE("asking for a friendship from a profile, and what can be done with a friend") {
    Game game({.level = 12});
    server::Player& anna = game.addLord("Anna", 12);
    openProfile(anna.uid);
    game.play("until GeneralsPopupViewNew 2; wait .5");
    strike(game, "contact.apply", "tap door 132100; wait .5");
    game.forgetSent();
    game.play("tap door 132100; wait .5");
    REQUIRE(game.pushedTo(anna, "push.contact.apply").size() == 1);
    CHECK(game.find("door 132101"));
    game.play("tap door 132101; wait .5");
    CHECK(game.sent("contact.apply").size() == 1);  // he is told to wait

    CHECK(errorOf(game.as(anna, "contact.accept", to(game.player()))).empty());
    game.wait(0.5);
    CHECK(game.find("door 132102"));
    game.play(std::string("close; wait 1; ") + kOpenList);
    CHECK(says(game, "Anna#1"));

    constexpr std::pair<const char*, const char*> failing[] = {
        {"contact.favo", "tap m_nodeClick1; wait .5"},
        {"contact.desc",
         "tap m_nodeClick2; until FriendChangeDesView 1; wait .5; tap m_nameNode; wait .3; type Beans; wait .3; tap m_okBtn"},
        {"contact.delete", "tap m_nodeClick5; wait .5"}};
    for (auto [request, taps] : failing)
        strike(game, request, fmt::format("tap Anna#1; until FriendPopupView 1; wait .5; {}", taps), [&] { CHECK(says(game, "Anna#1")); });
    game.play("tap Anna#1; until FriendPopupView 1; wait .5; tap m_nodeClick1; wait 1");
    CHECK(friends().isMyStarFriend(anna.uid));
    CHECK(says(game, lang("132105")));
    game.play("tap Anna#1; until FriendPopupView 1; wait .5; tap m_nodeClick2; until FriendChangeDesView 1; wait .5");
    game.play("tap m_nameNode; wait .3; type Beans; wait .3; tap m_okBtn; wait 1");
    CHECK(says(game, "Beans"));
    const Dictionary& seen = *dynamic_cast<Dictionary*>(game.as(anna, "contact.get").getArray("contactList")->objectAtIndex(0));
    CHECK(seen.getString("description").empty());  // his own business
    CHECK(seen.getInt("relation") == int(Contact::friendly));

    game.play("tap Beans; until FriendPopupView 1; wait .5; tap m_nodeClick4; until MailWritePopUpView 2; wait .5; key back; wait 1");
    game.play("tap Beans; until FriendPopupView 1; wait .5; tap m_nodeClick3; until MailDialogView 2; wait .5; key back; wait 1");
    game.forgetSent();
    game.play("tap Beans; until FriendPopupView 1; wait .5; tap m_nodeClick5; wait 1");
    CHECK(!says(game, "Beans"));
    CHECK(game.sent("contact.get.server.current").size() == 1);  // the phone's chat forgets her too
    CHECK(game.pushedTo(anna, "push.contact.delete").size() == 1);
    CHECK(!server::areFriends(anna, game.player().uid));
}

TEST_CASE("a request is counted on the signpost until it has been seen") {
    Game game({.level = 12});
    server::Player& anna = game.addLord("Anna", 12);
    settings().setStringForKey("APPLYING_UID_SEEN", "1" + anna.uid + ";");  // no part of another's uid counts as seen
    game.as(anna, "contact.apply", to(game.player()));
    game.wait(0.5);
    CHECK(friends().unseenApplies() == 1);
    game.play(kOpenList);
    CHECK(friends().unseenApplies() == 0);
    game.play("tap m_cancelBtn; wait .5");
    CHECK(friends().isStranger(anna.uid));
    CHECK(errorOf(game.as(anna, "contact.apply", to(game.player()))).empty());  // she can ask again
    game.wait(0.5);
    CHECK(friends().unseenApplies() == 0);  // the list is open
    game.play("tap m_acceptBtn; wait .5");
    CHECK(says(game, lang("115242")));  // she is online
    CHECK(friends().isMyFriend(anna.uid));
    CHECK(game.pushedTo(anna, "push.contact.accepted").size() == 1);
}

TEST_CASE("groups fold and sort, and the next player sees none of it") {
    Game game({.level = 12});
    server::Player &anna = game.addLord("Anna", 1), &zoe = game.addLord("Zoe", 1);
    for (server::Player* lord : {&anna, &zoe}) server::befriend(game.player(), *lord);
    game.logInAgain();
    CHECK_FALSE(game.as(anna, "user.modify.nickName", R"({"nickName": "Hannah"})").has("errorCode"));
    game.play(kOpenList);
    CHECK(says(game, "Hannah#1"));
    FriendInfo& gone = *friends().find(anna.uid);
    gone.online = 0;
    gone.offLineTime = (game.now() - 90000) * 1000;
    postNotification(notice::friendsLoaded);
    game.wait(0.3);
    const std::string tree = game.play("tree");
    CHECK(tree.find("Zoe#1") < tree.find("Hannah#1"));
    CHECK(tree.find("1" + lang("105592") + " " + lang("105593")) != tree.npos);
    CHECK(says(game, "1/2"));
    game.play("tap m_groupLabel; wait .5");
    CHECK(!says(game, "Zoe#1"));
    CHECK(says(game, "1/2"));
    GlobalData::purgeData();
    CHECK(friends().m_contactDict.empty());
}

TEST_CASE("who taps on steadily accepts one after the other") {
    Game game({.level = 12});
    for (const char* name : {"Anna", "Ben", "Carl", "Dora"}) server::askFriendship(game.addLord(name), game.player());
    game.logInAgain();
    game.play(kOpenList);
    for (int i = 0; i < 3; ++i) game.tapTwice("m_acceptBtn");
    CHECK(game.sent("contact.accept").size() > 1);
}

TEST_CASE("a group that folds leaves the rest of a long list where the player had scrolled it") {
    Game game({.level = 12});
    for (int i = -1; i < 18; ++i) {  // 4 ask, 5 are starred
        server::Player& lord = game.addLord(fmt::format("Extra{}", i));
        i < 3 ? server::askFriendship(lord, game.player()) : server::befriend(lord, game.player());
        if (i >= 3 && i < 8) game.as(game.player(), "contact.favo", to(lord));
    }
    game.logInAgain();
    game.play(std::string(kOpenList) + "; drag 320,300 320,390 .5; wait 1.5; drag 320,390 320,300 .5; wait 1.5");
    for (const char* button : {"m_acceptBtn", "m_cancelBtn"}) game.tapTwice(button);  // not also the next one, who comes up there
    CHECK((game.sent("contact.accept").size() == 1 && game.sent("contact.delete").size() == 1));
    game.play("drag 320,500 320,650 .5; wait 1.5");
    const auto heading = [&] { return game.find(lang("132105"))->convertToWorldSpace({}).y; };
    const float before = heading();
    game.play("tap " + lang("132105") + "; wait .5");
    CHECK(says(game, "Extra10#1"));
    CHECK(!says(game, "Extra3#1"));
    CHECK(heading() == doctest::Approx(before));
}

TEST_CASE("what the server allows") {
    Game game;
    server::Player &anna = game.addLord("Anna", 1), &zoe = game.addLord("Zoe", 1);
    CHECK(errorOf(game.as(anna, "contact.apply", to(anna))) == "friend_self");
    CHECK(errorOf(game.as(anna, "contact.apply", R"({"friendUid": "12"})")) == "lord_unknown");
    CHECK(errorOf(game.as(anna, "contact.accept", to(zoe))) == "friend_gone");  // nobody asked
    CHECK(game.as(anna, "contact.apply", to(zoe)).getInt("relation") == int(Contact::askedByMe));
    CHECK(errorOf(game.as(anna, "contact.accept", to(zoe))) == "friend_gone");                    // only she may accept
    CHECK(game.as(zoe, "contact.apply", to(anna)).getInt("relation") == int(Contact::friendly));  // both asked
    CHECK(server::areFriends(anna, zoe.uid));
    CHECK(errorOf(game.as(anna, "contact.apply", to(zoe))) == "friend_already");
    for (const std::string& note : {std::string(31, 'x'), "x\\u0000" + std::string(30, 'x')})
        CHECK(errorOf(game.as(anna, "contact.desc", fmt::format(R"({{"friendUid": "{}", "description": "{}"}})", zoe.uid, note))) ==
              "friend_note_long");
    game.as(anna, "contact.delete", to(zoe));
    CHECK(!server::areFriends(zoe, anna.uid));
    game.as(zoe, "chat.lock", fmt::format(R"({{"uid": "{}"}})", anna.uid));
    CHECK(errorOf(game.as(anna, "contact.apply", to(zoe))) == "friend_blocked");
    game.as(anna, "al.create", R"({"name": "Loud ones"})");
    CHECK(errorOf(game.as(anna, "al.invite", fmt::format(R"({{"playerId": "{}"}})", zoe.uid))) == "friend_blocked");

    // The 51st who asks is refused, and a block ends a request.
    std::vector<server::Player*> fresh;
    for (int i = 0; i < 50; ++i) fresh.push_back(&game.addLord(fmt::format("Fresh{}", i), 1));
    for (server::Player* each : fresh) CHECK(errorOf(game.as(*each, "contact.apply", to(zoe))).empty());
    CHECK(errorOf(game.as(game.addLord("Grown", 12), "contact.apply", to(zoe))) == "friend_full_there");
    game.as(zoe, "chat.lock", fmt::format(R"({{"uid": "{}"}})", fresh[0]->uid));
    CHECK(server::contactOf(zoe, fresh[0]->uid) == Contact::stranger);

    for (int i = 0; i < 100; ++i) server::befriend(zoe, server::lord(game.addLord(fmt::format("Extra{}", i)).uid));
    server::Player& late = game.addLord("Late");
    CHECK(errorOf(game.as(late, "contact.apply", to(zoe))) == "friend_full_there");
    CHECK(errorOf(game.as(zoe, "contact.apply", to(late))) == "friend_full");
}

TEST_CASE("requests that fail leave the list usable") {
    replayWithMishaps({.level = 12, .neighbours = true},
                      "tap 9990018; until FriendsView 3; wait 1; tap m_acceptBtn; wait .5; tap m_cancelBtn; wait .5",
                      [](Game& game, const Mishap& mishap) {
                          const bool isOrder = mishap.request.starts_with("contact.") && mishap.request != "contact.get";
                          if (!mishap.isLost && isOrder) CHECK(mishap.wasTold);
                          CHECK(game.find("FriendsView"));
                      });
}

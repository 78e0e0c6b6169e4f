// The list of friends, and the picker of people outside.
#include "Ext/CCSafeNotificationCenter.h"
#include "controller/social/FriendsController.h"
#include "measure.h"
#include "records/social/notices.h"
#include "server/social/friends.h"
#include "tests/game.h"
#include "tests/test.h"
#include "view/social/socialWindows.h"

// Befriends 100 lords on the server, logs the player in again and opens the friends view. Each of
// the 20 timed rounds posts the notice that friends are loaded and gives the game one frame to
// show the result. The picker gets its 1,000 people straight from a vector instead.
TEST_CASE("social") {
    Game game({.level = 12});
    for (int i = 0; i < 100; ++i) server::befriend(game.player(), game.addLord(fmt::format("Friend {}", i), 1));
    game.logInAgain();
    game.play("tap 9990018; until FriendsView 3; wait 1");
    const double list = framesOf(20, [&] {
        postNotification(notice::friendsLoaded);
        game.wait(0.025);
    });
    fmt::print("the list of 100 friends, with the frame that shows it: {:.2f} frames (aim: 1)\n", list);

    std::vector<OutsideFriend> people;
    for (int i = 0; i < 1000; ++i) people.push_back({fmt::format("fb{}", i), fmt::format("Somebody {}", i), ""});
    // One round only: nothing here closes the picker, so a second would open another over it.
    const double picker = framesOf(1, [&] {
        openFriendPicker(people, kInvites);
        game.wait(0.05);
    });
    fmt::print("the picker for 1,000 friends: {:.2f} frames (aim: 2)\n", picker);
}

// What begins anew when the server's day turns, for a player who stays in the game.
#include "Ext/utils/dailyReset.h"
#include "commands/items/PrayerCommands.h"
#include "controller/dailyrewards/PortActController.h"
#include "controller/exploration/ZombieRewards.h"
#include "controller/lottery/QJLotteryController.h"
#include "controller/payment/MonthCardController.h"
#include "controller/payment/PayController.h"
#include "controller/quests/DailyActiveController.h"
#include "records/items/SacrificeInfo.h"
#include "records/payment/StoreState.h"
#include "tests/cityPlay.h"
#include "tests/logged.h"
#include "tests/windowPlay.h"
#include "view/store/store.h"
#include <fmt/ranges.h>

namespace {
constexpr const char* kMonthCard = "9007";

// One thing a player can do once a day: isThere tells whether it is still to be had, and take uses
// it up. Both are plain function pointers, so the lambdas below capture nothing and reach the
// state through the controllers or the game they are given.
struct Daily {
    const char* what;
    bool (*isThere)();
    void (*take)(Game& game);
};
// An empty take marks a row that is used up without a step of its own, by the login or by what
// another row does. The states are read after all takes have run, so a row may lean on one further
// down or up: the prayers give the daily tasks their points.
const Daily dailies[] = {
    {"signing in", [] { return !portActs().hasSignedToday() && !portActs().signTaken; }, [](Game&) {}},  // the city's lord has
    {"prayers",
     [] { return sacrificeInfo().canFreePray(); },
     [](Game& game) {
         // The condition is read from the client's own record, so each prayer gets a second to be
         // answered before it is read again. Without the wait the loop would send more prayers
         // than are free.
         while (sacrificeInfo().canFreePray()) {
             (new SacrificeBuyCommand(0, 0, sacrificeInfo().wood))->sendAndRelease();
             game.wait(1);
         }
     }},
    {"daily tasks", [] { return dailyTasks().activePoints == 0; }, [](Game&) {}},  // a prayer is one
    {"the free board",
     [] { return luckyDraw().getLotteryCost1() == 0; },
     [](Game& game) {
         luckyDraw().startLottery()->sendAndRelease();
         game.wait(1);
     }},
    {"the month card",
     [] { return monthCards().getMonthCardInfo(kMonthCard)->getCanTimes() > 0; },
     [](Game& game) {
         // The card has to be bought before it has a daily reward to claim. The purchase gets 1.5
         // seconds, then the window in front is closed, and after that the first claim is made,
         // which brings getCanTimes down to 0.
         PayController::getInstance()->callPayment(storeState().find(kMonthCard), "test");
         game.play("wait 1.5; close; wait .5");
         monthCards().rewardMonthCard(kMonthCard);
         game.wait(1);
     }},
    {"zombies' finds",
     [] { return zombieRewards::isAnyLeft(); },
     [](Game& game) {
         // The loop ends when draw has nothing more to give. Each find is claimed and given time
         // before the next is drawn.
         while (const auto reward = zombieRewards::draw()) {
             (new ZombieClickRewardCommand(*reward))->sendAndRelease();
             game.wait(0.3);
         }
     }},
    {"the second day's helicopter", [] { return data().receiveStat == 1; }, [](Game&) {}},
};

// Expects the same of all rows. CHECK goes on after a failure, so one run names each row that is
// wrong, through INFO.
void checkAll(bool areThere) {
    for (const Daily& daily : dailies) {
        INFO(daily.what);
        CHECK(daily.isThere() == areThere);
    }
}

}

// doctest runs the body anew for each SUBCASE, so each way over midnight has its own game and its
// own takes. From 23:59:50 the screen case ends at about 00:00:03, the short background at
// 00:00:13 and the long one at 00:10:00.
TEST_CASE("what is daily is there again just after midnight, and not before, on screen as in the background") {
    Game game({.level = 12});
    // The server's command stands before the login, so that the login already brings what it
    // changed.
    game.play("server secondday 0; login; wait 1.5");
    for (const Daily& daily : dailies) daily.take(game);
    checkAll(false);
    // Ten seconds before midnight nothing may have come back. This second check catches a reset
    // that comes too early, which the last one alone would miss.
    game.play("clock 23:59; wait 50");
    checkAll(false);
    SUBCASE("on screen") { game.wait(13); }
    SUBCASE("in the background for a moment") { game.play("background; wait 20; foreground; wait 3"); }
    SUBCASE("in the background for longer") { game.play("background; wait 600; foreground; wait 10"); }
    checkAll(true);
    // The checks above read the client's state. This asks the server itself for the second day's
    // reward, so both sides must agree that it is there.
    CHECK_FALSE(game.as(game.player(), "receive.reward").has("errorCode"));
}

// Each row gets a game of its own. The window opens at 23:59, nothing may be asked up to about
// 23:59:53, and by 00:00:08 the request must have gone out exactly once: neither forgotten nor
// sent by two listeners.
TEST_CASE("a window that is open at midnight asks for the new day, once") {
    // The first text is a whole line of commands, so a row can prepare the server and log in again
    // before its window opens. The level is 12 unless a row gives another, as the VIP store does
    // with 28.
    constexpr struct {
        const char *open, *request;
        int level = 12;
    } windows[] = {
        {"open PortActView", "signIn.info"},
        {"open TimeExchangeView", "online.info"},
        {"open SacrificePopUpView", "user.pray.info"},
        {"open StoreView", "hot.item.get"},
        {R"(server as me vip.store {"method":"upgradeVipStore"}; login; wait 1; open VipStoreView)", "vip.store", 28},
        {"open MerchantView", "hot.item.v2.get"},
        {"server event 57011 start 200000; login; wait 1; open SnowBallActivityViewPopUp", "snowball.get"},
    };
    for (auto& [open, request, level] : windows) {
        INFO(request);
        Game game({.level = level});
        game.play(std::string("clock 23:59; ") + open + "; wait 3");
        // Opening the window sends the same request. It is forgotten here, or the count below
        // would take it for the one at midnight.
        game.forgetSent();
        game.wait(50);
        CHECK(game.sent(request).empty());
        game.wait(15);
        CHECK(game.sent(request).size() == 1);
    }
}

// One game serves all rows, so the clock is set to 23:59 again for each, and the level is the
// highest that a row needs.
TEST_CASE("a window that another covers at midnight asks for the new day when it is back") {
    constexpr std::pair<const char*, const char*> windows[] = {
        {"VipStoreView", "vip.store"},  // first: it logs in anew, which on another day would bring that day's rewards
        {"SacrificePopUpView", "user.pray.info"},
        {"StoreView", "hot.item.get"},
        {"MerchantView", "hot.item.v2.get"},
    };
    Game game({.level = 28});
    for (auto [window, request] : windows) {
        INFO(request);
        game.play(fmt::format("clock 23:59; open {}; wait 2", window));
        // The second window lies on top while the clock runs from about 23:59:02 to 00:00:12, in
        // steps of a second.
        openResourceItems(Reward::kWood);
        game.skip(70, 1);
        // Forgotten after midnight and before the way back, so that what is counted was asked on
        // the return and not beneath the cover.
        game.forgetSent();
        game.play("key back; wait 2");
        CHECK(game.sent(request).size() == 1);
    }
}

// Of those that ask the server as they open: there the day's rows are. One midnight serves many.
TEST_CASE("windows that others cover at midnight show, when they are back, what they show when opened anew") {
    constexpr size_t kTogether = 10;
    constexpr double frame = 0.1;
    constexpr std::string_view others[] = {
        "AllianceWarResultView",  // tells how long ago it was
        "HireArmyView",           // a number that runs
        "MinimapView",            // explains itself once
        "RescuePopUpView",        // closes all
    };
    registerFeatures();
    std::vector<const WindowRow*> rows = features::windows();
    // Left out are windows with a fixture, of another level, that end the game, or whose texts
    // differ for reasons of their own. The list is a copy, so the table itself keeps its rows.
    std::erase_if(rows, [&](const WindowRow* row) {
        return *row->fixture || row->level != 12 || endsGame(*row) || std::ranges::count(others, row->name) > 0;
    });
    Game game({.level = 12, .neighbours = true});
    const Logged expected;
    // Turns true with any request but the heartbeat, and is cleared before each window opens. That
    // is how windows that ask as they open are told from the others.
    bool asked = false;
    game.onRequest = [&](const std::string& request) { asked = asked || request != "time.heartbeat.check"; };
    // The texts stay empty until the window is seen in front again after midnight. Empty texts
    // later mean that it never came back.
    struct Covered {
        const WindowRow* row;
        CCSafeObject<PopupBaseView> window;
        std::multiset<std::string> texts;
    };
    // The inner loop moves next on, and at least once, since all starts empty. If 25 windows
    // qualify, they go in groups of 10, 10 and 5, over three midnights.
    for (auto next = rows.begin(); next != rows.end();) {
        std::vector<Covered> all;
        game.play("clock 23:59");
        freezeCity();
        for (; next != rows.end() && all.size() < kTogether; ++next) {
            asked = false;
            CCSafeObject<PopupBaseView> window = (*next)->open();
            game.skip(0.6, frame);
            // A window that isn't in front is passed over without going back, as that would close
            // another one, perhaps one already kept.
            if (!window || popups().getCurrentPopupView() != window) continue;
            if (asked && window->getInFlag()) all.push_back({*next, window, {}});
            else popups().goBackPopupView();
        }
        openResourceItems(Reward::kWood);
        game.skip(70, 1);
        // One round more than there are windows, because the cover lies on top. With ten of them
        // the first of eleven rounds removes the cover, and each later one reads a window's texts
        // before closing it.
        for (size_t i = 0; i <= all.size(); ++i) {
            for (Covered& each : all)
                if (each.window == popups().getCurrentPopupView()) each.texts = textsOf(each.window);
            popups().goBackPopupView();
            game.skip(1, frame);
        }
        for (Covered& each : all) {
            closeAllWindows();
            game.skip(0.4, frame);
            if (each.texts.empty()) continue;  // it doesn't wait below others
            each.window = each.row->open();
            game.skip(1, frame);
            const std::multiset<std::string> anew = textsOf(each.window);
            // Multisets are sorted, as set_difference needs, and they count: a text shown twice
            // before and once anew is left once in was. Both lists serve the message alone; the
            // verdict compares the whole sets.
            std::vector<std::string> was, is;
            std::ranges::set_difference(each.texts, anew, std::back_inserter(was));
            std::ranges::set_difference(anew, each.texts, std::back_inserter(is));
            if (each.texts != anew)
                FAIL_CHECK(
                    fmt::format("{} shows \"{}\", and opened anew \"{}\". Again: clock 23:59; open {}; open KitSample; wait 70; key back",
                                each.row->name,
                                fmt::join(was, " | "),
                                fmt::join(is, " | "),
                                each.row->name));
        }
        closeAllWindows();
        game.skip(0.5, frame);
    }
}

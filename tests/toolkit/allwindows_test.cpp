// Each window of the list, in a grown city with the window's fixture. FEATURE=troops takes that feature's alone, WINDOW=BuildingHospital
// those whose names begin so.
#include "Ext/CCSafeNotificationCenter.h"
#include "Ext/GUI/LayoutView.h"
#include "Ext/GUI/PopupViewController.h"
#include "commands/init/InitCommand.h"
#include "controller/Features.h"
#include "controller/core/SceneController.h"
#include "controller/net/PushBase.h"
#include "controller/world/WorldMap.h"
#include "desktop/screen_names.h"
#include "desktop/window_faults.h"
#include "engine/base/convert.h"
#include "engine/scene/director.h"
#include "engine/ui/table_view.h"
#include "server/wire.h"
#include "tests/game.h"
#include "tests/logged.h"
#include "tests/mishaps.h"
#include "tests/test.h"
#include "tests/windowPlay.h"
#include <csignal>
#include <fmt/ranges.h>
#include <set>

namespace {
using WindowRows = std::vector<const WindowRow*>;

// What a window could leave behind.
struct Traces {
    size_t objects = liveObjects::count();
    size_t observers = CCSafeNotificationCenter::getInstance()->observerCount();
    size_t timers = Scheduler::getInstance().timerCount();
    size_t sheetShares = ResourceUsedController::getInstance()->shareCount();

    bool operator==(const Traces&) const = default;
    std::string text() const {
        return fmt::format("{} objects, {} observers, {} timers, {} sheet shares", objects, observers, timers, sheetShares);
    }
};

// By window and place: whether a list has shown a row in any state of its window. What no test sees may look like anything.
using Lists = std::map<std::string, bool>;
void addLists(Node* node, const std::string& window, Lists& lists) {
    if (!node->isVisible()) return;
    if (auto* list = dynamic_cast<TableView*>(node))
        lists[window + ": " + pathOf(list->getParent())] |= list->getContainer()->getChildrenCount() > 0;
    for (auto& child : node->getChildren()) addLists(child, window, lists);
}

// Opened with its sample data, a second on screen, closed.
void visit(Game& game, const WindowRow& row, const std::function<void()>& look = [] {}) {
    constexpr double frame = 0.125;
    freezeCity();
    CCSafeObject<PopupBaseView> window = row.open();
    if (!window) {
        FAIL_CHECK("it doesn't open");
        return;
    }
    game.skip(1, frame);
    look();
    closeAllWindows();
    game.skip(0.5, frame);
    CHECK(window->getReferenceCount() == 1);
    window = nullptr;
    game.forgetSent();
    AutoreleasePool::current().drain();
}

// What is missing (a layout, a member, a frame, a text) is told in the log, or by the layout.
void checkLooks(Game& game, const WindowRow& row, Lists& lists) {
    std::set<std::string> faults;
    Logged warnings(LogLevel::warn);
    LayoutView::onLoaded = [&](LayoutView*, const Layout& layout) {
        for (auto& line : layout.differences()) faults.insert(line);
    };
    visit(game, row, [&] {
        for (auto& line : windowFaults()) faults.insert(line);
        if (PopupBaseView* window = popups().getCurrentPopupView()) addLists(window, std::string(splitText(row.name, ".")[0]), lists);
    });
    LayoutView::onLoaded = nullptr;
    for (auto& line : warnings.take()) faults.insert(line);
    for (auto& line : faults) FAIL_CHECK(line);
}

// Caches fill up, so counts may rise once or twice. What a window leaves, it leaves every time.
void checkLeavesNothing(Game& game, const WindowRow& row) {
    std::string counts;
    for (int round = 0; round < 8; ++round) {
        const Traces before;
        visit(game, row);
        if (Traces() == before) return;
        counts += "\n" + Traces().text();
    }
    FAIL_CHECK("more is left after each visit:", counts);
}

void checkRunsWithoutLayouts(Game& game, const WindowRow& row) {
    const Logged expected;
    const std::string usual = std::exchange(layoutFolder, "nowhere/");
    checkLeavesNothing(game, row);
    layoutFolder = usual;
}

// Without figures and their units: clocks run on.
void addWords(Node* node, std::multiset<std::string>& words) {
    if (!node->isVisible()) return;
    std::string text = textOf(node);
    std::erase_if(text, [](unsigned char letter) { return std::isdigit(letter); });
    if (text.size() > 2 && isOnScreen(node)) words.insert(text);
    for (auto& child : node->getChildren()) addWords(child, words);
}

// The game logs in anew behind it, with the same data: it goes on as it was.
void checkOutlivesLogin(Game& game, const WindowRow& row) {
    for (std::string_view name :
         {"QJAccountInfoView", "MonsterAttackUp", "AllianceWarDetailView"})  // samples, which the server doesn't know
        if (row.name == name) return;
    const Logged expected;
    visit(game, row, [&] {
        PopupBaseView* window = popups().getCurrentPopupView();
        const auto wordsLater = [&] {
            std::multiset<std::string> words;
            game.skip(0.75, 0.125);
            if (window && popups().getCurrentPopupView() == window) addWords(window, words);
            return words;
        };
        const auto before = wordsLater();
        if (before != wordsLater()) return;  // it moves
        (new InitCommand)->sendAndRelease();
        if (const auto after = wordsLater(); after != before)
            FAIL_CHECK(fmt::format("{} became {}", fmt::join(before, " | "), fmt::join(after, " | ")));
    });
}

// A crash shows no INFO.
std::string shownNow;
void (*usualEnd)(int);
void tellOfCrash(int signal) {
    std::fputs(shownNow.c_str(), stderr);
    usualEnd(signal);
}

void checkEach(Game& game, const WindowRows& rows, const std::string& how, const std::function<void(Game&, const WindowRow&)>& check) {
    if (!usualEnd) usualEnd = std::signal(SIGSEGV, tellOfCrash);
    for (const WindowRow* row : rows) {
        INFO(row->name, ", ", how);
        shownNow = fmt::format("crashed in {}, {}\n", row->name, how);
        check(game, *row);
    }
}

// The server's word may lack all that it should bring: nothing may end, lock or change an amount for that.
void checkEmptyPushes(Game& game, const WindowRows& rows, const std::vector<const PushRow*>& pushes) {
    const Logged expected;  // odd data is told there
    const auto wrongStock = [&game] { return fmt::format("{}", fmt::join(stockDifferences(game), "\n")); };
    const double usual = Director::getInstance()->getAnimationInterval();
    Director::getInstance()->setAnimationInterval(0.125);
    for (const WindowRow* row : rows) {
        INFO(row->name);
        for (const PushRow* push : pushes) {
            INFO(push->name);
            // One may close it, or take away what it shows.
            if (!PopupViewController::getInstance()->getCurrentPopupView()) {
                row->open();
                game.wait(0.1);
            }
            const std::string before = wrongStock();                      // samples are no true stock
            PushBase::handleResponse(server::wireOf("cmd", push->name));  // our server always sends parameters, others may not
            game.push(push->name, Dictionary::create());
            CHECK(wrongStock() == before);
        }
        game.play("close; wait 0.5");
    }
    Director::getInstance()->setAnimationInterval(usual);
    CHECK(!game.find("WaitInterface"));
}

std::map<std::tuple<int, bool, std::string>, WindowRows> wantedWindowsByFixture() {
    const char *feature = std::getenv("FEATURE"), *beginning = std::getenv("WINDOW");
    registerFeatures();
    std::map<std::tuple<int, bool, std::string>, WindowRows> groups;
    for (const WindowRow* row : features::windows(feature ? feature : ""))
        if (std::string_view(row->name).starts_with(beginning ? beginning : ""))
            groups[{row->level, row->neighbours, row->fixture}].push_back(row);
    return groups;
}
}

TEST_CASE("no two windows have one name") {
    registerFeatures();
    std::set<std::string> names;
    for (const WindowRow* row : features::windows()) CHECK_MESSAGE(names.insert(row->name).second, row->name);
    CHECK(!features::windows("upgrade").empty());  // else the folders tell no feature, and each feature's run would be empty
}

TEST_CASE("an empty push harms nothing, whatever is open") {
    // These end the visit or begin a new login, whatever they bring.
    constexpr std::string_view last[] = {"push.user.gm.off", "push.user.off", "push.leave.ckf", "user.same", "init", "init.error"};
    const std::string feature = std::getenv("FEATURE") ? std::getenv("FEATURE") : "";
    registerFeatures();
    std::vector<const PushRow*> pushes = features::pushes(feature == "toolkit" ? "" : feature);
    std::erase_if(pushes, [&](const PushRow* push) { return std::ranges::count(last, push->name) > 0; });
    if (pushes.empty()) return;
    bool wasInWorld = false;
    for (auto& [start, rows] : wantedWindowsByFixture()) {
        const auto& [level, neighbours, fixture] = start;
        WindowRows plain = rows;
        std::erase_if(plain, [](const WindowRow* row) { return std::string_view(row->name).find('.') != std::string_view::npos; });
        if (plain.empty()) continue;
        Game game({.level = level, .neighbours = neighbours});
        if (!fixture.empty()) game.play(fixture + "; wait 0.2");
        checkEmptyPushes(game, plain, pushes);
        if (std::exchange(wasInWorld, true)) continue;
        game.play("login; close");
        goToWorld();
        game.play("until WorldMapView 10; wait 1");
        checkEmptyPushes(game, {plain[0]}, pushes);
    }
}

TEST_CASE("every window can be read on every phone, agrees with its layouts and leaves nothing behind") {
    const auto wanted = wantedWindowsByFixture();
    Lists lists;
    if (const char* beginning = std::getenv("WINDOW")) CHECK_MESSAGE(!wanted.empty(), "no window's name begins with ", beginning);
    for (auto& [start, rows] : wanted) {
        const auto& [level, neighbours, fixture] = start;
        Game game({.level = level, .screen = "640x852", .neighbours = neighbours});
        if (!fixture.empty()) game.play(fixture + "; wait 0.2");
        for (const char* language : {"zh_CN", "en"}) {
            game.play(fmt::format("language {}", language));
            for (const char* screen : {"640x852", "640x1494"}) {
                game.play(fmt::format("screen {}; close", screen));
                checkEach(game, rows, fmt::format("{} at {}", language, screen), [&](Game& shown, const WindowRow& row) {
                    checkLooks(shown, row, lists);
                });
            }
        }
        checkEach(game, rows, "again and again", checkLeavesNothing);
        checkEach(game, rows, "without its layouts", checkRunsWithoutLayouts);
        checkEach(game, rows, "behind a new login", checkOutlivesLogin);
    }
    for (auto& [list, hasRows] : lists) CHECK_MESSAGE(hasRows, "always empty, so its row needs a fixture: ", list);
}

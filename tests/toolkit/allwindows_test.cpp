#include "tests/test.h"
#include "Ext/CCSafeNotificationCenter.h"
#include "Ext/GUI/LayoutView.h"
#include "Ext/GUI/PopupViewController.h"
#include "Ext/GUI/YesNoDialog.h"
#include "controller/Features.h"
#include "controller/core/SceneController.h"
#include "engine/host/files.h"
#include "engine/scene/action_manager.h"
#include "tests/game.h"
#include <filesystem>
#include <set>

namespace {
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

void visit(Game& game, const WindowRow& row) {
    CCSafeObject<PopupBaseView> window = row.open();
    REQUIRE(window);
    game.wait(1);
    PopupViewController::getInstance()->removeAllPopupView();
    game.wait(0.5);
    CHECK(window->getReferenceCount() == 1);
    window = nullptr;
    game.forgetSent();
    AutoreleasePool::current().drain();
}

// Its people, weather and bubbles come and go, and would hide what a window leaves.
void freeze(Node* node) {
    Scheduler::getInstance().pauseTarget(node);
    ActionManager::getInstance().pauseTarget(node);
    for (auto& child : node->getChildren()) freeze(child);
}

// Caches fill up, so counts may rise once or twice. What a window leaves, it leaves every time.
void checkLeavesNothing(Game& game, const WindowRow& row) {
    std::string counts;
    for (int round = 0, unchanged = 0; unchanged < 2; ++round) {
        if (round == 10) {
            FAIL_CHECK("more is left after each visit:", counts);
            return;
        }
        freeze(SceneController::getInstance()->getSceneLayer());
        const Traces before;
        visit(game, row);
        unchanged = Traces() == before ? unchanged + 1 : 0;
        counts += "\n" + Traces().text();
    }
}
}

// Each window of the list, in a grown city: opened with its sample data, a second on screen, closed.
TEST_CASE("every window agrees with its layouts and leaves nothing behind") {
    Game game({.level = 12});
    REQUIRE(!features::windows().empty());
    std::set<std::string> names;
    for (const WindowRow* row : features::windows()) {
        INFO(std::string(row->name));
        CHECK(names.insert(row->name).second);  // else `open` reaches only one of them
        std::set<std::string> differences;
        LayoutView::onLoaded = [&](LayoutView*, const Layout& layout) {
            for (auto& line : layout.differences()) differences.insert(line);
        };
        checkLeavesNothing(game, *row);
        LayoutView::onLoaded = nullptr;
        for (auto& line : differences) FAIL_CHECK(line);
    }
}

TEST_CASE("every window runs before its layouts are drawn") {
    Game game({.level = 12});
    for (const WindowRow* row : features::windows()) {
        INFO(std::string(row->name));
        const std::string usual = std::exchange(layoutFolder, "nowhere/");
        checkLeavesNothing(game, *row);
        layoutFolder = usual;
    }
}

TEST_CASE("a layout that is drafted from a binding table works") {
    const std::string folder = std::filesystem::canonical(BUILD_DIR).string() + "/draft-test/";
    FileUtils::remove(folder);
    FileUtils::makeFolder(folder);
    const std::string commands = "cd '" SOURCE_DIR "/data/layouts' && cp -r pieces *.py show-layout '" + folder +
                                 "' && ./draft-layout YesNoDialog >'" + folder + "YesNoDialog.txt' && cd '" + folder +
                                 "' && ./show-layout --flat .";
    REQUIRE(std::system(commands.c_str()) == 0);

    Game game;
    const std::string usual = std::exchange(layoutFolder, folder);
    std::vector<std::string> differences{"not loaded"};
    LayoutView::onLoaded = [&](LayoutView*, const Layout& layout) { differences = layout.differences(); };
    bool agreed = false;
    YesNoDialog::show("?", [&] { agreed = true; });
    LayoutView::onLoaded = nullptr;
    layoutFolder = usual;
    CHECK(differences.empty());
    game.play("tap m_btnOk");
    CHECK(agreed);
}

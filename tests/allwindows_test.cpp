#include "test.h"
#include "Ext/CCSafeNotificationCenter.h"
#include "Ext/GUI/LayoutView.h"
#include "Ext/GUI/PopupViewController.h"
#include "controller/Features.h"
#include "engine/host/files.h"
#include "stage.h"

// Each window of the list: opened with its sample data, a second on screen, closed. It must leave nothing behind, and its binding
// tables must agree with its layouts. Once more without any data: it still opens.
TEST_CASE("every window opens and closes") {
    registerFeatures();
    REQUIRE(!features::windows().empty());
    auto& files = FileUtils::getInstance();
    std::string packaged = files.getPackagedPath();
    for (std::string data : {BUILD_DIR "/data/", BUILD_DIR "/no data/"}) {
        files.setRoots(data, files.getWritablePath());
        Stage stage;
        std::vector<std::string> differences;
        LayoutView::onLoaded = [&](LayoutView*, const Layout& layout) {
            auto found = layout.differences();
            differences.insert(differences.end(), found.begin(), found.end());
        };
        auto visit = [&](const WindowRow& row) {
            CCSafeObject<PopupBaseView> window = row.open();
            REQUIRE(window);
            stage.run(1);
            PopupViewController::getInstance()->removeAllPopupView();
            stage.run(0.5);
            CHECK(window->getReferenceCount() == 1);
            window = nullptr;
            AutoreleasePool::current().drain();
        };
        for (const WindowRow* row : features::windows()) {
            if (row->scripted) continue;  // see lua_test.cpp
            INFO(row->name, " ", data);
            differences.clear();
            visit(*row);  // caches fill up
            for (auto& line : differences) FAIL_CHECK(line);
            size_t objects = liveObjects::count(), observers = CCSafeNotificationCenter::getInstance()->observerCount();
            size_t timers = Scheduler::getInstance().timerCount();
            visit(*row);
            CHECK(liveObjects::count() == objects);
            CHECK(CCSafeNotificationCenter::getInstance()->observerCount() == observers);
            CHECK(Scheduler::getInstance().timerCount() == timers);
        }
    }
    LayoutView::onLoaded = nullptr;
    files.setRoots(packaged, files.getWritablePath());
}

// The HUD in a grown city: how long it takes to build, as after every battle, and to answer its commonest notices. A frame has 25 ms.
#include "Ext/CCSafeNotificationCenter.h"
#include "controller/core/SceneController.h"
#include "desktop/driver.h"
#include "engine/base/log.h"
#include "engine/pch.h"
#include "measure.h"
#include <sstream>

int main() {
    Options options{.data = SOURCE_DIR "/build/data", .headless = true, .sampleLevel = 12};
    Host host(options, *makeApplication());
    setLogLevel(LogLevel::warn);
    std::istringstream start("until UIComponent\nwait 3\n");
    std::ostringstream answers;
    if (Driver(host, answers).run(start)) return 1;

    SceneController* scenes = SceneController::getInstance();
    auto rebuild = [scenes] {
        scenes->removeGUI();
        AutoreleasePool::current().drain();  // its sheets go with it
        scenes->addGUI();
    };
    const std::pair<const char*, std::function<void()>> jobs[] = {
        {"building it", rebuild},
        {"resource notice", [] { postNotification("city_resources_update"); }},
        {"queue notice", [] { postNotification("msg_queue_add"); }},
    };
    std::printf("%-18s %10s %12s\n", "", "ms", "of a frame");
    for (auto& [name, job] : jobs) {
        const double each = millisecondsOf(40, job);
        std::printf("%-18s %10.3f %11.1f%%\n", name, each, each / 25 * 100);
    }
}

// A bag of 500 kinds of items. It may take two frames to open, and half a frame to select a slot.
#include "controller/items/ToolController.h"
#include "measure.h"
#include "tests/game.h"
#include "tests/test.h"
#include "view/store/StoreBagView.h"
#include "view/store/store.h"

static void printFrames(const char* what, std::vector<double> seconds) {
    std::ranges::sort(seconds);
    std::printf("%-10s %5.2f frames, the slowest %5.2f\n", what, seconds[seconds.size() / 2] / kFrame, seconds.back() / kFrame);
}

TEST_CASE("a full bag") {
    constexpr int kKinds = 500, kFirstId = 290000;
    Game game({.level = 12});
    ToolController& tools = *ToolController::getInstance();
    auto& all = const_cast<std::map<int, ToolInfo>&>(tools.getTools());
    const std::vector<int> models = tools.bagList;
    for (int i = 0; i < kKinds; ++i) {
        ToolInfo& item = all[kFirstId + i] = all[models[i % models.size()]];
        item.setCNT(1 + i);
        tools.bagList.push_back(kFirstId + i);
    }
    std::vector<double> openings, selections;
    for (int round = 0; round < 10; ++round) {
        game.play("close; wait .5");
        openings.push_back(secondsOf([&] {
            openStore(StoreTab::bag);
            game.wait(kFrame);
        }));
        game.wait(0.5);
        auto* bag = dynamic_cast<StoreBagView*>(game.find("StoreBagView"));
        REQUIRE(bag);
        for (int i = 0; i < 10; ++i) selections.push_back(secondsOf([&] { bag->select(kFirstId + i * 7); }));
    }
    printFrames("opening", openings);
    printFrames("selecting", selections);
}

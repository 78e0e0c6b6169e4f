// What runs all the time in a full city, and the reading of its tables, as shares of a frame of 25 ms.
#include "engine/pch.h"
#include "measure.h"
#include "controller/city/CityActors.h"
#include "controller/Features.h"
#include "controller/city/FunBuildController.h"
#include "controller/queue/QueueController.h"
#include "engine/host/files.h"
#include "records/GlobalData.h"
#include "records/city/CityState.h"
#include "tests/stage.h"
#include "tests/wireData.h"
#include "view/queue/BuildQueueCell.h"

// Every building has an actor, and none does anything.
struct StillCity : CityActors {
    // The answers here are constants and the other overrides are empty, so a measured tick holds
    // the controllers' own work and nothing that a real city would do in response.
    bool getZhuDaoBuild() const override { return true; }
    bool hasActor(int) const override { return true; }
    int getTickCount() const override { return 0; }
    void onCreateBuild(int) override {}
    void showBuildBtns(int) override {}
    void onOpenBuildEnd(int) override {}
    void onUpgradeNewBuild(int) override {}
    void onResetBuild(int) override {}
    void onCreateErrorBuild(int) override {}
    void setTime(int, int, bool) override {}
    void updateUpIcon(int) override {}
    void showState(int) override {}
    void checkIncreasedStatus(int) override {}
    void onFlyOutPut(int, int, int) override {}
    void unlockCityZoneReward(int) override {}
};

// Prints the median round as percent of a frame, so 0.25 ms shows as 1%. The pool is drained
// between rounds, outside the timed part, which means that anything autoreleased and needed by a
// later round must be held by the caller.
static void measure(const char* what, int rounds, const std::function<void()>& work) {
    const double each = timeRounds(rounds, work, [] { AutoreleasePool::current().drain(); }).median;
    std::printf("%-44s %8.3f%%\n", what, each / kFrame * 100);
}

int main() {
    FileUtils::getInstance().setRoots(SOURCE_DIR "/build/data/", "/tmp/");
    registerFeatures();
    Stage stage({640, 1136});
    CCLoadSprite::loadCommonResource();
    for (int sheet : {14, 22, 28}) CCLoadSprite::doResourceByDozizedoIndex(sheet, true);  // the city has them
    GlobalData& data = *GlobalData::shared();
    data.cityArtSet = 2;
    data.loggedIn = true;

    // Gives the JSON of one building, used both in the list and as a queue's itemObj. The position
    // picks one of four types in turn: pos 5 gives 5 % 4 = 1, so kAlloyMine + 1000.
    auto building = [](int pos) {
        return fmt::format(
            R"({{"itemId": {}, "pos": {}, "uuid": "b{}", "level": 9, "time": 900, "wood": 1, "food": 1, "iron": 1, "stone": 1, "exp": 5,
                                "building": "400000;10", "para1": 3700, "para2": 43600, "para3": 25, "refreshTime": 1000000}})",
            buildingTypes::kAlloyMine + pos % 4 * 1000, pos, pos);
    };
    std::string buildings, queues;
    // The comma goes before each entry but the first, which keeps the list valid JSON.
    for (int pos = 0; pos < 102; ++pos) buildings += (pos ? "," : "") + building(pos);
    // 15 qids in each of 4 types: i = 17 gives qid 3, type 1 and uuid q17, so no pair of qid and
    // type comes twice.
    for (int i = 0; i < 60; ++i)
        queues += fmt::format(R"({}{{"qid": {}, "type": {}, "uuid": "q{}", "updateTime": 2000000000000, "itemObj": {}}})", i ? "," : "",
                              i % 15 + 1, i / 15, i, building(i));
    // Held here because the drain after the first round would otherwise release the message that
    // later rounds read again.
    const CCSafeObject<Dictionary> init = wireData(R"({"building": [)" + buildings + R"(], "queue": [)" + queues + "]}");

    measure("reading 102 buildings and 60 queues", 21, [&] {
        QueueController::getInstance()->initQueueData(*init);
        FunBuildController::getInstance()->retDataFromServer(init);
    });
    // Has to follow the reading, since it walks the records that the reading left. All buildings
    // then start the ticks with the same update time.
    for (auto& [id, record] : cityState().buildingMap) record.updateTime = 2e9;
    StillCity city;
    // Many rounds, as one is short. Their number is odd, so the median has 500 rounds on either
    // side.
    measure("the city's tick and the queues'", 1001, [&] {
        FunBuildController::getInstance()->refreshBuildState(city);
        QueueController::getInstance()->onEnterFrame();
    });
    // Held for the same reason as the message: the cells have no parent to keep them through the
    // drains.
    const CCSafeObject<BuildQueueCell> first = BuildQueueCell::create(1101), second = BuildQueueCell::create(1102);
    // Both cells update in one round, so the percentage is for the pair.
    measure("two builders' cells, while their text stays", 1001, [&] { first->onEnterFrame(0), second->onEnterFrame(0); });
}

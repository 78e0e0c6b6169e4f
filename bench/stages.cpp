// A battle of the last line with a hundred zombies and six turrets at double speed: the model alone, and with what is drawn of it.
#include "controller/stages/TDGameController.h"
#include "measure.h"
#include "scene/stages/TDDozizedoScene.h"
#include "scene/stages/TDStageSelectScene.h"
#include "tests/game.h"
#include "tests/test.h"

// Runs one crowded stage in two ways. A bare TowerBattle is stepped until its clock reaches 40 and
// then timed at two steps a round, which is a frame at double speed. After that the same altered
// stage goes to the real scene, whose frames are compared with those of the map before the battle.
TEST_CASE("stages") {
    Game game({.level = 12});
    // A copy, so that the changes below stay out of the table of stages.
    StageConfig stage = *stages().stage(501);
    stage.plot.clear();
    stage.waves = {{{5, 100}}};
    stage.toughness = 1000;
    TowerBattle battle(stage, stages().mapOf(stage), 1, 2000);
    const TurretCard card = stages().cards()[0];
    for (int place = 0; place < TowerBattle::kMostTurrets; ++place) battle.build(place, card);
    while (battle.time() < 40) battle.step();
    const size_t zombies = battle.zombies().size();
    const double model = framesOf(200, [&] {
        battle.step();
        battle.step();
    });
    // Scaled in proportion to the number of zombies: 0.08 of a frame with 80 of them counts as 0.1
    // with 100.
    fmt::print(
        "the model: {:.3f} of a frame with {} zombies, so {:.3f} with 100 (aim: 0.1)\n", model, zombies, model * 100 / double(zombies));

    game.play("tap 9990017; until TDStageSelectScene 5; wait 1.5");
    const double idle = framesOf(40, [&] { game.wait(0.025); });
    TDStageSelectScene::getInstance()->initGame(stage);
    game.wait(3);
    TDDozizedoScene* scene = TDStageSelectScene::getInstance()->battle();
    // The scene is used through this pointer next, so the test must stop here if no battle has
    // begun.
    REQUIRE(scene);
    scene->speed = 2;
    game.wait(20);
    // Counted before the timed frames; the battle goes on during them.
    const size_t drawn = scene->battle().zombies().size();
    const double whole = framesOf(40, [&] { game.wait(0.025); });
    fmt::print(
        "the whole game: {:.3f} of a frame with {} zombies, {:.3f} on the map without a battle (aim: 0.5 with 100)\n", whole, drawn, idle);
}

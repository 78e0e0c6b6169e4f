// The city's own windows with what other features bring to them, by taps.
#include "Ext/GUI/PopupViewController.h"
#include "scene/cropscene/DozizedoScene.h"
#include "tests/cityPlay.h"
#include "view/queue/AcceleratePropsView.h"

namespace {
constexpr int kInstitute = 403000;
std::string ringOf(int type) { return fmt::format("tap {}; until FunBuildBtnsView 2; wait 1", buildings().getMaxLvBuildByType(type)); }
}

TEST_CASE("a research is cancelled from the institute's details") {
    Game game({.level = 12});
    game.play("server science 700100 9");
    REQUIRE(!game.as(game.player(), "science.research", R"({"itemId": "700100"})").has("errorCode"));
    game.logInAgain();
    game.play("wait 1; " + ringOf(kInstitute) + "; tap m_btn2; until FunBuildView 2; wait .6");
    game.play("tap m_instantBtn; until YesNoDialog 1; wait .5; tap m_btnOk; wait .7; tap m_btnOk; wait 1");
    CHECK(game.sent("queue.cancel").size() == 1);
    const int qid = queues().getMinTimeQidByType(6);
    CHECK((!queues().getQueueInfoById(qid) || !queues().getQueueInfoById(qid)->isBusy(data().getWorldTime())));
}

TEST_CASE("who is in no alliance is led to one from the speed-ups") {
    const FarmTime time(7200);
    Game game(farmCity());
    REQUIRE(buildings().startUpFunBuild(kFarm));
    game.wait(1.2);
    openPanel(AcceleratePropsView::create(AcceleratePropsView::kBuilding, kFarm, kFirstBuilder));
    game.play("wait .7; tap m_buyBtn; wait 1");
    CHECK(PopupViewController::getInstance()->getCurrViewCount() == 2);
}

TEST_CASE("the troops' board leads to the troops") {
    Game game({.level = 12});
    const Vec2 board = DozizedoScene::shown()->anchor("m_showSolderNode")->getPosition();
    DozizedoScene::shown()->onMoveToPos(board.x, board.y + 60, kMoveCentre, 0, 1, true);
    game.play("wait 1; tap 320,568; until TroopsView 1");
}

TEST_CASE("land that is too dear leads to resource items") {
    Game game({.level = 12});
    data().resourceInfo.wood = 5;
    game.play("open TileOpenView; wait 1; tap m_btn; until UseResToolView 1; key back; until TileOpenView 1");
}

TEST_CASE("a skill's harvest is seen over the mines, and the idle workshop leads to its materials") {
    Game game({.level = 12});
    game.play("server learn 615400 5; login; wait 2; open UseSkillPopUpView; wait 1; tap m_tab3; wait .5; tap skill615400; wait .7");
    const int fuel = data().resourceInfo.wood;
    game.play("tap m_useBtn; until HarvestSkillAni 5; wait 6");
    CHECK(data().resourceInfo.wood > fuel + 100000);
    CHECK(std::abs(data().resourceInfo.wood - server::amountOf(game.player(), 0)) <= 10);  // each mine is rounded
    DozizedoScene::shown()->lookAt(buildings().getMaxLvBuildByType(429000), kMoveCentre);
    game.play("wait 1; tap MakeItemTip; wait 1");
    CHECK(PopupViewController::getInstance()->getCurrentPopupView());
}

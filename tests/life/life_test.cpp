// A player's first two days: from the comic through the tutorial to headquarters 10, by taps alone. What he has, he has earned.
#include "Ext/LocalController.h"
#include "Ext/shorthands.h"
#include "controller/core/SceneController.h"
#include "controller/quests/QuestController.h"
#include "controller/research/ScienceController.h"
#include "desktop/screen_names.h"
#include "engine/base/convert.h"
#include "records/city/CityState.h"
#include "records/city/buildingTypes.h"
#include "records/troops/TroopState.h"
#include "scene/cropscene/DozizedoScene.h"
#include "scene/cropscene/FunBuildBtnsView.h"
#include "tests/cityPlay.h"
#include "tests/sameLord.h"
#include "view/hud/UIComponent.h"
#include "view/queue/BuildQueueCell.h"
#include "view/tutorial/GuideController.h"
#include <chrono>
#include <fstream>

using namespace buildingTypes;

namespace {
constexpr double kHour = 3600;
constexpr int kWells = 413000, kMills = 414000, kFarms = 415000;

struct Life : Game {
    double birth = 0;
    std::set<std::string> done;  // what is done once

    Life() : Game({.neighbours = true}) {
        const std::string uid = data().playerInfo->uid;  // every test's player has the same, on one device
        for (const char* key : {"firstTimeEnterGuideWorld", "finishedGuide"}) settings().setBoolForKey(uid + key, false);
        settings().setStringForKey(uid + "guideStep", "");
        play("server guide on; server calendar on; login; wait 1");
        birth = now();
        REQUIRE(SceneController::getInstance()->currentSceneId == 15);
    }
    ~Life() {
        if (!std::uncaught_exceptions()) return;
        if (DozizedoScene* city = DozizedoScene::shown()) note(fmt::format("moves {} {}", city->isCanMove(), play("find 413000032")));
        std::ofstream("/tmp/svc/tree") << play("tree 30");
        play("shot /work/shots/life/end.png");
    }
    double age() const { return now() - birth; }
    void note(const std::string& what) {
        static const auto start = std::chrono::steady_clock::now();
        const double real = std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
        fmt::print("{:6.2f} h {:5.1f} s  HQ {} wood {} food {} gold {}: {}\n", age() / kHour, real, levelOf(kMain), stock(0), stock(3), gold(), what);
        std::fflush(stdout);
    }

    static int levelOf(int type) {
        const FunBuildInfo* highest = buildings().getFunbuildById(buildings().getMaxLvBuildByType(type));
        return highest ? highest->level : 0;
    }
    static double stock(int resource) { return CCCommonUtils::getCurResourceByType(resource); }
    static std::string openWindow() {
        PopupBaseView* window = PopupViewController::getInstance()->getCurrentPopupView();
        return window ? classOf(window) : "";
    }

    // --- what opens by itself

    void followTutorial() {
        play("tap m_continueArea; wait 6; guide follow; wait 6");
        for (int i = 0; i < 60 && SceneController::getInstance()->currentSceneId != 1; ++i) wait(5);
        REQUIRE(SceneController::getInstance()->currentSceneId == 1);
        note("in the city");
        for (int i = 0; i < 200 && (guide().isInTutorial() || GuideController::needGuide()); ++i) play("guide follow; wait .3");
        REQUIRE(!GuideController::needGuide());
        note("led");
    }
    void followLesson() {
        for (int steps = 0; guide().isInTutorial(); ++steps) {
            const std::string step = guide().step();
            INFO("the lesson's step ", step);
            REQUIRE(steps < 40);
            note("  lesson " + step);
            play("guide follow; wait .6");
        }
    }
    void answerWindow() {
        static const std::map<std::string, const char*> answers = {
            {"PropGuidePopupView", "tap m_btnUse; wait 1"},
            {"QHTDBattleResultView", "tap Collect; wait 1"},
            {"FortUpReward", "tap Very good; wait 1"},
            {"UserUpgradeView", "tap 320,200; wait 1"},
            {"PortActView", "tap m_rwdBtn; wait 2.5"},
        };
        const std::string window = openWindow();
        note("  window " + window);
        static std::set<std::string> seen;
        if (seen.insert(window).second) play("wait 1; shot /work/shots/life/" + window + ".png");
        const auto answer = answers.find(window);
        play(answer == answers.end() ? "key back; wait .8" : answer->second);
    }
    // Back to the bare city, as a player gets there.
    void goHome() {
        for (int windows = 0; guide().isInTutorial() || !openWindow().empty(); ++windows) {
            INFO(openWindow(), " doesn't close");
            REQUIRE(windows < 12);
            if (guide().isInTutorial()) followLesson();
            else answerWindow();
        }
        if (SceneController::getInstance()->currentSceneId != 1) {
            play("wait 1; tap m_homeBG; until 400000000 12; wait 2");
            goHome();
        }
    }

    // --- buildings

    static bool canPay(const FunBuildInfo& costs, const FunBuildInfo* kept = nullptr) {
        const FunBuildInfo none, &other = kept ? *kept : none;
        return stock(0) >= costs.wood + other.wood && stock(1) >= costs.stone + other.stone && stock(2) >= costs.iron + other.iron &&
               stock(3) >= costs.food + other.food;
    }
    static bool isBuilderFree() { return queues().canMakeItemByType(queueTypes::kBuilding, 1) != QUEUE_NONE; }

    void openRing(int id) {
        for (int i = 0; i < 4; ++i) {
            play(fmt::format("tap {}; wait 1", id));
            const FunBuildBtnsView& ring = DozizedoScene::shown()->getBtnsView();
            if (ring.isOpen() && ring.getBuildId() == id) return;
            goHome();
        }
        FAIL("no ring around ", id);
    }
    void upgrade(int id) {
        const int before = building(id).level;
        openRing(id);
        play("tap m_btn1; wait 1");
        for (int i = 0; i < 5 && !find("m_upBtn"); ++i) {
            note(play("find m_btn1") + openWindow());
            play("wait 1; tap m_btn1; wait 1");
        }
        play("until m_upBtn 3; wait .6; tap m_upBtn; wait .6");
        if (find("YesNoDialog")) play("tap m_btnOk; wait 1");  // the beginner's shield ends
        note(fmt::format("upgrades {} to {}", id, before + 1));
        REQUIRE((building(id).state != buildingState::idle || building(id).level > before));
        finishForFree();
    }
    void build(int type) {
        const int site = DozizedoScene::shown()->findCanBuildTile(0, std::to_string(type));
        REQUIRE(site >= 0);
        const std::string name = CCCommonUtils::getNameById(std::to_string(type));
        const int before = buildings().getBuildNumByType(type);
        play(fmt::format("tap site{}; until BuildListView 2; wait 1", site));
        for (int drags = 0; text("m_nameLabel") != name; ++drags) {
            INFO("the list of buildings has no ", name);
            REQUIRE(drags < 20);
            play("drag 320,100 194,100 .5; wait .6");
        }
        play("tap m_upBtn; wait 1; tap m_upBtn; wait 1");
        note("builds " + name);
        goHome();
        finishForFree();
        REQUIRE(buildings().getBuildNumByType(type) == before + 1);
    }
    void finishForFree() {
        for (int qid : {kFirstBuilder, kSecondBuilder}) {
            if (!queues().getQueueInfoById(qid) || !queue(qid).isBusy(data().getWorldTime()) || secondsLeft(qid) > data().freeSpeedUpTime)
                continue;
            goHome();
            UIComponent* hud = UIComponent::getInstance();
            const Node* cell = qid == kFirstBuilder ? hud->getBuildQueueCell1() : hud->getBuildQueueCell2();
            const Vec2 middle = cell->convertToWorldSpace(Vec2(cell->getContentSize()) / 2);
            play(fmt::format("tap {:.0f},{:.0f}; wait 1", middle.x, middle.y));
        }
        goHome();
    }
    // What has to rise for that level, and can now; 0: nothing.
    int next(int type) {
        const int id = buildings().getMaxLvBuildByType(type);
        if (!id) return type;
        const FunBuildInfo& record = building(id);
        if (record.state != buildingState::idle) return 0;
        bool isReady = true;
        for (auto [needed, least] : server::pairs(record.building))
            if (levelOf(needed) < least) {
                isReady = false;
                if (const int found = next(needed)) return found;
            }
        return isReady ? id : 0;
    }
    bool raise(int type, const FunBuildInfo* kept = nullptr) {
        const int wanted = next(type);
        if (!wanted) return false;
        if (wanted < 1'000'000) return build(wanted), true;
        if (!canPay(building(wanted), kept)) return false;
        return upgrade(wanted), true;
    }
    // The lowest one that the headquarters allow.
    bool raiseMine(const FunBuildInfo& kept) {
        const FunBuildInfo* lowest = nullptr;
        for (auto& [id, mine] : cityState().buildingMap)
            if (producer(mine.type) && producer(mine.type)->resource >= 0 && mine.level > 0 && mine.state == buildingState::idle &&
                mine.level < levelOf(kMain) && (!lowest || mine.level < lowest->level) && canPay(mine, &kept))
                lowest = &mine;
        for (int type : {kWells, kFarms, kMills})
            if (buildings().getBuildNumByType(type) < toInt(CCCommonUtils::getPropById(std::to_string(type), "num")) &&
                FunBuildInfo(LocalController::shared()->getObjectByKey(std::to_string(type))).isUnLock() &&
                DozizedoScene::shown()->findCanBuildTile(0, std::to_string(type)) >= 0)
                return build(type), true;
        if (lowest) upgrade(lowest->buildKey);
        return lowest;
    }
    bool work() {
        if (!isBuilderFree()) return false;
        if (raise(kMain)) return true;
        const int goal = next(kMain);
        return raiseMine(goal > 1'000'000 ? building(goal) : FunBuildInfo());
    }
    // A bubble may lie over another building: what is left is tapped again.
    void collect() {
        bool isAnyLeft = true;
        for (int rounds = 0; isAnyLeft && rounds < 4; ++rounds) {
            isAnyLeft = false;
            for (auto& [id, mine] : std::map(cityState().buildingMap)) {
                if (!producer(mine.type) || mine.level == 0 || buildings().getOutPut(id) < buildings().getMaxOutPut(id) / 20) continue;
                play(fmt::format("tap {}; wait .6", id));
                isAnyLeft = true;
            }
        }
        note("collected");
        goHome();
        CHECK(!isAnyLeft);
    }
    double nextEnd() {
        double soonest = 1800;
        for (int qid : {kFirstBuilder, kSecondBuilder})
            if (queues().getQueueInfoById(qid) && queue(qid).isBusy(data().getWorldTime()))
                soonest = std::min<double>(soonest, std::max(5, secondsLeft(qid) - data().freeSpeedUpTime));
        return soonest;
    }
};
}

TEST_CASE("a life") {
    Life life;
    life.followTutorial();
    double collected = 0;
    for (int visits = 0; visits < 600 && Life::levelOf(kMain) < 10 && life.age() < 60 * kHour; ++visits) {
        life.goHome();
        life.finishForFree();
        if (life.age() > collected + 900) life.collect(), collected = life.age();
        if (life.work()) continue;
        const double pause = life.nextEnd();
        life.note(fmt::format("waits {}", pause));
        life.jump(pause);
    }
    life.goHome();
    checkSameLord(life);
}

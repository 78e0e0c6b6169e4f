// A player's first two days: from the comic through the tutorial to headquarters 10, by taps alone. What he has, he has earned.
#include "Ext/GUI/touchTests.h"
#include "Ext/LocalController.h"
#include "Ext/shorthands.h"
#include "controller/city/buildingJobs.h"
#include "controller/core/SceneController.h"
#include "controller/quests/QuestController.h"
#include "controller/research/ScienceController.h"
#include "controller/stages/TDGameController.h"
#include "controller/world/WorldController.h"
#include "desktop/screen_names.h"
#include "engine/base/clock.h"
#include "engine/base/convert.h"
#include "engine/ui/control.h"
#include "records/alliance/AllianceInfo.h"
#include "records/city/CityState.h"
#include "records/city/buildingTypes.h"
#include "records/heroes/HeroState.h"
#include "records/mail/MailState.h"
#include "records/troops/TroopState.h"
#include "scene/cropscene/CityGuide.h"
#include "scene/cropscene/DozizedoScene.h"
#include "scene/cropscene/FunBuildBtnsView.h"
#include "tests/quests/tasks.h"
#include "tests/sameLord.h"
#include "tests/tutorial/newcomer.h"
#include "view/hud/UIComponent.h"
#include "view/queue/BuildQueueCell.h"
#include "view/tutorial/GuideController.h"

using namespace buildingTypes;

namespace {
constexpr double kHour = 3600;
constexpr const char* kRace = "57000";  // from Monday to Saturday. Its first task is to gather.

// He begins at noon of the next such day.
Game::Start bornOn(int weekday) {
    // Just under twelve hours are added before the weekday is read, so a day whose noon has passed
    // counts as the day after. At 11:00 on a Tuesday this is still Tuesday; at 13:00 it is already
    // Wednesday. The last second is left off so that noon itself still belongs to its own day.
    const std::time_t today = std::time_t(gameClock::wall()) + 12 * 3600 - 1;
    // Whole days from 0 to 6 are added to the lead that is already set. The 7 keeps the difference
    // from going negative: from a Friday (5) to a Tuesday (2) it is (2 - 5 + 7) % 7 = 4 days.
    gameClock::setLead(gameClock::lead() + (weekday - std::gmtime(&today)->tm_wday + 7) % 7 * 86400.);
    return {.neighbours = true};
}

// Plays one lord from the first picture on. visit() does all that can be done at one time and
// answers how long to wait; the test then jumps the clock by that, or lets him sleep. Most methods
// begin or end with goHome(), because a lesson, window or battle may cover the city after any tap.
// What he does goes through note(), which also records when each headquarters level is first seen.
struct Life : Newcomer {
    // Both count in seconds, but from different starts: age() is measured from birth, and
    // collected is an age. With 0 in it, the first collecting comes half an hour after birth.
    double birth = 0, collected = 0;  // UTC seconds; seconds of age
    std::set<std::string> done;       // what is done once
    std::map<int, double> reached;    // the headquarters' level, hours
    std::vector<std::string> diary;

    // The argument is worked out before the base class is built, so the clock already stands on
    // the right Tuesday (2, with Sunday as 0) when the game starts.
    Life() : Newcomer(bornOn(2)) {
        play("server calendar on");
        begin();
        birth = now();
    }
    // A failed REQUIRE throws, so this runs while the stack unwinds and tells what he did last. A
    // failed CHECK doesn't throw and prints no diary. The start can't run below zero: 12 entries
    // print from 0, 100 from 70.
    ~Life() {
        if (!std::uncaught_exceptions()) return;
        for (size_t i = diary.size() - std::min<size_t>(diary.size(), 30); i < diary.size(); ++i) MESSAGE(diary[i]);
        play("shot life.png");  // with PICTURES=1
    }
    double age() const { return now() - birth; }
    // Only the first note at a level sets its hour, since try_emplace leaves an existing entry
    // alone. The hour is therefore that of the first note after the rise, and a level that passes
    // without a note gets no entry.
    void note(const std::string& what) {
        reached.try_emplace(levelOf(kHeadquarters), age() / kHour);
        diary.push_back(fmt::format(
            "{:.2f} h, headquarters {}, {:.0f} Fuel, {:.0f} Food: {}", age() / kHour, levelOf(kHeadquarters), stock(0), stock(3), what));
    }

    static double stock(int resource) { return CCCommonUtils::getCurResourceByType(resource); }
    static std::string openWindow() {
        PopupBaseView* window = PopupViewController::getInstance()->getCurrentPopupView();
        return window ? classOf(window) : "";
    }

    // --- what opens by itself

    void followTutorial() {
        goToCity();
        // At most 300 rounds, so a tutorial that hangs ends in the REQUIRE below instead of
        // looping forever.
        for (int i = 0; i < 300 && isBeingLed(); ++i) play("guide follow; wait .3");
        REQUIRE(!GuideController::needGuide());
    }
    // A window that has opened over what it points at is answered first.
    void followLesson() {
        std::string last;
        int times = 0;
        for (int steps = 0; guide().isInTutorial(); ++steps) {
            const std::string step = guide().step();
            INFO("the lesson's step ", step, ", window ", openWindow());
            REQUIRE(steps < 40);
            note("is taught: " + step);
            // Counts how often the same step has come again without a break. On the fourth sight
            // times is 3, and an open window is answered instead of following the guide; the same
            // happens on the eighth. Any other step sets it back to 0.
            times = step == last ? times + 1 : 0;
            last = step;
            if (times % 4 == 3 && !openWindow().empty()) answerWindow();
            else play("guide follow; wait .6");
        }
    }
    void answerWindow() {
        static const std::map<std::string, const char*> answers = {
            {"PropGuidePopupView", "tap m_btnUse; wait 1"},
            {"QHTDBattleResultView", "tap m_getBtn; wait 1"},
            {"FortUpReward", "tap Very good; wait 1"},
            {"UserUpgradeView", "tap 320,200; wait 2"},
            {"PortActView", "tap m_rwdBtn; wait 2.5"},
            {"FirstKillView", "tap m_claimBtn; wait 1"},
        };
        // The window's class picks the answer. One that isn't in the table is closed with the back
        // key, so only windows that need a certain button or a longer wait have to be listed.
        const std::string window = openWindow();
        note("answers " + window);
        const auto answer = answers.find(window);
        play(answer == answers.end() ? "key back; wait .8" : answer->second);
    }
    // Back to the bare city, as a player gets there.
    void goHome() {
        // When this returns, no lesson runs, no window is open, the city is shown and its map can
        // be moved. Each obstacle below is cleared and then everything is checked from the start,
        // because clearing one may bring up another. A window that stays open stops the test after
        // twelve rounds.
        for (int windows = 0; guide().isInTutorial() || !openWindow().empty(); ++windows) {
            INFO(openWindow(), " doesn't close");
            REQUIRE(windows < 12);
            if (guide().isInTutorial()) followLesson();
            else answerWindow();
        }
        if (find("FoolCityCrashView")) {  // a joke
            play("tap m_buttonRebuild; wait 3");
            return goHome();
        }
        if (SceneController::getInstance()->currentSceneId != kCityScene) {
            play("wait 1");
            // The order matters: a battle that is still on has to be fought to its end before
            // there is a way back, the world map has its own button home, and any other scene gets
            // the back key.
            if (find("TDDozizedoScene")) fight();
            else if (find("m_homeBG")) play("tap m_homeBG; until 400000000 12; wait 2");
            else play("key back; wait 3");
            return goHome();
        }
        if (const CityGuide& shows = DozizedoScene::shown()->part<CityGuide>(); shows.isInCargoBattle) {  // he looks on
            // The reference is to the city's own part, so the condition sees the battle end. It
            // gets 90 seconds, then one more for what follows it, and all checks begin again.
            for (int seconds = 0; shows.isInCargoBattle; ++seconds) {
                REQUIRE(seconds < 90);
                wait(1);
            }
            wait(1);
            return goHome();
        }
        // Gives the map up to 16 quarter seconds, four in all, to unlock.
        for (int i = 0; i < 16 && !DozizedoScene::shown()->isCanMove(); ++i) wait(0.25);
        REQUIRE_MESSAGE(DozizedoScene::shown()->isCanMove(), "the city's map stays locked");
    }

    // --- buildings

    static bool canPay(const FunBuildInfo& costs, const FunBuildInfo* kept = nullptr) {
        // What is kept is added to the price, so paying leaves enough for it: with a cost of 300
        // wood and 1000 kept, 1300 must be in stock. Without a kept record an empty one takes its
        // place. Stock 0 to 3 stand for wood, stone, iron and food here.
        const FunBuildInfo none, &other = kept ? *kept : none;
        return stock(0) >= costs.wood + other.wood && stock(1) >= costs.stone + other.stone && stock(2) >= costs.iron + other.iron &&
               stock(3) >= costs.food + other.food;
    }
    static bool isBuilderFree() { return queues().canMakeItemByType(queueTypes::kBuilding, 1) != QUEUE_NONE; }

    // A lesson or a window may come in between: it is followed, and then the building is tapped again.
    void openRing(int id) {
        // A tap counts only if the ring belongs to this very building and no window lies over it.
        // attempt() answers false on a miss instead of ending the test, which is what allows
        // another round.
        for (int i = 0; i < 8; ++i) {
            if (!attempt(fmt::format("tap {}; wait 1", id))) wait(0.5);
            const FunBuildBtnsView& ring = DozizedoScene::shown()->getBtnsView();
            if (ring.isOpen() && ring.getBuildId() == id && openWindow().empty()) return;
            goHome();
        }
        FAIL("no ring around ", id);
    }
    // By a button of its ring.
    void openWindowOf(int id, const char* button, const char* window) {
        for (int i = 0; i < 5; ++i) {
            openRing(id);
            // The wait may succeed while the window of a first victory has come up on top. That
            // counts as a miss: goHome() claims its reward and the ring is opened anew.
            if (attempt(fmt::format("tap {}; until {} 1.5; wait .5", button, window)) && openWindow() != "FirstKillView") return;
            goHome();
        }
        FAIL(std::string(button), " of ", id, " doesn't open ", std::string(window));
    }
    void upgrade(int id) {
        const int before = building(id).level;
        // Either sign is enough, since a short job may be over before it is looked at, and then
        // only the level tells. The building has to be idle on entry: if it is already at work,
        // this is true at once and nothing is tapped.
        const auto isRising = [&] { return building(id).state != buildingState::idle || building(id).level > before; };
        for (int tries = 0; tries < 4 && !isRising(); ++tries) {
            openWindowOf(id, "m_btn1", "m_upBtn");
            // Grey for a moment when the builder has only just finished.
            for (int i = 0; i < 8 && find("m_upBtn") && !dynamic_cast<Control*>(find("m_upBtn"))->isEnabled(); ++i) wait(0.5);
            attempt("tap m_upBtn; wait .6");
            if (openWindow() == "YesNoDialog") play("tap m_btnOk; wait 1");  // the beginner's shield ends
            if (!isRising()) goHome();
        }
        note(fmt::format("upgrades {} to {}", id, before + 1));
        // The note is written first, so the diary already holds the attempt when this fails.
        REQUIRE(isRising());
        finishForFree();
    }
    void build(int type) {
        // The site is looked up before the taps, and a negative answer means there is no room.
        // Callers that can do without the building, such as raiseMine(), ask for a site themselves
        // first.
        const int site = DozizedoScene::shown()->findCanBuildTile(0, std::to_string(type));
        REQUIRE(site >= 0);
        const std::string name = CCCommonUtils::getNameById(std::to_string(type));
        const int before = buildings().getBuildNumByType(type);
        for (int tries = 0; tries < 5 && !attempt(fmt::format("tap site{}; until BuildListView 2; wait 1", site)); ++tries) goHome();
        REQUIRE(find("BuildListView"));
        for (int drags = 0; text("m_nameLabel") != name; ++drags) {
            INFO("the list of buildings has no ", name);
            REQUIRE(drags < 20);
            // The first six drags pull the list to the left, the next fourteen to the right, back
            // over the middle and on to the other end. After twenty the building is taken to be
            // missing.
            play(drags < 6 ? "drag 320,100 194,100 .5; wait .6" : "drag 320,100 446,100 .5; wait .6");  // it begins in the middle
        }
        play("tap m_upBtn; wait 1; tap m_upBtn; wait 1");
        note("builds " + name);
        goHome();
        finishForFree();
        // Counted by type, and only after the windows are closed and a short job has been
        // finished, so the new building must be there by now.
        REQUIRE(buildings().getBuildNumByType(type) == before + 1);
    }
    void finishForFree() {
        // A builder is passed over if he doesn't exist, is idle, or has more time left than can be
        // skipped for free. With 300 free seconds, a job with 280 left is ended by a tap on its
        // cell, and one with 320 is left to run.
        for (int qid : {kFirstBuilder, kSecondBuilder}) {
            if (!queues().getQueueInfoById(qid) || !queue(qid).isBusy(data().getWorldTime()) || secondsLeft(qid) > data().freeSpeedUpTime)
                continue;
            goHome();
            UIComponent* hud = UIComponent::getInstance();
            tapOn(qid == kFirstBuilder ? hud->getBuildQueueCell1() : hud->getBuildQueueCell2());
            wait(1);
        }
        goHome();
    }
    // What has to rise for that level, and can now; 0: nothing.
    int next(int type) {
        // Gives one of three things: 0, a type that has yet to be built, or the key of a standing
        // building that can rise. Callers tell the last two apart by size: a key is its type times
        // 1000 and more, so it lies above a million, and a type lies below.
        const int id = buildings().getMaxLvBuildByType(type);
        if (!id) return type;
        const FunBuildInfo& record = building(id);
        // A building that is rising, or whose own queue is at work, can't be upgraded now, and
        // neither can what waits for it.
        if (record.state != buildingState::idle || runningJob(type) != QUEUE_NONE) return 0;
        bool isReady = true;
        for (auto [needed, least] : server::pairs(record.building))
            if (levelOf(needed) < least) {
                isReady = false;
                // Goes down through the requirements until something can be started. If the first
                // one that is too low is busy, its answer is 0 and the next is tried: so while one
                // requirement rises, a second builder can take up another.
                if (const int found = next(needed)) return found;
            }
        // A requirement is too low but nothing can be done for it at present, so the answer is 0
        // and not this building.
        return isReady ? id : 0;
    }
    bool raise(int type, const FunBuildInfo* kept = nullptr) {
        const int wanted = next(type);
        if (!wanted) return false;
        // Below a million it is a type, so the building doesn't stand yet. The price, and what is
        // to be kept, are looked at only for upgrades.
        if (wanted < 1'000'000) {
            build(wanted);
            return true;
        }
        if (!canPay(building(wanted), kept)) return false;
        upgrade(wanted);
        return true;
    }
    // The lowest one that the headquarters allow.
    bool raiseMine(const FunBuildInfo& kept) {
        // A new mine goes before any upgrade. Among the standing ones it takes the lowest that is
        // idle, below the headquarters' level and affordable with the kept costs left over; of
        // equals, the first in the map.
        const FunBuildInfo* lowest = nullptr;
        for (auto& [id, mine] : cityState().buildingMap)
            if (producer(mine.type) && producer(mine.type)->resource >= 0 && mine.level > 0 && mine.state == buildingState::idle &&
                mine.level < levelOf(kHeadquarters) && (!lowest || mine.level < lowest->level) && canPay(mine, &kept))
                lowest = &mine;
        // The numbers are how many of each kind he puts up. A kind is also passed over while it is
        // locked or has no free site.
        for (auto [type, most] : {std::pair(kOilWell, 7), {buildingTypes::kFarm, 6}, {kSteelMill, 5}})  // the land is small at first
            if (buildings().getBuildNumByType(type) < most &&
                FunBuildInfo(LocalController::shared()->getObjectByKey(std::to_string(type))).isUnLock() &&
                DozizedoScene::shown()->findCanBuildTile(0, std::to_string(type)) >= 0) {
                build(type);
                return true;
            }
        if (lowest) upgrade(lowest->buildKey);
        return lowest;
    }
    // What is asked for first, then the headquarters, then mines.
    bool work() {
        // Starts at most one job and answers whether it did. visit() repeats it until it answers
        // false, so each true must have brought something forward.
        if (!isBuilderFree()) return false;
        for (auto& [type, level] : wishes())
            if (levelOf(type) < level && raise(type)) return true;
        if (raise(kHeadquarters)) return true;
        // The headquarters couldn't go on just now. If that was for want of resources, the price
        // of the building they wait for is kept back from the mines. If all of it is busy, the
        // goal is 0 and the mines may use everything.
        const int goal = next(kHeadquarters);
        return raiseMine(goal > 1'000'000 ? building(goal) : FunBuildInfo());
    }
    std::vector<std::pair<int, int>> wishes() {
        std::vector<std::pair<int, int>> types;
        // Open tasks that ask for a building's level become wishes, and they stand before the
        // fixed ones below. work() takes them in this order, so a chapter is never held up by the
        // hospital or embassy.
        for (const auto& task : quests().chapterTasks)
            if (const Dictionary& record = *server::configRecord(task->id);
                task->state == QuestInfo::kOpen && record.getString("goal") == "level")
                types.emplace_back(record.getInt("of"), record.getInt("para2"));
        if (levelOf(kHeadquarters) >= 5) types.insert(types.end(), {{kHospital, 2}, {kEmbassy, 3}});
        if (levelOf(kHeadquarters) >= 7) types.emplace_back(kLogisticsService, 4);  // for larger marches
        return types;
    }
    // A bubble may lie over another building: what is left is tapped again.
    void collect() {
        bool isAnyLeft = true;
        for (int rounds = 0; isAnyLeft && rounds < 4; ++rounds) {
            isAnyLeft = false;
            // A copy, because the game runs on during the taps and may change the city's map under
            // the loop. The output is still asked for live by id.
            for (auto& [id, mine] : std::map(cityState().buildingMap)) {
                // Less than a twentieth of the store isn't worth a tap: with room for 2000, he
                // comes from 100 on.
                if (!producer(mine.type) || mine.level == 0 || buildings().getOutPut(id) < buildings().getMaxOutPut(id) / 20) continue;
                if (!attempt(fmt::format("tap {}; wait .6", id))) goHome();  // something has come in between
                // Set for each mine that had to be tapped, even if the tap worked. Only a round
                // that finds nothing to tap ends the loop early, so the last of the four rounds
                // has to be such a one for the CHECK below.
                isAnyLeft = true;
            }
        }
        note("collected");
        goHome();
        CHECK(!isAnyLeft);
    }
    // --- what the chapters ask for

    void claimTasks() {
        if (!quests().inChapter) return claimQuests();
        if (!quests().hasNextChapter) return;
        const auto waits = [] {
            return std::ranges::any_of(quests().chapterTasks, [](auto& task) { return task->state == QuestInfo::kComplete; });
        };
        // Without a finished task or a finished chapter the window isn't opened at all.
        if (!waits() && !quests().canClaimChapter()) return;
        play("tap m_bigKuang; until TaskChapterView_New 3; wait .6");
        for (int i = 0; i < 8 && waits(); ++i) play("tap m_receiveBtn; wait 1.6");
        // Remembered before the reward is taken, because afterwards the id is that of the next
        // chapter, and the CHECK at the end needs both.
        const std::string chapter = quests().chapterId;
        if (!quests().canClaimChapter()) return goHome();
        note("chapter " + chapter + " is done");
        play("tap m_getBtn; until FreeBuildChapterRewardView 4; wait 1; tap 320,200; wait 3");
        if (find("FreeBuildChapterTaskPicture")) play("wait 1; tap 320,200; wait .2; tap 320,200; wait 2");
        for (int i = 0; i < 8 && find("TaskAnimation"); ++i) play("tap m_btnOK; wait .8");  // the last one is followed by a call
        goHome();
        // The inner brackets are needed: the test macro can't take apart an expression with || in
        // it.
        CHECK((quests().chapterId != chapter || !quests().inChapter));
    }
    void claimQuests() {
        for (int i = 0; i < 6 && quests().recommended() && quests().recommended()->state == QuestInfo::kComplete; ++i) {
            // Read before the claim, since another quest may be recommended afterwards.
            const std::string name = quests().recommended()->getName();
            play("tap m_questReceiveBg; wait 2");
            goHome();
            note("  claimed " + name);
        }
    }
    void go(const QuestInfo& task) {
        goHome();
        play("tap m_bigKuang; until TaskChapterView_New 3; wait .6");
        tapGoButton(*this, task);
        if (openWindow() == "WarCityZoneTipView") answerWindow();  // an ally says what the land is good for
    }
    void followTasks() {
        // A copy of the list, because doing a task may change the chapter's own one.
        for (const auto& task : std::vector(quests().chapterTasks)) {
            if (task->state != QuestInfo::kOpen) continue;
            const Dictionary& record = *server::configRecord(task->id);
            const std::string goal = record.getString("goal");
            const int of = record.getInt("of");
            if (goal == "renamed") {
                go(*task);
                play("until ChangeNickNameView 2; wait .5; tap m_nameEdit; type Trailblazer\\n; wait 1; tap m_okBtn; wait 1");
            } else if (goal == "trained") {
                // The soldier's number tells the camp: below 107100 the barracks, below 107200 the
                // vehicle factory, from there on the gunnery range. 107105 is trained in the
                // factory.
                train(buildings().getMaxLvBuildByType(of < 107100 ? kInfantryBarracks : of < 107200 ? kVehicleFactory : kGunneryRange));
            } else if (goal == "hordes" && isArmyHome()) {
                go(*task);
                play("until m_btn 12; wait 1; tap m_btn");
                march("hunts");
            } else if (goal == "gathered" && isArmyHome()) {
                go(*task);
                play("until occupy 12; wait 1; tap occupy");
                march("gathers");
            } else if (goal == "alliance") {
                go(*task);
                joinAlliance();
            } else if (goal == "science") {
                research({of});
            } else if (goal == "speedups" && queue().isBusy(data().getWorldTime()) && secondsLeft() > 900) {
                // The queue's key is the building where the job runs. Only a job with more than
                // 900 seconds left is worth an item.
                openWindowOf(toInt(queue().key), "m_btn5", "AcceleratePropsView");
                play("tap m_useBtn; wait 1");
            } else {
                // Goals without a branch here, and those that need an army which is away, wait
                // without a note. Building levels are left to work(), through wishes().
                continue;
            }
            note("  for the task " + task->getName() + (task->state == QuestInfo::kOpen ? "" : ": done"));
            goHome();
        }
    }

    // --- soldiers

    bool isArmyHome() {
        // Any march of his own counts, a scout as well as troops, so only one of them is out at a
        // time.
        return std::ranges::none_of(world().marches, [](auto& each) { return each.second.ownerUid == data().playerInfo->uid; });
    }
    void march(const char* what) {
        play("until m_marchBtn 4; wait 1; tap m_marchBtn; wait 2");
        note(what);
        CHECK(!isArmyHome());
    }
    void collectSoldiers() {
        for (int type : {kInfantryBarracks, kVehicleFactory, kGunneryRange})
            if (const QueueInfo* job = queues().getQueueInfoById(runningJob(type)); job && job->isCollectable(data().getWorldTime()))
                play(fmt::format("tap {}; wait 1.2", buildings().getMaxLvBuildByType(type)));
        goHome();
    }
    void train(int camp) {
        if (!camp || building(camp).level < 1 || building(camp).state != buildingState::idle) return;
        // Dropping the last three digits of a key leaves its type, as 400000000 gives 400000. The
        // kind is the number of the queue in which this camp trains.
        const int type = camp / 1000, kind = type == kInfantryBarracks ? 1 : type == kVehicleFactory ? 8 : 9;
        const int qid = queues().getMinTimeQidByType(kind);
        if (const QueueInfo* work = queues().getQueueInfoById(qid); work && work->isBusy(data().getWorldTime())) return;
        openWindowOf(camp, "m_btn3", "ProductionSoldiersView");
        play("tap m_trainBtn; wait 1");
        note(fmt::format("trains in {}", camp));
        goHome();
    }

    // The nearest one that isn't an ally; a player looks around until he sees one.
    void scoutNeighbour() {
        play("tap m_homeBG; until WorldMapView 8; wait 3");
        const WorldCityInfo* found = nullptr;
        const auto distance = [](const WorldCityInfo& tile) { return tile.point.distance(world().getSelfPoint()); };
        constexpr const char* drags[] = {
            "100,600 540,600", "540,600 100,600", "540,600 100,600", "320,350 320,900", "320,350 320,900", "100,600 540,600"};
        for (const char* drag : drags) {
            // Searches before it drags, so he doesn't move the map when a city is already known.
            // The pointer into the tiles is set only in the round that ends the search, so no drag
            // happens while it is held.
            for (auto& [index, tile] : world().tiles)
                if (tile.type == kCityTile && !tile.ownerName.empty() && tile.ownerName != data().playerInfo->name &&
                    tile.allianceTag != data().playerInfo->allianceInfo->abbr && (!found || distance(tile) < distance(*found)))
                    found = &tile;
            if (found) break;
            play(fmt::format("drag {} .4; wait 2", drag));
        }
        REQUIRE_MESSAGE(found, "no city near");
        // Copied, because the tiles may change as soon as the next taps let the game run on.
        const Vec2 at = found->point;
        note(fmt::format("scouts {} at {},{}", found->ownerName, at.x, at.y));
        play(fmt::format("tap tile:{:.0f},{:.0f}; until scout 3; wait .6; tap scout; wait 1", at.x, at.y));
        if (find("YesNoDialog")) play("tap m_btnOk; wait 1");
        play("until ScoutInfo 3; wait 1; tap m_btnScout; wait 1");
        CHECK(!isArmyHome());
        goHome();
    }

    // Looks around on the map until he sees a free field.
    bool openField() {
        const auto isInSight = [this](const WorldCityInfo& tile) {
            const Node* place = find(fmt::format("tile:{:.0f},{:.0f}", tile.point.x, tile.point.y));
            // Only a field whose middle lies between 60 and 580 across and 260 and 860 in height
            // is tapped, well inside the screen.
            return place && Rect(60, 260, 520, 600).containsPoint(middleOf(place));
        };
        // The empty first entry searches where the map stands already.
        for (const char* drag : {"", "320,400 320,800", "100,600 540,600", "320,800 320,400", "320,800 320,400", "540,600 100,600"}) {
            if (*drag) play(fmt::format("drag {} .4; wait 2", drag));
            // A copy, ordered by index: the taps let the game run on, which may change the tiles
            // under the loop. On success the field's menu is left open, with its occupy button
            // ready for the caller.
            for (const auto& [index, tile] : std::map(world().tiles.begin(), world().tiles.end()))
                if (tile.type == kResourceTile && tile.ownerName.empty() && isInSight(tile) &&
                    attempt(fmt::format("tap tile:{:.0f},{:.0f}; until occupy 1.5", tile.point.x, tile.point.y)))
                    return true;
        }
        return false;
    }
    void gather() {
        play("tap m_homeBG; until WorldMapView 8; wait 3");
        if (openField()) {
            play("wait .6; tap occupy");
            march("gathers for the race");
        } else note("found no field");
        goHome();
    }

    // --- research

    void research(std::initializer_list<int> sciences) {
        const int institute = buildings().getMaxLvBuildByType(kInstitute);
        // The institute researches one thing at a time and not while it rises.
        if (!institute || building(institute).state != buildingState::idle || runningJob(kInstitute) != QUEUE_NONE) return;
        for (int id : sciences) {
            const ScienceItemInfo* science = scienceInfo().find(id);
            if (!science || science->isComplete() || !science->CanResearch()) continue;
            const int before = science->level;
            openWindowOf(institute, "m_btn3", "ScienceListViewEx");
            // The reward of a first victory may come between: then the next visit researches.
            attempt(fmt::format(
                "tap field {}; until ScienceView 3; wait .3; tap science {}; until SciencePopupView 2; wait .3; tap m_upBtn; wait 1.2",
                science->tab,
                id));
            // A short job may be finished already, and then only the higher level shows that it
            // was started.
            const bool isOn = science->isRunning() || science->level > before;
            note(fmt::format("researches {} {}: {}", id, before + 1, isOn));
            goHome();
            // One is enough. If it didn't start, the loop goes on to the next science in the list.
            if (isOn) return void(done.insert("research"));
        }
    }

    // --- others

    void joinAlliance() {
        play("tap m_allianceKuang; until QJAlertAddAllianceView 4; wait 1; tap m_btnJoin; until YesNoDialog 4; wait 1; tap m_btnOk; "
             "until AllianceInfoView 4; wait 1");
        note("joined an alliance");
        CHECK(data().playerInfo->isInAlliance());
    }

    // Allies shorten a job; the bubble over the building asks them.
    void askForHelp() {
        if (!data().playerInfo->isInAlliance() || !queue().isBusy(data().getWorldTime()) || secondsLeft() < 1200) return;
        const int before = secondsLeft(), id = toInt(queue().key);
        play(fmt::format("tap {}; wait 1", id));
        // The tap asked for nothing, so "help" stays out of what is done and a later visit tries
        // again.
        if (sent("al.callhelp").empty()) return goHome();
        jump(120);
        // Takes off the time that passed by itself, the jump of 120 seconds and the second after
        // the tap. From 3000 to 2500 left, the allies gave 379. The CHECK allows one second more
        // for the clock and asks for at least a minute.
        note(fmt::format("help: {} s less", before - 121 - secondsLeft()));
        CHECK(before - 122 - secondsLeft() >= 60);
        done.insert("help");
        goHome();
    }
    void takeFromMail(const std::string& row) {
        // The row is set into the script as it is, so it may bring further steps along: readMail()
        // opens a folder with it and then taps the letter.
        play("tap m_mailBG; wait 1; tap " + row + "; wait 1; tap m_rewardBtn; wait 1");
        note("read a mail: " + row);
        goHome();
    }
    void readMail() {
        const int before = held(itemIds::kSpeedUp5m);
        takeFromMail("Notices; wait 1; tap Welcome, Commander");
        CHECK(held(itemIds::kSpeedUp5m) > before);
    }
    void teachHero() {
        // Pairs compare the level first and the experience second. A hero who goes from level 3
        // with 90 to level 4 with 10 has learned, though the second number fell.
        const auto learned = [] { return std::pair(ownHero(kLordHero)->heroLevel, ownHero(kLordHero)->heroCurrentExp); };
        const auto exp = learned();
        const int before = held(itemIds::kFieldNotes);
        play(fmt::format(
            "tap m_quest; until HeroListPopupView 3; wait .6; tap hero{}; until NewHeroPopupView 2; wait .6; tap item{}; wait 1",
            kLordHero,
            itemIds::kFieldNotes));
        note("taught a hero");
        CHECK(held(itemIds::kFieldNotes) == before - 1);
        CHECK(learned() > exp);
        goHome();
    }
    void fight() {  // at the last line, with his own hands
        play("wait 1.2");
        while (find("TDPlotView")) play("tap m_txtNode; wait 1.2");
        play("tap place1; wait .4; tap card240030; wait .4; tap place2; wait .4; tap card240030; wait .4; tap playSeedBtn; wait 22; "
             "tap place3; wait .4; tap card240030; until TDStageResultView 90; wait 1; tap m_go; wait 6");
        note(fmt::format("fought, {} stars", heroState().stars));
    }
    void freeDistrict() {
        const int zone = buildings().currentZoneOrder;
        play(fmt::format("tap {}; wait 3", zone));
        // The tap alone may already have moved the order on, and then there is nothing to fight
        // for.
        if (buildings().currentZoneOrder > zone) return goHome();  // that was its block's box
        if (find("WarCityZoneTipView")) play("tap m_contentText; wait 1");
        play("tap m_attack; until TDDozizedoScene 6");
        fight();
        goHome();
        CHECK((buildings().currentZoneOrder > zone || buildings().blockComplete));
    }
    void winStage() {
        play(
            "tap 9990017; until TDStageSelectScene 5; wait 1.5; tap stage101; until TDStageDetailView 2; wait .5; tap m_go; until TDDozizedoScene 6");
        fight();
        goHome();
        CHECK(stages().victoryIn(101));
    }
    void recruitHero() {
        play("tap m_quest; until HeroListPopupView 3; wait .6; tap hero240049; until TDUnlockNewCardView 3; wait 1");
        CHECK(ownHero("240049"));
        goHome();
    }
    // What he does for his city counts, and each target that he reaches sends a crate.
    static std::string nameOfRace() { return lang("event_57000"); }
    static bool hasWonCrate() {
        // The crate comes as a mail under the event's name. One whose reward has been taken no
        // longer counts.
        return std::ranges::any_of(mailState().mailMap,
                                   [](auto& mail) { return mail.second->title == nameOfRace() && mail.second->holdsReward(); });
    }
    void takePartInRace() {
        tapEventIcon(*this, "TheActivity");
        play(fmt::format("until ActivityListView 3; wait 1; tap event:{}; until ActivityBeginView 3; wait 1", kRace));
        note("has points in the race: " + text("m_sorceNum"));
        CHECK(text("m_trTxt1") == lang("115216"));
        goHome();
        // The gold is read before the mail is opened, so the rise can only be seen across the
        // claim.
        const int before = gold();
        takeFromMail(nameOfRace());
        CHECK(gold() > before);
    }

    // The condition comes first, so nothing is entered until it holds. The mail at level 3 gives
    // false and stays open, at level 4 it gives true once, and from then on false.
    bool once(const std::string& what, bool condition = true) { return condition && done.insert(what).second; }
    void tryThings() {
        const int level = levelOf(kHeadquarters);
        if (once("hero", held(itemIds::kFieldNotes) > 0)) teachHero();
        if (once("mail", level >= 4)) readMail();
        if (once("event", hasWonCrate())) takePartInRace();
        // Until a crate has come he gathers for the race, one march at a time, once the chapters
        // are behind him.
        if (!done.contains("event") && level >= 6 && !quests().inChapter && isArmyHome()) gather();
        const int zone = buildings().currentZoneOrder;
        // The first district is fought for from level 5, the second from level 6. The stage and
        // the later steps wait until both are free.
        if (level >= 5 && (zone == 10001 || (zone == 10002 && level >= 6))) freeDistrict();
        if (level >= 7 && zone > 10002 && !stages().victoryIn(101)) winStage();
        if (once("scout", level >= 7 && isArmyHome())) scoutNeighbour();
        if (once("recruit", level >= 7 && heroState().stars >= 3)) recruitHero();
        // Not through once(), because asking may fail: askForHelp() enters it only after the
        // allies have helped.
        if (!done.contains("help")) askForHelp();
    }

    double visit() {  // answers how long he can be away
        goHome();
        finishForFree();
        if (age() > collected + 1800) {
            collect();
            collected = age();
        }
        collectSoldiers();
        claimTasks();
        followTasks();
        // Runs after the tasks, so finished ones are claimed and their rewards can be spent, and
        // goes on until no builder is free or nothing can be paid.
        while (work()) {
        }
        tryThings();
        // Neither rises while it works: first comes what the headquarters wait for.
        if (levelOf(kInfantryBarracks) >= levelOf(kHeadquarters) - 1) train(buildings().getMaxLvBuildByType(kInfantryBarracks));
        // At headquarters 6 an institute of level 5 researches, while one of level 4 stays idle so
        // that it can be raised.
        if (levelOf(kInstitute) >= levelOf(kHeadquarters) - 1) research({700200, 700100, 710100, 710200, 730100});
        return nextEnd();
    }

    double nextEnd() {
        double soonest = 3600;
        for (int qid : {kFirstBuilder, kSecondBuilder})
            if (queues().getQueueInfoById(qid) && queue(qid).isBusy(data().getWorldTime()))
                soonest = std::min<double>(soonest, std::max(5, secondsLeft(qid) - data().freeSpeedUpTime));
        return soonest;
    }
    void sleep() {
        note("sleeps");
        checkSameLord(*this);
        jump(8 * kHour);
        logIn();
    }
    void logIn() {
        play("login; wait 1");
        checkSameLord(*this);
        note("logged in");
    }
};
}

TEST_CASE("headquarters 10 within two days, from nothing") {
    Life life;
    life.followTutorial();
    life.logIn();
    // The limit lies well beyond the planned 48 hours, so a player who is too slow still gets his
    // table of hours and fails in the checks below.
    while (levelOf(kHeadquarters) < 10 && life.age() < 60 * kHour) {
        const double pause = life.visit();
        // He is awake for 16 hours of each 24. At an age of 40.5 hours the rest is 16.5, so he
        // sleeps until 48.5 and the visit's own pause is dropped.
        if (std::fmod(life.age(), 24 * kHour) > 16 * kHour) life.sleep();
        else life.jump(pause);
    }
    // Logging in writes a note, and that enters the level reached last, which may have come after
    // the final note of the visit.
    life.logIn();

    // Of each level, from the first picture on. See data/config/design.md.
    for (auto& [level, hours] : life.reached) MESSAGE("headquarters ", level, " after ", fmt::format("{:.2f}", hours), " hours");
    // The earliest and latest hour for each level. Too early fails as well as too late: level 5
    // has to come between 6 and about 20 minutes.
    constexpr struct {
        int level;
        double from, to;
    } plan[] = {{2, 0, 0.1}, {5, 0.1, 0.33}, {10, 24, 48}};
    for (auto& [level, from, to] : plan) {
        CAPTURE(level);
        CHECK(life.reached[level] >= from);
        CHECK(life.reached[level] <= to);
    }
    for (const char* thing : {"hero", "mail", "event", "recruit", "help", "research"}) CHECK_MESSAGE(life.done.contains(thing), thing);
    CHECK(stages().victoryIn(101));
    CHECK(!quests().inChapter);
    CHECK(data().playerInfo->isInAlliance());
}

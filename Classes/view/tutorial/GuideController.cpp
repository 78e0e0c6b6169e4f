#include "GuideController.h"
#include "Ext/CCCommonUtils.h"
#include "Ext/GUI/PopupViewController.h"
#include "Ext/GUI/ScreenCover.h"
#include "Ext/GUI/YesNoDialog.h"
#include "Ext/GUI/game/ConfirmDialogView.h"
#include "Ext/notices.h"
#include "Ext/shorthands.h"
#include "GuideView.h"
#include "commands/Request.h"
#include "commands/hud/HudCommands.h"
#include "controller/city/FunBuildController.h"
#include "controller/core/SceneController.h"
#include "controller/holidays/AprilFoolActController.h"
#include "controller/net/NetController.h"
#include "controller/net/netHooks.h"
#include "controller/platform/loadingRecords.h"
#include "controller/quests/QuestController.h"
#include "controller/research/ScienceController.h"
#include "controller/social/FBUtilies.h"
#include "engine/base/convert.h"
#include "engine/base/log.h"
#include "engine/scene/actions.h"
#include "records/data.h"
#include "records/queue/QueueState.h"
#include "records/stages/StageConfig.h"
#include "records/stages/StageState.h"
#include "records/tutorial/notices.h"
#include "scene/SceneTransition.h"
#include "scene/cropscene/CityGuide.h"
#include "scene/cropscene/FunBuild.h"
#include "tutorialParts.h"
#include "view/hud/UIComponent.h"
#include "view/quests/quests.h"

constexpr const char* kFirstScene = "50000100";
constexpr float kTick = 0.1f;

static std::string ownKey(const char* name) { return player().uid + name; }
static std::string ofStep(const std::string& step, const char* attribute) {
    return step.empty() ? std::string() : CCCommonUtils::getPropById(step, attribute);
}
static bool isOn(const std::string& step) { return ofStep(step, "working") == "1"; }

static CCSafeObject<GuideController>& kept() {
    static CCSafeObject<GuideController> controller;
    return controller;
}

GuideController& GuideController::share() {
    if (!kept()) kept() = createNode<GuideController>();
    // The levels are made anew with the window.
    Node* level = sceneSwitch().getCurrentLayerByLevel(6);
    if (level && kept()->getParent() != level) {
        kept()->removeFromParentAndCleanup(false);
        level->addChild(kept(), 999);
    }
    return *kept();
}

bool GuideController::init() {
    addChild(m_actions = Node::create());
    return true;
}

void GuideController::onEnter() {
    Node::onEnter();
    m_observers.onAny(notice::guideHeard, [this](Ref* what) {
        auto* text = dynamic_cast<String*>(what);
        checkUserAction(text ? text->str() : "");
    });
    m_observers.on(notice::windowOpened, [this] { standBack(); });
    m_tick.every(kTick, [this] { everyTenth(); });
}

void GuideController::purgeData() {
    if (!kept()) return;
    kept()->m_step.clear();
    kept()->m_levelUp = nullptr;
    kept()->dropStep();
    kept()->letGo();
    popups().setPushPopEnabled(true);
    kept()->removeFromParent();
    kept() = nullptr;
}

// --- what there is to do

std::string GuideController::of(const char* attribute) const { return ofStep(m_step, attribute); }

bool GuideController::mayGuide() {
    const auto& switches = data().serverSwitchMap;
    const auto told = switches.find("guide_switch");
    return !settings().getBoolForKey(ownKey("skipGuide")) && (told == switches.end() || told->second == "1");
}

bool GuideController::needGuide() {
    return mayGuide() && stageState().towerDefenseInfo.isNewState && !settings().getBoolForKey(ownKey("finishedGuide")) &&
           buildings().currentZoneOrder <= kFirstZonesEnd;
}

static void save(const std::string& step) {
    settings().setStringForKey(ownKey("guideStep"), step);
    settings().flush();
}

std::string GuideController::resumeStep() const {
    const std::string saved = settings().getStringForKey(ownKey("guideStep"));
    if (!saved.empty() && !isOn(saved)) logWarn("the tutorial's step {} no longer exists: it begins anew", saved);
    if (!isOn(saved)) return kFirstScene;
    constexpr int kBuilderQueue = 1101, kTamedZombies = 794100;
    if (ofStep(saved, "checkScienceLv") == "1" && sciences().getScienceLevel(kTamedZombies) > 0) return "6570000";
    const auto queue = queueState().queueMap.find(kBuilderQueue);
    const bool raisesHeadquarters = queue != queueState().queueMap.end() && queue->second.itemId == buildingTypes::kHeadquarters;
    if (ofStep(saved, "mainCityGuideFinished") == "1" && buildings().getMainCityLv() == 1 && raisesHeadquarters) return "15010100";
    constexpr const char *kAsksForFarm = "60301000", *kFarmStands = "60301050";
    constexpr int kFarmSite = 34;
    if (saved == kAsksForFarm && buildings().getBuildIdByPos(kFarmSite)) return kFarmStands;
    return saved;
}

// Whoever left during the barracks' lesson, behind which it comes, hasn't seen the first truck.
constexpr const char *kTruck = "6120300", *kTruckIsOurs = "6120399", *kHasTruck = "hasFirstTruck";
static bool isTruckDue() {
    constexpr int kLatest = 3;
    return !settings().getBoolForKey(ownKey(kHasTruck)) && buildings().getMainCityLv() <= kLatest &&
           buildings().getBuildLevelById(buildingTypes::kInfantryBarracks) > 0;
}

bool GuideController::start() {
    if (std::exchange(m_opening.isReady, true)) return false;
    // Of a lesson that was cut off.
    settings().setStringForKey("GuideLockClick", "");
    if (mayGuide()) Request::make("stat.t")->silently()->sendAndRelease();
    if (!needGuide()) {
        // The server may not have heard that the opening is over: the first chapter waits for that.
        if (settings().getBoolForKey(ownKey("finishedGuide")) && stageState().towerDefenseInfo.isNewState) endOpening();
        save("");
        orderNewLessons();
        const bool isBehindLesson = std::ranges::count(m_lessons.waiting, "4073300");
        if (isTruckDue() && !isBehindLesson) willGuide(kTruck);
        return false;
    }
    orderNewLessons();
    constexpr const char* kChapterPicture = "600000000";
    const std::string step = resumeStep();
    if (step == kChapterPicture && (quests().chapterId.empty() || quests().chapterId == "1")) {
        openChapterPicture();
        return true;
    }
    setGuide(step);
    return true;
}

// --- changing the step

void GuideController::setGuide(const std::string& step) {
    if (m_change.isBusy) {
        m_change.next = step;
        return;
    }
    change(step);
    while (m_change.next) change(*std::exchange(m_change.next, std::nullopt));
}

void GuideController::change(const std::string& step) {
    if (step == m_step && !step.empty()) return;
    if (!step.empty() && !canRun(step)) return;
    if (step == "15110100") postNotification(notice::viewChanged);
    dropStep();
    const bool wasLed = !m_step.empty();
    m_step = step;
    m_windowBefore = popups().getCurrentViewId();
    if (step == "6080100") FBUtilies::appEventGuideComplete(1);
    if (step == kTruckIsOurs) settings().setBoolForKey(ownKey(kHasTruck), true);
    if (step == "9990052") aprilFool().showJokeReward();
    if (ofStep(step, "mark") == "1") {
        m_opening.isRunning = true;
        save(step);
    }
    tellMapOfLesson();
    if (!step.empty()) {
        popups().setPushPopEnabled(false);  // windows that open by themselves wait
        m_change.isBusy = true;
        run();
        m_change.isBusy = false;
        return;
    }
    if (!needGuide()) save("");
    m_opening.isRunning = false;
    if (wasLed) letGo();
    postNotification(notice::guideEnded);
}

void GuideController::dropStep() {
    m_actions->stopAllActions();
    m_seek.stop();
    m_limitLeft = 0;
    m_opening.silentTicks = 0;
    if (m_view) m_view->removeFromParent();
    m_view = nullptr;
    m_target = nullptr;
    // A step that needs it still locks it again.
    if (DozizedoScene* city = DozizedoScene::shown()) city->setUnMoveScence(false);
}

void GuideController::letGo() {
    if (UIComponent* hud = UIComponent::getInstance()) hud->setVisible(true);
    if (auto window = std::exchange(m_levelUp, nullptr)) popups().addPopupView(window, false, true, true);
}

void GuideController::next() {
    if (DozizedoScene* city = DozizedoScene::shown()) city->setClickId(-1);
    CCCommonUtils::recordStep(std::to_string(toInt(m_step) + 2));
    const std::string next = of("next");
    setGuide(canRun(next) ? next : m_failed.contains(next) && needGuide() ? nextScene(next) : "");
}

bool GuideController::canRun(const std::string& step) const { return isOn(step) && !m_failed.contains(step); }

void GuideController::willGuide(const std::string& step) {
    if (!mayGuide() || !isOn(step)) return;
    if (!std::ranges::count(m_lessons.waiting, step)) m_lessons.waiting.push_back(step);
    // What completes a quest may also open a window.
    m_lessons.clearTicks = 0;
}

// The opening's own scenes lead on from each other; what else begins a lesson never breaks into another.
void GuideController::wantGuide(const std::string& step) {
    const bool isOfBattle = of("cartoon").starts_with("play_battle");  // its pause
    if (!m_step.empty() && !m_change.isBusy && !isOfBattle && !needGuide()) willGuide(step);
    else if (mayGuide()) setGuide(step);
}

void GuideController::holdLevelUp(PopupBaseView* window) { m_levelUp = window; }

// What the player did, or a scene that has ended.
void GuideController::checkUserAction(const std::string& what) {
    constexpr int kWayThere = 100;  // to the goal that he has chosen: it comes before the next lesson
    if (what.starts_with("FreeTaskChapterView_")) m_lessons.clearTicks = -kWayThere;
    if (m_step.empty()) return;
    m_heldTicks = m_opening.silentTicks = 0;
    if (auto* building = dynamic_cast<FunBuild*>(m_target.get())) building->stopShadow();
    if (what.empty()) return;
    for (const std::string& awaited : {area(), of("cartoon"), of("explanation")})
        if (what == awaited) return next();
    constexpr const char *kLastTraining = "4073900", *trainings[] = {"4073700", "4073800", kLastTraining};
    if ((what == "BU_423000_cd" || what == "BU_425000_cd") && std::ranges::count(trainings, m_step)) {
        m_step = kLastTraining;
        next();
    }
}

// --- what keeps the player from being locked in

void GuideController::cannotBeDone() {
    const std::string step = m_step;
    m_failed.insert(step);
    logWarn("the tutorial's step {} can't be done", step);
    if (DozizedoScene* city = DozizedoScene::shown(); city && city->part<CityGuide>().getFirstBattle())
        city->part<CityGuide>().removeFirstBattle();
    setGuide(m_opening.isRunning && needGuide() ? nextScene(step) : "");
}

// The next step behind this one from which the opening can go on.
std::string GuideController::nextScene(const std::string& from) const {
    std::string step = from;
    for (int i = 0; i < 100 && !step.empty(); ++i) {
        step = ofStep(step, "next");
        if (ofStep(step, "mark") == "1" && canRun(step)) return step;
    }
    return "";
}

static bool isShown(const Node* node) {  // on screen, up to the scene
    for (; node; node = node->getParent()) {
        if (!node->isVisible()) return false;
        if (dynamic_cast<const SceneContainer*>(node)) return true;
    }
    return false;
}

void GuideController::everyTenth() {
    beginWaitingLesson();
    leaveLostTarget();
    followTarget();
    standBack();
    const bool isConnected = net().isConnected();
    if (isConnected) watchLimit();
    releaseWindows();
    if (isConnected) watchOpening();
}

// What ended while the player was away has brought no lesson yet, and one that still waited at his last login is forgotten. The device
// keeps which he has had; whoever comes without such a list has had all up to now.
constexpr const char* kHadLessons = "hadLessons";

static void markLesson(const std::string& lesson) {
    const std::string had = settings().getStringForKey(ownKey(kHadLessons));
    if (!std::ranges::count(CCCommonUtils::splitString(had, ";"), lesson))
        settings().setStringForKey(ownKey(kHadLessons), had + lesson + ";");
}

void GuideController::orderNewLessons() {
    constexpr const char* kNone = "none";
    if (!mayGuide()) return;
    const std::string had = settings().getStringForKey(ownKey(kHadLessons), kNone);
    if (had == kNone) settings().setStringForKey(ownKey(kHadLessons), "");
    const std::vector<std::string> known = CCCommonUtils::splitString(had, ";");
    for (const std::string& lesson : lessonsSoFar()) {
        if (had == kNone) markLesson(lesson);
        else if (!std::ranges::count(known, lesson)) willGuide(lesson);
    }
}

void GuideController::beginWaitingLesson() {
    const bool isInGame = net().isConnected() && data().loggedIn;
    if (isInGame && !m_lessons.isInGame && m_opening.isReady) orderNewLessons();
    m_lessons.isInGame = isInGame;

    constexpr int kBetweenWindows = 5;  // one may lead to the next
    m_lessons.clearTicks = popups().getCurrentPopupView() || ScreenCover::shown() ? 0 : m_lessons.clearTicks + 1;
    if (m_lessons.waiting.empty() || m_lessons.clearTicks < kBetweenWindows) return;
    if (!popups().isPushPopEnabled()) return;  // news of what has happened comes before the next lesson
    // The way out of the city has closed its windows too.
    if (!isSilent() || SceneTransition::isRunning() || needGuide()) return;
    const auto ready = std::ranges::find_if(m_lessons.waiting, hasWhatItAwaits);
    if (ready == m_lessons.waiting.end()) return;
    const std::string lesson = *ready;
    m_lessons.waiting.erase(ready);
    markLesson(lesson);
    if (isPointless(lesson)) return;
    prepareLesson(lesson);
    setGuide(lesson);
}

// What the step points at has gone: the player has done it, or can't any more. A page that has opened by itself only hides it: the step
// waits until he is back.
void GuideController::leaveLostTarget() {
    constexpr const char* lasting[] = {"6031200", "6031300", "6031400", "6030300", "6030400", "6030500", "8190003"};
    if (!m_target || !m_view || std::ranges::count(lasting, m_step)) return;
    if (isShown(m_target)) {
        // A page that comes back counts as a new window.
        if (const PopupBaseView* top = popups().getCurrentPopupView(); top && isPartOf(m_target, top)) m_windowBefore = top->getViewID();
        return;
    }
    const bool wasTapped = m_view->wasHoleTapped();
    if (hasNewWindow() && m_view->hole().size.width > 0 && !wasTapped) return;
    m_target = wasTapped ? nullptr : findGuideTarget(area());  // a login's data have things drawn anew
    if (!m_target) next();
}

void GuideController::watchLimit() {
    if (m_limitLeft <= 0 || hasNewWindow()) return;
    m_limitLeft -= kTick;
    if (m_limitLeft <= 0) cannotBeDone();
}

// Those that open by themselves have waited for the end of the chain, or for another scene. They disturb no battle, also none that a window
// leads to.
void GuideController::releaseWindows() {
    constexpr int kPause = 2, kBehindWindow = 10;
    if (!m_step.empty() || popups().isPushPopEnabled()) return;
    const bool isBusy = SceneTransition::isRunning() || towerBattle() || sceneSwitch().currentSceneId == kReplayScene;
    m_heldTicks = !isBusy && m_lessons.clearTicks >= kBehindWindow ? m_heldTicks + 1 : 0;
    if (m_heldTicks < kPause) return;
    m_heldTicks = 0;
    popups().setPushPopEnabled(true);
    popups().showPushPop();
}

bool isPartOf(const Node* node, const Node* whole) {
    while (node && node != whole) node = node->getParent();
    return node;
}

// A lost connection asks above everything, what has opened over a target comes first, and so does a question at any time, as when a
// request is refused. The step goes on once it is answered.
void GuideController::standBack() {
    if (!m_view) return;
    PopupBaseView* top = popups().getCurrentPopupView();
    const bool isCutOff = !net().isConnected() || !data().loggedIn;
    const bool isUnderWindow = top && m_target && isPartOf(m_target, sceneSwitch().getCurrentLayerByLevel(0));
    const bool isCovered = m_view->hole().size.width > 0 && (hasNewWindow() || isUnderWindow);
    const bool isAsked = (dynamic_cast<YesNoDialog*>(top) || dynamic_cast<ConfirmDialogView*>(top)) && !isPartOf(m_target, top);
    m_view->setVisible(!isCovered && !isAsked && !ScreenCover::shown() && (!isCutOff || !netHooks().isAsking()));
}

bool GuideController::hasNewWindow() const { return popups().getCurrentViewId() > m_windowBefore || ScreenCover::shown(); }

bool GuideController::isSilent() const {
    const DozizedoScene* city = DozizedoScene::shown();
    if (!city || !m_step.empty() || popups().getCurrentPopupView() || ScreenCover::shown()) return false;
    const CityGuide& events = city->part<CityGuide>();
    return !events.isInStartFight && !events.isInCargoBattle;
}

// All of it is behind the player, or none of the rest can be done.
void GuideController::endOpening() {
    settings().setBoolForKey(ownKey("finishedGuide"), true);
    save("");
    settings().setStringForKey("hideQuestGuide", "");
    settings().setStringForKey("onFixWatchTower", "");
    tellServerOfEnd();
    if (UIComponent* hud = UIComponent::getInstance()) hud->setNewPlotFinish();  // the event icons come with it
}

void GuideController::tellServerOfEnd() {
    constexpr float kUntilAgain = 5;
    (new QHTDRemoveNewStateCommand)->orElse(this, [this] { m_report.once(kUntilAgain, [this] { tellServerOfEnd(); }); })->sendAndRelease();
}

// A scene of the opening that was cut off begins again; the second time, the next one does.
void GuideController::watchOpening() {
    constexpr int kPatience = 30;
    if (!m_opening.isReady || !needGuide() || !isSilent()) {
        m_opening.silentTicks = 0;
        return;
    }
    if (++m_opening.silentTicks < kPatience) return;
    m_opening.silentTicks = 0;
    std::string scene = settings().getStringForKey(ownKey("guideStep"));
    if (!isOn(scene)) scene = kFirstScene;
    if (scene == std::exchange(m_opening.restarted, scene) || m_failed.contains(scene)) {
        scene = nextScene(scene);
        m_opening.restarted.clear();
    }
    if (scene.empty()) return endOpening();
    logInfo("the tutorial goes on with {}", scene);
    setGuide(scene);
}

// What a step does when it begins: it speaks, points, plays a scene of the game, or waits.
#include "Ext/CCCommonUtils.h"
#include "Ext/GUI/PopupViewController.h"
#include "Ext/GUI/levels.h"
#include "Ext/shorthands.h"
#include "GuideController.h"
#include "GuideView.h"
#include "controller/battle/BattleManager.h"
#include "controller/city/FunBuildController.h"
#include "controller/city/buildingJobs.h"
#include "controller/core/SceneController.h"
#include "controller/mail/MailController.h"
#include "controller/marches/marchActions.h"
#include "controller/quests/QuestController.h"
#include "controller/stages/QHTDGameController.h"
#include "controller/world/WorldController.h"
#include "engine/base/convert.h"
#include "engine/scene/actions.h"
#include "engine/scene/scene.h"
#include "records/battle/notices.h"
#include "records/city/notices.h"
#include "records/data.h"
#include "records/mail/notices.h"
#include "records/queue/QueueInfo.h"
#include "records/stages/StageConfig.h"
#include "records/tutorial/notices.h"
#include "records/world/notices.h"
#include "scene/cropscene/CityAlarms.h"
#include "scene/cropscene/CityGuide.h"
#include "scene/cropscene/FunBuild.h"
#include "scene/cropscene/special/CitySpecials.h"
#include "scene/stages/CityDefence.h"
#include "scene/stages/LoneBattleScene.h"
#include "scene/stages/TDDozizedoScene.h"
#include "scene/world/MapGuide.h"
#include "scene/world/MapTaps.h"
#include "scene/world/WorldMapView.h"
#include "stepViews.h"
#include "tutorialParts.h"
#include "view/account/account.h"
#include "view/heroes/heroes.h"
#include "view/hud/UIComponent.h"
#include "view/kit/kit.h"
#include "view/marches/marches.h"
#include "view/quests/quests.h"

static void lockClicks() { settings().setStringForKey("GuideLockClick", "Lock"); }

// --- tools of the steps

void GuideController::after(float seconds, std::function<void()> then) { m_actions->runAction(callAfter(seconds, std::move(then))); }
// The wait is an action on m_actions, so it ends unheard when the actions of that node are
// stopped.
void GuideController::nextAfter(float seconds) {
    after(seconds, [this] { next(); });
}
// This makes the cover clear but leaves it in place; removeModelLayer is what takes it away.
void GuideController::clearCover() {
    if (m_view) m_view->setModelLayerOpacity(0);
}
// Gives the step a latest end, with 5 seconds to spare: limit(20) sets 25. A value of 0 or less
// means that none is running, which playCartoon relies on.
void GuideController::limit(float seconds) {
    constexpr float kSlack = 5;
    m_limitLeft = seconds + kSlack;
}

// Looks every tenth of a second, the first time after 0.1 and not at once. The same copy of isOver
// is asked each time, so a lambda may keep a count between looks, as StartQHTDBattle does. The
// limit is set here, so playCartoon must not reset it after a scene has begun.
void GuideController::nextWhen(std::function<bool()> isOver, float seconds) {
    constexpr float kLook = 0.1f;
    limit(seconds);
    m_actions->runAction(RepeatForever::create(callAfter(kLook, [this, isOver] {
        if (isOver()) next();
    })));
}

// --- scenes

namespace {
DozizedoScene* city() { return DozizedoScene::shown(); }
WorldMapView* map() { return WorldMapView::instance(); }

// Where something can be played; elsewhere it waits for that place.
bool anywhere() { return true; }
bool inCity() { return city(); }
bool onMap() { return map(); }
// An index of 0 counts as no camp. The scenes that use the map and the index without asking again
// depend on this test.
bool atScriptedCamp() { return map() && map()->guide().getFakeCampIndex(); }
bool inFirstBattle() { return city() && city()->part<CityGuide>().getFirstBattle(); }
bool inTowerBattle() { return towerBattle(); }

// One row of the table below. playCartoon finds it by name, asks isPossible until it holds, calls
// play, and then lets ends decide: atOnce goes on after 0.1 seconds, byName sets seconds as a
// limit, byItself goes on after exactly seconds. With byItself and 0 nothing is scheduled, so play
// or something it sets off has to bring the next step.
struct Played {
    enum class Ends { byName, atOnce, byItself };  // by its name, posted when it is over; the rest lead on by their own clock
    const char* name;
    Ends ends;
    float seconds;  // until then at the latest it is over; of those by themselves: exactly then, and 0 for ones that others end
    // Plain function pointers keep the table constexpr, so the lambdas in it cannot capture; what
    // they need comes through guide or the helpers above.
    void (*play)(GuideController& guide);
    bool (*isPossible)() = anywhere;
};
constexpr auto byName = Played::Ends::byName, atOnce = Played::Ends::atOnce, byItself = Played::Ends::byItself;

void focus(GuideView::Focus kind, float from) {
    if (guide().view()) guide().view()->setFilmFocus({window().width / 2, window().height * 0.75f}, from, 1, kind);
}
// Does nothing without a city. Rows that go on by their clock give it more time than the camera
// takes: moveto_badman moves for 0.5 seconds and goes on after 0.6.
void look(float x, float y, float seconds, float scale, bool force = false, int kind = kMoveCentre) {
    if (city()) city()->onMoveToPos(x, y, kind, seconds, scale, true, force);
}
// Here x and y are offsets from the guide point in data(), not places in the city as look takes
// them.
void lookFromGate(float x, float y, float seconds, float scale) {
    look(data().guidePointX + x, data().guidePointY + y, seconds, scale, true);
}
// Outside a chapter nothing is opened, and the first look that finds no window goes on. The test
// is for a window of whatever kind, so another one left open holds the step as well.
void showPicture(GuideController& guide) {  // it goes by itself
    constexpr float kLongest = 30;
    if (quests().inChapter) openChapterPicture();
    guide.nextWhen([] { return !popups().getCurrentPopupView(); }, kLongest);
}

// Where the hunt was refused there is none, and the next step sees that nothing leads to it.
void showHuntReport() {
    if (mails().findGroup(mailType::hunt)) postNotification(notice::monsterReportsChanged);
}

// Once for each player, as a card that names the film: this game has none.
void showFilm(const char* flag, const char* file) {
    // The key holds player and film: for a uid of 42 and flag "1" it is "42skipVideo1", so two
    // players on one device each see it.
    const std::string key = player().uid + "skipVideo" + flag;
    if (settings().getBoolForKey(key) || !UIComponent::getInstance()) return guide().next();
    // Stored and flushed before the film is asked for, so that quitting in the middle does not
    // bring it back. Without a HUD the function has already left, and the film stays unseen for a
    // later time.
    settings().setBoolForKey(key, true);
    settings().flush();
    if (guide().view()) guide().view()->removeModelLayer();  // a tap ends it
    postNotification(notice::guideVideo, String::create(file));
}

// The screen goes black, and it is some hours later.
void fadeToLater(GuideController& guide) {
    if (!guide.view()) return;
    auto* night = LayerColor::create({0, 0, 0, 255}, window().width, window().height);
    auto* text = CCLabelVQ::create(lang("77775111"), 30);
    text->setPosition(Vec2(window()) / 2);
    text->setAnchorPoint({0.5f, 0.5f});
    text->setVisible(false);
    night->addChild(text);
    night->setOpacity(0);
    // The label may be held as a bare pointer: it is a child of night, which runs the sequence,
    // and so lives as long as the calls do.
    const auto show = [text](bool shown) { return CallAction::create([text, shown] { text->setVisible(shown); }); };
    // Clear for 5 seconds, black at 6, the text until 7.5, clear again at 8.5, and then the next
    // step. The map jumps to the monster at second 6, when nothing can be seen of it. The row of
    // heimu has no clock of its own, so the last call here is what leads on.
    night->runAction(Sequence::create(DelayTime::create(5),
                                      FadeIn::create(1),
                                      CallAction::create([] {
                                          if (map()) map()->guide().movetoFakeMonster();
                                          onChangeMarchTime();
                                      }),
                                      show(true),
                                      DelayTime::create(1.5f),
                                      show(false),
                                      FadeOut::create(1),
                                      CallAction::create([] { ::guide().next(); })));
    // As a child of the view, the night goes when the view goes, and its call for the next step
    // with it.
    guide.view()->addChild(night, 5);
}

// The special building behind the district that is being won.
void lookAtReward(GuideController&) {
    // Stops at the first district that is both being won and has a special building. If none fits,
    // the camera stays and the step still goes on after its second. The city is not asked for
    // here, since the row waits for inCity.
    for (auto& [id, block] : buildings().zoneBlocks)
        if (buildings().isCityZoneListUnlocking(id) && city()->part<CitySpecials>().find(id))
            return city()->part<CitySpecials>().onMoveToSpeBuildAndPlay(id, false);
}

// A battle of the last line stands still while something is explained, and goes on.
void pauseTowers(bool paused) {
    if (towerBattle()) towerBattle()->pause(paused);
}
void goOnInTowers(GuideController& guide) {
    // TD_continue and TD_resume share this function, so what is logged hangs on the step and not
    // on the scene's name: 8190000 logs 7 with "1", and a step not listed logs nothing.
    constexpr std::pair<const char*, std::pair<int, const char*>> noted[] = {
        {"8100000", {6, "0"}},
        {"8190000", {7, "1"}},
    };
    for (auto [step, log] : noted)
        if (guide.step() == step) CCCommonUtils::recordQHLog(log.first, log.second);
    pauseTowers(false);
}
// The battle is still paused when the step goes on after 2 seconds; a later scene that calls
// goOnInTowers has to release it. The row's inTowerBattle is what makes towerBattle() certain
// here.
void showTowerHealth(GuideController& guide) {
    pauseTowers(true);
    if (guide.view()) guide.view()->addCover(guide.view()->boxOf(towerBattle()->getBaseNode()), true);
}

void askForDefence() {
    Request::make("towerdefense.request.refreshMonster")->with("plantZombiesId", kFirstDefence)->silently()->sendAndRelease();
}

using Guide = GuideController&;
// clang-format off
constexpr Played scenes[] = {
    // flow and notices
    {"ChapterTaskEnd",          byItself, 0,    showPicture},
    {"NHV_upgradeClick",        byItself, 0,    [](Guide guide) {  // the hero's page points at its button
         if (guide.view()) guide.view()->removeModelLayer();
         postNotification(notice::guideAdvance);
     }, [] { return heroGuideNode(popups().getCurrentPopupView(), "upgradeClick") != nullptr; }},
    {"StartAnimationEnd",       byItself, 0,    [](Guide) { postNotification(notice::introDialogOver); }},
    {"after_foodshop_build",    byItself, 1.5f, [](Guide) {}},
    {"backto_city",             atOnce,   0,    [](Guide) {}},
    {"backup_troop_choice",     byItself, 0,    [](Guide guide) { guide.view()->addChild(makeBackupTroopChoice(), 10); }},
    {"begin1",                  atOnce,   0,    [](Guide) { if (city()) city()->setUnMoveScence(false); }},
    {"begin2",                  byName,   60,   [](Guide) {}, [] { return sceneSwitch().currentSceneId == kSiegeScene; }},
    {"continue",                byName,   20,   [](Guide) {}, onMap},
    {"firstShowChapterTaskPicture", byItself, 0, showPicture},
    {"fixRadar",                byName,   40,   [](Guide) {  // the player may be at it already
         // If it is being mended already, nothing is posted, and the step just waits for its name
         // under the limit of 40 and 5 seconds. A radar that is not found still gets the warning.
         const FunBuild* radar = city()->part<CityAlarms>().getWatchTowerNode();
         if (!radar || !radar->isBeingMended()) postNotification(notice::guideWarningLight);
     }, inCity},
    {"gps_scan",                byName,   10,   [](Guide) { postNotification(notice::guideFirstScene); }, inCity},
    {"hidebadman",              atOnce,   0,    [](Guide guide) {
         // Run on the controller itself and not through after(): the step is over after 0.1
         // seconds, while this comes at 0.5, when the next one may have begun.
         guide.runAction(callAfter(0.5f, [] { postNotification(notice::showRobber, Integer::create(0)); }));
     }},
    {"ka_appear",               byName,   20,   [](Guide) { lockClicks(); postNotification(notice::kaAppears); }, inFirstBattle},
    {"mailMonster_List_Change", byItself, 1.2f, [](Guide) { showHuntReport(); }},
    {"open_firstkill",          atOnce,   0,    [](Guide) { openFirstKill("9400", {}); }},
    {"showChapterTaskPicture",  byItself, 0,    showPicture},
    {"showbadman",              byItself, 1,    [](Guide) { postNotification(notice::showRobber, Integer::create(1)); }},
    {"tank_appear",             byName,   20,   [](Guide) { postNotification(notice::tankAppears); }, inFirstBattle},
    {"zombie1",                 atOnce,   0,    [](Guide) {}},

    // the city; its own scenes stand in CityGuide
    {"Zoom_Out",                byItself, 0.6f, [](Guide) { look(623, 1524, 0.5f, 0.7f, true); }},
    {"fly_science_icon",        byName,   10,   [](Guide) { if (auto* hud = UIComponent::getInstance()) hud->flyScienceAni(); }},
    {"move_to_zombie",          byName,   5,    [](Guide) {
         focus(GuideView::Focus::closes, 5);
         lookFromGate(2560, 950, 0.5f, 0.8f);
     }},
    {"moveto_badman",           byItself, 0.6f, [](Guide) { look(1180, 2100, 0.5f, 1, true); }},
    {"play_battle_2",           byItself, 3,    [](Guide) { postNotification(notice::soldiersShoot); }, inFirstBattle},
    {"play_battle_run",         byItself, 3.5f, [](Guide) {
         focus(GuideView::Focus::opens, 5);
         lookFromGate(2500, 1400, 3, 0.8f);
         postNotification(notice::zombiesFlee);
     }, inFirstBattle},
    {"play_battle_video_1",     byName,   10,   [](Guide) { showFilm("1", "video/battle1.mp4"); }},
    {"play_battle_video_2",     byName,   10,   [](Guide) { showFilm("2", "video/battle2.mp4"); }},
    {"play_unlock_zombie_reward", byItself, 1,  lookAtReward, inCity},
    {"quest_ani",               byName,   10,   [](Guide) { if (auto* hud = UIComponent::getInstance()) hud->telephoneShowAni(); }},
    {"remove_film_focus",       byItself, 1.5f, [](Guide) { focus(GuideView::Focus::opens, 10); }},
    {"resetScale",              byItself, 0.5f, [](Guide) { look(1362, 2125, 0.25f, 0.68f); }},

    // the map
    {"UI_world_back_force",     byItself, 1,    [](Guide) { closeAllWindows(); goToCity(); }},
    {"go_explore",              byName,   10,   [](Guide) { map()->guide().gotoExplorePoint(0); }, onMap},
    {"go_explore_1",            byName,   10,   [](Guide) { map()->guide().gotoExplorePoint(1); }, onMap},
    {"heimu",                   byItself, 0,    fadeToLater, onMap},
    {"moveto_wasteland",        byName,   10,   [](Guide) { map()->guide().gotoFakeCamp(); }, atScriptedCamp},
    {"popDialog",               byName,   10,   [](Guide) {
         postNotification(notice::fakeCampTalks, Integer::create(map()->guide().getFakeCampIndex()));
     }, atScriptedCamp},
    {"songbing",                byItself, 5,    [](Guide) { world().addGuideData1(map()->guide().getFakeCampIndex()); }, atScriptedCamp},
    {"songbing1",               byItself, 5,    [](Guide) { world().addGuideData(); }},
    {"watchZombie",             byItself, 2,    [](Guide guide) { guide.view()->hold(true); map()->autoFollowZombieMarch(); }, onMap},
    {"watchZombieEnd",          atOnce,   0,    [](Guide) { map()->taps().onCloseTilePopup(); }, onMap},

    // the last line, and the city's own defence
    {"EndQHTDBattle",           byItself, 0.5f, [](Guide guide) { guide.endOpening(); }},
    {"QHTDBattleMove",          byItself, 1.5f, [](Guide) {
         // A zero position stands for no zombie. The camera then stays where it is, and the step
         // goes on by its clock all the same.
         const Vec2 zombie = city() ? city()->part<CityDefence>().getNewZombiePos() : Vec2();
         if (zombie != Vec2()) look(zombie.x, zombie.y, 0.5f, 1);
     }},
    {"StartQHTDBattle",         byItself, 0,    [](Guide guide) {  // a tip comes first
         askForDefence();
         // Over as soon as the first zombie has a position. With a look every 0.1 seconds, 50
         // looks are 5 seconds, after which the defence is asked for again unless its stage is
         // there by then. The limit is 40 and 5 seconds.
         guide.nextWhen([looks = 0]() mutable {
             constexpr int kUntilAgain = 50;  // refused, or never answered
             if (++looks % kUntilAgain == 0 && !cityDefenceGame().stage()) askForDefence();
             return city() && city()->part<CityDefence>().getNewZombiePos() != Vec2();
         }, 40);
     }, inCity},
    {"TD_continue",             byItself, 1,    goOnInTowers, inTowerBattle},
    {"TD_continue_1",           byItself, 1,    [](Guide) { pauseTowers(true); }, inTowerBattle},
    {"TD_pause",                atOnce,   0,    [](Guide) { pauseTowers(true); }, inTowerBattle},
    {"TD_resume",               atOnce,   0,    goOnInTowers, inTowerBattle},
    {"TD_showBlood",            byItself, 2,    showTowerHealth, inTowerBattle},
    {"enter_vaz_boss",          atOnce,   0,    [](Guide) { LoneBattleScene::fight(kDemoStage); }},

    // of which nothing is seen here
    {"DBpopDialog",             atOnce,   0,    [](Guide) {}},
    {"DBpopDialog2",            atOnce,   0,    [](Guide) {}},
    {"GWS_attack",              atOnce,   0,    [](Guide) {}},
    {"play_manga",              atOnce,   0,    [](Guide) {}},
    {"show_fake_card",          atOnce,   0,    [](Guide) {}},
};
// clang-format on

// Those of the city's own that go on by their clock.
constexpr std::pair<const char*, float> cityClocks[] = {{"get_cargo", 0.6f},
                                                        {"moveto_radar", 1},
                                                        {"play_paobing", 2},
                                                        {"play_paobing_moveCity", 5},
                                                        {"shake", 0.8f},
                                                        {"shake_redCase", 0.8f},
                                                        {"click_zombie", 1},
                                                        {"hide_build", 0.1f}};
constexpr float kLongestInCity = 30, kLongestBattle = 60;
}

// Plays a scene from the table above or, when the name is not in it, from the city's own. It may
// run several times for one step: while the place is wrong it calls itself again, so what stands
// before the test of the place has to bear repeating.
void GuideController::playCartoon(const std::string& name) {
    // Put off by a tick because runCommonPart may still be setting up the step that called this.
    if (!isKnownCartoon(name)) return after(0, [this] { cannotBeDone(); });
    clearCover();
    // Compared as string_view, so the letters count and not the addresses of the const char*
    // names.
    const auto scene = std::ranges::find(scenes, std::string_view(name), &Played::name);
    const auto clock = std::ranges::find(cityClocks, std::string_view(name), &std::pair<const char*, float>::first);
    const bool isOfCity = scene == std::end(scenes);
    // A look that comes while the map is still up asks again to leave it; once it is gone, this is
    // passed over and the test below waits for the city.
    if (name == "fengshou1" && map()) {  // the fields lie in the city
        closeAllWindows();
        map()->leaveWorld();
    }
    // For the city's own scenes the row is the end of the table and must not be read; the choice
    // takes inCity instead and leaves it alone.
    if (!(isOfCity ? inCity : scene->isPossible)()) {  // the way there may have begun
        constexpr float kPatience = 5, kLook = 0.2f;
        // Set only when no limit runs. Otherwise each look, 0.2 seconds apart, would start the
        // patience anew and the wait would have no end. A limit set earlier, such as the one of an
        // explanation, is kept.
        if (m_limitLeft <= 0) limit(kPatience);
        // The name is captured by value, because the reference points at a string of the caller
        // that is gone by the next look.
        return after(kLook, [this, name] { playCartoon(name); });
    }
    // The patience for getting there ends here. This has to come before play, since showPicture
    // and StartQHTDBattle set their own limit in it through nextWhen.
    m_limitLeft = 0;
    if (!isOfCity) {
        scene->play(*this);
        if (scene->ends == atOnce) nextAfter(0.1f);
        else if (scene->ends == byName) limit(scene->seconds);
        else if (scene->seconds > 0) nextAfter(scene->seconds);
        return;
    }
    // With a clock the scene is not waited for: shake leads on after 0.8 seconds, whatever the
    // city still shows. The others get a limit, 60 and 5 seconds for names that begin with
    // play_battle and 30 and 5 for the rest.
    if (clock != std::end(cityClocks)) nextAfter(clock->second);
    else limit(name.starts_with("play_battle") ? kLongestBattle : kLongestInCity);  // its pause calls for the next step
    city()->part<CityGuide>().playCartoon(name);
}

// A name in one of the three lists is enough. A new scene that stands in none of them is turned
// away by playCartoon before it begins.
bool isKnownCartoon(std::string_view name) {
    return std::ranges::count(scenes, name, &Played::name) || std::ranges::count(cityClocks, name, &std::pair<const char*, float>::first) ||
           std::ranges::count(CityGuide::cartoons(), name, &CityGuide::Cartoon::name);
}

// --- the step

void GuideController::run() {
    // Ends without a word.
    if (m_step == "16010100") {
        m_step.clear();
        return letGo();
    }
    // Jumps to another step wait for the next tick, so that setGuide does not start one while
    // run() is still inside this one.
    if (const std::string behind = stepBehindBuilding(); !behind.empty()) return after(0, [this, behind] { setGuide(behind); });
    // Whoever quit once the Radar stood again goes on behind it.
    if (m_step == "15010040" && settings().getStringForKey("onFixWatchTower").empty()) return after(0, [this] { setGuide("50000400"); });
    // Returns before the common part, so no view is made for this step, and the 0.1 seconds do not
    // wait for the window to be closed.
    if (m_step == "7830000") {
        openRenaming();
        return nextAfter(0.1f);
    }
    // From here on the special steps only add something and then run like the others. Those that
    // need the city do not wait for it, as playCartoon would: without one the addition is left
    // out.
    if (m_step == "15010100")
        if (auto* hud = UIComponent::getInstance()) hud->setFeedBackVisible();
    if (m_step == "9990070" && CCCommonUtils::checkIsOpenByKey("discovery_guide_switch")) world().getExplorePoint(nullptr);
    if (m_step == "6120300") {
        lockClicks();
        if (city()) city()->part<CityGuide>().callFirstTruck();
    }
    if (m_step == "6077000" && city()) city()->part<CityGuide>().startGuide();
    if (m_step == "50001300") look(1362, 2125, 0.25f, 0.6f);
    runCommonPart();
}

// From one thing to another, as soon as both are there.
void GuideController::showHand() {
    // Both nodes are sought afresh at each look, since one found earlier may be gone by the time
    // the other appears. It sets no limit of its own.
    constexpr float kLook = 0.2f;
    Node *from = findGuideTarget(of("TDS_from")), *to = findGuideTarget(of("TDS_to"));
    if (from && to && m_view) m_view->addHandMove(m_view->boxOf(from), m_view->boxOf(to));
    else after(kLook, [this] { showHand(); });
}

// It stands there as soon as the map has been told of its land.
void GuideController::attackHorde() {
    // The limit was set once by runCommonPart, so these repeated tries do not lengthen it.
    constexpr float kLook = 0.2f;
    if (!map() || !map()->guide().attackFakeMonster()) after(kLook, [this] { attackHorde(); });
}

// Reads the attributes of the step and sets off what they ask for. Several may stand together, and
// each acts for itself, so more than one clock can run in a step. The view must be there before
// the rest, because the scenes, the hand and the target draw on it.
void GuideController::runCommonPart() {
    // Both refusals come before the view is made, so a step that cannot be done leaves no cover
    // behind.
    if (const std::string needed = of("questRequirement"); !needed.empty() && !checkRequirement(needed)) {
        toast("guide_not_possible");
        return after(0, [this] { cannotBeDone(); });
    }
    if (const std::string camp = of("job"); !camp.empty() && runningJob(toInt(camp)) == QUEUE_NONE)  // he has left before it began
        return after(0, [this] { setGuide(""); });
    m_view = GuideView::create();
    sceneSwitch().getCurrentLayerByLevel(kCoverLevel)->addChild(m_view);

    // The order matters where they meet: lag clears the cover and a plot darkens it again to 90 of
    // 255, while an explanation, coming last, clears it even beside a plot.
    const std::string lag = of("lag"), plot = of("plot"), explanation = of("explanation");
    if (!lag.empty()) {
        clearCover();
        nextAfter(float(toDouble(lag)));
    }
    if (!plot.empty()) {
        m_view->setModelLayerOpacity(of("filmfocus") == "1" ? 255 : 90);
        m_view->doPlot(plot);
        if (of("filmfocus") == "1") focus(GuideView::Focus::closes, 5);
    }
    if (!explanation.empty()) {
        clearCover();
        m_view->doPlot1(explanation);
        // Together 15 seconds. A cartoon in the same step puts its own end in place of this once
        // it can be played.
        limit(10);
    }
    const std::string key = area(), cartoon = of("cartoon");
    // With nothing to read or wait for, the clear cover stays for 5 seconds. If a cartoon is named
    // it is left to that.
    if (lag.empty() && plot.empty() && explanation.empty()) {
        constexpr float kHolds = 5;
        clearCover();
        if (cartoon.empty())
            after(kHolds, [this] {
                // Once a target is found, place() decides about the cover, and this must not take
                // it away.
                if (m_view && !m_target) m_view->removeModelLayer();
            });
    }
    // The horde's step ends its set-up here: quests, cartoon, hand, wait and notices of the same
    // step are not read.
    if (key == "World_attackFakeMonster") {
        limit(20);
        return attackHorde();
    }
    if (!key.empty()) seekTarget();
    // Written as pairs such as "a;1|b;2", which makes quest a with 1 and quest b with 2. A piece
    // without a second part is passed over, and so is an empty text.
    for (const std::string& piece : CCCommonUtils::splitString(of("fakeQuest"), "|"))
        if (const auto parts = CCCommonUtils::splitString(piece, ";"); parts.size() >= 2)
            quests().generateFakeQuest(parts[0], toInt(parts[1]));
    if (!cartoon.empty()) playCartoon(cartoon);
    if (!of("TDS_from").empty()) showHand();

    // Unlike lag this is read as a whole number, and it asks for an empty step where lag goes on
    // to the next.
    if (const std::string wait = of("wait"); !wait.empty()) after(float(toInt(wait)), [this] { setGuide(""); });
    if (!of("showUI").empty())
        if (auto* hud = UIComponent::getInstance()) hud->setVisible(true);
    // Whatever text is there counts as yes, even "0", and the same holds for showUI. The first
    // pair is spelled out because the type of the others is taken from it.
    for (auto [attribute, notice] : {std::pair("autoFixWatchTower", notice::watchtowerRepaired),
                                     {"showBuildOutWall", notice::showOuterWall},
                                     {"showBeerPub", notice::showPub},
                                     {"showCargo", notice::showCargoShip}})
        if (!of(attribute).empty()) postNotification(notice);
}

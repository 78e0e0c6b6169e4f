#pragma once
// Leads new players through chains of steps. A step is a record of the configuration (data/config/features/tutorial.txt): it speaks,
// points at something to touch, plays a scene of the game, or waits. It ends when `tellGuide` names what it points at, plays or says.
// There are two sorts of chains: the opening, which goes on after a restart from its last marked step, and lessons, which don't.
#include "Ext/GUI/OnScreen.h"
#include <optional>
#include <set>

class GuideView;
class PopupBaseView;

class GuideController : public Node {
public:
    static GuideController& share();
    static void purgeData();  // at logout
    bool init() override;
    void onEnter() override;

    // --- the running step
    bool start();                            // after a login: the opening, where it was left
    void setGuide(const std::string& step);  // "": ends the chain
    void next();
    void endOpening();                        // for good
    void willGuide(const std::string& step);  // once no step runs, and no window is open or about to
    void wantGuide(const std::string& step);  // at once, or as soon as the running lesson is over
    void orderNewLessons();                   // that what he has by now brings, and that he hasn't had
    void holdLevelUp(PopupBaseView* window);  // until the chain is over
    bool isInTutorial() const { return !m_step.empty(); }
    const std::string& step() const { return m_step; }
    std::string of(const char* attribute) const;  // the running step's
    std::string area() const;                     // the key of what it points at
    GuideView* view() const { return m_view; }
    Node* target() const { return m_target; }
    bool hasNewWindow() const;  // one that has opened since the step began, or since it points at something

    void nextWhen(std::function<bool()> isOver, float seconds);  // for scenes: the step ends with that, or can't be done

    static bool needGuide();  // the opening isn't over
    static bool mayGuide();   // the server wants this player to be led

    // --- what others ask of it (conditions.cpp)
    static bool checkRequirement(const std::string& id);
    int getWillBuildItemId();  // a type of building, 0: none
    void setWillBuildItemId(int type) { m_willBuild = type; }
    std::string stepBehindBuilding() const;  // when the site of this step holds what it wants there; else ""
    static bool isFakePosition(int site);
    static int getTrainNum(), getTrainTime();
    void checkSpeStepForRecord(int touch);
    void buildingUpdate(int buildingId);  // it has a new level, which may bring a lesson
    bool startFortGuide(const std::string& step);

    struct {
        int stage = 0;          // how far the HUD's greeting has led him: tutorial.h
        bool isByHelp = false;  // the help page leads to the same button
    } renaming;

private:
    friend class GuideView;
    void change(const std::string& step);
    void dropStep();  // with all that it may hold: cover, camera, touches
    void letGo();     // the chain is over: the HUD and the window that waited come back
    void checkUserAction(const std::string& what);

    // each tenth of a second
    void everyTenth();
    void beginWaitingLesson();
    void leaveLostTarget();
    void watchLimit();
    void releaseWindows();
    void watchOpening();

    void cannotBeDone();  // goes on with the opening's next scene, or ends the lesson
    std::string nextScene(const std::string& step) const;
    bool isSilent() const;  // nothing goes on that could lead further
    bool canRun(const std::string& step) const;
    std::string resumeStep() const;
    void standBack();  // while the connection asks something
    void tellServerOfEnd();

    // steps.cpp
    void run();
    void runCommonPart();
    void playCartoon(const std::string& name);
    void showHand();
    void attackHorde();
    void after(float seconds, std::function<void()> then);  // forgotten with the step
    void nextAfter(float seconds);
    void clearCover();
    void limit(float seconds);  // how long the step may take at most, waiting for the game

    // placement.cpp
    void seekTarget();
    void skipToDiner();
    void found(const std::string& key);
    void placeAtRest(Vec2 before, int stillLooks, float patience);
    void place();
    Rect targetRect() const;
    void pointAt(const Rect& rect);
    void followTarget();

    // The running step, and what it holds until `dropStep`.
    std::string m_step;  // "": none runs
    CCSafeObject<GuideView> m_view;
    CCSafeObject<Node> m_target;  // what it points at, once that is found
    CCSafeObject<Node> m_actions;
    int m_windowBefore = -1;  // the newest window when it began, or when it found its target
    float m_sought = 0;       // seconds that it has looked for that
    float m_limitLeft = 0;    // seconds that it may still wait for the game; 0: it has no limit

    // While a step begins or looks for its target, it may ask for another: that one comes right after.
    struct {
        bool isBusy = false;
        std::optional<std::string> next;
    } m_change;

    // Lessons that begin once no step runs and no window is open: the first of them that has what it awaits.
    struct {
        std::vector<std::string> waiting;
        int clearTicks = 0;  // since the last window closed
        bool isInGame = false;
    } m_lessons;

    // The opening, which always goes on.
    struct {
        bool isReady = false;    // the login is over
        bool isRunning = false;  // the step is one of its own: if it can't be done, its next scene comes
        int silentTicks = 0;     // in which nothing went on that could lead further
        std::string restarted;   // the scene that was begun again
    } m_opening;

    std::set<std::string> m_failed;         // steps that couldn't be done: never tried again until the next login
    CCSafeObject<PopupBaseView> m_levelUp;  // waits for the end of the chain
    int m_heldTicks = 0;                    // for which other windows have waited since then
    int m_willBuild = 0;                    // a type, for whoever asks next while no step runs
    Timer m_tick{this}, m_seek{this}, m_report{this};
    Observers m_observers{this};
};

inline GuideController& guide() { return GuideController::share(); }

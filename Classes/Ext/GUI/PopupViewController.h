#pragma once
// Opens and closes all windows above the scene. Dialogs lie over everything; panels fill the screen, and the one that a new panel
// covers waits on the go-back stack with its state. An entry owns its view; nothing is counted by hand.
#include "PopupBaseView.h"
#include "engine/base/clock.h"
#include <map>

class PopupViewController : public Ref {
public:
    static PopupViewController* getInstance();

    // The new view's id; -1 when refused. One that is open already keeps its id.
    int addPopupView(PopupBaseView* view, bool useAnimation = false, bool centre = true, bool padScale = true);
    int addPopupInView(PopupBaseView* view, bool alignTop = true, bool = false, bool = false);
    int addPopupInViewWithAnim(PopupBaseView* view, bool alignTop = true);

    void removePopupView(PopupBaseView* view, bool notifySceneChange = true, bool systemMail = false);
    void removeLastPopupView() { removePopupView(getCurrentPopupView(), true, false); }
    int goBackPopupView(PopupBaseView* = nullptr);
    void removeAllPopupView();
    void forceClearAll(bool postNotices);

    void tellNewLogin();  // to the windows on screen; others fill themselves when they come back

    // One that waits until nothing else is open. True: nothing is, open it yourself.
    bool pushPop(PopupBaseView* view, bool forceQueue = false);
    void showPushPop();
    void setPushPopEnabled(bool enabled) { m_pushPopEnabled = enabled; }  // the tutorial and a change of scene hold them back
    bool isPushPopEnabled() const { return m_pushPopEnabled; }
    void clearPushPop() { m_pushQueue.clear(); }

    PopupBaseView* getPopupView(int id) const;
    std::vector<PopupBaseView*> getOpenViews() const;  // the topmost first
    PopupBaseView* getCurrentPopupView() const { return getPopupView(m_currentViewId); }
    int getCurrentViewId() const { return m_currentViewId; }
    int getCurrViewCount() const { return int(m_openViews.size()); }
    int getGoBackViewCount() const { return int(m_goBackViews.size()); }
    bool isAnimating() const { return m_slide.running; }
    // Something else has come up where a finger has just tapped, and doesn't hear what goes on there:
    void restUnderFinger();  // the second half of a double tap, as in a list that has moved up
    // All taps until they pause, as in a window that has come up, or where they cost or undo something. Quick taps on the back button are
    // meant, unless a new window or the scene has come up.
    void waitForPause(bool onBackButtonToo = false);
    bool isResting(Vec2 place) const;
    bool hearsTap();  // the one that has just ended

    Vec2 getTouchPoint() const { return m_touchSprite->touchPoint; }
    void setTouchPos(Vec2 point) { m_touchSprite->touchPoint = point; }
    PopupBaseView* getShownView() const;  // the current one; while it slides away, the one that returns
    PopupBaseView* getBarsView() const;   // the topmost that has a say about the HUD's bars; null: the scene has
    void showBars() const;

    // Runs the timeline that a layout has for the window's shape: "ipad", "iphone4" or "iphone5".
    static void setScreenPlanByAnimation(AnimationManager* timelines, bool useIphone4);

    int cityBuildIndex = -1;  // parked here by the city while its camera moves for a popup

    // --- for features to come; nobody uses these yet
    void removeLastSystemMailPopupView() { removePopupView(getCurrentPopupView(), true, true); }
    std::string getStackInfo() const;
    void showTopBar();
    void hideTopBar() { m_topBarHidden = true; }

private:
    PopupViewController();
    using View = CCSafeObject<PopupBaseView>;
    int open(PopupBaseView* view, bool panel, int id = 0);  // 0: the next one
    void closeAll(const std::function<void(PopupBaseView*)>& close);
    void addGoBackStack();
    void stack(PopupBaseView* view);
    View take(PopupBaseView* view);  // out of the open ones
    void findCurrent() { m_currentViewId = m_openViews.empty() ? -1 : m_openViews.rbegin()->first; }
    bool isOpen(const PopupBaseView* view) const;
    void placePanel(PopupBaseView* view, bool alignTop);
    void slideBack(PopupBaseView* current, PopupBaseView* back);
    void finishSlide();
    void backToScene();
    void showWaiting(float);

    // A panel slides in or out. What should happen at its end happens at once when the scene changes meanwhile.
    struct Slide {
        bool running = false;
        std::function<void()> end;
        View returning;
        std::vector<std::function<void()>> closings;  // asked for while it ran
    };

    bool m_pushPopEnabled = true, m_topBarHidden = false;
    std::map<int, View> m_openViews;  // by id; the highest is on top
    std::vector<View> m_goBackViews;  // the last is the next to return
    std::vector<View> m_pushQueue;
    int m_currentViewId = -1, m_lastId = 0;  // no id is used twice
    Vec2 m_restingPlace;
    double m_restsUntil = -1;
    bool m_waitsForPause = false;
    CCSafeObject<TouchSprite> m_touchSprite;
    Slide m_slide;
};
inline PopupViewController& popups() { return *PopupViewController::getInstance(); }

inline void closeAllWindows() { popups().removeAllPopupView(); }

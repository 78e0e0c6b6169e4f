#include "PopupViewController.h"
#include "Ext/CCLoadSprite.h"
#include "Ext/CCSafeNotificationCenter.h"
#include "Ext/GUI/levels.h"
#include "Ext/notices.h"
#include "Ext/utils/deviceUtils.h"
#include "engine/base/find.h"
#include "engine/scene/actions.h"
#include "engine/scene/director.h"
#include "engine/scene/scheduler.h"
#include "engine/ui/text_input.h"
#include "uiHooks.h"

PopupViewController* PopupViewController::getInstance() {
    static PopupViewController* instance = new PopupViewController;
    return instance;
}

PopupViewController::PopupViewController() : m_touchSprite(TouchSprite::create()) {}

PopupBaseView* PopupViewController::getPopupView(int id) const { return objectIn(m_openViews, id); }

std::vector<PopupBaseView*> PopupViewController::getOpenViews() const {
    std::vector<PopupBaseView*> views;
    for (auto& [id, view] : m_openViews) views.insert(views.begin(), view);
    return views;
}

bool PopupViewController::isOpen(const PopupBaseView* view) const {
    return std::any_of(m_openViews.begin(), m_openViews.end(), [view](auto& entry) { return entry.second.get() == view; });
}

int PopupViewController::open(PopupBaseView* view, bool panel, int id) {
    if (!id) id = ++m_lastId;
    m_openViews[id] = view;
    const bool returns = std::erase_if(m_goBackViews, [view](auto& stacked) { return stacked.get() == view; }) > 0;
    view->setViewID(id);
    view->setInFlag(panel);
    findCurrent();
    waitForPause(!returns);
    return id;
}

PopupViewController::View PopupViewController::take(PopupBaseView* view) {
    View kept = view;
    std::erase_if(m_openViews, [view](auto& entry) { return entry.second.get() == view; });
    return kept;
}

// --- opening

int PopupViewController::addPopupView(PopupBaseView* view, bool useAnimation, bool centre, bool padScale) {
    if (!view) return -1;
    if (isOpen(view)) return view->getViewID();
    uiHooks().disableChatInput();
    if (centre) {
        const Vec2 middle = Vec2(Director::getInstance()->getWinSize()) / 2;
        view->setAnchorPoint(kAnchorMiddle);
        view->setPosition(middle);
        // Also behind one that is smaller than the window.
        view->setModelLayerPosition(Vec2(view->getContentSize()) / 2 - middle);
    }
    if (float ratio = CCCommonUtils::getPadNodeRatio(); padScale && ratio != 1) {
        view->setScale(ratio);
        if (view->getModelLayer()) view->getModelLayer()->setScale(1 / ratio);
    }
    view->setUseAnimation(useAnimation);
    int id = open(view, false);
    levelNode(kDialogLevel)->addChild(view);
    if (view->hudRecord().mode) showBars();
    Vec2 from = useAnimation ? getTouchPoint() : Vec2(-1, -1);
    view->addToLayer(int(from.x), int(from.y));
    postNotification(notice::windowOpened);
    uiHooks().resetTalkPrompt();
    return id;
}

void PopupViewController::placePanel(PopupBaseView* view, bool alignTop) {
    if (!alignTop) return;
    float height = Director::getInstance()->getWinSize().height;
    view->setAnchorPoint({0, 1});
    view->setPosition(0, height);
    view->setModelLayerPosition({0, view->getContentSize().height - height});  // the window's corner
}

int PopupViewController::addPopupInView(PopupBaseView* view, bool alignTop, bool, bool) {
    if (!view) return -1;
    if (isOpen(view)) return view->getViewID();
    finishSlide();
    addGoBackStack();
    uiHooks().coverScene();
    placePanel(view, alignTop);
    if (std::exchange(m_topBarHidden, false)) view->hudRecord().topBar = false;
    int id = open(view, true);
    showBars();
    view->setUseAnimation(false);
    levelNode(kPanelLevel)->addChild(view);
    view->addToLayer(-1, -1);
    postNotification(notice::windowOpened);
    uiHooks().resetTalkPrompt();
    uiHooks().showGameButtons();
    return id;
}

int PopupViewController::addPopupInViewWithAnim(PopupBaseView* view, bool alignTop) {
    if (!view || m_slide.running) return -1;
    if (isOpen(view)) return view->getViewID();
    PopupBaseView* previous = getCurrentPopupView();
    uiHooks().coverScene();
    placePanel(view, alignTop);
    int id = open(view, true);
    showBars();
    view->setUseAnimation(false);
    view->setOpenAnimation(true);
    levelNode(kPanelLevel)->addChild(view);
    view->addToLayer(-1, -1);
    if (!previous || !previous->getInFlag()) return id;

    // The covered panel gives way to the left, then waits on the stack.
    m_slide.running = true;
    CCSafeObject<Action> away =
        Sequence::create(EaseSineOut::create(MoveBy::create(0.3f, {-100, 0})), CallAction::create([this] { finishSlide(); }));
    m_slide.end = [this, away, covered = View(previous)] {
        covered->stopAction(away);
        covered->setPositionX(0);  // where it returns to, whichever way
        if (isOpen(covered)) stack(covered);
    };
    previous->runAction(away);
    return id;
}

// --- the go-back stack

void PopupViewController::stack(PopupBaseView* panel) {
    View kept = take(panel);
    panel->setUseAnimation(false);
    panel->removeFromParentAndCleanup(false);  // keeps its timers and its place
    findCurrent();
    m_goBackViews.push_back(kept);
}

void PopupViewController::addGoBackStack() {
    TextInput::getInstance().close();  // while the covered panel still hears of it
    for (auto entry = m_openViews.rbegin(); entry != m_openViews.rend(); ++entry)
        if (entry->second->getInFlag()) return stack(View(entry->second));
}

int PopupViewController::goBackPopupView(PopupBaseView*) {
    if (m_slide.running) return -1;
    PopupBaseView* current = getCurrentPopupView();
    // A dialog with a panel still open below it just closes.
    bool panelBelow = current && !current->getInFlag() &&
                      std::any_of(m_openViews.begin(), m_openViews.end(), [](auto& entry) { return entry.second->getInFlag(); });
    if (m_goBackViews.empty() || panelBelow) {
        if (!current) return -1;
        removePopupView(current, true, current->getIsSystemMail() && uiHooks().newMailList());
        return -1;
    }
    View back = m_goBackViews.back();
    back->removeFromParentAndCleanup(false);  // a script may have hung it up elsewhere meanwhile
    if (current && current->isOpenAnimation()) {
        slideBack(current, back);
        return -1;
    }
    if (current) removePopupView(current, true, false);
    if (isOpen(back)) return back->getViewID();
    if (m_goBackViews.empty() || m_goBackViews.back().get() != back.get()) return -1;  // an observer went elsewhere
    int id = open(back, true);
    showBars();
    back->setUseAnimation(false);
    levelNode(kPanelLevel)->addChild(back);
    return id;
}

void PopupViewController::slideBack(PopupBaseView* current, PopupBaseView* back) {
    m_slide.running = true;
    m_slide.returning = back;
    showBars();
    levelNode(kPanelLevel)->addChild(back);
    back->setReturnPlayAnim();
    current->setLocalZOrder(1);
    // Its id is taken now: a dialog that opens meanwhile stays the topmost.
    m_slide.end = [this, leaving = View(current), back = View(back), id = ++m_lastId] {
        take(leaving);
        CCLoadSprite::clearLoadResourceNode(leaving);
        leaving->setUseAnimation(false);
        leaving->removeFromLayer(false, false);
        open(back, true, id);
    };
    auto away = EaseSineOut::create(MoveBy::create(0.2f, {current->getContentSize().width, 0}));
    current->runAction(Sequence::create(away, CallAction::create([this] { finishSlide(); })));
}

void PopupViewController::finishSlide() {
    if (!m_slide.running) return;
    Slide slide = std::exchange(m_slide, {});
    slide.end();
    for (auto& close : slide.closings) close();
}

// --- closing

void PopupViewController::removePopupView(PopupBaseView* view, bool notifySceneChange, bool systemMail) {
    if (!view) return;
    CCLoadSprite::clearLoadResourceNode(view);
    if (m_slide.running) {
        m_slide.closings.push_back([=, this, view = View(view)] { removePopupView(view, notifySceneChange, systemMail); });
        return;
    }
    View kept = view;
    if (isOpen(view)) {
        if (!view->getInFlag()) {
            restUnderFinger();  // also on the back button
            waitForPause();
        }
        take(view);
        if (systemMail) uiHooks().goBackToMailList();
        view->removeFromLayer(false, systemMail);
        findCurrent();
        showBars();
        if (m_openViews.empty() && notifySceneChange && !systemMail) postNotification(notice::viewChanged);
    }
    if (std::erase_if(m_goBackViews, [view](auto& stacked) { return stacked.get() == view; })) view->removeFromLayer(false, false);
    if (!systemMail) postNotification(notice::windowClosed);
    if (m_openViews.empty() && !m_goBackViews.empty() && !systemMail) goBackPopupView();  // nobody waits with nothing shown
    if (m_openViews.empty() && m_goBackViews.empty()) {
        postNotification(notice::cityViewBack);
        postNotification(notice::previewGone);
        backToScene();
    }
}

// --- taps that go on

constexpr double kPause = 0.4;

void PopupViewController::restUnderFinger() {
    if (m_waitsForPause && isResting(getTouchPoint())) return;
    m_restingPlace = getTouchPoint();
    m_restsUntil = m_touchSprite->touchTime + kPause;
    m_waitsForPause = false;
}

void PopupViewController::waitForPause(bool onBackButtonToo) {
    constexpr float kCorner = 120;  // of all panels, where that button stands
    if (!onBackButtonToo && getTouchPoint().distance({0, Director::getInstance()->getWinSize().height}) < kCorner) return;
    m_restingPlace = getTouchPoint();
    m_restsUntil = gameClock::now() + kPause;  // a slow answer may have brought it up
    m_waitsForPause = true;
}

bool PopupViewController::isResting(Vec2 place) const {
    constexpr float kSamePlace = 40;
    return gameClock::now() < m_restsUntil && place.distance(m_restingPlace) < kSamePlace;
}

bool PopupViewController::hearsTap() {
    if (!isResting(getTouchPoint())) return true;
    if (m_waitsForPause) waitForPause(true);
    return false;
}

void PopupViewController::backToScene() {
    waitForPause(true);
    showBars();
    showPushPop();
}

void PopupViewController::closeAll(const std::function<void(PopupBaseView*)>& close) {
    // Their exits may open and close others.
    std::vector<View> views;
    for (auto& [id, view] : std::exchange(m_openViews, {})) views.push_back(view);
    for (auto& view : std::exchange(m_goBackViews, {})) views.push_back(view);
    m_currentViewId = -1;
    for (auto& view : views) {
        CCLoadSprite::clearLoadResourceNode(view);
        close(view);
    }
}

static void tellAllClosed() {
    for (const char* name : {notice::windowClosed, notice::viewChanged, notice::previewGone, notice::cityViewBack}) postNotification(name);
}

void PopupViewController::removeAllPopupView() {
    uiHooks().leaveChatDialog();
    finishSlide();
    if (m_openViews.empty() && m_goBackViews.empty()) return;
    closeAll([](PopupBaseView* view) {
        view->setUseAnimation(false);
        view->removeFromLayer(false, false);
    });
    tellAllClosed();
    backToScene();
}

void PopupViewController::forceClearAll(bool postNotices) {
    // They would tell of it, and bring up a waiting window.
    m_slide.closings.clear();
    finishSlide();
    closeAll([postNotices](PopupBaseView* view) { view->ForceClear(postNotices); });
    showBars();
    if (postNotices) tellAllClosed();
}

void PopupViewController::tellNewLogin() {
    std::vector<View> views;  // one may close others
    for (auto& [id, view] : m_openViews) views.push_back(view);
    for (auto& view : views)
        if (view->isRunning() && !view->isClosingNow()) view->isOutlived() ? view->closeSelf() : view->onNewLogin();
}

// --- waiting

bool PopupViewController::pushPop(PopupBaseView* view, bool forceQueue) {
    if (!view) return false;
    if (m_openViews.empty() && m_pushPopEnabled && !forceQueue) return true;
    m_pushQueue.emplace_back(view);
    return false;
}

// In the next frame: who closed the last window may lead on, to another one or to a scene that would take this one with it.
void PopupViewController::showPushPop() { Scheduler::getInstance().schedule(this, &PopupViewController::showWaiting, 0, 0); }

void PopupViewController::showWaiting(float) {
    if (!m_pushPopEnabled || m_pushQueue.empty() || !m_openViews.empty()) return;
    auto next = std::find_if(m_pushQueue.begin(), m_pushQueue.end(), [](auto& view) { return view->goesFirst(); });
    if (next == m_pushQueue.end()) next = m_pushQueue.begin();
    View view = *next;
    m_pushQueue.erase(next);
    addPopupView(view, false, true, true);
}

// --- the rest

PopupBaseView* PopupViewController::getShownView() const { return m_slide.returning ? m_slide.returning.get() : getCurrentPopupView(); }

PopupBaseView* PopupViewController::getBarsView() const {
    if (m_slide.returning) return m_slide.returning;
    for (auto entry = m_openViews.rbegin(); entry != m_openViews.rend(); ++entry)
        if (entry->second->getInFlag() || entry->second->hudRecord().mode) return entry->second;
    return nullptr;
}

void PopupViewController::showBars() const { uiHooks().showBars(getBarsView()); }

void PopupViewController::showTopBar() {
    m_topBarHidden = false;
    if (PopupBaseView* view = getBarsView()) view->showTopBar();
}

std::string PopupViewController::getStackInfo() const {
    std::string text;
    for (auto& [id, view] : m_openViews) text += fmt::format("View ID : {}, View Type : {}\n", id, view->getName());
    return text;
}

void PopupViewController::setScreenPlanByAnimation(AnimationManager* timelines, bool useIphone4) {
    const Size window = Director::getInstance()->getWinSize();
    const double shape = window.height / window.width;
    const char* name = shape > 1.33 && shape < 1.49 ? "ipad" : useIphone4 && shape >= 1.49 && shape < 1.77 ? "iphone4" : "iphone5";
    if (timelines && timelines->hasSequence(name)) timelines->runAnimationsForSequenceNamed(name);
}

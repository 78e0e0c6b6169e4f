// Notices over every scene, one after the other: the system's on a banner, those of the chat as a script draws them.
#include "Ext/GUI/NoticeBanner.h"
#include "Ext/GUI/PopupViewController.h"
#include "Ext/GUI/levels.h"
#include "Ext/GUI/screenOwner.h"
#include "Ext/utils/deviceUtils.h"
#include "LuaController.h"
#include "LuaPackage.h"
#include "controller/chat/ChatController.h"
#include "controller/core/SceneController.h"
#include "engine/scene/actions.h"
#include "engine/scene/director.h"
#include "engine/scene/scheduler.h"
#include "records/GlobalData.h"

constexpr int kOverScene = 99999, kOverPopup = 99998, kTouchStop = 99997;  // tags in the container
constexpr int kCountdown = 0;
constexpr double kDropped = -1;
constexpr float kNoticeHeight = 80;             // of a script's, if it doesn't make it taller
constexpr const char* kNextMark = "next mark";  // of the countdown

static bool isAnyPopupOpen() { return popups().getCurrViewCount() + popups().getGoBackViewCount() > 0; }

Node* LuaController::getChatNoticeContainer() {
    if (m_noticeContainer && m_noticeContainer->isRunning()) return m_noticeContainer;
    m_noticeContainer = Node::create();
    if (Layer* top = sceneSwitch().getCurrentLayerByLevel(kCoverLevel)) top->addChild(m_noticeContainer, kOverScene);
    return m_noticeContainer;
}

bool LuaController::isNoticeShowing() const {
    return m_noticeContainer && m_noticeContainer->isRunning() && m_noticeContainer->getChildByTag(kOverScene);
}

void LuaController::addChatNotice(Dictionary* notice) {
    if (!notice || !chats().isNoticeOpen || isInTutorial()) return;
    if (isNoticeShowing() || isChatShowing()) m_notices.emplace_back(notice);
    else createChatNotice(*notice);
}

void LuaController::addSystemUpdate(double countDown, bool isLogin, const std::string& tip, int type, const std::string& icon) {
    if (isInTutorial()) return;
    Dictionary* notice = Dictionary::create();
    notice->set("hintType", "SystemUpdate");
    notice->set("countDown", countDown);
    notice->set("isLogin", isLogin);
    notice->set("tip", tip);
    notice->set("type", type);
    notice->set("icon", icon);
    if (type != kCountdown && isNoticeShowing()) m_notices.emplace_back(notice);
    else if (!createChatNotice(*notice)) changeChatNotice();
}

// In place of whatever is shown.
bool LuaController::createChatNotice(Dictionary& notice) {
    const CCSafeObject<Node> container = getChatNoticeContainer();
    container->removeAllChildren();
    container->stopAllActions();
    const double seconds = notice.getString("hintType") == "SystemUpdate" ? showBanner(notice) : showScriptNotice(notice);
    if (seconds == kDropped) return false;
    container->runAction(callAfter(float(seconds), [this] { changeChatNotice(); }));
    return true;
}

double LuaController::showBanner(Dictionary& notice) {
    const double end = notice.getDouble("countDown");
    const int type = notice.getInt("type");
    const std::string tip = notice.getString("tip"), icon = notice.getString("icon");
    if (type == kCountdown) {
        Scheduler::getInstance().unschedule(this, kNextMark);
        const double second = std::floor(end / 1000), left = second - GlobalData::shared()->getExactTimeStamp();
        if (left < 0) return kDropped;
        // By then it has made room for others, so it comes anew, as soon as no lesson and no pause is in its way.
        const auto next = std::ranges::find_if(FlySystemUpdateHint::kMarks, [&](int mark) { return mark < left; });
        if (next != FlySystemUpdateHint::kMarks.end())
            Scheduler::getInstance().schedule(
                this,
                kNextMark,
                [=, this, time = second - *next](float) {
                    if (GlobalData::shared()->getExactTimeStamp() > time) addSystemUpdate(end, true, tip, type, icon);
                },
                1);
    }
    auto* banner = FlySystemUpdateHint::create(end, notice.getBool("isLogin"), tip, type, icon);
    if (!banner) return kDropped;
    const Size window = Director::getInstance()->getWinSize();
    banner->setPosition(window.width / 2, CCCommonUtils::isPad() ? window.height * 0.9f : window.height - 210);
    m_noticeContainer->addChild(banner, 0, kOverScene);
    return 1 + banner->getRollTime();  // it opens with its first tick
}

double LuaController::showScriptNotice(Dictionary& notice) {
    if (!initLua() || !m_package->checkNoticeFiles()) return kDropped;
    CCModelLayer* stop = CCModelLayer::create();
    stop->setContentSize({Director::getInstance()->getWinSize().width, kNoticeHeight});
    stop->setRestraintTouchInside(true);
    m_noticeContainer->addChild(stop, 0, kTouchStop);
    const double seconds = drawChatNotice(notice);
    showSceneNotice(!isAnyPopupOpen());
    return seconds > 0 ? seconds : 0;
}

void LuaController::changeChatNotice(Ref*) {
    if (m_noticeContainer) {
        m_noticeContainer->removeAllChildren();
        m_noticeContainer->stopAllActions();
    }
    while (!m_notices.empty()) {
        const CCSafeObject<Dictionary> next = m_notices.front();
        m_notices.pop_front();
        if (createChatNotice(*next)) return;
    }
}

void LuaController::closeChatNotice(Ref*) {
    if (!m_noticeContainer) return;
    m_noticeContainer->removeAllChildren();
    // While some wait, the next one comes at its time.
    if (m_notices.empty()) m_noticeContainer->stopAllActions();
}

void LuaController::clearChatNotice() {
    Scheduler::getInstance().unschedule(this, kNextMark);
    if (const CCSafeObject<Node> container = std::exchange(m_noticeContainer, nullptr)) {
        container->stopAllActions();
        container->removeFromParent();
    }
    m_notices.clear();
}

void LuaController::showSceneNotice(bool inScene) {
    if (!m_noticeContainer) return;
    Node *overScene = m_noticeContainer->getChildByTag(kOverScene), *overPopup = m_noticeContainer->getChildByTag(kOverPopup);
    Node* stop = m_noticeContainer->getChildByTag(kTouchStop);
    if (!overScene || !overPopup || !stop) return;
    overScene->setVisible(inScene);
    overPopup->setVisible(!inScene);
    const Node* shown = inScene ? overScene : overPopup;
    stop->setPosition(shown->getPosition());
    stop->setContentSize({stop->getContentSize().width, std::max(kNoticeHeight, shown->getContentSize().height)});
}

void LuaController::ChatNoticeInSceen(Ref*) {
    if (!isAnyPopupOpen()) showSceneNotice(true);
}

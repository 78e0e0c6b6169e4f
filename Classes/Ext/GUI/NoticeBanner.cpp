/*
 * Rolls a line of news through a clipping window, and unfolds a banner around such a line for
 * timed notices. A banner starts folded; its timer compares the clock with the notice's time,
 * opens it when a showing is due and removes it once the time is past. Each opening makes the
 * rolling line anew, so a server update's text follows the seconds left. While the chat screen is
 * showing, the notice goes to a hook and no banner is made. A tap runs the hook that belongs to
 * the banner's kind.
 */
#include "NoticeBanner.h"
#include "CCLabelVQ.h"
#include "ClipNodes.h"
#include "Ext/GUI/screenOwner.h"
#include "Ext/LocalTextController.h"
#include "Ext/utils/textUtils.h"
#include "Ext/utils/uiUtils.h"
#include "PopupViewController.h"
#include "engine/scene/actions.h"
#include "engine/ui/control_button.h"
#include "records/GlobalData.h"
#include "touchTests.h"
#include "uiHooks.h"

constexpr float kIconSize = 48;  // a banner has room for so much

bool FlyRollingText::init(std::string text, float width, float fontSize, Color3B color, float speed, int passes, const std::string& icon) {
    if (speed <= 0) return false;
    Node* line = Node::create();
    const float iconWidth = icon.empty() ? 0 : 80;
    std::erase(text, '\n');
    auto* label = CCLabelVQTTF::create(text, fontSize);
    label->setColor(color);
    // With an icon the line is at least 48 high and the text starts at 80; the picture is centred
    // in that strip, at 40.
    const Size size(label->getContentSize().width + iconWidth, std::max(label->getContentSize().height, icon.empty() ? 0 : kIconSize));
    label->setAnchorPoint({0, 0.5f});
    label->setPosition(iconWidth, size.height / 2);
    line->addChild(label);
    if (!icon.empty()) {
        CCLoadSprite::setLoadResourceNode(this);
        Sprite* picture = CCCommonUtils::setSpriteMaxSize(CCLoadSprite::createSprite(icon), kIconSize);
        CCLoadSprite::clearLoadResourceNode(this);
        picture->setPosition(iconWidth / 2, size.height / 2);
        line->addChild(picture);
    }
    auto* window = CCClipNode::create(int(width), int(size.height));
    window->setPosition(-width / 2, -size.height / 2);
    window->addChild(line);
    addChild(window);

    Vec2 from(width, 0), to(-size.width, 0);
    if (LocalTextController::shared()->getLanguageFileName() == "ar") std::swap(from, to);
    // The line crosses the window and its own length: a window of 320 and a line of 280 at speed
    // 60 take (320 + 280) / 60 = 10 seconds.
    const float seconds = (width + size.width) / speed;
    line->setPosition(from);
    auto* pass = Sequence::create(Place::create(from), MoveTo::create(seconds, to));
    if (passes > 0) line->runAction(Sequence::create(Repeat::create(pass, passes), CallAction::create([this] { removeFromParent(); })));
    else line->runAction(RepeatForever::create(pass));
    // An endless line counts as 0 here, since it has no total.
    m_rollingTime = std::max(passes, 0) * seconds;
    return true;
}

// --- the banner

static int secondsUntil(double serverMilliseconds) {
    // Rounded down, so half a second past the time already gives -1, which `loop` takes as the
    // end.
    return int(std::floor(GlobalData::shared()->changeTime(std::floor(serverMilliseconds / 1000)) - GlobalData::shared()->getWorldTime()));
}

FlySystemUpdateHint* FlySystemUpdateHint::create(double time, bool showAtOnce, const std::string& text, int kind, const std::string& icon) {
    if (!isChatShowing()) return make<FlySystemUpdateHint>(time, showAtOnce, text, kind, icon);
    uiHooks().chatBanner(secondsUntil(time), kind == kHintServerUpdate, showAtOnce, text, icon);
    return nullptr;
}

void FlySystemUpdateHint::bindLayout(const Layout& layout) { BIND_MEMBERS(m_container, m_clickArea); }

bool FlySystemUpdateHint::init(double time, bool showAtOnce, const std::string& text, int kind, const std::string& icon) {
    // Posted before this banner listens for the same name, so it takes away an earlier one and not
    // itself.
    postNotification("remove_hint");
    if (!load("FlySystemUpdateHint")) return false;
    setName("FlySystemUpdateHint");
    m_time = time;
    m_secondsLeft = secondsUntil(time);
    m_showAtOnce = showAtOnce;
    m_kind = kind;
    m_icon = icon;
    m_text = kind == kHintKingdom && icon.empty() ? text + std::string(10, ' ') + text : text;
    // Measured on a line that is not shown. `makeText` reads the kind, text, icon and seconds
    // left, so all of them must be set before.
    m_rollTime = makeText()->getRollingTime();
    setScaleY(0);
    setTouchEnabled(true);
    m_observers.on("remove_hint", [this] { retainRemoveFromParent(); });
    m_timer.every(1, [this] { loop(); });
    return true;
}

FlyRollingText* FlySystemUpdateHint::makeText() const {
    auto rolling = [](const std::string& text, const std::string& icon) {
        return FlyRollingText::create(text, 320, 24, {245, 233, 215}, 60, 1, icon);
    };
    if (m_kind != kHintServerUpdate) return rolling(m_text, m_icon);
    // A mark is noticed just after it is passed: at 300 the seconds left are 299, and adding 1
    // gives 300 / 60 = 5 minutes instead of 4.
    const int seconds = m_secondsLeft + 1;
    return rolling(seconds < 60 ? lang("105325", seconds) : lang("105324", seconds / 60), "");
}

// By the clock, so that a pause neither delays the end nor skips a mark.
void FlySystemUpdateHint::loop() {
    // The previous value shows which marks lie between two ticks: 300 then 299 passes 300, while
    // 610 then 290 after a pause passes two marks but opens once.
    const int before = std::exchange(m_secondsLeft, secondsUntil(m_time));
    if (m_secondsLeft < 0) return retainRemoveFromParent();
    const bool atMark =
        m_kind == kHintServerUpdate && std::ranges::any_of(kMarks, [&](int mark) { return before >= mark && mark > m_secondsLeft; });
    if (!atMark && !m_showAtOnce) return;
    open();
    if (std::exchange(m_showAtOnce, false) && m_kind == kHintServerUpdate) play("flash");
}

void FlySystemUpdateHint::open() {
    auto* roll = CallAction::create([this] {
        m_container->removeAllChildren();
        m_container->addChild(makeText());
    });
    // An opening that still runs is dropped, or two sequences would pull at the same scale.
    stopAllActions();
    // The text is put in after the unfolding, so none of its roll is lost; 0.2 and 0.4 are the 0.6
    // in `getRollTime`.
    runAction(Sequence::create(ScaleTo::create(0.2f, 1, 1), roll, DelayTime::create(m_rollTime), ScaleTo::create(0.4f, 1, 0)));
}

const Hook<void()>* FlySystemUpdateHint::tapAction() const {
    const Hook<void()>* action = m_kind == kHintKingdom ? &uiHooks().showThrone : m_kind == kHintChat ? &uiHooks().openChat : nullptr;
    return action && *action ? action : nullptr;
}

// A folded banner has a vertical scale of 0 and lets touches pass.
bool FlySystemUpdateHint::onTouchBegan(Touch* touch, Event*) { return tapAction() && getScaleY() > 0 && isTouchInside(m_clickArea, touch); }

void FlySystemUpdateHint::onTouchEnded(Touch* touch, Event*) {
    const Hook<void()>* action = tapAction();
    if (!action || !isTouchInside(m_clickArea, touch)) return;
    ControlButton::playSound("ui_confirm");
    if (m_kind == kHintKingdom) closeAllWindows();
    (*action)();
}

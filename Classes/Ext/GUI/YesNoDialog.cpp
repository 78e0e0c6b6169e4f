/*
 * Turns a Question into a message box and brings the player's answer back through callbacks. The
 * helpers at the end fill in a Question for `open`, which builds the box, postpones it or drops
 * it. `init` copies the question, and from then on the layout, the tick of each second and the
 * taps read that copy. Which labels and buttons are visible is shared state: arrangeOk,
 * centreMessage and showWayOut work from it and must run again when it changes. Leaving the screen
 * clears the CallFunc callbacks, so handlers take their own reference before they close the box.
 */
#include "YesNoDialog.h"
#include "Ext/CCSafeNotificationCenter.h"
#include "Ext/GUI/screenOwner.h"
#include "Ext/QJCommonUtils.h"
#include "Ext/notices.h"
#include "Ext/utils/effectUtils.h"
#include "Ext/utils/formatUtils.h"
#include "Ext/utils/textUtils.h"
#include "Ext/utils/written.h"
#include "PopupViewController.h"
#include "WindowKit.h"
#include "engine/base/clock.h"
#include "engine/base/convert.h"
#include "engine/scene/director.h"
#include "touchTests.h"
#include "uiHooks.h"

namespace {
// One choice of how long to silence a player: its caption, its length, and where the selection
// mark stands when it is chosen.
struct BanBox {
    const char* hours;  // null: for good
    int seconds;
    Vec2 marker;
};
// The row number ties everything together: row 0 belongs to m_txt1 and m_box1, row 3 to m_txt4 and
// m_box4. Adding or moving a row means changing the arrays in showMuteTimeNode and onTouchEnded
// too.
constexpr BanBox banBoxes[] = {
    {"1", 3600, {-207, 164}},
    {"4", 14400, {60, 161}},
    {"24", 86400, {-207, 98}},
    {nullptr, -1, {60, 100}},
};

// The height of the room when nothing stands below the text. centreMessage takes away from it what
// a shorter text doesn't need.
constexpr float kMostRoom = 316;  // of m_roomNode

// The position is the price type, so the order must stay. A type outside the list gets no icon,
// see showButtonAndPriceType.
constexpr const char* priceIcons[] = {"ui_wood.png",
                                      "ui_stone.png",
                                      "ui_iron.png",
                                      "ui_food.png",
                                      "ui_money.png",
                                      "ui_gold.png",
                                      "u_alliance_contributeicon01.png",
                                      "u_alliance_contributeicon02.png"};  // by price type

// Times below zero are shown as zero: tick can pass -1, since it takes one off a time that may
// already be 0.
std::string withTime(const std::string& key, int seconds) { return replaceAll(lang(key), "{0}", written::countdown(std::max(seconds, 0))); }
// Null is allowed, so callers pass a callback that the question may not have.
void run(CallFunc* call) {
    if (call) call->execute();
}

// The box that waits for the chat screen to go; a later one takes its place.
struct Postponed : Ref {
    // Null while nothing waits.
    std::unique_ptr<Question> question;
    // Made at the first use and not deleted, so the scheduler's target stays valid while a box
    // waits.
    static Postponed& one() {
        static Postponed* only = new Postponed;
        return *only;
    }
    // Takes a copy, because the caller's question is often a temporary that is gone when the
    // scheduler calls.
    void keep(const Question& next) {
        question = std::make_unique<Question>(next);
        Scheduler::getInstance().schedule(
            this,
            "resume",
            [this](float) {
                // Moved out first, so the slot is empty whatever follows. If the chat still shows
                // at this moment, the question is dropped, not tried again.
                auto kept = std::move(question);
                if (kept && !isChatShowing()) YesNoDialog::open(*kept);
            },
            0,
            0,
            0.01f);
    }
};
}

// Only a question with `afterChat` can be held back by the chat. Callers who set it must expect
// null.
YesNoDialog* YesNoDialog::open(const Question& question) {
    if (question.afterChat && isChatShowing()) {
        // With the forum showing, the question is dropped; nothing is kept for later.
        if (uiHooks().isForumShowing()) return nullptr;
        uiHooks().leaveChat();
        Postponed::one().keep(question);
        return nullptr;
    }
    auto* dialog = createNode<YesNoDialog>(question);
    openDialog(dialog);
    return dialog;
}

void YesNoDialog::bindLayout(const Layout& layout) {
    using W = YesNoDialog;
    BIND_MEMBERS(m_btnOk, m_btnCancel, m_goldNum, m_btnText, m_goldIcon, m_titleText, m_tapBeside, m_noticeNode, m_noticeBtn, m_noticeSpr,
                 m_noticeLabel, m_subNode, m_timeLabel, m_sprBG, m_roomNode, m_muteTimeNode, m_txt1, m_txt2, m_txt3, m_txt4, m_box1,
                 m_box2, m_box3, m_box4, m_selectSpr, m_subLayer, m_netNode, m_netNodeSub1, m_netNodeSub_red, m_isConnect, m_isConnect_red,
                 m_netServer, m_netServer_red, onClickNoticeBtn);
    // The layout's names for these two handlers differ from the methods' names in one capital
    // letter, so they are paired by hand.
    static constexpr Binding<W> table[] = {
        {"keyPressedBtnOk", &W::keypressedBtnOk},
        {"keyPressedBtnCancel", &W::keypressedBtnCancel},
    };
    layout.bind(*this, table);
}

bool YesNoDialog::init(const Question& question) {
    if (!load("YesNoDialog")) return false;
    // A copy, since ticks and taps need the question long after the caller's has gone.
    m_question = question;
    const Question& q = m_question;
    setContentSize(Director::getInstance()->getWinSize());

    // Whatever is optional starts hidden; the steps below show what this question needs.
    for (Node* node : std::initializer_list<Node*>{m_goldIcon, m_goldNum, m_btnText, m_btnCancel, m_muteTimeNode, m_noticeNode})
        node->setVisible(false);
    m_noticeLabel->setString(lang("102109"));
    // centreMessage takes an empty label to mean that no time is shown, so a text left from the
    // layout would cost the message room.
    m_timeLabel->setString("");
    setNoButtonTitle(q.cancel.empty() ? lang("cancel_btn_label") : q.cancel);
    if (q.hasCancel) showCancelButton();

    bool priced = q.gold > 0 || !q.price.empty() || q.pricePerTime;
    // The button's own title gives way to a price or caption. With gold = 50 and ok = "Buy" the
    // title is empty and "Buy" isn't shown; a word above the price belongs in `caption`.
    setYesButtonTitle(priced || !q.caption.empty() ? "" : q.ok.empty() ? lang("confirm") : q.ok);
    // `gold` wins over `price`. With `pricePerTime` alone the price is still empty here, and the
    // first tick fills it.
    if (priced) showPrice(q.gold > 0 ? written::count(q.gold) : q.price);
    // Comes after the price, because it ends in arrangeOk, which measures the price and icon.
    setYesText(q.caption);

    // An end on the clock, not a counter, so late or missed ticks don't stretch the countdown.
    if (q.seconds > 0) m_end = gameClock::now() + q.seconds;
    // The zero is only a placeholder when `seconds` is set: the tick below puts the real time in.
    setMessage(q.timeKey.empty() ? q.text : withTime(q.timeKey, 0));
    tick();
    if (q.updateSeconds > 0) {
        m_timeLabel->setFontSize(30);
        // Replaces an end set from `seconds`. The tick above wrote the label before this end was
        // known, so the label is written again.
        m_end = gameClock::now() + q.updateSeconds;
        m_timeLabel->setString(written::countdown(q.updateSeconds));
    }
    if (!q.hasButtons) m_btnOk->setVisible(false);
    if (q.ticked) {
        m_noticeNode->setVisible(true);
        // Hidden first, because the click flips it. The click also runs `ticked` once while the
        // box is being built, so a callback that flips a flag of its own has run before the player
        // touches anything.
        m_noticeSpr->setVisible(false);
        onClickNoticeBtn();  // ticked at first
    }
    // setMessage placed the text before the time label was filled. Once that has a text, the room
    // is 170 instead of 230.
    centreMessage();
    // Last, as it depends on which buttons ended up visible.
    showWayOut();
    return true;
}

// --- what it shows

void YesNoDialog::setMessage(const std::string& message) {
    constexpr float width = 360;
    // The same text again changes nothing, so a tick that brings no new text stops here.
    if (m_message && m_message->getString() == message) return;
    if (!m_message) {
        m_message = CCLabelVQTTF::create(message, 24, {width, 0}, TextHAlignment::left);
        m_message->setColor({255, 255, 255});
    } else {
        m_message->setString(message);
    }
    // After the text is set, since the line count depends on it: four lines are centred, five
    // stand at the left.
    m_message->setAlignment(m_message->getLineCount() > 4 ? TextHAlignment::left : TextHAlignment::center);
    float height = m_message->getContentSize().height;
    // A countdown inside the text changes it each second, mostly at the same height. Then the
    // label stays where it is, and a scrolled text isn't put back to its top.
    if (m_message->getParent() && height == m_messageHeight) return;
    m_messageHeight = height;
    // Up to 5 more than the layer's height still counts as fitting: with a layer 300 high, 305
    // doesn't scroll and 306 does.
    if (height > m_subLayer->getContentSize().height + 5) {
        resizeOnPlate(m_sprBG, m_roomNode, kMostRoom);
        scrollText(m_subLayer, m_message);
        return;
    }
    // Taken out before the layer is emptied, and without cleanup, because the same label is used
    // again. m_message holds it meanwhile.
    m_message->removeFromParentAndCleanup(false);
    clearSubLayer();
    // Anchored at its top left, so it hangs down from its position, and a negative y moves it into
    // the room.
    m_message->setAnchorPoint({0, 1});
    // Must come before centreMessage, which leaves alone a text that isn't in m_subNode.
    m_subNode->addChild(m_message);
    centreMessage();
}

// One that needn't scroll stands in the middle of the room between its node and the first thing below.
void YesNoDialog::centreMessage() {
    // A long text sits in the scrolling layer and has the full room already.
    if (!m_message || m_message->getParent() != m_subNode) return;
    // The time, the tick box and the connection lights all stand between the text and the buttons.
    const bool middleTaken = !m_timeLabel->getString().empty() || m_question.ticked || m_question.netCheck;
    float room = kMostRoom;
    if (m_muteTimeNode->isVisible()) room = 90;
    else if (middleTaken) room = 170;
    else if (m_question.hasButtons) room = 230;
    // The text plus 44 for the margins, at least 96 and at most the room there is. A text 60 high
    // above buttons only has a room of 230 and needs 104.
    const float needed = m_muteTimeNode->isVisible() ? room : std::min(room, std::max(m_messageHeight + 44, 96.f));
    // Only the unused part is taken off: 316 - 230 + 104 = 190 for that text, and the plate
    // shrinks along.
    resizeOnPlate(m_sprBG, m_roomNode, kMostRoom - room + needed);
    // For that text (60 - 104) / 2 = -22, which leaves 22 above and below. A text higher than its
    // room would come out above zero; it starts at the top instead.
    m_message->setPosition(0, std::min(0.f, std::round((m_messageHeight - needed) / 2)));
}

void YesNoDialog::showPrice(const std::string& price) {
    const Question& q = m_question;
    m_goldNum->setString(price);
    m_goldNum->setVisible(true);
    m_goldIcon->setVisible(!q.priceIcon.empty());
    // For "ui_gold.png" nothing is loaded and the sprite keeps the picture it has from the layout.
    if (!q.priceIcon.empty() && q.priceIcon != "ui_gold.png") m_goldIcon->setSpriteFrame(CCLoadSprite::loadResource(q.priceIcon));
    // Comes after the new picture, whose height it divides by: 48 for a picture 96 high gives a
    // scale of 0.5. The lower limit of 1 prevents a division by zero.
    if (q.iconHeight > 0) m_goldIcon->setScale(q.iconHeight / std::max(1.f, m_goldIcon->getContentSize().height));
}

// Caption above, icon and price side by side below it, all about the button's middle. One line alone stands at half its height.
void YesNoDialog::arrangeOk() {
    constexpr float kGap = 4;
    const bool twoLines = m_btnText->isVisible() && m_goldNum->isVisible();
    // The bounding boxes include the scale, so the icon must have its final scale by now. An icon
    // 30 wide and a number 50 wide take 84 with the gap, so `left` is -42.
    const float icon = m_goldIcon->isVisible() ? m_goldIcon->boundingBox().size.width + kGap : 0,
                left = -(icon + m_goldNum->boundingBox().size.width) / 2;
    m_btnText->setPositionY(twoLines ? 14 : 0);
    // Placed by its middle, the number by its left edge: in that example the icon stands at -27
    // and the number at -8, ending at 42.
    m_goldIcon->setPosition(std::round(left + (icon - kGap) / 2), twoLines ? -16 : 0);
    m_goldNum->setPosition(std::round(left + icon), twoLines ? -16 : 0);
}

void YesNoDialog::showPriceOfTime(int seconds) {
    const Question& q = m_question;
    // Once the rest is short enough to be free, price and icon go and a caption takes their place.
    // The time only falls, so nothing here brings them back.
    if (q.canBeFree && seconds <= QJCommonUtils::getBuildingFreeTime()) {
        m_goldNum->setVisible(false);
        m_goldIcon->setVisible(false);
        return setYesText(lang("103672"));
    }
    int gold;
    // The share of the whole price, rounded, but at least 1. Of 100 gold for 3600 seconds, 900
    // seconds cost 25 and 10 seconds still cost 1. The cast to double keeps the division from
    // giving 0.
    if (q.totalSeconds > 0 && q.totalGold > 0) gold = std::max(1, int(q.totalGold * (double(seconds) / q.totalSeconds) + 0.5));
    else gold = q.queueType == 9 ? uiHooks().goldForExploration(seconds) : CCCommonUtils::getGoldByTime(seconds);
    m_goldNum->setString(written::count(gold));
    // The number may have become narrower, so the pair is centred again.
    arrangeOk();
}

// Rounds up, so 4.2 seconds count as 5. The thousandth taken off first keeps 5.0004 from becoming
// 6. Past the end it stays 0.
int YesNoDialog::secondsLeft() const { return std::max(0, int(std::ceil(m_end - gameClock::now() - 1e-3))); }

// Each second. The time shown is one second ahead of the price: the box closes before the job is done.
void YesNoDialog::tick(float) {
    const Question& q = m_question;
    int left = secondsLeft();
    // This kind only writes its label; it never reaches the closing below.
    if (q.updateSeconds > 0) return m_timeLabel->setString(written::countdown(left));
    if (q.seconds <= 0) return;
    // Before the step down: with 10 seconds left the price is for 10, while the label shows 9.
    if (q.pricePerTime) showPriceOfTime(left);
    --left;
    // These lines add the second back, so they show the full time left. The list must have exactly
    // three entries, or the time goes elsewhere.
    if (q.queueLines.size() == 3) {
        setMessage(q.queueLines[0] + "\n" + q.queueLines[1] + " " + written::countdown(left + 1) + "\n" + q.queueLines[2]);
    } else if (!q.timeKey.empty()) {
        setMessage(withTime(q.timeKey, left));
    } else {
        std::string before = q.timePrefix.empty() ? lang("108659") : q.timePrefix;
        m_timeLabel->setString(before + (before.ends_with(':') ? " " : "") + written::countdown(std::max(left, 0)));
    }
    // The first call comes from `init`, when there is no parent yet and nothing to close. Later
    // the box goes as soon as one second or less is left.
    if (left <= 0 && getParent()) closeSelf();
}

void YesNoDialog::checkNet() {
    m_netNode->setVisible(m_question.netCheck);
    if (!m_question.netCheck) return;
    // Each light is two nodes in one place, of which one is visible.
    auto light = [](Node* green, Node* red, bool good) {
        green->setVisible(good);
        red->setVisible(!good);
    };
    light(m_netNodeSub1, m_netNodeSub_red, uiHooks().hasNetwork());
    light(m_isConnect, m_isConnect_red, uiHooks().isConnected());
    light(m_netServer, m_netServer_red, true);
}

void YesNoDialog::onPingResult(Ref* object) {
    auto* answer = dynamic_cast<String*>(object);
    if (!answer) return;
    // Takes what stands between the last slash and the last semicolon: "10/20/33;" gives "33". An
    // answer without both, in that order, is ignored.
    const std::string& words = answer->str();  // "...min/avg/max;..."
    size_t slash = words.rfind('/'), end = words.rfind(';');
    if (slash == words.npos || end == words.npos || end <= slash) return;
    // Built from the question's own text, so a new result replaces the one before instead of being
    // added to it.
    setMessage(m_question.text + "(" + words.substr(slash + 1, end - slash - 1) + ")");
}

// Where no button says no, a tap beside the box does.
void YesNoDialog::showWayOut() {
    // The label is only a hint: whether a tap closes the box is decided in onTouchEnded. It
    // appears when OK has something to run and no other button offers a way out.
    const bool asks = m_question.yes || m_question.onOk;
    m_tapBeside->setVisible(asks && m_btnOk->isVisible() && !m_btnCancel->isVisible() && !m_question.mustAnswer && !m_shouldSave);
}

void YesNoDialog::showCancelButton() {
    m_btnCancel->setVisible(true);
    // Mirrors the cancel button: with that at -120, OK moves to 120.
    m_btnOk->setPositionX(-m_btnCancel->getPositionX());
    showWayOut();
}

void YesNoDialog::hideNoButton() {
    m_btnCancel->setVisible(false);
    m_btnOk->setPositionX(0);
    showWayOut();
}

void YesNoDialog::showCancelButton2() { setYesText(""); }

void YesNoDialog::setYesText(const std::string& caption) {
    // Title and caption share the button, so a caption clears the title. An empty caption leaves
    // the title alone, which `init` relies on.
    if (!caption.empty()) setButtonTitle(m_btnOk, "");
    m_btnText->setString(caption);
    m_btnText->setVisible(!caption.empty());
    arrangeOk();
}

void YesNoDialog::setYesButtonTitle(const std::string& title) {
    const bool taken = m_goldNum->isVisible() || m_btnText->isVisible();  // the title would lie across them
    // On a button with a price the title becomes the caption above it.
    if (taken && !title.empty()) setYesText(title);
    else setButtonTitle(m_btnOk, title.c_str());
}

void YesNoDialog::setNoButtonTitle(const std::string& title) { setButtonTitle(m_btnCancel, title.c_str()); }

void YesNoDialog::setUpAutoClose() {
    m_btnOk->setVisible(false);
    m_btnCancel->setVisible(false);
    showWayOut();
    // Goes the same way as a tap on OK, so `onOk` and `yes` run too.
    scheduleOnce(live([this](float) { keypressedBtnOk(); }), 1.5f, "auto close");
}

Node* YesNoDialog::getGuideNode(const std::string& name) {
    // Any other name gives null, as does a button that has no parent.
    static constexpr GuideNode<YesNoDialog> table[] = {{"upOk", &YesNoDialog::m_btnOk}};
    return guideNode(*this, table, name);
}

// --- how long to keep someone silent

int YesNoDialog::getBannedTime(int box) { return box >= 0 && box < int(std::size(banBoxes)) ? banBoxes[box].seconds : 0; }

void YesNoDialog::showMuteTimeNode() {
    CCLabelVQ* captions[] = {m_txt1, m_txt2, m_txt3, m_txt4};
    for (size_t i = 0; i < std::size(banBoxes); ++i) captions[i]->setString(banBoxes[i].hours ? banBoxes[i].hours + lang("105591") : "∞");
    m_muteTimeNode->setVisible(true);
    // Only after the node is visible: centreMessage reads that and cuts the text's room to 90.
    centreMessage();
    m_selectSpr->setPosition(banBoxes[0].marker);
    m_muteIndex = 0;
    uiHooks().setBanTime(getBannedTime(0));  // OK may be the next tap
}

// --- taps

void YesNoDialog::onTouchEnded(Touch* touch, Event*) {
    // Who scrolls a long text wants to read it.
    if (isClosingNow() || m_question.mustAnswer || !touch->isTap()) return;
    if (!isTouchInside(m_sprBG, touch)) {
        // A tap beside the box closes it without running `closed`, `no` or `yes`.
        if (!m_shouldSave) closeSelf();
        return;
    }
    if (!m_muteTimeNode->isVisible()) return keyPressedBtnClose();
    // In the order of banBoxes, because the index found here picks both the marker and the time:
    // m_box3 gives 2, so 86400 seconds.
    Node* boxes[] = {m_box1, m_box2, m_box3, m_box4};
    auto tapped = std::find_if(std::begin(boxes), std::end(boxes), [touch](Node* box) { return isTouchInside(box, touch); });
    // A tap on the box that misses all four choices counts as a plain tap on it.
    if (tapped == std::end(boxes)) return keyPressedBtnClose();
    m_muteIndex = int(tapped - boxes);
    m_selectSpr->setPosition(banBoxes[m_muteIndex].marker);
    uiHooks().setBanTime(getBannedTime(m_muteIndex));
}

void YesNoDialog::closeAfterButton() {
    // These two close every window, this one included, even when setshouldSave asked it to stay.
    if (m_question.opensAlliance || m_question.closesAll) {
        closeAllWindows();
        // After the closing, which would otherwise take the new window along.
        if (m_question.opensAlliance) uiHooks().openAllianceHome();
    } else if (!m_shouldSave) {
        closeSelf();
    }
}

void YesNoDialog::keypressedBtnOk() {
    // The callbacks or the closing may release the last other reference to this box, and the
    // method still uses its members.
    CCSafeObject<YesNoDialog> kept(this);
    // Taken before closing, because onExit clears the question's callbacks.
    CCSafeObject<CallFunc> yes = m_question.yes;
    // Runs from a copy while the box is still open; `yes` follows only after it has closed.
    if (auto first = m_question.onOk) first();
    // OK has answered, so `closed` must not follow. With showVariableTitle both may be the same
    // call, and in a box that stays open a later tap would run it again.
    if (yes) m_question.closed = nullptr;
    // Closes before `yes` runs, so a window opened by `yes` isn't caught by closeAllWindows.
    closeAfterButton();
    run(yes);
}

void YesNoDialog::keypressedBtnCancel() {
    CCSafeObject<YesNoDialog> kept(this);
    // The other way round than OK: `no` runs while the box is still open, and the closing comes
    // after.
    if (CCSafeObject<CallFunc> no = m_question.no) {
        m_question.closed = nullptr;
        run(no);
    }
    // setshouldSave has no say here; only setCloseOnNoButton(false) keeps the box open after a
    // cancel.
    if (m_closeOnNoButton) closeSelf();
    else if (m_disableWhenTouched) m_btnCancel->setEnabled(false);
}

void YesNoDialog::keyPressedBtnClose() {
    CCSafeObject<YesNoDialog> kept(this);
    CCSafeObject<CallFunc> closed = m_question.closed;
    // Runs before the closing, unlike `yes`, so the box is still on screen during the callback.
    run(closed);
    closeAfterButton();
}

bool YesNoDialog::onBackKey() {
    constexpr int kClosesByKey = 100001;
    // The key is the button that says "Cancel", or the only one of a mere message. Other ways on, such as another connection, must be
    // chosen.
    const bool hasPlainCancel = m_question.hasCancel && m_question.cancel.empty();
    // With an answer required and no plain cancel, the key does nothing, but it still counts as
    // handled.
    if (m_question.mustAnswer && m_question.yes && !hasPlainCancel) return true;
    // Without a visible cancel button the key still runs `no` if there is one. A cancel button
    // disabled by an earlier tap makes the key do nothing.
    if (getTag() == kClosesByKey || m_question.offersTwoWays || (!m_btnCancel->isVisible() && !m_question.no)) keyPressedBtnClose();
    else if (m_btnCancel->isEnabled()) keypressedBtnCancel();
    return true;
}

void YesNoDialog::onClickNoticeBtn() {
    CCSafeObject<CallFunc> ticked = m_question.ticked;
    if (!ticked) return;
    // Flipped before the callback runs. The callback isn't told the new state and must keep track
    // of it.
    m_noticeSpr->setVisible(!m_noticeSpr->isVisible());
    run(ticked);
}

// --- life

void YesNoDialog::onEnter() {
    PopupBaseView::onEnter();
    schedule(&YesNoDialog::tick, 1);
    setTouchEnabled(true);
    // At most one box under a parent takes this tag, and none while a sibling has 5000.
    if (!getParent()->getChildByTag(5000) && !getParent()->getChildByTag(5001)) setTag(5001);
    checkNet();
    if (m_question.netCheck) CCSafeNotificationCenter::getInstance()->addObserver(this, &YesNoDialog::onPingResult, notice::pingResult);
}

void YesNoDialog::onExit() {
    unschedule(&YesNoDialog::tick);
    setTouchEnabled(false);
    // Lets go of whatever the callbacks hold. A box taken off the screen can't be put back with
    // its answers, apart from `onOk`.
    m_question.yes = m_question.no = m_question.closed = m_question.ticked = nullptr;
    CCSafeNotificationCenter::getInstance()->removeObserver(this, notice::pingResult);
    PopupBaseView::onExit();
}

// --- the usual kinds

YesNoDialog* YesNoDialog::show(const std::string& text, CallFunc* yes, int gold, bool, CallFunc* no, CallFunc* ticked, const char* caption,
                               const char* icon) {
    Question q{.text = text, .yes = yes, .no = no, .ticked = ticked};
    // A gold price wins; otherwise `caption` is the text in the price's place, not the line above
    // it. Without an icon name the icon is hidden.
    if (gold > 0) {
        q.gold = gold;
    } else if (caption && *caption) {
        q.price = caption;
        q.priceIcon = icon ? icon : "";
        q.iconHeight = 48;
    }
    return open(q);
}

YesNoDialog* YesNoDialog::show(const std::string& text, std::function<void()> onOk, int gold, const char* okTitle) {
    // With a price the title goes above it as the caption; without one it is the button's own
    // title, and an empty one becomes "confirm".
    return open({.text = text, .ok = okTitle, .caption = gold > 0 ? okTitle : "", .gold = gold, .onOk = std::move(onOk)});
}

YesNoDialog* YesNoDialog::lotteryShow(const std::string& text, CallFunc* yes, int, bool, CallFunc* no, CallFunc* ticked,
                                      const char* caption, const char* icon) {
    // The number and the flag are ignored. `caption` and `icon` go straight into strings, so
    // neither may be null.
    return open({.text = text, .price = caption, .priceIcon = icon, .iconHeight = 48, .yes = yes, .no = no, .ticked = ticked});
}

YesNoDialog* YesNoDialog::showButtonAndGold(const std::string& text, CallFunc* yes, const char* caption, int gold, const char* timeText) {
    // The amount is passed as a text, so even 0 is shown as a price. Leave `afterChat` unset here:
    // with it `open` may return null, and the dialog is used at once.
    auto* dialog = open({.text = text, .caption = caption, .price = written::count(gold), .yes = yes});
    dialog->m_timeLabel->setString(timeText);
    // The time text was set after `init` had placed the message, so the room is worked out again.
    dialog->centreMessage();
    return dialog;
}

YesNoDialog* YesNoDialog::showButtonAndPriceType(const std::string& text, CallFunc* yes, const char* caption, int priceType, int price) {
    const char* icon = priceType >= 0 && priceType < int(std::size(priceIcons)) ? priceIcons[priceType] : "";
    return open({.text = text, .caption = caption, .price = written::count(price), .priceIcon = icon, .iconHeight = 34, .yes = yes});
}

YesNoDialog* YesNoDialog::showTime(const std::string& text, CallFunc* yes, int seconds, const char* okTitle, bool checkFree,
                                   int totalSeconds, int totalGold, int queueType) {
    // No price is given: each tick works it out from the time left, using the totals when both are
    // above zero.
    return open({.text = text,
                 .caption = okTitle,
                 .yes = yes,
                 .seconds = seconds,
                 .pricePerTime = true,
                 .canBeFree = checkFree,
                 .totalSeconds = totalSeconds,
                 .totalGold = totalGold,
                 .queueType = queueType});
}

YesNoDialog* YesNoDialog::showTimeWithDes(const std::string& text, const char* prefix, int seconds) {
    return open({.text = text, .seconds = seconds, .timePrefix = prefix});
}

YesNoDialog* YesNoDialog::showQueueConfirm(const std::string& title, CallFunc* yes, const char* name, const char* other, int seconds,
                                           int otherSeconds, const char* caption, int gold) {
    // Written once, so the other queue's time stands still while the first one counts down.
    const std::string job = std::string(other) + " " + written::countdown(otherSeconds);
    // With no time left nothing counts down, and the text stands as it is.
    return open({.text = title + "\n" + job,
                 .caption = caption,
                 .price = written::count(gold),
                 .yes = yes,
                 .seconds = seconds,
                 .queueLines = {title, name, job}});
}

YesNoDialog* YesNoDialog::showYesDialog(const std::string& text, bool, CallFunc* yes, bool) {
    // What still waits to be read isn't said again: it may come from others, and any number of times.
    for (PopupBaseView* view : popups().getOpenViews()) {
        auto* box = dynamic_cast<YesNoDialog*>(view);
        // Stops at the first view that isn't a message box. A caller with a `yes` always gets a
        // new box, since one already open would not run it.
        if (!box || yes) break;
        // A box with a `yes` of its own isn't handed back either, even with the same text.
        if (box->m_question.text == text && !box->m_question.yes) return box;
    }
    return open({.text = text, .yes = yes, .afterChat = true});
}

YesNoDialog* YesNoDialog::showYesDialogWithTime(const char* textKey, int seconds, CallFunc* yes) {
    // The text is left empty, as the message is made from the key and the time.
    return open({.yes = yes, .seconds = seconds, .timeKey = textKey, .afterChat = true});
}

YesNoDialog* YesNoDialog::showVariableTitle(const std::string& text, CallFunc* yes, const char* okTitle, bool alsoOnClose,
                                            int updateSeconds, bool netCheck) {
    return open({.text = text,
                 .ok = okTitle,
                 .yes = yes,
                 .closed = alsoOnClose ? yes : nullptr,
                 .updateSeconds = updateSeconds,
                 .netCheck = netCheck,
                 .afterChat = true});
}

YesNoDialog* YesNoDialog::marchAlertShow(const std::string& message, CallFunc* yes, CallFunc* no) {
    // `cancel` stays empty, so the button has the usual word and the back key presses it.
    return open({.text = message, .ok = lang("77770156"), .hasCancel = true, .yes = yes, .no = no});
}

YesNoDialog* YesNoDialog::show2BtnsDiaLog(const std::string& text, CallFunc* yes, CallFunc* no, const char* okTitle,
                                          const char* cancelTitle, bool netCheck) {
    return open({.text = text, .ok = okTitle, .cancel = cancelTitle, .hasCancel = true, .yes = yes, .no = no, .netCheck = netCheck});
}

YesNoDialog* YesNoDialog::showTipsDiaLog(const std::string& text) { return open({.text = text, .hasButtons = false}); }

YesNoDialog* YesNoDialog::showAllianceConfirm(const std::string& text, const char* okTitle) {
    if (isChatShowing()) {
        // In the chat the text appears as a hint there, and the way to the alliance's home isn't
        // offered.
        uiHooks().chatHint("", "", text, 3, 0, false);
        return nullptr;
    }
    return open({.text = text, .ok = okTitle, .opensAlliance = true});
}

YesNoDialog* YesNoDialog::showConfirmCloseAllView(const std::string& text, const char* okTitle) {
    return open({.text = text, .ok = okTitle, .closesAll = true, .afterChat = true});
}

YesNoDialog* YesNoDialog::showQuitDialog(CallFunc* yes) {
    return open({.text = lang("dialog_message_exit_confirm"), .hasCancel = true, .yes = yes});
}

YesNoDialog* YesNoDialog::gotoPayTips() {
    if (!uiHooks().hasGoldStore()) return open({.text = lang("E100001")});
    // `yes` runs after the box has closed, so the store opens with the box already gone.
    return open({.text = lang("104912"), .ok = lang("101221"), .yes = CallFunc::create([] { uiHooks().openGoldStore(); })});
}

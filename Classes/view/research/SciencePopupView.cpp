#include "SciencePopupView.h"
#include "Ext/GUI/PopupViewController.h"
#include "Ext/GUI/YesNoDialog.h"
#include "Ext/GUI/askToPay.h"
#include "Ext/GUI/game/ConfirmDialogView.h"
#include "Ext/GUI/screenOwner.h"
#include "Ext/GUI/touchTests.h"
#include "Ext/QJCommonUtils.h"
#include "Ext/tell.h"
#include "Ext/utils/written.h"
#include "controller/items/ToolController.h"
#include "controller/queue/QueueController.h"
#include "engine/base/convert.h"
#include "records/core/notices.h"
#include "records/data.h"
#include "records/events/notices.h"
#include "records/items/notices.h"
#include "records/queue/notices.h"
#include "records/research/notices.h"
#include "research.h"
#include "view/queue/AcceleratePropsView.h"
#include "view/store/store.h"
#include "view/upgrade/UpgradeCell.h"

void openSciencePopup(int scienceId, int instituteId) { openDialog(SciencePopupView::create(scienceId, instituteId)); }

void SciencePopupView::bindLayout(const Layout& layout) {
    BIND_MEMBERS(m_instantBtn, m_upBtn, m_jiasuBtn, m_shalouImg, m_picNode, m_bar, m_timeBar, m_infoNode, m_infoList, m_timeBarNode,
                 m_bigBG, m_smallBG, m_btnNode, m_headNode, m_nextNode, m_bigNode, m_smallNode, m_nameLabel, m_desLabel, m_aboutLabel,
                 m_barLabel, m_curLabel, m_nextLabel, m_curNumLabel, m_nextNumLabel, m_btnMsgLabel, m_inBtnGoldNum, m_timeLabel,
                 m_timeLabel2, m_maxMsgLabel, onClickCloseBtn, onBtnTipsClicked, onResearchBtnClick, onInstantClick, onJiaSuBtnClick);
}

bool SciencePopupView::init(int scienceId, int instituteId) {
    const ScienceItemInfo* known = scienceInfo().find(scienceId);
    if (!known || known->level < 0 || !load("ScienceUpView", {common(31), itemIcons(), scienceIcons()})) return false;
    m_scienceId = scienceId;
    m_buildingId = instituteId;
    m_upPlace = m_upBtn->getPosition();
    m_infoPlace = m_infoNode->getPosition();
    m_scrollView = addScienceList(m_infoList);
    m_scrollView->setDelegate(this);

    m_observers.on(notice::scienceClosed, [this] { closeSelf(); });
    m_observers.on({notice::resourcesChanged,
                    notice::toolUseEnded,
                    notice::scienceFinished,
                    notice::sciencesChanged,
                    notice::scientistNews,
                    notice::queueRemoved},
                   [this] { updateInfo(); });
    m_observers.on(notice::speedUpDone, [this] {
        m_speedsUp = false;
        updateInfo();
    });
    return true;
}

void SciencePopupView::onShown() {
    updateInfo();
    m_tick.every(1, [this] { updateInfo(); });
}

const ScienceItemInfo& SciencePopupView::science() const {
    static const ScienceItemInfo forgotten;  // at a logout
    const ScienceItemInfo* found = scienceInfo().find(m_scienceId);
    return found ? *found : forgotten;
}

bool SciencePopupView::isWaiting() const { return m_speedsUp || sciences().isWaiting(m_scienceId); }
bool SciencePopupView::isFree() const { return science().secondsLeft() <= QJCommonUtils::getNewScienceFreeTime(); }

// --- what it shows

void SciencePopupView::updateInfo() {
    // A research whose time is up still has its queue until the server is told.
    m_mode = science().isRunning() || ScienceController::queueOf(m_scienceId) > 0 ? Mode::researching
             : science().getCondition() > 0                                       ? Mode::locked
             : science().isComplete()                                             ? Mode::complete
                                                                                  : Mode::researchable;
    showHead();
    showNeeds();
    arrange();
    if (m_mode == Mode::researching) showTimeLeft();

    const bool usable = !isWaiting() && (m_mode == Mode::researching || (m_mode == Mode::researchable && m_needs.isAllowed));
    for (ControlButton* button : {m_upBtn.get(), m_instantBtn.get(), m_jiasuBtn.get()}) button->setEnabled(usable);
    if (!isWaiting()) m_busy.hide();
    else if (Node* button = std::exchange(m_pressed, nullptr)) m_busy.show(button);
}

void SciencePopupView::showHead() {
    const ScienceItemInfo& shown = science();
    if (m_picNode->getChildrenCount() == 0) icon(m_picNode, shown.getIcon(), 120);
    CCCommonUtils::setAllSpriteGray(m_picNode, m_mode == Mode::locked);
    m_nameLabel->setString(shown.getName());
    m_desLabel->setString(shown.getDescription());
    m_aboutLabel->setString(lang(CCCommonUtils::getPropById(std::to_string(m_scienceId), "about")));
    m_barLabel->setString(fmt::format("{}/{}", shown.level, shown.maxLevel));
    m_bar->setScaleX(shareOf(shown.level, shown.maxLevel));

    const auto value = [&](int amount) { return "+" + written::count(amount) + (shown.show == 1 ? "%" : ""); };
    m_curLabel->setString(written::joined(lang("181057"), shown.getDescription()));
    m_nextLabel->setString(written::joined(lang("181058"), shown.getDescription()));
    m_curNumLabel->setString(value(toInt(shown.para2)));
    m_nextNumLabel->setString(value(toInt(shown.nextPara2) - toInt(shown.para2)));
}

// The rows are made anew only when they are others, so the list keeps its place.
void SciencePopupView::showNeeds() {
    constexpr float kRowHeight = 55;
    const bool hasNeeds = m_mode == Mode::researchable || m_mode == Mode::locked;
    const ScienceNeeds before = std::exchange(m_needs, hasNeeds ? needsOf(science()) : ScienceNeeds());
    m_inBtnGoldNum->setString(written::count(m_needs.instantGold));
    m_timeLabel->setString(written::countdown(m_needs.seconds) +
                           (m_needs.scientistShare > 0 ? "  " + written::percentChange(-m_needs.scientistShare) : ""));
    if (m_needs.rows == before.rows) return;

    m_scrollView->removeAllChildrenWithCleanup(true);
    float height = 0;
    for (const Need& need : m_needs.rows) {
        const bool isPlain = need.kind == Need::item || need.kind == Need::scientist;
        UpgradeCell* row =
            UpgradeCell::create(need.kind, need.id, need.amount, need.detail, UpgradeCell::kResearch, isPlain ? "" : "ScienceUpCell");
        row->setTouchNode(m_infoList, m_scienceId);
        row->setReopen(m_buildingId, m_scienceId);
        row->setPosition(0, height + kRowHeight / 2);
        m_scrollView->addChild(row);
        height += kRowHeight;
    }
    scrollToTop(m_scrollView, height);
    m_scrollView->setTouchEnabled(height > m_scrollView->getViewSize().height);
    checkButtonLight();
}

// Each mode sets everything, for a research may end under the open popup.
void SciencePopupView::arrange() {
    constexpr float kSmallerBy = 125;  // at the top
    const bool researches = m_mode == Mode::researching, isBig = !researches && m_mode != Mode::complete;
    // Whoever taps on after "Research" ends beside the smaller one, and after "Free" on the next level's "Research".
    if (m_bigBG->isVisible() != isBig) popups().waitForPause();
    const bool hasItems = std::ranges::any_of(
        tools().getTools(), [](auto& entry) { return entry.second.getCNT() > 0 && entry.second.speedsUp(AcceleratePropsView::kResearch); });
    const bool offersGold = researches && !hasItems && !isFree();
    m_bigBG->setVisible(isBig);
    m_smallBG->setVisible(!isBig);
    closeOutside(isBig ? m_bigNode : m_smallNode);
    m_headNode->setPositionY(isBig ? 0 : -kSmallerBy);
    m_btnNode->setVisible(m_mode != Mode::complete);
    m_nextNode->setVisible(m_mode != Mode::complete);
    m_maxMsgLabel->setString(m_mode == Mode::complete ? lang("121987") : "");
    m_timeBarNode->setVisible(researches);
    for (Node* node : std::initializer_list<Node*>{m_instantBtn, m_shalouImg, m_timeLabel}) node->setVisible(isBig);
    m_upBtn->setVisible(isBig || offersGold);
    m_infoNode->setVisible(isBig || offersGold);
    m_jiasuBtn->setVisible(researches && !offersGold);

    m_upBtn->setPosition(isBig ? m_upPlace : m_jiasuBtn->getPosition());
    m_infoNode->setPosition(isBig ? m_infoPlace : m_jiasuBtn->getPosition() + Vec2(0, m_infoPlace.y));
    CCCommonUtils::setButtonTitle(m_upBtn, isBig ? lang("121994") : "");
    CCCommonUtils::setButtonTitle(m_jiasuBtn, lang(isFree() ? "103672" : "108558"));
    m_btnMsgLabel->setString(lang(isBig ? "102102" : "104903"));
}

void SciencePopupView::showTimeLeft() {
    m_timeLabel2->setString(written::countdown(science().secondsLeft()));
    m_timeBar->setScaleX(science().shareDone());
    m_inBtnGoldNum->setString(written::count(CCCommonUtils::getGoldByTime(science().secondsLeft())));
}

// Sparks aren't clipped, so a row that is scrolled away has none.
void SciencePopupView::checkButtonLight() {
    for (Node* child : m_scrollView->getContainer()->getChildren()) {
        const float y = child->getPositionY() + m_scrollView->getContentOffset().y;
        if (auto* row = dynamic_cast<UpgradeCell*>(child)) row->setButtonLight(y > 0 && y < m_scrollView->getViewSize().height);
    }
}

// --- what the player does

void SciencePopupView::onBtnTipsClicked() { openDialog(makeScienceInfoDetail(m_scienceId)); }

void SciencePopupView::onResearchBtnClick() {
    if (m_mode == Mode::researching) {
        YesNoDialog::showTime(
            lang("102283"), CallFunc::create(live([this] { onOKCostCD(); })), science().secondsLeft(), lang("104903").c_str(), false);
    } else if (queues().getScienceFreeNum() <= 0) {
        tell("102152");
    } else if (m_needs.missingGold > 0) {
        const auto price = [this] {
            updateInfo();
            return m_needs.missingGold;
        };
        const auto ask = [this](int gold, const std::function<void()>& yes) {
            const auto [wood, stone, iron, food] = m_needs.missing;
            openDialog(ConfirmDialogView::create(food, wood, iron, stone, 0, gold, yes, lang("102314"), lang("121994")));
        };
        askToPay(this, {price, ask, [this] { lastResearch(); }});
    } else {
        lastResearch();
    }
}

void SciencePopupView::lastResearch() {
    if (isWaiting() || ScienceController::queueOf(m_scienceId) > 0) return;
    m_pressed = m_upBtn;
    sciences().startResearchScience(m_scienceId, m_needs.missingGold);
    if (isInTutorial()) m_closing.once(2, [this] { closeSelf(); });
    tellGuide(fmt::format("SC3_{}_research", m_scienceId));
}

void SciencePopupView::onInstantClick() {
    if (m_mode == Mode::researching) return ask("101320", [this] { onYesCancel(); });
    const auto price = [this] {
        updateInfo();
        return m_needs.instantGold;
    };
    askToPay(this, lang("102370"), lang("102102"), price, [this] { onOKInstantResearch(); });
}

void SciencePopupView::onOKInstantResearch() {
    if (isWaiting() || m_mode != Mode::researchable) return;
    m_pressed = m_instantBtn;
    sciences().startDirResearchScience(m_scienceId);
}

void SciencePopupView::onYesCancel() {
    const int qid = ScienceController::queueOf(m_scienceId);
    if (qid <= 0) return;
    queues().startCancelQueue(qid);
    closeSelf();
}

void SciencePopupView::onOKCostCD() {
    if (const int qid = ScienceController::queueOf(m_scienceId); qid > 0 && !isWaiting())
        queues().finishNow(qid, isFree() ? 0 : CCCommonUtils::getGoldByTime(science().secondsLeft()), 4);
    closeSelf();
}

void SciencePopupView::onJiaSuBtnClick() {
    const int qid = ScienceController::queueOf(m_scienceId), institute = m_buildingId;
    if (qid <= 0) return;
    if (!isFree()) {
        closeSelf();
        return void(openPanel(AcceleratePropsView::create(AcceleratePropsView::kResearch, institute, qid)));
    }
    m_speedsUp = true;
    m_pressed = m_jiasuBtn;
    updateInfo();
    queues().finishNow(qid);
}

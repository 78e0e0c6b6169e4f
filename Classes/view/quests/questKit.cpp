#include "questKit.h"
#include "Ext/GUI/PopupViewController.h"
#include "Ext/GUI/screenOwner.h"
#include "Ext/utils/written.h"
#include "quests.h"
#include "records/quests/notices.h"
#include "view/hud/hudCalls.h"
#include "view/kit/GainAnimations.h"

void showQuestIcon(Node* holder, const QuestInfo& quest, float size) {
    Sprite* picture = quest.icon1.empty() ? nullptr : icon(holder, quest.icon1, size);
    if (!picture) holder->removeAllChildren();
    if (quest.icon2.empty()) return;
    Sprite* corner = CCCommonUtils::setSpriteMaxSize(CCLoadSprite::createSprite(quest.icon2), size / 2, true);
    if (picture) corner->setPosition(size / 4, size / 4);
    holder->addChild(corner);
}

void showQuestProgress(const QuestInfo& quest, CCLabelVQ* text, Node* bar) {
    text->setString(written::count(quest.shownNum()) + "/" + written::count(quest.para2));
    if (bar) bar->setScaleX(quest.progress());
}

// --- the recommended one

void QuestRecommendedCell::setData(QuestInfo* quest) {
    m_quest = quest;
    showQuestIcon(m_headNode, *quest, 108);
    m_descTxt->setString(quest->getName());
    showQuestProgress(*quest, m_progressTxt, m_progress);
    m_btnReward->setTitleForState(lang(quest->isDone() ? "107516" : "2000214"), ControlState::normal);
    m_btnReward->setEnabled(true);
    m_goInfoBtn->setVisible(false);
}

void QuestRecommendedCell::setData(QuestInfo* quest, bool isOpen) {
    setData(quest);
    m_goInfoBtn->setVisible(true);
    m_goInfoBtn->setRotation(isOpen ? 0 : 270);
}

void QuestRecommendedCell::onRewardBtnClick() {
    if (quests().gettingReward || !m_quest) return;
    if (!m_quest->isDone()) {
        const CCSafeObject<QuestInfo> quest = m_quest;
        closeAllWindows();
        return void(goToQuestTarget(quest));
    }
    quests().getReward(m_quest->id, true, m_btnReward);
    tellGuide("AC_reward");
}

// --- the windows

QuestWindow::QuestWindow() {
    m_observers.on(notice::questsChanged, [this] { refresh(); });
    m_observers.on(notice::rewardDropped, [this](Integer* kind) {
        if (kind->getValue() >= 0) addChild(DropRdCCB::create(kind->getValue()));
    });
}

void QuestWindow::onShown() {
    setTitleName(lang("107500"));
    refresh();
}

bool QuestWindow::onBackKey() {
    tellGuide("AC_back");
    return false;
}

void QuestWindow::showOpened(int heading) {
    if (m_list.isInSight(heading + 1)) return;
    m_list.scrollTo(heading, false);
    popups().restUnderFinger();
}

Node* QuestWindow::getGuideNode(const std::string& name) {
    if (name == "AC_back") return hudReturnButton();
    if (name == "AC_normal") return m_listContainer;
    if (name != "AC_reward") return nullptr;
    const QuestInfo* next = quests().recommended();
    auto* cell = m_list.cellAt<QuestRecommendedCell>(0);
    return cell && next && next->state == QuestInfo::kComplete ? cell->button() : nullptr;
}

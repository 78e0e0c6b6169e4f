#include "ScienceQueueCell.h"
#include "Ext/CCCommonUtils.h"
#include "Ext/GUI/ParticleController.h"
#include "Ext/GUI/VQSkeleton.h"
#include "Ext/GUI/touchTests.h"
#include "Ext/QJCommonUtils.h"
#include "Ext/utils/written.h"
#include "controller/queue/QueueController.h"
#include "controller/research/ScienceController.h"
#include "scene/cropscene/DozizedoScene.h"
#include "view/quests/quests.h"
#include "view/queue/AcceleratePropsView.h"

void ScienceQueueCell::bindLayout(const Layout& layout) { BIND_MEMBERS(m_iconNode, m_Snode, m_touchNode, m_btnSprite, m_timeLabel); }

bool ScienceQueueCell::init(int qid) {
    if (!load("ScienceQueueCell", {scienceIcons()})) return false;
    m_qid = qid;
    m_figure = VQSkeletonAnimation::createWithFile(
        isSecond() ? "Spine/Dozizedo/ScienceQueueCell2.json" : "Spine/Dozizedo/ScienceQueueCell1.json", "Dozizedo/feiting.atlas");
    m_Snode->addChild(m_figure, 1, 110);
    become(kIdle, false);
    onEnterFrame(0);
    schedule(&ScienceQueueCell::onEnterFrame);
    setTouchClick(true);
    setTouchEnabled(true);
    return true;
}

void ScienceQueueCell::onEnterFrame(float seconds) {
    constexpr float kWorkLoop = 11;
    const QueueInfo* queue = queues().getQueueInfoById(m_qid);
    const ScienceItemInfo* science = queue ? scienceInfo().find(QueueController::getItemId(queue->key)) : nullptr;
    if (!science || !science->isRunning()) {
        const State state = isSecond() && !queues().get2ScienceIsEnable() && !queues().get2ScienceIsInUse() ? kLocked : kIdle;
        if (state != m_currState) become(state, false);
        return;
    }

    const int left = science->secondsLeft();
    if (m_scienceId != science->scienceId) {
        m_scienceId = science->scienceId;
        icon(m_iconNode, science->getIcon(), 55);
        m_showTime = left;
    }
    m_showTime = m_showTime > left ? m_showTime - std::max(1, (m_showTime - left) / 10) : left;  // it runs down after a speed-up
    m_timeLabel->setString(written::countdown(m_showTime));
    const bool isFree = m_showTime <= QJCommonUtils::getNewScienceFreeTime();
    if (m_currState != kWorking || isFree != m_freeShown || (!isFree && (m_aniTimer += seconds) >= kWorkLoop)) become(kWorking, isFree);
}

void ScienceQueueCell::become(State state, bool isFree) {
    m_currState = state;
    m_freeShown = isFree;
    m_aniTimer = 0;
    struct Look {
        const char *timeline, *figure;
    };
    Look look = isFree ? Look{"Free", "free"} : Look{"Uping_Sc", "uping"};
    if (state == kLocked) look = {"unLock_Sc", "lock"};
    if (state == kIdle) look = {"Lock_Sc", "unlock"};
    play(look.timeline);
    m_figure->setAnimation(0, look.figure, state != kWorking || isFree);
    m_touchNode->removeAllChildren();
    if (state == kLocked)
        for (const char* name : {"QueueGlow_1", "QueueGlow_2"})
            if (Node* glow = ParticleController::createParticle(name, Vec2(m_touchNode->getContentSize()) / 2)) m_touchNode->addChild(glow);
    if (state == kWorking) return;
    m_scienceId = 0;
    m_iconNode->removeAllChildren();
}

bool ScienceQueueCell::isOnButton(Touch* touch) const { return isNodeVisible(m_btnSprite) && isTouchInside(m_btnSprite, touch); }

bool ScienceQueueCell::onTouchBegan(Touch* touch, Event*) {
    return isNodeVisible(this) && (isTouchInside(m_touchNode, touch) || isOnButton(touch));
}

void ScienceQueueCell::onTouchEnded(Touch* touch, Event*) {
    constexpr int kSecondLineCard = 2;
    if (isOnButton(touch)) {
        if (const int institute = ScienceController::instituteId())
            openPanel(AcceleratePropsView::create(AcceleratePropsView::kResearch, institute, m_qid));
    } else if (isSecond() && !queues().get2ScienceIsEnable()) {
        CCCommonUtils::checkMonthCardStates(kSecondLineCard, true);
    } else {
        leadInCity([](DozizedoScene& city) { city.onMoveToBuild(buildingTypes::kInstitute); });
    }
}

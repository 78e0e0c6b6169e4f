#include "BuildQueueCell.h"
#include "AcceleratePropsView.h"
#include "Ext/CCCommonUtils.h"
#include "Ext/GUI/ParticleController.h"
#include "Ext/GUI/TipBubbles.h"
#include "Ext/GUI/VQSkeleton.h"
#include "Ext/GUI/fireBorder.h"
#include "Ext/GUI/screenOwner.h"
#include "Ext/GUI/touchTests.h"
#include "Ext/LocalController.h"
#include "Ext/QJCommonUtils.h"
#include "Ext/tell.h"
#include "Ext/utils/written.h"
#include "HireWorkerView.h"
#include "controller/city/FunBuildController.h"
#include "controller/city/buildingFacts.h"
#include "controller/items/ToolController.h"
#include "controller/platform/GATrackingController.h"
#include "controller/platform/SoundController.h"
#include "controller/queue/QueueController.h"
#include "engine/base/convert.h"
#include "engine/host/settings.h"
#include "engine/scene/actions.h"
#include "records/GlobalData.h"
#include "records/alliance/notices.h"
#include "records/data.h"
#include "records/queue/notices.h"
#include "records/store/VipUtil.h"
#include "scene/cropscene/DozizedoBaseScene.h"
#include "view/quests/quests.h"
#include "view/store/store.h"
#include "view/tutorial/tutorial.h"

static std::vector<BuildQueueCell*> s_onScreen;

constexpr float kWorkLoopSeconds = 11;
enum SpeedUpSwitch { kShowsBuilding, kOpensRing, kOpensWindow, kHasButton };  // what a tap on a working builder does

BuildQueueCell::BuildQueueCell() = default;
BuildQueueCell::~BuildQueueCell() { std::erase(s_onScreen, this); }

void BuildQueueCell::bindLayout(const Layout& layout) {
    BIND_MEMBERS(m_Snode, m_iconNode, m_touchNode, m_particleNode, m_timeLabel, m_btnSprite, m_btnText, m_info2Node, m_hand2BG1,
                 m_hand2BG3, m_hand2Label, m_hand3Label, m_info3Node, m_vipInfoLabel, m_touchInfo3);
}

bool BuildQueueCell::init(int qid) {
    if (!load("BuildQueueCell")) return false;
    setName("BuildQueueCell");
    m_qid = qid;
    m_vipInfoLabel->setString(lang(qid == kFirst ? "170333" : "170341"));
    m_speedupSwitch = data().fourKindSpeedupSwitch;
    m_btnSprite->setVisible(m_speedupSwitch == kHasButton);
    m_btnText->setVisible(m_speedupSwitch == kHasButton);
    m_figure = VQSkeletonAnimation::createWithFile(
        qid == kFirst ? "Spine/Dozizedo/BuildQueueCell1.json" : "Spine/Dozizedo/BuildQueueCell2.json", "Dozizedo/feiting.atlas");
    m_Snode->addChild(m_figure, 1);
    play("Lock");
    m_figure->setAnimation(0, "lock", true);

    m_observers.on("buil_queue_usevip", [this] {
        if (m_qid != kFirst) return;
        showBubble(20);
        fireBorder(m_touchInfo3);
    });
    m_observers.on(notice::queueLessonShown, [this] { onGuideShowVipInfo(); });
    m_observers.on(notice::helpReceived, [this](Integer* building) { onRevAllianceHelp(building->getValue()); });
    onEnterFrame(0);
    schedule(&BuildQueueCell::onEnterFrame);
    setTouchClick(true);
    setTouchEnabled(true);
    return true;
}

void BuildQueueCell::onEnter() {
    CCAniNode::onEnter();
    s_onScreen.push_back(this);
}

void BuildQueueCell::onExit() {
    std::erase(s_onScreen, this);
    CCAniNode::onExit();
}

BuildQueueCell* BuildQueueCell::other() const {
    for (BuildQueueCell* cell : s_onScreen)
        if (cell->m_qid == (m_qid == kFirst ? kSecond : kFirst)) return cell;
    return nullptr;
}

void BuildQueueCell::setQid(int qid) {
    if (qid <= 0 || qid == QUEUE_NONE) return;
    m_qid = qid;
    m_iconNode->removeAllChildren();
    const QueueInfo* queue = queues().getQueueInfoById(qid);
    if (!queue || !queue->hasJob()) return;
    icon(m_iconNode, buildingPicture(buildingIds::typeOf(toInt(queue->key))), 55);
}

// --- following the queue

void BuildQueueCell::onEnterFrame(float seconds) {
    const QueueInfo* found = queues().getQueueInfoById(m_qid);
    if (!found) return;
    const double now = data().getWorldTime();
    const bool isRented = found->endTime != 0;
    const int rentLeft = isRented ? int(found->endTime - now) : 0, freeTime = QJCommonUtils::getBuildingFreeTime();
    m_leftTime = int(found->finishTime - now);

    const State state = m_leftTime >= 1 ? kWorking : isRented && found->endTime <= now ? kLocked : kIdle;
    const bool free = state == kWorking && m_leftTime <= freeTime, wasLocked = m_currState == kLocked;
    if (state != m_currState || free != m_isFree) become(state, free, rentLeft);
    if (state == kLocked) return unfoldForLocked();

    if (state == kWorking) {
        showTime();
        if (!free && m_leftTime <= freeTime + 120) addIntroTip();
        if (!free && (m_animElapsed += seconds) >= kWorkLoopSeconds) become(kWorking, false, rentLeft);
    }
    const bool isMark = state == kIdle && rentLeft != m_lastRentLeft && (rentLeft == 86400 || rentLeft == 3600 || rentLeft == 600);
    const bool isLonger = rentLeft > std::exchange(m_lastRentLeft, rentLeft);
    if (isRented && (wasLocked || isLonger || isMark)) remindOfRent(*found, rentLeft);
}

void BuildQueueCell::become(State state, bool free, int rentLeft) {
    static constexpr struct {
        const char *timeline, *animation;
        bool loops;
    } looks[] = {
        {"Untitled", "unlock", true},
        {"Uping", "uping", false},
        {"Lock", "lock", true},
        {"Free", "free", true},
    };
    const State old = std::exchange(m_currState, state);
    m_isFree = free;
    m_animElapsed = 0;
    const auto& look = looks[free ? 3 : state];
    play(look.timeline);
    m_figure->setAnimation(0, look.animation, look.loops);
    if (state != kWorking || free) removeIntroTip();
    if (state == old) return;

    m_firstSeen = kUnknown;
    m_particleNode->removeAllChildren();
    if (state == kLocked) ParticleController::burst(m_particleNode, "QueueGlow_", 2, {}, 0, false);
    if (state == kIdle) m_lastRentLeft = rentLeft;
    if (state == kWorking) {
        setQid(m_qid);
        m_showTime = m_leftTime;
    }
}

// After a speed-up the countdown runs down to the true time: a tenth of the gap a frame, the last ten seconds one by one.
void BuildQueueCell::showTime() {
    const int gap = m_showTime - m_leftTime;
    m_showTime -= gap > 10 ? gap / 10 : gap > 0 ? 1 : gap;
    if (m_writtenTime != m_showTime) {
        m_writtenTime = m_showTime;
        m_timeLabel->setString(written::countdown(m_showTime));
    }
}

// The locked builder offers himself when the first one's state changes; in between the player may fold the column.
void BuildQueueCell::unfoldForLocked() {
    const BuildQueueCell* first = m_qid != kFirst && isRunning() ? other() : nullptr;
    if (!first || m_firstSeen == first->m_currState) return;
    m_firstSeen = first->m_currState;
    if (m_firstSeen == kWorking) {
        setVisible(true);
        if (tools().isHaveToolByID(itemIds::kSecondBuilder) && !std::exchange(queues().hireCardMentioned, true)) showBubble(10);
    }
    if (m_firstSeen == kIdle || m_firstSeen == kWorking) postNotification(notice::queueListUnfolded);
}

// "BuildQueueTime": hours of rent below which the next reminder is due; 0: none was shown yet, -1: there are no more.
void BuildQueueCell::remindOfRent(const QueueInfo& queue, int rentLeft) {
    UserDefault& settings = UserDefault::getInstance();
    const double due = settings.getDoubleForKey("BuildQueueTime"), hours = (queue.endTime - data().getWorldTime()) / 3600;
    const Dictionary* rule =
        LocalController::shared()->getGroupByKey("new_player_guide_settings", kXmlPlayerGuide)->getDictionary("second_worker");
    if (!rule || (due != 0 && due < hours)) return;
    const std::vector<std::string> marks = CCCommonUtils::splitString(rule->getString("k1"), ";");
    const auto passed = std::ranges::find_if(marks, [hours](const std::string& mark) { return toDouble(mark) <= hours; });
    settings.setDoubleForKey("BuildQueueTime", marks.end() - passed > 1 ? toDouble(passed[1]) : -1);
    settings.flush();
    if (passed != marks.end()) blinkRent(rentLeft, float(rule->getDouble("k2")));
}

void BuildQueueCell::blinkRent(int rentLeft, float seconds) {
    m_hand3Label->setString(written::countdown(rentLeft));
    m_info2Node->setVisible(true);
    for (Node* part : std::initializer_list<Node*>{m_hand2BG1, m_hand2BG3, m_hand2Label, m_hand3Label}) {
        part->stopAllActions();
        part->setOpacity(0);
        part->runAction(Sequence::create(FadeIn::create(0.5f), DelayTime::create(seconds / 2), FadeOut::create(0.5f)));
    }
    if (m_qid != kSecond || !isRunning()) return;
    setVisible(true);
    postNotification(notice::queueListUnfolded);
}

// --- bubbles

void BuildQueueCell::addIntroTip() {
    if (m_introTip || buildings().getMainCityLv() <= 4) return;
    const bool isVip = player().vipEndTime > data().getWorldTime();
    if (isVip && (player().vipScore <= 0 || VipUtil::getVipLevel(player().vipScore) > 9)) return;
    AllianceIntroTip* tip = AllianceIntroTip::createAutoAdjust(kTipRight, lang(isVip ? "170350" : "103046"), 360);
    tip->setPositionX(60);
    addChild(m_introTip = tip);
    tip->setAnimationAndPlay(40, 5);
}

void BuildQueueCell::removeIntroTip() {
    if (CCSafeObject<Node> tip = std::exchange(m_introTip, nullptr)) tip->removeFromParent();
}

void BuildQueueCell::showBubble(float seconds) {
    hideBubble();
    m_info3Node->setVisible(true);
    m_bubbleTimer.once(seconds, [this] { hideBubble(); });
}

void BuildQueueCell::hideBubble() {
    fireBorder(m_touchInfo3, false);
    m_info3Node->setVisible(false);
}

void BuildQueueCell::onGuideShowVipInfo() {
    const std::string step = guideStep();
    if (step.empty()) return;
    if (const std::string key = CCCommonUtils::getPropById(step, "buildQueueDialog"); !key.empty()) m_vipInfoLabel->setString(lang(key));
    showBubble(3);
}

void BuildQueueCell::onRevAllianceHelp(int building) {
    const QueueInfo* queue = queues().getQueueInfoById(m_qid);
    if (!queue || !queue->hasJob() || toInt(queue->key) != building) return;
    sounds().playEffects("ui_loteryrwd");
    Node* sparks = Node::create();
    sparks->setScale(0.45f);
    ParticleController::burst(sparks, "MallBagUse_", 3);
    sparks->runAction(Sequence::create(DelayTime::create(2), RemoveSelf::create()));
    addChild(sparks);
}

// --- taps

bool BuildQueueCell::hitsBubble(Touch* touch) { return m_info3Node->isVisible() && isTouchInside(m_touchInfo3, touch); }
bool BuildQueueCell::hitsButton(Touch* touch) { return isNodeVisible(m_btnSprite) && isTouchInside(m_btnSprite, touch); }

bool BuildQueueCell::onTouchBegan(Touch* touch, Event*) {
    return isNodeVisible(this) && (isTouchInside(m_touchNode, touch) || hitsBubble(touch) || hitsButton(touch));
}

void BuildQueueCell::onTouchEnded(Touch* touch, Event*) {
    if (!isVisible()) return;
    const CCSafeObject<BuildQueueCell> kept = this;
    if (hitsBubble(touch)) {
        hideBubble();
        if (m_qid == kFirst) return void(openVip(true));
    }
    sounds().playEffects("city_building");
    tellGuide("BQC_cd");
    const QueueInfo* queue = queues().getQueueInfoById(m_qid);
    if (!queue) return;
    tracking().changeScreen(m_qid == kFirst ? "BuildQ1" : "BuildQ2");
    if (m_currState == kLocked) return offerHire(m_qid);
    if (m_currState == kWorking) return tapWorking(toInt(queue->key), touch);
    if (m_lastRentLeft > 0) blinkRent(m_lastRentLeft, 3);
    tapIdle();
}

void BuildQueueCell::tapWorking(int building, Touch* touch) {
    DozizedoBaseScene* city = DozizedoBaseScene::shown();
    const bool wantsWindow = m_speedupSwitch == kOpensWindow || (m_speedupSwitch == kHasButton && hitsButton(touch));
    if (wantsWindow && !m_isFree) openPanel(AcceleratePropsView::create(AcceleratePropsView::kBuilding, building, m_qid));
    else if (city && city->hasActor(building))
        city->onMoveToBuildAndOpen(building, m_speedupSwitch == kOpensRing && !m_isFree ? kMoveAndOpen : kMoveKeepScale, 0.25f, true);
    else if (!m_isFree) showBuilding(building);
    if (m_isFree) buildings().costCD(building, "", 1, 0);
}

void BuildQueueCell::tapIdle() {
    if (goToNextBuilding() || m_hintPause.isRunning()) return;
    toast("102295");
    m_hintPause.once(1.6f, [] {});
}

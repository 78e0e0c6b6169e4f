// How a building follows its record and its queues: scaffolding, the upgrade arrow, its bubble, its timelines. It only reads them, and
// compares with what it shows, so it is right again after a refusal or a new login.
#include "DozizedoScene.h"
#include "Ext/CCCommonUtils.h"
#include "Ext/GUI/ParticleController.h"
#include "Ext/GUI/PopupViewController.h"
#include "Ext/GUI/screenOwner.h"
#include "Ext/tell.h"
#include "Ext/utils/written.h"
#include "FunBuild.h"
#include "FunBuildState.h"
#include "buildingParts.h"
#include "citySites.h"
#include "controller/city/FunBuildController.h"
#include "controller/city/buildingFacts.h"
#include "controller/city/buildingJobs.h"
#include "controller/city/cityVisit.h"
#include "controller/items/ToolController.h"
#include "controller/platform/SoundController.h"
#include "controller/queue/QueueController.h"
#include "controller/social/FBUtilies.h"
#include "engine/base/convert.h"
#include "engine/scene/actions.h"
#include "records/GlobalData.h"
#include "records/data.h"
#include "records/queue/QueueState.h"
#include "records/troops/HireArmyShop.h"
#include "records/troops/TroopState.h"
#include "view/equipment/equipment.h"
#include "view/hud/UIComponent.h"
#include "view/tutorial/tutorial.h"

using namespace buildingTypes;

void FunBuild::playTimeline(const std::string& name) {
    if (timelines() && timelines()->hasSequence(name)) timelines()->runAnimationsForSequenceNamed(name);
}

// --- work on the building itself

void FunBuild::setTime() {
    const FunBuildInfo* record = m_layoutNode ? info() : nullptr;
    if (!record) return;
    const Work work = !record->hasTimer() ? Work::none : record->goldWait ? Work::paid : Work::scaffolded;
    if (work == m_work) return;
    const Work before = std::exchange(m_work, work);
    removeFunBuildState();
    changeBg();
    showLevel();
    m_arrSpr->setVisible(false);
    constexpr float kTimerHeight = 44;
    if (m_heroTimer) m_heroTimer->setPositionY(foot().y + (work == Work::scaffolded ? kTimerHeight : 0));
    if (work != Work::none) return showUping();
    m_resetPaid.stop();
    if (before == Work::scaffolded) postGuideStep("BU", getType(), "cd");
}

void FunBuild::showUping() {
    if (m_work == Work::paid) {
        m_upEffects = Node::create();
        m_upNode->addChild(m_upEffects);
        addEffects(m_upEffects, "Collection_Loop_", {1, 2, 3, 4}, {getContentSize().width / 2, 100});
        return m_resetPaid.once(60, [this] {  // the answer never came
            if (info()) info()->goldWait = false;
        });
    }
    m_upCCB = BuildCCB::create(buildingRow(getType()).plot);
    m_upCCB->setPosition(foot() - m_corner);
    m_upNode->addChild(m_upCCB);
    // A skin and the wall are drawn over all buildings, and so must their scaffolding be.
    Node* front = getType() == kHeadquarters ? static_cast<DozizedoScene&>(m_city).getCastleSkinSpriteNode() : nullptr;
    if (getType() == kWall) m_upCCB->setNamePos(foot(), m_city.getBatchNode(), kCropsDepth + 189, m_city.getTopLayer(), 0);
    else if (front && !m_spr->isVisible()) m_upCCB->setNamePos(foot(), m_city.getBatchNode(), kCropsDepth + 189, front, 1);
    else
        m_upCCB->setNamePos(
            foot(), m_city.getBatchNode(), getType() == kFarm ? kCropsDepth : kCropsDepth + 189, m_city.getBatchNode(), standingDepth(200));
    playTimeline("Update");
    addFunBuildState(false);
}

void FunBuild::changeBg() {
    if (m_upCCB) m_upCCB->onBuildDelete();
    if (m_upEffects) m_upEffects->removeFromParent();
    m_upCCB = nullptr;
    m_upEffects = nullptr;
}

void FunBuild::onPlayUpEnd(bool fromCreate) {
    const FunBuildInfo* record = m_layoutNode ? info() : nullptr;
    if (!record) return;
    const Plot plot = buildingRow(getType()).plot;
    Node* party = Node::create();
    m_centerNode->addChild(party);
    if (plot == Plot::castle)
        for (Vec2 place : {Vec2(-140, 130), Vec2(0, 300), Vec2(100, 150)}) addEffects(party, "Fireworks_", {1, 2, 3, 4}, place);
    const char* burst = plot == Plot::field ? "CollectionOut03_" : plot == Plot::castle ? "CollectionOut02_" : "CollectionOut01_";
    for (Node* effect : addEffects(party, burst, {1, 2, 4, 5, 6, 7}, {0, plot == Plot::castle ? -100.f : 0.f})) effect->setScale(2);
    party->runAction(Sequence::create(DelayTime::create(4), RemoveSelf::create()));

    if (fromCreate) {
        m_celebration.once(0.6f, [] { sounds().playEffects("city_complete"); });
        return postGuideStep("MC", m_buildId, "2");
    }
    // The controller frees the queue right after this; work that was paid for has none.
    const QueueInfo* job = queues().getQueueInfoById(queues().getQueueQidByKey(std::to_string(m_buildId)));
    const bool ranOut = job && job->finishTime <= data().getWorldTime();
    if (!ranOut) {
        toast("137480", lang(record->name), written::level(record->level));
        sounds().playEffects("ui_buildfinish");
    }
    m_celebration.once(ranOut ? 0.6f : 2.6f, [this] { onStopUpEffect(); });
    if (getType() == kHeadquarters) FBUtilies::appEventCastleLevelUp(record->level);
    postGuideStep("BU", getType(), "cd");
    postGuideStep("MC", m_buildId, "2");
}

void FunBuild::onStopUpEffect() {
    sounds().playEffects("city_complete");
    if (!data().loggedIn || !info()) return;
    if (UIComponent* hud = UIComponent::getInstance()) hud->showFlyCBView(info()->prevExp, info()->powerByLevel[info()->level]);
    m_ballDelay.once(2.1f, [this] { m_city.flyBall(m_buildId); });
}

static bool canStartUpgrade(const FunBuildInfo& record) {
    const ResourceInfo& stock = data().resourceInfo;
    if (stock.wood < record.wood || stock.food < record.food || stock.stone < record.stone || stock.iron < record.iron) return false;
    if (CCCommonUtils::getCurResourceByType(4) < record.silver) return false;
    if (queues().canMakeItemByType(queueTypes::kBuilding, 0) == QUEUE_NONE || !record.isUnLock()) return false;
    // Only a rented builder cares how long it takes, and bonuses are slow to add up.
    if (queues().canMakeItemByType(queueTypes::kBuilding, record.time) == QUEUE_NONE &&
        queues().canMakeItemByType(queueTypes::kBuilding, buildSeconds(record)) == QUEUE_NONE)
        return false;
    for (auto entry : splitText(record.item, "|"))
        if (auto parts = splitText(entry, ";"); parts.size() > 1 && !tools().isItemEnough(toInt(parts[0]), toInt(parts[1]))) return false;
    return true;
}

void FunBuild::onUpdateUpIcon() {
    setTime();
    const FunBuildInfo* record = m_layoutNode ? info() : nullptr;
    if (!record) return;
    m_arrSpr->setVisible(m_lvBG->isVisible() && record->state == buildingState::idle && record->level < maxBuildLevel(getType()) &&
                         canStartUpgrade(*record));
}

// --- the bubble

void FunBuild::addFunBuildState(bool guide) {
    if (m_stateBubble || !m_layoutNode) return;
    if (!(m_stateBubble = FunBuildState::create(m_buildId, guide))) return;
    m_stateBubble->setPosition(foot() + Vec2(0, getType() == kHeadquarters ? 100 : 0));
    m_city.getTopLayer()->addChild(m_stateBubble, m_zOrder);
}

void FunBuild::removeFunBuildState() {
    // It may be the one that asked.
    if (m_stateBubble) m_stateBubble->retainRemoveFromParent();
    m_stateBubble = nullptr;
}

Node* FunBuild::getGuideNode(const std::string& key) const { return m_stateBubble ? m_stateBubble->getGuideNode(key) : nullptr; }
bool FunBuild::isCanRecState() const { return finishedJob(getType()) != QUEUE_NONE; }

void FunBuild::canShowState() {
    setTime();
    const FunBuildInfo* record = m_layoutNode ? info() : nullptr;
    if (!record) return;
    if (m_stateBubble && !m_stateBubble->isUntouched()) return;  // a swipe goes on
    if (!FunBuildState::isNeeded(*record)) removeFunBuildState();
    else if (m_stateBubble) m_stateBubble->refreshSign();
    else addFunBuildState(false);

    if (producer(getType())) return followStore();
    if (queueTypes::ofBuilding(getType()) > 0) followJob();
    if (getType() == kHospital) followWounded();
    if (getType() == kHireCamp) {
        const bool works = record->state == buildingState::upgrading || m_job == Job::running || hireArmyShop().getHireArmyCount() == 0;
        const char* wanted = works ? "work" : "idle";
        if (m_animName != wanted) {
            m_animName = wanted;
            playTimeline(wanted);
        }
    }
}

void FunBuild::followStore() {
    const Job store = !buildings().canShowOutPut(m_buildId) ? Job::none : buildings().canShowMax(m_buildId) ? Job::done : Job::running;
    if (m_job == store) return;
    m_job = store;
    playTimeline(store == Job::none ? "Havest" : "GrowthProcess");
    if (getType() == kAlloyMine || getType() == kFarm) runBuildSpine(store == Job::done && getType() == kAlloyMine ? "stop" : "growth");
}

void FunBuild::followJob() {
    const QueueInfo* queue = queues().getQueueInfoById(runningJob(getType()));
    const Job job = isCanRecState() ? Job::done : queue && queue->isBusy(data().getWorldTime()) ? Job::running : Job::none;
    const Job before = std::exchange(m_job, job);
    if (job == before || getType() == kHospital) return;
    const auto& lines = buildingRow(getType()).timelines;
    playTimeline(job == Job::running                                 ? lines.start
                 : job == Job::none                                  ? lines.idle
                 : before == Job::running || getType() == kTrapWorks ? lines.done
                                                                     : "TrainingLoop");
    m_particles->removeAllChildren();
    if (job == Job::running) showWorkingEffects(*queue);
    if (job == Job::done) showReadyEffects();
    if (getType() == kMissileSilo) {
        if (job != Job::none) setMissileReady(0);
        else if (before == Job::running) showMissiles();  // it was cancelled
    }
    // The tutorial waits for its first soldiers.
    if (job == Job::done && getType() == kInfantryBarracks) {
        if (isInTutorial()) m_city.setUnMoveScence(false);
        postGuideStep("BU", getType(), "cd");
    }
}

void FunBuild::followWounded() {
    int treated = 0, waiting = 0;
    for (auto& [id, wounded] : troopState().treatMap) {
        treated += wounded.heal;
        waiting += wounded.dead;
    }
    const char* wanted = treated > 0 ? "treat" : waiting > 0 ? "Help" : "Default";
    if (m_animName == wanted) return;
    m_animName = wanted;
    playTimeline(wanted);
    m_particles->removeAllChildren();
    const Vec2 place{getContentSize().width / 2, 100};
    if (treated > 0)
        for (Node* effect : addEffects(m_particles, "Treatment_", {1, 2, 3}, place)) effect->setScale(4);
    else if (waiting > 0) addEffects(m_particles, "Treatment1_", {1, 2}, place);
}

// What was ready has been collected.
void FunBuild::onRemoveBuildState() {
    if (m_work == Work::none) removeFunBuildState();
    m_job = Job::none;
    m_particles->removeAllChildren();
    playTimeline(getType() == kArmory && timelines()->hasSequence("Default Timeline") ? "Default Timeline" : "TrainingFadeOut");
    if (getType() == kMissileSilo) setMissileReady(2);
    onPlayParticle();
}

// "423000010;1": its job is done, and with 1 is collected too.
void FunBuild::quickProduceTroop(const std::string& text) {
    const auto parts = splitText(text, ";");
    if (parts.empty() || toInt(parts[0]) != m_buildId || !isCanRecState()) return;
    canShowState();
    if (CCSafeObject<FunBuildState> bubble = m_stateBubble; bubble && parts.size() > 1 && toInt(parts[1]) == 1) bubble->autoClickRecBtn();
}

// --- tips that invite to begin a job

void FunBuild::createTips() {
    auto isIdle = [this] { return info() && info()->state == buildingState::idle && !m_lockSpr; };
    const Vec2 middle = Vec2(getContentSize()) / 2;
    if (getType() == kInstitute && getSite() != 15) {
        auto isDue = [this, isIdle] {
            return isIdle() && queues().getScienceFreeNum() > 0 && (!m_stateBubble || m_stateBubble->sign() == FunBuildState::kNone);
        };
        put(ScieneQueueTip::create(isDue), m_city.getTopLayer(), middle + Vec2(0, 100), m_zOrder);
    }
    if (getType() == kArmory && CCCommonUtils::checkIsOpenByKey("armory_workshop_switch")) {
        auto isDue = [isIdle] { return isIdle() && popups().getCurrViewCount() == 0 && runningJob(kArmory) == QUEUE_NONE; };
        auto open = [this] {
            m_city.lookAt(m_buildId, kMoveCentre);
            openWorkshopOf(m_buildId);
        };
        put(MakeItemTip::create(isDue, open, "icon_material_new.png", 0.3f), m_city.getTopLayer(), middle + Vec2(0, 50), m_zOrder);
    }
}

// --- the tutorial's jobs, which the server never hears of

static void fakeJob(int qid, int type, int itemId, const char* key, int seconds) {
    QueueInfo& queue = queueState().queueMap[qid];
    queue.qid = qid;
    queue.type = type;
    queue.itemId = itemId;
    queue.key = key;
    queue.canHelp = queue.autoFinish = true;
    queue.endTime = queue.helpReduceTime = 0;
    queue.startTime = data().getWorldTime();
    queue.finishTime = queue.startTime + seconds;
}

void FunBuild::onGuideTrain(int which) {
    if (which == 1) fakeJob(4201, 1, 107001, "10700101", guideTrainSeconds());
    else fakeJob(12001, 9, 107200, "10720001", guideTrainSeconds());
    cityVisit().troopCounts[getType()] = guideTrainCount();
    addFunBuildState(true);
    if (popups().getCurrViewCount() > 0) popups().goBackPopupView();
}

void FunBuild::onGuideCure() { fakeJob(5401, queueTypes::kHealing, 1, "103", 2); }

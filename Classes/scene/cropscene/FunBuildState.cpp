#include "FunBuildState.h"
#include "DozizedoBaseScene.h"
#include "Ext/CCCommonUtils.h"
#include "Ext/GUI/ParticleController.h"
#include "Ext/GUI/PopupViewController.h"
#include "Ext/GUI/WindowKit.h"
#include "Ext/GUI/screenOwner.h"
#include "Ext/GUI/touchTests.h"
#include "Ext/QJCommonUtils.h"
#include "Ext/utils/written.h"
#include "buildingParts.h"
#include "controller/alliance/AllianceManager.h"
#include "controller/city/FunBuildController.h"
#include "controller/city/buildingJobs.h"
#include "controller/exploration/PrisonController.h"
#include "controller/platform/GATrackingController.h"
#include "controller/platform/SoundController.h"
#include "controller/queue/QueueController.h"
#include "controller/troops/RescueController.h"
#include "engine/scene/actions.h"
#include "records/GlobalData.h"
#include "records/alliance/AllianceInfo.h"
#include "records/alliance/notices.h"
#include "records/city/notices.h"
#include "records/data.h"
#include "records/hud/notices.h"
#include "records/items/SacrificeInfo.h"
#include "records/quests/notices.h"
#include "records/queue/notices.h"
#include "records/troops/TroopState.h"
#include "view/cityviews/cityviews.h"
#include "view/exploration/exploration.h"
#include "view/tutorial/tutorial.h"

using namespace buildingTypes;

static int secondsUntil(double end) { return end > 0 ? std::max(0, int(end - data().getWorldTime())) : 0; }  // 0: no end

// --- what a building has to tell besides its jobs

static bool hasWage() {
    const AllianceInfo& alliance = *player().allianceInfo;
    return player().isInAlliance() &&
           (alliance.allianceContributionRewardNum > 0 || alliance.allianceWageNum > 0 || alliance.allianceActiveRewardNum > 0);
}

static int waitingForHelp(int type) { return type == kEmbassy && player().isInAlliance() ? player().allianceInfo->helpCount : 0; }

static FunBuildState::Sign newsOf(const FunBuildInfo& record) {
    constexpr int kFewestRescued = 30;
    using enum FunBuildState::Sign;
    const int type = buildingIds::typeOf(record.buildKey);
    if (type == kEmbassy) return hasWage() ? kWage : waitingForHelp(type) > 0 ? kHelp : kNone;
    if (type == buildingTypes::kPrison) return !PrisonController::convicts().empty() ? FunBuildState::kPrison : kNone;
    if (type == kAssistanceCentre) return sacrificeInfo().canFreePray() ? kPrayer : kNone;
    if (record.state != buildingState::idle) return kNone;
    if (type == kRescueStation) {
        return rescues().getCanCollectNum() >= kFewestRescued && !rescues().isCollecting() ? kRescued
               : rescues().hasEnded()                                                      ? kRescueEnded
                                                                                           : kNone;
    }
    return producer(type) && buildings().canShowOutPut(record.buildKey) ? kResource : kNone;
}

bool FunBuildState::isNeeded(const FunBuildInfo& record) {
    if (record.hasTimer()) return !record.goldWait;
    const int type = buildingIds::typeOf(record.buildKey);
    const QueueInfo* job = queues().getQueueInfoById(runningJob(type));
    return (job && secondsUntil(job->finishTime) > 0) || finishedJob(type) != QUEUE_NONE || newsOf(record) != kNone;
}

// --- making it

void FunBuildState::bindLayout(const Layout& layout) {
    BIND_MEMBERS(m_bar, m_bar2, m_freeLabel, m_getProgressNode, m_iconNode, m_msgLabel, m_msgNode, m_timeLabel, m_upNode, onFreeBtnClick,
                 onGetBtnClick, onGongziBtnClick, onHelpBtnClick, onhospitalBtnClick, onPrisonBtnClick, onRecBtnClick, onSacrificeBtnClick,
                 onTreatBtnClick);

    static constexpr const char* pops[kNone][3] = {
        // in the order of the signs
        {"m_freeNode", "m_freeBtn", "m_freeTouchNode"},
        {"m_recNode", "m_recBtn", "m_recIcon"},
        {"m_allianceGongziNode", "m_allianceGongziBtn", "m_gongziIconNode"},
        {"m_helpNode", "m_helpBtn", "m_helpIconNode"},
        {"m_getNode", "m_getBtn", "m_getIconNode"},
        {"m_prisonNode", "m_prisonBtn", "m_prisonIconNode"},
        {"m_sacrificeNode", "m_sacrificeBtn", "m_sacrificeIconNode"},
        {"m_hospitalNode", "m_hospitalBtn", "m_hospitalIconNode"},
        {"m_treatNode", "m_treatBtn", "m_treatIconNode"},
    };
    for (int i = 0; i < kNone; ++i) {
        const Binding<Pop> parts[] = {
            {pops[i][0], &Pop::node},
            {pops[i][1], &Pop::button},
            {pops[i][2], &Pop::icon},
        };
        layout.bind(m_pops[i], parts);
    }
}

bool FunBuildState::init(int buildId, bool guide) {
    m_buildId = buildId;
    m_guide = guide;
    if (!info() || !load("BuildStateView")) return false;
    m_building = info()->hasTimer();
    m_freeLabel->setString(lang("103672"));
    m_msgNode->setVisible(!m_building);
    const char* picture = !m_building                                 ? buildingRow(type()).jobIcon
                          : info()->state == buildingState::upgrading ? "icon_shengji1.png"
                                                                      : "icon_jianzao.png";
    if (*picture) icon(m_iconNode, picture, 96);

    const bool low = buildingRow(type()).plot == Plot::field;
    m_pops[kFree].node->setPositionY(low ? 175 : type() == kZombiePens ? 255 : 195);
    m_pops[kHelp].node->setPositionY(low ? 115 : 195);
    m_pops[kResource].node->setPosition(type() == kOilWell ? Vec2(30, 145) : Vec2(type() == kChipWorks ? -20 : 25, 125));
    if (type() == kWorkshop) m_upNode->setPositionY(m_upNode->getPositionY() - 20);

    // The button lets its touch through, so that the bubble can follow a swipe.
    if (producer(type()) && !m_building) {
        m_pops[kResource].button->setSwallowsTouches(false);
        setTouchEnabled(true);
        m_observers.on("msg_res_get_action", [this](Touch* touch) {
            if (isTouchInside(m_pops[kResource].button, touch)) onGetBtnClick();
        });
    }
    m_observers.on(notice::allianceLeft, [this] { m_helpAsked.clear(); });  // the next one hasn't been asked
    m_observers.on(notice::checkTime, [this](Integer* id) {
        if (id->getValue() == m_buildId) onEnterFrame(0);
    });
    m_tick.every(1, [this] { onEnterFrame(1); });
    onEnterFrame(0);
    return true;
}

FunBuildInfo* FunBuildState::info() const { return buildings().getFunbuildById(m_buildId); }
int FunBuildState::type() const { return buildingIds::typeOf(m_buildId); }

Node* FunBuildState::getGuideNode(const std::string& name) const {
    for (auto [called, sign] : {std::pair("cd", kFree), {"troop", kCollect}, {"collect", kResource}})
        if (name == called && m_sign == sign) return m_pops[sign].button.get();
    return nullptr;
}

// --- the timer

std::vector<const QueueInfo*> FunBuildState::jobs() const {
    std::vector<int> ids;
    if (m_building) ids = {queues().getMinTimeQidByType(queueTypes::kBuilding, std::to_string(m_buildId))};
    else if (type() == kInstitute) queues().getAllQidByType(queueTypes::kResearch, ids);
    else ids = {runningJob(type())};
    std::vector<const QueueInfo*> found;
    for (int qid : ids)
        if (const QueueInfo* queue = queues().getQueueInfoById(qid); queue && (m_building || secondsUntil(queue->finishTime) > 0))
            found.push_back(queue);
    return found;
}

void FunBuildState::onEnterFrame(float seconds) {
    if (!info()) return;
    const auto running = jobs();
    m_turn = std::fmod(m_turn + seconds, 10.f);
    const bool second = running.size() > 1 && m_turn >= 5;
    refreshSign();
    showTimer(running.empty() ? nullptr : running[second], second);
}

void FunBuildState::showTimer(const QueueInfo* job, bool second) {
    const FunBuildInfo& record = *info();
    const double end = job ? job->finishTime : m_building ? record.updateTime : 0;
    const int left = secondsUntil(end);
    m_upNode->setVisible(left > 0 && m_sign != kCollect);
    if (left == 0) return;
    if (job && job->startTime == 0) queues().getQueueInfoById(job->qid)->startTime = data().getWorldTime();
    const double total = job ? end - job->startTime : record.state == buildingState::demolishing ? record.destroyTime : record.time;
    m_timeLabel->setString(written::countdown(left));
    for (Node* bar : {m_bar.get(), m_bar2.get()}) bar->setScaleX(1 - std::min(1.f, left / float(std::max(1., total))));
    m_bar->setColor(second ? Color3B(0, 255, 0) : Color3B(255, 255, 255));
    m_bar->setVisible(m_sign != kFree);
    if (!m_building) m_msgLabel->setString(jobText(*job));
}

std::string FunBuildState::jobText(const QueueInfo& job) const {
    const std::string item = m_guide ? "107300" : std::to_string(QueueController::getItemId(job.key));
    if (type() == kHospital || type() == kRescueStation) return lang("102114");
    if (type() == kMissileSilo) return lang(QJCommonUtils::getMissilePropById(item, "name"));
    const std::string name = CCCommonUtils::getNameById(item);
    if (type() == kHireCamp) return fmt::format("{}   {}", name, job.armyNum);
    if (type() != kTrapWorks && !queueTypes::trains(job.type)) return name;

    const auto& units = type() == kTrapWorks ? troopState().fortMap : troopState().armyMap;
    const auto unit = units.find(item);
    const int count = m_guide ? guideTrainCount() : unit != units.end() ? unit->second.train : 0;
    return fmt::format("{}   {}", name, count);
}

// --- signs

const QueueInfo* FunBuildState::freeJob() const {
    if (!m_building && type() != kInstitute) return nullptr;
    const int free = m_building ? QJCommonUtils::getBuildingFreeTime() : QJCommonUtils::getNewScienceFreeTime();
    for (const QueueInfo* job : jobs())
        if (const int left = secondsUntil(job->finishTime); left > 0 && left <= free) return job;
    return nullptr;
}

std::vector<const QueueInfo*> FunBuildState::jobsToHelp() const {
    if (!player().isInAlliance() || info()->state == buildingState::demolishing) return {};
    auto wanting = jobs();
    std::erase_if(wanting, [this](const QueueInfo* job) {
        using namespace queueTypes;
        const bool helped = job->type == kBuilding || job->type == kHealing || job->type == queueTypes::kResearch || job->type == kForging;
        return !helped || !job->canHelp || secondsUntil(job->finishTime) == 0 || m_helpAsked.contains({job->qid, job->key});
    });
    return wanting;
}

FunBuildState::Sign FunBuildState::dueSign() const {
    constexpr int kHelpAnswerSeconds = 10;
    if (freeJob()) return kFree;
    if (!m_building && finishedJob(type()) != QUEUE_NONE) return kCollect;
    const Sign news = newsOf(*info());
    if (news == kWage) return news;
    if (!jobsToHelp().empty()) return kHelp;
    const bool justHelped = m_helpedAll.first == waitingForHelp(type()) && data().getWorldTime() < m_helpedAll.second + kHelpAnswerSeconds;
    return (news == kResource && m_emptied) || (news == kHelp && justHelped) ? kNone : news;
}

void FunBuildState::refreshSign() {
    if (!info()) return;
    if (const Sign due = dueSign(); due != m_sign) showSign(due);
    if (m_sign == kResource) showResourceProgress();
}

void FunBuildState::showSign(Sign sign) {
    if (m_sign != kNone) {
        m_pops[m_sign].node->stopAllActions();
        m_pops[m_sign].node->setVisible(false);
        m_pops[m_sign].icon->removeAllChildren();
    }
    if ((m_sign = sign) == kNone) return;
    const Pop& pop = m_pops[sign];
    pop.node->setVisible(true);
    if (sign == kFree) {
        for (Node* glow : addEffects(pop.icon, "mianfei_", {1, 2, 3}, {66, 66})) glow->setScale(1.5f);
        return postNotification(notice::questsChanged);
    }
    CCCommonUtils::buildingBubbleAni(pop.node, 0, 5);

    constexpr const char* pictures[] = {
        "", "", "allianceSalary.png", "alliances_help.png", "", "coop.png", "icon_sacrifice.png", "rescue_icon.png", "rescue_icon.png"};
    if (sign == kResource) {
        icon(pop.icon, CCCommonUtils::getResourceIconByType(boostRow(type())->resource), 56);
    } else if (sign == kCollect) {
        const QueueInfo& job = *queues().getQueueInfoById(finishedJob(type()));
        const char* usual = job.type == queueTypes::kMaterials ? "" : buildingRow(type()).readyIcon;
        icon(pop.icon, *usual ? usual : CCCommonUtils::getIcon(std::to_string(QueueController::getItemId(job.key))), 85);
        m_upNode->setVisible(false);
    } else if (Sprite* picture = icon(pop.icon, pictures[sign], 85); sign == kHelp && type() == kHospital && !m_building) {
        pop.icon->addChild(CCLoadSprite::createSprite("Treatment.png"), -1);
        for (Node* glow : addEffects(pop.icon, "rescue_", {1, 2, 3, 4}, picture->getPosition())) glow->setScale(1.5f);
    }
}

// A disc behind the sign tells how full the store is; a full one lights the whole bubble instead.
void FunBuildState::showResourceProgress() {
    constexpr float shares[] = {0.1f, 0.4f, 0.6f, 0.8f, 1};
    const float share = float(buildings().getOutPut(m_buildId)) / float(std::max(1, buildings().getMaxOutPut(m_buildId)));
    const int level = int(std::ranges::upper_bound(shares, share) - shares);
    if (m_progressLevel == level) return;
    m_progressLevel = level;
    m_getProgressNode->removeAllChildren();
    m_pops[kResource].button->setHighlighted(level == 5);
    if (level == 0 || level == 5) return;
    Sprite* disc = CCLoadSprite::createSprite(fmt::format("but_progress{}.png", level));
    disc->setAnchorPoint({0.5f, 0});
    disc->setPosition({0, 23});
    m_getProgressNode->addChild(disc);
}

// --- taps

void FunBuildState::ClickState() {
    if (isCanClick()) m_pops[m_sign].button->sendActionsForControlEvents(ControlEvent::touchUpInside);
}

void FunBuildState::onFreeBtnClick() {
    const QueueInfo* job = freeJob();
    if (!job) return postNotification(notice::speedUpDone);
    if (m_freeAsked.isRunning()) return;
    m_freeAsked.once(1, [] {});
    if (m_building) buildings().costCD(m_buildId, "", 1, 0);
    else queues().finishNow(job->qid);
}

void FunBuildState::onRecBtnClick() {
    if (QueueInfo* job = m_guide ? queues().getQueueInfoById(runningJob(type())) : nullptr) job->finishTime = 0;
    collectTraining(m_buildId, m_guide);
}

void FunBuildState::onHelpBtnClick() {
    if (!info()) return;
    sounds().playEffects("ui_confirm");
    std::vector<int> asking;
    for (const QueueInfo* job : jobsToHelp()) {
        m_helpAsked.emplace(job->qid, job->key);
        asking.push_back(job->qid);
    }
    for (int qid : asking) alliances().callHelp(qid);
    if (const int waiting = waitingForHelp(type()); waiting > 0) {
        m_helpedAll = {waiting, data().getWorldTime()};
        alliances().sendHelpAllToServer();
    }
    refreshSign();
    popups().restUnderFinger();  // the building comes up there
}

void FunBuildState::onGetBtnClick() {
    if (m_sign != kResource) return;
    showSign(kNone);
    m_emptied = isInNewGuide();
    if (data().gameUiVisible) postNotification(notice::showHudButtons);
    onShowGetResParticle();
    buildings().startGetFunBuildProduct(m_buildId);
    postGuideStep("BU", type(), "collect");
}

// Beside the bubble, which is about to go.
void FunBuildState::onShowGetResParticle() {
    Node* holder = Node::create();
    holder->setPosition(getPosition() + (type() == kFarm ? Vec2(20, 45) : Vec2(0, 50)));
    getParent()->addChild(holder, getLocalZOrder());
    addEffects(holder, type() == kFarm ? "foodharvest_" : "Woodharvest_", {1, 2});
    holder->runAction(Sequence::create(DelayTime::create(2), RemoveSelf::create()));
}

void FunBuildState::onPrisonBtnClick() { openPrison(m_buildId); }
void FunBuildState::onGongziBtnClick() { openAllianceRewards(); }

void FunBuildState::onSacrificeBtnClick() {
    if (DozizedoBaseScene* city = DozizedoBaseScene::shown()) city->lookAt(m_buildId, kMoveCentre);
    openWishingWell();
    tracking().changeScreen("Pop_Asstnt");
}

void FunBuildState::onhospitalBtnClick() {
    constexpr int kCollectRescued = 2;
    rescues().toSendCommand(kCollectRescued);
    refreshSign();
}

void FunBuildState::onTreatBtnClick() {
    showSign(kNone);
    openRescue();
}

bool FunBuildState::onTouchBegan(Touch* touch, Event*) {
    if (m_sign != kResource || !isNodeVisible(this) || popups().getCurrViewCount() > 0) return false;
    if (!isTouchInside(m_pops[kResource].button, touch)) return false;
    m_untouched = false;
    onGetBtnClick();
    return true;
}

void FunBuildState::onTouchMoved(Touch* touch, Event*) { postNotification("msg_res_get_action", touch); }

#include "ScienceController.h"
#include "Ext/CCCommonUtils.h"
#include "Ext/CCSafeNotificationCenter.h"
#include "Ext/LocalController.h"
#include "commands/alliance/AllianceServiceCommands.h"
#include "commands/research/ScienceCommands.h"
#include "commands/troops/ArmyCommands.h"
#include "controller/city/FunBuildController.h"
#include "controller/city/cityDefence.h"
#include "controller/items/ToolController.h"
#include "controller/queue/QueueController.h"
#include "engine/base/convert.h"
#include "engine/base/weak.h"
#include "records/alliance/AllianceRecords.h"
#include "records/city/notices.h"
#include "records/core/EffectState.h"
#include "records/data.h"
#include "records/events/notices.h"
#include "records/fillRecord.h"
#include "records/queue/notices.h"
#include "records/research/ScienceField.h"
#include "records/research/notices.h"
#include "records/research/researchRules.h"
#include "records/tutorial/notices.h"

using CCCommonUtils::splitString;

static ScienceController* s_scienceController = nullptr;

ScienceController* ScienceController::getInstance() {
    if (!s_scienceController) s_scienceController = new ScienceController;
    return s_scienceController;
}

void ScienceController::purgeData() {
    if (ScienceController* old = std::exchange(s_scienceController, nullptr)) old->release();
}

ScienceController::ScienceController() {
    for (auto& [id, row] : *LocalController::shared()->getGroupByKey("scienceType")) scienceTypes.push_back(toInt(id.view()));
    std::ranges::sort(scienceTypes);
}

// --- look-ups

int ScienceController::getScienceLevel(int scienceId) const {
    const ScienceItemInfo* science = scienceInfo().find(scienceId);
    return science ? science->level : 0;
}

std::vector<ScienceItemInfo*> ScienceController::running() {
    std::vector<int> busy;
    queues().getAllQidByType(queueTypes::kResearch, busy);
    std::vector<ScienceItemInfo*> sciences;
    for (int qid : busy)
        if (const QueueInfo* queue = queues().getQueueInfoById(qid))
            if (ScienceItemInfo* science = scienceInfo().find(QueueController::getItemId(queue->key))) sciences.push_back(science);
    return sciences;
}

int ScienceController::queueOf(int scienceId) {
    return queues().getQueueQidByKey(QueueController::getKey(scienceId, queueTypes::kResearch));
}
int ScienceController::instituteId() { return std::max(0, buildings().getMaxLvBuildByType(buildingTypes::kInstitute)); }

// --- requests

CommandBase* ScienceController::awaited(CommandBase* request, int scienceId) {
    m_asked.insert(scienceId);
    request->setCallback(CallFunc::create([self = WeakObject<ScienceController>(this), scienceId] {
        if (!self.get()) return;
        self.get()->m_asked.erase(self.get()->m_asked.find(scienceId));
        postNotification(notice::sciencesChanged);
    }));
    postNotification(notice::sciencesChanged);
    return request;
}

bool ScienceController::startResearchScience(int scienceId, int gold) {
    awaited(new ScienceResearchCommand(scienceId, gold), scienceId)->sendAndRelease();
    return true;
}

bool ScienceController::startDirResearchScience(int scienceId) {
    awaited(new ScienceDirectlyCommand(scienceId), scienceId)->sendAndRelease();
    return true;
}

bool ScienceController::startFinishScience(int scienceId, const std::string& queueUuid) {
    sendOrRepeat([=] { return sciences().awaited(new ScienceResearchFinishCommand(scienceId, queueUuid), scienceId); });
    return true;
}

bool ScienceController::costCD(int queueKey, const std::string& itemId) {
    constexpr int kResearchStatistics = 4;
    return queues().costCD(queueKey, itemId, kResearchStatistics);
}

void ScienceController::loadIfMissing() {
    if (!scienceInfo().stateLoaded) (new ScienceDataInitCommand)->sendAndRelease();
}

// --- replies

static void raiseEffect(int effect, int by) {
    if (effect <= 0 || by == 0) return;
    effectState().effectMap[effect] += float(by);
    if (effect == effectIds::kDefence) data().cityDefValue = std::clamp(int(data().cityDefValue) + by, 0, cityDefenceMax());
}

// Whatever reply brings a state, the effects move by what has changed. The first state moves none: the login's effects hold it already.
static void applyScienceState(ScienceItemInfo& science, const Dictionary& state) {
    if (!science.hasState) return science.initItemInfo(state);
    const int valueBefore = toInt(science.para2), levelBefore = science.level;
    const bool wasComplete = science.isComplete();
    science.initItemInfo(state);
    for (const std::string& effect : splitString(science.para1, "|")) raiseEffect(toInt(effect), toInt(science.para2) - valueBefore);

    if (science.level == levelBefore || wasComplete) return;
    if (const ScienceField field(science.tab); field.isComplete())
        for (const std::string& bonus : splitString(field.text("maxEffect"), "|"))
            if (const auto parts = splitString(bonus, ";"); parts.size() > 1) raiseEffect(toInt(parts[0]), toInt(parts[1]));
}

static void takeResearchAmounts(const Dictionary& params) {
    FunBuildController::setGold(params, "gold");
    if (const Dictionary* amounts = params.getDictionary("resource")) data().resourceInfo.setResourceData(amounts);
}

void ScienceController::initScience(const Dictionary& init) {
    scienceInfo().initSelf();
    for (auto& [id, science] : scienceInfo().scienceMap) science.hasState = false;
    scienceInfo().initScienceState(init.getArray("science"));
    allianceState().updateSciences(init.getArray("allianceScience"));
}

void ScienceController::retScienceData(const Dictionary& params) {
    scienceInfo().initSelf();
    // Some servers send it here, not with the alliance.
    allianceState().updateSciences(params.getArray("allianceScience"));
    const Array* states = params.getArray("science");
    if (!states) return;
    scienceInfo().initScienceState(states, applyScienceState);
    postNotification(notice::sciencesCame);
    postNotification(notice::sciencesChanged);
}

void ScienceController::useUpGoods(int scienceId) {
    const ScienceItemInfo* science = scienceInfo().find(scienceId);
    for (const std::string& entry : splitString(science ? science->goodsNeed : "", "|"))
        if (const auto parts = splitString(entry, ";"); parts.size() > 1) tools().useTool(toInt(parts[0]), toInt(parts[1]), false);
}

void ScienceController::setFinishTime(int scienceId, double worldSeconds) {
    if (ScienceItemInfo* science = scienceInfo().find(scienceId)) science->finishTime = worldSeconds;
    postNotification(notice::sciencesChanged);
}

void ScienceController::retResearchScience(const Dictionary& params) {
    const Dictionary* queue = params.getDictionary("queue");
    const Dictionary* job = queue ? queue->getDictionary("itemObj") : nullptr;
    if (queue) queues().addQueueInfo(*queue);
    if (ScienceItemInfo* science = job ? scienceInfo().find(job->getInt("itemId")) : nullptr) {
        science->finishTime = data().changeTime(std::floor(queue->getDouble("updateTime") / 1000));
        useUpGoods(science->scienceId);
        CCCommonUtils::flyHint("science_icon.png", lang("122099"), lang("122100", science->getName(), science->level + 1), 0, 1);
    }
    takeResearchAmounts(params);
    postNotification(notice::sciencesChanged);
}

void ScienceController::takeNewLevel(const Dictionary& state) {
    ScienceItemInfo* science = scienceInfo().find(state.getInt("itemId"));
    if (!science) return;
    const int before = science->level;
    applyScienceState(*science, state);
    updateSciencePower(state.getInt("sciencePower"));
    // A reload has told of it first.
    if (science->level <= before) return;
    postNotification(notice::scienceFinished, Integer::create(science->scienceId));
    onScienceFinish(*science);
}

void ScienceController::retDirResearchScience(const Dictionary& params) {
    takeResearchAmounts(params);
    takeNewLevel(params);
}

void ScienceController::retFinishScience(const Dictionary& params) {
    takeNewLevel(params);
    postNotification(notice::sciencesChanged);
    postNotification(notice::guideTips);
}

void ScienceController::updateSciencePower(int power) {
    if (power < 1) return;
    player().sciencePower = power;
    postNotification(notice::powerGained);
    postNotification(notice::sciencePowerGained);
}

// A row of "info" is a level, its value and its power.
void ScienceController::onScienceFinish(const ScienceItemInfo& science) {
    int gain = 0;
    for (const std::string& row : splitString(CCCommonUtils::getPropById(std::to_string(science.scienceId), "info"), "|")) {
        const auto cells = splitString(row, ";");
        if (cells.size() < 3) continue;
        if (toInt(cells[0]) == science.level - 1) gain = toInt(cells[2]);
        if (toInt(cells[0]) != science.level) continue;
        gain = toInt(cells[2]) - gain;
        break;
    }
    if (gain <= 0) return;
    const std::string text = fmt::format("{}    {}    +{}", lang("121985", science.getName(), science.level), lang("102163"), gain);
    CCCommonUtils::flyHint("science_icon.png", lang("121984"), text, 0, 1);
}

// --- the mad scientist

void ScienceController::updateCrazyScientistData(const Dictionary* visit, bool needShow) {
    if (!visit || visit->getInt("madType") != 0) return;
    m_madType = 0;
    if (const Dictionary* queue = visit->getDictionary("queues")) queues().endFinishQueue(*queue);
    m_startTime = data().changeTime(std::floor(visit->getDouble("buffStartTime") / 1000));
    m_endTime = data().changeTime(std::floor(visit->getDouble("buffEndTime") / 1000));
    if (Array* effects = visit->getArray("activityEffects")) {
        m_crazyEffects.clear();
        eachDictionary(effects, [this](const Dictionary& bonuses) {
            for (auto& [effect, value] : bonuses) m_crazyEffects[toInt(effect.view())] = float(bonuses.getDouble(effect.view()));
        });
    }
    if (visit->has("needShow")) needShow = visit->getInt("needShow") == 1;
    m_hasScientistNews |= needShow;
    postNotification(notice::scientistNews);
}

bool ScienceController::showsScientist() const { return data().getWorldTime() < m_endTime; }

float ScienceController::getCrazyScientistValue(int effectId) const {
    const auto found = m_crazyEffects.find(effectId);
    return isStartAct(m_madType) && found != m_crazyEffects.end() ? found->second : 0;
}

// --- the alliance's research

bool ScienceController::startResearchAllSc(int scienceId) {
    const bool isFree = !findResearchingAlSc();
    if (isFree) (new AllScienceResearchCommand(scienceId))->sendAndRelease();
    else CCCommonUtils::flyHint("", "", lang("115807"), 2);
    return isFree;
}
bool ScienceController::startDonate(int scienceId, int option) {
    (new AllScienceDonateCommand(scienceId, option))->sendAndRelease();
    return true;
}
bool ScienceController::startDonateRefresh(int scienceId) {
    (new AllScienceDonateRefreshCommand(scienceId))->sendAndRelease();
    return true;
}
bool ScienceController::costCDDonate() {
    (new AllScienceDonateCDCommand)->sendAndRelease();
    return true;
}
int ScienceController::getTotalAllScPoints() { return allianceState().scienceLevels(); }
int ScienceController::findResearchingAlSc() { return allianceState().researchedScience(); }

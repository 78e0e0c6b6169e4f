#include "ExploreQuestController.h"
#include "Ext/CCSafeNotificationCenter.h"
#include "Ext/LocalController.h"
#include "HelicopterController.h"
#include "controller/city/FunBuildController.h"
#include "controller/core/RewardController.h"
#include "controller/queue/QueueController.h"
#include "engine/base/convert.h"
#include "engine/base/find.h"
#include "records/data.h"
#include "records/exploration/notices.h"
#include "records/fillRecord.h"

using E = ExploreQuestController;
constexpr Field<E> panelFields[] = {
    {"refreshNeedDiamond", &E::refreshPrice},
    {"refugeeLimit", &E::survivorLimit},
    {"cdgoldk", &E::speedUpFactor},
};
constexpr Field<E> recordFields[] = {
    {"freeRefreshCount", &E::refreshCount},
    {"todayTaskCount", &E::taskCount},
    {"todayTaskCountLimit", &E::taskLimit},
};

void E::requestInitRescueInfor() { (new ExploreRescueCommand("getPanelInfo"))->sendAndRelease(); }

void E::readPanel(const Dictionary& panel, const std::string& method) {
    const bool isStart = method == "startTask", isLeaving = method == "refugeeLeave";
    if (!isLeaving) {
        if (!isStart) missions.clear();
        eachDictionary(panel.getArray("helicopters"), [&](const Dictionary& entry) {
            RescueMission mission = RescueMission::parsexml(entry);
            missions[mission.id] = std::move(mission);
        });
        if (const Dictionary* record = panel.getDictionary("record")) fillRecord(*this, recordFields, *record);
    }
    fillRecord(*this, panelFields, panel);
    if (panel.has("rewards")) setRewardList(panel.getArray("rewards"));
    if (panel.has("refugees")) {
        std::vector<int> before;
        for (const RescuedPeople& each : survivors) before.push_back(each.id);
        survivors.clear();
        newSurvivor = 0;
        eachDictionary(panel.getArray("refugees"), [&](const Dictionary& entry) {
            survivors.push_back(RescuedPeople::parsexml(entry));
            if (method == "giveBonus" && !std::ranges::count(before, survivors.back().id)) newSurvivor = survivors.back().id;
        });
    }
    missionSort();
    postNotification(notice::missionsChanged);
}

const RescueMission* E::mission(int id) const { return findIn(missions, id); }

void E::missionSort() {
    missionOrder.clear();
    for (int state : {RescueMission::kUnderWay, RescueMission::kDone, RescueMission::kReady}) {
        const auto first = long(missionOrder.size());
        for (auto& [id, mission] : missions)
            if (mission.state == state) missionOrder.push_back(id);
        std::stable_sort(missionOrder.begin() + first, missionOrder.end(), [&](int one, int other) {
            return missions[one].color > missions[other].color;
        });
    }
}

bool E::isUnderWay() const {
    return std::ranges::any_of(missions, [](auto& entry) { return entry.second.state == RescueMission::kUnderWay; });
}

// --- survivors

const RescuedPeople* E::survivor(int id) const { return firstWith(survivors, id, &RescuedPeople::id); }

void E::removeSurvivor(int id) {
    if (!std::erase_if(survivors, [id](auto& each) { return each.id == id; })) return;
    postNotification(notice::missionsChanged);
    requestInitRescueInfor();  // he may have brought missions and lists a day
}

bool E::hasRoomFor(int refugee) const { return refugee <= 0 || survivor(refugee) || int(survivors.size()) < survivorLimit; }

missionRules::Effects E::effects() const {
    missionRules::Effects sums;
    for (const RescuedPeople& each : survivors)
        if (each.finishTime > data().getTimeStamp()) missionRules::addEffect(sums, each.effect, each.value);
    return sums;
}

double E::getLvlEffect() const {
    static std::map<int, double> ratios;
    if (ratios.empty()) {
        const CCSafeObject<Dictionary> group = LocalController::shared()->getGroupByKey("reward_bassline");
        for (auto& [id, record] : *group)
            if (auto* row = dynamic_cast<Dictionary*>(record)) ratios.emplace(row->getInt("base_lv"), row->getDouble("amplify_ratio"));
    }
    return valueIn(ratios, buildings().getMainCityLv());
}

// --- rewards and rescued heroes

void E::setRewardList(const Array* lists) {
    m_rewards = Array::create();
    for (size_t i = 0; lists && i < lists->count(); ++i)
        eachDictionary(lists->objectAtIndex(i), [&](Dictionary& reward) { m_rewards->addObject(&reward); });
}

void E::setSavedHeros(const std::string& ids) {
    savedHeroes.clear();
    if (ids == "SOS") return;
    for (std::string_view id : splitText(ids, ","))
        if (!id.empty()) savedHeroes.push_back(toInt(id));
}

// --- requests

ExploreRescueCommand::ExploreRescueCommand(const std::string& method, int id) : CommandBase("helicopter.task"), m_method(method) {
    putParam("method", method);
    if (id >= 0) putParam("id", id);
    m_errors = Errors::hint;
}

// What a list or a collection brings is booked here, whatever has become of the window.
void ExploreRescueCommand::onReply(const Dictionary& params) {
    E& quests = exploreQuests();
    const bool pays = m_method == "giveBonus" || m_method == "refresh";
    if (pays) quests.setRewardList(nullptr);
    FunBuildController::setGold(params, "gold");
    if (Dictionary* queue = params.getDictionary("queue")) queues().addQueueInfo(*queue);
    quests.readPanel(params, m_method);
    if (pays) rewarder().retReward(quests.getRewardList(), false, false);
    if (m_method == "startTask") HelicopterController::pushNotice();
    if (m_method == "refugeeLeave") E::requestInitRescueInfor();  // the reply brings no counts
}

// The list that the player saw is not the server's any more.
void ExploreRescueCommand::undo() {
    if (m_method != "getPanelInfo") E::requestInitRescueInfor();
}

RescueCommand::RescueCommand(Type type) : CommandBase("get.airplane") {
    putParam("type", int(type));
    if (type == kLook) m_errors = Errors::none;
}

void RescueCommand::onReply(const Dictionary& params) {
    if (Dictionary* queue = params.getDictionary("queue")) queues().addQueueInfo(*queue);
    HelicopterController::pushNotice();
    if (const Array* items = params.getArray("reward")) helicopter().setItems(items);
    E& quests = exploreQuests();
    quests.setSavedHeros(params.getString("heroHaved"));
    quests.heroToSave = params.getInt("heroToSave");
    quests.rescueNeedTime = params.getInt("time");
}

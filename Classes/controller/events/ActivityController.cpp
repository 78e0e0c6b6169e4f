#include "ActivityController.h"
#include "Ext/CCCommonUtils.h"
#include "Ext/CCSafeNotificationCenter.h"
#include "Ext/notices.h"
#include "Ext/shorthands.h"
#include "Ext/utils/written.h"
#include "commands/CommandBase.h"
#include "commands/net/LogoutCommand.h"
#include "controller/city/FunBuildController.h"
#include "controller/contests/ScoreEvents.h"
#include "controller/net/NetController.h"
#include "controller/research/ScienceController.h"
#include "engine/base/convert.h"
#include "engine/scene/scheduler.h"
#include "records/account/AccountStore.h"
#include "records/data.h"
#include "records/fillRecord.h"
#include "records/world/worldGrid.h"

constexpr const char *kMergeEvent = "57023", *kStateContest = "57014", *kScientist = "57025";

// --- the list

static bool isListed(const ActivityEventObj& event) {
    using E = ActivityEventObj;
    if (event.new_logic == 1) return true;
    if (event.type == E::kScripted) return event.exchange == "0";
    if (event.type == E::kHalloween) return CCCommonUtils::checkIsOpenByKey("alliance_march_activity_switch");
    return isOneOf(event.type, {E::kStaged, E::kSiege, E::kBoss, E::kGroupPurchase, E::kScientist, E::kTimeOnline, E::kLaunchCentre}) ||
           (event.type >= E::kChristmas && event.type <= E::kMergerContest);
}

void ActivityController::paraseEventObj(const Array* entries) {
    list.clear();
    cards.clear();
    eachDictionary(entries, [this](Dictionary& entry) {
        const CCSafeObject<ActivityEventObj> event = ActivityEventObj::create();
        event->parse(&entry);
        if (event->id == kScientist) {
            madScientist = CCCommonUtils::castDict(entry.objectForKey("madScientist"));
            sciences().updateCrazyScientistData(madScientist, false);
        }
        if (event->type == ActivityEventObj::kMonthCard && event->new_logic != 1) cards.push_back(event);
        else if (isListed(*event)) list.push_back(event);
    });
    std::ranges::stable_sort(cards, std::greater(), &ActivityEventObj::sort);
    sortActivityArr();
}

void ActivityController::sortActivityArr() {
    const int now = data().getWorldTime();
    const auto group = [now](const ActivityEventObj& event) { return event.startTime > now ? 1 : event.endTime >= now ? 0 : 2; };
    std::ranges::stable_sort(list, {}, [&](auto& event) { return std::pair(group(*event), event->startTime); });
    // The entry into a tier of its crates is shown once a contest.
    constexpr const char *kShownTier = "CountryScoreActive", *kShownContest = "NewCountryScoreActive";
    const ActivityEventObj* contest = getActObj(kStateContest);
    if (!contest) return;
    const bool isRunning = group(*contest) == 0;
    if (!isRunning || settings().getDoubleForKey(kShownContest) != contest->endTime) settings().setIntegerForKey(kShownTier, 0);
    if (isRunning) settings().setDoubleForKey(kShownContest, contest->endTime);
}

ActivityEventObj* ActivityController::getActObj(const std::string& id) const {
    const auto found = std::ranges::find(list, id, &ActivityEventObj::id);
    return found == list.end() ? nullptr : found->get();
}

ActivityEventObj* ActivityController::firstOfType(int type) const {
    const auto found = std::ranges::find(list, type, &ActivityEventObj::type);
    return found == list.end() ? nullptr : found->get();
}

ActivityEventObj& ActivityController::anyOfType(int type) const {
    ActivityEventObj* event = firstOfType(type);
    return event ? *event : *ActivityEventObj::create();
}

ActivityController::Events ActivityController::listed() const {
    Events shown = list;
    if (buildings().getMainCityLv() < data().heroActivityBuildingLevel)
        std::erase_if(shown, [](auto& event) { return event->id == "57012" || event->id == "57013"; });
    return shown;
}

std::string ActivityController::getActivityInfo() const {
    const Events shown = listed();
    if (shown.empty()) return "";
    const ActivityEventObj& event = *shown[data().getRand(0, int(shown.size()))];
    const int now = data().getWorldTime();
    if (event.type == ActivityEventObj::kTimeless) return lang("133232");
    if (event.startTime > now) return lang("133001", event.name, written::countdown(event.startTime - now));
    return event.endTime > now ? lang("133002", event.name, written::countdown(event.endTime - now)) : "";
}

bool ActivityController::getMergeActiviySwitch() const {
    const ActivityEventObj* merger = getActObj(kMergeEvent);
    const int now = data().getWorldTime();
    return merger && merger->startTime <= now && now < merger->lastTime;
}

// --- stages

void ActivityController::addActivity(const Dictionary& params) {
    const CCSafeObject<ActivityInfo> stage = ActivityInfo::create();
    stage->parse(params);
    if (stage->endTime < data().getWorldTime()) return;
    m_stages[stage->type] = stage;
    endStages();
    postNotification("activityNumChange");
}

void ActivityController::removeActivity(int kind) {
    if (m_stages.erase(kind)) postNotification("activityNumChange");
}

bool ActivityController::hasActivity(int kind) const {
    const auto stage = m_stages.find(kind);
    return stage != m_stages.end() && data().getWorldTime() < stage->second->endTime;
}

void ActivityController::updateCurrentScore(int kind, double score) {
    const auto stage = m_stages.find(kind);
    if (stage == m_stages.end()) return;
    stage->second->userScore = score;
    postNotification("activityScoreChange");
}

// Comes again when the next one ends.
void ActivityController::endStages(float) {
    const int now = data().getWorldTime();
    std::vector<int> over;
    int next = INT_MAX;
    for (auto& [kind, stage] : m_stages)
        if (now >= stage->endTime) over.push_back(kind);
        else next = std::min(next, stage->endTime);
    for (int kind : over) removeActivity(kind);
    Scheduler::getInstance().unschedule(this, &ActivityController::endStages);
    if (next != INT_MAX) Scheduler::getInstance().schedule(this, &ActivityController::endStages, 0, 0, float(next - now));
}

// --- the window that may open at the start

std::string ActivityController::getRunningPopEvent() const {
    const int now = data().getWorldTime();
    std::string ids;
    for (auto& event : list)
        if (event->popup && ((event->startTime <= now && now <= event->endTime) || (!event->startTime && !event->endTime)))
            ids += event->id + ";";
    return ids;
}

std::string ActivityController::getRandomPopActId() const {
    const std::string ids = getRunningPopEvent();
    const auto pieces = splitText(ids, ";");
    return ids.empty() ? "" : std::string(pieces[data().getRand(0, int(pieces.size()) - 1)]);
}

// --- logins

void ActivityController::loginEventData() {
    if (getActObj("57000") && !current.rankReward->count()) scores().login()->silently()->sendAndRelease();
}

void ActivityController::leaveCKFServer(const Dictionary* farewell) {
    if (!farewell) return;
    postNotification(notice::hideHints);
    Account account = AccountStore::load();
    const auto take = [](const Dictionary* from, const char* key, std::string& value) {
        const std::string told = from ? from->getString(key) : "";
        if (!told.empty() && canBeKept(told)) value = told;
    };
    const Dictionary* server = farewell->getDictionary("serverInfo");
    take(farewell, "uid", account.uid);
    take(server, "ip", account.ip);
    take(server, "zone", account.zone);
    if (server && server->getInt("port") > 0) account.port = server->getInt("port");
    if (server) account.serverId = serverIdOfZone(account.zone);
    AccountStore::save(account);
    net().setServer(account);
    LogoutCommand::reloadNow();
}

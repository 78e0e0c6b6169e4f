#include "AchievementController.h"
#include "Ext/CCCommonUtils.h"
#include "Ext/CCSafeNotificationCenter.h"
#include "Ext/JsonConverters.h"
#include "Ext/LocalController.h"
#include "Ext/javaMethods.h"
#include "Ext/tell.h"
#include "commands/Request.h"
#include "controller/city/FunBuildController.h"
#include "controller/core/RewardController.h"
#include "controller/events/GCMRewardController.h"
#include "controller/platform/AppLibHelper.h"
#include "engine/base/convert.h"
#include "records/account/notices.h"
#include "records/data.h"
#include "records/fillRecord.h"
#include "records/lord/notices.h"
#include "records/quests/notices.h"

using A = AchievementInfo;

AchievementController::AchievementController() {
    CCSafeNotificationCenter::getInstance()->addObserver(this, &AchievementController::onPlatformAnswered, notice::platformAnswered);
}
AchievementController::~AchievementController() { CCSafeNotificationCenter::getInstance()->removeAllObserver(this); }

void AchievementController::onPlatformAnswered(Ref* answer) {
    const auto* json = dynamic_cast<String*>(answer);
    const Dictionary* message = json ? CCJSONConverter::sharedConverter()->dictionaryFrom(json->str()) : nullptr;
    if (message && message->getString("msgId") == "login_sucess_google") postCompleteAchievementToGoogle();
}

// --- requests

void AchievementController::getDataFromServer() {
    CommandBase* request = Request::make("achieve.ls");
    request->onReply([this](const Dictionary& params) {
        listReceived = true;
        updateAchievement(params.getArray("list"));
        updateMyMedalInfo();
        if (m_platformPostPending) postCompleteAchievementToGoogle();
    });
    request->withHint()->sendAndRelease();
}

void AchievementController::getMedalDataFormServer() {
    CommandBase* request = Request::make("medal.list");
    request->onReply([this](const Dictionary& params) { initMedalInfo(params.getArray("medal")); });
    request->withHint()->sendAndRelease();
}

void AchievementController::firstOpenPopup() {
    if (std::exchange(m_needFind, false)) Request::make("achieve.find")->silently()->sendAndRelease();
}

void AchievementController::changePlayerMedalId(const std::string& id) {
    CommandBase* request = Request::make("medal.save");
    request->undo([worn = std::exchange(data().medal, id)] {
        data().medal = worn;
        postNotification(notice::medalGained);
    });
    request->withHint()->with("medal", id)->sendAndRelease();
    postNotification(notice::medalGained);
}

CommandBase* AchievementController::getReward(const std::string& id) {
    doWhenComplete(id);
    CommandBase* request = Request::make("achieve.reward");
    request->onReply([this, id](const Dictionary& params) {
        if (Array* reward = params.getArray("reward")) {
            toastText(rewarder().flyReward(rewarder().retRewardArr(reward)));
            gcmRewards().retReward2(reward, true);
        }
        A& step = bySeries[getKeyByItemId(id)];
        if (step.id != id) step.initData(id);
        step.state = A::kTaken;
        rewarded.insert(id);
        // Before the next step takes its place.
        updateMyMedalInfo();
        updateAchievement(params.getDictionary("next"), false);
        postNotification(notice::achievementsChanged);
        if (params.has("medal")) data().medal = params.getString("medal");
    });
    // What is known of it may be old.
    request->undo([this] { getDataFromServer(); });
    return request->withHint()->with("id", id);
}

// --- achievements

std::string AchievementController::getKeyByItemId(const std::string& id) { return CCCommonUtils::getPropById(id, "series"); }

// Of a series, the step that can be seen, isn't claimed, and comes first; when all are claimed, the last one.
static bool comesBefore(const A& fresh, const A& known) {
    if (!fresh.isVisible()) return false;
    const bool isTaken = fresh.state == A::kTaken, wasTaken = known.state == A::kTaken;
    return !known.isVisible() || (!isTaken && wasTaken) || (!isTaken && !wasTaken && fresh.show < known.show) ||
           (isTaken && wasTaken && fresh.show >= known.show);
}

void AchievementController::updateAchievement(const Dictionary* sent, bool notify) {
    const std::string id = sent ? sent->getString("id") : "", series = getKeyByItemId(id);
    if (series.empty()) return;
    A step;
    step.initData(id);
    step.updateData(*sent);
    if (step.state == A::kTaken) rewarded.insert(id);
    const auto known = bySeries.find(series);
    if (known != bySeries.end() && known->second.id != id && !comesBefore(step, known->second)) return;
    bySeries[series] = step;
    if (notify) postNotification(notice::achievementsChanged);
}

void AchievementController::updateAchievement(const Array* sent) {
    eachDictionary(sent, [this](const Dictionary& each) { updateAchievement(&each, false); });
    postNotification(notice::achievementsChanged);
}

std::vector<std::string> AchievementController::getVisbleAchievement() const {
    std::vector<std::string> series;
    for (auto& [name, step] : bySeries)
        if (step.isVisible()) series.push_back(name);
    return series;
}

float AchievementController::getAchieveProgress() const {
    const size_t total = LocalController::shared()->getGroupByKey("achievement")->count();
    const auto waiting = std::ranges::count(bySeries, int(A::kComplete), [](auto& entry) { return entry.second.state; });
    return total ? float(std::min(total, size_t(waiting) + rewarded.size())) / float(total) : 0;
}

int AchievementController::claimable() const {
    return int(std::ranges::count_if(bySeries, [](auto& entry) { return entry.second.state == A::kComplete && entry.second.isVisible(); }));
}

// --- medals

constexpr int kFirstOwnedLevel = 3;

static AchievementController::Medals allMedals() {
    AchievementController::Medals medals;
    for (auto& [id, record] : *LocalController::shared()->getGroupByKey("medal"))
        medals[std::string(id.view())].initData(std::string(id.view()));
    return medals;
}
static MedalInfo& medalOf(AchievementController::Medals& medals, const std::string& id) {
    const auto [medal, isNew] = medals.try_emplace(id);
    if (isNew) medal->second.initData(id);
    return medal->second;
}

void AchievementController::updateMyMedalInfo() {
    for (auto& [series, step] : bySeries) {
        if (step.medal.empty()) continue;
        MedalInfo& medal = medalOf(myMedals, step.medal);
        medal.level = std::max(medal.level, step.state == A::kTaken ? step.level : step.level - 1);
        medal.owned |= medal.level >= kFirstOwnedLevel;
    }
    postNotification(notice::medalGained);
}

static void readMedals(AchievementController::Medals& medals, const Array* sent) {
    medals = allMedals();
    eachDictionary(sent, [&](const Dictionary& each) {
        if (each.getString("id").empty()) return;
        MedalInfo& medal = medalOf(medals, each.getString("id"));
        medal.level = each.getInt("level");
        medal.owned = true;
    });
}
void AchievementController::initMedalInfo(const Array* sent) {
    readMedals(myMedals, sent);
    updateMyMedalInfo();
}
void AchievementController::getOtherMedalInfo(const Array* sent) { readMedals(otherMedals, sent); }

std::vector<std::string> AchievementController::getOtherMedalInfo() const {
    std::vector<std::string> ids;
    for (auto& [id, medal] : otherMedals) ids.push_back(id);
    return ids;
}
std::vector<std::string> AchievementController::getMyMedalInfo() const {
    std::vector<std::string> ids;
    for (auto& [id, medal] : myMedals)
        if (!id.empty() && medal.level > 0) ids.push_back(id);
    return ids;
}

std::string AchievementController::getMedalIconName(const std::string& medal, int) {
    return medal.empty() ? "" : CCCommonUtils::getPropById(medal, "icon_main") + ".png";
}

std::vector<AchievementController::Glow> AchievementController::getMedalIconColor(const std::string& id) const {
    const auto medal = myMedals.find(id);
    if (medal == myMedals.end()) return {};
    auto glow = [](std::initializer_list<int> bytes) {
        Glow colours{};
        std::ranges::transform(bytes, colours.begin(), [](int byte) { return float(byte) / 255; });
        return colours;
    };
    switch (medal->second.iconSub) {
        case 1: return {glow({0, 150, 255, 100, 0, 0, 5, 0}), glow({0, 150, 255, 100, 0, 0, 5, 0})};
        case 2: return {glow({100, 50, 255, 100, 0, 0, 0, 0}), glow({55, 35, 255, 100, 0, 0, 10, 0})};
        default: return {glow({255, 100, 0, 100, 0, 0, 0, 0}), glow({200, 50, 0, 100, 5, 0, 10, 0})};
    }
}

// --- the platform's achievements

template <class... Args> static void runOnPlatform(const JavaMethod& method, const Args&... arguments) {
    if (data().publishRegion == "market_global") JavaBridge::getInstance().run(method, arguments...);
}

void AchievementController::doOpenGooglePlay() { runOnPlatform(java::googlePlus::openLeaderBoards); }
void AchievementController::doOpenGooglePlayAchievement() { runOnPlatform(java::googlePlus::openAchievements); }
void AchievementController::doWhenComplete(const std::string& id) {
    runOnPlatform(java::googlePlus::unlockAchievements, CCCommonUtils::getPropById(id, "gp_id"));
}

void AchievementController::postCompleteAchievementToGoogle() {
    if (data().publishRegion != "market_global") return;
    m_platformPostPending = !listReceived;
    if (!listReceived) return;
    AppLibHelper::updatePlatformScore(buildings().getMainCityLv());
    for (const std::string& id : rewarded) doWhenComplete(id);
}

#include "RequestRoad.h"
#include "Ext/CCAsyncTask.h"
#include "Ext/DebugHelper.h"
#include "Ext/javaMethods.h"
#include "PushBase.h"
#include "controller/platform/loadingRecords.h"
#include "engine/base/clock.h"
#include "engine/scene/scheduler.h"
#include "records/GlobalData.h"

constexpr long kPatience = 30;  // seconds for a reply
constexpr float kCheckInterval = 5, kDrainInterval = 0.5f;

static long seconds() { return long(gameClock::now()); }
static bool passesBeforeLogin(const std::string& name) { return name == "login" || name == "login.init"; }

bool RequestRoad::isConnectedToNetwork() { return JavaBridge::getInstance().call(java::notices::isNetworkAvailable, false); }
bool RequestRoad::isWifiEnabled() { return JavaBridge::getInstance().call(java::notices::isWifiEnabled, false); }

// --- duplicates

// Values of other kinds, and those of different kinds, never count as equal.
static bool isSame(Ref* a, Ref* b) {
    const auto pair = [&]<class T>(T*) { return std::pair(dynamic_cast<T*>(a), dynamic_cast<T*>(b)); };
    if (auto [x, y] = pair((Integer*)nullptr); x && y) return x->getValue() == y->getValue();
    if (auto [x, y] = pair((Bool*)nullptr); x && y) return x->getValue() == y->getValue();
    if (auto [x, y] = pair((String*)nullptr); x && y) return x->str() == y->str();
    if (dynamic_cast<Float*>(a) || dynamic_cast<Float*>(b)) return false;
    if (auto [x, y] = pair((Double*)nullptr); x && y) return x->getValue() == y->getValue();
    return false;
}

static bool isDuplicateOf(const CommandBase& request, const CommandBase& older) {
    if (request.getCheckType() == kSendAlways || request.getCommand() != older.getCommand()) return false;
    if (request.getCheckType() == kOncePerName) return true;
    const Dictionary* wanted = request.getCheckDict();
    if (!older.getData()) return !wanted;
    if (!wanted) return false;
    return std::all_of(wanted->begin(), wanted->end(), [&](auto& entry) {
        const std::string_view key = entry.first.view();
        return key == "cmdBaseTime" || isSame(entry.second, older.getData()->objectForKey(key));
    });
}

bool RequestRoad::isDuplicate(const CommandBase& request) const {
    const auto isOlder = [&](auto& older) { return isDuplicateOf(request, *older); };
    return std::any_of(m_pending.begin(), m_pending.end(), isOlder) || std::any_of(m_sent.begin(), m_sent.end(), isOlder);
}

// --- there

void RequestRoad::send(CommandBase* request) {
    if (!request || isDuplicate(*request)) return;
    const std::string& name = request->getCommand();
    if (!isConnected()) {
        m_pending.emplace_back(request);
        drainSoon();
        if (!m_connecting) doConnect();
        return;
    }
    if (!isLoggedIn() && !passesBeforeLogin(name)) {
        m_pending.emplace_back(request);
        drainSoon();
        return;
    }
    if (getIsLogout() && name != "login") return;
    if (name == "login") recordFirstLogin();
    m_sending = true;
    request->setRecieve(false);
    request->setTimeSended(seconds());
    m_sent.emplace_back(request);
    transmit(*request);
    m_sending = false;
}

void RequestRoad::recordFirstLogin() {
    if (std::exchange(m_loginRecorded, true)) return;
    recordLoginStep("0");
    GlobalData::shared()->loginSendTime = GlobalData::shared()->getWorldTime();
}

// One timer while anything waits: requests leave in their order, whatever came between them and the line.
void RequestRoad::drainSoon() {
    if (!Scheduler::getInstance().isScheduled(this, &RequestRoad::onSendPendRequest))
        Scheduler::getInstance().schedule(this, &RequestRoad::onSendPendRequest, kDrainInterval);
}

void RequestRoad::onSendPendRequest(float) {
    if (m_pending.empty()) return Scheduler::getInstance().unschedule(this, &RequestRoad::onSendPendRequest);
    if (!isConnected() || !isLoggedIn()) return;
    CCSafeObject<CommandBase> first = m_pending.front();
    m_pending.pop_front();
    first->send();
}

// --- and back

void RequestRoad::handleRecieve(Dictionary* reply) {
    if (!reply) return;
    printDebugKeyValue("CMD", reply->getString("cmd"));
    // A handler may send and fail others.
    const Requests asked = m_sent;
    for (auto& request : asked) {
        const auto stillWaits = [&] { return std::find(m_sent.begin(), m_sent.end(), request); };
        if (stillWaits() == m_sent.end() || !request->onHandleRecieve(reply)) continue;
        if (auto place = stillWaits(); place != m_sent.end()) m_sent.erase(place);
        return;
    }
    PushBase::handleResponse(reply);
}

static void failLater(const CCSafeObject<CommandBase>& request) {
    callLater([request] { request->callFail(NetResult::create(NetResult::kNoReply)); });
}

void RequestRoad::clearRequestQueue() {
    for (auto& request : std::exchange(m_pending, {})) failLater(request);
}

void RequestRoad::failSent() {
    Scheduler::getInstance().unschedule(this, &RequestRoad::checkSendTimeout);
    for (auto& request : std::exchange(m_sent, {}))
        if (request->asksAgain()) m_pending.push_back(request);
        else failLater(request);
    drainSoon();
}

void RequestRoad::forgetRequests() {
    m_pending.clear();
    m_sent.clear();
    m_loginRecorded = false;
}

void RequestRoad::cancelForTarget(const Ref* target) {
    const auto isOf = [&](CallFunc* callback) { return callback && callback->getTarget() == target; };
    for (const Requests* list : {&m_pending, &m_sent}) {
        for (auto& request : *list) {
            if (isOf(request->getSuccessCallback())) request->setSuccessCallback(nullptr);
            if (isOf(request->getFailCallback())) request->setFailCallback(nullptr);
        }
    }
}

void RequestRoad::checkSendTimeout(float) {
    bool delayed = false;
    Requests lost;
    const long oldest = seconds() - kPatience;
    for (auto place = m_sent.begin(); place != m_sent.end();) {
        CCSafeObject<CommandBase> request = *place;
        // Whoever is logged out waits for nothing else.
        const bool counts = !getIsLogout() || request->getCommand() == "login";
        if (request->getTimeSended() >= oldest || !counts) {
            ++place;
            continue;
        }
        place = m_sent.erase(place);
        // Answered, but by a reply that it didn't want.
        if (request->getRecieve()) delayed = true;
        else lost.push_back(request);
    }
    const bool waitsToPlay = !isLoggedIn() && std::ranges::any_of(lost, [](auto& each) { return passesBeforeLogin(each->getCommand()); });
    // The login's data are asked for first: those who fail want them too, and once is enough.
    const auto isInit = [](auto& each) { return each->getCommand() == "login.init"; };
    for (auto& request : lost)
        if (isInit(request)) callLater([request] { request->send(); });
    std::erase_if(lost, isInit);
    for (auto& request : lost) failLater(request);
    if (waitsToPlay) loginUnanswered();
    if (delayed) noticeDelay();
}

// --- a new connection

void RequestRoad::resume() {
    m_connecting = m_changingServer = false;
    Scheduler::getInstance().schedule(this, &RequestRoad::checkSendTimeout, kCheckInterval);
    if (!std::exchange(m_firstReconnect, true)) {
        // What had been sent goes again, before what came later.
        m_pending.splice(m_pending.begin(), m_sent);
        drainSoon();
    }
    const auto login = std::find_if(m_pending.begin(), m_pending.end(), [](auto& request) { return request->getCommand() == "login"; });
    if (login != m_pending.end()) {
        CCSafeObject<CommandBase> request = *login;
        m_pending.erase(login);
        callLater([request] { request->send(); });
    } else if (!getIsLogout()) {
        makeLogin()->sendAndRelease();
    }
}

/*
 * Holds the one shared record of the game's state, its clock and a few stored settings. shared()
 * creates the record on demand, purgeData() drops it, and restart() does both while carrying a
 * handful of login fields over. Other code can hang its own data on it through numbered slots,
 * which go with the record while their numbers stay valid. The clock rests on the server's time
 * from setWorldTime, advanced by the device's clock; the other time methods derive from it.
 */
#include "GlobalData.h"
#include "Ext/CCSafeNotificationCenter.h"
#include "engine/base/clock.h"
#include "engine/base/convert.h"
#include "engine/base/random.h"
#include "engine/host/settings.h"
#include "records/core/notices.h"
#include <climits>

GlobalData* GlobalData::m_sharedInstance = nullptr;
bool GlobalData::s_isGooglePlayAvailable = false;
std::atomic<bool> g_isInDataParsing{false};
std::atomic<bool> g_isInLoadingScene{false};
bool g_useSmallLogin = false;
std::string g_durloading_commandlist;

// Values outside the range of int end at its limits, where a plain cast would be undefined.
static int toWholeInt(double value) { return int(std::clamp<long long>(saturated(value), INT_MIN, INT_MAX)); }

GlobalData::GlobalData() { initRand(); }
GlobalData::~GlobalData() = default;

GlobalData* GlobalData::shared() {
    if (!m_sharedInstance) {
        m_sharedInstance = new GlobalData();
        g_isInDataParsing = false;
    }
    return m_sharedInstance;
}

std::shared_ptr<void>& GlobalData::slot(size_t index) {
    auto& slots = shared()->m_slots;
    // The list grows on demand: asking for slot 3 of a list of two makes four, the new ones empty.
    if (index >= slots.size()) slots.resize(index + 1);
    return slots[index];
}
size_t GlobalData::newSlotIndex() {
    // The counter belongs to the program and not to the record, so a number stays unique and
    // usable after a purge.
    static size_t count = 0;
    return count++;
}

void GlobalData::purgeData() {
    // Listeners are told while the old record is still in place and can be read.
    postNotification(notice::recordsCleared);
    // The pointer is cleared before the release, so a call of shared() during the destruction
    // makes a new record and does not return the dying one.
    if (GlobalData* old = std::exchange(m_sharedInstance, nullptr)) old->release();
}

GlobalData* GlobalData::restart() {
    // A field that must survive a restart has to be named here; the others start afresh.
    auto kept = [](auto& data) {
        return std::tie(data.publishRegion,
                        data.versionName,
                        data.platformUid,
                        data.gcmRegisterId,
                        data.fromCountry,
                        data.selectedServerId,
                        data.cityArtSet,
                        data.loginSentFlag,
                        data.newInvite);
    };
    // This extra hold keeps the old record alive through purgeData until its fields have been
    // copied.
    CCSafeObject<GlobalData> old = shared();
    purgeData();
    kept(*shared()) = kept(*old);
    return shared();
}

// With a server base of 1000, a device base of 500 and a device clock of 512.5 the result is
// 1012.5, which getTimeStamp cuts to 1012.
double GlobalData::getExactTimeStamp() const { return serverBaseTime + (gameClock::wall() - deviceBaseTime); }
int GlobalData::getTimeStamp() const { return toWholeInt(std::floor(getExactTimeStamp())); }
int GlobalData::getWorldTime() const { return toWholeInt(getTimeStamp() + timeZone * 3600.0); }

void GlobalData::setWorldTime(int utcSeconds, int zoneHours) {
    serverBaseTime = utcSeconds;
    deviceBaseTime = toWholeInt(gameClock::wall());
    timeZone = zoneHours;
}

// Zero and negative times mean no time and give 0, instead of being shifted by the zone into a
// seemingly real one.
int GlobalData::changeTime(double utcSeconds) const { return utcSeconds > 0 ? toWholeInt(utcSeconds + timeZone * 3600.0) : 0; }
double GlobalData::renewTime(double worldMilliseconds) const { return worldMilliseconds - timeZone * 3600000.0; }

void GlobalData::initRand() { randomScale = 1; }
// The end is excluded: getRand(0, 6) gives 0 to 5.
int GlobalData::getRand(int least, int end) { return randomInt(least, end - 1); }

int GlobalData::getStageDifficult() {
    // A negative value means not read yet, so the settings are asked at the first call and the
    // setter keeps both in step.
    if (m_stageDifficulty < 0) m_stageDifficulty = UserDefault::getInstance().getIntegerForKey("StageDifficult");
    return m_stageDifficulty;
}
void GlobalData::setStageDifficult(int difficulty) {
    m_stageDifficulty = difficulty;
    UserDefault::getInstance().setIntegerForKey("StageDifficult", difficulty);
}

bool GlobalData::checkSpecialHeroPic(const std::string& pic) const {
    return pic == "g063" || pic == "g026" || pic == "g044" || pic == "g061" || pic == "g062";
}

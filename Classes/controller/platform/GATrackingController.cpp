/*
 * Sends events, screen changes and timings to the analytics tracker, and holds what has to be
 * remembered between calls: the category, the last screen and the timings still running. The
 * CCCommonUtils functions sit on top and ask isGaEvent before they send. The controller's own
 * sendEvent and timings ask no switch, while changeScreen checks one itself.
 */
#include "GATrackingController.h"
#include "Ext/DebugHelper.h"
#include "Ext/LocalController.h"
#include "Ext/javaMethods.h"
#include "Ext/staticDefaults.h"
#include "engine/base/clock.h"
#include "engine/host/settings.h"
#include <ctime>

static JavaBridge& java_() { return JavaBridge::getInstance(); }
static long long milliseconds() { return static_cast<long long>(gameClock::now() * 1000); }

// Start and end of a timing meet through this key, so both must give the same three texts.
static std::string timingKey(const std::string& category, const std::string& name, const std::string& label) {
    return category + analytics::kTimingSeparator + name + analytics::kTimingSeparator + label;
}

GATrackingController* GATrackingController::getInstance() {
    static GATrackingController* tracker = new GATrackingController;
    return tracker;
}

GATrackingController::GATrackingController() : m_category(analytics::kDefaultCategory), m_screen(analytics::kNoScreen) {}

void GATrackingController::sendEvent(const std::string& category, const std::string& action, const std::string& label, long long value) {
    java_().run(java::tracker::sendEvent, category, action, label, value);
}
void GATrackingController::sendEvent(const std::string& action, const std::string& label, long long value) {
    sendEvent(m_category, action, label, value);
}

void GATrackingController::changeScreen(const std::string& name) {
    // m_screen changes only when a screen is really reported. A screen passed over while the
    // switch is off can therefore still be reported later.
    if (!CCCommonUtils::isGaEvent("10002") || name.empty() || name == analytics::kNoScreen || name == m_screen) return;
    // An unknown name is only logged; it is reported like the others.
    if (!analytics::isKnownScreen(name)) printBackTraceTolog("No such GA screen!");
    m_screen = name;
    java_().run(java::tracker::changeScreenView, name);
}

void GATrackingController::startTiming(const std::string& category, const std::string& name, const std::string& label) {
    // emplace leaves a running timing alone: starts at 1000 and 3000 with an end at 5000 report
    // 4000.
    m_timings.emplace(timingKey(category, name, label), milliseconds());
}

void GATrackingController::endTiming(const std::string& category, const std::string& name, const std::string& label) {
    auto timing = m_timings.find(timingKey(category, name, label));
    if (timing == m_timings.end()) return;
    java_().run(java::tracker::sendTiming, category, milliseconds() - timing->second, name, label);
    // Erased only after its start was read, and then the same key can be timed afresh.
    m_timings.erase(timing);
}

void GATrackingController::initUserServer(const std::string& tag) { java_().run(java::tracker::initUserServer, tag); }
void GATrackingController::changeUserServer(const std::string& tag) { java_().run(java::tracker::changeUserServer, tag); }
void GATrackingController::resetCategory() { m_category = analytics::kDefaultCategory; }

bool CCCommonUtils::isGaEvent(const std::string& id) {
    // A missing entry counts as off, and an entry is off only if "open" is exactly "0".
    Dictionary* entry = LocalController::shared()->getGroupByKey("ga_event")->getDictionary(id);
    return entry && entry->getString("open") != "0";
}

bool CCCommonUtils::getGAEventInfo(const std::string& id, const std::string& attribute, std::string& out) {
    // isGaEvent also proves that the entry exists, which the next line relies on. When this
    // returns false, `out` is left as it was.
    if (id.empty() || attribute.empty() || !isGaEvent(id)) return false;
    out = LocalController::shared()->getGroupByKey("ga_event")->getDictionary(id)->getString(attribute);
    return true;
}

void CCCommonUtils::addGAEvent(const std::string& category, const std::string& action, int value, const std::string& id) {
    if (!id.empty() && !isGaEvent(id)) return;
    if (!category.empty() && !action.empty() && value != 0) tracking().sendEvent(category, action, "", value);
}

// Three clicks in one day send three "_click" events and one "_num". The day is kept in the local
// settings under `key` and follows the device's time zone.
void CCCommonUtils::addGAEvent(const std::string& key, const std::string& name, const std::string& id) {
    if (!id.empty() && !isGaEvent(id)) return;
    time_t now = time_t(gameClock::wall());
    tm parts;
    localtime_r(&now, &parts);
    char today[16];
    std::strftime(today, sizeof today, "%Y%m%d", &parts);
    // The switch was already asked above, hence the empty id.
    addGAEvent(name + "_click", "click", 1, "");
    if (UserDefault::getInstance().getStringForKey(key) == today) return;
    UserDefault::getInstance().setStringForKey(key, today);
    addGAEvent(name + "_num", "click", 1, "");
}

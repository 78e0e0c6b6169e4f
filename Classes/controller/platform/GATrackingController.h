#pragma once
// What players do, told to the analytics tracker of the app's Java part. Switches of the configuration group "ga_event" gate it.
#include <map>
#include <string>

class GATrackingController {
public:
    static GATrackingController* getInstance();

    void sendEvent(const std::string& category, const std::string& action, const std::string& label, long long value);
    void sendEvent(const std::string& action, const std::string& label = {}, long long value = 0);  // in the current category
    void changeScreen(const std::string& name);
    void startTiming(const std::string& category, const std::string& name, const std::string& label);  // the first start counts
    void endTiming(const std::string& category, const std::string& name, const std::string& label);
    void initUserServer(const std::string& tag);  // "S" and the server's number
    void changeUserServer(const std::string& tag);

    // --- for features to come; nobody uses these yet
    void setCategory(const std::string& category) { m_category = category; }
    void resetCategory();

private:
    GATrackingController();
    std::string m_category, m_screen;
    std::map<std::string, long long> m_timings;  // milliseconds of the start
};
inline GATrackingController& tracking() { return *GATrackingController::getInstance(); }

namespace CCCommonUtils {
bool isGaEvent(const std::string& id);  // is this switch on?
bool getGAEventInfo(const std::string& id, const std::string& attribute, std::string& out);
void addGAEvent(const std::string& category, const std::string& action, int value, const std::string& id);  // "": no switch
void addGAEvent(const std::string& key, const std::string& name, const std::string& id);  // a click; once a day also counted as a player
}

#pragma once
#include "records/marches/MarchInfo.h"
#include "records/world/worldClock.h"
#include <map>

// Own marches whose time is up without a word from the server: it is asked for the truth, three times at most.
class TimeUpMarchProcesser {
public:
    static TimeUpMarchProcesser* getInstance();
    void addTimeUpMarch(const std::string& uuid) { m_overdue.emplace(uuid, worldNow()); }
    void removeTimeUpMarch(const std::string& uuid) { m_overdue.erase(uuid); }
    void clear() { *this = {}; }
    void resetRetryTime() { m_requests = 0; }  // when the map opens
    void check(const MarchInfo& march);
    void refresh();
    bool isNeedSendRequest() const;
    void sendRequest();
    void requestDataBack(const Dictionary& reply);

private:
    std::map<std::string, double> m_overdue;  // since when
    int m_requests = 0;
};
inline TimeUpMarchProcesser& lateMarches() { return *TimeUpMarchProcesser::getInstance(); }

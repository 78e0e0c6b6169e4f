#pragma once
// What goes on: the list of timed events, which only the init data change, and the running stages of contests. The contests' own data
// are `scores()`.
#include "records/GlobalData.h"
#include "records/events/ActivityEventObj.h"
#include "records/events/ActivityInfo.h"

class ActivityController : public Ref {
public:
    static ActivityController* getInstance() { return &GlobalData::state<ActivityController>(); }

    // --- the list. Windows hold the events that they show: the next init data bring new ones.
    using Events = std::vector<CCSafeObject<ActivityEventObj>>;
    void paraseEventObj(const Array* entries);
    void sortActivityArr();                                    // what runs, what comes, what is over; each by its start
    ActivityEventObj* getActObj(const std::string& id) const;  // null: it isn't listed
    ActivityEventObj* firstOfType(int type) const;             // likewise
    ActivityEventObj& anyOfType(int type) const;               // an empty one where none is listed
    Events listed() const;                                     // without contests that this city is too small for
    std::string getActivityInfo() const;                       // on one of them, for a speech bubble; "": there is none
    bool getMergeActiviySwitch() const;                        // States are being merged

    // --- stages that pushes announce, one for each kind of points
    void addActivity(const Dictionary& stage);
    void removeActivity(int kind);
    void updateCurrentScore(int kind, double score);

    // --- the window that may open at the start
    void initViewConfig(const std::string& config) { m_viewConfig = config.empty() ? "gift_pop;100" : config; }

    void loginEventData();                            // when the city is there
    void leaveCKFServer(const Dictionary* farewell);  // home from another State, by a new login

    Events list, cards;         // cards: month cards, the most important first
    ActivityEventInfo current;  // the staged contest's phase
    CCSafeObject<Dictionary> madScientist, waitingFarewell;

    // --- for features to come; nobody uses these yet
    bool hasActivity(int kind) const;
    std::string getRunningPopEvent() const;  // ids, each with ";"
    std::string getRandomPopActId() const;   // "": there is none
    const std::string& getActivityConfig() const { return m_viewConfig; }

private:
    void endStages(float = 0);
    std::map<int, CCSafeObject<ActivityInfo>> m_stages;
    std::string m_viewConfig = "gift_pop;100";
};

inline ActivityController& events() { return *ActivityController::getInstance(); }

#pragma once
// The player's items, and the speed-up items that were tapped but not yet sent.
#include "records/ToolInfo.h"

class ToolController : public Ref {
public:
    static ToolController* getInstance();
    static void purgeData();

    ToolInfo& getToolInfoById(int id);             // an unknown id: an empty record, which is in no table
    const std::map<int, ToolInfo>& getTools() const { return m_tools; }
    bool isHaveToolByID(int id) { return isItemEnough(id, 1); }
    bool isItemEnough(int id, int count) { return getToolInfoById(id).getCNT() >= count; }
    int getSPDItem(int queueKind) const;           // a held speed-up for that kind of queue; -1: none
    int getMateCntByType(int firstId) const;       // held of up to ten ids in a row

    void addTool(int id, int count, const std::string& uuid = "", double vanishTime = 0);  // `count` is the new total
    void pushAddTool(const Dictionary& item);
    int takeLocally(int id, int count);            // a request is about to use them; answers how many there were to take
    void initToolData(const Dictionary& init);

    // Each tap on a speed-up cuts the queue at once; all of them go to the server in one request.
    struct PendingUse {
        int count = 0, bought = 0;                 // in all, and those paid with gold
    };
    std::map<std::string, PendingUse> accPropMap;  // by item id
    double lastTapTime = 0;                        // world seconds
    bool useSpeedUp(int qid, int itemId, bool buy);  // false: nothing happened
    std::string pendingItems() const;              // as sent: "200201;3|200202;1"

private:
    ToolController();
    std::map<int, ToolInfo> m_tools;
    ToolInfo m_none;
};

#pragma once
// Speed-ups for a queue. Each tap on one cuts the queue at once; all of them go to the server in one request. Until then they wait in
// `tools().accPropMap`. Whatever the server tells before it has answered that request is still without them: `ToolInfo::waiting` is what
// its totals have too many.
#include <map>
#include <string>

struct PendingUse {
    int count = 0, bought = 0;  // in all, and those paid with gold
};
using PendingUses = std::map<std::string, PendingUse>;  // by item id

bool useSpeedUp(int qid, int itemId, bool buy);  // false: nothing happened
std::string pendingSpeedUps();                   // as sent: "200201;3|200202;1"
double pendingSeconds();                         // by which they cut the queue
void deductSpeedUpsAgain(int qid);               // a new login has told gold and times from before them
void speedUpsAnswered(const PendingUses& uses, bool wereUsed);
void takeBackSpeedUps(const PendingUses& uses, int qid);  // they weren't sent, or were refused: items, gold and time

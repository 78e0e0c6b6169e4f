#pragma once
// Speed-ups for a queue. Each tap on one cuts the queue at once; all of them go to the server in one request. Until then they wait in
// `tools().accPropMap`.
#include <map>
#include <string>

struct PendingUse {
    int count = 0, bought = 0;  // in all, and those paid with gold
};
using PendingUses = std::map<std::string, PendingUse>;  // by item id

bool useSpeedUp(int qid, int itemId, bool buy);           // false: nothing happened
std::string pendingSpeedUps();                            // as sent: "200201;3|200202;1"
double pendingSeconds();                                  // by which they cut the queue
void takeBackSpeedUps(const PendingUses& uses, int qid);  // they weren't sent, or were refused

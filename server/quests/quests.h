#pragma once
// A lord's quests. Deeds move them by themselves; see goals.h for what they may ask for.
#include "records/core/Reward.h"
#include "server/handlers.h"

namespace server {

struct Deed;

void checkQuests(Player& lord, const Deed* deed = nullptr);  // null: after a change that is no deed
void enterChapter(Player& lord, int chapter);                // one above the last ends them all; what was met before is claimed

// What he has now of all that such rewards may have changed: for a client that may have missed the answer to a claim.
void tellStock(Player& lord, const Rewards& paid);

// Lists that windows ask for by number: "get.rd.info". A feature's records of the group "reward_list" have an "id" and "rewards"; one that

}  // namespace server

#pragma once
// The one way by which a lord gets things. A feature with a kind of its own (equipment, heroes, a queue) adds a `GiveRow`.
//
//     reply->setObject(give(call.player, {{Reward::kGold, 0, 100}, Reward::item(200200, 5)}), "reward");
#include "records/core/Reward.h"
#include "server/handlers.h"

namespace server {

// Answers the list that clients apply: {"type", "value": the gain, "total"}; an item's "value" is {"itemId", "uuid", "count": held now,
// "rewardAdd"}. Equal rewards become one entry. What no row gives is left out, and logged.
Array* give(Player& lord, const Rewards& rewards);
void giveAndTell(Player& lord, const Rewards& rewards);  // where no reply carries the list: a push does
Dictionary* rewardEntry(int type, Ref* value);           // for the rows

// The same list as mails answer it: new totals by name ("wood", "gold"...), and the lists "goods", "general" and "equip".
Dictionary* totalsOf(const Array& given);
Array* previewOf(const Rewards& rewards);  // what would be given: {"type", "value"}; a thing's "value" is {"id", "num"}

Rewards summed(const Rewards& rewards);  // equal ones as one, without any of nothing

// "200200;5|3;1000|14:1010;1": an item; below 10 a type of reward; a type and a thing's id. Each `times` as many.
Rewards parseRewards(std::string_view text, long long times = 1);

}  // namespace server

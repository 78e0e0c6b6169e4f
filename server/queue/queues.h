#pragma once
// Queues: each takes one job of its kind at a time. In a player's state one is {uuid, qid, type, endTime}, and while it has a job also
// {startTime, updateTime, job}. A job names what it works on and holds what was "paid" for it. A job that allies may help with names its
// request; whoever shortens a job calls hasten, so that the request ends with it.
#include "records/queue/queueTypes.h"
#include "server/handlers.h"

namespace server {

using enum queueTypes::Type;

Dictionary* freeQueue(Player& player, int type, double now);  // null: all are busy
Dictionary* queueOfUuid(Player& player, const std::string& uuid);
Dictionary* queueAtWork(Player& player, int type);  // the first that has a job
const Dictionary* queueAtWork(const Player& player, int type);
Dictionary* queueOfBuilding(Player& player, const std::string& building);
void begin(Dictionary& queue, double now, int seconds, Dictionary* job);
void clear(Dictionary& queue);
void hasten(Player& player, Dictionary& queue, double seconds, double now);  // which may end the job
void extendRent(Dictionary& queue, double seconds, double now);
bool isOver(const Dictionary& queue, double now);                // two seconds early counts: clocks differ
Dictionary* queueInfo(Player& player, const Dictionary& queue);  // what clients are told of it

}  // namespace server

#pragma once
// What quests, daily tasks and achievements ask for. A record of the tables names its goal, "of" what, and how much in "para2".
// A new goal is a row in goals.cpp and, for quests, its picture in `SIGNS` and its way in `LEADS` (data/config/features/quests.py).
// Some goals are read from the lord's state; the others are counters that run from his first day on, whoever asks for them.
#include "server/deeds.h"

namespace server {

void countDeed(Player& lord, const Deed& deed);
bool mayMove(const Dictionary& record, const Deed& deed);  // could this deed have changed what the goal stands at?
long long goalValue(const Player& lord, const Dictionary& record);
bool setCounter(Player& lord, const std::string& name, long long value);  // "trained.107000"; false: there is no such goal

}  // namespace server

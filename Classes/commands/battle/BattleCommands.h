#pragma once
#include "commands/CommandBase.h"

// A test fight for a game master; 0 is his own latest.
class BattleReportCommand : public CommandBase {
public:
    explicit BattleReportCommand(int id) : CommandBase("fight.test", kOncePerName) {
        putParam("id", id);
        m_errors = Errors::hint;
    }
};

class HateRankCommand : public CommandBase {
public:
    HateRankCommand(int page, int count) : CommandBase("get.hate") {
        putParam("page", page);
        putParam("count", count);
        m_errors = Errors::hint;
    }
};

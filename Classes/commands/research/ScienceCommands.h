#pragma once
// The requests of research. The server picks the queue.
#include "commands/CommandBase.h"

class ScienceResearchCommand : public CommandBase {
public:
    ScienceResearchCommand(int scienceId, int gold);  // the most that missing resources may cost
    void onReply(const Dictionary& params) override;
};

class ScienceDirectlyCommand : public CommandBase {
public:
    explicit ScienceDirectlyCommand(int scienceId);
    void onReply(const Dictionary& params) override;
};

class ScienceResearchFinishCommand : public CommandBase {
public:
    ScienceResearchFinishCommand(int scienceId, const std::string& queueUuid);
    void onReply(const Dictionary& params) override;
};

class ScienceDataInitCommand : public CommandBase {
public:
    ScienceDataInitCommand();
    void onReply(const Dictionary& params) override;
};

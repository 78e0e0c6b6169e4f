/*
 * Sends the requests of research and passes each reply to the science controller, which keeps the
 * results. The commands hold no state of their own beyond their parameters.
 */
#include "ScienceCommands.h"
#include "controller/research/ScienceController.h"

ScienceResearchCommand::ScienceResearchCommand(int scienceId, int gold) : CommandBase("science.research") {
    // The id travels as a string, here and in the other commands that name a science, whereas the
    // gold is sent as a number.
    putParam("itemId", std::to_string(scienceId));
    putParam("gold", gold);
    withHint();
}
void ScienceResearchCommand::onReply(const Dictionary& params) { sciences().retResearchScience(params); }

ScienceDirectlyCommand::ScienceDirectlyCommand(int scienceId) : CommandBase("science.directly") {
    putParam("itemId", std::to_string(scienceId));
    withHint();
}
void ScienceDirectlyCommand::onReply(const Dictionary& params) {
    // Before the reply names those of the level after.
    ScienceController::useUpGoods(params.getInt("itemId"));
    sciences().retDirResearchScience(params);
}

ScienceResearchFinishCommand::ScienceResearchFinishCommand(int scienceId, const std::string& queueUuid) : CommandBase("science.upgrade") {
    putParam("itemId", std::to_string(scienceId));
    putParam("uuid", queueUuid);
    silently();
}
void ScienceResearchFinishCommand::onReply(const Dictionary& params) { sciences().retFinishScience(params); }

// Asks for the research data without any parameters.
ScienceDataInitCommand::ScienceDataInitCommand() : CommandBase("science.data.init") { silently(); }
void ScienceDataInitCommand::onReply(const Dictionary& params) { sciences().retScienceData(params); }

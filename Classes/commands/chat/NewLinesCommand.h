#pragma once
// Asks for the lines that the Java module lacks, by the newest one that it has of each channel.
#include "commands/CommandBase.h"
#include <map>

class NewLinesCommand : public CommandBase {
protected:
    NewLinesCommand(const std::string& name, const std::string& known);  // "channel|seqId,..."
    int newestKnown(const std::string& channel) const;                   // 0: none
    static std::string summaryOf(const Dictionary& channel);             // as the module is told of what came

private:
    std::map<std::string, int> m_known;
};

#include "NewLinesCommand.h"
#include "engine/base/convert.h"

NewLinesCommand::NewLinesCommand(const std::string& name, const std::string& known) : CommandBase(name) {
    putParam("params", known);
    for (std::string_view pair : splitText(known, ","))
        if (const auto parts = splitText(pair, "|"); parts.size() > 1) m_known[std::string(parts[0])] = toInt(parts[1]);
}

int NewLinesCommand::newestKnown(const std::string& channel) const {
    const auto known = m_known.find(channel);
    return known == m_known.end() ? 0 : known->second;
}

std::string NewLinesCommand::summaryOf(const Dictionary& channel) {
    const auto seqId = [&](const char* key) { return channel.getString(key).empty() ? "-1" : channel.getString(key); };
    return fmt::format("{}|{}|{}|{}", channel.getInt("type"), channel.getString("id"), seqId("firstSeqId"), seqId("lastSeqId"));
}

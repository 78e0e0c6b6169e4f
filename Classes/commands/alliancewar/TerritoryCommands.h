#pragma once
// Requests about an alliance's territory. Their answers are posted by name (records/alliancewar/notices.h).
#include "commands/CommandBase.h"

struct AllianceTerritoryShowCommand : CommandBase {
    AllianceTerritoryShowCommand() : CommandBase("territory.check") { withHint(); }
    void onReply(const Dictionary& params) override;
};
struct AllianceTerritoryDetailCommand : CommandBase {
    explicit AllianceTerritoryDetailCommand(int point) : CommandBase("territory.detail") { with("point", point)->withHint(); }
    void onReply(const Dictionary& params) override;
};
class AllianceTerritoryContriCommand : public CommandBase {  // of items: to a building, or without one to the alliance's stock
public:
    AllianceTerritoryContriCommand(const std::string& towerId, int itemId, int count);
    void onReply(const Dictionary& params) override;
};
struct OccupiedMarchKickCommand : CommandBase {
    explicit OccupiedMarchKickCommand(const std::string& uuid) : CommandBase("occupied.march.kick") { with("uuid", uuid)->withHint(); }
    void onReply(const Dictionary& params) override;
};
struct ResLayerCmd : CommandBase {
    ResLayerCmd() : CommandBase("get.alliance.resource.stat") { withHint(); }
    void onReply(const Dictionary& params) override;
};

#pragma once
// Small requests of the city. Each stores its own answer: the window that sent it may be closed by then.
#include "commands/CommandBase.h"

// A day's boost of a mine, for an item or, without its uuid, for gold. The sender shows the boost at once and takes the item; both are
// put back when the server says no.
class BuildingAddOutPutCommand : public CommandBase {
public:
    BuildingAddOutPutCommand(const std::string& uuid, int buildId, const std::string& goodsUuid = "");
    void onReply(const Dictionary& params) override;
    void undo() override;

private:
    int m_buildId;
    std::string m_goodsUuid;
};

// The wall's free repair.
class AddDefenseCommand : public CommandBase {
public:
    AddDefenseCommand();
    void onReply(const Dictionary& params) override;
};

// Gold puts the fire out.
class BuyCityDefCommand : public CommandBase {
public:
    BuyCityDefCommand();
    void onReply(const Dictionary& params) override;
};

// A battle for a zone of the outer city. Hero 0: none leads.
class UnlockCityZoneCommand : public CommandBase {
public:
    UnlockCityZoneCommand(int zoneId, Dictionary* soldiers, int heroId);
    void onReply(const Dictionary& params) override;
};

// Claims the block whose zones are all won.
class UnlockCityZonePVECommand : public CommandBase {
public:
    UnlockCityZonePVECommand();
    void onReply(const Dictionary& params) override;
};

// --- for features to come; nobody uses these yet

class CityDefenceCommand : public CommandBase {
public:
    CityDefenceCommand() : CommandBase("general.def.ch") {}
};

class UnlockHiddenCityCommand : public CommandBase {
public:
    explicit UnlockHiddenCityCommand(int cityId) : CommandBase("scenes.unlock.city"), m_cityId(cityId) {}
    bool handleRecieve(Dictionary* reply) override;

private:
    int m_cityId;
};

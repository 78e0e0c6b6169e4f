#pragma once
// Requests of marches: whether one may leave, that it leaves, what is with it, and what changes its way.
#include "commands/world/WorldCommands.h"

struct WorldMarchDetailUpdateCommand : MatchedCommand {
    explicit WorldMarchDetailUpdateCommand(const std::string& uuid) : MatchedCommand("world.get.march", {"uuid"}) {
        with("uuid", uuid)->askAgain();
    }
};
struct WorldGetOccupiedTroopsCommand : CommandBase {
    explicit WorldGetOccupiedTroopsCommand(int index) : CommandBase("world.get.occupied.troops") { with("pointId", index)->silently(); }
};

class PopupBaseView;

struct MarchOrder {
    worldGrid::Place target;
    MarchMethodType method = kAttackMarch;
    int ownerFlag = 1;
    Dictionary* soldiers = nullptr;  // counts by id
    Array* resources = nullptr;      // of a trade: {"t", "v"} each
    int ept = -1;                    // which of a ruin's durations, from 1
    Array* generals = nullptr;
    int waitIndex = -1;
    std::string team;
    int heroId = 0, itemId = 0;
    // Taken when it is sent, as the hero is, and given back when it is refused or lost. The sender takes nothing himself.
    int stamina = 0, food = 0;
    bool breaksShield = false;
};

class WorldMarchCommand : public CommandBase {
public:
    explicit WorldMarchCommand(const MarchOrder& order);
    void send() override;
    bool handleRecieve(Dictionary* reply) override;
    void onReply(const Dictionary& params) override;
    void undo() override;
    // Which has no use any more, and closes with all others, when its target is gone; or by itself, when only the answer was lost.
    CommandBase* sentFrom(PopupBaseView* window);

private:
    MarchMethodType m_method;
    int m_heroId, m_stamina, m_food;
    bool m_breaksShield, m_hasTaken = false, m_tookHero = false, m_isTargetGone = false;
    double m_shieldEnd = 0;
};

// Whether a march could leave now. Its reply has "needBreakShield". The sender tells of a refusal, unless the target is gone.
struct WorldMarchCheck : CommandBase {
    WorldMarchCheck(int index, int cityType, int wantToFight);
    bool handleRecieve(Dictionary* reply) override;
};
struct WorldChristmasMarchCheck : CommandBase {
    WorldChristmasMarchCheck(int index, int cityType) : CommandBase("world.christmas.march.check") {
        with("point", index)->with("cityType", cityType);
    }
};

// Of the item that a request named: the count that its answer tells, or else one less.
void countUsedItem(const Dictionary& params, const std::string& itemUuid);

// The item's count changes with the answer: the sender takes nothing himself. A march that stays is recalled without one.
class MarchItemCommand : public CommandBase {
protected:
    MarchItemCommand(const char* name, const std::string& uuid, const std::string& itemUuid);
    void onReply(const Dictionary& params) override;
};
struct WorldMarchSpeedUpCommand : MarchItemCommand {
    WorldMarchSpeedUpCommand(const std::string& uuid, const std::string& itemUuid) : MarchItemCommand("world.march.spd", uuid, itemUuid) {}
};
struct WorldMarchCancelCommand : MarchItemCommand {
    explicit WorldMarchCancelCommand(const std::string& uuid, const std::string& itemUuid = "")
        : MarchItemCommand("world.march.retreat", uuid, itemUuid) {}
};
struct WorldMarchKickCommand : CommandBase {
    explicit WorldMarchKickCommand(const std::string& uuid) : CommandBase("occupied.march.kick") { with("uuid", uuid)->withHint(); }
};

struct WorldMissileMarch : CommandBase {
    WorldMissileMarch(const std::string& uuid, int serverId) : CommandBase("world.get.march.cross") {
        with("marchUUid", uuid)->with("serverId", serverId)->withHint();
    }
    void onReply(const Dictionary& params) override;
};
struct WorldMarchTimeUpCheckCommand : CommandBase {
    WorldMarchTimeUpCheckCommand() : CommandBase("world.user.march") { silently(); }
    void onReply(const Dictionary& params) override;
};
struct WorldResourceUpdateCommand : MatchedCommand {
    explicit WorldResourceUpdateCommand(const std::string& uuid) : MatchedCommand("common.res.syn", {"uuid"}) { with("uuid", uuid); }
    void onReply(const Dictionary& params) override;
};
struct WorldTutorialBattleCommand : CommandBase {
    WorldTutorialBattleCommand(int index, int army) : CommandBase("tutorial.battle") {
        with("index", index)->with("army", army)->withHint();
    }
    void onReply(const Dictionary& params) override;
};

// Of replies that tell who is at home: "soldiers" or "army", "heroId" with "leaderState", "gold".
void readTroopsAtHome(const Dictionary& params);

#pragma once
// "user.hero" carries nearly all that is done with heroes; its reply may name another type than the request.
#include "commands/CommandBase.h"

class HeroCommand : public CommandBase {
public:
    enum Type {
        kRelease = 0,
        kExecute = 3,
        kClone = 4,
        kReviveNow = 5,
        kLash = 6,
        kRename = 7,
        kCloneNow = 9,
        kUseSkill = 16,
        kExchangeHeroes = 17,
        kLook = 18,  // at the older window
        kPlay = 19,
        kSaveTree = 20,
        kResetTree = 22,
        kRecruit = 100,
        kPromote = 101,
        kEvolve = 102,
        kUseGift = 103,
    };
    HeroCommand(Type type, const std::string& heroId, const std::string& targetUid = "");  // "": the player

    static HeroCommand* useSkill(const std::string& heroId, const std::string& skillId);
    static HeroCommand* recruit(const std::string& heroId, const std::string& shard);
    // `changed`: the skill that has a new level in `points`; a refusal brings back the one `before`.
    static HeroCommand* saveTree(const std::string& heroId, const std::string& ability, Dictionary* points, const std::string& changed,
                                 int before);
    static HeroCommand* resetTree(const std::string& heroId, const std::string& itemUuid);

    void onReply(const Dictionary& params) override;
    void undo() override;

private:
    Type m_type;
    std::string m_heroId, m_skill, m_changed, m_ability, m_itemUuid;
    int m_before = 0;
};

class ChangeHeroName : public CommandBase {  // of a prisoner
public:
    ChangeHeroName(const std::string& targetUid, const std::string& heroId, const std::string& newName);
    void onReply(const Dictionary& params) override;
};

// Who is posted in a building; the reply names every building that has changed.
class StationHeroCMD : public CommandBase {
public:
    StationHeroCMD(const std::string& buildingUuid, const std::string& heroId);
    void onReply(const Dictionary& params) override;
};
class CancelHeroCMD : public CommandBase {
public:
    explicit CancelHeroCMD(const std::string& buildingUuid);
    void onReply(const Dictionary& params) override;
};

#pragma once
// The requests of the lord's trees, his skills and his levels. Each brings the records up to date itself, whatever became of the window.
#include "commands/Request.h"

class GeneralSkillSaveCommand : public CommandBase {
public:
    // `restores`: a refusal takes the skill's last level back.
    GeneralSkillSaveCommand(const std::string& uuid, const std::string& abilityId, Dictionary* levels, bool restores,
                            const std::string& skillId);
    void onReply(const Dictionary& params) override;
    void undo() override;

private:
    std::string m_abilityId, m_skillId;
    bool m_restores;
};

// Gives back all points of the lord's three trees. With an item, else for gold.
class GeneralSkillResetCommand : public CommandBase {
public:
    GeneralSkillResetCommand(const std::string& uuid, const std::string& itemUuid);
    void onReply(const Dictionary& params) override;

private:
    bool m_usesItem;
};

// The last line's trees. Their "errorCode" says "1" when all is well.
class GeneralTowerTalentCommand : public CommandBase {
public:
    using CommandBase::CommandBase;
    bool handleRecieve(Dictionary* reply) override;
};

class GeneralTowerTalentStudyCommand : public GeneralTowerTalentCommand {
public:
    GeneralTowerTalentStudyCommand(const std::string& uuid, const std::string& abilityId, const std::string& skillId);
    void onReply(const Dictionary& params) override;
    void undo() override;

private:
    std::string m_abilityId, m_skillId;
};

class GeneralTowerTalentResetCommand : public GeneralTowerTalentCommand {
public:
    GeneralTowerTalentResetCommand(const std::string& uuid, const std::string& abilityId, const std::string& itemUuid);
    void onReply(const Dictionary& params) override;

private:
    std::string m_abilityId;
    bool m_usesItem;
};

class UseSkillCommand : public CommandBase {
public:
    UseSkillCommand(const std::string& skillId, const std::string& uuid, const std::string& trapId = "");
    void onReply(const Dictionary& params) override;
    static void handleSkillPush(Dictionary* params);  // an armed skill was spent

private:
    std::string m_skillId;
};

class UserLevelRewardCommand : public CommandBase {
public:
    explicit UserLevelRewardCommand(int level);
    void onReply(const Dictionary& params) override;

private:
    int m_level;
};

void takeResetPrice(const Dictionary& reply, bool usedItem);

// --- for features to come; nobody uses these yet

class GeneralAbilityChooseCommand : public CommandBase {
public:
    GeneralAbilityChooseCommand(const std::string& uuid, int index) : CommandBase("ability.confirm") {
        putParam("gUid", uuid);
        putParam("aIndex", index);
    }
};

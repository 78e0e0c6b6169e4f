#include "GeneralCommands.h"
#include "Ext/CCCommonUtils.h"
#include "Ext/CCSafeNotificationCenter.h"
#include "Ext/LocalController.h"
#include "Ext/tell.h"
#include "controller/city/FunBuildController.h"
#include "controller/city/cityHooks.h"
#include "controller/core/RewardController.h"
#include "controller/items/ToolController.h"
#include "controller/lord/GeneralManager.h"
#include "controller/lord/TowerTalentController.h"
#include "records/core/notices.h"
#include "records/data.h"
#include "records/fillRecord.h"
#include "records/lord/SkillCDInfo.h"
#include "records/lord/levelRecords.h"
#include "records/lord/notices.h"

void takeResetPrice(const Dictionary& reply, bool usedItem) {
    if (reply.has("gold")) FunBuildController::setGold(reply, "gold");
    if (usedItem) tools().takeLocally(itemIds::kFreshStart, 1);
}

// --- the lord's trees

GeneralSkillSaveCommand::GeneralSkillSaveCommand(const std::string& uuid, const std::string& abilityId, Dictionary* levels, bool restores,
                                                 const std::string& skillId)
    : CommandBase("skill.save"), m_abilityId(abilityId), m_skillId(skillId), m_restores(restores) {
    putParam("gUid", uuid);
    withHint();
    putParam("abilityId", abilityId);
    putParam("skill", levels);
}
void GeneralSkillSaveCommand::onReply(const Dictionary&) { postNotification(notice::skillsSaved, String::create(m_skillId)); }
void GeneralSkillSaveCommand::undo() {
    if (!m_restores) return;
    generals().saveSkillFail(m_abilityId, m_skillId);
    postNotification(notice::skillsRefused, String::create(m_skillId));
}

GeneralSkillResetCommand::GeneralSkillResetCommand(const std::string& uuid, const std::string& itemUuid)
    : CommandBase("skill.clear"), m_usesItem(!itemUuid.empty()) {
    putParam("gUid", uuid);
    withHint();
    if (m_usesItem) putParam("itemUUid", itemUuid);
}
void GeneralSkillResetCommand::onReply(const Dictionary& params) {
    takeResetPrice(params, m_usesItem);
    if (GeneralInfo* general = lordGeneral()) {
        // What is shown flies off before it is gone.
        postNotification(notice::skillsReset);
        for (const char* ability : abilityGroups::kOfLord)
            for (auto& [id, skill] : general->abilitySkills[ability]) skill->level = 0;
    }
    generals().resetGeneralSkillEffectValue();
}

// --- the last line's trees

bool GeneralTowerTalentCommand::handleRecieve(Dictionary* reply) {
    CCSafeObject<Dictionary> params = reply->getDictionary("params");
    if (!params) params = Dictionary::create();
    const std::string code = params->getString("errorCode");
    if (code == "1") params->removeObjectForKey("errorCode");
    else if (code.empty()) params->set("errorCode", "E100048");
    reply->setObject(params, "params");
    return CommandBase::handleRecieve(reply);
}

GeneralTowerTalentStudyCommand::GeneralTowerTalentStudyCommand(const std::string& uuid, const std::string& abilityId,
                                                               const std::string& skillId)
    : GeneralTowerTalentCommand("plantscience.study"), m_abilityId(abilityId), m_skillId(skillId) {
    putParam("gUid", uuid);
    withHint();
    putParam("id", skillId);
    putParam("type", int(abilityId == abilityGroups::kHeroes));
}
void GeneralTowerTalentStudyCommand::onReply(const Dictionary&) {
    if (const GeneralInfo* general = lordGeneral())
        if (GeneralSkillInfo* skill = general->getSkill(m_abilityId, m_skillId); skill && !skill->isComplete())
            turretTalents().setLevel(m_skillId, skill->level + 1);
    postNotification(notice::towerTalentSaved, String::create(m_skillId));
    postNotification(notice::towerTalentsChanged);
}
void GeneralTowerTalentStudyCommand::undo() { postNotification(notice::towerTalentRefused, String::create(m_skillId)); }

GeneralTowerTalentResetCommand::GeneralTowerTalentResetCommand(const std::string& uuid, const std::string& abilityId,
                                                               const std::string& itemUuid)
    : GeneralTowerTalentCommand("plantscience.reset"), m_abilityId(abilityId), m_usesItem(!itemUuid.empty()) {
    putParam("gUid", uuid);
    withHint();
    putParam("abilityId", abilityId);
    putParam("type", int(abilityId == abilityGroups::kHeroes));
    if (m_usesItem) putParam("itemUUid", itemUuid);
}
void GeneralTowerTalentResetCommand::onReply(const Dictionary& params) {
    takeResetPrice(params, m_usesItem);
    turretTalents().ClearTalentLevel(m_abilityId);
    postNotification(notice::towerTalentsChanged);
}

// --- skills used by hand

UseSkillCommand::UseSkillCommand(const std::string& skillId, const std::string& uuid, const std::string& trapId)
    : CommandBase("skill.use"), m_skillId(skillId) {
    putParam("skillId", skillId);
    putParam("gUid", uuid);
    withHint();
    if (!trapId.empty()) putParam("trapId", trapId);
}
void UseSkillCommand::onReply(const Dictionary& params) {
    if (params.getString("skillId").empty()) const_cast<Dictionary&>(params).set("skillId", m_skillId);
    keepSkillCooldown(params);
    GeneralManager::readHideout(params);
}
void UseSkillCommand::handleSkillPush(Dictionary* params) {
    if (const std::string error = params->getString("errorCode"); !error.empty()) return tell(error);
    if (!params->getString("skillId").empty()) keepSkillCooldown(*params);
}

// --- levels

UserLevelRewardCommand::UserLevelRewardCommand(int level) : CommandBase("levelUp.reward"), m_level(level) { putParam("level", level); }
void UserLevelRewardCommand::onReply(const Dictionary& params) {
    data().levelUpReward = m_level;
    if (Array* rewards = params.getArray("reward")) rewarder().retReward(rewards, true, false);
    postNotification(notice::lordSkillsChanged);
    const Dictionary& record = *LocalController::shared()->getObjectByKey(levelRecordId(m_level));
    if (const std::string lesson = record.getString("guide_id"); !lesson.empty()) cityHooks().startGuide(lesson);
    const bool hasMore = m_level < player().level;
    if (hasMore && !record.getString("level_item").empty()) postNotification(notice::levelRewardWaits);
}

/*
 * Stores the levels studied in the kHeroes and kTurrets trees and copies them into the lord's
 * general. Pushes and single changes first go into m_studiedLevels, then UpdateTalentLevel writes
 * them to his skills. The levels therefore outlast a time without a lord's general, but
 * UpdateTalentLevel has to run again once there is one.
 */
#include "TowerTalentController.h"
#include "Ext/CCSafeNotificationCenter.h"
#include "engine/base/convert.h"
#include "records/lord/GeneralState.h"
#include "records/lord/notices.h"

static TowerTalentController* s_towerTalentController = nullptr;

TowerTalentController* TowerTalentController::getInstance() {
    if (!s_towerTalentController) s_towerTalentController = new TowerTalentController;
    return s_towerTalentController;
}
void TowerTalentController::purgeData() {
    if (TowerTalentController* old = std::exchange(s_towerTalentController, nullptr)) old->release();
}

void TowerTalentController::readPush(const Dictionary& push, const std::string& abilityId) {
    GeneralState& state = generalState();
    int& limit = abilityId == abilityGroups::kHeroes ? state.heroSciencePointLimit : state.plantSciencePointLimit;
    const int told = push.getInt("skillPointlimit");
    // A limit of 0 or less, or one already known, changes nothing.
    bool isNew = told > 0 && told != limit;
    if (isNew) limit = told;
    const Array* levels = push.getArray("idList");  // skill, level, skill, level...
    // Steps through whole pairs; an odd last element is ignored.
    for (size_t i = 0; levels && i + 1 < levels->count(); i += 2) {
        const int level = toInt(levels->getString(i + 1));
        // A skill not seen before starts at 0, so level 0 for it is no news. The |= runs the
        // exchange even when isNew is already true.
        isNew |= std::exchange(m_studiedLevels[levels->getString(i)], level) != level;
    }
    UpdateTalentLevel();
    if (isNew) postNotification(notice::towerTalentsChanged);
}

void TowerTalentController::setLevel(const std::string& skillId, int level) {
    m_studiedLevels[skillId] = level;
    UpdateTalentLevel();
}

void TowerTalentController::UpdateTalentLevel() {
    const GeneralInfo* general = lordGeneral();
    if (!general) return;
    // The stored levels don't say which tree they belong to, so each id is tried in both.
    for (const char* ability : {abilityGroups::kHeroes, abilityGroups::kTurrets})
        for (auto& [id, level] : m_studiedLevels)
            if (GeneralSkillInfo* skill = general->getSkill(ability, id)) skill->level = level;
}

void TowerTalentController::ClearTalentLevel(const std::string& abilityId) {
    // The stored levels must go as well, or the next UpdateTalentLevel would bring them back.
    for (auto& config : abilityConfig(abilityId)) m_studiedLevels.erase(config->skillId);
    const GeneralInfo* general = lordGeneral();
    const auto tree = general ? general->abilitySkills.find(abilityId) : AbilityTrees::const_iterator();
    if (general && tree != general->abilitySkills.end())
        for (auto& [id, skill] : tree->second) skill->level = 0;
}

/*
 * Works out who may go on a march and keeps the choice, the saved formations and who is posted on
 * the wall. generateData starts a choice by counting the soldiers to choose from; later changes
 * are cut to those counts and end in selectionChanged, which recomputes load, speed and room and
 * posts the notices. When the march is sent, saveBattle notes who stays behind, and retSaveBattle
 * later moves the others from free to marching. The wall has three lists, the posted, the
 * automatic and the pending; a reply or push replaces the first two.
 */
#include "TroopsController.h"
#include "ArmyController.h"
#include "Ext/CCCommonUtils.h"
#include "Ext/CCSafeNotificationCenter.h"
#include "Ext/tell.h"
#include "commands/troops/TroopsCommands.h"
#include "controller/city/FunBuildController.h"
#include "controller/heroes/QJHeroController.h"
#include "controller/items/ToolController.h"
#include "engine/base/convert.h"
#include "engine/base/find.h"
#include "engine/base/log.h"
#include "records/core/EffectState.h"
#include "records/data.h"
#include "records/heroes/HeroState.h"
#include "records/lord/GeneralState.h"
#include "records/store/VipUtil.h"
#include "records/troops/notices.h"
#include "records/world/worldGrid.h"

constexpr int kRoomOfSoldiers = 300;  // an effect, in hundredths of a place

// Each row gives as many as its own limit, the places left and the load still wanted allow. With
// 50 places, rows of 30 and 40 give 30 and 20. With 95 still to carry at 10 each, ceil(9.5) sends
// 10. Once the load is met, ceil gives 0 or less and the later rows are skipped.
SoldierCounts fillMarch(const std::vector<FillRow>& rows, int maximum, std::optional<double> wantedLoad) {
    SoldierCounts counts;
    for (const FillRow& row : rows) {
        int count = std::min(row.most, maximum);
        // The load is a divisor below, so a type with none counts as carrying 1.
        const double each = row.load > 0 ? row.load : 1;
        if (wantedLoad) count = int(std::min<double>(count, std::ceil(*wantedLoad / each)));
        if (count <= 0) continue;
        counts[row.id] = count;
        maximum -= count;
        if (wantedLoad) *wantedLoad -= double(amountFor(count, each));
    }
    return counts;
}

// --- the selection

std::vector<std::string> TroopsController::generateData(bool includeMarching) {
    // Kept, so that a later refreshData counts by the same rule.
    m_includesMarching = includeMarching;
    m_selection.clear();
    m_heroId.clear();
    m_resourceTarget = false;
    // Without the noted counts, a push for an earlier march finds nothing to move in
    // retSaveBattle.
    cancelSavedBattle();
    return refreshData();
}

std::vector<std::string> TroopsController::refreshData() {
    std::vector<std::string> ids;
    m_homeCounts.clear();
    for (auto& [id, type] : troopState().armyMap)
        if (const int count = type.free + (m_includesMarching ? type.march : 0); type.isArmy && count > 0) {
            m_homeCounts[id] = count;
            ids.push_back(id);
        }
    // The sort is stable: types of one level stay in the map's order of ids.
    std::ranges::stable_sort(ids, std::greater(), [](const std::string& id) { return armies().getArmyInfo(id)->armyLevel; });
    // setSelection empties m_selection before it walks through its argument, so it must get a
    // copy; the member itself would arrive empty.
    setSelection(SoldierCounts(m_selection));
    return ids;
}

void TroopsController::setLoadRules(const std::string& heroId, bool resourceTarget) {
    m_heroId = heroId;
    m_resourceTarget = resourceTarget;
    selectionChanged();
}

int TroopsController::updateTmpBattleData(const std::string& armyId, int count) {
    count = std::clamp(count, 0, homeCount(armyId));
    // A zero is erased rather than stored, which keeps m_selection to the types that really go.
    if (count > 0) m_selection[armyId] = count;
    else m_selection.erase(armyId);
    selectionChanged();
    return count;
}

// A type that falls short is cut, not refused: 80 wanted where 50 are there chooses 50 and answers
// false, while the other types are still taken.
bool TroopsController::setSelection(const SoldierCounts& counts) {
    bool areAllThere = true;
    m_selection.clear();
    for (auto& [id, wanted] : counts) {
        if (const int count = std::min(wanted, homeCount(id)); count > 0) m_selection[id] = count;
        areAllThere &= wanted <= homeCount(id);
    }
    selectionChanged();
    return areAllThere;
}

int TroopsController::chosen(const std::string& armyId) const { return valueIn(m_selection, armyId); }
int TroopsController::homeCount(const std::string& armyId) const { return valueIn(m_homeCounts, armyId); }

int TroopsController::chosenTotal() const {
    // Several int counts can together exceed an int, so the sum is 64 bits wide and capped at the
    // end.
    long long total = 0;
    for (auto& [id, count] : m_selection) total += count;
    return int(std::min<long long>(total, INT_MAX));
}

double TroopsController::loadOfOne(const std::string& armyId) const {
    const ArmyInfo* type = armies().getArmyInfo(armyId);
    return type ? armies().getLoad(*type, 1, m_heroId, !m_heroId.empty(), m_resourceTarget) : 0;
}

// Must run after every change of m_selection, m_heroId or m_resourceTarget, because the totals are
// stored and not worked out when asked for.
void TroopsController::selectionChanged() {
    double room = 0;
    m_totalLoad = m_slowestSpeed = 0;
    for (auto& [id, count] : m_selection) {
        const ArmyInfo* type = armies().getArmyInfo(id);
        if (!type) continue;
        m_totalLoad += double(amountFor(count, loadOfOne(id)));
        // 0 stands for no type seen yet, so the first one sets the speed and only slower ones
        // replace it.
        if (m_slowestSpeed == 0 || type->speed < m_slowestSpeed) m_slowestSpeed = type->speed;
        room += double(count) * type->getImTroopAmount();
    }
    // This passes the sum over the whole selection, not the difference to the last one, so an
    // empty selection brings it back to 0.
    effectState().updateEffectValues(1, kRoomOfSoldiers, float(room));
    for (const char* name : {"msg_troops_battle_load", "msg_troops_time", notice::chosenTroopsChanged}) postNotification(name);
}

void TroopsController::clearArmyAmountList() { effectState().updateEffectValues(1, kRoomOfSoldiers, 0); }

// The base is the city's march size, the building's para1 and the hero's bonus. The flat effect
// joins it before widenedMarch applies the percentages; reinforcement size, the item's number and
// the chosen soldiers' room are added afterwards and so aren't widened.
int TroopsController::getMaxSoilder(int marchType, const std::string& heroId) const {
    constexpr int kByPercent = 16, kByNumber = 23;
    if (m_maxOverride > 0) return m_maxOverride;
    const auto effect = [&](int number) { return double(CCCommonUtils::getEffectValueByNumAndHeroId(number, heroId)); };
    const ToolInfo& item = tools().getToolInfoById(m_selectArmyMaxItem);
    // The chosen item counts in one place at most: type 16 adds to the percentage, type 23 to the
    // number, and another type adds 0 to both.
    const auto paraOf = [&](int type) { return item.type == type ? toInt(item.getPara()) : 0; };
    const FunBuildInfo* ground = buildings().getFunbuildById(buildings().getMaxLvBuildByType(buildingTypes::kLogisticsService));
    const int base = buildings().buildingBase[FunBuildController::kMarchSize] + (ground ? ground->para1 : 0) +
                     QJHeroController::getHeroArmyLimitBuff(heroId);
    return widenedMarch(base + effect(effectIds::kMarchSize), effect(effectIds::kMarchSizePercent) + paraOf(kByPercent)) +
           int(marchType == kReinforceMarch ? effect(effectIds::kReinforcementSize) : 0) + paraOf(kByNumber) +
           int(effect(kRoomOfSoldiers) / 100);
}

Dictionary* TroopsController::saveBattle() {
    Dictionary* soldiers = Dictionary::create();
    m_leftAtHome.clear();
    for (auto& [id, count] : m_selection) {
        soldiers->set(id, count);
        // With 500 to choose from and 200 chosen, 300 is noted.
        m_leftAtHome[id] = homeCount(id) - count;
    }
    return soldiers;
}

// It sets what is left rather than take away, so the server's own word may come before or after.
void TroopsController::retSaveBattle() {
    if (m_leftAtHome.empty()) return;
    // The exchange empties the member first, so a second call for the same march does nothing.
    for (auto& [id, left] : std::exchange(m_leftAtHome, {}))
        if (ArmyInfo* type = armies().getArmyInfo(id)) {
            // With 500 free and 300 to stay, 200 are added to those marching. If the server's
            // count has already made it 300 free, the difference is 0 and nobody is counted twice.
            type->march += std::max(0, type->free - left);
            type->free = left;
        }
    postTroopsChanged();
}

bool TroopsController::isHaveDefHeroInBattle() const {
    return std::ranges::any_of(m_selection, [this](auto& entry) { return m_defence.contains(entry.first); });
}

// --- formations

void TroopsController::initFormatData(const Dictionary& data) {
    m_formationCount = data.getInt("army_formation_max_count", m_formationCount);
    m_formations.clear();
    eachDictionary(data.getArray("army_formation"),
                   [this](const Dictionary& entry) { updateFormatData(entry.getInt("index"), entry.getString("formation")); });
}

void TroopsController::updateFormatData(int index, const std::string& text) {
    // The index is tested first because operator[] would create an entry; highestFormatIndex uses
    // 0 for no formation at all.
    if (index > 0 && !m_formations[index].updateFormatData(index, text)) logWarn("formation {} has a broken entry", index);
}

const QJFormationInfo* TroopsController::getFormatDataByIndex(int index) const { return findIn(m_formations, index); }

// Levels 1 to 10 are records 7000 to 7009. The first whose "team" is above 0 is the answer, or 5
// if none is.
int TroopsController::getMarchFormationVipLv() const {
    constexpr int kFirstVipRecord = 7000, kUsual = 5;
    for (int level = 1; level <= 10; ++level)
        if (toInt(CCCommonUtils::getPropById(std::to_string(kFirstVipRecord + level - 1), "team")) > 0) return level;
    return kUsual;
}

// A high enough level isn't sufficient: the VIP time must still be running. A refusal shows the
// toast at once, so this is no silent query.
bool TroopsController::isOpenTeam() const {
    if (VipUtil::getVipLevel(player().vipScore) >= getMarchFormationVipLv() && player().vipEndTime > data().getWorldTime()) return true;
    toast("111600");
    return false;
}

// Shares are rounded down, so the result never exceeds the maximum but may fall short: 600 and 300
// cut to 500 become 333 and 166. The product is taken in 64 bits, as two ints can overflow one.
SoldierCounts TroopsController::scaledTo(const QJFormationInfo& formation, int maximum) {
    const long long total = formation.total();
    SoldierCounts counts;
    for (auto& [id, count] : formation.soldiers)
        counts[id] = int(total > maximum ? (long long)count * std::max(0, maximum) / total : count);
    return counts;
}

// --- the wall

void TroopsController::initDefenceData(const Dictionary* defence) {
    m_defence.clear();
    m_autoDefence.clear();
    if (!defence) return;
    for (const std::string& id : defence->allKeys()) {
        m_defence[id] = defence->getInt(id);
        // Depends on autoDefenceType, so whoever reads a new type along with the list must store
        // the type first.
        if (autoDefenceType == 1) m_autoDefence[id] = 1;
    }
}

void TroopsController::postGenerals() {
    constexpr int kOnTheWall = 1;
    // A general leaves the wall only if he is in m_pendingDefence too; others keep their status
    // although m_defence lacks them.
    for (auto& [id, general] : generalState().generalMap)
        if (m_defence.contains(id)) general.status = kOnTheWall;
        else if (general.status == kOnTheWall && m_pendingDefence.contains(id)) general.status = 0;
}

void TroopsController::pushDefenceData(const Dictionary& params) {
    initDefenceData(params.getDictionary("defense"));
    // Here the whole list counts as automatic, whatever autoDefenceType says.
    for (auto& [id, value] : m_defence) m_autoDefence[id] = 1;
    postGenerals();
}

int TroopsController::updateTmpDefenceData(const std::string& armyId, int count) {
    const ArmyInfo* type = armies().getArmyInfo(armyId);
    const int chosen = m_pendingDefence[armyId] = std::clamp(count, 0, type ? type->free : 0);
    postNotification(notice::chosenTroopsChanged);
    return chosen;
}

void TroopsController::saveDefence(int autoType, bool showResult) {
    std::vector<std::string> ids;
    for (auto& [id, count] : m_pendingDefence)
        if (count > 0) ids.push_back(id);
    (new TroopsCommand(ids, autoType))
        ->then([autoType, showResult](const Dictionary& params) {
            TroopsController& self = marchTroops();
            if (autoType >= 0) self.autoDefenceType = autoType;
            self.initDefenceData(params.getDictionary("defense"));
            self.postGenerals();
            if (showResult) tell(self.m_defence.empty() ? "102101" : "102199");
        })
        ->sendAndRelease();
}

void TroopsController::saveAutoDefence(int autoType) {
    if (autoType == autoDefenceType && (autoType == 0 || !m_autoDefence.empty())) return;
    (new TroopsAutoCommand(autoType))
        ->then([autoType](const Dictionary& params) {
            TroopsController& self = marchTroops();
            self.autoDefenceType = autoType;
            if (autoType != 1) return;
            self.pushDefenceData(params);
            self.reSetAutoDefHero();
        })
        ->sendAndRelease();
}

void TroopsController::reSetAutoDefHero() {
    // Only ids already pending are rewritten, to 1 or 0; automatic ones that aren't pending are
    // not added.
    for (auto& [id, selected] : m_pendingDefence) selected = m_autoDefence.contains(id);
}

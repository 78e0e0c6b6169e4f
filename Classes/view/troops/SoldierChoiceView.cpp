#include "SoldierChoiceView.h"
#include "Ext/GUI/TipsView.h"
#include "Ext/tell.h"
#include "Ext/utils/written.h"
#include "MarchToop.h"
#include "controller/platform/SoundController.h"
#include "records/items/notices.h"
#include "records/troops/notices.h"
#include "unitParts.h"

// --- a row

bool SoldierCell::init() {
    if (!load("March2")) return false;
    makePicker(m_picker, this, [this](int count) { valueChange(count); });
    return true;
}

void SoldierCell::setData(const std::string& armyId, SoldierChoiceView* window) {
    constexpr const char* grounds[] = {"bg_jinzhanys.png", "bg_cheys.png", "bg_yuanchengys.png", "bg_sangshiys.png"};  // by arm
    m_window = nullptr;
    m_picker.setRange(0, marchTroops().homeCount(armyId));
    m_picker.setAmount(marchTroops().chosen(armyId));
    m_window = window;
    m_homeLabel->setString(lang("march_at_home", written::count(marchTroops().homeCount(armyId))));
    const ArmyInfo* type = armies().getArmyInfo(armyId);
    const bool isSame = m_armyId == armyId;
    m_armyId = armyId;
    if (isSame || !type) return;
    Sprite* ground = icon(m_kuangBg, grounds[type->arm1 >= 1 && type->arm1 <= 4 ? type->arm1 - 1 : 0], 92);
    ground->setScaleX(92 / ground->getContentSize().width);
    showUnitHead(m_picNode, armyId, 82);
    showTierNumeral(m_levelNode, armyId);
    m_airSolder->setVisible(CCCommonUtils::isAirSolder(armyId));
    m_nameLabel->setString(type->getName());
}

void SoldierCell::valueChange(int count) {
    if (!m_window) return;
    sounds().playEffects("ui_confirm");
    const int chosen = m_window->choose(m_armyId, count);
    SoldierChoiceView* window = std::exchange(m_window, nullptr);
    m_picker.setAmount(chosen);
    m_window = window;
}

// --- the window

SoldierChoiceView::~SoldierChoiceView() = default;

void SoldierChoiceView::bindLayout(const Layout& layout) {
    BIND_MEMBERS(m_infoList, m_msg1Label, m_msg3Label, onHelpClick);
    m_troops = layout.find("m_troops");
    m_land1 = layout.find("m_land1");
    m_land2 = layout.find("m_land2");
}

void SoldierChoiceView::makeList(bool includesMarching, bool showsHeroes) {
    if (Node* heroes = findByName("m_heroNode"); heroes && !showsHeroes) {
        const float more = heroes->getContentSize().height;
        heroes->setVisible(false);
        m_infoList->setPositionY(m_infoList->getPositionY() - more);
        m_infoList->setContentSize({m_infoList->getContentSize().width, m_infoList->getContentSize().height + more});
    }
    m_list.make(m_infoList, {620, 108}, nullptr, {.inPlace = true});
    m_ids = marchTroops().generateData(includesMarching);
    orderTypes();
    m_choiceObservers.on({notice::troopsBack, notice::armyChanged}, [this] { updateArmyNumber(); });
    m_choiceObservers.on(notice::chosenTroopsChanged, [this] { showTotals(); });
    m_choiceObservers.on(notice::statesChanged, [this] { followMaximum(); });
    if (m_land1 && m_land2) scheduleUpdate();
    sounds().playEffects("world_atcbutton");
}

void SoldierChoiceView::onEnter() {
    // Soldiers may have come or gone while another window covered this one.
    m_ids = marchTroops().refreshData();
    orderTypes();
    PopupBaseView::onEnter();
}

void SoldierChoiceView::onExit() {
    marchTroops().clearArmyAmountList();
    PopupBaseView::onExit();
}

void SoldierChoiceView::update(float seconds) {
    constexpr float kSpeed = 80;
    const float width = m_land1->getContentSize().width, x = std::fmod(m_land1->getPositionX() - kSpeed * seconds, width);
    m_land1->setPositionX(x);
    m_land2->setPositionX(x + width - 1);  // no seam between them
}

void SoldierChoiceView::updateArmyNumber() {
    m_ids = marchTroops().refreshData();
    orderTypes();
    refreshRows();
}

// A bonus may end. Who is too many then stays at home, the lowest first.
void SoldierChoiceView::followMaximum() {
    TroopsController& troops = marchTroops();
    for (size_t i = m_ids.size(); i-- > 0 && troops.chosenTotal() > maximum();) {
        const int excess = troops.chosenTotal() - maximum();
        troops.updateTmpBattleData(m_ids[i], std::max(0, troops.chosen(m_ids[i]) - excess));
    }
    refreshRows();
}

void SoldierChoiceView::refreshRows() {
    m_list.show(int(m_ids.size()), [this](SoldierCell* cell, int index) { cell->setData(m_ids[index], this); });
    showTotals();
}

int SoldierChoiceView::mostOfType(const std::string& armyId) const {
    const ArmyInfo* type = armies().getArmyInfo(armyId);
    if (!type || !admits(armyId)) return 0;
    return std::min(marchTroops().homeCount(armyId), type->getServerAmount() > 0 ? type->getServerAmount() : INT_MAX);
}

int SoldierChoiceView::choose(const std::string& armyId, int count) {
    TroopsController& troops = marchTroops();
    const ArmyInfo* type = armies().getArmyInfo(armyId);
    if (!type) return 0;
    if (!admits(armyId)) {
        toast("200498");
        return 0;
    }
    const int most = mostOfType(armyId), before = troops.chosen(armyId);
    if (count > most && m_warnedIds.insert(armyId).second) tell("171084", written::count(most), type->getName());
    count = std::min(count, most);
    // The others may have had their room from these.
    if (type->getImTroopAmount() > 0 && count < before) {
        troops.setSelection({{armyId, count}});
        refreshRows();
        return count;
    }
    troops.updateTmpBattleData(armyId, count);
    const int excess = troops.chosenTotal() - maximum();
    return excess > 0 ? troops.updateTmpBattleData(armyId, count - excess) : count;
}

bool SoldierChoiceView::applyFormation(const QJFormationInfo& formation) {
    TroopsController& troops = marchTroops();
    const auto take = [&](const SoldierCounts& wanted) {
        SoldierCounts counts;
        for (auto& [id, count] : wanted) counts[id] = std::min(count, mostOfType(id));
        troops.setSelection(counts);
        return counts == wanted;
    };
    const bool areAllThere = take(TroopsController::scaledTo(formation, INT_MAX));
    // Some of its soldiers may have made the room.
    if (formation.total() <= maximum()) return areAllThere;
    troops.setSelection({});
    return take(TroopsController::scaledTo(formation, maximum()));
}

void SoldierChoiceView::showTotals() {
    m_msg1Label->setString(written::count(marchTroops().chosenTotal()) + "/");
    m_msg3Label->setString(written::count(maximum()));
    showTroop();
    selectionChanged();
}

void SoldierChoiceView::showTroop() {
    std::pair<std::string, std::set<int>> wanted{m_heroId, {}};
    for (auto& [id, count] : marchTroops().selection())
        if (const ArmyInfo* type = armies().getArmyInfo(id)) wanted.second.insert(type->arm1);
    if (!m_troops || m_shownTroop == wanted) return;
    m_shownTroop = wanted;
    // Before the old one gives up their pictures.
    MarchToop* troop = MarchToop::create(wanted.first, wanted.second);
    m_troops->removeAllChildren();
    m_troops->addChild(troop);
    m_troops->setPositionX(troop->length() / 2 - 50);
}

void SoldierChoiceView::onHelpClick() { openDialog(TipsView::create(lang("102194"))); }

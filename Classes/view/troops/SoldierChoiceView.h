#pragma once
// What the windows share in which soldiers are chosen: the list with a row for each type, the totals, and the troop that walks. The
// choice itself is TroopsController's.
#include "controller/troops/TroopsController.h"
#include "view/kit/kit.h"
#include <set>

class SoldierChoiceView;

class SoldierCell : public LayoutCell<SoldierCell> {
public:
    bool init() override;
    void setData(const std::string& armyId, SoldierChoiceView* window);

private:
    BIND_ALL(m_kuangBg, m_picNode, m_levelNode, m_airSolder, m_nameLabel, m_homeLabel);
    void valueChange(int count);

    std::string m_armyId;
    SoldierChoiceView* m_window = nullptr;  // null while the row is filled: that changes no choice
    CCSafeObject<Node> m_kuangBg, m_picNode, m_levelNode, m_airSolder;
    CCSafeObject<CCLabelVQ> m_nameLabel, m_homeLabel;
    AmountPicker m_picker;
};

class SoldierChoiceView : public PopupBaseView {
public:
    ~SoldierChoiceView() override;
    virtual int choose(const std::string& armyId, int count);  // by hand, as many of them as may go; answers that
    void update(float seconds) override;
    void onEnter() override;
    void onNewLogin() override { updateArmyNumber(); }
    void onExit() override;

protected:
    // After `load`. The list takes the heroes' room when they aren't shown.
    void makeList(bool includesMarching, bool showsHeroes = false);
    void bindLayout(const Layout& layout) override;
    void refreshRows();
    void showTotals();
    void followMaximum();
    // As the formation has them, scaled down to this window's maximum. False: some weren't there.
    bool applyFormation(const QJFormationInfo& formation);
    int mostOfType(const std::string& armyId) const;
    void onHelpClick();

    virtual int maximum() const { return marchTroops().getMaxSoilder(-1, m_heroId); }
    virtual bool admits(const std::string& /*armyId*/) const { return true; }
    virtual void selectionChanged() {}
    virtual void orderTypes() {}  // `m_ids`, which come with the highest first

    std::vector<std::string> m_ids;
    std::string m_heroId;

private:
    void updateArmyNumber();
    void showTroop();

    std::set<std::string> m_warnedIds;
    std::pair<std::string, std::set<int>> m_shownTroop;         // hero, arms
    CCSafeObject<Node> m_infoList, m_troops, m_land1, m_land2;  // the last three may be null
    CCSafeObject<CCLabelVQ> m_msg1Label, m_msg3Label;
    ListOf<SoldierCell> m_list;
    Observers m_choiceObservers{this};
};

#pragma once
// What the territory's windows share.
#include "records/alliance/AllianceRecords.h"
#include "records/alliance/allianceRights.h"
#include "scene/world/mapKit.h"
#include "warKit.h"

using TerritoryRef = CCSafeObject<AllianceTerritoryInfo>;

PopupBaseView* openItemGift(int itemId, int most, const std::string& towerId = "");  // without a building: to the alliance's stock
PopupBaseView* openTerritoryEffects(const std::string& id);
PopupBaseView* openTerritoryNeeds(const std::string& id);
bool mayManageTerritory(const std::string& id);  // else a hint says so

PopupBaseView* openAllianceMine(const WorldCityInfo& mine);
void addTerritoryPopups();

// A building or mine that is given up: asked twice, and sent whatever has become of the window.
struct GivingUp {
    std::string name, uid;
    int tile = 0, resource = -1;  // of a mine
    std::string lost = {};        // the share of its cost, in per cent; empty: none is named
};
void askToGiveUp(const GivingUp& building);

// The alliance's stones, and the way to give some. It follows each reply that tells of them.
class StockPanel : public Node, public LayoutView {
public:
    static StockPanel* in(Node* holder);
    bool init() override;

private:
    BIND_ALL(m_rwdPicNode, m_itemInfo, m_itemText1, m_stoneDonate, onDonateClick);
    void showCount();
    void onDonateClick();
    CCSafeObject<Node> m_rwdPicNode, m_stoneDonate;
    CCSafeObject<CCLabelVQ> m_itemInfo, m_itemText1;
    int m_shown = -1;
    Timer m_tick{this};
    Observers m_observers{this};
};

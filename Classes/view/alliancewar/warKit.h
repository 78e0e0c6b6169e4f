#pragma once
// What the windows of this folder share.
#include "Ext/GUI/PopupViewController.h"
#include "Ext/utils/written.h"
#include "alliancewar.h"
#include "controller/alliancewar/QJTerritoryController.h"
#include "controller/world/WorldController.h"
#include "records/alliance/AllianceInfo.h"
#include "records/alliance/AllianceTeamInfo.h"
#include "records/alliancewar/notices.h"
#include "records/core/effectIds.h"
#include "records/data.h"
#include "view/kit/kit.h"

inline int baseRallySize() { return data().worldAllianceWar[1] + int(CCCommonUtils::getEffectValueByNum(effectIds::kRallySize)); }
std::string cutToLetters(const std::string& text, size_t most);  // longer ones lose their end
void hintOfWar(const std::string& key, const std::string& argument = "");

// One side of a war, as rows and windows show it.
struct WarSide {
    LordFace lord;
    std::string building = {};  // of a territory that no lord holds
    bool isBoss = false, isHorde = false;
    worldGrid::Place place = {};
    std::string march = {};  // a siege's horde is on its way: the map follows it

    std::string name(size_t most) const { return cutToLetters(lord.nameWithTag(), most); }
    void showHead(Node* holder, float size) const;
    std::string position() const { return placeText(place); }
    void show() const;  // on the world map
};
WarSide attackerOf(const AllianceTeamInfo& team);
WarSide targetOf(const AllianceTeamInfo& team);
bool isDemolition(const AllianceTeamInfo& team);  // a building that is being torn down, with its attackers there
bool isContested(const AllianceTeamInfo& team);   // a building of which the server doesn't tell how it stands: until it says more
bool isGathering(const AllianceTeamInfo& team);
std::vector<CCSafeObject<YuanJunInfo>> countedMembers(const AllianceTeamInfo& team);  // of a rally that marches, those who came in time
// Who belongs to either side of a rally, its leader first.
void showAttackerHeads(const AllianceTeamInfo& team, Node* row, bool fromRight);
void showDefenderHeads(const AllianceTeamInfo& team, Node* row, bool fromRight);
using TeamRef = CCSafeObject<AllianceTeamInfo>;
std::vector<TeamRef> warsIn(const Dictionary& reply);  // of the request for the war list

// For windows about allies' marches: they ask anew when the server tells of a change, once for several at the same moment.
class AlliedMarches {
public:
    AlliedMarches(Node* window, std::function<void()> askAnew) : m_observers(window), m_soon(window) {
        m_observers.on(notice::alliedMarchesTold, [this, askAnew = std::move(askAnew)] { m_soon.once(0.1f, askAnew); });
    }

private:
    Observers m_observers;
    Timer m_soon;
};

// Somebody's troops in a rally, a city or a building. A tap unfolds its soldiers.
struct TroopRowData {
    enum Kind { kMarch, kFree, kFull, kScience };  // a march, a place for one, none left, and the way to more of them
    Kind kind = kMarch;
    CCSafeObject<YuanJunInfo> troops = {};  // of a march
    std::string text = {};                  // what a march does here, or what a place is for
    bool isOpen = false, isGray = false;
    std::string action = {};  // title of the button below the soldiers; empty: there is none
    bool mayAct = true;
    std::function<void()> act = {}, speedUp = {};

    float height() const;
};

class TroopRow : public LayoutCell<TroopRow> {
public:
    static constexpr float kFolded = 118;
    bool init() override { return load("YuanJunDetailCell"); }
    void setData(const TroopRowData& data);

private:
    BIND_ALL(m_bg, m_moveNode, m_icon, m_playerName, m_numTxt, m_statusTxt, m_arrow, m_barNode, m_progress, m_unUseNode, m_tipTxt,
             m_joinNode, m_soldierNode, m_sendHomeBtn, m_speedBtn, onSendHomeClick, onSpeedClick);
    void showFace(const YuanJunInfo& troops);
    void showState();
    void onSendHomeClick() {
        if (m_data.act) std::function<void()>(m_data.act)();
    }
    void onSpeedClick() {
        if (m_data.speedUp) std::function<void()>(m_data.speedUp)();
    }

    TroopRowData m_data;
    CCSafeObject<Scale9Sprite> m_bg;
    CCSafeObject<Node> m_moveNode, m_icon, m_arrow, m_barNode, m_progress, m_unUseNode, m_joinNode, m_soldierNode;
    CCSafeObject<CCLabelVQ> m_playerName, m_numTxt, m_statusTxt, m_tipTxt;
    CCSafeObject<ControlButton> m_sendHomeBtn, m_speedBtn;
    Timer m_tick{this};
};

// A list of them that remembers which are open.
class TroopList {
public:
    void make(Node* area, std::function<void(const TroopRowData& row)> tappedPlace);
    void show(std::vector<TroopRowData> rows);
    void refresh() { show(std::vector(m_rows)); }
    std::vector<TroopRowData>& rows() { return m_rows; }

private:
    std::vector<TroopRowData> m_rows;
    std::set<std::string> m_open;  // by march
    MixedList m_list;
};

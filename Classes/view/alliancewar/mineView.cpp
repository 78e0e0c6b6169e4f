// An alliance's mine: what is left in it, and what the player's own troops there have gathered.
#include "Ext/utils/written.h"
#include "commands/marches/MarchCommands.h"
#include "commands/world/PlaceCommands.h"
#include "records/alliance/notices.h"
#include "territoryKit.h"
#include "view/store/store.h"

namespace {
class TerritoryResourceDetailView : public PopupBaseView {
public:
    static TerritoryResourceDetailView* create(int index) { return make<TerritoryResourceDetailView>(index); }
    using PopupBaseView::init;
    bool init(int index) {
        const WorldCityInfo* tile = world().getWorldCityInfo(index);
        if (!tile || !load("TerritoryResourceDetailView")) return false;
        m_index = index;
        closeOutside(m_buildBG);
        closeWithout([index] { return world().ownMarchStayingAt(index); });
        const auto [x, y] = worldGrid::tileOf(index);
        m_nameAndLevelText->setString(nameWithTag(territoryNameOf(*tile), tile->territory.tag) + "  " + written::place(x, y));
        icon(m_icon, CCCommonUtils::getResourceIconByType(tile->territoryMine.resource), 44);
        m_isOurs = isOwnAlliance(tile->territory.allianceId);
        TapArea::over(m_withdrawBtn, [this] {
            if (m_isOurs && !mayGiveUp()) hintOfWar("115286");
        });
        m_observers.on(notice::allianceChanged, [this] { m_withdrawBtn->setEnabled(mayGiveUp()); });
        m_withdrawBtn->setEnabled(mayGiveUp());
        const MarchInfo* own = world().ownMarchStayingAt(index);
        m_speedAddBtn->setVisible(own);
        m_list.make(m_listContainer, [](const TroopRowData&) {});
        if (own)
            (new WorldMarchDetailUpdateCommand(own->uuid))
                ->then(this, [this](const Dictionary& reply) { troopDataBack(reply); })
                ->sendAndRelease();
        m_tick.every(0.5f, [this] { showAmounts(); });
        showAmounts();
        return true;
    }

private:
    bool mayGiveUp() const { return m_isOurs && ownAlliance().rank >= kOfficerRank; }
    void troopDataBack(const Dictionary& reply) {
        auto* troops = autoreleased(new YuanJunInfo());
        troops->parseInfo(reply);
        troops->arrivalTime = 0;
        m_speed = reply.getDouble("actionSpeed");
        m_start = reply.getDouble("territoryStartTime") / 1000;
        m_most = reply.getDouble("actionMax");
        m_list.show({{.troops = troops, .text = lang("115144")}});
        showAmounts();
    }
    void showAmounts() {
        const WorldCityInfo* tile = world().getWorldCityInfo(m_index);
        if (!tile || tile->type != kTerritoryMineTile || isOutlived()) return closeSelf();
        const auto& mine = tile->territoryMine;
        const double now = data().getTimeStamp();
        m_icon->setVisible(!isOneOf(mine.state, {territoryRules::kBuilding, territoryRules::kHalted}));
        if (!m_icon->isVisible()) return showBuilding(mine, now);
        const double left = std::max(0., mine.amount - std::max(0., now - mine.startTime) * mine.speed);
        m_capText->setString(lang("115382", written::count((long long)left)));
        const double gathered = std::clamp((now - m_start) * m_speed, 0., m_most);
        m_alreadyGetText->setString(lang("108868", written::count((long long)gathered)));
        const long long speed = std::llround(m_speed * 3600),
                        bonus = speed - std::llround(double(speed) / (1 + CCCommonUtils::getEffectValueByNum(effectIds::kGathering) / 100));
        m_speedText->setString(lang("108869", written::count(speed - bonus)));
        m_speedAddText->setString(bonus > 0 ? "+ " + written::perHour(bonus) : "");
    }
    void showBuilding(const WorldCityInfo::TerritoryMine& mine, double now) {
        const territoryRules::Defence defence{mine.state, double(mine.defence), double(mine.maxDefence), mine.speed, mine.startTime};
        const bool isHalted = mine.state == territoryRules::kHalted;
        const int left = std::max(0, int(mine.updateTime - now));
        m_capText->setString(lang("115345", written::count((long long)territoryRules::defenceAt(defence, now))));
        m_alreadyGetText->setString(isHalted ? lang("115306") : lang("115305") + " " + written::countdown(left));
        m_speedText->setString("");
        m_speedAddText->setString("");
    }
    void onWithdrawBtnClick() {
        const WorldCityInfo* tile = world().getWorldCityInfo(m_index);
        if (!tile) return closeSelf();
        const GivingUp mine{territoryNameOf(*tile), tile->territoryMine.uid, m_index, tile->territoryMine.resource};
        closeSelf();
        askToGiveUp(mine);
    }
    void onSpeedAddBtnClick() {
        constexpr int kGatheringItems = 8;
        closeSelf();
        openItemStatus(kGatheringItems);
    }
    BIND_ALL(m_buildBG, m_nameAndLevelText, m_icon, m_capText, m_speedText, m_speedAddText, m_alreadyGetText, m_listContainer,
             m_withdrawBtn, m_speedAddBtn, onWithdrawBtnClick, onSpeedAddBtnClick);
    CCSafeObject<Node> m_buildBG, m_icon, m_listContainer;
    CCSafeObject<CCLabelVQ> m_nameAndLevelText, m_capText, m_speedText, m_speedAddText, m_alreadyGetText;
    CCSafeObject<ControlButton> m_withdrawBtn, m_speedAddBtn;
    int m_index = 0;
    bool m_isOurs = false;
    double m_speed = 0, m_start = 0, m_most = 0;
    TroopList m_list;
    Timer m_tick{this};
    Observers m_observers{this};
};
}

PopupBaseView* openAllianceMine(const WorldCityInfo& mine) { return asDialog(TerritoryResourceDetailView::create(mine.objectIndex())); }

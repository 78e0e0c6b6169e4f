// One building of an alliance in detail: its stage and garrison. The plunder of one that is held, and the alliance's mines.
#include "Ext/GUI/YesNoDialog.h"
#include "commands/alliancewar/TerritoryCommands.h"
#include "commands/world/PlaceCommands.h"
#include "controller/world/WorldMap.h"
#include "records/alliance/notices.h"
#include "records/alliancewar/notices.h"
#include "records/data.h"
#include "records/world/notices.h"
#include "territoryKit.h"
#include "view/allianceservices/allianceservices.h"
#include "view/store/store.h"

using namespace territoryRules;

std::string territoryNameOf(const WorldCityInfo& building) {
    if (building.type == kTerritoryMineTile) return allianceMineName(building.territoryMine.resource);
    return building.territory.nickname.empty() ? territoryName(building.territory.itemId) : building.territory.nickname;
}

namespace {

bool isOurs(const WorldCityInfo& tile) { return isOwnAlliance(tile.territory.allianceId); }
WorldCityInfo* tileAt(int index) { return world().getWorldCityInfo(index); }

class QJTerritoryInformationView : public PopupBaseView {
public:
    static QJTerritoryInformationView* create(int index) { return make<QJTerritoryInformationView>(index); }
    using PopupBaseView::init;
    bool init(int index) {
        if (!tileAt(index) || !load("QJTerritoryInfomationView")) return false;
        m_index = index;
        m_list.make(m_infoList, [this](const TroopRowData& row) { tapPlace(row); });
        territories().addSpriteNode(tile()->territory.itemId, m_iconNode, 100);
        TapArea::over(m_withdrawBtn, [this] {
            if (isOurs(*tile())) mayManageTerritory(tile()->territory.itemId);
        });
        m_observers.on(notice::territoryDetail, [this](Dictionary* reply) {
            if (reply->getInt("point") == m_index) onDetailCallback(*reply);
        });
        m_observers.on(notice::territoryKicked, [this](String* uuid) { onOccupiedMarckKick(uuid->getCString()); });
        m_observers.on(notice::territoryChanged, [this](Integer* changed) {
            if (changed->getValue() == m_index) requestDetail();
        });
        closeWithout([this] { return tile() && !tile()->territory.allianceId.empty(); });
        m_observers.on(notice::mapChanged, [this] {
            if (isOutlived()) closeSelf();
        });
        m_observers.on(notice::allianceChanged, [this] { refreshView(); });  // the player's rank too
        m_tick.every(0.5f, [this] { updateTime(); });
        return true;
    }
    void onShown() override {
        setTitleName(lang("115331"));
        refreshView();
        requestDetail();
    }

private:
    const WorldCityInfo* tile() const { return tileAt(m_index); }
    void requestDetail() {
        if (tile() && world().isInSelfServer(tile()->serverId)) (new AllianceTerritoryDetailCommand(m_index))->sendAndRelease();
    }

    void onDetailCallback(const Dictionary& reply) {
        if (!tile()) return closeSelf();
        readTerritoryTile(*tileAt(m_index), reply);
        m_maxSoldier = reply.getInt("maxSoldier");
        m_alreadySoldier = reply.getInt("alreadySoldier");
        m_troops.clear();
        eachDictionary(reply.getArray("army"),
                       [this](const Dictionary& entry) { m_troops.emplace_back(autoreleased(new YuanJunInfo()))->parseInfo(entry); });
        refreshView();
    }
    void onOccupiedMarckKick(const std::string& uuid) {
        for (const auto& each : m_troops)
            if (each->uuid == uuid) m_alreadySoldier = std::max(0, m_alreadySoldier - each->num);
        std::erase_if(m_troops, [&](const auto& each) { return each->uuid == uuid; });
        refreshView();
    }

    // Who holds it, its owners or those who took it, sees the troops.
    bool isHeldByUs() const {
        const auto& holder = tile()->territory.occupier;
        if (holder.uid.empty()) return isOurs(*tile());
        return holder.uid == player().uid || isOwnAlliance(holder.allianceId);
    }
    bool mayKick() const {
        return ownAlliance().rank >= QJTerritoryController::kKickMarchRank || (!m_troops.empty() && m_troops[0]->uid == player().uid);
    }

    void refreshView() {
        struct Caption {
            const char *state, *tip, *troops;
        };
        constexpr Caption captions[] = {{"115305", "115321", "115317"},
                                        {"115306", "115322", "115317"},
                                        {"115346", "115932", "115320"},
                                        {"115308", "115327", "115320"},
                                        {"115309", "115324", "115318"},
                                        {"115310", "115323", "115318"},
                                        {"115311", "115325", "115319"}};
        if (!tile()) return;
        const auto& area = tile()->territory;
        const std::string name = territoryNameOf(*tile());
        const Caption& caption = captions[std::clamp(area.state, 0, int(std::size(captions)) - 1)];
        const bool isMainOne = !QJTerritoryController::getTerritoryConfigData(area.itemId) ||
                               isMain(*QJTerritoryController::getTerritoryConfigData(area.itemId));
        m_nameLabel->setString(nameWithTag(name, area.tag) + (area.level > 0 ? "  " + written::level(area.level) : ""));
        m_statLabel->setString(isWhole(area.state) ? lang(caption.state)
                                                   : QJTerritoryController::getTerritoryStateName(area.level, area.state));
        if (area.state == kTornDown && !isOurs(*tile())) m_statLabel->setString(lang("115347"));
        m_tipsLabel->setString(lang(area.state == kGuarded && isMainOne          ? "115326"
                                    : area.state == kDamaged && !isOurs(*tile()) ? "115411"
                                                                                 : caption.tip,
                                    name));
        m_troopLabel->setString(m_maxSoldier > 0 && isHeldByUs()
                                    ? lang(caption.troops, written::count(m_alreadySoldier) + "/" + written::count(m_maxSoldier))
                                    : "");
        m_levelupBtn->setEnabled(isOurs(*tile()));
        m_withdrawBtn->setEnabled(isOurs(*tile()) && ownAlliance().rank >= QJTerritoryController::getOpenTerritoryRank(area.itemId) &&
                                  area.state != kTornDown);
        showTroops(isMainOne);
        updateTime();
    }

    void showTroops(bool isMainOne) {
        constexpr const char* invitations[] = {"115328", "115328", "115330", "115330", "115329", "115329", "115329"};
        std::vector<TroopRowData> rows;
        const auto& area = tile()->territory;
        const std::string work =
            area.state == kTornDown ? lang("115347") : QJTerritoryController::getTerritoryStateName(area.level, area.state);
        for (const auto& each : isHeldByUs() ? m_troops : std::vector<CCSafeObject<YuanJunInfo>>())
            rows.push_back({.troops = each,
                            .text = work,
                            .action = lang("115463"),
                            .mayAct = mayKick() && each->uid != player().uid,
                            .act = [uuid = each->uuid] { (new OccupiedMarchKickCommand(uuid))->withSpinner()->sendAndRelease(); }});
        const bool isOpen = isOurs(*tile()) && isHeldByUs() && !liesAbroad(tile()->place());
        const bool isFull = m_maxSoldier > 0 && m_alreadySoldier >= m_maxSoldier;
        for (int i = int(rows.size()); isOpen && i < (isMainOne ? shownCount(baseRallySize()) : 1); ++i)
            rows.push_back(
                {.kind = isFull ? TroopRowData::kFull : TroopRowData::kFree,
                 .text = isFull ? lang("115403")
                                : lang(area.level > 0 && area.state <= kHalted ? "115434" : invitations[std::clamp(area.state, 0, 6)],
                                       territoryNameOf(*tile())),
                 .isGray = isFull});
        if (isOpen && isMainOne) rows.push_back({.kind = TroopRowData::kScience, .text = lang("115146")});
        m_list.show(std::move(rows));
    }

    void tapPlace(const TroopRowData& row) {
        if (row.kind == TroopRowData::kScience) openAllianceScience();
        else if (row.kind == TroopRowData::kFree) world().openMarchDeploy({.target = tile()->place()});
    }

    void updateTime() {
        if (!tile()) return;
        const auto defence = territoryDefenceOf(*tile());
        const double now = data().getTimeStamp(), present = defenceAt(defence, now), left = secondsLeft(defence, now);
        m_defValueLabel->setString(lang("115345", written::count((long long)present) + "/" + written::count((long long)defence.most)));
        m_bar->setScaleX(shareOf(present, defence.most));
        m_timeLabel->setString(left > 0 ? written::countdown((long long)left) : "");
    }

    void onLevelupClick() {
        if (tile()->type == kAllianceResourceTile) openTerritory(world().getSelfCityIndex(), false, 1);
        else openTerritoryEffects(tile()->territory.itemId);
    }
    void onWithdrawClick() {
        GivingUp building{territoryNameOf(*tile()), tile()->territory.uid, m_index};
        const Dictionary* record = QJTerritoryController::getTerritoryConfigData(tile()->territory.itemId);
        if (record && record->has("recycle")) building.lost = fmt::format("{:.0f}%", 100 - 100 * record->getDouble("recycle"));
        askToGiveUp(building);
    }

    BIND_ALL(m_infoList, m_iconNode, m_levelupBtn, m_withdrawBtn, m_nameLabel, m_statLabel, m_defValueLabel, m_timeLabel, m_troopLabel,
             m_tipsLabel, m_bar, onLevelupClick, onWithdrawClick);
    CCSafeObject<Node> m_infoList, m_iconNode, m_bar;
    CCSafeObject<CCLabelVQ> m_nameLabel, m_statLabel, m_defValueLabel, m_timeLabel, m_troopLabel, m_tipsLabel;
    CCSafeObject<ControlButton> m_levelupBtn, m_withdrawBtn;
    int m_index = 0, m_maxSoldier = 0, m_alreadySoldier = 0;
    std::vector<CCSafeObject<YuanJunInfo>> m_troops;
    TroopList m_list;
    Timer m_tick{this};
    Observers m_observers{this};
};

// --- plunder

class AllianceOccupyPop : public PopupBaseView {
public:
    enum Kind { kPlundering = 1, kTooFew = 2, kPlundered = 3, kWatching = 5 };
    static AllianceOccupyPop* create(int index, Kind kind) { return make<AllianceOccupyPop>(index, kind); }
    using PopupBaseView::init;
    bool init(int index, Kind kind) {
        if (!tileAt(index) || !load("ResourcePlunderPopUp2")) return false;
        m_index = index;
        m_kind = kind;
        closeOutside(m_clickArea);
        const std::string name = territoryNameOf(*tileAt(index));
        m_titleLabel->setString(kind == kPlundered ? lang("171654") : kind == kTooFew ? lang("171662", name) : lang("171650"));
        m_plunderTips1->setString(kind == kTooFew ? lang("171663") : kind == kWatching ? lang("171664", name) : "");
        m_plunderTips2->setString(kind == kPlundering ? lang("171652") : kind == kPlundered ? lang("171656") : "");
        m_timeBg->setVisible(kind != kWatching);
        m_barNode->setVisible(kind == kTooFew);
        if (kind == kPlundered) m_timeLabel->setColor(palette::red);
        m_observers.on(notice::territoryDetail, [this](Dictionary* reply) {
            if (reply->getInt("point") == m_index) onDetailCallback(*reply);
        });
        m_tick.every(0.5f, [this] { showTime(); });
        if (kind != kWatching && world().isInSelfServer(tileAt(index)->serverId))
            (new AllianceTerritoryDetailCommand(index))->askAgain()->sendAndRelease();
        return true;
    }

private:
    void onDetailCallback(const Dictionary& reply) {
        WorldCityInfo* tile = tileAt(m_index);
        if (!tile) return closeSelf();
        readTerritoryTile(*tile, reply);
        m_interval = reply.getDouble("plunderIntervalTime");
        const std::string minutes = fmt::format("{:.0f}", m_interval / 60), name = territoryNameOf(*tile);
        if (m_kind == kPlundering) m_plunderTips1->setString(lang("171651", tile->territory.name, name, minutes));
        if (m_kind == kPlundered) m_plunderTips1->setString(lang("171655", name, tile->territory.occupier.name, minutes));
        if (m_kind == kTooFew) {
            const int present = reply.getInt("alreadySoldier"), needed = reply.getInt("plunderArmyNumLimit");
            m_progrossBar->setScaleX(shareOf(present, needed));
            m_timeLabel->setString(fmt::format("{}/{}", present, needed));
        }
        showTime();
    }
    void showTime() {
        const WorldCityInfo* tile = tileAt(m_index);
        if (!tile || tile->territory.state != kTornDown) return closeSelf();  // it has fallen, or the plunderers are gone
        if (m_interval <= 0 || !isOneOf(m_kind, {kPlundering, kPlundered})) return;
        const double now = data().getTimeStamp(), since = now - tile->territory.startTime;
        if (tile->territory.updateTime > 0 && now > tile->territory.updateTime) return closeSelf();
        const double left = since > 0 ? m_interval - std::fmod(since, m_interval) : 0;
        m_timeLabel->setString(lang(m_kind == kPlundering ? "171653" : "171657", written::countdown((long long)left)));
    }
    void onConfirmClick() { closeSelf(); }
    BIND_ALL(m_clickArea, m_titleLabel, m_plunderTips1, m_plunderTips2, m_timeLabel, m_timeBg, m_barNode, m_progrossBar, onConfirmClick);
    CCSafeObject<Node> m_clickArea, m_timeBg, m_barNode, m_progrossBar;
    CCSafeObject<CCLabelVQ> m_titleLabel, m_plunderTips1, m_plunderTips2, m_timeLabel;
    int m_index = 0;
    Kind m_kind = kPlundering;
    double m_interval = 0;
    Timer m_tick{this};
    Observers m_observers{this};
};
}

void askToGiveUp(const GivingUp& building) {
    const std::string question = building.lost.empty() ? lang("115428", building.name) : lang("115344", building.name, building.lost);
    confirm(question, holding(building, [](const GivingUp& sure) {
                confirm(lang("115355", sure.name), holding(sure, [](const GivingUp& given) {
                            if (given.resource >= 0)
                                (new WorldTerritoryResCancelCommand(given.uid, given.tile, given.resource))->sendAndRelease();
                            else (new WorldAllianceAreaCancelCommand("territory.cancel", given.tile, given.uid))->sendAndRelease();
                            closeAllWindows();
                        }));
            }));
}

PopupBaseView* openTerritoryInformation(const WorldCityInfo& building) {
    return asPanel(QJTerritoryInformationView::create(building.objectIndex()));
}

PopupBaseView* openPlunder(const WorldCityInfo& building) {
    using Pop = AllianceOccupyPop;
    const bool isThere = world().ownMarchStayingAt(building.objectIndex()), runs = building.territory.apst == 1;
    if (!isThere && !runs) return nullptr;
    return asDialog(Pop::create(building.objectIndex(),
                                isThere            ? (runs ? Pop::kPlundering : Pop::kTooFew)
                                : isOurs(building) ? Pop::kPlundered
                                                   : Pop::kWatching));
}

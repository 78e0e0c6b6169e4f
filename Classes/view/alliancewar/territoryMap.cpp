// An alliance's buildings on the world map: their popup, and how they and their fields are placed.
#include "commands/world/PlaceCommands.h"
#include "controller/alliance/AllianceManager.h"
#include "controller/marches/marchActions.h"
#include "records/alliancewar/notices.h"
#include "records/data.h"
#include "scene/world/MapTaps.h"
#include "territoryKit.h"
#include "view/world/NewBaseTileInfo.h"
#include "view/world/PlacingView.h"
#include "view/world/world.h"

using namespace territoryRules;

namespace {

// --- the popup

class TerritoryTile : public NewBaseTileInfo {
public:
    bool init() override {
        if (!NewBaseTileInfo::init()) return false;
        askDetail([this](const Dictionary& detail) { onDetailCallback(detail); });
        m_changes.on(notice::territoryChanged, [this](Integer* tile) {
            if (tile->getValue() == m_tile.objectIndex()) refreshView();
        });
        scheduleUpdate();
        return true;
    }

private:
    // How the building stands to the player.
    enum State { kOurs = 0, kLost = 6, kTheirs = 7, kTakenByOthers = 8, kTakenByUs = 9 };
    const WorldCityInfo& now() const {
        const WorldCityInfo* known = world().getWorldCityInfo(m_tile.objectIndex());
        return known ? *known : m_tile;
    }
    State state() const {
        const auto& area = now().territory;
        if (isOwnAlliance(area.allianceId)) return area.state == kTornDown ? kLost : kOurs;
        if (area.state != kTornDown) return kTheirs;
        const bool isUs = isOwnAlliance(area.occupier.allianceId) || area.occupier.uid == player().uid;
        return isUs ? kTakenByUs : kTakenByOthers;
    }
    std::string favoriteName() const override { return nameWithTag(territoryNameOf(now()), now().territory.tag); }

    void onDetailCallback(const Dictionary& detail) {
        m_maxSoldier = detail.getInt("maxSoldier");
        m_alreadySoldier = detail.getInt("alreadySoldier");
        if (WorldCityInfo* tile = world().getWorldCityInfo(m_tile.objectIndex())) readTerritoryTile(*tile, detail);
        refreshView();
    }

    void update(float) override {
        if (isFading() || m_tile.type == kTerritoryMineTile) return;
        const auto defence = territoryDefenceOf(now());
        if (defence.stage < kBuilding) return;
        setTitle(favoriteName() + "  " + written::brief((long long)defenceAt(defence, data().getTimeStamp())),
                 "territory_def.png",
                 isWhole(defence.stage)                         ? palette::red
                 : isOneOf(defence.stage, {kHalted, kTornDown}) ? palette::amber
                                                                : palette::green);
    }

    void showMine() {
        const worldGrid::Place place = m_tile.place();
        const bool isOurs = isAtHome(m_tile) && isOwnAlliance(now().territory.allianceId);
        std::vector<TileButton> buttons{{0, kInfoButton, [this] { openAllianceMine(now()); }}};
        if (isOurs && world().ownMarchStayingAt(place.index)) buttons.push_back(recallButton(0));
        else if (isOurs)
            buttons.push_back({0, kOccupyButton, [place] { world().openMarchDeploy({.target = place, .haveOwner = kOwned}); }});
        setTitle(favoriteName());
        setButtons(linedUp(buttons));
    }

    void refreshView() override {
        if (m_tile.type == kTerritoryMineTile) return showMine();
        const int index = m_tile.objectIndex(), stage = now().territory.state;
        const bool isStation = m_tile.type == kAllianceResourceTile && isOwnAlliance(now().territory.allianceId);
        const Dictionary* record = QJTerritoryController::getTerritoryConfigData(now().territory.itemId);
        const bool isMainOne = !record || isMain(*record), isThere = world().ownMarchStayingAt(index),
                   isFull = m_maxSoldier > 0 && m_alreadySoldier >= m_maxSoldier;
        std::vector<TileButton> buttons{{0, {kInfoButton.state, "115331", kInfoButton.name}, [this] { openTerritoryInformation(now()); }}};
        const State how = isAtHome(m_tile) ? state() : kOurs;
        if (!isAtHome(m_tile)) return setButtons(linedUp(buttons));

        const auto march = [place = m_tile.place()] { world().openMarchDeploy({.target = place}); };
        const auto attack = [place = m_tile.place()] {
            askPastOwnShield([place] { world().openMarchDeploy({.target = place, .haveOwner = kOwned}); });
        };
        const auto rally = [place = m_tile.place()] { askPastOwnShield(holding(place, openRallySetUp)); };
        const TileButtonLook build =
            now().territory.level > 0 ? TileButtonLook{29, "115433", "build"} : TileButtonLook{23, "115332", "build"};
        const TileButtonLook send = stage <= kHalted ? build
                                    : isWhole(stage) ? TileButtonLook{24, "115333", "guard"}
                                                     : TileButtonLook{25, "115334", "repair"};
        if (how == kOurs && !isFull) buttons.push_back({0, send, march});
        if (isThere && (how == kOurs || how == kTakenByUs))
            buttons.push_back({0, kRecallButton, [this, index] {
                                   stayOpen();
                                   confirm(lang("110098"), holding(index, [](int tile) {
                                               if (const MarchInfo* own = world().ownMarchStayingAt(tile)) afterMarchCancel(own->uuid);
                                           }));
                               }});
        if (isOneOf(how, {kLost, kTheirs, kTakenByOthers})) {
            buttons.push_back({0, kAttackButton, attack});
            if (isMainOne) buttons.push_back({0, kRallyButton, rally});
            if (how != kLost) buttons.push_back(scoutButton(0));
        }
        if (isStation) buttons.push_back({0, {31, "115474", "fields"}, [] { openTerritoryStock(); }});
        setButtons(linedUp(buttons));
    }

    int m_maxSoldier = 0, m_alreadySoldier = 0;
    Observers m_changes{this};
};

// --- placing

// What is placed by the alliance, in one layout.
class TerritoryPlacingView : public PlacingView {
public:
    TerritoryPlacingView() { m_fromEdge = 256; }

protected:
    virtual void placeAt(int index) = 0;

private:
    void moved(bool fits) override { m_confirmBtn->setEnabled(fits); }
    void onCancelBtnClick() { closeSelf(); }
    void onConfirmBtnClick() {
        placeAt(worldGrid::indexOf(m_target));
        closeSelf();
    }
    BIND_ALL(m_buttonNode, m_confirmBtn, onConfirmBtnClick, onCancelBtnClick);
    CCSafeObject<ControlButton> m_confirmBtn;
};

class QJAllianceAreaPopupView : public TerritoryPlacingView {
public:
    static QJAllianceAreaPopupView* create(const std::string& uid, int tile) { return make<QJAllianceAreaPopupView>(uid, tile); }
    using PopupBaseView::init;
    bool init(const std::string& uid, int tile) {
        if (!view() || !load("QJAllianceAreaPopupView")) return false;
        m_uid = uid;
        for (const std::string& id : territories().getTerritoryIDList())
            if (territories().getTerritoryInfo(id)->uid == uid) m_id = id;
        const Dictionary* record = QJTerritoryController::getTerritoryConfigData(m_id);
        makeLikeness(standingSprite(QJTerritoryController::getCityPicArr(m_id, 1).pic), tile, !record || isMain(*record) ? 3 : 2);
        startWhereItFits();
        return true;
    }

private:
    bool isOpen(worldGrid::Tile place) const override {
        const WorldCityInfo tile = world().tileOrLand(worldGrid::indexOf(place));
        return worldGrid::isInside(place) && tile.type == kEmptyTile && tile.terrainType == worldGrid::Terrain::space &&
               tile.territory.allianceId.empty() && !territoryAround(tile.index);
    }
    void placeAt(int index) override {
        (new WorldAllianceAreaCreateCommand("territory.create", index, m_uid))->sendAndRelease();
        territories().placeTerritory(index, m_id);
    }
    std::string m_uid, m_id;
};

class QJResTileAddView : public TerritoryPlacingView {
public:
    static QJResTileAddView* create(int kind, int tile) { return make<QJResTileAddView>(kind, tile); }
    using PopupBaseView::init;
    bool init(int kind, int tile) {
        constexpr const char* pictures[] = {
            "quest_Farm_icon1.png", "quest_Sawmill_icon1.png", "quest_Iron Mine_icon1.png", "quest_Mithril Mine_icon1.png"};
        if (!view() || kind < 0 || kind >= int(std::size(pictures)) || !load("QJAllianceAreaPopupView")) return false;
        m_kind = kind;
        const worldGrid::Tile station = worldGrid::tileOf(tile);
        Sprite* picture = CCLoadSprite::createSprite(pictures[kind]);
        CCCommonUtils::setSpriteMaxSize(picture, 110, true);
        makeLikeness(picture, worldGrid::indexOf({station.x + 1, station.y + 1}), 1);
        startWhereItFits();
        return true;
    }

private:
    bool isOpen(worldGrid::Tile place) const override {
        const int index = worldGrid::indexOf(place);
        const WorldCityInfo tile = world().tileOrLand(index);
        return index && tile.type == kEmptyTile && tile.terrainType == worldGrid::Terrain::space && world().isInResBuildingRang(index);
    }
    void placeAt(int index) override { (new WorldResAddCmd("alliance.build.resource", index, m_kind))->sendAndRelease(); }
    int m_kind = 0;
};

constexpr TilePopupRow territoryTiles[] = {
    {kTerritoryTile, "city_castle", NewBaseTileInfo::open<TerritoryTile>},
    {kAllianceResourceTile, "city_castle", NewBaseTileInfo::open<TerritoryTile>},
    {kTerritoryMineTile, "city_castle", NewBaseTileInfo::open<TerritoryTile>},
};
}

PopupBaseView* openTerritoryPlacing(const std::string& uid, int tile) { return asDialog(QJAllianceAreaPopupView::create(uid, tile)); }
PopupBaseView* openFieldPlacing(int kind, int tile) { return asDialog(QJResTileAddView::create(kind, tile)); }
void addTerritoryPopups() { addTilePopups(territoryTiles); }

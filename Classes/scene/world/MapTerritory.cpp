#include "MapTerritory.h"
#include "MapEffects.h"
#include "controller/alliancewar/QJTerritoryController.h"
#include "mapKit.h"
#include "marchSprites.h"
#include "records/alliance/AllianceRecords.h"
#include "records/data.h"
#include "records/world/TiledFourCell.h"
#include "view/alliancewar/alliancewar.h"

namespace {
struct TileSide {
    char letter;
    worldGrid::Tile step;
};
constexpr TileSide tileSides[] = {{'l', {-1, 0}}, {'r', {1, 0}}, {'t', {0, -1}}, {'b', {0, 1}}};

enum BuildingState { kPlaced = 0, kBuilding = 1, kUnguarded = 3, kDamaged = 4, kPlundered = 6 };
}

// A square of an even side has its middle between four tiles, of which `centre` is the lowest.
static std::vector<worldGrid::Tile> squareAround(int centre, int size) {
    const worldGrid::Tile middle = worldGrid::tileOf(centre);
    std::vector<worldGrid::Tile> tiles;
    for (int i = 0; i < size * size; ++i)
        if (const worldGrid::Tile tile{middle.x - size / 2 + i % size, middle.y - size / 2 + i / size}; worldGrid::isInside(tile))
            tiles.push_back(tile);
    return tiles;
}

// "12_lt": the letters after the line.
static std::string sidesOf(const WorldCityInfo& tile) {
    const size_t line = tile.territory.direction.find('_');
    return line == std::string::npos ? "" : tile.territory.direction.substr(line + 1);
}

// Between two tiles of one alliance there is no border.
void MapTerritory::drawBorder(const TileBrush& brush) const {
    const WorldCityInfo& tile = brush.tile;
    const std::string sides = sidesOf(tile);
    const bool own = isOwnAlliance(tile.territory.allianceId);
    const worldGrid::Tile place = worldGrid::tileOf(tile.index);
    for (auto [letter, step] : tileSides) {
        if (sides.find(letter) == sides.npos) continue;
        const WorldCityInfo* beyond = world().getWorldCityInfo(worldGrid::indexOf({place.x + step.x, place.y + step.y}));
        if (beyond && beyond->territory.allianceId == tile.territory.allianceId) continue;
        brush
            .put(m_view.layers().edges,
                 sideSprite(own ? "allianceLine_blue.png" : "allianceLine_red.png", letter),
                 m_view.getViewPointByTilePoint(tile.point, tile.serverId) - brush.middle)
            ->setOpacity(own ? 220 : 150);
    }
}

// --- buildings

static int getPicIdByCityInfo(const WorldCityInfo& tile) {
    constexpr int byResource[] = {44993, 44992, 44994, 44995}, byState[] = {44997, 44997, 44996, 44996, 44998, 44998, 44998};
    const int resource = tile.territoryMine.resource, state = tile.territory.state;
    if (tile.type == kTerritoryMineTile) return byResource[resource >= 0 && resource < 4 ? resource : 0];
    return state >= 0 && state < 7 ? byState[state] : 44996;
}

static std::string pictureOf(const WorldCityInfo& tile) {
    return tile.type == kTerritoryMineTile ? worldCastlePicture(getPicIdByCityInfo(tile)) : QJTerritoryController::getCityPicArr(tile).pic;
}

namespace {
class AAreaBuildCCB : public CCAniNode, public LayoutView {  // the work at a building
public:
    static AAreaBuildCCB* create(const std::string& layout) { return make<AAreaBuildCCB>(layout); }
    using CCAniNode::init;
    bool init(const std::string& layout) {
        if (!load(layout)) return false;
        setName("territoryWork");
        play("FadeIn");
        return true;
    }

private:
    void bindLayout(const Layout&) override {}
};
}

void MapTerritory::drawBuilding(const TileBrush& brush) {
    const WorldCityInfo& tile = brush.tile;
    const auto& area = tile.territory;
    const bool own = isOwnAlliance(area.allianceId);
    brush.stand(pictureOf(tile));
    if (own && !area.itemId.empty()) territories().updateLevel(area.itemId, area.level);
    if (const std::string work = QJTerritoryController::getAniName(area.itemId, area.state);
        !work.empty() && tile.type != kTerritoryMineTile)
        brush.put(m_view.layers().bars, AAreaBuildCCB::create(work), {0, 40});
    std::string name = nameWithTag(territoryNameOf(tile), area.tag);
    if (const std::string state = QJTerritoryController::getTerritoryStateName(area.level, area.state); !state.empty())
        name += fmt::format(" ({})", state);
    brush.namePlate(name, own ? Color3B{0, 255, 252} : palette::red, std::max(area.level, 0));
    if (area.state != kDamaged) brush.mark(AllianceFlagTag);
    if (area.state >= kDamaged) brush.mark(AllianceAreaParticleTag);
    if (own && area.range > 0 && area.range < 100) addOutline(brush);
    addTip(brush);
}

// The border of its land grows from it, again and again.
void MapTerritory::addOutline(const TileBrush& brush) const {
    const int range = brush.tile.territory.range;
    const worldGrid::Tile centre = worldGrid::tileOf(brush.tile.index);
    Node* outline = brush.put(m_view.layers().edges, Node::create());
    outline->setName("territoryOutline");
    for (worldGrid::Tile place : squareAround(brush.tile.index, range))
        for (auto [letter, step] : tileSides) {
            const int x = place.x + step.x - centre.x + range / 2, y = place.y + step.y - centre.y + range / 2;
            if (x >= 0 && y >= 0 && x < range && y < range) continue;
            placeOn(outline,
                    sideSprite("AllianceTerritory_action.png", letter),
                    m_view.getViewPointByTilePoint(Vec2(place.x, place.y), brush.tile.serverId) - brush.middle);
        }
    outline->setOpacity(130);
    outline->setScale(0);
    outline->runAction(forever(Sequence::create(ScaleTo::create(3.5f, 1), ScaleTo::create(0, 0))));
}

// A bubble asks for troops, or tells of plunder.
void MapTerritory::addTip(const TileBrush& brush) const {
    const auto& area = brush.tile.territory;
    const bool own = isOwnAlliance(area.allianceId) && !liesAbroad(brush.tile.place()), asksForTroops = own && area.state == kUnguarded;
    const char* picture = asksForTroops ? "icon_station_soldier.png" : nullptr;
    if (area.state == kPlundered && CCCommonUtils::checkIsOpenByKey("alliance_battle_grab")) {
        const bool isThere = world().ownMarchStayingAt(brush.tile.index);
        if (area.apst == 1) picture = own && !isThere ? "icon_res_plundered.png" : "icon_res_plundering.png";
        else if (isThere) picture = "icon_res_notplunder.png";
    }
    if (!picture) return;
    Sprite* bubble = brush.put(m_view.layers().bars, CCLoadSprite::createSprite("make_army.png"), {0, 130});
    bubble->setName("allianceBuildTip");
    bubble->setAnchorPoint({0.5f, 0});
    placeOn(bubble, CCLoadSprite::createSprite(picture), Vec2(bubble->getContentSize()) / 2 + Vec2(0, 10))->setScale(0.85f);
    std::vector<FiniteTimeAction*> shake;
    for (float turn : {15, -30, 22, -14, 7}) shake.push_back(RotateBy::create(0.1f, turn));
    shake.push_back(DelayTime::create(5));
    bubble->runAction(forever(Sequence::create(shake)));
    TapArea::over(bubble, [place = brush.tile.place(), asksForTroops] {
        if (asksForTroops) return world().openMarchDeploy({.target = place});
        if (const WorldCityInfo* tile = world().getWorldCityInfo(place)) openPlunder(*tile);
    })->setSwallowsTouches(true);
}

void MapTerritory::doAllianceArea(bool placed, int index, int tileType) {
    WorldCityInfo building = world().tileOrLand(index);
    building.type = WorldCityType(tileType);
    building.mainIndex = index;
    if (placed) building.territory.state = kBuilding;
    m_view.effects().moveObject(
        building,
        standingSprite(placed && !territories().getCreateTerritory(index).empty() ? territories().getCreateTerritoryInfo(index).pic
                                                                                  : pictureOf(building)),
        placed,
        placed ? 2.5f : 0.25f);
}

void MapTerritory::resetAAreaInfo(int centre, int size) {
    const auto edgesIn = [centre](int side) {
        std::vector<WorldCityInfo*> edges;
        for (worldGrid::Tile place : squareAround(centre, side))
            if (WorldCityInfo* tile = world().getWorldCityInfo(worldGrid::indexOf(place)); tile && !tile->territory.direction.empty())
                edges.push_back(tile);
        return edges;
    };
    const int side = std::min(size, 99);
    const std::vector<WorldCityInfo*> changed = edgesIn(side + 2);  // land beside it had no border towards it
    for (WorldCityInfo* tile : edgesIn(side)) {
        tile->territory.direction.clear();
        tile->territory.allianceId.clear();
    }
    for (WorldCityInfo* tile : changed) m_view.createCity(*tile);
}

void MapTerritory::onRefreshAAreaBuilding(int index, int state, bool isResourcePoint) {
    WorldCityInfo* tile = world().getWorldCityInfo(index);
    if (!tile) return;
    (isResourcePoint ? tile->territoryMine.state : tile->territory.state) = state;
    m_view.createCity(*tile);
}

// --- the land's edges

void MapTerritory::drawEdges() {
    m_edges.removeFromWorldMap();
    const bool closedIn = world().isInGreatLaunchCenter();
    const int least = closedIn ? world().getGreatLaunchCenterRangeMinX() : 0,
              most = closedIn ? world().getGreatLaunchCenterRangeMaxX() : worldGrid::kSide - 1;
    auto isWithin = [=](Vec2 tile) { return tile.x >= least && tile.y >= least && tile.x <= most && tile.y <= most; };
    for (Vec2 tile : m_view.ground().laidOutTiles()) {
        const Vec2 place = m_view.getViewPointByTilePoint(tile);
        if (!isWithin(tile)) {
            if (closedIn)
                m_edges.addToWorldMap(0,
                                      standingSprite(fmt::format("glc_border_{}.png", int(tile.x + 2 * tile.y) % 3)),
                                      m_view.layers().objects,
                                      place,
                                      mapDepth(place));
            continue;
        }
        for (auto [letter, step] : tileSides) {
            if (isWithin(tile + Vec2(step.x, step.y))) continue;
            Sprite* light = sideSprite("world_edge.png", letter);
            light->runAction(pulse(140, 255, 1));
            m_edges.addToWorldMap(0, light, m_view.layers().edges, place);
        }
    }
}

// --- areas

void MapTerritory::addAllianceArea(int centre, bool own) {
    constexpr int kReach = 5;
    m_view.tiles().delBatchItem(AllianceTerritoryTag, centre);
    const auto brush = m_view.tiles().brushFor(centre, AllianceTerritoryTag);
    if (!brush) return;
    const worldGrid::Tile middle = worldGrid::tileOf(centre);
    Node* names = brush->put(m_view.layers().labels, Node::create());
    names->setVisible(false);
    m_areaNames.emplace_back(names);
    for (worldGrid::Tile place : squareAround(centre, 2 * kReach + 1)) {
        const Vec2 offset = m_view.getViewPointByTilePoint(Vec2(place.x, place.y), brush->tile.serverId) - brush->middle;
        for (auto [letter, step] : tileSides)
            if (worldGrid::stepsBetween({place.x + step.x, place.y + step.y}, middle) > kReach)
                brush->put(m_view.layers().edges, sideSprite("AllianceTerritory_1.png", letter), offset)
                    ->runAction(createMarchAni(kTerritoryGlows, 0, 1.5f));
        if ((place.x - middle.x) % 2 && (place.y - middle.y) % 2)
            placeOn(names,
                    mapLabel(nameWithTag(territoryNameOf(brush->tile), brush->tile.territory.tag),
                             20,
                             own ? Color3B{138, 181, 177} : Color3B{227, 158, 158}),
                    offset);
    }
}

void MapTerritory::onShowAAreaLb(bool shown) {
    std::erase_if(m_areaNames, [](auto& names) { return !names.get(); });
    for (auto& names : m_areaNames) names.get()->setVisible(shown);
}

namespace {
struct Claim {
    std::string owner;
    int level = 0, city = 0;
    bool isCity = false;  // one of its own four tiles
    bool beats(const Claim& other) const { return std::tuple(isCity, level, -city) > std::tuple(other.isCity, other.level, -other.city); }
};
}

static void claimAround(const WorldCityInfo& city, const PlayerTileInfo& lord, std::map<int, Claim>& claims) {
    if (lord.cityLevel <= 5) return;
    const std::string stamp = CC_ITOA(44794 + std::min(lord.cityLevel, 30));
    const worldGrid::Tile main = worldGrid::tileOf(city.index);
    for (int column = 1; column <= 12; ++column) {
        const int bits = toInt(CCCommonUtils::getPropById(stamp, fmt::format("k{}", column)));
        for (int bit = 0; bit < 12; ++bit) {
            const int right = column - 6, down = 6 - bit, index = worldGrid::indexOf({main.x - right, main.y - down});
            const Claim claim{lord.allianceId.empty() ? city.ownerName : lord.allianceId,
                              lord.cityLevel,
                              city.index,
                              isOneOf(right, {0, 1}) && isOneOf(down, {0, 1})};
            if (bits >> bit & 1 && index && claim.beats(claims[index])) claims[index] = claim;
        }
    }
}

// Each tile has four by four cells; the last row and column are only filled towards a tile of the same owner, so rivals' lines lie apart.
void MapTerritory::addConflictArea() {
    constexpr int kColumns = 4 * worldGrid::kSide;
    m_conflicts.removeFromWorldMap();
    std::map<int, Claim> claims;
    for (worldGrid::Tile place : squareAround(WorldController::getIndexByPoint(m_view.ground().centreTile()), 28))
        if (const WorldCityInfo* city = world().getWorldCityInfo(worldGrid::indexOf(place));
            city && city->type == kCityTile && city->index == city->mainIndex)
            if (const PlayerTileInfo* lord = findPlayerTile(city->ownerName)) claimAround(*city, *lord, claims);

    std::map<std::string, std::map<int, TiledFourCell>> cellsByOwner;
    for (auto& [index, claim] : claims) {
        auto isSame = [&](int step) { return claims.contains(index + step) && claims.at(index + step).owner == claim.owner; };
        const worldGrid::Tile tile = worldGrid::tileOf(index);
        for (int i = 0; i < 16; ++i)
            if (const int right = i % 4 == 3, down = i / 4 == 3 ? worldGrid::kSide : 0;
                isSame(right) && isSame(down) && isSame(right + down))
                TiledFourCell::mark(cellsByOwner[claim.owner], 4 * tile.x + i % 4 + (4 * tile.y + i / 4) * kColumns, kColumns);
    }
    for (auto& [owner, cells] : cellsByOwner)
        for (auto& [index, cell] : cells) {
            if (cell.getiTotalNum() == TiledFourCell::kFull) continue;
            Sprite* piece = CCLoadSprite::createSprite(fmt::format("range_{}.png", cell.getiTotalNum()));
            piece->setColor(isOwnAlliance(owner) || owner == player().name ? palette::green : palette::red);
            m_conflicts.addToWorldMap(0,
                                      piece,
                                      m_view.layers().edges,
                                      m_view.getViewPointByTilePoint(Vec2(index % kColumns, index / kColumns) / 4) + Vec2(0, 48));
        }
}

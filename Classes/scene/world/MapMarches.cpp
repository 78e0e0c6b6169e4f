#include "MapMarches.h"
#include "Ext/utils/written.h"
#include "LineSprites.h"
#include "MapEffects.h"
#include "MapGuide.h"
#include "MapTaps.h"
#include "MapTiles.h"
#include "controller/queue/QueueController.h"
#include "engine/base/find.h"
#include "mapKit.h"
#include "marchSprites.h"
#include "records/world/notices.h"
#include "scene/marches/MarchArmy.h"
#include "view/exploration/exploration.h"

namespace {
enum MarchPiece { kFigurePiece, kLinePiece, kFlagPiece, kBarPiece };
constexpr double kHordeLead = 7000;  // a horde is reached so much earlier: the fight is shown until its result comes
}

struct MapMarches::Drawing {
    std::string uuid;
    WorldGroundItem item;
    Node *figure = nullptr, *line = nullptr, *flag = nullptr, *barFill = nullptr;
    MarchOwner flagOwner = kForeignMarch;
    CCLabelVQ* barText = nullptr;
    Vec2 origin;  // view points are too large for small steps, so the way is counted from here
    Vec2 way;
};

MapMarches::MapMarches(WorldMapView& view) : m_view(view) {}
MapMarches::~MapMarches() = default;

MapMarches::Drawing* MapMarches::findDrawing(int tag) const { return objectIn(m_drawings, tag); }

MapMarches::Drawing& MapMarches::drawingOf(const MarchInfo& march) {
    std::unique_ptr<Drawing>& drawing = m_drawings[march.tag];
    if (!drawing) (drawing = std::make_unique<Drawing>())->uuid = march.uuid;
    return *drawing;
}

Node* MapMarches::figureOf(const MarchInfo& march) const {
    const Drawing* drawing = findDrawing(march.tag);
    return drawing ? drawing->figure : nullptr;
}

std::optional<Vec2> MapMarches::getMarchPoint(const MarchInfo& march) const {
    const Node* figure = figureOf(march);
    return figure ? std::optional(figure->getPosition()) : std::nullopt;
}

std::string MapMarches::marchAt(Vec2 point) const {
    std::string nearest;
    float least = 64;
    for (auto& [tag, drawing] : m_drawings) {
        if (!drawing->figure || !drawing->figure->isVisible()) continue;
        if (auto* crowd = dynamic_cast<MarchCrowd*>(drawing->figure); crowd && crowd->isHit(point)) return drawing->uuid;
        if (const float distance = point.distance(drawing->figure->getPosition() + Vec2(0, 20)); distance < least) {
            least = distance;
            nearest = drawing->uuid;
        }
    }
    return nearest;
}

void MapMarches::clearAllMarch() { m_drawings.clear(); }

void MapMarches::dropOrphans() {
    std::erase_if(m_drawings, [](auto& entry) {
        const MarchInfo* march = world().getMarchInfo(entry.second->uuid);
        return !march || march->tag != entry.first;
    });
}

// --- each frame

bool MapMarches::updateMarchTarget(MarchInfo& march, double now, float seconds) {
    if (worldLesson().fieldMonster) march.targetType = kMonsterTile;
    if (march.drawState == kDrawBattle) startBattle(march);
    if (march.drawState == kDrawBattleShown) return false;
    if (march.drawState != kDrawMoving) {
        removeDrawing(march.tag);
        changeTile(march);
        march.drawState = kDrawMoving;
    } else if (march.state == kMarchStaying) {
        showStay(march, now);
    } else if (march.lastEndTime() > now + seconds) {
        return advance(march, now, seconds);
    } else {
        removeDrawing(march.tag);
    }
    return false;
}

// Elsewhere a march fights before the gates and turns round.
static bool holdsMarches(WorldCityType type) {
    return !isFacilityTile(type) && !isEdgeTile(type) &&
           !isOneOf(type, {kCityTile, kMonsterTile, kBossTile, kThroneTile, kTrebuchetTile, kVirtualAllianceTile, kVirtualPlayerTile});
}

// Where a way passes a city's wall: nobody walks over the roofs.
static Vec2 gateOf(Vec2 city, Vec2 far) {
    constexpr Vec2 kWalls{224, 112};  // inside the city's ground, so that there is a way between neighbours, too
    const auto gates = crossingsOfDiamond(far, city, city, kWalls);
    return gates.empty() ? city : gates[0];
}

MapMarches::Route MapMarches::routeOf(const MarchInfo& march) const {
    const bool returns = march.state == kMarchReturning;
    const Vec2 city{0, kHalfTile.y}, far = WorldController::isFourGrid(march.targetType) ? city : Vec2();
    const Vec2 start = m_view.getViewPointByTilePoint(march.getStartPoint(), march.serverId) + (returns ? far : city);
    const Vec2 destination = m_view.getViewPointByTilePoint(march.getEndPoint(), march.serverId) + (returns ? city : far);
    Route route{start, destination, start, destination};
    if (goesByLand(march)) {
        const bool fromCity = !returns || march.targetType == kCityTile, toCity = returns || march.targetType == kCityTile;
        if (fromCity) route.from = gateOf(start, destination);
        if (toCity) route.to = gateOf(destination, start);
    }
    const bool goesIn =
        holdsMarches(march.targetType) || march.steps.cross ||
        isOneOf(march.method, {kScoutMarch, kTradeMarch, kJoinRallyMarch, kReinforceMarch, kFestiveMarch, kEventMarch, kBountyMarch});
    if (goesIn || march.method == kMissileMarch) return route;
    if (const Vec2 edge = world().getCrossPointAtCity(march); edge.x != -1) (returns ? route.from : route.to) = edge;
    // Right beside the city, its gate lies beyond the edge.
    if ((route.to - route.from).dot(destination - start) < 0) (returns ? route.to : route.from) = returns ? destination : start;
    return route;
}

// One frame on. `isThere`: it reaches its target now.
MapMarches::Step MapMarches::stepOf(MarchInfo& march, const Route& route, float seconds) const {
    const Vec2 middle = world().viewMiddle(march.serverId);
    const Drawing* before = findDrawing(march.tag);
    Step step;
    if (before && before->figure) step = {before->origin, before->way};
    else step.origin = march.getCurrentPos(route.from, route.to, middle);

    const bool arrives = march.state == kMarchGoing && march.getCurrentLineIndex() + 1 >= int(march.pieces.size());
    double left = march.getCurrentLineTimeLeft();
    if (march.targetType == kMonsterTile && arrives) left -= kHordeLead;
    // From where it was in the frame before.
    left = std::max(left, 0.) + seconds * 1000;
    const Vec2 rest = march.calculateCurrentLineLeft(route.from, route.to, middle, step.origin) - step.way;
    march.velocityX = rest.x / left;
    march.velocityY = rest.y / left;
    if (rest.length() > 1) march.heading = -std::atan2(rest.y, rest.x) * 180 / float(M_PI);
    step.way += rest * float(seconds * 1000 / left);
    constexpr double kHair = 1;  // or the next frame begins in the very moment of the arrival, and nobody fights
    step.isThere = arrives && left <= 2 * seconds * 1000 + kHair;
    return step;
}

// False: it has no figure.
bool MapMarches::draw(MarchInfo& march, const Route& route, Vec2 position) {
    removeDrawing(march.tag);
    march.redraw = false;
    Drawing& drawing = drawingOf(march);
    if (!addFigure(march, drawing, position)) return false;
    addLine(march, drawing, route);
    if (auto* crowd = dynamic_cast<MarchCrowd*>(drawing.figure)) crowd->leave(route.from);
    return true;
}

bool MapMarches::advance(MarchInfo& march, double now, float seconds) {
    const Route route = routeOf(march);
    const Step step = stepOf(march, route, seconds);
    const Vec2 position = step.origin + step.way;
    const bool isNew = !figureOf(march);
    if ((isNew || march.redraw) && !draw(march, route, position)) return false;

    Drawing& drawing = drawingOf(march);
    const bool isHere = march.serverId == world().getCurrentServerId();
    drawing.origin = step.origin;
    drawing.way = step.way;
    drawing.figure->setPosition(position);
    drawing.figure->setVisible(isHere && m_view.ground().isLaidOut(position));
    drawing.line->setVisible(isHere);
    drawing.line->getChildren()[0]->setColor(marchLineColor(march));  // the city that it comes for may move away, and back
    if (isHere) m_view.taps().follow(march, position);
    if (step.isThere) turnRound(march, now);
    return isNew;
}

bool MapMarches::addFigure(MarchInfo& march, Drawing& drawing, Vec2 position) {
    drawing.figure = createMarchSprite(march);
    if (!drawing.figure) {
        if (m_toldMethods.insert(march.method).second) logWarn("world: marches of method {} have no figure", int(march.method));
        return false;
    }
    drawing.figure->setName("march:" + march.ownerName);
    drawing.item.addToWorldMap(kFigurePiece, drawing.figure, m_view.layers().figures, position);
    return true;
}

void MapMarches::addLine(const MarchInfo& march, Drawing& drawing, const Route& route) {
    const double span = march.endTime - march.startTime;
    const float speed = march.duration > 0 && span > 0 ? float(march.duration * 80 / span) : 80;
    Node* line =
        CCLineBatchedSprite::create(route.start, route.destination, 25, speed, march.method == kMissileMarch ? "missileFoot.png" : "");
    line->setName("marchLine");
    // The line hides itself where it is off the screen.
    drawing.line = Node::create();
    drawing.line->addChild(line);
    drawing.item.addToWorldMap(kLinePiece, drawing.line, m_view.layers().lines, {});
}

// An attacker doesn't wait for the server: it fights, and is taken to be on its way home until the result says better.
void MapMarches::turnRound(MarchInfo& march, double now) {
    if (holdsMarches(march.targetType) || !(isZombieMarch(march) || isOneOf(march.method, {kAttackMarch, kRallyMarch, kHuntMarch}))) return;
    if (isOneOf(march.targetType, {kThroneTile, kTrebuchetTile})) {
        const WorldCityInfo* tile = world().getWorldCityInfo(march.targetIndex);
        if (!tile || world().getKingActivityStateByType(kThroneActivity) != kAtWar) return;
        if (march.targetType == kThroneTile ? world().isSelfThrone(*tile) : world().isSelfTrebuchet(*tile)) return;
    }
    const bool isGone = world().tileOrLand(march.farIndex()).type == kEmptyTile;
    // It fights a horde before it arrives: until the server turns it, what one reads and speeds up is still the way there.
    if (march.targetType == kMonsterTile && !worldLesson().fieldMonster) {
        if (!isGone) march.drawState = kDrawBattle;
        return;
    }
    std::swap(march.startIndex, march.targetIndex);
    march.state = kMarchReturning;
    march.drawState = isGone && !isZombieMarch(march) ? kDrawRemove : kDrawBattle;
    march.pieces.clear();
    march.startTime = now + (march.targetType == kMonsterTile ? 2000 : 0);
    march.duration = world().getMarchTime(march.getStartPoint().distance(march.getEndPoint()), kCityTile, kAttackMarch);
    march.endTime = isZombieMarch(march) ? now + 6000 : march.startTime + march.duration;
}

// --- fights

void MapMarches::startBattle(MarchInfo& march) {
    removeDrawing(march.tag);
    if (WorldController::isAboutResTile(march.targetType)) return finishBattleAni(march.uuid);
    if (!isArmyMarch(march) && !isZombieMarch(march)) return void(march.drawState = kDrawMoving);

    const Route route = routeOf(march);
    const bool returns = march.state == kMarchReturning;
    const Vec2 place = returns ? route.from : route.to, target = returns ? route.start : route.destination;
    march.heading = -std::atan2(target.y - place.y, target.x - place.x) * 180 / float(M_PI);
    Drawing& drawing = drawingOf(march);
    if (!addFigure(march, drawing, place)) return void(march.drawState = kDrawMoving);
    march.drawState = kDrawBattleShown;
    if (m_view.ground().isLaidOut(place, 0.6f)) playSound("world_attack");
    m_view.tiles().startMonsterFight(march.farIndex(), place);
    if (march.isOwn()) m_view.effects().noteOwnFight(target);
    auto* crowd = dynamic_cast<MarchCrowd*>(drawing.figure);
    if (crowd) crowd->leave(returns ? route.to : route.from);  // who hasn't come out of the city yet still does
    if (crowd) crowd->attack(march, target - place);
    const float seconds = crowd && !worldLesson().fieldMonster ? crowd->fightSeconds() : 5;
    drawing.figure->runAction(callAfter(seconds, [this, uuid = march.uuid] { finishBattleAni(uuid); }));
}

void MapMarches::finishBattleAni(const std::string& uuid) {
    MarchInfo* march = world().getMarchInfo(uuid);
    if (!march) return dropOrphans();
    removeDrawing(march->tag);
    march->drawState = kDrawMoving;
    if (march->provisionalEnd || isZombieMarch(*march)) march->endTime = 1;
    if (march->isOwn() && march->state == kMarchReturning) queues().addMarchQueueInfo(march->uuid);
    if (march->method == kZombieMarch) endHordeFight();
    m_view.guide().onBattleShown();
}

void MapMarches::finishAllBattles() {
    for (auto& [uuid, march] : world().marches)
        if (isOneOf(march.drawState, {kDrawBattle, kDrawBattleShown})) finishBattleAni(uuid);
}

// --- staying

void MapMarches::showStay(const MarchInfo& march, double now) {
    constexpr const char* flags[] = {"world_occupy_self.png", "world_occupy_alliance.png", "world_occupy_other.png"};
    if (figureOf(march)) removeDrawing(march.tag);
    const WorldCityInfo* tile = world().getWorldCityInfo(march.targetIndex);
    if (!tile || tile->serverId != march.serverId) return removeDrawing(march.tag);
    if (isOneOf(march.targetType, {kDiscoveryTile, kCostlyDiscoveryTile})) return showTimeBar(march, now);
    const bool isShared = march.targetType == kRuinTile || (march.targetType == kTerritoryMineTile && tile->territoryMine.state == 6);
    if (march.targetType != kResourceTile && !(isShared && march.isOwn())) return;
    if (Drawing& drawn = drawingOf(march); drawn.flag && drawn.flagOwner == march.owner) return;
    removeDrawing(march.tag);  // he may have become an ally
    Drawing& drawing = drawingOf(march);
    drawing.flagOwner = march.owner;
    drawing.flag = CCLoadSprite::createSprite(flags[std::clamp<int>(march.owner, 0, 2)]);
    drawing.flag->setName("occupyFlag");
    drawing.flag->setAnchorPoint({0.2f, 0});
    drawing.item.addToWorldMap(kFlagPiece, drawing.flag, m_view.layers().bars, middleOfObject(*tile) + Vec2(0, 40));
}

void MapMarches::showTimeBar(const MarchInfo& march, double now) {
    const int left = int((march.exploreEnd - now) / 1000), total = int((march.exploreEnd - march.exploreStart) / 1000);
    if (left < 1 || total < 1) return removeDrawing(march.tag);
    Drawing& drawing = drawingOf(march);
    if (!drawing.barFill) {
        Node* bar = Node::create();
        bar->setName("timeBar");
        addPlate(bar, "jindutiao_new02.png", {-70, -11, 140, 22});
        drawing.barFill = addPlate(bar, "jindutiao_new1.png", {-67, -8, 134, 16});
        drawing.barFill->setAnchorPoint({});
        drawing.barFill->setPosition(-67, -8);
        drawing.barText = placeOn(bar, mapLabel("", 17, palette::bone), {});
        if (const std::string sign = CCCommonUtils::getDiscoveryPropById(march.discoveryId, "bar"); !sign.empty())
            CCCommonUtils::setSpriteMaxSize(placeOn(bar, CCLoadSprite::createSprite(sign + ".png"), {-82, 0}), 44);
        if (const std::string movie = CCCommonUtils::getDiscoveryPropById(march.discoveryId, "movie"); !movie.empty())
            placeOn(bar, CCLoadSprite::createSprite(movie + "_1.png"), {-50, 60})
                ->runAction(forever(playFrames(movie + "_%d.png", 1, 6, 1.92f)));
        drawing.item.addToWorldMap(
            kBarPiece, bar, m_view.layers().bars, m_view.getViewPointByTilePoint(march.getEndPoint(), march.serverId) - Vec2(0, 56));
    }
    drawing.barFill->setScaleX(std::clamp(1 - float(left) / float(total), 0.f, 1.f));
    drawing.barText->setString(written::countdown(left));
}

// A march has come to its tile, has left it, or has used it up.
void MapMarches::changeTile(const MarchInfo& march) {
    const bool arrives = march.drawState == kDrawArrived, camps = march.targetType == kCampTile || march.targetType == kEmptyTile;
    const int index = arrives ? march.targetIndex : march.startIndex;
    if (!isOneOf(march.drawState, {kDrawArrived, kDrawLeft, kDrawCleared}) || march.serverId != world().getCurrentServerId()) return;
    if (arrives && camps && world().tileOrLand(index).type == kEmptyTile) {
        WorldCityInfo& camp = world().tiles[index] = world().tileOrLand(index);
        camp.type = kCampTile;
        camp.serverId = march.serverId;
    }
    WorldCityInfo* tile = world().getWorldCityInfo(index);
    if (!tile || !(tile->type == kCampTile || WorldController::isAboutResTile(tile->type))) return;
    tile->ownerName = arrives ? march.ownerName : "";
    tile->allianceTag = arrives ? march.allianceTag : "";
    if (arrives) tileOwners().players[march.ownerName].relation = march.owner;
    else if (tile->type == kCampTile || march.drawState == kDrawCleared) tile->type = kEmptyTile;
    m_view.createCity(*tile);
    postNotification(notice::mapChanged);
}

size_t MapMarches::drawnCount() const { return m_drawings.size(); }
void MapMarches::removeDrawing(int tag) { m_drawings.erase(tag); }

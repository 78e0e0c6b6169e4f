#include "MapTiles.h"
#include "MapGuide.h"
#include "MapStreaming.h"
#include "MapTerritory.h"
#include "mapKit.h"
#include "records/world/notices.h"

// --- the brush

Sprite* TileBrush::stand(const std::string& frame, Vec2 offset) const {
    return put(view.layers().objects, standingSprite(frame), offset, mapDepth(middle + offset));
}

Sprite* TileBrush::show(const std::string& frame, Vec2 offset, float scale) const {
    Sprite* sprite = put(view.layers().items, CCLoadSprite::createSprite(frame), offset, 1);
    sprite->setScale(scale);
    return sprite;
}

Node* TileBrush::particles(const std::string& prefix, int count, Vec2 offset) const {
    return put(view.layers().particles, particleSet(prefix, count), offset);
}

void TileBrush::mark(BatchTagType tag) const { view.tiles().addBatchItem(tag, tile.index); }
void TileBrush::redrawAt(double time) const { view.tiles().redrawAt(tile.index, time); }

void TileBrush::markUntil(BatchTagType tag, double end) const {
    if (end <= worldNow()) return;
    mark(tag);
    redrawAt(end);
}

float TileBrush::plateHeight() const {
    constexpr float bySide[] = {0, -52, -92, -196};
    return bySide[worldGrid::sideOf(tile.type)];
}

float TileBrush::plateHalfWidth() const {
    const std::vector<Node*> plate = item.getNodeByType(NamePlateTag);
    return plate.empty() ? 90 : plate.front()->getContentSize().width / 2;
}

static void addBadge(const TileBrush& brush, int level, Vec2 offset, const char* frame, Node* plates, Node* labels) {
    Sprite* badge = brush.put(plates, CCLoadSprite::createSprite(frame), offset, 1);
    badge->setScale(38 / badge->getContentSize().width);
    brush.put(labels, mapLabel(CC_ITOA(level), 20, {255, 235, 180}), offset, 2);
}

void TileBrush::levelBadge(int level, Vec2 offset) const {
    addBadge(*this, level, offset, "building_level_overlay.png", view.layers().plates, view.layers().labels);
}

void TileBrush::namePlate(const std::string& text, Color3B color, int level, const char* frame) const {
    const Vec2 place{0, plateHeight()};
    Node *plates = view.layers().plates, *labels = view.layers().labels;
    CCLabelVQ* label = put(labels, mapLabel(text, 20, color), place + Vec2(level ? 10 : 0, 0), 2);
    const float width = label->getContentSize().width * label->getScaleX() + (level ? 48 : 28);
    Scale9Sprite* plate = CCLoadSprite::createScale9Sprite(frame);
    plate->setContentSize({width, 30});
    item.addToWorldMap(NamePlateTag, plate, plates, middle + place);
    if (!level) return;
    const bool isHorde = isOneOf(tile.type, {kMonsterTile, kBossTile});
    addBadge(*this, level, place + Vec2(8 - width / 2, 0), isHorde ? "world_lv_bg.png" : "building_level_overlay.png", plates, labels);
}

// --- tiles

std::optional<TileBrush> MapTiles::brushFor(int index, int kind) {
    WorldCityInfo* tile = world().getWorldCityInfo(index);
    if (!tile) return {};
    return TileBrush{m_view, *tile, m_drawn[index].item, middleOfObject(*tile), kind};
}

void MapTiles::createCity(WorldCityInfo& tile, size_t look) {
    const int index = tile.index;
    if (m_fights.contains(index)) return;  // its end draws it
    releaseCity(index);
    if (look == 0) m_view.streaming().forgetLook(index);
    const std::optional<TileBrush> brush = brushFor(index);
    if (!brush) return;
    ++m_timesDrawn;
    Drawn& drawn = m_drawn[index];
    drawn.look = look;
    drawn.coversGround = tile.type != kEmptyTile;
    m_view.ground().coverGround(tile.point, drawn.coversGround);
    m_view.territory().drawBorder(*brush);
    addUnderNode(*brush);
}

void MapTiles::releaseCity(int index) {
    if (m_fights.erase(index)) m_view.streaming().letGo(index);
    m_facingRight.erase(index);
    if (m_drawn.erase(index)) m_view.ground().coverGround(WorldController::getPointByIndex(index), false);
}

void MapTiles::releaseAll() {
    keepOnly([this](int index) { return m_view.streaming().isHeld(index); });
}

void MapTiles::redrawAtAnswer() {
    for (auto& [index, drawn] : m_drawn) drawn.look = 0;
}

void MapTiles::keepOnly(const std::function<bool(int)>& keeps) {
    std::vector<int> gone;
    for (auto& [index, drawn] : m_drawn) {
        if (!keeps(index)) gone.push_back(index);
        else if (drawn.coversGround)
            m_view.ground().coverGround(WorldController::getPointByIndex(index), true);  // it may have lain outside
    }
    for (int index : gone) releaseCity(index);
}

bool MapTiles::isDrawn(int index, size_t look) const {
    const auto found = m_drawn.find(index);
    return found != m_drawn.end() && found->second.look == look && (look != 0 || found->second.coversGround);
}

void MapTiles::redrawAt(int index, double time) {
    double& next = m_drawn[index].nextChange;
    if (time > worldNow() && (next == 0 || time < next)) next = time;
}

void MapTiles::endWhatIsOver() {
    const double now = worldNow();
    std::vector<int> due;
    for (auto& [index, drawn] : m_drawn)
        if (drawn.nextChange != 0 && drawn.nextChange <= now) due.push_back(index);
    for (int index : due) {
        WorldCityInfo* tile = world().getWorldCityInfo(index);
        if (tile && tile->windowEnd != 0 && tile->windowEnd <= now && !m_fights.contains(index)) tile->setInfo(index, tile->serverId);
        tile ? createCity(*tile) : releaseCity(index);
    }
    if (!due.empty()) postNotification(notice::mapChanged);
}

// --- marks

void MapTiles::addBatchItem(BatchTagType kind, int index) {
    if (!nodesOf(kind, index).empty()) return;
    const std::optional<TileBrush> brush = brushFor(index, kind);
    if (!brush) return;
    if (isOneOf(kind, {MonsterTag, MonsterAttackTag, MonsterDieTag})) drawMonster(*brush, m_facingRight.contains(index));
    else drawMark(*brush);
}

void MapTiles::delBatchItem(BatchTagType kind, int index) {
    if (const auto found = m_drawn.find(index); found != m_drawn.end()) found->second.item.removeFromWorldMapByType(kind);
}

std::vector<Node*> MapTiles::nodesOf(BatchTagType kind, int index) const {
    const auto found = m_drawn.find(index);
    return found == m_drawn.end() ? std::vector<Node*>() : found->second.item.getNodeByType(kind);
}

// --- hordes

void MapTiles::showMonster(int index, BatchTagType kind, float seconds, void (MapTiles::*then)(int)) {
    for (BatchTagType before : {MonsterTag, MonsterAttackTag}) delBatchItem(before, index);
    addBatchItem(kind, index);
    // The time is kept by a node that goes with the tile.
    if (const auto brush = brushFor(index, kind))
        brush->put(m_view.layers().effects, Node::create())->runAction(callAfter(seconds, [this, index, then] { (this->*then)(index); }));
}

void MapTiles::startMonsterFight(int index, Vec2 attacker) {
    const WorldCityInfo* tile = world().getWorldCityInfo(index);
    if (!tile || !isOneOf(tile->type, {kMonsterTile, kBossTile}) || !m_drawn.contains(index) || !m_fights.insert(index).second) return;
    m_view.streaming().hold(index);
    if (attacker.x > middleOfObject(*tile).x) m_facingRight.insert(index);
    showMonster(index, MonsterAttackTag, 9, &MapTiles::refreshMonster);
}

void MapTiles::refreshMonster(int index) {
    WorldCityInfo* tile = world().getWorldCityInfo(index);
    if (tile && tile->monster.hp == 0) return showMonster(index, MonsterDieTag, 4, &MapTiles::afterMonsterDead);
    releaseCity(index);
    if (!tile) return;
    tile->monster.hasFought = true;
    createCity(*tile);
    m_view.followNews(tile->point, 0);  // answers have left it alone meanwhile
}

void MapTiles::afterMonsterDead(int index) {
    const WorldCityInfo* tile = world().getWorldCityInfo(index);
    if (!tile || tile->monster.hp != 0) return;
    for (worldGrid::Tile place : worldGrid::footprint(worldGrid::tileOf(tile->objectIndex()), worldGrid::sideOf(tile->type))) {
        const int covered = worldGrid::indexOf(place);
        releaseCity(covered);
        if (WorldCityInfo* land = world().getWorldCityInfo(covered)) land->setInfo(covered, land->serverId);
    }
    postNotification(notice::mapChanged);
}

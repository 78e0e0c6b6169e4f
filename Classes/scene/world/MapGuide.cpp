/*
 * Leads the player to targets on the world map and runs the map's part of the tutorial. For a
 * lesson it puts a monster and a camp on free tiles that exist just on this device, holds them
 * back from loading, and removes them when the lesson's flags are gone. Other wishes wait in
 * worldLesson() until chooseTargets gets a set of known tiles and serves one of them. m_monster
 * and m_camp hold tile indices, with 0 for none, and steps that must wait for a camera movement
 * run in its callback.
 */
#include "MapGuide.h"
#include "Ext/sceneIds.h"
#include "MapStreaming.h"
#include "MapTaps.h"
#include "MapTiles.h"
#include "controller/core/SceneController.h"
#include "mapKit.h"
#include "view/world/NewBaseTileInfo.h"

void openMonsterAt(int index) {
    // The direct way needs both the player's own server and an open world map. In other cases
    // showOnWorldMap has to lead there first.
    WorldMapView* view = player().isInSelfServer() ? WorldMapView::instance() : nullptr;
    if (view) view->gotoMonsterAndOpen(WorldController::getPointByIndex(index));
    else showOnWorldMap(placeAt(index), true);
}

// Returns the command unsent, so the caller has to send it, as gotoWorldZombiePoint does.
CommandBase* findNearMonster() {
    return (new SimpleCommand("get.near.monster.point"))->askAgain()->then([](const Dictionary& answer) {
        // The answer may come after the player has left the world scene, and then it is dropped.
        if (sceneSwitch().currentSceneId != kWorldScene) return;
        const int point = answer.getInt("point");
        point == -1 ? toast("170628") : openMonsterAt(point);
    });
}

void gotoWorldZombiePoint() { findNearMonster()->sendAndRelease(); }

void gotoWorldResourcePoint() {
    auto open = [](const Dictionary& answer) {
        // A point of -1 means nothing was found. It is passed over silently here, while the search
        // for monsters shows a message.
        if (const int point = answer.getInt("point"); point != -1) openMonsterAt(point);
    };
    (new SimpleCommand("get.act.res.point"))->then(open)->sendAndRelease();
}

// --- tiles that no server knows

// The nearest place of that size that is further from the city.
int MapGuide::freeTileBeyond(float squaredDistance, int side) const {
    const Vec2 home = world().getSelfPoint();
    // The index 0 stays if no tile fits, which the callers read as none.
    std::pair<float, int> best{1e9f, 0};
    for (Vec2 tile : m_view.ground().laidOutTiles()) {
        const int index = WorldController::getIndexByPoint(tile);
        const float distance = (tile - home).dot(tile - home);
        // Distances stay squared, and the limit itself is excluded: with 12, a tile 3 across and 1
        // up (10) is too near, one 3 across and 2 up (13) will do. These cheap tests spare most
        // tiles the look at their whole footprint.
        if (!index || distance <= squaredDistance || distance >= best.first) continue;
        auto isFree = [](worldGrid::Tile place) {
            return worldGrid::isInside(place) && world().tileOrLand(worldGrid::indexOf(place)).isFreeLand();
        };
        if (std::ranges::all_of(worldGrid::footprint(worldGrid::tileOf(index), side), isFree)) best = {distance, index};
    }
    return best.second;
}

void MapGuide::placeScriptedTiles() {
    auto script = [this](int index, WorldCityType type) -> WorldCityInfo& {
        WorldCityInfo& tile = world().tiles[index];
        tile.setInfo(index, world().getCurrentServerId());
        tile.type = type;
        // Held so that loading doesn't replace a tile the server knows nothing of.
        // releaseAfterLesson lets go of it again.
        m_view.streaming().hold(index);
        return tile;
    };
    // An index that is already set prevents a second monster. If no free tile was found it stays
    // 0, and the next call tries again.
    if (worldLesson().fieldMonster && !m_monster && (m_monster = freeTileBeyond(12, 1))) {
        WorldCityInfo& horde = script(m_monster, kMonsterTile);
        horde.monster.id = "9400";
        horde.monster.hp = 1;
        m_view.createCity(horde);
        worldLesson().targets = {m_monster};
    }
    // Comes after the monster, whose tile is no longer free land by now, so the two can't overlap.
    if (worldLesson().firstEntry && !m_camp && (m_camp = freeTileBeyond(6, 2))) {
        WorldCityInfo& camp = script(m_camp, kVirtualPlayerTile);
        camp.mainIndex = m_camp;
        camp.virtualPlayer.name = "103768";
        camp.virtualPlayer.level = 1;
        m_view.createCity(camp);
        CCBLoadFile("GuideVirtualPlayer", m_view.tiles().brushFor(m_camp)->put(m_view.layers().items, Node::create()));
    }
}

void MapGuide::onBattleShown() {
    // Without a drawn picture nothing happens, and the tutorial isn't told to go on.
    if (!worldLesson().fieldMonster || m_view.tiles().nodesOf(kTilePicture, m_monster).empty()) return;
    if (WorldCityInfo* horde = world().getWorldCityInfo(m_monster)) horde->monster.hp = 0;
    m_view.tiles().afterMonsterDead(m_monster);
    tellGuide("continue");
}

// However a lesson ends, its tiles go, and the map drags and loads again.
void MapGuide::releaseAfterLesson() {
    WorldLesson& lesson = worldLesson();
    bool asks = false;
    // Pairs hold pointers to the members, so that the loop can set them to 0. A tile goes as soon
    // as its own flag has ended, even if the other lesson still runs.
    for (auto [index, lasts] : {std::pair{&m_monster, lesson.fieldMonster}, {&m_camp, lesson.firstEntry}})
        if (*index && !lasts) {
            m_view.streaming().letGo(*index);
            world().tiles.erase(std::exchange(*index, 0));
            asks = true;
        }
    // Just a hold taken by getNodeByType is undone here, and not before both lessons and the
    // current step are over.
    if (m_holds && !lesson.fieldMonster && !lesson.firstEntry && lesson.step.empty()) {
        m_holds = lesson.holdsData = m_view.viewport().moveLocked = false;
        lesson.targets.clear();
        asks = true;
    }
    // One reload at the end, after all holds are gone, fills the freed tiles too.
    if (asks) m_view.updateDynamicMap();
}

// --- targets among the real tiles

static const WorldCityInfo* nearestOf(const std::set<int>& told, Vec2 centre, const std::function<bool(const WorldCityInfo&)>& fits) {
    // Counts steps across plus steps up, not the straight distance. On a tie the lower index wins,
    // because the set is sorted and a later tile must be strictly nearer.
    auto steps = [centre](const WorldCityInfo* tile) { return std::abs(tile->point.x - centre.x) + std::abs(tile->point.y - centre.y); };
    const WorldCityInfo* nearest = nullptr;
    for (int index : told)
        if (const WorldCityInfo* tile = world().getWorldCityInfo(index);
            tile && !liesAbroad(tile->place()) && fits(*tile) && (!nearest || steps(tile) < steps(nearest)))
            nearest = tile;
    return nearest;
}

static auto isFreeField(int resource) {
    return [resource](const WorldCityInfo& tile) {
        return tile.type == kResourceTile && tile.resource.type == resource && tile.ownerName.empty();
    };
}

void MapGuide::chooseTargets(const std::set<int>& told) {
    WorldLesson& lesson = worldLesson();
    // One wish is served per call, in this order. The first two are cleared on being read, the
    // other two by the methods that handle them.
    if (std::exchange(lesson.findsMonster, false)) {
        gotoWorldZombiePoint();
    } else if (std::exchange(lesson.findsResource, false)) {
        gotoWorldResourcePoint();
    } else if (lesson.gathersResource != -1) {
        gotoCollectTask(told);
    } else if (lesson.huntsMonster) {
        huntMonster(told);
    }
}

void MapGuide::gotoCollectTask(const std::set<int>& told) {
    const WorldCityInfo* field = nearestOf(told, m_view.ground().centreTile(), isFreeField(worldLesson().gathersResource));
    // The wish stays set if no field fits, so a later set of tiles gets another chance.
    if (!field) return;
    worldLesson().gathersResource = -1;
    m_view.gotoMonsterAndOpen(field->point);
}

void MapGuide::huntMonster(const std::set<int>& told) {
    const WorldCityInfo* horde = nearestOf(told, m_view.ground().centreTile(), [](const WorldCityInfo& tile) {
        return tile.type == kMonsterTile && toInt(CCCommonUtils::getPropById(tile.monster.id, "level")) == world().pveLevel + 1;
    });
    // Cleared whether or not a horde was found, since the server is asked instead. The level
    // sought is one above the player's: at a pveLevel of 4 it is 5.
    worldLesson().huntsMonster = false;
    horde ? m_view.gotoMonsterAndOpen(horde->point) : gotoWorldZombiePoint();
}

// --- what the tutorial calls

// Both fields are of food. A target stays as long as it is what the key means.
void MapGuide::chooseTarget(const std::string& key) {
    std::vector<int>& targets = worldLesson().targets;
    std::function<bool(const WorldCityInfo&)> fits = isFreeField(Reward::kFood);
    if (key == "relic") fits = [](const WorldCityInfo& tile) { return tile.type == kRuinTile; };
    const WorldCityInfo* before = targets.empty() ? nullptr : world().getWorldCityInfo(targets.front());
    // Keeps the target steady while the map moves, so repeated calls don't jump to another field
    // that has become nearer.
    if (before && fits(*before)) return;
    std::set<int> known;
    for (auto& [index, tile] : world().tiles) known.insert(index);
    const WorldCityInfo* nearest = nearestOf(known, m_view.ground().centreTile(), fits);
    targets.clear();
    if (nearest) targets = {nearest->index};
}

Node* MapGuide::getNodeByType(const std::string& key) {
    WorldLesson& lesson = worldLesson();
    if (key == "attack") return m_view.taps().popup() ? m_view.taps().popup()->getButton(3) : nullptr;
    if (key == "wood" || key == "food" || key == "relic") chooseTarget(key);
    else if (key != "monster") return nullptr;
    // Exactly one target is needed, for the monster as well, although its index then comes from
    // m_monster.
    if (lesson.targets.size() != 1) return nullptr;
    const int index = key == "monster" ? m_monster : lesson.targets.front();
    const std::vector<Node*> nodes = m_view.tiles().nodesOf(kTilePicture, index);
    // The tile may have left the data. The map is unlocked then, so that the player isn't stuck on
    // a target that is gone.
    if (!world().getWorldCityInfo(index)) {
        m_view.viewport().moveLocked = false;
        return nullptr;
    }
    // The exchange runs in either case and sets the hold. The camera glides on the first call and
    // doesn't start again on later ones, except for the monster.
    if (!std::exchange(lesson.holdsData, true) || key == "monster") m_view.glideTo(WorldController::getPointByIndex(index));
    m_holds = true;
    if (key == "monster") {
        tellGuide("WL_monster");
        m_view.taps().openTilePanel(index);
        // The monster's panel is opened here directly, so the caller gets no node to point at.
        return nullptr;
    }
    // The map is locked once there is a picture to point at. Until then it stays free and the
    // result is null.
    m_view.viewport().moveLocked = !nodes.empty();
    return nodes.empty() ? nullptr : nodes.front();
}

void MapGuide::addPopDialog(int index) {
    // Without a picture there is no balloon, and the tutorial is told at once so that it doesn't
    // wait for one.
    if (m_view.tiles().nodesOf(kTilePicture, index).empty()) return tellGuide("popDialog");
    const Rect words{-145, 98, 290, 104};  // in the layout
    const Vec2 shown = m_view.ground().convertToWorldSpace(middleOfObject(world().tileOrLand(index)));
    Node* balloon = placeOn(m_view.layers().screen, Node::create(), freePlaceNear(shown, {words}));
    CCBLoadFile("worldPopupDialog", balloon);
    balloon->runAction(Sequence::create(callAfter(5, [] { tellGuide("popDialog"); }), RemoveSelf::create()));
}

void MapGuide::gotoExplorePoint(int number) {
    const std::vector<Vec2>& points = world().explorePoints;
    if (points.empty())
        return world().getExplorePoint([number] {
            // The view is fetched anew, as it may have changed while the answer was under way. The
            // test for points keeps an empty answer from asking again without end.
            if (WorldMapView* view = WorldMapView::instance(); view && !world().explorePoints.empty())
                view->guide().gotoExplorePoint(number);
        });
    // Numbers outside the list take its nearest end: of three points, 7 gives the last and -1 the
    // first.
    const Vec2 point = points[std::clamp(number, 0, int(points.size()) - 1)];
    m_view.glideTo(point, [this, point, number] {
        Node* highlight = m_view.taps().addHighlight(world().tileOrLand(WorldController::getIndexByPoint(point)));
        highlight->setOpacity(0);
        // Two rounds of fading in and out take 2 seconds. The tutorial goes on after them, not
        // when the camera arrives.
        highlight->runAction(Sequence::create(Repeat::create(Sequence::create(FadeIn::create(0.5f), FadeOut::create(0.5f)), 2),
                                              CallAction::create([number] {
                                                  tellGuide(number == 0 ? "go_explore" : number == 1 ? "go_explore_1" : "");
                                              }),
                                              RemoveSelf::create()));
    });
}

void MapGuide::gotoFakeCamp() {
    if (m_camp)
        m_view.glideTo((m_view.ground().centreTile() + WorldController::getPointByIndex(m_camp)) / 2,
                       [] { tellGuide("moveto_wasteland"); });
}

void MapGuide::movetoFakeMonster() {
    if (m_monster) m_view.gotoTilePoint(WorldController::getPointByIndex(m_monster));
}

void MapGuide::openFakeMonster(const char* thenTell) {
    m_view.glideTo(WorldController::getPointByIndex(m_monster), [this, thenTell] {
        // Half a second after the camera has arrived the panel opens. m_monster is read at that
        // moment, and thenTell is kept as a bare pointer, so it must outlive the wait, as a
        // literal does.
        m_view.runAction(callAfter(0.5f, [this, thenTell] {
            m_view.taps().openTilePanel(m_monster);
            if (thenTell) tellGuide(thenTell);
        }));
    });
}

bool MapGuide::attackFakeMonster() {
    // False tells the caller that the figure isn't drawn yet and that nothing was started.
    if (m_view.tiles().nodesOf(MonsterTag, m_monster).empty()) return false;
    openFakeMonster("World_attackFakeMonster");
    return true;
}

Node* MapGuide::findFakeMonster() {
    const std::vector<Node*> figures = m_view.tiles().nodesOf(MonsterTag, m_monster);
    if (figures.empty()) return nullptr;
    // The panel opens later, while the figure is returned at once. Passing null means that the
    // tutorial isn't told.
    openFakeMonster(nullptr);
    return figures.front();
}

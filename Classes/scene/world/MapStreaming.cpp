#include "MapStreaming.h"
#include "DynamicTiledMap.h"
#include "Ext/CCSafeNotificationCenter.h"
#include "MapCompass.h"
#include "MapEffects.h"
#include "MapGuide.h"
#include "MapTaps.h"
#include "MapTiles.h"
#include "WorldMapView.h"
#include "commands/world/WorldCommands.h"
#include "controller/world/WorldController.h"
#include "controller/world/WorldMap.h"
#include "engine/base/clock.h"
#include "engine/base/log.h"
#include "engine/host/threads.h"
#include "mapKit.h"
#include "records/data.h"
#include "records/world/notices.h"
#include "records/world/worldState.h"
#include "view/alliancewar/alliancewar.h"
#include "view/tutorial/tutorial.h"
#include "view/world/world.h"

constexpr size_t kTilesAFrame = 11;
constexpr int kAnsweredReach = 20;

// --- asking

void MapStreaming::request(Vec2 tile, int type, int serverId) {
    if (!player().isPlayerUid() || worldLesson().holdsData) return;
    if (serverId == 0 || (world().currentMapType != kCrossMap && serverId > data().serverMax)) return void(world().isAsyEnd = true);
    ++m_requests;
    m_stamp = int(gameClock::wall());
    const std::weak_ptr<bool> alive = m_alive;
    auto* ask = new WorldCommand(tile, m_stamp, type, serverId);
    if (guideStep() == "3030200") ask->with("guide", 1);  // the server may prepare the land for it
    ask->then([this, alive](const Dictionary& params) {
        if (!alive.expired()) callBackMapInfo(params);
    });
    ask->orElse([this, alive] {
        if (!alive.expired()) fail();
    });
    ask->sendAndRelease();
    (new WorldCrossServerCommand(tile, m_stamp, type, serverId))->sendAndRelease();
    if (type == 0) m_view.compass().showSpinner(true);
}

void MapStreaming::updataBoderMap(Vec2 tile, int serverId) {
    if (world().isAsyEnd) return request(tile, 0, serverId);
    std::erase_if(world().borderRequests, [serverId](auto& waiting) { return waiting.first == serverId; });
    world().borderRequests.emplace_back(serverId, tile);
}

// News of two places are worth a look at all that is shown.
void MapStreaming::followNews(Vec2 tile, int type) {
    const News news{tile, type};
    m_news = m_news && *m_news != news ? News() : news;
    askForNews();
}

void MapStreaming::askForNews() {
    constexpr double kPause = 0.5;
    if (!m_news || !world().isAsyEnd || gameClock::now() < m_nextNews) return;
    m_nextNews = gameClock::now() + kPause;
    const News news = *std::exchange(m_news, std::nullopt);
    m_view.updateDynamicMap(news.tile, news.type);
}

void MapStreaming::fail() {
    m_view.compass().showSpinner(false);
    m_view.ground().askAgainAtNextMove();
}

// --- the answer

// "points" is one text, or lists to be joined, or the pieces of one.
static std::string tileListOf(const Dictionary& params) {
    const Array* pieces = params.getArray("points");
    if (!pieces) return params.getString("points");
    const bool areLists = params.getInt("section") < 1;
    std::string text;
    for (size_t i = 0; i < pieces->count(); ++i) {
        const std::string piece = pieces->getString(i);
        if (!areLists) text += piece;
        else if (piece.size() > 2) text += (text.empty() ? "" : ",") + piece.substr(1, piece.size() - 2);
    }
    return areLists ? "[" + text + "]" : text;
}

void MapStreaming::callBackMapInfo(const Dictionary& params) {
    if (params.getInt("timeStamp") < m_stamp) return;
    // Workers may finish in any order, and must not touch the reply: it waits here, by its number.
    const int number = ++m_lastAnswer;
    m_answers[number].params = const_cast<Dictionary*>(&params);
    runOnWorker([this, number, text = tileListOf(params), alive = std::weak_ptr<bool>(m_alive)] {
        auto objects = std::make_shared<Objects>(Objects{Value::parse(text), {}});
        for (size_t i = 0; i < objects->list.size(); ++i) objects->looks.push_back(std::hash<std::string>()(objects->list[i].toJson()));
        runOnMainThread([this, number, objects, alive] {
            if (alive.expired() || WorldMap::shown() != &m_view) return;
            m_answers[number].objects = objects;
            while (!m_answers.empty() && m_answers.begin()->second.objects) {
                const Answer answer = m_answers.extract(m_answers.begin()).mapped();
                addCityInMainThread(*answer.params, *answer.objects);
            }
        });
    });
}

static bool isShownObject(const Value& object) {
    const int type = object["t"].asInt();
    const double now = worldNow() / 1000;
    if (!worldGrid::isIndex(object["i"].asInt())) {
        logWarn("world: an object on tile {}, which isn't one", object["i"].asInt());
        return false;
    }
    if (isFacilityTile(type)) return false;
    if (type == kCityTile) return !object["o"].asString().empty();
    if (type == kRuinTile || type == kBossTile) return object["st"].asDouble() <= now && now <= object["rt"].asDouble();
    return !isEdgeTile(type) || !object["tdirection"].asString().empty();
}

// A large object is spread over its tiles. An edge of a territory may come as an object of its own on one of them: that keeps both.
void MapStreaming::takeObject(const Value& object, size_t look, int serverId, std::set<int>& told) {
    const auto type = WorldCityType(object["t"].asInt());
    const int side = worldGrid::sideOf(type), main = type == kThroneTile ? worldGrid::kThroneIndex : object["i"].asInt();
    const std::vector<worldGrid::Tile> covered = worldGrid::footprint(worldGrid::tileOf(main), side);
    if (!std::ranges::all_of(covered, worldGrid::isInside)) return logWarn("world: the object on tile {} reaches beyond the map", main);
    for (worldGrid::Tile place : covered) {
        const int index = worldGrid::indexOf(place);
        const bool again = !told.insert(index).second;
        if (m_held.contains(index)) continue;
        WorldCityInfo& tile = world().tiles[index];
        if (!again) tile.setInfo(index, serverId);
        if (again && type == kEmptyTile) {
            tile.territory.allianceId = object["taid"].asString();
            tile.territory.direction = object["tdirection"].asString();
            tile.territory.id = object["tid"].asInt(-1);
        } else {
            tile.setInfo(object, index != main && side == 2, serverId);
            if (side > 1 && tile.type == type) tile.mainIndex = main;
        }
        m_looks[index] = again ? m_looks[index] * 31 + look : look;
    }
    if (type != kAllianceResourceTile) return;
    if (const WorldCityInfo* station = world().getWorldCityInfo(main); station && isOwnAlliance(station->territory.allianceId))
        world().initResBuildingRangData(main, station->territory.range);
}

void MapStreaming::addCityInMainThread(const Dictionary& params, const Objects& objects) {
    // The reader has said why.
    if (objects.list.kind() != Value::Kind::list) {
        world().isAsyEnd = true;
        return fail();
    }
    const int serverId = params.getInt("serverId", world().getCurrentServerId());
    const worldGrid::Tile centre{params.getInt("x"), params.getInt("y")};
    std::set<int> told;
    if (!worldLesson().holdsData) {
        for (size_t i = 0; i < objects.list.size(); ++i)
            if (isShownObject(objects.list[i])) takeObject(objects.list[i], objects.looks[i], serverId, told);
        auto isGone = [&](const auto& entry) {
            const auto& [index, tile] = entry;
            return params.getInt("t") == 0 && tile.serverId == serverId && !told.contains(index) && !m_held.contains(index) &&
                   worldGrid::stepsBetween(worldGrid::tileOf(index), centre) < kAnsweredReach;
        };
        std::erase_if(world().tiles, isGone);
    }
    world().hasMapData = true;
    world().initMarchInfo(params.getArray("m"), serverId);
    m_isDrawing = true;
    followGround();
    m_view.guide().placeScriptedTiles();
    postNotification(notice::mapChanged);
    if (m_view.isExplaining()) return;  // the answer that is asked for afterwards opens it
    m_view.guide().chooseTargets(told);
    openWhatWasAwaited();
}

void MapStreaming::openWhatWasAwaited() {
    if (std::exchange(data().findMonsterOnWorldEnter, false)) openFindNearMonster();
    const AwaitedOnMap awaited = takeAwaited();
    if (awaited.tile) {
        m_view.taps().onCloseTilePopup();
        m_view.taps().openTilePanel(awaited.tile);
    }
    if (!awaited.march.empty()) m_view.showTroopInfo(awaited.march, true);
    if (awaited.moveTo) openMoveCity(awaited.moveTo, awaited.invitationMail);
    if (awaited.placeAt && !awaited.territory.empty()) openTerritoryPlacing(awaited.territory, awaited.placeAt);
    else if (awaited.placeAt) openFieldPlacing(awaited.field, awaited.placeAt);
    if (const int index = std::exchange(world().refreshedResourceTile, -1); index != -1) m_view.effects().playFreshResAni(index);
}

// --- drawing

void MapStreaming::followGround() {
    const DynamicTiledMap& ground = m_view.ground();
    auto placeOf = [&](const WorldCityInfo& tile) { return ground.getViewPointByTilePoint(tile.point, tile.serverId); };
    if (!worldLesson().holdsData) std::erase_if(world().tiles, [&](auto& entry) { return !ground.isLaidOut(placeOf(entry.second), 3.5f); });
    std::erase_if(m_looks, [](auto& entry) { return !world().tiles.contains(entry.first); });
    m_view.tiles().keepOnly([&](int index) {
        const WorldCityInfo* tile = world().getWorldCityInfo(index);
        return tile && ground.isLaidOut(placeOf(*tile));
    });
    m_pending.clear();
    for (auto& [index, tile] : world().tiles)
        if (ground.isLaidOut(placeOf(tile)) && !m_held.contains(index) && !m_view.tiles().isDrawn(index, m_looks[index]))
            m_pending.insert(index);
}

void MapStreaming::drawPending() {
    std::vector<std::pair<float, int>> nearest;
    const Vec2 centre = m_view.ground().viewCentre();
    for (int index : m_pending)
        if (const WorldCityInfo* tile = world().getWorldCityInfo(index); tile && !m_held.contains(index))
            nearest.emplace_back(middleOfObject(*tile).distance(centre), index);
    std::ranges::sort(nearest);
    m_pending.clear();
    for (size_t i = 0; i < nearest.size(); ++i) {
        const int index = nearest[i].second;
        if (i < kTilesAFrame) m_view.tiles().createCity(world().tiles.at(index), m_looks[index]);
        else m_pending.insert(index);
    }
    if (!m_pending.empty() || !std::exchange(m_isDrawing, false)) return;

    world().isAsyEnd = true;
    m_view.compass().showSpinner(false);
    if (world().borderRequests.empty()) return;
    const auto [server, tile] = world().borderRequests.front();
    world().borderRequests.pop_front();
    updataBoderMap(tile, server);
}

void MapStreaming::forgetAll() {
    m_alive = std::make_shared<bool>();
    m_answers.clear();
    m_looks.clear();
    m_pending.clear();
    m_held.clear();
    m_news.reset();
    world().borderRequests.clear();
}

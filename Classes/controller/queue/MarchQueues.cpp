// The player's marches have a line among the queues: on their way as type 5, at their target as types 14 to 23. Their times are
// milliseconds of the world map's clock.
#include "Ext/CCCommonUtils.h"
#include "Ext/CCMathUtils.h"
#include "Ext/CCSafeNotificationCenter.h"
#include "QueueController.h"
#include "controller/world/WorldController.h"
#include "records/GlobalData.h"
#include "records/data.h"
#include "records/queue/QueueState.h"
#include "records/queue/notices.h"

using M = MarchInfo;

namespace {
constexpr double kNever = std::numeric_limits<double>::max();
constexpr int kAny = -1;

// Where an entry's time comes from.
enum Moment {
    kAsItIs,
    kNow,
    kLong,
    kEndless,
    kStart,
    kEnd,
    kRally,
    kDigStart,
    kDigEnd,
    kExploreStart,
    kExploreEnd,
    kTerritoryStart,
    kTerritoryEnd
};

struct TargetRow {  // a march at its target
    int target;
    const char* title;  // text key
    Moment start, end;
    int type;
};
constexpr TargetRow targets[] = {
    {kResourceTile, "108735", kDigStart, kDigEnd, queueTypes::kGathering},
    {kRuinTile, "108736", kExploreStart, kExploreEnd, queueTypes::kExploring},
    {kDiscoveryTile, "", kExploreStart, kExploreEnd, queueTypes::kExploring},  // it has a title of its own
    {kCostlyDiscoveryTile, "", kExploreStart, kExploreEnd, queueTypes::kExploring},
    {kCityTile, "102306", kNow, kLong, queueTypes::kReinforcing},
    {kTrebuchetTile, "110078", kNow, kEndless, queueTypes::kCamping},
    {kThroneTile, "110078", kNow, kEndless, queueTypes::kCamping},
    {kAny, "108737", kNow, kEndless, queueTypes::kCamping},
};

constexpr TargetRow territory[] = {
    // by its state
    {0, "115305", kTerritoryStart, kTerritoryEnd, queueTypes::kTerritoryBuilding},
    {2, "115346", kNow, kEndless, queueTypes::kTerritoryGuard},
    {5, "115310", kTerritoryStart, kTerritoryEnd, queueTypes::kTerritoryRepair},
    {6, "115347", kTerritoryStart, kTerritoryEnd, queueTypes::kTerritoryDemolition},
};
constexpr TargetRow kTerritoryDig{6, "108735", kTerritoryStart, kDigEnd, queueTypes::kTerritoryGathering};

double timeOf(const M& march, Moment moment, double now, double present) {
    switch (moment) {
        case kAsItIs: return present;
        case kNow: return now;
        case kLong: return now + 1e9 + CCMathUtils::getRandomInt(0, 9999999);  // several of them don't end together
        case kEndless: return kNever;
        case kStart: return march.startTime;
        case kEnd: return march.endTime;
        case kRally: return march.rallyTime;
        case kDigStart: return march.gatherStart;
        case kDigEnd: return march.getDigEndTime();
        case kExploreStart: return march.exploreStart;
        case kExploreEnd: return march.exploreEnd;
        case kTerritoryStart: return march.territoryStartTime;
        case kTerritoryEnd: return march.territoryUpdateTime;
    }
    return present;
}

void apply(QueueInfo& entry, const M& march, const TargetRow& row, double now) {
    entry.key = *row.title ? lang(row.title) : lang(CCCommonUtils::getDiscoveryPropById(march.discoveryId, "title"));
    entry.startTime = timeOf(march, row.start, now, entry.startTime);
    entry.finishTime = timeOf(march, row.end, now, entry.finishTime);
    entry.type = row.type;
}
void applyTerritory(QueueInfo& entry, const M& march, double now) {
    for (auto& row : territory)
        if (row.target == march.territoryState) return apply(entry, march, row, now);
}

bool isRally(const M& march) { return march.method == kRallyMarch || march.method == kJoinRallyMarch; }

void atTarget(QueueInfo& entry, const M& march, double now) {
    if (isRally(march)) {
        if (march.startTime < now && march.targetType != kTerritoryTile)
            apply(entry, march, {kAny, "110078", kNow, kLong, queueTypes::kReinforcing}, now);
        else {
            const bool throne = march.method == kJoinRallyMarch && (march.targetType == kTrebuchetTile || march.targetType == kThroneTile);
            apply(entry, march, {kAny, throne ? "110078" : "115136", kRally, kStart, queueTypes::kRallying}, now);
        }
        if (march.targetType == kTerritoryTile && march.startTime <= now) applyTerritory(entry, march, now);
    } else if (march.targetType == kTerritoryTile || march.targetType == kAllianceResourceTile) applyTerritory(entry, march, now);
    else if (march.targetType == kTerritoryMineTile) {
        if (march.territoryState == 0) applyTerritory(entry, march, now);
        if (march.territoryState == 6) apply(entry, march, kTerritoryDig, now);
    } else
        for (auto& row : targets)
            if (row.target == march.targetType || row.target == kAny) return apply(entry, march, row, now);
}

void onTheWay(QueueInfo& entry, const M& march) {
    const worldGrid::Tile target = worldGrid::tileOf(march.targetIndex);
    entry.key = lang("108740", target.x, target.y);
    if (isRally(march)) entry.finishTime = march.endTime;
    if (march.method == kGiftMarch) entry.key = lang("108572");
    if (march.method != kMissileMarch) return;
    // Only a missile that crosses to another State has steps.
    const bool isAbroad = march.steps.point2 > 0;
    const worldGrid::Tile place = isAbroad ? worldGrid::tileOf(march.steps.point2) : target;
    entry.key = fmt::format("#{} {}", isAbroad ? march.steps.serverId : march.serverId, lang("105521", place.x, place.y));
}
}

// Tags count every march seen on the map; past 99 they would reach into the ids of other queues, so any free id of these is taken.
static int idFor(const std::string& uuid, int tag) {
    auto& table = queueState().queueMap;
    const int base = QueueController::getQID(queueTypes::kMarch);
    for (auto at = table.lower_bound(base); at != table.end() && at->first < base + 100; ++at)
        if (at->second.uuid == uuid) return at->first;
    if (tag > 0 && tag < 100 && !table.contains(base + tag)) return base + tag;
    for (int id = base + 1; id < base + 100; ++id)
        if (!table.contains(id)) return id;
    return 0;
}

int QueueController::getMarchQueueQid(const std::string& uuid) const {
    const int qid = getQueueQidByUuid(uuid);
    if (qid) return qid;
    const M* march = world().getMarchInfo(uuid);
    return march ? idFor(uuid, march->tag) : 0;
}

void QueueController::addMarchQueueInfo(const std::string& uuid) {
    const M* march = world().getMarchInfo(uuid);
    if (!march || march->method == kKnightMarch || march->owner != kOwnMarch) return;
    const int qid = idFor(uuid, march->tag);
    if (!qid) return;
    const double now = worldNow();
    QueueInfo& entry = queueState().queueMap[qid];
    entry.qid = qid;
    entry.uuid = uuid;
    entry.type = queueTypes::kMarch;
    entry.key.clear();
    entry.startTime = march->startTime;
    entry.finishTime = march->lastEndTime();
    if (march->state == kMarchGoing) onTheWay(entry, *march);
    else if (march->state == kMarchStaying) atTarget(entry, *march, now);
    else if (march->state == kMarchReturning) entry.key = lang(march->hasFallen() ? "march_messenger" : "108572");
    // The next tick, in seconds, ends it.
    if (march->provisionalEnd) entry.finishTime = 1;
    postNotification(notice::queueRemoved);
}

bool QueueController::checkMarchStatus() {
    const double now = worldNow();
    for (const auto& [uuid, march] : world().marches) {
        if (march.owner != kOwnMarch || isPeacefulTarget(march.targetType)) continue;
        if (isOneOf(march.method, {kAttackMarch, kScoutMarch, kRallyMarch, kJoinRallyMarch}) && march.endTime > now) return true;
        const bool isAllianceBuilding = isOneOf(march.targetType, {kTerritoryTile, 16, kAllianceResourceTile});
        if (isAllianceBuilding && march.targetAlliance != player().allianceId) return true;
    }
    return false;
}

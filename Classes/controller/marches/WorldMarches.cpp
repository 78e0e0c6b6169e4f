// The world controller's marches: their table, their times, their ends, and the tutorial's.
#include "EnemyInfoController.h"
#include "Ext/CCMathUtils.h"
#include "Ext/CCSafeNotificationCenter.h"
#include "Ext/GUI/PopupViewController.h"
#include "Ext/GUI/YesNoDialog.h"
#include "Ext/tell.h"
#include "Ext/utils/configUtils.h"
#include "Ext/utils/effectUtils.h"
#include "Ext/utils/textUtils.h"
#include "WorldController.h"
#include "commands/marches/WorldCommands.h"
#include "controller/platform/SoundController.h"
#include "controller/queue/QueueController.h"
#include "controller/world/WorldMap.h"
#include "engine/base/convert.h"
#include "engine/base/find.h"
#include "engine/base/random.h"
#include "engine/host/settings.h"
#include "marchHooks.h"
#include "marchMessages.h"
#include "records/data.h"
#include "records/fillRecord.h"
#include "records/research/ScienceInfo.h"
#include "records/troops/TroopState.h"
#include <numeric>

// --- the table

void WorldController::initMarchInfo(const Array* list, int serverId) {
    // Entries without a uuid are skipped, because takeMarch would otherwise file them all under
    // the one empty key.
    eachDictionary(list, [&](const Dictionary& dict) {
        if (!dict.getString("uuid").empty()) takeMarch(dict, serverId);
    });
}

// Finds the march's row by uuid or makes a new one, then fills it from the message. Lists from the
// server and the tutorial's made-up marches both come in through here, so tags, redraws and queue
// rows are handled in one place.
MarchInfo& WorldController::takeMarch(const Dictionary& dict, int serverId) {
    MarchInfo& march = marches[dict.getString("uuid")];
    // The tuple copies the three values, so the snapshot taken before the fill can be compared
    // with a second call after it.
    const auto route = [&] { return std::tuple(march.state, march.startIndex, march.targetIndex); };
    const auto before = route();
    // The map turns a march round by itself, shortly before the server does: a list from that moment must not send it out again.
    if (march.drawState != kDrawMoving && march.state == kMarchReturning && dict.getInt("sType") == kMarchGoing) return march;
    march.fill(dict);
    // A serverId of -1 stands for the player's own server.
    march.serverId = serverId == -1 ? getSelfServerId() : serverId;
    // A tag of 0 marks a row that is new, which needs no redraw. A known march is redrawn only
    // when its state or one of its ends changed; a message that merely alters its times leaves the
    // flag alone.
    if (march.tag == 0) march.tag = getMarchTag();
    else if (route() != before) march.redraw = true;
    // Own marches also have a row in the queues under the same uuid. Whoever erases an own march
    // must take that row out too, see removeMarchRow.
    if (march.isOwn()) queues().addMarchQueueInfo(march.uuid);
    return march;
}

MarchInfo* WorldController::getMarchInfo(const std::string& uuid) { return findIn(marches, uuid); }

// Gives null when no own march stays at that tile.
MarchInfo* WorldController::ownMarchStayingAt(int index) {
    for (auto& [uuid, march] : marches)
        if (march.isOwn() && march.state == kMarchStaying && march.targetIndex == index) return &march;
    return nullptr;
}

template <class Test> static int countMarches(const WorldController& controller, Test test) {
    return int(std::ranges::count_if(controller.marches, [&](const auto& entry) { return test(entry.second); }));
}

bool WorldController::isHasMonsterAttackMarch() const {
    // The count is returned as a bool here and in the next two methods: no match gives false, one
    // or more give true.
    return countMarches(
        *this, [](const MarchInfo& march) { return march.isOwn() && march.state == kMarchStaying && march.targetType == kRuinTile; });
}
bool WorldController::haveMarchToIndex(int index) const {
    return countMarches(*this, [=](const MarchInfo& march) { return march.state == kMarchGoing && march.targetIndex == index; });
}
bool WorldController::bHaveMarchFocusByType(int index, MarchMethodType method) const {
    return countMarches(
        *this, [=](const MarchInfo& march) { return march.state == kMarchGoing && march.targetIndex == index && march.method == method; });
}
// The tutorial's count for nothing; they are numbered.
static bool isScripted(const MarchInfo& march) { return march.uuid.size() <= 4 && toInt(march.uuid) > 0; }

// This is the number that openMarchDeploy holds against getMaxMarchCount. Methods that take no
// slot are left out, and so are the tutorial's numbered marches, which must not keep the player
// from sending real ones.
int WorldController::getCurrentMarchCount() const {
    return countMarches(
        *this, [](const MarchInfo& march) { return march.isOwn() && marchRules::takesMarchSlot(march.method) && !isScripted(march); });
}
int WorldController::getMissileMarchCount() const {
    return countMarches(*this, [](const MarchInfo& march) { return march.isOwn() && march.method == kMissileMarch; });
}

void WorldController::clearMarchInfo() {
    marches.clear();
    // The overdue list names marches by uuid, so it goes with the table. Its clear also sets the
    // number of requests back to 0.
    lateMarches().clear();
}

static void removeMarchRow(const std::string& uuid) {
    // A qid of 0 means that the march has no row, and nothing is removed.
    if (const int qid = queues().getQueueQidByUuid(uuid)) queues().removeQueue(qid);
}

// Listeners are told once, after the last type has been emptied.
void WorldController::removeAllQueue() {
    for (int type : {5, 14, 15, 16, 17, 18, 19, 20, 21, 22, 23}) queues().removeQueueByType(type);
    postNotification("msg_queue_remove");
}

// The map drops the drawing of a march that is over.
static void eraseMarchDrawing(MarchInfo& march) {
    // With no map data or no map there is no drawing to drop. Call this while the march is still
    // in the table, as the map needs the entry itself.
    if (!world().hasMapData || !WorldMap::shown()) return;
    march.drawState = kDrawRemove;
    WorldMap::shown()->updateMarchTarget(march, worldNow(), 0);
}

// Replaces everything known about marches by the given list. Drawings and rows go first, since
// both are found through the old entries; only then is the table cleared. The queues are emptied
// before initMarchInfo, because takeMarch adds rows for own marches again.
void WorldController::doWhenBackToGame(const Array* list, bool keepView) {
    for (auto& [uuid, march] : marches) {
        eraseMarchDrawing(march);
        removeMarchRow(uuid);
    }
    clearMarchInfo();
    removeAllQueue();
    initMarchInfo(list);
    findings = {};
    if (!keepView && WorldMap::shown()) WorldMap::shown()->redrawAll();
}

// --- each frame

// A rally's members are drawn and ended with their leader, until they part for home.
bool WorldController::waitsForLeader(const MarchInfo& march) {
    // The leader's march is the one whose uuid equals the team's, so he never waits for himself. A
    // member that stays somewhere is handled on its own.
    if (march.method != kRallyMarch || march.uuid == march.team || march.state == kMarchStaying) return false;
    if (march.state == kMarchGoing) return true;
    // Once his rally has parted, nobody tells of a leader whom the map no longer shows: his march goes on for ever here.
    const MarchInfo* leader = getMarchInfo(march.team);
    // A leader still on his way holds the members back only until his endTime. With an endTime of
    // 5000 they wait at 4000 but not at 5000, unless his battle is being drawn just then.
    return leader && ((leader->state == kMarchGoing && leader->endTime > getTime()) || leader->drawState == kDrawBattle ||
                      leader->drawState == kDrawBattleShown);
}

// Runs in two passes: the first draws the marches and finds those that are over, the second
// removes them. The late marches are looked at after both, so they see the table as this frame
// leaves it.
void WorldController::update(float seconds) {
    constexpr int kNewDrawingsAFrame = 20;
    // All ends are judged against getTime, which means nothing until the clock is set.
    if (!m_isClockSet) return;
    // This can only turn the flag off; a map that is shown again doesn't turn it on here.
    hasMapData &= WorldMap::shown() != nullptr;
    const double now = getTime();
    int drawn = 0;
    // Uuids are collected because erasing from the table inside the loop over it would break the
    // iteration.
    std::vector<std::string> ended;
    for (auto& [uuid, march] : marches) {
        if (!hasMapData) march.drawState = kDrawMoving;  // a fight that nobody saw isn't shown later
        if (waitsForLeader(march)) continue;
        // What updateMarchTarget returns counts towards the limit. Once the sum reaches 20, the
        // marches after it get no map update in this frame, though their ends are still checked.
        if (hasMapData && drawn < kNewDrawingsAFrame) drawn += WorldMap::shown()->updateMarchTarget(march, now, seconds);
        if (checkOverTimeMarch(march, seconds)) ended.push_back(uuid);
        else if (march.isOwn()) lateMarches().check(march);
    }
    for (const std::string& uuid : ended) {
        // The march is looked up afresh for each uuid, since at() would throw for one that has
        // left the table in the meantime.
        if (!bHaveThisMarch(uuid)) continue;
        MarchInfo& march = marches.at(uuid);
        eraseMarchDrawing(march);
        // These are read before the erase, after which the reference to the march is dead.
        const bool isOwn = march.isOwn(), isAskedFor = isOwn && !march.ownerName.empty() && march.method != kGiftMarch;
        marches.erase(uuid);
        // An own march that ended by this clock alone is noted as overdue, so the server gets
        // asked about it. Gifts and the tutorial's marches, which have no owner name, are left
        // out.
        if (isAskedFor) lateMarches().addTimeUpMarch(uuid);
        if (isOwn) {
            removeMarchRow(uuid);
            postNotification("msg_queue_remove");
        }
    }
    autoAddStamine();
    autoAddStageStrength();
    lateMarches().refresh();
    watchThrone();
}

// Starts the way home at a given moment, which may lie in the past. If a stay ended at 100000 and
// the way takes 30000, the march is home at 130000, even when this is called at 110001. The ends
// and the state are turned before getMarchTime, so it measures the way home.
void WorldController::turnBack(MarchInfo& march, double start) {
    std::swap(march.startIndex, march.targetIndex);
    march.state = kMarchReturning;
    march.startTime = start;
    march.duration = getMarchTime(march);
    march.endTime = start + march.duration;
    march.pieces.clear();
    march.redraw = true;
    // There is no test for own marches here, because checkOverTimeMarch has returned for all
    // others before it gets to turnBack.
    queues().addMarchQueueInfo(march.uuid);
}

// The text depends on where the march had been and, for a city, on what it did there. A target
// that fits no branch brings only the sound.
static void tellOfHomecoming(const MarchInfo& march) {
    const auto tell = [&](const char* title, const char* text) { showMarchMessage(title, text, march.ownerName); };
    if (march.targetType == kCityTile) {
        if (isOneOf(march.method, {kAttackMarch, kRallyMarch, kJoinRallyMarch}) && !march.provisionalEnd) tell("136002", "136003");
        if (march.method == kScoutMarch) tell("136007", "136008");
        if (march.method == kTradeMarch) tell("136016", "136012");
        if (march.method == kReinforceMarch) tell("136011", "136012");
    } else if (isOneOf(march.targetType, {kCampTile, kRuinTile, kMonsterTile, kBossTile})) {
        tell("136002", "136003");
    } else if (march.targetType == kResourceTile) {
        tell("136004", "136003");
    } else if (isOneOf(march.targetType, {kTerritoryTile, kTerritoryMineTile})) {
        // On the way home targetIndex is the place the march returns to, so this tells a return to
        // the own city from one to another place.
        if (march.targetIndex == world().getSelfCityIndex()) tell("136002", "136003");
        else tell("136000", "136001");
    }
    playMarchSound();
}

// Returns true when the march is over and update should remove it. Own marches may instead be
// turned back here, when the server stays silent. Times are in milliseconds.
bool WorldController::checkOverTimeMarch(MarchInfo& march, float seconds) {
    constexpr double kPatience = 10000, kZombiesLinger = 6000, kBlast = 3000;
    const double now = getTime();
    // A returning march counts as home about 100 ms after its endTime, so one due at 50000 is home
    // from roughly 50100 on.
    const bool isHome = march.state == kMarchReturning && now + seconds - 100 > march.endTime;
    if (!march.isOwn()) {
        // These stay in the table for 6 seconds after their endTime, whatever their state.
        if (march.owner == kForeignMarch && isOneOf(march.method, {kKnightMarch, kZombieMarch}))
            return march.endTime < now - kZombiesLinger;
        // Other players' marches leave when they are home, or on arrival if they carry a gift. Any
        // other that has arrived is kept until the server tells more.
        return isHome || (march.state != kMarchReturning && march.method == kGiftMarch && march.endTime <= now);
    }
    if (isHome && !march.ownerName.empty()) {  // the tutorial's have no owner
        // This happens once for each march: isHome makes the method return true below, and update
        // erases the entry in the same frame.
        updateTroop(march.uuid);
        if (march.method != kMissileMarch) tellOfHomecoming(march);
    }
    if (march.state == kMarchStaying) {
        const bool explores = isOneOf(march.targetType, {kRuinTile, kDiscoveryTile, kCostlyDiscoveryTile});
        // Exploring and gathering keep their ends in different places. An end of 0 or less counts
        // as unknown, and such a march just stays.
        const double end = explores ? march.exploreEnd : march.getDigEndTime();
        // The server gets 10 seconds to report the return itself. After that the march turns back
        // as of the real end, not as of now: with an end of 200000 it turns at the first frame
        // past 210000 but starts home at 200000.
        if ((explores || march.targetType == kResourceTile) && end > 0 && end < now - kPatience) turnBack(march, end);
    } else if (march.state == kMarchGoing && now >= march.endTime) {
        if (march.method == kGiftMarch) {
            showMarchMessage("78000126", "78000127", "");
            return true;
        }
        // A missile never turns back. Its entry is kept for 3 seconds after its last end and is
        // then removed.
        if (march.method == kMissileMarch) return march.lastEndTime() < now - kBlast;
        // Only these are known to come straight home. An attack on anything but a city may turn
        // into a stay, so it is left as it is until the server speaks.
        const bool neverStays = isOneOf(march.method, {kScoutMarch, kTradeMarch, kHuntMarch, kEventMarch}) ||
                                (march.method == kAttackMarch && march.targetType == kCityTile);
        if (neverStays && now - kPatience > march.endTime) turnBack(march, march.endTime);
    }
    return isHome;
}

void WorldController::updateTroop(const std::string& marchUuid) { (new WorldResourceUpdateCommand(marchUuid))->sendAndRelease(); }

TimeUpMarchProcesser* TimeUpMarchProcesser::getInstance() { return &GlobalData::state<TimeUpMarchProcesser>(); }

// Called each frame for own marches that aren't over. As soon as the march turns or stays it
// leaves the overdue list; while it is still going past its endTime it is entered. Entering it
// again keeps the first moment, because addTimeUpMarch uses emplace.
void TimeUpMarchProcesser::check(const MarchInfo& march) {
    if (!march.isOwn() || march.ownerName != player().name || march.state != kMarchGoing) removeTimeUpMarch(march.uuid);
    else if (worldNow() > march.endTime && !isOneOf(march.method, {kMissileMarch, kAllianceEventMarch, kAllianceEventReply}))
        addTimeUpMarch(march.uuid);
}

bool TimeUpMarchProcesser::isNeedSendRequest() const {
    constexpr double kWait = 5000;
    // Every entry must have waited more than 5 seconds. If one march is overdue for 20 seconds and
    // another for 2, nothing is asked yet, and one request then serves both.
    return !m_overdue.empty() && std::ranges::all_of(m_overdue, [](const auto& entry) { return entry.second < worldNow() - kWait; });
}

void TimeUpMarchProcesser::refresh() {
    constexpr int kMostRequests = 3;
    // A reply doesn't lower the count. Only resetRetryTime or clear allows further requests after
    // the third.
    if (m_requests < kMostRequests && isNeedSendRequest()) sendRequest();
}

void TimeUpMarchProcesser::sendRequest() {
    if (world().isInScriptedLesson) return;
    // Setting all the moments to now makes the next request wait another 5 seconds.
    for (auto& [uuid, since] : m_overdue) since = worldNow();
    (new WorldMarchTimeUpCheckCommand)->sendAndRelease();
    ++m_requests;
}

// The reply replaces the player's own marches as a whole; those of others stay as they are.
// Drawings and rows must go before the entries they are found by.
void TimeUpMarchProcesser::requestDataBack(const Dictionary& reply) {
    readTroopsAtHome(reply);
    for (auto& [uuid, march] : world().marches)
        if (march.isOwn()) {
            eraseMarchDrawing(march);
            removeMarchRow(uuid);
        }
    std::erase_if(world().marches, [](const auto& entry) { return entry.second.isOwn(); });
    world().removeAllQueue();
    world().initMarchInfo(reply.getArray("m"));
    // This has to follow initMarchInfo. The own marches were just erased, so an earlier test would
    // drop every one of them from the overdue list, even those that the server still lists.
    std::erase_if(m_overdue, [](const auto& entry) { return !world().bHaveThisMarch(entry.first); });
    world().readStamina(reply);
    enemyInfo().initEnemyData(reply);
}

// --- how long and how many

static double playerEffect(int number) { return CCCommonUtils::getEffectValueByNum(number); }

float WorldController::getMinSpeed() const {
    // Zero stands for no army seen yet, and it is also the result when the player has none.
    float slowest = 0;
    for (auto& [id, army] : troopState().armyMap)
        if (slowest == 0 || army.speed < slowest) slowest = army.speed;
    return slowest;
}

marchRules::Pace WorldController::pace() const {
    // A chosen troopSpeed above 0 wins; otherwise the slowest kind of the player's troops sets the
    // pace.
    return {data().worldConfig.marchTimeFactors, troopSpeed > 0 ? troopSpeed : getMinSpeed(), playerEffect};
}

double WorldController::getMarchTime(double distance, WorldCityType target, MarchMethodType method, float factor) const {
    return marchRules::pieceTime(pace(), distance, target, method, factor);
}

double WorldController::getMarchTime(int from, int to, WorldCityType target, MarchMethodType method, bool targetBig,
                                     bool targetThrone) const {
    // What the table knows about the target can only add to the flags, never take one away. On a
    // tile that belongs to a bigger object, the way is measured to that object's main tile. A tile
    // not in the table leaves the arguments as given.
    if (const auto tile = tiles.find(to); tile != tiles.end()) {
        targetBig |= tile->second.mainIndex > 0;
        targetThrone |= tile->second.type == kThroneTile;
        if (tile->second.mainIndex > 0) to = tile->second.mainIndex;
    }
    // The side of the target is 3 tiles for the throne, 2 for a big object and 1 otherwise, with
    // the throne winning over big. The way may fall into pieces with times of their own, which are
    // added up.
    const std::vector<double> times = marchRules::pieceTimes(pace(), from, to, targetThrone ? 3 : targetBig ? 2 : 1, target, method);
    return std::accumulate(times.begin(), times.end(), 0.);
}

int WorldController::getWalkTime(float distance) const {
    const marchRules::Pace walk = pace();
    // With a factor of 2, a distance of 60, a speed of 4 and an effect of 50 this is 2 * 60 / 4 /
    // 1.5 = 20. The lower bound keeps an effect of -100 or less from dividing by zero or giving a
    // negative time, and a speed of 0 gives 0.
    return walk.speed > 0 ? int(walk.factors[0] * distance / walk.speed / std::max(0.001, 1 + playerEffect(effectIds::kMarchSpeed) / 100))
                          : 0;
}

double WorldController::getDistance(Vec2 from, Vec2 to, bool fromBig, bool toBig, bool toThrone) {
    return worldGrid::distance({int(from.x), int(from.y)}, fromBig ? 2 : 1, {int(to.x), int(to.y)}, toThrone ? 3 : toBig ? 2 : 1);
}

double WorldController::getDistance(const WorldCityInfo& from, const WorldCityInfo& to) {
    return getDistance(getPointByIndex(from.objectIndex()),
                       getPointByIndex(to.objectIndex()),
                       from.mainIndex > 0,
                       to.mainIndex > 0,
                       to.type == kThroneTile);
}

double WorldController::getDistance(const WorldCityInfo& tile) const {
    return getDistance(getPointByIndex(tile.objectIndex()), tile.mainIndex > 0, tile.type == kThroneTile);
}

int WorldController::getMaxMarchCount() const { return marchRules::mostMarches(playerEffect); }

// Offers the first science of the list that the player lacks or has at level 0. With 731000 at
// level 3 and 731600 unknown, the question names 731600. When all four are known, a plain hint is
// left.
void WorldController::showMarchAlert(int maxCount) {
    for (const int science : {731000, 731600, 733200, 734800}) {
        const auto known = scienceInfo().scienceMap.find(science);
        if (known != scienceInfo().scienceMap.end() && known->second.level > 0) continue;
        Question question;
        question.text = lang("108863", maxCount, CCCommonUtils::getNameById(std::to_string(science))) + "\n\n" + lang("103048");
        question.ok = lang("114020");
        question.cancel = lang("108865");
        question.hasCancel = true;
        question.yes = CallFunc::create([] { world().startVIPGuide(); });
        // The second button is an offer too, not a refusal: it opens the research of the science
        // named in the text.
        question.no = CallFunc::create([science] { postNotification(worldNotices::kOpenResearch, Integer::create(science)); });
        constexpr int kClosesByKey = 100001;  // the back key would press the second button
        if (YesNoDialog* box = YesNoDialog::open(question)) box->setTag(kClosesByKey);
        return;
    }
    tell("108867", maxCount);
}

// Stops before the window opens if no discoveries remain or all march slots are taken. Bounty
// marches are exempt from the slot limit.
void WorldController::openMarchDeploy(const MarchSetUp& wanted) {
    if (wanted.method == kDiscoveryMarch && player().discoveryRemainCount == 0) return void(tell("171069"));
    if (wanted.method != kBountyMarch && getCurrentMarchCount() >= getMaxMarchCount()) return showMarchAlert(getMaxMarchCount());
    marchHooks().openSetUp(wanted);
}

void WorldController::onMissileAttack(int index, const std::string& missileId, int serverId) {
    popups().forceClearAll(true);
    auto* launch = new WorldMarchCommand({.targetIndex = index, .method = kMissileMarch});
    launch->with("missileId", missileId)->with("serverId", serverId)->sendAndRelease();
    // The view goes back to the own city on the own server, since the target may lie on another
    // one.
    if (WorldMap::shown()) WorldMap::shown()->gotoTilePoint(getSelfPoint(), false, getSelfServerId());
}

// --- on the map

static Vec2 viewPointOfTile(int index, int serverId) {
    // Without a shown map this is the zero point, so what is computed from it has no meaning then.
    return WorldMap::shown() ? WorldMap::shown()->getViewPointByTilePoint(WorldController::getPointByIndex(index), serverId) : Vec2();
}
constexpr Vec2 kToMiddleOfFour{0, WorldController::kTileHeight / 2.f};

Vec2 WorldController::viewMiddle(int serverId) const { return viewPointOfTile(worldGrid::kThroneIndex, serverId); }

int WorldController::getArmyDirectionByInfo(const MarchInfo& march) const {
    const bool isFar = isFourGrid(march.targetType), returns = march.state == kMarchReturning;
    // The end at the player's city is always moved to the middle of its four tiles: that is the
    // start on the way out and the end on the way home. The far end is moved only when the target
    // covers four tiles as well.
    const Vec2 start = viewPointOfTile(march.startIndex, march.serverId) + (!returns || isFar ? kToMiddleOfFour : Vec2());
    const Vec2 end = viewPointOfTile(march.targetIndex, march.serverId) + (returns || isFar ? kToMiddleOfFour : Vec2());
    // Adding 360 before the remainder turns a negative angle such as -90 into 270.
    const int angle = (int(CCMathUtils::getAngle(end, start)) + 360) % 360;
    constexpr int limits[] = {22, 68, 112, 158, 202, 248, 292, 337};
    // The direction is the number of limits that the angle exceeds. An angle of 90 exceeds 22 and
    // 68 and gives 2; 340 exceeds all eight, and the remainder brings it back to 0, the same as
    // for 10.
    return int(std::ranges::count_if(limits, [angle](int limit) { return angle > limit; })) % 8;
}

// Finds where the line from the own city to the target meets the diamond around the target. A size
// of 0 or less lets the target's type choose it. The result is (-1, -1) when the line doesn't
// cross.
Vec2 WorldController::getCrossPointAtCity(const MarchInfo& march, float size) const {
    const int home = march.state == kMarchReturning ? march.targetIndex : march.startIndex;
    Vec2 target = viewPointOfTile(march.farIndex(), march.serverId);
    if (isOneOf(march.targetType, {kCityTile, kTrebuchetTile, kTerritoryTile, kTerritoryMineTile})) target += kToMiddleOfFour;
    if (size <= 0) size = march.targetType == kThroneTile ? 2 : 1;
    const auto crossings = crossingsOfDiamond(
        viewPointOfTile(home, march.serverId) + kToMiddleOfFour, target, target, {size * kTileWidth + 1, size * kTileHeight + 1});
    return crossings.empty() ? Vec2(-1, -1) : crossings[0];
}

// --- the tutorial's

namespace {
// A march made up on this side. It is written in the form of a server message, so takeMarch can
// read it like any other.
struct ScriptedMarch {
    std::string uuid;
    int from, to;
    double start, end;
    MarchState state;
    std::vector<std::pair<int, int>> army;  // "armId" and count
    WorldCityType target = kCityTile;

    Dictionary& toWire() const {
        Dictionary& wire = *Dictionary::create();
        wire.set("uuid", uuid);
        wire.set("sp", from);
        wire.set("dp", to);
        wire.set("st", start);
        wire.set("et", end);
        wire.set("sType", int(state));
        wire.set("tType", int(target));
        wire.set("color", 1);
        Array* soldiers = Array::create();
        for (auto [kind, count] : army) {
            Dictionary* entry = Dictionary::create();
            entry->set("armId", kind);
            entry->set("total", count);
            soldiers->addObject(entry);
        }
        wire.setObject(soldiers, "army");
        return wire;
    }
};

int nearOwnCity(int dx, int dy) {
    const worldGrid::Tile city = worldGrid::tileOf(world().getSelfCityIndex());
    // Clamping keeps the tile on the map when the city lies near its edge. With the city at 1 and
    // an offset of -4 the place is negative and becomes 0.
    const auto near = [](int place) { return std::clamp(place + randomInt(0, 2), 0, worldGrid::kSide - 1); };
    return worldGrid::indexOf({near(city.x + dx), near(city.y + dy)});
}
}

void WorldController::addGuideData() {
    constexpr worldGrid::Tile starts[] = {{-4, -4}, {-1, 4}, {4, -1}};
    playMarchSound();
    // Each march began 10 seconds ago and ends in 5, so it first appears two thirds of the way
    // home.
    for (int i = 0; i < 3; ++i)
        takeMarch(ScriptedMarch{std::to_string(i + 1),
                                nearOwnCity(starts[i].x, starts[i].y),
                                getSelfCityIndex(),
                                getTime() - 10000,
                                getTime() + 5000,
                                kMarchReturning,
                                {{i, 100000}}}
                      .toWire());
}

void WorldController::addGuideData1(int startIndex) {
    playMarchSound();
    // The uuid \"2\" is also that of the second march in addGuideData; if that one is still in the
    // table, its row is filled anew.
    Dictionary& wire =
        ScriptedMarch{"2", startIndex, getSelfCityIndex(), getTime(), getTime() + 5000, kMarchReturning, {{1, 100000}}}.toWire();
    wire.set("heroId", 240030);
    wire.set("hasLeader", 1);
    takeMarch(wire);
    UserDefault::getInstance().setBoolForKey(player().uid + "firstTimeEnterGuideWorld", true);
}

void WorldController::addTestData(int targetIndex) {
    constexpr int kMostScripted = 1000, kTutorialArmy = 310;
    // The limit keeps the uuids at four characters or fewer, up to \"1000\", which isScripted
    // relies on. Past it no further march is drawn, but the battle is still requested.
    if (m_scriptedMarches < kMostScripted) {
        tutorialMarchUuid = std::to_string(++m_scriptedMarches);
        const double end = getTime() + getMarchTime(getSelfCityIndex(), targetIndex, kMonsterTile, kAttackMarch);
        takeMarch(ScriptedMarch{
            tutorialMarchUuid, getSelfCityIndex(), targetIndex, getTime(), end, kMarchGoing, {{0, 100}, {1, 100}, {2, 100}}, kMonsterTile}
                      .toWire());
    }
    (new WorldTutorialBattleCommand(targetIndex, kTutorialArmy))->sendAndRelease();
}

void WorldController::addZombieData() {
    Dictionary& wire = ScriptedMarch{
        "5c1d0e7a9b3f4e2a8d6c0b1f7e9a3d24",
        nearOwnCity(2, 2),
        getSelfCityIndex(),
        getTime(),
        getTime() + 8000,
        kMarchGoing,
        {{0, 1000}}}.toWire();
    // As a foreign zombie march it stays in the table for 6 seconds after its 8 seconds of travel.
    // The colour set here replaces the one from toWire.
    wire.set("ouid", "9430");
    wire.set("mType", int(kZombieMarch));
    wire.set("oType", int(kForeignMarch));
    wire.set("color", 0);
    wire.set("monsterLevel", 10);
    wire.set("monsterCount", 1);
    wire.set("mt", 200000);
    takeMarch(wire);
}

void WorldController::startVIPGuide() { postNotification(worldNotices::kOpenVip); }

// The world controller's marches: their table, their ends, and how new ones leave.
#include "Ext/CCSafeNotificationCenter.h"
#include "Ext/GUI/PopupViewController.h"
#include "Ext/GUI/YesNoDialog.h"
#include "Ext/tell.h"
#include "Ext/utils/configUtils.h"
#include "Ext/utils/textUtils.h"
#include "WorldController.h"
#include "WorldMap.h"
#include "commands/marches/MarchCommands.h"
#include "controller/marches/lateMarches.h"
#include "controller/marches/marchHooks.h"
#include "controller/marches/marchMessages.h"
#include "controller/marches/marchTraces.h"
#include "controller/queue/QueueController.h"
#include "engine/base/convert.h"
#include "engine/base/find.h"
#include "engine/base/random.h"
#include "engine/host/settings.h"
#include "records/data.h"
#include "records/fillRecord.h"
#include "records/marches/notices.h"
#include "records/queue/notices.h"
#include "records/research/ScienceInfo.h"

// --- the table

void WorldController::initMarchInfo(const Array* list, int serverId) {
    eachDictionary(list, [&](const Dictionary& dict) {
        // Entries without a uuid would all share one record under the empty key.
        if (!dict.getString("uuid").empty()) takeMarch(dict, serverId);
    });
}

// Finds the record by uuid or creates it, then fills it in place, so what the client itself has
// noted there (tag, drawing state) can be compared and kept. The reference holds until this march
// is erased, as map entries don't move when others come or go.
MarchInfo& WorldController::takeMarch(const Dictionary& dict, int serverId) {
    MarchInfo& march = marches[dict.getString("uuid")];
    const auto looks = [&] { return std::tuple(march.state, march.startIndex, march.targetIndex, march.owner); };
    // A copy of the values, since `fill` overwrites the record they come from.
    const auto before = looks();
    // The map turns a march round by itself, shortly before the server does: a list from that moment must not send it out again.
    if (march.drawState != kDrawMoving && march.state == kMarchReturning && dict.getInt("sType") == kMarchGoing) return march;
    march.fill(dict);
    march.serverId = serverId == -1 ? getSelfServerId() : serverId;
    // Tag 0 means that the march is new here. A known one gets a new drawing only if its state,
    // ends or owner changed; different times alone don't set `redraw`.
    if (march.tag == 0) march.tag = getMarchTag();
    else if (looks() != before) march.redraw = true;
    if (march.isOwn()) queues().addMarchQueueInfo(march.uuid);
    return march;
}

MarchInfo* WorldController::getMarchInfo(const std::string& uuid) { return findIn(marches, uuid); }

// If several stay there, the first by uuid is returned.
MarchInfo* WorldController::ownMarchStayingAt(int index) {
    for (auto& [uuid, march] : marches)
        if (march.isOwn() && march.state == kMarchStaying && march.targetIndex == index) return &march;
    return nullptr;
}

template <class Test> static int countMarches(const WorldController& controller, Test test) {
    return int(std::ranges::count_if(controller.marches, [&](const auto& entry) { return test(entry.second); }));
}

bool WorldController::isHasMonsterAttackMarch() const {
    return countMarches(
        *this, [](const MarchInfo& march) { return march.isOwn() && march.state == kMarchStaying && march.targetType == kRuinTile; });
}
// `turnBack` swaps the two ends, so without `onlyGoing` a march that it has sent home counts for
// the city's index, no longer for the tile it left.
int WorldController::ownMarchesTo(int index, bool onlyGoing) const {
    return countMarches(*this, [=](const MarchInfo& march) {
        return march.isOwn() && march.targetIndex == index && (!onlyGoing || march.state == kMarchGoing);
    });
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

// Marches in whatever state hold their slot, also on the way home, until they are erased from the
// table.
int WorldController::getCurrentMarchCount() const {
    return countMarches(
        *this, [](const MarchInfo& march) { return march.isOwn() && marchRules::takesMarchSlot(march.method) && !isScripted(march); });
}
int WorldController::getMissileMarchCount() const {
    return countMarches(*this, [](const MarchInfo& march) { return march.isOwn() && march.method == kMissileMarch; });
}

void WorldController::clearMarchInfo() {
    marches.clear();
    // The watch over late marches must not outlive the records it was started for.
    lateMarches().clear();
}

// Qid 0 means that the march has no row, so calling this twice does no harm.
void removeMarchRow(const std::string& uuid) {
    if (const int qid = queues().getQueueQidByUuid(uuid)) queues().removeQueue(qid);
}

void WorldController::removeAllQueue() {
    for (int type : {5, 14, 15, 16, 17, 18, 19, 20, 21, 22, 23}) queues().removeQueueByType(type);
    // Told once, after all types are gone, instead of once for each row.
    postNotification(notice::queueRemoved);
}

// Must run while the record still exists, because the map gets the march itself and reads
// `kDrawRemove` from it. Without a shown map that has its tiles there is no drawing to take away.
void eraseMarchDrawing(MarchInfo& march) {
    if (!world().hasMapData || !WorldMap::shown()) return;
    march.drawState = kDrawRemove;
    WorldMap::shown()->updateMarchTarget(march, worldNow(), 0);
}

// Replaces all that is known of marches by the server's list. The order matters: drawings and rows
// go while their records exist, and the queue is emptied before `initMarchInfo`, which adds the
// rows of the player's marches anew.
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
    // The leader's own march is the one whose uuid is the team's. A staying member is judged by
    // itself.
    if (march.method != kRallyMarch || march.uuid == march.team || march.state == kMarchStaying) return false;
    // On the way out a member waits even if its leader isn't in the table.
    if (march.state == kMarchGoing) return true;
    // Once his rally has parted, nobody tells of a leader whom the map no longer shows: his march goes on for ever here.
    const MarchInfo* leader = getMarchInfo(march.team);
    // A member on its way home is held back only while the leader is still travelling with time
    // left, or while his battle is being shown.
    return leader && ((leader->state == kMarchGoing && leader->endTime > getTime()) || leader->drawState == kDrawBattle ||
                      leader->drawState == kDrawBattleShown);
}

void WorldController::update(float seconds) {
    constexpr int kNewDrawingsAFrame = 20;
    if (!m_isClockSet) return;
    // Falls as soon as the map is left, and stays false until a new map has its tiles.
    hasMapData &= WorldMap::shown() != nullptr;
    const double now = getTime();
    int drawn = 0;
    // Erasing inside the loop would invalidate its iterator, so the uuids are collected and
    // handled afterwards.
    std::vector<std::string> ended;
    for (auto& [uuid, march] : marches) {
        // A fight that nobody saw isn't shown later.
        if (!hasMapData) march.drawState = kDrawMoving;
        if (waitsForLeader(march)) continue;
        // After 20 new figures the remaining marches wait for a later frame with their drawing,
        // but their end is still checked in this one.
        if (hasMapData && drawn < kNewDrawingsAFrame) drawn += WorldMap::shown()->updateMarchTarget(march, now, seconds);
        if (checkOverTimeMarch(march, seconds)) ended.push_back(uuid);
        else if (march.isOwn()) lateMarches().check(march);
    }
    for (const std::string& uuid : ended) {
        // The notice posted in this loop runs foreign code that may change the table, so each uuid
        // is looked up again.
        if (!bHaveThisMarch(uuid)) continue;
        MarchInfo& march = marches.at(uuid);
        eraseMarchDrawing(march);
        // Both answers are needed after `erase`, when `march` no longer refers to anything.
        // Marches without an owner's name are the tutorial's, and the server can't be asked about
        // them.
        const bool isOwn = march.isOwn(), isAskedFor = isOwn && !march.ownerName.empty() && march.method != kGiftMarch;
        marches.erase(uuid);
        if (isAskedFor) lateMarches().addTimeUpMarch(uuid);
        if (isOwn) {
            removeMarchRow(uuid);
            postNotification(notice::queueRemoved);
        }
    }
    autoAddStamine();
    autoAddStageStrength();
    lateMarches().refresh();
    watchThrone();
}

// Sends a march home on the client's own reckoning when no word has come. `start` is when the stay
// or the way out ended, not the present: if that was at 100000, it is now 110001 and the way takes
// 60000, the march ends at 160000 and is drawn a sixth of the way along.
void WorldController::turnBack(MarchInfo& march, double start) {
    std::swap(march.startIndex, march.targetIndex);
    march.state = kMarchReturning;
    march.startTime = start;
    // Reckoned from the record's ends, for a march to `targetType`, which still names the tile
    // that was left.
    march.duration = getMarchTime(march);
    march.endTime = start + march.duration;
    march.pieces.clear();
    march.redraw = true;
    queues().addMarchQueueInfo(march.uuid);
}

// A fallen march comes before all else, and a scout before its target's type. Where no case fits,
// only the sound is played.
static void tellOfHomecoming(const MarchInfo& march) {
    const auto tell = [&](const char* title, const char* text) { showMarchMessage(title, text, march.ownerName); };
    if (march.hasFallen()) {
        tell("march_fallen_title", "march_fallen");
    } else if (march.method == kScoutMarch) {
        tell("136007", "136008");
    } else if (march.targetType == kCityTile) {
        // With a provisional end nothing is said of an attack here.
        if (isOneOf(march.method, {kAttackMarch, kRallyMarch, kJoinRallyMarch}) && !march.provisionalEnd) tell("136002", "136003");
        if (march.method == kTradeMarch) tell("136016", "136012");
        if (march.method == kReinforceMarch) tell("136011", "136012");
    } else if (isOneOf(march.targetType, {kCampTile, kRuinTile, kMonsterTile, kBossTile})) {
        tell("136002", "136003");
    } else if (march.targetType == kResourceTile) {
        tell("136004", "136003");
    } else if (isOneOf(march.targetType, {kTerritoryTile, kTerritoryMineTile})) {
        if (march.targetIndex == world().getSelfCityIndex()) tell("136002", "136003");
        else tell("136000", "136001");
    }
    playMarchSound();
}

// True tells `update` to erase the march. Only the player's own marches are turned back here;
// others that are overdue on their way out or at their target are left as they are, except gifts,
// knights and zombies.
bool WorldController::checkOverTimeMarch(MarchInfo& march, float seconds) {
    constexpr double kPatience = 10000, kZombiesLinger = 6000, kBlast = 3000;
    const double now = getTime();
    const bool isHome = march.state == kMarchReturning && now + seconds - 100 > march.endTime;
    if (!march.isOwn()) {
        // These are over six seconds after their end, in whatever state, so they never need a way
        // home.
        if (march.owner == kForeignMarch && isOneOf(march.method, {kKnightMarch, kZombieMarch}))
            return march.endTime < now - kZombiesLinger;
        return isHome || (march.state != kMarchReturning && march.method == kGiftMarch && march.endTime <= now);
    }
    if (isHome && !march.ownerName.empty()) {  // the tutorial's have no owner
        // Asked for before `update` erases the march, while its uuid is at hand.
        updateTroop(march.uuid);
        if (march.method != kMissileMarch && getSelfCityIndex()) tellOfHomecoming(march);  // a fallen city is no home
    }
    if (march.state == kMarchStaying) {
        const bool explores = isOneOf(march.targetType, {kRuinTile, kDiscoveryTile, kCostlyDiscoveryTile});
        // Searching and gathering keep their ends in different places. An end of 0 means that none
        // is known, and such a march stays.
        const double end = explores ? march.exploreEnd : march.getDigEndTime();
        // The server has ten seconds to report the return first. A march staying at another kind
        // of target has no end here and waits for the server.
        if ((explores || march.targetType == kResourceTile) && end > 0 && end < now - kPatience) turnBack(march, end);
    } else if (march.state == kMarchGoing && now >= march.endTime) {
        if (march.method == kGiftMarch) {
            showMarchMessage("78000126", "78000127", "");
            return true;
        }
        // The record outlives the last impact by three seconds, so that the blast can be shown.
        if (march.method == kMissileMarch) return march.lastEndTime() < now - kBlast;
        // An attack belongs here only against a city; on other tiles the troops may remain, so
        // their arrival doesn't imply a return.
        const bool neverStays = isOneOf(march.method, {kScoutMarch, kTradeMarch, kHuntMarch, kEventMarch}) ||
                                (march.method == kAttackMarch && march.targetType == kCityTile);
        if (neverStays && now - kPatience > march.endTime) turnBack(march, march.endTime);
    }
    // Judged before any `turnBack` above, so a march turned just now is never over in the same
    // call. If its way home takes 5 seconds and it was turned after 10, the next frame ends it.
    return isHome;
}

void WorldController::updateTroop(const std::string& marchUuid) { (new WorldResourceUpdateCommand(marchUuid))->sendAndRelease(); }

// --- leaving

void WorldController::showMarchAlert(int maxCount) {
    // Goes through the researches in this order and offers the first that is missing or at level
    // 0. Only when all four are known does the plain message below appear.
    for (const int science : {731000, 731600, 733200, 734800}) {
        const auto known = scienceInfo().scienceMap.find(science);
        if (known != scienceInfo().scienceMap.end() && known->second.level > 0) continue;
        Question question;
        question.text = lang("108863", maxCount, CCCommonUtils::getNameById(std::to_string(science))) + "\n\n" + lang("103048");
        question.ok = lang("114020");
        question.cancel = lang("108865");
        question.hasCancel = true;
        question.yes = CallFunc::create([] { world().startVIPGuide(); });
        // Here "no" isn't a refusal but the second way, to the research. `science` is captured by
        // value, as the answer comes long after this loop has ended.
        question.no = CallFunc::create([science] { postNotification(notice::researchWanted, Integer::create(science)); });
        question.offersTwoWays = true;
        YesNoDialog::open(question);
        return;
    }
    YesNoDialog::showYesDialog(lang("108867", maxCount));
}

bool WorldController::mayMarchTo(const worldGrid::Place& place) const {
    // A missing target is reported before a foreign one; null means that the march may go.
    const char* why = place.index <= 0 ? "march_no_city" : liesAbroad(place) ? "march_abroad" : nullptr;
    if (why) toast(why);
    return !why;
}

// The checks run from the target to the player's limits, and the first that fails speaks alone.
// With 3 marches allowed and 3 under way the alert comes, as the new one would be the fourth; a
// bounty march skips this count.
void WorldController::openMarchDeploy(const MarchSetUp& wanted) {
    if (!mayMarchTo(wanted.target)) return;
    if (wanted.method == kDiscoveryMarch && player().discoveryRemainCount == 0) return void(YesNoDialog::showYesDialog(lang("171069")));
    if (wanted.method != kBountyMarch && getCurrentMarchCount() >= getMaxMarchCount()) return showMarchAlert(getMaxMarchCount());
    marchHooks().openSetUp(wanted);
}

// Sends the order straight away, without the set-up and its checks, then moves the map to the
// player's city, where the missile starts.
void WorldController::onMissileAttack(int index, const std::string& missileId, int serverId) {
    popups().forceClearAll(true);
    auto* launch = new WorldMarchCommand({.target = {serverId, index}, .method = kMissileMarch});
    // Parameters must be added before `sendAndRelease`, after which `launch` must not be used.
    launch->with("missileId", missileId)->with("serverId", serverId)->sendAndRelease();
    if (WorldMap::shown()) WorldMap::shown()->gotoTilePoint(getSelfPoint(), false, getSelfServerId());
}

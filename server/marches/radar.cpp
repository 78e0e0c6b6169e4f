// Warnings of marches that come for a lord: how much they tell depends on his Radar.
#include "marchStore.h"
#include "server/alliancewar/alliancewar.h"
#include "server/city/city.h"

namespace server {

// Also of those who wait with it or march in it; who comes too late to a rally doesn't.
static Troops troopsWith(const March& march) {
    Troops all = march.troops;
    for (const March* other : companionsOf(march))
        if (other->state == kMarchStaying || other->method == kRallyMarch)
            for (auto& [unit, count] : other->troops) all[unit] += count;
    return all;
}

static Dictionary* warningOf(const March& march, const Player& lord) {
    constexpr int kSeesTotal = 5, kSeesSoldiers = 10, kSeesHero = 15;
    const int radar = highestLevel(lord, kRadar);
    Dictionary* report = merged(wireOf({{"uuid", march.uuid}, {"arrivalTime", march.end}}), march.more);
    if (radar < 1 && !march.owner.empty()) return report;  // a horde hides nothing
    setAll(*report,
           {{"uid", march.owner},
            {"type", march.method == kHuntMarch ? kAttackMarch : march.method},
            {"createTime", march.start},
            {"marchTime", march.end - march.start},
            {"xy", march.home.index},
            {"defXy", march.target.index},
            {"defType", march.targetType}});
    if (const Player* owner = lookAt(march.owner)) {
        const Dictionary& user = owner->section("user");
        setAll(*report,
               {{"name", owner->name()},
                {"abbr", allianceTagOf(*owner)},
                {"allianceId", allianceIdOf(*owner)},
                {"level", user.getInt("level")},
                {"pic", user.getString("pic")},
                {"picVer", user.getInt("picVer")}});
    }
    const Troops troops = troopsWith(march);
    if (radar >= kSeesTotal || march.owner.empty()) setAll(*report, "totalTroops", sizeOf(troops));
    if (radar >= kSeesSoldiers) setAll(*report, "soldiers", soldierList(troops));
    if (radar >= kSeesHero && march.hero.id) setAll(*report, {{"heroId", std::to_string(march.hero.id)}, {"heroLevel", march.hero.level}});
    // In a report it means that the march was withdrawn.
    report->removeObjectForKey("et");
    return merged(report, march.more && march.more->has("name") ? march.more.get() : nullptr);
}

Array* warningsOf(Player& lord) {
    Array* list = Array::create();
    for (const March* march : movingMarches(lord.kingdom()))
        if (march->state == kMarchGoing && march->warned.contains(lord.uid)) list->addObject(warningOf(*march, lord));
    return list;
}

// Help is announced to a city, if it has a Radar: without one nothing tells friend from foe. An ally's attack will spare him.
static bool alarms(const March& march, const Player& lord) {
    const MarchKind* kind = marchKindOf(march.method);
    if (lord.uid == march.owner || march.method == kAllianceEventMarch || march.targetType == kRuinTile) return false;
    if (kind && !kind->isHostile) return march.targetType == kCityTile && highestLevel(lord, kRadar) >= 1;
    return !areAllies(march.owner, lord.uid);
}

void warn(March& march, const Id& uid) {
    const Player* lord = lookAt(uid);
    if (!lord || !alarms(march, *lord)) return;
    march.warned.insert(uid);
    tell(uid, "push.enemy.report", warningOf(march, *lord));
}

void warnAnew(const March& march) {
    for (const Id& uid : march.warned)
        if (const Player* lord = lookAt(uid)) tell(uid, "push.enemy.report", warningOf(march, *lord));
}

static void giveAllClear(const March& march, const Id& uid) {
    tell(uid, "push.enemy.report", wireOf({{"uuid", march.uuid}, {"et", marchNow()}}));
}

void withdrawWarnings(const March& march) {
    for (const Id& uid : march.warned) giveAllClear(march, uid);
}

void withdrawWarning(const March& march, const Id& uid) {
    editMarch(march.uuid).warned.erase(uid);
    giveAllClear(march, uid);
}

void withdrawWarningsOfFriends(int kingdom) {
    for (const March* march : movingMarches(kingdom)) {
        if (march->state != kMarchGoing) continue;
        for (const Id& uid : std::set(march->warned)) {
            const Player* lord = lookAt(uid);
            if (lord && !alarms(*march, *lord)) withdrawWarning(*march, uid);
        }
    }
}

void forgetMarchesTo(Place city, const Player& lord) {
    for (const March* march : movingMarches(city.kingdom)) {
        if (march->state != kMarchGoing || march->target != city) continue;
        editMarch(march->uuid).warned.erase(lord.uid);
        if (isGathering(*march) && march->subject == lord.uid) missTarget(editMarch(march->uuid));
    }
    tellWarCountsAt(city);
    tellWarCountOf(allianceIdOf(lord));
}

void warnOfMarchesTo(Place city, const Player& lord) {
    for (const March* march : movingMarches(city.kingdom))
        if (march->state == kMarchGoing && march->target == city && march->subject == lord.uid) warn(editMarch(march->uuid), lord.uid);
    tellWarCountsAt(city);
}

}  // namespace server

// The silo makes missiles, one at a time, and launches them at cities in any kingdom.
#include "engine/base/convert.h"
#include "marchStore.h"
#include "server/alliancewar/alliancewar.h"
#include "server/city/city.h"
#include "server/items/states.h"
#include "server/mail/mail.h"
#include "server/queue/queues.h"
#include "server/reports/reports.h"
#include <cmath>

namespace server {
namespace {

constexpr const char *kShieldedCity = "march_target_shielded", *kUnderDefence = "missile_air_defence";
constexpr double kStepAbroad = 90'000;  // milliseconds, in each of two kingdoms

const Dictionary& missileRule(const std::string& id) { return *configRecord("missile" + id); }
int missilesOf(Player& lord, const std::string& id) { return lord.section("_missiles").getInt(id); }

int storedMissiles(Player& lord) {
    int sum = 0;
    for (const std::string& id : lord.section("_missiles").allKeys()) sum += missilesOf(lord, id);
    return sum;
}

Dictionary* makeMissile(Call& call) {
    Player& lord = call.player;
    const std::string id = call.params.getString("id");
    const Dictionary& rule = missileRule(id);
    const int silo = highestLevel(lord, kMissileSilo);
    if (rule.count() == 0) return refusal(kOddRequest);
    if (silo < std::max(1, rule.getInt("lv"))) return refusal("102196");
    if (storedMissiles(lord) >= silo) return refusal("missile_silo_full");
    Dictionary* queue = freeQueue(lord, kMissiles, call.now);
    if (!queue) return refusal("102152");
    const Price price(rule);
    if (const char* why = charge(lord, price)) return refusal(why);
    begin(*queue, call.now, rule.getInt("time"), wireOf({{"itemId", toInt(id)}, {"paid", price.toRecord()}}));
    for (auto [item, count] : price.items) call.push("push.item.add", addItem(lord, item, 0));
    return wireOf({{"queue", queueInfo(lord, *queue)}, {"resource", amounts(lord)}});
}

Dictionary* collectMissile(Call& call) {
    Dictionary* queue = queueOfUuid(call.player, call.params.getString("uuid"));
    if (!queue || queue->getInt("type") != kMissiles || !queue->has("job") || !isOver(*queue, call.now)) return refusal(kOddRequest);
    const std::string id = queue->getDictionary("job")->getString("itemId");
    clear(*queue);
    addMissiles(call.player, id, 1);
    return wireOf({{"id", id}, {"count", missilesOf(call.player, id)}, {"queue", queueInfo(call.player, *queue)}});
}

const char* whyNoMissileAt(const Id& sender, const Site* city) {
    if (!city || city->type != kCityTile) return kTargetGone;
    const Player& target = *lookAt(city->subject);
    if (areFriends(sender, target.uid)) return "march_target_friend";
    if (highestLevel(target, kHeadquarters) <= switchOf("antiMissileObj", "k1")) return "109510";
    return isShielded(target) ? kShieldedCity : hasState(target, stateIds::kAirDefence) ? kUnderDefence : nullptr;
}

// On the border between the two kingdoms' maps, in line with a city.
int borderTile(Place city, int towards) { return worldGrid::indexOf({towards > city.kingdom ? worldGrid::kSide - 1 : 0, city.tile().y}); }

// The first step only flies to the border. The second, which is launched with it, waits there for its turn and hits.
void planTwoSteps(March& first, Place target, const std::string& victim) {
    March second = first;
    first.uuid = "march" + newId(kMarches);
    second.uuid = "march" + newId(kMarches);
    Dictionary* steps = wireOf({{"cross", 1},
                                {"marchUUid1", first.uuid},
                                {"marchUUid2", second.uuid},
                                {"marchTime1", kStepAbroad},
                                {"marchTime2", kStepAbroad},
                                {"pointId1", first.home.index},
                                {"pointId2", target.index},
                                {"srcServerId", first.home.kingdom},
                                {"serverId", target.kingdom}});
    const double half = marchNow() + kStepAbroad;
    first.way = second.way = {int(2 * kStepAbroad)};
    second.more = copyOf(*first.more);
    for (March* march : {&first, &second})
        setAll(*march->more, {{"attackInfo", steps}, {"et", half}, {"mt", kStepAbroad}, {"arrivalTime", half}});
    first.target = {first.home.kingdom, borderTile(first.home, target.kingdom)};
    first.targetType = kEmptyTile;
    first.subject = "";
    second.home = {target.kingdom, borderTile(target, first.home.kingdom)};
    second.target = target;
    second.subject = victim;
    second.more->removeObjectForKey("remainMissileCount");
    launch(second);
}

const char* checkMissile(Departure& departure) {
    Player& lord = departure.lord;
    March& march = departure.march;
    const std::string id = departure.params.getString("missileId");
    const Site* city = departure.site;
    if (missileRule(id).count() == 0) return kOddRequest;
    setAll(*departure.refusalFields, "max", switchOf("antiMissileObj", "k1"));
    if (const char* why = whyNoMissileAt(lord.uid, city)) return why;
    if (missilesOf(lord, id) < 1) return "missile_none";

    addMissiles(lord, id, -1);
    tell(lord, "push.missile.count", wireOf({{"id", id}, {"count", missilesOf(lord, id)}}));
    if (hasState(lord, stateIds::kAirDefence)) {
        endState(lord, stateIds::kAirDefence);
        tell(lord, "push.world.remove.status", wireOf({{"stateId", stateIds::kAirDefence}, {"point", march.home.index}}));
        tellCityMarks(lord);
    }
    departure.endsShield = true;
    march.more = wireOf("missileId", id);
    if (march.target.kingdom != lord.kingdom()) planTwoSteps(march, city->place, city->subject);
    return nullptr;
}

std::vector<int> flightTime(const March& march, Player&) {
    constexpr double kLiftOff = 30'000, kATile = 250;
    return {int(kLiftOff + worldGrid::distance(march.home.tile(), 2, march.target.tile(), 2) * kATile)};
}

void hit(March& march, Site* city) {
    if (const char* why = whyNoMissileAt(march.owner, city)) {
        // A shield stops it as the defence does.
        if (why == std::string_view(kShieldedCity) || why == std::string_view(kUnderDefence))
            reportStrike({.attacker = march.owner,
                          .victim = city->subject,
                          .missile = march.more->getString("missileId"),
                          .wasShotDown = true,
                          .way = march.more->getDictionary("attackInfo")});
        // There is no report of what wasn't there. The step that ends at the border meant nobody.
        else if (!march.subject.empty()) sendMail(march.owner, {.title = "105383", .contents = "missile_wasted"}, turnTime());
        return endMarch(march);
    }
    Player& victim = lord(city->subject);
    const Dictionary& rule = missileRule(march.more->getString("missileId"));
    std::vector<std::pair<int, int>> states = pairs(rule.getString("states"));
    if (const int defence = highestLevel(victim, kAirDefence)) states.emplace_back(stateIds::kAirDefence, defence * 3600);
    Dictionary* ends = Dictionary::create();
    for (auto [state, seconds] : states) {
        tell(victim, "status.push", startState(victim, state, seconds));
        setAll(*ends, std::to_string(state).c_str(), stateEnd(victim, state));
    }
    Dictionary* news = wireOf("statusObj", wireOf("effectState", ends));
    if (rule.getInt("wall") > 0) setAll(*news, "ft", inMilliseconds(turnTime()) + 1'800'000);
    tellOfMarch(march, "push.world.march.win", news);
    noteMissileHit(march, victim.uid);
    reportStrike({.attacker = march.owner,
                  .victim = victim.uid,
                  .missile = march.more->getString("missileId"),
                  .wall = rule.getInt("wall"),
                  .way = march.more->getDictionary("attackInfo")});
    endMarch(march);
    if (rule.getInt("wall") > 0) strikeWall(victim, rule.getInt("wall"));
}

Dictionary* tellMissileMarch(Call& call) {
    const March* march = findMarch(call.params.getString("marchUUid"));
    return march && march->method == kMissileMarch ? toWire(*march, call.player.uid) : refusal(kNoSuchMarch);
}

void fillMissileInit(Player& lord, double, Dictionary& init) {
    Array* list = Array::create();
    for (auto& [key, rule] : *configGroup("missile_rule")) {
        const std::string id = static_cast<Dictionary*>(rule)->getString("missile");
        list->addObject(wireOf({{"id", id}, {"count", missilesOf(lord, id)}}));
    }
    init.setObject(list, "missileList");
}

}

void addMissiles(Player& lord, const std::string& id, int count) {
    lord.section("_missiles").set(id, std::max(0, missilesOf(lord, id) + count));
}

void addMissileRules(Rules& rules) {
    addMarchKind({kMissileMarch, false, true, checkMissile, hit, nullptr, flightTime});
    rules.add(HandlerRow{"missile.make", makeMissile});
    rules.add(HandlerRow{"missile.collect", collectMissile});
    rules.add(HandlerRow{"world.get.march.cross", tellMissileMarch});
    rules.add(InitRow{fillMissileInit});
}

}  // namespace server

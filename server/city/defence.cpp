#include "defence.h"
#include "city.h"
#include "server/alliancewar/territory.h"
#include "server/stock.h"
#include <cmath>

namespace server {

constexpr const char* kNotYet = "E100008";

double lossByFire(const Player& player) {
    return switchOf("world_fire2", player.section("world").getInt("gridType") ? "k1" : "k3") * (1 + fasterFire(player) / 100);
}

// A fire takes points until "ft", and those don't come back. `_burnt` tells up to when they are taken off.
static void burn(Player& player, double now) {
    Dictionary& world = player.section("world");
    const double hourly = lossByFire(player);
    const double since = player.state->getDouble("_burnt"), until = std::min(world.getDouble("ft"), now * 1000);
    if (hourly <= 0 || since <= 0 || until <= since) return;
    const double points = std::floor((until - since) * hourly / 3600000);
    world.set("cityDefValue", int(std::max(0., world.getInt("cityDefValue") - points)));
    player.state->setObject(number(since + std::ceil(points * 3600000 / hourly)), "_burnt");
}

int mostDefence(const Player& player, double now) {
    return levelSum(player, kWall, "para2") + int(effect(player, effectIds::kDefence, now));
}

// What it needs to outlast the fire.
static int leastDefence(const Player& player) {
    const double since = player.state->getDouble("_burnt"), until = player.section("world").getDouble("ft");
    return 1 + (since > 0 && until > since ? int((until - since) * lossByFire(player) / 3600000) : 0);
}

int strengthen(Player& player, int points) {
    burn(player, turnTime());
    Dictionary& world = player.section("world");
    const int before = world.getInt("cityDefValue"), after = std::max(std::min(before, leastDefence(player)), before + points);
    world.set("cityDefValue", after);
    return after - before;
}

void injure(Player& player, int points, int burningSeconds, double now, std::vector<Message>& pushes) {
    burn(player, now);
    Dictionary& world = player.section("world");
    world.set("cityDefValue", std::max(0, world.getInt("cityDefValue") - points));
    world.setObject(number(std::max(world.getDouble("ft"), inMilliseconds(now) + burningSeconds * 1000.)), "ft");
    player.state->setObject(number(inMilliseconds(now)), "_burnt");
    Dictionary* told = Dictionary::create();
    for (const char* key : {"cityDefValue", "ft"}) told->setObject(world.objectForKey(key), key);
    pushes.push_back({"push.world.injured", told});
}

double wallFallsAt(Player& player) {
    const Dictionary& world = player.section("world");
    const double since = player.state->getDouble("_burnt");
    if (since <= 0 || world.getDouble("ft") <= since || lossByFire(player) <= 0) return 0;
    const double time = since + std::ceil(world.getInt("cityDefValue") * 3600000. / lossByFire(player));
    return time <= world.getDouble("ft") ? time / 1000 : 0;
}

void restoreWall(Player& player, double now) {
    player.section("world").set("cityDefValue", mostDefence(player, now));
    player.section("world").set("ft", 0);
}

// Free of charge, once in a while.
static Dictionary* repair(Call& call) {
    Player& player = call.player;
    burn(player, call.now);
    Dictionary& world = player.section("world");
    const int value = world.getInt("cityDefValue"), limit = mostDefence(player, call.now);
    if (value >= limit || call.now * 1000 < world.getDouble("lastCityDefTime") + switchOf("cityDefInterval") * 60000.)
        return refusal(kNotYet);
    world.set("cityDefValue", std::min(limit, value + switchOf("world_fire1", "k3")));
    world.setObject(number(inMilliseconds(call.now)), "lastCityDefTime");
    Dictionary* reply = Dictionary::create();
    for (const char* key : {"cityDefValue", "lastCityDefTime"}) reply->setObject(world.objectForKey(key), key);
    return reply;
}

static Dictionary* putOut(Call& call) {
    Player& player = call.player;
    burn(player, call.now);
    Dictionary& world = player.section("world");
    if (world.getDouble("ft") <= call.now * 1000) return refusal(kNotYet);
    if (const char* why = chargeGold(player, switchOf("world_fire1", "k4"))) return refusal(why);
    world.setObject(number(inMilliseconds(call.now)), "ft");
    Dictionary* reply = Dictionary::create();
    reply->set("remainGold", goldOf(player));
    reply->set("cityDef", world.getInt("cityDefValue"));
    reply->setObject(number(world.getDouble("lastCityDefTime")), "lastCityDefTime");
    return reply;
}

static constexpr HandlerRow defenceRows[] = {
    {"buy.citydef", putOut},
    {"world.user.rcd", repair},
};

void addDefenceRules(Rules& rules) {
    rules.add(defenceRows);
    rules.add(InitRow{[](Player& player, double now, Dictionary& init) {
        burn(player, now);
        init.setObject(&player.section("world"), "world");
    }});
}

}  // namespace server

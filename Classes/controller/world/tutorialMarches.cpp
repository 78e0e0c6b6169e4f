// The tutorial's marches, which no server knows.
#include "Ext/CCSafeNotificationCenter.h"
#include "WorldController.h"
#include "commands/marches/MarchCommands.h"
#include "controller/marches/marchMessages.h"
#include "engine/base/random.h"
#include "engine/host/settings.h"
#include "records/data.h"
#include "records/heroes/HeroConfig.h"
#include "records/marches/notices.h"

namespace {
// One invented march as plain values. toWire turns it into a dictionary of the kind that takeMarch
// reads, so that invented marches go through the same reading; callers add rarer keys to the
// dictionary afterwards.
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
        // This is the default colour; addZombieData overwrites it with 0.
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
    // Each coordinate gets a random 0 to 2 on top and is then held inside the kingdom. For a city
    // at x = 10 and dx = -4 that is 6 to 8; for one at x = 1 it is 0 throughout.
    const auto near = [](int place) { return std::clamp(place + randomInt(0, 2), 0, worldGrid::kSide - 1); };
    return worldGrid::indexOf({near(city.x + dx), near(city.y + dy)});
}
}

void WorldController::addGuideData() {
    constexpr worldGrid::Tile starts[] = {{-4, -4}, {-1, 4}, {4, -1}};
    playMarchSound();
    // Three armies of kinds 0, 1 and 2 come home from different sides. Their start lies 10000 in
    // the past and their end 5000 ahead, so they appear with two thirds of the way behind them.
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
    Dictionary& wire =
        ScriptedMarch{"2", startIndex, getSelfCityIndex(), getTime(), getTime() + 5000, kMarchReturning, {{1, 100000}}}.toWire();
    wire.set("heroId", heroIds::kCommander);
    wire.set("hasLeader", 1);
    takeMarch(wire);
    // The key begins with the player's uid, so the mark holds for this player and not for others
    // on the same device.
    UserDefault::getInstance().setBoolForKey(player().uid + "firstTimeEnterGuideWorld", true);
}

void WorldController::addTestData(int targetIndex) {
    constexpr int kMostScripted = 1000, kTutorialArmy = 310;
    // The counter supplies a new uuid for each march. Once it has reached 1000 no more marches are
    // drawn, but the battle command below is still sent, so the tutorial's request does not depend
    // on the picture.
    if (m_scriptedMarches < kMostScripted) {
        tutorialMarchUuid = std::to_string(++m_scriptedMarches);
        // The duration comes from the same calculation as for real marches against a monster.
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
    // These keys make it another's march: it has a foreign owner and a monster's level and count,
    // which ScriptedMarch has no fields for. They must be set before takeMarch reads the
    // dictionary.
    wire.set("ouid", "9430");
    wire.set("mType", int(kZombieMarch));
    wire.set("oType", int(kForeignMarch));
    wire.set("color", 0);
    wire.set("monsterLevel", 10);
    wire.set("monsterCount", 1);
    wire.set("mt", 200000);
    takeMarch(wire);
}

void WorldController::startVIPGuide() { postNotification(notice::vipWanted); }

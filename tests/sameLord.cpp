#include "sameLord.h"
#include "Ext/CCCommonUtils.h"
#include "controller/equipment/QJEquipmentController.h"
#include "controller/items/ToolController.h"
#include "controller/world/WorldController.h"
#include "desktop/server_hook.h"
#include "engine/base/convert.h"
#include "game.h"
#include "records/city/CityState.h"
#include "records/data.h"
#include "records/heroes/HeroState.h"
#include "records/queue/QueueState.h"
#include "records/research/ScienceInfo.h"
#include "records/troops/TroopState.h"
#include "server/items/states.h"
#include "server/lord/commander.h"
#include "server/marches/march.h"
#include "server/net/GameServer.h"
#include "server/store/vip.h"
#include "server/troops/units.h"
#include "test.h"

namespace {
// What there is, and how much of it; nothing may as well be left out.
struct Belongings : std::map<std::string, long long> {
    void add(const std::string& what, long long amount) {
        if (amount) (*this)[what] += amount;
    }
    long long of(const std::string& what) const {
        const auto found = find(what);
        return found == end() ? 0 : found->second;
    }
};

constexpr int kFood = 3;

Belongings stockOfClient() {
    Belongings all;
    all.add("gold", data().playerInfo->gold);
    for (int type = 0; type <= kFood; ++type) all.add(server::resourceNames[type], CCCommonUtils::getCurResourceByType(type));
    for (auto& [id, tool] : ToolController::getInstance()->getTools()) all.add(fmt::format("item {}", id), tool.getCNT());
    return all;
}
Belongings stockOfServer(server::Player& lord) {
    Belongings all;
    all.add("gold", server::goldOf(lord));
    for (int type = 0; type <= kFood; ++type) all.add(server::resourceNames[type], server::amountOf(lord, type));
    for (Dictionary* item : server::rows(lord.list("items"))) all.add("item " + item->getString("itemId"), item->getInt("count"));
    return all;
}

long long secondsOf(double milliseconds) { return milliseconds > 0 ? std::llround(milliseconds / 1000) : (long long)milliseconds; }

Belongings lordOfClient(Game& game) {
    Belongings all = stockOfClient();
    const PlayerInfo& player = *data().playerInfo;
    all.add("level", player.level);
    all.add("EXP", player.exp);
    all.add("power", std::llround(player.getTotalPower()));
    all.add("VIP points", player.vipScore);
    for (auto& [id, army] : troopState().armyMap) {
        all.add("soldiers at home " + id, army.free);
        all.add("soldiers away " + id, army.march);
    }
    for (auto& [id, trap] : troopState().fortMap) all.add("traps " + id, trap.free);
    for (auto& [id, unit] : troopState().treatMap) all.add("wounded " + id, unit.dead);
    for (auto& [id, building] : cityState().buildingMap) all.add(fmt::format("level of building {}", id), building.level);
    for (auto& [qid, queue] : queueState().queueMap)
        if (queue.hasJob()) all.add("end of " + queue.uuid, std::llround(data().renewTime(queue.finishTime * 1000) / 1000));
    for (auto& [id, science] : scienceInfo().scienceMap) all.add(fmt::format("level of science {}", id), std::max(0, science.level));
    for (auto& [key, hero] : heroState().heroMap) {
        if (!hero.isOwn()) continue;
        const std::string name = "hero " + hero.heroId;
        all.add(name, 1);
        all.add("level of " + name, hero.heroLevel);
        all.add("EXP of " + name, hero.heroCurrentExp);
        all.add("quality of " + name, hero.quality);
        all.add("place of " + name, hero.heroState);
    }
    for (const std::string& id : equipment().getAllBagEquipments())
        all.add((equipment().isEquippedByUuid(id) ? "worn equipment " : "equipment ") + id, 1);
    for (auto& [kind, state] : ToolController::getInstance()->stateMap)
        if (state.endTime < 0 || state.endTime / 1000 > game.now())
            all.add(fmt::format("end of state {}", state.stateId), secondsOf(state.endTime));
    for (auto& [uuid, march] : world().marches)
        if (march.ownerUid == player.uid) all.add("march " + uuid, 1);
    return all;
}

Belongings lordOfServer(server::Player& lord, double now) {
    Belongings all = stockOfServer(lord);
    const Dictionary& level = *server::levelOf(lord);
    all.add("level", level.getInt("level"));
    all.add("EXP", level.getInt("exp"));
    all.add("power", server::totalPowerOf(lord));
    all.add("VIP points", server::vipOf(lord).points);
    for (auto [where, name] : {std::pair(server::kAtHome, "soldiers at home "),
                               std::pair(server::kAway, "soldiers away "),
                               std::pair(server::kWounded, "wounded ")})
        for (auto& [id, count] : server::countsIn(lord, where)) all.add((server::isSoldier(id) ? name : "traps ") + id, count);
    for (Dictionary* building : server::rows(lord.list("building")))
        all.add(fmt::format("level of building {}", building->getInt("itemId") * 1000 + building->getInt("pos")),
                building->getInt("level"));
    for (Dictionary* queue : server::rows(lord.list("queue")))
        if (queue->has("job")) all.add("end of " + queue->getString("uuid"), secondsOf(queue->getDouble("updateTime")));
    for (auto& [id, level] : lord.section("_science"))
        all.add(fmt::format("level of science {}", id.view()), static_cast<ValueObject*>(level)->intValue());
    for (Dictionary* hero : server::rows(lord.list("userHero"))) {
        const std::string name = "hero " + hero->getString("heroId");
        all.add(name, 1);
        all.add("level of " + name, hero->getInt("heroLevel"));
        all.add("EXP of " + name, hero->getInt("heroCurrentExp"));
        all.add("quality of " + name, hero->getInt("quality"));
        all.add("place of " + name, hero->getInt("heroState"));
    }
    for (Dictionary* piece : server::rows(lord.list("equipArray")))
        all.add((piece->getBool("isEquipped") ? "worn equipment " : "equipment ") + piece->getString("id"), 1);
    for (const std::string& id : lord.section("effectState").allKeys())
        if (const double end = server::stateEnd(lord, toInt(id)); end < 0 || end / 1000 > now)
            all.add("end of state " + id, secondsOf(end));
    for (const server::March* march : server::marchesOf(lord.uid)) all.add("march " + march->uuid, 1);
    return all;
}

std::vector<std::string> differences(const Belongings& client, const Belongings& server) {
    std::set<std::string> names;
    for (const Belongings* side : {&client, &server})
        for (auto& [what, amount] : *side) names.insert(what);
    std::vector<std::string> found;
    for (const std::string& what : names) {
        // What the soldiers eat is told only now and then, and ends are rounded.
        const long long slack = what == "food" ? 200 : what.starts_with("end of ") ? 2 : 0;
        if (std::abs(client.of(what) - server.of(what)) > slack)
            found.push_back(fmt::format("{}: the client has {}, the server {}", what, client.of(what), server.of(what)));
    }
    return found;
}

server::Player& playerOf(Game& game) {  // another one after a change of account
    server::Player* shown = runningServer()->realm().find(data().playerInfo->uid);
    return shown ? *shown : game.player();
}
}

std::map<std::string, long long> stockOnServer(Game& game) { return stockOfServer(playerOf(game)); }
std::vector<std::string> stockDifferences(Game& game) { return differences(stockOfClient(), stockOfServer(playerOf(game))); }
void checkSameStock(Game& game) {
    for (const std::string& difference : stockDifferences(game)) FAIL_CHECK(difference);
}
void checkSameLord(Game& game) {
    for (const std::string& difference : differences(lordOfClient(game), lordOfServer(playerOf(game), game.now()))) FAIL_CHECK(difference);
}
